// Inside: the window seat of the last train, and the waiting room with its umbrellas to lend.
#include <algorithm>
#include <cmath>

#include "../noise.h"
#include "letters.h"
#include "paper.h"
#include "pictures.h"
#include "station.h"

namespace vn::demo {

namespace {

// What is seen through a window at night: rain, and the drops on the glass, which stay for a while. Where the rain
// moves, the drops alone are painted.
enum class Panes { kRain, kDrops, kDry };
// The two stops at 0.62 and 0.64 put a nearly hard edge across the night behind the glass. Drops
// are left to paintDrops, and falling rain is added for kRain alone.
void paintPane(Canvas& canvas, double x, double y, double width, double height, uint32_t seed, Panes panes) {
  const Shape pane = box(x, y, width, height);
  canvas.fill(pane,
              fibres(downwards(y, y + height,
                               {{0, rgb(0x0E1A34)}, {0.62, rgb(0x2E4E66)}, {0.64, rgb(0x1E3C54)}, {1, rgb(0x10223A)}}),
                     0.04, seed));
  if (panes != Panes::kRain) return;
  // The rain gets a black canvas of its own and is then screened on: black leaves the pane as it
  // is, so only the streaks show. The clamps below need a width and height of at least 1. A pane
  // of 308 by 248 gets 76384 / 700 = 109 drops.
  Canvas glass(static_cast<int>(width), static_cast<int>(height));
  glass.fillAll(Color{0, 0, 0, 1});
  rain(glass,
       {.drops = static_cast<int>(width * height / 700), .shortest = 12, .longest = 44, .strength = 0.5, .seed = seed});
  canvas.fill(
      pane,
      [&](Vec at) {
        const int px = std::clamp(static_cast<int>(at.x - x), 0, glass.width - 1),
                  py = std::clamp(static_cast<int>(at.y - y), 0, glass.height - 1);
        return glass.pixels[size_t(py) * glass.width + px];
      },
      1, Blend::kScreen);
}

// Each shape is cut to the pane, so that no drop or trail runs onto the frame. Only kDry changes
// the number: 308 by 248 gives 20 drops when dry and 48 otherwise.
void paintDrops(Canvas& canvas, double x, double y, double width, double height, uint32_t seed, Panes panes) {
  const Mask glass{box(x, y, width, height)};
  Random random(seed);
  const auto put = [&](const Shape& shape, Color color, double strength) {
    canvas.fill(Mask(shape).within(glass), color, strength);
  };
  for (int i = 0; i < width * height / (panes == Panes::kDry ? 4000 : 1600); ++i) {
    const double dx = x + random(0, width), dy = y + random(0, height), size = random(0.8, 3);
    put(ellipse(dx, dy, size, size * 1.25), rgb(0x9CC0D4), 0.45);
    put(ellipse(dx - size * 0.3, dy - size * 0.4, size * 0.35), rgb(0xFFFFFF), 0.6);
    // Only large drops leave a trail. It takes two more random numbers, so changing this limit
    // also moves the drops that follow.
    if (size > 2.5) put(stroke({{dx, dy, size}, {dx + random(-2, 2), dy - random(20, 70), 0.3}}), rgb(0x9CC0D4), 0.2);
  }
}

// Frame, night, glow and sill go to `canvas` alone. `front`, which may be null, also gets what
// stands before the rain: drops, lamp and bars, painted with the same numbers so that both
// pictures match.
void paintWindow(Canvas& canvas, Panes panes, Canvas* front) {
  const Color frame = rgb(0x5E8078);
  lay(canvas, box(452, 118, 336, 276, 3), mix(frame, kNight, 0.25), {.shadow = 10});
  // The pane lies 14 pixels inside the frame: 452 + 14 = 466 and 336 - 28 = 308. roomPane and
  // roomPaneFront cut out this same rectangle, so it must be changed there too.
  paintPane(canvas, 466, 132, 308, 248, 17, panes);
  glow(canvas, {690, 200}, 120, 110, rgb(0xFFB45E), 0.8);
  for (Canvas* each : {&canvas, front}) {
    if (!each) continue;
    paintDrops(*each, 466, 132, 308, 248, 17, panes);
    each->fill(ellipse(690, 200, 7), rgb(0xFFF2D0));
    for (const double x : {565.0, 669.0}) lay(*each, box(x, 132, 8, 248), frame, {.shadow = 4, .rim = 0.3});
    lay(*each, box(466, 246, 308, 8), frame, {.shadow = 4, .rim = 0.3});
  }
  lay(canvas, box(438, 392, 364, 18, 2), mix(frame, rgb(0xFFFFFF), 0.1), {.shadow = 8, .rim = 0.4});
}

void paintClock(Canvas& canvas) {
  lay(canvas, ellipse(620, 62, 37), rgb(0x3A2218), {.shadow = 8, .rim = 0.4});
  lay(canvas, ellipse(620, 62, 30), rgb(0xF2E6CC), {.shadow = 0, .rough = 0.2});
  for (int hour = 0; hour < 12; ++hour) {
    // 0.5236 is a twelfth of a full turn. Sine for x and minus cosine for y start at the top and
    // go clockwise; hours 0, 3, 6 and 9 get the larger dot.
    const double angle = hour * 0.5236;
    canvas.fill(ellipse(620 + 25 * std::sin(angle), 62 - 25 * std::cos(angle), hour % 3 ? 1.2 : 2.2), rgb(0x2A1A14));
  }
  canvas.fill(stroke({{620, 62, 3}, {612, 47, 2}}), rgb(0x2A1A14));  // a quarter past eleven
  canvas.fill(stroke({{620, 62, 2.4}, {641, 60, 1.4}}), rgb(0x2A1A14));
}

// Painted from back to front: the belly hides the tops of the legs, and the kettle's body hides
// the root of its spout. Without `steams` the air above the spout stays empty, as roomAir needs
// it.
void paintStove(Canvas& canvas, bool steams) {
  const Color iron = rgb(0x2A2628);
  lay(canvas, box(236, -10, 26, 330),
      across({236, 0}, {262, 0}, {{0, rgb(0x4A4242)}, {0.4, rgb(0x5E5452)}, {1, rgb(0x1E1A1E)}}), {.shadow = 10});
  lay(canvas, box(232, 150, 34, 8), iron, {.shadow = 4, .rim = 0.4});
  // 249 is the middle of the stove, so the test tells the left leg from the right and splays each
  // outwards: the left foot ends at 168 to 176, the right one at 318 to 326.
  for (const double x : {176.0, 306.0})
    lay(canvas, polygon({{x, 560}, {x + 16, 560}, {x + (x < 249 ? 0 : 20), 606}, {x + (x < 249 ? -8 : 12), 606}}), iron,
        {.shadow = 5});
  const Shape belly = smooth({{178, 330, true},
                              {320, 330, true},
                              {336, 400},
                              {342, 470},
                              {332, 540},
                              {318, 574, true},
                              {180, 574, true},
                              {166, 540},
                              {156, 470},
                              {162, 400}});
  lay(canvas, belly, across({156, 0}, {342, 0}, {{0, rgb(0x4E4444)}, {0.35, rgb(0x3A3234)}, {1, rgb(0x18141A)}}),
      {.shadow = 14, .rim = 0.3});
  lay(canvas, box(164, 318, 170, 16, 4), rgb(0x4A4042), {.shadow = 6, .rim = 0.5});
  lay(canvas, box(196, 432, 106, 86, 8), rgb(0x241E20), {.shadow = 6, .rim = 0.3});
  for (int i = 0; i < 5; ++i) {
    const Shape slit = box(208 + i * 18, 446, 9, 58, 4);
    canvas.fill(Mask(slit).blurred(8), rgb(0xFF6A1E), 0.9, Blend::kScreen);
    canvas.fill(slit, downwards(446, 504, {{0, rgb(0xFF8A2E)}, {0.6, rgb(0xFFC85E)}, {1, rgb(0xFFF0B0)}}));
  }
  const Color tin = rgb(0xC8A060);
  canvas.fill(stroke({{212, 262, 4}, {222, 232, 4.5}, {252, 224, 4.5}, {280, 234, 4.5}, {288, 262, 4}}), rgb(0x3A2A20));
  lay(canvas, smooth({{292, 286, true}, {316, 268}, {330, 254, true}, {336, 260, true}, {322, 284}, {296, 306, true}}),
      tin, {.shadow = 4, .rim = 0.4});
  lay(canvas, smooth({{206, 318, true}, {196, 294}, {210, 268}, {250, 258}, {290, 268}, {304, 294}, {294, 318, true}}),
      across({196, 0}, {304, 0}, {{0, rgb(0xF0D090)}, {0.5, tin}, {1, rgb(0x7E5A34)}}), {.shadow = 6, .rim = 0.4});
  lay(canvas, ellipse(250, 256, 9, 6), rgb(0x3A2A20), {.shadow = 3, .rim = 0.4});
  for (uint32_t puff = 0; steams && puff < 4; ++puff) {
    const double x = 338 + puff * 9.0, y = 248 - puff * 26.0;
    canvas.fill(
        Mask(stroke({{x, y, 4.0 + puff * 4}, {x + 10, y - 22, 12.0 + puff * 5}, {x + 2, y - 44, 6.0 + puff * 3}}))
            .blurred(9),
        rgb(0xFFF4E4), 0.17, Blend::kScreen);
  }
}

// With `front` as a room in which things move: that gets what stands before the rain.
Canvas paintWaitingRoom(bool all, Canvas* front = nullptr) {
  Canvas canvas(kWidth, kHeight);
  paintWall(canvas);
  // `all` wins over `front`: with both, the window would be dry.
  paintWindow(canvas, all ? Panes::kDry : front ? Panes::kDrops : Panes::kRain, front);
  paintClock(canvas);

  // The rail with its ten nails.
  lay(canvas, box(838, 150, 416, 26, 2), rgb(0x8A6242), {.shadow = 8, .fibre = 0.14, .rim = 0.3});
  constexpr char32_t kNumbers[] = U"一二三四五六七八九十";
  for (int i = 0; i < 10; ++i) {
    // Nail 6, counted from zero, is at 858 + 6 * 41.5 = 1107. The pale strip painted below when it
    // is empty is centred there by hand, so it has to move with the nails.
    const double x = 858 + i * 41.5;
    paintTag(canvas, {x - 12, 112}, 24, 28, std::u32string_view(kNumbers + i, 1), 17, 2.2);
    canvas.fill(stroke({{x, 160, 4}, {x, 168, 4}, {x + 4, 172, 3}}), rgb(0x1E1A1A));
    if (i != 6 || all) paintFolded(canvas, {x + 3, 171}, 0.98, kLent[i], i % 2 ? 0.8 : -0.8);
  }
  if (!all)
    canvas.fill(Mask(box(1101, 190, 13, 190, 6)).blurred(5), rgb(0xFFE0B0), 0.08, Blend::kScreen);  // where it has hung

  lay(canvas, box(830, 478, 430, 18, 3), rgb(0x9A6E48), {.shadow = 12, .fibre = 0.14, .rim = 0.4});  // the bench
  for (const double x : {850.0, 1226.0}) lay(canvas, box(x, 494, 16, 92), rgb(0x5E4030), {.shadow = 7});
  paintStove(canvas, !front);

  // The light comes last so that it falls on everything in the room. `front` gets none of it;
  // roomPaneFront therefore takes its colours from the finished picture and uses `front` only to
  // limit it.
  glow(canvas, {249, 480}, 560, 420, rgb(0xFF8A3A), 0.5);
  glow(canvas, {640, -60}, 900, 560, rgb(0xFFC070), 0.42);
  canvas.fillAll(around({600, 330}, 900, {{0, rgb(0xFFFFFF)}, {0.5, rgb(0xFFF4E8)}, {1, rgb(0x6A5468)}}), 0.75,
                 Blend::kMultiply);
  return canvas;
}

// Lights on the other shore, out of focus.
void paintFarLights(Canvas& canvas, double left, double right, int count, double lower = 0) {
  Random random(43);
  for (int i = 0; i < count; ++i) {
    // The order of the draws fixes where the lights are: left to right, height, size, then colour.
    // `lower` moves them without changing the draws.
    const double x = random(left, right), y = random(300, 336) + lower, size = random(3, 11);
    canvas.fill(Mask(ellipse(x, y, size)).blurred(2), mix(rgb(0xFFB45E), rgb(0xFFE8C0), random(0, 1)), 0.7);
  }
}

// The seventh nail, at the end of the story.
Canvas paintEnd(bool returned) {
  Canvas canvas(kWidth, kHeight);
  paintWall(canvas);
  lay(canvas, box(-10, 214, 1300, 62, 3), rgb(0x8A6242),
      {.shadow = 18, .shadowAt = {0, 8}, .fibre = 0.16, .rim = 0.35});
  // The places below are counted from this nail, which gives nails at 200, 500, 800 and 1100. An
  // umbrella hangs 7 pixels to the right of its nail, hence 293 and 307.
  constexpr double kNail = 500;
  const auto nail = [&](double x) { canvas.fill(stroke({{x, 238, 8}, {x, 254, 8}, {x + 9, 262, 6}}), rgb(0x1E1A1A)); };
  for (const double x : {kNail - 300, kNail, kNail + 300, kNail + 600}) nail(x);
  paintFolded(canvas, {kNail - 293, 262}, 2.3, kLent[5], 0.6);
  paintFolded(canvas, {kNail + 307, 262}, 2.3, kLent[7], -0.6);
  paintFolded(canvas, {kNail + 607, 262}, 2.3, kLent[8], 0.4);
  const auto number = [&](double x, const char32_t* letter) {
    paintTag(canvas, {x - 34, 106}, 68, 78, letter, 50, 5.4);
  };
  number(kNail - 300, U"六");
  number(kNail, U"七");
  number(kNail + 300, U"八");
  number(kNail + 600, U"九");
  if (returned) {
    paintFolded(canvas, {kNail + 7, 262}, 2.3, kLent[6], 0.3);
  } else {
    // The strings end at 318, below the tag's upper edge at 312, so the tag, painted after them,
    // covers their ends.
    for (const double x : {-16.0, 16.0})
      canvas.fill(stroke({{kNail + 2, 258, 2.4}, {kNail + x, 318, 2.4}}), rgb(0xE8DCC0));
    paintTag(canvas, {kNail - 42, 312}, 84, 226, U"貸出中", 62, 5.6);
  }
  // Only the seventh is in the light.
  const Color dark = returned ? rgb(0x3A4468) : rgb(0x74504A), light = returned ? rgb(0xF0F0FF) : rgb(0xFFF6E6);
  // Multiplying dims all that has been painted so far. The closing letters come after it and keep
  // their full brightness.
  canvas.fillAll(
      around({kNail, 330}, 700, {{0, light}, {0.24, mix(light, dark, 0.25)}, {0.7, dark}, {1, mix(dark, kNight, 0.5)}}),
      1, Blend::kMultiply);
  const Shape letters = write(U"おわり", {968, 300}, 64, 6, true);
  canvas.fill(Mask(letters).blurred(10), kNight, 0.7);
  canvas.fill(letters, rgb(0xFBF4E4));
  return canvas;
}

// As the waiting room.
Canvas paintCarriage(Canvas* front) {
  // `things` gathers what stands before the rain: drops, the bar, the umbrella and its tag. It is
  // drawn over the seats and the sill at the end, and once more onto `front` if there is one. With
  // `front`, the rain and the far lights are left out, because they are painted as pictures of
  // their own.
  Canvas canvas(kWidth, kHeight), things(kWidth, kHeight);
  const Color panel = rgb(0xA88A66), seat = rgb(0x2E5468), metal = rgb(0x9AA0A0);
  canvas.fillAll(
      fibres(downwards(0, 720, {{0, mix(panel, rgb(0xFFE0A0), 0.2)}, {1, mix(panel, kNight, 0.45)}}), 0.06, 4));
  lay(canvas, box(150, 46, 980, 452, 26), mix(metal, kNight, 0.35), {.shadow = 12, .rim = 0.5});
  lay(canvas, box(164, 60, 952, 424, 18), kNight, {.shadow = 0});
  paintPane(canvas, 176, 70, 928, 404, 41, front ? Panes::kDrops : Panes::kRain);
  if (!front) paintFarLights(canvas, 200, 1080, 9);
  // The drops are the same with or without `front`, since paintDrops treats kRain and kDrops
  // alike.
  paintDrops(things, 176, 70, 928, 404, 41, Panes::kRain);
  lay(things, box(634, 60, 12, 424), metal, {.shadow = 6, .rim = 0.4});
  lay(canvas, box(120, 492, 1040, 30, 4), downwards(492, 522, {{0, rgb(0xC8C0A0)}, {1, mix(panel, kNight, 0.3)}}),
      {.shadow = 12, .rim = 0.5});
  lay(canvas, smooth({{-20, 400, true}, {60, 388}, {104, 412}, {112, 740, true}, {-20, 740, true}}),
      across({0, 0}, {112, 0}, {{0, seat}, {1, mix(seat, kNight, 0.4)}}), {.shadow = 14, .fibre = 0.14, .rim = 0.25});
  lay(canvas, smooth({{1300, 400, true}, {1220, 388}, {1176, 412}, {1168, 740, true}, {1300, 740, true}}),
      across({1168, 0}, {1280, 0}, {{0, mix(seat, rgb(0xFFE0A0), 0.16)}, {1, seat}}),
      {.shadow = 14, .fibre = 0.14, .rim = 0.25});

  // The umbrella leans in the corner of the window; a string holds the tag.
  paintFolded(things, {618, 96}, 2.75, kLent[6], 9);
  // From here on, points are counted from (624, 214), and everything tilts together by -4 degrees,
  // against the 9 of the umbrella.
  Group hung(things, {0, 0}, -4, 1, {624, 214});
  // Both strings meet at (0, 58). The tag starts at 42 and covers their last 16 pixels; the eyelet
  // is then set on the same point.
  for (const double x : {-6.0, 7.0})
    hung.draw(stroke({{x, -12, 2.4}, {x * 0.6, 22, 2.2}, {0, 58, 2.2}}), rgb(0xF0E4C8));
  hung.draw(stroke({{-10, -14, 4}, {0, -11, 4}, {11, -14, 4}}), rgb(0xF0E4C8));
  hung.lay(box(-50, 42, 100, 258, 3), across({-50, 42}, {50, 300}, {{0, rgb(0xEACB94)}, {1, rgb(0xB88C54)}}),
           {.shadow = 9, .shadowStrength = 0.5, .shadowAt = {4, 7}, .rough = 0.5, .fibre = 0.16, .rim = 0.35});
  hung.draw(write(U"灯崎七", {-36, 76}, 72, 6.4, true), rgb(0x2A1A14), 0.9);
  hung.draw(ellipse(0, 58, 5.5), rgb(0x3A2418));
  canvas.draw(things);
  // This has to come before the light below, which is meant for the whole picture only.
  if (front) front->draw(things);
  glow(canvas, {640, -40}, 900, 520, rgb(0xFFD08A), 0.34);
  canvas.fillAll(around({600, 300}, 860, {{0, rgb(0xFFFFFF)}, {0.5, rgb(0xFFFAF0)}, {1, rgb(0x5A5A78)}}), 0.7,
                 Blend::kMultiply);
  return canvas;
}

}  // namespace

Canvas carriage() { return paintCarriage(nullptr); }
Canvas waitingRoom() { return paintWaitingRoom(false); }
Canvas waitingRoomWithAll() { return paintWaitingRoom(true); }
Canvas endReturned() { return paintEnd(true); }
Canvas endLent() { return paintEnd(false); }

// --- What moves in them.

Canvas carriagePane() {
  // `front` is thrown away here; passing it is what keeps rain and far lights out of the picture.
  Canvas front(kWidth, kHeight);
  return paintCarriage(&front).cutOut(176, 70, 928, 404);
}
Canvas carriageFront() {
  Canvas front(kWidth, kHeight);
  const Canvas whole = paintCarriage(&front);
  // The cut starts at 60, ten pixels above the pane, because the bar begins there. `front` must
  // have been filled by paintCarriage before it is used as the limit.
  return whole.within(front).cutOut(176, 60, 928, 440);
}

// The other shore: its lights, and the land before them.
Canvas carriageShore() {
  // Twice the pane's width of 928. The land is painted around both ends, so that what runs off at
  // the left, 0 to 80, carries on what ends at the right, and the picture can follow itself
  // without a seam.
  constexpr int kLong = 1856;
  Canvas canvas(kLong, 404);
  for (const double x : {0.0, double{kLong}}) {
    canvas.fill(
        Mask(smooth(
                 {{x - 900, 262, true}, {x - 700, 246}, {x - 420, 250}, {x - 240, 238}, {x, 252}, {x + 80, 262, true}}))
            .blurred(2),
        rgb(0x12243A), 0.8);
  }
  // This canvas begins at the top of the pane, which is at 70 in the carriage; -70 keeps the
  // lights at the same height as there.
  paintFarLights(canvas, 980, 1800, 9, -70);
  return canvas;
}

// One pole after the other, too near to be seen well, and the wires that rise and fall between them.
Canvas carriagePoles() {
  constexpr int kLong = 2400;
  Canvas canvas(kLong, 404);
  canvas.fill(Mask(box(1190, -20, 20, 450)).blurred(7), rgb(0x060B16), 0.85);
  for (const double high : {40.0, 62.0}) {
    std::vector<Dab> wire;
    for (int i = -1; i <= 25; ++i) {
      // `sag` is 1 at the pole (1200) and 0 at both ends. The upper wire is thus at 40 by the
      // pole, 152.5 at 600 and 190 at the ends, where it runs level and so meets itself. The dabs
      // at -100 and 2500 keep the round caps out of sight.
      const double sag = 1 - std::abs(i * 100 - 1200) / 1200.0;
      wire.push_back({i * 100.0, high + 150 * (1 - sag * sag), 2.6});
    }
    canvas.fill(Mask(stroke(wire)).blurred(1.5), rgb(0x060B16), 0.7);
  }
  return canvas;
}
Canvas carriageRain() {
  return fallingRain(
      928, 512, {.drops = 420, .slant = -0.35, .shortest = 12, .longest = 44, .strength = 0.4, .seed = 41}, {0, 512});
}

Canvas roomPane() {
  Canvas front(kWidth, kHeight);
  return paintWaitingRoom(false, &front).cutOut(466, 132, 308, 248);
}
Canvas roomPaneFront() {
  Canvas front(kWidth, kHeight);
  // paintWaitingRoom fills `front` before `within` reads it, as the object of a call is evaluated
  // before its arguments.
  return paintWaitingRoom(false, &front).within(front).cutOut(466, 132, 308, 248);
}
Canvas roomRain() {
  return fallingRain(308, 320, {.drops = 90, .slant = 0.05, .shortest = 8, .longest = 26, .strength = 0.36, .seed = 18},
                     {0, 320});
}
Canvas roomAir() {
  // The empty air where paintStove would put its puffs; `front` is passed to keep them out.
  Canvas front(kWidth, kHeight);
  return paintWaitingRoom(false, &front).cutOut(318, 96, 84, 166);
}
Canvas steam() {
  Canvas canvas(110, 110);
  // The puffs stay at least 26 pixels from every edge, which leaves the blur room to fade out.
  for (const Vec at : {Vec{46, 62}, Vec{62, 52}, Vec{54, 42}})
    canvas.fill(Mask(ellipse(at.x, at.y, 20, 16)).blurred(13), rgb(0xFFF4E4), 0.3);
  return canvas;
}
Canvas fireLight() {
  Canvas canvas(420, 360);
  canvas.fillAll([](Vec at) {
    // `off` is the squared distance from the middle, 1 on the ellipse that touches the edges.
    // Halfway to the side it is 0.25, giving 0.2 * 0.75 * 0.75 = 0.1125. Beyond 1 the square would
    // grow again and light the corners, hence the test.
    const double x = (at.x - 210) / 210, y = (at.y - 180) / 180, off = x * x + y * y;
    return rgb(0xFF9A4A, off < 1 ? 0.2 * (1 - off) * (1 - off) : 0);
  });
  return canvas;
}

}  // namespace vn::demo
