#include "platform/keys.h"

#include <SDL2/SDL_keyboard.h>
#include <gtest/gtest.h>

#include <set>

namespace vn {
namespace {

TEST(Keys, NamesAreTheOnesThatSdlUses) {
  std::set<int> codes, scancodes;
  for (const Key& key : keyTable()) {
    const std::string_view name = SDL_GetScancodeName(static_cast<SDL_Scancode>(key.scancode));
    EXPECT_TRUE(key.name == name || key.name.empty()) << int{key.code} << ' ' << name;
    EXPECT_TRUE(codes.insert(key.code).second) << int{key.code};
    EXPECT_TRUE(scancodes.insert(key.scancode).second) << int{key.code};
  }
}

TEST(Keys, FindsCodesBothWays) {
  EXPECT_EQ(keyFromName("return"), 28);
  EXPECT_EQ(keyFromName("Left Ctrl"), 29);
  EXPECT_EQ(keyFromName(""), 0);
  EXPECT_EQ(keyFromName("Retur"), 0);
  EXPECT_EQ(keyFromScancode(SDL_SCANCODE_UP), 200);
  EXPECT_EQ(keyFromScancode(SDL_SCANCODE_MAIL), 0);
  EXPECT_EQ(scancodeFromKey(57), SDL_SCANCODE_SPACE);
  EXPECT_EQ(scancodeFromKey(0), 0);
  EXPECT_EQ(keyName(211), "Delete");
}

}  // namespace
}  // namespace vn
