#include "platform/sdl/sdl_mixer.h"

#include <SDL.h>

#include <utility>

#include "platform/common/mixer_core.h"
#include "platform/encoding.h"
#include "platform/log.h"

namespace vn {

namespace {

class SdlMixer : public MixerCore {
 public:
  ~SdlMixer() override {
    if (device_) SDL_CloseAudioDevice(device_);
    if (initialised_) SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }

  // The device always takes the mixer's own form; SDL converts where the hardware wants another. The asked format is
  // what the game sees.
  bool open(const SampleFormat& format) override {
    if (!device_ && !openDevice()) return false;
    return MixerCore::open(format);
  }

  std::vector<SoundDeviceFacts> devices() override {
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
    if (!initialised_) initialised_ = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    return initialised_;
  }

  bool openDevice() {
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
    if (initialise()) device_ = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (!device_) {
      if (!std::exchange(reported_, true)) logWarning("No sound device: " + fromUtf8(SDL_GetError()));
      return false;
    }
    setPulledByDevice(true);
    SDL_PauseAudioDevice(device_, 0);
    return true;
  }

  bool initialised_ = false, reported_ = false;
  SDL_AudioDeviceID device_ = 0;
};

}  // namespace

std::unique_ptr<Mixer> makeSdlMixer() { return std::make_unique<SdlMixer>(); }

}  // namespace vn
