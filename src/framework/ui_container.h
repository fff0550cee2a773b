// One screen of clickable objects: which one the pointer is on, which one has the keys, and the help that appears when
// the pointer rests. Children belong to others and may be deleted at any time, also by their own handlers. The
// application has one container, the control layer, which says where pointer, keys and sounds are.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "base/rect.h"
#include "framework/ui_object.h"

namespace vn {

class KeyboardDevice;

// What an object does to the pointer when it gets the focus by keys.
enum class FocusMode : uint8_t {
  kLeavePointer = 0,
  kMovePointer = 1,  // the object moves the pointer onto itself, which then finds it
  kParkPointer = 2   // MovePointerToCorner puts it out of the way
};

class UiContainer {
 public:
  UiContainer() = default;
  virtual ~UiContainer();
  UiContainer(const UiContainer&) = delete;
  UiContainer& operator=(const UiContainer&) = delete;

  // --- Children, the foremost first. Their parts come and go with them. At a negative position they are appended. 0; 1
  // null; 2 it is a child already.
  int AddChild(UiObject* object, int32_t position = -1);
  void RemoveChild(UiObject* object);
  void RemoveAllChildren();
  const std::vector<UiObject*>& children() const { return children_; }
  // Calls `work` for each child, whatever happens to the others meanwhile; true from it ends the walk.
  template <class Work>
  UiObject* findChild(Work work) const;
  // Puts the children aside for another screen, and brings them back. 0; 1: there are none.
  int SaveChildren();
  int RestoreChildren();                               // unlinks the present ones
  void PutAside();                                     // also where there are no children: RestoreChildren ends it
  size_t savedCount() const { return saved_.size(); }  // how many screens wait
  // Whoever is here now, or waits; and brings back the screen where only they were.
  struct Present {
    std::vector<Weak<UiObject>> children;
    size_t saved;
  };
  Present GetPresent() const;
  void ReturnTo(const Present& then);

  // --- Focus.
  int SetFocus(UiObject* object);  // null: nobody. 0; 1 no children; 2 not a child here; 3 disabled or hidden
  int FocusNext();                 // 0; 1 no children; 2 nobody can have it; -1 nobody else can
  int FocusPrevious();
  // For a child that gets the focus and cannot use it: hands it on, or to nobody when no other can use it either.
  void PassFocus(bool forward);
  // For a child that is entered by the pointer, or to which it was led, and wants the keys as well: it gets the focus
  // and the pointer, and is not told.
  void FocusUnderPointer(UiObject* object);
  // To a button that had the keys before another screen. What has parts would begin with the first of them, which the
  // player has not chosen.
  void ReturnFocus(UiObject& object);
  bool IsFocused(const UiObject* object) const { return object && focus_ == object; }
  UiObject* focusedChild() const { return focus_; }
  // What the keys say in this frame: 1 backwards, 2 forwards, 0 nothing.
  int32_t FocusKeyState(const KeyBindingTable* bindings) const;

  // --- Pointer.
  bool HoldsCapture(const UiObject* object) const { return object && hover_ == object; }
  UiObject* hoveredChild() const { return hover_; }
  bool ReleaseCapture();  // the child under the pointer is left. False: there was none
  // While held, the pointer stays with the child it is on, wherever it goes: dragging. Letting go looks anew.
  void HoldPointer(bool on);
  Point lastPointer() const { return last_; }

  // --- The help that appears when the pointer rests on a child with a name. A duration of 0 keeps it.
  void SetTracking(bool on, uint32_t delay, uint32_t duration);
  void StopTracking();
  void StartRestTimer();  // it may appear again: another part of the child is under the pointer

  virtual void ResetInteraction();
  void SetEnabled(bool enabled);
  // Once a frame. -1 disabled; 1 the pointer, 2 a key was taken by a child; 3 typed text was; 4 the focus moved; 0
  // nothing. The key that decides goes to the child with the focus, and when that has no use for it, presses the one
  // under the pointer; but not where it turns a page.
  int32_t ProcessInput(uint32_t now, bool decidePressesHovered = true);
  bool pressesHovered() const { return bool(pressed_); }  // that key does, since the last call

