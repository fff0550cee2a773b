/*
 * Backs whole-file blocks with the C++ heap, and gives what libraries took from malloc back to
 * free().
 */
#include "resources/memory_block.h"

#include <cstdlib>
#include <new>

#include "platform/memory.h"

namespace vn {

BlockAllocator& heapBlocks() {
  class Heap : public BlockAllocator {
    // Without nothrow a shortage would throw instead of giving the promised null.
    uint8_t* allocate(uint32_t size) override { return new (std::nothrow) uint8_t[size]; }
    void release(uint8_t* data) override { delete[] data; }
  };
  static Heap heap;
  return heap;
}

ForeignBlock::~ForeignBlock() { std::free(data_); }

std::span<const uint8_t> ForeignBlock::bytes() const {
  return {static_cast<const uint8_t*>(data_), data_ ? heapBlockSize(data_) : 0};
}

}  // namespace vn
