// A game without a screen image: its primitives are drawn only where something has changed, and the screen must look as
// if all of them had been drawn in every frame.
#include "app/screen_output.h"

#include <gtest/gtest.h>

#include "display/pictures.h"
#include "display/screen/display.h"
#include "display/screen/movie_surface.h"
#include "display/screen/surface_image.h"
#include "effects/patterns/pattern_transition_object.h"
#include "framework/frame_timing.h"
#include "objects/compositor/canvas_primitive.h"
#include "objects/compositor/color_rect_sprite.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

constexpr int32_t kWidth = 60, kHeight = 40;

// The order of the members matters: output is built from the display, the window and the timing,
// so it stands last and is destroyed first. The window is opened in the constructor's body, after
// output already exists.
struct ScreenOutputTest : testing::Test {
  ScreenOutputTest() {
    display.screenSize = {kWidth, kHeight};
    platform->window().open({.title = "", .client = display.screenSize});
  }

  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform({});
  Display display;
  FrameTiming timing;
  ScreenOutput output{display, platform->window(), timing};
};

// Makes random changes, then composes the frame twice: through output, which may leave out what
// has not changed, and by drawing all primitives into whole. Both have to agree in each byte. The
// dice start from a fixed seed, so a failing frame number comes up again in the next run.
TEST_F(ScreenOutputTest, LooksAsIfEverythingWereDrawnAnew) {
  Dice dice(7);
  std::unique_ptr<SurfaceImage> images[3];
  CanvasImage canvas;
  canvas.Create(30, 20, 32, kWithStage);
  ColorRectSprite spot;
  spot.Setup(5, 5, 0xFFFF8000, 3, 3);
  canvas.GetStage()->mainList.Insert(&spot, 0, 0);
  // Declared after the images, the canvas and the spot, so the primitives are destroyed before
  // what they show.
  std::vector<std::unique_ptr<BlitPrimitive>> members;

  constexpr int32_t kPatterns[] = {0, 30, 60};  // others throw their pieces anew in every frame
  PixelSurface whole;                           // drawn by the plain way
  whole.Create(kWidth, kHeight);
  // Four levels, 0, 80, 160 and 240, make 64 colours in all. So few let a colour key often match a
  // fill.
  const auto color = [&] { return static_cast<uint8_t>(dice.number(0, 3) * 80); };
  for (int frame = 0; frame < 5000; ++frame) {
    // A quarter of the frames get no change at all, which tests that the old picture is kept.
    for (int changes = dice.number(0, 3); changes > 0; --changes) {
      auto& image = images[dice.number(0, 2)];
      // A case whose condition fails falls through to the later ones. With no image, for example,
      // case 1 ends at the last branch and sets the progress of the chosen member if that is a
      // pattern, as case 13 does.
      const int what = dice.number(0, 13);
      BlitPrimitive* const member =
          members.empty() ? nullptr
                          : members[static_cast<size_t>(dice.number(0, static_cast<int>(members.size()) - 1))].get();
      if (what == 0) {
        image = std::make_unique<SurfaceImage>();
        image->Create(dice.number(1, 40), dice.number(1, 30));
      } else if (what == 1 && image) {
        image->Fill(color(), color(), color());
      } else if (what == 2 && image) {
        dice.chance(50) ? image->SetColorKeyRGB(color(), color(), color()) : image->ClearColorKey();
      } else if (what == 3 && members.size() < 8) {
        std::unique_ptr<BlitPrimitive> made;
        // Of the new primitives 40 in 100 show the canvas, 18 a pattern (30 of the remaining 60)
        // and 42 an image.
        if (dice.chance(40)) {
          made = std::make_unique<CanvasPrimitive>();
          made->Init(&canvas, nullptr, dice.number(-20, 50), dice.number(-20, 30));
        } else if (dice.chance(30)) {
          auto pattern = std::make_unique<PatternTransitionObject>();
          pattern->Init(dice.chance(50) ? images[0].get() : nullptr, images[1].get(), kPatterns[dice.number(0, 2)], 5,
                        5, dice.number(0, 256));
          made = std::move(pattern);
        } else {
          made = std::make_unique<SurfaceBlitPrimitive>();
          // The image may not exist yet, so Init() is also given null.
          made->Init(image.get(), nullptr, dice.number(-20, 50), dice.number(-20, 30));
        }
        // Five priorities for up to eight members, so some often share one and the order among
        // equals matters. The list keeps the bare pointer, which stays valid when made moves into
        // members.
        display.primitives.AddAfterEqual(made.get(), static_cast<uint32_t>(dice.number(0, 4)), 0);
        members.push_back(std::move(made));
      } else if (what == 4 && dice.chance(30)) {
        // The member is not taken out of display.primitives by hand first, so its destruction
        // alone has to do that. With no members the range is empty and nothing is erased.
        members.erase(members.begin(), members.begin() + (members.empty() ? 0 : 1));
      } else if (what == 5) {
        // Changes the canvas without touching the primitives that show it. At 30 across, the spot
        // lies wholly outside the canvas, which is 30 wide.
        spot.SetPosition(dice.number(-5, 30), dice.number(-5, 20));
      } else if (what == 6 && dice.chance(20)) {
        display.clearBeforeDrawing = !display.clearBeforeDrawing;
        display.backgroundColor = rgb(color(), color(), color());
      } else if (what == 7 && dice.chance(20)) {
        // Primitives that were given this image may still be in the list when it goes.
        image.reset();
      } else if (!member) {
        continue;
      } else if (what == 8) {
        member->SetPosition(dice.number(-30, 60), dice.number(-30, 40));
      } else if (what == 9) {
        member->SetSize(dice.number(0, 60), dice.number(0, 50));
      } else if (what == 10) {
        member->SetVisible(dice.chance(60));
      } else if (what == 11) {
        display.primitives.SetPriorityBeforeEqual(member, static_cast<uint32_t>(dice.number(0, 4)), false);
      } else if (what == 12) {
        // Left 9 with right 5 gives a part turned inside out, and a part may also reach beyond a
        // small image.
        const Rect part{dice.number(0, 9), dice.number(0, 9), dice.number(5, 40), dice.number(5, 30)};
        member->SetSourceRect(dice.number(-3, 9), dice.number(-3, 9), dice.chance(50) ? &part : nullptr);
      } else if (auto* pattern = dynamic_cast<PatternTransitionObject*>(member)) {
        pattern->SetProgress(dice.number(0, 256));
      }
    }
    // Shows the frame composed in the previous round, before the next one is composed.
    output.ShowDrawn();
    output.ComposeFrame();
    // Without clearing, whole keeps the earlier frames beneath the new one, just as the back
    // surface has to. The shifts split the colour: 0x50A0F0 becomes 0x50, 0xA0 and 0xF0.
    if (display.clearBeforeDrawing) {
      const uint32_t back = display.backgroundColor;
      whole.Fill(static_cast<uint8_t>(back >> 16), static_cast<uint8_t>(back >> 8), static_cast<uint8_t>(back));
    }
    display.primitives.DrawAll(whole, whole.bounds());
    PixelSurface& drawn = *display.GetBackSurface();
    ASSERT_EQ(std::memcmp(whole.pixels(), drawn.pixels(), size_t{kWidth} * kHeight * 4), 0) << frame;
    // Every sixteenth frame is shown at once, so that the window can be compared with the frame
    // just composed and not with the one before.
    if (frame % 16 == 0) {
      output.ShowDrawn();
      const auto* pixels = reinterpret_cast<const uint32_t*>(drawn.pixels());
      ASSERT_EQ(platform->window().shownPicture(), std::vector<uint32_t>(pixels, pixels + kWidth * kHeight)) << frame;
    }
  }
}

