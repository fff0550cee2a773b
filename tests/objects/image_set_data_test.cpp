/*
 * Builds a small set file in memory, puts it into a game folder and checks what loading makes of
 * it: groups of frames with their ends, or an error code for damaged data. The loaded frames are
 * the file's five with one entry added, so that the last group has an end too.
 */
#include <gtest/gtest.h>

#include "objects/widgets/image_set_data.h"
#include "resources/game_folder.h"

namespace vn {
namespace {

struct SetFile {
  uint16_t groups = 2;
  // Picture and time.
  std::vector<std::pair<int32_t, int32_t>> frames{{0, 100}, {-1, 1}, {1, 50}, {-1, 0}, {2, 70}};
  std::vector<std::string> names{"A.YMG", "B.YMG"};

  // A name's length counts its closing zero, so "A.YMG" is written with 6.
  std::string data() const {
    ByteWriter file;
    file.text({"YND\0", 4});
    for (const uint16_t value : {uint16_t{320}, uint16_t{200}, uint16_t{0}, groups, uint16_t{2}, uint16_t{0}}) {
      file.u16(value);
    }
    file.u32(3);
    file.text("own");
    file.u32(static_cast<uint32_t>(frames.size()));
    for (const auto& [image, time] : frames) {
      file.i32(image);
      file.i32(time);
      file.u16(static_cast<uint16_t>(-7));
      file.u16(8);
      file.u32(1);
    }
    file.u32(static_cast<uint32_t>(names.size()));
    for (const std::string& name : names) {
      file.u16(static_cast<uint16_t>(name.size() + 1));
      file.zeroText(name);
      file.u32(0);
    }
    return std::string(asText(file.data()));
  }
};

TEST(ImageSetData, HoldsGroupsOfFrames) {
  GameFolder game;
  game.make("SEA.YND", SetFile().data());
  ImageSetData set;
  ASSERT_EQ(set.Load(game.files, "SEA.YND"), 0);
  EXPECT_EQ(set.width(), 320);
  EXPECT_EQ(set.frames().size(), 6u);  // with the last group's end
  EXPECT_EQ(set.frames()[0].x, -7);
  // A frame's last field is an index into the extra bytes: 1 in "own" is the w.
  EXPECT_EQ(set.extra()[set.frames()[0].extra], 'w');
  EXPECT_EQ(set.names()[1].file, "B.YMG");
  EXPECT_EQ(set.longestGroup(), 4u);  // a mark ends none
  // Picture -1 with time 0 ends a group, with time 1 it does not. So group 0 runs from 0 to its
  // end at 3, and group 1 from 4 to the added end at 5.
  EXPECT_EQ(set.GroupStart(1), 4);
  EXPECT_EQ(set.GroupEnd(0), 3);
  EXPECT_EQ(set.GroupEnd(1), 5);
  EXPECT_EQ(set.GroupStart(2), -1);
  EXPECT_EQ(set.FindGroup(3), 0);
  EXPECT_EQ(set.FindGroup(4), 1);
  EXPECT_EQ(set.FindGroup(6), -1);
}

TEST(ImageSetData, RefusesDamagedFiles) {
  GameFolder game;
  ImageSetData set;
  const auto load = [&](const std::string& data) {
    game.make("SEA.YND", data);
    const int code = set.Load(game.files, "SEA.YND");
    // The same set is loaded again and again, so a failed load must also drop the frames of the
    // load before.
    EXPECT_TRUE(code == 0 || set.frames().empty());
    return code;
  };
  EXPECT_EQ(set.Load(game.files, "NONE.YND"), 1);
  EXPECT_EQ(load("YNG"), 2);
  EXPECT_EQ(load(SetFile{.groups = 0}.data()), 3);
  EXPECT_EQ(load(SetFile{.groups = 3}.data()), 10);
  EXPECT_EQ(load(SetFile{.frames = {}}.data()), 5);
  const std::string whole = SetFile().data();
  for (size_t length = 1; length < whole.size(); ++length) EXPECT_NE(load(whole.substr(0, length)), 0) << length;
}

}  // namespace
}  // namespace vn
