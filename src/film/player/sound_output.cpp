/*
 * Writes samples into a ring that a mixer voice plays round and round, and counts frames from
 * begin_ on to tell the time. Frame numbers run on, and put takes them modulo the ring. write
 * places a piece by its time stamp, clear silences places that were already heard, and run and
 * halt start and stop the voice without losing the count. lock_ guards the counts that the writing
 * thread and the askers share.
 */
#include "film/player/sound_output.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace vn {

namespace {

constexpr uint32_t kRingSeconds = 4;                    // some outputs let two pass before what they take is heard
constexpr int64_t kTolerance = kMovieSampleRate / 100;  // time stamps are rounded: smaller gaps are none

int64_t framesIn(MovieTime time) { return time * kMovieSampleRate / kMovieSecond; }
MovieTime timeOf(int64_t frames) { return frames * kMovieSecond / kMovieSampleRate; }

}  // namespace

SoundOutput::SoundOutput(Mixer& mixer, uint16_t channels, MovieTime begin, bool global)
    : channels_(channels),
      begin_(begin),
      ring_(kMovieSampleRate * kRingSeconds),
      voice_(mixer.createVoice(std::make_shared<SampleBlock>(SampleFormat{kMovieSampleRate, channels, 16},
                                                             ring_ * channels * sizeof(int16_t)),
                               global)),
      cleared_(ring_) {}

// The voice counts from its last start, so what came before a halt is added.
int64_t SoundOutput::heard() const { return heardBefore_ + (running_ ? voice_->playedFrames() : 0); }

void SoundOutput::put(int64_t frame, std::span<const int16_t> samples) {
  const uint32_t frameBytes = channels_ * sizeof(int16_t);
  voice_->write(static_cast<uint32_t>(frame % ring_) * frameBytes, reinterpret_cast<const uint8_t*>(samples.data()),
                static_cast<uint32_t>(samples.size_bytes()));
}

// Where old samples stood, which the voice would play again on its next round.
void SoundOutput::clear(int64_t upTo) {
  if (upTo <= cleared_) return;
  // One round of the ring is the most that needs silence, however far cleared_ has fallen behind.
  const int64_t from = std::max(cleared_, upTo - ring_);
  put(from, std::vector<int16_t>((upTo - from) * channels_));
  cleared_ = upTo;
}

bool SoundOutput::write(std::span<const int16_t> samples, MovieTime from) {
  const ScopedHold hold(lock_);
  const int64_t heardNow = heard();
  clear(heardNow + ring_);
  const auto count = static_cast<int64_t>(samples.size() / channels_);
  int64_t first = framesIn(from - begin_);
  if (written_ > 0 && std::abs(first - written_) <= kTolerance) first = written_;
  // Frame heardNow + ring_ shares its place with heardNow, so a piece reaching further would
  // overwrite sound not heard yet.
  if (first + count > heardNow + ring_) return false;
  // What is already written or past is cut off: with nothing written, 1200 frames heard and 300
  // frames meant for 1100, the first 100 go and 200 are put at 1200.
  const int64_t late = std::max(written_, heardNow) - first;
  if (late >= count) return true;
  if (late > 0) {
    samples = samples.subspan(static_cast<size_t>(late * channels_));
    first += late;
  }
  put(first, samples);
  written_ = first + static_cast<int64_t>(samples.size() / channels_);
  return true;
}

void SoundOutput::end() {
  const ScopedHold hold(lock_);
  ended_ = true;
}

bool SoundOutput::rest() {
  const ScopedHold hold(lock_);
  const int64_t heardNow = heard();
  clear(heardNow + ring_);
  return !ended_ || heardNow < written_;
}

void SoundOutput::run() {
  const ScopedHold hold(lock_);
  if (running_) return;
  voice_->play(true, begin_ != 0 || heardBefore_ != 0);
  running_ = true;
}

void SoundOutput::halt() {
  const ScopedHold hold(lock_);
  if (!running_) return;
  voice_->stop();
  // Counted while running_ is still set, since heard leaves out the voice's frames afterwards.
  heardBefore_ = heard();
  running_ = false;
}

void SoundOutput::setRate(double rate) { voice_->setRate(static_cast<uint32_t>(std::lround(kMovieSampleRate * rate))); }

MovieTime SoundOutput::time() const {
  const ScopedHold hold(lock_);
  return begin_ + timeOf(heard());
}

MovieTime SoundOutput::onWay() const { return timeOf(voice_->framesOnWay()); }

MovieTime SoundOutput::ahead() const {
  const ScopedHold hold(lock_);
  return timeOf(written_ - heard() - voice_->framesOnWay());
}

bool SoundOutput::endedIn(MovieTime time) const {
  const ScopedHold hold(lock_);
  return ended_ && heard() + framesIn(time) >= written_;
}

}  // namespace vn
