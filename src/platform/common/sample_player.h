// One sound on its way through its samples: reads them in order, each once, changes their rate to the mixer's and adds
// them to the sum. All in integers, so that the same calls give the same samples everywhere. Each mixer voice has one;
// the mixer's lock guards it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "platform/mixer.h"
#include "platform/threads.h"

namespace vn {

constexpr uint32_t kMixerRate = 44100;

// Sums of one piece of sound, 128 for each step of a 16-bit sample.
struct MixSum {
  static constexpr uint32_t kFrames = 256, kMostSounds = 256;
  int32_t left[kFrames], right[kFrames];
  void limit();  // afterwards there is room for so many sounds of full loudness
};

// Low-pass filters that find the value between two samples; the mixer owns them. One takes milliseconds to make: ask
// for it before taking the mixer's lock.
class SampleFilters {
 public:
  static constexpr uint32_t kTaps = 32, kPhaseBits = 11;
  using Filter = std::array<std::array<int16_t, kTaps>, (1 << kPhaseBits) + 1>;  // each row adds up to 1 << 14

  const Filter& forStep(uint64_t step);  // any thread

 private:
  static constexpr uint32_t kMost = (SampleFormat::kMostRate - kMixerRate) * 8 / kMixerRate + 2;
  Lock lock_;
  std::array<std::unique_ptr<Filter>, kMost> filters_;  // by how much faster than the mixer a sound runs, in eighths
};

class SamplePlayer {
 public:
  static constexpr int32_t kFullGain = 1 << 15;
  static constexpr uint32_t kRamp = 735;    // a 60th of a second: a fade that moves once a frame is one even slope
  static constexpr uint32_t kSmooth = 128;  // frames in which a sound leaves or enters in its middle

  SamplePlayer(std::shared_ptr<SampleBlock> block, SampleFilters& filters);

  void start(bool loop);             // from the position; a sound that has ended from its beginning
  void stop() { playing_ = false; }  // keeps the position
  void moveTo(uint32_t frame);       // while playing too; beyond the end is the end
  // Frames of the sound for one of the mixer, times 2^32. Another step than the present one needs its filter.
  uint64_t stepOf(uint32_t samplesPerSecond) const;  // 0 is the block's own
  uint64_t step() const { return step_; }
  void setStep(uint64_t step, const SampleFilters::Filter& filter);
  void setGains(int32_t left, int32_t right, uint32_t ramp);  // 0 to kFullGain each

  // Adds up to `frames` frames to the sum (null: only moves on); the result is smaller when the sound has ended.
  uint64_t mix(MixSum* sum, uint64_t frames);

  SampleBlock& block() const { return *block_; }
  bool playing() const { return playing_; }
  bool steady() const { return rampLeft_ == 0; }     // no change of volume is under way
  uint64_t playedFrames() const { return played_; }  // since the start
  bool begun() const { return played_ > 0 || fraction_ > 0; }
  uint32_t frameAt(uint64_t playedFrames) const;  // where in the block that was
  uint32_t nextFrame() const { return next_; }    // the first one that has not been taken yet

 private:
  static constexpr uint32_t kTaps = SampleFilters::kTaps, kCentre = kTaps / 2 - 1;
  static constexpr uint32_t kMostFrames =  // of the sound for one piece
      (SampleFormat::kMostRate / kMixerRate + 1) * MixSum::kFrames + kTaps;
  using Samples = int16_t[2][kMostFrames];

  uint32_t total() const { return static_cast<uint32_t>(block_->data.size() / block_->format.frameBytes()); }
  void fillWindow();
  uint64_t framesThatAreThere() const;
  void take(Samples& target, uint32_t at, uint32_t count);
  void skip(uint64_t count);
  void mixPiece(MixSum& sum, uint32_t frames);

  const std::shared_ptr<SampleBlock> block_;
  uint64_t step_;
  const SampleFilters::Filter* filter_ = nullptr;  // none for a sound that has had the mixer's rate all the time
  bool playing_ = false, loop_ = false;
  bool waits_ = false;  // it was started when too little of an incomplete block was there
  int64_t first_ = 0;   // the frame of the block at which `played_` was 0; negative after a move back
  uint32_t next_ = 0;
  uint64_t played_ = 0;            // whole frames since the start
  uint32_t fraction_ = 0;          // and of the next one, times 2^32
  int16_t window_[2][kTaps] = {};  // the samples around the one that is heard now, which stands at kCentre
  struct Gain {
    int32_t now = 0, target = 0;  // times 2^15
  } gains_[2];
  uint32_t rampLeft_ = 0;
};

}  // namespace vn
