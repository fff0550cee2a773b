// Everything that plays samples hangs on this: the way to the sound device, the decoders, and the buffers that scripts
// make. The application owns the one, over the platform's mixer, and destroys it after whoever uses its sounds.
#pragma once

#include <string>
#include <vector>

#include "platform/mixer.h"
#include "sound/sound_buffer_list.h"
#include "sound/ysp_plugin_host.h"

namespace vn {

class SoundSystem {
 public:
  SoundSystem(Mixer& mixer, FileSystem& files) : decoders(files), buffers(*this), mixer_(mixer) {}
  SoundSystem(const SoundSystem&) = delete;

  // `rate`: 8, 11, 22 and 44 stand for 8000, 11025, 22050 and 44100 samples a second. 0; 2 no device; -2 no such
  // format.
  int SetPrimaryFormat(uint8_t channels, uint32_t rate, uint16_t bits);

  Mixer& mixer() { return mixer_; }

  bool globalFocus = true;  // for sounds loaded from now on: heard also while the program is inactive
  YspPluginHost decoders;
  SoundBufferList buffers;

 private:
  Mixer& mixer_;
};

}  // namespace vn
