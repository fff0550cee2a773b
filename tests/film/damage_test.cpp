// Movies with random damage, played with impatient hands. A few here; FILM_DAMAGE_SECONDS=600 plays on for that long.
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <random>

#include "display/bitmaps/engine_bitmap.h"
#include "film/movie_maker.h"
#include "film/movie_source.h"
#include "film/player/movie_player.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

class Damage {
 public:
  explicit Damage(uint32_t seed) : random_(seed) {}
  // The limit must be at least 1, as 0 - 1 would wrap to the largest size_t. In the method below
  // this holds because each round leaves at least 16 bytes.
  size_t below(size_t limit) { return std::uniform_int_distribution<size_t>(0, limit - 1)(random_); }

  std::string of(std::string movie) {
    // Zero to three rounds of damage, so about one movie in four stays whole.
    for (size_t left = below(4); left > 0; --left) {
      // The length is from 1 to 3000 and never reaches past the end, so at + i stays inside the
      // movie.
      const size_t at = below(movie.size()), length = std::min(movie.size() - at, below(3000) + 1);
      switch (below(5)) {
        case 0:
          movie.resize(std::max<size_t>(at, 16));
          break;
        case 1:
          movie.erase(at, length);
          break;
        case 2:
          movie.insert(at, movie.substr(below(movie.size()), length));
          break;
        case 3:
          for (size_t i = 0; i < length; ++i) movie[at + i] = static_cast<char>(random_());
          break;
        default:  // numbers at the beginning: sizes, counts, times
          for (size_t i = 0; i < 8; ++i) movie[below(std::min<size_t>(movie.size(), 600))] ^= char(1 << below(8));
      }
      if (movie.size() < 16) movie.resize(16);
    }
    return movie;
  }

 private:
  std::mt19937 random_;
};

void play(MovieControl& movie, Damage& random) {
  movie.Play();
  for (int i = 0; i < 300 && !movie.IsCompleted(); ++i) {
    sleepFor(16);
    EXPECT_TRUE(!movie.Advance() || movie.GetPicture());
    // Four rounds in sixty do something rash. The others resume a movie that is not playing, so
    // that a stop does not last until the loop runs out.
    switch (random.below(60)) {
      case 0:
        // The movies have 40 pictures, 1.6 seconds at 25 a second, so many of these places lie
        // behind the end.
        movie.Seek(static_cast<MovieTime>(random.below(3 * kMovieSecond)));
        break;
      case 1:
        movie.StepFrames(static_cast<int32_t>(random.below(20)));
        break;
      case 2:
        movie.Stop();
        break;
      case 3:
        movie.SetRate(static_cast<double>(random.below(30)) / 10);
        break;
      default:
        if (movie.GetState() != MovieState::kPlaying) movie.Resume();
    }
  }
}

TEST(DamagedMovies, DoNoHarm) {
  std::vector<std::string> movies;
  for (const char* container : {"mpeg", "mpeg1video", "avi", "mp4", "mov", "asf"}) {
    movies.push_back(makeMovie({.container = container, .size = {80, 50}, .pictures = 40, .channels = 2}));
    movies.push_back(makeMovie({.container = container, .size = {64, 48}, .pictures = 40, .textured = true}));
  }
  movies.push_back(onVideoCd(movies.front()));
  const char* const wanted = std::getenv("FILM_DAMAGE_SECONDS");
  // Without the variable the end is now, and the 80 rounds alone decide.
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(wanted ? std::atoi(wanted) : 0);
  int opened = 0, tried = 0;
  for (; tried < 80 || std::chrono::steady_clock::now() < end; ++tried) {
    // The number of the round is the seed for the damage and the hands alike, so a round can be
    // repeated. Another standard library may draw other numbers from the same seed.
    Damage random(static_cast<uint32_t>(tried));
    const std::string data = random.of(movies[random.below(movies.size())]);
    const auto platform = makeOfflinePlatform();
    std::unique_ptr<MovieControl> movie;
    if (MoviePlayer::Open(&movie, *platform, sourceOf(data), false) != 0) continue;
    ++opened;
    play(*movie, random);
  }
  // A damaged movie may be refused, but if most were, the player would hardly be tried: of 80, at
  // least 41 must open.
  EXPECT_GT(opened, tried / 2);
  if (wanted) std::printf("%d movies, %d could be opened\n", tried, opened);
}

}  // namespace
}  // namespace vn
