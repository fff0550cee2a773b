/*
 * Derives an archive's two keys from its name and applies the scrambling of the index and of the
 * first words. The two differ only in how the key moves on; since it never depends on the data,
 * the same call scrambles and restores.
 */
#include "resources/yrc_format.h"

#include <algorithm>

#include "base/text.h"
#include "resources/paths.h"

namespace vn {

namespace {

template <class NextKey>
void scrambleWords(std::span<uint8_t> data, uint32_t key, NextKey nextKey) {
  for (size_t at = 0; at + 4 <= data.size(); at += 4) {
    uint32_t word;
    // Copied, because the word may lie at an address that is not aligned.
    std::memcpy(&word, &data[at], 4);
    word ^= key;
    std::memcpy(&data[at], &word, 4);
    key = nextKey(key);
  }
}

}  // namespace

YrcKeys yrcKeys(std::string_view path, uint32_t key1, uint32_t key2) {
  std::string name = GetFileNamePart(path, false);
  RemoveFileExtension(name);
  name = toUpper(name);
  uint32_t a = kNameKeySeedA, b = kNameKeySeedB;
  for (size_t i = 0; i < name.size(); ++i) {
    // One hash takes the name from its end, the other from its start.
    a = std::rotr(a ^ static_cast<uint8_t>(name[name.size() - 1 - i]), 7);
    b = std::rotl(b ^ static_cast<uint8_t>(name[i]), 7);
  }
  return {a ^ key1, b ^ key2};
}

void scrambleIndex(std::span<uint8_t> index, uint32_t key) {
  // `turn` lives in the lambda, so each call starts from the seed again. The first rotation here
  // is by 20 bits, that for the first words by 2.
  scrambleWords(index, key, [turn = kRotationSeed](uint32_t k) mutable {
    turn = std::rotl(turn, 4);
    return std::rotr(k, turn % 32);
  });
}

void scrambleFirstWords(std::span<uint8_t> data, uint32_t key) {
  data = data.first(std::min<size_t>(data.size(), kYrcFirstWordsLength));
  scrambleWords(data, key, [turn = kRotationSeed](uint32_t k) mutable {
    turn = std::rotr(turn, 4);
    return std::rotl(k, turn % 32);
  });
}

}  // namespace vn
