#include "objects/widgets/surface_sprite.h"

#include "base/text.h"
#include "objects/widgets/bevel.h"

namespace vn {

int32_t SurfaceSprite::shownFrame() const {
  switch (GetState()) {
    case ButtonState::kNormal:
      return 0;
    case ButtonState::kHover:
      return 1;
    case ButtonState::kPressed:
      return frames_.pressed ? 2 : 1;
    case ButtonState::kDisabled:
      return frames_.disabled ? 2 + frames_.pressed : 0;
  }
  return 0;
}

void SurfaceSprite::clear() {
  SurfaceObjectBase::clear();
  font_.reset();
  labelText_.clear();
}

int SurfaceSprite::LoadImage(const StagePlace& place, std::string_view name, Frames frames, const PictureLook& look) {
  if (!place.list || !name.data()) return 1;
  frames_ = frames;
  return showFile(place, name, frameCount(), look);
}

int SurfaceSprite::SetImageRef(const StagePlace& place, DibSurface* image, Frames frames, const PictureLook& look) {
  if (!place.list || !image || !image->GetPixels()) return 1;
  frames_ = frames;
  return showImage(place, image, frameCount(), look);
}

int SurfaceSprite::ReloadImage(std::string_view name) {
  if (!name.data()) return 1;
  PictureLook look = look_;
  look.x = GetX();
  look.y = GetY();
  look.blendMethod = sprite_.GetBlendMethod();
  look.opacity = GetOpacity();
  return LoadImage({drawList(), GetPriority(), GetTag()}, name, frames_, look) == 0 ? 0 : 2;
}

int SurfaceSprite::SetText(std::string_view label) {
  if (!label.data()) return 1;
  const Rect bounds = GetPlace();
  return CreateTextButton({drawList(), GetPriority(), GetTag()}, label, font_.get(), bounds, frames_.disabled) == 0 ? 0
                                                                                                                    : 2;
}

int SurfaceSprite::CreateTextButton(const StagePlace& place, std::string_view label, TextFont* font, const Rect& bounds,
                                    bool disabledFrame) {
  if (!place.list) return 1;
  std::string text = font ? font->labelText(label) : std::string();
  Size size{clampTo32(bounds.width()), clampTo32(bounds.height())};
  Rect box;
  bool centred = true;
  if (font) {
    if (size.width > 0 && font->escapement() == 0) {
      text = font->CutLines(text, size.width);
      // Japanese letters have a little room at both sides, which may be missing. Others would lose a stroke, and nobody
      // would know the half of a first letter.
      const int32_t length = font->MeasureString(text).size.width - font->MeasureString("").size.width;
      centred = length <= size.width + (isLeadByte(text[0]) ? font->height() / 4 : 0);
    }
    const TextExtent extent = font->MeasureString(text, true);
    box = font->RotateRect(extent.offset.x, extent.offset.y, extent.size.width, extent.size.height);
    if (size.width == 0) size.width = clampTo32(box.width() + 8);
    if (size.height == 0) size.height = clampTo32(box.height() + 8);
  } else if (size.width < 8 || size.height < 8) {
    return 1;
  }
  startAnew(place);
  frames_ = {disabledFrame, true};
  labelText_ = std::move(text);
  font_ = font;
  const int64_t width = int64_t{size.width} * frameCount();
  if (width != clampTo32(width) || surface_.Create(static_cast<int32_t>(width), size.height, 32, kPlainSurface) != 0) {
    return fail(2);
  }
  const int64_t left = centred ? (size.width - box.width()) >> 1 : 0;
  const Point labelAt{static_cast<int32_t>(left) - box.left,
                      static_cast<int32_t>((size.height - box.height()) >> 1) - box.top};
  for (int32_t frame = 0; frame < frameCount(); frame++) paintFrame(frame, size, labelAt);

  const uint8_t opacity = faceColor >> 24;
  rectHitTest = true;
  return showFrames(place, &surface_, frameCount(),
                    {.x = bounds.left, .y = bounds.top, .blendMethod = 0, .opacity = opacity ? opacity : uint8_t{255}});
}

// Frame 0 has the face with its text; the hovered and the pressed one are copies of it under a tint.
void SurfaceSprite::paintFrame(int32_t frame, Size size, Point label) {
  const int32_t x = frame * size.width, width = size.width, height = size.height;
  Bevel bevel(faceColor);
  const auto fill = [&](Rect rect, uint32_t color) {
    rect = rect.moved(x, 0);
    if (!rect.empty()) surface_.FillArgb(color, &rect);
  };
  const auto copyFace = [&](const Rect& from, Point to) {
    if (!from.empty()) surface_.Blt(&surface_, x + to.x, to.y, &from);
  };
  const auto tint = [&](Rect rect) {
    rect = rect.moved(x, 0);
    if (!rect.empty()) surface_.FillColor(tintColor >> 16, tintColor >> 8, tintColor, tintColor >> 24, &rect);
  };

  const bool pressed = frame == 2;
  if (frame == 0 || frame == 3) {
    const bool disabled = frame == 3;
    const Rect face{1, 1, width - 2, height - 2};
    fill(face, faceColor);
    if (font_) {
      paintLabel(Rect::at(x, 0, width, height), label, disabled);
    } else {
      DrawFace(surface_, face.moved(x, 0), disabled);
    }
  } else if (pressed) {
    copyFace({1, 1, width - 3, height - 3}, {2, 2});
    fill({1, 1, width - 1, 2}, bevel.shade);
    fill({1, 2, 2, height - 1}, bevel.shade);
    tint({3, 3, width - 3, height - 3});
  } else {
    copyFace({1, 1, width - 2, height - 2}, {1, 1});
    tint({2, 2, width - 3, height - 3});
  }

  if (pressed) bevel.light = bevel.dark = 0;
  paintBevel(surface_, Rect{0, 0, width, height}.moved(x, 0), bevel);
}

void SurfaceSprite::paintLabel(const Rect& frame, Point at, bool disabled) {
  DibSurface cell;  // a text that is too long ends with its frame
  if (cell.Create(static_cast<int32_t>(frame.width()), static_cast<int32_t>(frame.height()), 32, kPlainSurface) != 0)
    return;
  cell.Blt(&surface_, 0, 0, &frame);
  TextFont& font = *font_;
  const auto look = std::tuple(font.textColor, font.edgeMode, font.edgeColor, font.shadow);
  if (disabled) {  // engraved
    font.textColor = 0x808080;
    font.edgeMode = kShadowEdge;
    font.edgeColor = 0xFFFFFF;
    font.shadow = {1, 1};
  }
  font.DrawStringOnImage(&cell, at.x, at.y, labelText_);
  surface_.Blt(&cell, frame.left, frame.top);
  std::tie(font.textColor, font.edgeMode, font.edgeColor, font.shadow) = look;
}

}  // namespace vn
