#include "resources/memory_block.h"

#include <new>

namespace vn {

BlockAllocator& heapBlocks() {
  class Heap : public BlockAllocator {
    uint8_t* allocate(uint32_t size) override { return new (std::nothrow) uint8_t[size]; }
    void release(uint8_t* data) override { delete[] data; }
  };
  static Heap heap;
  return heap;
}

}  // namespace vn
