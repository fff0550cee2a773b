// Images and canvases as scripts make and use them by handle.
#include <gtest/gtest.h>

#include "display/pictures.h"
#include "objects/compositor/stage_canvas.h"
#include "objects/text/glyph_font.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

// Tests run scripts on the shared `game` and read one number back. Several scripts append a
// decimal digit to retNvsExp for each check, 1 if it held and 0 if not, so the place of a 0 names
// the failed check: with nine checks, 110111111 means the third. Where handles alone prove too
// little, the test then looks at pixels itself.
struct ImageCommands : testing::Test {
  // What the screen shows of its left top pixel after this time.
  uint32_t shownAfter(uint32_t milliseconds) {
    // The wait comes before the picture is made, so a running transition is seen as it stands
    // after that time. The mask clears the top byte, hence 0xFFFFFFFF can be no colour and means
    // that there is no screen image.
    sleepFor(milliseconds);
    FrameSource* screen = game.display.GetScreenImage();
    return screen ? screen->PresentChanges(false).pixels[0] & 0xFFFFFF : 0xFFFFFFFF;
  }
  GameFixture game;
};

TEST_F(ImageCommands, ImagesLiveByTheirHandles) {
  game.make("readme.txt", "");
  DibSurface picture;
  picture.Create(6, 4, 32, kPlainSurface);
  picture.FillArgb(0xFF112233);
  // The script loads the picture by this name, so it has to be stored before the run.
  ASSERT_EQ(picture.SaveImage(game.images, "some.bmp", 0), 0);
  // DestroyObject clears the variable it is given, but `old` keeps the number of the dead object.
  // That separates two failures: a handle of 0 gives 1, a stale one gives 2. A stale handle also
  // has width 0 and cannot be filled (-1). Creating from bad sizes, an unsupported depth of 24 or
  // an unknown file gives handle 0, which is why scripts can test the result directly.
  EXPECT_EQ(game.run(R"(
    local image
    local twin
    local old
    image = CreateSurfaceFromImage("some.bmp", 0)
    retNvsExp = GetWidth(image) == 6 and GetHeight(image) == 4
    twin = CreateSurfaceLike(image, 0)
    retNvsExp = retNvsExp * 10 + (GetWidth(twin) == 6 and twin != image and FillObject(twin, 1, 2, 3) == 0)
    retNvsExp = retNvsExp * 10 + (SetColorKeyRGB(image, 255, 0, 255) == 0 and ClearColorKey(image) == 0)
    old = image
    retNvsExp = retNvsExp * 10 + (DestroyObject(&image) == 0 and image == 0 and DestroyObject(&image) == 1)
    retNvsExp = retNvsExp * 10 + (DestroyObject(&old) == 2 and GetWidth(old) == 0 and FillObject(old, 1, 2, 3) == -1)
    retNvsExp = retNvsExp * 10 + (CreateSurfaceFromImage("missing.bmp", 0) == 0 and CreateSurface(-5, 9, 32, 0) == 0)
    retNvsExp = retNvsExp * 10 + (CreateSurface(1000000, 1000000, 32, 0) == 0 and CreateSurface(9, 9, 24, 0) == 0)
    image = LoadSurfaceImage("some.bmp")
    retNvsExp = retNvsExp * 10 + (GetHeight(image) == 4 and FillObject(image, 9, 9, 9) == 0)
    retNvsExp = retNvsExp * 10 + (CreateSurfaceLike(image, 0) == 0 and CreateSurfaceImage(0, 5) == 0)
  )"),
            111111111);
}

