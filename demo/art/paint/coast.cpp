// The line along the coast with its one carriage, and the sea that glows when every lamp is out.
#include <algorithm>
#include <cmath>

#include "../noise.h"
#include "paper.h"
#include "pictures.h"

namespace vn::demo {

namespace {

// Rows of the picture: the sea starts at kHorizon, the wall stands from 463 to kShore, and below
// that the water goes on in front of it.
constexpr double kHorizon = 392, kShore = 506;  // the foot of the wall on which the line runs
// The strip holds ten distances between poles, 2560 / 256, and 64 wall stones of 40, so both are
// in step again where its ends meet. Whoever changes one of these widths must keep the strip a
// multiple of the others.
constexpr int kStrip = 2560, kPoles = 256;      // a strip of land, and from pole to pole

// What differs between one time of day and another; the shapes are the same code for all. `lit`
// scales the train's lamps and windows, while `sun` is just compared with 0. The defaults stand
// for full lamps, no sun and a train that points left.
struct Look {
  std::vector<Stop> sky, hills, sea;  // hills: from the farthest to the nearest
  Color wall, trees, air, glitter, light;
  double lit = 1, sun = 0;
  bool leaves = false;  // the train has been at the end of the line
};

// A headland. On a strip that joins itself it ends, too.
void paintHills(Canvas& canvas, const Look& look, double end = 0) {
  // The fixed seed gives every look the same hills. With an `end` each row draws six numbers more,
  // so from the second row on the strip's hills differ from those of the still picture.
  Random random(31);
  for (uint32_t row = 0; row < 5; ++row) {
    // Row 0 is the farthest: foot at 372, height 60, start at 520. Row 4 is the nearest, with 470,
    // 190 and 760. Painting in this order lets near rows cover far ones.
    const double foot = mix(372, 470, row / 4.0), height = mix(60, 190, row / 4.0), start = mix(520, 760, row / 4.0);
    std::vector<Knot> knots{{start - 190, foot + 30, true}};
    for (int i = 0; i <= 7; ++i) {
      const double part = i / 7.0;
      knots.push_back({mix(start - 80, 1330, part), foot - height * std::pow(part, 0.75) * random(0.78, 1.08)});
    }
    // With an `end` the ridge comes down again beyond 1330. Without one it stops at full height
    // there, and the last knot closes the outline at the same x.
    for (int i = 1; end > 0 && i <= 6; ++i) {
      const double part = i / 6.0;
      knots.push_back({mix(1330, end - row * 40, part), foot - height * std::pow(1 - part, 0.6) * random(0.7, 1.1)});
    }
    knots.push_back({std::max(1330.0, end + 110 - row * 40), foot + 30, true});
    const Color color = between(look.hills, row / 4.0);
    // Towards its foot each row takes on 55 percent of the air's colour, like haze lying between
    // it and the next.
    lay(canvas, smooth(knots), downwards(foot - height, foot + 10, {{0, color}, {1, mix(color, look.air, 0.55)}}),
        {.shadow = 10, .shadowStrength = 0.18, .rough = 1.6, .rim = 0.07, .seed = 70 + row});
  }
}

// `size` is about the height in pixels. The trunk leans by -0.18 to 0.02 of it, so nearly all
// pines lean to the left, and the boughs follow the lean as they rise.
void paintPine(Canvas& canvas, Vec foot, double size, const Look& look, uint32_t seed) {
  Random random(seed);
  const double lean = random(-0.18, 0.02) * size;
  canvas.fill(stroke({{foot.x, foot.y, size * 0.06},
                      {foot.x + lean * 0.3, foot.y - size * 0.5, size * 0.045},
                      {foot.x + lean, foot.y - size, size * 0.02}}),
              mix(look.trees, kNight, 0.3));
  for (int bough = 0; bough < 6; ++bough) {  // flat cushions of needles
    // From the lowest bough to the top one: for size 100 the half width goes from 34 to 13, each
    // varied by 0.8 to 1.15. Upper boughs are laid later, over the lower ones, and are a little
    // nearer to the air's colour.
    const double up = mix(0.38, 1.02, bough / 5.0), half = size * mix(0.34, 0.13, bough / 5.0) * random(0.8, 1.15);
    const double x = foot.x + lean * up + random(-0.09, 0.09) * size, y = foot.y - size * up;
    lay(canvas,
        smooth({{x - half, y + half * 0.12},
                {x - half * 0.6, y - half * 0.2},
                {x, y - half * 0.36},
                {x + half * 0.7, y - half * 0.16},
                {x + half, y + half * 0.14},
                {x, y + half * 0.2}}),
        mix(look.trees, look.air, 0.04 * bough),
        {.shadow = 3, .shadowStrength = 0.3, .rough = 1.8, .rim = 0.12, .seed = seed + bough});
  }
}

void paintTrain(Canvas& canvas, const Look& look) {
  // `left` and `right` also fix kTrainEnds, their sum, about whose half the train is turned;
  // change them together. The wheels come first, so that the frame laid next covers their upper
  // parts.
  const double left = 330, right = 700, top = 388, foot = 462;
  const Color cream = mix(look.air, rgb(0xF0E2C4), 0.62), red = mix(look.air, rgb(0xB83A30), 0.8);
  for (const double x : {380.0, 420.0, 610.0, 650.0})
    lay(canvas, ellipse(x, foot + 1, 8.5), mix(kNight, look.air, 0.12), {.shadow = 0, .rough = 0});
  lay(canvas, box(left + 14, foot - 10, right - left - 28, 12, 2), mix(kNight, look.air, 0.2), {.shadow = 4});
  const Shape body = smooth({{left + 4, foot - 8, true},
                             {left, top + 34},
                             {left + 9, top + 6},
                             {left + 24, top, true},
                             {right - 24, top, true},
                             {right - 9, top + 6},
                             {right, top + 34},
                             {right - 4, foot - 8, true}});
  // The stops at 0.62 and 0.63 are less than a pixel apart on the 74 rows of the body, which makes
  // a clean line between cream and red.
  lay(canvas, body,
      downwards(top, foot,
                {{0, mix(cream, kNight, 0.25)}, {0.16, cream}, {0.62, cream}, {0.63, red}, {1, mix(red, kNight, 0.3)}}),
      {.shadow = 6, .rough = 0.3, .rim = 0.3});
  // With `lit` 0 the panes show a dull mixture of air and night, with 1 the full warm colour.
  const Color pane = mix(mix(look.air, kNight, 0.4), rgb(0xFFDE94), look.lit);
  // The first and the last of the nine are doors, narrower and reaching farther down than the
  // windows between them.
  for (int i = 0; i < 9; ++i) {
    const double x = left + 44 + i * 32;
    const bool door = i == 0 || i == 8;
    lay(canvas, box(x, top + 14, door ? 18 : 25, door ? 44 : 23, 2),
        downwards(top + 12, top + 38, {{0, mix(pane, rgb(0xFFF6DC), 0.5 * look.lit)}, {1, pane}}),
        {.shadow = 0, .rough = 0.2, .rim = 0.2});
  }
  lay(canvas, box(left + 10, top + 13, 21, 25, 3), pane, {.shadow = 0, .rough = 0.2});
  lay(canvas, box(right - 32, top + 13, 21, 25, 3), pane, {.shadow = 0, .rough = 0.2});
  // The one who travels.
  const double x = left + 44 + 5 * 32 + 13;
  // Head and shoulders are cut to the size of window 5, so that nothing of them is painted on the
  // wall of the carriage.
  canvas.fill(Mask(ellipse(x, top + 27, 4.5, 5.5)).within(Mask(box(x - 12, top + 14, 25, 23))), rgb(0x4A2A24), 0.9);
  canvas.fill(Mask(ellipse(x, top + 40, 9, 9)).within(Mask(box(x - 12, top + 14, 25, 23))), rgb(0x4A2A24), 0.9);
  // The lamp at the front. The beam in paintTrainLight starts at almost the same point, (336,
  // 440), and must move along with it.
  canvas.fill(ellipse(left + 5, foot - 22, 4), rgb(0xFFF6D8));
}

// The wall with the line on it, its poles and pines, on a canvas of any width.
void paintLine(Canvas& canvas, const Look& look) {
  const int width = canvas.width;
  lay(canvas, box(-20, 463, width + 40, kShore - 463),
      downwards(462, kShore, {{0, mix(look.wall, look.air, 0.3)}, {1, mix(look.wall, kNight, 0.35)}}),
      {.shadow = 8, .rough = 0.3, .rim = 0.25});
  // Every other row is shifted by 19, about half a stone, so the upright joints do not stand above
  // one another.
  for (int row = 0; row < 3; ++row)  // the stones of the wall
    for (int i = -1; i < width / 40 + 1; ++i)
      canvas.fill(box(i * 40 + row % 2 * 19, 476 + row * 10, 1.2, 9), kNight, 0.3);
  for (int row = 0; row < 3; ++row) canvas.fill(box(-10, 475 + row * 10, width + 20, 1.1), kNight, 0.3);
  canvas.fill(box(-10, 463, width + 20, 2), mix(look.air, rgb(0xC8D0D0), 0.5), 0.8);
}

// A pole brings the two wires to its right, which sag from 326 to 344 halfway and end at the arms
// of the next pole. A stretch of wire at the left edge therefore needs a pole standing outside the
// canvas.
void paintPole(Canvas& canvas, double x, const Look& look) {
  const Color wood = mix(look.trees, kNight, 0.2);
  canvas.fill(polygon({{x - 2.2, 464}, {x - 1.4, 318}, {x + 1.4, 318}, {x + 2.2, 464}}), wood);
  canvas.fill(box(x - 13, 326, 26, 2.4), wood);
  for (const double arm : {-11.0, 11.0})
    canvas.fill(stroke({{x + arm, 326, 1.1}, {x + kPoles / 2 + arm, 344, 1.1}, {x + kPoles + arm, 326, 1.1}}), wood,
                0.7);
}

// On the land's side of the wall, which hides their feet.
constexpr Vec kPines[] = {{820, 468}, {905, 466}, {985, 470}, {1090, 468}, {1190, 470}, {1262, 468}};
// `right` shifts the whole group. Sizes run 96, 146, 148, 198, 200, 250. Seeds are 10 apart
// because each pine uses its own and the five after it for its boughs.
void paintPines(Canvas& canvas, double right, const Look& look, uint32_t seed = 90) {
  for (uint32_t i = 0; i < std::size(kPines); ++i)
    paintPine(canvas, kPines[i] + Vec{right, 0}, 96 + 26 * i + (i % 2) * 24, look, seed + i * 10);
}

Canvas paintSky(const Look& look) {
  Canvas canvas(kWidth, kHeight);
  canvas.fillAll(fibres(downwards(0, kHorizon, look.sky), 0.05, 12));
  // The sun comes before the clouds, which drift over it, and the sea comes last and covers
  // whatever reaches below the horizon.
  if (look.sun > 0) sunrise(canvas, {196, kHorizon - 10});
  std::vector<Stop> colors = look.sky;
  for (Stop& stop : colors) {
    // Clouds take the colours of the sky at their height, moved a third of the way to rose at
    // sunrise or to night otherwise, and let some sky through.
    stop.color = mix(stop.color, look.sun > 0 ? rgb(0xF49A84) : kNight, 0.34);
    stop.color.a = 0.65f;
  }
  paintClouds(canvas, {.top = 92, .bottom = kHorizon - 26, .colors = colors, .air = look.air, .seed = 77});
  lay(canvas, box(-10, kHorizon, 1300, 400), downwards(kHorizon, 720, look.sea),
      {.shadow = 0, .rough = 0, .rim = 0.15});
  return canvas;
}

void paintGlitter(Canvas& canvas, const Look& look) {
  ripples(canvas, {-40, kShore + 2, 1320, 740, 420, 230, 5, 23}, look.glitter, 0.2);
  ripples(canvas, {-40, kHorizon + 2, 420, kShore, 130, 90, 2.4, 24}, look.glitter, 0.25);
  // The path of light under the sun: 120 to 272 is centred on 196, where paintSky puts the sun.
  // Move both together.
  if (look.sun > 0) ripples(canvas, {120, kHorizon + 2, 272, 720, 300, 150, 6, 25}, rgb(0xFFE6B0), 0.6);
}

void paintTrainLight(Canvas& canvas, const Look& look) {
  // The glow of the windows on the water below the carriage, then the beam ahead of the lamp,
  // which fades out towards the left edge. Both are painted for a train that points left;
  // heading() turns them when needed.
  ripples(canvas, {360, kShore + 6, 690, 690, 170, 90, 5, 26}, rgb(0xFFCB80), 0.5 * look.lit);
  canvas.fill(Mask(polygon({{336, 440}, {-60, 400}, {-60, 500}})).blurred(7),
              across({336, 0}, {-40, 0}, {{0, rgb(0xFFE9B8, 0.55)}, {1, rgb(0xFFE9B8, 0)}}), look.lit);
}

// The train and its light: as it comes, or turned in its place.
constexpr int kTrainEnds = 330 + 700;
// Reverses the first 1030 columns, so an edge at 330 lands on 700 and the other way round: the
// train stays in its place but points right. The canvas must be at least that wide, and columns
// beyond stay empty.
Canvas heading(const Look& look, const Canvas& canvas) {
  if (!look.leaves) return canvas;
  Canvas turned(canvas.width, canvas.height);
  for (int y = 0; y < canvas.height; ++y) {
    const auto row = canvas.pixels.begin() + int64_t{y} * canvas.width;
    std::reverse_copy(row, row + kTrainEnds, turned.pixels.begin() + int64_t{y} * canvas.width);
  }
  return turned;
}

// Shared by the still picture, the strip of land and the train on its own, so that their
// reflections match when laid together.
constexpr Mirror kMirror{.base = kShore - 2, .stretch = 0.9, .strength = 0.75, .reach = 190, .sway = 0.16};

// `things` gathers all that stands on land, because its reflection is made from the finished
// whole. The train has a canvas of its own so that it can be turned without the land. Reflection
// and glitter go onto the water before `things` is drawn over them.
Canvas paintCoast(const Look& look) {
  Canvas canvas = paintSky(look), things(kWidth, kHeight), train(kWidth, kHeight), light(kWidth, kHeight);
  paintHills(things, look);
  paintPines(things, 0, look);
  paintLine(things, look);
  for (int i = 0; i < 6; ++i) paintPole(things, 92 + i * kPoles, look);
  paintTrain(train, look);
  things.draw(heading(look, train));
  mirror(canvas, things, kMirror);
  paintGlitter(canvas, look);
  canvas.draw(things);
  if (look.lit > 0) {
    // Centred on 515, the middle of the train, so this glow fits both directions and needs no
    // turning, unlike the light after it.
    glow(canvas, {515, 415}, 330, 150, rgb(0xFFAA4A), 0.5 * look.lit);
    paintTrainLight(light, look);
    canvas.draw(heading(look, light));
  }
  return canvas;
}

// --- The same as a journey: the land passes behind the train on strips that join themselves.

constexpr int kFarTop = 240, kNearTop = 180, kTrainTop = 260;
constexpr int kAround = 80;  // painted on both sides of a strip, so that both ends are alike

// The first columns are those that follow the last ones; what chance has made different there fades over.
Canvas joined(const Canvas& wide, int top, int height) {
  // `wide` carries kAround more columns on each side than the strip that comes out. `row` below
  // points past the left ones, so indices down to -kAround are still in the same row.
  const int width = wide.width - 2 * kAround;
  Canvas strip(width, height);
  for (int y = 0; y < height; ++y) {
    const Color* row = &wide.pixels[size_t(top + y) * wide.width + kAround];
    for (int x = 0; x < width; ++x) {
      // For a strip of 2560 this is 0 up to column 2480, 0.5 at 2520 and 79/80 at 2559. There the
      // strip shows nearly what lies at column -1, and so runs on into its own column 0.
      const float part = std::max(0.0f, static_cast<float>(x - width + kAround) / kAround);
      // The column to the left is read just while fading; for smaller x the index would reach back
      // beyond the margin.
      const Color here = row[x], there = part > 0 ? row[x - width] : here;
      strip.pixels[size_t(y) * width + x] = {here.r + (there.r - here.r) * part, here.g + (there.g - here.g) * part,
                                             here.b + (there.b - here.b) * part, here.a + (there.a - here.a) * part};
    }
  }
  return strip;
}

Canvas paintFarLand(const Look& look) {  // between open sea
  Canvas hills(kStrip, kHeight);
  // The farthest row ends at 2550 and the leftmost hill starts at 330. Both ends of the strip are
  // thus free of land, and it needs no fading by joined().
  paintHills(hills, look, kStrip - 120);
  // The wall starts at 463 and hides the feet of the hills, so nothing below 470 is needed.
  return hills.cutOut(0, kFarTop, kStrip, 470 - kFarTop);
}

Canvas paintNearLand(const Look& look) {
  Canvas things(kStrip + 2 * kAround, kHeight), wide(kStrip + 2 * kAround, kHeight);
  paintPines(things, kAround, look);
  // The second group has other seeds and so other trees. All of them stand away from the ends of
  // the strip, where the fade would show two different pines through each other.
  paintPines(things, kAround + 1100, look, 190);
  paintLine(things, look);
  // Starts one pole before the left edge for the sake of its wires, and goes on past the right
  // edge.
  for (int i = -1; i <= kStrip / kPoles + 1; ++i) paintPole(things, kAround + i * kPoles, look);
  mirror(wide, things, kMirror);
  wide.draw(things);
  // The tallest pine reaches up to about row 200, so the cut at kNearTop takes off empty rows.
  return joined(wide, kNearTop, kHeight - kNearTop);
}

// The one that everything passes, with its light.
Canvas paintNearTrain(const Look& look) {
  Canvas canvas(kWidth, kHeight), train(kWidth, kHeight);
  // Has the centre and radii of the glow in paintCoast, but lies behind the train on an empty
  // canvas, to be carried along with it. Halfway out, `off` is 0.25 and the alpha 0.34 * 0.5625,
  // about 0.19, for full lamps.
  const auto warm = [&](Vec at) {
    const double x = (at.x - 515) / 330, y = (at.y - 415) / 150, off = x * x + y * y;
    return rgb(0xFFB45E, off < 1 ? 0.34 * (1 - off) * (1 - off) * look.lit : 0);
  };
  canvas.fillAll(warm);
  paintTrain(train, look);
  mirror(canvas, train, kMirror);
  canvas.draw(train);
  paintTrainLight(canvas, look);
  constexpr int kReach = 860;  // with its light
  // Columns 0 to 859 hold the train with its light. Turned, they lie at 170 to 1029, hence the
  // other start at 1030 - 860.
  return heading(look, canvas).cutOut(look.leaves ? kTrainEnds - kReach : 0, kTrainTop, kReach, kHeight - kTrainTop);
}

// What stays still on the journey: sky, sea and glitter, without land, train or reflections.
Canvas paintEmptyCoast(const Look& look) {
  Canvas canvas = paintSky(look);
  paintGlitter(canvas, look);
  return canvas;
}

// `lit`, `sun` and `leaves` keep their defaults here: full lamps, no sun, a train that points
// left.
const Look kRainLook{.sky = {{0, rgb(0x0C1530)}, {0.5, rgb(0x1B304E)}, {1, rgb(0x4A6B7E)}},
                     .hills = {{0, rgb(0x3A586C)}, {0.5, rgb(0x22394E)}, {1, rgb(0x121F30)}},
                     .sea = {{0, rgb(0x456A7C)}, {0.3, rgb(0x1F3C54)}, {1, rgb(0x0C1A2E)}},
                     .wall = rgb(0x3A4650),
                     .trees = rgb(0x14242E),
                     .air = rgb(0x4A6C7C),
                     .glitter = rgb(0xA8CCD4),
                     .light = rgb(0xFFC878)};

const Look kDawnLook{.sky = {{0, rgb(0x7EA6C4)}, {0.45, rgb(0xC7C6CC)}, {0.8, rgb(0xF6C9A4)}, {1, rgb(0xFFD9A0)}},
                     .hills = {{0, rgb(0xA8A2B4)}, {0.5, rgb(0x6E7A92)}, {1, rgb(0x48586C)}},
                     .sea = {{0, rgb(0xF0C4A0)}, {0.3, rgb(0x9FB0B8)}, {1, rgb(0x3E7088)}},
                     .wall = rgb(0x9A8C84),
                     .trees = rgb(0x3A5250),
                     .air = rgb(0xEBC4AA),
                     .glitter = rgb(0xFFF0DC),
                     .light = rgb(0xFFC878),
                     .lit = 0.25,
                     .sun = 1,
                     .leaves = true};

void paintStars(Canvas& canvas, double horizon) {
  // The milky way: a bank of light with dark lanes.
  Mask way(0, 0, kWidth, static_cast<int>(horizon));
  for (int y = 0; y < way.height; ++y) {
    for (int x = 0; x < way.width; ++x) {
      // The distance from a slanting line that passes through (200, 330) and (700, 120). At 120
      // pixels off it the band has fallen to 0.37.
      const double off = (y - 330 + (x - 200) * 0.42) / 120, band = std::exp(-off * off);
      const double cloud = clouds(x / 210.0, y / 120.0, 61), lane = clouds(x / 90.0 + 9, y / 60.0, 62);
      // With both noises at 0.5, the middle of the band gets 0.5 * 0.75 = 0.375. A high `lane`
      // darkens, and clamping keeps the result a valid cover.
      way.cover[size_t(y) * kWidth + x] =
          static_cast<float>(std::clamp(band * (cloud * 1.5 - 0.25) * (1.25 - lane), 0.0, 1.0));
    }
  }
  canvas.fill(way, downwards(0, horizon, {{0, rgb(0x8FA8E8)}, {1, rgb(0xB8C8E0)}}), 0.62, Blend::kScreen);
  Random random(63);
  for (int i = 0; i < 1500; ++i) {
    // The fifth power makes bright stars rare: a draw of 0.5 gives 0.03, and it takes more than
    // 0.88 to pass the 0.55 that earns a glow. The draws form one sequence, so adding or removing
    // one moves all later stars.
    const double x = random(0, kWidth), y = random(0, horizon), bright = std::pow(random(0, 1), 5);
    const double off = (y - 330 + (x - 200) * 0.42) / 150;
    // Far from the milky way 35 percent of the stars stay; along its middle all do.
    if (random(0, 1) > 0.35 + std::exp(-off * off)) continue;
    // Over the last 90 rows above the horizon the stars fade to nothing.
    const double fade = std::min(1.0, (horizon - y) / 90);
    canvas.fill(ellipse(x, y, 0.5 + 1.3 * bright), mix(rgb(0xDCE8FF), rgb(0xFFE8CC), random(0, 1)),
                (0.3 + 0.7 * bright) * fade);
    if (bright > 0.55) glow(canvas, {x, y}, 9, 9, rgb(0xBCD0FF), 0.5 * fade);
  }
}

// A sheet with the light of the sea behind it.
void layDark(Group& group, const Shape& shape, Color color, uint32_t seed = 1) {
  // The strong bluish rim is what sets the dark figures off from the dark ground; every sheet of
  // the three goes through here so that they share it.
  group.lay(shape, color,
            {.shadow = 3, .shadowStrength = 0.35, .rough = 0.3, .rim = 0.55, .rimColor = rgb(0x6FE8F0), .seed = seed});
}

// Three who look at the sea, seen from behind: `at` is the ground under them.
void paintWatchers(Canvas& canvas) {
  const Color navy = rgb(0x141E3A), hair = rgb(0x10131F), yellow = rgb(0x7A6226), coat = rgb(0x27304C),
              skin = rgb(0x4E4448);
  // Each group has its own ground point, and the shapes are given relative to it with negative y
  // upwards. A figure can be moved by changing that point alone.
  Group master(canvas, {0, 0}, 0, 1, {452, 700}), girl(canvas, {0, 0}, 0, 1, {592, 700}),
      traveller(canvas, {0, 0}, 0, 1, {720, 700});

  layDark(master, box(-15, -300, 30, 40), skin);
  layDark(master,
          smooth({{-20, -276, true},
                  {-56, -262},
                  {-74, -232},
                  {-80, -150},
                  {-76, -60},
                  {-70, 30, true},
                  {70, 30, true},
                  {76, -60},
                  {80, -150},
                  {74, -232},
                  {56, -262},
                  {20, -276, true}}),
          navy);
  for (const double side : {-1.0, 1.0})
    master.draw(stroke({{side * 52, -236, 1}, {side * 55, -150, 2}, {side * 52, -20, 2}}), kNight, 0.6);
  master.draw(stroke({{0, -262, 1}, {0, -20, 2}}), kNight, 0.5);
  // Laid before the head, which then covers their inner halves.
  for (const double side : {-1.0, 1.0}) layDark(master, ellipse(side * 33, -306, 6, 10), skin);
  layDark(master,
          smooth({{-31, -326, true}, {-32, -300}, {-20, -284}, {0, -280}, {20, -284}, {32, -300}, {31, -326, true}}),
          rgb(0x39414E));
  master.soft(ellipse(0, -292, 20, 9), 4, rgb(0x6A7682), 0.5);
  layDark(master,
          smooth({{-34, -326, true},
                  {-46, -350},
                  {-28, -366},
                  {0, -371},
                  {28, -366},
                  {46, -350},
                  {34, -326, true},
                  {0, -321}}),
          navy);
  // Comes after the navy sheet, so that it covers that sheet's lower edge.
  layDark(master,
          smooth({{-34, -332, true}, {0, -326}, {34, -332, true}, {34, -316, true}, {0, -310}, {-34, -316, true}}),
          rgb(0x5A2428));

  layDark(girl,
          smooth({{-16, -196, true},
                  {-42, -184},
                  {-54, -158},
                  {-60, -80},
                  {-68, 30, true},
                  {68, 30, true},
                  {60, -80},
                  {54, -158},
                  {42, -184},
                  {16, -196, true}}),
          yellow);
  for (const double side : {-1.0, 1.0})
    girl.draw(stroke({{side * 37, -162, 1}, {side * 41, -100, 2}, {side * 43, -10, 2}}), kNight, 0.5);
  // Lies over the top of the yellow sheet, and the hair laid next covers its upper edge in turn.
  // Seen from behind, no neck shows, so none is painted.
  layDark(girl, smooth({{-36, -186}, {-24, -206}, {24, -206}, {36, -186}, {22, -152}, {0, -142}, {-22, -152}}),
          mix(yellow, kNight, 0.25));
  layDark(girl,
          smooth({{0, -284},
                  {-32, -274},
                  {-44, -244},
                  {-47, -212},
                  {-36, -190},
                  {0, -186},
                  {36, -190},
                  {47, -212},
                  {44, -244},
                  {32, -274}}),
          hair);

  layDark(traveller,
          smooth({{-16, -262, true},
                  {-44, -250},
                  {-58, -224},
                  {-62, -160},
                  {-56, -110},
                  {-66, 30, true},
                  {66, 30, true},
                  {56, -110},
                  {62, -160},
                  {58, -224},
                  {44, -250},
                  {16, -262, true}}),
          coat);
  for (const double side : {-1.0, 1.0})
    traveller.draw(stroke({{side * 40, -226, 1}, {side * 43, -160, 2}, {side * 40, -100, 1.4}}), kNight, 0.6);
  traveller.draw(stroke({{-54, -116, 7}, {0, -111, 8}, {54, -116, 7}}), mix(coat, kNight, 0.5));
  layDark(traveller,
          smooth({{0, -356},
                  {-28, -347},
                  {-38, -318},
                  {-40, -270},
                  {-34, -232},
                  {-18, -214},
                  {4, -210},
                  {24, -216},
                  {35, -236},
                  {40, -270},
                  {38, -318},
                  {28, -347}}),
          hair);
  // Faint strands, drawn last because they lie on the hair.
  for (const double x : {-16.0, -3.0, 12.0})
    traveller.draw(stroke({{x * 0.6, -340, 0.6}, {x, -290, 1.6}, {x * 1.1, -226, 0.6}}), rgb(0x4A7A90), 0.2);
}

}  // namespace

// The whole scene in one picture. The four functions after it give the same scene in layers for
// the journey, from back to front.
Canvas trainInRain() { return paintCoast(kRainLook); }
Canvas coastInRain() { return paintEmptyCoast(kRainLook); }
Canvas hillsInRain() { return paintFarLand(kRainLook); }
Canvas landInRain() { return paintNearLand(kRainLook); }
Canvas nearTrainInRain() { return paintNearTrain(kRainLook); }

// Seen from the train, it comes from ahead.
Canvas slantingRain() {
  // The slant is -128 / 512, a quarter pixel to the left per row. The picture is larger than the
  // screen by one such period, so a window of screen size can slide along the slant through a
  // whole period. Dividing as double matters: as integers it would be 0.
  constexpr int kFall = 512, kAside = 128;
  return fallingRain(
      kWidth + kAside, kHeight + kFall,
      {.drops = 560, .slant = -double{kAside} / kFall, .shortest = 14, .longest = 64, .strength = 0.3, .seed = 33},
      {kAside, kFall});
}

Canvas trainAtDawn() { return paintCoast(kDawnLook); }
Canvas coastAtDawn() { return paintEmptyCoast(kDawnLook); }
Canvas hillsAtDawn() { return paintFarLand(kDawnLook); }
Canvas landAtDawn() { return paintNearLand(kDawnLook); }
Canvas nearTrainAtDawn() { return paintNearTrain(kDawnLook); }

namespace {

// The sea at night, whose crests break in cold fire, the nearer the brighter. After kWaves waves it looks the same.
class SeaFire {
 public:
  // Does the costly noise once for every pixel of the water, so that at() has little more than a
  // sine and a power left to compute for each.
  SeaFire();
  Canvas at(double waves) const;  // that have come since the beginning
  static constexpr int kWaves = 3;

