// The way of an object as a motion text describes it: points with what the object looks like there, and commands
// between them. Effects own a path and walk through its keys. A text is a row of durations, groups of modifiers that
// make a point each, and commands:
//
//   500 >2O128 <4 S      half a second to a place two steps to the right, half seen through, then four steps to the
//                        left; S makes the way a curve
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "base/rect.h"
#include "base/spline.h"
#include "display/images/pixelops.h"

namespace vn {

class DrawNode;
class DrawStage;

struct PathKey {
  enum Kind : uint8_t {
    kPoint = 0,
    kDuration = 1,        // x milliseconds
    kRandomDuration = 2,  // x and up to y - 1 more
    kEasing = 3,          // by the power `zoom` when it was given, else along a cosine
    kToFront = 4,
    kToBack = 5,
    kCurved = 6,
    kStraight = 7,
    kStep = 8,  // only of use while the text is read, as the next one
    kSwingStep = 9,
    kAnchor = 10  // x, y
  };
  Kind kind = kPoint;
  uint8_t opacity = 255;
  int32_t x = 0, y = 0;
  Point swing, bend;           // how far the object leaves the way between the last point and this one, and comes back
  double zoom = 1, angle = 0;  // in turns
  int32_t index = 0;           // among the points
  bool hasPower = false;       // of an easing
  bool isUsed = false;         // of an anchor: something is zoomed or turned about it
};

class SplinePath {
 public:
  enum Depth : uint8_t { kKeep = 0, kFront = 1, kBack = 2 };

  uint32_t defaultDuration = 1000;  // before the text gives one

  // For an object on a stage, else for the background of `layer`. 0; 1 neither is there, or no text; 2 the layer shows
  // no background now; 3 it has no image; 4 a character that means nothing; 5 the text is empty; 6 a random duration
  // without both its numbers. After a failure there are no keys.
  int Parse(std::string_view text, const DrawNode* node, const DrawStage* layer);
  // Keys that were made elsewhere; the first one is where the object begins. 0; 1 fewer than two.
  int SetKeys(std::vector<PathKey> keys, bool curved);
  void Clear();  // keeps the default duration

  const std::vector<PathKey>& keys() const { return keys_; }  // the first one: how the object was found
  const PathKey* lastPoint() const { return last_ < 0 ? nullptr : &keys_[last_]; }
  // Between a point and the one that follows it, in a loop also the first behind the last.
  // `beside` stands that far from the way.
  Point At(const PathKey& from, const PathKey& to, double part, bool curved, PointF beside = {}) const;

  // About which the object is zoomed and turned: as it is already, else the middle of the screen's lower edge, until
  // the text names another point.
  Point startAnchor, endAnchor;
  Depth depth = kKeep;  // where the object ends
  bool zooms = false, turns = false;
  double largestZoom = 1;
  uint64_t totalTime = 0;  // of all points

  // Where a text leads, without the way. Zoom and angle are 0 unless the text gives them, which the flags tell.
  struct EndState {
    Point at, anchor;
    uint8_t opacity = 255;
    double zoom = 0, angle = 0;
    Depth depth = kKeep;
    bool zooms = false, turns = false;
  };
  // As Parse, but an empty text changes nothing, and 4 stands also for missing numbers.
  static int ComputeEndState(std::string_view text, const DrawNode* node, const DrawStage* layer, EndState& end);
  // From where a text leads to the place at which the object is now. A bad text leads nowhere.
  static Point BeginningOf(std::string_view text, const DrawNode* node, const DrawStage* layer);

 private:
  void buildCurve();

  std::vector<PathKey> keys_;
  int32_t last_ = -1;
  bool curved_ = false;
  Spline curveX_, curveY_;
};

}  // namespace vn