TEST_F(ImageCommands, ObjectsGoByTheirOwner) {
  // SetObjectOwner returns the former owner and marks what is created afterwards: `mine` belongs
  // to 0 and `yours` to 7. The call with (7, 0) leaves `yours` alive, the one with (0, 3) destroys
  // it and spares `mine`, and DestroyAllObjects takes that one too.
  EXPECT_EQ(game.run(R"(
    local mine
    local yours
    mine = CreateSurface(5, 5, 8, 0)
    retNvsExp = SetObjectOwner(7) == 0
    yours = CreateSurface(5, 5, 8, 0)
    retNvsExp = retNvsExp * 10 + (SetObjectOwner(0) == 7)
    DestroyObjectsByOwner(7, 0)
    retNvsExp = retNvsExp * 10 + (GetWidth(yours) == 5)
    DestroyObjectsByOwner(0, 3)
    retNvsExp = retNvsExp * 10 + (GetWidth(yours) == 0 and GetWidth(mine) == 5)
    DestroyAllObjects()
    retNvsExp = retNvsExp * 10 + (GetWidth(mine) == 0)
  )"),
            11111);
}

TEST_F(ImageCommands, TextsBecomeImages) {
  // The default font is set from a raw pointer, so `font` must live as long as scripts still draw
  // with it.
  auto font = std::make_unique<GlyphFont>(game.fonts.platform);
  font->SetFont(20, false, false, sjis("ＭＳ ゴシック"));
  game.fonts.defaultFont = font.get();
  // Two full-width letters of height 20 make an image 40 wide. Empty text makes none and gives
  // handle 0.
  EXPECT_EQ(game.run(R"(
    retNvsExp = GetWidth(CreateSurfaceFromText("山山", 0, 0)) == 40 and GetWidth(CreateTextImage("山山", 0)) == 40
    retNvsExp = retNvsExp * 10 + (CreateSurfaceFromText("", 0, 0) == 0 and CreateTextImage("", 0) == 0)
  )"),
            11);
}

TEST_F(ImageCommands, AScreenFadesToItsNextPage) {
  // The order matters, since the refusals depend on what is paired so far. Unpaired, a transition
  // gives 2; a page of another size (9 instead of 8) is refused with 1, and no page with -1. Once
  // paired, an unknown kind gives -2 and a canvas made by CreateCanvas gives -1, before the one
  // that really starts.
  EXPECT_EQ(game.run(R"(
    local screen
    local page
    screen = CreateOverlayCanvas(8, 8, 32, 2)
    page = CreateCanvas(8, 8, 32, 1)
    SetScreenImage(screen)
    retNvsExp = GetScreenImage() == screen and GetPairedCanvasObject(screen) == 0
    retNvsExp = retNvsExp * 10 + (PairCanvas(screen, CreateCanvas(9, 8, 32, 1)) == 1 and PairCanvas(screen, 0) == -1)
    retNvsExp = retNvsExp * 10 + (StartCanvasTransition(screen, "cross", 1, 1, 1000) == 2)
    retNvsExp = retNvsExp * 10 + (PairCanvas(screen, page) == 0 and GetPairedCanvasObject(screen) == page)
    retNvsExp = retNvsExp * 10 + (StartCanvasTransition(screen, "none", 1, 1, 1000) == -2)
    retNvsExp = retNvsExp * 10 + (StartCanvasTransition(page, "cross", 1, 1, 1000) == -1)
    retNvsExp = retNvsExp * 10 + (StartCanvasTransition(screen, "cross", 1, 1, 1000) == 0)
    retNvsExp = retNvsExp * 10 + (IsCanvasTransitionRunning(screen) and GetWidth(GetCanvasSnapshot(screen)) == 8)
  )"),
            11111111);
  // The cast to a reference throws if the screen image is of another kind, which ends the test
  // there. The next canvas is the `page` that the script has paired.
  auto& screen = dynamic_cast<StageCanvas&>(*game.display.GetScreenImage());
  StageCanvas& page = *screen.GetNextCanvas();
  screen.GetStage()->SetBackgroundColorValue(0xFF0000, true);
  page.GetStage()->SetBackgroundColorValue(0x0000FF, true);
  EXPECT_EQ(shownAfter(0), 0xFF0000u);
  // Half of the 1000 ms have passed. Red has come down to 0x80 (128) and blue up to 0x7E (126),
  // together 254 and not 255, so this also pins how the mix is rounded.
  EXPECT_EQ(shownAfter(500), 0x80007Eu);
  // 500 + 600 ms lie past the end. The next look, with no time passed, must still be blue: a
  // finished transition may not fall back to the old picture.
  EXPECT_EQ(shownAfter(600), 0x0000FFu);
  EXPECT_EQ(shownAfter(0), 0x0000FFu);
  EXPECT_FALSE(screen.IsTransitionRunning());
  // From here on `screen` and `page` refer to destroyed objects and must not be used.
  game.game->screen.DestroyAll();  // also what is on the screen
  EXPECT_EQ(shownAfter(0), 0xFFFFFFFF);
}

