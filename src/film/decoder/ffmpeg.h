// The outside decoders, FFmpeg's libraries, and owners for what they make. Only for the sources of this folder.
#pragma once

#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

namespace vn {

template <auto release>
struct Releaser {
  template <class T>
  void operator()(T* object) const {
    if constexpr (requires { release(object); })
      release(object);
    else
      release(&object);
  }
};

using FormatPointer = std::unique_ptr<AVFormatContext, Releaser<avformat_close_input>>;
using CodecPointer = std::unique_ptr<AVCodecContext, Releaser<avcodec_free_context>>;
using PacketPointer = std::unique_ptr<AVPacket, Releaser<av_packet_free>>;
using FramePointer = std::unique_ptr<AVFrame, Releaser<av_frame_free>>;
using ScalerPointer = std::unique_ptr<SwsContext, Releaser<sws_freeContext>>;
using ResamplerPointer = std::unique_ptr<SwrContext, Releaser<swr_free>>;

// How long a picture stands, in units of its track: newer versions give the field another name.
inline int64_t durationOf(const AVFrame& frame) {
#if LIBAVUTIL_VERSION_MAJOR >= 58
  return frame.duration;
#else
  return frame.pkt_duration;
#endif
}

}  // namespace vn
