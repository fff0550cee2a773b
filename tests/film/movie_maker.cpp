/*
 * Encodes a small movie in memory from a recipe with FFmpeg's libraries and returns the bytes of
 * the file. The tracks are set up before the header is written, since the container must know its
 * streams by then. After that pictures and sound are made by turns, in order of time, and their
 * packets go to the container, which writes through callbacks into a string. A separate function
 * wraps finished bytes in the sectors of a video disc.
 */
#include "film/movie_maker.h"

#include <algorithm>
#include <cmath>

#include "film/decoder/ffmpeg.h"

namespace vn {

namespace {

constexpr int kSampleRate = 48000;

struct Codecs {
  AVCodecID pictures, sound;
  AVSampleFormat samples = AV_SAMPLE_FMT_S16;
};
// A container without a line here, such as mpeg, vcd or mpeg1video, gets MPEG-1 pictures and MP2
// sound.
Codecs codecsFor(const std::string& container) {
  if (container == "mp4") return {AV_CODEC_ID_MPEG4, AV_CODEC_ID_AAC, AV_SAMPLE_FMT_FLTP};
  if (container == "mov") return {AV_CODEC_ID_MPEG4, AV_CODEC_ID_PCM_S16LE};
  if (container == "asf") return {AV_CODEC_ID_WMV2, AV_CODEC_ID_WMAV2, AV_SAMPLE_FMT_FLTP};
  if (container == "avi") return {AV_CODEC_ID_MPEG4, AV_CODEC_ID_MP2};
  return {AV_CODEC_ID_MPEG1VIDEO, AV_CODEC_ID_MP2};
}

struct File {
  std::string data;
  size_t position = 0;

  template <class Byte>  // constant or not, as the library's version has it
  static int write(void* self, Byte* bytes, int size) {
    auto& own = *static_cast<File*>(self);
    const auto count = static_cast<size_t>(size);
    // Containers go back to fill in sizes, so a write may land inside the data: 10 bytes at 4
    // leave 100 bytes at 100, at 95 they make 105.
    own.data.resize(std::max(own.data.size(), own.position + count));
    std::copy_n(bytes, count, own.data.begin() + static_cast<ptrdiff_t>(own.position));
    own.position += count;
    return size;
  }
  static int64_t seek(void* self, int64_t offset, int whence) {
    auto& own = *static_cast<File*>(self);
    if (whence & AVSEEK_SIZE) return static_cast<int64_t>(own.data.size());
    own.position = static_cast<size_t>(offset + (whence == SEEK_CUR   ? own.position
                                                 : whence == SEEK_END ? own.data.size()
                                                                      : 0));
    return static_cast<int64_t>(own.position);
  }
};

class Maker {
 public:
  explicit Maker(const MovieRecipe& recipe) : recipe_(recipe) {}

  std::string make() {
    av_log_set_level(AV_LOG_ERROR);
    AVFormatContext* format = nullptr;
    if (avformat_alloc_output_context2(&format, nullptr, recipe_.container.c_str(), nullptr) < 0) return {};
    format_ = format;
    const bool bare = recipe_.container == "mpeg1video";
    const Codecs codecs = codecsFor(recipe_.container);
    if (recipe_.size != Size{}) addPictures(codecs.pictures);
    if (recipe_.channels > 0 && !bare) addSound(codecs.sound, codecs.samples);
    constexpr int kBufferSize = 1 << 16;
    // The library may replace this buffer, so it must come from av_malloc and is later freed
    // through pb.
    format_->pb = avio_alloc_context(static_cast<uint8_t*>(av_malloc(kBufferSize)), kBufferSize, 1, &file_, nullptr,
                                     File::write, File::seek);
    if (avformat_write_header(format_, nullptr) >= 0) {
      writeTracks();
      av_write_trailer(format_);
    }
    // What is still in the buffer reaches file_ with this flush. The buffer is freed separately
    // because avio_context_free leaves it alone.
    avio_flush(format_->pb);
    av_freep(&format_->pb->buffer);
    avio_context_free(&format_->pb);
    avformat_free_context(format_);
    return file_.data;
  }

