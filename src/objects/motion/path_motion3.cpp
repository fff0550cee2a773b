#include "objects/motion/path_motion3.h"

#include "base/number.h"
#include "base/param_reader.h"
#include "objects/compositor/sprite.h"

namespace vn {

double PathMotion3::readSecond(ParamReader& reader) const {
  constexpr size_t kLongest = 31;  // with the two bytes that stay free
  std::string token;
  reader.SkipSeparators();
  reader.ReadToken(token, kLongest);
  const double zoom = realOr(token, 0);
  return zoom == 0 ? Sprite::kVanished : zoom;
}

int PathMotion3::takeFrom(MotionPoint& from) {
  const auto* sprite = dynamic_cast<const Sprite*>(node_.get());
  if (!sprite) return 2;
  from.first = sprite->angle();
  from.second = sprite->scale();
  return 0;
}

// The sprite gets room for the largest zoom now, so that none has to be found on the way.
void PathMotion3::prepare() {
  double largest = points_[0].second;
  for (const MotionPoint& point : points_) largest = zooms_ ? std::max(largest, point.second) : largest;
  static_cast<Sprite&>(*node_).ResetTransform(largest);
  place(0, 0);
}

void PathMotion3::place(size_t segment, double part) {
  const MotionPoint &from = points_[segment], &to = points_[segment + 1];
  const double zoom = zooms_ ? between(from.second, to.second, part) : points_[0].second;
  static_cast<Sprite&>(*node_).SetRotation(truncated(between(from.first, to.first, part)), zoom);
}

}  // namespace vn
