#include "platform/common/sample_player.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace vn {

namespace {

constexpr uint64_t kOne = uint64_t{1} << 32;
constexpr double kPi = 3.14159265358979323846;

double bessel(double x) {
  double sum = 1, term = 1;
  for (int k = 1; term > 1e-9 * sum; ++k) {
    term *= x / (2 * k) * (x / (2 * k));
    sum += term;
  }
  return sum;
}

std::unique_ptr<SampleFilters::Filter> makeFilter(double cutOff) {
  constexpr int kTaps = SampleFilters::kTaps, kPhases = 1 << SampleFilters::kPhaseBits;
  constexpr double kHalf = kTaps / 2.0, kShape = 7;  // of a Kaiser window: stops 70 dB
  auto filter = std::make_unique<SampleFilters::Filter>();
  for (int phase = 0; phase <= kPhases; ++phase) {
    auto& row = (*filter)[phase];
    double exact[kTaps], sum = 0;
    for (int k = 0; k < kTaps; ++k) {
      const double x = k - (kTaps / 2 - 1) - double(phase) / kPhases, edge = x / kHalf;
      const double wave = x == 0 ? 1 : std::sin(kPi * cutOff * x) / (kPi * cutOff * x);
      exact[k] = std::abs(edge) >= 1 ? 0 : wave * bessel(kShape * std::sqrt(1 - edge * edge));
      sum += exact[k];
    }
    int rest = 1 << 14;
    for (int k = 0; k < kTaps; ++k) rest -= row[k] = static_cast<int16_t>(std::lround(exact[k] / sum * (1 << 14)));
    *std::max_element(row.begin(), row.end()) += static_cast<int16_t>(rest);
  }
  return filter;
}

}  // namespace

void MixSum::limit() {
  constexpr int32_t kRoom = INT32_MAX - int32_t{kMostSounds} * 128 * 32768;
  for (uint32_t i = 0; i < kFrames; ++i) {
    left[i] = std::clamp(left[i], -kRoom, kRoom);
    right[i] = std::clamp(right[i], -kRoom, kRoom);
  }
}

const SampleFilters::Filter& SampleFilters::forStep(uint64_t step) {
  const uint64_t eighths = step <= kOne ? 0 : (step - kOne + kOne / 8 - 1) / (kOne / 8);
  const ScopedHold hold(lock_);
  auto& filter = filters_[eighths];
  if (!filter) filter = makeFilter(8.0 / (8.0 + double(eighths)));
  return *filter;
}

SamplePlayer::SamplePlayer(std::shared_ptr<SampleBlock> block, SampleFilters& filters)
    : block_(std::move(block)), step_(stepOf(0)) {
  if (step_ != kOne) filter_ = &filters.forStep(step_);
}

uint64_t SamplePlayer::stepOf(uint32_t samplesPerSecond) const {
  const uint32_t rate = std::clamp(samplesPerSecond ? samplesPerSecond : block_->format.rate, SampleFormat::kLeastRate,
                                   SampleFormat::kMostRate);
  return ((uint64_t{rate} << 32) + kMixerRate - 1) / kMixerRate;
}

void SamplePlayer::setStep(uint64_t step, const SampleFilters::Filter& filter) {
  step_ = step;
  filter_ = &filter;
}

void SamplePlayer::setGains(int32_t left, int32_t right, uint32_t ramp) {
  gains_[0].target = left << 15;
  gains_[1].target = right << 15;
  rampLeft_ = ramp;
  if (ramp == 0) {
    for (Gain& gain : gains_) gain.now = gain.target;
  }
}

uint32_t SamplePlayer::frameAt(uint64_t playedFrames) const {
  const int64_t frame = first_ + static_cast<int64_t>(playedFrames);
  const int64_t total = this->total();
  if (total == 0) return 0;
  return static_cast<uint32_t>(loop_ ? (frame % total + total) % total : std::clamp<int64_t>(frame, 0, total));
}

void SamplePlayer::start(bool loop) {
  const uint32_t frame = frameAt(played_);
  loop_ = loop;
  first_ = frame < total() ? frame : 0;
  played_ = 0;
  playing_ = true;
  fillWindow();
}

void SamplePlayer::moveTo(uint32_t frame) {
  first_ = static_cast<int64_t>(std::min(frame, total())) - static_cast<int64_t>(played_);
  if (playing_) fillWindow();
}

// Nothing stands before the first sample that is played: what is there in a ring belongs to another time.
void SamplePlayer::fillWindow() {
  Samples samples = {};
  next_ = frameAt(played_);
  fraction_ = 0;
  take(samples, kCentre, kTaps - kCentre);
  for (int channel = 0; channel < 2; ++channel)
    std::memcpy(window_[channel], samples[channel], sizeof(window_[channel]));
  waits_ = !block_->complete && next_ < frameAt(played_) + kTaps - kCentre;
}

// The next samples as 16-bit values; silence after the end.
void SamplePlayer::take(Samples& target, uint32_t at, uint32_t count) {
  const uint32_t total = this->total();
  while (count > 0) {
    if (loop_ && next_ >= total && block_->complete) next_ = 0;
    const uint32_t run = std::min(count, total - next_);
    const uint32_t channels = block_->format.channels;
    if (run == 0) {
      for (auto& samples : target) std::fill_n(samples + at, count, int16_t{0});
      return;
    }
    for (uint32_t channel = 0; channel < channels; ++channel) {
      int16_t* to = target[channel] + at;
      const uint32_t first = next_ * channels + channel;
      if (block_->format.bits == 8) {
        const uint8_t* from = block_->data.data() + first;
        for (uint32_t i = 0; i < run; ++i) to[i] = static_cast<int16_t>((from[i * channels] - 128) * 256);
      } else {
        const auto* from = reinterpret_cast<const int16_t*>(block_->data.data()) + first;
        for (uint32_t i = 0; i < run; ++i) to[i] = from[i * channels];
      }
    }
    next_ += run;
    at += run;
    count -= run;
  }
}

