/*
 * Paints each picture in memory and hands them back as packed files under their names. A drawing
 * function makes a Painter as large as the whole picture, fills shapes from back to front and
 * returns the result. Pictures with several states are strips of equal cells, drawn from left to
 * right. The buttons come with a layout text that names their pictures and places, and makeLayout
 * asks for the picture sizes while it turns that text into SYS_FRAM.GMP, so the buttons have to be
 * drawn before it. The command at the end writes the finished map into a folder.
 */
#include "gamekit/window_pictures.h"

#include <cmath>
#include <numbers>

#include "gamekit/gamekit.h"
#include "gamekit/layout.h"
#include "gamekit/painter.h"

namespace vn::gamekit {

namespace {

// Ink blue that the picture shines through, light from above, and amber for what is on.
constexpr uint32_t kNight = 0x1A2438D8, kDeepNight = 0x0C1220E4, kShadow = 0x00000070;
constexpr uint32_t kLight = 0xDCE8FFFF, kAmber = 0xFFD488FF;

// Scales the opacity that the ink already has and does not replace it: kNight at 0.5 is half as
// dense as kNight, not half opaque.
Ink faint(Ink ink, float alpha) {
  ink.alpha *= alpha;
  return ink;
}

// The cells lie side by side, so only the width grows: three cells of 788 by 64 need 2364 by 64.
Size cellsOf(int32_t count, Size cell) { return {cell.width * count, cell.height}; }

// A pane with a soft shadow around it and light on its upper edge.
void drawPane(Painter& painter, float left, float top, float right, float bottom, float radius) {
  // The pane is cut out of its own shadow, which lies two pixels lower. The pane's colours are
  // translucent, and a whole shadow would darken them from behind.
  const Shape pane = box(left, top, right, bottom, radius);
  painter.fill(without(box(left, top + 2, right, bottom + 2, radius), pane), plain(faint(kShadow, 0.8f)), 8);
  painter.fill(pane, fade(kNight, kDeepNight, top, bottom));
  // One pixel inside the pane all around, with a radius smaller by one too, so that the curves at
  // the corners stay parallel.
  painter.fill(outline(box(left + 1, top + 1, right - 1, bottom - 1, radius - 1), 1),
               fade(faint(kLight, 0.45f), faint(kLight, 0.08f), top, bottom));
}

Picture drawMessageWindow() {
  constexpr Size kSize{870, 138};
  Painter painter(kSize);
  drawPane(painter, 6, 1, kSize.width - 6, kSize.height - 2, 14);  // has room for four lines
  return painter.picture();
}

Picture drawNamePlate() {
  constexpr Size kSize{264, 52};
  Painter painter(kSize);
  const float right = kSize.width - 4, bottom = kSize.height - 2;
  // Both fades end in the colour they began with, at no opacity, so the hue stays and only the
  // density falls off to the right.
  painter.fill(box(6, 8, right, bottom, 10), fadeAcross(0x1A2438F0, faint(kNight, 0), 120, right), 2);
  painter.fill(line(14, bottom - 3, right, bottom - 3, 2), fadeAcross(kAmber, faint(kAmber, 0), 40, right - 20));
  return painter.picture();
}

// Three cells: the bare pane, one with a blue glow and one with an amber glow, both edged in
// amber.
Picture drawChoice() {
  constexpr Size kCell{788, 64};
  Painter painter(cellsOf(3, kCell));
  for (int32_t cell = 0; cell < 3; ++cell) {
    // The area moves on with the cell, but coordinates remain those of the whole strip. Each x
    // therefore starts from `left`, which is 1576 in the third cell.
    painter.area = Rect::at(cell * kCell.width, 0, kCell.width, kCell.height);
    const float left = static_cast<float>(cell * kCell.width), right = left + kCell.width;
    drawPane(painter, left + 6, 6, right - 6, kCell.height - 8, 12);
    if (cell == 0) continue;
    // One pixel inside the pane that was just drawn, so that its light edge stays visible around
    // the glow.
    const Shape pane = box(left + 7, 7, right - 7, kCell.height - 9, 11);
    painter.fill(pane,
                 fadeAcross(faint(cell == 1 ? 0x6FA8FFFF : kAmber, 0.38f), faint(0x6FA8FFFF, 0.04f), left, right));
    painter.fill(outline(pane, 1.5f), fadeAcross(faint(kAmber, 0.9f), faint(kAmber, 0.15f), left, right));
  }
  return painter.picture();
}

Picture drawBar() {
  constexpr Size kSize{1280, 78};
  Painter painter(kSize);
  // The box reaches ten pixels beyond the picture at the left, the right and the bottom, which
  // keeps its edges out of sight.
  painter.fill(box(-10, 0, kSize.width + 10, kSize.height + 10, 0), [](float, float y) {
    // Nothing down to row 38, full depth from row 50, and a smooth curve between them: at 44 the
    // depth is 0.5, the curve gives 0.5 as well, and the ink has 0.4 of its opacity.
    const float depth = std::clamp((y - 38) / 12, 0.0f, 1.0f);  // lines of text may reach down to 43
    return faint(kDeepNight, 0.8f * depth * depth * (3 - 2 * depth));
  });
  return painter.picture();
}

// The marks go through their cells and back again. One is a leaf that sinks and rises; for auto play a light wanders
// over three dots.
constexpr int32_t kMarkCells = 6;

// From 0 to 1, slower at both ends, where the mark turns.
float markSwing(int32_t cell) {
  // Dividing by one less than the number of cells makes the last one reach exactly 1. The six
  // cells give about 0, 0.1, 0.35, 0.65, 0.9 and 1. The cast has to come before the division, or
  // whole numbers would drop the steps between.
  return 0.5f - 0.5f * std::cos(static_cast<float>(cell) / (kMarkCells - 1) * std::numbers::pi_v<float>);
}

Picture drawMark() {
  constexpr Size kCell{24, 24};
  Painter painter(cellsOf(kMarkCells, kCell));
  for (int32_t cell = 0; cell < kMarkCells; ++cell) {
    // The swing moves y from 8.5 to 13.5. With three pixels above it and five below, the leaf
    // stays between 5.5 and 18.5 of the 24 rows and leaves room for its soft dark rim.
    const float x = static_cast<float>(cell * kCell.width) + 12, y = 8.5f + 5 * markSwing(cell);
    const Shape leaf = polygon({{x - 6.5f, y - 3}, {x + 6.5f, y - 3}, {x, y + 5}});
    painter.fill(leaf, plain(faint(0x000000FF, 0.6f)), 5);
    painter.fill(leaf, fade(0xFFFFFFFF, kAmber, y - 3, y + 5), 1.5f);
  }
  return painter.picture();
}

Picture drawAutoPlayMark() {
  constexpr Size kCell{30, 24};
  Painter painter(cellsOf(kMarkCells, kCell));
  for (int32_t cell = 0; cell < kMarkCells; ++cell) {
    const float x = static_cast<float>(cell * kCell.width) + 15, y = 12;
    for (int32_t dot = 0; dot < 3; ++dot) {
      // The dots stand at 0, 0.5 and 1 of the swing, and each glows the more, the nearer the light
      // is. In the first cell the glows are 1, 0.5 and 0, which gives radii of 3.2, 2.7 and 2.2.
      const float glow = 1 - std::abs(markSwing(cell) - 0.5f * static_cast<float>(dot));
      const Shape point = disc(x + 9.0f * static_cast<float>(dot - 1), y, 2.2f + glow);
      painter.fill(point, plain(faint(0x000000FF, 0.6f)), 4);
      painter.fill(point, plain(faint(kAmber, 0.35f + 0.65f * glow)), 1.5f);
    }
  }
  return painter.picture();
}

// --- The bar's buttons.

struct Button {
  const char* label;
  Shape (*icon)(float x, float y);  // 16 pixels around the place
  // Such a button has eight cells instead of four, and its line in the layout begins with "check".
  bool stays = false;               // pressed, until it is pressed again
};

// An open box of two sides and a floor, which the icons for saving and loading share.
Shape tray(float x, float y) {
  return both(both(line(x - 7, y + 2, x - 7, y + 7, 1.8f), line(x + 7, y + 2, x + 7, y + 7, 1.8f)),
              line(x - 7, y + 7, x + 7, y + 7, 1.8f));
}
// The strokes of the head start four pixels behind the tip, on the side the arrow comes from. That
// side depends on the direction, so one function serves both arrows.
Shape arrow(float x, float fromY, float toY) {
  const float back = toY > fromY ? -4.0f : 4.0f;
  return both(line(x, fromY, x, toY, 1.8f),
              both(line(x - 4, toY + back, x, toY, 1.8f), line(x + 4, toY + back, x, toY, 1.8f)));
}
// `x` is the middle of the triangle's width, but its weight lies a sixth of `size` further left.
// The shift of 0.8 in autoIcon nearly makes up for that one pixel at size 6.
Shape play(float x, float y, float size) {
  return polygon({{x - size / 2, y - size * 0.6f}, {x + size / 2, y}, {x - size / 2, y + size * 0.6f}});
}
Shape saveIcon(float x, float y) { return both(tray(x, y), arrow(x, y - 7, y + 3)); }
Shape loadIcon(float x, float y) { return both(tray(x, y), arrow(x, y + 3, y - 7)); }
Shape backIcon(float x, float y) {
  return both(both(line(x - 6, y - 2, x + 3, y - 2, 1.8f),
                   both(line(x - 6, y - 2, x - 2, y - 6, 1.8f), line(x - 6, y - 2, x - 2, y + 2, 1.8f))),
              both(line(x + 3, y - 2, x + 6, y + 2, 1.8f), line(x + 6, y + 2, x + 1, y + 6, 1.8f)));
}
Shape skipIcon(float x, float y) {
  return both(both(play(x - 4.5f, y, 7.5f), play(x + 2, y, 7.5f)), line(x + 7, y - 4, x + 7, y + 4, 1.8f));
}
Shape autoIcon(float x, float y) { return both(outline(disc(x, y, 7), 1.6f), play(x + 0.8f, y, 6)); }
Shape listIcon(float x, float y) {
  return both(both(line(x - 7, y - 5, x + 7, y - 5, 1.8f), line(x - 7, y, x + 7, y, 1.8f)),
              line(x - 7, y + 5, x + 3, y + 5, 1.8f));
}
Shape slidersIcon(float x, float y) {
  const Shape lines = both(line(x - 7, y - 4, x + 7, y - 4, 1.6f), line(x - 7, y + 4, x + 7, y + 4, 1.6f));
  return both(lines, both(disc(x + 3, y - 4, 2.8f), disc(x - 3, y + 4, 2.8f)));
}
Shape crossIcon(float x, float y) {
  return both(line(x - 5, y - 5, x + 5, y + 5, 1.8f), line(x - 5, y + 5, x + 5, y - 5, 1.8f));
}

// The order decides both the place in the bar and the number in the file name: the first is
// MS_BTN0.YMG at 120, the last MS_BTN9.YMG at 1056.
constexpr Button kButtons[] = {
    {"Qセーブ", saveIcon}, {"Qロード", loadIcon},        {"戻る", backIcon},         {"セーブ", saveIcon},
    {"ロード", loadIcon},  {"スキップ", skipIcon, true}, {"オート", autoIcon, true}, {"履歴", listIcon},
    {"設定", slidersIcon}, {"消す", crossIcon},
};
constexpr Size kButton{104, 32};

enum Look { kNormal, kPointed, kPressed, kOff };

void drawButton(Painter& painter, int32_t cell, const Button& button, Look look, bool on) {
  constexpr int32_t kLetters = 14;
  constexpr float kIcon = 16, kGap = 6;
  painter.area = Rect::at(cell * kButton.width, 0, kButton.width, kButton.height);
  const float left = static_cast<float>(cell * kButton.width), middle = kButton.height / 2.0f;
  // Icon, gap and label are centred as one group. A label 56 wide makes the group 78, so the
  // icon's middle lies at 21 and the label's at 63, with 13 pixels free on either side.
  const float width = kIcon + kGap + Painter::widthOf(button.label, kLetters);
  const float icon = left + (kButton.width - width) / 2 + kIcon / 2;
  const float text = left + (kButton.width + kIcon + kGap) / 2;

  const Shape pane = box(left + 3, 2, left + kButton.width - 3, kButton.height - 2, 9);
  const Ink glow = on ? kAmber : kLight;
  // Pressed counts before pointed, and both before on. A button that is off gets no glow, even
  // when it is on.
  const float strength = look == kPressed ? 0.34f : look == kPointed ? 0.2f : on && look != kOff ? 0.1f : 0;
  painter.fill(pane, plain(0x00000002));  // nobody sees it, but the pointer finds the button between its letters
  if (strength > 0) {
    painter.fill(pane, fade(faint(glow, strength), faint(glow, strength / 3), 2, 30));
    painter.fill(outline(pane, 1), plain(faint(glow, strength * 1.6f)));
  }
  // Off dims the ink but keeps the amber of a button that is on, so its state can still be read.
  const Ink ink = faint(glow, look == kOff ? 0.3f : look == kNormal && !on ? 0.82f : 1);
  const Ink dark = faint(0x000000FF, look == kOff ? 0.15f : 0.5f);
  // The dark copies lie one pixel lower and have to be painted first, or they would cover the
  // bright ones.
  painter.fill(button.icon(icon, middle + 1), plain(dark), 3);
  painter.fill(button.icon(icon, middle), plain(ink), 1.2f);
  painter.write(button.label, text, middle + 1, kLetters, dark);
  painter.write(button.label, text, middle, kLetters, ink);
}

Picture drawButton(const Button& button) {
  // This is the order of the cells from left to right. Buttons that do not stay skip the frames
  // that are on and keep normal, pointed, pressed and off.
  static constexpr struct {
    Look look;
    bool on;
  } kFrames[] = {{kNormal, false}, {kPointed, false}, {kPressed, false}, {kNormal, true},
                 {kPointed, true}, {kPressed, true},  {kOff, false},     {kOff, true}};
  // The 8 and the 4 are the numbers of frames that the loop below lets through; a change to
  // kFrames has to change them too.
  Painter painter(cellsOf(button.stays ? 8 : 4, kButton));
  int32_t cell = 0;
  for (const auto& frame : kFrames)
    if (button.stays || !frame.on) drawButton(painter, cell++, button, frame.look, frame.on);
  return painter.picture();
}

}  // namespace

std::map<std::string, Bytes> drawWindowPictures() {
  std::map<std::string, Bytes> files;
  const auto add = [&](const std::string& name, const Picture& picture) { files[name] = packPicture(picture); };
  add("MS_FRM.YMG", drawMessageWindow());
  add("MS_NAME.YMG", drawNamePlate());
  add("MS_SEL.YMG", drawChoice());
  add("MS_BAR.YMG", drawBar());
  add("MS_CUR0.YMG", drawMark());
  add("MS_CUR1.YMG", drawAutoPlayMark());

  constexpr int32_t kLeft = 120, kTop = 682;
  std::string source;
  std::map<std::string, Size> sizes;
  // Serves as place and as counter: at 328 the name gets (328 - 120) / 104 = 2. The step must stay
  // one button's width, or numbers would repeat or be left out.
  int32_t x = kLeft;
  for (const Button& button : kButtons) {
    const std::string name = "MS_BTN" + std::to_string((x - kLeft) / kButton.width) + ".YMG";
    const Picture picture = drawButton(button);
    // The size of the whole strip, not of one button: 832 by 32 for those that stay, 416 by 32 for
    // the others.
    sizes[name] = {picture.width, picture.height};
    add(name, picture);
    // The sixth button gives "check MS_BTN5.YMG 640 682 disabled".
    source += (button.stays ? "check " : "button ") + name + " " + std::to_string(x) + " " + std::to_string(kTop) +
              " disabled\n";
    x += kButton.width;
  }
  // `at` throws for a name that no button has entered, so the layout can ask only for the pictures
  // drawn above.
  files["SYS_FRAM.GMP"] = makeLayout(source, [&](const std::string& name) { return sizes.at(name); });
  addScreenPictures(files);
  return files;
}

int window(Arguments arguments) {
  const std::string& folder = arguments.files(1)[0];
  // The whole map is complete before the first file is written.
  for (const auto& [name, data] : drawWindowPictures()) writeFile(folder + "/" + name, data);
  return 0;
}

}  // namespace vn::gamekit
