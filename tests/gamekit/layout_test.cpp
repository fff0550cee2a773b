#include "gamekit/layout.h"

#include <gtest/gtest.h>

namespace vn::gamekit {
namespace {

Bytes make(const std::string& source) {
  return makeLayout(source, [](const std::string&) { return Size{96, 20}; });
}

TEST(GamekitLayout, WritesWhatTheEngineReads) {
  const Bytes file = make("// a menu\nbackground B.YMG\npicture P.YMG -1 2 hidden\ncheck C.YMG 3 4 disabled opacity=5");
  const std::string expected = std::string("YNS\0\6B.YMG\0\2\0", 13) +
                               std::string("\6P.YMG\0\0\xFF\xFF\2\0\xFF\0", 14) +
                               std::string("\6C.YMG\0\4\3\0\4\0\5\1\14\0\24\0\10", 19);
  EXPECT_EQ(asText(file), expected);
}

TEST(GamekitLayout, SaysWhatIsWrongAndWhere) {
  const struct {
    const char *source, *message;
  } cases[] = {
      {"\nlever A.YMG 1 2",
       "line 2: there is no kind 'lever': lines begin with background, picture, button, check or radio"},
      {"button", "line 1: there is no picture"},
      {"button A.YMG 1", "line 1: x and y are missing or too large"},
      {"button A.YMG 1 99999", "line 1: x and y are missing or too large"},
      {"button A.YMG 1 2 red", "line 1: there is no option 'red'"},
      {"button A.YMG 1 2 opacity=256", "line 1: there is no option 'opacity=256'"},
      {"picture A.YMG 1 2\nradio A.YMG 1 2 flat disabled", "line 2: A.YMG cannot be cut into 5 frames"},
  };
  for (const auto& each : cases) {
    try {
      make(each.source);
      ADD_FAILURE() << each.source;
    } catch (const std::runtime_error& error) {
      EXPECT_STREQ(error.what(), each.message);
    }
  }
  const auto nothing = [](const std::string&) -> Size { throw std::runtime_error("there is no file"); };
  for (const char* source : {"background B.YMG", "picture P.YMG 1 2", "button B.YMG 1 2"})
    EXPECT_THROW(makeLayout(source, nothing), std::runtime_error) << source;
}

}  // namespace
}  // namespace vn::gamekit
