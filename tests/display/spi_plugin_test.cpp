/*
 * Copies small plug-in libraries into a game folder, loads them and lets them answer for pictures
 * and archives. The helpers picture and archive build files that hold the plug-in's answers word
 * for word, so a damaged answer is made by writing a damaged file. Pictures then go through
 * LoadImage to a surface, archives through MountArchive to a reader. A library must be plugged in
 * before its files can be opened.
 */
#include "display/images/spi_plugin_host.h"

#include <gtest/gtest.h>

#include "display/images/dib_surface.h"
#include "resources/game_folder.h"
#include "resources/spi_archive.h"
#include "resources/spi_plugin.h"

namespace vn {
namespace {

struct Host : GameFolder {
  Host() {
    images.RegisterBuiltIns();
    std::filesystem::create_directories(folder.path() + "/game/plugin");
  }
  int plug(const char* library) {
    // Overwriting lets a test plug in one library after another. The name is then given in
    // capitals and with a backslash, so the lookup must ignore case.
    std::filesystem::copy_file(library, folder.path() + "/game/plugin/test.spi",
                               std::filesystem::copy_options::overwrite_existing);
    return plugins.LoadPlugin("plugin\\TEST.SPI");
  }
  // images takes files and plugins takes both, so the order of these members matters: plugins is
  // built last and destroyed first.
  YgpPluginHost images{files};
  SpiPluginHost plugins{files, images};
};

TEST(SpiPlugins, AreTakenByWhatTheySayTheyAre) {
  Host game;
  EXPECT_EQ(game.plugins.LoadPlugin("plugin\\none.spi"), 2);
  EXPECT_EQ(game.plug(SPI_00XX), 4);
  EXPECT_EQ(game.plug(SPI_00IN), 0);
  EXPECT_NE(game.images.FindByExtension("a.pi"), nullptr);
  EXPECT_NE(game.images.FindByExtension("A.PIC"), nullptr);
  EXPECT_EQ(game.images.FindByExtension("A"), nullptr);
  EXPECT_EQ(game.images.GetObjectByType(kSpiLoader), game.images.FindByExtension("a.pi"));
  game.images.UnloadType(kSpiLoader);
  EXPECT_EQ(game.images.FindByExtension("a.pi"), nullptr);
  game.make("plugin/OTHER.SPI", "MZ: a library of another system");
  EXPECT_EQ(game.plugins.ScanFolder("plugin"), 1);
}

// infoSize cuts the 48 bytes of header and two colours: 40 keeps the header alone, 20 not even
// that. It must not exceed 48.
std::string picture(DibHeader header, size_t infoSize, std::string_view rows) {
  ByteWriter file;
  file.text("PI");
  file.u16(static_cast<uint16_t>(infoSize));
  ByteWriter info;
  info.write(header);
  info.u32(0x00102030);
  info.u32(0x00405060);
  file.bytes(ByteView(info.data()).first(infoSize));
  file.text(rows);
  return std::string(asText(file.data()));
}

TEST(SpiPlugins, ReadPicturesAndAreNotTrusted) {
  Host game;
  ASSERT_EQ(game.plug(SPI_00IN), 0);
  DibHeader header;
  header.width = 2;
  header.height = 2;
  header.bitCount = 24;
  DibSurface surface;
  game.make("A.PI", picture(header, 40, "abcdef__ghijkl__"));
  // The plug-in looks at byte 2047 and wants a zero there, though the file has 60 bytes, so the
  // host must pad what it shows.
  game.make("noname", game.textOf("A.PI"));  // and shorter than what plug-ins look at
  for (const char* name : {"A.PI", "noname"}) {
    ASSERT_EQ(surface.LoadImage(game.images, name, 0), 0) << name;
    // Rows are stored from the bottom up and colours as blue, green, red: the second row begins
    // with "ghi", 0x67 0x68 0x69.
    EXPECT_EQ(surface.GetPixel(0, 0), 0x00696867u);
    EXPECT_EQ(surface.GetPixel(1, 1), 0x00666564u);
  }
  header.bitCount = 1;
  game.make("B.PI", picture(header, 48, std::string("\x40___\x80___")));
  ASSERT_EQ(surface.LoadImage(game.images, "B.PI", 0), 0);
  EXPECT_EQ(surface.GetPixel(0, 0), 0x00405060u);
  EXPECT_EQ(surface.GetPixel(0, 1), 0x00102030u);

  const auto refused = [&](const std::string& file) {
    game.make("C.PI", file);
    EXPECT_EQ(surface.LoadImage(game.images, "C.PI", 0), 1);
  };
  refused(picture(header, 40, "\x40___\x80___"));  // no colours
  header.bitCount = 24;
  refused(picture(header, 20, "abcdef__ghijkl__"));
  // 20000 rows of 8 bytes would need 160000 bytes, but 16 are there.
  header.height = 20000;
  refused(picture(header, 40, "abcdef__ghijkl__"));
  header.width = header.height = INT32_MAX;
  refused(picture(header, 40, "abcdef__ghijkl__"));
}

struct File {
  std::string path, name, text;
  uint32_t size;  // as the list has it
};

// `end`: whether the list has its last record.
std::string archive(const std::vector<File>& files, bool end = true) {
  const size_t listSize = (files.size() + end) * sizeof(SpiFileInfo);
  ByteWriter list, data;
  for (const File& file : files) {
    SpiFileInfo info{};
    info.method[0] = '0';
    // Points to the u32 before a file's text, behind the 4 bytes of mark and size, the list and
    // the files so far; after "one" the next lies 7 bytes further on.
    info.position = static_cast<uint32_t>(4 + listSize + data.data().size());
    info.fullSize = file.size;
    // copy writes no closing zero; a shorter name has one because info starts out zeroed.
    file.path.copy(info.path, sizeof info.path);
    file.name.copy(info.name, sizeof info.name);
    if (file.text == "throw") info.position = 99;
    list.write(info);
    data.u32(static_cast<uint32_t>(file.text.size()));
    data.text(file.text);
  }
  if (end) list.write(SpiFileInfo{});
  ByteWriter whole;
  whole.text("AM");
  whole.u16(static_cast<uint16_t>(listSize));
  whole.bytes(list.data());
  whole.bytes(data.data());
  return std::string(asText(whole.data()));
}

TEST(SpiPlugins, ReadArchives) {
  Host game;
  ASSERT_EQ(game.plug(SPI_00AM), 0);
  game.make("pack.pi",
            archive({{"Data/", "A.TXT", "one", 3}, {"", "\x82\x60\x87\x54", "two", 3}, {"", "EMPTY", "", 0}}));
  std::shared_ptr<ArchiveReader> reader;
  ASSERT_EQ(game.files.MountArchive("pack.pi", 1, {}, &reader), 0);
  EXPECT_EQ(game.load("data\\a.txt"), "one");
  EXPECT_EQ(game.load("\x82\x81\xFA\x4A"), "two");  // the other case, the other code of one numeral
  EXPECT_EQ(game.load("\x82\x81\xFA\x40"), "two");
  EXPECT_EQ(reader->GetEntryCount(), 3u);
  EXPECT_EQ(reader->GetEntryInfo(0)->name, "Data\\A.TXT");
  EXPECT_EQ(reader->GetEntryInfo(3), nullptr);
  int error = 0;
  // The entry exists but comes out of the plug-in as a block, so it cannot be streamed; OpenStream
  // below gets it by way of memory.
  EXPECT_EQ(reader->OpenEntryStreamByName("DATA\\A.TXT", &error), nullptr);
  EXPECT_EQ(error, kYadNotStreamable);
  EXPECT_EQ(reader->OpenEntryStreamByName("none", &error), nullptr);
  EXPECT_EQ(error, kYadNotFound);
  EXPECT_NE(game.files.OpenStream("data\\a.txt", PackedEntries::kIntoMemory), nullptr);
  MemoryBlock block;
  EXPECT_EQ(reader->ReadEntryByName("empty", heapBlocks(), block), kYadEmpty);

  ScriptWorld world;
  EXPECT_EQ(game.files.GetYadAssistFunc2(kSpiArchiveType)({world, {0, 1}}), 0);
  EXPECT_EQ(game.files.GetYadAssistFunc2(kSpiArchiveType)({world, {1, 1}}), 5);
  game.files.UnloadYadPlugin(kSpiArchiveType);
  // A mounted archive must go on reading after its type is unloaded.
  EXPECT_EQ(game.load("data\\a.txt"), "one");
}

TEST(SpiPlugins, ReadOfDamagedArchivesWhatIsThere) {
  Host game;
  ASSERT_EQ(game.plug(SPI_00AM), 0);
  const auto mount = [&](const std::string& text) {
    game.make("bad.pi", text);
    return game.files.MountArchive("bad.pi", 1, {});
  };
  EXPECT_EQ(mount("something else"), kYadBadFormat);
  EXPECT_EQ(mount(archive({})), kYadEmpty);
  EXPECT_EQ(mount(archive({{"", "a", "", 0}, {"", "A", "", 0}})), kYadSameName);
  const std::string longName(200, 'x');  // without a zero behind it
  // The entries have a name that fills its field, a size of 4000000 for 3 bytes, and a position at
  // which the plug-in throws. Mounting still succeeds; the last two fail when they are read, and
  // the exception arrives as a code.
  EXPECT_EQ(mount(archive({{"", longName, "one", 3}, {"", "long", "one", 4000000}, {"", "bad", "throw", 3}}, false)),
            0);
  MemoryBlock block;
  const auto reader = game.files.GetArchiveReader(1, -1);
  ASSERT_EQ(reader->GetEntryCount(), 3u);
  EXPECT_EQ(reader->ReadEntryByIndex(0, heapBlocks(), block), 0);
  EXPECT_EQ(block.text(), "one");
  EXPECT_EQ(reader->ReadEntryByName("LONG", heapBlocks(), block), kYadReadFailed);
  EXPECT_EQ(reader->ReadEntryByName("BAD", heapBlocks(), block), kYadBadFormat);
}

}  // namespace
}  // namespace vn
