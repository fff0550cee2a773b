// The wooden tags of the station: the menu of the title hangs from the roof of its platform.
#include <algorithm>

#include "letters.h"
#include "paper.h"
#include "pictures.h"

namespace vn::demo {

namespace {

// Each cell is one look: waiting, pointed at, pressed, not to be used.
Canvas paintMenuTag(std::u32string_view letters) {
  // The looks lie side by side, which makes the picture 352 wide and 262 high.
  constexpr int kCell = 88, kTall = 262, kCells = 4;
  constexpr double kSize = 33;
  Canvas canvas(kCells * kCell, kTall);
  for (int cell = 0; cell < kCells; ++cell) {
    const bool lit = cell == 1 || cell == 2, off = cell == 3;
    // Each look gets a canvas of its own and is copied over at the end: glow and shadow spread
    // beyond the wood, and on a shared canvas they could run into the neighbouring look.
    Canvas own(kCell, kTall);
    // The tag is drawn around x 0, which comes to stand in the middle of the cell, at 44. Pressed,
    // it also hangs 2 lower than when it is pointed at; tilt and glow are the same for both.
    Group tag(own, {0, 0}, lit ? 2.4 : 0, 1, {kCell / 2.0, cell == 2 ? 2.0 : 0.0});
    if (lit) own.fill(Mask(box(18, 48, kCell - 36, 200, 8)).blurred(7), rgb(0xFFB45E), 0.35);
    tag.draw(stroke({{0, -8, 2}, {-1, 30, 1.8}, {0, 62, 1.8}}), rgb(0xE8DCC0), off ? 0.5 : 0.9);
    const Color light = lit ? rgb(0xFFE2AC) : rgb(0xD8B680), dark = lit ? rgb(0xDDA965) : rgb(0x9A7446);
    tag.lay(box(-26, 50, 52, 198, 3),
            across({-26, 50}, {26, 248},
                   {{0, off ? mix(light, kNight, 0.5) : light}, {1, off ? mix(dark, kNight, 0.5) : dark}}),
            {.shadow = 7, .shadowStrength = 0.5, .shadowAt = {3, 5}, .rough = 0.5, .fibre = 0.16, .rim = 0.35});
    tag.draw(ellipse(0, 61, 4), rgb(0x3A2418));
    const double length = kSize * static_cast<double>(letters.size());
    // Short words are spaced out; five letters stand close, since they already take 165 of the 172
    // that there are.
    const double gap = letters.size() == 2 ? 14 : letters.size() == 3 ? 8 : 0;
    // Centres the column in the 172 below y 70. Three letters take 99 and their two gaps 16,
    // together 115, so the first begins at 98.5; five letters begin at 73.5.
    double y = 70 + (172 - length - gap * static_cast<double>(letters.size() - 1)) / 2;
    for (const char32_t& letter : letters) {
      tag.draw(write({&letter, 1}, {-kSize / 2, y}, kSize, 3.5), rgb(0x2A1A14), off ? 0.6 : 0.92);
      y += kSize + gap;
    }
    // In the wide picture the rows of one cell are 352 apart, so each is copied by itself: row 1
    // of the third cell begins at 352 + 176 = 528.
    for (int row = 0; row < kTall; ++row)
      std::copy_n(own.pixels.begin() + size_t(row) * kCell, kCell,
                  canvas.pixels.begin() + size_t(row) * canvas.width + size_t(cell) * kCell);
  }
  return canvas;
}

// Some lie on their side; two looks. Those of pages have a third one: theirs is open.
Canvas paintLyingTag(std::u32string_view letters, bool ofPage = false) {
  constexpr int kCell = 168, kTall = 66, kOpen = 2;
  // Only tags of pages reach the cell kOpen, and with it the red bar along the lower edge.
  const int cells = ofPage ? 3 : 2;
  Canvas canvas(cells * kCell, kTall);
  for (int cell = 0; cell < cells; ++cell) {
    const double x = cell * kCell + kCell / 2.0;
    Group tag(canvas, {0, 0}, cell == 1 ? -1.6 : 0, 1, {x, 31});
    // An open tag glows like the one pointed at, but hangs straight: only cell 1 is tilted.
    if (cell) canvas.fill(Mask(box(x - 68, 10, 136, 42, 6)).blurred(6), rgb(0xFFB45E), 0.5);
    tag.lay(box(-70, -22, 140, 44, 3),
            across({-70, -22}, {70, 22},
                   {{0, cell ? rgb(0xFFE2AC) : rgb(0xD8B680)}, {1, cell ? rgb(0xDDA965) : rgb(0x9A7446)}}),
            {.shadow = 6, .shadowStrength = 0.5, .shadowAt = {2, 4}, .rough = 0.5, .fibre = 0.16, .rim = 0.35});
    if (cell == kOpen) tag.draw(box(-70, 16, 140, 6, 2), rgb(0xC8402C));
    tag.draw(ellipse(-58, 0, 3.6), rgb(0x3A2418));
    const double step = letters.size() < 3 ? 38 : 31;
    // The row of letters, each 30 wide, is centred on 4 instead of 0, away from the hole at -58.
    // Three letters make 2 * 31 + 30 = 92 and reach from -42 to 50.
    double left = 4 - (step * static_cast<double>(letters.size() - 1) + 30) / 2;
    for (const char32_t& letter : letters) {
      tag.draw(write({&letter, 1}, {left, -15}, 30, 3.3), rgb(0x2A1A14), 0.92);
      left += step;
    }
  }
  return canvas;
}

}  // namespace

Canvas tagBack() { return paintLyingTag(U"もどる"); }
Canvas tagWrite() { return paintLyingTag(U"かく"); }
Canvas tagText() { return paintLyingTag(U"文字", true); }
Canvas tagSound() { return paintLyingTag(U"音", true); }
Canvas tagBegin() { return paintMenuTag(U"はじめから"); }
Canvas tagGoOn() { return paintMenuTag(U"つづきから"); }
Canvas tagPictures() { return paintMenuTag(U"思い出"); }
Canvas tagSettings() { return paintMenuTag(U"設定"); }
Canvas tagEnd() { return paintMenuTag(U"おわる"); }

// A frame in ink, and in it the stroke of a red pencil; each as it is and pointed at.
Canvas checkBox() {
  constexpr int kCell = 56;
  Canvas canvas(4 * kCell, kCell);
  for (int cell = 0; cell < 4; ++cell) {
    const double x = cell * kCell;
    // The number of a cell is 2 for the pencil stroke plus 1 for being pointed at, so cell 3 shows
    // both.
    const bool lit = cell % 2 == 1, checked = cell >= 2;
    if (lit) canvas.fill(Mask(box(x + 8, 12, 36, 36, 5)).blurred(4), rgb(0xFF9A40), 0.7);
    canvas.fill(box(x + 9, 13, 34, 34, 4), rgb(0x7A5236));
    canvas.fill(box(x + 12, 16, 28, 28, 2), lit ? rgb(0xFFF6E2) : rgb(0xF2E6CC));
    if (checked)
      canvas.fill(stroke({{x + 16, 29, 2.4}, {x + 24, 39, 3.4}, {x + 34, 22, 2.8}, {x + 46, 8, 1.2}}), rgb(0xC8402C));
  }
  return canvas;
}

// A line of ink with marks, along which a tag of wood goes. Three looks each, below each other: as it is, pointed at,
// pressed.
constexpr int kRulerWidth = 470, kRulerCell = 56, kKnobWidth = 40;

Canvas ruler() {
  Canvas canvas(kRulerWidth, 3 * kRulerCell);
  for (int cell = 0; cell < 3; ++cell) {
    // Half a knob stays free at each end, so that the knob can stand with its middle on the first
    // or last mark without leaving the ruler.
    const double middle = cell * kRulerCell + kRulerCell / 2.0, left = kKnobWidth / 2.0;
    const double length = kRulerWidth - kKnobWidth;
    const Color ink = cell ? rgb(0x9A5A30) : rgb(0x7A5236);
    for (int mark = 0; mark <= 10; ++mark) {
      // The marks are 43 apart, from x 20 to 450; the first, the middle and the last one are
      // longer.
      const double x = left + length * mark / 10, high = mark % 5 == 0 ? 13 : 8;
      canvas.fill(stroke({{x, middle - high, 1.4}, {x, middle + high, 1.8}}), ink, 0.6);
    }
    canvas.fill(box(left - 3, middle - 2.5, length + 6, 5, 2.5).rough(0.4, 4), ink);
  }
  return canvas;
}

Canvas rulerKnob() {
  Canvas canvas(kKnobWidth, 3 * kRulerCell);
  for (int cell = 0; cell < 3; ++cell) {
    // The cells are as high as those of the ruler, so that in both pictures the middles lie at 28,
    // 84 and 140.
    const double x = kKnobWidth / 2.0, y = cell * kRulerCell + kRulerCell / 2.0;
    if (cell) canvas.fill(Mask(box(x - 12, y - 20, 24, 40, 5)).blurred(4), rgb(0xFF9A40), 0.7);
    Group tag(canvas, {0, 0}, cell == 2 ? 3 : 0, 1, {x, y});
    tag.lay(box(-11, -20, 22, 40, 3),
            across({-11, -20}, {11, 20},
                   {{0, cell ? rgb(0xFFE2AC) : rgb(0xD8B680)}, {1, cell ? rgb(0xDDA965) : rgb(0x9A7446)}}),
            {.shadow = 4, .shadowStrength = 0.5, .shadowAt = {1, 3}, .rough = 0.4, .fibre = 0.16, .rim = 0.35});
    tag.draw(ellipse(0, -12, 2.8), rgb(0x3A2418));
    tag.draw(stroke({{0, -3, 1.6}, {0, 13, 1.6}}), rgb(0x3A2418), 0.7);
  }
  return canvas;
}

}  // namespace vn::demo