TEST_F(ImageCommands, PicturesComeByPatternsAndWipes) {
  // The width of 32 is also the row length with which the back surface is indexed below. Change
  // both together.
  game.display.screenSize = {32, 8};
  // The last line multiplies the result of the checks by the handle of `to`, so a failed check
  // turns the handle into 0 and the lookup after the run finds nothing. StopWipe and
  // RemoveTasksByTag come before a wipe has drawn, so neither of those wipes may leave a trace in
  // `to`.
  const int32_t handle = game.run(R"(
    local to
    local from
    local wipe
    to = CreateSurface(32, 8, 32, 0)
    from = CreateSurface(32, 8, 32, 0)
    FillObject(from, 0, 0, 1)
    retNvsExp = DrawPatternFrame(12, to, from, 64, 0, 0, 0) == 0 and DrawPatternFrame(12, to, 0, 64, 0, 0, 0) == -1
    wipe = StartWipe(11, 100, to, 0, 16, 0, 9, 8, 1, 0, 0, 2)
    retNvsExp = retNvsExp and IsWipeRunning(wipe) and FinishWipe(wipe) == 0 and IsWipeRunning(wipe) == 0
    wipe = StartWipe(3, 100, to, from, 65535)
    retNvsExp = retNvsExp and StopWipe(wipe) == 0 and IsWipeRunning(wipe) == 0 and StartWipe(3, 100, to, 0, 65535) == 0
    wipe = StartWipe(3, 100, to, from, 65535)
    RemoveTasksByTag(11000)
    retNvsExp = retNvsExp and IsWipeRunning(wipe) == 0
    from = CreateSurfaceImage(32, 8)
    FillObject(from, 0, 0, 3)
    retNvsExp = retNvsExp and DrawPatternFrame(12, 0, from, 64, 0, 0, 0) == 0
    retNvsExp = retNvsExp * to
  )");
  const auto* to = game.world->handles.find<DibSurface>(static_cast<Handle>(handle));
  ASSERT_TRUE(to);
  const int32_t places[] = {0, 7, 8, 15, 16, 24, 25};
  // `seen` is for `to`: the pattern at 64 has brought colour 1 to columns 0 and 7 but not 8, and
  // the finished wipe has filled 9 columns from 16 on, thus 16 to 24, with colour 2. `shown` is
  // for the screen, the target when the destination is 0, where the pattern alone has drawn, in
  // colour 3.
  const uint32_t seen[] = {1, 1, 0, 0, 2, 2, 0}, shown[] = {3, 3, 0, 0, 0, 0, 0};
  const auto* screen = reinterpret_cast<const uint32_t*>(game.display.GetBackSurface()->pixels());
  for (size_t i = 0; i < std::size(places); ++i) {
    EXPECT_EQ(to->GetPixel(places[i], 5), seen[i]) << places[i];
    EXPECT_EQ(screen[5 * 32 + places[i]], shown[i]) << places[i];
  }
}

