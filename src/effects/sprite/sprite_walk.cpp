/*
 * Carries the state of a path over to a sprite. Prepare comes first, once the path has its keys
 * and the sprite its picture; then Advance gives the place for a time and Show applies it, while
 * ShowEnd puts the sprite where the path finishes. Zoom and angle follow the path only if
 * transforms is set.
 */
#include "effects/sprite/sprite_walk.h"

#include "base/number.h"
#include "objects/compositor/draw_list.h"

namespace vn {

int32_t stepsOfTurns(double turns) { return truncated(turns * 512); }

void SpriteWalk::Prepare() {
  const SplinePath& path = way.path;
  transforms = path.zooms || path.turns;
  if (!transforms) return;
  sprite->SetAnchor(path.startAnchor);
  constexpr int32_t kEighthOfTurn = 64;  // needs the largest room
  const double zoom = std::min(path.largestZoom, sprite->largestScale(path.turns ? kEighthOfTurn : 0));
  if (path.turns) {
    sprite->ResetTransform(zoom);
  } else {
    // Zooming without turning needs just the enlarged size: 200 by 100 at 1.5 gives 300 by 150.
    sprite->CreateWorkSurface(truncated(sprite->Width() * zoom), truncated(sprite->Height() * zoom));
  }
  const PathKey& first = path.keys().front();
  sprite->SetRotation(stepsOfTurns(first.angle), first.zoom);
}

void SpriteWalk::bringTo(SplinePath::Depth depth) {
  DrawList* list = sprite ? sprite->list() : nullptr;
  if (!list) return;
  if (depth == SplinePath::kFront) list->SetPriority(sprite.get(), depths.front, false);
  if (depth == SplinePath::kBack) list->SetPriorityAfterEqual(sprite.get(), depths.back, false);
}

std::optional<PathWalk::Place> SpriteWalk::Advance(uint32_t now) {
  if (!sprite) return {};
  return way.Advance(now, [&](const PathKey& key) {
    if (key.kind == PathKey::kToFront) bringTo(SplinePath::kFront);
    if (key.kind == PathKey::kToBack) bringTo(SplinePath::kBack);
    if (key.kind == PathKey::kAnchor && key.isUsed) sprite->SetAnchor({key.x, key.y});
  });
}

void SpriteWalk::Show(const PathWalk::Place& place, PointF beside) {
  const auto& [from, to, part] = place;
  const Point at = way.At(place, beside);
  sprite->SetPosition(at.x, at.y);
  // The difference is cut toward zero as a signed number before it is added: half way from 255 to
  // 0, -127.5 becomes -127 and the opacity 128.
  sprite->SetOpacity(static_cast<uint8_t>(from.opacity + static_cast<int32_t>((to.opacity - from.opacity) * part)));
  if (!transforms) return;
  sprite->SetRotation(stepsOfTurns(from.angle + (to.angle - from.angle) * part),
                      from.zoom + (to.zoom - from.zoom) * part);
}

void SpriteWalk::ShowEnd(Point moved) {
  const PathKey* end = way.path.lastPoint();
  // Stands before the check because the depth counts even for a path without a point; bringTo
  // tests the sprite itself.
  bringTo(way.path.depth);
  if (!sprite || !end) return;
  sprite->SetPosition(clampTo32(int64_t{end->x} + moved.x), clampTo32(int64_t{end->y} + moved.y));
  sprite->SetOpacity(end->opacity);
  if (!transforms) return;
  sprite->SetAnchor(way.path.endAnchor);
  sprite->SetRotation(stepsOfTurns(end->angle), end->zoom);
}

}  // namespace vn
