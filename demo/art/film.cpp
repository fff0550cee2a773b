/*
 * Encodes pictures as MPEG-4 video through FFmpeg. The constructor opens the encoder and writes
 * the file's header, add converts and encodes one picture, and close drains the encoder and writes
 * the trailer. They must be called in that order, with close once at the end, because the
 * destructor only frees things and does not finish the file.
 */
#include "film.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

#include <stdexcept>

namespace vn::demo {

// The pointers start as null so that the destructor can clean up even when Film's constructor
// throws halfway.
struct Film::Parts {
  AVFormatContext* file = nullptr;
  AVCodecContext* codec = nullptr;
  AVStream* stream = nullptr;
  SwsContext* colors = nullptr;
  AVFrame* frame = av_frame_alloc();
  AVPacket* packet = av_packet_alloc();

  ~Parts() {
    av_packet_free(&packet);
    av_frame_free(&frame);
    sws_freeContext(colors);
    avcodec_free_context(&codec);
    // The output has to be closed while the context that points to it still exists.
    if (file && file->pb) avio_closep(&file->pb);
    avformat_free_context(file);
  }
  // One picture may yield no packet or several, so this takes packets until the encoder has none
  // ready. A null picture tells the encoder that no more will come, and brings out those it held
  // back.
  void encode(const AVFrame* picture) {
    avcodec_send_frame(codec, picture);
    while (avcodec_receive_packet(codec, packet) == 0) {
      packet->duration = 1;
      // Times are counted in pictures, but the container may have chosen another unit when the
      // header was written. At 12 pictures per second, picture 6 must land at half a second in
      // both.
      av_packet_rescale_ts(packet, codec->time_base, stream->time_base);
      packet->stream_index = stream->index;
      if (av_interleaved_write_frame(file, packet) < 0) throw std::runtime_error("the film cannot be written");
    }
  }
};

Film::Film(const std::string& path, int width, int height, int picturesPerSecond) : parts_(std::make_unique<Parts>()) {
  constexpr int kQuality = 4;  // 1 is the best
  Parts& own = *parts_;
  av_log_set_level(AV_LOG_ERROR);
  const AVCodec* encoder = avcodec_find_encoder(AV_CODEC_ID_MPEG4);
  if (!encoder || avformat_alloc_output_context2(&own.file, nullptr, nullptr, path.c_str()) < 0)
    throw std::runtime_error("no encoder for " + path);
  own.codec = avcodec_alloc_context3(encoder);
  own.codec->width = width;
  own.codec->height = height;
  own.codec->pix_fmt = AV_PIX_FMT_YUV420P;
  own.codec->time_base = {1, picturesPerSecond};
  own.codec->framerate = {picturesPerSecond, 1};
  own.codec->gop_size = picturesPerSecond;
  // One thread and the bit-exact flags keep the output the same from run to run.
  own.codec->thread_count = 1;
  own.codec->flags |= AV_CODEC_FLAG_BITEXACT | AV_CODEC_FLAG_QSCALE;
  own.codec->global_quality = FF_QP2LAMBDA * kQuality;
  // Some containers want the codec's headers once at the front; the encoder must know this before
  // it is opened.
  if (own.file->oformat->flags & AVFMT_GLOBALHEADER) own.codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
  own.file->flags |= AVFMT_FLAG_BITEXACT;
  own.stream = avformat_new_stream(own.file, nullptr);
  own.frame->width = width;
  own.frame->height = height;
  own.frame->format = AV_PIX_FMT_YUV420P;
  own.frame->pts = 0;
  own.colors = sws_getContext(width, height, AV_PIX_FMT_BGRA, width, height, AV_PIX_FMT_YUV420P, SWS_BICUBIC, nullptr,
                              nullptr, nullptr);
  if (avcodec_open2(own.codec, encoder, nullptr) < 0 ||
      avcodec_parameters_from_context(own.stream->codecpar, own.codec) < 0 ||
      avio_open(&own.file->pb, path.c_str(), AVIO_FLAG_WRITE) < 0 || av_frame_get_buffer(own.frame, 0) < 0 ||
      !own.colors)
    throw std::runtime_error("cannot write " + path);
  own.stream->time_base = own.codec->time_base;
  own.stream->avg_frame_rate = own.codec->framerate;
  if (avformat_write_header(own.file, nullptr) < 0) throw std::runtime_error("cannot write " + path);
}

Film::~Film() = default;

void Film::add(const gamekit::Picture& picture) {
  Parts& own = *parts_;
  // The encoder may still hold the last picture's buffer; this gets a fresh one if so, before the
  // pixels are overwritten.
  av_frame_make_writable(own.frame);
  const auto* pixels = reinterpret_cast<const uint8_t*>(picture.pixels.data());
  const int pitch = picture.width * 4;
  sws_scale(own.colors, &pixels, &pitch, 0, picture.height, own.frame->data, own.frame->linesize);
  own.encode(own.frame);
  ++own.frame->pts;
}

void Film::close() {
  parts_->encode(nullptr);
  if (av_write_trailer(parts_->file) < 0) throw std::runtime_error("the film cannot be finished");
}

}  // namespace vn::demo
