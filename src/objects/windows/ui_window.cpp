#include "objects/windows/ui_window.h"

#include <algorithm>

#include "display/kernels/blend_tables.h"

namespace vn {

namespace {

constexpr uint8_t kBlendByAlpha = 2;  // of sprites

}  // namespace

// --- Life.

int UiWindow::Create(const StagePlace& place, Size size, Point at, GlyphFont* font, GlyphFont* rubyFont) {
  const DibSurface* picture = picture_.get();
  if (picture && frame_.tile == Size()) size = {picture->GetWidth(), picture->GetHeight()};
  if (!place.list || !font || size.width < 1 || size.height < 1) return 1;
  ReleaseResources(place.list == drawList());
  if (canvas_.Create(size.width, size.height, 32, kPlainSurface) != 0) {
    ReleaseResources(false);
    return 2;
  }
  size_ = size;
  setDrawList(place.list);
  showCanvas(at);
  SetPriority(place.priority, place.tag, true);
  SetFonts(font, rubyFont, true);
  return 0;
}

void UiWindow::ReleaseResources(bool keepPlace) {
  highlights_.clear();
  if (!keepPlace) setDrawList(nullptr);
  sprite_.Reset();
  canvas_.Release();
  size_ = {};
  font_.reset();
  rubyFont_.reset();
}

void UiWindow::showCanvas(Point at) {
  const uint8_t opacity = GetOpacity();
  canvas_.setHasAlpha(true);
  sprite_.SetImage(&canvas_, nullptr, at.x, at.y);
  sprite_.SetBlendMethod(kBlendByAlpha);
  sprite_.SetOpacity(opacity);
}

int UiWindow::makeAnew(Size size) {
  return Create({drawList(), GetPriority(), GetTag()}, size, {GetX(), GetY()}, font(), rubyFont());
}

int UiWindow::SetSize(Size size) {
  if (!ready()) return 1;
  ReleaseWindowPictures(false);
  return makeAnew(size) == 0 ? 0 : 3;
}

int UiWindow::Resize(Size size) {
  if (size.width < 1 || size.height < 1 || frame_.tile == Size() || !picture_.get()) return 1;
  const auto wholeTiles = [](int32_t side, int32_t corners, int32_t tile) {
    const int64_t middle = std::max(int64_t{side} - corners, int64_t{0});
    return clampTo32((middle + tile - 1) / tile * tile + corners);
  };
  size = {wholeTiles(size.width, frame_.corners.left + frame_.corners.right, frame_.tile.width),
          wholeTiles(size.height, frame_.corners.top + frame_.corners.bottom, frame_.tile.height)};
  highlights_.clear();
  if (canvas_.Create(size.width, size.height, 32, kPlainSurface) != 0) return 2;
  size_ = size;
  showCanvas({GetX(), GetY()});
  Refresh();
  NewPage(true);
  return 0;
}

int UiWindow::SetFonts(GlyphFont* font, GlyphFont* rubyFont, bool redraw) {
  if (!font) return 1;
  if (!ready()) return -1;
  font_ = font;
  rubyFont_ = rubyFont;
  Refresh();
  if (redraw) NewPage(true);
  return 0;
}

int UiWindow::SetVertical(bool on, bool redraw) {
  turnsFonts_ = true;
  const bool turned = std::exchange(vertical_, on) != on;
  if (redraw || turned) NewPage(redraw);
  UpdateLineHeight();
  Refresh();
  const int refused = Writing(*this).result;
  return refused == 0 ? 0 : 2 * refused - on;
}

int UiWindow::SetItemsEnabled(bool on, bool redraw) {
  itemsEnabled_ = on;
  if (!on) ClearItems();
  if (redraw) NewPage(true);
  return 0;
}

void UiWindow::SetMargins(const Border& margins, bool redraw) {
  margins_ = sane(margins);
  Refresh();
  if (redraw) NewPage(true);
}

void UiWindow::SetInsets(const Border& insets, bool redraw) {
  insets_ = sane(insets);
  if (redraw) NewPage(true);
}

// --- Background.

int UiWindow::LoadWindowPictures(const TintLayers<std::string_view>& names, bool recreate) {
  if (names.picture.empty() && names.shape.empty() && names.plain.empty()) return 1;
  return takePictures(picture_.Load(pictures_, names), recreate);
}

int UiWindow::UseWindowPictures(const TintLayers<DibSurface*>& surfaces, bool recreate) {
  const int result = picture_.Use(surfaces);
  return result == 1 ? 1 : takePictures(result, recreate);
}

int UiWindow::takePictures(int result, bool recreate) {
  if (result == 0 && frame_.tile != Size()) {
    frame_.corners.right = picture_.get()->GetWidth() - frame_.corners.left - frame_.tile.width;
    frame_.corners.bottom = picture_.get()->GetHeight() - frame_.corners.top - frame_.tile.height;
    if (frame_.corners.right < 0 || frame_.corners.bottom < 0) result = -1;
  }
  if (result == 0) {
    picture_.Compose(tint_, color_, alpha_);
    if (recreate && ready() && makeAnew(size_) != 0) result = 9;
  }
  if (result != 0) ReleaseWindowPictures(true);
  return result;
}

void UiWindow::ReleaseWindowPictures(bool redraw) {
  picture_.Release();
  if (redraw) NewPage(true);
}

bool UiWindow::SetFrameInsets(int32_t left, int32_t top, int32_t tileWidth, int32_t tileHeight) {
  const Size tile{tileWidth, tileHeight};
  if (picture_.get() || left < 0 || top < 0 || (tile != Size() && (tileWidth < 1 || tileHeight < 1))) return false;
  frame_ = {{left, top, 0, 0}, tile};
  return true;
}

int UiWindow::SetWindowColor(uint8_t tint, uint32_t color, uint8_t alpha, bool redraw) {
  color &= 0xFFFFFF;
  if (tint == tint_ && color == color_ && alpha == alpha_) return -1;
  tint_ = tint;
  color_ = color;
  alpha_ = alpha;
  picture_.Compose(tint, color, alpha);
  if (!ready()) return -2;
  if (redraw) NewPage(true);
  return 0;
}

void UiWindow::drawBackground() {
  if (!picture_.get()) {
    canvas_.FillArgb(alpha_ ? uint32_t{alpha_} << 24 | color_ : 0);
    return;
  }
  picture_.PaintOnto(canvas_, [this](DibSurface& picture) {
    if (frame_.tile == Size()) {
      canvas_.Blt(&picture, 0, 0);
    } else {
      drawFrame(picture);
    }
  });
}

void UiWindow::drawFrame(DibSurface& picture) {
  // The lines between the nine pieces, in the picture and in the window.
  const Border& corners = frame_.corners;
  const int32_t fromX[] = {0, corners.left, corners.left + frame_.tile.width, picture.GetWidth()};
  const int32_t fromY[] = {0, corners.top, corners.top + frame_.tile.height, picture.GetHeight()};
  const int32_t toX[] = {0, corners.left, size_.width - corners.right, size_.width};
  const int32_t toY[] = {0, corners.top, size_.height - corners.bottom, size_.height};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      const Rect piece{fromX[column], fromY[row], fromX[column + 1], fromY[row + 1]};
      const Rect place{toX[column], toY[row], toX[column + 1], toY[row + 1]};
      if (piece.empty() || place.empty() || !canvas_.SetClipRect(&place)) continue;
      if (piece.width() == 1 && piece.height() == 1) {
        canvas_.FillArgb(picture.GetPixel(piece.left, piece.top), &place);
        continue;
      }
      for (int32_t y = place.top; y < place.bottom; y += static_cast<int32_t>(piece.height())) {
        for (int32_t x = place.left; x < place.right; x += static_cast<int32_t>(piece.width())) {
          canvas_.Blt(&picture, x, y, &piece);
        }
      }
    }
  }
  canvas_.SetClipRect(nullptr);
}

