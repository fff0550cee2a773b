/*
 * Gathers disk, fonts, mixer, window, dialogs, joysticks and system in one object, which hands
 * each of them out through its interface and keeps them alive as long as itself.
 */
#include "platform/host/disk.h"
#include "platform/platform.h"
#include "platform/sdl/sdl_dialogs.h"
#include "platform/sdl/sdl_joysticks.h"
#include "platform/sdl/sdl_mixer.h"
#include "platform/sdl/sdl_system.h"
#include "platform/sdl/video.h"

namespace vn {
namespace {

class SdlPlatform final : public Platform {
 public:
  SdlPlatform() { system_.setWindow(&window_); }

  Disk& disk() override { return *disk_; }
  Fonts& fonts() override { return *fonts_; }
  Mixer& mixer() override { return *mixer_; }
  Window& window() override { return window_; }
  Dialogs& dialogs() override { return dialogs_; }
  Joysticks& joysticks() override { return joysticks_; }
  System& system() override { return system_; }
  void allIsWritten(int exitCode) override { ProgramEndings::allIsWritten(exitCode); }

 private:
  // Members are built from here downwards and destroyed in reverse, so this one is there before
  // and after all the others.
  const SdlLife sdl_;
  const std::unique_ptr<Disk> disk_ = makeHostDisk();
  const std::unique_ptr<Fonts> fonts_ = makeFonts();
  const std::unique_ptr<Mixer> mixer_ = makeSdlMixer();
  SdlJoysticks joysticks_;
  SdlSystem system_;
  // Both functions reach into members declared above, which therefore outlive the window.
  SdlWindow window_{[this] { return fonts_->japaneseFonts(); }, [this] { return system_.calledByOtherCopy(); }};
  SdlDialogs dialogs_{window_, *disk_};
};

}  // namespace

std::unique_ptr<Platform> makeSdlPlatform() { return std::make_unique<SdlPlatform>(); }

}  // namespace vn
