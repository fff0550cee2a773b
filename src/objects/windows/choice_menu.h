// The selection menu: a column of choices between an optional header and footer. Each choice is a picture with cells
// side by side (normal, hovered, and as the background has them pressed and disabled), shown by a sprite. The factory
// owns it; font, borrowed pictures and draw list may die before it.
#pragma once

#include <optional>

#include "objects/compositor/sprite.h"
#include "objects/windows/choice_list.h"
#include "objects/windows/tinted_picture.h"
#include "objects/windows/ui_window_base.h"

namespace vn {

// Cells in all pictures of a menu. Two belong together: the fourth is there only with both.
struct ChoiceCells {
  int32_t count = 2;  // 1 to 4
  bool pressed = false, disabled = false;
};

template <class Picture>
struct ChoicePictures {
  TintLayers<Picture> choice, header, footer;
};

class ChoiceMenu : public ChoiceList {
 public:
  explicit ChoiceMenu(YgpPluginHost& pictures) : pictures_(pictures) {}

  // --- Settings that count from the next choice on.
  // In a cell: what the highlight fills and the pointer finds, and where in it the text stands.
  void SetTextArea(const Border& area, Point textOffset);
  void SetPressedOffset(Point offset);  // of the text of pressed choices, or of those without such a cell
  // Behind the text of hovered choices: 0 nothing; 1 the colour at the background's opacity; 2 as it is; 3 the inverted
  // background. Unless it is set: 1, but nothing over pictures that have a cell for hovered choices.
  std::optional<uint8_t> highlightMode;
  uint32_t highlightColor = 0x80000080;  // 0xAARRGGBB
  int32_t lowest = INT32_MAX;            // where the menu ends at the latest: many choices stand closer

  // Without choices. `left` is the menu's left side, `centreY` its middle; `size` is that of a choice without pictures,
  // `lineGap` lies between choices when there is neither header nor footer. 0; 1: no font.
  int Init(const StagePlace& place, int32_t left, int32_t centreY, Size size, int32_t lineGap, GlyphFont* font);
  int SetDrawList(DrawList* list);  // without choices. 0
  void Clear();                     // the choices
  void SetFont(GlyphFont* font) { font_ = font; }
  GlyphFont* font() const { return font_.get(); }  // null: none; there can be no choices then

  // 0; 1: no draw list or no font; 2: no memory.
  int AddItem(ChoiceItem item);
  // 0 normal, 1 hovered, 2 pressed, 3 disabled. 0; 1: there is no such choice.
  int SetItemState(int32_t index, uint8_t state);
  bool GetItemPointerPos(int32_t index, Point& place) const;  // on the screen

  // --- Background. A change redraws the choices that there are.
  // Cells without pictures. 0; 1: a bad size; 2: no memory.
  int SetItemSize(Size size, int32_t headerHeight, int32_t footerHeight);
  // 0; 1: bad cells or no picture of a choice; 2 to 8: as TintedPicture, of the choice; 9 to 15 the same of the header,
  // 16 to 22 of the footer. After a failure there are no pictures.
  int LoadImages(const ChoiceCells& cells, const ChoicePictures<std::string_view>& names);
  int SetImages(const ChoiceCells& cells, const ChoicePictures<DibSurface*>& surfaces);
  void ReleaseImages();
  int LoadCheckImage(std::string_view name);  // marks what was chosen before. 0; 1: it cannot be loaded; there is none
  // As UiWindow::SetWindowColor. 0; -1: nothing has changed.
  int SetBackground(uint8_t tint, uint32_t color, uint8_t alpha);

  // Null: there is no such header or footer.
  Sprite* GetSprite(int32_t index) override;
  DibSurface* GetPicture(int32_t index) override;
  int32_t GetContent() const override { return hoveredPart(); }  // -1: none

  // --- As an object of the screen.
  int32_t GetX() const override { return place_.x; }
  int32_t GetY() const override { return place_.y; }
  int32_t GetWidth() const override { return cell_.width; }
  int32_t GetHeight() const override { return height_; }
  int MoveTo(int32_t x, int32_t y) override;  // 0; 1, as of the next ones: no choices
  void Show(bool visible) override;
  bool IsVisible() const override { return !rows_.empty() && rows_[0]->sprite.IsVisible(); }
  int SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) override;
  uint32_t GetPriority() const override { return priority_; }
  void SetOpacity(uint8_t opacity) override;
  uint8_t GetOpacity() const override { return rows_.empty() ? 0 : rows_[0]->sprite.GetOpacity(); }

 protected:
  int32_t partUnder(int32_t x, int32_t y) const override;
  Point pointerPlace(int32_t index) const override;
  bool isDragPoint(int32_t x, int32_t y) const override;
  void showState(int32_t index, uint8_t state) override { SetItemState(index, state); }
  bool showsPress() const override { return cells_.pressed; }

 private:
  struct Row {
    DibSurface picture;
    Sprite sprite;
  };
  // Header or footer.
  struct Cap {
    TintedPicture images;
    DibSurface plain;  // without images
    Sprite sprite;
    int32_t height() const { return sprite.image() ? sprite.Height() : 0; }  // 0: there is none
  };
  template <class Picture>
  int takeImages(const ChoiceCells& cells, const ChoicePictures<Picture>& pictures);
  int take(TintedPicture& to, const TintLayers<std::string_view>& names) { return to.Load(pictures_, names); }
  int take(TintedPicture& to, const TintLayers<DibSurface*>& surfaces) { return to.Use(surfaces); }
  void setCap(Cap& cap, DibSurface* picture, int32_t count);
  void showCaps(bool visible);
  bool makePlain(Cap& cap, int32_t height);
  bool hasCaps() const { return header_.height() || footer_.height(); }
  ChoiceCells cells() const;
  Size cellSize() const;
  uint32_t backgroundColor() const { return uint32_t{alpha_} << 24 | color_; }
  void redraw();  // everything
  bool drawRow(int32_t index);
  void drawText(int32_t index);
  std::string fitText(std::string_view source);  // and the font gets the height for it
  void measure();                                // the menu, when it has got other choices or pictures
  void layOut(Point corner);
  int32_t step() const;  // from choice to choice
  int32_t rowTop(int32_t index) const;
  template <class Visit>
  void forSprites(Visit visit);
  template <class Visit>
  void forSprites(Visit visit) const;

  YgpPluginHost& pictures_;
  Weak<DrawList> drawList_;
  Weak<GlyphFont> font_;
  uint32_t priority_ = 0;
  int32_t left_ = 0, centreY_ = 0, lineGap_ = 0;
  Border textArea_{8, 2, 8, 2};
  Point textOffset_{2, 2}, pressedOffset_;
  Size plainSize_;  // of a choice without pictures
  uint32_t color_ = 0;
  uint8_t tint_ = 1, alpha_ = 128;
  TintedPicture choice_;
  Cap header_, footer_;
  DibSurface check_;
  ChoiceCells cells_;

  std::vector<std::unique_ptr<Row>> rows_;
  Point place_;
  Size cell_;
  int32_t height_ = 0;
};

}  // namespace vn
