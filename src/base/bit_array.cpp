/*
 * Packs flags eight to a byte: flag i is bit i % 8 of byte i / 8, so flag 10 is bit 2 of byte 1.
 */
#include "base/bit_array.h"

#include <algorithm>
#include <bit>

namespace vn {

void BitArray::clear() {
  bits_ = 0;
  bytes_.clear();
}

int BitArray::allocate(uint32_t bits) {
  if (bits == 0) return 1;
  bits_ = bits;
  // Widened before the 7 is added, so that a count near 2^32 cannot wrap; 9 bits take 2 bytes, all
  // zero again.
  bytes_.assign((size_t{bits} + 7) / 8, 0);
  return 0;
}

int BitArray::copyFrom(ByteView bytes) {
  if (bytes_.empty() || bytes.size() > bytes_.size()) return 1;
  // A shorter input leaves the bytes behind it as they were.
  std::copy(bytes.begin(), bytes.end(), bytes_.begin());
  return 0;
}

int BitArray::setBit(uint32_t index, bool on) {
  if (bytes_.empty()) return 1;
  if (index >= bits_) return 2;
  const uint8_t mask = 1 << index % 8;
  bytes_[index / 8] = on ? bytes_[index / 8] | mask : bytes_[index / 8] & ~mask;
  return 0;
}

bool BitArray::testBit(uint32_t index) const { return index < bits_ && bytes_[index / 8] >> index % 8 & 1; }

uint32_t BitArray::countSetBits() const {
  uint32_t count = 0;
  for (uint8_t byte : bytes_) count += std::popcount(byte);
  return count;
}

bool BitArray::allBitsSet() const {
  for (uint32_t i = 0; i < bits_; ++i)
    if (!testBit(i)) return false;
  return bits_ > 0;
}

}  // namespace vn
