#include <gtest/gtest.h>

#include "display/bitmaps/engine_bitmap.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

// With a scheduler or a clock of its own the library would wait for ever, or return at once.
TEST(LoadedLibrary, SharesThreadsTimeSoundAndPictures) {
  const auto platform = makeOfflinePlatform();
  std::string error;
  const auto library = platform->system().loadLibrary(LAYER_USER, &error);
  ASSERT_TRUE(library) << error;
  const auto play = library->function<uint32_t(Platform&, uint32_t)>("PlaySoundThere");
  const uint32_t start = now();
  const uint32_t passed = play(*platform, 10'000);
  EXPECT_NEAR(passed, 250, 10) << "as long as the sound";
  EXPECT_EQ(now() - start, passed);

  const auto make = library->function<EngineBitmap*(int32_t, int32_t)>("MakePictureThere");
  const std::unique_ptr<EngineBitmap> picture(make(1280, 720));
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->GetRowPointer(719)[4 * 1279], 0);
}

}  // namespace
}  // namespace vn
