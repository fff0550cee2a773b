// Memory beyond the heap: a range of address space that is committed piece by piece, machine code that the program
// makes, and blocks as large as pictures.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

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

// Machine code that the program has made: written first, then run, never both at once.
class ExecutableMemory {
 public:
  ExecutableMemory() = default;
  explicit ExecutableMemory(size_t size);  // writable
  ExecutableMemory(ExecutableMemory&& other) noexcept { *this = std::move(other); }
  ExecutableMemory& operator=(ExecutableMemory&& other) noexcept {
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    return *this;
  }
  ~ExecutableMemory();
  uint8_t* data() const { return data_; }  // null when there is none
  bool seal();                             // can be run from now on; false when the system does not let programs do so

 private:
  uint8_t* data_ = nullptr;
  size_t size_ = 0;
};

// Blocks of a megabyte and more that come and go with the scenes. The first touch of new memory takes longer than
// drawing on it, so some of those that are given back wait for the next one who asks. From any thread.
constexpr size_t kLargeBlock = 1 << 20;
uint8_t* takeLargeBlock(size_t size);  // zero-filled; null when memory is short
void giveLargeBlock(uint8_t* block, size_t size);

// Bytes of a block from malloc, at least as many as were asked for.
size_t heapBlockSize(void* block);

// Makes the heap the same: in huge pages, and keeping what is freed. Once, at the program's start.
void prepareHeap();

}  // namespace vn
