// The two generators of the engine. Scripts and effects rely on their exact sequences.
#pragma once

#include <array>
#include <cstdint>

namespace vn {

// MT19937 with the seeding of 1998 (two 16-bit halves of 69069 x + 1 a word). Unseeded it starts with seed 4357.
class MersenneTwister {
 public:
  void seed(uint32_t seed);
  uint32_t next();

 private:
  std::array<uint32_t, 624> state_{};
  int index_ = 625;  // 625: never seeded
};

// Knuth's subtractive generator with the modulus 1,000,000,000: values 0 to 999,999,999.
class SubtractiveRandom {
 public:
  explicit SubtractiveRandom(uint32_t seed) { this->seed(seed); }
  void seed(uint32_t seed);
  int32_t next();

 private:
  void refill();
  std::array<int32_t, 56> table_{};  // position 0 is not used
  int position_ = 55;
};

// 256 random bytes, the same in every run: the noise pattern of several transitions.
const std::array<uint8_t, 256>& noiseBytes();

}  // namespace vn
