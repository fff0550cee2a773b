// The bytes of a whole file, in memory that the one who loads it chooses: the heap, or the memory that scripts can see.
// Whoever holds the block owns it; it goes back to where it came from.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <utility>

namespace vn {

// Gives and takes memory for whole files. Called from any thread.
class BlockAllocator {
 public:
  virtual ~BlockAllocator() = default;
  virtual uint8_t* allocate(uint32_t size) = 0;  // null when there is none
  virtual void release(uint8_t* data) = 0;
};
BlockAllocator& heapBlocks();

class MemoryBlock {
 public:
  MemoryBlock() = default;
  // Empty when `size` is 0 or the allocator has nothing to give.
  MemoryBlock(BlockAllocator& allocator, uint32_t size)
      : allocator_(&allocator), data_(size ? allocator.allocate(size) : nullptr), size_(data_ ? size : 0) {}
  MemoryBlock(MemoryBlock&& other) noexcept { *this = std::move(other); }
  MemoryBlock& operator=(MemoryBlock&& other) noexcept {
    std::swap(allocator_, other.allocator_);
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    return *this;
  }
  ~MemoryBlock() { reset(); }
  void reset() {
    if (data_) allocator_->release(data_);
    data_ = nullptr;
    size_ = 0;
  }

  uint8_t* data() const { return data_; }
  uint32_t size() const { return size_; }
  explicit operator bool() const { return data_ != nullptr; }
  std::span<const uint8_t> bytes() const { return {data_, size_}; }
  std::string_view text() const { return {reinterpret_cast<const char*>(data_), size_}; }
  // The memory, now the caller's, who gives it back to the allocator that made the block.
  uint8_t* detach() {
    size_ = 0;
    return std::exchange(data_, nullptr);
  }

 private:
  BlockAllocator* allocator_ = nullptr;
  uint8_t* data_ = nullptr;
  uint32_t size_ = 0;
};

// A block that a library took from malloc and handed over.
class ForeignBlock {
 public:
  explicit ForeignBlock(void* data) : data_(data) {}
  ForeignBlock(const ForeignBlock&) = delete;
  ~ForeignBlock();
  // All that may be read: what the library asked malloc for, and sometimes a little more.
  std::span<const uint8_t> bytes() const;

 private:
  void* data_;
};

}  // namespace vn
