// Chance that is the same in every build.
#pragma once

#include <cstdint>

namespace vn::demo {

uint32_t scatter(uint32_t x, uint32_t y, uint32_t seed);            // all bits
double noise(double x, double y, uint32_t seed);                    // 0 to 1, smooth, with hills one unit wide
double clouds(double x, double y, uint32_t seed, int octaves = 5);  // 0 to 1, with ever smaller hills on the hills

class Random {
 public:
  explicit Random(uint32_t seed) : seed_(seed) {}
  double operator()(double from, double to) {
    return from + (to - from) * (scatter(++count_, 0, seed_) / 4294967296.0);
  }

 private:
  uint32_t seed_, count_ = 0;
};

}  // namespace vn::demo
