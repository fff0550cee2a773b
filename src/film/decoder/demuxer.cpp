/*
 * Reads a movie's container with FFmpeg, out of the bytes that the source hands over, and sorts
 * its packets into two queues, one for the pictures and one for the sound. A seek only notes the
 * wanted place: the next read, under the lock, empties both queues and moves the file there. Each
 * reader takes from its own queue and, while that is empty, fetches from the file, which may fill
 * the other's. Times count from the container's own start; bare MPEG video has none and goes by
 * counted pictures instead.
 */
#include "film/decoder/demuxer.h"

#include <algorithm>
#include <utility>

#include "film/decoder/video_cd.h"

namespace vn {

namespace {

constexpr char kContainers[] = "mpeg,mpegvideo,avi,mov,asf";
constexpr int kBufferSize = 1 << 16;
// What is looked at before a movie opens: enough to meet its sound, little enough that nobody waits for it.
constexpr int64_t kProbedBytes = 2 << 20;
// How far apart pictures and sound may lie in a file before one waits for the other.
constexpr size_t kMostWaitingBytes = 32 << 20;
constexpr AVRational kMovieTimeBase{1, kMovieSecond};
constexpr double kSlowest = 1, kQuickest = 1000;  // pictures a second that a file may claim

// Damaged files claim times that no number holds.
MovieTime toMovieTime(int64_t time, AVRational base) {
  // A million seconds, about eleven and a half days, in either direction. A stamp that claims two
  // million comes out as one million.
  constexpr MovieTime kFarthest = 1'000'000 * kMovieSecond;
  return std::clamp(av_rescale_q(time, base, kMovieTimeBase), -kFarthest, kFarthest);
}

// FFmpeg calls this when a container names another file to be opened; each such request is
// refused.
int refuseFile(AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) { return AVERROR(EACCES); }

}  // namespace

Demuxer::Demuxer(const MovieSource& source) : source_(withoutSectorFrames(source)) {}

// The format goes first, since it still points to the byte context and does not free one that was
// given to it. The buffer is freed through the context, because FFmpeg may have replaced the one
// allocated in open().
Demuxer::~Demuxer() {
  format_.reset();
  if (bytes_) av_freep(&bytes_->buffer);
  avio_context_free(&bytes_);
}

// FFmpeg wants AVERROR_EOF at the end, not 0. After interrupt() each call fails at once, which
// also ends a long av_read_frame().
int Demuxer::readBytes(void* self, uint8_t* target, int size) {
  auto& own = *static_cast<Demuxer*>(self);
  if (own.interrupted_) return AVERROR_EXIT;
  const size_t got = own.source_.read(own.position_, {target, static_cast<size_t>(size)});
  own.position_ += got;
  return got == 0 ? AVERROR_EOF : static_cast<int>(got);
}

// Moves only position_; the next readBytes() goes on from there. With 1000 bytes, -100 from the
// end leads to 900, while -1001 is refused because it would lie before the beginning. The second
// comparison keeps the sum from overflowing.
int64_t Demuxer::moveTo(void* self, int64_t offset, int whence) {
  auto& own = *static_cast<Demuxer*>(self);
  const auto size = static_cast<int64_t>(own.source_.size);
  if (whence & AVSEEK_SIZE) return size;
  whence &= ~AVSEEK_FORCE;
  const int64_t base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? static_cast<int64_t>(own.position_) : size;
  if (offset < -base || offset > INT64_MAX - base) return AVERROR(EINVAL);
  own.position_ = static_cast<uint64_t>(base + offset);
  return base + offset;
}

bool Demuxer::open() {
  bytes_ = avio_alloc_context(static_cast<uint8_t*>(av_malloc(kBufferSize)), kBufferSize, 0, this, readBytes, nullptr,
                              moveTo);
  AVFormatContext* format = avformat_alloc_context();
  if (!bytes_ || !format) return false;
  format->pb = bytes_;
  format->io_open = refuseFile;
  // The context frees this string itself, so it needs a copy from FFmpeg's allocator.
  format->format_whitelist = av_strdup(kContainers);
  format->probesize = kProbedBytes;
  if (avformat_open_input(&format, nullptr, nullptr, nullptr) != 0) return false;  // which frees it
  format_.reset(format);
  if (avformat_find_stream_info(format, nullptr) < 0) return false;
  // The index reads source_ directly, so position_ and what FFmpeg has buffered stay as they are.
  if (std::string_view(format->iformat->name) == "mpegvideo") bare_.emplace(source_);
  chooseStreams();
  return tracks_[kPictures].stream || tracks_[kSound].stream;
}

void Demuxer::chooseStreams() {
  const auto best = [&](AVMediaType type) -> AVStream* {
    const int index = av_find_best_stream(format_.get(), type, -1, -1, nullptr, 0);
    AVStream* stream = index < 0 ? nullptr : format_->streams[index];
    // A cover picture attached to a sound file does not count as video.
    return stream && (stream->disposition & AV_DISPOSITION_ATTACHED_PIC) ? nullptr : stream;
  };
  tracks_[kPictures].stream = best(AVMEDIA_TYPE_VIDEO);
  tracks_[kSound].stream = best(AVMEDIA_TYPE_AUDIO);
  for (unsigned i = 0; i < format_->nb_streams; ++i) {
    AVStream* stream = format_->streams[i];
    const bool chosen = stream == tracks_[kPictures].stream || stream == tracks_[kSound].stream;
    // Packets of discarded streams are dropped by FFmpeg, so they do not fill the queues.
    stream->discard = chosen ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
  }
}

// --- Times.

MovieTime Demuxer::pictureTime() const {
  const AVStream& stream = *tracks_[kPictures].stream;
  // Needs a picture stream. An unknown rate of 0/0 becomes NaN, fails both comparisons and so
  // counts as 25, or 40 ms a picture; so does a claim of 90000.
  const double rate = av_q2d(stream.avg_frame_rate.num > 0 ? stream.avg_frame_rate : stream.r_frame_rate);
  return static_cast<MovieTime>(kMovieSecond / (rate >= kSlowest && rate <= kQuickest ? rate : 25));
}

MovieTime Demuxer::length() const {
  if (bare_) return bare_->pictures() * pictureTime();
  return format_->duration > 0 ? toMovieTime(format_->duration, {1, AV_TIME_BASE}) : 0;
}

MovieTime Demuxer::lengthOf(Track track) const {
  const AVStream* stream = tracks_[track].stream;
  return stream && stream->duration != AV_NOPTS_VALUE ? spanOf(track, stream->duration) : 0;
}

MovieTime Demuxer::spanOf(Track track, int64_t duration) const {
  return toMovieTime(duration, tracks_[track].stream->time_base);
}

std::optional<MovieTime> Demuxer::timeOf(Track track, int64_t stamp) const {
  if (bare_ || stamp == AV_NOPTS_VALUE) return std::nullopt;
  // In a file that starts at 1.4 s, a stamp of 1.5 s means 0.1 s into the movie.
  return spanOf(track, stamp) - start();
}

MovieTime Demuxer::start() const {
  return format_->start_time == AV_NOPTS_VALUE ? 0 : toMovieTime(format_->start_time, {1, AV_TIME_BASE});
}

std::optional<int64_t> Demuxer::firstPicture() const { return bare_ ? std::optional(firstPicture_) : std::nullopt; }

void Demuxer::seek(MovieTime position) {
  wanted_ = position;
  interrupted_ = false;
}

void Demuxer::forgetPackets() {
  for (PacketTrack& track : tracks_) {
    track.waiting.clear();
    track.bytes = 0;
  }
  ended_ = false;
}

// The way back from timeOf(). Rounding down keeps the stamp from lying after the position: 0.99 s
// in units of 1/25 s is 24.75 and becomes 24.
int64_t Demuxer::stampOf(const AVStream& stream, MovieTime position) const {
  return av_rescale_q_rnd(position + start(), kMovieTimeBase, stream.time_base, AV_ROUND_DOWN);
}

void Demuxer::goTo(MovieTime position) {
  forgetPackets();
  // What an interrupted read has left behind.
  bytes_->error = 0;
  bytes_->eof_reached = 0;
  if (bare_) {
    // At 25 pictures a second, 10 s is picture 250. Decoding begins at the last remembered place
    // not after it, and firstPicture_ tells from which number to count.
    const BareVideoIndex::Place place = bare_->before(position / pictureTime());
    firstPicture_ = place.picture;
    av_seek_frame(format_.get(), -1, static_cast<int64_t>(place.offset), AVSEEK_FLAG_BYTE);
    return;
  }
  if (timesMayJump()) return goToWholePicture(position);
  const AVStream& stream = *(tracks_[kPictures].stream ? tracks_[kPictures] : tracks_[kSound]).stream;
  const int64_t stamp = stampOf(stream, position);
  // The stamp is also the upper limit, so that only places at or before it will do. At the very
  // beginning, or if there is none, the second try also takes a later one.
  if (position > 0 && avformat_seek_file(format_.get(), stream.index, INT64_MIN, stamp, stamp, 0) >= 0) return;
  if (avformat_seek_file(format_.get(), stream.index, INT64_MIN, stamp, INT64_MAX, 0) < 0) goToFirstByte();
}

// Streams without an index lead to any picture near a time, but decoding begins at the next whole one: that has to lie
// before the place. The first time may stand in the file again, where another movie was joined to it.
void Demuxer::goToWholePicture(MovieTime position) {
  const AVStream* const pictures = tracks_[kPictures].stream;
  const AVStream& stream = pictures ? *pictures : *tracks_[kSound].stream;
  // Each try goes back twice as far: for 10 s it looks from 9, 8, 6 and 2 s, then from the first
  // byte. Positions up to one second go there directly.
  for (MovieTime back = kMovieSecond; back < position; back *= 2) {
    const int64_t stamp = stampOf(stream, position - back);
    if (avformat_seek_file(format_.get(), stream.index, INT64_MIN, stamp, stamp, 0) < 0) break;
    if (!pictures || beginsBefore(position)) return;
    // These packets belong to the try that failed; left waiting, they would be decoded before
    // those of the next.
    forgetPackets();
  }
  goToFirstByte();
}

// Whether the next whole picture does. What is read on the way there waits. Not every picture has a time: then that of
// the next one counts.
bool Demuxer::beginsBefore(MovieTime position) {
  const std::deque<PacketPointer>& waiting = tracks_[kPictures].waiting;
  bool whole = false;
  // `seen` goes on across fetches, so each waiting packet is looked at once. They stay in the
  // queue for read(). If the file ends or the sound's queue is full first, the answer is no and
  // the search goes further back.
  for (size_t seen = 0; fetch(kPictures) == Decoded::kOne;) {
    for (; seen < waiting.size(); ++seen) {
      const AVPacket& packet = *waiting[seen];
      whole = whole || (packet.flags & AV_PKT_FLAG_KEY);
      const std::optional<MovieTime> time = timeOf(kPictures, packet.pts);
      if (whole && time) return *time <= position;
    }
  }
  // An interrupted search counts as successful, so that the caller stops instead of trying further
  // back.
  return interrupted_;
}

void Demuxer::goToFirstByte() { av_seek_frame(format_.get(), -1, 0, AVSEEK_FLAG_BYTE); }

// --- Packets.

Decoded Demuxer::read(Track track, AVPacket& packet) {
  // Held during file access too: the tracks share one format context, and either thread may fill
  // the other's queue.
  const ScopedHold hold(lock_);
  // Taking the wish out lets only the first reader after a seek move the file, for both tracks.
  if (wanted_) goTo(*std::exchange(wanted_, {}));
  PacketTrack& own = tracks_[track];
  while (own.waiting.empty()) {
    // kOne does not promise a packet for this track: it may have gone to the other queue or to
    // nobody, hence the loop.
    if (const Decoded got = fetch(track); got != Decoded::kOne) return got;
  }
  av_packet_move_ref(&packet, own.waiting.front().get());
  // The size is read from the caller's packet, since the move has left the queued one blank.
  own.bytes -= static_cast<size_t>(packet.size);
  own.waiting.pop_front();
  return Decoded::kOne;
}

// One packet from the file to whom it concerns.
Decoded Demuxer::fetch(Track track) {
  if (interrupted_ || ended_) return Decoded::kEnd;
  // More than 32 MiB wait for the other thread. Reading on would only add to them, so this track
  // has to wait until some are taken.
  if (tracks_[track == kSound ? kPictures : kSound].bytes > kMostWaitingBytes) return Decoded::kLater;
  PacketPointer packet(av_packet_alloc());
  const int result = packet ? av_read_frame(format_.get(), packet.get()) : AVERROR(ENOMEM);
  // Nothing came, but the file has not ended: the caller's loop simply tries again.
  if (result == AVERROR(EAGAIN)) return Decoded::kOne;
  if (result < 0) {
    // An interruption is not the end of the file. A real end or a read error is remembered, and
    // further fetches return at once until the next seek clears it.
    ended_ = !interrupted_;
    return Decoded::kEnd;
  }
  for (PacketTrack& owner : tracks_) {
    // A packet without an owner is freed when `packet` goes out of scope.
    if (!owner.stream || owner.stream->index != packet->stream_index) continue;
    owner.bytes += static_cast<size_t>(packet->size);
    owner.waiting.push_back(std::move(packet));
    break;
  }
  return Decoded::kOne;
}

}  // namespace vn
