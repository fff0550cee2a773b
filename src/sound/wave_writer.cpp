#include "sound/wave_writer.h"

#include <algorithm>

#include "base/bytes.h"
#include "resources/file_object.h"
#include "sound/ysp_plugin_host.h"

namespace vn {

namespace {

// 46 bytes: the format record has its last field, which plain samples do not need.
Bytes waveHeader(const SampleFormat& format, uint32_t dataSize) {
  ByteWriter out;
  out.text("RIFF");
  out.u32(38 + dataSize);
  out.text("WAVEfmt ");
  out.u32(18);
  out.u16(1);
  out.u16(format.channels);
  out.u32(format.rate);
  out.u32(format.rate * format.frameBytes());
  out.u16(static_cast<uint16_t>(format.frameBytes()));
  out.u16(format.bits);
  out.u16(18);
  out.text("data");
  out.u32(dataSize);
  return out.take();
}

}  // namespace

int DecodeToWaveFile(std::string_view source, std::string_view destination, YspPluginHost& decoders) {
  if (source.empty() || destination.empty()) return 1;
  const auto decoder = decoders.OpenDecoder(source);
  if (!decoder) return 2;
  FileObject file(decoders.files());
  if (file.Create(destination, true) != 0) return 3;

  const SampleFormat format = decoder->GetFormat();
  const Bytes room = waveHeader(format, 0);
  file.Write(room.data(), static_cast<uint32_t>(room.size()));
  // One second more than the file announces, so that a broken decoder cannot fill the disk.
  uint64_t left = uint64_t{decoder->GetTotalBytes()} + format.rate * format.frameBytes();
  uint32_t dataSize = 0;
  Bytes piece(32768);
  while (left > 0 && !file.writeFailed()) {
    const uint32_t got = decoder->Read(piece.data(), static_cast<uint32_t>(std::min<uint64_t>(piece.size(), left)));
    if (got == 0 || got > piece.size()) break;
    file.Write(piece.data(), got);
    dataSize += got;
    left -= std::min<uint64_t>(got, left);
  }
  const Bytes header = waveHeader(format, dataSize);
  file.SeekSet(0);
  file.Write(header.data(), static_cast<uint32_t>(header.size()));
  return file.Close() == 0 ? 0 : 6;
}

}  // namespace vn
