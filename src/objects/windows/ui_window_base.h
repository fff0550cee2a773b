// What every text window has beside its picture: the layout of a page of text, whose lines break as in Japanese books,
// and selectable items in it (links, choices), which pointer and keys enter and activate. UiWindow is the one that
// draws; whoever made a window owns it.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "objects/text/glyph_font.h"
#include "objects/windows/selectable_parts.h"

namespace vn {

struct Border {
  int32_t left = 0, top = 0, right = 0, bottom = 0;
};

// Distances in a window or a menu come from scripts: none is so long that sums of them could overflow.
inline int32_t sane(int32_t distance) { return std::clamp(distance, -(1 << 24), 1 << 24); }
inline Border sane(const Border& b) { return {sane(b.left), sane(b.top), sane(b.right), sane(b.bottom)}; }

// How text is set. Owners write it directly and call Refresh.
struct TextLayout {
  bool wrap = true;         // break lines by themselves
  bool centreWide = false;  // centre double-byte characters in cells of the font's height
  bool ruby = true;         // lines keep room for ruby
  int32_t wrapReserve = 2;  // cells before the end of a line that only marks may use that must not begin the next one
  int32_t lineGap = 0, characterGap = 0, rubyGap = 0;
  int32_t minimumLineHeight = 0;
};

// A part of the text that can be chosen.
struct WindowItem : SelectablePart {
  uint32_t highlight = 0;   // 0xAARRGGBB, over its text while hovered
  bool closed = false;      // its text is complete, and the player can choose it
  std::vector<Rect> rects;  // in the window, one for each line
};

class UiWindowBase : public SelectableParts<DrawnObject> {
 public:
  TextLayout layout;

  UiKind GetType() const override { return UiKind::kWindow; }
  int32_t GetWidth() const override { return size_.width; }
  int32_t GetHeight() const override { return size_.height; }

  GlyphFont* font() const { return font_.get(); }  // null: none; the window then writes nothing
  GlyphFont* rubyFont() const { return rubyFont_.get(); }
  const Border& margins() const { return margins_; }  // around the text
  const Border& insets() const { return insets_; }    // around each line
  bool vertical() const { return vertical_; }         // columns, from right to left
  bool pageFull() const { return pageFull_; }         // no further line fits

  // --- Lines.
  Point pen() const { return pen_; }  // where the next character goes
  int32_t lineHeight() const { return lineHeight_; }
  int32_t UpdateLineHeight();  // from the fonts; the step from line to line
  bool Refresh();              // takes a changed layout over; false without a font
  virtual int NewLine() = 0;   // 0; 1: it does not fit, and the pen stays
  bool NewLineIfWrapping() { return NewLine() != 0 && layout.wrap; }  // true: the page is full
  // Further lines begin here.
  void SetIndentHere() { indent_ = vertical_ ? pen_.y - margins_.top : pen_.x - margins_.left; }
  void ClearIndent() { indent_ = 0; }
  // Waits for the next character, over which it is drawn. False without a ruby font.
  bool SetRuby(std::string_view text);

  // --- Items.
  // 0; 1: items are not enabled, or one is open. The text that is drawn until EndItem belongs to it.
  int BeginItem(WindowItem item);
  void EndItem();
  void ClearItems();
  const std::vector<WindowItem>& items() const { return items_; }
  bool ActivateItem(int32_t index);  // as if the player had chosen it; false: no such item

 protected:
  int32_t partCount() const override { return static_cast<int32_t>(items_.size()); }
  const SelectablePart& part(int32_t index) const override { return items_[index]; }
  bool canChoose(int32_t index) const override { return items_[index].closed; }
  int32_t partUnder(int32_t x, int32_t y) const override;
  Point pointerPlace(int32_t index) const override;
  bool pressPart(const MouseInput& mouse) override;
  bool pressPart(const KeyBindingTable& keys) override;

  // Fonts are shared: while one of these lives, they have the size and the direction of this window's text. Whatever
  // measures or draws a text holds one.
  class Writing {
   public:
    explicit Writing(UiWindowBase& window);
    ~Writing();
    Writing(const Writing&) = delete;
    int result = 0;  // 1: the font could not be turned; 2: the ruby font

   private:
    struct Before {
      Weak<GlyphFont> font;
      int32_t height, angle;
      bool columns;
    };
    UiWindowBase& window_;
    std::vector<Before> before_;
    const bool inner_;  // another one does it
  };
  int32_t letterHeight() const { return letterHeight_.value_or(font_ ? font_->height() : 0); }
  void setLetterHeight(std::optional<int32_t> height);  // none: that of the font

  // Whether the line must end before the next character, which begins `text`. What follows in the text counts: marks
  // that must not begin a line take the character before them along.
  bool breaksBefore(std::string_view text) const;
  void startItemRect();  // before something is drawn
  void endItemRect();
  // Along the line: x, or y in columns.
  int32_t along(Point point) const { return vertical_ ? point.y : point.x; }
  int32_t lineEnd() const { return vertical_ ? size_.height - margins_.bottom : size_.width - margins_.right; }
  int32_t wrapLimit() const;  // behind it stands only what is tied to the character before

  Weak<GlyphFont> font_, rubyFont_;
  Size size_;
  Border margins_{8, 8, 8, 8}, insets_{2, 2, 2, 2};
  Point pen_;
  int32_t lineHeight_ = 0, linePitch_ = 0, indent_ = 0;
  std::string ruby_;
  uint16_t lastCharacter_ = 0;
  bool vertical_ = false, pageFull_ = false, itemsEnabled_ = false;
  bool turnsFonts_ = false;  // lines or columns were asked for; else the text runs as the font does
  std::optional<int32_t> letterHeight_;

 private:
  int32_t fontHeight_ = 0;  // that it has for others, while this window writes
  bool writing_ = false;
  std::vector<WindowItem> items_;
  bool itemOpen_ = false, rectOpen_ = false;  // both are the last ones
};

}  // namespace vn
