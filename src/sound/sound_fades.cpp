// The fades of the sound channel manager. Each ends early when its sound does, or when another operation on the same
// music or channel cancels it; its end is the same then, at once.
#include <algorithm>

#include "sound/fade_ramp.h"
#include "sound/sound_channel_manager.h"

namespace vn {

namespace {

void cancel(const Weak<SoundFadeTask>& fade) {
  if (fade) fade->Cancel();
}

// Moves a volume from one value to another while the sound plays.
SoundFadeTask::Step moveVolume(const SoundBuffer& sound, int from, int to, uint32_t milliseconds,
                               std::function<void(int)> set) {
  // The step keeps a reference to the sound, so whoever closes or destroys the sound has to cancel
  // the fade first.
  return [&sound, from, to, ramp = FadeRamp(milliseconds), set = std::move(set)](uint32_t now) mutable {
    // Returns without setting the last value. The end of each fade does that, so the target is
    // reached exactly even if the ticks are coarse or the sound stops halfway.
    if (ramp.over(now) || !sound.IsPlaying()) return true;
    set(ramp.value(from, to, now));
    return false;
  };
}

}  // namespace

void SoundChannelManager::addBgmFade(TaskList& tasks, std::unique_ptr<SoundFadeTask> task) {
  // Taken before the move, after which `task` is null. The task list owns the fade; the manager
  // only watches it.
  bgmFade_ = task.get();
  tasks.Add(std::move(task));
}

int SoundChannelManager::FadeBgmVolume(TaskList& tasks, int volume, uint32_t milliseconds) {
  // Cancelling first settles which slot is current and brings its volume to the earlier fade's
  // final value, from which this one starts.
  cancel(bgmFade_);
  volume = std::clamp(volume, 0, 100);
  BgmSlot& slot = currentBgm();
  const auto set = [this, &slot](int value) { setVolume(slot, value); };
  addBgmFade(tasks, std::make_unique<SoundFadeTask>(SoundFadeTask::kBgmFade, SoundFadeTask::kVolume,
                                                    moveVolume(slot.buffer, slot.volume, volume, milliseconds, set),
                                                    [=] { set(volume); }));
  return 0;
}

int SoundChannelManager::FadeInBgm(TaskList& tasks, uint32_t milliseconds, const BgmRequest& request) {
  cancel(bgmFade_);
  BgmSlot& slot = currentBgm();
  // Asked before the volume is touched, so music that already plays is not silenced.
  if (slot.plays(request)) return -1;
  // Kept because the slot goes to 0 before the music starts, so that it does not begin with a loud
  // moment. The fade or a failed start brings this value back.
  const int volume = slot.volume;
  const auto set = [this, &slot](int value) { setVolume(slot, value); };
  set(0);
  if (const int code = PlayBgm(request)) {
    set(volume);
    // Codes of opening become 2, while -2 for switched-off music passes through. In that case the
    // names stay in the slot, and the restored volume serves the later start.
    return code > 0 ? 2 : code;
  }
  addBgmFade(tasks, std::make_unique<SoundFadeTask>(SoundFadeTask::kBgmFade, SoundFadeTask::kIn,
                                                    moveVolume(slot.buffer, 0, volume, milliseconds, set),
                                                    [=] { set(volume); }));
  return 0;
}

int SoundChannelManager::FadeOutBgm(TaskList& tasks, uint32_t milliseconds) {
  cancel(bgmFade_);
  BgmSlot& slot = currentBgm();
  if (!slot.buffer.IsPlaying()) {
    // Closes the slot even though nothing plays, so its names cannot start the music again when it
    // is switched on.
    StopBgm();
    return -1;
  }
  const int volume = slot.volume;
  const auto set = [this, &slot](int value) { setVolume(slot, value); };
  addBgmFade(tasks,
             std::make_unique<SoundFadeTask>(SoundFadeTask::kBgmFade, SoundFadeTask::kOut,
                                             moveVolume(slot.buffer, volume, 0, milliseconds, set), [=, this, &slot] {
                                               // Closed before the volume is raised again, or the
                                               // music would be heard at its old loudness for a
                                               // moment.
                                               closeBgm(slot);
                                               set(volume);  // of the next music
                                             }));
  return 0;
}

int SoundChannelManager::CrossFadeBgm(TaskList& tasks, uint32_t milliseconds, uint32_t overlap,
                                      const BgmRequest& request, int volume) {
  // An earlier cross-fade ends here and swaps the slots, so the references below must be taken
  // afterwards.
  cancel(bgmFade_);
  BgmSlot &old = currentBgm(), &next = otherBgm();
  if (old.plays(request)) return -1;
  const int oldVolume = old.volume, target = volume < 0 ? oldVolume : std::min(volume, 100);

  closeBgm(next);
  next.mainName = request.main;
  next.introName = request.intro;
  next.looped = request.looped;
  // There is nothing to fade while music is off. The new slot becomes current at once with its
  // names set, and SetBgmEnable opens it from them later.
  if (!bgmHeard()) {
    current_ = 1 - current_;
    setVolume(next, target);
    return -2;
  }
  // On failure the old music has not been touched and plays on as the current one.
  if (request.main.empty() || openBgm(next) != 0) {
    closeBgm(next);
    return 2;
  }

  // The old music stays the current one until the end. While both are paused the fade stands still.
  const auto begun = std::make_shared<bool>(false);
  // With 3000 ms and an overlap of 1000 the new music begins at 2000 and is at full volume at
  // 5000. An overlap longer than the fade counts as the whole fade, which gives a delay of 0.
  const uint32_t delay = milliseconds - std::min(overlap, milliseconds);
  // The step is copied into the task, so `begun` is shared through a pointer: the end has to know
  // whether the step started the new music.
  const auto step = [=, this, &old, &next, wait = FadeRamp(delay), out = FadeRamp(milliseconds),
                     in = FadeRamp(milliseconds), last = std::optional<uint32_t>(),
                     stood = uint32_t{0}](uint32_t now) mutable {
    const uint32_t passed = now - last.value_or(now);
    last = now;
    // A pause during the fade raises the counts of both slots, while one from before it counts in
    // the old slot only. So the new slot tells whether the fade itself is paused.
    if (next.pauseCount > 0) {
      stood += passed;
      return false;
    }
    // Takes the paused time out of the clock. After 400 ms of pause, a tick at 5400 counts as
    // 5000, and the ramps go on where they stood.
    now -= stood;
    // The name is empty once the old music is closed, which keeps later ticks from handling it
    // again.
    if (!old.mainName.empty()) {
      setVolume(old, out.value(oldVolume, 0, now));
      if (out.over(now)) closeBgm(old);
    }
    // If the old music runs out by itself, the new one does not wait for the rest of the delay.
    if (!*begun && (wait.over(now) || !old.buffer.IsPlaying())) {
      *begun = true;
      setVolume(next, 0);
      playBgm(next);
    }
    if (!*begun) return false;
    setVolume(next, in.value(0, target, now));
    return in.over(now) || !next.buffer.IsPlaying();
  };
  addBgmFade(tasks, std::make_unique<SoundFadeTask>(SoundFadeTask::kBgmCrossfade, SoundFadeTask::kCross, step,
                                                    [=, this, &old, &next] {
                                                      // The same end serves a completed and a cancelled
                                                      // fade: the old slot is closed and gets its volume
                                                      // back for later use, and the new one becomes
                                                      // current at its target volume.
                                                      closeBgm(old);
                                                      setVolume(old, oldVolume);
                                                      current_ = &next == &bgm_[1];
                                                      setVolume(next, target);
                                                      if (*begun) return;
                                                      // A fade cancelled before the new music began has to
                                                      // start it here. If it is paused, the start is left
                                                      // to resumeBgm.
                                                      next.startsOnResume = next.pauseCount > 0;
                                                      if (!next.startsOnResume) playBgm(next);
                                                    }));
  return 0;
}

SoundFadeTask* SoundChannelManager::StartBgmLevelFade(TaskList& tasks, int index, double factor) {
  // Written as a negation so that a factor that is not a number is refused too.
  if (!(factor < 1) || !IsChannelPlaying(index) || IsBgmPlaying() == 0) return nullptr;
  constexpr uint32_t kDown = 500, kWait = 1000, kUp = 1000;
  // The music goes down in 500 ms, holds while the channel plays, waits another 1000 ms and rises
  // in 1000 ms.
  enum Phase { kLowering, kHolding, kWaiting, kRaising };

  // One that runs already is replaced without its end: the music stays where it is, or low.
  const bool replaces = levelFade_ && levelFade_->running();
  if (replaces) {
    // Abandoned before it is cancelled, so that its end does not bring the music back to full
    // level between the two fades.
    levelFade_->abandon();
    levelFade_->Cancel();
  } else {
    // Saved only when no level fade runs. During one, bgmLevel_ may be a lowered value, and the
    // music would then stay quiet for good.
    restoreLevel_ = bgmLevel_;
    levelIsLow_ = false;
  }
  // The share is taken of the saved level, so repeated calls do not lower the music further. A
  // saved level of 256 with a factor of 0.3 gives 76.
  const int from = bgmLevel_, lowered = static_cast<int>(restoreLevel_ * (factor < 0 ? 0.5 : factor));
  // If the replaced fade had already brought the music down, this one skips the lowering and goes
  // straight to holding.
  const auto step = [=, this, phase = levelIsLow_ ? kHolding : kLowering,
                     ramp = FadeRamp(kDown)](uint32_t now) mutable {
    if (IsBgmPlaying() == 0) return true;
    const auto begin = [&](Phase next, uint32_t milliseconds) {
      phase = next;
      ramp = FadeRamp(milliseconds);
      ramp.passed(now);
      // Kept in the manager and not in the step, since the next call reads it when it replaces
      // this fade.
      levelIsLow_ = next == kHolding || next == kWaiting;
    };
    if (phase == kLowering) {
      SetBgmVolume(-1, ramp.value(from, lowered, now), false);
      if (ramp.over(now)) begin(kHolding, 0);
    } else if (phase == kHolding) {
      // The channel is looked up by its index in each tick, so one that has been removed meanwhile
      // counts as silent and the music comes back.
      if (!IsChannelPlaying(index)) begin(kWaiting, kWait);
    } else if (phase == kWaiting) {
      if (ramp.over(now)) begin(kRaising, kUp);
    } else {
      SetBgmVolume(-1, ramp.value(lowered, restoreLevel_, now), false);
      return ramp.over(now);
    }
    return false;
  };
  // Its state is kNone, and it is held apart from bgmFade_, so GetBgmFadeState does not report it.
  // Its end restores the saved level however the fade stops.
  auto task = std::make_unique<SoundFadeTask>(SoundFadeTask::kBgmLevelFade, SoundFadeTask::kNone, step,
                                              [this] { SetBgmVolume(-1, restoreLevel_, false); });
  SoundFadeTask* started = task.get();
  levelFade_ = started;
  tasks.Add(std::move(task));
  return started;
}

void SoundChannelManager::addChannelFade(TaskList& tasks, int index, SoundFadeTask::State state, int from, int to,
                                         uint32_t milliseconds, std::function<void()> end) {
  // The callers have checked that the channel exists and holds a sound; neither is tested here.
  SoundChannelSlot& channel = *channels_[index];
  auto step = moveVolume(*channel.active, from, to, milliseconds,
                         [this, index](int volume) { SetChannelVolume(index, volume, -1); });
  auto task = std::make_unique<SoundFadeTask>(SoundFadeTask::kChannelFade, state, std::move(step), std::move(end));
  channel.fade = task.get();
  tasks.Add(std::move(task));
}

int SoundChannelManager::FadeChannelVolume(TaskList& tasks, int index, int volume, uint32_t milliseconds) {
  SoundChannelSlot* channel = GetChannel(index);
  if (!channel || !channel->active) return 2;
  // Before channel->volume is read below, because the end of the earlier fade sets it.
  cancel(channel->fade);
  volume = std::clamp(volume, 0, 100);
  addChannelFade(tasks, index, SoundFadeTask::kVolume, channel->volume, volume, milliseconds,
                 [=, this] { SetChannelVolume(index, volume, -1); });
  return 0;
}

int SoundChannelManager::FadeInChannel(TaskList& tasks, uint32_t milliseconds, std::string_view name, int index,
                                       bool looped, bool streamed) {
  // A load sets the volume to 100, so a newly loaded sound fades in to that. With an empty name
  // the fade goes to the volume the channel already has.
  if (!name.empty() && LoadChannel(index, name, kSoundOnly, streamed) != 0) return 2;
  SoundChannelSlot* channel = GetChannel(index);
  if (!channel || !channel->active) return 3;
  cancel(channel->fade);
  const int volume = channel->volume;
  SetChannelVolume(index, 0, -1);
  if (const int code = PlayChannel(index, looped)) {
    // Also right for -1: a loop whose kind is off can start later, and then it has its proper
    // volume.
    SetChannelVolume(index, volume, -1);
    return code > 0 ? 4 : code;
  }
  addChannelFade(tasks, index, SoundFadeTask::kIn, 0, volume, milliseconds,
                 [=, this] { SetChannelVolume(index, volume, -1); });
  return 0;
}

int SoundChannelManager::FadeOutChannel(TaskList& tasks, uint32_t milliseconds, int index) {
  SoundChannelSlot* channel = GetChannel(index);
  if (!channel || !channel->active) return 2;
  cancel(channel->fade);
  if (!channel->active->IsPlaying()) {
    // The channel may still be marked as looped although it is silent. Stopping it clears the
    // mark, so it does not start when its kind is switched on.
    StopChannel(index);
    return -1;
  }
  const int volume = channel->volume;
  addChannelFade(tasks, index, SoundFadeTask::kOut, volume, 0, milliseconds, [=, this] {
    // Stopped first, so that the restored volume is not heard.
    StopChannel(index);
    SetChannelVolume(index, volume, -1);  // of the next play
  });
  return 0;
}

}  // namespace vn
