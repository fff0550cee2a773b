#include "sound/static_sound_buffer.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "platform/log.h"
#include "sound/sound_system.h"

namespace vn {

namespace {

constexpr uint32_t kLevelBlock = 32;                // samples
constexpr uint32_t kFirstBytes = 16 * 1024;         // decoded at once; the game waits for them
constexpr uint32_t kMostBytes = 512 * 1024 * 1024;  // 50 minutes; what a file claims beyond that is damage
constexpr uint32_t kMostReserved = 64 * 1024 * 1024;
constexpr uint32_t kUsualLoudest = 8192;  // the mean of a voice's loudest block, of 16 bits

// Fewer bytes than asked only at the end, also when the decoder delivers less at a time.
uint32_t decode(SoundDecoder& decoder, uint8_t* target, uint32_t bytes) {
  uint32_t done = 0, got = 1;
  for (; done < bytes && got > 0; done += got) got = std::min(decoder.Read(target + done, bytes - done), bytes - done);
  return done;
}

}  // namespace

int StaticSoundBuffer::Load(std::string_view fileName, uint8_t mode) {
  if (fileName.empty()) return 1;
  std::string path;
  if (system_.decoders.files().FindFileAnywhere(path, fileName) > 0) path = fileName;
  if (path == path_) return 0;
  Close();
  const std::shared_ptr<SoundDecoder> decoder = system_.decoders.OpenDecoder(path);
  if (!decoder) return 2;
  const auto block = std::make_shared<SampleBlock>(decoder->GetFormat(), kFirstBytes);
  block->data.resize(decode(*decoder, block->data.data(), kFirstBytes));
  if (block->data.empty()) {
    logWarning("sound without samples: " + path);
    return 5;
  }
  block->complete = block->data.size() < kFirstBytes;
  block->data.reserve(std::min(decoder->GetTotalBytes(), kMostReserved));
  path_ = path;
  block_ = block;
  setFormat(block->format);
  makeVoice(block);
  keeps_ = mode <= kWithLevels ? mode : uint8_t{kWithSamples};
  measureLevels(block->data);
  complete_ = block->complete;
  if (complete_) return 0;
  abandoned_ = false;
  loader_ = Thread("sound", [this, decoder] { loadRest(*decoder); });
  if (!loader_.running()) loadRest(*decoder);
  return 0;
}

// Reads until the decoder has no more, whatever the file announces. Nobody else changes the block or reads its size.
void StaticSoundBuffer::loadRest(SoundDecoder& decoder) {
  std::vector<uint8_t> piece(1 << 16);
  for (bool complete = false; !complete && !abandoned_;) {
    const uint32_t got = decode(decoder, piece.data(), static_cast<uint32_t>(piece.size()));
    complete = got < piece.size() || block_->data.size() + got >= kMostBytes;
    measureLevels({piece.data(), got});
    voice_->append(piece.data(), got, complete);
  }
  complete_ = true;
}

uint32_t StaticSoundBuffer::wholeSize() const {
  loader_.join();
  return static_cast<uint32_t>(block_->data.size());
}

int StaticSoundBuffer::DuplicateFrom(const SoundBuffer* source) {
  if (!source || !source->IsLoaded()) return 1;
  if (source->IsStreaming()) return 2;
  const auto& original = static_cast<const StaticSoundBuffer&>(*source);
  original.wholeSize();
  const auto block = original.block_;
  Close();
  block_ = block;
  setFormat(block->format);
  copySettings(original);
  makeVoice(block);
  return 0;
}

void StaticSoundBuffer::Close() {
  abandoned_ = true;
  loader_.join();
  Stop();
  voice_.reset();
  format_.reset();
  block_.reset();
  path_.clear();
  levels_.clear();
  keeps_ = kSoundOnly;
  loudest_ = 0;
}

int StaticSoundBuffer::start(bool looped) {
  if (!voice_) return 1;
  if (!positioned_) {
    voice_->stop();
    voice_->setCursor(0);
  }
  positioned_ = false;
  playMode_ = looped ? PlayMode::kLooped : PlayMode::kOnce;
  pauseCount_ = 0;
  voice_->play(looped);
  return 0;
}

int StaticSoundBuffer::Pause() {
  if (!voice_) return 1;
  if (playMode_ == PlayMode::kStopped) return 2;
  if (pauseCount_ == 0) {
    if (!voice_->playing()) return 3;
    voice_->stop();
  }
  ++pauseCount_;
  return 0;
}

int StaticSoundBuffer::Resume() {
  if (!voice_) return 1;
  if (pauseCount_ == 0) return 2;
  if (--pauseCount_ == 0) voice_->play(playMode_ == PlayMode::kLooped);
  return 0;
}

int StaticSoundBuffer::Stop() {
  if (!voice_) return 1;
  voice_->stop();
  voice_->setCursor(0);
  positioned_ = false;
  playMode_ = PlayMode::kStopped;
  pauseCount_ = 0;
  CancelFade();
  return 0;
}

bool StaticSoundBuffer::IsPlaying(uint32_t* play, uint32_t* write) const {
  if (play) *play = voice_ ? voice_->cursor() : 0;
  if (write) *write = voice_ ? voice_->safeWriteCursor() : 0;
  return voice_ && voice_->playing();
}

uint32_t StaticSoundBuffer::GetDataSize() const { return block_ ? wholeSize() : 0; }

uint32_t StaticSoundBuffer::GetLengthMs() const {
  return block_ ? static_cast<uint32_t>(uint64_t{GetDataSize()} * 1000 / bytesPerSecond()) : 0;
}

int StaticSoundBuffer::SetPositionMs(uint32_t milliseconds) {
  if (!voice_) return 1;
  if (fading() || !voice_->playing()) {
    Stop();
    positioned_ = true;
  }
  const uint64_t position = uint64_t{milliseconds} * format_->rate / 1000 * format_->frameBytes();
  if (position >= GetDataSize()) return 3;
  voice_->setCursor(static_cast<uint32_t>(position));
  return 0;
}

int32_t StaticSoundBuffer::GetPositionMs() const {
  return voice_ ? static_cast<int32_t>(uint64_t{voice_->cursor()} * 1000 / bytesPerSecond()) : 0;
}

int32_t StaticSoundBuffer::sampleAt(uint32_t byteOffset) const {
  if (format_->bits == 8) return block_->data[byteOffset];
  int16_t sample;
  std::memcpy(&sample, &block_->data[byteOffset], sizeof(sample));
  return sample;
}

// Pieces hold whole blocks, except the last one.
void StaticSoundBuffer::measureLevels(std::span<const uint8_t> piece) {
  if (keeps_ != kWithLevels) return;
  const uint32_t blockBytes = kLevelBlock * format_->bits / 8;
  std::vector<uint16_t> levels;
  for (; piece.size() >= blockBytes; piece = piece.subspan(blockBytes)) {
    uint32_t sum = 0;
    for (uint32_t i = 0; i < kLevelBlock; ++i) {
      if (format_->bits == 8) {
        sum += std::abs(piece[i] - 128);
      } else {
        int16_t sample;
        std::memcpy(&sample, &piece[i * sizeof(sample)], sizeof(sample));
        sum += std::abs(sample);
      }
    }
    levels.push_back(static_cast<uint16_t>(sum / kLevelBlock));
  }
  const ScopedHold hold(lock_);
  levels_.insert(levels_.end(), levels.begin(), levels.end());
  for (const uint16_t level : levels) loudest_ = std::max<uint32_t>(loudest_, level);
}

std::optional<uint16_t> StaticSoundBuffer::levelAt(uint32_t byteOffset) const {
  const ScopedHold hold(lock_);
  const uint32_t block = format_ ? byteOffset / (format_->bits / 8) / kLevelBlock : 0;
  return block < levels_.size() ? std::optional(levels_[block]) : std::nullopt;
}

bool StaticSoundBuffer::keeps(uint32_t byteOffset) const {
  return keeps_ != kSoundOnly && uint64_t{byteOffset} + format_->bits / 8 <= GetDataSize();
}

int32_t StaticSoundBuffer::GetSample(uint32_t byteOffset) const {
  if (!keeps(byteOffset)) return 0;
  const std::optional<uint16_t> measured = levelAt(byteOffset);
  return measured ? *measured : sampleAt(byteOffset);
}

uint32_t StaticSoundBuffer::GetLevel(uint32_t byteOffset, uint32_t steps) const {
  std::optional<uint16_t> measured = levelAt(byteOffset);
  if (!measured) {
    if (!keeps(byteOffset)) return 0;
    measured = levelAt(byteOffset);
  }
  const bool bytes = format_->bits == 8;
  const uint64_t level = measured ? *measured : std::abs(sampleAt(byteOffset) - (bytes ? 128 : 0));
  if (steps == 0) return static_cast<uint32_t>(std::min<uint64_t>(bytes ? level * 2 : level / 128, 255));
  uint32_t full = complete_ ? 0 : kUsualLoudest / (bytes ? 256 : 1) / 4;
  {
    const ScopedHold hold(lock_);
    full = std::max(full, loudest_ / 4);
  }
  return full == 0 ? 0 : static_cast<uint32_t>(std::min<uint64_t>(level * steps / full, steps - 1));
}

}  // namespace vn