// Each turn does something to two of six objects, some of which are gone or of the wrong kind.
TEST_F(ImageCommands, ObjectsMayGoAtAnyTime) {
  auto font = std::make_unique<GlyphFont>(game.fonts.platform);
  font->SetFont(14, false, false, sjis("ＭＳ ゴシック"));
  game.fonts.defaultFont = font.get();
  // A slot whose object has width 0 is empty or stale and gets a new object; otherwise something
  // is done to the object. `other` is not checked, so commands also meet dead handles, wrong kinds
  // and an object paired with itself. DestroyAllObjects leaves stale numbers in the slots on
  // purpose. Turns that match no branch yield a frame and count whether the screen is fading.
  const int32_t fading = game.run(R"(
    local objects[6]
    local turns = 0
    while turns < 20000 {
      local at = objects + Random(6) * 4
      local one = at[0]
      local other = objects[Random(6)]
      local what = Random(14)
      turns += 1
      if GetWidth(one) == 0 {
        if what < 5 {
          at[0] = CreateOverlayCanvas(30, 20, 32, 2)
        } else if what < 7 {
          at[0] = CreateCanvas(30, 20, 32, 1)
        } else if what == 7 {
          at[0] = CreateCanvasImage(30, 20, 32, Random(3))
        } else if what == 8 {
          at[0] = CreateSurface(30, 20, 8 + Random(2) * 24, Random(4))
        } else if what == 9 {
          at[0] = CreateSurfaceLike(other, Random(8))
        } else if what == 10 {
          at[0] = CreateTextImage("山", 0)
        } else {
          at[0] = GetCanvasSnapshot(other)
        }
      } else if what < 2 {
        DestroyObject(&at[0])
      } else if what == 2 {
        SetScreenImage(one)
      } else if what == 3 {
        PairCanvas(one, other)
        StartCanvasTransition(one, "cross", Random(3), Random(2), 1 + Random(200))
      } else if what == 4 {
        PairCanvas(one, other)
        StartCanvasTransition(one, "rule", Random(3), Random(2), 1 + Random(200), objects[Random(6)], 32)
      } else if what == 5 {
        SwapPairedPages(one, Random(4))
      } else if what == 6 {
        FillObject(one, Random(256), Random(256), Random(256))
      } else if what == 7 and Random(50) == 0 {
        DestroyAllObjects()
      } else if what == 8 {
        DrawPatternFrame(Random(88), one, other, Random(258), Random(30) - 9, 0, Random(3))
      } else if what == 9 {
        StartWipe(Random(22), Random(200), one, other, 65535)
      } else if what == 10 {
        PairCanvas(one, other)
        StartCanvasTransition(one, "ripple", Random(3), 1, 1 + Random(200), -1, 5, 32, "1.5", "-6", Random(99))
      } else {
        yield
        retNvsExp += IsCanvasTransitionRunning(GetScreenImage())
      }
    }
  )");
  // Surviving the turns is the main point. Without this count the test would also pass if hardly a
  // transition had ever started.
  EXPECT_GT(fading, 100);  // frames of a transition on the screen
}

// Also of what is drawn without a screen image.
TEST_F(ImageCommands, TellWhereThePictureLiesInTheWindow) {
  // One number carries three answers: whether there is an output rectangle of its own, its left
  // edge, and whether the picture is presented scaled.
  const char* const kAsk =
      "local left\nretNvsExp = GetOutputRect(&left, 0, 0, 0) * 1000 + left + IsScaledPresentation()";
  game.display.screenSize = {640, 480};
  game.platform->window().setPictureSize({640, 480});
  ASSERT_TRUE(game.platform->window().open({.title = {}, .client = {1280, 480}, .position = {}}));
  // A picture 640 wide in the middle of 1280 starts at (1280 - 640) / 2 = 320, so the answer is
  // 1000 + 320 + 1.
  EXPECT_EQ(game.run(kAsk), 1321);
  game.platform->window().setClientSize({640, 480});
  EXPECT_EQ(game.run(kAsk), 0);
}

}  // namespace
}  // namespace vn
