// Draws the messages of scripts into a picture: token by token, page by page, and their speakers' names and choices.
// Game owns the one, whose message windows of scripts show, too; the picture, what shows it and the font belong to the
// scripts and may die before it.
#pragma once

#include "display/images/dib_surface.h"
#include "objects/compositor/draw_node.h"
#include "objects/text/glyph_font.h"
#include "objects/text/message_text_parser.h"

namespace vn {

class TextDrawer : public MessageTextParser {
 public:
  using MessageTextParser::MessageTextParser;

  struct Binding {
    Weak<DibSurface> target;
    Weak<DrawNode> shownBy;  // told what has changed
    Weak<GlyphFont> font;
    Point start;
    bool withAlpha = false;   // the target's own alpha counts
    bool centreWide = false;  // centres double-byte characters in cells of the font's height
    int32_t characterGap = 0;
  };
  int Setup(const Binding& binding);  // 0; 1: no target or no font

  // With `wholeRun` the characters up to the next sign. The kind of the token at which it has stopped, in whose place a
  // wait or a tag is the script's business; 1 also without a target or a text.
  int DrawNext(bool wholeRun);
  // From the text's begin; as ScanToBreak, and -1 also without a target when it draws.
  int SkipAhead(int32_t tags, bool draw);
  bool Redraw();  // the page, up to the position. False: there is nothing

  // Draws elsewhere, or with another font, in place of what was bound. 0; 1 no target or font; 2 no text; 3 failed.
  struct Elsewhere {
    DibSurface* target = nullptr;
    GlyphFont* font = nullptr;
    std::optional<bool> withAlpha;
  };
  int DrawName(uint32_t field, Point at, const Elsewhere& elsewhere);  // as GetNameField
  int DrawTableString(int32_t index, Point at, const Elsewhere& elsewhere);

  bool SavePosition();     // false: there is no text
  bool RestorePosition();  // false: that text is no longer the current one
  Point pen() const { return pen_; }

 protected:
  void OnTextChanged() override {
    pen_ = binding_.start;
    seenTo_ = 0;
  }

 private:
  void drawRun(size_t from, size_t to);
  void drawCharacter(std::string_view text);
  int drawText(std::string_view text, Point at, const Elsewhere& elsewhere);

  Binding binding_;
  Point pen_;
  size_t seenTo_ = 0;  // behind the sign that ends the page, which is seen until the next one begins
  uint32_t savedText_ = 0;
  size_t savedPosition_ = 0;
};

}  // namespace vn
