// A sound that can be played: whole in memory (StaticSoundBuffer) or streamed (StreamingSoundBuffer). Owned by the list
// of the scripts' buffers, by a channel or by a music slot; scripts know it by a handle. Volumes run from 0 to 256,
// pans from -10000 (left) to 10000 in hundredths of a decibel. Game thread only.
#pragma once

#include <memory>
#include <optional>

#include "base/weak.h"
#include "framework/task_list.h"
#include "platform/mixer.h"

namespace vn {

class SoundSystem;

class SoundBuffer : public Watched {
 public:
  virtual bool IsStreaming() const = 0;
  bool IsLoaded() const { return format_.has_value(); }
  virtual void Close() = 0;
  int Play() { return start(false); }
  int PlayLooped() { return start(true); }
  // Both nest: the sound goes on when all pauses have been taken back. 0; 1 nothing loaded; 2 never started, or not
  // paused; 3 not playing.
  virtual int Pause() = 0;
  virtual int Resume() = 0;
  virtual int Stop() = 0;  // 0; 1 nothing loaded
  // `play` and `write`: places in the sound's memory, in bytes.
  virtual bool IsPlaying(uint32_t* play = nullptr, uint32_t* write = nullptr) const = 0;
  // Also when its end is still on the way to the ear: for what is seen with it. Other sounds begin when it has played.
  bool IsHeard(uint32_t* play = nullptr) const { return IsPlaying(play) || (voice_ && voice_->framesOnWay() > 0); }

  virtual uint32_t GetDataSize() const = 0;  // bytes
  virtual uint32_t GetLengthMs() const = 0;
  virtual int SetPositionMs(uint32_t milliseconds) = 0;
  virtual int32_t GetPositionMs() const = 0;  // of what is heard

  // 0; -1 nothing is loaded, and the volume counts for the next sound.
  int SetVolume(int volume);
  int GetVolume() const { return volume_; }
  int SetPan(int pan);                          // 0; 1 nothing loaded; 2 out of range
  int SetFrequency(uint32_t samplesPerSecond);  // 100 to 100000, 0: the sound's own; codes like SetPan
  int GetPan() const { return pan_; }
  uint32_t GetFrequency() const { return frequency_ ? frequency_ : format_ ? format_->rate : 0; }
  // Steps from the present settings, cut to their ranges; 0 leaves one alone. 0; 1 nothing loaded.
  int AdjustSettings(int volume, int pan, int frequency);
  const std::optional<SampleFormat>& GetFormat() const { return format_; }

  // Starts the sound, or takes back a pause, in silence and raises it to its volume. 0; -1 the volume is 0; 1 nothing
  // loaded; 2 a fade-in already runs; 3 resuming failed; 4 playing failed.
  int FadeIn(TaskList& tasks, uint32_t milliseconds, bool looped);
  // Lowers the sound, pauses it, and puts its volume back. 0; -1 the volume is 0, and it was paused at once; 1 nothing
  // loaded; 2 not playing; 3 a fade-out already runs.
  int FadeOut(TaskList& tasks, uint32_t milliseconds);
  void CancelFade();

 protected:
  explicit SoundBuffer(SoundSystem& system) : system_(system) {}
  virtual int start(bool looped) = 0;
  void setFormat(const SampleFormat& format);          // of a newly loaded sound: back to its own pan and frequency
  void makeVoice(std::shared_ptr<SampleBlock> block);  // with the present settings
  void copySettings(const SoundBuffer& source);
  bool fading() const { return fade_ != Fade::kNone; }

  SoundSystem& system_;
  std::optional<SampleFormat> format_;  // while something is loaded
  std::unique_ptr<Voice> voice_;
  uint32_t pauseCount_ = 0;

 private:
  class FadeTask;
  enum class Fade : uint8_t { kNone, kIn, kOut };
  void setAttenuation(int volume);
  void startFade(TaskList& tasks, Fade kind, uint32_t milliseconds);

  int volume_ = 256, pan_ = 0;
  int attenuation_ = 0;  // in force; a fade-in begins in silence at full volume
  uint32_t frequency_ = 0;
  Fade fade_ = Fade::kNone;
  bool waitsInSilence_ = false;  // for the first step of a fade-in
  Weak<TimedTask> fadeTask_;
};

}  // namespace vn
