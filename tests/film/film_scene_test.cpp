// A movie that a scene shows goes on in a saved game.
#include "film/movie_maker.h"
#include "objects/compositor/stage_canvas.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

// The scene runs twice: read saves slot 0, 1 at 2000 while the movie shows, then play runs a MAIN
// that loads that slot.
TEST(FilmScene, SavesAMovieWithTheScene) {
  SceneReader game;
  game.settings.config.noWaits = 1;
  game.movies.Load(FilmWay::kCanvas);
  game.make("ONE.MPG", makeMovie({.pictures = 25, .grey = [](int) { return 255; }}));
  game.scene("A", "[SpMovie \"ONE.MPG\", 1, 0, 0, 100, 100, 50]あい\n\nうえ");
  std::vector<uint32_t> seen;
  const auto look = [&] { seen.push_back(game.game->scene->page(0)->GetSurface()->GetPixel(130, 130) & 0xFFFFFF); };
  // Queued once before read and once before play, so each run adds one pixel to seen and makes two
  // clicks, one for each page.
  const auto loads = [&] { game.at(3000, look).at(3100, [&] { game.click(); }).at(3200, [&] { game.click(); }); };
  game.at(2000, [&] { EXPECT_EQ(game.game->saves.SaveSlotFile(0, 1), 0); });
  loads();
  game.read("A");
  loads();
  game.add("MAIN", game.variables + "NvsStartFrame(0, 0, 0)\nif LoadSlot(0, 1) == 0 { NvsRunScript(-1, 0) }");
  game.play();
  EXPECT_EQ(game.pages(), "あい\nうえ\n") << game.log;
  ASSERT_EQ(seen.size(), 2u);
  // The colour is compared as one number: 0xF0F0F1 passes, 0xEFFFFF fails.
  for (const uint32_t pixel : seen) EXPECT_GT(pixel, 0xF0F0F0u);
}

TEST(FilmScene, AMovieGoesWithItsPicture) {
  SceneReader game;
  game.settings.config.noWaits = 1;
  game.movies.Load(FilmWay::kCanvas);
  game.make("ONE.MPG", makeMovie({.pictures = 25, .grey = [](int) { return 255; }}));
  game.scene("A", "[SpMovie \"ONE.MPG\", 0, 0, 0, 100, 100, 50]あ\n\n[CrossToBlack 100]い\n\n[CrossToBlack 100]う");
  std::string seen;
  const auto look = [&] {
    const uint32_t pixel = game.game->scene->page(0)->GetSurface()->GetPixel(130, 130) & 0xFFFFFF;
    // A pixel caught between white and black gives a question mark, so an unfinished crossing
    // fails the comparison below.
    seen += pixel > 0xF0F0F0u ? "1" : pixel == 0 ? "0" : "?";
  };
  // A look comes 100 before the click that ends its page and, from the second page on, 900 after
  // the click before it, which leaves the crossing time to finish.
  for (const uint32_t page : {1, 2, 3}) game.at(page * 1000, look).at(page * 1000 + 100, [&] { game.click(); });
  game.read("A");
  EXPECT_EQ(seen, "100") << game.log;
}

}  // namespace
}  // namespace vn
