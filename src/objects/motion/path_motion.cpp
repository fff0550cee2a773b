/*
 * Carries a node or a registry object through x and y positions, straight or along a spline. A
 * node comes in through the inherited Start, which calls takeFrom; an object comes in through
 * StartOnObject, which reads the start itself. Both reach begin(), which calls prepare() once the
 * start is in points_[0], so the splines include it. After that place() writes to whichever target
 * is set.
 */
#include "objects/motion/path_motion.h"

#include "base/number.h"
#include "objects/compositor/sprite.h"

namespace vn {

int PathMotion::StartOnObject(std::unique_ptr<PathMotion> motion, TaskList& tasks, RegistryMember* object) {
  constexpr uint8_t kLastKind = 8;  // others place themselves
  if (!object) return 1;
  if (object->GetKind() > kLastKind) return 2;
  const int32_t opacity = object->GetOpacity();
  motion->object_ = object;
  // A negative opacity turns fading off, and the cast value below is then not used.
  motion->fades_ = opacity >= 0;
  const MotionPoint from{static_cast<double>(object->GetX()), static_cast<double>(object->GetY()),
                         static_cast<uint8_t>(opacity)};
  return begin(std::move(motion), tasks, from);
}

int PathMotion::takeFrom(MotionPoint& from) {
  Point at{node_->GetX(), node_->GetY()};
  if (options_.move == kScroll) {
    const auto* sprite = dynamic_cast<const Sprite*>(node_.get());
    // This check lets place() cast the node to Sprite without asking again.
    if (!sprite) return 2;
    at = sprite->sourceOffset();
  }
  from.first = at.x;
  from.second = at.y;
  return 0;
}

void PathMotion::prepare() {
  if (!options_.curved || options_.move == kStay) return;
  std::vector<double> x, y;
  for (const MotionPoint& point : points_) {
    x.push_back(point.first);
    y.push_back(point.second);
  }
  curveX_ = Spline(std::move(x));
  curveY_ = Spline(std::move(y));
}

void PathMotion::place(size_t segment, double part) {
  if (options_.move == kStay) return;
  const MotionPoint &from = points_[segment], &to = points_[segment + 1];
  const bool curved = options_.curved;
  const int32_t x = truncated(curved ? curveX_.at(segment, part) : between(from.first, to.first, part));
  const int32_t y = truncated(curved ? curveY_.at(segment, part) : between(from.second, to.second, part));
  if (object_) {
    object_->SetPosition(x, y);
  } else if (options_.move == kScroll) {
    static_cast<Sprite&>(*node_).SetSourceOffset(x, y);
  } else {
    node_->SetPosition(x, y);
  }
}

}  // namespace vn
