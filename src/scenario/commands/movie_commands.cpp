// The one movie that scripts play by command: in the window above the game, or in the game's picture, where it stands
// among the sprites of the screen image or, in games without one, among the display's primitives. Times are
// milliseconds, volumes 0 to 256, rates 16.16 numbers. Without a movie nothing happens.
#include "display/screen/display.h"
#include "framework/settings.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/film_canvas_movie.h"
#include "objects/compositor/film_layer_movie.h"
#include "platform/platform.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "sound/movies/film_deck_movie.h"

namespace vn {
namespace {

// These commands steer the single movie held in game.movie. CmdOpenMovie destroys the old one,
// makes one of three kinds and stores it whatever its opening answered. The other commands then
// reach it through that pointer, mostly by withMovie, which answers a fixed value when the pointer
// is empty. A movie for the picture is hidden as it is made, and is put into a drawing list only
// when it opened.
constexpr double kOne = 65536;

// The answer without a movie is chosen by each command: -1 for those that steer it, 0 for those
// that ask, 2 for those that step frames. The cast takes numbers and enums alike, so a lambda may
// answer a MovieState.
template <class Use>
int32_t withMovie(Game& game, int32_t none, Use use) {
  return game.movie ? static_cast<int32_t>(use(*game.movie)) : none;
}

int32_t CmdCloseMovie(Game& game, const Args&) {
  game.movie.reset();
  return 0;
}

// Without a stage it plays and is not seen.
int openOnCanvas(Game& game, std::string_view name, uint32_t priority) {
  // Built apart and moved into game.movie at the end. Moving the pointer does not move the object,
  // so the one given to the list stays valid.
  auto movie = std::make_unique<FilmCanvasMovie>(game.movies);
  const int code = movie->Open(name, 0, 0);
  movie->SetVisible(false);
  DrawStage* stage = ResolveStage(game.display.GetScreenImage());
  // A missing stage does not alter the answer: the script still gets the code of Open.
  if (code == 0 && stage) stage->mainList.Insert(movie.get(), priority, 0);
  game.movie = std::move(movie);
  return code;
}

int openOnDisplay(Game& game, std::string_view name) {
  auto movie = std::make_unique<FilmLayerMovie>(game.movies);
  const int code = movie->Open(name, 0, 0);
  movie->SetVisible(false);
  // Priority and tag are both 0 here. The priority that the script gave counts on the canvas only.
  if (code == 0) game.display.primitives.AddAfterEqual(movie.get(), 0, 0);
  game.movie = std::move(movie);
  return code;
}

int openInWindow(Game& game, std::string_view name) {
  auto movie = std::make_unique<FilmDeckMovie>(game.movies, game.platform.window());
  const int code = movie->Open(name);
  game.movie = std::move(movie);
  return code;
}

// One that cannot be opened stays the current movie, which then answers as if there were none.
int32_t CmdOpenMovie(Game& game, const Args& args) {
  // The old movie goes before the new one is made, so it is gone even when the new one cannot be
  // opened.
  game.movie.reset();
  const std::string_view name = args.text(0);
  // The flag for the window decides first; the setting about the canvas is asked only without it.
  if (args.flag(1)) return openInWindow(game, name);
  return game.settings.user.screenCanvas ? openOnCanvas(game, name, args.word(2)) : openOnDisplay(game, name);
}

// Without a movie the flag is lost: nothing keeps it for the one opened next.
int32_t CmdSetMovieLoop(Game& game, const Args& args) {
  if (game.movie) game.movie->loop = args.flag(0);
  return 0;
}

// What is pressed already does not end it.
int32_t CmdPlayMovie(Game& game, const Args&) {
  // Comes before Play, and is done even when there is no movie to play.
  game.screenInput.Spend();
  return withMovie(game, -1, [](FilmMovie& movie) { return movie.Play(); });
}
int32_t CmdStopMovie(Game& game, const Args&) {
  return withMovie(game, -1, [](FilmMovie& movie) {
    // Hidden first, then stopped; only the code of Stop is answered.
    movie.SetShown(false);
    return movie.Stop();
  });
}
int32_t CmdPauseMovie(Game& game, const Args&) {
  return withMovie(game, -1, [](FilmMovie& movie) { return movie.Pause(); });
}
int32_t CmdResumeMovie(Game& game, const Args&) {
  return withMovie(game, -1, [](FilmMovie& movie) { return movie.Resume(); });
}

int32_t CmdSetMovieRect(Game& game, const Args& args) {
  const Rect rect{args.number(0), args.number(1), args.number(2), args.number(3)};
  return withMovie(game, -1, [&](FilmMovie& movie) { return movie.SetRect(rect); });
}

int32_t CmdGetMovieLength(Game& game, const Args&) {
  // A movie counts time in units of which kMovieMillisecond make one millisecond: length and
  // position are divided by it, and CmdSeekMovie multiplies by it.
  return withMovie(game, 0, [](FilmMovie& movie) { return movie.GetDuration() / kMovieMillisecond; });
}
int32_t CmdGetMovieWidth(Game& game, const Args&) {
  return withMovie(game, 0, [](FilmMovie& movie) { return movie.GetVideoSize().width; });
}
int32_t CmdGetMovieHeight(Game& game, const Args&) {
  return withMovie(game, 0, [](FilmMovie& movie) { return movie.GetVideoSize().height; });
}
int32_t CmdSeekMovie(Game& game, const Args& args) {
  return withMovie(game, -1, [&](FilmMovie& movie) { return movie.Seek(args.number(0) * kMovieMillisecond); });
}
int32_t CmdGetMoviePosition(Game& game, const Args&) {
  return withMovie(game, 0, [](FilmMovie& movie) { return movie.GetPosition() / kMovieMillisecond; });
}
int32_t CmdGetMovieState(Game& game, const Args&) {
  // 0 means no movie. A movie that cannot name its state just now answers kChanging.
  return withMovie(game, 0, [](FilmMovie& movie) { return movie.GetState().value_or(MovieState::kChanging); });
}

int32_t CmdSetMovieVolume(Game& game, const Args& args) {
  return withMovie(game, -1, [&](FilmMovie& movie) { return movie.SetVolume(args.number(0)); });
}
int32_t CmdStepMovieFrame(Game& game, const Args&) {
  return withMovie(game, 2, [](FilmMovie& movie) { return movie.StepFrames(1); });
}
int32_t CmdStepMovieFrames(Game& game, const Args& args) {
  return withMovie(game, 2, [&](FilmMovie& movie) { return movie.StepFrames(args.number(0)); });
}
int32_t CmdAddMovieRate(Game& game, const Args& args) {
  // Signed, so that a rate can also be lowered: -32768 / 65536 adds -0.5.
  return withMovie(game, -1, [&](FilmMovie& movie) { return movie.AddRate(args.number(0) / kOne); });
}
int32_t CmdSetMovieRate(Game& game, const Args& args) {
  // Unsigned, unlike the step in CmdAddMovieRate: 98304 / 65536 gives 1.5, and no argument makes a
  // negative rate.
  return withMovie(game, -1, [&](FilmMovie& movie) { return movie.SetRate(args.word(0) / kOne); });
}

int32_t CmdGetMovieNode(Game& game, const Args& args) {
  // Only a movie opened on the canvas has a handle as a node. The cast gives null for the other
  // two kinds and also for no movie, and both answer 0.
  const auto* movie = dynamic_cast<FilmCanvasMovie*>(game.movie.get());
  return movie ? static_cast<int32_t>(args.handles().handleOf(movie, Family::kNode)) : 0;
}

}  // namespace

CommandFamily movieCommands() {
  return {
      COMMAND(CmdOpenMovie),        COMMAND(CmdCloseMovie),    COMMAND(CmdSetMovieLoop),   COMMAND(CmdPlayMovie),
      COMMAND(CmdStopMovie),        COMMAND(CmdPauseMovie),    COMMAND(CmdResumeMovie),    COMMAND(CmdSetMovieRect),
      COMMAND(CmdGetMovieLength),   COMMAND(CmdGetMovieWidth), COMMAND(CmdGetMovieHeight), COMMAND(CmdSeekMovie),
      COMMAND(CmdGetMoviePosition), COMMAND(CmdGetMovieState), COMMAND(CmdSetMovieVolume), COMMAND(CmdStepMovieFrame),
      COMMAND(CmdStepMovieFrames),  COMMAND(CmdAddMovieRate),  COMMAND(CmdSetMovieRate),   COMMAND(CmdGetMovieNode),
  };
}

}  // namespace vn
