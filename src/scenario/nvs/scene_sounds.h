// The sounds of a text scene: effects on the channels 8 to 11, in turn when the scene names none, and voices on channel
// 6. The scene owns it and saves what loops, so that a loaded game sounds as it did.
//
// Scenes number the effect channels from 0. Below that, playing takes the next channel in turn, while -n in the other
// operations is the sound channel n itself.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace vn {

struct Game;

class SceneSounds {
 public:
  static constexpr int kFirstChannel = 8, kChannels = 4, kVoiceChannel = 6;

  struct Loop {
    std::string file;  // empty: nothing loops
    bool streamed = false;
  };
  // Asked after every frame of a wait: true ends it early. Empty when nothing may.
  using CutShort = std::function<bool()>;

  explicit SceneSounds(Game& game) : game_(game) {}

  // With effects switched off a looping sound is still remembered. 0; 1 the file cannot be played.
  int PlaySound(std::string_view file, int channel, bool streamed, bool looped);
  int FadeInSound(std::string_view file, uint32_t milliseconds, int channel, bool looped);  // 0 ms: a second
  int FadeOutSound(uint32_t milliseconds, int channel);                                     // 0; 1 nothing to fade
  int StopSound(int channel);
  void UnloadSounds();
  int PlayVoice(std::string_view name, bool looped);  // 0; 1 voices are off; 2 the speaker is; 3 no such voice

  // These answer a WaitResult.
  int WaitSoundFade(int channel, const CutShort& cutShort, bool stopThen);
  int WaitSoundEnd(int channel, const CutShort& cutShort);  // 2: a looping sound, stopped at once
  int WaitBgmEnd(const CutShort& cutShort);

  using Loops = std::array<Loop, kChannels>;
  const Loops& loops() const { return loops_; }
  void Restore(const Loops& loops);  // of a save; others that still sound end

 private:
  int pickChannel(int channel);
  static int channelOf(int channel);
  bool canSound(int soundChannel) const;  // false, and a log line: there is none
  void remember(int soundChannel, std::string_view file, bool streamed, bool looped);
  bool effectsOn() const;

  Game& game_;
  int next_ = 0;
  std::array<Loop, kChannels> loops_;
};

}  // namespace vn
