// The platform at the end of the line, and the sea behind it: in the rain, at dawn, long ago, and on the title.
#include <algorithm>
#include <cmath>

#include "../noise.h"
#include "letters.h"
#include "paper.h"
#include "pictures.h"
#include "station.h"

namespace vn::demo {

namespace {

constexpr double kHorizon = 352, kEdge = 468;  // where the sea ends, and where the platform begins

// The painters below only read a Look, so a new mood needs no new drawing code. Designated
// initialisers must name the fields in the order given here. `floor` must not be empty, because
// paintFloor takes its front. `posts` holds the left edges of the posts, the left post first:
// paintRoof tells the sides apart at x = 640, and paintSwitch uses the second.
struct Look {
  std::vector<Stop> sky;     // from the top to the horizon
  std::vector<Stop> clouds;  // from the highest bank to the lowest
  std::vector<Stop> sea;     // from the horizon to the platform
  Color far, near;           // headlands
  Color glitter;             // on the water
  std::vector<Stop> floor;   // from the edge to the viewer
  Color wood, roof;
  Color air;  // what the distance fades into
  Color light = rgb(0xFFB45E);
  double lamp = 1, sun = 0;
  Vec lampAt{792, 176};
  double posts[2] = {96, 1176};
};

// --- What lies behind the platform.

void paintLand(Canvas& canvas, const Look& look) {
  // The feet of the hills lie at 355 and 356, a little below the horizon at 352. The sea is
  // painted afterwards and covers them, so the waterline stays straight although these sheets are
  // cut roughly.
  const Sheet flat{.shadow = 0, .rim = 0.05};
  lay(canvas,
      smooth({{800, 356, true}, {880, 336}, {960, 308}, {1040, 316}, {1150, 272}, {1300, 246}, {1300, 356, true}}),
      downwards(246, 356, {{0, mix(look.far, look.air, 0.35)}, {1, mix(look.far, look.air, 0.85)}}), flat);
  lay(canvas, smooth({{980, 356, true}, {1050, 338}, {1120, 330}, {1190, 306}, {1300, 300}, {1300, 356, true}}),
      downwards(300, 356, {{0, look.far}, {1, mix(look.far, look.air, 0.6)}}), flat);
  lay(canvas, smooth({{468, 355, true}, {492, 343}, {520, 338}, {552, 342}, {584, 351}, {604, 355, true}}),
      downwards(336, 356, {{0, look.near}, {1, mix(look.near, look.air, 0.6)}}), flat);
}

void paintSea(Canvas& canvas, const Look& look) {
  lay(canvas, box(-10, kHorizon, 1300, 200), downwards(kHorizon, kEdge, look.sea),
      {.shadow = 0, .rough = 0, .rim = 0.12});
  // The bare numbers fill Ripples in field order: left, top, right, bottom, count, length,
  // thickness, seed. The box ends six rows below the platform's edge, and the floor painted later
  // hides that part.
  ripples(canvas, {-40, kHorizon + 3, 1320, kEdge + 6, 420, 150, 3.4, 3}, look.glitter, 0.24);
  if (look.sun > 0) {
    // Both bands lie around x = 700, where paintPlatform puts the sun, and must move along with
    // it.
    ripples(canvas, {640, kHorizon + 1, 760, kEdge + 6, 260, 110, 4, 9}, rgb(0xFFE6B0), 0.7 * look.sun);
    ripples(canvas, {570, kHorizon + 8, 830, kEdge + 6, 160, 120, 4, 12}, rgb(0xFFC890), 0.4 * look.sun);
  }
  if (look.lamp > 0)
    ripples(canvas, {look.lampAt.x - 140, 400, look.lampAt.x + 150, kEdge + 6, 90, 120, 3.4, 19}, look.light,
            0.35 * look.lamp);
}

void paintFloor(Canvas& canvas, const Look& look) {
  // The shadow is moved up by 6, so it falls on the water beyond the edge instead of on the floor
  // itself.
  lay(canvas, box(-10, kEdge, 1300, 300), downwards(kEdge, 720, look.floor),
      {.shadow = 12, .shadowStrength = 0.5, .shadowAt = {0, -6}, .rough = 0.4});
  const Color line = mix(look.floor.front().color, rgb(0xF4F0E4), 0.5);
  lay(canvas, box(-10, kEdge + 17, 1310, 9), line, {.shadow = 0, .rough = 0.8, .rim = 0});
  // The joints spread towards the viewer: they are 118 apart at row 496 and 205 apart at row 720,
  // so the one for i = 1 runs from x = 758 to 845.
  for (int i = -9; i <= 9; ++i)  // the joints of the slabs
    canvas.fill(stroke({{640 + i * 118.0, kEdge + 28, 1}, {640 + i * 205.0, 720, 2.6}}), kNight, 0.25);
  canvas.fill(box(-10, 556, 1300, 1.5), kNight, 0.22);
  canvas.fill(box(-10, 650, 1300, 2.2), kNight, 0.22);
}

// --- What stands on it.

void paintSign(Canvas& canvas, const Look& look) {
  const Color white = mix(look.air, rgb(0xF6F0E0), 0.72), ink = mix(look.air, rgb(0x17202E), 0.85);
  // The posts go first, so that the board, from row 312 to 418, covers their tops. They end at
  // 516, on the platform.
  for (const double x : {228.0, 404.0}) lay(canvas, box(x, 330, 9, 186), mix(look.wood, look.air, 0.2), {.shadow = 5});
  lay(canvas, box(212, 312, 217, 106, 3), white, {.shadow = 7});
  canvas.fill(box(212, 388, 217, 9), mix(look.air, rgb(0xB8402F), 0.85));
  canvas.fill(write(U"ひざき", {244, 325}, 52, 5.6), ink);
}

void paintBench(Canvas& canvas, const Look& look) {
  // The lamp's strength decides how much amber goes into the wood: at 0 the second colour is the
  // air alone.
  const Color lit = mix(look.wood, mix(look.air, rgb(0xC98A4A), look.lamp), 0.34);
  for (const double x : {938.0, 1108.0}) {
    lay(canvas, box(x, 452, 10, 92), mix(look.wood, kNight, 0.3), {.shadow = 5});
    lay(canvas, box(x - 14, 503, 9, 52), mix(look.wood, kNight, 0.2), {.shadow = 5});
  }
  // Each slat gets its own seed, so that no two share the same cut. The counter is unsigned
  // because the braces of Sheet would refuse a narrowing from int.
  for (uint32_t slat = 0; slat < 3; ++slat)
    lay(canvas, box(918, 446 + slat * 17, 220, 11, 2), lit, {.shadow = 4, .seed = 5 + slat});
  lay(canvas, polygon({{922, 496}, {1134, 496}, {1146, 508}, {908, 508}}), mix(lit, rgb(0xFFFFFF), 0.06),
      {.shadow = 8});
}

// The one for the lamp, on the post beside the bench; its wire runs up the post and along the beam.
void paintSwitch(Canvas& canvas, const Look& look) {
  // A post is 26 wide, so adding 13 centres the switch on it. Row 101 lies within the beam, which
  // paintRoof draws from 74 to 104; a change to the beam or the posts' width must be repeated
  // here.
  const double x = look.posts[1] + 13, y = 322, beam = 101;
  const Color wire = mix(look.roof, kNight, 0.55), china = mix(look.air, rgb(0xF4EAD4), 0.78);
  // Drawn before the plate, which hides the wire's lower end. The far end follows lampAt.x and so
  // meets the lamp's cord when a look moves the lamp.
  canvas.fill(stroke({{x, y - 20, 2.6}, {x, beam + 6, 2.6}, {x - 6, beam, 2.6}, {look.lampAt.x, beam, 2.6}}), wire);
  for (const double clip : {180.0, 250.0}) canvas.fill(box(x - 5, clip, 10, 4, 1), china, 0.8);
  lay(canvas, box(x - 18, y - 34, 36, 70, 3),
      downwards(y - 34, y + 36, {{0, mix(look.wood, rgb(0xC08A58), 0.55)}, {1, mix(look.wood, rgb(0x8A5E3C), 0.5)}}),
      {.shadow = 6, .shadowStrength = 0.5, .rough = 0.3, .fibre = 0.14, .rim = 0.3});
  for (const Vec screw : {Vec{-13, -28}, Vec{13, -28}, Vec{-13, 30}, Vec{13, 30}})
    canvas.fill(ellipse(x + screw.x, y + screw.y, 1.7), kNight, 0.5);
  lay(canvas, ellipse(x, y + 8, 13, 15), china, {.shadow = 3, .rough = 0, .rim = 0.5});
  const Color lever = mix(look.wood, rgb(0xD8A860), 0.8);
  lay(canvas, stroke({{x, y + 10, 7}, {x, y - 10, 5}, {x, y - 20, 5}}), lever, {.shadow = 3, .rough = 0, .rim = 0.5});
  lay(canvas, ellipse(x, y - 22, 6.5), mix(look.air, rgb(0xB8302A), 0.88), {.shadow = 2, .rough = 0, .rim = 0.6});
}

void paintRoof(Canvas& canvas, const Look& look) {
  const Color dark = mix(look.roof, kNight, 0.35);
  for (const double x : look.posts) {
    // `in` points to the middle of the picture, and `side` is the post's edge facing it. The post
    // at 96 has its bracket from 122 to 214, the one at 1176 from 1176 back to 1084, so one
    // outline serves both.
    const double in = x < 640 ? 1 : -1, side = x < 640 ? x + 26 : x;
    lay(canvas,
        smooth({{side, 96, true},
                {side + in * 92, 96, true},
                {side + in * 64, 122},
                {side + in * 24, 158},
                {side + in * 6, 214},
                {side, 236, true}}),
        look.roof, {.shadow = 8});
    lay(canvas, box(x, 60, 26, 560),
        across({x, 0}, {x + 26, 0}, {{0, x < 640 ? dark : look.wood}, {1, x < 640 ? look.wood : dark}}),
        {.shadow = 12});
    lay(canvas, box(x - 9, 598, 44, 30, 3), dark, {.shadow = 10});
  }
  lay(canvas, box(-10, -10, 1300, 86), downwards(0, 80, {{0, mix(dark, kNight, 0.4)}, {1, dark}}),
      {.shadow = 14, .shadowAt = {0, 8}});
  for (uint32_t i = 0; i < 9; ++i) {
    // The lower ends are drawn in towards the middle by 0.94: the rafter at x = 0 ends around 16,
    // the one at 1280 around 1219.
    const double x = i * 160.0, far = 640 + (x - 24 - 640) * 0.94;
    lay(canvas, polygon({{x - 20, -5}, {x + 6, -5}, {far + 10, 78}, {far - 10, 78}}), look.roof,
        {.shadow = 6, .seed = 9 + i});
  }
  // Comes after posts, brackets and rafters, because it covers their ends. Its lower edge, 104, is
  // also kRoof, where the rain begins.
  lay(canvas, box(-10, 74, 1300, 30), downwards(74, 104, {{0, mix(look.roof, look.wood, 0.6)}, {1, look.roof}}),
      {.shadow = 12, .shadowAt = {0, 7}, .rim = 0.16});
  paintSwitch(canvas, look);
}

void paintLamp(Canvas& canvas, const Look& look) {
  const Color iron = rgb(0x1C2A33);
  canvas.fill(stroke({{look.lampAt.x, 100, 3}, {look.lampAt.x, look.lampAt.y - 26, 3}}), iron);
  // The bulb goes before the shade, which covers its upper part; only the rows from about y + 6 to
  // y + 26 stay in sight. The shade hides the end of the cord as well.
  lay(canvas, ellipse(look.lampAt.x, look.lampAt.y + 10, 13, 16), mix(look.light, rgb(0xFFF9E4), 0.85),
      {.shadow = 0, .fibre = 0, .rim = 0});
  const auto x = [&](double from) { return look.lampAt.x + from; };
  const double y = look.lampAt.y;
  lay(canvas,
      smooth({{x(-46), y + 6, true},
              {x(-36), y - 10},
              {x(-12), y - 20},
              {x(-8), y - 34, true},
              {x(8), y - 34, true},
              {x(12), y - 20},
              {x(36), y - 10},
              {x(46), y + 6, true}}),
      downwards(y - 34, y + 6, {{0, iron}, {1, mix(iron, rgb(0x4E7A78), 0.7)}}), {.shadow = 4, .rim = 0.4});
  glow(canvas, look.lampAt + Vec{0, 14}, 54, 50, rgb(0xFFF2D0), 0.8 * look.lamp);
}

void paintLight(Canvas& canvas, const Look& look) {
  // A wide orange glow and a narrower one in the lamp's own colour lie over everything painted so
  // far. paintPlatform therefore calls this after furniture and roof, but before the lamp.
  if (look.lamp <= 0) return;
  glow(canvas, look.lampAt + Vec{0, 20}, 640, 470, mix(look.light, rgb(0xFF7A1E), 0.45), 0.42 * look.lamp);
  glow(canvas, look.lampAt + Vec{0, 14}, 260, 230, look.light, 0.75 * look.lamp);
}

// --- The woman with the red umbrella, seen from behind; `at` is where she stands, and she is 300 high at size 1.
void paintTraveller(Canvas& canvas, Vec at, double size, Color light) {
  // With the pivot at zero, the outlines are measured from her feet, and negative y is up. The
  // umbrella has its own group because it leans by -6; its offset is multiplied by size here,
  // since a group does not scale its own move.
  Group body(canvas, {0, 0}, 0, size, at), umbrella(canvas, {0, 0}, -6, size, at + Vec{-20 * size, 2 * size});
  const Color coat = rgb(0x46567A), shoe = rgb(0x241C22);
  const Vec shine{-3 * size, -2 * size};
  for (const double side : {-1.0, 1.0}) {
    body.lay(stroke({{side * 13, -70, 15}, {side * 12, -40, 12}, {side * 11, -12, 8}}), rgb(0x2A2630),
             {.shadow = 2, .rough = 0, .rim = 0.1});
    body.lay(smooth({{side * 11 - 8, -26, true},
                     {side * 11 + 8, -26, true},
                     {side * 12 + 9, -6},
                     {side * 12, 2},
                     {side * 12 - 9, -6}}),
             shoe, {.shadow = 3, .rough = 0, .rim = 0.2});
  }
  const Shape back = smooth({{0, -212},
                             {-26, -206},
                             {-42, -186},
                             {-46, -150},
                             {-42, -112},
                             {-50, -54, true},
                             {0, -47},
                             {50, -54, true},
                             {42, -112},
                             {46, -150},
                             {42, -186},
                             {26, -206}});
  body.lay(back,
           across({-46, -210}, {50, -40},
                  {{0, mix(coat, light, 0.18)}, {0.5, mix(coat, kNight, 0.12)}, {1, mix(coat, kNight, 0.5)}}),
           {.shadow = 4, .rough = 0.3, .rim = 0.2});
  // Must follow the coat, since it multiplies what is already there. Offset and blur are scaled by
  // hand, as turnEdge takes them in canvas pixels. The light lies to the upper left, so the lower
  // right edge darkens.
  body.turnEdge(back, shine * 2, 8 * size, kNight, 0.5);
  for (const double side : {-1.0, 1.0})
    body.draw(stroke({{side * 29, -180, 1}, {side * 31, -150, 1.8}, {side * 30, -108, 1}}), kNight, 0.45);
  body.draw(stroke({{-40, -122, 6}, {0, -118, 7}, {40, -122, 6}}), mix(coat, kNight, 0.5));
  body.draw(stroke({{0, -114, 1.4}, {1, -49, 2.2}}), kNight, 0.45);
  // Her hair falls over the collar.
  body.lay(smooth({{-20, -216, true},
                   {-29, -200},
                   {-24, -176},
                   {-8, -166, true},
                   {0, -171},
                   {10, -164, true},
                   {25, -178},
                   {29, -200},
                   {20, -216, true}}),
           rgb(0x2A2228), {.shadow = 3, .rough = 0.2, .rim = 0.2});
  // Last, so that the umbrella lies over hair and shoulders.
  paintOpen(umbrella, light);
}

// `front` gets what stands before the sea, so that rain can fall behind it.
Canvas paintPlatform(const Look& look, Vec traveller = {}, double size = 0, Canvas* front = nullptr) {
  // Furniture and roof get canvases of their own, because each is mirrored from a different row
  // and must be free of the background.
  Canvas canvas(kWidth, kHeight), furniture(kWidth, kHeight), roof(kWidth, kHeight);
  canvas.fillAll(fibres(downwards(0, kHorizon, look.sky), 0.05, 2));
  if (look.sun > 0) sunrise(canvas, {700, kHorizon - 6}, look.sun);
  paintClouds(canvas, {.colors = look.clouds, .air = look.air});
  paintLand(canvas, look);
  paintSea(canvas, look);
  // Copied before the floor is painted, so the wet floor can mirror sky, land and sea without
  // mirroring itself.
  const Canvas behind = canvas;
  paintFloor(canvas, look);
  // Size 0 means nobody is there, and the sign and bench are shown; otherwise the traveller takes
  // their place.
  if (size == 0) {
    paintSign(furniture, look);
    paintBench(furniture, look);
  } else {
    paintTraveller(furniture, traveller, size, look.light);
  }
  paintRoof(roof, look);
  const double edge = kEdge + 28;
  // The reflection starts at 496, below the strip along the edge, and shows row 412 first. At 1.5
  // rows a step, the bottom row 719 shows row 77, so the sky reaches the viewer. All reflections
  // come before the things themselves, which then stand over them.
  mirror(canvas, behind, {.base = edge, .from = kHorizon + 60, .stretch = 1.5, .strength = 0.62, .reach = 900});
  glow(canvas, {look.lampAt.x, 590}, 500, 120, look.light, 0.6 * look.lamp);
  mirror(canvas, roof, {.base = 626, .strength = 0.6});
  // The traveller's mirror begins at her feet, so that figure and reflection meet there.
  mirror(canvas, furniture, {.base = size == 0 ? 530 : traveller.y, .strength = 0.6});
  canvas.draw(furniture);
  canvas.draw(roof);
  paintLight(canvas, look);
  paintLamp(canvas, look);
  // Same order as on the canvas, but without floor, reflections or paintLight. What counts for
  // cutFront is where this canvas is covered.
  if (front) {
    front->draw(furniture);
    front->draw(roof);
    paintLamp(*front, look);
  }
  return canvas;
}

// Where the rain falls: between the roof and the platform's edge.
constexpr int kRoof = 104, kOpen = static_cast<int>(kEdge) - kRoof;

// Leaves `lamp` at 1 and `sun` at 0, so there is no sunrise. The alpha of a cloud stop is the
// strength with which paintClouds fills a bank. platformAtNight and paintTitle start from copies
// of this look.
const Look kRainLook{.sky = {{0, rgb(0x0D1730)}, {0.5, rgb(0x1D3452)}, {1, rgb(0x4F7282)}},
                     .clouds = {{0, rgb(0x14213A, 0.9)}, {0.6, rgb(0x29435A, 0.8)}, {1, rgb(0x54788A, 0.5)}},
                     .sea = {{0, rgb(0x44687A)}, {0.35, rgb(0x25465E)}, {1, rgb(0x122640)}},
                     .far = rgb(0x28445A),
                     .near = rgb(0x1F384B),
                     .glitter = rgb(0xA8CCD4),
                     .floor = {{0, rgb(0x2A3A4C)}, {1, rgb(0x101A2A)}},
                     .wood = rgb(0x40363A),
                     .roof = rgb(0x1A2232),
                     .air = rgb(0x4A6C7C)};

// `sun` above 0 turns on the sunrise and its two bands of ripples. The lamp still burns, but
// weaker: its inner glow has 0.75 * 0.55, about 0.41.
const Look kDawnLook{.sky = {{0, rgb(0x7EA6C4)}, {0.45, rgb(0xC7C6CC)}, {0.8, rgb(0xF6C9A4)}, {1, rgb(0xFFD9A0)}},
                     .clouds = {{0, rgb(0xE8B8B4, 0.75)}, {0.6, rgb(0xF2A890, 0.7)}, {1, rgb(0xF6B48C, 0.6)}},
                     .sea = {{0, rgb(0xF0C4A0)}, {0.3, rgb(0x9FB0B8)}, {1, rgb(0x4A7C92)}},
                     .far = rgb(0x8A8FA4),
                     .near = rgb(0x6C7A94),
                     .glitter = rgb(0xFFF0DC),
                     .floor = {{0, rgb(0xB4A49C)}, {1, rgb(0x6E6A74)}},
                     .wood = rgb(0x7A5A4A),
                     .roof = rgb(0x4A4450),
                     .air = rgb(0xEBC4AA),
                     .light = rgb(0xFFD79A),
                     .lamp = 0.55,
                     .sun = 1};

// Colours as a memory keeps them: almost none.
const Look kMemoryLook{.sky = {{0, rgb(0x2E2C34)}, {0.5, rgb(0x55505A)}, {1, rgb(0x958C88)}},
                       .clouds = {{0, rgb(0x38353E, 0.9)}, {0.6, rgb(0x5C565E, 0.8)}, {1, rgb(0x9A9290, 0.5)}},
                       .sea = {{0, rgb(0x8A827F)}, {0.35, rgb(0x5A545A)}, {1, rgb(0x34313A)}},
                       .far = rgb(0x5A545C),
                       .near = rgb(0x4A454E),
                       .glitter = rgb(0xD8CFC8),
                       .floor = {{0, rgb(0x4E484E)}, {1, rgb(0x242028)}},
                       .wood = rgb(0x443C3E),
                       .roof = rgb(0x242128),
                       .air = rgb(0x847C7A),
                       .light = rgb(0xF2D3A6)};

// `front` says where things stand, and `picture` gives the colours: only the picture has had
// paintLight over it, so the colours of `front` would not match. The rectangle covers the full
// width from row 104, 364 rows high, down to the platform's edge.
Canvas cutFront(const Canvas& picture, const Canvas& front) {
  return picture.within(front).cutOut(0, kRoof, kWidth, kOpen);
}

// The menu stands below.
Canvas paintTitle(Canvas* front) {
  Look look = kRainLook;
  // Cord, glows, ripples, wire and switch all follow lampAt and posts, so these values are enough
  // to move them. The posts must stay on either side of 640.
  look.lampAt.x = 1120;
  look.posts[0] = 24;
  look.posts[1] = 1232;
  Canvas canvas = paintPlatform(look, {1130, 628}, 1.06, front);
  const Shape letters = write(U"七番の傘", {104, 142}, 100, 8.4, true);
  // `front` is null when title() calls. Otherwise it gets the same letters, so that cutFront
  // counts them among the things before the rain. They come after paintPlatform and are therefore
  // neither mirrored in the floor nor tinted by the lamp.
  for (Canvas* each : {&canvas, front}) {
    if (!each) continue;
    each->fill(Mask(letters).blurred(14), kNight, 0.7);
    lay(*each, letters, rgb(0xFBF4E4), {.shadow = 4, .shadowStrength = 0.5, .rough = 0.5, .fibre = 0.08});
  }
  return canvas;
}

}  // namespace

Canvas platformInRain() { return paintPlatform(kRainLook); }
Canvas platformAtNight() {
  Look look = kRainLook;
  for (Stop& stop : look.sky) stop.color = mix(stop.color, rgb(0x081230), 0.35);
  // Alpha is each bank's strength, so the highest clouds go from 0.9 to 0.36 and let more of the
  // sky through.
  for (Stop& stop : look.clouds) stop.color.a *= 0.4f;
  return paintPlatform(look);
}
Canvas platformAtDawn() { return paintPlatform(kDawnLook); }
Canvas platformLongAgo() { return paintPlatform(kMemoryLook, {520, 590}, 1); }
Canvas title() { return paintTitle(nullptr); }

Canvas platformFront() {
  Canvas front(kWidth, kHeight);
  // The whole picture is painted again to fill `front`. Look, place and size must equal those in
  // platformInRain, or the cut-out will not lie exactly over it. cutFront takes `front` by
  // reference and so sees it filled, whichever argument is evaluated first.
  return cutFront(paintPlatform(kRainLook, {}, 0, &front), front);
}
Canvas longAgoFront() {
  Canvas front(kWidth, kHeight);
  // Place and size must be the ones used in platformLongAgo.
  return cutFront(paintPlatform(kMemoryLook, {520, 590}, 1, &front), front);
}
Canvas titleFront() {
  Canvas front(kWidth, kHeight);
  return cutFront(paintTitle(&front), front);
}

Canvas farRain() {
  // The round equals the height, so the canvas holds exactly one period and copies can be stacked
  // 512 rows apart.
  return fallingRain(
      kWidth, 512, {.drops = 300, .slant = 0.03, .shortest = 10, .longest = 34, .strength = 0.34, .seed = 6}, {0, 512});
}
Canvas nearRain() {
  // Fewer and longer drops than in farRain, with a period of 640. Moved at the same pace, the two
  // together repeat only after 2560 rows.
  return fallingRain(kWidth, 640,
                     {.drops = 60, .slant = 0.03, .shortest = 40, .longest = 90, .strength = 0.3, .seed = 7}, {0, 640});
}

}  // namespace vn::demo
