/*
 * Walks through the keys of a path: commands take effect as they are passed, and each point ends a
 * segment that lasts for the present duration. Begin resets the walk, Advance finds the segment
 * for a moment, and At turns its answer into a position with the swing added. Time left over from
 * one segment goes to the next, so slow frames do not delay the walk.
 */
#include "effects/layer/path_walk.h"

#include <utility>

#include "base/easing.h"
#include "base/random.h"
#include "base/trig.h"

namespace vn {

void PathWalk::Begin(uint32_t segmentTime) {
  key_ = 1;
  from_ = 0;
  start_.reset();
  duration_ = std::max(segmentTime, 1u);
  carried_ = 0;
  power_ = 0;
  cosine_ = curved_ = false;
}

void PathWalk::serve(const PathKey& key) {
  switch (key.kind) {
    case PathKey::kDuration:
      duration_ = static_cast<uint32_t>(std::max(key.x, 1));
      break;
    case PathKey::kRandomDuration:
      if (random) duration_ = static_cast<uint32_t>(std::max(key.x + (key.y > 0 ? random->next() % key.y : 0), 1));
      break;
    case PathKey::kEasing:
      cosine_ = !key.hasPower;
      power_ = key.zoom;
      break;
    case PathKey::kCurved:
    case PathKey::kStraight:
      curved_ = key.kind == PathKey::kCurved;
      break;
    default:
      break;
  }
}

std::optional<PathWalk::Place> PathWalk::Advance(uint32_t now, const std::function<void(const PathKey&)>& other) {
  constexpr uint32_t kLongestStall = 60000;  // of which a loop makes up
  const std::vector<PathKey>& keys = path.keys();
  bool found = true;
  for (;;) {
    for (; !start_ && key_ < keys.size() && keys[key_].kind != PathKey::kPoint; ++key_) {
      serve(keys[key_]);
      other(keys[key_]);
    }
    if (key_ >= keys.size()) {
      if (!loops || !std::exchange(found, false)) return {};  // a loop without a point would never end
      key_ = 1;
      // Every segment uses up at least 1 ms of this, so the limit also bounds the rounds made up
      // in one call.
      carried_ = std::min(carried_, kLongestStall);
      continue;
    }
    found = true;
    // With a duration of 100, a frame at 130 leaves 30, and the next segment begins 30 ms before
    // now.
    if (!start_) start_ = now - carried_;
    const uint32_t elapsed = now - *start_;
    if (elapsed < duration_) return Place{keys[from_], keys[key_], part(elapsed)};
    carried_ = elapsed - duration_;
    start_.reset();
    // The point just reached begins the next segment, also when a loop goes back to key 1.
    from_ = key_++;
  }
}

double PathWalk::part(uint32_t elapsed) const {
  if (duration_ <= 1) return 1;
  if (!cosine_) return eased(static_cast<double>(elapsed) / duration_, power_);
  constexpr int32_t kHalfTurn = 256;
  const auto step = static_cast<int32_t>(uint64_t{elapsed} * kHalfTurn / duration_);
  // Half a turn of the cosine, from -1 to 1, becomes 0 to 1: step 0 gives 0, step 128 gives 0.5.
  return (1 + cosDouble(-kHalfTurn - step)) * 0.5;
}

namespace {

// How far something leaves its way: with an amplitude to one side and back; what the bend says of it to the other side
// first.
int32_t swing(int64_t amplitude, int64_t bend, double part) {
  if (amplitude < 0) return -swing(-amplitude, -bend, part);
  // The whole distance there and back. Amplitude 10 without a bend is 10 away at half the way and
  // 0 at its end; with bend -5 it goes to -5, through 0 at half the way, to 5 and back.
  const auto way = static_cast<int64_t>(2 * static_cast<double>(amplitude) * part);
  const auto there = [](int64_t distance, int64_t most) {
    return clampTo32(distance <= most ? distance : 2 * most - distance);
  };
  if (way <= -2 * bend) return -there(way, -bend);
  return there(way + 2 * bend, bend + amplitude);
}

}  // namespace

Point PathWalk::At(const Place& place, PointF beside) const {
  const Point at = path.At(place.from, place.to, place.part, curved_, beside);
  const PathKey& to = place.to;
  return {clampTo32(int64_t{at.x} + swing(to.swing.x, to.bend.x, place.part)),
          clampTo32(int64_t{at.y} + swing(to.swing.y, to.bend.y, place.part))};
}

}  // namespace vn
