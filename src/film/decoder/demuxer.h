// Takes a container apart: hands out the packets of the pictures and of the sound, each to a thread of its own, in
// whatever order the file has them. Only the containers of movies are opened, and nothing but the movie's own bytes is
// ever read, whatever they ask for. The decoder owns the one.
#pragma once

#include <atomic>
#include <deque>
#include <optional>
#include <string_view>

#include "film/decoder/bare_video.h"
#include "film/decoder/ffmpeg.h"
#include "film/decoder/movie_decoder.h"
#include "platform/threads.h"

namespace vn {

enum Track : uint8_t { kPictures, kSound };

class Demuxer {
 public:
  explicit Demuxer(const MovieSource& source);
  ~Demuxer();

  bool open();
  AVStream* stream(Track track) const { return tracks_[track].stream; }  // null: there is none
  MovieTime length() const;
  MovieTime lengthOf(Track track) const;  // 0: unknown, or there is none
  bool timesMayJump() const { return (format_->iformat->flags & AVFMT_TS_DISCONT) != 0; }
  // The times are those of decoding: pictures that wait for their turn seem to come later.
  bool timesAreOfDecoding() const { return std::string_view(format_->iformat->name) == "avi"; }
  // Nothing when the stamp says nothing.
  std::optional<MovieTime> timeOf(Track track, int64_t stamp) const;
  MovieTime spanOf(Track track, int64_t duration) const;
  MovieTime pictureTime() const;  // how long one is seen, by the movie's rate

  Decoded read(Track track, AVPacket& packet);
  void interrupt() { interrupted_ = true; }
  bool interrupted() const { return interrupted_; }
  void seek(MovieTime position);  // only while nobody reads; the next one who does goes there
  // Bare video: the number of the first picture that comes after a seek.
  std::optional<int64_t> firstPicture() const;

 private:
  struct PacketTrack {
    AVStream* stream = nullptr;
    std::deque<PacketPointer> waiting;
    size_t bytes = 0;
  };

  MovieTime start() const;
  static int readBytes(void* self, uint8_t* target, int size);
  static int64_t moveTo(void* self, int64_t offset, int whence);
  void chooseStreams();
  void goTo(MovieTime position);
  void goToWholePicture(MovieTime position);
  bool beginsBefore(MovieTime position);
  void goToFirstByte();
  void forgetPackets();
  int64_t stampOf(const AVStream& stream, MovieTime position) const;
  Decoded fetch(Track track);

  MovieSource source_;
  uint64_t position_ = 0;
  std::atomic<bool> interrupted_ = false;
  AVIOContext* bytes_ = nullptr;
  FormatPointer format_;
  std::optional<BareVideoIndex> bare_;

  Lock lock_;  // of everything, while both threads read
  PacketTrack tracks_[2];
  std::optional<MovieTime> wanted_;
  int64_t firstPicture_ = 0;
  bool ended_ = false;
};

}  // namespace vn