 private:
  // A track whose codec is null counts as done. Ask done() before seconds(), which uses the codec.
  // The units differ: 50 pictures at 25 a second and 96000 samples are both 2 seconds.
  struct Track {
    CodecPointer codec;
    AVStream* stream = nullptr;
    int64_t next = 0, end = 0;  // in units of the codec's time base
    double seconds() const { return static_cast<double>(next) * av_q2d(codec->time_base); }
    bool done() const { return !codec || next >= end; }
  };

  // An encoder that refuses leaves its track without a codec, and the movie goes on without it.
  // The flags come before opening, and the parameters are copied after it, because opening fills
  // in the codec's headers.
  void open(Track& track, const AVCodec* encoder) {
    if (format_->oformat->flags & AVFMT_GLOBALHEADER) track.codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    track.codec->flags |= AV_CODEC_FLAG_BITEXACT;
    track.codec->thread_count = 1;
    if (avcodec_open2(track.codec.get(), encoder, nullptr) < 0) {
      track.codec.reset();
      return;
    }
    track.stream = avformat_new_stream(format_, nullptr);
    // This is just a wish; writing the header may change it, which is why encode() converts the
    // stamps.
    track.stream->time_base = track.codec->time_base;
    track.stream->avg_frame_rate = track.codec->framerate;
    avcodec_parameters_from_context(track.stream->codecpar, track.codec.get());
  }

  void addPictures(AVCodecID id) {
    const AVCodec* encoder = avcodec_find_encoder(id);
    pictures_.codec.reset(avcodec_alloc_context3(encoder));
    AVCodecContext& codec = *pictures_.codec;
    codec.width = recipe_.size.width;
    codec.height = recipe_.size.height;
    codec.pix_fmt = AV_PIX_FMT_YUV420P;
    codec.time_base = {1, recipe_.rate};
    codec.framerate = {recipe_.rate, 1};
    codec.gop_size = recipe_.wholeEvery;
    // The WMV2 encoder refuses to open with B-pictures.
    if (recipe_.reordered && id != AV_CODEC_ID_WMV2) codec.max_b_frames = 2;
    codec.bit_rate = recipe_.bitRate;
    pictures_.end = recipe_.pictures;
    open(pictures_, encoder);
  }

  void addSound(AVCodecID id, AVSampleFormat samples) {
    const AVCodec* encoder = avcodec_find_encoder(id);
    sound_.codec.reset(avcodec_alloc_context3(encoder));
    AVCodecContext& codec = *sound_.codec;
    codec.sample_rate = kSampleRate;
    codec.sample_fmt = samples;
    codec.time_base = {1, kSampleRate};
    codec.bit_rate = 128'000;
    av_channel_layout_default(&codec.ch_layout, recipe_.channels);
    const double seconds =
        recipe_.soundSeconds < 0 ? static_cast<double>(recipe_.pictures) / recipe_.rate : recipe_.soundSeconds;
    // 25 pictures at 25 a second give 48000 samples. As whole frames are written, MP2 with 1152 a
    // frame ends after 42 frames, or 48384 samples.
    sound_.end = static_cast<int64_t>(seconds * kSampleRate);
    open(sound_, encoder);
  }

  // Whatever lies behind goes first.
  void writeTracks() {
    while (!pictures_.done() || !sound_.done()) {
      // At 25 pictures a second, picture 0 goes first, then MP2 frames until 0.048, and then
      // picture 1 at 0.04.
      const bool picture = sound_.done() || (!pictures_.done() && pictures_.seconds() <= sound_.seconds());
      picture ? writePicture() : writeSound();
    }
    // A null frame makes the encoder give out the packets it held back for reordering. It takes no
    // frames after that.
    for (Track* track : {&pictures_, &sound_}) {
      if (track->codec) encode(*track, nullptr);
    }
  }

