/*
 * Keeps the settings of a sound, passes them to its voice if there is one, and runs its fades.
 * volume_ is what scripts set and read, attenuation_ what the mixer gets; they part while a
 * fade-in waits for its first step. A fade is a FadeTask in the caller's task list, which moves
 * the volume step by step and restores it at the end. The buffer knows its task only by a weak
 * pointer, and a task that is no longer the current one does nothing.
 */
#include "sound/sound_buffer.h"

#include <algorithm>
#include <cmath>

#include "sound/fade_ramp.h"
#include "sound/sound_system.h"

namespace vn {

namespace {

constexpr int kMostPan = 10000;
constexpr int kLeastFrequency = 100, kMostFrequency = 100000;

}  // namespace

// Moves the volume between silence and what it is at the first step, so that scripts may set it after they have begun
// the fade. That value is back in force at the end: a sound that has faded out can be taken up again.
class SoundBuffer::FadeTask : public TimedTask {
 public:
  FadeTask(SoundBuffer& buffer, Fade kind, uint32_t milliseconds)
      : buffer_(&buffer), kind_(kind), ramp_(milliseconds) {}

  bool Update(uint32_t now) override {
    if (!buffer_ || buffer_->fadeTask_ != this) return true;
    begin();
    // A sound that stops or is paused during the fade ends it, too.
    if (ramp_.over(now) || !buffer_->IsPlaying()) {
      if (kind_ == Fade::kOut) {
        // Silence and pause come before Finish, which puts the volume back: it must not be heard
        // at full volume again.
        buffer_->SetVolume(0);
        buffer_->Pause();
      }
      Finish();
      return true;
    }
    const int volume = kind_ == Fade::kIn ? ramp_.value(0, *volume_, now) : ramp_.value(*volume_, 0, now);
    if (volume != buffer_->volume_) buffer_->SetVolume(volume);
    return false;
  }
  void Finish() override {
    if (!buffer_ || buffer_->fadeTask_ != this) return;
    begin();
    buffer_->fadeTask_.reset();
    buffer_->fade_ = Fade::kNone;
    buffer_->SetVolume(*volume_);
  }

 private:
  void begin() {
    // From here on SetVolume reaches the voice again. The target is read just once, since the
    // steps themselves overwrite volume_.
    buffer_->waitsInSilence_ = false;
    if (!volume_) volume_ = buffer_->volume_;
  }

  Weak<SoundBuffer> buffer_;
  const Fade kind_;
  FadeRamp ramp_;
  std::optional<int> volume_;
};

void SoundBuffer::setAttenuation(int volume) {
  // Hundredths of a decibel: 256 gives 0, 128 gives -602. Zero has no logarithm and is set to
  // silence.
  attenuation_ = volume <= 0 ? -10000 : static_cast<int>(2000 * std::log10(volume / 256.0));
  if (voice_) voice_->setVolume(attenuation_);
}

void SoundBuffer::setFormat(const SampleFormat& format) {
  format_ = format;
  pan_ = 0;
  frequency_ = 0;
  setAttenuation(volume_);
}

void SoundBuffer::makeVoice(std::shared_ptr<SampleBlock> block) {
  voice_ = system_.mixer().createVoice(std::move(block), system_.globalFocus);
  voice_->setVolume(attenuation_);
  voice_->setPan(pan_);
  voice_->setRate(frequency_);
}

void SoundBuffer::copySettings(const SoundBuffer& source) {
  volume_ = source.volume_;
  pan_ = source.pan_;
  attenuation_ = source.attenuation_;
  frequency_ = source.frequency_;
}

int SoundBuffer::SetVolume(int volume) {
  volume_ = std::clamp(volume, 0, 256);
  if (!waitsInSilence_) setAttenuation(volume_);
  return IsLoaded() ? 0 : -1;
}

int SoundBuffer::SetPan(int pan) {
  if (!IsLoaded()) return 1;
  // Widened first, as the smallest int has no positive counterpart.
  if (std::abs(int64_t{pan}) > kMostPan) return 2;
  pan_ = pan;
  if (voice_) voice_->setPan(pan);
  return 0;
}

int SoundBuffer::SetFrequency(uint32_t samplesPerSecond) {
  if (!IsLoaded()) return 1;
  if (samplesPerSecond != 0 && (samplesPerSecond < kLeastFrequency || samplesPerSecond > kMostFrequency)) return 2;
  frequency_ = samplesPerSecond;
  if (voice_) voice_->setRate(samplesPerSecond);
  return 0;
}

int SoundBuffer::AdjustSettings(int volume, int pan, int frequency) {
  if (!IsLoaded()) return 1;
  const auto moved = [](int64_t value, int step, int least, int most) {
    return static_cast<int>(std::clamp<int64_t>(value + step, least, most));
  };
  if (volume != 0) SetVolume(moved(volume_, volume, 0, 256));
  if (pan != 0) SetPan(moved(pan_, pan, -kMostPan, kMostPan));
  // Steps from the rate in force: a sound of 44100 without a frequency of its own goes to 44000
  // with a step of -100.
  if (frequency != 0) SetFrequency(moved(GetFrequency(), frequency, kLeastFrequency, kMostFrequency));
  return 0;
}

void SoundBuffer::startFade(TaskList& tasks, Fade kind, uint32_t milliseconds) {
  auto task = std::make_unique<FadeTask>(*this, kind, milliseconds);
  fadeTask_ = task.get();
  fade_ = kind;
  tasks.Add(std::move(task));
}

int SoundBuffer::FadeIn(TaskList& tasks, uint32_t milliseconds, bool looped) {
  if (!IsLoaded()) return 1;
  if (fade_ == Fade::kIn) return 2;
  CancelFade();
  const auto fail = [&](int code) {
    setAttenuation(volume_);
    return code;
  };
  // Silent before it starts, so that no moment at full volume is heard. A failure puts the
  // attenuation back.
  setAttenuation(0);
  if (pauseCount_ != 0) {
    // Drops nested pauses, so that a single Resume is enough.
    pauseCount_ = 1;
    if (Resume() != 0) return fail(3);
  } else if (start(looped) != 0) {
    return fail(4);
  }
  if (volume_ == 0) return -1;
  // Until the first step, SetVolume only changes the target and the sound stays silent.
  waitsInSilence_ = true;
  startFade(tasks, Fade::kIn, milliseconds);
  return 0;
}

int SoundBuffer::FadeOut(TaskList& tasks, uint32_t milliseconds) {
  if (!IsLoaded()) return 1;
  if (!IsPlaying()) return 2;
  if (fade_ == Fade::kOut) return 3;
  CancelFade();
  if (volume_ == 0) {
    Pause();
    return -1;
  }
  startFade(tasks, Fade::kOut, milliseconds);
  return 0;
}

void SoundBuffer::CancelFade() {
  if (fadeTask_) fadeTask_->Cancel();
}

}  // namespace vn
