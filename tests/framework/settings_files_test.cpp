#include "framework/settings_files.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "base/random.h"

namespace vn {
namespace {

template <class Record>
void scramble(Record& record, MersenneTwister& random) {
  for (size_t i = 0; i < sizeof record; ++i)
    reinterpret_cast<uint8_t*>(&record)[i] = static_cast<uint8_t>(random.next());
}
template <class Record>
bool same(const Record& a, const Record& b) {
  return std::memcmp(&a, &b, sizeof a) == 0;
}

TEST(SettingsFiles, EveryByteComesBack) {
  MersenneTwister random;
  Settings settings, read;
  scramble(settings, random);
  settings.config.fontFace[31] = 0;
  std::string folder;
  const Bytes user = writeUserFile(settings, "D:\\SAVES");
  EXPECT_EQ(user.size(), 111 + 9u);
  EXPECT_TRUE(readUserFile(user, read, folder));
  EXPECT_TRUE(readAppFile(writeAppFile(settings.app), read.app));
  EXPECT_TRUE(readConfigFile(writeConfigFile(settings.config), read.config));
  EXPECT_TRUE(same(settings, read));
  EXPECT_EQ(folder, "D:\\SAVES");

  const GameTexts texts{2, 1, 10, "name", "", "(c)", "http://x", "Maker\\Game"};
  GameTexts back;
  EXPECT_TRUE(readInfoFile(writeInfoFile(texts), back));
  EXPECT_EQ(back.name + back.title + back.copyright + back.saveFolderName, "name(c)Maker\\Game");
  EXPECT_EQ(back.revision, 10);
}

TEST(SettingsFiles, RecordsOfOtherLengthsAndDamagedFiles) {
  AppRecord app;
  EXPECT_TRUE(readAppFile(Bytes{2, 0, 0x20, 0x03}, app));  // a shorter record keeps the other defaults
  EXPECT_EQ(app.screenWidth, 800);
  EXPECT_EQ(app.screenHeight, 480);

  Bytes longer(2 + 40, 7);
  longer[0] = 40, longer[1] = 0;
  EXPECT_TRUE(readAppFile(longer, app));
  EXPECT_EQ(app.fullScreenMenuStyle, 7);

  Settings settings;
  settings.user.writeLog = 9;
  settings.screen.left = 55;
  settings.game.option5 = 9;
  const Bytes whole = writeUserFile(settings, "");
  for (size_t size = 0; size < whole.size(); ++size) {
    Settings read;
    std::string folder = "kept";
    EXPECT_FALSE(readUserFile(ByteView(whole).first(size), read, folder));
    EXPECT_EQ(read.user.writeLog, size >= 74 ? 9 : 0);
    EXPECT_EQ(int32_t{read.screen.left}, size >= 90 ? 55 : -1);
    EXPECT_EQ(read.game.option5, size >= 109 ? 9 : 1);
    EXPECT_EQ(folder, "kept");
  }

  GameTexts texts;
  EXPECT_TRUE(readInfoFile(Bytes{1, 2, 3, 2, 'a', 'b', 0, 0, 0, 0}, texts));  // without its zero byte
  EXPECT_EQ(texts.name, "ab");
}

// As the first release wrote them for a player who had changed nothing.
TEST(SettingsFiles, OlderFilesLeaveNewSettingsAtTheirDefaults) {
  const auto file = [](const char* name) {
    std::ifstream stream(std::string(SETTINGS_FOLDER "/") + name, std::ios::binary);
    return Bytes(std::istreambuf_iterator(stream), {});
  };
  Settings read;
  std::string folder;
  ASSERT_TRUE(readUserFile(file("first_release_user.cfg"), read, folder));
  ASSERT_TRUE(readConfigFile(file("first_release_app_cfg.dat"), read.config));
  EXPECT_TRUE(same(read, Settings()))
      << "a new setting stands at the end of its record: these files hold something else "
         "in its place";
}

}  // namespace
}  // namespace vn
