/*
 * Moves a stream's position and reads from it. The position never passes the size, so a derived
 * class is asked only for bytes inside the data.
 */
#include "resources/stream.h"

#include <algorithm>
#include <cstring>

namespace vn {

void Stream::SeekCur(int32_t distance) {
  // In 64 bits the sum cannot wrap: from 10, a distance of -20 gives -10, which becomes 0.
  position_ = static_cast<uint32_t>(std::clamp<int64_t>(int64_t{position_} + distance, 0, size_));
}

uint32_t Stream::Read(void* buffer, uint32_t count) {
  count = std::min(count, size_ - position_);
  if (!buffer || count == 0) return 0;
  const auto delivered = static_cast<uint32_t>(readAt(position_, {static_cast<uint8_t*>(buffer), count}));
  // Moves by what was delivered, which may be less than was asked.
  position_ += delivered;
  return delivered;
}

size_t MemoryStream::readAt(uint32_t position, std::span<uint8_t> target) {
  if (!block_) return 0;
  std::memcpy(target.data(), block_.data() + position, target.size());
  return target.size();
}

}  // namespace vn