 private:
  static constexpr int kTop = 300, kGround = 640;
  // What does not change with time at one pixel: how many waves it is ahead, how thin its crests
  // are, and how bright they get. `patches` says for each wave of the cycle how much of it glows
  // here.
  struct Spot {
    float phase, narrow, foam, strength, patches[kWaves];
  };
  // Row by row from kTop + 1, kWidth to a row. at() finds the pixel from the index alone, so the
  // loops that fill it must keep this order.
  std::vector<Spot> spots_;
  // Sky and sea behind the fire, and ground with watchers before it; both are painted once and
  // reused for every picture.
  Canvas behind_{kWidth, kHeight}, front_{kWidth, kHeight};
};

SeaFire::SeaFire() {
  behind_.fillAll(fibres(downwards(0, kTop, {{0, rgb(0x050A1C)}, {0.6, rgb(0x0D1C3A)}, {1, rgb(0x1E3A58)}}), 0.05, 3));
  paintStars(behind_, kTop);
  lay(behind_, smooth({{800, 303, true}, {900, 286}, {1000, 268}, {1120, 274}, {1300, 240}, {1300, 303, true}}),
      downwards(240, 303, {{0, rgb(0x0C1830)}, {1, rgb(0x12243C)}}), {.shadow = 0, .rim = 0.08});
  lay(behind_, box(-10, kTop, 1300, 430),
      downwards(kTop, 700, {{0, rgb(0x17324C)}, {0.25, rgb(0x0A1C34)}, {1, rgb(0x04101F)}}),
      {.shadow = 0, .rough = 0, .rim = 0.15});
  for (int y = kTop + 1; y < kGround; ++y) {
    // `far` grows towards the horizon, from about 0.9 at the ground to 19 in the first row.
    // Multiplying by it crowds waves and noise together in the distance.
    const double down = (y - kTop) / 320.0, far = 1 / (down + 0.05);
    for (int x = 0; x < kWidth; ++x) {
      const double along = (x - 640) * far / 260, bend = clouds(along * 0.55 + 40, far * 0.9, 67, 3);
      Spot& spot = spots_.emplace_back();
      spot.phase = static_cast<float>(far * 3.4 + bend * 2.6);
      // The power for the crest: 8 at the horizon and about 35 near the ground, where a crest
      // fills a smaller part of its wave.
      spot.narrow = static_cast<float>(8 + 26 * down);
      spot.foam = static_cast<float>(0.55 + 0.9 * (clouds(along * 9, far * 16, 69, 3) - 0.2));
      spot.strength = static_cast<float>(std::min(1.0, 0.25 + down * 1.5));
      // The shift of 3.7 gives each wave other patches. Noise below about 0.35 comes to 0 and
      // above about 0.65 to 1, so whole stretches of a crest stay dark.
      for (int wave = 0; wave < kWaves; ++wave)
        spot.patches[wave] =
            static_cast<float>(std::clamp(clouds(along * 0.8, wave * 3.7 + far * 0.3, 68, 3) * 3.4 - 1.2, 0.0, 1.0));
    }
  }
  lay(front_, box(-10, kGround, 1300, 120), downwards(kGround, 720, {{0, rgb(0x0B1526)}, {1, rgb(0x04080F)}}),
      {.shadow = 8, .shadowAt = {0, -4}, .rim = 0.5, .rimColor = rgb(0x6FE8F0)});
  paintWatchers(front_);
}

// Adding kWaves to `waves` changes neither the sine nor the wave number below, which makes the
// sequence close. `waves` should not be negative, because the wave number is cast to an unsigned
// type.
Canvas SeaFire::at(double waves) const {
  Canvas fire(kWidth, kHeight);
  for (size_t i = 0; i < spots_.size(); ++i) {
    const Spot& spot = spots_[i];
    const double phase = spot.phase + waves, crest = std::pow(0.5 + 0.5 * std::sin(phase * 6.2832), spot.narrow);
    // A crest is at a phase of n + 0.25, and the number changes at n + 0.75, in the trough, where
    // there is no light. So the switch to other patches cannot be seen.
    const auto wave = static_cast<size_t>(std::floor(phase + 0.25)) % kWaves;
    const double light = crest * spot.patches[wave] * spot.foam * spot.strength;
    const Color color = mix(rgb(0x1C8CD8), rgb(0xE4FFFA), std::clamp(light * 1.15 - 0.1, 0.0, 1.0));
    const auto part = static_cast<float>(std::clamp(light * 1.6, 0.0, 1.0));
    // Alpha is 1 even where there is no light: with kScreen black changes nothing, and the
    // brightness is already in the colour.
    fire.pixels[size_t(kTop + 1) * kWidth + i] = {color.r * part, color.g * part, color.b * part, 1};
  }
  Canvas canvas = behind_;
  const Canvas halo = fire.blurred(16, 12);
  const auto shine = [&](const Canvas& from, double strength) {
    // The paint gets pixel centres, and cutting off their halves gives back the same pixel of
    // `from`.
    canvas.fill(
        box(0, kTop, kWidth, 420), [&](Vec at) { return from.pixels[size_t(at.y) * kWidth + size_t(at.x)]; }, strength,
        Blend::kScreen);
  };
  // The halo goes on twice for a stronger bloom, then the sharp crests over it.
  shine(halo, 1);
  shine(halo, 0.6);
  shine(fire, 1);
  // Starting from the same seed for each picture keeps every spark in its place; just its
  // brightness depends on `waves`.
  Random random(64);
  for (int i = 0; i < 1500; ++i) {  // sparks, which come and go with the waves
    const double near = std::pow(random(0, 1), 1.4), y = mix(kTop + 4, kGround, near);
    const double x = random(0, kWidth), size = random(0, 2.2), high = random(0, 1), bright = random(0.2, 0.9);
    if (clouds(x / 170, y / 30, 66, 3) < 0.5) continue;
    // Over kWaves waves a spark goes through one, two or three full turns, so it is back where it
    // began when the sequence closes. The factor stays between 0.2 and 1.
    const double glow = 0.6 + 0.4 * std::sin(6.2832 * (waves / kWaves * (1 + i % 3) + i * 0.37));
    canvas.fill(ellipse(x, y, 0.5 + size * near, 0.4 + high * near), rgb(0x9CFBFF), bright * glow, Blend::kScreen);
  }
  // Comes last, so that ground and watchers stand dark before the fire and the sparks.
  canvas.draw(front_);
  return canvas;
}

}  // namespace

Canvas seaFire() { return SeaFire().at(0); }

// Hands over the pictures one by one. Each exists just during the call of `add`, which must copy
// what it wants to keep.
void filmSea(const std::function<void(const Canvas&)>& add) {
  constexpr int kPictures = 120;
  const SeaFire sea;
  // Each picture is 3 / 120 = 0.025 waves on. The last is at 2.975, and the next would equal the
  // first, so the film can repeat without a doubled picture.
  for (int i = 0; i < kPictures; ++i)
    add(sea.at(i * double{SeaFire::kWaves} / kPictures).cutOut(0, kSeaFilmTop, kWidth, kHeight - kSeaFilmTop));
}

}  // namespace vn::demo
