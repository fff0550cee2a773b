/*
 * Turns requests for music and numbered channels into calls on their sound buffers, and remembers
 * enough of them to repeat them later. Volumes are kept as they were set, and the buffers get a
 * product that is computed anew when a factor changes. Switching music or looped sounds off stops
 * the buffers but leaves names and play states, from which switching on starts them again.
 * Operations that replace or stop a sound first cancel its fade, because the end of a fade changes
 * volumes and may stop a sound or make the other music slot current. LoadState rebuilds the state
 * through the same methods.
 */
#include "sound/sound_channel_manager.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "platform/log.h"
#include "sound/sound_system.h"

namespace vn {

namespace {

// LoadState refuses more than this too, so its call of SetChannelCount stays within the limit.
constexpr int kMostChannels = 4096;
constexpr uint8_t kVoices = 4;

void cancel(const Weak<SoundFadeTask>& fade) {
  if (fade) fade->Cancel();
}

// Which of the three settings belongs to a kind; -1 for a combination.
int placeOf(uint8_t kind) { return kind == 1 ? 0 : kind == 2 ? 1 : kind == kVoices ? 2 : -1; }

}  // namespace

// An empty intro in the request matches whatever intro the slot has; an empty main name matches
// nothing. The names alone do not count, since they outlive the playing when music is switched
// off.
bool BgmSlot::plays(const BgmRequest& request) const {
  return !mainName.empty() && compareIgnoringCase(mainName, request.main) == 0 &&
         (request.intro.empty() || compareIgnoringCase(introName, request.intro) == 0) && buffer.IsPlaying();
}

SoundChannelManager::SoundChannelManager(SoundSystem& system)
    : system_(system), bgm_{BgmSlot(system), BgmSlot(system)} {}

// The steps and ends of the fades refer to this object and to the buffers in its slots, so they
// have to be over before the members go.
SoundChannelManager::~SoundChannelManager() {
  cancel(bgmFade_);
  ClearChannels();
}

// Switches and volumes

void SoundChannelManager::SetMasterEnable(bool on, bool keepOneShots) {
  if (on == masterOn) return;
  masterOn = on;
  // The music's own switch keeps its value, so the call is forced: what changed is whether it is
  // heard. The same holds for the three kinds below, whose masks are 1, 2 and 4.
  SetBgmEnable(bgmOn, true);
  for (int i = 0; i < 3; ++i) SetKindMaskEnable(kindOn[i], static_cast<uint8_t>(1 << i), keepOneShots, true);
}

void SoundChannelManager::SetVolume(int volume, bool longSoundsOnly) {
  masterVolume_ = std::clamp(volume, 0, 256);
  for (BgmSlot& slot : bgm_) setVolume(slot, slot.volume);
  for (const auto& channel : channels_) {
    // With longSoundsOnly, a channel must have the effects bit and must loop or stream. The others
    // keep their present loudness until something else applies their volume.
    if (!longSoundsOnly || ((channel->kind & 1) && channel->longSound())) applyVolume(*channel);
  }
}

void SoundChannelManager::SetFlaggedVolume(int volume) {
  flaggedVolume_ = std::clamp(volume, 0, 256);
  for (const auto& channel : channels_) {
    if (channel->kind & kVoices) applyVolume(*channel);
  }
}

// When music goes off, the fade is cancelled before the buffers are stopped: the end of a
// cross-fade can start the new music, and the loop then stops that as well. The names stay in the
// slot for switching on again.
int SoundChannelManager::SetBgmEnable(bool on, bool force) {
  if (on == bgmOn && !force) return 0;
  bgmOn = on;
  if (!bgmHeard()) {
    cancel(bgmFade_);  // a cross-fade would go on to start its music
    for (BgmSlot& slot : bgm_) {
      if (slot.buffer.IsPlaying()) slot.buffer.Stop();  // what is paused keeps its place
    }
    return 0;
  }
  BgmSlot& slot = currentBgm();
  // Paused music must stay silent although it is switched on. The flag leaves the start to
  // resumeBgm, which opens the files again if the buffer cannot resume.
  slot.startsOnResume = slot.pauseCount != 0;
  return slot.buffer.IsPlaying() || slot.startsOnResume ? 0 : restartBgm(slot);
}

// Sets the switches that the mask selects, then visits the channels that share a bit with it.
// Without force, nothing happens to the channels when the switches already had this value.
void SoundChannelManager::SetKindMaskEnable(bool on, uint8_t mask, bool keepOneShots, bool force) {
  bool changed = force;
  for (int i = 0; i < 3; ++i) {
    if (!(mask & 1 << i)) continue;
    changed |= kindOn[i] != on;
    kindOn[i] = on;
  }
  if (!changed) return;
  const bool heard = on && masterOn;
  for (int i = 0; i < static_cast<int>(channels_.size()); ++i) {
    SoundChannelSlot& channel = *channels_[i];
    if (!(channel.kind & mask)) continue;
    // A loop is stopped at its buffer, not with StopChannel, so its play state stays kLooped and
    // the next switching on finds it. A sound that plays once is stopped for good, unless
    // keepOneShots lets it run out.
    if (channel.playState == SoundChannelSlot::kLooped && channel.active) {
      heard ? channel.active->PlayLooped() : channel.active->Stop();
    } else if (!heard && !keepOneShots) {
      StopChannel(i);
    }
  }
}

void SoundChannelManager::SetKindLevel(int level, bool longSoundsOnly, uint8_t mask) {
  for (int i = 0; i < static_cast<int>(channels_.size()); ++i) {
    if ((channels_[i]->kind & mask) && (!longSoundsOnly || channels_[i]->longSound())) SetChannelVolume(i, -1, level);
  }
}

// A combination of kinds has no switch of its own and gets the value of `otherwise`. PlayChannel
// passes its loop flag there, so for kind 3 with the master switch on, a loop is heard and a
// single play is not.
bool SoundChannelManager::isOn(uint8_t kind, bool otherwise) const {
  const int place = placeOf(kind);
  return masterOn && (place < 0 ? otherwise : kindOn[place]);
}

// Music

void SoundChannelManager::setVolume(BgmSlot& slot, int volume) {
  slot.volume = std::min(volume, 100);
  // The level scales the volume to at most 256, then the master volume scales that. Volume 50 at
  // level 256 gives 128, and a master volume of 128 makes it 64.
  slot.buffer.SetVolume((slot.volume * bgmLevel_ / 100 * masterVolume_) >> 8);
}

void SoundChannelManager::SetBgmVolume(int volume, int level, bool cancelLevelFade) {
  if (level >= 0) {
    // This comes before the new level is stored, because the end of the level fade sets the level
    // it had saved. The fade's own calls pass false, or they would cancel themselves.
    if (cancelLevelFade) cancel(levelFade_);
    bgmLevel_ = std::min(level, 256);
  }
  setVolume(currentBgm(), volume >= 0 ? volume : currentBgm().volume);
}

void SoundChannelManager::SetBgmPan(int pan) {
  bgmPan_ = pan;
  currentBgm().buffer.SetPan(pan);
}

int SoundChannelManager::openBgm(BgmSlot& slot) {
  return slot.introName.empty() ? slot.buffer.Open(slot.mainName) : slot.buffer.Open(slot.introName, slot.mainName);
}

// Used when music is switched on or resumed. A slot without a name has nothing to start, which is
// no error. If opening fails the names stay, unlike in PlayBgm, so a later switching on tries
// again.
int SoundChannelManager::restartBgm(BgmSlot& slot) {
  if (slot.mainName.empty()) return 0;
  if (const int code = openBgm(slot)) return code;
  playBgm(slot);
  return 0;
}

void SoundChannelManager::playBgm(BgmSlot& slot) {
  // The pan belongs to the music as a whole and not to a slot, so it is handed over at every
  // start.
  slot.buffer.SetPan(bgmPan_);
  slot.looped ? slot.buffer.PlayLooped() : slot.buffer.Play();
}

// Clearing the names is what makes a stop final, since SetBgmEnable would otherwise open them
// again. The volume stays for the next music in this slot.
void SoundChannelManager::closeBgm(BgmSlot& slot) {
  slot.buffer.Close();
  slot.mainName.clear();
  slot.introName.clear();
  slot.pauseCount = 0;
  slot.startsOnResume = false;
}

int SoundChannelManager::PlayBgm(const BgmRequest& request) {
  // Must come before currentBgm() is asked: the end of a cross-fade makes the other slot the
  // current one.
  cancel(bgmFade_);
  if (request.main.empty()) return 1;
  BgmSlot& slot = currentBgm();
  slot.pauseCount = 0;
  slot.startsOnResume = false;
  if (slot.plays(request)) return -1;
  const std::string main(request.main), intro(request.intro);  // they may be this slot's own
  slot.mainName = main;
  slot.introName = intro;
  slot.looped = request.looped;
  // The names and the loop flag are stored by now, so SetBgmEnable can start this music when it is
  // switched on.
  if (!bgmHeard()) return -2;
  if (const int code = openBgm(slot)) {
    closeBgm(slot);
    return code;
  }
  playBgm(slot);
  return 0;
}

// After a cancelled cross-fade the current slot is that of the new music, and the fade's end has
// closed the old one. So this leaves neither playing.
void SoundChannelManager::StopBgm() {
  cancel(bgmFade_);
  closeBgm(currentBgm());
}

// During a cross-fade both musics pause, and the fade with them. It is done when one of them did.
int SoundChannelManager::PauseBgm() {
  const auto pause = [](BgmSlot& slot) {
    // Counts even if the buffer refuses to pause, so that pauses and resumes stay paired. After
    // two pauses the first resume brings the count to 1 and the music is still held.
    ++slot.pauseCount;
    return slot.buffer.Pause();
  };
  const int code = pause(currentBgm());
  return crossFading() && pause(otherBgm()) == 0 ? 0 : code;
}

int SoundChannelManager::ResumeBgm() {
  const int code = resumeBgm(currentBgm());
  return crossFading() && resumeBgm(otherBgm()) == 0 ? 0 : code;
}

int SoundChannelManager::resumeBgm(BgmSlot& slot) {
  slot.pauseCount = std::max(slot.pauseCount - 1, 0);
  if (slot.pauseCount != 0) return slot.buffer.Resume();
  if (!bgmHeard()) return slot.buffer.Stop();  // it begins anew when music is switched on
  const int code = slot.buffer.Resume();
  // The flag is cleared whether or not it is needed. Only a buffer that fails to resume is opened
  // anew; one that kept its place goes on from there.
  return std::exchange(slot.startsOnResume, false) && code != 0 ? restartBgm(slot) : code;
}

int SoundChannelManager::IsBgmPlaying() const { return bgm_[0].buffer.IsPlaying() + bgm_[1].buffer.IsPlaying(); }

uint8_t SoundChannelManager::GetBgmFadeState() const {
  // A fade that is over counts as none, even if its task still exists.
  return bgmFade_ && bgmFade_->running() ? bgmFade_->state() : SoundFadeTask::kNone;
}

// Channels

void SoundChannelManager::ClearChannels() {
  cancel(levelFade_);
  // The fades hold references to the channels' buffers, so they end before the channels are
  // destroyed.
  for (const auto& channel : channels_) cancel(channel->fade);
  channels_.clear();
}

int SoundChannelManager::SetChannelCount(int count) {
  if (count == static_cast<int>(channels_.size())) return 0;
  if (count <= 0) return 1;
  if (count > kMostChannels) return 2;
  cancel(levelFade_);
  // Only channels beyond the new count lose their fades. The others stay at their addresses when
  // the vector changes size, since it holds pointers, and their fades can run on.
  for (size_t i = count; i < channels_.size(); ++i) cancel(channels_[i]->fade);
  channels_.resize(count);
  for (auto& channel : channels_) {
    if (!channel) channel = std::make_unique<SoundChannelSlot>(system_);
  }
  return 0;
}

SoundChannelSlot* SoundChannelManager::GetChannel(int index) const {
  return index >= 0 && index < static_cast<int>(channels_.size()) ? channels_[index].get() : nullptr;
}

void SoundChannelManager::applyVolume(SoundChannelSlot& channel) {
  int volume = (channel.volume * channel.level / 100 * masterVolume_) >> 8;
  if (channel.kind == kVoices) volume = (flaggedVolume_ * volume) >> 8;
  // Both buffers get the volume, whichever is active, so LoadChannel can set it before it opens
  // one of them.
  channel.streaming.SetVolume(volume);
  channel.whole.SetVolume(volume);
}

int SoundChannelManager::SetChannelVolume(int index, int volume, int level) {
  SoundChannelSlot* channel = GetChannel(index);
  if (!channel) return 1;
  // A running fade is not cancelled here, because its steps come through this method. It will
  // overwrite a volume set from elsewhere at its next step.
  if (volume >= 0) channel->volume = std::min(volume, 100);
  if (level >= 0) channel->level = std::min(level, 256);
  applyVolume(*channel);
  return 0;
}

int SoundChannelManager::SetChannelPan(int index, int pan) {
  SoundChannelSlot* channel = GetChannel(index);
  if (!channel) return 1;
  channel->pan = pan;
  if (channel->active) channel->active->SetPan(pan);
  return 0;
}

int SoundChannelManager::SetChannelKind(int index, uint8_t kind) {
  SoundChannelSlot* channel = GetChannel(index);
  if (!channel) return 1;
  if ((kind & 7) == 0) return 2;
  channel->kind = kind;
  return 0;
}

int SoundChannelManager::LoadChannel(int index, std::string_view name, uint8_t loadMode, bool streamed) {
  SoundChannelSlot* channel = GetChannel(index);
  const std::string fileName(name);  // it may be the channel's own
  if (!channel) logWarning("There is no sound channel " + std::to_string(index) + " for " + fileName);
  if (!channel || name.empty()) return 1;
  // The old sound goes before the new one is tried, so after a failed load the channel is empty.
  UnloadChannel(index);
  const int place = placeOf(channel->kind);
  // With load levels 256, -1 and 200, voices start at 200, while system sounds fall back to 256. A
  // combination of kinds also takes the first entry.
  const int level = place > 0 && loadLevel[place] >= 0 ? loadLevel[place] : loadLevel[0];
  SetChannelVolume(index, 100, std::max(level, 0));
  const int code = streamed ? channel->streaming.Open(fileName) : channel->whole.Load(fileName, loadMode);
  if (code != 0) return 2;
  channel->active = streamed ? static_cast<SoundBuffer*>(&channel->streaming) : &channel->whole;
  channel->fileName = fileName;
  channel->loadMode = streamed ? uint8_t{0} : loadMode;
  channel->active->SetPan(channel->pan);
  return 0;
}

void SoundChannelManager::UnloadChannel(int index) {
  SoundChannelSlot* channel = GetChannel(index);
  if (!channel) return;
  // Comes first because the fade's step reads the active buffer and its end may stop it. Volume,
  // level, pan and kind survive the unloading.
  cancel(channel->fade);
  if (channel->active) channel->active->Close();
  channel->active = nullptr;
  channel->fileName.clear();
  channel->playState = SoundChannelSlot::kStopped;
}

int SoundChannelManager::PlayChannel(int index, bool looped) {
  SoundChannelSlot* channel = GetChannel(index);
  if (!channel) return 1;
  // The end of a fade-out stops the channel and restores its volume, so it has to run before the
  // new start and not after it.
  cancel(channel->fade);
  channel->playState = SoundChannelSlot::kStopped;
  const bool heard = isOn(channel->kind, looped);
  if (heard && channel->active) {
    // The shift by one keeps the buffer's codes apart from 1 for a missing channel: a code of 1
    // becomes 2.
    if (const int code = looped ? channel->active->PlayLooped() : channel->active->Play()) return code + 1;
  }
  // Also recorded when the kind is off. SetKindMaskEnable then starts a loop as soon as its kind
  // is switched on.
  channel->playState = looped ? SoundChannelSlot::kLooped : SoundChannelSlot::kOnce;
  return heard ? 0 : -1;
}

int SoundChannelManager::StopChannel(int index) {
  SoundChannelSlot* channel = GetChannel(index);
  if (!channel) return 1;
  // The end of a fade-out calls this method itself. The task marks itself as over before it runs
  // its end, so the end does not run a second time.
  cancel(channel->fade);
  if (channel->active) channel->active->Stop();
  channel->playState = SoundChannelSlot::kStopped;
  return 0;
}

bool SoundChannelManager::IsChannelPlaying(int index) const {
  const SoundChannelSlot* channel = GetChannel(index);
  return channel && channel->active && channel->active->IsPlaying();
}

bool SoundChannelManager::IsChannelHeard(int index) const {
  const SoundChannelSlot* channel = GetChannel(index);
  return channel && channel->active && channel->active->IsHeard();
}

uint8_t SoundChannelManager::GetChannelFadeState(int index) const {
  const SoundChannelSlot* channel = GetChannel(index);
  return channel && channel->fade && channel->fade->running() ? channel->fade->state() : SoundFadeTask::kNone;
}

// The state block: music pan, names, volume and loop flag; the number of channels; for each its source (0 none, 1
// streamed, 2 whole), with one the name and the load mode, and its volume, pan, loop flag and kind.

namespace {

void writeName(ByteWriter& out, const std::string& name) {
  out.shortText(name.size() > ByteWriter::kLongestShortText ? "" : name);  // a part of a name is none
}

struct SavedChannel {
  uint8_t source = 0;
  std::string name;
  uint8_t loadMode = 0;
  int32_t volume = 0, pan = 0;
  bool looped = false;
  uint8_t kind = 1;
};

}  // namespace

// The order and width of the fields must match LoadState. Only the current slot is written; during
// a cross-fade that is still the old music.
void SoundChannelManager::SaveState(ByteWriter& out) const {
  const BgmSlot& slot = bgm_[current_];
  out.i32(bgmPan_);
  writeName(out, slot.mainName);
  writeName(out, slot.introName);
  out.i32(slot.volume);
  out.u8(slot.looped);
  out.i32(static_cast<int32_t>(channels_.size()));
  for (const auto& channel : channels_) {
    out.u8(!channel->active ? 0 : channel->active == &channel->streaming ? 1 : 2);
    if (channel->active) {
      writeName(out, channel->fileName);
      out.u8(channel->loadMode);
    }
    out.i32(channel->volume);
    out.i32(channel->pan);
    out.u8(channel->playState == SoundChannelSlot::kLooped);
    out.u8(channel->kind);
  }
}

int SoundChannelManager::LoadState(ByteReader& in) {
  const int32_t pan = in.i32();
  // The two initializers run from left to right, so the main name is read first, as it was
  // written.
  const std::string main(in.shortText()), intro(in.shortText());
  const int32_t volume = in.i32();
  const bool looped = in.u8() != 0;
  std::vector<SavedChannel> saved;
  // A count larger than the data holds stops when the reader fails, and a count of zero or less
  // gives no channels.
  for (int32_t left = in.i32(); left > 0 && in.ok(); --left) {
    SavedChannel channel;
    channel.source = in.u8();
    if (channel.source != 0) {
      channel.name = in.shortText();
      channel.loadMode = in.u8();
    }
    channel.volume = in.i32();
    channel.pan = in.i32();
    channel.looped = in.u8() != 0;
    channel.kind = in.u8();
    saved.push_back(std::move(channel));
  }
  // Nothing has been changed up to here, so bad data leaves the present sounds as they are.
  if (!in.ok() || saved.size() > kMostChannels) return 1;

  StopBgm();
  // Going to the other slot between the two calls closes both.
  current_ = 1 - current_;
  StopBgm();
  bgmPan_ = pan;
  SetBgmVolume(volume, -1, true);
  if (!main.empty()) PlayBgm({main, intro, looped});
  if (saved.empty())
    ClearChannels();
  else
    SetChannelCount(static_cast<int>(saved.size()));
  for (int i = 0; i < static_cast<int>(saved.size()); ++i) {
    const SavedChannel& channel = saved[i];
    // Also needed for channels saved without a sound, which would otherwise keep the one they have
    // now.
    UnloadChannel(i);
    // The kind comes before the loading, which picks the level by it, and before the volume, which
    // is scaled differently for voices.
    SetChannelKind(i, channel.kind);
    SetChannelPan(i, channel.pan);
    if (!channel.name.empty()) LoadChannel(i, channel.name, channel.loadMode, channel.source == 1);
    // LoadChannel has set the volume to 100, so the saved one must follow it.
    SetChannelVolume(i, channel.volume, -1);
    if (channel.looped) PlayChannel(i, true);
  }
  return 0;
}

}  // namespace vn
