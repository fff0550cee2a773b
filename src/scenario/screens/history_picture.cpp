#include "scenario/screens/history_picture.h"

#include <memory>

#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "scenario/nvs/layer_pictures.h"

namespace vn {

namespace {

template <class Look>
void applyLook(DibSurface& image, const Look& look, int filter) {
  uint8_t turned = 0;
  if (look.blurLevel) blurImage(image, look.blurLevel);
  if (filter) applyColorFilter(image, filter);
  mirrorImage(image, look.mirroredX, turned, look.mirroredY, turned);
}

// People on a stage, with their pictures.
struct Cast {
  std::vector<std::unique_ptr<DibSurface>> images;
  std::vector<std::unique_ptr<Sprite>> sprites;

  Cast(YgpPluginHost& host, const std::vector<BacklogList::LayerRecord>& records, DrawStage& stage, bool apart) {
    for (const BacklogList::LayerRecord& record : records) {
      const BacklogList::SpriteLook& look = record.look;
      if (apart != (look.apart != 0)) continue;
      auto image = std::make_unique<DibSurface>();
      auto sprite = std::make_unique<Sprite>();
      if (image->LoadImage(host, record.name, kPlainSurface) != 0) continue;
      applyLook(*image, look, look.filter);
      if (sprite->SetImage(image.get(), nullptr, look.place.x, look.place.y) != 0) continue;
      sprite->SetDrawMode(1);
      sprite->SetOpacity(static_cast<uint8_t>(look.opacity));
      if (const auto& [scale, angle, anchor] = look.turn; scale != 0) {
        sprite->SetAnchor(anchor);
        sprite->SetRotation(angle, scaleOf(scale));
      }
      stage.mainList.Insert(sprite.get(), 0, 0);  // the last one stands in front
      images.push_back(std::move(image));
      sprites.push_back(std::move(sprite));
    }
  }
};

}  // namespace

void DrawHistoryPicture(YgpPluginHost& images, const BacklogList::LayerBlock& record, DibSurface& target) {
  const BacklogList::BackgroundLook& look = record.look;
  DibSurface background, baked;
  DrawStage stage;
  stage.SetTarget(&target, true);
  if (!record.name.empty() && background.LoadImage(images, record.name, kPlainSurface) == 0) {
    applyLook(background, look, changesBackgrounds(look.filter) ? look.filter : 0);
    if (look.banded) drawBands(background);
  }
  DibSurface* image = background.GetWidth() > 0 ? &background : nullptr;
  if (look.withSprites) {
    baked.Create(target.GetWidth(), target.GetHeight(), 32, kPlainSurface);
    DrawStage whole;
    whole.SetTarget(&baked, true);
    whole.SetBackgroundColorValue(look.color, true);
    if (image) showBackground(whole, image, {});
    const Cast cast(images, record.records, whole, false);
    whole.Compose();
    image = &baked;
  }
  stage.SetBackgroundColorValue(look.color, true);
  if (image) {
    const auto& [place, part, scale, angle] = look.view;
    showBackground(stage, image, place);
    const Rect page = target.GetFullRect();
    if (part.left != -1)
      stage.PrepareBackground(0, 0, page.right, page.bottom, &part);
    else if (scale != 0)
      stage.SetBackgroundZoom(place.x, place.y, angle, scaleOf(scale));
  }
  const Cast cast(images, record.records, stage, look.withSprites != 0);
  stage.Compose();
}

}  // namespace vn
