#include "scenario/engine/music.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "framework/settings.h"
#include "resources/file_system.h"
#include "scenario/engine/game.h"
#include "sound/sound_channel_manager.h"

namespace vn {

namespace {

constexpr int kVoiceKind = 2;  // its place among the kinds' switches

std::string musicName(int32_t number, const char* part) {
  char name[32];
  std::snprintf(name, sizeof(name), "BGM\\BGM%02d%s.OGG", number, part);
  return name;
}

struct VoicePrefix {
  int32_t number = 0;
  size_t group = 0;
  bool found = false;
};

// A whole name counts more than the beginning of one.
VoicePrefix findPrefix(const VoiceInfo& voices, std::string_view name) {
  for (const bool whole : {true, false}) {
    VoicePrefix prefix;
    for (; prefix.group < voices.groups.size(); ++prefix.group) {
      for (const std::string& text : voices.groups[prefix.group].prefixes) {
        prefix.found = whole ? name == text : name.starts_with(text);
        if (prefix.found) return prefix;
        ++prefix.number;
      }
    }
  }
  return {};
}

}  // namespace

int PlayBgmByNumber(Game& game, int32_t number, uint32_t fadeMs, bool looped) {
  SoundChannelManager& channels = game.channels;
  if (number == game.musicNumber && number != 0) return 0;
  const int32_t before = game.musicNumber;
  game.musicNumber = number;
  if (number == 0) {
    if (before == 0 || fadeMs == 0)
      channels.StopBgm();
    else
      channels.FadeOutBgm(game.frameTasks, fadeMs);
    return 0;
  }

  std::string main = musicName(number, ""), intro, path;
  const auto missing = [&](const std::string& name) { return game.files.FindFileAnywhere(path, name) > 0; };
  if (missing(main) && !(missing(musicName(number, "B")) && missing(musicName(number, "A")))) {
    main = musicName(number, "B");
    intro = musicName(number, "A");
  }
  const BgmRequest request{main, intro, looped};
  const int code = fadeMs == 0   ? channels.PlayBgm(request)
                   : before != 0 ? channels.CrossFadeBgm(game.frameTasks, fadeMs, fadeMs, request, -1)
                                 : channels.FadeInBgm(game.frameTasks, fadeMs, request);
  // A failed start can be tried again, and no save remembers it. Music that should have faded out goes on.
  if (code > 0) game.musicNumber = fadeMs == 0 ? 0 : before;
  return code > 0 && fadeMs == 0 ? 1 : 0;
}

SoundFadeTask* LowerMusicForChannel(Game& game, TaskList& tasks, int32_t channel, std::string_view factor) {
  const uint8_t percent = game.settings.config.musicDuringVoices;
  const double share = !factor.empty() ? std::strtod(std::string(factor).c_str(), nullptr)
                       : percent == 50 ? -1.0
                                       : percent * 0.01;
  return game.channels.StartBgmLevelFade(tasks, channel, share);
}

int LoadVoiceChannel(Game& game, int32_t channel, std::string_view name, const std::vector<int32_t>& listed) {
  constexpr int kOff = -2, kNobody = -3, kFailed = -4;
  SoundChannelManager& channels = game.channels;
  VoiceInfo& voices = game.scripts.voices;
  if (name.empty()) return kNobody;
  const bool voicesOn = channels.masterOn && channels.kindOn[kVoiceKind];
  const auto load = [&](const std::string& extension, uint8_t mode) {
    return channel >= 0 &&
           channels.LoadChannel(channel, "VOICE\\" + std::string(name) + "." + extension, mode, false) == 0;
  };
  if (voices.extension.empty() && voices.groups.empty())
    return !voicesOn ? kOff : load("OGG", kSoundOnly) ? -1 : kFailed;

  const VoicePrefix prefix = findPrefix(voices, name);
  if (!prefix.found) return kNobody;
  if (channel < 0) return channel == -1 ? prefix.number : static_cast<int>(prefix.group);
  VoiceGroup& speaker = voices.groups[prefix.group];
  speaker.marked = 0;
  if (!voicesOn || !speaker.enabled) return kOff;

  const auto place = std::find(listed.begin(), listed.end(), prefix.number);
  const bool moveLips = place != listed.end() && game.settings.config.moveLips != 0;
  if (!load(voices.extension, moveLips ? kWithLevels : kSoundOnly)) return kFailed;
  channels.SetChannelVolume(channel, -1, speaker.volume);
  if (listed.empty()) return prefix.number;
  return place == listed.end() ? -1 : static_cast<int>(place - listed.begin());
}

void ApplySoundSettings(Game& game) {
  constexpr uint8_t kEffects = 1;
  const AppConfig& config = game.settings.config;
  SoundChannelManager& channels = game.channels;
  channels.SetMasterEnable(config.soundOn != 0, true);
  channels.SetVolume(static_cast<int>(config.masterVolume), true);
  channels.SetBgmVolume(-1, static_cast<int>(config.musicVolume), true);
  channels.SetBgmEnable(config.musicOn != 0, false);
  channels.SetKindMaskEnable(config.effectsOn != 0, kEffects, true, false);
  channels.loadLevel[0] = static_cast<int>(config.effectsVolume);
  channels.loadLevel[1] = static_cast<int>(config.systemSoundsVolume);
  channels.loadLevel[2] = 256;
  channels.kindOn[1] = config.systemSoundsOn != 0;
  channels.kindOn[2] = config.voicesOn != 0;
  channels.SetFlaggedVolume(static_cast<int>(config.voiceVolume));
}

}  // namespace vn
