// What a run tells the history: pages, with the picture behind those that somebody speaks.
#include <algorithm>

#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"

namespace vn {

namespace {

// The bit of its group in an overlayMask.
int groupBit(const SpriteRecord& sprite) {
  // Two bounds cut the depths into three ranges with the bits 1, 2 and 4, so a mask of 5 holds the
  // lowest and the highest range.
  return sprite.depth < kLowestDepth[0] ? 1 : sprite.depth < kLowestDepth[2] ? 2 : 4;
}

// The place is kept without the sprite's offset, and an opacity below 0 becomes a full one. A
// sprite is apart when the mask holds some group but not its own: with mask 2, one of bit 1 is
// apart and one of bit 2 is not, and with mask 0 none is.
BacklogList::LayerRecord recordOf(const SpriteRecord& sprite, int overlayMask) {
  constexpr int32_t kOpaque = 255;
  return {.name = std::string(sprite.imageName.view()),
          .look = {.place = {sprite.x - sprite.offsetX, sprite.y - sprite.offsetY},
                   .filter = sprite.appliedFilter,
                   .mirroredX = sprite.mirroredX,
                   .mirroredY = sprite.mirroredY,
                   .blurLevel = sprite.blurLevel,
                   .apart = overlayMask && !(overlayMask & groupBit(sprite)),
                   .opacity = sprite.opacity < 0 ? kOpaque : sprite.opacity,
                   .turn = sprite.turn}};
}

}  // namespace

void SceneRun::LogText() {
  GatheredText& gathered = scene_.interpreter.gathered;
  // Asked before addToHistory, which sets historyPage, so the answer concerns what went into the
  // history before this page.
  if (scene_.state.run.historyPage && !IsHurried(kSkipMode)) scene_.windows.CloseWindow(0);
  if (!gathered.text.empty()) {
    addToHistory();
    if (!gathered.voice.empty()) recordLayers();
  }
  // Cleared even when nothing was added, so that neither text nor voice runs over into the next
  // page.
  gathered = {};
  EndPageCount();
}

void SceneRun::addToHistory() {
  // Without room historyPage stays as it was, and LogText does not take this page for one that the
  // history holds.
  if (scene_.backlog.capacity() < 1) return;
  RunRecord& run = scene_.state.run;
  const GatheredText& gathered = scene_.interpreter.gathered;
  run.historyPage = true;
  scene_.backlog.Add(BacklogList::TextBlock{.speaker = std::string(gathered.speaker.view()),
                                            .voice = std::string(gathered.voice.view()),
                                            .text = gathered.text,
                                            .group = run.pageNumber});
}

void SceneRun::recordLayers() {
  if (scene_.backlog.capacity() < 1) return;
  const BackgroundRecord& background = scene_.state.backgrounds[0];
  // As long as it stands still, it does not matter whether people belong to it.
  const int overlayMask = background.view == scene_.layers.background(0).viewBefore ? 0 : background.overlayMask;
  BacklogList::LayerBlock block{.name = std::string(background.imageName.view()),
                                .look = {.color = background.color,
                                         .withSprites = overlayMask != 0,
                                         .filter = background.appliedFilter,
                                         .mirroredX = background.mirroredX,
                                         .mirroredY = background.mirroredY,
                                         .banded = background.banded,
                                         .blurLevel = background.blurLevel,
                                         .view = background.view}};
  // Pointers will do, since the state does not change before recordOf has copied what it needs.
  std::vector<const SpriteRecord*> sprites;
  forShownSprites(scene_.state, [&](const SpriteRecord& sprite) { sprites.push_back(&sprite); });
  // The greatest depth comes first. Sprites of equal depth keep the order in which forShownSprites
  // gives them: 10, 30, 10 becomes 30, then the first 10, then the second.
  std::stable_sort(sprites.begin(), sprites.end(), [](const auto* a, const auto* b) { return a->depth > b->depth; });
  for (const SpriteRecord* sprite : sprites) block.records.push_back(recordOf(*sprite, overlayMask));
  scene_.backlog.Add(std::move(block));
}

}  // namespace vn
