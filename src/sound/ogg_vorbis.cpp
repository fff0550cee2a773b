/*
 * Decodes Ogg Vorbis through vorbisfile, which reads its bytes from a SoundSource by way of three
 * callbacks. OpenDecoder makes a decoder and lets it open the file; only then do the other methods
 * have a library state to work on. Reading and seeking share the flags atEnd_ and broken_: a
 * successful seek lifts the end, while a failure lasts.
 */
#include "sound/ogg_vorbis.h"

#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <limits>

namespace vn {

namespace {

// Answers in whole items, as fread does. The request is cut to what 32 bits can hold.
size_t readSource(void* buffer, size_t size, size_t count, void* source) {
  const auto bytes = static_cast<uint32_t>(std::min<size_t>(size * count, std::numeric_limits<uint32_t>::max()));
  return size ? static_cast<SoundSource*>(source)->Read(buffer, bytes) / size : 0;
}

// Offsets become absolute first; the end itself is a valid place, anything beyond or below 0 is
// refused without moving.
int seekSource(void* data, ogg_int64_t offset, int origin) {
  auto& source = *static_cast<SoundSource*>(data);
  if (origin == SEEK_CUR) offset += source.Tell();
  if (origin == SEEK_END) offset += source.GetSize();
  if (offset < 0 || offset > source.GetSize()) return -1;
  source.SeekSet(static_cast<uint32_t>(offset));
  return 0;
}

long tellSource(void* source) { return static_cast<SoundSource*>(source)->Tell(); }

class OggVorbisDecoder : public SoundDecoder {
 public:
  ~OggVorbisDecoder() override {
    // source_ is set only when open succeeds, so a state that was never opened or is cleared
    // already is not cleared here.
    if (source_) ov_clear(&state_);
  }

  bool open(std::unique_ptr<SoundSource>& file) {
    // There is no close callback: the source belongs to the decoder, or to the caller when opening
    // fails.
    constexpr ov_callbacks kCallbacks{readSource, seekSource, nullptr, tellSource};
    if (ov_open_callbacks(file.get(), &state_, nullptr, 0, kCallbacks) != 0) return false;
    const vorbis_info* info = ov_info(&state_, 0);
    ogg_int64_t frames = 0;
    for (; parts_ < ov_streams(&state_) && frames >= 0; ++parts_) {
      const vorbis_info* part = ov_info(&state_, parts_);
      // Leaves parts_ at the first part that differs. With formats A, A, B it ends at 2, and only
      // the first two count towards the length.
      if (part->channels != info->channels || part->rate != info->rate) break;
      const ogg_int64_t more = ov_pcm_total(&state_, parts_);
      frames = more < 0 ? more : frames + more;
    }
    if (info->channels > 2 || info->rate <= 0 || frames < 0) {  // the mixer plays one or two channels
      ov_clear(&state_);
      return false;
    }
    if (ov_streams(&state_) > 1) ov_pcm_seek(&state_, 0);  // opened, joined files stand somewhere in their first parts
    source_ = std::move(file);
    format_ = {static_cast<uint32_t>(info->rate), static_cast<uint16_t>(info->channels), 16};
    // Keeps the length in bytes within 32 bits; at 4 bytes a frame that is 1073741823 frames.
    frames_ = std::min<uint64_t>(frames, std::numeric_limits<uint32_t>::max() / format_.frameBytes());
    return true;
  }

  bool endsEarly() const { return parts_ < ov_streams(&state_); }

  uint32_t GetLengthMs() const override { return static_cast<uint32_t>(frames_ * 1000 / format_.rate); }
  uint32_t GetTotalBytes() const override { return static_cast<uint32_t>(frames_ * format_.frameBytes()); }
  int Seek(uint32_t milliseconds) override {
    // Position 0 is allowed even in a sound without length.
    if (milliseconds > 0 && milliseconds >= GetLengthMs()) return 5;
    const auto frame = static_cast<ogg_int64_t>(uint64_t{milliseconds} * format_.rate / 1000);
    // After a failure the library is not called again, and each later seek answers 6.
    broken_ = broken_ || ov_pcm_seek(&state_, frame) != 0;
    atEnd_ = broken_;
    return broken_ ? 6 : 0;
  }
  uint32_t Tell() const override {
    const auto frame = static_cast<uint64_t>(std::max<ogg_int64_t>(ov_pcm_tell(&state_), 0));
    return static_cast<uint32_t>(std::min(frame, frames_) * 1000 / format_.rate);
  }
  bool AtEnd() const override { return atEnd_; }

  // Fills the buffer with whole frames only, asking repeatedly since ov_read may deliver less than
  // was wanted.
  uint32_t Read(void* buffer, uint32_t bytes) override {
    uint32_t done = 0;
    while (bytes - done >= format_.frameBytes() && !atEnd_) {
      constexpr int kLittleEndian = 0, kWordBytes = 2, kSigned = 1;
      const auto most = static_cast<int>(std::min<uint32_t>(bytes - done, std::numeric_limits<int>::max()));
      int part = 0;
      const long got =
          ov_read(&state_, static_cast<char*>(buffer) + done, most, kLittleEndian, kWordBytes, kSigned, &part);
      // These samples are from the first part of another format; they are in the buffer already
      // but are not counted in the result.
      if (got > 0 && part >= parts_)
        atEnd_ = true;
      else if (got > 0)
        done += static_cast<uint32_t>(got);
      else if (got != OV_HOLE) {  // a hole is passed over; whatever else is wrong ends the sound
        atEnd_ = true;
        broken_ = got < 0;
      }
    }
    return done;
  }
  SampleFormat GetFormat() const override { return format_; }

 private:
  std::unique_ptr<SoundSource> source_;
  mutable OggVorbis_File state_{};
  SampleFormat format_;
  int parts_ = 0;  // files can be joined; these are the first ones, which have the same format
  uint64_t frames_ = 0;
  bool atEnd_ = false;
  bool broken_ = false;  // after a failure the library's state cannot be used any more
};

}  // namespace

std::unique_ptr<SoundDecoder> OggVorbisCodec::OpenDecoder(std::unique_ptr<SoundSource>& file, int* error) {
  auto decoder = std::make_unique<OggVorbisDecoder>();
  // Only positive codes refuse the file. It is moved into the decoder on success alone, so a
  // refused one stays the caller's.
  const int code = !file ? 5 : !decoder->open(file) ? 1 : decoder->endsEarly() ? kSoundEndsEarly : 0;
  if (error) *error = code;
  if (code > 0) return nullptr;
  return decoder;
}

}  // namespace vn
