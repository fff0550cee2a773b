#include "platform/line_breaking.h"

#include <gtest/gtest.h>

#include "platform/encoding.h"

namespace vn {
namespace {

TEST(LineBreakingTest, TextsGetTheLineEndsThatTheyNeed) {
  const struct {
    const char *text, *lines;  // of ten characters
  } cases[] = {
      {"", ""},
      {"あいうえおかきくけこ", "あいうえおかきくけこ"},
      {"あいうえおかきくけこ。さ", "あいうえおかきくけ\nこ。さ"},
      {"あいうえおかきくけこ　　さ「し」", "あいうえおかきくけこ\nさ「し」"},
      {"「第3章　冬の駅」のセーブデータ", "「第3章　冬の駅」の\nセーブデータ"},
      {"　あ。\n\n　いう\nえ", "　あ。\n\n　いう\nえ"},
      {"あいうえおかきくけこ\nさ", "あいうえおかきくけこ\nさ"},
      {"　abcdefghijklmnopqrst、", "　abcdefghijklmnopqr\nst、"},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(toUtf8(setInLines(sjis(each.text), 20, plainCharacter)), each.lines);
  }
}

}  // namespace
}  // namespace vn
