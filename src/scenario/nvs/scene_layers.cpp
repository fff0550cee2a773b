/*
 * Finds, copies, exchanges and empties the layers of the two pages. Each layer has two halves: a
 * record in the scene's state and the picture or sprite kept here. Both halves sit at the same
 * page and index, so whatever moves one moves the other. ResetSceneLayers rebuilds page 1 from
 * page 0, and the two swaps let the pages change places. All sprite access goes through group,
 * which picks the arrays by number.
 */
#include "scenario/nvs/scene_layers.h"

#include <algorithm>
#include <utility>

#include "objects/compositor/sprite.h"
#include "objects/compositor/stage_canvas.h"
#include "scenario/nvs/layer_pictures.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {

// Defaulted here because the header only declares Sprite, and unique_ptr needs the complete type
// to delete one.
SpriteEntry::SpriteEntry() = default;
SpriteEntry::~SpriteEntry() = default;
SpriteEntry::SpriteEntry(SpriteEntry&&) noexcept = default;
SpriteEntry& SpriteEntry::operator=(SpriteEntry&&) noexcept = default;

BackgroundRecord& SceneLayers::record(int page) { return scene_.state.backgrounds[page != 0]; }

DrawStage* SceneLayers::stage(int page) const {
  StageCanvas* canvas = scene_.page(page != 0);
  return canvas ? canvas->GetStage() : nullptr;
}

SceneLayers::Group SceneLayers::group(int number) {
  SceneState& state = scene_.state;
  if (number == 1) return {state.sprites1, entries1_, kLowestDepth[1]};
  if (number == 2) return {state.sprites2, entries2_, kLowestDepth[2]};
  return {state.sprites0, entries0_, kLowestDepth[0]};
}

// Page 1 follows page 0 in the same arrays: with five places, index 3 on page 1 is element 8. An
// index out of range gives an empty slot, which spritesOf uses as its end mark.
SceneLayers::SpriteSlot SceneLayers::sprite(SpriteId id) {
  const Group places = group(id.group);
  if (id.index < 0 || id.index >= places.count()) return {};
  const int32_t at = id.page != 0 ? places.count() + id.index : id.index;
  return {&places.records[at], &places.entries[at]};
}

SceneLayers::DepthRange SceneLayers::depths(int number) {
  const Group places = group(number);
  // Places lie one step apart, so five places reach four steps above the lowest.
  return {places.depth, places.depth + kDepthStep * (places.count() - 1)};
}

// --- Pages.

// Both pages then share their pictures. What moves on either comes to its end, for a copy cannot go on.
void SceneLayers::copySprite(int number, int index) {
  const SpriteSlot from = still({index, 0, number}), to = sprite({index, 1, number});
  to.record->depth = from.record->depth;
  // An empty place hands over only its depth; the rest of the record stays as ClearLayerPage left
  // it.
  if (!from.entry->sprite) return;
  scene_.effects.StopEffect(to.entry->effect);
  auto copy = std::make_unique<Sprite>();
  copy->CopyFrom(from.entry->sprite.get());
  // The list gets a bare pointer, while the entry below becomes the owner.
  if (DrawStage* next = stage(1)) next->mainList.Insert(copy.get(), to.record->depth, 0);
  to.entry->sprite = std::move(copy);
  to.entry->image = from.entry->image;
  *to.record = *from.record;
}

void SceneLayers::ResetSceneLayers() {
  SetBackgroundColor(record(0).color, 1);
  ClearLayerPage(1, -1);
  const int baked = record(0).overlayMask;
  if (background(0).image) {
    background(1).image = background(0).image;
    background(1).drawnOn = background(0).drawnOn;
    if (background(0).drawnOn && background(0).effect) makeOwn(background(1).image);  // the other one may still change
    record(1) = record(0);
    record(1).overlayMask = 0;
    StartBgAnime({}, 0, 0, 1);
    // Works from the record, so it must follow the assignment above.
    ShowView(1);
  } else {
    copyAnimation();
  }
  for (const int number : {0, 1, 2}) {
    for (int i = 0; i < group(number).count(); ++i) copySprite(number, i);
  }
  // The copied record starts with an empty overlayMask, so the sprites of those groups must show
  // themselves on page 1.
  if (baked) setVisible(1, baked, true);
}

namespace {

void toggle(int32_t& page) { page = page == 0; }

// What a screen effect says of the two pages when they change places.
void exchangePages(ScreenEffectRecord& effect) {
  using enum ScreenEffectRecord::Kind;
  auto& p = effect.parameters;
  if (effect.movesBackground() || effect.kind == kMovie) return toggle(effect.first);
  switch (effect.kind) {
    case kFree:
      break;
    case kQuake:  // a quake shakes one, the other, or both
      std::swap(p[3], p[4]);
      break;
    case kParts:  // parts stand on one page, or are shown on either
      if (p[2] == 2) {
        std::swap(p[0], p[1]);
      } else {
        toggle(p[2]);
      }
      break;
    case kCross:  // a cross-fade keeps a copy of the first or the second picture, and may exchange them
      // 0 stays 0, 1 becomes 2, and 2 becomes 1.
      if (p[0] != 0) p[0] = p[0] == 1 ? 2 : 1;
      toggle(p[1]);
      break;
    default:  // noise and weather: shown on either
      std::swap(p[0], p[1]);
  }
}

}  // namespace

// Screen effects name pages by number, so their records are rewritten too and keep following the
// same picture.
void SceneLayers::SwapBackgroundPages() {
  std::swap(record(0), record(1));
  std::swap(background(0), background(1));
  for (ScreenEffectRecord& effect : scene_.state.run.screenEffects) exchangePages(effect);
}

// Exchanges the two halves of each array: with five places, elements 0 to 4 trade with 5 to 9.
void SceneLayers::SwapLayerGroupPages() {
  for (const int number : {0, 1, 2}) {
    const Group places = group(number);
    const auto records = places.records.begin() + places.count();
    std::swap_ranges(places.records.begin(), records, records);
    const auto entries = places.entries.begin() + places.count();
    std::swap_ranges(places.entries.begin(), entries, entries);
  }
}

std::vector<SceneLayers::SpriteSlot> SceneLayers::spritesOf(int page, int groupMask) {
  // Bit 0 stands for group 1 and bit 1 for group 0, so mask 5 means groups 1 and 2.
  constexpr int kNumbers[] = {1, 0, 2};  // by the mask's bits
  std::vector<SpriteSlot> found;
  for (int bit = 0; bit < 3; ++bit) {
    if ((groupMask & 1 << bit) == 0) continue;
    for (SpriteId id{0, page, kNumbers[bit]}; const SpriteSlot slot = sprite(id); ++id.index) found.push_back(slot);
  }
  return found;
}

void SceneLayers::setVisible(int page, int groupMask, bool visible) {
  for (const SpriteSlot& slot : spritesOf(page, groupMask)) {
    // spritesOf also returns places where nothing stands.
    if (slot.entry->sprite) slot.entry->sprite->SetVisible(visible);
  }
}

void SceneLayers::Clear() {
  for (const int page : {0, 1}) {
    SetBackgroundImage({}, page);
    // Without a name this only ends the page's animation.
    StartBgAnime({}, 0, 0, page);
    scene_.effects.StopLayerEffect(page);
    ClearLayerPage(page, -1);
  }
}

}  // namespace vn
