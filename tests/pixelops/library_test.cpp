/*
 * Loads the graphics library through a platform's system, makes its table the active one and draws
 * with it. Also checks which copy kernels the library accepts, and that its table of row functions
 * has no gap. The active library and the lent kernels are shared by the process, so a test that
 * changes them has to put them back.
 */
#include "display/images/pixelops.h"

#include "display/images/graphics_library.h"
#include "pixelops/picture.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

TEST(Library, IsFoundBesideTheProgramAndDraws) {
  const auto platform = makeOfflinePlatform();
  auto binding = LoadGraphicsLibrary(platform->system());
  ASSERT_TRUE(binding);
  SetActiveGraphicsLibrary(&binding->operations());
  Picture picture(8, 8);
  const Rect part{2, 3, 5, 9};
  // The part reaches down to 9 on a picture 8 pixels high, so the reported change ends at 8.
  const auto drawn = activeGraphicsLibrary()->FillRect(picture, 0x12345678, &part);
  EXPECT_EQ(drawn.changed, (Rect{2, 3, 5, 8}));
  EXPECT_EQ(picture.at(4, 7), 0x12345678u);
  // The pointer was set by hand above, yet dropping the binding must clear it, or it would point
  // into a library that is gone.
  binding.reset();
  EXPECT_EQ(activeGraphicsLibrary(), nullptr);
  EXPECT_EQ(LoadGraphicsLibrary(platform->system(), "nothing_of_that_name"), nullptr);
}

TEST(Library, CopiesWithTheKernelsThatItWasLent) {
  // Static, because a lambda that becomes a plain function pointer cannot capture a local.
  static int calls;
  calls = 0;
  CopyKernel* const count = [](PixelArea, PixelSource) { ++calls; };
  EXPECT_EQ(pixelopsConfig({1, count, count, count}), 1);
  EXPECT_EQ(pixelopsConfig({0, count, nullptr, count}), 1);
  Picture from(4, 4), to(4, 4);
  // Neither refused table may have been installed, so this copy must not reach the counter.
  library().BltRect(to, from, 0, 0, nullptr, BlendMethod::kCopy, 255, false);
  EXPECT_EQ(calls, 0);
  EXPECT_EQ(pixelopsConfig({0, count, count, count}), 0);
  for (const bool hold : {false, true}) library().BltRect(to, from, 0, 0, nullptr, BlendMethod::kCopy, 255, hold);
  EXPECT_EQ(calls, 2);
  LoadGraphicsLibrary(makeOfflinePlatform()->system());  // lends the engine's own again
}

TEST(Library, FillsAllSlots) {
  for (int slot = 27; slot <= 234; ++slot) EXPECT_NE(library().rows.get<row::Plain>(slot), nullptr) << slot;
}

}  // namespace
}  // namespace vn
