// Two pictures mixed into a third: cross-fades and transitions by a rule picture.
#include <array>

#include "pixelops/operations.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

// One picture of the mixture and where its part begins.
struct Partner {
  PixelArea picture;
  // 64 bits leave room for the sums and differences in clip().
  int64_t x, y;

  Rect part(const Size& size) const { return Rect::at(x, y, size.width, size.height); }
};

// Cuts all parts alike until they lie inside their pictures; the first partner is the destination. False: nothing left.
template <size_t count>
bool clip(std::array<Partner, count>& partners, Size& size) {
  // A size that isn't positive stands for the destination's whole width or height.
  int64_t width = size.width > 0 ? size.width : partners[0].picture.width;
  int64_t height = size.height > 0 ? size.height : partners[0].picture.height;
  // The furthest that any part begins before its picture, as a number of at most 0.
  int64_t left = 0, top = 0;
  for (const Partner& partner : partners) {
    left = std::min(left, partner.x);
    top = std::min(top, partner.y);
  }
  width += left;
  height += top;
  // All partners move by the same amount, so their pixels still belong together. With the target
  // at x = -10, a source at 5 and a width of 100, the target begins at 0, the source at 15, and 90
  // pixels are left before the right edges are cut.
  for (Partner& partner : partners) {
    partner.x -= left;
    partner.y -= top;
    width = std::min(width, partner.picture.width - partner.x);
    height = std::min(height, partner.picture.height - partner.y);
  }
  size = {clampTo32(width), clampTo32(height)};
  return width > 0 && height > 0;
}

Drawn<int> copyPart(EngineBitmap& to, const Partner& target, EngineBitmap& from, const Partner& source, Size size) {
  // The part has been clipped already; it only has to be passed on as the source rectangle.
  const Rect part = source.part(size);
  return CopyRect(to, from, static_cast<int32_t>(target.x), static_cast<int32_t>(target.y), &part, Plane::kAll);
}

// Sources that the destination lies over need no copy where every pixel falls onto itself.
SteadySource steady(const Partner& source, const Partner& target, Size size) {
  const Rect read = source.part(size), written = target.part(size);
  // If the two areas are shifted against each other, rows written early would be read again later
  // as source. With equal rectangles each pixel is read before it is replaced.
  return SteadySource(source.picture, read != written && overlap(source.picture, read, target.picture, written));
}

Drawn<int> CrossFadeRect(EngineBitmap& to, EngineBitmap& first, EngineBitmap& second, uint8_t opacity, AlphaMode mode,
                         Point at, Size size, Point firstAt, Point secondAt) {
  std::array partners{Partner{pixelsOf(to, 32), at.x, at.y}, Partner{pixelsOf(first, 32), firstAt.x, firstAt.y},
                      Partner{pixelsOf(second, 32), secondAt.x, secondAt.y}};
  if (!clip(partners, size)) return {-1, {}};
  const auto& [target, a, b] = partners;
  // At both ends the result is one picture alone and is copied, whatever the mode says.
  if (opacity == 0) return copyPart(to, target, first, a, size);
  if (opacity == 255) return copyPart(to, target, second, b, size);
  // fadeRowOf uses the mode as an index without checking it, so values beyond its table must stop
  // here. The same holds for ruleRowOf below.
  if (mode > AlphaMode::kAdditive) return {0, {}};

  const auto fade = fadeRowOf(mode);
  const SteadySource steadyA = steady(a, target, size), steadyB = steady(b, target, size);
  for (int32_t y = 0; y < size.height; ++y) {
    fade(pixelAt(target.picture, target.x, target.y + y), pixelAt(*steadyA, a.x, a.y + y),
         pixelAt(*steadyB, b.x, b.y + y), size.width, opacity);
  }
  return {0, target.part(size)};
}

Drawn<int> RuleTransitionRect(EngineBitmap& to, EngineBitmap& first, EngineBitmap& second, EngineBitmap& rule,
                              uint8_t phase, int32_t vagueness, AlphaMode mode, Point at, Size size, Point firstAt,
                              Point secondAt, Point ruleAt) {
  // The rule is clipped together with the pictures, though it has one byte per pixel where they
  // have four.
  std::array partners{Partner{pixelsOf(to, 32), at.x, at.y}, Partner{pixelsOf(first, 32), firstAt.x, firstAt.y},
                      Partner{pixelsOf(second, 32), secondAt.x, secondAt.y},
                      Partner{pixelsOf(rule, 8), ruleAt.x, ruleAt.y}};
  if (!clip(partners, size)) return {-1, {}};
  const auto& [target, a, b, r] = partners;
  if (phase == 0) return copyPart(to, target, first, a, size);
  if (phase == 255) return copyPart(to, target, second, b, size);
  if (mode > AlphaMode::kAdditive) return {0, {}};

  // Stretches the phase so that the soft border can enter and leave completely. With a vagueness
  // of 64, phase 128 becomes 128 * 320 / 256 = 160 and the border covers the rule values 96 to
  // 159: those below show the second picture, those from 160 on the first.
  const int32_t scaledPhase = clampTo32(phase * (int64_t{vagueness} + 256) >> 8);
  const int32_t end = clampTo32(int64_t{scaledPhase} - vagueness);
  uint32_t table[256];
  makeRuleTable(table, scaledPhase, vagueness);
  // A narrow border leaves parts of the rule that show one picture as it is; a wide one mixes everywhere.
  const auto mix = ruleRowOf(mode, vagueness < 512);
  const SteadySource steadyA = steady(a, target, size), steadyB = steady(b, target, size);
  for (int32_t y = 0; y < size.height; ++y) {
    // The table gives the weights inside the border; scaledPhase and `end` are its limits, by
    // which a switching row finds the pixels that need no mixing.
    mix(pixelAt(target.picture, target.x, target.y + y), pixelAt(*steadyA, a.x, a.y + y),
        pixelAt(*steadyB, b.x, b.y + y), pixelAt<uint8_t>(r.picture, r.x, r.y + y), table, size.width, scaledPhase,
        end);
  }
  return {0, target.part(size)};
}

}  // namespace

void addTransitions(GraphicsLibrary& library) {
  library.CrossFadeRect = CrossFadeRect;
  library.RuleTransitionRect = RuleTransitionRect;
}

}  // namespace vn
