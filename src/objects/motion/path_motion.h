// Moves a sprite or a display primitive through positions and fades it on the way: messages that slide in, choices that
// disappear.
#pragma once

#include "base/spline.h"
#include "objects/motion/motion_along_points.h"

namespace vn {

class PathMotion : public MotionAlongPoints {
 public:
  enum Move : uint8_t {
    kStay = 0,  // the points only fade the target
    kMove = 1,
    kScroll = 2  // they move the part of its image that a sprite shows
  };
  struct Options {
    uint8_t move = kMove;
    bool curved = false;  // a spline through the points, at least two
  };

  PathMotion(const MotionTiming& timing, const Options& options)
      : MotionAlongPoints(0, timing, true), options_(options) {}

  static int StartOnObject(std::unique_ptr<PathMotion> motion, TaskList& tasks, RegistryMember* object);  // as Start

 private:
  size_t fewestPoints() const override { return options_.curved ? 2 : 1; }
  int takeFrom(MotionPoint& from) override;
  void prepare() override;
  void place(size_t segment, double part) override;

  Options options_;
  Spline curveX_, curveY_;
};

}  // namespace vn
