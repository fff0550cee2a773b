// A field in which the player types a name or a few lines: paper, text, a caret that blinks, and at the caret what an
// input method is composing. The factory owns it; scripts read the text at an address that stays the same.
#pragma once

#include "objects/compositor/color_rect_sprite.h"
#include "objects/compositor/sprite.h"
#include "objects/widgets/text_entry_base.h"
#include "words/script_memory.h"

namespace vn {

// How text entries begin.
struct TextEntryDefaults {
  int32_t maxLength = 255;  // bytes, of those with one line
  uint32_t paper = 0xC0C0DCC0, ink = 0;
  // Of the text that is being composed; 0 and -1: as the entry has it.
  int32_t compositionLength = 0;
  uint32_t compositionColors[2] = {0xFFFFFFFF, 0xFFFFFFFF};
};

class TextEntry : public TextEntryBase {
 public:
  struct Setup {
    Point at;
    int32_t width = 0;  // along the text
    int32_t lines = 0;  // 0: one that scrolls, else 2 or more
    int32_t padding = 2, lineSpacing = 0;
    bool border = true;
  };
  // A font that is turned by 270 degrees writes in columns. 0; 1: no list, no font or no room for a character; 2: no
  // memory.
  int Create(const StagePlace& place, const Setup& setup, TextFont* font, const TextEntryDefaults& looks,
             ImeContext& ime, ScriptMemory& memory);
  ~TextEntry() override;

  int32_t SetContent(const Args& text) override;
  int32_t GetContent() const override { return static_cast<int32_t>(shared_.address()); }
  Sprite* GetSprite(int32_t) override { return &sprite_; }
  DibSurface* GetPicture(int32_t) override { return &surface_; }
  int MoveTo(int32_t x, int32_t y) override;
  void Show(bool visible) override;
  int SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) override;
  void SetOpacity(uint8_t opacity) override;
  int Tick(uint32_t now) override;

 protected:
  DrawNode& node() override { return sprite_; }
  void RedrawText() override;
  void ShowCaret() override;
  void HideCaret() override;
  void UpdateComposition() override;
  void HideComposition() override { composition_.SetVisible(false); }

 private:
  Rect cellAt(Point place, int32_t length) const;  // on the field's picture; a place as caretPlace() tells it
  void drawBorder();
  void drawAt(DibSurface& surface, Point place, std::string_view text);
  int32_t endOfPicture() const;
  size_t firstComposed(int32_t room) const;
  void drawComposition();

  ScriptMemory* memory_ = nullptr;
  ScriptBlock shared_;
  TextEntryDefaults looks_;
  DibSurface surface_, composed_;
  Sprite sprite_, composition_;
  ColorRectSprite caretBar_;
  std::optional<uint32_t> caretSince_;  // when it was shown last; nothing while it is not
  Composition shownComposition_;
};

}  // namespace vn
