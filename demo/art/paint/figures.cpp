// The people of the story, from the waist up: the girl in the yellow raincoat, and the master of the station.
#include <algorithm>
#include <cmath>

#include "paper.h"
#include "pictures.h"

namespace vn::demo {

namespace {

// Paints two people in layers of paper, from back to front, and offers them in a handful of moods.
// A mood is a Look: the small functions at the end fill one in and hand it to the painter of that
// person, which returns a new canvas. Both painters put a body group and a head group on one
// canvas, so the tilt of a Look turns the head while the shoulders stay. Eyes and mouths are
// shared and scaled, while brows and blush belong to each painter. The order of the calls decides
// what covers what.
enum class Eyes { kOpen, kWide, kSmiling, kClosed, kAside };
enum class Mouth { kSmile, kLaugh, kSmall, kRound, kSad };

// The defaults are a smile with open eyes, and a mood names just what differs from them.
// Designated initialisers must follow the order of these members, so reordering them breaks the
// moods below. Example: masterCalm gives mouth and blush, and so keeps open eyes, level brows, no
// tilt and the glasses.
struct Look {
  Eyes eyes = Eyes::kOpen;
  Mouth mouth = Mouth::kSmile;
  double brows = 0, browTilt = 0;  // raised by, and with the inner ends raised by
  // Blush is the strength handed to the soft patches on the cheeks; tilt goes to the head's group
  // alone.
  double blush = 0.35, tilt = 0;
  // Read by master alone; nagi takes no notice of it.
  bool glasses = true;
};

// Body and head are shrunk by the same factor and the same point, or the neck would no longer fit
// between them. The point lies on x = 280, the axis about which both figures are mirrored.
constexpr double kSize = 0.9;
constexpr Vec kGround{280, 700};

// For pieces that lie within the figure, such as face, hair and collar: shadow 4, where coats and
// sleeves have 7 or 8, so that the inner layers look thinner.
constexpr Sheet kInner{
    .shadow = 4, .shadowStrength = 0.3, .shadowAt = {0, 3}, .rough = 0.4, .fibre = 0.05, .rim = 0.12};

// `at` is the middle of the eye and `side` is -1 for the left of the picture, 1 for the right; it
// is needed to know which way is outwards. Lengths mostly grow with `size`, so that one eye serves
// both faces: 1.12 for the girl, 0.76 for the master.
void paintEye(Group& head, Vec at, double side, Eyes eyes, double size, Color ink) {
  // A lid as one stroke, half as thick at its ends. As y grows downwards, a positive bend lifts
  // the middle and a negative one lets it hang. At size 1.12 a smiling eye has bend 8.96: its ends
  // lie 2.7 above `at`, its middle 11.6 above.
  const auto arc = [&](double bend, double thick) {
    return stroke({{at.x - 13 * size, at.y - bend * 0.3, thick * 0.5},
                   {at.x, at.y - bend - bend * 0.3, thick},
                   {at.x + 13 * size, at.y - bend * 0.3, thick * 0.5}});
  };
  // A smiling or closed eye is just its lid, so these two return before iris and highlights; the
  // other three share the code after the switch and differ in the numbers chosen there.
  switch (eyes) {
    case Eyes::kSmiling:
      head.draw(arc(8 * size, 4.6 * size), ink);
      return;
    case Eyes::kClosed:
      head.draw(arc(-6 * size, 4.2 * size), ink);
      return;
    default:
      break;
  }
  // A wide eye grows by 16 percent, and one that looks aside moves by 4 * size to the right on
  // both sides of the face, not mirrored, so that the two eyes look the same way.
  const double wide = eyes == Eyes::kWide ? 1.16 : 1, look = eyes == Eyes::kAside ? 4 * size : 0;
  const Vec middle{at.x + look, at.y + (eyes == Eyes::kAside ? 2 : 0)};
  head.draw(ellipse(middle.x, middle.y, 8.6 * size * wide, 12.6 * size * wide),
            downwards(middle.y - 12, middle.y + 13, {{0, ink}, {0.55, ink}, {1, mix(ink, rgb(0x8A5A3A), 0.75)}}));
  // The highlights keep their offsets on both sides too, since one light falls on both eyes. They
  // are placed from the moved middle and so travel with the glance.
  head.draw(ellipse(middle.x - 2.6 * size, middle.y - 5 * size, 2.9 * size * wide, 3.5 * size * wide), rgb(0xFFFDF6));
  head.draw(ellipse(middle.x + 3 * size, middle.y + 5.4 * size, 1.5 * size), rgb(0xFFFDF6), 0.75);
  // The lid, drawn out to the side.
  const double lid = at.y - 12.2 * size * wide;
  // The lid stays with the eye's place, not with the iris: its middle follows just half of the
  // glance. `side` makes the long end, 12.5 * size, point away from the nose. Its height includes
  // `wide`, so that it rises with the top of a wide iris.
  head.draw(stroke({{at.x - side * 9 * size, lid + 3 * size, 1.5},
                    {at.x + look * 0.5, lid - 1, 3.6 * size},
                    {at.x + side * 12.5 * size, lid + 5.5 * size, 2}}),
            ink);
}

// Draws on top of the face, with `at` near the line between the lips. Mouths that are lines take
// the colour mixed from the figure's ink; open ones have a dark red of their own. Some small
// offsets don't grow with `size`.
void paintMouth(Group& head, Vec at, Mouth mouth, double size, Color ink) {
  const Color lips = mix(ink, rgb(0xB24A3C), 0.7);
  switch (mouth) {
    case Mouth::kSmile:
      head.draw(
          stroke({{at.x - 12 * size, at.y - 2, 1.6}, {at.x, at.y + 5 * size, 3.2}, {at.x + 12 * size, at.y - 2, 1.6}}),
          lips);
      return;
    case Mouth::kLaugh: {
      // The knots marked true are the two corners of the mouth. The tongue goes on afterwards and
      // must stay inside: it ends 13.4 * size below `at`, the opening at 14 * size.
      const Shape open = smooth({{at.x - 16 * size, at.y - 5 * size, true},
                                 {at.x, at.y - 2.5 * size},
                                 {at.x + 16 * size, at.y - 5 * size, true},
                                 {at.x + 10 * size, at.y + 10 * size},
                                 {at.x, at.y + 14 * size},
                                 {at.x - 10 * size, at.y + 10 * size}});
      head.draw(open, rgb(0x8E2F2C));
      head.draw(smooth({{at.x - 9 * size, at.y + 10 * size},
                        {at.x, at.y + 5.5 * size},
                        {at.x + 9 * size, at.y + 10 * size},
                        {at.x, at.y + 13.4 * size}}),
                rgb(0xE0837A));
      return;
    }
    case Mouth::kSmall:
      head.draw(stroke({{at.x - 7 * size, at.y, 1.6}, {at.x, at.y + 1.2, 3}, {at.x + 7 * size, at.y, 1.6}}), lips);
      return;
    case Mouth::kRound:
      head.draw(ellipse(at.x, at.y + 2, 6 * size, 8 * size), rgb(0x8E2F2C));
      return;
    case Mouth::kSad:
      head.draw(stroke({{at.x - 9 * size, at.y + 3, 1.6}, {at.x, at.y - 1.5, 3}, {at.x + 9 * size, at.y + 3, 1.6}}),
                lips);
      return;
  }
}

// The numbers are in the figure's own drawing, mirrored about x = 280 where no loop does it. Head
// and body pieces take turns, because hood and back hair must lie under the neck, and face and
// fringe over the coat.
Canvas nagi(const Look& look) {
  Canvas canvas(kFigureWidth, kFigureHeight);
  const Color skin = rgb(0xF7D9BF), hair = rgb(0x2A2A3C), coat = rgb(0xF2B92F), deep = rgb(0xC97F16),
              ink = rgb(0x2A2330);
  // Towards the light, up and to the left. The same direction is written into the gradients, the
  // paler left sleeve and the paler left half of the collar, so a change here alone would leave
  // the figure lit from two sides.
  const Vec light{-5, -4};
  // Tilt is given to the head group alone. The neck belongs to the body and runs from 280 up under
  // the chin at 308, so that a tilted head does not come away from it.
  Group body(canvas, {280, 340}), head(canvas, {280, 262}, look.tilt, 1.2);
  body.shrink(kSize, kGround);
  head.shrink(kSize, kGround);

  // The hood lies on the back; the hair behind the neck.
  body.lay(smooth({{186, 352}, {213, 306}, {280, 290}, {347, 306}, {374, 352}, {338, 392}, {222, 392}}),
           downwards(290, 392, {{0, deep}, {1, mix(deep, ink, 0.3)}}), kInner);
  const Shape back = smooth({{180, 196},
                             {186, 128},
                             {226, 84},
                             {280, 72},
                             {334, 84},
                             {374, 128},
                             {380, 196},
                             {390, 250},
                             {384, 292},
                             {352, 312},
                             {330, 300},
                             {230, 300},
                             {208, 312},
                             {176, 292},
                             {170, 250}});
  head.lay(back, downwards(70, 320, {{0, mix(hair, rgb(0x52566E), 0.4)}, {1, mix(hair, rgb(0x0A0A14), 0.4)}}), kInner);

  // The neck is darkest at its top, where the chin shades it, and takes the plain skin colour
  // towards the collar.
  body.lay(smooth({{258, 280, true}, {302, 280, true}, {303, 330}, {318, 352, true}, {242, 352, true}, {257, 330}}),
           downwards(285, 345, {{0, mix(skin, rgb(0xA8623C), 0.42)}, {1, skin}}), kInner);

  const Shape torso = smooth({{242, 338, true},
                              {208, 350},
                              {176, 380},
                              {159, 450},
                              {143, 560},
                              {129, 720, true},
                              {431, 720, true},
                              {417, 560},
                              {401, 450},
                              {384, 380},
                              {352, 350},
                              {318, 338, true},
                              {280, 362}});
  body.lay(torso, across({145, 340}, {424, 720}, {{0, mix(coat, rgb(0xFFE58A), 0.5)}, {0.45, coat}, {1, deep}}),
           {.shadow = 8, .rough = 0.5, .rim = 0.25});
  // Darkens the side of the coat turned away from the light, after the coat is laid and before
  // sleeves and collar cover parts of it.
  body.turnEdge(torso, light * 3, 22, rgb(0xB8651A), 0.55);
  // Sleeves.
  for (const double side : {-1.0, 1.0}) {
    // Turns a distance from the middle into a place on either side, drawn in by a tenth: 104 gives
    // 186.4 on the left and 373.6 on the right. One list of knots so makes both sleeves.
    const auto x = [&](double from) { return 280 + side * 0.9 * from; };
    const Shape sleeve = smooth({{x(104), 372},
                                 {x(134), 402},
                                 {x(152), 480},
                                 {x(172), 590},
                                 {x(186), 720, true},
                                 {x(112), 720, true},
                                 {x(108), 600},
                                 {x(92), 470},
                                 {x(86), 400}});
    body.lay(sleeve,
             downwards(370, 720, {{0, mix(coat, rgb(0xFFE58A), side < 0 ? 0.45 : 0.1)}, {1, mix(coat, deep, 0.6)}}),
             {.shadow = 7, .shadowStrength = 0.3, .rough = 0.5, .rim = 0.2});
    body.turnEdge(sleeve, light * 2, 14, rgb(0xB8651A), 0.4);
  }
  // The front: its edge, buttons, the collar.
  body.draw(stroke({{284, 372, 2.5}, {287, 500, 3}, {289, 720, 3}}), mix(deep, ink, 0.25), 0.7);
  // The buttons stand at 412, 496, 580 and 664, and drift left by half a unit each. A fifth at 748
  // would lie below the coat, which ends at 720.
  for (int i = 0; i < 4; ++i) {
    const double y = 412 + i * 84;
    body.lay(ellipse(270 - i * 0.5, y, 8.5), rgb(0xFFF3D2), {.shadow = 3, .shadowAt = {0, 2}, .rough = 0, .rim = 0.3});
    body.draw(ellipse(270 - i * 0.5, y, 3), deep, 0.7);
  }
  // The collar's halves are written out one after the other. Their knots mirror about 280 (240 and
  // 320, 213 and 347), so a change to one needs its counterpart in the other; just the share of
  // light differs.
  body.lay(smooth({{240, 334, true}, {264, 364}, {280, 378, true}, {257, 404, true}, {213, 368}, {221, 344}}),
           mix(coat, rgb(0xFFE58A), 0.55), {.shadow = 5, .rough = 0.4, .rim = 0.3});
  body.lay(smooth({{320, 334, true}, {296, 364}, {280, 378, true}, {303, 404, true}, {347, 368}, {339, 344}}),
           mix(coat, rgb(0xFFE58A), 0.15), {.shadow = 5, .rough = 0.4, .rim = 0.3});

  const Shape face = smooth({{198, 196},
                             {202, 246},
                             {230, 290},
                             {280, 308},
                             {330, 290},
                             {358, 246},
                             {362, 196},
                             {346, 130},
                             {280, 104},
                             {214, 130}});
  head.lay(
      face,
      around({262, 210}, 130, {{0, mix(skin, rgb(0xFFF0E0), 0.55)}, {0.7, skin}, {1, mix(skin, rgb(0xD98F68), 0.35)}}),
      kInner);
  // The blush goes on before eyes and mouth, so that its soft rim does not tint them.
  for (const double side : {-1.0, 1.0}) head.soft(ellipse(280 + side * 53, 258, 16, 10), 7, rgb(0xF0705A), look.blush);
  for (const double side : {-1.0, 1.0}) {
    paintEye(head, {280 + side * 36, 230}, side, look.eyes, 1.12, ink);
  }
  head.draw(stroke({{279, 250, 1}, {282, 254, 2.8}, {278, 255.5, 1}}), mix(skin, rgb(0xB0603C), 0.7));
  paintMouth(head, {280, 273}, look.mouth, 1, ink);

  // The fringe, and a lock on each side.
  const Shape fringe = smooth({{184, 212, true}, {179, 180}, {187, 124},       {226, 82},  {280, 69},        {334, 82},
                               {373, 124},       {381, 180}, {376, 212, true}, {364, 186}, {350, 170, true}, {330, 186},
                               {300, 190, true}, {306, 178}, {304, 164, true}, {282, 186}, {240, 190, true}, {250, 178},
                               {250, 164, true}, {232, 182}, {206, 186, true}, {196, 194}});
  // Covers the top of the face, and has to come after eyes and face but before the brows.
  head.lay(fringe, downwards(74, 200, {{0, mix(hair, rgb(0x6A7090), 0.35)}, {0.6, hair}, {1, hair}}), kInner);
  // The brows are drawn over the fringe, since raised ones reach into it. With brows = 9, y is 190
  // and the middle of the brow 186.5, higher than the fringe's tips at 190. browTilt moves the
  // inner end alone: 5 puts it at 193 instead of 198, which gives a worried look.
  for (const double side : {-1.0, 1.0}) {  // the brows show through
    const double y = 199 - look.brows;
    head.draw(stroke({{280 + side * 22, y - 1 - look.browTilt, 2.4},
                      {280 + side * 35, y - 3.5, 3.6},
                      {280 + side * 48, y + 2.5, 1.6}}),
              mix(hair, rgb(0x0A0A14), 0.3), 0.85);
  }
  // This lock and its mirror image below hide the seam between face and back hair. The face begins
  // at 198, the lock reaches from 172 to 214; no ears are drawn, so the locks must stay.
  head.lay(
      smooth(
          {{182, 150, true}, {207, 186}, {204, 232}, {214, 284, true}, {196, 304}, {176, 286}, {172, 240}, {180, 196}}),
      downwards(160, 300, {{0, hair}, {1, mix(hair, rgb(0x0A0A14), 0.3)}}), kInner);
  head.lay(
      smooth(
          {{378, 150, true}, {353, 186}, {356, 232}, {346, 284, true}, {364, 304}, {384, 286}, {388, 240}, {380, 196}}),
      downwards(160, 300, {{0, hair}, {1, mix(hair, rgb(0x0A0A14), 0.3)}}), kInner);
  // A lock that never lies down, light on the hair, and a clip.
  head.lay(smooth({{266, 76, true}, {278, 58}, {298, 51}, {314, 56, true}, {298, 61}, {288, 76, true}}),
           mix(hair, rgb(0x6A7090), 0.3), {.shadow = 0, .rough = 0.2, .rim = 0});
  // Screen can only brighten, so the sheen leaves the hair's dark shape as it is. It comes before
  // the clip, which keeps its full colour.
  head.soft(stroke({{214, 132, 3}, {246, 112, 10}, {290, 106, 8}, {326, 114, 3}}), 3, rgb(0xB8C4E8), 0.32,
            Blend::kScreen);
  head.lay(stroke({{334, 142, 7}, {356, 164, 7}}), rgb(0xE0493A), {.shadow = 3, .rough = 0, .rim = 0.4});
  return canvas;
}

// Made to fit master's eyes, at 36 to either side of 280 and at height 228. If those move, the
// numbers here must move with them. Painted through the head's group, so the glasses tilt with the
// face.
void paintGlasses(Group& head) {
  for (const double side : {-1.0, 1.0}) {
    const double x = 280 + side * 36;
    Shape ring = ellipse(x, 228, 26);
    Shape hole = ellipse(x, 228, 23.4);
    // Reversed, the inner outline winds against the outer one and cuts a hole; wound the same way,
    // it would leave a full disc over the eye. What remains is a rim of 26 - 23.4 = 2.6.
    for (auto& outline : hole.outlines) std::reverse(outline.begin(), outline.end());
    head.draw(ring.add(hole), rgb(0x4A3A2C));
    // A glint on the glass, at the left in both lenses because of the one light.
    head.draw(stroke({{x - 15, 219, 1}, {x - 10, 213, 3}, {x - 3, 209, 1}}), rgb(0xFFFFFF), 0.5);
    head.draw(stroke({{x + side * 26, 225, 2.5}, {280 + side * 90, 218, 2.5}}), rgb(0x4A3A2C));
  }
  // The bridge joins the inner rims: 280 - 36 + 26 = 270 on the left, and 290 on the right.
  head.draw(stroke({{270, 225, 2.5}, {280, 221, 2.5}, {290, 225, 2.5}}), rgb(0x4A3A2C));
}

// Built like the girl, but broader, and with the head turning about a point below the chin (330,
// the chin is at 320) instead of the middle of the face. Cap and glasses come last, over what they
// cover.
Canvas master(const Look& look) {
  Canvas canvas(kFigureWidth, kFigureHeight);
  const Color skin = rgb(0xEBC6A4), white = rgb(0xF3EFE6), coat = rgb(0x2B3A5C), deep = rgb(0x17203A),
              gold = rgb(0xE3B352), ink = rgb(0x2B2328);
  const Vec light{-5, -4};
  Group body(canvas, {280, 340}), head(canvas, {280, 330}, look.tilt, 1.06);
  body.shrink(kSize, kGround);
  head.shrink(kSize, kGround);

  body.lay(smooth({{236, 270, true}, {324, 270, true}, {330, 350, true}, {230, 350, true}}),
           downwards(285, 345, {{0, mix(skin, rgb(0x8A4A30), 0.5)}, {1, skin}}), kInner);
  const Shape torso = smooth({{226, 326, true},
                              {180, 346},
                              {120, 372},
                              {92, 420},
                              {84, 560},
                              {76, 720, true},
                              {484, 720, true},
                              {476, 560},
                              {468, 420},
                              {440, 372},
                              {380, 346},
                              {334, 326, true},
                              {280, 346}});
  body.lay(torso, across({90, 340}, {480, 720}, {{0, mix(coat, rgb(0x7C94C4), 0.35)}, {0.5, coat}, {1, deep}}),
           {.shadow = 8, .rough = 0.5, .rim = 0.25});
  body.turnEdge(torso, light * 3, 24, rgb(0x101830), 0.6);
  for (const double side : {-1.0, 1.0}) {
    const auto x = [&](double from) { return 280 + side * from; };
    const Shape sleeve = smooth({{x(150), 368},
                                 {x(190), 402},
                                 {x(206), 500},
                                 {x(214), 610},
                                 {x(218), 720, true},
                                 {x(132), 720, true},
                                 {x(140), 600},
                                 {x(134), 480},
                                 {x(126), 410}});
    body.lay(sleeve,
             downwards(370, 720, {{0, mix(coat, rgb(0x7C94C4), side < 0 ? 0.34 : 0.12)}, {1, mix(coat, deep, 0.6)}}),
             {.shadow = 8, .shadowStrength = 0.4, .rough = 0.5, .rim = 0.2});
  }
  // Lapels over a white shirt, a tie, two rows of buttons.
  body.lay(polygon({{238, 330}, {322, 330}, {282, 470}}), white, kInner);
  body.lay(smooth({{270, 356, true},
                   {290, 356, true},
                   {286, 372, true},
                   {294, 440, true},
                   {281, 470, true},
                   {268, 440, true},
                   {274, 372, true}}),
           rgb(0x8E2F2C), kInner);
  for (const double side : {-1.0, 1.0}) {
    const auto x = [&](double from) { return 280 + side * from; };
    body.lay(polygon({{x(46), 324}, {x(2), 356}, {x(30), 384}, {x(56), 342}}),
             mix(white, rgb(0xB0B8C8), side < 0 ? 0.05 : 0.3), kInner);
    // The tip at x(-2) passes the middle by 2, to 282 from the left and 278 from the right, so the
    // lapels overlap and leave no gap. The right one is laid second and lies on top. At 486 the
    // tips also cover the ends of shirt and tie at 470.
    body.lay(smooth({{x(50), 326, true},
                     {x(92), 356, true},
                     {x(98), 398, true},
                     {x(74), 402, true},
                     {x(80), 418, true},
                     {x(-2), 486, true},
                     {x(30), 392}}),
             mix(coat, rgb(0x7C94C4), side < 0 ? 0.28 : 0.1),
             {.shadow = 6, .shadowStrength = 0.45, .rough = 0.4, .rim = 0.3});
    // Buttons at 506, 578 and 650, each pair 2 closer to the middle on either side. The factors
    // 2.0 and 72.0 matter inside the braces, where an int variable may not be narrowed to a
    // floating type.
    for (int i = 0; i < 3; ++i)
      body.lay(ellipse(x(46 - i * 2.0), 506 + i * 72, 10),
               around({x(46 - i * 2.0) - 3, 503 + i * 72.0}, 12, {{0, rgb(0xFFE9A8)}, {1, gold}}),
               {.shadow = 4, .shadowAt = {0, 3}, .rough = 0, .rim = 0.4});
  }

  // Ears and white hair go on before the face, whose edge, up to 86 from the middle, covers their
  // inner parts.
  for (const double side : {-1.0, 1.0}) {
    const auto x = [&](double from) { return 280 + side * from; };
    head.lay(smooth({{x(84), 200}, {x(102), 196}, {x(104), 220}, {x(92), 244}, {x(80), 240}}),
             mix(skin, rgb(0xC8785A), 0.25), kInner);
    head.lay(smooth({{x(64), 160, true}, {x(92), 156, true}, {x(95), 190}, {x(88), 222, true}, {x(74), 214}}), white,
             kInner);
  }
  const Shape face = smooth({{194, 180},
                             {196, 232},
                             {212, 280},
                             {244, 312},
                             {280, 320},
                             {316, 312},
                             {348, 280},
                             {364, 232},
                             {366, 180},
                             {340, 120},
                             {220, 120}});
  head.lay(
      face,
      around({262, 214}, 135, {{0, mix(skin, rgb(0xFFE8D0), 0.5)}, {0.7, skin}, {1, mix(skin, rgb(0xB87050), 0.35)}}),
      kInner);
  for (const double side : {-1.0, 1.0}) {
    const auto x = [&](double from) { return 280 + side * from; };
    head.soft(ellipse(x(52), 252, 17, 11), 7, rgb(0xE8745A), look.blush);
    paintEye(head, {x(36), 228}, side, look.eyes, 0.76, ink);
    // Lines of laughter, and thick brows.
    head.draw(stroke({{x(66), 234, 1}, {x(73), 237, 2}, {x(77), 243, 1}}), mix(skin, rgb(0x8A4A30), 0.6));
    // Raising moves the whole brow, browTilt just its inner end. In masterQuiet y is 197 and
    // browTilt 4: inner end 193, middle 192, outer end 204.
    const double y = 197 - look.brows;
    head.lay(stroke({{x(16), y - look.browTilt, 6}, {x(36), y - 5, 11}, {x(62), y + 7, 4}}), white,
             {.shadow = 3, .shadowAt = {0, 2}, .rough = 0.6, .rim = 0.2});
  }
  // The nose's shade, set off to the right, away from the light; the nose is then laid over its
  // left part.
  head.soft(ellipse(288, 254, 10, 9), 5, rgb(0xA85A3C), 0.35);
  head.lay(smooth({{270, 236}, {279, 214, true}, {288, 236}, {294, 250}, {280, 259}, {266, 250}}),
           mix(skin, rgb(0xFFD8BC), 0.5), {.shadow = 4, .shadowStrength = 0.22, .rough = 0.2, .fibre = 0.04, .rim = 0});
  paintMouth(head, {280, 288}, look.mouth, 0.9, ink);
  // The moustache covers the upper lip.
  for (const double side : {-1.0, 1.0}) {
    const auto x = [&](double from) { return 280 + side * from; };
    // Both halves reach 1 past the middle, at x(-1), so that no line of skin shows between them.
    head.lay(smooth({{x(-1), 258, true},
                     {x(22), 259},
                     {x(46), 270},
                     {x(62), 284, true},
                     {x(44), 290},
                     {x(18), 285},
                     {x(-1), 276, true}}),
             mix(white, rgb(0xB8C0CC), side < 0 ? 0 : 0.18), kInner);
  }
  // After brows and moustache, so that the rims lie over them; before the cap, whose peak comes
  // further forward.
  if (look.glasses) paintGlasses(head);

  // The cap.
  const Shape crown =
      smooth({{186, 136, true}, {166, 94}, {196, 64}, {280, 46}, {364, 64}, {394, 94}, {374, 136, true}, {280, 124}});
  // Crown, band and peak overlap downwards, each hiding the lower edge of the one before. The band
  // also covers the top of the face at 120, which has no hair drawn on it. The peak's shadow,
  // moved down by 7, falls on the forehead.
  head.lay(crown, across({180, 60}, {380, 150}, {{0, mix(coat, rgb(0x7C94C4), 0.4)}, {1, deep}}), kInner);
  head.lay(smooth({{186, 128, true}, {280, 114}, {374, 128, true}, {374, 154, true}, {280, 140}, {186, 154, true}}),
           across({186, 0}, {374, 0}, {{0, rgb(0xC8503E)}, {1, rgb(0x8E2F2C)}}), kInner);
  head.lay(smooth({{183, 154, true}, {280, 137}, {377, 154, true}, {354, 173}, {280, 179}, {206, 173}}),
           downwards(140, 179, {{0, rgb(0x10131E)}, {0.6, rgb(0x2A3146)}, {1, rgb(0x10131E)}}),
           {.shadow = 8, .shadowStrength = 0.5, .shadowAt = {0, 7}, .rough = 0.3, .rim = 0.3});
  head.lay(ellipse(280, 104, 15), around({276, 100}, 18, {{0, rgb(0xFFF0B8)}, {1, gold}}),
           {.shadow = 4, .rough = 0, .rim = 0.5});
  for (const double y : {100.0, 107.0})
    head.draw(stroke({{270, y + 1.5, 1}, {275, y - 2, 2.6}, {280, y + 1, 2.6}, {285, y - 2, 2.6}, {290, y + 1.5, 1}}),
              rgb(0x8A5A20));
  return canvas;
}

}  // namespace

Canvas nagiSmiling() { return nagi({}); }
Canvas nagiLaughing() {
  // Brows, blush and tilt go with the eyes and mouth; without them the laugh would sit on a still
  // face.
  return nagi({.eyes = Eyes::kSmiling, .mouth = Mouth::kLaugh, .brows = 5, .blush = 0.5, .tilt = -4});
}
Canvas nagiSurprised() { return nagi({.eyes = Eyes::kWide, .mouth = Mouth::kRound, .brows = 9, .blush = 0.4}); }
Canvas nagiQuiet() {
  return nagi({.eyes = Eyes::kAside, .mouth = Mouth::kSmall, .browTilt = 5, .blush = 0.2, .tilt = 4});
}

Canvas masterSmiling() { return master({.eyes = Eyes::kSmiling, .mouth = Mouth::kSmile}); }
Canvas masterCalm() { return master({.mouth = Mouth::kSmall, .blush = 0.2}); }
Canvas masterQuiet() {
  return master({.eyes = Eyes::kClosed, .mouth = Mouth::kSmall, .browTilt = 4, .blush = 0.15, .tilt = 3});
}
Canvas masterWithoutGlasses() {
  // Closed eyes need no glasses here: the same head as in masterQuiet, but with the smile and the
  // stronger default blush.
  return master({.eyes = Eyes::kClosed, .mouth = Mouth::kSmile, .browTilt = 4, .tilt = 4, .glasses = false});
}
Canvas masterSurprised() { return master({.eyes = Eyes::kWide, .mouth = Mouth::kRound, .brows = 9, .blush = 0.25}); }

}  // namespace vn::demo