// --- Pages.

void UiWindow::movePen(Point pen) {
  endItemRect();
  pen_ = pen;
  previousPen_ = along(pen);
}

void UiWindow::NewPage(bool redraw) {
  ClearIndent();
  ruby_.clear();
  CarriageReturn(redraw);
}

void UiWindow::CarriageReturn(bool redraw) {
  movePen(vertical_ ? Point{size_.width - margins_.right + 1, margins_.top + indent_}
                    : Point{margins_.left + indent_, margins_.top});
  if (!redraw || !ready()) return;
  drawBackground();
  ClearItems();
  newPart();
  lastCharacter_ = 0;
  pageFull_ = false;
  UpdateLineHeight();
  sprite_.SetDirty(true);
}

int UiWindow::NewLine() {
  const int32_t oldHeight = lineHeight_, oldPitch = linePitch_;
  UpdateLineHeight();
  const auto fits = [this](int32_t behind) {
    const int64_t needed = int64_t{lineHeight_} + layout.lineGap + behind;
    return vertical_ ? pen_.x - needed > margins_.left : pen_.y + needed <= size_.height - margins_.bottom;
  };
  if (!fits(oldPitch)) {
    lineHeight_ = oldHeight;
    linePitch_ = oldPitch;
    return 1;
  }
  const int32_t step = layout.lineGap + oldPitch;
  movePen(vertical_ ? Point{pen_.x - step, margins_.top + indent_} : Point{margins_.left + indent_, pen_.y + step});
  pageFull_ = !fits(linePitch_);
  return 0;
}

