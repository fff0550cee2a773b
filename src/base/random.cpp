/*
 * Both generators keep a table of state and hand it out entry by entry, renewing the whole table
 * once it is used up. Seeding fills the table and sets the index to its end, so that the next call
 * renews it first.
 */
#include "base/random.h"

namespace vn {

void MersenneTwister::seed(uint32_t seed) {
  for (uint32_t& word : state_) {
    word = seed & 0xFFFF0000;
    seed = 69069 * seed + 1;
    word |= seed >> 16;
    seed = 69069 * seed + 1;
  }
  index_ = 624;
}

uint32_t MersenneTwister::next() {
  if (index_ >= 624) {
    if (index_ == 625) seed(4357);
    for (int i = 0; i < 624; ++i) {
      const uint32_t joined = (state_[i] & 0x80000000) | (state_[(i + 1) % 624] & 0x7FFFFFFF);
      // From i = 227 on, i + 397 wraps round to words that this loop has already renewed, so the
      // order matters.
      state_[i] = state_[(i + 397) % 624] ^ (joined >> 1) ^ (joined & 1 ? 0x9908B0DF : 0);
    }
    index_ = 0;
  }
  uint32_t value = state_[index_++];
  value ^= value >> 11;
  value ^= (value << 7) & 0x9D2C5680;
  value ^= (value << 15) & 0xEFC60000;
  return value ^ (value >> 18);
}

constexpr int32_t kModulus = 1'000'000'000;

static int32_t difference(int32_t a, int32_t b) { return a - b < 0 ? a - b + kModulus : a - b; }

void SubtractiveRandom::seed(uint32_t seed) {
  // A larger seed would leave values outside the range in the table.
  int32_t j = static_cast<int32_t>(seed % kModulus), k = 1;
  table_[55] = j;
  for (int i = 1; i <= 54; ++i) {
    // 21 and 55 share no factor, so the places 21, 42, 8 and so on reach each one from 1 to 54
    // once.
    const int at = 21 * i % 55;
    table_[at] = k;
    k = difference(j, k);
    j = table_[at];
  }
  for (int i = 0; i < 3; ++i) refill();
  position_ = 55;
}

void SubtractiveRandom::refill() {
  for (int i = 1; i <= 24; ++i) table_[i] = difference(table_[i], table_[i + 31]);
  // Builds on the entries that the first loop has just renewed, from table_[1] on.
  for (int i = 25; i <= 55; ++i) table_[i] = difference(table_[i], table_[i - 24]);
}

int32_t SubtractiveRandom::next() {
  if (++position_ > 55) {
    refill();
    position_ = 1;
  }
  return table_[position_];
}

const std::array<uint8_t, 256>& noiseBytes() {
  static const std::array<uint8_t, 256> bytes = [] {
    std::array<uint8_t, 256> result;
    SubtractiveRandom random(0);
    for (uint8_t& byte : result) byte = static_cast<uint8_t>(random.next());
    return result;
  }();
  return bytes;
}

}  // namespace vn
