/*
 * Checks the movie decoder on movies that are made in memory for each test. A movie becomes a
 * string of bytes, open hands it to the decoder as a source, and Pictures reads what is left and
 * keeps greys and times. The greys follow the number of the picture, so a lost or doubled one
 * shows. Reading uses the decoder up: a second look at the pictures needs a seek first.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "display/bitmaps/memory_bitmap.h"
#include "film/decoder/movie_decoder.h"
#include "film/movie_maker.h"
#include "film/movie_source.h"

namespace vn {

extern "C" OpenMovieDecoder OpenDecoder;

namespace {

constexpr MovieTime kPictureTime = kMovieSecond / 25;

std::unique_ptr<MovieDecoder> open(const std::string& data) {
  return std::unique_ptr<MovieDecoder>(OpenDecoder(sourceOf(data)));
}

// The pictures that are left: their greys, and where each begins.
struct Pictures {
  // Anything but one picture ends the loop, so the end and a failure look alike and callers must
  // check the count. The pixel at the bottom right shows whether a conversion covers the full
  // width and height.
  explicit Pictures(MovieDecoder& decoder) {
    const Size size = decoder.facts().picture;
    MemoryBitmap picture;
    picture.Create(size.width, size.height, 32);
    for (MovieSpan when; decoder.readPicture(picture, when, false) == Decoded::kOne;) {
      greys.push_back(picture.GetPixel(size.width - 1, size.height - 1));
      times.push_back(when.from);
      end = when.to;
    }
  }
  std::vector<uint32_t> greys;
  std::vector<MovieTime> times;
  MovieTime end = 0;
};

// Each picture has one of eight greys.
void expectGreys(const std::vector<uint32_t>& greys, int first) {
  for (size_t i = 0; i < greys.size(); ++i) {
    // With first 30 and i 0, 30 % 8 is 6, and 16 + 6 * 32 is 208. Greys are at least 32 apart, so
    // the 4 allowed for lossy coding cannot hide a wrong picture.
    const int wanted = 16 + (first + static_cast<int>(i)) % 8 * 32;
    for (int shift : {0, 8, 16}) EXPECT_NEAR(greys[i] >> shift & 0xFF, wanted, 4) << i;
    EXPECT_EQ(greys[i] >> 24, 0xFFu);
  }
}

TEST(MovieDecoder, ReadsEveryContainerFromTheBeginningAndFromTheMiddle) {
  struct Case {
    const char* container;
    Size size;
    int channels;
  };
  // Widths that the quick conversions do not like are among them.
  for (const Case& c :
       {Case{"mpeg", {64, 48}, 2}, Case{"vcd", {352, 288}, 2}, Case{"mpeg1video", {100, 50}, 0},
        Case{"avi", {322, 50}, 1}, Case{"mp4", {854, 48}, 2}, Case{"mov", {96, 66}, 1}, Case{"asf", {176, 144}, 2}}) {
    SCOPED_TRACE(c.container);
    const std::string data =
        makeMovie({.container = c.container, .size = c.size, .pictures = 50, .channels = c.channels});
    const std::unique_ptr<MovieDecoder> decoder = open(data);
    ASSERT_TRUE(decoder);
    EXPECT_EQ(decoder->facts().picture, c.size);
    EXPECT_EQ(decoder->facts().channels, c.channels);
    // 50 pictures at 25 a second last two seconds, at 10,000,000 units each.
    EXPECT_NEAR(static_cast<double>(decoder->facts().length), 2e7, 1e6);

    const Pictures all(*decoder);
    ASSERT_EQ(all.greys.size(), 50u);
    expectGreys(all.greys, 0);
    for (size_t i = 1; i < all.times.size(); ++i)
      EXPECT_NEAR(static_cast<double>(all.times[i] - all.times[i - 1]), kPictureTime, 2e4) << i;
    std::vector<int16_t> samples;
    size_t frames = 0;
    // All pictures have been read by now, and the sound beside them must still be there. Without
    // channels the loop ends before it could divide by 0.
    for (MovieTime from; c.channels > 0 && decoder->readSound(samples, from) == Decoded::kOne;)
      frames += samples.size() / static_cast<size_t>(c.channels);
    EXPECT_NEAR(static_cast<double>(frames), c.channels > 0 ? 2 * 44100 : 0, 4096);

    // The middle of picture 30, which is still being shown then and so must come first: 50 - 30
    // leaves 20.
    decoder->seek(all.times[30] + kPictureTime / 2);
    const Pictures rest(*decoder);
    ASSERT_EQ(rest.greys.size(), 20u);
    EXPECT_NEAR(static_cast<double>(rest.times[0]), static_cast<double>(all.times[30]), 2e4);
    expectGreys(rest.greys, 30);
  }
}

TEST(MovieDecoder, StripsTheSectorsOfAVideoCd) {
  const std::string disc = onVideoCd(makeMovie({.container = "vcd", .size = {352, 288}, .pictures = 50}));
  const std::unique_ptr<MovieDecoder> decoder = open(disc);
  ASSERT_TRUE(decoder);
  EXPECT_EQ(Pictures(*decoder).greys.size(), 50u);
}

// A movie may lie about its times, but not keep the player waiting.
TEST(MovieDecoder, KeepsTimesThatAreNone) {
  constexpr int64_t kHour = 3600 * 25;
  struct Case {
    const char* container;
    std::function<int64_t(int64_t)> stamp;
    MovieTime end;
  };
  // Stamps count pictures, 25 to the second. A leap of five hours, for the last ten pictures or
  // the last one alone, is not believed, and the movie still ends at 2 seconds. A gap of 90
  // seconds is kept: 2 + 90 is 92.
  const Case cases[] = {
      {"mpeg", [](int64_t time) { return time < 40 ? time : time + 5 * kHour; }, 2 * kMovieSecond},
      {"mp4", [](int64_t time) { return time < 49 ? time : time + 5 * kHour; }, 2 * kMovieSecond},
      {"mp4", [](int64_t time) { return time < 25 ? time : time + 25 * 90; }, 92 * kMovieSecond},  // a long still
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(&c - cases);
    const std::string data = makeMovie({.container = c.container, .pictures = 50, .channels = 0, .stamp = c.stamp});
    const std::unique_ptr<MovieDecoder> decoder = open(data);
    ASSERT_TRUE(decoder);
    const Pictures all(*decoder);
    EXPECT_EQ(all.greys.size(), 50u);
    EXPECT_TRUE(std::is_sorted(all.times.begin(), all.times.end()));
    EXPECT_NEAR(static_cast<double>(all.end), static_cast<double>(c.end), 2e6);
  }
}

TEST(MovieDecoder, GoesOnWhereAFileBeginsAnew) {
  // 24 pictures are three rounds of the eight greys, so the greys run on across the join. Both
  // halves carry the same stamps, and the times of the second must be moved up behind the first.
  const MovieRecipe recipe{.size = {320, 240}, .pictures = 24};
  const std::string data = makeMovie(recipe) + makeMovie(recipe);
  const std::unique_ptr<MovieDecoder> decoder = open(data);
  ASSERT_TRUE(decoder);
  for (int round = 0; round < 2; ++round) {
    const Pictures all(*decoder);
    EXPECT_EQ(all.greys.size(), 48u);
    expectGreys(all.greys, 0);
    EXPECT_TRUE(std::is_sorted(all.times.begin(), all.times.end()));
    EXPECT_NEAR(static_cast<double>(all.end), 48.0 * kPictureTime, 2e6);
    decoder->seek(0);
  }
}

TEST(MovieDecoder, FindsThePlaceBetweenWholePicturesThatAreFarApart) {
  const std::string data = makeMovie({.pictures = 400, .wholeEvery = 150, .textured = true});
  const std::unique_ptr<MovieDecoder> decoder = open(data);
  ASSERT_TRUE(decoder);
  // Each seek goes backwards, after reading to the end. With a whole picture every 150, number 160
  // needs only the pictures from 150 on, but 140 needs those from the beginning.
  for (const int picture : {399, 310, 160, 140, 30, 10}) {
    SCOPED_TRACE(picture);
    decoder->seek(picture * kPictureTime + kPictureTime / 2);
    const Pictures rest(*decoder);
    EXPECT_EQ(rest.times.size(), 400u - static_cast<size_t>(picture));
    // Half the time of a picture, so a neighbour would not pass.
    EXPECT_NEAR(static_cast<double>(rest.times[0]), static_cast<double>(picture * kPictureTime), 2e5);
  }
}

// Speech comes from the speaker in the middle.
TEST(MovieDecoder, KeepsSpeechLoud) {
  for (const int channels : {2, 6}) {
    const std::string data =
        makeMovie({.container = "mov", .channels = channels, .speech = channels == 6, .wave = [](double second) {
                     return 0.5 * std::sin(second * 2764.6);
                   }});
    const std::unique_ptr<MovieDecoder> decoder = open(data);
    ASSERT_TRUE(decoder);
    std::vector<int16_t> samples;
    int loudest = 0;
    for (MovieTime from; decoder->readSound(samples, from) == Decoded::kOne;)
      loudest = std::max<int>(loudest, *std::max_element(samples.begin(), samples.end()));
    // The middle speaker goes to both sides at the square root of one half: 16000 * 0.7071 is
    // 11314. Scaling the whole mix down to make room for the silent speakers would give much less.
    EXPECT_NEAR(loudest, channels == 6 ? 11314 : 16000, 300) << channels;
  }
}

TEST(MovieDecoder, RefusesWhatIsNoMovieAndReadsNothingElse) {
  // Besides what is no movie at all, there are playlists that name other files or addresses, and
  // two real containers that the decoder does not take. Each must be refused at opening.
  const std::string foreign[] = {
      "",
      "a text",
      std::string(100'000, '\0'),
      "#EXTM3U\n#EXTINF:1,\nfile:///etc/passwd\n#EXT-X-ENDLIST\n",
      "ffconcat version 1.0\nfile /etc/passwd\n",
      "[playlist]\nFile1=http://127.0.0.1/a.mpg\n",
      makeMovie({.container = "mpegts"}),
      makeMovie({.container = "matroska"}),
  };
  for (const std::string& data : foreign) EXPECT_FALSE(open(data)) << data.substr(0, 40);
}

}  // namespace
}  // namespace vn
