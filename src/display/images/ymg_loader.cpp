/*
 * Decodes YMG pictures, either into room that a target provides, at 8 or 32 bits, or into an image
 * of its own at the stored depth. Both ways first check the header against the data's size, so
 * that impossible sizes are refused before pixels are allocated. Then one view runs through the
 * packed streams in stored order, palette before indices and colours before alpha; each unpacking
 * moves it to the next stream, so these calls cannot be swapped. Offsets and extra bytes are
 * handed over as notes only when the pixels came out whole.
 */
#include "display/images/ymg_loader.h"

#include <cstring>

#include "display/bitmaps/pixel_store.h"
#include "display/images/ymg.h"
#include "display/kernels/blend_tables.h"
#include "display/kernels/copy_rows.h"

namespace vn {

namespace {

// No stream holds more units than this for each of its bytes.
constexpr uint64_t kMostUnitsPerByte = 2742;

// The extra bytes are copied, because `header.extra` is only a view into the caller's data.
PictureNotes notesOf(const YmgHeader& header) {
  return {header.offsetX, header.offsetY, Bytes(header.extra.begin(), header.extra.end())};
}

// Reads the header and refuses what cannot be: sizes that the data cannot fill or memory cannot hold.
int begin(ByteView data, YmgHeader& header, ProgressReport& report) {
  if (data.empty()) return kYgpInvalid;
  if (const int code = readYmgHeader(data, header)) return code;
  const uint64_t units = uint64_t(header.width) * header.height;
  // The densest code turns three bytes into 8226 equal ones, hence 2742 units per byte: 10 bytes
  // of streams can never fill more than 27420 pixels.
  if (units > header.streams.size() * kMostUnitsPerByte) return kYgpMalformed;
  // Needs the 64 bits: 65535 by 65535 pixels at four bytes each are about 17 GB.
  if (units * 4 > PixelStore::kMaxBytes) return kYgpNoMemory;
  return report.begin(header.height) ? kYgpDone : kYgpStopped;
}

bool unpackPalette(ByteView& streams, std::vector<uint32_t>& palette) {
  palette.resize(256);
  const bool whole = unpackYmgBytes(streams, reinterpret_cast<uint8_t*>(palette.data()), 1024);
  for (uint32_t& color : palette) color &= 0xFFFFFF;  // the fourth byte means nothing
  return whole;
}

// Must follow the colours, which leave alpha at 0 and `streams` at the alpha values. Expects rows
// in `pixels` without gaps, width * 4 bytes apart.
bool unpackAlpha(ByteView& streams, const YmgHeader& header, uint8_t* pixels) {
  Bytes alpha(size_t(header.width) * header.height);
  const bool whole = unpackYmgBytes(streams, alpha.data(), alpha.size());
  CopyRows8ToAlpha({pixels, header.width * 4, header.width, header.height}, {alpha.data(), header.width});
  return whole;
}

// `unpack` gets room for the picture without gaps between the rows: the target's own where that has none.
template <class Unpack>
bool unpackInto(const DecodeTarget::Room& room, size_t rowBytes, size_t rows, Unpack unpack) {
  // Copy codes reach back across row ends by a plain distance, so rows must touch while unpacking.
  // A row of 3 bytes in a pitch of 4, or a negative pitch, therefore takes the detour through
  // `packed`. There a damaged stream leaves the target's pixels untouched; unpacked directly, its
  // beginning is already written.
  if (room.pitch == static_cast<int32_t>(rowBytes)) return unpack(room.pixels);
  Bytes packed(rowBytes * rows);
  if (!unpack(packed.data())) return false;
  for (size_t y = 0; y < rows; ++y) {
    std::memcpy(room.pixels + static_cast<int64_t>(y) * room.pitch, packed.data() + y * rowBytes, rowBytes);
  }
  return true;
}

bool unpackTo32(const YmgHeader& header, const DecodeTarget::Room& room) {
  ByteView streams = header.streams;
  const size_t width = header.width, height = header.height, count = width * height;
  if (header.depth == 8) {
    std::vector<uint32_t> palette;
    Bytes indices(count);
    if (!unpackPalette(streams, palette) || !unpackYmgBytes(streams, indices.data(), count)) return false;
    CopyRows8To32({room.pixels, room.pitch, header.width, header.height}, {indices.data(), header.width},
                  palette.data());
    return true;
  }
  // At 24 bits there is no alpha stream, and alpha stays at the 0 that the colours were unpacked
  // with.
  return unpackInto(room, width * 4, height, [&](uint8_t* pixels) {
    return unpackYmgColors(streams, reinterpret_cast<uint32_t*>(pixels), count, width) &&
           (header.depth == 24 || unpackAlpha(streams, header, pixels));
  });
}

bool unpackTo8(const YmgHeader& header, const DecodeTarget::Room& room) {
  ByteView streams = header.streams;
  const size_t width = header.width, height = header.height, count = width * height;
  if (header.depth == 8) {
    std::vector<uint32_t> palette;
    if (!unpackPalette(streams, palette)) return false;
    // The indices are stored unchanged, so they mean nothing without this palette; a target may
    // have no place for it.
    if (room.palette) std::copy(palette.begin(), palette.end(), room.palette);
    return unpackInto(room, width, height, [&](uint8_t* pixels) { return unpackYmgBytes(streams, pixels, count); });
  }
  // Colours become grey values. The alpha stream of a 32-bit picture is not read here, so damage
  // in it does not make this fail.
  std::vector<YmgColor> colors(count);
  if (!unpackYmgColors(streams, colors.data(), count, width)) return false;
  for (size_t y = 0; y < height; ++y) {
    uint8_t* row = room.pixels + static_cast<int64_t>(y) * room.pitch;
    const YmgColor* from = colors.data() + y * width;
    for (size_t x = 0; x < width; ++x) row[x] = static_cast<uint8_t>(greyOf(from[x].red, from[x].green, from[x].blue));
  }
  return true;
}

}  // namespace

bool YmgLoaderObject::IsSupported(ByteView data, std::string_view) const { return isYmg(data); }

int YmgLoaderObject::DecodeInto(ByteView data, DecodeTarget& target, bool eightBit, PictureNotes& notes,
                                const ImageProgress& progress) const {
  ProgressReport report(progress);
  YmgHeader header;
  if (const int code = begin(data, header, report)) return code;
  const DecodeTarget::Room room = target.Allocate(header.width, header.height, eightBit ? 8 : 32, header.depth == 32,
                                                  eightBit && header.depth == 8);
  if (!room.pixels) return kYgpNoMemory;
  if (!(eightBit ? unpackTo8(header, room) : unpackTo32(header, room))) return kYgpMalformed;
  notes = notesOf(header);
  return kYgpDone;
}

int YmgLoaderObject::Decode(ByteView data, DecodedImage& image, const ImageProgress& progress) const {
  ProgressReport report(progress);
  YmgHeader header;
  if (const int code = begin(data, header, report)) return code;
  const size_t width = header.width, count = width * header.height;
  ByteView streams = header.streams;
  // Cleared only after the header has passed: a refused header leaves the caller's image as it
  // was, a damaged stream leaves it partly filled and without notes.
  image = {};
  image.header.width = header.width;
  image.header.height = -header.height;  // rows stay as they are stored, the top one first
  image.header.bitCount = static_cast<uint16_t>(header.depth);
  // Rows are not padded: at 24 bits a width of 5 gives 15 bytes, as the unpacking needs.
  image.rowSize = width * (header.depth / 8);
  image.bits.resize(image.rowSize * header.height);
  uint8_t* bits = image.bits.data();
  bool whole = false;
  if (header.depth == 8) {
    whole = unpackPalette(streams, image.palette) && unpackYmgBytes(streams, bits, count);
  } else if (header.depth == 24) {
    whole = unpackYmgColors(streams, reinterpret_cast<YmgColor*>(bits), count, width);
  } else {
    whole =
        unpackYmgColors(streams, reinterpret_cast<uint32_t*>(bits), count, width) && unpackAlpha(streams, header, bits);
  }
  if (!whole) return kYgpMalformed;
  image.notes = notesOf(header);
  return kYgpDone;
}

}  // namespace vn
