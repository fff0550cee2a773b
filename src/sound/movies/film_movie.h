// A movie by its name, in one of the three ways to show it: what they have in common. It may stand without a movie,
// before the first one is opened, after one could not be, and when it was closed: then everything answers kNone, or 0
// where a length is asked. Its owner keeps it; FilmLibraries updates it in every frame.
#pragma once

#include <optional>

#include "framework/idle_drawing.h"
#include "sound/movies/film_libraries.h"

namespace vn {

class FilmMovie {
 public:
  static constexpr int kNone = -1;

  virtual ~FilmMovie();
  FilmMovie(const FilmMovie&) = delete;

  // The results are those of MovieControl.
  virtual int Play();
  virtual int Resume();
  virtual int Stop();
  int Pause() { return control_ ? control_->Pause() : kNone; }
  int Seek(MovieTime position) { return control_ ? control_->Seek(position) : kNone; }
  int AddRate(double change) { return control_ ? control_->AddRate(change) : kNone; }
  int SetRate(double rate) { return control_ ? control_->SetRate(rate) : kNone; }
  int SetVolume(int32_t volume);  // 0 to 256

  MovieTime GetDuration() const { return control_ ? control_->GetDuration() : 0; }
  MovieTime GetPosition() const { return control_ ? control_->GetPosition() : 0; }
  // A movie that the player does not want to see is over. Of one that cannot be opened nothing is known.
  std::optional<MovieState> GetState() const;
  Size GetVideoSize() const { return control_ ? control_->GetVideoSize() : Size{}; }

  virtual int StepFrames(int32_t) { return 2; }  // only movies in the window can
  virtual void SetShown(bool) {}                 // of those that are a part of the game's picture
  virtual int SetRect(const Rect& rect) = 0;     // where the picture goes

  virtual void Update() = 0;

  bool loop = false;  // at its end it plays again; any other stops

 protected:
  explicit FilmMovie(FilmLibraries& libraries);
  int open(FilmWay way, std::string_view name);  // as FilmLibraries::Open
  void close();
  // True when there is a new picture. The first one after the movie was started lets it appear, so that nothing old is
  // seen before.
  bool advance();
  void endWhen(bool over);

  std::unique_ptr<MovieControl> control_;  // null: there is no movie

 private:
  FilmLibraries& libraries_;
  bool leftOut_ = false;                       // since movies are not played here
  std::optional<IdleDrawing> drawsWhileIdle_;  // a movie has its own rate
  bool appears_ = false;                       // with its next picture
};

}  // namespace vn
