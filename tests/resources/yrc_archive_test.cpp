/*
 * Packs archives in memory, opens them through the decoder and compares contents, names, records
 * and error codes with what went in. The open helper hands over the record flag and key words
 * before it opens, since the index can't be read without the right keys. Later tests damage the
 * index or the raw bytes and demand an error code instead of a crash or a huge allocation. For the
 * index they use OpenIndex, which must be gone again before the archive is read.
 */
#include "resources/yrc_archive.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>

#include "gamekit/pack.h"
#include "platform/encoding.h"
#include "resources/paths.h"
#include "resources/yrc_format.h"

namespace vn {
namespace {

using gamekit::PackEntry;
using gamekit::PackOptions;

// A file that lies in memory.
class MemoryFile : public HostFile {
 public:
  explicit MemoryFile(Bytes data) : data_(std::move(data)) {}
  uint64_t size() const override { return data_.size(); }
  size_t readAt(uint64_t position, std::span<uint8_t> target) override {
    // A position at or past the end gives 0, which also keeps the subtraction from wrapping. A
    // read across the end is cut short: 8 bytes wanted at 6 in a file of 10 give 4.
    const size_t count = position < data_.size() ? std::min<size_t>(target.size(), data_.size() - position) : 0;
    if (count) std::copy_n(data_.begin() + static_cast<ptrdiff_t>(position), count, target.begin());
    return count;
  }
  size_t writeAt(uint64_t, std::span<const uint8_t>) override { return 0; }
  bool resize(uint64_t) override { return false; }
  bool flush() override { return false; }

