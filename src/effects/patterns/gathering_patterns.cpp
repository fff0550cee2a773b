#include <cmath>
#include <vector>

#include "base/random.h"
#include "base/trig.h"
#include "effects/patterns/pattern_families.h"

namespace vn::patterns {

namespace {

// The same numbers in every frame and every run.
class Noise {
 public:
  int64_t operator()(int32_t position) const { return bytes_[position & 255]; }

 private:
  const std::array<uint8_t, 256>& bytes_ = noiseBytes();
};

// How far blocks may lie from their places: a whole turn around the picture at first, nothing in the end.
int64_t spreadAt(const PatternPieces& pieces, int32_t progress) {
  const int64_t sides = int64_t{pieces.width} + pieces.height;
  return sides - (sides * progress >> 8);
}
// One turn, backwards.
int32_t angleAt(int32_t progress) { return 2 * (256 - progress); }

// Where a block stands, seen from the picture's centre.
struct Place {
  Place(const PatternPieces& pieces, int32_t x, int32_t y) : x(x - (pieces.width >> 1)), y(y - (pieces.height >> 1)) {}
  int64_t x, y;
  // At least 1.
  int32_t distance() const { return std::max(static_cast<int32_t>(std::sqrt(static_cast<double>(x * x + y * y))), 1); }
};

// Rounded toward zero. Floats are exact here, and quicker than whole numbers: no quotient of a part of a picture's side
// lies so near to the next number.
int64_t share(int64_t part, int32_t whole) {
  return static_cast<int32_t>(static_cast<float>(part) / static_cast<float>(whole));
}

struct Offset {
  int64_t x, y;
};

// Each block moved by offset(x, y).
template <class Move>
void scatter(PatternPieces& pieces, int32_t width, int32_t height, Move offset) {
  // First a row's offsets, then its pieces: the processor computes several at once that way.
  std::vector<Offset> offsets(pieces.width);
  for (int32_t y = 0; y < pieces.height; y += height) {
    for (int32_t x = 0; x < pieces.width; x += width) offsets[x] = offset(x, y);
    for (int32_t x = 0; x < pieces.width; x += width) {
      const Offset by = offsets[x];
      pieces.draw({x, y, x + width, y + height}, x + static_cast<int32_t>(by.x), y + static_cast<int32_t>(by.y));
    }
  }
}

// Pushes blocks away from the centre, each to another random length.
class Push {
 public:
  Push(const PatternPieces& pieces, int32_t progress) : pieces_(pieces), spread_(spreadAt(pieces, progress)) {}
  Offset operator()(int32_t x, int32_t y) const {
    const Place place(pieces_, x, y);
    const int32_t distance = place.distance();
    return {noise_(13 * y + x) * share(place.x * 256, distance) * spread_ >> 16,
            noise_(19 * y + 1 + x) * share(place.y * 256, distance) * spread_ >> 16};
  }

 private:
  const PatternPieces& pieces_;
  const int64_t spread_;
  const Noise noise_;
};

}  // namespace

void RandomConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t) {
  const int64_t spread = spreadAt(pieces, progress);
  const Noise noise;
  scatter(pieces, 4, 2, [&](int32_t x, int32_t y) {
    return Offset{noise(x + y) * spread >> 8, noise(x + y + 1) * spread >> 8};
  });
}

void RadialConverge(PatternPieces& pieces, int32_t progress, int32_t blockWidth, int32_t) {
  scatter(pieces, blockWidth, 2, Push(pieces, progress));
}

void SwirlConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t) {
  const Push push(pieces, progress);
  const int64_t cosine = cosFixed(angleAt(progress)), sine = sinFixed(angleAt(progress));
  scatter(pieces, 4, 2, [&](int32_t x, int32_t y) {
    const Offset out = push(x, y);
    return Offset{out.x * cosine >> 16, out.y * sine >> 16};
  });
}

void WaveConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t) {
  const int64_t spread = spreadAt(pieces, progress);
  const int64_t cosine = cosFixed(angleAt(progress)), sine = sinFixed(angleAt(progress));
  scatter(pieces, 4, 2, [&](int32_t x, int32_t y) {
    const Place place(pieces, x, y);
    const int32_t distance = place.distance();
    return Offset{share(sine * place.x * 256 >> 16, distance) * spread >> 8,
                  share(cosine * place.y * 256 >> 16, distance) * spread >> 8};
  });
}

// Blocks stand wider apart than in the picture; from top to bottom they change sides on the way.
void StretchConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t) {
  const int64_t spread = spreadAt(pieces, progress);
  const int64_t wide = cosFixed(angleAt(progress) >> 2), high = sinFixed(angleAt(progress));
  scatter(pieces, 4, 2, [&](int32_t x, int32_t y) {
    const Place place(pieces, x, y);
    return Offset{place.x * wide * spread >> 24, place.y * high * spread >> 24};
  });
}

void JitterConverge(PatternPieces& pieces, int32_t progress, int32_t downward, int32_t) {
  const Noise noise;
  scatter(pieces, 4, 4, [&](int32_t x, int32_t y) {
    const int64_t first = noise((x >> 2) + 13 * (y >> 2)), second = noise((x >> 2) + 19 * (y >> 2));
    const int64_t calm = (progress >> 1) + 1, rest = 256 - progress;
    return downward ? Offset{(first - 128) * rest >> 11, second * rest >> 11}
                    : Offset{(first - 128) / calm, (second - 128) / calm};
  });
}

namespace {

// From a block's place to where it stands when all turn about the centre.
Offset turn(const Place& place, int64_t cosine, int64_t sine) {
  return {(cosine * place.x >> 16) - (sine * place.y >> 16) - place.x,
          (cosine * place.y >> 16) + (sine * place.x >> 16) - place.y};
}

}  // namespace

void RotateBlocks(PatternPieces& pieces, int32_t progress, int32_t block, int32_t) {
  const int64_t cosine = cosFixed(angleAt(progress)), sine = sinFixed(angleAt(progress));
  scatter(pieces, block, block, [&](int32_t x, int32_t y) { return turn(Place(pieces, x, y), cosine, sine); });
}

void RotateConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t) {
  const Push push(pieces, progress);
  const int64_t cosine = cosFixed(angleAt(progress)), sine = sinFixed(angleAt(progress));
  scatter(pieces, 4, 4, [&](int32_t x, int32_t y) {
    const Offset turned = turn(Place(pieces, x, y), cosine, sine), out = push(x, y);
    return Offset{turned.x + (out.x * cosine >> 16), turned.y + (out.y * sine >> 16)};
  });
}

}  // namespace vn::patterns
