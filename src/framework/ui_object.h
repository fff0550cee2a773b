// Base of everything on the game screen that the player can click or choose by keys: buttons, hot spots, text entries,
// windows. It answers input as a child of a container. Whoever made it owns it, and may delete it at any time.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/rect.h"
#include "base/weak.h"

namespace vn {

class Args;
class DibSurface;
class DrawNode;
class KeyBindingTable;
class MouseInput;
class UiContainer;

// The numbers are what scripts see.
enum class UiKind : uint8_t {
  kSurfaceSprite = 0,
  kToggleButton = 1,
  kPushButton = 2,
  kTextEntry = 3,
  kScrollBar = 4,
  kWindow = 5,
  kChoiceMenu = 6,
  kHotSpot = 7,
  kSurfacePanel = 8,
  kCheckListBox = 9,
  kAreaMap = 10,
  kExtendedWindow = 111
};

struct ControlSound {
  ControlSound() = default;
  ControlSound(std::string_view soundName, int32_t soundNumber)
      : name(soundName), number(name.empty() ? soundNumber : 0) {}

  std::string name;
  int32_t number = -1;  // below 0: the container's own
};

class UiObject : public Watched {
 public:
  UiObject() = default;
  ~UiObject() override;  // leaves its container
  UiObject(const UiObject&) = delete;
  UiObject& operator=(const UiObject&) = delete;

  virtual UiKind GetType() const = 0;

  // --- Where it is, in the container's coordinates, and how it is shown.
  virtual int32_t GetX() const = 0;
  virtual int32_t GetY() const = 0;
  virtual int32_t GetWidth() const = 0;
  virtual int32_t GetHeight() const = 0;
  Rect GetPlace() const { return Rect::at(GetX(), GetY(), GetWidth(), GetHeight()); }
  virtual int MoveTo(int32_t x, int32_t y) = 0;  // 0
  virtual void Show(bool visible) = 0;           // hiding gives up focus and pointer
  virtual bool IsVisible() const = 0;
  // In its draw list; `newTag` counts when it enters the list. 0; 1: it has none.
  virtual int SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) = 0;
  virtual uint32_t GetPriority() const = 0;
  virtual void SetOpacity(uint8_t opacity) = 0;
  virtual uint8_t GetOpacity() const = 0;

  // --- What it is to its owner.
  virtual bool SetEnabled(bool enabled);  // false when nothing has changed
  bool IsEnabled() const { return enabled_; }
  void SetName(std::string_view name);                        // code page 932
  virtual std::string_view GetName() const { return name_; }  // also the text of the hover help
  // What scripts call it; 0 or more is reported when it is activated.
  void SetId(int32_t id) { id_ = id; }
  int32_t GetId() const { return id_; }
  // The owner's word, under which several are deleted at once.
  void SetTag(int32_t tag) { tag_ = tag; }
  int32_t GetTag() const { return tag_; }
  // Which child gets the focus when a direction is pressed here. Null: the next or previous one.
  void SetNeighbours(UiObject* left, UiObject* right, UiObject* up, UiObject* down);
  UiObject* GetNeighbour(int32_t action) const { return neighbours_[action].get(); }  // kActionUp to kActionRight
  UiContainer* parent() const { return parent_; }                                     // null: nowhere
  // An object may have parts that answer pointer and keys for themselves, like the arrows of a scroll bar: they enter
  // and leave a container together. In the order in which the keys reach them, and the object is one of them.
  virtual std::vector<UiObject*> GetParts() { return {this}; }
  // When those were made among which the player chooses inside of it. 0: it is a single thing.
  virtual uint32_t GetChoiceTime() const { return 0; }

  // --- What scripts do to an object whatever its kind. Each kind makes of it what it can; these are the answers of
  // those that have nothing of the sort.
  static constexpr int32_t kNoSuchThing = -1;
  // Of a menu: one for each choice, below 0 that of its header, from the number of choices on that of its footer, which
  // is also sprite -2. Other objects have a single one, whatever the index.
  virtual DrawNode* GetSprite(int32_t /*index*/) { return nullptr; }
  virtual DibSurface* GetPicture(int32_t /*index*/) { return nullptr; }
  // Argument 0: whether a button is checked, which line or area is chosen, how far it is scrolled; the text of a
  // window.
  virtual int32_t SetContent(const Args&) { return kNoSuchThing; }
  virtual int32_t GetContent() const { return kNoSuchThing; }
  // These are false when the kind does not know it.
  virtual bool SetLocked(bool) { return false; }  // it takes no input
  virtual bool SetRectHitTest(bool) {
    return false;
  }  // all of its rectangle answers the pointer, not only what is seen
  virtual bool SetSounds(const ControlSound& /*activation*/, const ControlSound& /*hover*/,
                         const ControlSound& /*leave*/) {
    return false;
  }

  // --- Input, as the container hands it out. Points are relative to the object, but for HitTest. True: taken.
  virtual bool HitTest(int32_t x, int32_t y) = 0;
  virtual void OnPointerMove(int32_t, int32_t) {}  // while it lies over the object
  virtual void OnPointerEnter() {}
  virtual void OnPointerLeave() {}  // also for the focused child, when the pointer enters another one
  virtual bool CanBePressed() const { return IsVisible(); }  // a menu without choices may still have the keys
  virtual bool OnPointerButtons(int32_t, int32_t, const MouseInput&) { return false; }  // in every frame
  // `previous` is the object itself when no other one could take the focus. `forward`: false when moving backwards.
  virtual void OnFocusGained(UiObject* /*previous*/, bool /*forward*/) {}
  virtual void OnFocusLost(UiObject* /*next*/) {}
  virtual bool OnKey(const KeyBindingTable&) { return false; }  // in every frame, while focused
  virtual bool OnKeyCode(int32_t) { return false; }             // a key pressed while text is entered
  virtual bool OnText(std::string_view) { return false; }       // typed characters
  virtual int Tick(uint32_t) { return 0; }                      // in every frame, while enabled and visible

 protected:
  void giveUpInput();  // focus and pointer: before it is hidden

 private:
  friend class UiContainer;
  UiContainer* parent_ = nullptr;
  int32_t id_ = -1, tag_ = 0;
  std::string name_;
  Weak<UiObject> neighbours_[4];
  bool enabled_ = true;
};

}  // namespace vn