 private:
  Bytes data_;
};

// When opening fails, archive is empty and error holds the reason.
struct Opened {
  std::unique_ptr<ArchiveReader> archive;
  int error = 0;
};

// With `options` the decoder gets the key words; `records` keeps names and records of all entries.
Opened open(Bytes data, const PackOptions& options = {}, bool records = false,
            const char* name = "C:\\GAME\\TEST.YRC") {
  static ScriptWorld world;
  YrcDecoderObject decoder;
  // Script arguments are signed, so a key word above 0x7FFFFFFF travels as a negative number with
  // the same bits.
  const auto key = [](uint32_t word) { return static_cast<int32_t>(word); };
  EXPECT_EQ(decoder.SetArchiveOptionArgs({world, {0, records}}), 0);
  EXPECT_EQ(decoder.SetArchiveOptionArgs({world, {1, key(options.key1), key(options.key2)}}), 0);
  // Option 2 is answered with 5, and the settings made before it must still hold for the opening
  // below.
  EXPECT_EQ(decoder.SetArchiveOptionArgs({world, {2}}), 5);
  Opened result;
  result.archive = decoder.OpenArchive(name, std::make_shared<MemoryFile>(std::move(data)), result.error);
  return result;
}

// Entries of all the sizes at which the format changes; some can be packed.
std::vector<PackEntry> manyEntries() {
  // The fixed seed gives the same bytes in each run, so a failure can be repeated.
  std::mt19937 random(1);
  std::vector<PackEntry> entries;
  // Odd sizes are filled with random bytes, which hardly pack. Even sizes get runs of up to 50
  // equal bytes, because data.size() / 50 grows by one after each 50, so 1000 bytes pack well.
  for (const size_t size : {1, 3, 4, 7, 255, 256, 257, 300, 1000, 5000}) {
    Bytes data{'Y', 'N'};
    while (data.size() < size) data.push_back(static_cast<uint8_t>(size % 2 ? random() : data.size() / 50));
    // This matters for size 1 alone: the two starting letters are already too long and are cut to
    // "Y".
    data.resize(size);
    // In Shift-JIS both 表 and ソ end in the byte 0x5C, the code of a backslash, so a reader that
    // splits paths byte by byte would cut these names in the wrong place.
    entries.push_back({sjis("表示\\ソース" + std::to_string(size) + ".Txt"), data});
  }
  return entries;
}

// Six bits give 64 combinations, with names and compression inverted so that variant 0 has both.
// Variant 5, for example, has no names but is scrambled and packed. The keys are the number times
// an odd constant, so they differ between variants and are 0 for the first.
std::vector<PackOptions> allVariants() {
  std::vector<PackOptions> variants;
  for (int bits = 0; bits < 64; ++bits)
    variants.push_back({.names = (bits & 1) == 0,
                        .units = (bits & 2) != 0,
                        .scramble = (bits & 4) != 0,
                        .firstWords = (bits & 8) != 0,
                        .compress = (bits & 16) == 0,
                        .shareStart = (bits & 32) != 0,
                        .key1 = bits * 0x9E3779B9u,
                        .key2 = bits * 0x7F4A7C15u});
  return variants;
}

TEST(YrcArchive, ReadsEveryVariant) {
  const std::vector<PackEntry> entries = manyEntries();
  for (const PackOptions& options : allVariants()) {
    // Packed as "test.yrc" but opened as "C:\GAME\TEST.YRC": neither the folder nor the letter
    // case may change the keys that come from the name.
    const Opened opened = open(gamekit::packArchive("test.yrc", entries, options), options);
    ASSERT_EQ(opened.error, 0);
    const ArchiveReader& archive = *opened.archive;
    ASSERT_EQ(archive.GetEntryCount(), entries.size());
    for (uint32_t i = 0; i < entries.size(); ++i) {
      const auto& [name, data, path] = entries[i];
      MemoryBlock block;
      EXPECT_EQ(archive.ReadEntryByIndex(i, heapBlocks(), block), 0);
      EXPECT_TRUE(std::ranges::equal(block.bytes(), data)) << toUtf8(name);
      EXPECT_EQ(archive.HasName(name), options.names);
      // Without stored names, asking by name gives 3, the same code as an index past the last
      // entry.
      EXPECT_EQ(archive.ReadEntryByName(name, heapBlocks(), block), options.names ? 0 : 3);

      // A stream, read in pieces that cross the end of its put-together start.
      int error;
      const auto stream = archive.OpenEntryStreamByIndex(i, &error);
      // Packed entries can't be streamed, so a missing stream is accepted with -3, and just in
      // variants that compress.
      if (!stream) {
        EXPECT_EQ(error, -3);
        EXPECT_TRUE(options.compress);
        continue;
      }
      Bytes read(data.size());
      // The step adds the size that the body has just set. An entry of 257 bytes is read as 100,
      // 100 and 57.
      for (uint32_t at = 0, size; at < data.size(); at += size) {
        size = std::min<uint32_t>(100, static_cast<uint32_t>(data.size()) - at);
        stream->SeekSet(at);
        EXPECT_EQ(stream->Read(&read[at], size), size);
      }
      EXPECT_EQ(read, data) << toUtf8(name);
    }
    MemoryBlock block;
    EXPECT_EQ(archive.ReadEntryByIndex(static_cast<uint32_t>(entries.size()), heapBlocks(), block), 3);
    // The folder part of a stored name is not a name itself.
    EXPECT_FALSE(archive.HasName(sjis("表示")));
  }
}

TEST(YrcArchive, KeepsRecordsWhenAsked) {
  const std::vector<PackEntry> entries = manyEntries();
  PackOptions options{.scramble = true};
  // Packed without an extension, yet it opens as TEST.YRC, so the extension does not enter the
  // keys either.
  const Opened named = open(gamekit::packArchive("TEST", entries, options), options, true);
  ASSERT_TRUE(named.archive);
  ASSERT_EQ(named.archive->GetEntryList().size(), entries.size());
  // Packed with .Txt, asked for with .TXT and kept as .txt: the search ignores case and the record
  // has small letters.
  const ArchiveEntry* entry = named.archive->FindEntryInfo(sjis("表示\\ソース1000.TXT"));
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->name, sjis("表示\\ソース1000.txt"));
  // Entries keep the order in which they were packed, and 1000 is the ninth size in the list.
  EXPECT_EQ(entry->info.index, 8u);
  EXPECT_EQ(entry->info.fullSize, 1000u);
  EXPECT_LT(entry->info.storedSize, 1000u);
  EXPECT_TRUE(entry->info.packed);
  EXPECT_EQ(entry->info.scrambled, 1);
  EXPECT_EQ(named.archive->GetEntryInfo(10), nullptr);

