// Leads a sprite along a path: where it stands, how opaque it is, how it is zoomed and turned, and how far in front.
// "sp_panime" owns one, "sp_change" too, and "sp_parts" one for each part that moves.
#pragma once

#include "effects/layer/path_walk.h"
#include "objects/compositor/sprite.h"

namespace vn {

// The priorities to which commands of a path bring the sprite.
struct SpriteDepths {
  uint32_t front = 0, back = 0;
};

class SpriteWalk {
 public:
  PathWalk way;
  SpriteDepths depths;
  Weak<Sprite> sprite;
  bool transforms = false;  // the way zooms or turns the sprite

  // Gives the sprite room for what the way makes of it.
  void Prepare();
  // Nothing at the end, or when the sprite has gone.
  std::optional<PathWalk::Place> Advance(uint32_t now);
  void Show(const PathWalk::Place& place, PointF beside = {});  // as SplinePath::At
  void ShowEnd(Point moved = {});                               // when the way has a point at all

 private:
  void bringTo(SplinePath::Depth depth);
};

// 512 steps a turn, as sprites have it.
int32_t stepsOfTurns(double turns);

}  // namespace vn
