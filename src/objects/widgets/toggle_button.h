// The check boxes and radio buttons of menus: a picture for each state, and a variable of the script that follows it.
// Radio buttons form groups, in which one is always selected; the first button of a group leads it, and what is done to
// it as a whole is done to all.
#pragma once

#include <vector>

#include "objects/widgets/surface_object_base.h"

namespace vn {

class ToggleButton : public SurfaceObjectBase {
 public:
  explicit ToggleButton(YgpPluginHost& pictures) : SurfaceObjectBase(pictures) {}
  ~ToggleButton() override { Ungroup(); }

  UiKind GetType() const override { return UiKind::kToggleButton; }

  // By the number of their frames, without those that show it disabled.
  enum Type : uint8_t { kCheckBox6 = 0, kCheckBox4 = 1, kRadio4 = 2, kRadio3 = 3 };
  struct Kind {
    uint8_t type = kCheckBox6;
    bool disabledFrames = false;
    ToggleButton* leader = nullptr;  // of the group that a radio button joins; null: it begins one
    Out target;                      // follows the state: 0, 1 checked, 2 disabled
  };
  // 0; 1: no list, name or image, or no such type, and nothing has changed; 2: the image cannot be loaded; -1: it
  // cannot be shown. After these the button is empty.
  int CreateFromFile(const StagePlace& place, std::string_view name, const Kind& kind, const PictureLook& look);
  int CreateFromImage(const StagePlace& place, DibSurface* image, const Kind& kind, const PictureLook& look);

  bool IsChecked() const { return checked_; }
  bool SetChecked(bool checked);  // unchecking a radio button selects the next one. False: nothing has changed
  bool Activate() override;
  int32_t SetContent(const Args& checked) override { return SetChecked(checked.flag(0)); }
  int32_t GetContent() const override { return checked_; }

  // --- Of the group. Members hand these to their leader.
  int SelectIndex(int32_t index);    // 0 is the leader. 0; 1: in no group; 2: no such button
  int32_t GetSelectedIndex() const;  // 0 outside a group
  bool IsSelected() const;
  bool SetLocked(bool locked) override;
  void Commit();   // locks it, and lets the variables of all radio buttons tell the selected index
  void Ungroup();  // leaves its group; a leader dissolves it

  int MoveTo(int32_t x, int32_t y) override;
  void Show(bool visible) override;
  int SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) override;
  void SetOpacity(uint8_t opacity) override;
  bool SetEnabled(bool enabled) override;
  bool HitTest(int32_t x, int32_t y) override;
  void OnFocusGained(UiObject* previous, bool forward) override;
  void SetState(ButtonState state) override;

 protected:
  int32_t shownFrame() const override;
  bool showsPress() const override { return type_ == kCheckBox6 || type_ == kRadio4; }
  void clear() override;

 private:
  bool isRadio() const { return type_ >= kRadio4; }
  int32_t frameCount() const;
  int finish(int code, const Kind& kind);
  void mark(bool checked);
  ToggleButton* group() { return leads_ ? this : leader_; }  // its leader
  std::vector<ToggleButton*> everybody();                    // this one alone outside a group

  uint8_t type_ = kCheckBox6;
  bool disabledFrames_ = false, checked_ = false, locked_ = false;
  Out target_;

  bool leads_ = false;
  std::vector<ToggleButton*> members_;  // of a leader, without itself
  int32_t selected_ = 0;                // of a leader: 0 is itself
  ToggleButton* leader_ = nullptr;      // of a member
};

}  // namespace vn
