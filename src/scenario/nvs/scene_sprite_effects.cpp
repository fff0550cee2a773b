// The effects of sprites: what takes the place of another picture, moves, or plays parts over it.
#include <bit>
#include <cstdio>

#include "base/text.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "objects/motion/spline_path.h"
#include "resources/paths.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/layer_pictures.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {

namespace {

// The last letter of a picture's name tells how large the character is drawn: S, M or X. 0: another letter.
int sizeClass(std::string_view imageName) {
  std::string name(imageName);
  RemoveFileExtension(name);
  const size_t found = name.empty() ? std::string::npos : std::string_view("SMX").find(name.back());
  return found == std::string::npos ? 0 : static_cast<int>(found) + 2;
}
constexpr int kLargest = 4;

// Pictures may say where the parts of a set lie on them: blocks of a kind, their length (with itself), and records of
// the set's number and a place.
Point placeOfParts(const DibSurface& image, int32_t number) {
  ByteReader data(image.extraData());
  while (data.u8() != 0) {
    const uint32_t length = data.u32();
    ByteReader block(data.bytes(length - sizeof(length)));
    while (block.left() >= 6) {
      const int32_t key = block.u16();
      const int32_t x = block.read<int16_t>(), y = block.read<int16_t>();
      if (key == number) return {x, y};
    }
  }
  return {};
}

// As opaque as the one before, and zoomed and turned about the same point of the screen. Who had faded away or shrunk
// to nothing comes back in full.
void takeLook(const Sprite& before, Sprite& now) {
  if (before.GetOpacity() != 0) now.SetOpacity(before.GetOpacity());
  if (!before.rotated() || before.scale() == Sprite::kVanished || !before.image() || !now.image()) return;
  const DibSurface &old = *before.image(), &own = *now.image();
  const Point anchor = before.anchor();
  now.SetAnchor({clampTo32(int64_t{anchor.x} + old.GetOffsetX() - own.GetOffsetX()),
                 clampTo32(int64_t{anchor.y} + old.GetOffsetY() - own.GetOffsetY())});
  now.SetRotation(before.angle(), before.scale());
}

// Whether the motion leaves somebody unseen who is so already. Who has shrunk to nothing, and does not grow by it, is
// from now on as one who has faded away.
bool staysAway(Sprite& sprite, std::string_view motion) {
  const auto end = [&] {
    SplinePath::EndState state;
    SplinePath::ComputeEndState(motion, &sprite, nullptr, state);
    return state;
  };
  if (sprite.scale() == Sprite::kVanished && !end().zooms) {
    sprite.SetOpacity(0);
    sprite.SetRotation(0, 1);
  }
  return sprite.GetOpacity() == 0 && end().opacity == 0;
}

}  // namespace

// Where a motion leaves its sprite, as "sp_panime" and "sp_change" tell it: floats by their bits, -1 as the opacity
// when the motion has no end.
struct SceneEffects::SpriteEnd {
  int32_t x = 0, y = 0, opacity = -1, depth = 0;
  int32_t scale = std::bit_cast<int32_t>(1.0f), angle = 0;
  int32_t anchorX = 0, anchorY = 0;
  int32_t turns = 0;

  std::vector<ArgValue> outs() { return {&x, &y, &opacity, &depth, &scale, &angle, &anchorX, &anchorY, &turns}; }
};

void SceneEffects::recordEnd(SpriteId id, const SpriteEnd& end, bool immediate) {
  constexpr int kStepsPerTurn = 512;
  SpriteRecord& own = *scene_.layers.sprite(id).record;
  if (end.opacity >= 0) {  // else it stays as it is
    own.x = clampTo32(int64_t{own.offsetX} + end.x);
    own.y = clampTo32(int64_t{own.offsetY} + end.y);
    own.opacity = end.opacity;
    const auto scale = std::bit_cast<float>(end.scale), angle = std::bit_cast<float>(end.angle);
    own.turn = {};
    if (scale != 1 || angle != 0)
      own.turn = {scale, static_cast<int32_t>(angle * kStepsPerTurn), {end.anchorX, end.anchorY}};
  }
  if (end.depth == 1) scene_.layers.SpriteToLowestDepth(id, immediate);
  if (end.depth == 2) scene_.layers.SpriteToHighestDepth(id, immediate);
}

// As the sprite is now.
void SceneEffects::recordLook(SceneLayers::SpriteSlot slot) {
  const Sprite& sprite = *slot.entry->sprite;
  slot.record->opacity = sprite.GetOpacity();
  if (sprite.rotated()) slot.record->turn = {static_cast<float>(sprite.scale()), sprite.angle(), sprite.anchor()};
}

