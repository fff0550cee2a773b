// Turns decoded sound of any form into 16-bit samples at the player's rate, mono or stereo as the movie began.
#pragma once

#include <vector>

#include "film/decoder/ffmpeg.h"

namespace vn {

class SoundWriter {
 public:
  explicit SoundWriter(int channels) : channels_(channels) {}
  ~SoundWriter() { av_channel_layout_uninit(&layout_); }
  SoundWriter(const SoundWriter&) = delete;

  bool write(const AVFrame& frame, std::vector<int16_t>& samples);
  void reset() { resampler_.reset(); }  // nothing of the last piece goes on in the next

 private:
  bool prepare(const AVFrame& frame);

  const int channels_;
  ResamplerPointer resampler_;
  AVChannelLayout layout_{};
  int rate_ = 0, format_ = -1;
};

}  // namespace vn
