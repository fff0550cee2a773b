// An object of the screen that one node of a draw list shows: where the node stands and how it looks is where the
// object is and how it looks. Buttons, windows and text entries derive from it and own the node. The draw list belongs
// to a stage and may die; the object is then in none.
#pragma once

#include "framework/ui_object.h"
#include "objects/compositor/draw_list.h"

namespace vn {

// Where an object enters the stage, and under which word of its owner.
struct StagePlace {
  DrawList* list = nullptr;
  uint32_t priority = 0;
  int32_t tag = 0;
};

class DrawnObject : public UiObject {
 public:
  int32_t GetX() const override { return node().GetX(); }
  int32_t GetY() const override { return node().GetY(); }
  int MoveTo(int32_t x, int32_t y) override;
  void Show(bool visible) override;
  bool IsVisible() const override { return node().IsVisible(); }
  int SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) override;
  uint32_t GetPriority() const override { return priority_; }
  void SetOpacity(uint8_t opacity) override { node().SetOpacity(opacity); }
  uint8_t GetOpacity() const override { return node().GetOpacity(); }

  DrawList* drawList() const { return drawList_.get(); }
  virtual int MoveToList(DrawList* list);  // with the same priority. 0; 1: it is in no list, or null

 protected:
  virtual DrawNode& node() = 0;
  const DrawNode& node() const { return const_cast<DrawnObject*>(this)->node(); }

  // The list that SetPriority enters. The node leaves the one before, but keeps its place when it is the same.
  void setDrawList(DrawList* list);
  // What SetPriority does with the node, for further ones of the same object.
  void enterList(DrawNode& node, uint32_t priority, int32_t newTag, bool keepIfSame);

 private:
  Weak<DrawList> drawList_;
  uint32_t priority_ = 0;
};

}  // namespace vn
