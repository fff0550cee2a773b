// What stands around the text: paper dyed dark, and tags of wood. And the rules by which one picture gives way to the
// next: the dark parts go first.
#include <algorithm>
#include <cmath>

#include "../noise.h"
#include "paper.h"
#include "pictures.h"

namespace vn::demo {

namespace {

template <class At>
Canvas rule(At at) {
  Canvas canvas(kWidth, kHeight);
  canvas.fillAll([&](Vec place) {
    const auto level = static_cast<float>(std::clamp(at(place), 0.0, 1.0));
    return Color{level, level, level, 1};
  });
  return canvas;
}

}  // namespace

// The upper edge is straight: there the name plate joins it. Its line of gold stays above the ruby of the first line.
Canvas messageWindow() {
  Canvas canvas(870, 130);
  const Mask whole(box(0, 0, 870, 130)), sheet = Mask(box(8, -8, 854, 128, 6).rough(1.1, 5)).within(whole);
  canvas.fill(sheet.blurred(4).moved(0, 2).without(sheet).within(whole), kNight, 0.5);
  canvas.fill(sheet, fibres(downwards(0, 130, {{0, rgb(0x1B2740, 0.88)}, {1, rgb(0x0E1528, 0.93)}}), 0.1, 7));
  canvas.fill(
      box(20, 1, 830, 1.4),
      across({20, 0}, {850, 0},
             {{0, rgb(0xE8C890, 0)}, {0.2, rgb(0xE8C890, 0.75)}, {0.8, rgb(0xE8C890, 0.75)}, {1, rgb(0xE8C890, 0)}}));
  return canvas;
}

// A tab of the same sheet.
Canvas namePlate() {
  Canvas canvas(264, 48);
  const Mask tab = Mask(box(8, 9, 194, 60, 7).rough(0.8, 6));
  canvas.fill(tab, fibres(downwards(9, 52, {{0, rgb(0x2C3A5A, 0.9)}, {1, rgb(0x1B2740, 0.88)}}), 0.1, 8));
  canvas.fill(box(18, 13, 174, 1.4),
              across({18, 0}, {192, 0}, {{0, rgb(0xE8C890, 0)}, {0.5, rgb(0xE8C890, 0.8)}, {1, rgb(0xE8C890, 0)}}));
  return canvas;
}

// Each cell is one look: waiting, pointed at, pressed. The sheets thin out behind the text.
Canvas choices() {
  constexpr int kCell = 788;
  Canvas canvas(3 * kCell, 64);
  const Color papers[] = {rgb(0x111A30), rgb(0x4A3420), rgb(0x6E4E2C)};
  for (int cell = 0; cell < 3; ++cell) {
    const double left = cell * kCell + 8, right = left + kCell - 16;
    const auto thin = [&](Color color, double strength) {
      const auto at = [&](double part) {
        return Color{color.r, color.g, color.b, static_cast<float>(strength * part)};
      };
      return across({left, 0}, {right, 0}, {{0, at(1)}, {0.42, at(0.94)}, {0.58, at(0.5)}, {0.7, at(0)}, {1, at(0)}});
    };
    const Shape sheet = box(left, 6, right - left, 50, 5).rough(1, 5);
    canvas.fill(Mask(sheet).blurred(3).moved(0, 2), thin(kNight, 0.5));
    canvas.fill(sheet, fibres(thin(papers[cell], 0.95), 0.1, 7));
    canvas.fill(box(left, 8, 5, 46, 2), rgb(0xE8C890), cell == 0 ? 0.7 : 1);
    for (const double y : {10.0, 51.0})
      canvas.fill(box(left + 12, y, right - left, 1.2), thin(rgb(0xE8C890), cell == 0 ? 0.3 : 0.8));
  }
  return canvas;
}

// It thins out towards the picture, so that nobody sees where it begins.
Canvas dusk() {
  constexpr int kWide = 860, kSoft = 480;
  Canvas canvas(kWide, kHeight);
  canvas.fillAll([](Vec at) {
    const double part = std::min(at.x / kSoft, 1.0);
    return rgb(0x0E1528, 0.54 * part * part * (3 - 2 * part));
  });
  return canvas;
}

// The grain of an old film, over what is remembered.
Canvas grain() {
  Canvas canvas(320, 320);
  canvas.fillAll([](Vec at) {
    const double chance = scatter(static_cast<uint32_t>(at.x), static_cast<uint32_t>(at.y), 75) / 4294967296.0;
    const auto level = static_cast<float>(0.3 + 0.5 * chance);
    return Color{level, level * 0.97f, level * 0.9f, 1};
  });
  return canvas;
}

Canvas rainRule() {
  return rule([](Vec at) {
    const double streak =
        noise((at.x + at.y * 0.16) / 5, at.y / 260, 71) * 0.6 + noise((at.x + at.y * 0.16) / 23, at.y / 400, 72) * 0.4;
    return at.y / kHeight * 0.62 + streak * 0.38;
  });
}

// Two panels slide away from the middle.
Canvas doorRule() {
  return rule([](Vec at) {
    return std::abs(at.x - kWidth / 2.0) / (kWidth / 2.0) * 0.97 + 0.03 * noise(at.x / 40, at.y / 200, 73);
  });
}

// From the horizon towards the viewer, as the eyes get used to the dark; the sky comes last.
Canvas seaRule() {
  return rule([](Vec at) {
    const double wave = clouds(at.x / 260, at.y / 38, 74, 4) - 0.5;
    return at.y > 300 ? (at.y - 300) / 420 * 0.55 + 0.08 + wave * 0.35 : 0.45 + (300 - at.y) / 300 * 0.45 + wave * 0.3;
  });
}

}  // namespace vn::demo