  void writePicture() {
    const FramePointer frame(av_frame_alloc());
    frame->width = recipe_.size.width;
    frame->height = recipe_.size.height;
    frame->format = AV_PIX_FMT_YUV420P;
    av_frame_get_buffer(frame.get(), 0);
    // Video luma runs from 16 for black to 235 for white: grey 128 becomes 16 + 109 = 125.
    const int luma = 16 + recipe_.grey(static_cast<int>(pictures_.next)) * 219 / 255;
    std::fill_n(frame->data[0], frame->linesize[0] * frame->height, static_cast<uint8_t>(luma));
    if (recipe_.textured) {
      for (int y = 0; y < frame->height; ++y) {
        uint8_t* row = frame->data[0] + ptrdiff_t{y} * frame->linesize[0];
        for (int x = 0; x < frame->width; ++x) {
          const int at = x + static_cast<int>(pictures_.next) * 3;
          // The texture replaces the grey and moves 3 pixels to the left with each picture. Its
          // values stay within 16 and 174.
          row[x] = static_cast<uint8_t>(16 + ((at * at / 64 + y * y / 32 + at * y / 128) & 0x7F) + (at ^ y) % 32);
        }
      }
    }
    for (int plane : {1, 2}) std::fill_n(frame->data[plane], frame->linesize[plane] * ((frame->height + 1) / 2), 128);
    frame->pts = pictures_.next++;
    encode(pictures_, frame.get());
  }

  void writeSound() {
    const AVCodecContext& codec = *sound_.codec;
    const FramePointer frame(av_frame_alloc());
    // PCM encoders give 0 here and take frames of any length.
    frame->nb_samples = codec.frame_size > 0 ? codec.frame_size : 1024;
    frame->format = codec.sample_fmt;
    frame->sample_rate = kSampleRate;
    av_channel_layout_copy(&frame->ch_layout, &codec.ch_layout);
    av_frame_get_buffer(frame.get(), 0);
    const bool planar = av_sample_fmt_is_planar(codec.sample_fmt);
    const bool real = av_get_packed_sample_fmt(codec.sample_fmt) == AV_SAMPLE_FMT_FLT;
    for (int i = 0; i < frame->nb_samples; ++i) {
      const double wave = recipe_.wave(static_cast<double>(sound_.next + i) / kSampleRate);
      for (int channel = 0; channel < recipe_.channels; ++channel) {
        const double value = recipe_.speech && channel != 2 ? 0 : wave;
        uint8_t* plane = frame->extended_data[planar ? channel : 0];
        const int at = planar ? i : i * recipe_.channels + channel;
        // Float samples take the value as it is; 16-bit ones reach 32000 at a wave of 1, which
        // stays below the limit of 32767.
        if (real)
          reinterpret_cast<float*>(plane)[at] = static_cast<float>(value);
        else
          reinterpret_cast<int16_t*>(plane)[at] = static_cast<int16_t>(std::lround(value * 32000));
      }
    }
    frame->pts = sound_.next;
    sound_.next += frame->nb_samples;
    encode(sound_, frame.get());
  }

  void encode(Track& track, const AVFrame* frame) {
    avcodec_send_frame(track.codec.get(), frame);
    const PacketPointer packet(av_packet_alloc());
    while (avcodec_receive_packet(track.codec.get(), packet.get()) == 0) {
      if (&track == &pictures_) {
        // Duration and stamps count pictures here, so this must happen before the conversion.
        packet->duration = 1;
        packet->pts = recipe_.stamp(packet->pts);
        packet->dts = recipe_.stamp(packet->dts);
      }
      av_packet_rescale_ts(packet.get(), track.codec->time_base, track.stream->time_base);
      packet->stream_index = track.stream->index;
      // This takes over the packet's data and leaves it blank for the next round.
      av_interleaved_write_frame(format_, packet.get());
    }
  }

  const MovieRecipe& recipe_;
  File file_;
  AVFormatContext* format_ = nullptr;
  Track pictures_, sound_;
};

}  // namespace

std::string makeMovie(const MovieRecipe& recipe) { return Maker(recipe).make(); }

std::string onVideoCd(const std::string& movie) {
  constexpr size_t kHeader = 44, kSector = 2352, kData = 2324;
  std::string disc = "RIFF0000CDXA" + std::string(32, '\0');
  for (size_t i = 0; i < movie.size(); i += kData) {
    disc += std::string(24, '\xFF') + movie.substr(i, kData);
    // Rounds up to whole sectors after the header: a full one has 24 + 2324 bytes and 4 of
    // padding, and a last piece of 100 bytes ends at 44 + 2352.
    disc.resize((disc.size() - kHeader + kSector - 1) / kSector * kSector + kHeader);
  }
  return disc;
}

}  // namespace vn
