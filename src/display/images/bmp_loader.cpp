/*
 * Reads and writes Windows bitmaps. Both decoders go through readInfo, which checks the header and
 * fetches palette or channel masks, and then unpack, which allocates the result and fills it by
 * run-length expansion, by bit-field conversion or by a plain copy. The result is never
 * compressed, and its rows keep the order of the input. Save goes the other way: it writes headers
 * and palette first and then one row at a time through the caller's writer.
 */
#include "display/images/bmp_loader.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "display/images/dib_image.h"
#include "display/kernels/pixel_format.h"

namespace vn {

namespace {

enum Compression : uint32_t { kNone = 0, kRunLength8 = 1, kRunLength4 = 2, kBitFields = 3 };

constexpr size_t kFileHeaderSize = 14, kHeadersSize = kFileHeaderSize + sizeof(DibHeader);

// Rows fill whole 32-bit words: 3 pixels of 24 bits take 72 bits, so 12 bytes.
constexpr size_t paddedRow(int64_t width, int bits) { return static_cast<size_t>((width * bits + 31) / 32 * 4); }

struct Bitmap {
  DibHeader header;
  std::vector<uint32_t> palette;
  uint32_t red = 0, green = 0, blue = 0;  // masks of the channels, with bit fields
  ByteView pixels;
  size_t rowSize = 0;  // of pixels that are not run-length packed
};

// What stands before the pixels.
int readInfo(ByteReader& reader, Bitmap& bitmap) {
  DibHeader& header = bitmap.header = reader.read<DibHeader>();
  if (header.size != sizeof(DibHeader)) return kYgpOtherFormat;
  // INT32_MIN is refused because its positive value, which std::abs would have to return below,
  // does not fit.
  if (header.width < 1 || header.height == 0 || header.height == INT32_MIN) return kYgpMalformed;
  const int bits = header.bitCount;
  const bool indexed = bits == 1 || bits == 4 || bits == 8;
  if (!indexed && bits != 16 && bits != 24 && bits != 32) return kYgpInvalid;
  const bool packable = (header.compression == kRunLength8 && bits == 8) ||
                        (header.compression == kRunLength4 && bits == 4) ||
                        (header.compression == kBitFields && (bits == 16 || bits == 32));
  if (header.compression != kNone && !packable) return kYgpInvalid;
  // Counts four bytes a pixel whatever the depth, multiplied in 64 bits, before the pixel buffer
  // is allocated.
  if (int64_t{header.width} * std::abs(header.height) > PixelStore::kMaxBytes / 4) return kYgpNoMemory;

  if (indexed) {
    const uint32_t colors = header.colorsUsed ? header.colorsUsed : 1u << bits;
    // The whole table is read so that the reader ends behind it; of 300 colours 1200 bytes are
    // passed and 256 entries kept.
    const ByteView table = reader.bytes(size_t{colors} * 4);
    bitmap.palette.resize(std::min(colors, 256u));
    if (!table.empty()) std::memcpy(bitmap.palette.data(), table.data(), bitmap.palette.size() * 4);
  } else if (header.compression == kBitFields) {
    bitmap.red = reader.u32();
    bitmap.green = reader.u32();
    bitmap.blue = reader.u32();
  }
  bitmap.rowSize = paddedRow(header.width, bits);
  return reader.ok() ? kYgpDone : kYgpMalformed;
}

// Pairs of a count and a value; count 0 is an escape: 0 ends the row, 1 the picture, 2 (a jump) is not known, others
// are that many literal pixels, filled up to an even number of bytes. What lies right of the picture is dropped.
bool unpackRuns(ByteView data, int bits, DecodedImage& image) {
  const size_t width = image.header.width, height = std::abs(image.header.height);
  size_t x = 0, y = 0;
  const auto put = [&](uint8_t index) {
    uint8_t* row = image.bits.data() + y * image.rowSize;
    if (x < width && bits == 8) row[x] = index;
    // The even pixel takes the high half, so 3 and 5 give 0x35. Or-ing relies on the buffer being
    // zero.
    if (x < width && bits == 4) row[x / 2] |= x % 2 ? index : index << 4;
    // Counted on beyond the width too, so surplus pixels are dropped and do not wrap into the next
    // row.
    ++x;
  };
  const auto nibble = [&](uint8_t byte, size_t i) { return i % 2 ? byte & 0xF : byte >> 4; };
  ByteReader reader(data);
  while (reader.ok()) {
    const size_t count = reader.u8();
    const uint8_t value = reader.u8();
    // Data that stops before the end-of-picture code counts as damaged, even when all rows are
    // filled.
    if (!reader.ok()) return false;
    if (count == 0 && value == 0) {
      x = 0;
      ++y;
    } else if (count == 0 && value <= 2) {
      return value == 1;
    } else if (y >= height) {
      // Row and picture ends are still accepted below the last row, pixels are not.
      return false;
    } else if (count == 0) {
      // The filling in numbers: 5 pixels of 4 bits need 3 bytes and occupy 4, and 3 pixels of 8
      // bits occupy 4.
      const ByteView literals = reader.bytes((bits == 8 ? value + 1u : (value + 3u) / 2) & ~1u);
      if (!reader.ok()) return false;
      for (size_t i = 0; i < value; ++i) put(bits == 8 ? literals[i] : nibble(literals[i / 2], i));
    } else {
      // A 4-bit run alternates between both halves of the value: 0x35 with a count of 3 gives 3,
      // 5, 3.
      for (size_t i = 0; i < count; ++i) put(bits == 8 ? value : nibble(value, i));
    }
  }
  return false;
}

void expandBitFields(const Bitmap& bitmap, DecodedImage& image) {
  const size_t bytes = bitmap.header.bitCount / 8;
  for (int32_t y = 0; y < std::abs(bitmap.header.height); ++y) {
    const uint8_t* from = bitmap.pixels.data() + y * bitmap.rowSize;
    uint8_t* to = image.bits.data() + y * image.rowSize;
    for (int32_t x = 0; x < bitmap.header.width; ++x, from += bytes, to += 3) {
      uint32_t pixel = 0;
      std::memcpy(&pixel, from, bytes);
      to[0] = static_cast<uint8_t>(maskedChannel(pixel, bitmap.blue));
      to[1] = static_cast<uint8_t>(maskedChannel(pixel, bitmap.green));
      to[2] = static_cast<uint8_t>(maskedChannel(pixel, bitmap.red));
    }
  }
}

int unpack(Bitmap& bitmap, DecodedImage& image, ProgressReport& report) {
  const size_t height = std::abs(bitmap.header.height);
  const uint32_t compression = bitmap.header.compression;
  const bool runs = compression == kRunLength8 || compression == kRunLength4;
  // The last row's filling is missing in many files.
  const size_t lastRow = (size_t(bitmap.header.width) * bitmap.header.bitCount + 7) / 8;
  // Three pixels of 24 bits in 2 rows need 12 + 9 = 21 bytes, not 24.
  if (!runs && bitmap.pixels.size() < bitmap.rowSize * (height - 1) + lastRow) return kYgpMalformed;
  if (!report.begin(static_cast<int>(height))) return kYgpStopped;

  // Emptied first, so that the resize below zero-fills all the bits; unpackRuns needs that for
  // packed nibbles and for pixels that a row leaves out.
  image = {};
  image.header = bitmap.header;
  image.header.compression = kNone;
  image.header.bitCount = compression == kBitFields ? 24 : bitmap.header.bitCount;
  image.rowSize = paddedRow(bitmap.header.width, image.header.bitCount);
  image.palette = std::move(bitmap.palette);
  image.header.colorsUsed = static_cast<uint32_t>(image.palette.size());
  image.bits.resize(image.rowSize * height);
  image.header.imageSize = static_cast<uint32_t>(image.bits.size());
  if (runs) {
    if (!unpackRuns(bitmap.pixels, bitmap.header.bitCount, image)) return kYgpMalformed;
  } else if (compression == kBitFields) {
    expandBitFields(bitmap, image);
  } else {
    // The smaller size counts: a missing end stays zero, surplus input is ignored.
    std::copy_n(bitmap.pixels.begin(), std::min(bitmap.pixels.size(), image.bits.size()), image.bits.begin());
  }
  return kYgpDone;
}

}  // namespace

// For a bitmap whose header and pixels are handed over separately, without a file header or
// progress reports.
int DecodeDib(ByteView info, ByteView pixels, DecodedImage& image) {
  ByteReader reader(info);
  Bitmap bitmap;
  if (const int code = readInfo(reader, bitmap)) return code;
  bitmap.pixels = pixels;
  const ImageProgress none;
  ProgressReport report(none);
  return unpack(bitmap, image, report);
}

bool BmpLoaderObject::IsSupported(ByteView data, std::string_view) const {
  return data.size() >= 2 && data[0] == 'B' && data[1] == 'M';
}

int BmpLoaderObject::Decode(ByteView data, DecodedImage& image, const ImageProgress& progress) const {
  ProgressReport report(progress);
  if (data.empty()) return kYgpInvalid;
  if (!IsSupported(data, {})) return kYgpOtherFormat;
  ByteReader reader(data);
  // The pixel offset stands at byte 10 of the 14-byte file header; reading it leaves the reader at
  // the info header.
  reader.skip(10);
  const uint32_t offset = reader.u32();
  Bitmap bitmap;
  if (const int code = readInfo(reader, bitmap)) return code;
  // An offset that points into the headers or past the end is ignored, and the pixels are taken
  // from right behind the palette or masks.
  bitmap.pixels = data.subspan(offset >= reader.position() && offset <= data.size() ? offset : reader.position());
  return unpack(bitmap, image, report);
}

int BmpLoaderObject::DecodeInto(ByteView data, DecodeTarget& target, bool eightBit, PictureNotes&,
                                const ImageProgress& progress) const {
  DecodedImage image;
  const int code = Decode(data, image, progress);
  return code ? code : ConvertInto(image, target, eightBit);
}

int BmpLoaderObject::Save(int format, const PictureToSave& picture, const ImageWriter& write,
                          const ImageProgress& progress) const {
  ProgressReport report(progress);
  const size_t bytes = picture.bits / 8, width = picture.width, height = std::abs(picture.height);
  if (!picture.pixels || (picture.bits != 8 && picture.bits != 24 && picture.bits != 32)) return kYgpInvalid;
  if (picture.width < 1 || height == 0 || picture.pitch < static_cast<int64_t>(width * bytes)) return kYgpInvalid;
  if (!write) return kYgpMissingArgument;
  if (format < 0 || format > 2 || (format != 0 && picture.bits != 32)) return kYgpMalformed;

  // Format 0 writes 8-bit pictures indexed and others with 24 bits, format 1 keeps 32 bits, and
  // format 2 stores the fourth byte of each pixel as an 8-bit index.
  const bool indexed = picture.bits == 8 || format == 2;
  const int bits = indexed ? 8 : format == 1 ? 32 : 24;
  const size_t rowSize = paddedRow(picture.width, bits);
  if (!report.begin(static_cast<int>(height))) return kYgpStopped;

  DibHeader header;
  header.width = picture.width;
  header.height = static_cast<int32_t>(height);
  header.bitCount = static_cast<uint16_t>(bits);
  header.imageSize = static_cast<uint32_t>(rowSize * height);
  header.colorsUsed = indexed ? 256 : 0;
  const uint32_t offset = static_cast<uint32_t>(kHeadersSize + header.colorsUsed * 4);
  ByteWriter headers;
  headers.text("BM");
  headers.u32(offset + header.imageSize);
  headers.u32(0);
  headers.u32(offset);
  headers.write(header);
  if (indexed) {
    // A caller's palette must hold 256 entries, as 1024 bytes are written from it.
    const uint32_t* colors = picture.palette ? picture.palette : grayRamp().data();
    headers.bytes({reinterpret_cast<const uint8_t*>(colors), 1024});
  }
  if (!write(headers.data())) return kYgpInvalid;

  Bytes row(rowSize);
  for (size_t i = 0; i < height; ++i) {
    // With a positive height, three rows in memory go out as 2, 1, 0; with a negative one they go
    // out in memory order. The header's height is positive in both cases.
    const size_t y = picture.height > 0 ? height - 1 - i : i;  // the bottom row comes first
    const uint8_t* from = picture.pixels + static_cast<int64_t>(y) * picture.pitch;
    if (picture.bits == bits) {
      std::copy_n(from, width * bytes, row.begin());
    } else if (format == 2) {
      for (size_t x = 0; x < width; ++x) row[x] = from[x * 4 + 3];
    } else {
      for (size_t x = 0; x < width; ++x) std::copy_n(from + x * 4, 3, row.begin() + x * 3);
    }
    if (!write(row)) return kYgpInvalid;
    if (!report.step(static_cast<int>(i + 1))) return kYgpStopped;
  }
  return kYgpDone;
}

}  // namespace vn