  options.names = false;
  const Opened numbered = open(gamekit::packArchive("TEST", entries, options), options, true);
  ASSERT_TRUE(numbered.archive);
  // Entries without names get their six-digit number as a name, which can be searched for like a
  // real one.
  EXPECT_EQ(numbered.archive->GetEntryInfo(7)->name, "000007.DAT");
  EXPECT_EQ(numbered.archive->FindEntryInfo("000007.dat"), numbered.archive->GetEntryInfo(7));
}

TEST(YrcArchive, OpensOnlyWithItsNameAndKeys) {
  const PackOptions options{.key1 = 1, .key2 = 2};
  const Bytes archive = gamekit::packArchive("test.yrc", manyEntries(), options);
  EXPECT_TRUE(open(archive, options).archive);
  EXPECT_FALSE(open(archive, options, false, "C:\\GAME\\OTHER.YRC").archive);
  // One wrong bit in one key word is enough for a refusal.
  EXPECT_FALSE(open(archive, {.key1 = 1, .key2 = 3}).archive);
}

// Games that are out there must stay readable, whatever happens to reader and packer.
TEST(YrcArchive, ReadsAnArchiveOfOldTimes) {
  // Fixed bytes instead of a fresh packing: if packer and reader changed in the same way, the
  // round trips above would still pass and this test would not.
  const std::string_view hex =
      "595243318d86f96db386f9633e4f6b8fd6307f2e7768985dc81f8a350df3c63ecc1f8a56f3c7630d176b997bf963b18e620df3cf"
      "63b186f888fcb158fe307f2cebfcb1582d80079c5929395c2082296ebf058b295c20826ebf058b1f02d97a11a6f13b7a1f02d9c3"
      "1ea492f13b11a6fcfcfc";
  Bytes archive;
  for (size_t at = 0; at < hex.size(); at += 2)
    archive.push_back(static_cast<uint8_t>(std::stoi(std::string(hex.substr(at, 2)), nullptr, 16)));
  // The file name belongs to these bytes as much as the two key words do, since the keys are mixed
  // from all three.
  const Opened opened = open(archive, {.key1 = 0x12345678, .key2 = 0x9ABCDEF0}, false, "C:\\GAME\\OLD.YRC");
  ASSERT_TRUE(opened.archive);
  MemoryBlock block;
  EXPECT_EQ(opened.archive->ReadEntryByName("A", heapBlocks(), block), 0);
  EXPECT_EQ(block.text(), "YNS\1\2\3\4\5");
  EXPECT_EQ(opened.archive->ReadEntryByName("b\\c", heapBlocks(), block), 0);
  EXPECT_EQ(block.text(), std::string(40, 'Y'));
}

// Damage

// Refuses what no sound archive of this size could ask for.
class WatchfulHeap : public BlockAllocator {
 public:
  // An archive of 1000 bytes may ask for blocks of up to 10000. A damaged size field that asks for
  // gigabytes fails the test here.
  explicit WatchfulHeap(size_t archive) : most_(9 * archive + 1000) {}
  uint8_t* allocate(uint32_t size) override {
    EXPECT_LE(size, most_);
    // Null stands for memory that could not be had, so the reader has to cope with that as well.
    return size <= most_ ? heapBlocks().allocate(size) : nullptr;
  }
  void release(uint8_t* data) override { heapBlocks().release(data); }

