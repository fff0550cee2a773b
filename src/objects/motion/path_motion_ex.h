// Changes the size of a sprite through a list of sizes: pictures that grow out of a point, panels that fold up.
#pragma once

#include "objects/motion/motion_along_points.h"

namespace vn {

class PathMotionEx : public MotionAlongPoints {
 public:
  // What stays in its place while the size changes.
  enum Anchor : uint8_t { kFirstEdge = 0, kCentre = 1, kLastEdge = 2 };
  struct Options {
    uint8_t horizontal = kCentre, vertical = kCentre;
    bool fixedBase = true;  // counted from where the sprite stood at the start, else from where others bring it
    bool fades = true;
  };

  PathMotionEx(const MotionTiming& timing, const Options& options)
      : MotionAlongPoints(1, timing, options.fades), options_(options) {}

 private:
  int takeFrom(MotionPoint& from) override;
  void prepare() override;
  void place(size_t segment, double part) override;

  Options options_;
  Point base_, left_;  // from where it is counted, and where the sprite was left
};

}  // namespace vn
