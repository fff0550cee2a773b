/*
 * Loads a library for each way to show a movie and opens movies through the factory it exports.
 * Open looks a name up on disk and in the archives, wraps what it finds in a read function and
 * hands that to the factory. Update, once per frame, first sees to the background loading of the
 * decoder and then updates the movies in movies_, where each FilmMovie enters and removes itself.
 * Before a way can open movies, Load must have succeeded for it.
 */
#include "sound/movies/film_libraries.h"

#include <algorithm>

#include "base/text.h"
#include "framework/settings.h"
#include "platform/log.h"
#include "platform/platform.h"
#include "resources/file_list.h"
#include "resources/file_system.h"
#include "sound/movies/film_movie.h"
#include "sound/sound_system.h"

namespace vn {

namespace {

struct LibraryFacts {
  const char *name, *factory;
  uint32_t version;
};
// Indexed by the value of FilmWay, so the order must stay that of the enum.
constexpr LibraryFacts kLibraries[] = {{"filmcanvas", "GetDShowGdiSpriteCtrl", 0x10000},
                                       {"filmlayer", "GetDShowPrimCtrl", 0x20000},
                                       {"filmdeck", "GetMovieObject", 0x10000}};

struct ContainerFacts {
  std::string_view extension;
  MovieContainer container;
};
constexpr ContainerFacts kContainers[] = {
    {"MPG", kProgramStream}, {"MPEG", kProgramStream}, {"MPV", kBareVideo}, {"DAT", kVideoCd},
    {"AVI", kAvi},           {"MOV", kQuickTime},      {"MP4", kQuickTime}, {"WMV", kWindowsMedia},
    {"ASF", kWindowsMedia},  {"WMA", kWindowsMedia}};

// Ignores case: "intro.mpg" is looked up as "MPG". Null for an extension that is not in the table.
const ContainerFacts* containerOf(std::string_view name) {
  const std::string extension = toUpper(GetFileExtension(name));
  const auto* const found = std::ranges::find(kContainers, extension, &ContainerFacts::extension);
  return found == std::end(kContainers) ? nullptr : found;
}
// Every game has files that end in "DAT".
bool isMovie(std::string_view name) {
  const ContainerFacts* container = containerOf(name);
  return container && container->container != kVideoCd;
}

}  // namespace

bool FilmLibraries::Load(FilmWay way, const std::string& name) {
  const LibraryFacts& wanted = kLibraries[static_cast<size_t>(way)];
  std::string error = "another version";
  Holder holder{platform_.system().loadLibrary(name.empty() ? wanted.name : name, &error)};
  if (holder.library) {
    auto* const version = holder.library->function<uint32_t()>("GetDllVersion");
    holder.factory = holder.library->function<MovieFactory>(wanted.factory);
    // A missing function counts like a wrong version: library and factory are dropped together, so
    // that a loaded library implies a usable factory. The error text set at the beginning serves
    // this case.
    if (!version || version() != wanted.version || !holder.factory) holder = {};
  }
  if (!holder.library) logWarning(std::string("no ") + wanted.name + ": " + error);
  // Overwrites the slot also after a failure, so a way that had a library before has none then.
  holders_[static_cast<size_t>(way)] = std::move(holder);
  return IsLoaded(way);
}

int FilmLibraries::Open(FilmWay way, std::string_view name, std::unique_ptr<MovieControl>& movie) {
  const Holder& holder = holders_[static_cast<size_t>(way)];
  if (!holder.library || !config_.playMovies) return kNoMoviesHere;
  if (name.empty()) return 2;
  const auto refuse = [&](int code, const char* reason) {
    logWarning(reason + std::string(name));
    return code;
  };
  constexpr int kOnDisk = 0, kInArchive = -1;
  MovieSource source{.name = std::string(name), .heardInBackground = sound_.globalFocus};
  std::string path;
  const int found = files_.FindFileAnywhere(path, name);
  if (found == kOnDisk) {
    std::unique_ptr<HostFile> opened;
    if (files_.OpenFileHandle(opened, path) != 0) return refuse(4, "the movie cannot be read: ");
    source.size = opened->size();
    // A std::function must be copyable, hence the shared pointer. The file stays open as long as a
    // copy of the source exists.
    source.read = [file = std::shared_ptr(std::move(opened))](uint64_t position, std::span<uint8_t> target) {
      return file->readAt(position, target);
    };
  } else if (found == kInArchive) {
    // Only archived movies need a known extension; for a file on disk the container keeps its
    // default.
    const ContainerFacts* kind = containerOf(name);
    if (!kind) return refuse(3, "not a movie that can be played from an archive: ");
    source.container = kind->container;
    std::shared_ptr<Stream> stream = files_.OpenStream(name, PackedEntries::kIntoMemory);
    if (!stream) return refuse(4, "the movie cannot be read: ");
    source.size = stream->GetSize();
    source.read = [stream](uint64_t position, std::span<uint8_t> target) -> size_t {
      // Nothing is delivered from the end on. Seeking and reading are two steps on one stream, so
      // calls must not overlap.
      if (position >= stream->GetSize()) return 0;
      stream->SeekSet(static_cast<uint32_t>(position));
      return stream->Read(target.data(), static_cast<uint32_t>(target.size()));
    };
  } else {
    return refuse(4, "there is no such movie: ");
  }
  return holder.factory(&movie, platform_, source) == kMovieOpen ? 0 : refuse(6, "the movie cannot be played: ");
}

void FilmLibraries::prepare() {
  constexpr uint32_t kTitleStands = 2000;
  if (!firstUpdate_) firstUpdate_ = now();
  // With a first Update at 5000, loading may begin at 7000. While movies are switched off it is
  // put off, not given up.
  if (now() - *firstUpdate_ < kTitleStands || !config_.playMovies) return;
  preparing_ = Thread("movie libraries", [this] {
    if (gameHasMovies()) decoder_ = platform_.system().loadLibrary("filmdecoder");
  });
}

// Looks through the archives first and scans the folders only when these hold no movie. Runs on
// the thread.
bool FilmLibraries::gameHasMovies() {
  for (uint32_t i = 0; i < files_.GetArchiveCount(); ++i) {
    const std::shared_ptr<ArchiveReader> archive = files_.GetArchiveReader(-1, static_cast<int32_t>(i));
    if (archive && std::ranges::any_of(archive->GetNames(), isMovie)) return true;
  }
  FileList files(files_);
  // The callback turns false once the destructor has set over_, so that a long scan need not hold
  // up the end of the program.
  const uint32_t count = files.Scan({}, {}, FolderMode::kFilesOnly, true, [this] { return !over_; });
  for (uint32_t i = 0; i < count; ++i) {
    if (isMovie(files.GetName(i))) return true;
  }
  return false;
}

void FilmLibraries::Update() {
  if (!preparing_.running()) prepare();
  // An end may close movies.
  for (size_t i = movies_.size(); i-- > 0;) {
    // The list may have shrunk by more than one: if the last of three movies takes another with
    // it, index 1 is past the end and is skipped.
    if (i < movies_.size()) movies_[i]->Update();
  }
}

void FilmLibraries::SetVolume(int32_t volume) {
  for (FilmMovie* movie : movies_) movie->SetVolume(volume);
}

}  // namespace vn
