// Leads something along a SplinePath: tells at every moment between which points it is and how far, and serves the
// commands on the way that concern the walk itself. Effects that move backgrounds and sprites own one.
#pragma once

#include <functional>
#include <optional>

#include "objects/motion/spline_path.h"

namespace vn {

class SubtractiveRandom;

class PathWalk {
 public:
  struct Place {
    const PathKey &from, &to;
    double part;  // of the way between them, eased
  };

  SplinePath path;
  bool loops = false;
  SubtractiveRandom* random = nullptr;  // for durations that are left to chance; null: those change nothing

  void Begin(uint32_t segmentTime);
  // Nothing at the end of the way. `serve` gets the other commands that are passed: depths and anchors.
  std::optional<Place> Advance(uint32_t now, const std::function<void(const PathKey&)>& serve);
  Point At(const Place& place, PointF beside = {}) const;  // with the swing; as SplinePath::At

 private:
  void serve(const PathKey& key);
  double part(uint32_t elapsed) const;

  size_t key_ = 1, from_ = 0;
  std::optional<uint32_t> start_;  // of the present segment; none while the next point is looked for
  uint32_t duration_ = 1;
  uint32_t carried_ = 0;  // time of the last frame that belongs to the next segment
  double power_ = 0;
  bool cosine_ = false, curved_ = false;
};

}  // namespace vn
