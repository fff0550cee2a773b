// The player with real movies, in virtual time. Their pictures are black but for one white one in every second, with
// which a tone begins.
#include <gtest/gtest.h>

#include <cmath>

#include "display/bitmaps/engine_bitmap.h"
#include "film/movie_maker.h"
#include "film/movie_source.h"
#include "film/player/movie_player.h"
#include "platform/common/mixer_core.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

constexpr MovieTime kSecond = kMovieSecond;

// When tones have begun.
std::vector<double> tonesIn(const std::vector<int16_t>& sound) {
  std::vector<double> starts;
  double last = -1;
  for (size_t i = 0; i < sound.size(); i += 2) {
    if (std::abs(sound[i]) < 8000) continue;
    const double at = static_cast<double>(i / 2) / 44100;
    // Loud samples within a tone lie close together, so a new tone needs 0.3 seconds without one.
    // last begins at -1 so that a tone at 0 counts too.
    if (at - last > 0.3) starts.push_back(at);
    last = at;
  }
  return starts;
}

// A movie on its own offline platform, with a record of what was seen. The order of members
// matters: movie comes after platform and data, so it is destroyed before them, and its source
// reads from data until then.
struct Player {
  explicit Player(const MovieRecipe& recipe) : data(makeMovie(recipe)) {
    platform->mixer().open({});
    code = MoviePlayer::Open(&movie, *platform, sourceOf(data), false);
  }

  double time() const { return static_cast<double>(counter() - begin) / kTicksPerSecond; }
  // Looks for new pictures as a game does, or less often.
  void run(double seconds, uint32_t milliseconds = 16) {
    // The end is fixed first, and the last step may pass it: 1 second in steps of 16 ms takes 63
    // looks and ends at 1.008.
    for (const double end = time() + seconds; time() < end;) look(milliseconds);
  }
  void runToEnd() {
    for (const double end = time() + 1000; !movie->IsCompleted() && time() < end;) look(16);
  }
  void look(uint32_t milliseconds) {
    sleepFor(milliseconds);
    if (!movie->Advance()) return;
    // A picture of these recipes has one grey throughout, so the first byte of its first pixel is
    // enough.
    greys.push_back(*movie->GetPicture()->GetPixels());
    if (greys.back() > 128) flashes.push_back(time());
  }
  void expectTogether(size_t count) { expectTogether(tonesIn(platform->takeSound()), count); }
  void expectTogether(const std::vector<double>& heard, size_t count) {
    ASSERT_EQ(flashes.size(), count);
    ASSERT_EQ(heard.size(), count);
    // A flash is noticed up to one look late, 16 ms, which 0.02 allows for.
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

// Picture 10 of every 25 is white, at 10 / 25 = 0.4 seconds, and the tone sounds from 0.4 to 0.45.
// 6283 is about 2000 pi, so it has 1000 waves a second.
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
    for (const bool reordered : {false, true}) {
      SCOPED_TRACE(container);
      MovieRecipe recipe = ticking(container, 4);
      recipe.reordered = reordered;
      Player player(recipe);
      ASSERT_EQ(player.code, 0);
      player.movie->Play();
      player.runToEnd();
      player.expectTogether(4);
    }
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
  // Flashes at 0.4 up to 300.4 make 301. The 100.5 seconds after the pause lead from 300.7 to
  // 401.2 and add 100, and 590.4 up to 599.4 add 10. The cuts lie between flashes, so no tone is
  // split.
  player.expectTogether(301 + 100 + 10);
}

TEST(MoviePlayer, FollowsItsOperations) {
  Player player(ticking("avi", 4));
  MovieControl& movie = *player.movie;
  const auto at = [&] { return static_cast<double>(movie.GetPosition()) / kSecond; };
  using enum MovieState;
  EXPECT_EQ(movie.GetState(), kStopped);
  EXPECT_NEAR(static_cast<double>(movie.GetDuration()), 4 * kSecond, 1e6);

  // A stopped movie only counts its pauses.
  EXPECT_EQ(movie.Pause(), 0);
  EXPECT_EQ(movie.GetState(), kStopped);
  // Play forgets the pause counted before it: two resumes are enough for the two pauses below.
  movie.Play();
  EXPECT_EQ(movie.GetState(), kPlaying);
  player.run(1);
  EXPECT_NEAR(at(), 1, 0.02);
  movie.Pause();
  movie.Pause();
  movie.Resume();
  player.run(1);
  EXPECT_EQ(movie.GetState(), kPaused);
  EXPECT_NEAR(at(), 1, 0.02);
  movie.Resume();
  player.run(0.5);
  EXPECT_NEAR(at(), 1.5, 0.02);

  // It goes on from where it was stopped.
  movie.Stop();
  player.run(1);
  EXPECT_EQ(movie.GetState(), kStopped);
  EXPECT_NEAR(at(), 1.5, 0.02);
  movie.Resume();
  player.run(0.5);
  EXPECT_NEAR(at(), 2, 0.04);

  // Places outside 0 to the duration of 4 seconds are refused with 2.
  EXPECT_EQ(movie.Seek(-1), 2);
  EXPECT_EQ(movie.Seek(5 * kSecond), 2);
  movie.Stop();
  // A seek from the stopped state ends in the paused one, but shows no picture before Resume,
  // unlike the seeks from a pause further down.
  EXPECT_EQ(movie.Seek(3 * kSecond), 0);
  EXPECT_EQ(movie.GetState(), kChanging);
  player.greys.clear();
  player.run(0.5);
  EXPECT_EQ(movie.GetState(), kPaused) << "ready, there";
  EXPECT_TRUE(player.greys.empty()) << "until it runs";
  EXPECT_EQ(at(), 3);
  movie.Resume();
  player.run(0.5);
  EXPECT_NEAR(at(), 3.5, 0.02);

  movie.Pause();
  // 2.4 seconds is the white picture 10 of its second; 3.5 seconds, below, falls on a black one.
  movie.Seek(2 * kSecond + kSecond / 25 * 10);
  player.run(0.2);
  EXPECT_GT(player.greys.back(), 128) << "a paused movie shows the place";
  EXPECT_NEAR(at(), 2.4, 0.001);
  movie.Seek(3 * kSecond + kSecond / 2);
  player.run(0.2);
  EXPECT_LT(player.greys.back(), 128);
  movie.Resume();
  EXPECT_FALSE(movie.IsCompleted());
  player.run(0.6);
  EXPECT_TRUE(movie.IsEndOfStream());
  EXPECT_TRUE(movie.IsCompleted());
}

// Wireless headphones play what they take much later. What plays again does so without a gap all the same.
class FarPlatform : public Platform, private MixerCore {
 public:
  // The thread pulls sound from this object's own mixer and tells render that it is heard way
  // frames later. The other services come from other, which must outlive this platform.
  FarPlatform(Platform& other, uint32_t way) : other_(other), way_(way) {
    setPulledByDevice(true);
    device_ = Thread("device", [this] {
      // Waiting 10 ms for 441 frames keeps the pace of 44100 a second; the wait ends the loop as
      // soon as leaving_ is set.
      for (std::vector<int16_t> piece(2 * 441); !leaving_.wait(10);) {
        render(piece.data(), 441, way_);
        taken.insert(taken.end(), piece.begin(), piece.end());
      }
    });
  }
  ~FarPlatform() override {
    // The thread uses leaving_ and taken, so it must have ended before the members go.
    leaving_.set();
    device_.join();
  }
  Disk& disk() override { return other_.disk(); }
  Fonts& fonts() override { return other_.fonts(); }
  Mixer& mixer() override { return *this; }
  Window& window() override { return other_.window(); }
  Dialogs& dialogs() override { return other_.dialogs(); }
  Joysticks& joysticks() override { return other_.joysticks(); }
  System& system() override { return other_.system(); }

