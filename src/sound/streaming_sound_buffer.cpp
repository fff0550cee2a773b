#include "sound/streaming_sound_buffer.h"

#include <algorithm>

#include "platform/log.h"
#include "sound/sound_system.h"

namespace vn {

namespace {

constexpr uint32_t kRingSeconds = 4;
constexpr uint32_t kPieces = 8;       // of the ring, each decoded at once; the sound begins after the first
constexpr uint32_t kLookEvery = 100;  // milliseconds between two looks at what has been played

}  // namespace

int StreamingSoundBuffer::Open(std::string_view fileName, std::string_view secondName) {
  if (fileName.empty()) return 1;
  Close();
  const auto open = [&](std::string_view name) {
    auto decoder = system_.decoders.OpenDecoder(name);
    return decoder && decoder->GetTotalBytes() > 0 ? std::move(decoder) : nullptr;
  };
  auto first = open(fileName);
  if (!first) return 2;
  if (!secondName.empty()) {
    auto second = open(secondName);
    if (!second) return 3;
    if (second->GetFormat() != first->GetFormat()) {
      logWarning("their formats differ, so one cannot lead into the other: " + std::string(fileName) + ", " +
                 std::string(secondName));
      return 4;
    }
    decoders_[1] = std::move(second);
  }
  setFormat(first->GetFormat());
  decoders_[0] = std::move(first);
  return 0;
}

void StreamingSoundBuffer::Close() {
  Stop();
  voice_.reset();
  format_.reset();
  for (auto& decoder : decoders_) decoder.reset();
}

uint64_t StreamingSoundBuffer::framesOf(int part) const {
  return decoders_[part] ? decoders_[part]->GetTotalBytes() / format_->frameBytes() : 0;
}

bool StreamingSoundBuffer::started() const {
  const ScopedHold hold(lock_);
  return started_;
}

int StreamingSoundBuffer::start(bool looped) {
  if (!IsLoaded()) return 1;
  if (started()) Stop();
  looped_ = looped;
  part_ = decoders_[1] && position_ >= framesOf(0) ? 1 : 0;
  ringFrames_ = format_->rate * kRingSeconds / kPieces * kPieces;
  written_ = playedBeforePause_ = 0;
  end_ = kNever;
  joins_ = {{0, position_}};
  started_ = true;
  const auto ring = std::make_shared<SampleBlock>(*format_, 0);
  ring->complete = false;
  ring->data.reserve(size_t{ringFrames_} * format_->frameBytes());
  makeVoice(ring);
  voice_->play(true, position_ != 0);
  if (filler_.StartTask([this] { fillLoop(); }) == 0) return 0;
  Stop();
  return 6;
}

// The thread: follows what has been heard and puts new sound behind it.
void StreamingSoundBuffer::fillLoop() {
  do {
    uint64_t heard;
    {
      const ScopedHold hold(lock_);
      heard = heardFrames();
      if (heard >= end_) return rewind();
      while (joins_.size() > 1 && joins_[1].at <= heard) joins_.pop_front();
    }
    fill(heard + ringFrames_);
  } while (!filler_.WaitForStopRequest(kLookEvery));
}

// Whole pieces only, as long as they fit before the stream's frame `upTo`. The first ones make the ring.
void StreamingSoundBuffer::fill(uint64_t upTo) {
  const uint32_t piece = ringFrames_ / kPieces, frameBytes = format_->frameBytes();
  std::vector<uint8_t> samples;
  for (; written_ + piece <= upTo && filler_.ShouldContinue(); written_ += piece) {
    samples.assign(size_t{piece} * frameBytes, format_->bits == 8 ? 128 : 0);
    const uint32_t frames = end_ == kNever ? decode(samples.data(), piece) : piece;
    if (frames < piece) {
      const ScopedHold hold(lock_);
      end_ = written_ + frames;
    }
    const uint32_t bytes = piece * frameBytes;
    if (written_ < ringFrames_)
      voice_->append(samples.data(), bytes, written_ + piece == ringFrames_);
    else
      voice_->write(static_cast<uint32_t>(written_ % ringFrames_) * frameBytes, samples.data(), bytes);
  }
}

// Fewer frames than asked when the sound ends.
uint32_t StreamingSoundBuffer::decode(uint8_t* target, uint32_t frames) {
  const uint32_t frameBytes = format_->frameBytes();
  uint32_t done = 0;
  bool begun = false;  // a part that gives nothing right after its beginning would be begun for ever
  while (done < frames) {
    SoundDecoder& decoder = *decoders_[part_];
    const uint32_t got = decoder.Read(target + size_t{done} * frameBytes, (frames - done) * frameBytes) / frameBytes;
    done += std::min(got, frames - done);
    if (got > 0) begun = false;
    if (done == frames || (got > 0 && !decoder.AtEnd())) continue;
    if (begun || !beginNextPart()) break;
    begun = true;
    const ScopedHold hold(lock_);
    joins_.push_back({written_ + done, part_ == 1 ? framesOf(0) : 0});
  }
  return done;
}

bool StreamingSoundBuffer::beginNextPart() {
  if (part_ == 0 && decoders_[1]) {
    part_ = 1;
    return true;
  }
  return looped_ && decoders_[part_]->Seek(0) == 0;
}

void StreamingSoundBuffer::rewind() {
  if (voice_) voice_->stop();
  for (const auto& decoder : decoders_) {
    if (decoder) decoder->Seek(0);
  }
  position_ = 0;
  pauseCount_ = 0;
  started_ = false;
}

int StreamingSoundBuffer::Stop() {
  if (!IsLoaded()) return 1;
  filler_.Join();
  rewind();
  CancelFade();
  return 0;
}

int StreamingSoundBuffer::Pause() {
  const ScopedHold hold(lock_);
  if (!IsLoaded()) return 1;
  if (pauseCount_ == 0) {
    if (!IsPlaying()) return 3;
    voice_->stop();
  }
  ++pauseCount_;
  return 0;
}

int StreamingSoundBuffer::Resume() {
  const ScopedHold hold(lock_);
  if (!IsLoaded()) return 1;
  if (pauseCount_ == 0) return 2;
  if (--pauseCount_ > 0) return 0;
  playedBeforePause_ = heardFrames();
  voice_->play(true, true);
  return 0;
}

uint64_t StreamingSoundBuffer::heardFrames() const {
  return playedBeforePause_ + std::max<int64_t>(voice_->playedFrames(), 0);
}

bool StreamingSoundBuffer::IsPlaying(uint32_t* play, uint32_t* write) const {
  const ScopedHold hold(lock_);
  if (play) *play = voice_ ? voice_->cursor() : 0;
  if (write) *write = voice_ ? voice_->safeWriteCursor() : 0;
  if (!started_ || !voice_->playing()) return false;
  // The clock may move between the two questions, also before anything is taken.
  return playedBeforePause_ + std::max<int64_t>(voice_->playedFrames() + voice_->framesOnWay(), 0) < end_;
}

uint32_t StreamingSoundBuffer::GetDataSize() const {
  return IsLoaded() ? static_cast<uint32_t>((framesOf(0) + framesOf(1)) * format_->frameBytes()) : 0;
}

uint32_t StreamingSoundBuffer::GetLengthMs() const {
  uint32_t length = 0;
  for (const auto& decoder : decoders_) length += decoder ? decoder->GetLengthMs() : 0;
  return length;
}

int StreamingSoundBuffer::SetPositionMs(uint32_t milliseconds) {
  if (!IsLoaded()) return 1;
  const bool wasPlaying = IsPlaying();
  Stop();
  const uint32_t lengthOfFirst = decoders_[0]->GetLengthMs();
  const int part = decoders_[1] && milliseconds >= lengthOfFirst ? 1 : 0;
  if (part == 1) milliseconds -= lengthOfFirst;
  if (decoders_[part]->Seek(milliseconds) != 0) return 3;
  position_ = (part == 1 ? framesOf(0) : 0) + uint64_t{milliseconds} * format_->rate / 1000;
  return wasPlaying && start(looped_) != 0 ? 4 : 0;
}

int32_t StreamingSoundBuffer::GetPositionMs() const {
  const ScopedHold hold(lock_);
  if (!IsLoaded()) return -1;
  uint64_t frame = position_;
  if (started_) {
    const uint64_t heard = std::min(heardFrames(), end_);
    for (const Join& join : joins_) {
      if (join.at <= heard) frame = join.sound + heard - join.at;
    }
  }
  return static_cast<int32_t>(frame * 1000 / format_->rate);
}

}  // namespace vn