 private:
  size_t most_;
};

// Does everything that can be done with an archive; damaged or not, it must end in a code.
void useAll(const Bytes& data, const PackOptions& options) {
  const Opened opened = open(data, options, true);
  if (!opened.archive) {
    EXPECT_NE(opened.error, 0);
    return;
  }
  const ArchiveReader& archive = *opened.archive;
  WatchfulHeap heap(data.size());
  archive.HasName(sjis("表示\\ソース1000.txt"));
  ASSERT_EQ(archive.GetEntryList().size(), archive.GetEntryCount());
  // A damaged count can be enormous, so 100 entries are enough for one round.
  for (uint32_t i = 0; i < std::min(archive.GetEntryCount(), 100u); ++i) {
    ASSERT_LE(archive.GetEntryInfo(i)->name.size(), kMaxPath + 1);
    MemoryBlock block;
    const int code = archive.ReadEntryByIndex(i, heap, block);
    // A block is filled exactly when the code is 0; a failed read may not leave half an entry
    // behind.
    EXPECT_EQ(code == 0, static_cast<bool>(block));
    if (const auto stream = archive.OpenEntryStreamByIndex(i)) {
      uint8_t buffer[1000];
      // The number of bytes read is not checked. What counts is that reading stays within the
      // buffer and the archive.
      stream->Read(buffer, sizeof buffer);
      stream->SeekEnd(10);
      stream->Read(buffer, sizeof buffer);
    }
  }
}

// The index with its scrambling taken off, so that damage makes numbers that mean something.
struct OpenIndex {
  OpenIndex(Bytes& archive, const PackOptions& options)
      : archive(archive), key(yrcKeys("TEST", options.key1, options.key2).index) {
    // The word after the four-letter mark is mixed with the key. Its low 24 bits give the length
    // of the index, in bytes or, with units, as the end of the index counted from the start of the
    // file, which is why the 8 bytes of the header come off.
    uint32_t info;
    std::memcpy(&info, &archive[4], 4);
    info ^= key;
    length = options.units ? (info & 0xFFFFFF) * kYrcUnit - 8 : info & 0xFFFFFF;
    scrambleIndex(bytes(), key);
  }
  // The same call puts the scrambling back, so it relies on scrambleIndex being its own inverse.
  // The reader can't make sense of the index until this has run.
  ~OpenIndex() { scrambleIndex(bytes(), key); }
  std::span<uint8_t> bytes() { return std::span(archive).subspan(8, length); }

  // Refers to the caller's bytes, which must neither move nor shrink while this object lives.
  Bytes& archive;
  uint32_t key, length;
};

TEST(YrcArchive, ReportsWhatIsWrong) {
  // One packed entry without a name: its record begins at 5 with the scramble flag, then come position, S and U.
  const PackOptions options{.names = false};
  const Bytes sound = gamekit::packArchive("TEST", {{"a", Bytes(1000, 'a')}}, options);
  // Four bytes of the index are replaced at an offset. A count that doesn't fit the index is
  // refused with 1, and a position or stored size that leaves the file with 7. A wrong unpacked
  // size, such as 1100 for an entry of 1000, shows only when the entry is read, with 12.
  const struct {
    size_t at;
    uint32_t value;
    // Where opening fails nothing is read, so reading is 0 there too.
    int opening, reading;
  } cases[] = {
      {0, 1, 0, 0},  // as it was
      {0, 2, 1, 0},           {0, 0xFFFFFFFF, 1, 0}, {4, 0xFFFFFFFF, 1, 0},   {6, 0xFFFFFF00, 7, 0},
      {10, 0xFFFFFFFF, 7, 0}, {10, 0, 0, 2},         {14, 0xFFFFFFFF, 0, 12}, {14, 1100, 0, 12},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.at << " " << c.value);
    Bytes archive = sound;
    // The temporary lives to the end of this statement, so the index is scrambled again before the
    // archive is opened.
    std::memcpy(&OpenIndex(archive, options).bytes()[c.at], &c.value, 4);
    const Opened opened = open(archive);
    EXPECT_EQ(opened.error, c.opening);
    MemoryBlock block;
    EXPECT_EQ(opened.archive ? opened.archive->ReadEntryByIndex(0, heapBlocks(), block) : 0, c.reading);
  }
  // Also one whose last byte is missing.
  for (const size_t size : {size_t{0}, size_t{7}, size_t{8}, size_t{20}, sound.size() - 1})
    EXPECT_EQ(open({sound.begin(), sound.begin() + size}).error, 7) << size;
}

