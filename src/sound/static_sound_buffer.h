// A sound held whole in memory. It may keep what lip movement and effects ask for: its samples, or how loud it is. Long
// ones can play when their beginning is decoded: a thread goes on with the rest, and whoever asks for what needs all of
// it waits for that thread. How loud it is can be asked as far as it is decoded, which is always ahead of what is
// heard.
#pragma once

#include <atomic>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/threads.h"
#include "sound/sound_buffer.h"
#include "sound/sound_decoder.h"

namespace vn {

enum SoundLoadMode : uint8_t { kSoundOnly = 0, kWithSamples = 1, kWithLevels = 2 };

class StaticSoundBuffer : public SoundBuffer {
 public:
  explicit StaticSoundBuffer(SoundSystem& system) : SoundBuffer(system) {}
  ~StaticSoundBuffer() override { StaticSoundBuffer::Close(); }

  // 0, also when the file is loaded already; 1 no name; 2 no such file, or no decoder reads it; 5 it holds
  // no sound. A failure leaves the buffer empty.
  int Load(std::string_view fileName, uint8_t mode);
  // Shares the source's samples. 0; 1 no source, or nothing loaded; 2 it streams.
  int DuplicateFrom(const SoundBuffer* source);

  bool IsStreaming() const override { return false; }
  void Close() override;
  int Pause() override;
  int Resume() override;
  int Stop() override;
  bool IsPlaying(uint32_t* play = nullptr, uint32_t* write = nullptr) const override;
  uint32_t GetDataSize() const override;
  uint32_t GetLengthMs() const override;
  int SetPositionMs(uint32_t milliseconds) override;
  int32_t GetPositionMs() const override;

  bool KeepsLevels() const { return keeps_ == kWithLevels; }
  // Both answer 0 without kept data or outside of them.
  int32_t GetSample(uint32_t byteOffset) const;
  // How loud it is there: 0 to 255, or with `steps` 0 to steps - 1, where a quarter of the loudest moment is full.
  // While the rest is being decoded, that moment is taken to be as loud as in most voices, at least.
  uint32_t GetLevel(uint32_t byteOffset, uint32_t steps) const;

 private:
  enum class PlayMode : uint8_t { kStopped, kOnce, kLooped };

  int start(bool looped) override;
  void loadRest(SoundDecoder& decoder);
  uint32_t wholeSize() const;  // bytes; waits for the rest
  bool keeps(uint32_t byteOffset) const;
  int32_t sampleAt(uint32_t byteOffset) const;
  void measureLevels(std::span<const uint8_t> piece);
  std::optional<uint16_t> levelAt(uint32_t byteOffset) const;  // nothing where none was measured
  uint32_t bytesPerSecond() const { return format_->rate * format_->frameBytes(); }

  std::string path_;  // resolved; empty for a duplicate
  std::shared_ptr<SampleBlock> block_;
  PlayMode playMode_ = PlayMode::kStopped;
  bool positioned_ = false;  // the next play starts where the cursor was set
  uint8_t keeps_ = kSoundOnly;

  mutable Lock lock_;             // of the levels, which the thread measures
  std::vector<uint16_t> levels_;  // the mean of each whole block of samples
  uint32_t loudest_ = 0;

  std::atomic<bool> complete_ = true;    // all is decoded and measured
  std::atomic<bool> abandoned_ = false;  // nobody needs the rest any more
  mutable Thread loader_;                // adds the rest to the block
};

}  // namespace vn
