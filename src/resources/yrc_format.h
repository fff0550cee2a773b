// What the reader and the packer of YRC archives must agree on.
//
//   0  "YRC1"
//   4  info word, scrambled with the index key: bits 0 to 23 the length of the index in bytes, bits 24 to 31 the flags
//   8  index, scrambled:
//        u32 count of entries
//        u8 L, then L bytes with which the data of every entry begin; the archive stores them only here
//        with kYrcNames: u8 wide (0: values of 16 bits, else 32), u32 length, then the trie of names (base/trie.h)
//        a record for each entry: u8 scrambled, u32 position, u32 stored size S, with kYrcSizes u32 full size U
//      data of the entries
//
// U counts the L bytes; 0 stands for S. Where S = U, the data lie there as they are (U - L bytes), else packed (S
// bytes).
#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <string_view>

#include "base/bytes.h"

namespace vn {

constexpr uint32_t kNameKeySeedA = 0x6E5A1C37, kNameKeySeedB = 0xB3D20F85, kRotationSeed = 0x4F91A62D;
constexpr uint8_t kNibbleKey1 = 0x9, kNibbleKey2 = 0x6;

enum YrcFlags : uint8_t {
  kYrcUnits = 1,  // positions count units of 2048 bytes, and so does the index length, header included
  kYrcNames = 2,
  kYrcFirstWords = 4,  // the first words of every entry are scrambled
  kYrcSizes = 8,
  kYrcSpare = 16,  // means nothing
};
constexpr uint32_t kYrcUnit = 2048;
constexpr uint32_t kYrcFirstWordsLength = 256;  // bytes

struct YrcKeys {
  uint32_t archive, index;
};
// From the archive's own name, in any case, and two key words of the game.
YrcKeys yrcKeys(std::string_view path, uint32_t key1, uint32_t key2);

// Both undo themselves. Whole words only; what is left at the end stays.
void scrambleIndex(std::span<uint8_t> index, uint32_t key);
void scrambleFirstWords(std::span<uint8_t> data, uint32_t key);  // at most kYrcFirstWordsLength bytes

// The halves of each byte change places, and each is masked.
constexpr uint8_t kNibbleMask = kNibbleKey1 << 4 | kNibbleKey2;
inline void unscrambleBytes(std::span<uint8_t> data) {
  for (uint8_t& byte : data) byte = std::rotl(byte, 4) ^ kNibbleMask;
}
inline void scrambleBytes(std::span<uint8_t> data) {
  for (uint8_t& byte : data) byte = std::rotl(static_cast<uint8_t>(byte ^ kNibbleMask), 4);
}

}  // namespace vn