// A tree whose branches all meet again leads to its one name on 2^100 ways.
TEST(YrcArchive, DoesNotFollowEveryWayThroughTheNames) {
  // A node is a count followed by a letter and a distance for each branch, 7 bytes here. Distances
  // count from behind their own field: 'a' ends at byte 4 and skips 3, 'b' ends at 7 and skips 0,
  // so both reach the next node.
  ByteWriter trie;
  for (int i = 0; i < 100; ++i) {
    trie.u8(2);
    trie.u8('a');
    trie.u16(3);
    trie.u8('b');
    trie.u16(0);
  }
  // The last node has the letter 0 as its one branch, which ends the name after 100 letters.
  trie.u8(1);
  trie.u8(0);
  trie.u16(0);
  ByteWriter index;
  index.u32(1);
  index.u8(0);
  index.u8(0);
  index.u32(static_cast<uint32_t>(trie.position()));
  index.bytes(trie.data());
  index.bytes(Bytes(9));
  Bytes scrambled = index.take();
  const uint32_t key = yrcKeys("TEST", 0, 0).index;
  scrambleIndex(scrambled, key);
  ByteWriter archive;
  archive.text("YRC1");
  // Length in the low 24 bits and flags in the top byte, mixed with the key, just as OpenIndex
  // takes them apart.
  archive.u32((static_cast<uint32_t>(scrambled.size()) | kYrcNames << 24) ^ key);
  archive.bytes(scrambled);
  // Asking for records makes the reader collect the names. If it walked each way instead of
  // stopping at the first name for the entry, this call would not return.
  const Opened opened = open(archive.take(), {}, true);
  ASSERT_TRUE(opened.archive);
  EXPECT_EQ(opened.archive->GetEntryInfo(0)->name.size(), 100u);
}

// Random damage to sound archives. STAGERUN_DAMAGES=1000000 looks for longer.
TEST(YrcArchive, SurvivesDamage) {
  const char* wish = std::getenv("STAGERUN_DAMAGES");
  // A value that is not a number counts as 0 rounds.
  const int rounds = wish ? std::atoi(wish) : 3000;
  const std::vector<PackEntry> entries = manyEntries();
  std::vector<std::pair<PackOptions, Bytes>> sound;
  for (const PackOptions& options : allVariants())
    sound.emplace_back(options, gamekit::packArchive("TEST", entries, options));
  for (int round = 0; round < rounds && !testing::Test::HasFailure(); ++round) {
    SCOPED_TRACE(round);
    // The round is the seed, so a round named in a failure message can be repeated by itself.
    std::mt19937 random(static_cast<uint32_t>(round));
    // The pair is copied, which keeps the archives in the list sound for later rounds.
    auto [options, archive] = sound[random() % sound.size()];
    {
      // The inner block ends the life of this object before the raw bytes are flipped or cut
      // below; its destructor still needs the index at full length.
      OpenIndex index(archive, options);
      const std::span<uint8_t> bytes = index.bytes();
      for (uint32_t i = random() % 4; i > 0; --i) {
        const uint32_t interesting[] = {
            0, 1, 0x7FFFFFFF, 0xFFFFFFFF, static_cast<uint32_t>(archive.size()), static_cast<uint32_t>(random())};
        // Up to 4 bytes are written from here, so the place stays at least 4 before the end of the
        // index.
        const size_t at = random() % std::min<size_t>(bytes.size() - 4, 700);
        std::memcpy(&bytes[at], &interesting[random() % 6], 1 + random() % 4);
      }
    }
    // Flips single bits anywhere in the file, the header included.
    for (uint32_t i = random() % 4; i > 0; --i) archive[random() % archive.size()] ^= 1 << random() % 8;
    if (random() % 4 == 0) archive.resize(random() % archive.size());
    useAll(archive, options);
  }
}

}  // namespace
}  // namespace vn
