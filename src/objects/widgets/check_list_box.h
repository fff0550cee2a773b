// A list of text lines that scrolls: the player selects one, and checks any of them when the list has icons for that.
// Only the lines in view are drawn, however long the list is. Scripts fill it; the factory owns it.
#pragma once

#include "objects/text/glyph_font.h"
#include "objects/widgets/scroll_bar.h"
#include "objects/widgets/surface_panel.h"

namespace vn {

class CheckListBox : public SurfacePanel {
 public:
  explicit CheckListBox(YgpPluginHost& pictures) : pictures_(pictures), bar_(pictures) {}

  // 0xAARRGGBB
  struct Look {
    uint32_t paper = 0xC0C0DCC0, hoverFrame = 0xFFFF9CBF, selection = 0xC00B2BD7;
    bool checkNewLines = true;
  } look;
  struct Setup {
    GlyphFont* font = nullptr;
    int32_t height = 0;  // below 0: in lines
    int32_t width = 0;   // of the texts
    Point at;
    ScrollBar::Picture bar;  // a thumb, with a frame that shows it disabled
    int32_t barLength = 0;
    Point barAt;
    uint8_t barBlendMethod = 2;
    std::string_view icons = {};  // unchecked, the same hovered, checked, the same hovered; none: lines have no checks
    int32_t lineGap = 0;
  };
  // May be repeated, and ends with an empty list. 0; 1: no list, font, width, height or thumb, or that does not fit
  // into the bar; 2: no such icons; 3: no memory; 4: the thumb cannot be loaded.
  int Init(const StagePlace& place, const Setup& setup);
  void Release();

  // Texts without data count as empty. A line without a face has that of the font. 0; 1: no font, as in the next ones.
  int AddLine(std::string_view text, std::string_view face, bool scrollToEnd);
  int Select(int32_t line);  // and scrolls it into view; a line that is not there: none
  int32_t selected() const { return selected_; }
  int32_t lineCount() const { return static_cast<int32_t>(lines_.size()); }
  int SetCheck(int32_t line, bool checked, bool redraw);  // also 1: there are no checks; 2: no such line
  bool GetCheck(int32_t line) const;
  void ScrollToEnd();
  void Redraw();

  ScrollBar& bar() { return bar_; }
  int32_t pageUpAction = 0, pageDownAction = 0;  // GameActions; 0: none

  UiKind GetType() const override { return UiKind::kCheckListBox; }
  std::vector<UiObject*> GetParts() override { return {this, &bar_}; }
  int32_t SetContent(const Args& line) override { return Select(line.number(0)); }
  int32_t GetContent() const override { return selected_; }
  int MoveTo(int32_t x, int32_t y) override;
  void Show(bool visible) override;
  int SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) override;
  int MoveToList(DrawList* list) override;
  void SetOpacity(uint8_t opacity) override;
  bool SetEnabled(bool enabled) override;
  bool HitTest(int32_t x, int32_t y) override { return sprite_.HitTest(x, y, false); }
  void OnPointerEnter() override;
  void OnPointerMove(int32_t x, int32_t y) override;
  void OnPointerLeave() override;
  bool OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) override;
  void OnFocusGained(UiObject* previous, bool forward) override;
  void OnFocusLost(UiObject* next) override;
  bool OnKey(const KeyBindingTable& keys) override;

 private:
  struct Line {
    std::string text, face;
    bool checked;
  };
  // What the pointer or the keys are on.
  struct Spot {
    int32_t line = -1;
    bool icon = false;
    bool operator==(const Spot&) const = default;
  };
  // It is reached through the list: keys pass it by.
  class Bar : public ScrollBar {
   public:
    using ScrollBar::ScrollBar;
    void OnFocusGained(UiObject*, bool forward) override { parent()->PassFocus(forward); }
  };

  bool ready() const { return font_ && picture_.GetWidth() > 0; }
  int32_t pitch() const { return lineHeight_ + lineGap_; }
  int64_t wholeLines(int64_t height) const { return (height + pitch() - 1) / pitch() * pitch(); }
  int32_t scrolled() const { return std::max(bar_.value(), 0); }
  void measure(int32_t value);
  void drawLine(int32_t line, int32_t y);
  void hover(Spot spot);
  void hoverLine(int64_t line);  // the nearest there is, and scrolls it into view
  void scrollIntoView(int32_t line);
  void activate(Spot spot);

  YgpPluginHost& pictures_;
  Weak<GlyphFont> font_;
  int32_t lineHeight_ = 0, lineGap_ = 0, barLength_ = 0;
  DibSurface icons_;
  int32_t iconWidth_ = 0;
  std::vector<Line> lines_;
  size_t measured_ = 0;  // how many of them the bar knows
  int32_t selected_ = -1;
  Spot hovered_, remembered_;  // where the keys go on when nothing is hovered
  Bar bar_;
};

}  // namespace vn
