#include "platform/memory.h"

#include <malloc.h>
#include <sanitizer/asan_interface.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <vector>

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

ExecutableMemory::ExecutableMemory(size_t size) {
  void* range = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (range == MAP_FAILED) return;
  data_ = static_cast<uint8_t*>(range);
  size_ = size;
}

ExecutableMemory::~ExecutableMemory() {
  if (data_ != nullptr) munmap(data_, size_);
}

bool ExecutableMemory::seal() { return data_ != nullptr && mprotect(data_, size_, PROT_READ | PROT_EXEC) == 0; }

namespace {

constexpr size_t kHugePage = 2 << 20;  // the system hands these out in one go
constexpr size_t kMostWaiting = 24 * kHugePage;

size_t wholePages(size_t size) { return (size + kHugePage - 1) / kHugePage * kHugePage; }

struct WaitingBlocks {
  struct Block {
    uint8_t* data;
    size_t size;
  };
  std::mutex lock;
  std::vector<Block> blocks;
  size_t total = 0;
};

// Never destroyed: pictures may outlive everything else.
WaitingBlocks& waiting() {
  static auto* const blocks = new WaitingBlocks;
  return *blocks;
}

uint8_t* mapPages(size_t size) {
  void* range = mmap(nullptr, size + kHugePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (range == MAP_FAILED) return nullptr;
  auto* const begin = static_cast<uint8_t*>(range);
  const size_t before = -reinterpret_cast<uintptr_t>(begin) % kHugePage;
  if (before > 0) munmap(begin, before);
  munmap(begin + before + size, kHugePage - before);
  madvise(begin + before, size, MADV_HUGEPAGE);
  return begin + before;
}

}  // namespace

uint8_t* takeLargeBlock(size_t size) {
  const size_t pages = wholePages(size);
  uint8_t* block = nullptr;
  {
    WaitingBlocks& from = waiting();
    const std::lock_guard hold(from.lock);
    const auto found = std::find_if(from.blocks.begin(), from.blocks.end(), [&](auto& b) { return b.size == pages; });
    if (found != from.blocks.end()) {
      block = found->data;
      from.total -= pages;
      from.blocks.erase(found);
    }
  }
  if (!block) return mapPages(pages);
  ASAN_UNPOISON_MEMORY_REGION(block, size);
  std::memset(block, 0, size);
  return block;
}

void giveLargeBlock(uint8_t* block, size_t size) {
  const size_t pages = wholePages(size);
  WaitingBlocks& to = waiting();
  const std::lock_guard hold(to.lock);
  if (to.total + pages > kMostWaiting) {
    ASAN_UNPOISON_MEMORY_REGION(block, pages);
    munmap(block, pages);
    return;
  }
  ASAN_POISON_MEMORY_REGION(block, pages);
  to.blocks.push_back({block, pages});
  to.total += pages;
}

size_t heapBlockSize(void* block) { return malloc_usable_size(block); }

void prepareHeap() {
  constexpr int kMostMapped = 32 << 20, kStep = 64 << 20, kMostFree = 4 * kStep;  // the first is the highest allowed
  mallopt(M_MMAP_THRESHOLD, kMostMapped);
  mallopt(M_TRIM_THRESHOLD, kMostFree);
  mallopt(M_TOP_PAD, kStep);
  mallopt(M_ARENA_MAX, 1);  // threads that come and go with pictures and voices would leave gaps in heaps of their own
  void* const first = std::malloc(kLargeBlock);  // now the heap has grown by a whole step
  const uintptr_t begin = wholePages(reinterpret_cast<uintptr_t>(first));
  const uintptr_t end = reinterpret_cast<uintptr_t>(sbrk(0));
  if (begin < end) madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
  std::free(first);
}

}  // namespace vn
