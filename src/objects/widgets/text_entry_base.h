// The editing of a text entry: a text with a caret, in one line that scrolls or in a fixed number of lines, written
// from left to right or in columns from right to left. What it looks like is TextEntry's.
#pragma once

#include <string>
#include <vector>

#include "framework/ime_context.h"
#include "objects/text/text_font.h"
#include "objects/widgets/drawn_object.h"
#include "objects/widgets/ime_mode_indicator.h"

namespace vn {

class TextEntryBase : public DrawnObject {
 public:
  UiKind GetType() const override { return UiKind::kTextEntry; }
  int32_t GetWidth() const override { return size_.width; }
  int32_t GetHeight() const override { return size_.height; }

  const std::string& text() const { return text_; }  // code page 932, with 0x0A between lines
  int SetText(std::string_view text);                // 0; 1: it is not created
  int Clear() { return SetText({}); }
  bool SetLocked(bool locked) override;  // a locked one takes no input and hands the keyboard on
  void SetIndicator(ImeModeIndicator* indicator) { indicator_ = indicator; }  // shown while it has the keyboard
  bool doubleByteOnly = false, focusOnHover = true;

  bool HitTest(int32_t x, int32_t y) override;
  void OnPointerMove(int32_t x, int32_t y) override;
  void OnPointerLeave() override;
  bool OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) override;
  void OnFocusGained(UiObject* previous, bool forward) override;
  void OnFocusLost(UiObject* next) override;
  bool OnKey(const KeyBindingTable& bindings) override;
  bool OnKeyCode(int32_t key) override;
  // Characters; also 8 removes the one before the caret, 13 goes on to the next control, 10 begins a line.
  bool OnText(std::string_view text) override;

 protected:
  // What is drawn. Each is called after a change of what it shows.
  virtual void RedrawText() = 0;
  virtual void ShowCaret() = 0;  // where it now is
  virtual void HideCaret() = 0;
  virtual void UpdateComposition() = 0;  // in every frame, while it has the keyboard
  virtual void HideComposition() = 0;

  struct Line {
    size_t begin = 0, end = 0;  // bytes of the text; a line feed belongs to none
  };
  std::vector<Line> layOut(std::string_view text) const;
  bool oneLine() const { return maxLines_ == 0; }
  int32_t em() const { return font_ ? font_->height() : 0; }
  int32_t margin() const { return padding_ + border_; }
  int32_t visibleLength() const { return (vertical_ ? size_.height : size_.width) - 2 * margin(); }
  int32_t lengthOf(std::string_view text) const;  // along the line
  size_t caretLine() const;
  // From the first visible character or line to the caret, or the end of what is seen: along the line, and across the
  // lines.
  Point caretPlace() const;

  Weak<TextFont> font_;
  ImeContext* ime_ = nullptr;
  Weak<ImeModeIndicator> indicator_;
  Size size_;
  int32_t padding_ = 0, border_ = 0, lineSpacing_ = 0;
  int32_t maxLines_ = 0;    // 0: one that scrolls
  int32_t lineLength_ = 0;  // bytes, where there are several
  size_t maxLength_ = 0;    // 0: it is not created
  bool vertical_ = false;
  std::string text_;
  size_t caret_ = 0, scroll_ = 0;  // bytes; of a single line: where what is visible begins

 private:
  size_t step(size_t from, int32_t characters) const;  // never out of the text
  void moveTo(size_t caret, int32_t scrollStep);       // the view follows
  void changed(int32_t scrollStep);
  void scroll(int32_t characters);
  bool moveLine(int32_t lines);
  void write(std::string_view typed);
  bool insert(std::string_view character);
  size_t caretAt(int32_t along, int32_t across) const;
  void hideCursor();  // while the player writes
  void showCursor();

  bool locked_ = false, focusedByPointer_ = false, cursorHidden_ = false;
};

}  // namespace vn
