// Movies as scripts play them, and as effects and scenes show them.
#include <gtest/gtest.h>

#include "film/movie_maker.h"
#include "gamekit/pack.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/compositor/color_rect_sprite.h"
#include "scenario/game_fixture.h"
#include "sound/movies/film_deck_movie.h"

namespace vn {
namespace {

// The grey of a picture of the movie that MovieRecipe makes by itself.
int greyOf(int picture) { return 16 + picture % 8 * 32; }

// A game with a small screen and its film libraries, driven by commands as a script would call
// them. Tests let time pass with frames and then read pixels, either from the game's own picture
// or from what the window shows.
class FilmCommands : public testing::Test {
 protected:
  FilmCommands() {
    for (const FilmWay way : {FilmWay::kCanvas, FilmWay::kDeck}) game.movies.Load(way);
    game.make("ONE.MPG", makeMovie({.pictures = 25}));  // 64 x 48, one second
    game.platform->window().open({.client = kScreen});
    game.platform->window().setPictureSize(kScreen);
    screen.Create(kScreen.width, kScreen.height, 32, kWithOverlay);
    screen.GetStage()->SetBackgroundColorValue(0x0000FF, true);
    game.display.SetScreenImage(&screen);
  }

  int32_t call(const std::string& name, const std::vector<ArgValue>& values = {}) { return game.call(name, values); }
  void frames(int count) {
    while (count-- > 0) game.RunFrame();
  }
  // Reads the green byte alone. It is 0 in the blue background, 16 or more in the movie's greys
  // and 0xC0 in the sprites, so one number tells them apart.
  int pixel(int32_t x, int32_t y) { return static_cast<int>(screen.GetSurface()->GetPixel(x, y) >> 8 & 0xFF); }
  // Presents first, because a movie in the window is laid over the game's picture and is not found
  // in screen.
  int shownPixel(int32_t x, int32_t y) {
    game.platform->window().present(0);
    const std::vector<uint32_t> shown = game.platform->window().shownPicture();
    return static_cast<int>(shown[static_cast<size_t>(y * kScreen.width + x)] >> 8 & 0xFF);
  }

