// What a run tells the history: pages, with the picture behind those that somebody speaks.
#include <algorithm>
#include <bit>

#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"

namespace vn {

namespace {

int32_t packed(uint8_t a, uint8_t b, uint8_t c, uint8_t d) {
  return static_cast<int32_t>(a | b << 8 | c << 16 | static_cast<uint32_t>(d) << 24);
}

BacklogList::LayerRecord recordOf(const SpriteRecord& sprite) {
  constexpr int32_t kOpaque = 255;
  return {.name = std::string(sprite.imageName.view()),
          .values = {sprite.x - sprite.offsetX, sprite.y - sprite.offsetY, sprite.appliedFilter,
                     packed(sprite.mirroredX, sprite.mirroredY, sprite.blurLevel, 0),
                     sprite.animationFrame < 0 ? kOpaque : sprite.animationFrame, sprite.animationValues[0],
                     sprite.animationValues[1], sprite.animationValues[2], sprite.animationValues[3]}};
}

}  // namespace

void SceneRun::LogText() {
  GatheredText& gathered = scene_.interpreter.gathered;
  if (scene_.state.run.historyPage && !IsHurried(kSkipMode)) scene_.windows.CloseWindow(0);
  if (!gathered.text.empty()) {
    addToHistory();
    if (!gathered.voice.empty()) recordLayers();
  }
  gathered = {};
  EndPageCount();
}

void SceneRun::addToHistory() {
  constexpr int32_t kSpace = 4;
  if (scene_.backlog.capacity() < 1) return;
  RunRecord& run = scene_.state.run;
  const GatheredText& gathered = scene_.interpreter.gathered;
  run.historyPage = true;
  scene_.fonts.panelInUse = true;
  const Size size = scene_.windows.panel().Measure(gathered.text);
  scene_.fonts.panelInUse = false;
  scene_.backlog.Add(BacklogList::TextBlock{.speaker = std::string(gathered.speaker.view()),
                                            .voice = std::string(gathered.voice.view()),
                                            .text = gathered.text,
                                            .height = size.height + kSpace,
                                            .group = run.pageNumber});
}

void SceneRun::recordLayers() {
  if (scene_.backlog.capacity() < 1) return;
  const BackgroundRecord& background = scene_.state.backgrounds[0];
  BacklogList::LayerBlock block{
      .name = std::string(background.imageName.view()),
      .values = {static_cast<int32_t>(background.color),
                 packed(background.overlayMask != 0, background.appliedFilter, 0, 0),
                 packed(background.mirroredX, background.mirroredY, background.banded, background.blurLevel),
                 background.x, background.y, background.viewLeft, background.viewTop, background.viewRight,
                 background.viewBottom, std::bit_cast<int32_t>(background.scale), background.angle}};
  std::vector<const SpriteRecord*> sprites;
  forShownSprites(scene_.state, [&](const SpriteRecord& sprite) { sprites.push_back(&sprite); });
  std::stable_sort(sprites.begin(), sprites.end(), [](const auto* a, const auto* b) { return a->depth > b->depth; });
  for (const SpriteRecord* sprite : sprites) block.records.push_back(recordOf(*sprite));
  scene_.backlog.Add(std::move(block));
}

}  // namespace vn
