#include "display/bitmaps/pixel_store.h"

#include <cstdlib>

#include "platform/memory.h"

namespace vn {

bool PixelStore::allocate(int64_t bytes) {
  release();
  if (bytes <= 0 || bytes > kMaxBytes) return false;
  const auto size = static_cast<size_t>(bytes);
  data_ = {size < kLargeBlock ? static_cast<uint8_t*>(std::calloc(size, 1)) : takeLargeBlock(size), Give{bytes}};
  return data_ != nullptr;
}

void PixelStore::Give::operator()(uint8_t* block) const {
  if (static_cast<size_t>(size) < kLargeBlock)
    std::free(block);
  else
    giveLargeBlock(block, static_cast<size_t>(size));
}

}  // namespace vn
