// A movie that is open, as the program sees it: the interface between the program and the movie libraries, which lie in
// src/film. Threads of its own make pictures and sound; the operations only tell them what to do, so that no frame of
// the game waits. Whoever shows the movie owns it. One thread calls the operations; one, perhaps another, takes the
// pictures.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "base/rect.h"

namespace vn {

class EngineBitmap;
class Platform;

using MovieTime = int64_t;
constexpr MovieTime kMovieSecond = 10'000'000, kMovieMillisecond = kMovieSecond / 1000;

// The numbers are what scripts see.
enum class MovieState : int32_t { kStopped = 0, kPlaying = 1, kPaused = 2, kChanging = 3 };

// Results count the steps of an operation: 0, or the one that failed.
class MovieControl {
 public:
  virtual ~MovieControl() = default;  // ends its threads, which takes no longer than a picture

  virtual int Play() = 0;    // from the beginning, also when it plays already. 2 cannot rewind; 3 cannot run
  virtual int Pause() = 0;   // counts; a stopped movie only counts. 2 failed
  virtual int Resume() = 0;  // runs when all pauses are taken back, a stopped movie from where it stands. 2 cannot run
  virtual int Stop() = 0;    // keeps the position
  // Keeps the state, but a stopped movie stands ready there like a paused one. 2 no such position; 3 cannot go there
  virtual int Seek(MovieTime position) = 0;
  virtual int StepFrames(int32_t count) = 0;  // pauses. 2 there are no pictures; 3 no such count; 4 cannot pause
  virtual int AddRate(double change) = 0;     // 3 no such rate
  virtual int SetRate(double rate) = 0;       // 1.0 is normal; the pitch follows. 2 no such rate
  virtual int SetVolume(int32_t hundredthsOfDecibel) = 0;  // -10000 silence to 0 full

  virtual MovieTime GetDuration() const = 0;  // 0: unknown
  virtual MovieTime GetPosition() const = 0;
  virtual MovieState GetState() const = 0;
  virtual Size GetVideoSize() const = 0;  // 0 x 0: only sound
  // The last picture has been seen, while the sound may go on. What shall play again is at its end earlier: as soon as
  // the new beginning would be heard right behind.
  virtual bool IsEndOfStream(bool playsAgain = false) const = 0;
  virtual bool IsCompleted(bool playsAgain = false) const = 0;  // the sound has been heard, too

  // Takes the picture that is due; true when it is another one than before.
  virtual bool Advance() = 0;
  virtual bool IsPictureDue() const = 0;   // Advance would take one
  virtual EngineBitmap* GetPicture() = 0;  // 32 bits, opaque; unchanged until the next Advance. Null: none yet
};

// Where the bytes of a movie come from.
struct MovieSource {
  std::string name;  // for the log
  uint64_t size = 0;
  // The bytes delivered. Called by threads of the movie, by one at a time.
  std::function<size_t(uint64_t position, std::span<uint8_t> target)> read;
  uint8_t container = 0;          // of an archived movie, by its extension: a MovieContainer
  bool heardInBackground = true;  // while the program is inactive
};
enum MovieContainer : uint8_t {
  kProgramStream = 0,
  kBareVideo = 1,
  kVideoCd = 2,
  kAvi = 3,
  kQuickTime = 4,
  kWindowsMedia = 6  // only played from files of their own
};

// What opening a movie can come to.
enum EDShowMovieErrorCode : int {
  kMovieOpen = 0,
  kNoMovieSource = 1,  // nothing to read, or a container that is not played from an archive
  kNoMovieDecoder = 4,
  kMovieNotRendered = 7,  // damaged, of an unknown kind, or without the pictures that are to be shown
  kNoPlaceForMovie = 24   // where to put the result
};

// What each movie library exports besides "GetDllVersion". A refused source stays the caller's.
using MovieFactory = int(std::unique_ptr<MovieControl>* movie, Platform& platform, const MovieSource& source);

}  // namespace vn
