/*
 * Tests a list of past texts, choices and layers that keeps a limited number of entries, and the
 * byte stream in which it is saved. Entries are found by position, which shifts as old ones drop
 * out, or by a serial number, which stays with its entry. The sample list, with one entry of each
 * kind, serves both the round trip and the damage test, which compare lists by the streams they
 * write.
 */
#include "scenario/nvs/backlog_list.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/encoding.h"

namespace vn {
namespace {

BacklogList::TextBlock page(const std::string& text) { return {.speaker = {}, .voice = {}, .text = text}; }

// For lists of texts alone: std::get throws on an entry of another kind.
std::string textsOf(const BacklogList& list) {
  std::string texts;
  for (int32_t i = 0; i < list.size(); ++i) texts += std::get<BacklogList::TextBlock>(list.GetEntry(i)->data).text;
  return texts;
}

TEST(Backlog, KeepsTheNewest) {
  BacklogList list;
  // A new list has no capacity, so adding fails and takes no serial number.
  EXPECT_FALSE(list.Add(page("nobody keeps this")));
  list.SetCapacity(3);
  for (const char* text : {"a", "b", "c", "d", "e"}) EXPECT_TRUE(list.Add(page(text)));
  EXPECT_EQ(textsOf(list), "cde");
  // Serials go on counting while entries drop out: a and b had 0 and 1, so the c now at the front
  // has 2.
  EXPECT_EQ(list.GetEntry(0)->serial, 2u);
  EXPECT_EQ(list.GetEntry(3), nullptr);
  EXPECT_EQ(list.GetEntry(-1), nullptr);
  list.SetCapacity(2);
  EXPECT_EQ(textsOf(list), "de");
  // More room does not bring back what was dropped.
  list.SetCapacity(4);
  list.Add(page("f"));
  EXPECT_EQ(textsOf(list), "def");
  list.SetCapacity(0);
  EXPECT_EQ(list.size(), 0);
}

TEST(Backlog, AnAnswerFindsItsChoicesAsLongAsTheyAreKept) {
  BacklogList list;
  list.SetCapacity(2);
  const uint32_t serial = *list.Add(BacklogList::ChoiceBlock{.items = {{"left"}, {"right", false}}});
  list.Add(page("a"));
  EXPECT_TRUE(list.SetChosen(serial, 1));
  EXPECT_EQ(std::get<BacklogList::ChoiceBlock>(list.GetEntry(0)->data).chosen, 1);
  EXPECT_FALSE(list.SetChosen(serial + 1, 1));  // a text
  // With room for two, this third entry pushes the choices out and their serial leads nowhere.
  list.Add(page("b"));
  EXPECT_FALSE(list.SetChosen(serial, 0));
}

// One of each kind, with names that don't fit.
BacklogList sample() {
  // 200 characters of two bytes make 400, more than the stream keeps of a name.
  std::string name;
  for (int i = 0; i < 200; ++i) name += sjis("あ");
  BacklogList list;
  list.SetCapacity(10);
  // The zero byte inside the text shows whether it is saved by its length or wrongly ends there.
  list.Add(BacklogList::TextBlock{
      .speaker = sjis("山田"), .voice = "YMD_0001", .text = std::string("a\0[b", 4), .group = 7});
  list.Add(BacklogList::ChoiceBlock{.items = {{name}, {"right", false}}, .chosen = 1});
  list.Add(
      BacklogList::LayerBlock{.name = "BG01", .look = {.color = 1}, .records = {{name, {.opacity = 4}}, {"", {}}}});
  return list;
}

Bytes streamOf(const BacklogList& list) {
  ByteWriter stream;
  list.WriteStream(stream);
  return stream.take();
}

TEST(Backlog, SavesAndComesBack) {
  const Bytes stream = streamOf(sample());
  // 11 bytes and the names of a text; 8 and a length, a flag and an end for each choice; 46 and 37 for each record.
  constexpr size_t kLongest = 252;  // of two-byte characters in 253 bytes
  // Every entry has one byte more in front, and the first 4 bytes are there for an empty list too.
  // The second record has an empty name and takes just its 37, without an end. The sum is 685.
  const size_t size = 4 + 1 + 11 + 5 + 9 + 4 + 1 + 8 + (kLongest + 3) + (5 + 3) + 1 + 46 + 5 + (37 + kLongest + 1) + 37;
  EXPECT_EQ(stream.size(), size);

  BacklogList list;
  list.SetCapacity(10);
  list.Add(page("old"));
  ByteReader reader(stream);
  ASSERT_TRUE(list.ReadStream(reader, true));
  EXPECT_TRUE(reader.atEnd());
  EXPECT_EQ(streamOf(list), stream);
  const auto& text = std::get<BacklogList::TextBlock>(list.GetEntry(0)->data);
  EXPECT_EQ(toUtf8(text.speaker) + text.voice, "山田YMD_0001");
  EXPECT_EQ(text.text, std::string("a\0[b", 4));
  // The old entry had serial 0, so numbering starts anew with what is read.
  EXPECT_EQ(list.GetEntry(2)->serial, 2u);

  ByteReader again(stream);
  // With false the stream is read to its end, so that whatever follows can be read, but nothing is
  // kept.
  ASSERT_TRUE(list.ReadStream(again, false));
  EXPECT_TRUE(again.atEnd());
  EXPECT_EQ(list.size(), 0);
  EXPECT_EQ(streamOf(list), Bytes(4));
}

TEST(Backlog, DamagedStreamsChangeNothing) {
  const Bytes good = streamOf(sample());
  std::mt19937 dice(3);
  BacklogList list = sample();
  for (size_t length = 0; length < good.size(); ++length) {
    ByteReader reader(ByteView(good).first(length));
    // Every shorter piece of the stream must be refused, and the list keeps its entries through
    // all these failures.
    EXPECT_FALSE(list.ReadStream(reader, true)) << length;
  }
  EXPECT_EQ(streamOf(list), good);
  for (int round = 0; round < 3000; ++round) {
    Bytes bytes = good;
    for (int i = 0; i < 3; ++i) bytes[dice() % bytes.size()] = static_cast<uint8_t>(dice());
    ByteReader reader(bytes);
    // Random bytes may still form a valid stream. It need not be refused, but what the list then
    // writes must be readable again.
    if (!list.ReadStream(reader, true)) continue;
    const Bytes stream = streamOf(list);
    ByteReader written(stream);
    EXPECT_TRUE(BacklogList().ReadStream(written, false)) << round;
  }
}

}  // namespace
}  // namespace vn