// Motions may bring their sprite to the front or the back of its group.
void SceneEffects::shareDepths(int group) {
  const SceneLayers::DepthRange depths = scene_.layers.depths(group);
  showEnd("sp_panime", {0, depths.lowest, depths.highest});
}

// --- Another picture.

int SceneEffects::StartSpCfade(SpriteId id, std::string_view name, int32_t place, uint32_t duration,
                               SpriteDepth depth) {
  scene_.transitions.FinishScreenTransition();
  const SceneLayers::SpriteSlot slot = scene_.layers.sprite(id);
  if (!slot) return 1;
  SpriteRecord& own = *slot.record;
  if (slot.entry->sprite) {
    if (place < 0 && SceneLayers::Shows(slot, name)) return 0;
  } else {
    if (name.empty()) return 2;
    place = std::max(place, 0);
  }
  const std::shared_ptr<SpriteEntry> old = takeOut(slot);
  if (scene_.layers.SetSpriteImage(id, name, depth) > 0) return 4;
  if (!name.empty() && place >= 0) {
    scene_.layers.PlaceSpriteAtPreset(id, place, false);
  } else if (!name.empty()) {
    takeLook(*old->sprite, *slot.entry->sprite);
    recordLook(slot);
  }
  if (scene_.run.IsHurried(SceneRun::kAtOnce)) return 0;
  return StartEffect(slot.entry->effect, "sp_cfade", id.page,
                     {slot.entry->sprite.get(), old->sprite.get(), own.depth, static_cast<int32_t>(duration), 1}, old)
             ? 5
             : 0;
}

// The sprite leaves its place, which keeps only the record. Whoever gets it lets it die.
std::shared_ptr<SpriteEntry> SceneEffects::takeOut(SceneLayers::SpriteSlot slot) {
  StopEffect(slot.entry->effect);
  slot.record->loop = kNoLoop;
  return std::make_shared<SpriteEntry>(std::exchange(*slot.entry, {}));
}

int SceneEffects::StartSpChange(SpriteId id, std::string_view name, std::string_view motion, int mode,
                                uint32_t duration, SpriteDepth depth, int sizeCheck) {
  constexpr int kAtTheEnd = 1, kFading = 2, kCompareSizes = 2;
  scene_.transitions.FinishScreenTransition();
  const SceneLayers::SpriteSlot slot = scene_.layers.sprite(id);
  if (!slot || name.empty() || mode < 0 || mode > kFading) return 1;
  if (!slot.entry->sprite) return 2;
  SpriteRecord& own = *slot.record;
  if (SceneLayers::Shows(slot, name)) return 3;
  const int32_t character = own.characterIndex, size = sizeClass(own.imageName.view());
  const std::shared_ptr<SpriteEntry> old = takeOut(slot);
  if (scene_.layers.SetSpriteImage(id, name, depth) > 0) return 4;
  // Then he cannot go all the way before the new picture comes.
  if (staysAway(*old->sprite, motion) && mode == kAtTheEnd) mode = kFading;
  takeLook(*old->sprite, *slot.entry->sprite);
  if (mode == kAtTheEnd) slot.entry->sprite->SetOpacity(old->sprite->GetOpacity());  // the old one goes all the way
  recordLook(slot);
  if (motion.empty()) return 0;  // nobody moves
  if (!runs()) {
    const int code = ApplySpPanimeNow(id, motion);
    return code ? code + 5 : 0;
  }
  bool grows = sizeCheck != 0;
  if (sizeCheck >= kCompareSizes) {
    const int newSize = sizeClass(own.imageName.view());
    grows = own.characterIndex == character && newSize != 0 && newSize != size;
  }
  shareDepths(id.group);
  if (StartEffect(slot.entry->effect, "sp_change", id.page,
                  {slot.entry->sprite.get(), old->sprite.get(), motion, mode, own.depth, grows,
                   static_cast<int32_t>(duration), 1},
                  old)) {
    return 5;
  }
  recordEndOf(id);
  return 0;
}

// --- Motions.

void SceneEffects::recordEndOf(SpriteId id) {
  SpriteEnd end;
  const SceneLayers::SpriteSlot slot = scene_.layers.sprite(id);
  if (slot.entry->effect->Query(Args(scene_.game.world, end.outs())) == 0) recordEnd(id, end, false);
  // On its way others may have come to the front or the back behind it.
  slot.entry->effect->onEnd = [layers = Weak(&scene_.layers), sprite = Weak(slot.entry->sprite.get())] {
    if (layers && sprite) layers->ShowDepth(*sprite);
  };
}