  // --- What the application supplies.
  virtual Point GetPointerPosition() const = 0;  // negative outside the game screen
  // Outside, the nearest place inside: that is where a child goes that the pointer holds.
  virtual Point GetNearestPosition() const { return GetPointerPosition(); }
  virtual bool PointerIsParked() const { return false; }  // put out of the way, and not moved since: it is on nothing
  virtual const KeyBindingTable* GetKeyBindings() const = 0;
  virtual const KeyboardDevice* GetKeyboard() const = 0;
  virtual const MouseInput* GetMouse() const = 0;
  virtual void SetPointerPosition(int32_t, int32_t) {}
  virtual bool SetCursorKind(int32_t) { return false; }  // 0 to 6; false: no such kind
  virtual int32_t GetCursorKind() const { return 0; }
  virtual void ShowCursor(bool) {}
  virtual int32_t GetScreenWidth() const { return 0; }
  virtual int32_t GetScreenHeight() const { return 0; }
  virtual FocusMode GetLayerKind() const { return FocusMode::kLeavePointer; }
  virtual void MovePointerToCorner() { SetPointerPosition(GetScreenWidth() + 1, GetScreenHeight() + 1); }
  // Whether what is pressed now is. Else the child takes it, and does nothing.
  virtual bool IsMeantFor(const UiObject&) const { return true; }

  // --- What children tell.
  virtual int PlaySound(std::string_view /*name*/, int32_t /*number*/) { return 0; }  // -4 activate, -3 enter, -2 leave
  virtual void SetActivatedId(int32_t) {}
  virtual void Request(std::string_view /*text3*/, std::string_view /*text1*/, int32_t /*value2*/) {}
  virtual void NotifyTextInput(bool) {}  // a text entry wants the input method open or closed

 protected:
  virtual void ShowTracking(std::string_view /*text*/, int32_t /*x*/, int32_t /*y*/) {}
  virtual void HideTracking() {}
  // Begins every pass; false ends it.
  virtual bool FilterPointer(uint32_t /*now*/, bool& /*moved*/, int32_t /*x*/, int32_t /*y*/) { return true; }
  // Typed text goes first; true ends the pass with 3.
  virtual bool PreKey(UiObject* /*focused*/) { return false; }
  bool trackingShown() const { return helpShown_; }

 private:
  bool moveHover(Point pointer, bool moved, uint32_t now);  // false: it stays with its child
  // Whether the lit child gets a press that finds another one, or none: when it is lit it may rise from there, or show
  // that one over itself.
  bool answersFor(const UiObject* found, Point pointer) const;
  void trackRest(UiObject& child, Point pointer, uint32_t now);
  int32_t processKeys(bool decidePressesHovered);
  bool pressHovered(const KeyBindingTable& keys, bool begin);
  bool moveFocusByKey(int32_t direction);
  void setFocus(UiObject* object, bool forward);
  int focusFrom(bool forward);
  void unlink(UiObject* object);
  void unlinkAll(std::vector<UiObject*>& list);
  bool has(const UiObject* object) const;

  std::vector<UiObject*> children_;
  std::vector<std::vector<UiObject*>> saved_;
  UiObject* hover_ = nullptr;  // both are children
  UiObject* focus_ = nullptr;
  size_t passes_ = 0;
  Point last_{-1, -1};
  Rect met_;                            // where the child was when the pointer came to it, or last moved on it
  bool pointerCounts_ = true;           // not since a child was given the focus, until the mouse is used again
  Weak<UiObject> pressed_;              // by the key, while it lay under the pointer
  std::optional<uint32_t> restStart_;   // when the pointer came to rest on the child
  std::optional<Weak<UiObject>> over_;  // what lay there in front, a frame after the child was lit
  uint32_t helpDelay_ = 0, helpDuration_ = 0;
  bool enabled_ = true, hold_ = false, helpOn_ = false, helpShown_ = false;
};

template <class Work>
UiObject* UiContainer::findChild(Work work) const {
  const std::vector<Weak<UiObject>> all(children_.begin(), children_.end());
  for (const Weak<UiObject>& child : all) {
    if (has(child.get()) && work(*child)) return child.get();
  }
  return nullptr;
}

}  // namespace vn
