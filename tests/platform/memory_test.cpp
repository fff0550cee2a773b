#include "platform/memory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace vn {
namespace {

TEST(LargeBlocks, AreZeroAlsoWhenTheyServeAgain) {
  for (const size_t size : {kLargeBlock, size_t{3'686'400}, size_t{3'686'400}, size_t{3'000'000}}) {
    uint8_t* const block = takeLargeBlock(size);
    ASSERT_NE(block, nullptr);
    EXPECT_EQ(std::count(block, block + size, 0), static_cast<ptrdiff_t>(size));
    std::memset(block, 0xAB, size);
    giveLargeBlock(block, size);
  }
}

TEST(LargeBlocks, BelongToOneOwnerAtATime) {
  uint8_t* const first = takeLargeBlock(kLargeBlock);
  uint8_t* const second = takeLargeBlock(kLargeBlock);
  EXPECT_NE(first, second);
  giveLargeBlock(first, kLargeBlock);
  giveLargeBlock(second, kLargeBlock);
}

TEST(LargeBlocks, OfAnAbsurdSizeAreRefused) { EXPECT_EQ(takeLargeBlock(size_t{1} << 60), nullptr); }

}  // namespace
}  // namespace vn
