// A list of choices that the player picks from: what they are, how their texts look, and what becomes of the answer.
// ChoiceMenu draws it.
#pragma once

#include <memory>
#include <vector>

#include "objects/text/glyph_font.h"
#include "objects/widgets/button_press.h"
#include "objects/windows/selectable_parts.h"

namespace vn {

// Remembers from one play to the next which choices were taken.
class ChosenMarks {
 public:
  virtual ~ChosenMarks() = default;
  virtual bool isSet(uint32_t number) const = 0;
  virtual void set(uint32_t number) = 0;
};

struct ChoiceItem : SelectablePart {
  std::string text;
  bool disabled = false;
  int32_t value = -1;  // the answer; below 0: the choice's number
};

enum class ChoiceLook : uint8_t { kNormal, kChosenBefore, kHovered, kDisabled };
struct ChoiceInk {
  uint32_t color;        // 0xRRGGBB
  uint32_t top, bottom;  // for fonts with a gradient
};

// Where the answers go.
struct ChoiceTargets {
  std::shared_ptr<ChosenMarks> marks;  // null: nothing is remembered
  uint32_t firstMark = 0;
  Out answer;
};

class ChoiceList : public SelectableParts<UiObject> {
 public:
  ChoiceTargets targets;
  bool markChosen = true;                               // show which choices were taken before
  ChoiceInk inks[4] = {{0xFFFFFF, 0xFFEB00, 0xFF4646},  // by ChoiceLook
                       {0x8FDFDF, 0x00FFEB, 0x26DD26},
                       {0xFFF000, 0xFFFF46, 0xFF9292},
                       {0x909090, 0xB0B0B0, 0x595959}};

  UiKind GetType() const override { return UiKind::kChoiceMenu; }
  const std::vector<ChoiceItem>& items() const { return items_; }
  bool SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) override;
  int CopyTargets(const ChoiceList* other);  // of another list, and whether it marks. 0; 1: null
  bool Choose(int32_t index);  // as if the player had. False: no such choice, or the list is in no container

 protected:
  // 0 normal, 1 hovered, 2 pressed.
  virtual void showState(int32_t index, uint8_t state) = 0;
  virtual bool showsPress() const = 0;  // there is a picture of it

  void addRecord(ChoiceItem item);
  void dropLastRecord() { items_.pop_back(); }
  void clearRecords();
  bool wasChosen(int32_t index) const;

  int32_t partCount() const override { return static_cast<int32_t>(items_.size()); }
  const SelectablePart& part(int32_t index) const override { return items_[index]; }
  bool canChoose(int32_t index) const override { return !items_[index].disabled; }
  int32_t nextPart(int32_t from, bool forward) const override;
  void showHovered(int32_t index, bool on) override;
  bool pressPart(const MouseInput& mouse) override;
  bool pressPart(const KeyBindingTable& keys) override;

 private:
  bool take(ButtonPress::Step step);
  ButtonPress::State pressState() const { return pressed_ ? ButtonPress::kPressed : ButtonPress::kHovered; }
  int32_t answerOf(int32_t index) const;

  std::vector<ChoiceItem> items_;
  ControlSound sounds_[3];  // activation, hover, leave
  ButtonPress press_;
  bool pressed_ = false;
};

}  // namespace vn
