// The engine's packer: a 4096-byte ring, references of 3 to 18 bytes, a flag byte before every eight items. Packed data
// has no header; whoever stores it keeps the unpacked length beside it.
#pragma once

#include <optional>

#include "base/bytes.h"

namespace vn {

// Nothing when packing does not pay off (the result would not be shorter than the source by more than 8 bytes): the
// caller then stores the source as it is.
std::optional<Bytes> lzssPack(ByteView source);

// Fills `target` exactly. False when the packed data end too early; `used` receives the number of packed bytes read.
bool lzssUnpack(ByteView packed, std::span<uint8_t> target, size_t* used = nullptr);

// What stored files keep: data packed when that pays off, else as they are, and then `unpackedSize` is 0.
struct StoredData {
  Bytes data;
  uint32_t unpackedSize = 0;
};
StoredData lzssStore(Bytes source);
// Nothing when the data are damaged; a size that they cannot have is refused before any memory is taken.
std::optional<Bytes> lzssRestore(ByteView stored, uint32_t unpackedSize);

}  // namespace vn
