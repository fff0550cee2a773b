#include "scenario/engine/place_sprite.h"

#include "display/screen/display.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "scenario/engine/game.h"

namespace vn {

int PlaceSprite(Game& game, Sprite* sprite, DibSurface* image, const SpritePlace& place) {
  if (!sprite || !image) return 1;
  if (sprite->SetImage(image, place.part ? &*place.part : nullptr, place.at.x, place.at.y) != 0) return 3;
  if (place.blendMethod != 0) {
    sprite->SetBlendMethod(place.blendMethod);
    sprite->SetOpacity(place.opacity);
  }
  sprite->SetVisible(place.visible);
  if (place.priority < 0) return 0;
  DrawStage* stage = place.stage ? place.stage : ResolveStage(game.display.GetScreenImage());
  DrawList* list = !stage ? nullptr : place.secondList ? stage->secondList() : &stage->mainList;
  if (!list) return 4;
  list->Insert(sprite, static_cast<uint32_t>(place.priority), static_cast<int32_t>(game.screen.spriteOwner));
  return 0;
}

int PlaceSpriteFromFile(Game& game, Sprite* sprite, DibSurface* surface, std::string_view name,
                        std::optional<Point> key, const SpritePlace& place) {
  if (!sprite || !surface) return 1;
  if (surface->LoadImage(game.images, name, kPlainSurface) != 0) return 2;
  if (key) surface->SetColorKeyAt(key->x, key->y);
  return PlaceSprite(game, sprite, surface, place);
}

}  // namespace vn
