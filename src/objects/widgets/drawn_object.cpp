#include "objects/widgets/drawn_object.h"

namespace vn {

int DrawnObject::MoveTo(int32_t x, int32_t y) {
  node().SetPosition(x, y);
  return 0;
}

void DrawnObject::Show(bool visible) {
  if (!visible) giveUpInput();
  node().SetVisible(visible);
}

int DrawnObject::SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) {
  if (!drawList_) return 1;
  if (node().list() != drawList_.get()) SetTag(newTag);
  enterList(node(), priority, newTag, keepIfSame);
  priority_ = priority;
  return 0;
}

void DrawnObject::enterList(DrawNode& node, uint32_t priority, int32_t newTag, bool keepIfSame) {
  if (node.list() == drawList_.get()) {
    drawList_->SetPriority(&node, priority, keepIfSame);
  } else {
    drawList_->Insert(&node, priority, newTag);
    node.id = newTag;
  }
}

int DrawnObject::MoveToList(DrawList* list) {
  if (!list || !drawList_ || node().list() != drawList_.get()) return 1;
  setDrawList(list);
  return SetPriority(priority_, GetTag(), true);
}

void DrawnObject::setDrawList(DrawList* list) {
  if (node().list() && node().list() != list) node().list()->Remove(&node());
  drawList_ = list;
}

}  // namespace vn
