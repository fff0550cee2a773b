/*
 * Turns the channel numbers of a scene into sound channels, lets the game's channels do the
 * playing, and keeps in loops_ which file loops on each effect channel. Fading out and stopping
 * clear that record, and Restore plays from such a record again. The waits let frames pass until
 * the sound is over or cutShort answers true, and then some of them stop what still sounds.
 */
#include "scenario/nvs/scene_sounds.h"

#include "framework/frame_runner.h"
#include "framework/settings.h"
#include "platform/log.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"

namespace vn {

bool SceneSounds::effectsOn() const { return game_.settings.config.soundOn && game_.settings.config.effectsOn; }

int SceneSounds::pickChannel(int channel) {
  if (channel >= 0) return clampTo32(int64_t{channel} + kFirstChannel);
  // The turn moves on even when effects are off, as callers pick before they ask. With next_ at 3
  // this gives channel 11, and the next pick is 8 again.
  const int picked = kFirstChannel + next_;
  next_ = (next_ + 1) % kChannels;
  return picked;
}

int SceneSounds::channelOf(int channel) {
  // Scene channel 1 becomes 9, while -6 becomes 6. The 64-bit step keeps the negation of the
  // lowest int from overflowing.
  return clampTo32(channel < 0 ? -int64_t{channel} : int64_t{channel} + kFirstChannel);
}

bool SceneSounds::canSound(int soundChannel) const {
  if (game_.channels.GetChannel(soundChannel)) return true;
  logWarning("scenes have no sound channel " + std::to_string(int64_t{soundChannel} - kFirstChannel));
  return false;
}

void SceneSounds::remember(int soundChannel, std::string_view file, bool streamed, bool looped) {
  const int place = soundChannel - kFirstChannel;
  // Channels reached by other numbers, such as 6 through -6, have no place in loops_ and are not
  // recorded.
  if (place < 0 || place >= kChannels) return;
  const SoundChannelSlot* channel = game_.channels.GetChannel(soundChannel);
  if (file.empty() && channel) file = channel->fileName;  // what was loaded already sounds again
  loops_[place] = looped ? Loop{std::string(file), streamed} : Loop();
}

int SceneSounds::PlaySound(std::string_view file, int channel, bool streamed, bool looped) {
  const int picked = pickChannel(channel);
  if (effectsOn()) {
    if (!canSound(picked)) return 1;
    // A failure returns before remember, so the record of the channel stays as it was. An empty
    // name loads nothing and plays what the channel holds.
    if (!file.empty() && game_.channels.LoadChannel(picked, file, kSoundOnly, streamed) != 0) return 1;
    game_.channels.PlayChannel(picked, looped);
  } else if (!looped) {
    return 0;
  }
  remember(picked, file, streamed, looped);
  return 0;
}

int SceneSounds::FadeInSound(std::string_view file, uint32_t milliseconds, int channel, bool looped) {
  constexpr uint32_t kUsual = 1000;
  const int picked = pickChannel(channel);
  if (effectsOn() &&
      (!canSound(picked) || game_.channels.FadeInChannel(game_.frameTasks, milliseconds ? milliseconds : kUsual, file,
                                                         picked, looped, true) != 0)) {
    return 1;
  }
  remember(picked, file, true, looped);
  return 0;
}

int SceneSounds::FadeOutSound(uint32_t milliseconds, int channel) {
  constexpr uint32_t kUsual = 1000;
  const int picked = channelOf(channel);
  // Cleared before the fade begins, so a save made while the sound dies away does not bring it
  // back.
  remember(picked, {}, false, false);
  return game_.channels.FadeOutChannel(game_.frameTasks, milliseconds ? milliseconds : kUsual, picked) == 0 ? 0 : 1;
}

int SceneSounds::StopSound(int channel) {
  const int picked = channelOf(channel);
  remember(picked, {}, false, false);
  return game_.channels.StopChannel(picked);
}

void SceneSounds::UnloadSounds() {
  for (int i = 0; i < kChannels; ++i) game_.channels.UnloadChannel(kFirstChannel + i);
  loops_ = {};
  next_ = 0;
}

// The argument must not be this object's own loops(), because UnloadSounds empties loops_ before
// the files are read from it. The index goes in as a channel from 0 up, so each sound returns to
// its old channel and next_ stays 0.
void SceneSounds::Restore(const Loops& loops) {
  UnloadSounds();
  for (int i = 0; i < kChannels; ++i)
    if (!loops[i].file.empty()) PlaySound(loops[i].file, i, loops[i].streamed, true);
}

int SceneSounds::PlayVoice(std::string_view name, bool looped) {
  constexpr int kVoiceOff = -2;
  if (!game_.settings.config.soundOn || !game_.settings.config.voicesOn) return 1;
  const int found = LoadVoiceChannel(game_, kVoiceChannel, name);
  // Only -2 and below end here: -2 answers 2, -3 answers 3, while -1 still goes on to PlayChannel.
  if (found <= kVoiceOff) return found == kVoiceOff ? 2 : 3;
  game_.channels.PlayChannel(kVoiceChannel, looped);
  return 0;
}

int SceneSounds::WaitSoundFade(int channel, const CutShort& cutShort, bool stopThen) {
  const int picked = channelOf(channel);
  const int result = game_.frames.WaitUntil([&] { return game_.channels.GetChannelFadeState(picked) == 0; }, cutShort);
  if (result == kWaitCut && stopThen) game_.channels.StopChannel(picked);
  return result;
}

int SceneSounds::WaitSoundEnd(int channel, const CutShort& cutShort) {
  const int picked = channelOf(channel), place = picked - kFirstChannel;
  // A loop would never end by itself. StopSound gets the scene's number, since it converts again:
  // 9 in place of 1 would become 17.
  if (place >= 0 && place < kChannels && !loops_[place].file.empty()) {
    StopSound(channel);
    return 2;
  }
  const int result = game_.frames.WaitUntil([&] { return !game_.channels.IsChannelPlaying(picked); }, cutShort);
  if (result == kWaitCut) game_.channels.StopChannel(picked);
  return result;
}

int SceneSounds::WaitBgmEnd(const CutShort& cutShort) {
  const int result = game_.frames.WaitUntil([&] { return game_.channels.IsBgmPlaying() == 0; }, cutShort);
  // When musicNumber is not 0, a wait that is cut short leaves the music playing.
  if (result == kWaitCut && game_.musicNumber == 0) game_.channels.StopBgm();
  return result;
}

}  // namespace vn
