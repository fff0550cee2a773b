// The memory behind a picture: one block with a fixed address, zero-filled when new, of limited size whatever a file or
// a script asks for.
#pragma once

#include <cstdint>
#include <memory>

namespace vn {

// Bytes from row to row: the row itself, rounded up to a multiple of 4.
constexpr int64_t pitchFor(int64_t width, int bits) { return (width * (bits / 8) + 3) & ~int64_t{3}; }

class PixelStore {
 public:
  // More than any screen needs, and little enough that a damaged size does no harm; then what all pictures may take
  // together.
  static constexpr int64_t kMaxBytes = int64_t{1} << 29, kMaxTotal = int64_t{1} << 31;

  // False, and empty, when it is too much or memory is short.
  bool allocate(int64_t pitch, int64_t rows);
  void release() { data_.reset(); }
  uint8_t* data() const { return data_.get(); }
  int64_t size() const { return data_ ? data_.get_deleter().size : 0; }

 private:
  struct Give {
    int64_t size;
    void operator()(uint8_t* block) const;
  };
  std::unique_ptr<uint8_t, Give> data_{nullptr, Give{0}};
};

}  // namespace vn
