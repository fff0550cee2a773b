/*
 * Joins the demuxer, a decoder for each track, the writers and the reckoning of times into the one
 * object that the library hands out. open() settles the movie's facts and builds the parts that
 * depend on them, so it has to succeed before anything is read. After that the picture and sound
 * threads each pull frames of their own track, convert them and give them a time, meeting only in
 * the demuxer. A seek resets both sides and therefore needs both threads at rest.
 */
#include <algorithm>
#include <optional>
#include <utility>

#include "display/bitmaps/engine_bitmap.h"
#include "film/decoder/picture_writer.h"
#include "film/decoder/sound_writer.h"
#include "film/decoder/track_decoder.h"
#include "film/decoder/track_times.h"

namespace vn {

namespace {

constexpr int kMostChannels = 2;
// Unless there is sound for longer: then one picture may stand as long as that.
constexpr MovieTime kLongestStill = 600 * kMovieSecond;

class FileDecoder : public MovieDecoder {
 public:
  explicit FileDecoder(const MovieSource& source) : demuxer_(source) {}

  bool open() {
    if (!demuxer_.open()) return false;
    const bool pictures = pictures_.open(), sound = sound_.open();
    if (pictures) facts_.picture = {pictures_.codec().width, pictures_.codec().height};
    // A picture track without a usable size counts as none; the movie may still play as sound.
    if (facts_.picture.width < 1 || facts_.picture.height < 1) facts_.picture = {};
    // Six channels become two, while mono stays mono.
    if (sound) facts_.channels = static_cast<uint16_t>(std::min(sound_.codec().ch_layout.nb_channels, kMostChannels));
    facts_.length = demuxer_.length();
    const bool jumps = demuxer_.timesMayJump();
    longestStill_ = std::max(kLongestStill, demuxer_.lengthOf(kSound));
    pictureTimes_.emplace(facts_.length, jumps, longestStill_);
    soundTimes_.emplace(facts_.length, jumps, longestStill_);
    if (facts_.channels > 0) soundWriter_.emplace(facts_.channels);
    return facts_.picture != Size{} || facts_.channels > 0;
  }

  const MovieFacts& facts() const override { return facts_; }

  Decoded readPicture(EngineBitmap& picture, MovieSpan& when, bool hurried) override {
    // Where pictures are counted none may be left out: each missing one would move all later ones
    // forward in time.
    pictures_.codec().skip_frame = hurried && !counts() ? AVDISCARD_NONREF : AVDISCARD_DEFAULT;
    for (;;) {
      if (const Decoded got = pictures_.next(*frame_); got != Decoded::kOne) {
        // At the end the kept picture is handed out once; the exchange empties passed_, so the
        // next call returns kEnd.
        const std::optional<MovieSpan> last = got == Decoded::kEnd ? std::exchange(passed_, {}) : std::nullopt;
        if (!last || !pictureWriter_.write(*passedFrame_, picture)) return got;
        when = *last;
        return Decoded::kOne;
      }
      const MovieTime seen = timeOf(*frame_);
      // Without a time of its own a picture has that of its packet, which comes earlier.
      when.from = pictureTimes_->place(stampOf(*frame_), seen, frame_->pts == AV_NOPTS_VALUE);
      when.to = when.from + seen;
      // After a seek to 10 s, a picture from 9.96 to 10 s is only kept, without being converted,
      // and the one from 10 to 10.04 s is the first to be written. The swap keeps it without
      // copying and frees the other frame for decoding.
      if (when.to <= begin_) {
        passed_ = when;
        std::swap(frame_, passedFrame_);
      } else if (pictureWriter_.write(*frame_, picture)) {
        passed_.reset();
        return Decoded::kOne;
      }
    }
  }

  Decoded readSound(std::vector<int16_t>& samples, MovieTime& from) override {
    for (;;) {
      if (const Decoded got = sound_.next(*piece_); got != Decoded::kOne) return got;
      if (piece_->sample_rate < 1 || !soundWriter_->write(*piece_, samples)) continue;
      // Reckoned from the piece itself, not from the samples made, as the resampler may hold some
      // back: 1024 samples at 48000 Hz last about 21 ms.
      const MovieTime length = int64_t{piece_->nb_samples} * kMovieSecond / piece_->sample_rate;
      from = soundTimes_->place(demuxer_.timeOf(kSound, piece_->best_effort_timestamp), length);
      // The piece has taken its place in time even if no samples have come out yet.
      if (!samples.empty()) return Decoded::kOne;
    }
  }

  void interrupt() override { demuxer_.interrupt(); }

  // The demuxer only notes the place here. The decoders are flushed and the resampler dropped, so
  // that nothing from before the seek comes out after it.
  void seek(MovieTime position) override {
    demuxer_.seek(position);
    begin_ = position;
    passed_.reset();
    counted_.reset();
    if (facts_.picture != Size{}) pictures_.flush();
    pictureTimes_->restart(position);
    if (facts_.channels > 0) {
      sound_.flush();
      soundWriter_->reset();
    }
    soundTimes_->restart(position);
  }

 private:
  MovieTime timeOf(const AVFrame& frame) const {
    const MovieTime own = counts() ? 0 : demuxer_.spanOf(kPictures, durationOf(frame));
    // A missing duration, or one longer than a still may stand, gives way to the movie's rate.
    return own > 0 && own <= longestStill_ ? own : demuxer_.pictureTime();
  }
  // Pictures without stamps are counted.
  bool counts() const { return demuxer_.firstPicture().has_value(); }
  // Call it once for each decoded picture, since it advances the count. If the first after a seek
  // is number 250 at 25 a second, it gets 10 s and the next 10.04 s.
  std::optional<MovieTime> stampOf(const AVFrame& frame) {
    const std::optional<int64_t> first = demuxer_.firstPicture();
    if (!first) {
      const std::optional<MovieTime> stamp = demuxer_.timeOf(kPictures, frame.best_effort_timestamp);
      if (!stamp || !demuxer_.timesAreOfDecoding()) return stamp;
      // With two pictures of reordering at 25 a second, the stamp is put 80 ms earlier.
      return *stamp - pictures_.codec().has_b_frames * demuxer_.pictureTime();
    }
    if (!counted_) counted_ = *first;
    return (*counted_)++ * demuxer_.pictureTime();
  }

  // Declared before the track decoders, which refer to it, so it is built before them and
  // destroyed after them.
  Demuxer demuxer_;
  MovieFacts facts_;
  MovieTime begin_ = 0;
  MovieTime longestStill_ = kLongestStill;

  TrackDecoder pictures_{demuxer_, kPictures};
  // passedFrame_ means something only while passed_ has a value.
  FramePointer frame_{av_frame_alloc()}, passedFrame_{av_frame_alloc()};
  std::optional<MovieSpan> passed_;  // the last one before the place: at the movie's end it is still seen
  PictureWriter pictureWriter_;
  std::optional<TrackTimes> pictureTimes_;
  std::optional<int64_t> counted_;

  TrackDecoder sound_{demuxer_, kSound};
  FramePointer piece_{av_frame_alloc()};
  std::optional<SoundWriter> soundWriter_;
  std::optional<TrackTimes> soundTimes_;
};

}  // namespace

// The caller owns the result. If open() fails, the decoder is destroyed here.
extern "C" MovieDecoder* OpenDecoder(const MovieSource& source) {
  av_log_set_level(AV_LOG_QUIET);  // damaged movies would fill the log
  auto decoder = std::make_unique<FileDecoder>(source);
  return decoder->open() ? decoder.release() : nullptr;
}

}  // namespace vn
