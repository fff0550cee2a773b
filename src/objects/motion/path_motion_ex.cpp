#include "objects/motion/path_motion_ex.h"

#include "base/number.h"
#include "objects/compositor/sprite.h"

namespace vn {

int PathMotionEx::takeFrom(MotionPoint& from) {
  const Rect& place = node_->GetDestRect();
  from.first = static_cast<double>(place.width());
  from.second = static_cast<double>(place.height());
  base_ = {place.left, place.top};
  left_ = {node_->GetX(), node_->GetY()};
  return 0;
}

// A sprite gets room for the largest size now, so that none has to be found on the way.
void PathMotionEx::prepare() {
  auto* sprite = dynamic_cast<Sprite*>(node_.get());
  if (!sprite) return;
  double width = 0, height = 0;
  for (const MotionPoint& point : points_) {
    width = std::max(width, point.first);
    height = std::max(height, point.second);
  }
  sprite->CreateWorkSurface(truncated(width), truncated(height));
  place(0, 0);
}

void PathMotionEx::place(size_t segment, double part) {
  const MotionPoint &from = points_[segment], &to = points_[segment + 1];
  // No size at all means the picture's own: only the last point may say so.
  const int32_t least = part < 1 ? 1 : 0;
  const int32_t width = std::max(truncated(between(from.first, to.first, part)), least);
  const int32_t height = std::max(truncated(between(from.second, to.second, part)), least);
  node_->SetZoomSize(width, height);
  const Rect& shown = node_->GetDestRect();
  // Halves are rounded by themselves, so that the way back leads to the same place.
  const auto shift = [](uint8_t anchor, double first, int64_t length) {
    const int64_t from = truncated(first);
    return anchor == kCentre ? (from >> 1) - (length >> 1) : anchor == kLastEdge ? from - length : 0;
  };
  const Point now{node_->GetX(), node_->GetY()};
  if (!options_.fixedBase && now != left_) base_ = now;  // something else moves it, too
  left_ = {clampTo32(base_.x + shift(options_.horizontal, points_[0].first, shown.width())),
           clampTo32(base_.y + shift(options_.vertical, points_[0].second, shown.height()))};
  node_->SetPosition(left_.x, left_.y);
}

}  // namespace vn
