// The one loop behind all row kernels: source walk x pixel rule x key. A kernel is a thin entry marked KERNEL that
// hands its rule to blendRows; the compiler puts both together and vectorises them.
#pragma once

#include <algorithm>
#include <cstdint>

#include "display/kernels/area.h"

// Builds a function twice, for the base processor and for AVX2, with everything that it calls inlined; the program
// picks one at start. Sanitizers are not ready yet when that happens, so their builds have the base version only.
#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__) && \
    !defined(__SANITIZE_THREAD__)
#define KERNEL __attribute__((target_clones("avx2", "default"), flatten))
// Where the two must differ in their source: marks each of them, "avx2" or "default".
#define KERNEL_VERSION(level) __attribute__((target(level)))
#else
#define KERNEL
#endif

namespace vn {

// Hands out a source's rows with their pixels in the order in which the destination takes them. Rows of a plain source
// are read where they lie. Stretched and mirrored ones are gathered into a buffer, a strip of columns after the other,
// so that the pixel rules see plain rows only.
template <class Pixel>
class SourceWalk {
 public:
  explicit SourceWalk(const PixelSource& source) : source_(source) {
    if (source.steps) steps_ = *source.steps;
  }

  // Goes back to the first row, for the next columns: as many as answered, at most `count`.
  int32_t beginStrip(int32_t count);
  const Pixel* nextRow();

 private:
  static constexpr int32_t StripWidth = 1024;

  bool plain() const { return !source_.steps && !source_.mirrored; }

  PixelSource source_;
  StretchSteps steps_;
  const uint8_t* row_ = nullptr;  // where the next row begins
  bool gathered_ = false;         // the buffer already holds it
  int32_t yError_ = 0;
  int32_t column_ = 0;  // of the next strip, counted in source pixels from the first one read
  int32_t count_ = 0;
  int32_t columns_[StripWidth];
  Pixel pixels_[StripWidth];
};

// Calls row(to, from, count) until all pixels of the area had their turn.
template <class To, class From, class Row>
inline void walkRows(const PixelArea& to, const PixelSource& from, Row row) {
  SourceWalk<From> walk(from);
  for (int32_t x = 0, count; x < to.width; x += count) {
    count = walk.beginStrip(to.width - x);
    for (int32_t y = 0; y < to.height; ++y) {
      row(reinterpret_cast<To*>(to.pixels + y * to.pitch) + x, walk.nextRow(), count);
    }
  }
}

// Every pixel d becomes rule(s, d), except where the source pixel s is the key.
template <class To = uint32_t, class From = uint32_t, class Rule>
inline void blendRows(const PixelArea& to, const PixelSource& from, uint32_t key, Rule rule) {
  walkRows<To, From>(to, from, [=](To* d, const From* s, int32_t count) {
    if (key == kNoColorKey) {
#pragma GCC ivdep
      for (int32_t i = 0; i < count; ++i) d[i] = rule(s[i], d[i]);
    } else {
      const From hidden = static_cast<From>(key);
#pragma GCC ivdep
      for (int32_t i = 0; i < count; ++i) d[i] = s[i] == hidden ? d[i] : rule(s[i], d[i]);
    }
  });
}

// Every pixel d becomes rule(s, m, d), with m from a mask beside the source, `Step` bytes from value to value. Both
// are plain.
template <int Step = 1, class Rule>
inline void blendMaskedRows(const PixelArea& to, const PixelSource& from, const PixelSource& mask, Rule rule) {
  for (int32_t y = 0; y < to.height; ++y) {
    uint32_t* d = reinterpret_cast<uint32_t*>(to.pixels + y * to.pitch);
    const uint32_t* s = reinterpret_cast<const uint32_t*>(from.pixels + y * from.pitch);
    const uint8_t* m = mask.pixels + y * mask.pitch;
#pragma GCC ivdep
    for (int32_t i = 0; i < to.width; ++i) d[i] = rule(s[i], m[i * Step], d[i]);
  }
}

template <class Pixel>
void fillRows(const PixelArea& area, Pixel value) {
  for (int32_t y = 0; y < area.height; ++y) {
    std::fill_n(reinterpret_cast<Pixel*>(area.pixels + y * area.pitch), area.width, value);
  }
}

// Every pixel of an area becomes rule(d), except where it is the key.
template <class Rule>
inline void changeRows(const PixelArea& area, uint32_t key, Rule rule) {
  for (int32_t y = 0; y < area.height; ++y) {
    uint32_t* d = reinterpret_cast<uint32_t*>(area.pixels + y * area.pitch);
    if (key == kNoColorKey) {
      for (int32_t i = 0; i < area.width; ++i) d[i] = rule(d[i]);
    } else {
      for (int32_t i = 0; i < area.width; ++i) d[i] = d[i] == key ? d[i] : rule(d[i]);
    }
  }
}

}  // namespace vn