  static constexpr Size kScreen{320, 240};
  // Declared before game and so destroyed after it, as game.display is given a pointer to it.
  SceneOverlayCanvas screen;
  GameFixture game;
};

TEST_F(FilmCommands, PlayAMovieAmongTheSprites) {
  ColorRectSprite front;
  front.Setup(10, 10, 0xFF00C000, 0, 0);
  // Higher numbers stand further back: the sprite at 50 covers a corner of the movie at 100.
  screen.GetStage()->mainList.Insert(&front, 50, 0);
  ASSERT_EQ(call("OpenMovie", {"ONE.MPG", 0, 100}), 0);
  EXPECT_EQ(call("GetMovieWidth"), 64);
  EXPECT_EQ(call("GetMovieHeight"), 48);
  EXPECT_NEAR(call("GetMovieLength"), 1000, 100);
  frames(3);
  EXPECT_EQ(pixel(30, 30), 0) << "before it runs";

  EXPECT_EQ(call("PlayMovie"), 0);
  frames(32);
  // The states met in these tests are 1 while it plays, 0 when it has ended, 2 after single steps
  // and 3 when it could not be opened.
  EXPECT_EQ(call("GetMovieState"), 1);
  const int picture = call("GetMoviePosition") / 40;
  // Position 520 would be picture 13, and 13 % 8 is 5, so grey 176. The tolerance allows for one
  // picture more or less, a step of 32, and 4 for lossy coding. Where the greys fall from 240 back
  // to 16 it does not suffice, so change the number of frames with care.
  EXPECT_NEAR(pixel(30, 30), greyOf(picture), 36);
  EXPECT_EQ(pixel(5, 5), 0xC0) << "what stands before it";
  EXPECT_EQ(pixel(100, 30), 0) << "beside it";

  // As large as wanted, also through its node.
  EXPECT_EQ(call("SetMovieRect", {100, 100, 260, 220}), 0);
  frames(1);
  EXPECT_EQ(pixel(30, 30), 0);
  EXPECT_GT(pixel(259, 219), 8);
  const int32_t node = call("GetMovieNode");
  ASSERT_TRUE(node);
  // The rectangle gave edges, not a size: 260 - 100 by 220 - 100 is 160 x 120. Moved to 0, 0 it
  // covers 30, 30 but no longer 259, 219.
  game.world->handles.find<DrawNode>(static_cast<Handle>(node))->SetPosition(0, 0);
  frames(1);
  EXPECT_GT(pixel(30, 30), 8);
  EXPECT_EQ(pixel(259, 219), 0);

  frames(40);
  EXPECT_EQ(call("GetMovieState"), 0) << "at its end";
  EXPECT_GT(pixel(30, 30), 8) << "the last picture stays";
  EXPECT_EQ(call("StopMovie"), 0);
  frames(2);
  EXPECT_EQ(pixel(30, 30), 0);
  const auto* const sprite = game.world->handles.find<DrawNode>(static_cast<Handle>(node));
  EXPECT_EQ(call("PlayMovie"), 0);
  // The node is the same as before, but it must stay hidden until a new picture has come, or the
  // old one would flash up.
  EXPECT_FALSE(sprite->IsVisible()) << "with its last picture";
  frames(3);
  EXPECT_TRUE(sprite->IsVisible());
  EXPECT_EQ(call("CloseMovie"), 0);
  EXPECT_EQ(call("GetMovieNode"), 0);
}

TEST_F(FilmCommands, ScaleMoviesSmoothly) {
  game.make("FINE.MPG", makeMovie({.size = {256, 192}, .pictures = 25, .bitRate = 8'000'000, .textured = true}));
  ASSERT_EQ(call("OpenMovie", {"FINE.MPG", 0, 100}), 0);
  call("PlayMovie");
  frames(10);
  // Paused, so that all the measurements below are of one picture.
  call("PauseMovie");
  frames(1);
  const auto mean = [&](int32_t left, int32_t top, int32_t size) {
    int sum = 0;
    for (int32_t i = 0; i < size * size; ++i) sum += pixel(left + i % size, top + i / size);
    return sum / (size * size);
  };
  std::vector<int> whole;
  // Means of 32 blocks of 8 x 8, from row 96 on. At an eighth of the size each block becomes one
  // pixel of row 96 / 8 = 12, which must be near the mean; picking one pixel out of 64 could miss
  // it.
  for (int32_t x = 0; x < 256; x += 8) whole.push_back(mean(x, 96, 8));
  call("SetMovieRect", {0, 0, 32, 24});
  frames(1);
  for (int32_t x = 0; x < 32; ++x) EXPECT_NEAR(pixel(x, 12), whole[static_cast<size_t>(x)], 3) << x;

  call("SetMovieRect", {0, 0, 1024, 768});
  frames(1);
  // At four times the size, repeated pixels would make three of four neighbours equal, about 224
  // of the 299 pairs. Fewer than 150 means that greys are blended in between.
  int steps = 0;  // of the same grey
  for (int32_t x = 1; x < 300; ++x) steps += pixel(x, 100) == pixel(x - 1, 100);
  EXPECT_LT(steps, 150);
}

TEST_F(FilmCommands, PlayAMovieInTheWindow) {
  ASSERT_EQ(call("OpenMovie", {"ONE.MPG", 1, 0}), 0);
  EXPECT_EQ(call("SetMovieRect", {100, 100, 200, 200}), 0);
  EXPECT_EQ(call("PlayMovie"), 0);
  frames(20);
  EXPECT_GT(shownPixel(150, 150), 8);
  EXPECT_EQ(shownPixel(99, 150), 0);
  EXPECT_EQ(pixel(150, 150), 0) << "the game's own picture is as it was";

  EXPECT_EQ(call("StepMovieFrame"), 0);
  EXPECT_EQ(call("StepMovieFrames", {5}), 0);
  // Steps leave the movie paused, so once they are done its position must hold.
  frames(2);
  const int32_t position = call("GetMoviePosition");
  frames(5);
  EXPECT_EQ(call("GetMovieState"), 2);
  EXPECT_EQ(call("GetMoviePosition"), position);
  EXPECT_EQ(call("ResumeMovie"), 0);
  call("SetMovieLoop", {1});
  // Longer than the movie, so only the loop can keep it playing.
  frames(100);
  EXPECT_EQ(call("GetMovieState"), 1);
  call("SetMovieLoop", {0});
  frames(100);
  EXPECT_EQ(call("GetMovieState"), 0);
  EXPECT_GT(shownPixel(150, 150), 8) << "until it is closed";
  call("StopMovie");
  EXPECT_EQ(shownPixel(150, 150), 0);
  EXPECT_EQ(call("StepMovieFrames", {5}), 0);
  call("SeekMovie", {0});
  call("StepMovieFrames", {5});
  frames(5);
  // Five steps from the beginning end at the fifth picture, number 4, and 4 * 40 is 160.
  EXPECT_NEAR(call("GetMoviePosition"), 160, 20) << "also while it is not seen";
  call("PlayMovie");
  EXPECT_EQ(shownPixel(150, 150), 0) << "before its first picture";
  frames(5);
  EXPECT_GT(shownPixel(150, 150), 8);
  call("CloseMovie");
  EXPECT_EQ(shownPixel(150, 150), 0);
}

TEST_F(FilmCommands, PlayAMovieWithoutAScreenImage) {
  game.settings.user.screenCanvas = 0;
  game.movies.Load(FilmWay::kLayer);
  game.display.SetScreenImage(nullptr);
  game.display.screenSize = kScreen;
  PixelSurface& back = *game.display.GetBackSurface();
  // Takes one byte of a 4-byte pixel, which is enough for a grey. Each look runs a frame and may
  // move the movie on, which the tolerance below allows for.
  const auto seen = [&](int32_t x, int32_t y) {
    frames(1);
    game.display.primitives.DrawAll(back, back.bounds());
    return int{back.pixels()[y * back.pitch() + 4 * x]};
  };
  ASSERT_EQ(call("OpenMovie", {"ONE.MPG", 0, 100}), 0);
  EXPECT_EQ(call("SetMovieRect", {100, 100, 260, 220}), 0);
  EXPECT_EQ(call("PlayMovie"), 0);
  EXPECT_EQ(call("GetMovieNode"), 0);
  frames(32);
  EXPECT_NEAR(seen(255, 215), greyOf(call("GetMoviePosition") / 40), 36);
  EXPECT_EQ(seen(99, 100), 0);
  frames(60);
  EXPECT_EQ(call("GetMovieState"), 0);
  std::vector<Rect> places;
  // Takes the changes so far, and places is emptied, so the second call reports only what one more
  // frame adds. The last picture of an ended movie must not be drawn again each frame.
  game.display.primitives.TakeChanges(1, places);
  places.clear();
  frames(1);
  game.display.primitives.TakeChanges(2, places);
  EXPECT_TRUE(places.empty()) << "while it stands";
  call("CloseMovie");
  EXPECT_EQ(game.display.primitives.size(), 0u);
}

TEST_F(FilmCommands, BearThatThereIsNoMovie) {
  // These commands answer -1 when there is no movie. Their order counts: all[4] below is
  // SetMovieRect.
  const auto answers = [&] {
    std::vector<int32_t> all;
    for (const char* name : {"PlayMovie", "StopMovie", "PauseMovie", "ResumeMovie", "SetMovieRect", "SeekMovie",
                             "SetMovieVolume", "AddMovieRate", "SetMovieRate"}) {
      all.push_back(call(name, {0, 0, 0, 0}));
    }
    return all;
  };
  EXPECT_EQ(answers(), std::vector<int32_t>(9, -1));
  for (const char* name : {"GetMovieLength", "GetMovieWidth", "GetMovieHeight", "GetMoviePosition", "GetMovieState",
                           "GetMovieNode", "SetMovieLoop", "CloseMovie"}) {
    EXPECT_EQ(call(name, {1}), 0) << name;
  }
  EXPECT_EQ(call("StepMovieFrame"), 2);

  // One that could not be opened stays, and has no more to say.
  for (const int inWindow : {0, 1}) {
    EXPECT_EQ(call("OpenMovie", {"NONE.MPG", inWindow, 0}), 4);
    std::vector<int32_t> all(9, -1);
    all[4] = inWindow ? -1 : 0;  // it still has a place
    EXPECT_EQ(answers(), all);
    EXPECT_EQ(call("GetMovieState"), 3);
    frames(2);
    game.settings.config.playMovies = 0;  // scripts wait for the end of what the player does not want to see
    // The state is then 0 and not 3, so to a waiting script the movie has already ended.
    EXPECT_EQ(call("OpenMovie", {"ONE.MPG", inWindow, 0}), 1);
    EXPECT_EQ(call("GetMovieState"), 0);
    game.settings.config.playMovies = 1;
  }
}

TEST_F(FilmCommands, OpenFilesAndArchives) {
  const std::string mpeg = makeMovie({.pictures = 10}), wmv = makeMovie({.container = "asf", .pictures = 10}),
                    wma = makeMovie({.container = "asf", .size = {}, .pictures = 10});
  const auto bytes = [](const std::string& text) { return Bytes(text.begin(), text.end()); };
  const std::vector<gamekit::PackEntry> entries = {
      {"A.MPG", bytes(mpeg)}, {"A.OGV", bytes(mpeg)}, {"A.WMV", bytes(wmv)}, {"A.AVI", bytes("no movie")}};
  game.make("FILMS.YRC", std::string(asText(gamekit::packArchive("FILMS.YRC", entries, {.compress = false}))));
  ASSERT_EQ(game.files.MountArchive("FILMS.YRC", 1, {}), 0);
  game.make("B.WMV", wmv);
  game.make("B.WMA", wma);
  game.make("B.BIN", mpeg);
  game.make("B.AVI", "no movie");
  // Names with A lie in the archive, those with B are loose files. A.OGV holds the bytes of A.MPG
  // and yet gets 3, so the name counts there, while the loose B.BIN opens by its content. A WMV
  // opens only as a loose file. B.WMA has sound but no pictures, which only the window takes.
  const struct {
    const char* name;
    int canvas, window;
  } cases[] = {{"A.MPG", 0, 0}, {"A.OGV", 3, 3}, {"A.WMV", 6, 6}, {"A.AVI", 6, 6}, {"B.WMV", 0, 0},
               {"B.WMA", 6, 0}, {"B.BIN", 0, 0}, {"B.AVI", 6, 6}, {"", 2, 2},      {"C.MPG", 4, 4}};
  for (const auto& c : cases) {
    EXPECT_EQ(call("OpenMovie", {c.name, 0, 0}), c.canvas) << c.name;
    EXPECT_EQ(call("OpenMovie", {c.name, 1, 0}), c.window) << c.name;
  }
}

TEST_F(FilmCommands, NeedLibrariesOfTheRightVersion) {
  // The fixture has already loaded a library for this way. A load that fails must let go of it
  // too, so that OpenMovie answers 1 instead of using the old one.
  EXPECT_FALSE(game.movies.Load(FilmWay::kCanvas, "filmdeck"));
  EXPECT_FALSE(game.movies.IsLoaded(FilmWay::kCanvas));
  EXPECT_FALSE(game.movies.Load(FilmWay::kDeck, "nothing"));
  EXPECT_EQ(call("OpenMovie", {"ONE.MPG", 0, 0}), 1);
  EXPECT_EQ(call("OpenMovie", {"ONE.MPG", 1, 0}), 1);
}

// The last moments of a sound fade away after its movie was closed, and perhaps after the program has let go of the
// libraries.
TEST(FilmLibraries, MayGoWhileAMovieIsHeard) {
  const auto platform = makeOfflinePlatform({.recordSound = true});
  const TemporaryFolder folder;
  // A constant wave of 0.5 does not pass through zero by itself, so a last sample of 0 means that
  // the sound has really gone.
  folder.make("ONE.MPG", makeMovie({.pictures = 25, .wave = [](double) { return 0.5; }}));
  FileSystem files(platform->disk(), platform->system());
  files.paths().InitBaseDirectory(folder.path());
  {
    const SoundSystem sound(platform->mixer(), files);
    const AppConfig config;
    FilmLibraries movies(*platform, files, sound, config);
    movies.Load(FilmWay::kDeck);
    // Declared last and so closed first, with the libraries following at once. That happens half a
    // second into a movie of one second, while it is still heard.
    FilmDeckMovie movie(movies, platform->window());
    ASSERT_EQ(movie.Open("ONE.MPG"), 0);
    movie.Play();
    sleepFor(500);
  }
  sleepFor(500);
  EXPECT_EQ(platform->takeSound().back(), 0);
}

// --- The effect.

TEST_F(FilmCommands, TheEffectShowsAMovieUntilItEnds) {
  struct Case {
    bool front, loop;
    int32_t priority;
  };
  ColorRectSprite other;
  other.Setup(10, 10, 0xFF00C000, 0, 0);
  screen.GetStage()->mainList.Insert(&other, 50, 0);
  const int32_t page = static_cast<int32_t>(game.world->handles.handleOf(&screen, Family::kImage));
  // The other sprite stands at 50, so only the movie at 100 leaves it in sight. After 110 frames
  // the movie has run out, and only the effect that loops may still be running.
  for (const Case& c : {Case{false, false, 100}, Case{true, false, 0}, Case{false, true, 20}}) {
    const int32_t task = call("StartLayerEffect", {page, "sp_movie", "ONE.MPG", c.front, 0, 0, c.priority, c.loop, 0});
    ASSERT_TRUE(task);
    frames(30);
    EXPECT_GT(pixel(30, 30), 8);
    EXPECT_EQ(pixel(5, 5) == 0xC0, c.priority > 50);
    frames(80);
    EXPECT_EQ(call("IsTaskRunning", {task}) != 0, c.loop);
    if (c.loop) {
      EXPECT_EQ(call("ControlLayerEffect", {task, 1}), 1);
      EXPECT_EQ(call("ControlLayerEffect", {task, 0}), 0);
      frames(80);
    }
    EXPECT_FALSE(call("IsTaskRunning", {task}));
    EXPECT_EQ(pixel(30, 30), 0) << "it has gone";
    EXPECT_EQ(pixel(5, 5), 0xC0);
  }
  // A start that fails must leave nothing behind: the one entry still in the list is the test's
  // own sprite.
  EXPECT_EQ(call("StartLayerEffect", {page, "sp_movie", "NONE.MPG", 1, 0, 0, 0, 0, 0}), 0);
  EXPECT_FALSE(screen.GetStage()->noBackground);
  EXPECT_EQ(screen.GetStage()->mainList.entries().size(), 1u);
}

}  // namespace
}  // namespace vn
