// The text window that scripts and scenes make: writes characters, ruby, icons and pictures onto a picture of its own,
// in lines or in columns, over a background of one colour, a picture, or a frame of nine pieces. A sprite shows it.
// Whoever made it owns it; fonts, borrowed pictures and the draw list may die before it.
#pragma once

#include <memory>
#include <optional>

#include "objects/compositor/color_rect_sprite.h"
#include "objects/compositor/sprite.h"
#include "objects/windows/tinted_picture.h"
#include "objects/windows/ui_window_base.h"

namespace vn {

class UiWindow : public UiWindowBase {
 public:
  explicit UiWindow(YgpPluginHost& pictures) : pictures_(pictures) {}

  std::optional<uint32_t> textColor;  // 0xRRGGBB; none: the font's own

  // --- Life. `redraw` begins a new page on a fresh background.
  // A window with a picture and no frame takes the picture's size. 0; 1: no list, no font or no size; 2: no memory, and
  // everything is released.
  int Create(const StagePlace& place, Size size, Point at, GlyphFont* font, GlyphFont* rubyFont);
  // Without `keepPlace` it leaves its draw list.
  virtual void ReleaseResources(bool keepPlace);
  // Without pictures from then on. 0; 1: there is no window yet; 3: as Create.
  int SetSize(Size size);
  // Of a framed window, whose middle gets whole tiles. 0; 1: no frame or no size; 2: no memory, and there is no window
  // until it is created again.
  int Resize(Size size);
  int SetFonts(GlyphFont* font, GlyphFont* rubyFont, bool redraw);  // 0; 1: no font; -1: there is no window yet
  // Columns use the vertical forms of both fonts. The text goes on at the begin of the page. 0; 1, 2: the font cannot
  // be turned; 3, 4: the ruby font.
  int SetVertical(bool on, bool redraw);
  int SetItemsEnabled(bool on, bool redraw);  // 0
  void SetMargins(const Border& margins, bool redraw);
  void SetInsets(const Border& insets, bool redraw);

  // --- Background.
  // As TintedPicture; 9: the window could not be made anew (`recreate` gives it the new picture's size); -1: the
  // picture is smaller than its frame. After a failure there is no picture.
  int LoadWindowPictures(const TintLayers<std::string_view>& names, bool recreate);
  int UseWindowPictures(const TintLayers<DibSurface*>& surfaces, bool recreate);
  void ReleaseWindowPictures(bool redraw);
  // Before there is a picture: its corners, and the tile between them that is repeated; a tile of 0, 0: no frame.
  // False: too late, or bad sizes.
  bool SetFrameInsets(int32_t left, int32_t top, int32_t tileWidth, int32_t tileHeight);
  // `tint` as in TintedPicture. 0; -1: nothing has changed; -2: there is no window yet.
  virtual int SetWindowColor(uint8_t tint, uint32_t color, uint8_t alpha, bool redraw);

  // --- Pages.
  virtual void NewPage(bool redraw);
  void CarriageReturn(bool redraw);  // to the page's begin, with the indent
  int NewLine() override;
  void SetPen(int32_t x, int32_t y);                            // in the text area; -1: as it is
  Point NextCharPosition(int32_t width, int32_t height) const;  // where a thing of that size would go

  // --- Text. 0; -1: after a line break; 1: the page is full, and nothing was read.
  // Writes the first character and takes it off the text; without a font it is only taken off. What follows it in the
  // text decides, too, whether the line ends: give as much as there is.
  int PutCharacter(std::string_view& text, DibSurface* target = nullptr);
  // A picture in the line. Its colour key: the pixel at (keyX, keyY), or, with a negative y, the pixel value x; -1,
  // -1: as it is. 2: it cannot be loaded.
  int PutPicture(std::string_view name, int32_t keyX, int32_t keyY);
  // Upright letters and numbers across a column. 2: there are no columns; 3: no font or no text.
  int DrawUprightRun(std::string_view text);
  Size MeasureText(std::string_view text, bool withEdge);  // along the line, and across; without a font 0
  // In one piece, from the pen moved to (x, y); with -1 for a coordinate it stays.
  void DrawString(std::string_view text, int32_t x, int32_t y);
  // 0: in the middle of the text area; the others in the current line: 1 centred, 2 at its begin, 3 at its end.
  void DrawStringAligned(std::string_view text, uint8_t alignment);
  void DrawStringSpread(std::string_view text, const Rect& rect);  // evenly

  // --- As an object of the screen.
  int MoveTo(int32_t x, int32_t y) override;  // 0; 1: there is no window yet
  void Show(bool visible) override;
  int SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) override;
  void SetOpacity(uint8_t opacity) override;

  Sprite& sprite() { return sprite_; }
  DibSurface& canvas() { return canvas_; }
  Sprite* GetSprite(int32_t) override { return &sprite_; }
  DibSurface* GetPicture(int32_t) override { return &canvas_; }
  int32_t SetContent(const Args& text) override;  // writes it line by line, up to the end of the page; 0

 protected:
  DrawNode& node() override { return sprite_; }
  bool isDragPoint(int32_t x, int32_t y) const override;
  void showHovered(int32_t index, bool on) override;
  bool ready() const { return canvas_.GetWidth() > 0; }

  int32_t previousPen_ = 0;  // along the line, before the last character

 private:
  struct Frame {
    Border corners;  // right and bottom follow from the picture
    Size tile;       // 0, 0: there is none
  };
  int takePictures(int result, bool recreate);
  int makeAnew(Size size);
  void showCanvas(Point at);
  void drawBackground();
  void drawFrame(DibSurface& picture);
  void movePen(Point pen);  // to another line
  void movePenTo(const Rect& box);
  void advancePen(int32_t by);
  // `target` null: onto the window's picture.
  void write(GlyphFont& font, std::string_view text, Point place, DibSurface* target = nullptr, Point* end = nullptr);
  Point textPlace() const;
  void writeRuby(Point place, int32_t advance, DibSurface* target);
  void tellSprite(Rect rect);

  YgpPluginHost& pictures_;
  DibSurface canvas_;
  Sprite sprite_;
  TintedPicture picture_;
  Frame frame_;
  uint32_t color_ = 0;
  uint8_t tint_ = 1, alpha_ = 128;
  std::vector<std::unique_ptr<ColorRectSprite>> highlights_;  // of the hovered or chosen item
  uint32_t highlightColor_ = 0;
};

}  // namespace vn
