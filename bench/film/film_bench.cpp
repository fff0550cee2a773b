// A movie of 1280 x 720 at 60 pictures a second, played in real time: what the game's thread works for each picture,
// how many pictures come late, and how long opening and closing take. Times are the best (or worst) of many, in ms.
#include <benchmark/benchmark.h>
#include <pixman.h>
#include <time.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "display/images/graphics_library.h"
#include "film/movie_maker.h"
#include "framework/settings.h"
#include "gamekit/pack.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/compositor/film_canvas_movie.h"
#include "objects/compositor/film_layer_movie.h"
#include "resources/game_folder.h"
#include "sound/movies/film_deck_movie.h"
#include "sound/sound_system.h"

namespace vn {
namespace {

constexpr int32_t kWidth = 1280, kHeight = 720;
constexpr int kRate = 60, kSeconds = 5;

// The thread's clock counts work and leaves out sleeping, as play needs it. OpenAndClose passes
// the monotonic clock instead, because there waiting counts too.
double milliseconds(clockid_t clock) {
  timespec time;
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

// Holds one movie twice, as the file OP.MPG and as ED.MPG within an archive, with a window, a
// canvas and a list of primitives to show it on. A benchmark opens a movie, attaches it to the
// canvas, the list or the window, and has play run it; compose chooses the way by whether the list
// is empty.
class Cinema {
 public:
  Cinema() : library_(GetLibrary()) {
    SetActiveGraphicsLibrary(library_.get());
    // All three ways are loaded here, before any measurement, so the first opening does not
    // include it.
    for (const FilmWay way : {FilmWay::kCanvas, FilmWay::kLayer, FilmWay::kDeck}) movies.Load(way);
    // Static, so the 60 * 5 = 300 pictures are encoded once for the process, although each
    // benchmark makes its own Cinema.
    static const std::string movie = makeMovie({.container = "mpeg",
                                                .size = {kWidth, kHeight},
                                                .rate = kRate,
                                                .pictures = kRate * kSeconds,
                                                .channels = 2,
                                                .bitRate = 8'000'000,
                                                .textured = true});
    game.make("OP.MPG", movie);
    const std::vector<gamekit::PackEntry> entries = {{"ED.MPG", {movie.begin(), movie.end()}}};
    game.make("FILMS.YRC", std::string(asText(gamekit::packArchive("FILMS.YRC", entries, {}))));
    // The archive has to be written into the folder before it can be mounted.
    game.files.MountArchive("FILMS.YRC", 1, {});
    game.platform->window().open({.client = {kWidth, kHeight}});
    game.platform->window().setPictureSize({kWidth, kHeight});
    screen.Create(kWidth, kHeight, 32, kWithOverlay);
    back_.Create(kWidth, kHeight);
  }
  ~Cinema() { SetActiveGraphicsLibrary(nullptr); }

  // Plays the movie as a game does that runs at the display's rate. The work of this thread for the pictures, best
  // first, and the number of refreshes that brought none.
  std::pair<std::vector<double>, int> play(FilmMovie& movie) {
    std::vector<double> works;
    int missing = 0;
    movie.Play();
    Window& window = game.platform->window();
    uint64_t next = counter();
    for (int frame = 0; movie.GetState() == MovieState::kPlaying; ++frame) {
      // The times to wake up are added up from the start rather than from the last frame, so one
      // late frame does not push back those after it.
      sleepUntil(next += kTicksPerSecond / kRate);
      const double start = milliseconds(CLOCK_THREAD_CPUTIME_ID);
      // The order matters: the movies move on first, then the frame is composed from them, and
      // then the window gets it.
      movies.Update();
      const ScreenFrame shown = compose(static_cast<uint32_t>(frame));
      // A film that the window shows by itself need not change the composed frame, so the window
      // is asked as well.
      const bool changed = !shown.changed.empty() || window.movieIsDue();
      window.update(shown.pixels, shown.pitch, shown.changed);
      if (changed) window.present(0);
      if (changed)
        works.push_back(milliseconds(CLOCK_THREAD_CPUTIME_ID) - start);
      else if (!works.empty())
        ++missing;
    }
    std::sort(works.begin(), works.end());
    return {works, missing};
  }

  ScreenFrame compose(uint32_t frame) {
    // With no primitives the canvas supplies the frame; otherwise the list is drawn into back_,
    // and only where it reports changes. No changes leave places_ empty, which play takes as a
    // refresh without a picture.
    if (primitives.size() == 0) return screen.PresentChanges(true);
    places_.clear();
    primitives.TakeChanges(frame, places_);
    for (const Rect& place : places_) primitives.DrawAll(back_, place);
    // The frame points into back_, so its pixels last until the next call draws over them.
    return {reinterpret_cast<const uint32_t*>(back_.pixels()), back_.pitch(), places_};
  }

  double pixmanCopy() {
    // Filling the vectors touches their memory before the clock starts. The images use this memory
    // without owning it, so they are released before the vectors go.
    std::vector<uint32_t> pixels[2] = {std::vector<uint32_t>(kWidth * kHeight, 1),
                                       std::vector<uint32_t>(kWidth * kHeight, 2)};
    pixman_image_t* images[2];
    for (int i : {0, 1})
      images[i] = pixman_image_create_bits(PIXMAN_x8r8g8b8, kWidth, kHeight, pixels[i].data(), kWidth * 4);
    double best = std::numeric_limits<double>::max();
    for (int i = 0; i < 100; ++i) {
      const double start = milliseconds(CLOCK_THREAD_CPUTIME_ID);
      pixman_image_composite32(PIXMAN_OP_SRC, images[0], nullptr, images[1], 0, 0, 0, 0, 0, 0, kWidth, kHeight);
      best = std::min(best, milliseconds(CLOCK_THREAD_CPUTIME_ID) - start);
    }
    for (pixman_image_t* image : images) pixman_image_unref(image);
    return best;
  }

 private:
  std::unique_ptr<GraphicsLibrary> library_;
  PixelSurface back_;
  std::vector<Rect> places_;

 public:
  // The order of these members matters: sound is built from game, and movies from game, sound and
  // config. They are destroyed in reverse.
  GameFolder game;
  SoundSystem sound{game.platform->mixer(), game.files};
  AppConfig config;
  FilmLibraries movies{*game.platform, game.files, sound, config};
  SceneOverlayCanvas screen;
  PriorityRegistry primitives;
};

void report(benchmark::State& state, Cinema& cinema, FilmMovie& movie) {
  std::pair<std::vector<double>, int> played;
  for (auto _ : state) played = cinema.play(movie);
  const std::vector<double>& works = played.first;
  // Without this check the indices below would reach into an empty list.
  if (works.empty()) return state.SkipWithError("no pictures");
  state.counters["pictures"] = static_cast<double>(works.size());
  state.counters["missing"] = played.second;
  state.counters["median_ms"] = works[works.size() / 2];
  // The times are sorted upwards, so this is the value a twentieth of the way in: with 300
  // pictures number 15, not the minimum, which a single lucky frame could set.
  state.counters["best_ms"] = works[works.size() / 20];
  state.counters["pixman_copy_ms"] = cinema.pixmanCopy();
}

void OnCanvas(benchmark::State& state) {
  Cinema cinema;
  // Declared after cinema and so destroyed before it, while the libraries it refers to still
  // exist.
  FilmCanvasMovie movie(cinema.movies);
  movie.Open("OP.MPG", 0, 0);
  cinema.screen.GetStage()->mainList.Insert(&movie, 100, 0);
  report(state, cinema, movie);
}
BENCHMARK(OnCanvas)->Iterations(1)->Unit(benchmark::kSecond);

void OnDisplay(benchmark::State& state) {
  Cinema cinema;
  FilmLayerMovie movie(cinema.movies);
  movie.Open("OP.MPG", 0, 0);
  // One entry in this list is enough to make compose draw the primitives instead of the canvas.
  cinema.primitives.AddAfterEqual(&movie, 0, 0);
  report(state, cinema, movie);
}
BENCHMARK(OnDisplay)->Iterations(1)->Unit(benchmark::kSecond);

void InWindow(benchmark::State& state) {
  Cinema cinema;
  FilmDeckMovie movie(cinema.movies, cinema.game.platform->window());
  movie.Open("OP.MPG");
  report(state, cinema, movie);
}
BENCHMARK(InWindow)->Iterations(1)->Unit(benchmark::kSecond);

void OpenAndClose(benchmark::State& state) {
  Cinema cinema;
  FilmCanvasMovie movie(cinema.movies);
  const auto now = [] { return milliseconds(CLOCK_MONOTONIC); };
  std::vector<double> opening[2], closing;
  for (auto _ : state) {
    // Even rounds open the loose file and odd ones the archived one. At least two rounds are
    // needed, or one of the lists read below would be empty; the 50 give 25 each.
    const size_t archived = closing.size() % 2;
    double start = now();
    movie.Open(archived ? "ED.MPG" : "OP.MPG", 0, 0);
    opening[archived].push_back(now() - start);
    movie.Play();
    // Closes at different moments of playing: after 0, 7, 14 and so on up to 98 ms, then 5 ms in
    // round 15.
    sleepFor(static_cast<uint32_t>(closing.size() * 7 % 100));
    start = now();
    movie.Reset();
    closing.push_back(now() - start);
  }
  state.counters["first_open_ms"] = opening[0].front();
  state.counters["open_ms"] = *std::min_element(opening[0].begin(), opening[0].end());
  state.counters["open_archived_ms"] = *std::min_element(opening[1].begin(), opening[1].end());
  std::sort(closing.begin(), closing.end());
  state.counters["close_median_ms"] = closing[closing.size() / 2];
  state.counters["close_worst_ms"] = closing.back();
}
BENCHMARK(OpenAndClose)->Iterations(50)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vn
