// Memory for whole files that scripts can see: a script may ask for the address of what it loaded.
#pragma once

#include "resources/memory_block.h"
#include "words/script_memory.h"

namespace vn {

class ScriptBlocks : public BlockAllocator {
 public:
  explicit ScriptBlocks(ScriptMemory& memory) : memory_(memory) {}
  uint8_t* allocate(uint32_t size) override {
    const Address address = memory_.allocate(size);
    return address ? memory_.base() + address : nullptr;
  }
  void release(uint8_t* data) override { memory_.release(addressOf(data)); }
  // Of anything inside such a block; 0 for null, and for what lies elsewhere because there was no memory for a block.
  Address addressOf(const void* data) const {
    const auto distance = reinterpret_cast<uintptr_t>(data) - reinterpret_cast<uintptr_t>(memory_.base());
    return distance < ScriptMemory::kEnd ? static_cast<Address>(distance) : 0;
  }

 private:
  ScriptMemory& memory_;
};

}  // namespace vn
