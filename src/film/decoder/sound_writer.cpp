#include "film/decoder/sound_writer.h"

#include <algorithm>

#include "film/decoder/movie_decoder.h"

namespace vn {

bool SoundWriter::prepare(const AVFrame& frame) {
  if (resampler_ && rate_ == frame.sample_rate && format_ == frame.format &&
      av_channel_layout_compare(&layout_, &frame.ch_layout) == 0) {
    return true;
  }
  if (av_channel_layout_copy(&layout_, &frame.ch_layout) < 0) return false;
  if (layout_.order == AV_CHANNEL_ORDER_UNSPEC) av_channel_layout_default(&layout_, layout_.nb_channels);
  rate_ = frame.sample_rate;
  format_ = frame.format;
  AVChannelLayout target;
  av_channel_layout_default(&target, channels_);
  SwrContext* resampler = nullptr;
  swr_alloc_set_opts2(&resampler, &target, AV_SAMPLE_FMT_S16, kMovieSampleRate, &layout_,
                      static_cast<AVSampleFormat>(format_), rate_, 0, nullptr);
  resampler_.reset(resampler);
  // Speech comes from one speaker of many: it keeps its loudness, and what gets too loud with the others is cut off.
  // Left alone, the library would make everything quieter until nothing can be.
  if (resampler && layout_.nb_channels > channels_) {
    av_opt_set_double(resampler, "rematrix_maxval", layout_.nb_channels, 0);
    av_opt_set_sample_fmt(resampler, "internal_sample_fmt", AV_SAMPLE_FMT_FLTP, 0);
  }
  if (resampler && swr_init(resampler) == 0) return true;
  resampler_.reset();
  return false;
}

bool SoundWriter::write(const AVFrame& frame, std::vector<int16_t>& samples) {
  if (!prepare(frame)) return false;
  const int most = swr_get_out_samples(resampler_.get(), frame.nb_samples);
  samples.resize(static_cast<size_t>(std::max(most, 0)) * channels_);
  auto* target = reinterpret_cast<uint8_t*>(samples.data());
  const int made =
      swr_convert(resampler_.get(), &target, most, const_cast<const uint8_t**>(frame.extended_data), frame.nb_samples);
  samples.resize(static_cast<size_t>(std::max(made, 0)) * channels_);
  return made >= 0;
}

}  // namespace vn
