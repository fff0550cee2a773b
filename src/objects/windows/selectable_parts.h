// Input of objects with several parts that the player can choose: links in a text, choices of a menu. Pointer and keys
// enter and leave the parts; the object may also be dragged by its frame. A base of such objects, on top of the one
// that says how they are shown.
#pragma once

#include <string>

#include "framework/ui_container.h"
#include "objects/widgets/drawn_object.h"
#include "objects/widgets/request.h"

namespace vn {

struct SelectablePart : RequestRecord {
  std::string tip;  // hover help
};

template <class Base>
class SelectableParts : public Base {
 public:
  uint8_t dragAlpha = 0;  // points of the frame that are at least that opaque drag the object; 0: none do

  std::string_view GetName() const override;        // the hovered part's tip, if it has one
  int32_t hoveredPart() const { return hovered_; }  // -1: none
  int32_t PartAtPoint(int32_t x, int32_t y) const { return suppressed() ? -1 : partUnder(x, y); }
  // Once one was chosen, no part answers until there is a new one, or they are unlocked.
  bool SetLocked(bool locked) override;
  bool locked() const { return locked_; }
  // As the keys do, or the pointer that was led there: then it answers click and keys at once. False: it cannot be
  // chosen.
  bool FocusPart(int32_t index);
  bool EnterPart(int32_t index);

  uint32_t GetChoiceTime() const override { return newestAt_; }
  bool HitTest(int32_t x, int32_t y) override;
  void OnPointerMove(int32_t x, int32_t y) override;
  void OnPointerLeave() override;
  bool OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) override;
  void OnFocusGained(UiObject* previous, bool forward) override;
  void OnFocusLost(UiObject* next) override;
  bool OnKey(const KeyBindingTable& keys) override;

 protected:
  // --- What the object knows of its parts. Points are relative to the object.
  virtual int32_t partCount() const = 0;
  virtual const SelectablePart& part(int32_t index) const = 0;
  virtual bool canChoose(int32_t index) const = 0;
  virtual int32_t partUnder(int32_t x, int32_t y) const = 0;  // -1: none
  virtual Point pointerPlace(int32_t index) const = 0;        // where the pointer goes when keys choose the part
  virtual bool isDragPoint(int32_t x, int32_t y) const = 0;
  virtual void showHovered(int32_t index, bool on) = 0;
  // What buttons and keys do to the hovered part; true: taken.
  virtual bool pressPart(const MouseInput& mouse) = 0;
  virtual bool pressPart(const KeyBindingTable& keys) = 0;
  virtual int32_t nextPart(int32_t from, bool forward) const;  // -1: there is none behind it

  void hover(int32_t index);  // -1: none
  void leaveHovered();        // not while locked: what was chosen stays marked
  void forgetHovered();       // the parts are about to go; unlocks
  void newPart();             // unlocks; for a moment none is hovered unless the pointer moves

 private:
  bool suppressed() const;
  void stopDragging();
  bool dragPoint(int32_t x, int32_t y) const { return dragAlpha && isDragPoint(x, y); }

  int32_t hovered_ = -1;
  bool locked_ = false, suppressed_ = false, dragging_ = false;
  uint32_t newestAt_ = 0;  // when there was a new part
  Point dragAnchor_, suppressionPoint_;
};

extern template class SelectableParts<UiObject>;
extern template class SelectableParts<DrawnObject>;

}  // namespace vn
