#include "platform/memory.h"

#include <sys/mman.h>
#include <unistd.h>

namespace vn {

ReservedMemory::ReservedMemory(uint64_t size) {
  void* range = mmap(nullptr, size, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (range == MAP_FAILED) return;
  base_ = static_cast<uint8_t*>(range);
  size_ = size;
}

ReservedMemory::~ReservedMemory() {
  if (base_ != nullptr) munmap(base_, size_);
}

bool ReservedMemory::commit(uint64_t offset, uint64_t size) {
  if (offset > size_ || size > size_ - offset) return false;
  if (size == 0) return true;
  const uint64_t page = static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
  const uint64_t begin = offset / page * page;
  return mprotect(base_ + begin, offset + size - begin, PROT_READ | PROT_WRITE) == 0;
}

}  // namespace vn
