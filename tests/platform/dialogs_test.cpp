/*
 * Checks that entered text is cut to a number of bytes without splitting a character: two
 * double-byte characters under a limit of 3 leave one.
 */
#include "platform/dialogs.h"

#include <gtest/gtest.h>

namespace vn {
namespace {

TEST(EnteredText, IsCutBetweenCharactersAndMayHaveToBeDoubleByte) {
  const std::string yama = "\x8E\x52", ta = "\x93\x63";
  TextRequest request;
  EXPECT_EQ(acceptText(request, yama + "x"), yama + "x");
  request.maximumBytes = 3;
  EXPECT_EQ(acceptText(request, yama + ta), yama);
  EXPECT_EQ(acceptText(request, "abcd"), "abc");
  request.doubleByteOnly = true;
  EXPECT_EQ(acceptText(request, yama + ta), yama);
  // The single-byte digit lies beyond the cut, yet the whole text is refused.
  EXPECT_EQ(acceptText(request, yama + ta + "1"), "");
}

}  // namespace
}  // namespace vn
