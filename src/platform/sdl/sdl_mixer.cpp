#include "platform/sdl/sdl_mixer.h"

#include <SDL.h>

#include <atomic>
#include <utility>

#include "platform/common/mixer_core.h"
#include "platform/encoding.h"
#include "platform/host/desktop.h"
#include "platform/log.h"
#include "platform/threads.h"

namespace vn {

namespace {

// Devices come and go while the game plays: it goes on with the one that the system offers, and in silence by the clock
// while there is none. SDL tells of it in threads that must not wait for a device, so a thread of our own looks after
// it.
class SdlMixer : public MixerCore {
 public:
  ~SdlMixer() override {
    leaving_ = true;
    changed_.set();
    keeper_.join();
    SDL_DelEventWatch(hearOfDevices, this);
    closeDevice();
  }

  // The device always takes the mixer's own form; SDL converts where the hardware wants another. The asked format is
  // what the game sees.
  bool open(const SampleFormat& format) override {
    const ScopedHold hold(lock_);
    if (!keeper_.running()) {
      openDevice();
      SDL_AddEventWatch(hearOfDevices, this);
      keeper_ = Thread("sound device", [this] { keepDevice(); });
    }
    MixerCore::open(format);
    return hasDevice();
  }
  bool hasDevice() const override { return device_ != 0; }

  std::vector<SoundDeviceFacts> devices() override {
    const ScopedHold hold(lock_);
    std::vector<SoundDeviceFacts> list;
    if (!initialise()) return list;
    const char* driver = SDL_GetCurrentAudioDriver();
    for (int i = 0; i < SDL_GetNumAudioDevices(0); ++i) {
      const char* name = SDL_GetAudioDeviceName(i, 0);
      list.push_back({fromUtf8(name ? name : ""), fromUtf8(driver ? driver : "")});
    }
    return list;
  }

 private:
  static constexpr uint16_t kFramesAtOnce = 1024;  // 23 ms: safe on a busy machine, soon enough for a click's sound

  bool initialise() {
    if (initialised_) return true;
    if (soundServerIsDeaf()) return SDL_SetError("the sound server has no output") == 0;
    return initialised_ = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
  }

  void openDevice() {
    SDL_AudioSpec wanted{};
    wanted.freq = kMixerRate;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = 2;
    wanted.samples = kFramesAtOnce;
    wanted.userdata = this;
    wanted.callback = [](void* self, Uint8* stream, int bytes) {
      const auto frames = static_cast<uint32_t>(bytes) / 4;  // as many are still being played
      static_cast<SdlMixer*>(self)->render(reinterpret_cast<int16_t*>(stream), frames, frames);
    };
    // Some systems have one that they don't list. To look for it again and again would fill the terminal with errors.
    if (initialise() && (!reported_ || SDL_GetNumAudioDevices(0) != 0))
      device_ = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (!device_) {
      if (!std::exchange(reported_, true)) logWarning("No sound device: " + fromUtf8(SDL_GetError()));
      return;
    }
    reported_ = false;
    opened_ = now();
    setPulledByDevice(true);
    SDL_PauseAudioDevice(device_, 0);
  }

  // SDL forgets all about sound: some versions never find a sound server again that they have lost.
  void closeDevice() {
    if (device_) {
      SDL_CloseAudioDevice(device_.exchange(0));
      setPulledByDevice(false);
    }
    if (std::exchange(initialised_, false)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }

  static int SDLCALL hearOfDevices(void* self, SDL_Event* event) {
    if (event->type == SDL_AUDIODEVICEADDED || event->type == SDL_AUDIODEVICEREMOVED)
      static_cast<SdlMixer*>(self)->changed_.set();
    return 0;
  }

  void keepDevice() {
    for (;;) {
      // A sound server that starts again tells nobody.
      changed_.wait(device_ ? kForever : kNextTry);
      if (leaving_) break;
      const ScopedHold hold(lock_);
      // Some versions play on into nothing when the last device has gone.
      if (device_ && SDL_GetAudioDeviceStatus(device_) != SDL_AUDIO_STOPPED && SDL_GetNumAudioDevices(0) != 0) continue;
      // One that fails at once would do so again and again.
      const bool failed = device_ && now() - opened_ < kShortLife;
      closeDevice();
      if (!failed) openDevice();
      if (!device_) changed_.reset();  // SDL has begun anew, and told of all devices that it knows
    }
    SDL_TLSCleanup();  // SDL does so only for threads of its own
  }

  static constexpr uint32_t kShortLife = 1000, kNextTry = 3000;  // milliseconds

  Lock lock_;  // of the device
  bool initialised_ = false, reported_ = false;
  std::atomic<SDL_AudioDeviceID> device_ = 0;
  uint32_t opened_ = 0;

  std::atomic<bool> leaving_ = false;
  Event changed_;
  Thread keeper_;
};

}  // namespace

std::unique_ptr<Mixer> makeSdlMixer() { return std::make_unique<SdlMixer>(); }

}  // namespace vn
