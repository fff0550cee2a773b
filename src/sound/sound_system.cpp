#include "sound/sound_system.h"

namespace vn {

int SoundSystem::SetPrimaryFormat(uint8_t channels, uint32_t rate, uint16_t bits) {
  constexpr struct { uint32_t code, rate; } kRates[] = {{8, 8000}, {11, 11025}, {22, 22050}, {44, 44100}};
  for (const auto& known : kRates) {
    if (rate == known.code) rate = known.rate;
  }
  const SampleFormat format{rate, channels, bits};
  if (!mixer_.open(format.playable() ? format : mixer_.format())) return 2;
  return format.playable() ? 0 : -2;
}

}  // namespace vn
