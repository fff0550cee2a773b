/*
 * Loads a real decoder library into a file system over a game folder and follows it from refused
 * paths through the folder scan to its functions and an archive it reads. The scan has to find
 * exactly one library, so the stray link is removed before it, and the later checks rest on that
 * one being loaded.
 */
#include "resources/plugin_registry.h"

#include <gtest/gtest.h>

#include "resources/game_folder.h"

namespace vn {
namespace {

TEST(PluginRegistry, UsesTheLibrariesOfAFolder) {
  GameFolder game;
  FileSystem& files = game.files;
  game.make("plugin/broken.yad", "MZ: a library of another system");
  game.make("plugin/readme.txt");
  std::filesystem::copy_file(DECODER_PLUGIN, game.folder.path() + "/game/plugin/Text.YAD");
  EXPECT_EQ(files.LoadYadPlugin(std::string(300, 'x')), 1);
  EXPECT_EQ(files.LoadYadPlugin("plugin\\none.yad"), 2);
  std::filesystem::copy_file(DECODER_PLUGIN, game.folder.path() + "/game/stray.yad");
  EXPECT_EQ(files.LoadYadPlugin("plugin\\..\\stray.yad"), 1);  // scripts may not fetch code from anywhere
  // The path itself stays inside plugin, so the refusal depends on where the link leads.
  std::filesystem::create_symlink("../stray.yad", game.folder.path() + "/game/plugin/link.yad");
  EXPECT_EQ(files.LoadYadPlugin("plugin\\link.yad"), 1);
  std::filesystem::remove(game.folder.path() + "/game/plugin/link.yad");
  game.make("disc/plugin/readme.txt");
  std::filesystem::copy_file(DECODER_PLUGIN, game.folder.path() + "/game/disc/plugin/stray.yad");
  files.paths().SetBaseDirectory("disc");
  EXPECT_EQ(files.LoadYadPlugin("plugin\\stray.yad"), 1) << "another base directory has no plug-ins";
  files.paths().SetBaseDirectory("C:\\GAME");
  // Text.YAD is counted in spite of its capitals, and broken.yad, which has the extension but no
  // loadable content, is not.
  EXPECT_EQ(files.ScanYadFolder("PLUGIN"), 1);
  EXPECT_EQ(files.ScanYadFolder("none"), 0);

  ScriptWorld world;
  ASSERT_TRUE(files.GetYadAssistFunc2(77));
  EXPECT_EQ(files.GetYadAssistFunc2(77)({world, {3, 4}}), 7);
  EXPECT_FALSE(files.GetYadAssistFunc2(78));
  ASSERT_TRUE(files.GetYadAssistFunc2(1));  // the engine's own
  EXPECT_EQ(files.GetYadAssistFunc2(1)({world, {9}}), 5);

  game.make("words.lst", "one two");
  EXPECT_EQ(files.MountArchive("words.lst", 1, {.ownFolder = true}), 0);
  EXPECT_EQ(game.load("words\\text"), "one two");
  files.UnloadYadPlugin(77);
  // An archive that is already mounted must stay readable after its decoder is unloaded, though a
  // new .lst file finds no decoder any more.
  EXPECT_EQ(game.load("words\\text"), "one two");
  EXPECT_EQ(files.FindYadDecoderByExtension("a.lst"), nullptr);
  EXPECT_NE(files.FindYadDecoderByExtension("C:\\GAME\\a.yrc"), nullptr);
}

}  // namespace
}  // namespace vn
