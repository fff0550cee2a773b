// Sprites that move as a text says, change, are uncovered, scroll, or are put together from parts.
#include <bit>

#include "display/pictures.h"
#include "effects/effect_page.h"
#include "effects/sprite/parts_description.h"
#include "resources/file_object.h"

namespace vn {
namespace {

// Fixture on a 200 by 150 page with a blue background, 0x0000FF. A test starts an effect with
// begin(), moves the clock with tick() and reads the page through pixel() or seen(). A refused
// begin() gives null and leaves its reason in code; an effect that is over has left tasks.
class SpriteMotions : public EffectPage {
 protected:
  SpriteMotions() : EffectPage({200, 150}) {}
  // Someone who stands in the middle of the lower edge.
  std::unique_ptr<Sprite> person(DibSurface& image, Size of, uint32_t color) {
    // A size of 20 by 40 gives (90, 110), so the sprite fills x 90 to 110 and y 110 to 150, with
    // its middle at (100, 130).
    const Point home{100 - of.width / 2, 150 - of.height};
    auto made = sprite(image, color, Rect::at(home.x, home.y, of.width, of.height));
    // The picture keeps the same place as its offset. Tests that shift this offset afterwards move
    // the picture's home without moving the sprite.
    image.SetOffsetX(home.x);
    image.SetOffsetY(home.y);
    return made;
  }
  // The box around all that is seen before the blue background.
  Rect seen() {
    Rect box;
    for (int32_t y = 0; y < size.height; ++y) {
      for (int32_t x = 0; x < size.width; ++x) {
        // Red and green have no blue in them, the background has 0xFF. A sprite blended in by less
        // than about 6 percent still counts as background, which lets fading tests ignore a
        // picture that is hardly there.
        if ((pixel(x, y) & 0xFF) < 0xF0) box = box.united(Rect::at(x, y, 1, 1));
      }
    }
    return box;
  }
  static void expectNear(const Rect& a, const Rect& b, const char* what) {
    // Zoomed edges are rounded, so two pixels of difference are let pass on each side.
    for (const auto side : {&Rect::left, &Rect::top, &Rect::right, &Rect::bottom})
      EXPECT_NEAR(a.*side, b.*side, 2) << what;
  }
};

TEST_F(SpriteMotions, AMotionFadesTurnsAndComesToTheFront) {
  DibSurface image, over;
  const auto own = person(image, {20, 40}, 0xFF0000), other = person(over, {20, 40}, 0x00FF00);
  const AssistFunc apply = effects.GetCallbackAssistFunc("sp_panime");
  EXPECT_EQ(apply(Args(world, {0, 50, 200})), 0);
  // Both sprites stand on the same spot, and the one made later covers the first.
  EXPECT_EQ(pixel(100, 130), 0x00FF00u);
  LayerEffect* motion = begin("sp_panime", {own.get(), "F 100 P10,20O128Z2R0.25 t100,100 >4", 50, 1, 1});
  ASSERT_TRUE(motion);
  EXPECT_TRUE(timing.drawsWhileIdle());
  // Query writes through nine pointers. Values 4 and 5 are the bits of floats, hence the bit_cast
  // below.
  int32_t end[9];
  std::vector<ArgValue> outs;
  for (int32_t& value : end) outs.emplace_back(&value);
  EXPECT_EQ(motion->Query(Args(world, outs)), 0);
  EXPECT_EQ((std::vector<int32_t>{end[0], end[1], end[2], end[3], end[6], end[7]}),
            (std::vector<int32_t>{110, 20, 128, 1, 10, 40}));
  EXPECT_EQ(std::bit_cast<float>(end[4]), 2);
  EXPECT_EQ(std::bit_cast<float>(end[5]), 0.25f);
  tick(0);
  EXPECT_EQ(pixel(100, 130), 0xFF0000u);  // it came to the front
  // Half of the first leg of 100 ms: x from 90 to 10 is at 50, opacity from 255 to 128 at 191.5,
  // rounded up, and zoom from 1 to 2 at 1.5. Half of R0.25 is 64, so R1 would be 512.
  tick(50);
  EXPECT_EQ(own->GetX(), 50);
  EXPECT_EQ(own->GetOpacity(), 192);
  EXPECT_EQ(own->angle(), 64);
  EXPECT_EQ(own->scale(), 1.5);
  // Now 150 ms: half of the second leg, from x 10 to 110.
  tick(100);
  EXPECT_EQ(own->GetX(), 60);
  tick(100);  // round again, from the last point
  EXPECT_EQ(own->GetX(), 60);
  EXPECT_EQ(control(motion, {1}), 1);
  EXPECT_EQ(control(motion, {0}), 0);
  // A round takes 200 ms, so the second ends at 400 and this tick reaches 450. After the control
  // with 0 no third round follows, and the sprite rests on its last point.
  tick(200);
  EXPECT_TRUE(tasks.empty());
  EXPECT_EQ(own->GetX(), 110);

  // The assist function works without a task: it gives back where the text leads, here the
  // picture's home, and the turn left by the motion is gone at once.
  EXPECT_EQ(apply(Args(world, {1, own.get(), "cO255Z1R0", &end[0], &end[1], &end[2]})), 0);
  EXPECT_EQ((Point{end[0], end[1]}), (Point{90, 110}));
  EXPECT_FALSE(own->rotated());
  // Both calls give null, so the code is what tells these two cases apart.
  EXPECT_FALSE(begin("sp_panime", {own.get(), "(1)", 50, 0, 0}));
  EXPECT_EQ(code, 2);
  EXPECT_FALSE(begin("sp_panime", {own.get(), "c", 0, 0, 0}));
  EXPECT_EQ(code, -1);
}

TEST_F(SpriteMotions, ALoopWithoutAPointEnds) {
  DibSurface image;
  auto own = person(image, {20, 40}, 0xFF0000);
  // This text names no point, so a loop over it would have nothing to wait for; it has to end with
  // its first tick.
  ASSERT_TRUE(begin("sp_panime", {own.get(), "t5,4 A", 50, 1, 0}));
  tick(0);
  EXPECT_TRUE(tasks.empty());
  ASSERT_TRUE(begin("sp_panime", {own.get(), "1 > <", 50, 1, 0}));
  tick(0);
  // 0x10000000 ms are about three days, against a leg of 1 ms. The loop must go on from here
  // without running through the rounds it missed.
  tick(0x10000000);  // a long sleep is not made up for
  EXPECT_FALSE(tasks.empty());
  // The sprite goes while its motion is still running. The next tick has to notice that and drop
  // the task instead of moving a dead sprite.
  own.reset();
  tick(1);
  EXPECT_TRUE(tasks.empty());
}

TEST_F(SpriteMotions, AChangeBeginsAsTheOldAndEndsAsTheNewSprite) {
  const Size small{20, 30}, large{40, 60};
  const struct {
    const char* what;
    Size from, to;
    int32_t mode, zooms;
    const char* text;
    // False where the size jumps, since neither zoom nor fade hides the difference. A plain fade
    // covers even with different sizes, because the picture that is nearly transparent stays under
    // the threshold of seen().
    bool covers;         // the first frame looks like the old sprite, the last one like the new
    int32_t beside = 0;  // of its usual place, where the new picture is at home
  } cases[] = {{"switch", small, large, 0, 0, "1000 l", false},
               {"grow", small, large, 0, 1, "1000 l", true},
               {"shrink", large, small, 0, 1, "1000 l", true},
               {"move", small, large, 1, 0, "1000 l", false},
               {"move and grow", small, large, 1, 1, "1000 l", true},
               {"fade", small, large, 2, 0, "1000 l", true},
               {"fade and grow", small, large, 2, 1, "1000 l", true},
               {"fade and shrink", large, small, 2, 1, "1000 l", true},
               {"fade and zoom", small, small, 2, 0, "1000 lZ2", true},
               {"move, zoom and grow", small, large, 1, 1, "1000 lZ1.5", true},
               {"grow beside", small, large, 0, 1, "1000 >", true, 12},
               {"move and shrink beside", large, small, 1, 1, "1000 >", true, -12},
               {"fade and shrink beside", large, small, 2, 1, "1000 <R0.1", true, 12}};
  for (const auto& each : cases) {
    DibSurface oldImage, newImage;
    const auto old = person(oldImage, each.from, 0xFF0000), own = person(newImage, each.to, 0x00FF00);
    // Done after person(), so the sprite still stands at the usual place and just the picture's
    // home differs from it.
    newImage.SetOffsetX(newImage.GetOffsetX() + each.beside);
    // The old sprite starts away from its home; the change has to begin where it stands, not where
    // its picture belongs.
    old->MoveBy(50, 0);
    const Rect before = old->GetDestRect();
    ASSERT_TRUE(begin("sp_change", {own.get(), old.get(), each.text, each.mode, 90, each.zooms, 1000, 0})) << each.what;
    // Checked before the first tick: begin() alone must not alter what is seen, not even by a
    // pixel.
    EXPECT_EQ(seen(), before) << each.what;
    tick(0);
    if (each.covers) expectNear(seen(), before, each.what);
    // One millisecond before the end, this is the last frame of the motion. The next tick puts the
    // new sprite in its final place, and the two must fit together without a jump.
    tick(999);
    const Rect last = seen();
    tick(1);
    EXPECT_TRUE(tasks.empty()) << each.what;
    EXPECT_FALSE(old->IsVisible());
    const Rect now = seen();
    EXPECT_EQ(pixel((now.left + now.right) / 2, (now.top + now.bottom) / 2), 0x00FF00u) << each.what;
    if (each.covers) expectNear(last, now, each.what);
  }
}

// The pictures are at home in different places, so that the way to the new one adds to that of the motion.
TEST_F(SpriteMotions, AChangeMovesEvenly) {
  for (const int32_t mode : {0, 1}) {
    for (const bool zooms : {false, true}) {
      DibSurface oldImage, newImage;
      // Both pictures are equally large and red, so the box shows the movement and not the moment
      // at which one replaces the other.
      const auto old = person(oldImage, {20, 30}, 0xFF0000), own = person(newImage, {20, 30}, 0xFF0000);
      newImage.SetOffsetX(newImage.GetOffsetX() + 35);
      ASSERT_TRUE(begin("sp_change", {own.get(), old.get(), "P20,35", mode, 90, zooms, 6000, 0}));
      tick(0);
      Rect last = seen();
      int32_t steps = 0;
      // 6000 ms in steps of 20 make 300 frames. Even 70 pixels from x 90 to 20 and 35 more for the
      // new home come to about a third of a pixel per frame, so a step of two would be a jerk.
      for (; !tasks.empty(); tick(20)) {
        const Rect box = seen();
        ASSERT_LE(std::abs(box.left - last.left), 1) << mode << zooms << " after " << steps;
        ASSERT_LE(std::abs(box.top - last.top), 1) << mode << zooms << " after " << steps;
        last = box;
        ++steps;
      }
    }
  }
}

TEST_F(SpriteMotions, AChangeThatCannotBeginHidesNobody) {
  DibSurface oldImage, newImage, looseImage;
  const auto old = person(oldImage, {20, 40}, 0xFF0000), own = person(newImage, {20, 40}, 0x00FF00);
  Sprite loose;
  // It has a picture but was not put into a stage's list, which is enough for a refusal.
  loose.SetImage(&newImage, nullptr, 0, 0);
  const auto change = [&](Sprite* to, Sprite* from, const char* text) {
    EXPECT_FALSE(begin("sp_change", {to, from, text, 2, 90, 0, 1000, 0}));
    return code;
  };
  EXPECT_EQ(change(&loose, old.get(), "l"), 1);
  EXPECT_EQ(change(own.get(), nullptr, "l"), 1);
  EXPECT_EQ(change(own.get(), old.get(), "(what)"), 3);
  // Just 15 below the largest int32_t, so adding the width of 20 would overflow. The change must
  // refuse this with 4 before it computes with it.
  newImage.SetOffsetX(0x7FFFFFF0);  // pictures come from files
  EXPECT_EQ(change(own.get(), old.get(), "l"), 4);
  // The offset is still out of range, yet the answer is now 2: the zoomed old sprite is found
  // first.
  old->SetZoomSize(10, 10);
  EXPECT_EQ(change(own.get(), old.get(), "l"), 2);
  EXPECT_TRUE(own->IsVisible());
  EXPECT_TRUE(old->IsVisible());
  // A refused change leaves both sprites in the list and no helper beside them.
  EXPECT_EQ(page->GetStage()->mainList.entries().size(), 2u);
}

TEST_F(SpriteMotions, ASoftBorderUncovers) {
  DibSurface image;
  const auto own = person(image, {100, 50}, 0xFF0000);
  // The border of 20 pixels has to pass the whole picture, hence 100 + 20 or 50 + 20. With edge 0,
  // half way, it covers columns 40 to 60, so its middle is at x 50 + 50 = 100, while 85 is open
  // and 115 still closed.
  const struct {
    int32_t edge;
    Point open, border, closed;  // half way: 60 of 120 pixels, or 35 of 70
  } cases[] = {{0, {85, 120}, {100, 120}, {115, 120}},
               {1, {115, 120}, {100, 120}, {85, 120}},
               {2, {100, 110}, {100, 125}, {100, 140}},
               {3, {100, 140}, {100, 125}, {100, 110}}};
  for (const auto& each : cases) {
    // Hidden first, so that the check after begin() shows that the sprite does not flash up before
    // its first frame.
    own->SetVisible(false);
    ASSERT_TRUE(begin("sp_gfade", {own.get(), 1000, each.edge, 20, 0}));
    EXPECT_TRUE(seen().empty());
    tick(0);
    tick(500);
    EXPECT_EQ(pixel(each.open.x, each.open.y), 0xFF0000u) << each.edge;
    EXPECT_NEAR(pixel(each.border.x, each.border.y) >> 16, 0x80, 0x10) << each.edge;
    EXPECT_EQ(pixel(each.closed.x, each.closed.y), 0x0000FFu) << each.edge;
    // The middle of the picture lies under the border now, yet keeps its full alpha: the softness
    // must not be written into the sprite's own picture.
    EXPECT_EQ(image.GetPixel(50, 25), 0xFFFF0000);
    if (each.edge == 3) {
      tasks.Clear();  // it may end early
    } else {
      tick(500);
    }
    // Whether the time ran out or the task was cleared, the sprite must hold its own picture again
    // and be seen whole.
    EXPECT_EQ(own->image(), &image);
    EXPECT_EQ(seen(), own->GetDestRect());
  }
}

TEST_F(SpriteMotions, ASoftBorderKeepsWithinThePicture) {
  DibSurface image;
  const auto own = person(image, {100, 50}, 0xFF0000);
  // An offset of 30 leaves the lower 20 rows, at y 100 to 120. Negative ones move the picture's
  // corner to (120, 130). With 5000 nothing of it is left, and the background shows.
  const struct {
    Point offset, seen;
    uint32_t color;
  } cases[] = {{{0, 30}, {100, 105}, 0xFF0000}, {{-70, -30}, {130, 140}, 0xFF0000}, {{0, 5000}, {100, 125}, 0x0000FF}};
  for (const auto& each : cases) {
    for (int32_t edge = 0; edge < 4; ++edge) {
      own->SetSourceOffset(each.offset.x, each.offset.y);
      ASSERT_TRUE(begin("sp_gfade", {own.get(), 1000, edge, 20, 0}));
      tick(0);
      tick(500);
      tick(500);
      EXPECT_EQ(pixel(each.seen.x, each.seen.y), each.color) << each.offset.y;
    }
  }
  ASSERT_TRUE(begin("sp_gfade", {own.get(), 1000, 0, 20, 0}));
  // The picture shrinks from 100 by 50 to 10 by 10 under the running effect. There is no colour to
  // compare; the frames must get by without reading past the smaller picture.
  image.Create(10, 10, 32, kPlainSurface);
  tick(0);
  tick(500);
}

TEST_F(SpriteMotions, ASoftBorderUncoversPicturesWithAPalette) {
  DibSurface image;
  image.Create(100, 50, 8, kPlainSurface);
  // The picture is filled with index 1. Red on the page proves that the palette was looked up, and
  // index 0 would show as green.
  constexpr uint32_t kColors[] = {0x00FF00, 0xFF0000};
  image.SetPalette(kColors, 2, 0);
  image.Fill(1, 0, 0);
  Sprite own;
  own.SetImage(&image, nullptr, 50, 100);
  own.SetVisible(false);
  page->GetStage()->mainList.Insert(&own, 100, 0);
  ASSERT_TRUE(begin("sp_gfade", {&own, 1000, 0, 20, 0}));
  tick(0);
  tick(500);
  EXPECT_EQ(pixel(85, 120), 0xFF0000u);
  EXPECT_EQ(pixel(115, 120), 0x0000FFu);
  tick(500);
  EXPECT_EQ(own.image(), &image);
  EXPECT_EQ(seen(), own.GetDestRect());
}

TEST_F(SpriteMotions, APictureScrollsBehindItsWindow) {
  store("SYS\\SEA.YMG", {100, 50});
  // The window starts at (20, 30), is 60 wide, and the picture of 100 pixels passes in 1000 ms,
  // twice. Its colours tell the place: column in the low byte, row in the next.
  LayerEffect* sea = begin("sp_loop", {"SYS\\SEA.YMG", 20, 30, 60, 255, 100, 0, 1000, 2, 0});
  ASSERT_TRUE(sea);
  EXPECT_EQ(pixel(20, 30), 0u);
  tick(0);
  tick(600);
  // After 600 ms column 60, or 0x3C, is at the left edge. Forty pixels further it would be column
  // 100, which is column 0 again.
  EXPECT_EQ(pixel(20, 31), 0x00013Cu);
  EXPECT_EQ(pixel(60, 31), 0x000100u);  // and from the beginning
  EXPECT_EQ(pixel(80, 31), 0x0000FFu);
  // Moved to (30, 30) and made transparent. When it is opaque again it still shows column 60, so
  // neither disturbs the scrolling.
  control(sea, {2, 30, 30});
  control(sea, {3, 0});
  tick(1);
  EXPECT_EQ(pixel(40, 31), 0x0000FFu);
  control(sea, {3, 255});
  EXPECT_EQ(pixel(30, 31), 0x00013Cu);
  control(sea, {1, 0});
  tick(1);
  EXPECT_EQ(pixel(30, 31), 0x0000FFu);
  // 600 + 1 + 1 + 1397 = 1999 ms, one short of two rounds. Being out of sight does not stop the
  // time.
  tick(1397);
  EXPECT_FALSE(tasks.empty());
  tick(1);
  EXPECT_TRUE(tasks.empty());
  // A window of 101 pixels is wider than the picture and is refused.
  EXPECT_FALSE(begin("sp_loop", {"SYS\\SEA.YMG", 0, 0, 101, 255, 0, 0, 9, 0}));
  EXPECT_EQ(code, 2);
}

// --- Parts.

class Parts : public SpriteMotions {
 protected:
  void SetUp() override {
    SpriteMotions::SetUp();
    // EYE is plain red and tells where a part stands; SKY gets no colour and tells by its pixels
    // which column is seen.
    store("SYS\\EYE.YMG", {20, 10}, 0xFF0000);
    store("SYS\\SKY.YMG", {40, 10});
  }
  void write(const std::string& text) {
    std::string file;
    // The texts in the tests have bare line feeds; the file gets a carriage return before each.
    for (const char c : text) file += c == '\n' ? "\r\n" : std::string(1, c);
    game.make("SYS/FACE.TXT", file);
  }
  LayerEffect* show(const std::string& text, bool loops, bool painted = false, bool both = false) {
    write(text);
    // The parts start from (10, 20), so a key of 0,0 puts the upper left corner there.
    return begin("sp_parts", {"SYS/FACE.TXT", 10, 20, 500, loops, 1.0, 0, painted, both, 1, 0});
  }
};

TEST_F(Parts, DescriptionsAreReadByTheirRules) {
  // Codes by cause: 3 a missing picture, 4 and 5 a command or a key before the first part, 6 no
  // part, 7 a part without keys, 8 a missing number or a range that runs backwards, 9 a time of
  // zero, 10 a time before the first key. What stands between #s and #e is skipped, a #n in it
  // included; outside, #n skips up to the next part.
  const struct {
    const char* text;
    int code;
  } cases[] = {{"* EYE.YMG\n1,2", 0},
               {"* NONE.YMG\n1,2", 3},
               {"t 5", 4},
               {"1,2", 5},
               {"// nothing", 6},
               {"* EYE.YMG\n", 7},
               {"* EYE.YMG\n1,2\nt", 8},
               {"* EYE.YMG\n1,2\nr 30 10", 8},
               {"* EYE.YMG\n1,2\nt 0", 9},
               {"* EYE.YMG\nt 5\n1,2", 10},
               {"* EYE.YMG\n1,2\nt 0\n* EYE.YMG\n", 7},  // numbers are looked at last
               {"* EYE.YMG\n#n\nt\n* EYE.YMG\n1,2", 7},
               {"* EYE.YMG\n1,2\n#s\nt 0\n#e", 0},
               {"* EYE.YMG\n#s\n#n\n#e\n1,2", 0}};
  for (const auto& each : cases) {
    write(each.text);
    FileObject file(game.files);
    ASSERT_EQ(file.Load("SYS/FACE.TXT"), 0);
    const auto open = [](const std::string& name) {
      return name == "EYE.YMG" ? std::optional(PartPicture{{100, 50}, {20, 10}}) : std::nullopt;
    };
    EXPECT_EQ(PartsReader(open, {}, 1, false).Read(file), each.code) << each.text;
  }
  write("* EYE.YMG\n10,,,1.5\n l 4,6 \n ,7,100 // more\nc ,40\nr 100,300\na 2\ns\n$ SKY.YMG ,1,,3\nwhatever\n");
  FileObject file(game.files);
  ASSERT_EQ(file.Load("SYS/FACE.TXT"), 0);
  PartsReader reader([](const std::string&) { return PartPicture{{100, 50}, {20, 10}}; }, {1, 2}, 0.5, true);
  ASSERT_EQ(reader.Read(file), 0);
  ASSERT_EQ(reader.parts.size(), 2u);
  const PartDescription &eye = reader.parts[0], &sky = reader.parts[1];
  ASSERT_EQ(eye.keys.size(), 6u);
  EXPECT_EQ(eye.anchor, (Point{10, 5}));
  // The origin and the picture's home are added, the key is scaled: 100 + 1 + 10 * 0.5 = 106 and
  // 50 + 2 = 52, as the empty y counts as 0.
  EXPECT_EQ((Point{eye.keys[0].x, eye.keys[0].y}), (Point{106, 52}));
  // An empty x keeps the 10 from before; y is 50 + 2 + 7 * 0.5 = 55.5, cut to 55. The zoom of 1.5
  // is kept as well.
  EXPECT_EQ((Point{eye.keys[1].x, eye.keys[1].y}), (Point{106, 55}));
  EXPECT_EQ(eye.keys[1].opacity, 100);
  EXPECT_EQ(eye.keys[1].zoom, 1.5);
  EXPECT_EQ(eye.keys[1].swing, (Point{2, 3}));
  EXPECT_EQ(eye.keys[1].index, 1);
  EXPECT_EQ((Point{eye.keys[2].x, eye.keys[2].y}), (Point{10, 20}));
  EXPECT_EQ(eye.keys[3].y, 201);
  EXPECT_TRUE(eye.curved);
  EXPECT_EQ(sky.at, (Point{1, 50}));
  EXPECT_EQ(sky.length, 3);
}

TEST_F(Parts, LieInTheFolderOfTheirText) {
  // In the first round the picture exists in the root alone, so a fixed SYS folder would not find
  // it.
  for (const std::string folder : {"", "SYS/"}) {
    store(folder + "NOSE.YMG", {20, 10}, 0xFF0000);
    game.make(folder + "NOSE.TXT", "* NOSE.YMG\r\n100,50\r\n");
    EXPECT_TRUE(begin("sp_parts", {folder + "NOSE.TXT", 0, 0, 500, 0, 1.0, 0, 0, 0, 1, 0})) << folder;
    tasks.Clear();
  }
}

TEST_F(Parts, MoveUntilNoneDoes) {
  LayerEffect* face = show("* EYE.YMG\n0,0\nt 100\n40,0\n* EYE.YMG\n100,50", false);
  ASSERT_TRUE(face);
  tick(0);
  // Half way to 40 the first part is at 10 + 20 = 30, so x 31 is inside it and 29 is not.
  tick(50);
  EXPECT_EQ(pixel(31, 21), 0xFF0000u);
  EXPECT_EQ(pixel(29, 21), 0x0000FFu);
  EXPECT_EQ(pixel(111, 71), 0xFF0000u);  // it stands still
  EXPECT_EQ(control(face, {2, 1, 0}), 0);
  EXPECT_EQ(control(face, {2, 2, 0}), 1);
  EXPECT_EQ(control(face, {1, 1, 1}), 2);
  EXPECT_EQ(pixel(111, 71), 0x0000FFu);
  tick(50);
  // With the first part at its goal nothing moves any more. The effect ends and takes its parts
  // off the page.
  EXPECT_TRUE(tasks.empty());
  EXPECT_TRUE(seen().empty());

  face = show("* EYE.YMG\n0,0\nt 100\n40,0\n0,0\n$ SKY.YMG,50,50,20,255,0,400", true);
  tick(0);
  // 2050 is 50 ms into a round of 200 for the eye, so it is at x 30 again. The sky takes 400 ms
  // for its 40 columns, and 50 ms bring column 5.
  tick(2050);
  EXPECT_EQ(pixel(31, 21), 0xFF0000u);
  EXPECT_EQ(pixel(50, 50), 0x000005u);
  control(face, {0});
  // Told to stop, the parts finish their rounds: the eye at 2200, the sky at 2400. So there is
  // still a task at 2199 and none at 2599.
  tick(149);
  EXPECT_FALSE(tasks.empty());
  tick(400);
  EXPECT_TRUE(tasks.empty());
}

// However large they become, only what is seen of them is made.
TEST_F(Parts, GrowWithoutEnd) {
  // The eye is 20 wide, so it begins with 3700 pixels. The last zoom would make it 40000000000
  // wide, far more than an int32_t holds, and the width must not wrap.
  ASSERT_TRUE(show("* EYE.YMG\n0,0,255,185\nt 100\n0,0,255,2000000000,0.1", false));
  const auto& eye = static_cast<const Sprite&>(*page->GetStage()->mainList.entries().front().node);
  for (int i = 0; i < 3; ++i) {
    tick(49);
    // The colour is of no interest; asking for it has the page drawn before the work surface is
    // measured.
    pixel(0, 0);
    EXPECT_GT(eye.GetDestRect().width(), 3000) << i;
    EXPECT_LE(eye.workSurface()->GetWidth(), i == 0 ? eye.GetDestRect().width() : size.width) << i;
  }
}

TEST_F(Parts, StandOnBothPages) {
  LayerEffect* face = show("* EYE.YMG\n0,0\nt 100\n40,0\n0,0", true, false, true);
  ASSERT_TRUE(face);
  tick(0);
  tick(50);
  EXPECT_EQ(pixel(31, 21), 0xFF0000u);
  page->SwapStage(next.get());
  EXPECT_EQ(pixel(31, 21), 0x000000u);
  // The stage that was behind is now shown, without the parts. This control brings them into view
  // there and takes them off the other.
  control(face, {1, 1, 0});
  EXPECT_EQ(pixel(31, 21), 0xFF0000u);
  next->GetStage()->Compose();
  EXPECT_EQ(next->GetSurface()->GetPixel(31, 21) & 0xFFFFFF, 0x0000FFu);
}

// Only what has changed is drawn anew, wherever the shaking has taken it; at the page's edges the picture goes on.
TEST_F(Parts, LeaveNothingBehindWhileTheScreenShakes) {
  const auto room = picture({200, 150}), small = picture({120, 90});
  DrawStage& stage = *page->GetStage();
  stage.setBackgroundColor(0x0000FF);
  for (DibSurface* image : {room.get(), small.get()}) {
    for (const int32_t fills : {0, 1}) {
      stage.SetBackgroundImage(image, 0, 0, true);
      // The eye leaves the page on the left, and the sky's window reaches from 190 to 220, past
      // the right edge, so both edges are met while shaking.
      ASSERT_TRUE(show("* EYE.YMG\n0,0\nt 900\n170,0\nt 900\n-10,120\n$ SKY.YMG,190,20,30,255,0,700", true, true));
      ASSERT_TRUE(begin("quake", {4000, 14, 9, 0, "1", fills, 1, 0, 0}));
      for (int i = 0; i < 60; ++i) {
        tick(40);
        stage.Compose();
        // A fresh surface, drawn completely, has no old pixels. If the page differs from it, some
        // changed area was not drawn anew.
        DibSurface whole;
        whole.Create(200, 150, 32, kPlainSurface);
        stage.ComposeInto(&whole, 0, 0, true);
        ASSERT_EQ(pixelsOf(*page->GetSurface()), pixelsOf(whole)) << i << ", " << fills;
      }
      // Both effects are dropped in mid-run, and the stage must have its own background picture
      // back.
      tasks.Clear();
      tick(0);
      EXPECT_EQ(stage.backgroundImage(), image);
    }
  }
}

TEST_F(Parts, ArePaintedOverTheBackground) {
  const auto room = picture({200, 150});
  DrawStage& stage = *page->GetStage();
  stage.SetBackgroundImage(room.get(), 0, 0, true);
  ASSERT_TRUE(show("* EYE.YMG\n0,0\nt 100\n40,0\n0,0", true, true));
  tick(0);
  tick(50);
  EXPECT_EQ(pixel(31, 21), 0xFF0000u);
  stage.setBackgroundOffset({5, 0});  // they move with it
  stage.InvalidateAll();
  EXPECT_EQ(pixel(26, 21), 0xFF0000u);
  tick(50);
  // The picture's pixel (31, 21), seen 5 further left, has to be repaired once the eye has moved
  // on to x 45.
  EXPECT_EQ(pixel(26, 21), 0x00151Fu);  // and leave nothing
  EXPECT_EQ(pixel(46, 21), 0xFF0000u);
  const auto another = picture({200, 150}, 0x00FF00);
  // The background is exchanged while parts are painted on it. They must go over to the new one,
  // and at the end the stage must keep it and not get back the first.
  stage.SetBackgroundImage(another.get(), 0, 0, true);
  tick(1);
  EXPECT_EQ(pixel(51, 21), 0xFF0000u);
  EXPECT_EQ(pixel(5, 5), 0x00FF00u);
  tasks.Clear();
  tick(0);
  EXPECT_EQ(stage.backgroundImage(), another.get());
  EXPECT_EQ(pixel(51, 21), 0x00FF00u);
}

}  // namespace
}  // namespace vn
