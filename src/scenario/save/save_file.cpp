#include "scenario/save/save_file.h"

#include <numeric>

#include "base/lzss.h"

namespace vn {

namespace {
constexpr std::string_view kMagic = "KSV0", kNumberMagic = "KSN1";
constexpr size_t kPictureBytes = size_t{SaveHeader::kPicture.width} * SaveHeader::kPicture.height * 3;
constexpr size_t kTitleBytes = 44, kMessageBytes = 144;
static_assert(SaveHeader::kMessageAt == 8 + kPictureBytes + kTitleBytes);
static_assert(SaveHeader::kBytes == SaveHeader::kMessageAt + kMessageBytes + 1);

uint8_t sumOf(ByteView data) { return std::accumulate(data.begin(), data.end(), uint8_t{0}); }
}  // namespace

void SaveHeader::write(ByteWriter& file) const {
  file.text(kMagic);
  file.u32(0);
  Bytes pixels = picture;
  pixels.resize(kPictureBytes);
  file.bytes(pixels);
  file.fixedText(title.view(), kTitleBytes);
  file.fixedText(message.view(), kMessageBytes);
  file.u8(0);
}

int SaveHeader::read(ByteReader& file) {
  if (asText(file.bytes(kMagic.size())) != kMagic) return kSaveDamaged;
  if (file.u32() != 0) return kSaveOfOtherKind;
  const ByteView pixels = file.bytes(kPictureBytes);
  picture.assign(pixels.begin(), pixels.end());
  title = file.fixedText(kTitleBytes);
  message = file.fixedText(kMessageBytes);
  file.skip(1);
  return file.ok() ? kSaveGood : kSaveDamaged;
}

// Scripts draw them as they are, and have cards for lines that end so.
std::string SaveHeader::MessageInLines() const {
  constexpr size_t kLineBytes = 34, kLines = 4;
  std::string lines;
  size_t inLine = 0, count = 1;
  for (std::string_view left = message.view(); const size_t length = characterLength(left, 0);) {
    const std::string_view character = left.substr(0, length);
    left.remove_prefix(length);
    const bool breaks = character == "\n";
    if (breaks || (character != "\r" && inLine + length > kLineBytes)) {
      if (++count > kLines) break;
      lines += '\n';
      inLine = 0;
    }
    if (breaks) continue;
    lines += character;
    inLine += length;
  }
  return lines;
}

// The state's stored size, its size before packing or 0, the sum of the stored bytes, and these; the number, if it has
// one, and its magic.
Bytes writeSaveFile(const SaveHeader& header, Bytes state, uint32_t number) {
  ByteWriter file;
  header.write(file);
  const StoredData stored = lzssStore(std::move(state));
  file.u32(static_cast<uint32_t>(stored.data.size()));
  file.u32(stored.unpackedSize);
  file.u8(sumOf(stored.data));
  file.bytes(stored.data);
  if (number != 0) {
    file.u32(number);
    file.text(kNumberMagic);
  }
  return file.take();
}

uint32_t readSaveNumber(ByteView fileEnd) {
  ByteReader file(fileEnd);
  const uint32_t number = file.u32();
  return asText(file.bytes(kNumberMagic.size())) == kNumberMagic ? number : 0;
}

int readGameState(ByteView data, Bytes& state) {
  ByteReader file(data);
  SaveHeader header;
  if (const int code = header.read(file)) return code;
  const uint32_t size = file.u32(), unpackedSize = file.u32();
  const uint8_t sum = file.u8();
  const ByteView stored = file.bytes(size);
  std::optional<Bytes> restored = file.ok() && sumOf(stored) == sum ? lzssRestore(stored, unpackedSize) : std::nullopt;
  if (!restored) return kSaveDamaged;
  state = std::move(*restored);
  return kSaveGood;
}

}  // namespace vn
