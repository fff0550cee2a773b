/*
 * Moves a sprite along a path read from a motion text. Start parses the text into the walk and
 * begins it, Update shows the place for the time or, when there is none left, the end. Query reads
 * the end from the path. ApplyNow needs no effect: it shows a text's end at once, or sets the
 * depths that effects made later copy.
 */
#include "effects/sprite/sp_panime_effect.h"

#include <bit>

#include "words/args.h"

namespace vn {

namespace {

// Results go out as whole numbers, so a float travels as its bits: 1.0 is sent as 1065353216.
int32_t asFloat(double value) { return std::bit_cast<int32_t>(static_cast<float>(value)); }

}  // namespace

SpPanimeEffect::SpPanimeEffect(const EffectServices& services, std::shared_ptr<const SpriteDepths> depths) {
  walk_.way.random = &services.random;
  // A copy, so depths set later do not change a motion under way.
  walk_.depths = *depths;
}

int SpPanimeEffect::Start(StageCanvas*, const Args& args) {
  auto* sprite = args.object<Sprite>(0);
  if (!sprite || !sprite->image()) return refuse(1, kNoSprite);
  if (!sprite->list()) return refuse(2, kNoSprite);
  SplinePath& path = walk_.way.path;
  const uint32_t duration = args.word(2);
  // Must stand before Parse, for the points whose text gives no time.
  path.defaultDuration = duration;
  if (path.Parse(args.text(1), sprite, nullptr) != 0) return 2;
  walk_.sprite = sprite;
  walk_.Prepare();
  walk_.way.loops = args.flag(3);
  walk_.way.Begin(duration);
  drawsWhileIdle_ = args.flag(4);
  if (duration != 0) return 0;
  Finish();
  return -1;
}

bool SpPanimeEffect::Update(uint32_t now) {
  const std::optional<PathWalk::Place> place = walk_.Advance(now);
  if (place) {
    walk_.Show(*place);
  } else {
    Finish();
  }
  return !place;
}

int32_t SpPanimeEffect::Control(const Args& args) {
  if (args.flag(0)) return 1;
  walk_.way.loops = false;
  return 0;
}

int32_t SpPanimeEffect::tellEnd(const Args& outs, const SpriteWalk& walk, Point moved) {
  constexpr int32_t kNoPoint = -1;
  const SplinePath& path = walk.way.path;
  if (path.keys().empty()) return 1;
  const PathKey* end = path.lastPoint();
  // Without an end point the opacity is -1 and place, zoom and angle are not written, so callers
  // must look at the opacity first.
  outs.out(2).set(end ? end->opacity : kNoPoint);
  if (end) {
    outs.out(0).set(clampTo32(int64_t{end->x} + moved.x));
    outs.out(1).set(clampTo32(int64_t{end->y} + moved.y));
    outs.out(4).set(asFloat(end->zoom));
    outs.out(5).set(asFloat(end->angle));
  }
  outs.out(3).set(path.depth);
  outs.out(6).set(path.endAnchor.x);
  outs.out(7).set(path.endAnchor.y);
  outs.out(8).set(asFloat(walk.transforms));
  return 0;
}

int32_t SpPanimeEffect::ApplyNow(const Args& args, SpriteDepths& depths) {
  if (!args.flag(0)) {
    depths = {args.word(1), args.word(2)};
    return 0;
  }
  auto* sprite = args.object<Sprite>(1);
  if (!sprite || !sprite->image()) return 1;
  SplinePath::EndState end;
  // A bad text returns here, before the sprite is touched.
  if (const int code = SplinePath::ComputeEndState(args.text(2), sprite, nullptr, end)) return code;
  sprite->SetPosition(end.at.x, end.at.y);
  sprite->SetOpacity(end.opacity);
  if (end.zooms || end.turns) {
    sprite->SetAnchor(end.anchor);
    // What the text leaves alone, turn or zoom, keeps the sprite's present value.
    sprite->SetRotation(end.turns ? stepsOfTurns(end.angle) : sprite->angle(), end.zooms ? end.zoom : sprite->scale());
  }
  // Zoom and angle are read back from the sprite, whose angle has 512 steps to a turn: 128 gives
  // 0.25.
  const int32_t values[] = {
      end.at.x,     end.at.y,    end.opacity, end.depth, asFloat(sprite->scale()), asFloat(sprite->angle() / 512.0),
      end.anchor.x, end.anchor.y};
  // The results follow the three arguments, in places 3 to 10.
  for (int i = 0; i < 8; ++i) args.out(3 + i).set(values[i]);
  return 0;
}

}  // namespace vn
