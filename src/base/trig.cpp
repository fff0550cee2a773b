/*
 * Computes cosines by folding any angle into the first quarter turn and looking it up in 129
 * entries, both ends included. The fixed-point and the floating-point function share the folding
 * and differ in the table, so their symmetries are the same.
 */
#include "base/trig.h"

#include <array>
#include <cmath>

namespace vn {

// The first quarter turn. Written down, so that no maths library changes a picture.
static constexpr int32_t kQuarter[129] = {
    65536, 65531, 65516, 65491, 65457, 65412, 65358, 65294, 65220, 65136, 65043, 64939, 64826, 64703, 64571,
    64428, 64276, 64115, 63943, 63762, 63571, 63371, 63162, 62942, 62714, 62475, 62228, 61971, 61705, 61429,
    61144, 60850, 60547, 60235, 59913, 59583, 59243, 58895, 58538, 58172, 57797, 57414, 57022, 56621, 56212,
    55794, 55368, 54933, 54491, 54040, 53581, 53114, 52639, 52155, 51665, 51166, 50660, 50146, 49624, 49095,
    48558, 48015, 47464, 46906, 46340, 45768, 45189, 44603, 44011, 43412, 42806, 42194, 41575, 40950, 40319,
    39682, 39039, 38390, 37736, 37075, 36409, 35738, 35061, 34379, 33692, 32999, 32302, 31600, 30893, 30181,
    29465, 28745, 28020, 27291, 26557, 25820, 25079, 24334, 23586, 22833, 22078, 21319, 20557, 19792, 19024,
    18253, 17479, 16702, 15923, 15142, 14359, 13573, 12785, 11995, 11204, 10410, 9616,  8819,  8022,  7223,
    6423,  5622,  4821,  4018,  3215,  2412,  1608,  804,   0,
};

// Every angle lies in the first quarter but for mirroring and sign.
template <class Quarter>
static auto cosine(int32_t angle, const Quarter& quarter) {
  // The mask also wraps negative angles, since they are two's complement: -1 becomes 511, which
  // reads quarter[1]. Likewise 300 gives -quarter[44].
  const int a = angle & 511;
  if (a <= 128) return quarter[a];
  if (a <= 256) return -quarter[256 - a];
  if (a <= 384) return -quarter[a - 256];
  return quarter[512 - a];
}

int32_t cosFixed(int32_t angle) { return cosine(angle, kQuarter); }

double cosDouble(int32_t angle) {
  static const std::array<double, 129> quarter = [] {
    std::array<double, 129> values;
    for (int k = 0; k < 128; ++k) values[k] = std::cos(k * 3.141592653589793 / 256);
    // std::cos of the rounded pi / 2 is tiny but not 0, so the quarter turn is set by hand.
    values[128] = 0;
    return values;
  }();
  return cosine(angle, quarter);
}

}  // namespace vn
