// Memory beyond the heap: a range of address space that is committed piece by piece, and blocks as large as pictures.
#pragma once

#include <cstddef>
#include <cstdint>

namespace vn {

// Touching what is not committed ends the process.
class ReservedMemory {
 public:
  explicit ReservedMemory(uint64_t size);
  ~ReservedMemory();
  ReservedMemory(const ReservedMemory&) = delete;
  uint8_t* base() const { return base_; }
  uint64_t size() const { return size_; }
  bool commit(uint64_t offset, uint64_t size);  // zero-filled, readable and writable; false when memory is short

 private:
  uint8_t* base_ = nullptr;
  uint64_t size_ = 0;
};

// Blocks of a megabyte and more that come and go with the scenes. The first touch of new memory takes longer than
// drawing on it, so some of those that are given back wait for the next one who asks. From any thread.
constexpr size_t kLargeBlock = 1 << 20;
uint8_t* takeLargeBlock(size_t size);  // zero-filled; null when memory is short
void giveLargeBlock(uint8_t* block, size_t size);

// Makes the heap the same: in huge pages, and keeping what is freed. Once, at the program's start.
void prepareHeap();

}  // namespace vn
