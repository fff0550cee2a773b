// Rows that mix two pictures into a third: cross-fades at one opacity, and transitions by a rule picture.
#include <algorithm>

#include "display/kernels/row_loops.h"
#include "pixelops/pixel_rules.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

using Mix = uint32_t(uint32_t first, uint32_t second, uint32_t weight);

// lerpPixel's weight counts for its first argument, so `second` stands in front. Bits outside
// ColorBits end up as 0.
constexpr uint32_t mixColor(uint32_t first, uint32_t second, uint32_t weight) {
  return lerpPixel(second, first, weight) & ColorBits;
}
constexpr uint32_t mixAll(uint32_t first, uint32_t second, uint32_t weight) { return lerpPixel(second, first, weight); }
// Straight alpha: the colours count as much as can be seen of them.
constexpr uint32_t mixStraight(uint32_t first, uint32_t second, uint32_t weight) {
  // Brings 0 to 255 onto 0 to 256, so that at 255 nothing of the first picture is left.
  const int32_t part = static_cast<int32_t>(weight + (weight > 127));
  const int32_t firstPart = static_cast<int32_t>(alphaOf(first)) * (256 - part);
  const int32_t secondPart = static_cast<int32_t>(alphaOf(second)) * part;
  const int32_t both = firstPart + secondPart;
  // The second colour's share of the visible whole. If it is fully transparent the share is 0 and
  // the first colour stays unchanged, while the alpha still sinks: 255 against 0 at weight 127
  // gives 255 * 129 / 256 = 128. Where both are transparent the divisor becomes 1 instead of 0.
  const float share = static_cast<float>(secondPart) / static_cast<float>(both | (both == 0));
  const auto channel = [=](int shift) {
    const int32_t a = first >> shift & 255, b = second >> shift & 255;
    return static_cast<uint32_t>(static_cast<int32_t>(static_cast<float>(a) + static_cast<float>(b - a) * share + 0.5f))
           << shift;
  };
  return channel(0) | channel(8) | channel(16) | static_cast<uint32_t>(both) >> 8 << 24;
}

template <Mix mix>
KERNEL void fadeRow(uint32_t* to, const uint32_t* first, const uint32_t* second, int32_t count, int32_t opacity) {
#pragma GCC ivdep
  for (int32_t i = 0; i < count; ++i) to[i] = mix(first[i], second[i], opacity);
}

template <Mix mix, bool switching>
KERNEL void ruleRow(uint32_t* to, const uint32_t* first, const uint32_t* second, const uint8_t* rule,
                    const uint32_t* table, int32_t count, int32_t phase, int32_t phaseMinusVagueness) {
#pragma GCC ivdep
  for (int32_t i = 0; i < count; ++i) {
    const int32_t r = rule[i];
    const uint32_t mixed = mix(first[i], second[i], table[r]);
    // By masks: behind a branch the mixture would not be vectorised.
    const uint32_t early = 0u - (r >= phase), late = 0u - (r < phase && r < phaseMinusVagueness);
    to[i] = !switching ? mixed : (first[i] & early) | (second[i] & late) | (mixed & ~(early | late));
  }
}

}  // namespace

// The second picture's weight for every value of the rule: all below the soft border, none above it.
void makeRuleTable(uint32_t* table, int32_t phase, int32_t vagueness) {
  // For phase 160 and vagueness 64 the border begins at 96 with 255, has 128 at 128 and ends with
  // 4 at 159. With a vagueness of 0 both limits coincide, and the division is never reached.
  for (int64_t i = 0; i < 256; ++i) {
    const int64_t end = int64_t{phase} - vagueness;
    if (i < end) {
      table[i] = 255;
    } else if (i >= phase) {
      table[i] = 0;
    } else {
      table[i] = static_cast<uint32_t>(std::clamp<int64_t>(255 + (end - i) * 255 / vagueness, 0, 255));
    }
  }
}

row::Fade* fadeRowOf(AlphaMode mode) {
  // Stands in the order of AlphaMode's values; a new mode needs its entry at the same place here
  // and in ruleRowOf.
  static constexpr row::Fade* kRows[] = {fadeRow<mixColor>, fadeRow<mixStraight>, fadeRow<mixAll>};
  return kRows[static_cast<int>(mode)];
}

row::Rule* ruleRowOf(AlphaMode mode, bool switching) {
  static constexpr row::Rule* kRows[][2] = {{ruleRow<mixColor, false>, ruleRow<mixColor, true>},
                                            {ruleRow<mixStraight, false>, ruleRow<mixStraight, true>},
                                            {ruleRow<mixAll, false>, ruleRow<mixAll, true>}};
  return kRows[static_cast<int>(mode)][switching];
}

void addTransitionRows(RowOperations& rows) {
  rows.set(93, fadeRowOf(AlphaMode::kColorOnly));
  rows.set(94, fadeRowOf(AlphaMode::kAdditive));
  rows.set(95, fadeRowOf(AlphaMode::kStraight));
  for (int slot : {96, 97, 98}) rows.set(slot, makeRuleTable);
  // Each mode takes two slots, first without and then with switching: slot 102 is i = 3, mode 1
  // with switching.
  for (int i = 0; i < 6; ++i) rows.set(99 + i, ruleRowOf(static_cast<AlphaMode>(i / 2), i % 2));
}

}  // namespace vn
