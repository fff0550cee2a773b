#include "objects/compositor/sprite.h"

#include <gtest/gtest.h>

#include "display/pictures.h"
#include "objects/compositor/color_rect_sprite.h"
#include "objects/compositor/draw_stage.h"
#include "objects/graphics.h"

namespace vn {
namespace {

class SpriteTest : public testing::Test {
 protected:
  SpriteTest() {
    image.Create(8, 4, 32, kWithRegion);
    image.FillArgb(0xFF204060);
    screen.Create(20, 20, 32, kPlainSurface);
  }
  uint32_t at(int32_t x, int32_t y) { return screen.GetPixel(x, y) & 0xFFFFFF; }

  ActiveGraphics graphics;
  DibSurface image, screen;
  Sprite sprite;
};

TEST_F(SpriteTest, TakesWhatLiesInsideAnImage) {
  DibSurface empty;
  const Rect part{6, 2, 30, 30}, outside{8, 0, 9, 9};
  EXPECT_EQ(sprite.Draw(&screen, nullptr), 1);
  EXPECT_EQ(sprite.ReplaceImage(&image), 1);
  EXPECT_EQ(sprite.SetImage(&empty, nullptr, 0, 0), 1);
  EXPECT_EQ(sprite.SetImage(&image, &part, 3, 4), 0);
  EXPECT_EQ(sprite.GetDestRect(), (Rect{3, 4, 5, 6}));
  EXPECT_EQ(sprite.SetSourceRect(&outside), 2);
  EXPECT_EQ(sprite.Width(), 2);
  EXPECT_EQ(sprite.SetImage(&image, &outside, 0, 0), 3);
  EXPECT_EQ(sprite.image(), nullptr);
  SetActiveGraphicsLibrary(nullptr);
  EXPECT_EQ(sprite.SetImage(&image, nullptr, 0, 0), 2);
}

TEST_F(SpriteTest, ChangesOnlyWhenSomethingIsNew) {
  sprite.SetImage(&image, nullptr, 1, 1);
  sprite.SetDirty(false);
  EXPECT_FALSE(sprite.SetPosition(1, 1));
  EXPECT_FALSE(sprite.MoveBy(0, 0));
  EXPECT_FALSE(sprite.SetZoomSize(0, 0));
  EXPECT_FALSE(sprite.SetAnchor(4, 0, 0));
  EXPECT_FALSE(sprite.SetRotation(0, 1));
  EXPECT_FALSE(sprite.SetRotation(0, 0));  // nothing to see
  EXPECT_FALSE(sprite.SetDrawMode(0x04));
  EXPECT_FALSE(sprite.SetDrawMode(0x20));
  EXPECT_EQ(sprite.SetBlendMethod(32), 1);
  EXPECT_EQ(sprite.SetSourceRect(nullptr), 0);
  EXPECT_EQ(sprite.GetBlendMethod(), 0);

  sprite.SetDirty(false);
  EXPECT_TRUE(sprite.SetDrawMode(0x13));
  EXPECT_TRUE(sprite.SetZoomSize(0, 12));
  EXPECT_EQ(sprite.GetDestRect(), (Rect{1, 1, 9, 13}));
  EXPECT_TRUE(sprite.SetZoomSize(0, 0));
  EXPECT_TRUE(sprite.SetRotation(128, 1));
  EXPECT_TRUE(sprite.SetRotation(512, 1));
  EXPECT_FALSE(sprite.rotated());
  EXPECT_EQ(sprite.GetDestRect(), (Rect{1, 1, 9, 5}));
  EXPECT_TRUE(sprite.IsDirty());
}

TEST_F(SpriteTest, ShrinksToNothingAndGrowsOutOfIt) {
  image.FillArgb(0xFFFF0000);
  sprite.SetImage(&image, nullptr, 6, 8);
  for (const int32_t angle : {0, 64}) {
    EXPECT_TRUE(sprite.SetRotation(angle, Sprite::kVanished));
    EXPECT_EQ(sprite.Draw(&screen, nullptr), 0);
    EXPECT_EQ(at(10, 10), 0u);
  }
  EXPECT_TRUE(sprite.SetRotation(0, 1));
  EXPECT_EQ(sprite.Draw(&screen, nullptr), 0);
  EXPECT_EQ(at(10, 10), 0xFF0000u);
}

TEST_F(SpriteTest, TurnsAboutItsAnchor) {
  const Rect left{0, 0, 4, 4};
  image.FillArgb(0xFFFF0000, &left);
  sprite.SetImage(&image, nullptr, 6, 8);
  ASSERT_TRUE(sprite.SetRotation(128, 1));  // a quarter, counter-clockwise: the left side comes to the bottom
  EXPECT_EQ(sprite.GetDestRect(), (Rect{8, 7, 12, 15}));
  sprite.Draw(&screen, nullptr);
  EXPECT_EQ(at(9, 12), 0xFF0000u);
  EXPECT_EQ(at(9, 7), 0x204060u);
  ASSERT_TRUE(sprite.SetAnchor(0, 0, 0));  // the corner stays where it is, within a pixel
  EXPECT_EQ(sprite.GetDestRect(), (Rect{6, 1, 10, 9}));
  EXPECT_EQ(sprite.SetSourceRect(&left), 0);
  EXPECT_EQ(sprite.angle(), 128);
  EXPECT_EQ(sprite.GetDestRect().width(), 4);
}

TEST_F(SpriteTest, MakingRoomLeavesItPlain) {
  DrawStage stage;
  stage.SetTarget(&screen, false);
  sprite.SetImage(&image, nullptr, 6, 8);
  stage.mainList.Insert(&sprite, 0, 0);
  for (const bool turned : {true, false}) {
    for (const bool toTurn : {true, false}) {
      turned ? sprite.SetRotation(64, 2) : sprite.SetZoomSize(2, 12);
      stage.Compose();
      EXPECT_EQ(toTurn ? sprite.ResetTransform(2) : sprite.CreateWorkSurface(20, 20), 0);
      EXPECT_EQ(sprite.GetDestRect(), (Rect{6, 8, 14, 12}));
      stage.Compose();
      for (int32_t i = 0; i < 400; ++i) {
        const Point place{i % 20, i / 20};
        ASSERT_EQ(at(place.x, place.y), sprite.GetDestRect().contains(place) ? 0x204060u : 0u) << turned << toTurn;
      }
    }
  }
}

// However it is blended, a turned picture shows nothing beside itself: on the screen, its box has corners.
TEST_F(SpriteTest, TurnsWithoutABox) {
  const bool alphas[] = {false, true};
  for (const bool alpha : alphas) {
    image.FillArgb(alpha ? 0xFF204060 : 0x00204060);
    image.setHasAlpha(alpha);
    for (uint8_t method = 0; method <= 31; ++method) {
      screen.FillArgb(0xFF808080);
      sprite.SetImage(&image, nullptr, 6, 8);
      sprite.SetRotation(64, 1);
      sprite.SetBlendMethod(method);
      sprite.Draw(&screen, nullptr);
      const Rect box = sprite.GetDestRect();
      EXPECT_EQ(at(box.left, box.top), 0x808080u) << int{method};
      EXPECT_EQ(at(box.right - 1, box.bottom - 1), 0x808080u) << int{method};
      const bool copies = method <= 1 || method == 15;
      if (copies) {
        EXPECT_EQ(at((box.left + box.right) / 2, (box.top + box.bottom) / 2), 0x204060u) << int{method};
      }
    }
  }
}

TEST_F(SpriteTest, BlendsByMethodAndKey) {
  struct Case {
    int bits;
    bool keyed;
    uint8_t method, opacity;
    int result;
    uint32_t pixel;  // 0x204060 over 0x808080
  };
  const Case cases[] = {
      {32, false, 0, 255, 0, 0x204060}, {32, false, 4, 255, 0, 0xA0C0E0}, {32, false, 5, 255, 0, 0x604020},
      {32, true, 0, 255, 0, 0x204060},  {32, true, 0, 0, 0, 0x808080},    {32, true, 2, 255, 0, 0x204060},
      {32, true, 4, 255, 0, 0xA0C0E0},  {32, true, 5, 255, 0, 0x604020},  {32, true, 1, 255, 2, 0x808080},
      {32, true, 31, 255, 2, 0x808080}, {8, false, 5, 9, 0, 0x204060},  // a palette takes no notice of either
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(testing::Message() << each.bits << " bits, method " << int{each.method} << ", key " << each.keyed);
    DibSurface source;
    source.Create(4, 4, each.bits, kPlainSurface);
    const uint32_t color = 0x204060;
    if (each.bits == 8) source.SetPalette(&color, 1, 0);
    if (each.bits == 32) source.FillArgb(0xFF000000 | color);
    if (each.keyed) source.SetColorKeyRGB(255, 0, 255);
    screen.FillArgb(0x808080);
    sprite.SetImage(&source, nullptr, 5, 5);
    sprite.SetBlendMethod(each.method);
    sprite.SetOpacity(each.opacity);
    EXPECT_EQ(sprite.Draw(&screen, nullptr), each.result);
    EXPECT_EQ(at(6, 6), each.pixel);
  }
}

TEST_F(SpriteTest, TellsWhereItWasDrawn) {
  Rect drawn;
  sprite.SetImage(&image, nullptr, 16, -2);
  EXPECT_EQ(sprite.Draw(&screen, &drawn), 0);
  EXPECT_EQ(drawn, (Rect{16, 0, 20, 2}));
  sprite.SetPosition(30, 30);
  EXPECT_EQ(sprite.Draw(&screen, &drawn), 3);
  image.SetColorKeyRGB(1, 2, 3);
  EXPECT_EQ(sprite.Draw(&screen, &drawn), 0);
  EXPECT_EQ(drawn.left, -1);
}

TEST_F(SpriteTest, IsHitWhereItCanBeSeen) {
  const Rect hole{4, 0, 8, 4};
  image.FillArgb(0, &hole);
  sprite.SetImage(&image, nullptr, 10, 10);
  EXPECT_TRUE(sprite.HitTest(15, 11, false));
  EXPECT_FALSE(sprite.HitTest(15, 11, true));
  EXPECT_TRUE(sprite.HitTest(13, 11, true));
  EXPECT_FALSE(sprite.HitTest(18, 11, false));
  sprite.SetSourceRect(&hole);  // one frame of a strip
  EXPECT_FALSE(sprite.HitTest(11, 11, true));
  sprite.SetSourceOffset(-4, 0);
  EXPECT_TRUE(sprite.HitTest(11, 11, true));

  ColorRectSprite panel;
  panel.Setup(5, 5, 0xFF000000, 13, 13);
  EXPECT_TRUE(sprite.Intersects(&panel));
  panel.MoveBy(1, 0);
  EXPECT_FALSE(sprite.Intersects(&panel));
}

TEST_F(SpriteTest, CarriesChangesOfItsImageToTheStage) {
  DrawStage stage;
  stage.SetTarget(&screen, false);
  const Rect part{2, 0, 8, 4};
  sprite.SetImage(&image, &part, 10, 10);
  EXPECT_FALSE(sprite.SyncImageChanges(true));  // on no stage
  stage.mainList.Insert(&sprite, 0, 0);
  stage.Compose();
  image.region()->Clear();
  image.FillArgbXYWH(0, 1, 4, 2, 0xFFFFFFFF);
  EXPECT_EQ(stage.Compose(), -1);
  EXPECT_TRUE(sprite.SyncImageChanges(true));
  DirtyRegion drawn;
  EXPECT_EQ(stage.Compose(&drawn), 0);
  EXPECT_EQ(drawn.bounds(), (Rect{10, 11, 12, 13}));
  EXPECT_TRUE(image.region()->empty());
}

// Of a picture that is many times larger than the screen only the seen part is made, with the same pixels.
TEST_F(SpriteTest, GrowsAsFarAsAsked) {
  for (int32_t i = 0; i < image.GetWidth() * image.GetHeight(); ++i)
    image.SetPixel(i % image.GetWidth(), i / image.GetWidth(), 0xFF000000 + 0x010203u * i);
  const int32_t width = image.GetWidth(), height = image.GetHeight();
  constexpr int32_t kScale = 1024;
  DrawStage stage;
  stage.SetTarget(&screen, false);
  stage.mainList.Insert(&sprite, 0, 0);
  for (const bool turned : {false, true}) {
    ASSERT_EQ(sprite.SetImage(&image, nullptr, 0, 0), 0);
    sprite.SetAnchor(0, 0, 0);
    EXPECT_TRUE(turned ? sprite.SetRotation(0, kScale) : sprite.SetZoomSize(width * kScale, height * kScale));
    EXPECT_EQ(sprite.GetDestRect(), (Rect{0, 0, width * kScale, height * kScale}));
    for (const Point corner : {Point{0, 0}, {1, 2}, {width - 1, height - 1}}) {
      // The pixel's upper left corner lies in the middle of the screen.
      sprite.SetPosition(10 - corner.x * kScale, 10 - corner.y * kScale);
      stage.Compose();
      EXPECT_EQ(at(15, 15), image.GetPixel(corner.x, corner.y) & 0xFFFFFF) << turned;
      if (corner.x > 0) {
        EXPECT_EQ(at(5, 15), image.GetPixel(corner.x - 1, corner.y) & 0xFFFFFF) << turned;
      }
      EXPECT_TRUE(sprite.HitTest(15, 15, true));
      EXPECT_LE(sprite.workSurface()->GetWidth(), screen.GetWidth());
    }
    sprite.SetPosition(100, 0);
    EXPECT_EQ(sprite.Draw(&screen, nullptr), 0);
    sprite.SetPosition(10 - width * kScale, 0);  // its last columns
    screen.FillArgb(0);
    EXPECT_EQ(sprite.Draw(&screen, nullptr), 0);
    EXPECT_EQ(at(5, 5), image.GetPixel(width - 1, 0) & 0xFFFFFF);
    EXPECT_EQ(at(12, 5), 0u);
  }
}

// Wholly or partly, whatever its size, and wherever it goes meanwhile.
TEST_F(SpriteTest, KeepsItsPictureWhenItIsMovedBesideTheImage) {
  for (int32_t x = 0; x < image.GetWidth(); ++x) {
    const Rect column = Rect::at(x, 0, 1, image.GetHeight());
    image.FillArgb(0xFF000040 + 0x1F0000u * x, &column);
  }
  const Rect left{0, 0, 4, 4};
  for (const int32_t scale : {2, 2048}) {  // the second one is many times larger than the screen
    for (const bool turned : {false, true}) {
      for (const int32_t beside : {-2, 6, 100}) {
        SCOPED_TRACE(testing::Message() << scale << turned << " to " << beside);
        sprite.SetImage(&image, &left, 0, 0);
        sprite.SetAnchor(0, 0, 0);
        ASSERT_TRUE(turned ? sprite.SetRotation(0, scale) : sprite.SetZoomSize(4 * scale, 4 * scale));
        sprite.SetSourceOffset(4, 0);
        sprite.Draw(&screen, nullptr);
        const uint32_t first = at(1, 1), second = 0x000040 + 0x1F0000u * 5;
        EXPECT_EQ(first, 0x000040 + 0x1F0000u * 4);
        sprite.SetSourceOffset(beside, 0);
        screen.FillArgb(0);
        EXPECT_EQ(sprite.Draw(&screen, nullptr), 0);
        EXPECT_EQ(at(1, 1), first);
        sprite.SetPosition(-scale, 0);
        EXPECT_EQ(sprite.Draw(&screen, nullptr), 0);
        EXPECT_EQ(at(1, 1), second);
        sprite.SetSourceOffset(0, 0);
        EXPECT_EQ(sprite.Draw(&screen, nullptr), 0);
        EXPECT_EQ(at(1, 1), 0x1F0040u);
      }
    }
  }
}

TEST_F(SpriteTest, CopiesStandAlone) {
  DrawStage stage;
  stage.SetTarget(&screen, false);
  stage.mainList.Insert(&sprite, 0, 0);
  Sprite other, twin;
  other.id = 5;
  EXPECT_EQ(sprite.CopyFrom(&other), 1);
  other.SetImage(&image, nullptr, 3, 3);
  other.SetRotation(100, 2);
  EXPECT_EQ(sprite.CopyFrom(&other), 0);
  EXPECT_EQ(sprite.list(), nullptr);
  EXPECT_FALSE(sprite.IsDirty());
  EXPECT_EQ(sprite.id, 5);
  EXPECT_NE(sprite.workSurface(), other.workSurface());
  EXPECT_TRUE(sprite.SetZoomSize(3, 3));

  twin.id = 7;
  EXPECT_EQ(twin.CopyShared(&other), 0);
  EXPECT_EQ(twin.id, 7);
  EXPECT_EQ(twin.workSurface(), other.workSurface());
  EXPECT_FALSE(twin.SetRotation(1, 1));
  EXPECT_EQ(twin.SetSourceRect(nullptr), 1);
  other.ReleaseWorkSurface();
  EXPECT_EQ(twin.Draw(&screen, nullptr), 0);
}

TEST_F(SpriteTest, AColourAddsByItsOpacity) {
  ColorRectSprite panel;
  panel.Setup(100, 3, 0x80C86400, 0, 0);
  EXPECT_EQ(panel.SetBlendMethod(4), 1);
  EXPECT_EQ(panel.SetBlendMethod(ColorRectSprite::kAdd), 0);
  EXPECT_TRUE(panel.SetZoomSize(10, 0));
  EXPECT_EQ(panel.GetDestRect(), (Rect{0, 0, 10, 3}));
  EXPECT_EQ(panel.Draw(&screen, nullptr), 0);
  EXPECT_EQ(at(9, 2), 0x643200u);
  EXPECT_EQ(at(10, 2), 0u);
  EXPECT_FALSE(panel.SetSize(-1, 5));
  panel.SetBlendMethod(ColorRectSprite::kNothing);
  EXPECT_EQ(panel.Draw(&screen, nullptr), 2);
}

}  // namespace
}  // namespace vn
