#include "gamekit/anime.h"

#include <gtest/gtest.h>

#include "gamekit/picture.h"

namespace vn::gamekit {
namespace {

Bytes pictureOf(const std::string& name) {
  return name == "BAD.PNG" ? Bytes(9) : packPicture({2, 3, std::vector<uint32_t>(6, 0xFF102030)});
}

TEST(GamekitAnime, SaysWhatIsWrongAndWhere) {
  const struct {
    const char *source, *message;
  } cases[] = {
      {"// nothing\n\n", "there are no frames"},
      {"A.PNG", "line 1: its time is missing"},
      {"A.PNG 50\nB.PNG 0", "line 2: its time is missing"},
      {"A.PNG 50 7", "line 1: x or y is missing or too large"},
      {"A.PNG 50 7 40000", "line 1: x or y is missing or too large"},
      {"BAD.PNG 50", "line 1: BAD.PNG is no picture"},
      {"size 30", "line 1: width and height are missing"},
      {"A.PNG 50\nmark 1", "line 2: only a file of the kind YND has marks"},
  };
  for (const auto& each : cases) {
    try {
      makeAnimation(each.source, pictureOf);
      ADD_FAILURE() << each.source;
    } catch (const std::runtime_error& error) {
      EXPECT_STREQ(error.what(), each.message);
    }
  }
  EXPECT_FALSE(makeNamedAnimation("mark 1\nA.PNG 50\nmark 2", pictureOf).empty());
}

}  // namespace
}  // namespace vn::gamekit
