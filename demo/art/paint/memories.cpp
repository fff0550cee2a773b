// What is told in the waiting room: the bridge from which the wind took the umbrella, and the wall of umbrellas seen
// from near by.
#include <algorithm>

#include "../noise.h"
#include "letters.h"
#include "paper.h"
#include "pictures.h"
#include "station.h"

namespace vn::demo {

namespace {

// Paints the pictures for two stories, a bridge in the wind and a wall of lent umbrellas, with the
// things that hang or lie on that wall. Each scene is built from back to front and ends in a round
// tint that is multiplied over it and darkens its rim. Things one can point at come as two cells
// side by side, at rest on the left and lit on the right. The wall and the umbrellas are separate
// pictures, so the constants for rail, step and cell must agree between them. The sheet and the
// ledger start from the plain wall.
constexpr double kWater = 330, kDeck = 506;
// Where the child's feet are, 4 below the upper edge of the deck. Her pieces are given from this
// point, so heights above it are negative.
constexpr Vec kChild{430, kDeck + 4};

// Three rows of hills, the farthest first. Their feet lie at 330, 335 and 340, their heights
// shrink from 70 over 52 to 34, and the share of air falls from 0.7 to 0.2, so that the nearest is
// darkest. The fixed seed keeps the hills the same each time.
void paintBanks(Canvas& canvas) {
  const Color air = rgb(0x948C8A);
  Random random(51);
  for (uint32_t row = 0; row < 3; ++row) {
    const double foot = kWater + row * 5.0, height = mix(70, 34, row / 2.0);
    std::vector<Knot> knots{{-30, foot + 8, true}};
    // Fifteen knots from -30 to 1328, then a corner at 1330: the outline starts beyond the left
    // edge, so its end does not show.
    for (int i = 0; i <= 14; ++i) knots.push_back({-30 + i * 97.0, foot - height * random(0.55, 1.1)});
    knots.push_back({1330, foot + 8, true});
    lay(canvas, smooth(knots), mix(rgb(0x6E686A), air, 0.7 - 0.25 * row),
        {.shadow = 5, .shadowStrength = 0.15, .rough = 2.4, .rim = 0.06, .seed = 140 + row});
  }
}

// Seen from behind, with the school bag that is still too large.
void paintChild(Canvas& canvas) {
  Group child(canvas, {0, 0}, 5, 1, kChild);
  const Color coat = rgb(0x6E7488), bag = rgb(0x7A3E38), hat = rgb(0xC8B070), skin = rgb(0xC8A894);
  // The legs go first and reach up to -44, under the hem of the coat at about -38, so that no gap
  // opens there.
  for (const double side : {-1.0, 1.0}) {
    child.lay(stroke({{side * 8, -44, 9}, {side * 9, -22, 8}, {side * 9, -6, 7}}), rgb(0x8E8684),
              {.shadow = 1, .rough = 0, .rim = 0.1});
    child.lay(ellipse(side * 10, -3, 8, 5), rgb(0x3A3436), {.shadow = 2, .rough = 0, .rim = 0.2});
  }
  child.lay(
      smooth({{-14, -106, true}, {-25, -92}, {-30, -38, true}, {0, -33}, {30, -38, true}, {25, -92}, {14, -106, true}}),
      across({-30, 0}, {30, 0}, {{0, mix(coat, rgb(0xFFFFFF), 0.15)}, {1, mix(coat, kNight, 0.3)}}),
      {.shadow = 3, .rough = 0.2, .rim = 0.2});
  // The raised arm; its hand, at -146, is as high as the top of the hat. Both arms go on before
  // the bag, which is nearest to whoever looks from behind.
  child.lay(stroke({{20, -98, 10}, {38, -116, 9}, {52, -140, 8}}), coat, {.shadow = 2, .rough = 0, .rim = 0.25});
  child.lay(ellipse(54, -146, 5), skin, {.shadow = 1, .rough = 0});
  child.lay(stroke({{-20, -96, 10}, {-32, -76, 9}, {-30, -58, 8}}), mix(coat, kNight, 0.15), {.shadow = 2, .rough = 0});
  child.lay(box(-19, -98, 38, 44, 7),
            downwards(-98, -54, {{0, mix(bag, rgb(0xFFE0D0), 0.2)}, {1, mix(bag, kNight, 0.25)}}),
            {.shadow = 4, .rough = 0.2, .rim = 0.35});
  child.draw(box(-19, -72, 38, 1.6), kNight, 0.35);
  child.lay(ellipse(0, -121, 17, 18), rgb(0x2E282C), {.shadow = 2, .rough = 0.2, .rim = 0.15});
  child.lay(smooth({{-25, -126, true}, {-17, -140}, {0, -146}, {17, -140}, {25, -126, true}, {0, -121}}), hat,
            {.shadow = 2, .rough = 0.2, .rim = 0.4});
}

void paintBridge(Canvas& canvas) {
  const Color wood = rgb(0x5A5254);
  lay(canvas, box(-20, kDeck, 1320, 30),
      downwards(kDeck, kDeck + 30, {{0, mix(wood, rgb(0xFFFFFF), 0.2)}, {1, mix(wood, kNight, 0.4)}}),
      {.shadow = 12, .shadowAt = {0, 7}, .fibre = 0.14, .rim = 0.4});
  // The posts begin 26 below the top of the deck, which is 30 thick, and so overlap it by 4.
  for (const double x : {190.0, 640.0, 1090.0})
    lay(canvas, box(x, kDeck + 26, 34, 240), across({x, 0}, {x + 34, 0}, {{0, wood}, {1, mix(wood, kNight, 0.5)}}),
        {.shadow = 8, .fibre = 0.14});
}

// Before the child: she looks over it at the river.
void paintRail(Canvas& canvas) {
  const Color wood = rgb(0x675E5E);
  // Posts before rails: the upper rail, from 432 to 440, covers the posts' tops at 436. Their feet
  // at 510 reach just past the deck's edge at 506.
  for (int i = 0; i < 15; ++i)
    lay(canvas, box(-6 + i * 92.0, 436, 9, 74), mix(wood, kNight, 0.2), {.shadow = 4, .rough = 0.4, .rim = 0.2});
  for (const double y : {432.0, 466.0})
    lay(canvas, box(-20, y, 1320, 8, 2), wood, {.shadow = 5, .rough = 0.6, .fibre = 0.14, .rim = 0.4});
}

// The size of one cell and the height at which it belongs on the wall. paintLent subtracts
// kLentTop from heights on the wall to get heights in its own picture.
constexpr int kLentCell = 112, kLentTall = 530, kLentTop = 66;
// Cell i starts at kFirstLent + i * kLentStep: the first at 52, the tenth at 1114. A step of 118
// leaves 6 between cells 112 wide. umbrellaWall puts its hooks by the same sum.
constexpr double kRail = 150, kFirstLent = 52, kLentStep = 118;

// Two looks: as it hangs, and pointed at. The seventh is still a nail; then one can guess what is missing.
Canvas paintLent(int number) {
  // `number` counts from 1 and must stay within 1 to 10, as number - 1 picks both the sign here
  // and the entry in kLent.
  constexpr char32_t kNumbers[] = U"一二三四五六七八九十";
  Canvas canvas(2 * kLentCell, kLentTall);
  const int index = number - 1;
  for (int cell = 0; cell < 2; ++cell) {
    const double x = (cell + 0.5) * kLentCell, tilt = index % 2 ? 0.8 : -0.8;
    // Each cell gets a canvas of its own, so that the change of light further down touches that
    // cell alone and not the one already finished.
    Canvas own(canvas.width, canvas.height);
    if (cell == 1) own.fill(Mask(box(x - 30, 130, 60, 340, 30)).blurred(16), rgb(0xFFC070), 0.2);
    paintTag(own, {x - 25, 8}, 50, 58, std::u32string_view(kNumbers + index, 1), 36, 4);
    // The umbrella hangs at 150 - 66 + 34 = 118 in this picture, which is 184 on the wall, where
    // the hook ends. Pointing adds 2.4 to the tilt, as if it had been nudged. For the seventh,
    // nothing is painted at rest.
    if (index != 6) {
      paintFolded(own, {x + 5, kRail - kLentTop + 34}, 1.62, kLent[index], cell == 1 ? tilt + 2.4 : tilt);
    } else if (cell == 1) {
      Canvas ghost(canvas.width, canvas.height);
      paintFolded(ghost, {x + 5, kRail - kLentTop + 34}, 1.62, kLent[index], tilt);
      // Painted whole on its own canvas and then faded, so that overlapping parts do not show
      // through one another. Colour and alpha are scaled together by 0.4; with alpha alone the
      // colours would no longer match it.
      for (Color& pixel : ghost.pixels) pixel = {pixel.r * 0.4f, pixel.g * 0.4f, pixel.b * 0.4f, pixel.a * 0.4f};
      own.draw(ghost);
    }
    // The room's light is on them, and a little more where one points.
    const float light = cell == 1 ? 1.06f : 0.82f;
    // Alpha stays as it is, so the outlines don't change. Green and blue get a little less than
    // red, which makes the light warm.
    for (Color& pixel : own.pixels)
      pixel = {pixel.r * light, pixel.g * light * 0.97f, pixel.b * light * 0.92f, pixel.a};
    canvas.draw(own);
  }
  return canvas;
}

}  // namespace

// The banks are painted on a canvas of their own, because the water needs them as the source of
// its reflection. They are drawn on the scene after the water, whose upper edge they hide, and
// before bridge, rail and child.
Canvas bridge() {
  Canvas canvas(kWidth, kHeight), things(kWidth, kHeight);
  const std::vector<Stop> sky = {{0, rgb(0x5A565E)}, {0.5, rgb(0x8A8486)}, {1, rgb(0xBDB2AC)}};
  canvas.fillAll(fibres(downwards(0, kWater, sky), 0.05, 22));
  paintClouds(canvas, {.top = 80,
                       .bottom = kWater - 30,
                       .colors = {{0, rgb(0x4E4A54, 0.7)}, {1, rgb(0x9A9290, 0.5)}},
                       .air = rgb(0xBDB2AC),
                       .seed = 19});
  paintBanks(things);
  lay(canvas, box(-10, kWater, 1300, 400),
      downwards(kWater, 720, {{0, rgb(0xB0A6A2)}, {0.35, rgb(0x7A7478)}, {1, rgb(0x3C3A44)}}),
      {.shadow = 0, .rough = 0});
  // Needs the finished banks, and the water already laid. The ripples follow, so that they run
  // across the reflection.
  mirror(canvas, things, {.base = kWater + 8, .strength = 0.6, .reach = 60});
  ripples(canvas, {-40, kWater + 10, 1320, 740, 560, 240, 5, 52}, rgb(0xE8DED6), 0.3);
  canvas.draw(things);
  paintBridge(canvas);
  paintRail(canvas);
  paintChild(canvas);
  canvas.fillAll(around({560, 330}, 900, {{0, rgb(0xFFFFFF)}, {0.55, rgb(0xF6EEE8)}, {1, rgb(0x6A606A)}}), 0.8,
                 Blend::kMultiply);
  return canvas;
}

// As it flies; what is held of it leads down.
Canvas flyingUmbrella() {
  // The group's origin, at 306, lies below the canvas, which ends at 250; the stick from -270 to
  // -98 so comes out between 36 and 208. The stick goes first, and the open umbrella covers its
  // top.
  Canvas canvas(220, 250);
  Group umbrella(canvas, {0, 0}, 0, 1, {110, 306});
  umbrella.draw(stroke({{0, -270, 3}, {0, -110, 3}, {-3, -100, 4}, {-10, -98, 4}, {-13, -106, 4}}), rgb(0x8A5A34));
  paintOpen(umbrella, rgb(0xF2D3A6));
  return canvas;
}

// Just the wall, the rail and empty hooks: the umbrellas come from the lent pictures.
Canvas umbrellaWall() {
  Canvas canvas(kWidth, kHeight);
  paintWall(canvas, false);
  lay(canvas, box(-10, kRail, 1300, 44, 3), rgb(0x8A6242),
      {.shadow = 14, .shadowAt = {0, 6}, .fibre = 0.16, .rim = 0.35});
  for (int i = 0; i < 10; ++i) {
    // The middle of each cell: 108 for the first hook, 1170 for the tenth.
    const double x = kFirstLent + i * kLentStep + kLentCell / 2.0;
    canvas.fill(stroke({{x, kRail + 16, 6}, {x, kRail + 28, 6}, {x + 7, kRail + 34, 5}}), rgb(0x1E1A1A));
  }
  // A paler strip of wall below the seventh hook, which stands at 816, where an umbrella is
  // missing. Screen lightens the wall without hiding its grain.
  canvas.fill(Mask(box(kFirstLent + 6 * kLentStep + 46, 226, 22, 300, 10)).blurred(8), rgb(0xFFE0B0), 0.09,
              Blend::kScreen);
  glow(canvas, {60, 620}, 760, 560, rgb(0xFF8A3A), 0.4);
  canvas.fillAll(around({640, 300}, 900, {{0, rgb(0xFFF4E4)}, {0.5, rgb(0xD8C0A8)}, {1, rgb(0x5A4A58)}}), 0.9,
                 Blend::kMultiply);
  return canvas;
}

// Darkened more strongly than umbrellaWall, and before anything is laid on it, so that the paper
// of sheet and ledger stands out.
Canvas plainWall() {
  Canvas canvas(kWidth, kHeight);
  paintWall(canvas, false);
  glow(canvas, {1180, 60}, 760, 560, rgb(0xFFB45E), 0.3);
  canvas.fillAll(around({640, 320}, 940, {{0, rgb(0xC8B4A8)}, {0.55, rgb(0x9A8A88)}, {1, rgb(0x4A4052)}}), 1,
                 Blend::kMultiply);
  return canvas;
}

// Tied around the handle of those whose story was told.
Canvas ribbon() {
  Canvas canvas(40, 40);
  const Color white = rgb(0xF6EEDC);
  for (const double side : {-1.0, 1.0}) {
    canvas.fill(stroke({{20, 18, 2}, {20 + side * 5, 28, 3}, {20 + side * 8, 37, 3.4}}), mix(white, kNight, 0.1));
    lay(canvas, smooth({{20, 17, true}, {20 + side * 9, 8}, {20 + side * 16, 13}, {20 + side * 10, 22}}), white,
        {.shadow = 2, .rough = 0, .rim = 0.3});
  }
  // The knot goes last and hides where ends and loops meet.
  lay(canvas, ellipse(20, 17, 3.6), white, {.shadow = 1, .rough = 0});
  return canvas;
}

// A photograph on the wall, without its picture yet: as it hangs, and pointed at.
Canvas photograph() {
  constexpr int kCell = 268;
  Canvas canvas(2 * kCell, 172);
  for (int cell = 0; cell < 2; ++cell) {
    const double x = cell * kCell;
    // The glow goes under the paper, so that just its blurred rim shows around it.
    if (cell == 1) canvas.fill(Mask(box(x + 10, 8, 248, 144, 6)).blurred(7), rgb(0xFFC878), 0.8);
    lay(canvas, box(x + 6, 4, 256, 151, 2), cell == 1 ? rgb(0xFFF8E8) : rgb(0xDCD0BC),
        {.shadow = 6, .shadowStrength = 0.5, .rough = 0.4, .rim = 0.3, .seed = 5});
  }
  return canvas;
}
Canvas photographBack() {
  // As large as one cell of photograph, with the paper in the same place, so that front and back
  // can take each other's place without a jump.
  Canvas canvas(268, 172);
  lay(canvas, box(6, 4, 256, 151, 2), across({6, 4}, {262, 155}, {{0, rgb(0x7A6858)}, {1, rgb(0x5A4A42)}}),
      {.shadow = 6, .shadowStrength = 0.5, .rough = 0.4, .fibre = 0.16, .rim = 0.2, .seed = 6});
  return canvas;
}

// What a saved game is written on: as it hangs, and pointed at.
Canvas paintCard(const Color (&papers)[2]) {
  // The first paper is for the card at rest, the second for the one pointed at. A list of more
  // than two does not compile.
  constexpr int kCell = 396, kTall = 146;
  Canvas canvas(2 * kCell, kTall);
  for (int cell = 0; cell < 2; ++cell) {
    const double x = cell * kCell;
    if (cell == 1) canvas.fill(Mask(box(x + 10, 8, 376, 124, 5)).blurred(6), rgb(0xFFC878), 0.8);
    lay(canvas, box(x + 6, 4, 384, 132, 3),
        across({x, 0}, {x + kCell, kTall}, {{0, papers[cell]}, {1, mix(papers[cell], rgb(0x8A6A40), 0.18)}}),
        {.shadow = 6, .shadowStrength = 0.5, .rough = 0.5, .fibre = 0.12, .rim = 0.35, .seed = 15});
  }
  return canvas;
}
Canvas card() { return paintCard({rgb(0xDCCDB0), rgb(0xFFF4DC)}); }
Canvas emptyCard() { return paintCard({rgb(0x6E5A4C), rgb(0x9A8068)}); }

// A large sheet on the wall: the settings.
Canvas sheet() {
  Canvas canvas = plainWall();
  lay(canvas, box(170, 60, 940, 556, 4), across({170, 60}, {1110, 616}, {{0, rgb(0xE6D8BC)}, {1, rgb(0xCDBB96)}}),
      {.shadow = 18, .shadowStrength = 0.5, .shadowAt = {0, 8}, .rough = 1.1, .fibre = 0.13, .rim = 0.35, .seed = 16});
  return canvas;
}

// The book of what is lent, open at the seventh umbrella: in its line the mother has signed, beside her there is room.
Canvas ledger() {
  Canvas canvas = plainWall();
  const double top = 110, bottom = 560;
  lay(canvas, box(150, top - 8, 980, bottom - top + 20, 8), rgb(0x5A2E2A),
      {.shadow = 24, .shadowStrength = 0.6, .shadowAt = {0, 12}, .fibre = 0.16, .rim = 0.3});
  for (const double left : {162.0, 640.0}) {
    const bool right = left > 600;
    // The two pages meet at 640, and each is darkest there: the right page at its start, the left
    // one at its end. That makes the fold.
    lay(canvas, box(left, top, 478, bottom - top, 3),
        across({left, 0}, {left + 478, 0},
               {{0, right ? rgb(0xC8B890) : rgb(0xEADFC4)},
                {0.12, rgb(0xE8DCC0)},
                {0.9, rgb(0xE8DCC0)},
                {1, right ? rgb(0xEADFC4) : rgb(0xB8A67E)}}),
        {.shadow = 4, .rough = 0.5, .fibre = 0.1, .rim = 0.3, .seed = 18});
    // Five lines, from 172 to 468; the next would be 542, past the limit of 540. The rows of
    // writing below use the same step of 74, so change both together.
    for (double y = top + 62; y < bottom - 20; y += 74) canvas.fill(box(left + 20, y, 438, 1.4), rgb(0x7A5E48), 0.45);
    canvas.fill(box(left + 88, top + 16, 1.4, bottom - top - 32), rgb(0xA84A3A), 0.5);
  }
  // Who borrowed them: lines that only their writers could read.
  constexpr char32_t kNumbers[] = U"四五六七八九";
  const Color ink = rgb(0x3A3448);
  Random random(88);
  // Five rows on the left page, numbered from the fourth umbrella, so row 3 is the seventh: it is
  // written in blue and more strongly.
  for (int row = 0; row < 5; ++row) {
    const double y = top + 74 + row * 74;
    canvas.fill(write({kNumbers + row, 1}, {192, y + 14}, 38, 3.8), rgb(0x3A2418), 0.85);
    for (int word = 0; word < 3; ++word) {
      std::vector<Dab> line;
      const double from = 276 + word * 112;
      // Seventeen dabs, 5 apart, make a scribble 80 wide, and words begin every 112, which leaves
      // about 32 between them. Braces evaluate their values from left to right, so the random
      // numbers are drawn in a fixed order.
      for (int i = 0; i < 17; ++i)
        line.push_back({from + i * 5.0 + random(-4, 4), y + 34 + random(-13, 13), random(0.8, 2.4)});
      canvas.fill(stroke(line), row == 3 ? rgb(0x2A3A68) : ink, row == 3 ? 0.85 : 0.55);
    }
  }
  canvas.fillAll(around({640, 330}, 800, {{0, rgb(0xFFFFFF)}, {0.5, rgb(0xFFF6EA)}, {1, rgb(0x8A7A80)}}), 0.8,
                 Blend::kMultiply);
  return canvas;
}

// A slip of paper for a line of text.
Canvas slip() {
  Canvas canvas(760, 72);
  lay(canvas, box(12, 8, 736, 50, 4), across({12, 0}, {748, 0}, {{0, rgb(0xE2D2B0)}, {1, rgb(0xCDB88E)}}),
      {.shadow = 7, .shadowStrength = 0.5, .rough = 0.9, .fibre = 0.14, .rim = 0.4, .seed = 9});
  return canvas;
}

// Makes a function without arguments out of each number, like the other pictures here.
template <int number>
Canvas lent() {
  return paintLent(number);
}
// The template's body stands in this source file, so other files can link just to the numbers
// instantiated here; a further umbrella needs a line of its own.
template Canvas lent<1>();
template Canvas lent<2>();
template Canvas lent<3>();
template Canvas lent<4>();
template Canvas lent<5>();
template Canvas lent<6>();
template Canvas lent<7>();
template Canvas lent<8>();
template Canvas lent<9>();
template Canvas lent<10>();

}  // namespace vn::demo
