// The player with real movies, in virtual time. Their pictures are black but for one white one in every second, with
// which a tone begins.
#include <gtest/gtest.h>

#include <cmath>

#include "display/bitmaps/engine_bitmap.h"
#include "film/movie_maker.h"
#include "film/movie_source.h"
#include "film/player/movie_player.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

constexpr MovieTime kSecond = kMovieSecond;

struct Player {
  explicit Player(const MovieRecipe& recipe) : data(makeMovie(recipe)) {
    platform->mixer().open({});
    code = MoviePlayer::Open(&movie, *platform, sourceOf(data), false);
  }

  double time() const { return static_cast<double>(counter() - begin) / kTicksPerSecond; }
  // Looks for new pictures as a game does, or less often.
  void run(double seconds, uint32_t milliseconds = 16) {
    for (const double end = time() + seconds; time() < end;) look(milliseconds);
  }
  void runToEnd() {
    for (const double end = time() + 1000; !movie->IsCompleted() && time() < end;) look(16);
  }
  void look(uint32_t milliseconds) {
    sleepFor(milliseconds);
    if (!movie->Advance()) return;
    greys.push_back(*movie->GetPicture()->GetPixels());
    if (greys.back() > 128) flashes.push_back(time());
  }
  // When tones have begun.
  std::vector<double> tones() {
    std::vector<double> starts;
    double last = -1;
    const std::vector<int16_t> sound = platform->takeSound();
    for (size_t i = 0; i < sound.size(); i += 2) {
      if (std::abs(sound[i]) < 8000) continue;
      const double at = static_cast<double>(i / 2) / 44100;
      if (at - last > 0.3) starts.push_back(at);
      last = at;
    }
    return starts;
  }
  void expectTogether(size_t count) {
    const std::vector<double> heard = tones();
    ASSERT_EQ(flashes.size(), count);
    ASSERT_EQ(heard.size(), count);
    for (size_t i = 0; i < count; ++i) EXPECT_NEAR(flashes[i], heard[i], 0.02) << i;
  }

  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform({.recordSound = true});
  const uint64_t begin = counter();
  const std::string data;
  std::unique_ptr<MovieControl> movie;
  int code;
  std::vector<double> flashes;
  std::vector<uint8_t> greys;
};

MovieRecipe ticking(const std::string& container, int seconds) {
  constexpr int kRate = 25;
  return {.container = container,
          .rate = kRate,
          .pictures = seconds * kRate,
          .channels = 2,
          .grey = [](int picture) { return picture % kRate == 10 ? 255 : 0; },
          .wave =
              [](double second) {
                const double part = second - std::floor(second);
                return part >= 0.4 && part < 0.45 ? std::sin(second * 6283) : 0;
              }};
}

TEST(MoviePlayer, KeepsPicturesAndSoundTogether) {
  for (const char* container : {"mpeg", "avi", "mp4", "mov", "asf"}) {
    SCOPED_TRACE(container);
    Player player(ticking(container, 4));
    ASSERT_EQ(player.code, 0);
    player.movie->Play();
    player.runToEnd();
    player.expectTogether(4);
  }
}

TEST(MoviePlayer, KeepsThemTogetherForLongAndAfterPausesAndSeeks) {
  Player player(ticking("avi", 600));
  player.movie->Play();
  player.run(300.7);
  player.movie->Pause();
  player.run(3.3);
  player.movie->Resume();
  player.run(100.5);
  EXPECT_EQ(player.movie->Seek(590 * kSecond), 0);
  player.runToEnd();
  player.expectTogether(301 + 100 + 10);
}

}  // namespace
}  // namespace vn
