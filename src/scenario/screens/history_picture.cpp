#include "scenario/screens/history_picture.h"

#include <array>
#include <bit>
#include <memory>

#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "scenario/nvs/layer_pictures.h"

namespace vn {

namespace {

// SceneRun::recordLayers packs four bytes into a value.
uint8_t byteOf(int32_t value, int index) { return static_cast<uint8_t>(static_cast<uint32_t>(value) >> 8 * index); }

void applyLook(DibSurface& image, uint8_t filter, int32_t mirrorX, int32_t mirrorY, int32_t blur) {
  uint8_t turned = 0;
  if (blur) blurImage(image, blur);
  if (filter) applyColorFilter(image, filter);
  mirrorImage(image, mirrorX, turned, mirrorY, turned);
}

// People on a stage, with their pictures.
struct Cast {
  std::vector<std::unique_ptr<DibSurface>> images;
  std::vector<std::unique_ptr<Sprite>> sprites;

  Cast(YgpPluginHost& host, const std::vector<BacklogList::LayerRecord>& records, DrawStage& stage) {
    constexpr int kAnyAnchor = 5;
    for (const BacklogList::LayerRecord& record : records) {
      const auto& v = record.values;
      auto image = std::make_unique<DibSurface>();
      auto sprite = std::make_unique<Sprite>();
      if (image->LoadImage(host, record.name, kPlainSurface) != 0) continue;
      applyLook(*image, static_cast<uint8_t>(v[2]), byteOf(v[3], 0), byteOf(v[3], 1), byteOf(v[3], 2));
      if (sprite->SetImage(image.get(), nullptr, v[0], v[1]) != 0) continue;
      sprite->SetDrawMode(1);
      sprite->SetOpacity(static_cast<uint8_t>(v[4]));
      if (v[5] != 0) {
        sprite->SetAnchor(kAnyAnchor, v[7], v[8]);
        sprite->SetRotation(v[6], std::bit_cast<float>(v[5]));
      }
      stage.mainList.Insert(sprite.get(), 0, 0);  // the last one stands in front
      images.push_back(std::move(image));
      sprites.push_back(std::move(sprite));
    }
  }
};

}  // namespace

void DrawHistoryPicture(YgpPluginHost& images, const BacklogList::LayerBlock& record, DibSurface& target) {
  constexpr int32_t kBandHeight = 90, kLowerBand = 630;
  const auto& v = record.values;
  DibSurface background, baked;
  DrawStage stage;
  stage.SetTarget(&target, true);
  if (!record.name.empty() && background.LoadImage(images, record.name, kPlainSurface) == 0) {
    applyLook(background, byteOf(v[1], 1), byteOf(v[2], 0), byteOf(v[2], 1), byteOf(v[2], 3));
    if (byteOf(v[2], 2)) {
      background.FillArgbXYWH(0, 0, background.GetWidth(), kBandHeight, 0);
      background.FillArgbXYWH(0, kLowerBand, background.GetWidth(), kBandHeight, 0);
    }
  }
  DibSurface* image = background.GetWidth() > 0 ? &background : nullptr;
  // People who belong to the picture move with it.
  const bool together = byteOf(v[1], 0) != 0;
  if (together) {
    baked.Create(target.GetWidth(), target.GetHeight(), 32, kPlainSurface);
    DrawStage whole;
    whole.SetTarget(&baked, true);
    whole.SetBackgroundColorValue(static_cast<uint32_t>(v[0]), true);
    if (image) showBackground(whole, image, {});
    const Cast cast(images, record.records, whole);
    whole.Compose();
    image = &baked;
  }
  stage.SetBackgroundColorValue(static_cast<uint32_t>(v[0]), true);
  if (image) {
    const auto scale = std::bit_cast<float>(v[9]);
    showBackground(stage, image, {v[3], v[4]});
    const Rect part{v[5], v[6], v[7], v[8]}, page = target.GetFullRect();
    if (part.left != -1)
      stage.PrepareBackground(0, 0, page.right, page.bottom, &part);
    else if (scale != 0)
      stage.SetBackgroundZoom(v[3], v[4], v[10], scale);
  }
  const Cast cast(images, together ? std::vector<BacklogList::LayerRecord>() : record.records, stage);
  stage.Compose();
}

}  // namespace vn
