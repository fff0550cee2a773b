// What UiWindow writes into its page.
#include <algorithm>

#include "objects/text/text_scan.h"
#include "objects/windows/ui_window.h"

namespace vn {

namespace {

constexpr uint8_t kOpaque = 255;

}  // namespace

// The font draws below a horizontal line's pen, and to the left of a column's.
Point UiWindow::textPlace() const {
  const int32_t room = lineHeight_ - font_->height();
  return vertical_ ? Point{pen_.x - (room >> 1), pen_.y} : Point{pen_.x, pen_.y + room};
}

void UiWindow::tellSprite(Rect rect) { sprite_.InvalidateImageRect(rect); }

void UiWindow::advancePen(int32_t by) {
  previousPen_ = along(pen_);
  (vertical_ ? pen_.y : pen_.x) += layout.characterGap + by;
}

void UiWindow::write(GlyphFont& font, std::string_view text, Point place, DibSurface* target, Point* end) {
  const uint32_t own = std::exchange(font.textColor, textColor.value_or(font.textColor));
  Rect drawn;
  font.DrawString(target ? target : &canvas_, place.x, place.y, text, &drawn, end);
  font.textColor = own;
  if (!target) tellSprite(drawn);
}

int UiWindow::PutCharacter(std::string_view& text, DibSurface* target) {
  const Writing writing(*this);
  const WrittenGlyph glyph = writtenGlyphAt(text);
  const bool breaks = breaksBefore(text);
  if (breaks && NewLine() != 0) return 1;
  text.remove_prefix(glyph.length);
  if (!font_ || glyph.length == 0) return 0;
  lastCharacter_ = glyph.code;
  startItemRect();

  const int32_t cell = font_->height();
  const bool centred = layout.centreWide && glyph.code > 0xFF;
  Point place = textPlace();
  if (centred) (vertical_ ? place.y : place.x) += (cell - font_->MeasureString(glyph.text).size.width) >> 1;
  Point end = place;
  write(*font_, glyph.text, place, target, &end);
  const int32_t advance = centred ? cell : along(end) - along(place);
  if (!ruby_.empty()) writeRuby(textPlace(), advance, target);
  advancePen(advance);
  return breaks ? -1 : 0;
}

void UiWindow::writeRuby(Point place, int32_t advance, DibSurface* target) {
  const std::string text = writtenText(std::exchange(ruby_, {}));
  if (!rubyFont_) return;
  const int32_t before = (advance - rubyFont_->MeasureString(text).size.width) / 2;
  const int32_t beside = layout.rubyGap + rubyFont_->height();
  place = vertical_ ? Point{place.x + beside, place.y + before} : Point{place.x + before, place.y - beside};
  write(*rubyFont_, text, place, target);
}

int32_t UiWindow::SetContent(const Args& content) {
  if (GetType() != UiKind::kWindow) return kNoSuchThing;
  const Writing writing(*this);
  std::string_view text = content.text(0);
  while (!text.empty()) {
    if (text[0] == '\r' || text[0] == '\n') {
      text.remove_prefix(text.starts_with("\r\n") ? 2 : 1);
      if (NewLine() != 0) return 0;
    } else if (PutCharacter(text) > 0) {
      return 0;
    }
  }
  return 0;
}

int UiWindow::PutPicture(std::string_view name, int32_t keyX, int32_t keyY) {
  DibSurface picture;
  if (picture.LoadImage(pictures_, name, kPlainSurface) != 0) return 2;
  if (keyY >= 0) {
    picture.SetColorKeyAt(keyX, keyY);
  } else if (keyX != -1) {
    picture.SetRawColorKey(static_cast<uint32_t>(keyX));
  }
  const bool breaks = layout.wrap && along(pen_) > wrapLimit();
  if (breaks && NewLine() != 0) return 1;
  startItemRect();
  lastCharacter_ = 0;
  const Point place = NextCharPosition(picture.GetWidth(), picture.GetHeight());
  picture.GiveAlpha();
  canvas_.BlendBlt3(&picture, kOpaque, place.x, place.y);
  tellSprite(Rect::at(place.x, place.y, picture.GetWidth(), picture.GetHeight()));
  advancePen(vertical_ ? picture.GetHeight() : picture.GetWidth());
  return breaks ? -1 : 0;
}

int UiWindow::DrawUprightRun(std::string_view text) {
  if (!vertical_) return 2;
  if (!font_ || text.empty()) return 3;
  const bool breaks = layout.wrap && pen_.y > wrapLimit();
  if (breaks && NewLine() != 0) return 1;
  const Writing writing(*this);
  const std::string face = font_->faceName();
  const int32_t angle = font_->escapement();
  if (font_->SetFaceName(face.substr(face.starts_with('@') ? 1 : 0)) != 0 || font_->SetEscapement(0) != 0) return 3;
  startItemRect();
  lastCharacter_ = 0;
  const std::string written = writtenText(text);
  const int32_t width = font_->MeasureString(written).size.width;
  write(*font_, written, {pen_.x - ((lineHeight_ + width) >> 1), pen_.y});
  font_->SetFaceName(face);
  font_->SetEscapement(angle);
  advancePen(font_->height());
  return breaks ? -1 : 0;
}

Size UiWindow::MeasureText(std::string_view text, bool withEdge) {
  const Writing writing(*this);
  return font_ ? font_->MeasureString(writtenText(text), withEdge).size : Size();
}

void UiWindow::DrawString(std::string_view text, int32_t x, int32_t y) {
  if (!font_) return;
  const Writing writing(*this);
  SetPen(x, y);
  startItemRect();
  const Point place = textPlace();
  Point end = place;
  write(*font_, writtenText(text), place, nullptr, &end);
  lastCharacter_ = 0;
  advancePen(along(end) - along(place));
}

// Moves the pen so that text in the font's direction fills `box`, whose size is the text's.
void UiWindow::movePenTo(const Rect& box) {
  const int32_t room = lineHeight_ - font_->height();
  movePen(vertical_ ? Point{box.right + (room >> 1), box.top} : Point{box.left, box.top - room});
}

void UiWindow::DrawStringAligned(std::string_view source, uint8_t alignment) {
  if (!font_) return;
  const Writing writing(*this);
  const Rect area{margins_.left - insets_.left, margins_.top - insets_.top,
                  size_.width - margins_.right + insets_.right, size_.height - margins_.bottom + insets_.bottom};
  const int32_t side = vertical_ ? size_.height : size_.width;
  const std::string text = font_->CutLines(writtenText(source), side);
  const Size size = font_->MeasureString(text).size;
  // What does not fit begins where all text does, or as much earlier as the window has room.
  const auto placeIn = [&](int32_t from, int32_t to, int32_t length) {
    from = std::min(from, std::max(side - length, 0));
    const int32_t free = std::max(to - from - length, 0);
    return alignment == 2 ? from : alignment == 3 ? from + free : from + free / 2;
  };
  const Point pen = pen_;
  if (vertical_) {
    const int32_t x = area.left + static_cast<int32_t>(area.width() - size.height) / 2;
    movePenTo(Rect::at(x, placeIn(area.top, area.bottom, size.width), size.height, size.width));
    if (alignment != 0) pen_.x = pen.x;
  } else {
    const int32_t y = area.top + static_cast<int32_t>(area.height() - size.height) / 2;
    movePenTo(Rect::at(placeIn(area.left, area.right, size.width), y, size.width, size.height));
    if (alignment != 0) pen_.y = pen.y;
  }
  DrawString(text, -1, -1);
}

void UiWindow::DrawStringSpread(std::string_view text, const Rect& rect) {
  if (!font_ || text.empty()) return;
  const Writing writing(*this);
  const Rect area{sane(rect.left) - insets_.left, sane(rect.top) - insets_.top, sane(rect.right) + insets_.right,
                  sane(rect.bottom) + insets_.bottom};
  int32_t count = 0;
  for (size_t at = 0, length; (length = writtenGlyphAt(text, at).length) != 0; at += length) ++count;
  const int32_t length = static_cast<int32_t>(vertical_ ? area.height() : area.width());
  const int32_t cell = font_->height();
  const int32_t free = length - font_->MeasureString(writtenText(text)).size.width, gap = free / (count + 1);
  const int32_t before = (free - gap * (count + 1)) / 2 + gap;
  if (vertical_) {
    movePenTo(Rect::at(area.left + (area.width() - cell) / 2, area.top + before, cell, 0));
  } else {
    movePenTo(Rect::at(area.left + before, area.top + (area.height() - cell) / 2, 0, cell));
  }
  const TextLayout usual = layout;
  layout.wrap = layout.centreWide = false;
  layout.characterGap = gap;
  while (!text.empty()) PutCharacter(text);
  layout = usual;
}

}  // namespace vn
