/*
 * Clips a blit one axis at a time: ClipBlit turns the placement into two Spans, each pairing a
 * source range with a destination range, and cuts both. Plain blits lose as many source as
 * destination pixels, while stretched ones get steps computed from the unclipped lengths.
 * ClipStretch does a similar job for bilinear stretches with 32 fraction bits and changes the
 * caller's rectangles in place.
 */
#include "display/images/blit_clip.h"

#include <algorithm>

#include "display/bitmaps/engine_bitmap.h"

namespace vn {

namespace {

// One direction of a blit. The destination is kept in 64 bits until it is clipped: its position and size may be any
// numbers of a script.
struct Span {
  int64_t from, fromEnd, to, toEnd;
  bool backwards;  // the source is read from its end

  bool empty() const { return from >= fromEnd || to >= toEnd; }

  // `before` and `after` pixels of the destination are hidden, and with them as many of the source.
  void cut(int64_t before, int64_t after) {
    to += before;
    toEnd -= after;
    // Read backwards, the destination's right side shows the source's start. Source 0 to 10 drawn
    // at 95 to 105 and cut at 100 keeps source 5 to 10.
    if (backwards) std::swap(before, after);
    from += before;
    fromEnd -= after;
  }

  bool clip(int64_t low, int64_t high) {
    cut(std::max<int64_t>(low - to, 0), std::max<int64_t>(toEnd - high, 0));
    return !empty();
  }

  bool clipStretched(int64_t low, int64_t high, StretchAxis& axis, bool even) {
    if (empty()) return false;
    const int64_t hidden = std::max<int64_t>(low - to, 0);
    if (hidden >= toEnd - to) return false;
    int64_t skipped = 0;
    // Both lengths are taken before the destination is clipped, so the scale does not depend on
    // how much is visible.
    const auto source = static_cast<int32_t>(fromEnd - from), target = static_cast<int32_t>(toEnd - to);
    axis = even ? StretchAxis::even(source, target, hidden, skipped)
                : StretchAxis::between(source, target, hidden, &skipped);
    to += hidden;
    // At the high end the destination alone is cut; the source range keeps its far side.
    toEnd = std::min(toEnd, high);
    (backwards ? fromEnd : from) += backwards ? -skipped : skipped;
    return !empty();
  }
};

BlitParts parts(const Span& x, const Span& y, const StretchSteps& steps) {
  const auto rect = [](int64_t left, int64_t top, int64_t right, int64_t bottom) {
    return Rect{static_cast<int32_t>(left), static_cast<int32_t>(top), static_cast<int32_t>(right),
                static_cast<int32_t>(bottom)};
  };
  return {rect(x.from, y.from, x.fromEnd, y.fromEnd), rect(x.to, y.to, x.toEnd, y.toEnd), steps};
}

std::optional<BlitParts> clip(const Placement& place, int64_t left, int64_t top, const Rect& from, const Rect& clip) {
  if (from.empty()) return {};
  const int64_t width = place.size ? place.size->width : from.width();
  const int64_t height = place.size ? place.size->height : from.height();
  Span x{from.left, from.right, left, left + width, place.mirrored};
  Span y{from.top, from.bottom, top, top + height, place.flipped};
  StretchSteps steps;
  const bool visible = place.size ? x.clipStretched(clip.left, clip.right, steps.x, place.even) &&
                                        y.clipStretched(clip.top, clip.bottom, steps.y, place.even)
                                  : x.clip(clip.left, clip.right) && y.clip(clip.top, clip.bottom);
  if (!visible) return {};
  return parts(x, y, steps);
}

}  // namespace

std::optional<BlitParts> ClipBlit(const Placement& place, const EngineBitmap& source, const Rect& clip) {
  const Rect whole = source.GetClipRect();
  const Rect wanted = place.rect ? *place.rect : whole;
  const Rect from = wanted.intersected(whole);
  // What the source's clip rectangle removes shifts the landing point. With 0 to 100 wanted and 0
  // to 80 left, a mirrored picture starts 20 further right, an unmirrored one does not move.
  const int64_t left = place.mirrored ? int64_t{wanted.right} - from.right : int64_t{from.left} - wanted.left;
  const int64_t top = place.flipped ? int64_t{wanted.bottom} - from.bottom : int64_t{from.top} - wanted.top;
  return vn::clip(place, place.x + left, place.y + top, from, clip);
}

std::optional<BlitParts> ClipBlit(int32_t x, int32_t y, const Rect& from, const Rect& clip) {
  return vn::clip({}, x, y, from, clip);
}

namespace {

// One direction of a bilinear stretch. Positions are whole source pixels with 32 fraction bits.
bool clipSmooth(int32_t& to, int32_t& toEnd, int32_t& from, int32_t& fromEnd, int32_t sourceLow, int32_t sourceHigh,
                int32_t low, int32_t high, uint32_t& start, uint64_t& step) {
  const int64_t source = int64_t{fromEnd} - from, target = int64_t{toEnd} - to;
  if (source <= 0 || target <= 0) return false;
  // Source pixels per destination pixel: 100 stretched to 200 gives a step of one half,
  // 0x80000000.
  step = (static_cast<uint64_t>(source) << 32) / static_cast<uint64_t>(target);
  start = 0;
  int64_t first = to, end = toEnd, begin = from, last = fromEnd;
  // Example for the steps below: source 10 to 110 goes to 0 to 200 and sourceLow is 20, so first
  // becomes 20.
  if (sourceLow > from) {
    first += (int64_t{sourceLow} - from) * target / source;
    begin = sourceLow;
  }
  if (low > first) {
    if (low >= end) return false;
    // With low = 25, 5 more pixels are hidden, which are 2.5 source pixels: begin becomes 22 and
    // start holds the half.
    const uint64_t moved = static_cast<uint64_t>(low - first) * step;
    begin += static_cast<int64_t>(moved >> 32);
    start = static_cast<uint32_t>(moved);
    first = low;
  }
  if (sourceHigh < fromEnd) {
    // The extra 1 makes up for the division rounding down, so that no position reaches sourceHigh:
    // with sourceHigh = 100, 21 pixels go and end is 179.
    end -= (int64_t{fromEnd} - sourceHigh) * target / source + 1;
    last = sourceHigh;
  }
  if (high < end) {
    last -= static_cast<int64_t>(static_cast<uint64_t>(end - high) * step >> 32);
    end = high;
  }
  if (first >= end) return false;
  to = static_cast<int32_t>(first);
  toEnd = static_cast<int32_t>(end);
  from = static_cast<int32_t>(begin);
  fromEnd = static_cast<int32_t>(last);
  return true;
}

}  // namespace

bool ClipStretch(Rect& to, Rect& from, const Rect& sourceClip, const Rect& clip, SmoothSteps& steps) {
  // The vertical axis goes first; if the horizontal one then fails, the rectangles are already
  // partly cut and must not be used.
  return clipSmooth(to.top, to.bottom, from.top, from.bottom, sourceClip.top, sourceClip.bottom, clip.top, clip.bottom,
                    steps.yStart, steps.yStep) &&
         clipSmooth(to.left, to.right, from.left, from.right, sourceClip.left, sourceClip.right, clip.left, clip.right,
                    steps.xStart, steps.xStep);
}

}  // namespace vn
