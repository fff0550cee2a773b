#include "gamekit/ogg.h"

#include <vorbis/vorbisenc.h>

#include <algorithm>
#include <stdexcept>

namespace vn::gamekit {

Bytes makeOgg(std::span<const int16_t> samples, const SampleFormat& format, float quality) {
  constexpr int kSerial = 1;  // the same sound always gives the same file
  constexpr size_t kPiece = 4096;
  vorbis_info info;
  vorbis_info_init(&info);
  if (vorbis_encode_init_vbr(&info, format.channels, format.rate, quality) != 0) {
    vorbis_info_clear(&info);
    throw std::runtime_error("no Ogg Vorbis file can have this form");
  }
  vorbis_comment comment;
  vorbis_dsp_state state;
  vorbis_block block;
  ogg_stream_state stream;
  vorbis_comment_init(&comment);
  vorbis_analysis_init(&state, &info);
  vorbis_block_init(&state, &block);
  ogg_stream_init(&stream, kSerial);

  ByteWriter out;
  ogg_page page;
  const auto putPage = [&] {
    out.bytes({page.header, static_cast<size_t>(page.header_len)});
    out.bytes({page.body, static_cast<size_t>(page.body_len)});
  };
  ogg_packet headers[3];
  vorbis_analysis_headerout(&state, &comment, &headers[0], &headers[1], &headers[2]);
  for (ogg_packet& header : headers) ogg_stream_packetin(&stream, &header);
  while (ogg_stream_flush(&stream, &page)) putPage();

  const size_t frames = samples.size() / format.channels;
  for (size_t at = 0;;) {
    const size_t count = std::min(kPiece, frames - at);  // 0 tells the encoder that this was all
    if (count > 0) {
      float** buffer = vorbis_analysis_buffer(&state, static_cast<int>(count));
      for (size_t i = 0; i < count * format.channels; ++i) {
        buffer[i % format.channels][i / format.channels] = samples[at * format.channels + i] / 32768.0f;
      }
    }
    vorbis_analysis_wrote(&state, static_cast<int>(count));
    at += count;
    while (vorbis_analysis_blockout(&state, &block) == 1) {
      vorbis_analysis(&block, nullptr);
      vorbis_bitrate_addblock(&block);
      ogg_packet packet;
      while (vorbis_bitrate_flushpacket(&state, &packet)) {
        ogg_stream_packetin(&stream, &packet);
        while (ogg_stream_pageout(&stream, &page)) putPage();
      }
    }
    if (count == 0) break;
  }
  while (ogg_stream_flush(&stream, &page)) putPage();

  ogg_stream_clear(&stream);
  vorbis_block_clear(&block);
  vorbis_dsp_clear(&state);
  vorbis_comment_clear(&comment);
  vorbis_info_clear(&info);
  return out.take();
}

}  // namespace vn::gamekit
