// The game's sound model: background music on two slots, of which one is current and the other takes part in a
// cross-fade, and numbered channels for effects and voices. It knows the player's volumes and switches and saves what
// plays. The scripts' Game owns the one. Game thread only.
//
// A channel has a kind: 1 effects, 2 system sounds, 4 voices (bits, where an operation takes a mask). A slot or channel
// has a volume from 0 to 100, which scripts set, and a level from 0 to 256, which settings and fades move.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "sound/sound_fade_task.h"
#include "sound/static_sound_buffer.h"
#include "sound/streaming_sound_buffer.h"

namespace vn {

struct BgmRequest {
  std::string_view main;
  std::string_view intro;  // played once before it; empty: none
  bool looped = true;
};

struct BgmSlot {
  explicit BgmSlot(SoundSystem& system) : buffer(system) {}
  bool plays(const BgmRequest& request) const;

  StreamingSoundBuffer buffer;
  std::string mainName, introName;
  int volume = 100;
  int pauseCount = 0;
  bool looped = false;
  bool startsOnResume = false;  // it was switched on while paused, and may have nothing to go on from
};

struct SoundChannelSlot {
  explicit SoundChannelSlot(SoundSystem& system) : streaming(system), whole(system) {}
  enum PlayState : uint8_t { kStopped, kOnce, kLooped };
  bool longSound() const { return playState == kLooped || active == &streaming; }

  SoundBuffer* active = nullptr;  // the one that holds the sound
  StreamingSoundBuffer streaming;
  StaticSoundBuffer whole;
  std::string fileName;  // as it was asked for
  uint8_t loadMode = 0;
  int volume = 100, level = 256, pan = 0;
  PlayState playState = kStopped;
  uint8_t kind = 1;
  Weak<SoundFadeTask> fade;
};

class SoundChannelManager : public Watched {
 public:
  explicit SoundChannelManager(SoundSystem& system);
  ~SoundChannelManager() override;

  // Switches and volumes. "Long sounds" loop or stream.
  void SetMasterEnable(bool on, bool keepOneShots);
  void SetVolume(int volume, bool longSoundsOnly);
  void SetFlaggedVolume(int volume);      // of voices
  int SetBgmEnable(bool on, bool force);  // 0, or the code of opening the music again
  void SetKindMaskEnable(bool on, uint8_t mask, bool keepOneShots, bool force);
  void SetKindLevel(int level, bool longSoundsOnly, uint8_t mask);

  // Music. Negative volumes and levels stay as they are.
  void SetBgmVolume(int volume, int level, bool cancelLevelFade);
  void SetBgmPan(int pan);
  // 0; -1 the same music plays already; -2 music is off, the names are kept for later; 1 no name; else the code of
  // opening the file.
  int PlayBgm(const BgmRequest& request);
  void StopBgm();
  int PauseBgm();
  int ResumeBgm();
  int IsBgmPlaying() const;         // how many slots play
  uint8_t GetBgmFadeState() const;  // 0 none, 1 volume, 2 in, 3 out, 4 cross-fade
  BgmSlot& currentBgm() { return bgm_[current_]; }

  // Channels. 1: no such channel.
  int SetChannelCount(int count);  // 0; 1 for less than 1
  void ClearChannels();
  SoundChannelSlot* GetChannel(int index) const;  // null: no such channel
  int SetChannelVolume(int index, int volume, int level);
  int SetChannelPan(int index, int pan);
  int SetChannelKind(int index, uint8_t kind);                                         // 2: none of the three bits
  int LoadChannel(int index, std::string_view name, uint8_t loadMode, bool streamed);  // 2: cannot be loaded
  void UnloadChannel(int index);
  int PlayChannel(int index, bool looped);  // 0; -1 its kind is off; 1; else the buffer's code + 1
  int StopChannel(int index);
  bool IsChannelPlaying(int index) const;
  bool IsChannelHeard(int index) const;          // SoundBuffer::IsHeard
  uint8_t GetChannelFadeState(int index) const;  // 0 none, 1 volume, 2 in, 3 out

  // Fades run on the given list; each one ends an earlier one of the same music or channel. Codes as above, and 2 when
  // the sound cannot be played.
  int FadeBgmVolume(TaskList& tasks, int volume, uint32_t milliseconds);
  int FadeInBgm(TaskList& tasks, uint32_t milliseconds, const BgmRequest& request);
  int FadeOutBgm(TaskList& tasks, uint32_t milliseconds);  // -1: nothing plays
  // The old music fades out; the new one begins when `overlap` ms of that are left and then fades in as long. A
  // negative volume: that of the old one.
  int CrossFadeBgm(TaskList& tasks, uint32_t milliseconds, uint32_t overlap, const BgmRequest& request, int volume);
  // Lowers the music to a share of its level while the channel plays; a negative factor halves it. Null when there is
  // nothing to do: a factor of 1 or more, a silent channel, no music.
  SoundFadeTask* StartBgmLevelFade(TaskList& tasks, int index, double factor);
  int FadeChannelVolume(TaskList& tasks, int index, int volume, uint32_t milliseconds);  // 2: nothing loaded
  // An empty name: what is loaded. 2 cannot be loaded; 3 nothing loaded; 4 cannot be played; -1 its kind is off.
  int FadeInChannel(TaskList& tasks, uint32_t milliseconds, std::string_view name, int index, bool looped,
                    bool streamed);
  int FadeOutChannel(TaskList& tasks, uint32_t milliseconds, int index);  // 2 nothing loaded; -1 it does not play

  // The music and the channels, without the player's volumes and switches.
  void SaveState(ByteWriter& out) const;
  int LoadState(ByteReader& in);  // 0; 1 no or bad data

  // What settings change directly; it counts for what is loaded or played next.
  bool masterOn = true, bgmOn = true;
  bool kindOn[3] = {true, true, true};  // of the kinds 1, 2 and 4
  int loadLevel[3] = {256, -1, -1};     // for newly loaded sounds; negative: that of kind 1
  int masterVolume() const { return masterVolume_; }
  int flaggedVolume() const { return flaggedVolume_; }

 private:
  BgmSlot& otherBgm() { return bgm_[1 - current_]; }
  void setVolume(BgmSlot& slot, int volume);
  bool bgmHeard() const { return bgmOn && masterOn; }
  int openBgm(BgmSlot& slot);
  int restartBgm(BgmSlot& slot);
  int resumeBgm(BgmSlot& slot);
  bool crossFading() const { return GetBgmFadeState() == SoundFadeTask::kCross; }
  void closeBgm(BgmSlot& slot);
  void playBgm(BgmSlot& slot);
  void applyVolume(SoundChannelSlot& channel);
  bool isOn(uint8_t kind, bool otherwise) const;
  void addBgmFade(TaskList& tasks, std::unique_ptr<SoundFadeTask> task);
  void addChannelFade(TaskList& tasks, int index, SoundFadeTask::State state, int from, int to, uint32_t milliseconds,
                      std::function<void()> end);

  SoundSystem& system_;
  BgmSlot bgm_[2];
  int current_ = 0;
  int masterVolume_ = 256, flaggedVolume_ = 256;
  int bgmLevel_ = 256, bgmPan_ = 0;
  int restoreLevel_ = 256;  // what the music's level goes back to after a level fade
  bool levelIsLow_ = false;
  std::vector<std::unique_ptr<SoundChannelSlot>> channels_;
  Weak<SoundFadeTask> bgmFade_, levelFade_;
};

}  // namespace vn
