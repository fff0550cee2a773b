// The way from the picture that a canvas shows to the next one. Transitions are made by name (effects/transitions); the
// canvas that runs one owns it, tells it the time, and lets it draw every frame.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "base/rect.h"

namespace vn {

class Args;
class DibSurface;
class StageCanvas;

// One area to draw, and where it lies in each picture: at the same place, but for the background that a transition of
// one picture moves, which may be larger than the screen.
struct TransitionDrawRequest {
  Point at;
  Size size;
  DibSurface* dest = nullptr;
  Point destAt;
  DibSurface* src1 = nullptr;  // what was shown before
  Point src1At;
  DibSurface* src2 = nullptr;  // what comes; null when the transition needs no second picture
  Point src2At;
};

enum TransitionKind : uint8_t {
  kTransitionInStrips = 0,  // two pictures; the canvas may ask for one strip after the other
  kTransitionWhole = 1,     // two pictures, always drawn as a whole
  kTransitionOnePicture = 2
};

class ScreenTransition {
 public:
  virtual ~ScreenTransition() = default;
  virtual uint8_t GetKind()
      const = 0;  // a TransitionKind; plug-ins may use more: bit 0 means "whole", 2 and up one picture
  virtual std::string_view GetName() const = 0;
  // Reads the parameters. 0; others refuse: 1 a missing one, 2 the canvas or an image of the wrong depth, 6 a failure.
  virtual int Init(StageCanvas* screen, const Args& args) = 0;
  virtual uint32_t Update(uint32_t now) = 0;  // not 0: ends at once
  virtual int32_t IsFinished() const = 0;     // not 0 once the last frame was drawn
  virtual uint32_t Draw(const TransitionDrawRequest& request) = 0;
  virtual int32_t Control(const Args&) { return -2; }
  virtual int32_t Query(const Args&) { return -2; }

  // What was handed to the transition dies with it.
  void Keep(std::shared_ptr<const void> thing) { kept_ = std::move(thing); }

 private:
  std::shared_ptr<const void> kept_;
};

}  // namespace vn
