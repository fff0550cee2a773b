#include "platform/sdl/sdl_mixer.h"

#include <SDL.h>

#include <atomic>
#include <mutex>
#include <optional>
#include <string_view>
#include <utility>

#include "platform/common/mixer_core.h"
#include "platform/encoding.h"
#include "platform/host/desktop.h"
#include "platform/log.h"
#include "platform/threads.h"

namespace vn {

namespace {

// Devices come and go while the game plays: it goes on with the one that the system offers, and in silence by the clock
// while there is none. To find one takes its time, and so a thread does.
class SdlMixer : public MixerCore {
 public:
  ~SdlMixer() override {
    leaving_.set();
    keeper_.join();
  }

  // The device always takes the mixer's own form; who plays it converts where the hardware wants another. The asked
  // format is what the game sees.
  bool open(const SampleFormat& format) override {
    {
      const ScopedHold hold(lock_);
      if (!keeper_.running()) keeper_ = Thread("sound device", [this] { keepDevice(); });
    }
    tried_.wait(kNextTry);  // no longer: a sound server may hang
    MixerCore::open(format);
    return hasDevice();
  }
  bool hasDevice() const override { return pulled_; }

  std::vector<SoundDeviceFacts> devices() override {
    if (const auto outputs = asksServer() ? soundServerOutputs() : std::nullopt) return *outputs;
    const ScopedHold hold(lock_);
    std::vector<SoundDeviceFacts> list;
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return list;
    const char* driver = SDL_GetCurrentAudioDriver();
    for (int i = 0; i < SDL_GetNumAudioDevices(0); ++i) {
      const char* name = SDL_GetAudioDeviceName(i, 0);
      list.push_back({fromUtf8(name ? name : ""), fromUtf8(driver ? driver : "")});
    }
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return list;
  }

 private:
  // Who names a driver to SDL gets that one.
  static bool asksServer() {
    const char* const driver = SDL_getenv("SDL_AUDIODRIVER");
    return !driver || !*driver || std::string_view(driver) == kSoundServerDriver;
  }

  void pull(int16_t* stereo, uint32_t frames, uint32_t queued) {
    if (!pulled_) {
      setPulledByDevice(true);
      pulled_ = true;
      tried_.set();
    }
    render(stereo, frames, queued);
  }

  void keepDevice() {
    bool served = false, reported = false;
    for (uint32_t pause = 0; !leaving_.wait(pause);) {
      const uint32_t begun = now();
      // A card that SDL takes while a server starts again would be missing there.
      if (asksServer() && playOnSoundServer([this](auto... sound) { pull(sound...); }, leaving_)) served = true;
      if (!served) playThroughSdl(!reported);
      if (pulled_.exchange(false)) {
        setPulledByDevice(false);
        reported = false;
      } else if (!std::exchange(reported, true)) {
        logWarning("No sound device: " + (served ? "the sound server has no output" : fromUtf8(SDL_GetError())));
      }
      tried_.set();
      // One that fails at once would do so again and again.
      pause = now() - begun < kShortLife ? kNextTry : 0;
    }
    SDL_TLSCleanup();  // SDL does so only for threads of its own
  }

  // Until the device is lost. SDL forgets all about sound then: some versions never find one again that they have lost.
  void playThroughSdl(bool unlistedToo) {
    std::unique_lock hold(lock_);
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;
    SDL_AudioSpec wanted{};
    wanted.freq = kMixerRate;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = 2;
    wanted.samples = 1024;  // 23 ms: safe on a busy machine, soon enough for a click's sound
    wanted.userdata = this;
    wanted.callback = [](void* self, Uint8* stream, int bytes) {
      const auto frames = static_cast<uint32_t>(bytes) / 4;  // as many are still being played
      static_cast<SdlMixer*>(self)->pull(reinterpret_cast<int16_t*>(stream), frames, frames);
    };
    // Some systems have one that they don't list. To look for it again and again would fill the terminal with errors.
    const bool listed = SDL_GetNumAudioDevices(0) != 0;
    const SDL_AudioDeviceID device = listed || unlistedToo ? SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0) : 0;
    if (device) SDL_PauseAudioDevice(device, 0);
    // Some versions play on into nothing when the last device has gone.
    const auto lost = [&] {
      return SDL_GetAudioDeviceStatus(device) == SDL_AUDIO_STOPPED || (listed && SDL_GetNumAudioDevices(0) == 0);
    };
    for (bool leaving = false; device && !leaving && !lost();) {
      hold.unlock();
      leaving = leaving_.wait(100);
      hold.lock();
    }
    if (device) SDL_CloseAudioDevice(device);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }

  static constexpr uint32_t kShortLife = 1000, kNextTry = 3000;  // milliseconds

  Lock lock_;  // of SDL's sound, and of the thread's beginning
  std::atomic<bool> pulled_ = false;
  Event tried_{true}, leaving_{true};
  Thread keeper_;
};

}  // namespace

std::unique_ptr<Mixer> makeSdlMixer() { return std::make_unique<SdlMixer>(); }

}  // namespace vn
