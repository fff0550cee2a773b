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
  // Of anything inside such a block; 0 for null.
  Address addressOf(const void* data) const {
    return data ? static_cast<Address>(static_cast<const uint8_t*>(data) - memory_.base()) : 0;
  }

 private:
  ScriptMemory& memory_;
};

}  // namespace vn
