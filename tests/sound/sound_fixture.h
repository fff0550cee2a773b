// A game folder with sounds, a sound system whose output is recorded, and a clock that only the test moves.
#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "framework/task_list.h"
#include "gamekit/ogg.h"
#include "platform/common/mixer_core.h"
#include "resources/game_folder.h"
#include "sound/sound_system.h"

namespace vn {

using Samples = std::vector<int16_t>;

constexpr SampleFormat kStereo{44100, 2, 16}, kMono{44100, 1, 16};

// A tone of half the full loudness.
inline Samples tone(const SampleFormat& format, uint32_t milliseconds, double frequency = 440) {
  Samples samples;
  for (uint32_t i = 0; i < uint64_t{format.rate} * milliseconds / 1000; ++i) {
    const auto value = static_cast<int16_t>(16384 * std::sin(2 * 3.14159265358979 * frequency * i / format.rate));
    samples.insert(samples.end(), format.channels, value);
  }
  return samples;
}

// Noise, which makes large files.
inline Samples noise(uint32_t milliseconds) {
  Samples samples;
  for (uint32_t i = 0, value = 1; i < milliseconds * 882 / 10; ++i) {
    value = value * 1103515245 + 12345;
    samples.push_back(static_cast<int16_t>(value >> 16) / 4);
  }
  return samples;
}

struct SoundFixture : testing::Test {
  explicit SoundFixture(bool hasDevice = true) : mixer({hasDevice, true}) {}

  // `name` has '/'; the engine finds it with '\' too.
  void make(const std::string& name, const Samples& samples, const SampleFormat& format = kStereo) {
    game.make(name, std::string(asText(gamekit::makeOgg(samples, format))));
  }
  Samples decode(std::string_view name) {
    const auto decoder = sound.decoders.OpenDecoder(name);
    Samples samples(decoder ? 10'000'000 : 0);
    samples.resize(decoder ? decoder->Read(samples.data(), static_cast<uint32_t>(samples.size() * 2)) / 2 : 0);
    return samples;
  }
  // Lets frames of 16 ms pass, in which tasks run.
  void frames(uint32_t milliseconds) {
    for (const uint32_t end = now() + milliseconds; !hasCome(end, now());) {
      sleepFor(std::min(16u, end - now()));
      tasks.Tick(now());
    }
  }
  Samples heardIn(uint32_t milliseconds) {
    mixer.takeRecording();
    frames(milliseconds);
    return mixer.takeRecording();
  }
  // Of the left channel, where 1 is a tone.
  static double loudness(const Samples& heard, uint32_t fromMs, uint32_t milliseconds) {
    const size_t first = size_t{fromMs} * 441 / 10, count = size_t{milliseconds} * 441 / 10;
    double sum = 0;
    for (size_t i = first; i < first + count; ++i) sum += double(heard.at(2 * i)) * heard.at(2 * i);
    return std::sqrt(2 * sum / double(count)) / 16384;
  }

  VirtualTime time;
  GameFolder game;
  MixerCore mixer;
  SoundSystem sound{mixer, game.files};
  TaskList tasks;
};

}  // namespace vn
