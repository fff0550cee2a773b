#include "film/decoder/track_decoder.h"

#include <utility>

namespace vn {

namespace {

constexpr int64_t kMostPixels = 1 << 26;  // 8192 x 8192; damaged files claim anything
constexpr int kThreads = 4;

}  // namespace

bool TrackDecoder::open() {
  const AVStream* stream = demuxer_.stream(track_);
  const AVCodec* decoder = stream ? avcodec_find_decoder(stream->codecpar->codec_id) : nullptr;
  codec_.reset(decoder ? avcodec_alloc_context3(decoder) : nullptr);
  if (!codec_ || !packet_ || avcodec_parameters_to_context(codec_.get(), stream->codecpar) < 0) return false;
  codec_->pkt_timebase = stream->time_base;
  codec_->max_pixels = kMostPixels;
  // Threads of the decoder's own know nothing of virtual time.
  codec_->thread_count = track_ == kPictures && !timeIsVirtual() ? kThreads : 1;
  return avcodec_open2(codec_.get(), decoder, nullptr) == 0;
}

// What cannot be decoded is left out: the next packets may be whole.
Decoded TrackDecoder::next(AVFrame& frame) {
  if (std::exchange(flush_, false)) avcodec_flush_buffers(codec_.get());
  for (;;) {
    const int result = avcodec_receive_frame(codec_.get(), &frame);
    if (result == 0) return Decoded::kOne;
    if (result == AVERROR_EOF || demuxer_.interrupted()) return Decoded::kEnd;
    const Decoded got = demuxer_.read(track_, *packet_);
    if (got == Decoded::kLater || demuxer_.interrupted()) return got;
    avcodec_send_packet(codec_.get(), got == Decoded::kOne ? packet_.get() : nullptr);
    av_packet_unref(packet_.get());
  }
}

}  // namespace vn
