// A range of address space that is committed piece by piece. Touching what is not committed ends the process.
#pragma once

#include <cstddef>
#include <cstdint>

namespace vn {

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

}  // namespace vn
