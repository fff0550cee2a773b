/*
 * Replaces the old block with a zero-filled one; the old one is gone even when the new size is
 * refused.
 */
#include "display/images/pixel_store.h"

namespace vn {

bool PixelStore::allocate(int64_t bytes) {
  release();
  if (bytes <= 0 || bytes > kMaxBytes) return false;
  data_.reset(static_cast<uint8_t*>(std::calloc(static_cast<size_t>(bytes), 1)));
  if (data_) size_ = bytes;
  return data_ != nullptr;
}

void PixelStore::release() {
  data_.reset();
  size_ = 0;
}

}  // namespace vn
