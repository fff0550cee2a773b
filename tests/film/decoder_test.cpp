#include <gtest/gtest.h>

#include "display/bitmaps/memory_bitmap.h"
#include "film/decoder/movie_decoder.h"
#include "film/movie_maker.h"
#include "film/movie_source.h"

namespace vn {

extern "C" MovieDecoder* OpenDecoder(const MovieSource& source);

namespace {

TEST(MovieDecoder, Probe) {
  for (const char* c : {"mpeg", "vcd", "mpeg1video", "avi", "mp4", "mov", "asf"}) {
    const std::string data = makeMovie({.container = c, .size = {322, 50}, .pictures = 50});
    std::unique_ptr<MovieDecoder> d(OpenDecoder(sourceOf(data)));
    printf("%s: %zu bytes, open %d", c, data.size(), d != nullptr);
    if (!d) {
      puts("");
      continue;
    }
    const auto& f = d->facts();
    printf(" %dx%d ch %d len %ld ms\n  ", f.picture.width, f.picture.height, f.channels, f.length / 10000);
    MemoryBitmap b;
    b.Create(f.picture.width, f.picture.height, 32);
    MovieSpan when;
    int n = 0;
    while (d->readPicture(b, when, false) == Decoded::kOne) {
      if (n < 9 || n > 46)
        printf("%ld-%ld:%02x/%02x ", when.from / 10000, when.to / 10000, b.GetPixels()[0], b.GetPixel(321, 49) & 0xff);
      ++n;
    }
    printf("\n  n %d; ", n);
    std::vector<int16_t> s;
    MovieTime at;
    size_t total = 0;
    int pieces = 0;
    MovieTime first = -1;
    if (f.channels)
      while (d->readSound(s, at) == Decoded::kOne) {
        if (first < 0) first = at;
        total += s.size();
        ++pieces;
      }
    printf("sound %zu samples in %d, first %ld last %ld\n", total, pieces, first / 10000, at / 10000);
    d->seek(10000000);
    if (d->readPicture(b, when, false) == Decoded::kOne)
      printf("  seek 1000 -> %ld:%02x\n", when.from / 10000, b.GetPixels()[0]);
    if (f.channels && d->readSound(s, at) == Decoded::kOne) printf("   sound %ld\n", at / 10000);
  }
}

}  // namespace
}  // namespace vn