TEST_F(ScreenOutputTest, ShowsWhatIsWrittenIntoAMovie) {
  MovieSurface movie;
  EXPECT_EQ(movie.Create(0, 5), 1);
  ASSERT_EQ(movie.Create(8, 8), 0);
  SurfaceBlitPrimitive shown;
  ASSERT_EQ(shown.Init(&movie, nullptr, 10, 10), 0);
  display.primitives.AddAfterEqual(&shown, 0, 0);
  // Black comes last, so a picture that was not renewed would still be green and fail.
  for (const uint32_t color : {0x0000FFu, 0x00FF00u, 0u}) {
    {
      const ScopedHold hold(*movie.GetLock());
      // Writes straight into the surface. No method of the primitive is called, so output has to
      // find the change by itself.
      movie.GetSurface()->Fill(static_cast<uint8_t>(color >> 16), static_cast<uint8_t>(color >> 8),
                               static_cast<uint8_t>(color));
    }
    output.ComposeFrame();
    output.ShowDrawn();
    const auto picture = platform->window().shownPicture();
    // The movie covers 10 to 17 both ways, so (12, 12) lies inside it and (5, 5) outside. The mask
    // drops the top byte.
    EXPECT_EQ(picture[12 * kWidth + 12] & 0xFFFFFF, color);
    EXPECT_EQ(picture[5 * kWidth + 5] & 0xFFFFFF, 0u);
  }
  // The primitive still stands in the list, so the last frame is composed with a movie that has no
  // picture any more.
  movie.Release();
  output.ComposeFrame();
}

TEST_F(ScreenOutputTest, AMinimisedGameIsComposedWhenItComesBack) {
  SceneOverlayCanvas screen;
  screen.Create(kWidth, kHeight, 32, kWithStage);
  ColorRectSprite spot;
  spot.Setup(5, 5, 0xFFFF8000, 3, 3);
  screen.GetStage()->mainList.Insert(&spot, 0, 0);
  display.SetScreenImage(&screen);
  // With a screen image set, ComposeFrame() alone brings the picture to the window. ShowDrawn() is
  // not called in this test.
  output.ComposeFrame();
  const std::vector<uint32_t> before = platform->window().shownPicture();

  platform->put({.kind = WindowEvent::kMinimised});
  spot.SetPosition(20, 20);
  output.ComposeFrame();
  // While minimised the window keeps its old picture, yet the screen image itself is redrawn, as
  // the next check reads from its memory.
  EXPECT_EQ(platform->window().shownPicture(), before);
  EXPECT_EQ(*reinterpret_cast<uint32_t*>(screen.GetRowPointer(20) + 20 * 4) & 0xFFFFFF,
            0xFF8000u);  // as a game reads it

  // Nothing else changes after this, so the frame must bring up the move made while the window was
  // minimised.
  platform->put({.kind = WindowEvent::kRestored});
  output.ComposeFrame();
  EXPECT_EQ(platform->window().shownPicture()[20 * kWidth + 20] & 0xFFFFFF, 0xFF8000u);
  // The spot's old place has to be black again, not just the new one filled.
  EXPECT_EQ(platform->window().shownPicture()[5 * kWidth + 5] & 0xFFFFFF, 0u);
}

}  // namespace
}  // namespace vn
