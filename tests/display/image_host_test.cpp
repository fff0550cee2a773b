/*
 * Follows pictures from files through the plugin host into surfaces and back. The host picks a
 * loader by extension and content, and the surface takes the pixels, offsets and alpha. A cache
 * may stand between them: it is off until a limit is set, can be filled ahead of use, and must
 * lose an entry as soon as its file is written. Most tests share a temporary game folder with the
 * built-in loaders and tell outcomes apart by their result numbers.
 */
#include <gtest/gtest.h>

#include "display/images/dib_surface.h"
#include "display/images/ygp_plugin_host.h"
#include "display/pictures.h"
#include "resources/file_object.h"
#include "resources/game_folder.h"

namespace vn {
namespace {

// 4 x 2 pixels of one colour.
std::string ymg(uint8_t level, uint32_t alpha = 0x80) {
  // The file has 21 bytes; tests cut it to 17 to get one that is recognised but cannot be decoded
  // to its end.
  const Bytes file = {'Y', 'M', 'G', 1,    32,    9,     0,     0xFE, 0xFF, 4,
                      0,   2,   0,   0x46, level, level, level, 0xFF, 0x45, static_cast<uint8_t>(alpha),
                      0xFF};
  return std::string(asText(file));
}

struct Host : GameFolder {
  // The base class is built first, so files exists when host takes it, and host exists when the
  // loaders are registered.
  Host() { host.RegisterBuiltIns(); }
  YgpPluginHost host{files};
};

TEST(ImageHost, LoadsByExtensionThenByContent) {
  Host game;
  game.make("A.YMG", ymg(0x30));
  DibSurface surface;
  ASSERT_EQ(surface.LoadImage(game.host, "a.ymg", kWithRegion), 0);
  EXPECT_EQ(surface.GetPixel(3, 1), 0x80303030u);
  EXPECT_EQ(surface.GetOffsetX(), 9);
  EXPECT_EQ(surface.GetOffsetY(), -2);
  EXPECT_TRUE(surface.hasAlpha());
  EXPECT_EQ(surface.region()->bounds(), (Rect{0, 0, 4, 2}));

  // Format 0 drops the alpha, so 0x80303030 comes back as 0x00303030.
  ASSERT_EQ(surface.SaveImage(game.host, "B.BMP", 0), 0);
  game.make("C.YMG", game.textOf("B.BMP"));  // says one thing and is another
  game.make("noname", game.textOf("B.BMP"));
  for (const char* name : {"B.BMP", "C.YMG", "noname"}) {
    ASSERT_EQ(surface.LoadImage(game.host, name, 0), 0) << name;
    EXPECT_EQ(surface.GetPixel(3, 1), 0x00303030u);
    EXPECT_FALSE(surface.hasAlpha());
  }
  ASSERT_EQ(surface.LoadImage8(game.host, "A.YMG", 0), 0);
  EXPECT_EQ(surface.GetPixel(3, 1), 0x30u);

  EXPECT_EQ(surface.LoadImage(game.host, "nothing.ymg", 0), -3);
  // A missing file leaves the surface as it was, while a failure during decoding, as below, takes
  // its pixels away.
  EXPECT_NE(surface.GetPixels(), nullptr);  // nothing was decoded
  game.make("D.YMG", ymg(1).substr(0, 17));
  EXPECT_EQ(surface.LoadImage(game.host, "D.YMG", 0), 1);
  EXPECT_EQ(surface.GetPixels(), nullptr);
  EXPECT_EQ(surface.LoadImage(game.host, asBytes("no picture"), 0), 1);
}

TEST(ImageHost, PluginsMayThrowAnything) {
  // The exceptions are plain numbers, so a handler for std::exception alone would let them through
  // to the game.
  struct Thrower : ImageLoaderObject {
    bool IsSupported(ByteView, std::string_view) const override { throw 1; }
    int DecodeInto(ByteView, DecodeTarget&, bool, PictureNotes&, const ImageProgress&) const override { throw 2; }
    int Decode(ByteView, DecodedImage&, const ImageProgress&) const override { throw 3; }
  };
  GameFolder game;
  game.make("A.YMG", ymg(0x30));
  YgpPluginHost host(game.files);
  host.Register(std::make_shared<Thrower>(), {"YMG"}, "Thrower", 9);
  DibSurface surface;
  EXPECT_EQ(surface.LoadImage(host, "A.YMG", 0), 1);
  // The thrower is still registered; the host must pass it over and go on to a loader that works.
  host.RegisterBuiltIns();
  EXPECT_EQ(surface.LoadImage(host, "A.YMG", 0), 0);
}

TEST(ImageHost, DrawsPicturesIntoSurfaces) {
  Host game;
  game.make("A.YMG", ymg(0x30));
  DibSurface surface;
  EXPECT_EQ(surface.LoadImageFile(game.host, "A.YMG", 0, 0, false), 1);
  surface.Create(6, 6, 32, kWithRegion);
  // The picture is 4 x 2, so at -2, 5 just its two right columns and its upper row fall inside: x
  // 0 to 2, y 5 to 6.
  EXPECT_EQ(surface.LoadImageFile(game.host, "A.YMG", -2, 5, false), 0);
  EXPECT_EQ(surface.GetPixel(1, 5), 0x80303030u);
  EXPECT_EQ(surface.GetPixel(2, 5), 0u);
  EXPECT_EQ(surface.region()->bounds(), (Rect{0, 5, 2, 6}));
  // Forgets the successful drawing, so that the check below shows that none of the three failures
  // marks a change.
  surface.clearChanged();
  EXPECT_EQ(surface.LoadImageFile(game.host, "A.YMG", 6, 0, false), -1);
  EXPECT_EQ(surface.LoadImageFile(game.host, "nothing", 0, 0, false), 2);
  EXPECT_EQ(surface.LoadImageFile(game.host, asBytes("no picture"), 0, 0, false), 3);
  EXPECT_FALSE(surface.changed());
  surface.Create(6, 6, 8, 0);
  EXPECT_EQ(surface.LoadImageFile(game.host, asBytes(ymg(0x30)), 0, 0, true), 0);
  EXPECT_EQ(surface.GetPixel(1, 1), 0x30u);
}

TEST(ImageHost, CacheKeepsWhatWasUsedLast) {
  const auto image = [](size_t bytes) {
    auto decoded = std::make_shared<DecodedImage>();
    // Subtracts what an empty image already counts, so that the total is exactly the number asked
    // for. That number must not be smaller, or the subtraction wraps.
    decoded->bits.resize(bytes - decoded->byteTotal());
    return decoded;
  };
  ImageCache cache;
  // The budget is still 0, so nothing is taken in.
  EXPECT_EQ(cache.Insert(image(100), "A"), 2);
  cache.SetBudget(2000);
  EXPECT_EQ(cache.Insert(nullptr, "A"), 1);
  // Larger than the whole budget, it is accepted all the same but has to go when B arrives.
  EXPECT_EQ(cache.Insert(image(3000), "large"), 0);
  EXPECT_EQ(cache.Insert(image(1000), "B"), 0);
  EXPECT_EQ(cache.Find("large"), nullptr);
  EXPECT_EQ(cache.Insert(image(1000), "C"), 0);
  EXPECT_EQ(cache.Insert(image(1000), "b"), -1);  // the same name, and now the most recent
  // 1000 + 1000 + 500 exceed 2000. C is the oldest since B was named again, so B and D remain with
  // 1500.
  EXPECT_EQ(cache.Insert(image(500), "D"), 0);
  EXPECT_EQ(cache.Find("C"), nullptr);
  EXPECT_NE(cache.Find("B"), nullptr);
  EXPECT_EQ(cache.byteTotal(), 1500u);
  cache.SetBudget(0);
  EXPECT_EQ(cache.byteTotal(), 0u);

  constexpr uint64_t kMb = 1 << 20;
  EXPECT_EQ(imageCacheBudget(-1, 96 * kMb), 0u);
  EXPECT_EQ(imageCacheBudget(-1, 128 * kMb), 10 * kMb);
  EXPECT_EQ(imageCacheBudget(-1, 600 * kMb), 80 * kMb);
  // A wish is held to half the memory here, 256 of 512; in the next case half would be 32000, so
  // the 5000 stand.
  EXPECT_EQ(imageCacheBudget(500, 512 * kMb), 256 * kMb);
  EXPECT_EQ(imageCacheBudget(5000, 64000 * kMb), 5000 * kMb);
}

TEST(ImageHost, DecodesAhead) {
  Host game;
  game.make("A.YMG", ymg(0x30));
  game.make("CUT.YMG", ymg(1).substr(0, 17));
  game.host.DecodeAhead("A.YMG");
  EXPECT_EQ(game.host.CollectCache().count(), 0u);  // it is off
  game.host.SetImageCacheLimit(10);
  // The first two names are one file, and the others yield no picture, so a single entry is left.
  for (const char* name : {"A.YMG", "a.ymg", "CUT.YMG", "nothing.ymg", "no picture", ""}) game.host.DecodeAhead(name);
  EXPECT_EQ(game.host.CollectCache().count(), 1u);
  DibSurface surface;
  EXPECT_EQ(surface.LoadImage(game.host, "CUT.YMG", 0), 1);
  ASSERT_EQ(surface.LoadImage(game.host, "A.YMG", 0), 0);
  EXPECT_EQ(surface.GetPixel(3, 1), 0x80303030u);
  EXPECT_EQ(surface.GetOffsetX(), 9);

  // Entries go by the full path. Without dropping this one, the next call would find it and decode
  // nothing.
  game.host.CollectCache().Drop("C:\\GAME\\A.YMG");
  game.host.DecodeAhead("A.YMG");
  surface.FillArgb(0x20);
  ASSERT_EQ(surface.SaveImage(game.host, "A.YMG", 0, kBitmapLoader), 0);  // while it is decoded
  // The old picture, decoded before or during the save, must not enter the cache: its pixel would
  // be 0x80303030.
  ASSERT_EQ(surface.LoadImage(game.host, "A.YMG", 0), 0);
  EXPECT_EQ(surface.GetPixel(3, 1), 0x20u);
}

TEST(ImageHost, AWrittenPictureReplacesTheCachedOne) {
  Host game;
  game.make("other");
  EXPECT_EQ(game.host.PreloadImage("A.BMP"), 1);
  game.host.SetImageCacheLimit(10);
  DibSurface surface, shown;
  surface.Create(4, 2, 32, 0);
  // The second round matters: a stale entry would still show 0x10.
  for (const uint32_t color : {0x10u, 0x20u}) {
    surface.FillArgb(color);
    ASSERT_EQ(surface.SaveImage(game.host, "A.BMP", 1), 0);
    EXPECT_EQ(game.host.PreloadImage("a.bmp"), 0);
    EXPECT_EQ(game.host.CollectCache().count(), 1u);
    ASSERT_EQ(shown.LoadImage(game.host, "A.BMP", 0), 0);
    EXPECT_EQ(shown.GetPixel(0, 0), color);
  }
  game.make("B.YMG", ymg(0x30));
  // This copy does not go through the image host, yet the cached entry for A.BMP must vanish as
  // well.
  CopyFileIfNewer(game.files, {.source = "B.YMG", .destination = "A.BMP"}, CopyMode::kAlways);
  ASSERT_EQ(shown.LoadImage(game.host, "A.BMP", 0), 0);
  EXPECT_EQ(shown.GetPixel(0, 0), 0x80303030u);

  // The first name resolves to C.BMP in the game folder, the second is another file of the same
  // name.
  for (const char* name : {"SYS\\..\\C.BMP", "SUB\\C.BMP"}) {
    game.make("SUB/C.BMP", game.textOf("B.YMG"));
    game.make("C.BMP", game.textOf("B.YMG"));
    EXPECT_EQ(game.host.PreloadImage(name), 0);
  }
  const size_t count = game.host.CollectCache().count();
  // Finds the entry made under the longer path, and leaves the one in SUB alone.
  surface.SaveImage(game.host, "c.bmp", 1);
  EXPECT_EQ(game.host.CollectCache().count(), count - 1);
  // Announcing a folder for writing drops the entries below it, here SUB\C.BMP.
  game.files.paths().forWriting("C:\\GAME\\SUB");  // a folder that is moved
  EXPECT_EQ(game.host.CollectCache().count(), count - 2);
  EXPECT_EQ(game.host.PreloadImage("nothing"), 2);
  // With the cache on, a missing file gives 4, not the -3 seen without it.
  EXPECT_EQ(shown.LoadImage(game.host, "nothing", 0), 4);
}

TEST(ImageHost, AFailedSaveLeavesTheOldFile) {
  Host game;
  game.make("A.BMP", "old");
  DibSurface surface;
  EXPECT_EQ(surface.SaveImage(game.host, "A.BMP", 0), -4);
  surface.Create(4, 2, 8, 0);
  // The refusal must come before the existing file is touched, as the next check shows.
  EXPECT_EQ(surface.SaveImage(game.host, "A.BMP", 1), kYgpMalformed);  // 8 bits have no alpha
  EXPECT_EQ(game.textOf("A.BMP"), "old");
  // No loader is found for saving under this extension. Naming one that cannot save gives a
  // different code.
  EXPECT_EQ(surface.SaveImage(game.host, "A.PNG", 0), 1);
  EXPECT_EQ(surface.SaveImage(game.host, "A.PNG", 0, kYmgLoader), kYgpNotOffered);
  EXPECT_EQ(surface.SaveImage(game.host, "W:\\A.BMP", 0), -3);  // outside of what a game may write
}

}  // namespace
}  // namespace vn
