#include "objects/compositor/draw_node.h"

#include "display/images/dib_surface.h"
#include "objects/compositor/draw_list.h"

namespace vn {

Point anchorPoint(int32_t mode, Size size, Point point) {
  const Point points[] = {
      {0, 0}, {size.width, 0}, {0, size.height}, {size.width, size.height}, {size.width >> 1, size.height >> 1}};
  return mode >= 0 && mode <= 4 ? points[mode] : point;
}

DrawNode::~DrawNode() {
  if (list_) list_->Remove(this);
}

void DrawNode::SetVisible(bool visible) {
  if (visible == visible_) return;
  visible_ = visible;
  SetDirty(true);
}

int DrawNode::SetOpacity(uint8_t opacity) {
  if (opacity != opacity_) {
    opacity_ = opacity;
    SetDirty(true);
  }
  return 0;
}

bool DrawNode::SetPosition(int32_t x, int32_t y) {
  if (x == x_ && y == y_) return false;
  x_ = x;
  y_ = y;
  UpdateDestRect();
  return true;
}

bool DrawNode::MoveBy(int32_t dx, int32_t dy) {
  return SetPosition(clampTo32(int64_t{x_} + dx), clampTo32(int64_t{y_} + dy));
}

bool DrawNode::SetSizeAndPosition(int32_t width, int32_t height, int32_t x, int32_t y) {
  const bool sized = SetZoomSize(width, height);
  return SetPosition(x, y) || sized;
}

// One pixel of the picture is one of the screen; sprites know better.
bool DrawNode::InvalidateImageRect(Rect& rect) {
  if (!list()) return false;
  rect = rect.intersected(destRect_.moved(-int64_t{x_}, -int64_t{y_}));
  if (rect.empty()) return false;
  rect = rect.moved(x_, y_);
  list()->Invalidate(rect);
  return true;
}

bool DrawNode::Intersects(const DrawNode* other) const {
  return other && HasContent() && !destRect_.intersected(other->destRect_).empty();
}

int DrawNode::DrawKeepDirty(DibSurface* target) {
  const bool dirty = dirty_;
  const int result = Draw(target, nullptr);
  dirty_ = dirty;
  return result;
}

void DrawNode::ReportDrawn(const DibSurface& target, Rect* drawn) const {
  if (!drawn) return;
  *drawn = destRect_;
  if (!target.ClipToClip(*drawn)) drawn->left = -1;
}

}  // namespace vn
