#include "rehearse/rehearsal.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <utility>

#include "base/text.h"
#include "platform/host/disk.h"
#include "rehearse/cues.h"

namespace vn {

namespace {

namespace fs = std::filesystem;
using Happening = OfflinePlatform::Happening;

constexpr uint32_t kPatience = 10 * 60 * 1000;  // of virtual time behind the last cue
constexpr int kGivenUp = SIGUSR1;               // after it, a playing process may tell what keeps it

// The beginning of a wave file with plain samples.
struct WaveHeader {
  char riff[4] = {'R', 'I', 'F', 'F'};
  uint32_t bytesBehind = 36;
  char format[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
  uint32_t formatBytes = 16;
  uint16_t kind = 1, channels = 2;
  uint32_t rate = 44100, bytesPerSecond = 44100 * 4;
  uint16_t frameBytes = 4, bits = 16;
  char data[4] = {'d', 'a', 't', 'a'};
  uint32_t dataBytes = 0;
};
static_assert(sizeof(WaveHeader) == 44);

// What the playing process tells the one that watches it.
struct Progress {
  std::atomic<uint32_t> frames = 0, time = 0;
  std::atomic<uint64_t> moment = 0;
};

int refuse(const std::string& reason) {
  std::fprintf(stderr, "rehearse: %s\n", reason.c_str());
  return kNotRehearsed;
}

std::string textOf(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// All files of a game are this old in rehearsals, whenever they were fetched: older than whatever a rehearsal writes.
constexpr FileTime kGameWritten{VirtualTime::kFirstMoment.ticks - 1};

// Archives may have gigabytes, and no game changes them: it reads those that lie in its folder. Were it to write one
// all the same, the disk would give it a file of its own in place of the link.
bool isArchive(const fs::path& path) { return toUpper(path.extension().string()) == ".YRC"; }

// Copies a folder, with the times of its files unless `moment` is given: then it is a game's.
void copyFolder(const fs::path& from, const fs::path& to, const FileTime* moment) {
  fs::create_directories(to);
  for (const auto& entry : fs::recursive_directory_iterator(from)) {
    const fs::path copy = to / entry.path().lexically_relative(from);
    if (entry.is_directory())
      fs::create_directories(copy);
    else if (moment && isArchive(copy))
      fs::create_symlink(fs::canonical(entry.path()), copy);
    else
      fs::copy_file(entry.path(), copy);
  }
  const auto disk = makeHostDisk();
  const auto finish = [&](const fs::path& path) {
    const auto original = disk->facts((from / path.lexically_relative(to)).string());
    disk->setReadOnly(path.string(), false);
    disk->setWritten(path.string(), moment ? *moment : original ? original->written : FileTime{});
  };
  finish(to);
  for (const auto& entry : fs::recursive_directory_iterator(to))
    if (!entry.is_symlink()) finish(entry.path());
}

// What a rehearsal has written into its copy of a game goes over the game as it is now.
void copyWritten(const fs::path& from, const fs::path& to) {
  const auto disk = makeHostDisk();
  std::vector<std::pair<std::string, FileTime>> times;
  const auto keepTime = [&](const fs::path& path, const fs::path& copy) {
    const std::optional<FileFacts> facts = disk->facts(path.string());
    const bool written = facts && facts->written > kGameWritten;
    if (written) times.emplace_back(copy.string(), facts->written);
    return written;
  };
  keepTime(from, to);
  for (const auto& entry : fs::recursive_directory_iterator(from)) {
    const fs::path copy = to / entry.path().lexically_relative(from);
    if (entry.is_symlink() || !keepTime(entry.path(), copy)) continue;
    fs::create_directories(entry.is_directory() ? copy : copy.parent_path());
    if (entry.is_directory()) continue;
    fs::remove(copy);  // which may lead to the game's own archive
    fs::copy_file(entry.path(), copy);
  }
  for (const auto& [path, time] : times) disk->setWritten(path, time);  // copying has changed those of folders
}

// Reads the cues and fills the new folder; otherwise answers why not.
std::string prepare(const Rehearsal& rehearsal, const std::string& out, Cues& cues, FileTime& start) {
  std::string error;
  if (!fs::is_directory(rehearsal.game)) return "no folder " + rehearsal.game;
  if (!fs::is_regular_file(rehearsal.cues)) return "no file " + rehearsal.cues;
  if (!readCues(textOf(rehearsal.cues), cues, error)) return rehearsal.cues + ", " + error;
  if (fs::exists(out) && !fs::is_empty(out)) return out + " exists already";
  const auto inside = fs::weakly_canonical(out).lexically_relative(fs::canonical(rehearsal.game));
  if (!inside.empty() && *inside.begin() != "..") return "OUT lies inside the game's folder";

  const std::string& earlier = rehearsal.earlier;
  if (!earlier.empty() && !(std::ifstream(earlier + "/calendar.txt") >> start.ticks))
    return earlier + " is not the result of a rehearsal";
  fs::create_directories(out);
  copyFolder(rehearsal.game, out + "/game", &kGameWritten);
  if (earlier.empty()) {
    fs::create_directories(out + "/home");
  } else {
    copyWritten(earlier + "/game", out + "/game");
    copyFolder(earlier + "/home", out + "/home", nullptr);
  }
  return {};
}

// One event a line: time, kind and text, with tabs between.
class EventList {
 public:
  explicit EventList(const std::string& path) : file_(path, std::ios::binary | std::ios::app) {}

  void write(uint32_t time, std::string_view kind, const std::string& text) {
    file_ << time << '\t' << kind << '\t' << text << '\n' << std::flush;
  }
  // Code page 932, on one line.
  static std::string escaped(const std::string& text) {
    std::string result;
    for (const char c : toUtf8(text)) {
      if (c == '\n' || c == '\t')
        result += c == '\n' ? "\\n" : "\\t";
      else if (c != '\r')
        result += c;
    }
    return result;
  }

 private:
  std::ofstream file_;
};

// The playing process. What it writes is complete up to the last frame, however it ends.
class Player {
 public:
  Player(const std::string& out, FileTime start, Progress& progress)
      : out_(out),
        progress_(progress),
        events_(out + "/events.txt"),
        sound_(out + "/sound.wav", std::ios::binary | std::ios::in | std::ios::ate),
        platform_(makeOfflinePlatform({.home = out + "/home", .start = start, .recordSound = true})) {
    platform_->onHappening([this](const Happening& what) { keep(what); });
  }

  [[noreturn]] void play(const Cues& cues, const Program& program) {
    static const Platform* playing;
    playing = platform_.get();
    signal(kGivenUp, [](int) {
      if (playing->onGivenUp) playing->onGivenUp();
    });
    const std::string game = out_ + "/game";
    Stage stage{*platform_, out_, game, [this](int code) { finish(code); }};
    uint32_t last = 0;
    for (const Cue& cue : cues.list) {
      last = std::max(last, cue.time);
      platform_->at(cue.time, [&cue, &stage] { cue.act(stage); });
    }
    platform_->at(last + kPatience, [this] {
      const std::string reason = platform_->standstill();
      logError(reason.empty() ? "The program still runs ten minutes after the last cue." : reason);
      finish(kStandstillCode);
    });
    expectFrame();
    for (const std::string& answer : cues.answers) platform_->answer(answer);
    finish(program(*platform_, {"/L", game}));
  }

 private:
  void keep(const Happening& what) {
    static constexpr const char* kKinds[] = {"", "dialog", "title", "log"};
    if (what.kind == Happening::kFrame) return keepProgress();
    std::string text = EventList::escaped(what.text);
    if (what.kind == Happening::kDialog) text += '\t' + EventList::escaped(what.answer);
    events_.write(what.time, kKinds[what.kind], text);
  }

  // Scripts that ask for keys or the time without end let it go by, but no frame.
  void expectFrame() {
    constexpr uint32_t kLong = 5000;  // milliseconds
    platform_->at(std::max(progress_.time.load(), checked_) + kLong, [this] {
      checked_ = platform_->time();
      if (checked_ - progress_.time >= kLong && platform_->onGivenUp) platform_->onGivenUp();
      expectFrame();
    });
  }

  void keepProgress() {
    keepSound();
    progress_.frames = platform_->framesShown();
    progress_.time = platform_->time();
    progress_.moment = currentMoment().ticks;
  }

  // Silence is skipped in the file when a sound follows, so that the file ends with the last one.
  void keepSound() {
    const std::vector<int16_t> heard = platform_->takeSound();
    const auto last = std::find_if(heard.rbegin(), heard.rend(), [](int16_t sample) { return sample != 0; });
    const auto samples = (heard.rend() - last + 1) / 2 * 2;
    if (samples > 0) {
      sound_.seekp(silence_, std::ios::cur);
      sound_.write(reinterpret_cast<const char*>(heard.data()), samples * 2);
      sound_.flush();
      silence_ = 0;
    }
    silence_ += (static_cast<ptrdiff_t>(heard.size()) - samples) * 2;
  }

  [[noreturn]] void finish(int code) {
    keepProgress();
    std::fflush(nullptr);
    std::_Exit(code);  // other threads may still run
  }

  const std::string out_;
  Progress& progress_;
  EventList events_;
  std::ofstream sound_;
  std::streamoff silence_ = 0;  // bytes since the last sound
  uint32_t checked_ = 0;        // when a frame was last missed
  const std::unique_ptr<OfflinePlatform> platform_;
};

// Waits for the playing process and gives its exit code.
int watch(pid_t player, int end, const Progress& progress, std::chrono::seconds patience, std::string& reason) {
  using Clock = std::chrono::steady_clock;
  bool asked = false;
  auto lastFrame = Clock::now();
  uint32_t frames = 0;
  for (pollfd ending{end, POLLIN, 0}; poll(&ending, 1, 1000) == 0;) {
    if (frames != progress.frames) {
      frames = progress.frames;
      lastFrame = Clock::now();
    }
    if (Clock::now() - lastFrame < patience) continue;
    if (!std::exchange(asked, true)) {
      kill(player, kGivenUp);
      continue;
    }
    reason = "No frame came for " + std::to_string(patience.count()) + " real seconds.";
    kill(player, SIGKILL);
    break;
  }
  int status = 0;
  while (waitpid(player, &status, 0) < 0 && errno == EINTR) {
  }
  if (!reason.empty()) return kStandstillCode;
  return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

void completeSound(const std::string& path) {
  WaveHeader header;
  header.dataBytes = static_cast<uint32_t>(fs::file_size(path) - sizeof header);
  header.bytesBehind += header.dataBytes;
  std::ofstream(path, std::ios::binary | std::ios::in).write(reinterpret_cast<const char*>(&header), sizeof header);
}

}  // namespace

int Rehearse(const Rehearsal& rehearsal, const Program& program) {
  Cues cues;
  FileTime start = VirtualTime::kFirstMoment;
  std::string out = fs::absolute(rehearsal.out).lexically_normal().string();
  if (out.ends_with('/')) out.pop_back();
  try {
    const std::string reason = prepare(rehearsal, out, cues, start);
    if (!reason.empty()) return refuse(reason);
  } catch (const fs::filesystem_error& failure) {
    return refuse(failure.what());
  }

  void* shared = mmap(nullptr, sizeof(Progress), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  int end[2];
  if (shared == MAP_FAILED || pipe2(end, O_CLOEXEC) != 0) return refuse("the system is short of memory or files");
  Progress& progress = *new (shared) Progress;
  progress.moment = start.ticks;
  std::ofstream(out + "/sound.wav") << std::string(sizeof(WaveHeader), '\0');

  std::fflush(nullptr);
  signal(kGivenUp, SIG_IGN);  // on a busy machine the player may be asked before it can hear
  const pid_t player = fork();
  if (player < 0) return refuse("the system has no more processes");
  if (player == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (chdir((out + "/game").c_str()) != 0) std::_Exit(kNotRehearsed);
    Player(out, start, progress).play(cues, program);
  }
  close(end[1]);  // the player holds the other copy as long as it lives
  std::string reason;
  const int code = watch(player, end[0], progress, rehearsal.patience, reason);
  close(end[0]);

  EventList events(out + "/events.txt");
  if (!reason.empty()) {
    std::fprintf(stderr, "error: %s\n", reason.c_str());
    events.write(progress.time, "log", "error: " + reason);
  }
  events.write(progress.time, "end", std::to_string(code));
  completeSound(out + "/sound.wav");
  std::ofstream(out + "/calendar.txt") << progress.moment << '\n';
  munmap(shared, sizeof(Progress));
  return code;
}

}  // namespace vn
