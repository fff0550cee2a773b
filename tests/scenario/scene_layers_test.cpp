/*
 * Drives the layers of a scene and judges them by the pixels they give, the records kept of them
 * and the codes they return, 0 meaning done. A test writes picture files, sets backgrounds or
 * sprites from them, changes those and reads back single points of a page. Page 0 is the shown one
 * and page 1 the prepared one, and both can hold the same picture until one changes it. Changes
 * pile up on a loaded picture, so the order of calls matters: some are refused until the picture
 * is set again.
 */
#include <gtest/gtest.h>

#include "objects/compositor/sprite.h"
#include "scenario/scene_pictures.h"

namespace vn {
namespace {

// ScenePictures is the first base, so its scene already exists when the reference to the layers is
// bound.
class SceneLayersTest : public ScenePictures, public testing::Test {
 protected:
  SceneLayers& layers = scene->layers;
  const SpriteRecord& record(SpriteId id) { return *layers.sprite(id).record; }
  // The picture comes first, since an empty sprite cannot be placed. Place 0 is the middle, 1 the
  // left, 2 the right. A failed ASSERT leaves only this helper, and the calling test goes on.
  void put(SpriteId id, std::string_view name, int place = 0) {
    ASSERT_EQ(layers.SetSpriteImage(id, name, SpriteDepth::kKeep), 0);
    ASSERT_EQ(layers.PlaceSpriteAtPreset(id, place, false), 0);
  }
};

// --- Backgrounds.

TEST_F(SceneLayersTest, ABackgroundIsLoadedAnewOnlyWhenItWasChanged) {
  drawRoom("BG/ROOM.BMP", 0x204060);
  EXPECT_EQ(layers.SetBackgroundImage("bg\\gone.ymg", 0), 1);
  EXPECT_EQ(layers.SetBackgroundImage("bg\\gone.ymg", 0), 1);  // not mistaken for the present one
  EXPECT_EQ(layers.SetBackgroundImage("bg\\room.bmp", 0), 0);
  EXPECT_EQ(pixel(5, 5), 0x204060u);
  // The same surface after the next call means that nothing was loaded, although the name is
  // spelled in another case. The move by 100 then counts as a change, so the same name loads again
  // and the view returns to 0.
  const DibSurface* image = layers.background(0).image.get();
  EXPECT_EQ(layers.SetBackgroundImage("BG\\ROOM.BMP", 0), 0);
  EXPECT_EQ(layers.background(0).image.get(), image);
  layers.SetBackgroundPosition(100, 0, 0);
  EXPECT_EQ(layers.SetBackgroundImage("BG\\ROOM.BMP", 0), 0);
  EXPECT_EQ(layers.record(0).view.place.x, 0);
  layers.SetBackgroundColor(0x123456, 0);
  EXPECT_EQ(pixel(5, 5), 0x123456u);
  EXPECT_TRUE(layers.record(0).imageName.empty());
}

TEST_F(SceneLayersTest, NothingOldIsSeenBesideASmallBackground) {
  drawRoom("ROOM.BMP", 0x204060);
  drawPerson("SMALL.YMG", 0x806040);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  EXPECT_EQ(pixel(5, 100), 0x204060u);
  // The small picture is 40 by 80, so (5, 100) lies below it and would still show the room if the
  // page were not cleared.
  layers.SetBackgroundImage("SMALL.YMG", 0);
  EXPECT_EQ(pixel(5, 5), 0x806040u);
  EXPECT_EQ(pixel(5, 100), 0u);

  // What changes the picture leaves it in its place, and what lies beside it as it is.
  for (const bool mirrored : {false, true}) layers.ApplyBackgroundFilter(3, mirrored, mirrored, false, 0);
  layers.ApplyBackgroundFilter(2, false, false, false, 0);
  layers.BlurBackground(3, 0);
  EXPECT_NE(pixel(5, 5), 0x806040u);
  EXPECT_NE(pixel(38, 78), 0u);
  // (41, 5) and (5, 81) lie just outside the picture, where a blur that reached over its edge
  // would show first.
  for (const Point beside : {Point{41, 5}, {5, 81}, {1270, 5}, {1270, 710}}) EXPECT_EQ(pixel(beside.x, beside.y), 0u);
  layers.SetBackgroundColorValue(0x123456, 0);
  EXPECT_EQ(pixel(41, 5), 0x123456u);
}

TEST_F(SceneLayersTest, OnlyInvertingCanBeTakenBack) {
  drawRoom("ROOM.BMP", 0x204060);
  EXPECT_EQ(layers.ApplyBackgroundFilter(1, false, false, false, 0), 1);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  // Inverting takes each part of the color from FF: 20, 40, 60 become DF, BF, 9F, and a second
  // time brings them back. Until then gray is refused with 2.
  EXPECT_EQ(layers.ApplyBackgroundFilter(3, false, false, false, 0), 0);
  EXPECT_EQ(pixel(5, 5), 0xDFBF9Fu);
  EXPECT_EQ(layers.ApplyBackgroundFilter(1, false, false, false, 0), 2);
  EXPECT_EQ(layers.ApplyBackgroundFilter(3, false, false, false, 0), 0);
  EXPECT_EQ(pixel(5, 5), 0x204060u);
  EXPECT_EQ(layers.ApplyBackgroundFilter(1, true, false, true, 0), 0);
  EXPECT_EQ(pixel(5, 5), 0u);  // a band
  const uint32_t gray = pixel(5, 300);
  EXPECT_EQ(gray, (gray & 0xFF) * 0x010101);
  // Gray cannot be undone, and neither can a blur, so a blur after either gives 2 until the
  // picture is loaded anew.
  EXPECT_EQ(layers.BlurBackground(4, 0), 2);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  EXPECT_EQ(pixel(5, 5), 0x204060u);
  EXPECT_EQ(layers.BlurBackground(4, 0), 0);
  EXPECT_EQ(layers.BlurBackground(4, 0), 2);
}

TEST_F(SceneLayersTest, BandsStayBlack) {
  drawRoom("ROOM.BMP", 0x204060);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  layers.ApplyBackgroundFilter(0, false, false, true, 0);
  EXPECT_EQ(pixel(5, 5), 0u);
  for (int i = 0; i < 2; ++i) {
    // Inverted along with the rest, the bands would turn white. The room shows its inverse in the
    // first round and itself in the second.
    layers.ApplyBackgroundFilter(3, false, false, false, 0);
    EXPECT_EQ(pixel(5, 5), 0u);
    EXPECT_EQ(pixel(5, 700), 0u);
    EXPECT_EQ(pixel(5, 300), i == 0 ? 0xDFBF9Fu : 0x204060u);
  }
}

TEST_F(SceneLayersTest, TheViewFollowsThePicture) {
  drawRoom("HALVES.BMP", [](int32_t x, int32_t) { return x < 640 ? 0x204060 : 0x806040; });
  layers.SetBackgroundImage("HALVES.BMP", 0);
  EXPECT_EQ(layers.SetBackgroundViewRect(0, 0, 0, 720, 0), 1);
  // A part 320 wide fills 1280, four times as large: point 100 shows column 600 + 25 = 625 and
  // point 300 column 675, one on either side of the seam at 640.
  EXPECT_EQ(layers.SetBackgroundViewRect(600, 0, 320, 180, 0), 0);
  EXPECT_EQ(pixel(100, 5), 0x204060u);
  EXPECT_EQ(pixel(300, 5), 0x806040u);
  // Column x now shows what stood at 1279 - x while the view stays: 625 shows the former 654, and
  // 675 the former 604, so the colors change places.
  EXPECT_EQ(layers.ApplyBackgroundFilter(0, true, false, false, 0), 0);  // mirrored, still a part of it
  EXPECT_EQ(pixel(100, 5), 0x806040u);
  EXPECT_EQ(pixel(300, 5), 0x204060u);
  layers.SetBackgroundPosition(0, 0, 0);
  EXPECT_EQ(pixel(600, 5), 0x806040u);
  // A position moves the picture to the left: point 610 shows column 650, which was 629 before the
  // mirroring and so has the color of the left half.
  layers.SetBackgroundPosition(40, 0, 0);
  EXPECT_EQ(pixel(610, 5), 0x204060u);
}

// Where a path begins, for who reads and for who has loaded.
TEST_F(SceneLayersTest, AViewLeavesThePictureInItsCorner) {
  drawRoom("ROOM.BMP", 0x204060);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  layers.SetBackgroundPosition(40, 0, 0);
  layers.SetBackgroundViewRect(0, 0, 640, 360, 0);
  // The earlier shift of 40 may not stay beneath a view that picks its own part, or a path
  // starting from it would begin 40 points away.
  EXPECT_EQ(layers.stage(0)->backgroundOffset(), Point());
  scene->effects.ApplyBgRotNow(40, "1.5", 30, 20, 0);
  layers.ShowView(0);
  EXPECT_EQ(layers.stage(0)->backgroundOffset(), Point());
}

TEST_F(SceneLayersTest, BakedSpritesMoveWithTheBackground) {
  drawRoom("ROOM.BMP", 0x204060);
  drawPerson("HANA.YMG", 0xFF0000);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  put({0, 0, 0}, "HANA.YMG", 0);
  put({0, 0, 1}, "HANA.YMG", 1);
  EXPECT_EQ(layers.SetBackgroundOverlay(true, 0, 6, false), 0);
  EXPECT_EQ(layers.SetBackgroundOverlay(true, 0, 6, false), 1);
  EXPECT_EQ(pixel(640, 700), 0xFF0000u);
  layers.SetBackgroundPosition(300, 0, 0);
  EXPECT_EQ(pixel(340, 700), 0xFF0000u);  // baked: moved to here, where group 1 stands by itself
  // The room shows where the sprite stood: the person is drawn once, as part of the background,
  // and not a second time as a sprite.
  EXPECT_EQ(pixel(640, 700), 0x204060u);
  layers.SetBackgroundPosition(0, 0, 0);
  EXPECT_EQ(layers.SetBackgroundOverlay(false, 0, 0, false), 0);
  EXPECT_EQ(pixel(640, 700), 0xFF0000u);

  // A new background gives back what the old one had taken, also one of the same name.
  layers.SetBackgroundOverlay(true, 0, 7, false);
  for (const int group : {0, 1}) layers.SetSpriteImage({0, 0, group}, "", SpriteDepth::kKeep);
  // The name is the same, but people are baked into the picture, so it has to be loaded again for
  // them to go.
  layers.SetBackgroundImage("ROOM.BMP", 0);
  EXPECT_EQ(pixel(640, 700), 0x204060u);
  put({0, 0, 0}, "HANA.YMG", 0);
  layers.SetBackgroundOverlay(true, 0, 7, true);
  layers.SetBackgroundColor(0x00FF00, 0);
  EXPECT_EQ(pixel(640, 700), 0xFF0000u);
  EXPECT_EQ(pixel(5, 5), 0x00FF00u);
  EXPECT_FALSE(layers.stage(0)->hideSecond);
}

TEST_F(SceneLayersTest, AnOverlayGivesBackTheViewThatStoodBefore) {
  // Every block of 5 by 3 points has its own color, so small shifts are seen. x / 5 reaches 255
  // and y / 3 reaches 239, and each fits one byte.
  drawRoom("ROOM.BMP", [](int32_t x, int32_t y) { return static_cast<uint32_t>(x / 5 << 8 | y / 3); });
  layers.SetBackgroundImage("ROOM.BMP", 0);
  const std::function<void()> views[] = {
      [&] { scene->effects.ApplyBgZoomNow(900, 500, "2", 0); },
      [&] { scene->effects.ApplyBgRotNow(40, "1.5", 30, 20, 0); },
      [&] { layers.SetBackgroundViewRect(100, 50, 640, 360, 0); },
      [&] { layers.SetBackgroundPosition(100, 50, 0); },
  };
  for (const auto& view : views) {
    view();
    const RecordedView before = layers.record(0).view;
    const uint32_t seen = pixel(600, 300);
    for (const bool zooms : {false, true}) {
      layers.SetBackgroundOverlay(true, 0, 7, false);
      EXPECT_EQ(pixel(600, 300), seen);
      if (zooms) scene->effects.ApplyBgZoomNow(0, 0, "3", 0);
      layers.SetBackgroundOverlay(false, 0, 0, false);
      EXPECT_EQ(pixel(600, 300), seen) << zooms;
      EXPECT_TRUE(layers.record(0).view == before) << zooms;
    }
  }
  // One that has only moved stays.
  layers.SetBackgroundOverlay(true, 0, 7, false);
  layers.SetBackgroundPosition(300, 0, 0);
  layers.SetBackgroundOverlay(false, 0, 0, false);
  // The move counts from the corner of the picture and not from the earlier 100, 50: point (5, 5)
  // shows (305, 5), where 305 / 5 = 61 and 5 / 3 = 1.
  EXPECT_EQ(pixel(5, 5), 61u << 8 | 1);
}

// The background takes those who belong to it as they will stand, and nothing else that moves.
TEST_F(SceneLayersTest, WhoeverLeavesIsNotBaked) {
  drawRoom("ROOM.BMP", 0x204060);
  drawPerson("HANA.YMG", 0xFF0000);
  drawPerson("TARO.YMG", 0x00FF00);
  make("SYS/PARTS.TXT", "* ../HANA.YMG\r\n-300,0\r\nt 2000\r\n-310,0\r\n");
  layers.SetBackgroundImage("ROOM.BMP", 0);
  for (const int group : {0, 1}) {
    for (int i = 0; i < 3; ++i) put({i, 0, group}, "HANA.YMG", i);
  }
  // The first of each group goes to (600, 0) or (600, 300), so the points at x = 620 below belong
  // to nobody else.
  for (const int group : {0, 1}) layers.MoveSprite({0, 0, group}, 600, group * 300);
  scene->effects.StartSpCfade({0}, {}, -1, 1000, SpriteDepth::kKeep);
  scene->effects.StartSpCfade({1}, "TARO.YMG", -1, 1000, SpriteDepth::kKeep);
  scene->effects.StartSpPanime({2}, "1000 <4", 1000, false);
  scene->effects.StartSpCfade({0, 0, 1}, {}, -1, 1000, SpriteDepth::kKeep);
  scene->effects.StartSpParts("SYS/PARTS.TXT", 100, 0, -1, true, false, false);
  scene->effects.StartQuake(0, 60, 0, -1, "1", false, true, false, 0, false);
  // The fades and motions of 1000 are still under way afterwards, so the bake has to work out how
  // each of them will end.
  for (int i = 0; i < 20; ++i) RunFrame();
  EXPECT_EQ(layers.SetBackgroundOverlay(true, 0, 2, false), 0);  // group 0
  scene->effects.StopScreenEffectSlot(1, true);
  // Read from the background's own surface, because the composed page also shows sprites that were
  // not baked. The mask drops the alpha byte.
  const DibSurface& baked = *layers.stage(0)->backgroundImage();
  const auto color = [&](int32_t x, int32_t y) { return baked.GetPixel(x, y) & 0xFFFFFF; };
  EXPECT_EQ(color(620, 40), 0x204060u);   // has left
  EXPECT_EQ(color(320, 700), 0x00FF00u);  // has become another
  EXPECT_EQ(color(960, 700), 0x204060u);  // has gone to the left
  EXPECT_EQ(color(860, 700), 0xFF0000u);
  EXPECT_EQ(color(620, 340), 0x204060u);  // belongs to another group, and still leaves
  EXPECT_NE(pixel(620, 340), 0x204060u);
  EXPECT_NE(pixel(620, 340), 0xFF0000u);
  size_t red = 0;
  for (int32_t i = 0; i < 1280 * 720; ++i) red += color(i % 1280, i / 1280) == 0xFF0000;
  // One person measures 40 by 80, so this leaves no room for a second: neither one of group 1 nor
  // a part from PARTS.TXT has been taken in.
  EXPECT_EQ(red, 39u * 80);  // nobody else
}

// --- Which backgrounds tint the sprites.

TEST_F(SceneLayersTest, TablesOfBackgroundsAreChecked) {
  // 2 means no section, 3 a section without a class above 0, 4 a star before any section, 5 a star
  // beside numbers. Windows line ends and a last line without an end are accepted.
  const struct {
    const char* text;
    int code;
  } cases[] = {{"\n", 2},  {"// nothing\n\n", 2}, {"[x]\n5\n", 3},     {"[x] 0\n", 3},
               {"*\n", 4}, {"[x] 1\n5\n*\n", 5},  {"[x] 1\r\n*\n", 0}, {"[x] 1\n5\n7", 0}};
  for (const auto& each : cases) {
    make("DATA/BG.TXT", each.text);
    EXPECT_EQ(layers.LoadBgTable("DATA\\BG.TXT"), each.code) << each.text;
  }
  EXPECT_EQ(layers.LoadBgTable("DATA\\NONE.TXT"), 1);
}

TEST_F(SceneLayersTest, BackgroundsHaveAClass) {
  make("DATA/BG.TXT", "// rooms by daytime\n[evening] 1\n*\n[night] 2\n12\n007\n[late] 3\n8\n");
  ASSERT_EQ(layers.LoadBgTable("DATA\\BG.TXT"), 0);
  // The digits after BG count as a number, so 7 meets 007, and the letter A, B or C picks the
  // section. Class 0 remains without digits, without a letter, with something before BG, or with a
  // number too large for an int. 8 is listed only under late, so BG008B has no class.
  const struct {
    const char* name;
    int colorClass;
  } cases[] = {{"BG005A", 1}, {"bg012b", 2}, {"BG\\BG7B.YMG", 2}, {"BG008B", 0}, {"BG008C", 2},
               {"BG012D", 0}, {"BG012", 0},  {"BGB", 0},          {"XBG12B", 0}, {"BG99999999999B", 0}};
  for (const auto& each : cases) {
    // None of these pictures exists, so the class has to come from the name even though the
    // loading fails.
    layers.SetBackgroundImage(each.name, 0);
    EXPECT_EQ(layers.record(0).filterClass, each.colorClass) << each.name;
  }
}

TEST_F(SceneLayersTest, KnownCharactersTakeTheBackgroundsTint) {
  make("DATA/BG.TXT", "[evening] 1\n*\n");
  layers.LoadBgTable("DATA\\BG.TXT");
  drawRoom("BG01A.BMP", 0);
  drawPerson("CHR/HANA_01.YMG", 0x808080);
  drawPerson("CHR/OTHER.YMG", 0x808080);
  // Hana is the second group and gets index 2, counted from 1; the prefix han matches HANA_01
  // whatever the case. OTHER matches no prefix and stays gray.
  game->scripts.voices.groups = {{.name = "Taro", .prefixes = {"TAR", "TA2"}}, {.name = "Hana", .prefixes = {"han"}}};
  scene->state.run.autoTint = 1;
  layers.SetBackgroundImage("BG01A.BMP", 0);
  put({0}, "chr\\hana_01.ymg", 1);
  put({1}, "chr\\other.ymg", 2);
  EXPECT_EQ(record({0}).characterIndex, 2);
  EXPECT_EQ(record({0}).appliedFilter, 5);
  EXPECT_EQ(record({0}).imageName.view(), "CHR\\HANA_01.YMG");
  EXPECT_EQ(pixel(320, 700), 0x8C8C75u);
  EXPECT_EQ(record({1}).characterIndex, 6);
  EXPECT_EQ(pixel(960, 700), 0x808080u);
  scene->state.run.colorFilterMode = 4;  // tints everything instead
  put({1, 0, 2}, "CHR\\OTHER.YMG");
  EXPECT_EQ(record({1, 0, 2}).appliedFilter, 4);
}

// --- Sprites.

TEST_F(SceneLayersTest, SpritesHavePlaces) {
  drawPerson("HANA.YMG", 0xFF0000);
  // Index 5 lies past the end of group 0, and 3 past that of group 1, which has fewer places: code
  // 1. A missing file gives 2, and emptying an empty place -1.
  EXPECT_EQ(layers.SetSpriteImage({5}, "HANA.YMG", SpriteDepth::kKeep), 1);
  EXPECT_EQ(layers.SetSpriteImage({3, 0, 1}, "HANA.YMG", SpriteDepth::kKeep), 1);
  EXPECT_EQ(layers.SetSpriteImage({0}, "GONE.YMG", SpriteDepth::kKeep), 2);
  EXPECT_EQ(layers.SetSpriteImage({0}, "", SpriteDepth::kKeep), -1);
  EXPECT_EQ(layers.PlaceSpriteAtPreset({0}, 0, false), 2);
  EXPECT_EQ(layers.MoveSprite({-1}, 0, 0), 1);
  put({0}, "HANA.YMG");
  const Sprite& sprite = *layers.sprite({0}).entry->sprite;
  // The middle of the person stands at 320, 640 or 960 and the feet at 720; outside puts it just
  // past the bottom, left or right edge. Place -1 keeps the last one, so its row depends on the
  // row before, which used 2.
  const struct {
    int place;
    bool outside;
    Rect rect;
  } cases[] = {{0, false, {620, 640, 660, 720}}, {1, false, {300, 640, 340, 720}}, {2, false, {940, 640, 980, 720}},
               {0, true, {620, 720, 660, 800}},  {1, true, {-40, 640, 0, 720}},    {2, true, {1280, 640, 1320, 720}},
               {-1, false, {940, 640, 980, 720}}};
  for (const auto& each : cases) {
    EXPECT_EQ(layers.PlaceSpriteAtPreset({0}, each.place, each.outside), 0);
    EXPECT_EQ(sprite.GetDestRect(), each.rect) << each.place << each.outside;
  }
  EXPECT_EQ(layers.MoveSprite({0}, 7, 8), 0);
  EXPECT_EQ(sprite.GetX(), 7);
  EXPECT_EQ(layers.SetSpriteImage({0}, "", SpriteDepth::kKeep), 0);
  EXPECT_EQ(record({0}).characterIndex, -1);
  EXPECT_EQ(pixel(20, 40), 0u);
}

// As a loaded game gives them back.
TEST_F(SceneLayersTest, RecordsMayNameTheirOwnPictures) {
  drawRoom("ROOM.BMP", 0x204060);
  drawPerson("HANA.YMG", 0xFF0000);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  // The shift makes the background count as changed; otherwise the same name would load nothing.
  // The name handed in next lies in the very record that loading rewrites, so it must outlast
  // that. The inverted sprite below serves the same purpose.
  layers.SetBackgroundPosition(9, 0, 0);
  EXPECT_EQ(layers.SetBackgroundImage(layers.record(0).imageName.view(), 0), 0);
  EXPECT_EQ(pixel(5, 5), 0x204060u);
  put({0}, "HANA.YMG");
  layers.ApplySpriteFilter({0}, 3, false, false);
  EXPECT_EQ(layers.SetSpriteImage({0}, record({0}).imageName.view(), SpriteDepth::kKeep), 0);
  EXPECT_EQ(pixel(640, 700), 0xFF0000u);
}

TEST_F(SceneLayersTest, TheLowestDepthStandsInFront) {
  const uint32_t colors[] = {0xFF0000, 0x00FF00, 0x0000FF};
  for (int i = 0; i < 3; ++i) {
    const std::string name = "P" + std::to_string(i) + ".YMG";
    drawPerson(name, colors[i]);
    put({i}, name);
  }
  EXPECT_EQ(pixel(640, 700), colors[0]);
  EXPECT_EQ(layers.SpriteToLowestDepth({2}, true), 0);
  EXPECT_EQ(pixel(640, 700), colors[2]);
  EXPECT_EQ(layers.SpriteToHighestDepth({2}, true), 0);
  EXPECT_EQ(pixel(640, 700), colors[0]);
  // Depths lie 100 apart. Whoever is sent to the back takes the last one, 20400, and those who
  // were behind each move up by 100, the empty place included.
  EXPECT_EQ(record({2}).depth, 20400);
  EXPECT_EQ(record({4}).depth, 20300);  // the free place behind it made room
  EXPECT_EQ(layers.SpriteToLowestDepth({4}, true), 2);
  drawPerson("P3.YMG", 0x123456);
  layers.SetSpriteImage({2}, "P3.YMG", SpriteDepth::kLowest);
  EXPECT_EQ(pixel(640, 700), 0x123456u);
  put({0, 0, 1}, "P1.YMG");  // group 1 stands before them all
  EXPECT_EQ(pixel(640, 700), colors[1]);
}

// --- Pages.

TEST_F(SceneLayersTest, PagesSharePicturesUntilOneChangesThem) {
  drawRoom("ROOM.BMP", 0x204060);
  drawPerson("HANA.YMG", 0x808080);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  layers.SetBackgroundViewRect(10, 10, 640, 360, 0);
  put({0}, "HANA.YMG", 2);
  layers.sprite({0}).entry->sprite->SetOpacity(128);
  layers.ResetSceneLayers();
  // Both pages hold the same surface and not a copy, so a filter must give its own page a separate
  // picture before it changes a pixel.
  EXPECT_EQ(layers.background(0).image, layers.background(1).image);
  EXPECT_EQ(layers.sprite({0, 1}).entry->image, layers.sprite({0}).entry->image);
  EXPECT_EQ(layers.record(1).view.part.right, 650);
  for (const Point at : {Point{5, 5}, Point{960, 700}}) EXPECT_EQ(pixelOf(1, at.x, at.y), pixelOf(0, at.x, at.y));

  const uint32_t before = pixelOf(0, 960, 700);
  EXPECT_EQ(layers.ApplyBackgroundFilter(3, false, false, false, 1), 0);
  EXPECT_EQ(layers.ApplySpriteFilter({0, 1}, 3, false, false), 0);
  EXPECT_EQ(pixelOf(0, 5, 5), 0x204060u);
  EXPECT_EQ(pixelOf(1, 5, 5), 0xDFBF9Fu);
  EXPECT_EQ(pixelOf(0, 960, 700), before);  // half transparent, as it was
  EXPECT_EQ(layers.ApplySpriteFilter({0, 0}, 3, false, false), 0);
  EXPECT_EQ(layers.BlurSprite({0}, 0), 0);
  // Level 0 is recorded as 1, so a blur of the lowest level still differs from no blur.
  EXPECT_EQ(record({0}).blurLevel, 1);
  EXPECT_EQ(layers.BlurSprite({0}, 3), 2);

  // The prepared page may go, and the shown one keeps its picture.
  layers.ResetSceneLayers();
  layers.ClearLayerPage(1, -1);
  layers.SetBackgroundColor(0, 1);
  EXPECT_EQ(pixelOf(0, 5, 5), 0x204060u);
  EXPECT_EQ(pixelOf(1, 960, 700), 0u);
}

TEST_F(SceneLayersTest, ScreenEffectsFollowThePages) {
  // Effects hold page numbers, which must follow the pages when these change places; the 9 in the
  // second field is no page and stays. Which values count depends on the kind. In kind 10 the
  // first goes from 1 to 2 and back while 0 stays, and the second flips between 0 and 1.
  const struct {
    ScreenEffectRecord before, after;
  } cases[] = {{{0, 1, {1, 2, 3, 4, 5}}, {0, 1, {1, 2, 3, 4, 5}}},
               {{1, 9, {1, 0}}, {1, 9, {0, 1}}},
               {{2, 0, {1, 2, 3}}, {2, 1, {1, 2, 3}}},
               {{3, 9, {1, 2, 3, 1, 0}}, {3, 9, {1, 2, 3, 0, 1}}},
               {{8, 1, {1, 2, 3, 4}}, {8, 0, {1, 2, 3, 4}}},
               {{9, 9, {1, 0, 2, 7}}, {9, 9, {0, 1, 2, 7}}},
               {{9, 9, {1, 0, 1, 7}}, {9, 9, {1, 0, 0, 7}}},
               {{10, 9, {0, 1}}, {10, 9, {0, 0}}},
               {{10, 9, {1, 0}}, {10, 9, {2, 1}}},
               {{10, 9, {2, 0}}, {10, 9, {1, 1}}},
               {{14, 9, {1, 0}}, {14, 9, {0, 1}}}};
  for (const auto& each : cases) {
    ScreenEffectRecord& effect = scene->state.run.screenEffects[1];
    effect = each.before;
    layers.SwapBackgroundPages();
    // Whole records are compared, so a value that should have stayed is caught as well.
    EXPECT_EQ(std::memcmp(&effect, &each.after, sizeof(effect)), 0) << each.before.kind;
    effect = {};
  }
}

}  // namespace
}  // namespace vn
