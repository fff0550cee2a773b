#include "platform/offline/offline.h"

#include <stdlib.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <optional>
#include <thread>

#include "base/text.h"
#include "platform/common/mixer_core.h"
#include "platform/encoding.h"
#include "platform/host/disk.h"
#include "platform/host/system.h"
#include "platform/offline/offline_dialogs.h"
#include "platform/offline/offline_window.h"

namespace vn {

namespace {

// The facts that a game can see are the same on every machine; its libraries and folders are real.
class OfflineSystem : public HostSystem {
 public:
  using HostSystem::HostSystem;

  // Rehearsals run side by side, each as if it were alone.
  bool lockSingleCopy(const std::string&) override { return true; }
  void releaseSingleCopy() override {}
  bool callOtherCopy(const std::string&) override { return false; }

  std::optional<std::string> clipboardText() override { return clipboard_; }
  bool setClipboardText(const std::string& text) override {
    clipboard_ = text;
    return true;
  }
  void keepAwake(bool) override {}
  bool openAddress(const std::string& address) override {
    if (isAddress(address)) logInfo("web page: " + address);
    return isAddress(address);
  }
  bool openFile(const std::string& hostPath) override {
    std::error_code error;
    const bool exists = std::filesystem::exists(hostPath, error);
    if (exists) logInfo("opened: " + fromUtf8(hostPath));
    return exists;
  }
  // Other programs know nothing of virtual time: they take none of it from a game that waits for them.
  std::unique_ptr<ChildProcess> startProgram(const ProgramRequest& request) override {
    class Awaited : public ChildProcess {
     public:
      explicit Awaited(std::unique_ptr<ChildProcess> program) : program_(std::move(program)) {}
      bool running() override {
        for (bool running = program_ != nullptr; running;) {
          running = program_->running();
          std::array<uint8_t, 4096> piece;
          constexpr size_t kMostKept = 1 << 26;
          size_t size;
          while ((size = program_->read(piece)) > 0) {
            if (printed_.size() < kMostKept)
              printed_.insert(printed_.end(), piece.begin(), piece.begin() + static_cast<ptrdiff_t>(size));
            if (running) break;
          }
          if (running && size == 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        program_.reset();
        return false;
      }
      size_t read(std::span<uint8_t> target) override {
        const size_t size = std::min(target.size(), printed_.size() - read_);
        std::copy_n(printed_.begin() + static_cast<ptrdiff_t>(read_), size, target.begin());
        read_ += size;
        return size;
      }

     private:
      std::unique_ptr<ChildProcess> program_;
      std::vector<uint8_t> printed_;
      size_t read_ = 0;
    };
    std::unique_ptr<ChildProcess> program = HostSystem::startProgram(request);
    return program ? std::make_unique<Awaited>(std::move(program)) : nullptr;
  }
  void startScreenSaver() override { logInfo("the screen saver"); }
  std::vector<std::string> windowTitles() override { return {}; }

  SystemFacts facts() override {
    constexpr uint64_t kGigabyte = uint64_t{1} << 30;
    return {.systemName = "Rehearsal",
            .systemVersion = "1",
            .language = "Japanese",
            .memoryTotal = 8 * kGigabyte,
            .memoryFree = 4 * kGigabyte};
  }
  CpuRegisters cpu(uint32_t leaf, uint32_t) override {
    // A processor without a name, that has a time-stamp counter, CMOV, MMX, SSE and SSE2.
    constexpr uint32_t kFeatures = 1 | 1 << 4 | 1 << 15 | 1 << 23 | 1 << 25 | 1 << 26;
    if (leaf == 0) return {.a = 1};
    return leaf == 1 ? CpuRegisters{.d = kFeatures} : CpuRegisters{};
  }
  uint64_t cpuTicks() override { return counter() * 1000; }
  std::vector<DriveFacts> drives() override {
    return {{"/", DriveKind::kFixed, uint64_t{500} << 30, uint64_t{100} << 30}};
  }
  std::vector<ProcessFacts> processes() override { return {}; }

 private:
  std::optional<std::string> clipboard_;
};

struct NoJoysticks : Joysticks {
  std::vector<JoystickFacts> connected() override { return {}; }
  std::optional<JoystickState> read(uint32_t) override { return std::nullopt; }
};

// A folder for the special folders: the given one, or one that lasts as long as the platform.
class Home {
 public:
  explicit Home(std::string path) : path_(std::move(path)), own_(path_.empty()) {
    if (!own_) return;
    path_ = (std::filesystem::temp_directory_path() / "stagerun-home-XXXXXX").string();
    if (!mkdtemp(path_.data())) path_.clear();
  }
  ~Home() {
    std::error_code error;
    if (own_ && !path_.empty()) std::filesystem::remove_all(path_, error);
  }
  Home(const Home&) = delete;
  const std::string& path() const { return path_; }

 private:
  std::string path_;
  const bool own_;
};

class Offline : public OfflinePlatform {
 public:
  using Kind = Happening::Kind;

  explicit Offline(const OfflineOptions& options)
      : virtualTime_(options.virtualTime ? std::make_unique<VirtualTime>(0, options.start) : nullptr),
        home_(options.home),
        system_(home_.path()),
        disk_(makeHostDisk()),
        fonts_(makeFonts()),
        mixer_({.hasDevice = options.hasSound, .record = options.recordSound}),
        window_(options, [this](auto... what) { report(what...); }),
        dialogs_(*disk_, [this](auto... what) { report(what...); }),
        log_([this](Level level, const std::string& line) { report(Kind::kLog, prefixOf(level) + line, {}); }) {
    for (const SpecialFolder folder : kSpecialFolders) disk_->makeFolder(system_.specialFolder(folder));
    if (!virtualTime_) return;
    virtualTime_->onStandstill([this](const std::string& reason) {
      std::fprintf(stderr, "%s\n", reason.c_str());
      report(Kind::kLog, prefixOf(Level::kError) + reason, {});
      std::fflush(nullptr);
      std::_Exit(kStandstillCode);
    });
  }

  ~Offline() override {
    {
      ScopedHold hold(lock_);
      ending_ = true;
    }
    firstShown_.set();
    plansChanged_.set();
    player_.join();
  }

  Disk& disk() override { return *disk_; }
  Fonts& fonts() override { return *fonts_; }
  Mixer& mixer() override { return mixer_; }
  Window& window() override { return window_; }
  Dialogs& dialogs() override { return dialogs_; }
  Joysticks& joysticks() override { return joysticks_; }
  System& system() override { return system_; }

  void at(uint32_t time, std::function<void()> work) override {
    ScopedHold hold(lock_);
    plans_.emplace(time, std::move(work));
    plansChanged_.set();
    if (!player_.running()) player_ = Thread("player", [this] { play(); });
  }
  void put(const WindowEvent& event) override { window_.put(event); }
  void answer(const std::string& answer) override { dialogs_.answer(answer); }
  void onHappening(std::function<void(const Happening&)> listener) override { listener_ = std::move(listener); }
  std::vector<int16_t> takeSound() override { return mixer_.takeRecording(); }

  uint32_t framesShown() const override {
    ScopedHold hold(lock_);
    return frames_;
  }
  uint32_t time() const override {
    ScopedHold hold(lock_);
    return frames_ == 0 ? 0 : static_cast<uint32_t>((counter() - firstFrame_) / kTicksPerMillisecond);
  }
  Size pictureSize() const override { return window_.pictureSize(); }
  std::string standstill() const override { return virtualTime_ ? virtualTime_->standstill() : ""; }

 private:
  void report(Kind kind, const std::string& text, const std::string& answer) {
    if (kind == Kind::kFrame) {
      ScopedHold hold(lock_);
      if (frames_++ == 0) {
        firstFrame_ = counter();
        firstShown_.set();
      }
    }
    if (listener_) listener_({kind, time(), text, answer});
  }

  void play() {
    firstShown_.wait();
    for (;;) {
      std::function<void()> work;
      uint32_t pause = kForever;
      {
        ScopedHold hold(lock_);
        if (ending_) return;
        if (const auto next = plans_.begin(); next != plans_.end()) {
          const uint32_t passed = time();
          pause = next->first - std::min(next->first, passed);
          if (pause == 0) {
            work = std::move(next->second);
            plans_.erase(next);
          }
        }
      }
      work ? work() : static_cast<void>(plansChanged_.wait(pause));
    }
  }

  const std::unique_ptr<VirtualTime> virtualTime_;  // before everything that may wait
  mutable Lock lock_;                               // of the plans and frames
  std::function<void(const Happening&)> listener_;
  std::multimap<uint32_t, std::function<void()>> plans_;
  Event plansChanged_, firstShown_{true};
  uint64_t firstFrame_ = 0;
  uint32_t frames_ = 0;
  bool ending_ = false;

  const Home home_;
  NoJoysticks joysticks_;
  OfflineSystem system_;
  const std::unique_ptr<Disk> disk_;
  const std::unique_ptr<Fonts> fonts_;
  MixerCore mixer_;
  OfflineWindow window_;
  OfflineDialogs dialogs_;
  const LogListener log_;
  Thread player_;
};

}  // namespace

std::unique_ptr<OfflinePlatform> makeOfflinePlatform(const OfflineOptions& options) {
  return std::make_unique<Offline>(options);
}

}  // namespace vn
