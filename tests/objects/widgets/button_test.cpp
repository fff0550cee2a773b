#include <gtest/gtest.h>

#include "objects/text/glyph_font.h"
#include "objects/widgets/control_fixture.h"
#include "platform/encoding.h"

namespace vn {
namespace {

constexpr int32_t kReturn = 28, kDown = 208;

using Buttons = ControlFixture;

TEST_F(Buttons, ShowsTheFrameOfItsState) {
  struct Case {
    SurfaceSprite::Frames frames;
    int32_t count;
    uint32_t seen[4];  // normal, hovered, pressed, disabled
  };
  const Case cases[] = {{{false, false}, 2, {1, 2, 2, 1}},
                        {{false, true}, 3, {1, 2, 3, 1}},
                        {{true, false}, 3, {1, 2, 2, 3}},
                        {{true, true}, 4, {1, 2, 3, 4}}};
  for (const Case& each : cases) {
    const auto image = strip(each.count);
    SurfaceSprite* button = factory.CreateImageRefSprite(image.get(), each.frames, {.x = 30, .y = 40}, 0);
    ASSERT_TRUE(button);
    EXPECT_EQ(button->GetWidth(), 20);
    for (uint8_t state = 0; state < 4; state++) {
      button->SetState(ButtonState{state});
      EXPECT_EQ(seen(49, 49), each.seen[state]) << each.count;
    }
    factory.DeleteAllObjects();
    EXPECT_EQ(seen(49, 49), 0u);
  }
}

TEST_F(Buttons, TellsWhatThePlayerDoesWithIt) {
  const auto image = strip(3);
  SurfaceSprite* button = factory.CreateImageRefSprite(image.get(), {false, true}, {.blendMethod = 0}, 0);
  int32_t activated = 0, hovered = 0, notHovered = 0;
  button->SetId(7);
  button->SetRequest({.text1 = "one",
                      .value2 = 2,
                      .activated = Out(&activated),
                      .hovered = Out(&hovered),
                      .notHovered = Out(&notHovered),
                      .activationSound = {"click", 5},
                      .hoverSound = {"", 6}});
  layer.AddChild(button);

  layer.move({5, 5}).frame();
  EXPECT_EQ(layer.heard(), "sound 6\n");
  EXPECT_TRUE(hovered && !notHovered);
  layer.press().frame();
  EXPECT_EQ(seen(5, 5), 3u);
  layer.move({100, 5}).frame();
  layer.release().frame();  // beside it
  EXPECT_EQ(layer.heard(), "sound -2\n");
  EXPECT_TRUE(!hovered && notHovered && !activated);

  // Shorter than a frame, and still one click.
  layer.move({5, 5}).press().release();
  for (int i = 0; i < 4; i++) layer.frame();
  EXPECT_EQ(layer.heard(), "sound 6\nid 7\nclicksound 0\nrequest  one 2\n");
  EXPECT_EQ(activated, 1);
  EXPECT_EQ(button->GetState(), ButtonState::kHover);

  button->SetEnabled(false);
  EXPECT_EQ(layer.heard(), "");
  EXPECT_TRUE(!hovered && notHovered);
  layer.move({6, 5}).press().frame();
  EXPECT_EQ(layer.heard(), "");
}

TEST_F(Buttons, AnswerKeysAsTheyAnswerThePointer) {
  const auto with = strip(3), without = strip(2);
  SurfaceSprite* pressed = factory.CreateImageRefSprite(with.get(), {false, true}, {}, 0);
  SurfaceSprite* flat = factory.CreateImageRefSprite(without.get(), {}, {.x = 100, .y = 60}, 0);
  pressed->SetId(1);
  flat->SetId(2);
  layer.AddChild(pressed);
  layer.AddChild(flat);

  layer.tap(kDown).frame();
  EXPECT_EQ(pressed->GetState(), ButtonState::kHover);
  layer.heard();
  layer.tap(kReturn).frame(99);
  layer.frame(1);
  EXPECT_EQ(pressed->GetState(), ButtonState::kPressed);
  EXPECT_EQ(layer.heard(), "");
  layer.frame();
  EXPECT_EQ(layer.heard(), "id 1\nsound -4\n");
  layer.tap(kDown).frame();
  EXPECT_EQ(pressed->GetState(), ButtonState::kNormal);
  layer.tap(kReturn).frame();
  EXPECT_EQ(layer.heard(), "sound -3\nid 2\nsound -4\n");

  // The pointer follows the focus, or makes way for it.
  layer.mode = FocusMode::kMovePointer;
  layer.SetFocus(pressed);
  EXPECT_EQ(pressed->GetState(), ButtonState::kNormal);
  layer.frame();
  EXPECT_EQ(layer.GetPointerPosition(), (Point{10, 5}));
  EXPECT_EQ(pressed->GetState(), ButtonState::kHover);
  layer.mode = FocusMode::kParkPointer;
  layer.SetFocus(flat);
  for (int i = 0; i < 2; i++) layer.frame();
  EXPECT_EQ(layer.GetPointerPosition(), (Point{639, 479}));
  EXPECT_EQ(pressed->GetState(), ButtonState::kNormal);
  EXPECT_EQ(flat->GetState(), ButtonState::kHover);
}

TEST_F(Buttons, GiveUpPointerAndFocusWhenHidden) {
  const auto image = strip(2);
  SurfaceSprite* button = factory.CreateImageRefSprite(image.get(), {}, {}, 0);
  layer.AddChild(button);
  layer.move({5, 5}).frame();
  button->Show(true);  // as some scripts do in every frame
  EXPECT_TRUE(layer.HoldsCapture(button));
  button->Show(false);
  EXPECT_FALSE(layer.HoldsCapture(button));
  button->Show(true);
  layer.SetFocus(button);
  button->Show(false);
  EXPECT_FALSE(layer.IsFocused(button));
  EXPECT_EQ(button->GetState(), ButtonState::kNormal);
}

TEST_F(Buttons, PaintTheirText) {
  GlyphFont font(game.platform->fonts());
  ASSERT_EQ(font.SetFont(20, false, false, sjis("ＭＳ ゴシック")), 0);
  SurfaceSprite* button = factory.CreateTextSprite(Rect::at(50, 60, 0, 0), true, "Load", &font, 0);
  ASSERT_TRUE(button);
  const Size size{button->GetWidth(), button->GetHeight()};
  EXPECT_EQ(size, (Size{48, 28}));
  EXPECT_EQ(seen(52, 62), 0xD4D0C8u);
  button->SetTag(3);
  EXPECT_EQ(button->SetText("Save"), 0);
  EXPECT_EQ(button->SetText({}), 1);
  EXPECT_EQ((Size{button->GetWidth(), button->GetHeight()}), size);
  EXPECT_EQ(button->GetTag(), 3);
  EXPECT_EQ(font.textColor, 0xFFFFFFu);
  // One that is too long stays in its frame: nothing of the disabled one is seen in the pressed one.
  const auto pressed = [&](bool disabledFrame) {
    const Rect bounds = Rect::at(0, 0, 60, 28), frame = bounds.moved(120, 0);
    SurfaceSprite* narrow = factory.CreateTextSprite(bounds, disabledFrame, "Load and save", &font, 0);
    std::vector<uint32_t> pixels;
    for (int32_t i = 0; i < 60 * 28; ++i) {
      pixels.push_back(narrow->picture()->GetPixel(static_cast<int32_t>(frame.left) + i % 60, i / 60));
    }
    return pixels;
  };
  EXPECT_EQ(pressed(true), pressed(false));
  // Bold letters need a little more room than their frame has: all three are there.
  font.SetBoldItalic(true, false);
  const SurfaceSprite* bold = factory.CreateTextSprite(Rect::at(0, 0, 60, 28), false, sjis("国国国"), &font, 0);
  EXPECT_GT(bold->picture()->GetPixel(28, 14) & 0xFF, 0xE0u) << "in the middle of the second one";

  font.SetBoldItalic(false, false);
  const SurfaceSprite* latin = factory.CreateTextSprite(Rect::at(0, 0, 36, 28), false, "Load", &font, 0);
  EXPECT_GT(latin->picture()->GetPixel(2, 14) & 0xFF, 0xF0u) << "the L is whole";
  EXPECT_EQ(factory.CreateTextSprite(Rect::at(0, 0, 0, 0), false, "a@b", &font, 0)->GetWidth(), 38);

  EXPECT_FALSE(factory.CreateTextSprite(Rect::at(0, 0, 7, 20), false, "", nullptr, 0));
  EXPECT_FALSE(factory.CreateTextSprite(Rect::at(0, 0, 1 << 30, 20), false, "", nullptr, 0));
  for (const int32_t side : {1, 2, 3, 5}) {
    EXPECT_TRUE(factory.CreateTextSprite(Rect::at(0, 0, side, side), true, "x", &font, 0));
  }
  const std::pair<uint32_t, uint8_t> opacities[] = {{0x80FFFFFF, 0x80}, {0xFFFFFFFF, 255}, {0x00FFFFFF, 255}};
  for (const auto& [color, opacity] : opacities) {
    factory.faceColor = color;
    EXPECT_EQ(factory.CreateTextSprite(Rect::at(0, 0, 9, 9), false, "", nullptr, 0)->GetOpacity(), opacity);
  }
}

// However little of the text has room.
TEST_F(Buttons, BeginWithAWholeLetter) {
  GlyphFont font(game.platform->fonts());
  font.SetFont(24, false, false, sjis("ＭＳ ゴシック"));
  font.textColor = 0;
  const auto firstLetter = [&](int32_t width) {  // its columns, from the first that is inked to the next that is not
    const DibSurface& picture =
        *factory.CreateTextSprite(Rect::at(0, 0, width, 32), false, sjis("国国国国国国国"), &font, 0)->picture();
    const auto inked = [&](int32_t x) {
      for (int32_t y = 4; y < 28; ++y)
        if ((picture.GetPixel(x, y) & 0xFF) < 0x80) return true;
      return false;
    };
    int32_t from = 2, to;
    while (!inked(from)) ++from;
    for (to = from; inked(to);) ++to;
    return to - from;
  };
  const int32_t whole = firstLetter(200);
  EXPECT_GT(whole, 18);
  constexpr int32_t kFew = 3;  // pixels below the frame, where the text nearly fits
  for (int32_t width = 30; width < 200; ++width) EXPECT_GE(firstLetter(width), whole - kFew) << width;
}

TEST_F(Buttons, KeepTheirPlaceWithAnotherPicture) {
  for (const char* name : {"A.BMP", "B.BMP"}) ASSERT_EQ(strip(*name - 'A' + 2)->SaveImage(host, name, 0), 0);
  SurfaceSprite* back = factory.CreateSurfaceSprite("A.BMP", {}, {.blendMethod = 0}, 5);
  SurfaceSprite* front = factory.CreateSurfaceSprite("A.BMP", {}, {.blendMethod = 0}, 5);
  ASSERT_TRUE(back && front);
  front->SetState(ButtonState::kHover);
  EXPECT_EQ(seen(5, 5), 2u);
  EXPECT_EQ(back->ReloadImage("B.BMP"), 0);
  EXPECT_EQ(back->GetWidth(), 30);
  EXPECT_EQ(seen(5, 5), 2u);
  EXPECT_EQ(back->ReloadImage("nothing.BMP"), 2);
  EXPECT_EQ(back->drawList(), nullptr);

  // The key may be the colour at a point; without a key all of the picture answers the pointer.
  EXPECT_TRUE(front->HitTest(5, 5) && front->rectHitTest);
  SurfaceSprite* keyed = factory.CreateSurfaceSprite("A.BMP", {}, {.blendMethod = 0, .keyX = 0, .keyY = 0}, 5);
  EXPECT_FALSE(keyed->HitTest(5, 5));
}

TEST_F(Buttons, ShowPicturesWithoutAlpha) {
  ASSERT_EQ(strip(2)->SaveImage(host, "A.BMP", 0), 0);
  SurfaceSprite* loaded = factory.CreateSurfaceSprite("A.BMP", {}, {}, 5);
  EXPECT_EQ(seen(5, 5), 1u);
  EXPECT_TRUE(loaded->HitTest(5, 5));
  factory.CreateSurfaceSprite("A.BMP", {}, {.x = 30, .keyX = 0, .keyY = 0}, 5);
  EXPECT_EQ(seen(35, 5), 0u);

  DibSurface lent;
  ASSERT_EQ(lent.LoadImage(host, "A.BMP", kPlainSurface), 0);
  SurfaceSprite* shown = factory.CreateImageRefSprite(&lent, {}, {.x = 60}, 5);
  EXPECT_EQ(seen(65, 5), 1u);
  EXPECT_TRUE(shown->HitTest(65, 5));
}

TEST_F(Buttons, TurnAPartOfAPictureIntoAChoice) {
  EXPECT_FALSE(factory.CreateHotSpot(Rect::at(100, 50, 0, 20), {-1, -1}, true, true));
  HotSpot* spot = factory.CreateHotSpot(Rect::at(100, 50, 40, 20), {-1, -1}, true, true);
  EXPECT_EQ(spot->centre, (Point{120, 60}));
  spot->SetId(3);
  layer.AddChild(spot);
  layer.move({139, 69}).press().release().frame();
  EXPECT_EQ(layer.heard(), "sound -3\nid 3\nsound -4\n");
  layer.move({140, 69}).press().frame();
  EXPECT_EQ(layer.heard(), "sound -2\n");
  layer.SetFocus(spot);
  layer.tap(kReturn).frame();
  EXPECT_EQ(layer.heard(), "sound -3\nid 3\nsound -4\n");
  spot->clickable = false;
  EXPECT_FALSE(spot->Activate());
}

TEST_F(Buttons, AreDeletedByTheirOwnersTag) {
  const auto image = strip(2);
  for (const int32_t tag : {1000, 7, 1000, 8}) {
    factory.tag = tag;
    factory.CreateImageRefSprite(image.get(), {}, {}, 0);
  }
  factory.DeleteObjectsByTag(1000, false);
  EXPECT_EQ(factory.size(), 2u);
  factory.DeleteObjectsByTag(8, true);
  EXPECT_EQ(factory.size(), 1u);
  SurfaceSprite other(host);
  EXPECT_EQ(factory.DeleteObject(&other), 2);
  EXPECT_EQ(factory.DeleteObject(nullptr), 1);

  factory.useSecondList = true;  // there is none
  EXPECT_FALSE(factory.CreateImageRefSprite(image.get(), {}, {}, 0));
  factory.useSecondList = false;
  auto gone = std::make_unique<DrawStage>();
  factory.SetStage(gone.get());
  gone.reset();
  EXPECT_FALSE(factory.CreateImageRefSprite(image.get(), {}, {}, 0));
  EXPECT_EQ(factory.size(), 1u);
}

}  // namespace
}  // namespace vn
