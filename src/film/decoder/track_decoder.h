// One track's packets become frames: pictures or pieces of sound. One thread uses it at a time.
#pragma once

#include "film/decoder/demuxer.h"

namespace vn {

class TrackDecoder {
 public:
  TrackDecoder(Demuxer& demuxer, Track track) : demuxer_(demuxer), track_(track) {}

  bool open();  // false: there is no such track, or no decoder for it
  AVCodecContext& codec() { return *codec_; }
  Decoded next(AVFrame& frame);
  void flush() { flush_ = true; }  // after a seek; done by the one who takes the next frame

 private:
  Demuxer& demuxer_;
  const Track track_;
  CodecPointer codec_;
  PacketPointer packet_{av_packet_alloc()};
  bool flush_ = false;
};

}  // namespace vn
