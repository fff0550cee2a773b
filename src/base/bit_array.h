// A fixed number of flags, lowest bit first, as scripts and scenes keep and store them.
#pragma once

#include "base/bytes.h"

namespace vn {

class BitArray {
 public:
  void clear();
  int allocate(uint32_t bits);          // 0; 1 for no bits (nothing changes)
  int copyFrom(ByteView bytes);         // 0; 1 without storage or when more bytes come than there are
  int setBit(uint32_t index, bool on);  // 0; 1 without storage; 2 beyond the last bit
  bool testBit(uint32_t index) const;
  uint32_t countSetBits() const;  // of all stored bytes
  bool allBitsSet() const;
  uint32_t size() const { return bits_; }
  ByteView bytes() const { return bytes_; }

 private:
  uint32_t bits_ = 0;
  Bytes bytes_;
};

}  // namespace vn
