// The movie libraries, and the movies that are open. There are three ways to show a movie, and a library for each:
// "filmcanvas" among the sprites of a stage, "filmlayer" drawn by a display that has no stage, "filmdeck" in the window
// above the game. The application owns the one; it loads the libraries when it starts and calls Update in every frame.
#pragma once

#include <array>
#include <atomic>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/system.h"
#include "platform/threads.h"
#include "sound/movies/movie_control.h"

namespace vn {

struct AppConfig;
class FileSystem;
class FilmMovie;
class SoundSystem;

enum class FilmWay : uint8_t { kCanvas, kLayer, kDeck };

class FilmLibraries {
 public:
  FilmLibraries(Platform& platform, FileSystem& files, const SoundSystem& sound, const AppConfig& config)
      : platform_(platform), files_(files), sound_(sound), config_(config) {}
  ~FilmLibraries() { over_ = true; }
  FilmLibraries(const FilmLibraries&) = delete;

  // False, with a line in the log, when it is missing or another version than the program needs.
  bool Load(FilmWay way, const std::string& name = {});  // by its usual name
  bool IsLoaded(FilmWay way) const { return holders_[static_cast<size_t>(way)].library != nullptr; }

  // At the player's volume. 0; 1 the way's library is not loaded, or the player wants no movies; 2 no name; 3 an
  // archived file of another kind; 4 there is no such file, or it cannot be read; 6 it cannot be played.
  static constexpr int kNoMoviesHere = 1;
  int Open(FilmWay way, std::string_view name, std::unique_ptr<MovieControl>& movie);

  void Update();                   // lets all movies show their pictures and act on their ends
  void SetVolume(int32_t volume);  // of all that are open, 0 to 256

 private:
  friend FilmMovie;
  void prepare();  // once the title stands
  bool gameHasMovies();
  struct Holder {
    std::unique_ptr<Library> library;
    MovieFactory* factory = nullptr;
  };

  Platform& platform_;
  FileSystem& files_;
  const SoundSystem& sound_;
  const AppConfig& config_;
  std::array<Holder, 3> holders_;
  std::vector<FilmMovie*> movies_;

  // What decodes movies takes longer to load than a frame may last: a thread does it while the player looks at the
  // title.
  std::optional<uint32_t> firstUpdate_;
  std::atomic<bool> over_ = false;
  std::unique_ptr<Library> decoder_;  // held, never called
  Thread preparing_;
};

}  // namespace vn
