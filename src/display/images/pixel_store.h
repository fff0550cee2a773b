// The memory behind a picture: one block with a fixed address, zero-filled when new, of limited size whatever a file or
// a script asks for.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>

namespace vn {

// Bytes from row to row: the row itself, rounded up to a multiple of 4.
constexpr int64_t pitchFor(int64_t width, int bits) { return (width * (bits / 8) + 3) & ~int64_t{3}; }

class PixelStore {
 public:
  // More than any screen needs, and little enough that a damaged size does no harm.
  static constexpr int64_t kMaxBytes = int64_t{1} << 29;

  bool allocate(int64_t bytes);  // false, and empty, when it is too much or memory is short
  void release();
  uint8_t* data() const { return data_.get(); }
  int64_t size() const { return size_; }

 private:
  struct Free {
    void operator()(void* block) const { std::free(block); }
  };
  std::unique_ptr<uint8_t, Free> data_;
  int64_t size_ = 0;
};

}  // namespace vn