  std::vector<int16_t> taken;

 private:
  Platform& other_;
  const uint32_t way_;  // frames
  Event leaving_{true};
  Thread device_;
};

TEST(MoviePlayer, KeepsThemTogetherOnOutputsWithALongWay) {
  for (const auto& [way, rounds] : {std::pair(0.3, 3), {2.0, 1}}) {
    Player player(ticking("avi", 3));
    FarPlatform platform(*player.platform, static_cast<uint32_t>(way * 44100));
    const double begin = player.time();
    ASSERT_EQ(MoviePlayer::Open(&player.movie, platform, sourceOf(player.data), false), 0);
    player.movie->Play();
    for (int round = 1; !player.movie->IsCompleted() && player.time() < 20; player.look(16)) {
      // Play is called again before the movie has completed, so that the next round can follow
      // without a gap.
      if (round < rounds && player.movie->IsEndOfStream(true)) player.movie->Play(), ++round;
    }
    // platform is destroyed before player, so the movie that uses it must go first.
    player.movie.reset();
    std::vector<double> heard = tonesIn(platform.taken);
    // What the device took 1.4 seconds after begin is heard at begin + 1.7 when the way is 0.3.
    for (double& tone : heard) tone += begin + way;
    player.expectTogether(heard, 3 * rounds);
    // The last tone of a round at 2.4 and the first of the next at 3.4 are also 1 second apart; a
    // gap between rounds would show here.
    for (size_t i = 1; i < heard.size(); ++i) EXPECT_NEAR(heard[i] - heard[i - 1], 1, 0.05);
  }
}

// Many movies begin a little after 0.
TEST(MoviePlayer, APausedMovieShowsItsBeginning) {
  for (const char* container : {"mpeg", "avi", "mp4", "asf"}) {
    SCOPED_TRACE(container);
    MovieRecipe recipe = ticking(container, 2);
    recipe.grey = [](int picture) { return picture == 0 ? 255 : 0; };
    Player player(recipe);
    MovieControl& movie = *player.movie;
    movie.Play();
    movie.Pause();
    player.run(0.3);
    ASSERT_EQ(player.greys.size(), 1u) << "also before it has run";
    EXPECT_GT(player.greys.back(), 128);
    movie.Resume();
    player.run(1);
    movie.Pause();
    EXPECT_LT(player.greys.back(), 128);
    EXPECT_EQ(movie.Seek(0), 0);
    player.greys.clear();
    player.run(0.3);
    ASSERT_EQ(player.greys.size(), 1u);
    EXPECT_GT(player.greys.back(), 128);
    EXPECT_EQ(movie.GetPosition(), 0);
  }
}

TEST(MoviePlayer, APausedMovieShowsItsEnd) {
  for (const char* container : {"mpeg", "avi", "mp4", "asf"}) {
    SCOPED_TRACE(container);
    MovieRecipe recipe = ticking(container, 2);
    // Of 50 pictures, 48 and 49 are white. The lambda keeps a reference to recipe, which must live
    // while the movie is made.
    recipe.grey = [&](int picture) { return picture >= recipe.pictures - 2 ? 255 : 0; };
    Player player(recipe);
    MovieControl& movie = *player.movie;
    movie.Play();
    player.run(0.5);
    movie.Pause();
    player.greys.clear();
    EXPECT_EQ(movie.Seek(movie.GetDuration()), 0);
    player.run(0.3);
    ASSERT_EQ(player.greys.size(), 1u);
    EXPECT_GT(player.greys.back(), 128);
  }
}

TEST(MoviePlayer, ChangesItsRateWithPictureAndSound) {
  Player player(ticking("mov", 4));
  MovieControl& movie = *player.movie;
  for (const double refused : {0.0, -1.0, 3.0, std::nan("")}) EXPECT_EQ(movie.SetRate(refused), 2);
  // The rate starts at 1: adding -1 would make it 0 and is refused, adding 1 makes it 2, so 4
  // seconds take 2.
  EXPECT_EQ(movie.AddRate(-1), 3);
  EXPECT_EQ(movie.AddRate(0), 0);
  EXPECT_EQ(movie.AddRate(1), 0);
  movie.Play();
  player.runToEnd();
  EXPECT_NEAR(player.time(), 2, 0.05);
  // Flashes and tones now come every 0.5 seconds, still more than the 0.3 that tonesIn needs.
  player.expectTogether(4);
}

TEST(MoviePlayer, StepsThroughItsPictures) {
  Player player({.container = "mp4", .pictures = 50});
  MovieControl& movie = *player.movie;
  movie.Play();
  player.run(0.42);
  EXPECT_EQ(movie.StepFrames(0), 3);
  // Pictures count from 0, so the number seen is also the next one's number. With 11 seen, the
  // steps lead to 11 and then to 31, whose grey is 16 + 31 % 8 * 32 = 240.
  const size_t before = player.greys.size();
  EXPECT_EQ(movie.StepFrames(1), 0);
  player.run(0.1);
  EXPECT_EQ(movie.GetState(), MovieState::kPaused);
  EXPECT_EQ(player.greys.size(), before + 1);
  movie.StepFrames(20);
  player.run(0.5);
  EXPECT_NEAR(player.greys.back(), 16 + (before + 20) % 8 * 32, 4);
  EXPECT_NEAR(static_cast<double>(movie.GetPosition()), static_cast<double>((before + 20) * kSecond / 25), 1e5);
  movie.Resume();
  player.run(0.1);
  movie.StepFrames(5);
  movie.Resume();  // before they were seen
  player.run(0.1);
  movie.Pause();
  const MovieTime position = movie.GetPosition();
  player.run(0.1);
  EXPECT_EQ(movie.GetPosition(), position);
  movie.Resume();
  player.runToEnd();
  // 0.42 seconds ran, 0.7 stood still, and the rest from picture 31 takes 19 / 25 = 0.76. Had the
  // five steps been carried out, the end would come 0.2 seconds earlier, so Resume drops them.
  EXPECT_NEAR(player.time(), 0.42 + 0.7 + (50 - before - 20) / 25.0, 0.1);
}

// The picture's end does not wait for the sound, nor the other way round.
TEST(MoviePlayer, EndsTwice) {
  for (const double sound : {0.5, 3.0}) {
    Player player({.container = "avi", .pictures = 25, .soundSeconds = sound});
    player.movie->Play();
    player.run(0.9);
    EXPECT_FALSE(player.movie->IsEndOfStream());
    player.run(0.2);
    EXPECT_TRUE(player.movie->IsEndOfStream());
    // IsEndOfStream looks at the pictures alone; IsCompleted waits for the sound too.
    EXPECT_EQ(player.movie->IsCompleted(), sound < 1);
    player.runToEnd();
    EXPECT_NEAR(player.time(), std::max(sound, 1.1), 0.1);
  }
}

TEST(MoviePlayer, BeginsAnewWithoutAGap) {
  Player player({.container = "mpeg", .pictures = 25});
  player.movie->Play();
  for (int round = 0; round < 5; ++round) {
    player.runToEnd();
    player.movie->Play();
    EXPECT_TRUE(player.movie->GetPicture()) << "the last one stays until the first comes";
    player.greys.clear();
    player.run(0.07);
    ASSERT_FALSE(player.greys.empty());
    EXPECT_NEAR(player.greys[0], 16, 4);
  }
}

// Displays that are as quick as the movie never ask quite evenly, whenever in a picture's time they do.
TEST(MoviePlayer, LeavesNoPictureOutForAnUnevenDisplay) {
  for (uint32_t phase = 0; phase < 20; phase += 2) {
    Player player({.container = "mp4", .rate = 50, .pictures = 50});
    player.movie->Play();
    player.look(phase);
    // At 50 pictures a second one lasts 20 ms. Steps of 22 and 18 keep that on average, and phase
    // moves the looks through the whole of a picture's time.
    for (uint32_t i = 0; !player.movie->IsEndOfStream(); ++i) player.look(i % 2 ? 18 : 22);
    EXPECT_GE(player.greys.size(), 49u) << phase;  // the first may be over before anybody looks
  }
}

// A game that is busy elsewhere misses pictures, and then sees the one that is due.
TEST(MoviePlayer, GoesOnWhileNobodyLooks) {
  Player player({.container = "mp4", .pictures = 250});
  player.movie->Play();
  player.run(8, 1900);
  const auto now = static_cast<int>(player.movie->GetPosition() * 25 / kSecond);
  // One picture more or less changes the grey by 32, and 4 are left for the coding.
  EXPECT_NEAR(player.greys.back(), 16 + now % 8 * 32, 36);
  while (!player.movie->IsCompleted() && player.time() < 20) sleepFor(10);
  EXPECT_NEAR(player.time(), 10, 0.1);
}

TEST(MoviePlayer, EndsDamagedMoviesLikeOthers) {
  for (const char* container : {"mpeg", "avi", "asf", "mpeg1video"}) {
    SCOPED_TRACE(container);
    const std::string whole = makeMovie({.container = container, .size = {320, 240}, .pictures = 100});
    for (const double part : {0.3, 0.7}) {
      Player player({});
      std::string data = whole.substr(0, static_cast<size_t>(static_cast<double>(whole.size()) * part));
      // The first 5000 bytes stay whole, so the movie can still be opened; behind them one byte in
      // 997 is overwritten.
      for (size_t i = 5000; i < data.size(); i += 997) data[i] = static_cast<char>(i);
      ASSERT_EQ(MoviePlayer::Open(&player.movie, *player.platform, sourceOf(data), false), 0);
      player.movie->Play();
      player.runToEnd();
      EXPECT_LT(player.time(), 10);
    }
  }
}

TEST(MoviePlayer, RefusesWhatCannotBeShown) {
  const auto platform = makeOfflinePlatform();
  // Without a size there are no pictures, but their number still sets the length of the sound, 1
  // second.
  const std::string sound = makeMovie({.container = "asf", .size = {}, .pictures = 25});
  std::unique_ptr<MovieControl> movie;
  MovieSource source = sourceOf(sound);
  EXPECT_EQ(MoviePlayer::Open(nullptr, *platform, source, false), 24);
  EXPECT_EQ(MoviePlayer::Open(&movie, *platform, {}, false), 1);
  EXPECT_EQ(MoviePlayer::Open(&movie, *platform, source, true), 7) << "only sound";
  EXPECT_FALSE(movie);
  EXPECT_EQ(MoviePlayer::Open(&movie, *platform, source, false), 0);
  EXPECT_EQ(movie->GetVideoSize(), Size{});
  source.container = kWindowsMedia;
  EXPECT_EQ(MoviePlayer::Open(&movie, *platform, source, false), 1) << "from an archive";
}

}  // namespace
}  // namespace vn
