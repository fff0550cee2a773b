// Samples being mixed, and what shapes them afterwards.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vn::demo {

constexpr int kRate = 44100;

struct Sound {
  std::vector<float> left, right;

  size_t frames() const { return left.size(); }
  void grow(size_t frames);
  void add(size_t frame, double value, double pan);               // pan: -1 left to 1 right; grows when needed
  void add(const Sound& other, double at = 0, double level = 1);  // `at` in seconds
  Sound part(double from, double to) const;                       // in seconds
};

// A hall: echoes that lose their brightness. The same for every moment, so that loops close.
struct Hall {
  double seconds = 2.4, level = 0.25, darkness = 0.45;
};
Sound inHall(const Sound& dry, const Hall& hall);

// One pair of poles.
class Filter {
 public:
  enum Kind { kLow, kHigh, kBand };
  Filter(Kind kind, double hertz, double sharpness = 0.7);
  double operator()(double in);

 private:
  double b0_, b1_, b2_, a1_, a2_, x1_ = 0, x2_ = 0, y1_ = 0, y2_ = 0;
};

// The end of a sound that repeats flows into its beginning: `overlap` seconds of the end are laid over the start.
Sound closed(const Sound& sound, double overlap);
void fade(Sound& sound, double in, double out);
void level(Sound& sound, double peak);  // 1: full scale

}  // namespace vn::demo