int SceneEffects::StartSpPanime(SpriteId id, std::string_view motion, uint32_t duration, bool loop) {
  scene_.transitions.FinishScreenTransition();
  const SceneLayers::SpriteSlot slot = scene_.layers.sprite(id);
  if (!slot) return 1;
  if (!slot.entry->sprite) return 2;
  if (loop && !canBeKept(motion)) return 3;
  SpriteRecord& own = *slot.record;
  StopEffect(slot.entry->effect);
  own.loop = kNoLoop;
  if (duration != 0 && (loop ? on() : runs())) {
    shareDepths(id.group);
    if (StartEffect(slot.entry->effect, "sp_panime", id.page,
                    {slot.entry->sprite.get(), motion, static_cast<int32_t>(duration), loop, !loop})) {
      return 4;
    }
    recordEndOf(id);
  } else if (const int code = ApplySpPanimeNow(id, motion)) {
    return code + 4;
  }
  if (loop) {
    own.loop = kMotionLoops;
    own.motion = motion;
    own.loopValue = static_cast<int32_t>(duration);
  }
  return 0;
}

int SceneEffects::ApplySpPanimeNow(SpriteId id, std::string_view motion) {
  scene_.transitions.FinishScreenTransition();
  const SceneLayers::SpriteSlot slot = scene_.layers.sprite(id);
  if (!slot) return 1;
  if (!slot.entry->sprite) return 2;
  StopEffect(slot.entry->effect);
  slot.record->loop = kNoLoop;
  SpriteEnd end;
  std::vector<ArgValue> words{1, slot.entry->sprite.get(), motion};
  const std::vector<ArgValue> outs = end.outs();
  words.insert(words.end(), outs.begin(), outs.end() - 1);
  const int32_t code = showEnd("sp_panime", words);
  if (code == 0) recordEnd(id, end, true);
  return code;
}

int SceneEffects::StartSpPartsFromFile(SpriteId id, int32_t number, bool loop) {
  constexpr int32_t kSets = 40, kSetsOfLargest = 80, kCharacters = 6;
  scene_.transitions.FinishScreenTransition();
  const SceneLayers::SpriteSlot slot = scene_.layers.sprite(id);
  if (!slot) return 1;
  SpriteRecord& own = *slot.record;
  if (!slot.entry->image) return 2;
  StopEffect(slot.entry->effect);
  own.loop = kNoLoop;
  if (own.characterIndex < 0 || own.characterIndex >= kCharacters) return 3;
  const int32_t ofPicture = number;
  number = clampTo32(int64_t{number} + (sizeClass(own.imageName.view()) == kLargest ? kSetsOfLargest : kSets));
  if (loop ? on() : runs()) {
    char file[32];
    std::snprintf(file, sizeof(file), "SYS/CA0%02d.TXT", number);
    const Sprite& sprite = *slot.entry->sprite;
    const double scale = sprite.rotated() ? sprite.scale() : 1;
    const Point place = placeOfParts(*slot.entry->image, number);
    const auto x = static_cast<int32_t>(sprite.GetDestRect().left + place.x * scale);
    const auto y = static_cast<int32_t>(sprite.GetDestRect().top + place.y * scale);
    if (StartEffect(slot.entry->effect, "sp_parts", id.page, {file, x, y, own.depth - 1, loop, scale, !loop, 0, 0})) {
      return 4;
    }
    const int filter = scene_.state.run.colorFilterMode;
    LayerEffect& parts = *slot.entry->effect;
    for (int32_t i = 0; filter != 0 && parts.GetPicture(i); ++i) applyColorFilter(*parts.GetPicture(i), filter);
  }
  if (loop) {
    own.loop = kPartsLoop;
    own.loopValue = ofPicture;
  }
  return 0;
}

// --- Waiting and stopping.

int SceneEffects::WaitSpriteEffect(SpriteId id, bool skippable) {
  const SceneLayers::SpriteSlot slot = scene_.layers.sprite(id);
  if (!slot) return 3;
  if (!slot.entry->effect) return 0;
  if (std::exchange(slot.record->loop, kNoLoop) == kNoLoop) return wait(slot.entry->effect, skippable);
  StopEffect(slot.entry->effect);
  return 2;
}

int SceneEffects::StopSpriteEffect(SpriteId id, bool immediate) {
  const SceneLayers::SpriteSlot slot = scene_.layers.sprite(id);
  if (!slot) return 1;
  const bool loops = std::exchange(slot.record->loop, kNoLoop) == kMotionLoops;
  if (!immediate && loops) {
    return slot.entry->effect ? slot.entry->effect->Control(Args(scene_.game.world, {0})) : 1;
  }
  StopEffect(slot.entry->effect);
  return 0;
}

}  // namespace vn
