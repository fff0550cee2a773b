// Gives a sprite its picture and stands it on a stage in one step: how the player's screens show what they are made of.
#pragma once

#include <optional>
#include <string_view>

#include "base/rect.h"

namespace vn {

class DibSurface;
class DrawStage;
class Sprite;
struct Game;

struct SpritePlace {
  Point at;
  std::optional<Rect> part;  // of the picture; none: all of it
  uint8_t blendMethod = 0;   // 0: as the picture needs it, at full opacity
  uint8_t opacity = 255;
  int32_t priority = -1;  // below 0 it enters no draw list
  bool visible = true;
  bool secondList = false;     // of the stage, instead of the main list
  DrawStage* stage = nullptr;  // null: the screen's
};

// 0; 1 no sprite or image; 2 the picture cannot be loaded; 3 the sprite cannot show it; 4 there is no such draw list:
// the sprite has its picture, but stands nowhere.
int PlaceSprite(Game& game, Sprite* sprite, DibSurface* image, const SpritePlace& place);
// Loads the picture into the surface. `key`: the pixel whose colour is see-through.
int PlaceSpriteFromFile(Game& game, Sprite* sprite, DibSurface* surface, std::string_view name,
                        std::optional<Point> key, const SpritePlace& place);

}  // namespace vn