void SamplePlayer::skip(uint64_t count) {
  next_ = loop_ && block_->complete ? static_cast<uint32_t>((next_ + count) % total())
                                    : static_cast<uint32_t>(std::min<uint64_t>(next_ + count, total()));
}

// How many of the mixer's frames an incomplete block allows without a sample that is still to come.
uint64_t SamplePlayer::framesThatAreThere() const {
  return ((uint64_t{total() - next_ + 1} << 32) - 1 - fraction_) / step_;
}

uint64_t SamplePlayer::mix(MixSum* sum, uint64_t frames) {
  if (!playing_) return 0;
  if (waits_) fillWindow();
  if (waits_) return 0;
  if (!block_->complete) {
    frames = std::min(frames, framesThatAreThere());
  } else if (total() == 0) {
    playing_ = false;
    return 0;
  } else if (!loop_) {  // as many as begin before the sound's end
    const int64_t left = int64_t{total()} - (first_ + static_cast<int64_t>(played_));
    const uint64_t last = left <= 0 ? 0 : ((uint64_t(left) << 32) - fraction_ + step_ - 1) / step_;
    if (last <= frames) {
      frames = last;
      playing_ = false;
    }
  }
  const bool silent = !sum || (rampLeft_ == 0 && gains_[0].now == 0 && gains_[1].now == 0);
  if (!silent) {
    mixPiece(*sum, static_cast<uint32_t>(frames));
    return frames;
  }

  const auto end = static_cast<unsigned __int128>(frames) * step_ + fraction_;
  const auto passed = static_cast<uint64_t>(end >> 32);
  fraction_ = static_cast<uint32_t>(end);
  played_ += passed;
  Samples samples;
  const uint32_t renewed = static_cast<uint32_t>(std::min<uint64_t>(passed, kTaps));
  skip(passed - renewed);
  for (int channel = 0; channel < 2; ++channel)
    std::memcpy(samples[channel], window_[channel], sizeof(window_[channel]));
  take(samples, kTaps, renewed);
  for (int channel = 0; channel < 2; ++channel) {
    std::memcpy(window_[channel], samples[channel] + renewed, sizeof(window_[channel]));
  }
  if (rampLeft_ > 0) setGains(gains_[0].target >> 15, gains_[1].target >> 15, 0);
  return frames;
}

void SamplePlayer::mixPiece(MixSum& sum, uint32_t frames) {
  const uint64_t end = fraction_ + frames * step_;
  const uint32_t passed = static_cast<uint32_t>(end >> 32);
  const int channels = block_->format.channels;
  Samples samples;
  for (int channel = 0; channel < channels; ++channel) {
    std::memcpy(samples[channel], window_[channel], sizeof(window_[channel]));
  }
  take(samples, kTaps, passed);

  int16_t resampled[2][MixSum::kFrames];
  const int16_t* sounds[2];
  for (int channel = 0; channel < channels; ++channel) {
    if (step_ == kOne && fraction_ == 0) {
      sounds[channel] = samples[channel] + kCentre;
      continue;
    }
    constexpr int kShift = 32 - SampleFilters::kPhaseBits;
    uint64_t position = fraction_;
    for (uint32_t i = 0; i < frames; ++i, position += step_) {
      const int16_t* from = samples[channel] + (position >> 32);
      const auto& row = (*filter_)[((position & 0xFFFFFFFF) + (1u << (kShift - 1))) >> kShift];
      int32_t value = 1 << 13;
      for (uint32_t k = 0; k < kTaps; ++k) value += from[k] * row[k];
      resampled[channel][i] = static_cast<int16_t>(std::clamp(value >> 14, -32768, 32767));
    }
    sounds[channel] = resampled[channel];
  }
  if (channels == 1) sounds[1] = sounds[0];

  const uint32_t ramp = std::min(rampLeft_, frames);
  int32_t* const sums[2] = {sum.left, sum.right};
  for (int channel = 0; channel < 2; ++channel) {
    Gain& gain = gains_[channel];
    const int16_t* sound = sounds[channel];
    int32_t* to = sums[channel];
    if (ramp > 0) {
      const int32_t step = (gain.target - gain.now) / static_cast<int32_t>(rampLeft_);
      for (uint32_t i = 0; i < ramp; ++i) to[i] += (sound[i] * ((gain.now + step * int32_t(i)) >> 15)) >> 8;
      gain.now = ramp == rampLeft_ ? gain.target : gain.now + step * int32_t(ramp);
    }
    const int32_t even = gain.now >> 15;
    for (uint32_t i = ramp; i < frames; ++i) to[i] += (sound[i] * even) >> 8;
  }
  rampLeft_ -= ramp;

  for (int channel = 0; channel < channels; ++channel) {
    std::memcpy(window_[channel], samples[channel] + passed, sizeof(window_[channel]));
  }
  played_ += passed;
  fraction_ = static_cast<uint32_t>(end);
}

}  // namespace vn
