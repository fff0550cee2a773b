/*
 * Checks the basic parts one by one: Shift-JIS text, byte streams, packing, random numbers,
 * fixed-point cosines, bit arrays, name lookup, weak pointers and rectangles. Each test stands
 * alone and sets up its own objects; they share just the two-byte sample characters and the data
 * made by sample(). Expected values are written out, or come from a second way to the same result,
 * such as unpacking or the standard generator. Several tests also cut or damage their input, where
 * a reader has to report failure and stay inside its data.
 */
#include <gtest/gtest.h>

#include <random>

#include "base/bit_array.h"
#include "base/lzss.h"
#include "base/random.h"
#include "base/rect.h"
#include "base/text.h"
#include "base/trie.h"
#include "base/trig.h"
#include "base/weak.h"

namespace vn {
namespace {

// "表" and "ソ" have a backslash as their second byte, "ゼ" an '[' and "＠" none of its own.
const std::string kHyou = "\x95\x5C", kSo = "\x83\x5C";

TEST(Text, StepsByCharacters) {
  // The bytes are A, backslash, 95 5C, backslash, 83 5C. Real backslashes stand at 1 and 4; those
  // at 3 and 6 are second bytes. A cut at 3 would split the character at 2, so that goes as a
  // whole.
  const std::string path = "A\\" + kHyou + "\\" + kSo;
  EXPECT_EQ(findCharacter(path, '\\'), 1u);
  EXPECT_EQ(findLastCharacter(path, '\\'), 4u);
  EXPECT_EQ(findCharacter(kSo, '\\'), std::string::npos);
  EXPECT_EQ(characterAt(path, 2), 0x955C);
  EXPECT_EQ(cutToBytes(path, 3), "A\\");
  EXPECT_EQ(characterLength("\x83", 0), 1u) << "a lead byte at the end";
}

TEST(Text, ChangesCaseWithoutTouchingTrailBytes) {
  // A trail byte may be a Latin letter: 0x8361 is a kana, not an 'a'.
  const std::string kana = "\x83\x61", wideA = "\x82\x60", wideSmallA = "\x82\x81";
  EXPECT_EQ(toUpper("ab" + kana + wideSmallA), "AB" + kana + wideA);
  EXPECT_EQ(toLower("AB" + kana + wideA), "ab" + kana + wideSmallA);
  EXPECT_EQ(compareIgnoringCase("Script" + wideA, "sCRIPT" + wideSmallA), 0);
  EXPECT_LT(compareIgnoringCase("abc", "ABCD"), 0);
  EXPECT_GT(compareIgnoringCase("b", "ABCD"), 0);
  // Goes through the two-byte codes with lead bytes 81 to 84, without the values that cannot be a
  // second byte. Lowering first must not change what raising gives, or equal names could compare
  // as different.
  for (int code = 0x8140; code < 0x8500; ++code) {
    if ((code & 0xFF) < 0x40 || (code & 0xFF) == 0x7F || (code & 0xFF) > 0xFC) continue;
    const std::string text{static_cast<char>(code >> 8), static_cast<char>(code)};
    EXPECT_EQ(toUpper(toLower(text)), toUpper(text)) << std::hex << code;
  }
}

TEST(Bytes, FailsForGoodAtTheEnd) {
  ByteWriter writer;
  writer.u16(0x1234);
  // The four bytes would fill the field and leave no room for the closing zero. Three would split
  // the character, so "ab" remains.
  writer.fixedText("ab" + kHyou, 4);
  writer.zeroText("xyz");
  writer.u8(7);
  ByteReader reader(writer.data());
  EXPECT_EQ(reader.u16(), 0x1234);
  EXPECT_EQ(reader.fixedText(4), "ab");
  EXPECT_EQ(reader.zeroText(), "xyz");
  EXPECT_TRUE(reader.ok());
  // Only one byte is left for a number of four. The failure sticks: even that one byte, a 7, is
  // not given out afterwards.
  EXPECT_EQ(reader.u32(), 0u);
  EXPECT_FALSE(reader.ok());
  EXPECT_EQ(reader.u8(), 0) << "nothing more after a failure";
  ByteReader open(asBytes("abc"));
  EXPECT_EQ(open.zeroText(), "");
  EXPECT_FALSE(open.ok());
}

// Texts in saves: the length must fit the text that really stands there.
TEST(Bytes, ShortTextsAreCutBetweenCharacters) {
  // 253 + 2 = 255 bytes are too long for a short text. The last character goes as a whole, and 253
  // remain.
  const std::string longest(253, 'a');
  ByteWriter writer;
  for (const std::string& text : {longest + kHyou, std::string(), std::string("end")}) writer.shortText(text);
  ByteReader reader(writer.data());
  EXPECT_EQ(reader.shortText(), longest);
  EXPECT_EQ(reader.shortText(), "");
  EXPECT_EQ(reader.shortText(), "end");
  EXPECT_TRUE(reader.ok() && reader.atEnd());
}

// The fixed seed makes failures repeatable. "zero" needs no branch, as the bytes start as zeros.
// "far" repeats itself at a distance of 4078, so it packs well only if the packer looks back that
// far.
Bytes sample(const std::string& kind, size_t size) {
  std::mt19937 random(1);
  Bytes data(size);
  for (size_t i = 0; i < size; ++i) {
    if (kind == "noise") data[i] = static_cast<uint8_t>(random());
    if (kind == "run") data[i] = 9;
    if (kind == "text") data[i] = "the quick brown fox jumps over the lazy dog "[(i * i / 7 + random() % 3) % 44];
    if (kind == "far") data[i] = i < 4078 ? static_cast<uint8_t>(random()) : data[i - 4078];
  }
  return data;
}

TEST(Lzss, GivesBackWhatWasPacked) {
  for (const char* kind : {"zero", "run", "text", "far", "noise"})
    for (size_t size : {0u, 8u, 9u, 18u, 100u, 4095u, 4096u, 5000u, 70000u}) {
      const Bytes data = sample(kind, size);
      const std::optional<Bytes> packed = lzssPack(data);
      // No result means that packing would not save enough, which is accepted just for short or
      // hardly repeating data.
      if (!packed) {
        EXPECT_TRUE(size < 200 || std::string(kind) == "noise" || (std::string(kind) == "far" && size < 5100))
            << kind << size;
        continue;
      }
      EXPECT_LT(packed->size(), size - 8);
      // The filling is not zero, so that a zero which was not written shows.
      Bytes back(size, 0xAA);
      size_t used = 0;
      ASSERT_TRUE(lzssUnpack(*packed, back, &used)) << kind << size;
      EXPECT_EQ(back, data) << kind << size;
      EXPECT_EQ(used, packed->size());
      for (size_t cut : {size_t{0}, packed->size() / 2, packed->size() - 1})
        EXPECT_FALSE(lzssUnpack(ByteView(*packed).first(cut), back)) << kind << size;
    }
}

TEST(Lzss, ReadsTheStoredForm) {
  // A literal, then a reference to the byte just written (ring position 4078) and one into the zeros in front.
  const Bytes packed{0x01, 'a', 0xEE, 0xF1, 0x00, 0x00};
  // The flags 01 are read from the lowest bit: one literal, then references. EE F1 gives position
  // FEE, which is 4078, and length 1 + 3 = 4; it copies bytes it has just written. 00 00 gives
  // position 0 and length 3. Together 1 + 4 + 3 = 8 bytes.
  Bytes out(8);
  ASSERT_TRUE(lzssUnpack(packed, out));
  EXPECT_EQ(asText(out), std::string("aaaaa\0\0\0", 8));
  EXPECT_EQ(lzssPack(Bytes(100, 'a'))->at(1), 'a');
  EXPECT_EQ(lzssPack(Bytes(100, 0))->at(0) & 1, 0) << "zeros refer to the ring's first state at once";
}

TEST(Random, FollowsThePublishedSequences) {
  MersenneTwister unseeded, seeded;
  seeded.seed(4357);
  std::mt19937 reference;
  for (int i = 0; i < 1300; ++i) EXPECT_EQ(unseeded.next(), seeded.next());
  // The regeneration and tempering are those of the standard library, given the same state.
  MersenneTwister mine;
  mine.seed(1);
  // Each word joins the upper halves of two successive values of s. From 1 the first are 1 and
  // 69070, which give the word 0 | 69070 >> 16 = 1.
  uint32_t s = 1;
  std::stringstream state;
  for (int i = 0; i < 624; ++i) {
    const uint32_t high = s & 0xFFFF0000;
    s = 69069 * s + 1;
    state << (high | s >> 16) << ' ';
    s = 69069 * s + 1;
  }
  // Position 624 means that all words are used, so the first draw regenerates the state.
  state << 624;
  state >> reference;
  for (int i = 0; i < 1300; ++i) ASSERT_EQ(mine.next(), reference()) << i;

  for (uint32_t seed : {0u, 1u, 999'999'999u, 1'000'000'000u, 0xFFFFFFFFu}) {
    SubtractiveRandom random(seed);
    for (int i = 0; i < 1000; ++i) {
      const int32_t value = random.next();
      ASSERT_TRUE(value >= 0 && value < 1'000'000'000);
    }
  }
}

TEST(Trig, IsExactAndSymmetric) {
  // A full turn has 512 steps and 1.0 is 65536. Fractions are cut off towards zero: step 64 is
  // 46340.95 and gives 46340. Hence the tolerance of 1 below, while mirrored steps cancel exactly.
  EXPECT_EQ(cosFixed(0), 65536);
  EXPECT_EQ(cosFixed(1), 65531);
  EXPECT_EQ(cosFixed(64), 46340);
  EXPECT_EQ(cosFixed(127), 804);
  EXPECT_EQ(cosFixed(128), 0);
  EXPECT_EQ(cosFixed(-512), 65536);
  EXPECT_EQ(sinFixed(128), 65536);
  EXPECT_EQ(sinFixed(-128), -65536);
  for (int k = 0; k < 512; ++k) {
    EXPECT_EQ(cosFixed(k) + cosFixed(256 - k), 0);
    EXPECT_NEAR(cosDouble(k) * 65536, cosFixed(k), 1);
  }
}

TEST(BitArray, KeepsBitsAsStored) {
  BitArray bits;
  EXPECT_EQ(bits.setBit(0, true), 1);
  EXPECT_EQ(bits.allocate(9), 0);
  // The refused call leaves the nine bits in place, so bit 8 can still be set: the lowest of the
  // second byte.
  EXPECT_EQ(bits.allocate(0), 1);
  EXPECT_EQ(bits.setBit(8, true), 0);
  EXPECT_EQ(bits.setBit(9, true), 2);
  EXPECT_EQ(bits.bytes()[1], 1);
  // Whole bytes are copied and counted, 16 bits in all, but testBit() still ends at the nine
  // allocated. Three bytes do not fit the two and are refused.
  EXPECT_EQ(bits.copyFrom(Bytes{0xFF, 0xFF}), 0);
  EXPECT_EQ(bits.countSetBits(), 16u);
  EXPECT_TRUE(bits.allBitsSet());
  EXPECT_FALSE(bits.testBit(9));
  EXPECT_EQ(bits.copyFrom(Bytes(3)), 1);
}

TEST(Trie, FindsNamesAndStaysInside) {
  // "a" -> 5, "ab" -> 6: a node with 'a'; its child has the end and 'b'; and that one's child the end.
  const Bytes trie{1, 'a', 0, 0, 2, 0, 5, 0, 'b', 0, 0, 1, 0, 6, 0};
  EXPECT_EQ(trieLookup(trie, false, "a"), 5);
  EXPECT_EQ(trieLookup(trie, false, "AB", CaseFold::kLower), 6);
  EXPECT_EQ(trieLookup(trie, false, "AB"), -1);
  EXPECT_EQ(trieLookup(trie, false, "abc"), -1);
  // The value 6 ends with the last byte, so each shorter piece must fail.
  for (size_t cut = 0; cut < trie.size(); ++cut) EXPECT_EQ(trieLookup(ByteView(trie).first(cut), false, "ab"), -1);
  Bytes wild = trie;
  // The number after a letter leads to its child node, 0 being the one right behind. 255 leads out
  // of the 15 bytes.
  wild[2] = 0xFF;
  EXPECT_EQ(trieLookup(wild, false, "a"), -1);
}

TEST(Weak, ReadsNullOnceTheObjectHasGone) {
  struct Thing : Watched {};
  auto thing = std::make_unique<Thing>();
  const Weak<Thing> weak(thing.get()), none;
  // The copy outlives the original, but the weak pointer must not follow it. lost() tells an
  // object that has gone from one that was never there.
  const Thing copy = *thing;
  EXPECT_EQ(weak.get(), thing.get());
  thing.reset();
  EXPECT_FALSE(weak);
  EXPECT_TRUE(weak.lost());
  EXPECT_FALSE(none.lost());
}

TEST(Rect, KeepsAbsurdNumbersInRange) {
  // Both far edges would overflow and stop at the limits instead. The height becomes 0, so the
  // rectangle is empty. A width can need more than 32 signed bits, as the last line shows.
  const Rect far = Rect::at(INT32_MAX - 5, INT32_MIN, 100, -100);
  EXPECT_EQ(far, (Rect{INT32_MAX - 5, INT32_MIN, INT32_MAX, INT32_MIN}));
  EXPECT_TRUE(far.empty());
  EXPECT_EQ((Rect{INT32_MIN, 0, INT32_MAX, 1}.width()), 0xFFFFFFFFll);
}

}  // namespace
}  // namespace vn
