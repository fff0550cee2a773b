// Turns and zooms a sprite through a list of angles (512 steps a turn) and zoom factors.
#pragma once

#include "objects/motion/motion_along_points.h"

namespace vn {

class PathMotion3 : public MotionAlongPoints {
 public:
  struct Options {
    bool zooms = true;  // else it keeps its zoom
    bool fades = true;
  };

  PathMotion3(const MotionTiming& timing, const Options& options)
      : MotionAlongPoints(2, timing, options.fades), zooms_(options.zooms) {}

 private:
  double readSecond(ParamReader& reader) const override;
  int takeFrom(MotionPoint& from) override;
  void prepare() override;
  void place(size_t segment, double part) override;

  bool zooms_;
};

}  // namespace vn