void UiWindow::SetPen(int32_t x, int32_t y) {
  const Point pen{x == -1 ? pen_.x : margins_.left + sane(x), y == -1 ? pen_.y : margins_.top + sane(y)};
  if ((vertical_ ? x : y) == -1) {
    pen_ = pen;
  } else {
    movePen(pen);
    UpdateLineHeight();
  }
}

Point UiWindow::NextCharPosition(int32_t width, int32_t height) const {
  return vertical_ ? Point{pen_.x - ((lineHeight_ - width) >> 1) - width, pen_.y}
                   : Point{pen_.x, pen_.y + lineHeight_ - height};
}

// --- As an object of the screen.

int UiWindow::MoveTo(int32_t x, int32_t y) {
  if (!ready()) return 1;
  x = sane(x);
  y = sane(y);
  const Point way{clampTo32(int64_t{x} - GetX()), clampTo32(int64_t{y} - GetY())};
  for (const auto& highlight : highlights_) highlight->MoveBy(way.x, way.y);
  sprite_.SetPosition(x, y);
  return 0;
}

void UiWindow::Show(bool visible) {
  UiWindowBase::Show(visible);
  for (const auto& highlight : highlights_) highlight->SetVisible(visible);
}

int UiWindow::SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) {
  const int result = UiWindowBase::SetPriority(priority, newTag, keepIfSame);
  for (const auto& highlight : highlights_) {
    if (highlight->list()) highlight->list()->SetPriority(highlight.get(), priority, false);
  }
  return result;
}

void UiWindow::SetOpacity(uint8_t opacity) {
  UiWindowBase::SetOpacity(opacity);
  for (const auto& highlight : highlights_) highlight->SetOpacity(BlendProduct[opacity][highlightColor_ >> 24]);
}

bool UiWindow::isDragPoint(int32_t x, int32_t y) const {
  const Rect text{margins_.left, margins_.top, size_.width - margins_.right, size_.height - margins_.bottom};
  const Point place{x, y};
  if (!picture_.get() || !canvas_.GetFullRect().contains(place) || text.contains(place)) return false;
  return canvas_.GetPixel(x, y) >> 24 >= dragAlpha;
}

void UiWindow::showHovered(int32_t index, bool on) {
  highlights_.clear();
  if (!on || !drawList()) return;
  highlightColor_ = items()[index].highlight;
  for (const Rect& rect : items()[index].rects) {
    const Point at = moved({GetX(), GetY()}, {rect.left, rect.top});
    auto highlight = std::make_unique<ColorRectSprite>();
    highlight->Setup(static_cast<int32_t>(rect.width()), static_cast<int32_t>(rect.height()), highlightColor_, at.x,
                     at.y);
    highlight->SetOpacity(BlendProduct[GetOpacity()][highlightColor_ >> 24]);
    highlight->SetVisible(IsVisible());
    drawList()->Insert(highlight.get(), GetPriority(), GetTag());
    highlights_.push_back(std::move(highlight));
  }
}

}  // namespace vn
