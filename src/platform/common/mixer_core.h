// The software mixer behind every platform. It mixes 44100 Hz stereo from all voices and is pulled either by a device's
// callback or, without a device, by the clock: then every call first mixes what has become due, so that sounds go on
// and end in time, and a rehearsal records the same samples in every run. As it stands it is the offline mixer; a
// platform with real sound derives from it and overrides what concerns the device. Voices die before their mixer.
#pragma once

#include "platform/common/sample_player.h"
#include "platform/mixer.h"

namespace vn {

struct MixerOptions {
  bool hasDevice = true;  // whether open() finds one
  bool record = false;    // keeps what the clock pulls, for takeRecording()
};

class MixerCore : public Mixer {
 public:
  explicit MixerCore(const MixerOptions& options = {});
  ~MixerCore() override;

  bool open(const SampleFormat& format) override;
  bool hasDevice() const override;
  SampleFormat format() const override;
  std::vector<SoundDeviceFacts> devices() override;
  std::unique_ptr<Voice> createVoice(std::shared_ptr<SampleBlock> block, bool global) override;
  void setActive(bool active) override;

  // Interleaved stereo at kMixerRate, all that was heard since the last call (with `record`).
  std::vector<int16_t> takeRecording();

 protected:
  // The device's pull: mixes the next frames, which will be heard when `queued` earlier ones have been.
  void render(int16_t* stereo, uint32_t frames, uint32_t queued);
  // Who pulls from now on: a device, or the clock (as at first), which also stands in for a device that takes nothing.
  void setPulledByDevice(bool device);

 private:
  struct State;
  class VoiceOfCore;
  std::unique_ptr<State> state_;
};

}  // namespace vn
