// The sprites of SceneLayers: their pictures, places and order.
#include <algorithm>

#include "base/text.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "resources/paths.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/layer_pictures.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/screen_layout.h"

namespace vn {

namespace {

// Pictures are made for the middle of the bottom edge, where their offset puts them.
constexpr int32_t kMiddle = kScreenMiddle.x, kBottom = kScreenSize.height;
constexpr int32_t kOtherPicture = 6;

}  // namespace

// Whose prefix the picture's name begins with, as voices have them.
SceneLayers::Character SceneLayers::characterOf(std::string_view imageName) const {
  // Three characters count, upper and lower case alike. The number runs on over the prefixes of
  // all speakers: if speaker 0 has two and speaker 1 has one, a hit on the last gives index 2 and
  // speaker 1. From the seventh prefix on the index stays 6, as without a hit, but the speaker is
  // still told.
  constexpr size_t kLength = 3;
  const std::string file = GetFileNamePart(imageName, false);
  const std::vector<VoiceGroup>& speakers = scene_.game.scripts.voices.groups;
  int32_t number = 0;
  for (size_t speaker = 0; speaker < speakers.size(); ++speaker) {
    for (const std::string& prefix : speakers[speaker].prefixes) {
      if (compareIgnoringCase(prefix.substr(0, kLength), file.substr(0, kLength)) == 0)
        return {std::min(number, kOtherPicture), static_cast<int32_t>(speaker)};
      ++number;
    }
  }
  return {kOtherPicture};
}

// --- Pictures.

// Nobody asks for an unseen person. Who moves without end comes into sight again by himself.
bool SceneLayers::Shows(const SpriteSlot& slot, std::string_view name) {
  // A filtered or blurred picture does not count as shown, so asking for its name again loads it
  // plain.
  const SpriteRecord& own = *slot.record;
  const bool unseen = own.opacity == 0 || own.turn.scale == static_cast<float>(Sprite::kVanished);
  return slot.entry->sprite && compareIgnoringCase(own.imageName.view(), name) == 0 && own.appliedFilter == 0 &&
         own.blurLevel == 0 && (!unseen || own.loop == kMotionLoops);
}

// 1: no such place; -1: a free place was to be emptied; 2: the picture did not load. The old
// picture is gone by then, and the place ends up free.
int SceneLayers::SetSpriteImage(SpriteId id, std::string_view name, SpriteDepth depth) {
  const SpriteSlot slot = sprite(id);
  if (!slot) return 1;
  SpriteRecord& own = *slot.record;
  if (name.empty()) {
    if (own.characterIndex < 0) return -1;
    scene_.transitions.FinishScreenTransition();
    clear(slot);
    return 0;
  }
  still(id);
  if (Shows(slot, name)) return 0;

  const Point place{own.x, own.y};
  // Copied before the record is cleared, since a name that points into the record would be blanked
  // with it.
  const std::string upperName = toUpper(name);
  clearRecord(own);
  own.imageName = upperName;
  own.characterIndex = characterOf(own.imageName.view()).index;
  own.x = place.x;
  own.y = place.y;
  const RunRecord& options = scene_.state.run;
  // The scene's mode goes before the caller's depth: 1 and 2 are taken as SpriteDepth values,
  // larger ones keep the order.
  if (options.spriteDepthMode != 0) {
    depth = options.spriteDepthMode > 2 ? SpriteDepth::kKeep : static_cast<SpriteDepth>(options.spriteDepthMode);
  }
  if (const int code = LoadSpriteImage(id, depth)) return code;

  if (options.colorFilterMode != 0) return ApplySpriteFilter(id, options.colorFilterMode, false, false);
  constexpr int kFirstTint = 4;  // before those of the classes 1 and 2
  // The class is that of the background on the sprite's own page: 1 gives mode 5, 2 gives mode 6.
  // Pictures with index 6 are not tinted.
  const int tint = record(id.page).filterClass;
  if (own.characterIndex == kOtherPicture || !options.autoTint || tint == 0) return 0;
  return ApplySpriteFilter(id, kFirstTint + tint, false, false);
}

int SceneLayers::LoadSpriteImage(SpriteId id, SpriteDepth depth) {
  const SpriteSlot slot = sprite(id);
  if (!slot) return 1;
  SpriteRecord& own = *slot.record;
  release(*slot.entry);
  // Comes before the insertion below, which takes the final depth from the record. A failed load
  // does not take the move back.
  if (depth == SpriteDepth::kLowest || depth == SpriteDepth::kHighest) moveInGroup(id, depth);
  auto image = std::make_shared<DibSurface>();
  auto shown = std::make_unique<Sprite>();
  if (image->LoadImage(scene_.game.images, own.imageName.view(), kPlainSurface) != 0 ||
      shown->SetImage(image.get(), nullptr, 0, 0) != 0) {
    clearRecord(own);
    return 2;
  }
  // stand() subtracts these again: a picture with the offset 100, placed at kMiddle, gets kMiddle
  // - (kMiddle - 100) = 100, its own offset.
  own.offsetX = kMiddle - image->GetOffsetX();
  own.offsetY = kBottom - image->GetOffsetY();
  shown->SetDrawMode(1);
  if (DrawStage* page = stage(id.page)) page->mainList.Insert(shown.get(), own.depth, 0);
  slot.entry->image = std::move(image);
  slot.entry->sprite = std::move(shown);
  stand(slot, own.x, own.y);
  return 0;
}

// The depth stays, because free places hold their share of the group's depths too; a reset would
// give two places the same one.
void SceneLayers::clearRecord(SpriteRecord& record) {
  record.imageName = "";
  record.characterIndex = -1;
  record.x = record.y = 0;
  record.appliedFilter = record.mirroredX = record.mirroredY = record.blurLevel = record.blurredFirst = 0;
  record.opacity = -1;
  record.turn.scale = 0;
  record.loop = kNoLoop;
}

void SceneLayers::release(SpriteEntry& entry) {
  // The effect ends while its sprite still exists, and the sprite goes before the image whose bare
  // pointer it was given.
  scene_.effects.StopEffect(entry.effect);
  entry.sprite.reset();
  entry.image.reset();
}

void SceneLayers::clear(SpriteSlot slot) {
  if (slot.record->characterIndex < 0) return;
  release(*slot.entry);
  clearRecord(*slot.record);
}

void SceneLayers::ClearLayerPage(int page, int which) {
  scene_.transitions.FinishScreenTransition();
  for (const int number : {0, 1, 2}) {
    if (which != -1 && which != number) continue;
    for (int32_t i = 0; i < group(number).count(); ++i) clear(sprite({i, page, number}));
  }
}

// --- Changes of a picture, which the other page may share. What the sprite does ends.

SceneLayers::SpriteSlot SceneLayers::still(SpriteId id) {
  scene_.transitions.FinishScreenTransition();
  const SpriteSlot slot = sprite(id);
  if (!slot || !slot.entry->sprite) return slot;
  scene_.effects.StopEffect(slot.entry->effect);
  // The record must end with the effect, or a game saved now would be rebuilt with a loop that has
  // stopped.
  slot.record->loop = kNoLoop;
  return slot;
}

int SceneLayers::ApplySpriteFilter(SpriteId id, int mode, bool mirrorX, bool mirrorY) {
  const SpriteSlot slot = still(id);
  if (!slot) return 1;
  SpriteRecord& own = *slot.record;
  SpriteEntry& entry = *slot.entry;
  if (!entry.image || !filterAllowed(own.appliedFilter, mode)) return 2;
  // Must come before the pixels change, or the sprite that shares the image would change with this
  // one.
  makeOwn(entry.image);
  if (mode != 0) {
    // A second filter sets the record back to 0 instead of storing its mode: mode 3 on a plain
    // picture records 3, and one allowed on top of it records 0. Mode 0 leaves just the mirroring.
    own.appliedFilter = own.appliedFilter ? 0 : static_cast<uint8_t>(mode);
    applyColorFilter(*entry.image, mode);
  }
  mirrorImage(*entry.image, mirrorX, own.mirroredX, mirrorY, own.mirroredY);
  entry.sprite->ReplaceImage(entry.image.get());
  return 0;
}

int SceneLayers::BlurSprite(SpriteId id, int radius) {
  const SpriteSlot slot = still(id);
  if (!slot) return 1;
  SpriteEntry& entry = *slot.entry;
  if (!entry.image || slot.record->blurLevel != 0) return 2;
  makeOwn(entry.image);
  slot.record->blurLevel = blurImage(*entry.image, radius);
  slot.record->blurredFirst = slot.record->appliedFilter == 0;
  entry.sprite->ReplaceImage(entry.image.get());
  return 0;
}

// --- Places.

void SceneLayers::stand(SpriteSlot slot, int32_t x, int32_t y) {
  SpriteRecord& own = *slot.record;
  own.x = x;
  own.y = y;
  // Subtracted in 64 bits and clamped, so that extreme numbers stop at the limit instead of
  // overflowing. The sprite must exist.
  slot.entry->sprite->SetPosition(clampTo32(int64_t{x} - own.offsetX), clampTo32(int64_t{y} - own.offsetY));
}

int SceneLayers::PlaceSpriteAtPreset(SpriteId id, int place, bool outside) {
  const SpriteSlot slot = still(id);
  if (!slot) return 1;
  if (!slot.entry->sprite) return 2;
  const SpriteRecord& own = *slot.record;
  // Outside, the picture's offset is added so that stand() cancels it: the sprite's position
  // becomes y = kBottom, x = minus its width, or x = the screen's width, which is just past that
  // edge.
  if (place == 0) {
    stand(slot, kMiddle, outside ? own.offsetY + kBottom : kBottom);
  } else if (place == 1) {
    stand(slot, outside ? own.offsetX - slot.entry->image->GetWidth() : kMiddle / 2, kBottom);
  } else {
    stand(slot, outside ? own.offsetX + kScreenSize.width : kMiddle + kMiddle / 2, kBottom);
  }
  return 0;
}

int SceneLayers::MoveSprite(SpriteId id, int32_t dx, int32_t dy) {
  const SpriteSlot slot = still(id);
  if (!slot) return 1;
  if (!slot.entry->sprite) return 2;
  const SpriteRecord& own = *slot.record;
  // Not a step from where it stands: stand() takes the offsets off again, so dx and dy become the
  // position itself. Two calls with dx 10 leave it at 10, not 20.
  stand(slot, clampTo32(int64_t{own.offsetX} + dx), clampTo32(int64_t{own.offsetY} + dy));
  return 0;
}

// --- Order.

namespace {

void setPriority(const SpriteEntry& entry, int32_t depth, bool behindEqual = false) {
  DrawList* list = entry.sprite ? entry.sprite->list() : nullptr;
  if (!list) return;
  behindEqual ? list->SetPriorityAfterEqual(entry.sprite.get(), depth, false)
              : list->SetPriority(entry.sprite.get(), depth, false);
}

}  // namespace

// The sprite takes the first or the last depth of its group, and those that stood between make room.
void SceneLayers::moveInGroup(SpriteId id, SpriteDepth depth) {
  const DepthRange range = depths(id.group);
  const bool lowest = depth == SpriteDepth::kLowest;
  const SpriteSlot moved = sprite(id);
  const int32_t old = moved.record->depth;
  for (int32_t i = 0; i < group(id.group).count(); ++i) {
    const SpriteSlot other = sprite({i, id.page, id.group});
    int32_t& own = other.record->depth;
    // With depths 10000, 10100 and 10200, moving the middle one to the lowest turns 10000 into
    // 10100, leaves 10200, and gives 10000 to the moved one. The equality skips the moved one
    // itself, and the depths stay distinct.
    if (lowest ? own >= old : own <= old) continue;
    own += lowest ? kDepthStep : -kDepthStep;
    setPriority(*other.entry, own, !lowest);  // the sprite may still be on its way
  }
  // This changes the record alone. The draw list learns of it from the insertion in
  // LoadSpriteImage(), from toEnd() or from ShowDepth().
  moved.record->depth = lowest ? range.lowest : range.highest;
}

// Brings the draw list up to the record after a toEnd() that was not immediate. The sprite is
// found by its address; one that is in no group changes nothing.
void SceneLayers::ShowDepth(const Sprite& sprite) {
  for (const int number : {0, 1, 2}) {
    const Group places = group(number);
    for (size_t i = 0; i < places.entries.size(); ++i) {
      if (places.entries[i].sprite.get() == &sprite) setPriority(places.entries[i], places.records[i].depth);
    }
  }
}

int SceneLayers::toEnd(SpriteId id, SpriteDepth depth, bool immediate) {
  scene_.transitions.FinishScreenTransition();
  const SpriteSlot slot = sprite(id);
  if (!slot) return 1;
  if (!slot.entry->sprite) return 2;
  if (immediate) still(id);
  moveInGroup(id, depth);
  if (immediate) setPriority(*slot.entry, slot.record->depth);
  return 0;
}

}  // namespace vn
