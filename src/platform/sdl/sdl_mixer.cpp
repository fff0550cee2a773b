#include "platform/sdl/sdl_mixer.h"

#include <SDL.h>

#include <algorithm>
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
    if (hasDevice()) sleepFor(50);  // the last sound is on its way, and what broke off is to fade
    leaving_.set();
    keeper_.join();
  }

  // The device always takes the mixer's own form; who plays it converts where the hardware wants another. The asked
  // format is what the game sees. The answer is whether there is a device, and waits until that is known, but no longer
  // than for the next try: a sound server may hang.
  bool open(const SampleFormat& format) override {
    lookForDevice();
    tried_.wait(kNextTry);
    MixerCore::open(format);
    return device_ != Device::kNone;
  }
  bool hasDevice() const override { return device_ == Device::kPlays; }

  // The game does not wait for the device. Its sounds begin when that does.
  std::unique_ptr<Voice> createVoice(std::shared_ptr<SampleBlock> block, bool global) override {
    lookForDevice();
    return MixerCore::createVoice(std::move(block), global);
  }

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
  // What a device takes first only fills its buffer: that tells that it is there, not that it plays.
  enum class Device : uint8_t { kNone, kFound, kPlays };

  // Who names a driver to SDL gets that one.
  static bool asksServer() {
    const char* const driver = SDL_getenv("SDL_AUDIODRIVER");
    return !driver || !*driver || std::string_view(driver) == kSoundServerDriver;
  }

  void lookForDevice() {
    if (looking_.exchange(true)) return;
    setPulledByDevice(true);
    keeper_ = Thread("sound device", [this] { keepDevice(); });
  }

  void pull(int16_t* stereo, uint32_t frames, uint32_t queued) {
    if (device_ == Device::kNone) {
      std::fill_n(stereo, size_t{frames} * 2, int16_t{0});
      device_ = Device::kFound;
      tried_.set();
    } else {
      render(stereo, frames, queued);
      device_ = Device::kPlays;
    }
  }

  void keepDevice() {
    bool served = false, reported = false;
    for (uint32_t pause = 0; !leaving_.wait(pause);) {
      const uint32_t begun = now();
      // A card that SDL takes while a server starts again would be missing there.
      if (asksServer() && playOnSoundServer([this](auto... sound) { pull(sound...); }, leaving_)) served = true;
      if (!served) playThroughSdl(!reported);
      setPulledByDevice(false);
      if (device_.exchange(Device::kNone) != Device::kNone) {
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

  Lock lock_;  // of SDL's sound
  std::atomic<bool> looking_ = false;
  std::atomic<Device> device_ = Device::kNone;
  Event tried_{true}, leaving_{true};
  Thread keeper_;
};

}  // namespace

std::unique_ptr<Mixer> makeSdlMixer() { return std::make_unique<SdlMixer>(); }

}  // namespace vn
