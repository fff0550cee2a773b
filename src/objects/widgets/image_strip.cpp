#include "objects/widgets/image_strip.h"

#include <algorithm>

namespace vn {

int ImageStrip::LoadFromFile(YgpPluginHost& pictures, std::string_view name, bool eightBit, int32_t colorKey,
                             const Settings& settings) {
  if (!name.data() || settings.interval == 0 || settings.cells < 1) return 1;
  Clear();
  const int code =
      eightBit ? loaded_.LoadImage8(pictures, name, kPlainSurface) : loaded_.LoadImage(pictures, name, kPlainSurface);
  if (code != 0) return 2;
  if (colorKey != -1) loaded_.SetColorKeyRGB(colorKey >> 16 & 255, colorKey >> 8 & 255, colorKey & 255);
  return setUp(settings);
}

int ImageStrip::UseSurface(DibSurface* cells, const Settings& settings) {
  if (!cells || settings.interval == 0 || settings.cells < 1) return 1;
  Clear();
  lent_ = cells;
  lends_ = true;
  return setUp(settings);
}

int ImageStrip::setUp(const Settings& settings) {
  DibSurface* cells = cellImage();
  if (!cells) return 1;
  target_ = settings.sprite ? settings.sprite->image() : settings.target;
  if (!target_) return settings.sprite ? 3 : 1;
  AddObject(settings.sprite);

  if (settings.blend) cells->GiveAlpha();
  const bool keyed = cells->GetColorKey() != kNoColorKey;
  blend_ = settings.blend && !keyed;
  restores_ = settings.blend || keyed;
  cellWidth_ = cells->GetWidth() / settings.cells;
  cells_ = settings.cells;
  interval_ = settings.interval;
  loopMode_ = settings.loopMode;
  at_ = settings.x == kPictureOffset ? Point{cells->GetOffsetX(), cells->GetOffsetY()} : Point{settings.x, settings.y};
  endMode_ = settings.endMode;
  if (settings.endMode != 2 && !settings.blend) return 0;
  background_ = std::make_unique<DibSurface>();
  if (background_->Create(cellWidth_, cells->GetHeight(), target_->GetBits(), kPlainSurface) == 0) return 0;
  background_.reset();
  return 4;
}

void ImageStrip::Clear() {
  loaded_.Release();
  lent_.reset();
  lends_ = false;
  target_.reset();
  background_.reset();
  objects_.clear();
}

DibSurface* ImageStrip::cellImage() const {
  DibSurface* image = lends_ ? lent_.get() : const_cast<DibSurface*>(&loaded_);
  return image && image->GetPixels() ? image : nullptr;
}

void ImageStrip::AddObject(DrawNode* node) {
  std::erase_if(objects_, [&](const Weak<DrawNode>& each) { return !each || each == node; });
  if (node) objects_.push_back(node);
}

void ImageStrip::RemoveObject(DrawNode* node) {
  std::erase_if(objects_, [&](const Weak<DrawNode>& each) { return each == node; });
}

Rect ImageStrip::place() const {
  DibSurface* cells = cellImage();
  return Rect::at(at_.x, at_.y, cellWidth_, cells ? cells->GetHeight() : 0);
}

void ImageStrip::SaveBackground(DibSurface* from) {
  if (!from) from = target_.get();
  if (!background_ || !from) return;
  const Rect area = place();
  background_->Blt(from, 0, 0, &area);
}

void ImageStrip::restoreBackground(DibSurface& surface) {
  if (background_) surface.Blt(background_.get(), at_.x, at_.y);
}

void ImageStrip::MoveTo(int32_t x, int32_t y, bool background) {
  if (background && target_) restoreBackground(*target_);
  at_ = {x, y};
  if (background) SaveBackground();
}

void ImageStrip::DrawCell(int32_t cell, Sprite* destination) {
  DibSurface* surface = destination ? destination->image() : target_.get();
  DibSurface* cells = cellImage();
  if (!surface || !cells) return;
  if (restores_) restoreBackground(*surface);
  const Rect from = Rect::at(int64_t{cell} * cellWidth_, 0, cellWidth_, cells->GetHeight());
  if (blend_) {
    surface->BlendBlt3(cells, 255, at_.x, at_.y, &from);
  } else if (cells->hasAlpha() || cells->GetBits() == 8) {
    surface->Blt(cells, at_.x, at_.y, &from);
  } else {
    surface->BltColorOnly(cells, at_.x, at_.y, &from);
  }
  tell(destination);
}

void ImageStrip::DrawEnd(Sprite* destination) {
  if (endMode_ <= 0) return DrawCell(clampTo32(-int64_t{endMode_}), destination);
  if (endMode_ == 1) return;
  if (DibSurface* surface = destination ? destination->image() : target_.get()) restoreBackground(*surface);
  tell(destination);
}

void ImageStrip::tell(Sprite* destination) {
  const auto invalidate = [this](DrawNode& node) {
    Rect changed = place();
    node.InvalidateImageRect(changed);
  };
  if (destination) return invalidate(*destination);
  for (const Weak<DrawNode>& object : objects_) {
    if (object) invalidate(*object);
  }
}

}  // namespace vn
