/*
 * Allocates picture memory against a shared total; the deleter carries the block's size, so that
 * freeing subtracts the same amount and picks the matching function.
 */
#include "display/bitmaps/pixel_store.h"

#include <atomic>
#include <cstdlib>

#include "platform/memory.h"

namespace vn {

namespace {

std::atomic<int64_t> total = 0;  // of all pictures

}  // namespace

bool PixelStore::allocate(int64_t pitch, int64_t rows) {
  release();
  // Dividing the limit avoids an overflow of pitch * rows.
  if (pitch <= 0 || rows <= 0 || pitch > kMaxBytes / rows) return false;
  const int64_t bytes = pitch * rows;
  // Added first and taken back on refusal, so that two threads cannot both claim the last room.
  if (total.fetch_add(bytes) + bytes > kMaxTotal) {
    total -= bytes;
    return false;
  }
  const auto size = static_cast<size_t>(bytes);
  data_ = {size < kLargeBlock ? static_cast<uint8_t*>(std::calloc(size, 1)) : takeLargeBlock(size), Give{bytes}};
  // A null block never reaches the deleter, so its share is returned here.
  if (!data_) total -= bytes;
  return data_ != nullptr;
}

void PixelStore::Give::operator()(uint8_t* block) const {
  total -= size;
  if (static_cast<size_t>(size) < kLargeBlock)
    std::free(block);
  else
    giveLargeBlock(block, static_cast<size_t>(size));
}

}  // namespace vn
