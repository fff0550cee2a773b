#include "display/images/ymg.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

namespace vn {

bool isYmg(ByteView data) { return data.size() >= 4 && std::memcmp(data.data(), "YMG", 3) == 0; }

int readYmgHeader(ByteView data, YmgHeader& header) {
  if (!isYmg(data)) return kYgpOtherFormat;
  header = {};
  ByteReader reader(data);
  reader.skip(3);
  header.depth = reader.u8();
  const int form = header.depth <= 2 ? header.depth : 0;
  const auto readOffset = [&] {
    header.offsetX = reader.read<int16_t>();
    header.offsetY = reader.read<int16_t>();
  };
  if (form != 0) header.depth = reader.u8();
  if (form == 1) readOffset();
  header.width = reader.u16();
  header.height = reader.u16();
  if (form == 2) {
    readOffset();
    const size_t start = reader.position();
    while (reader.u8() != 0) {  // the extra flag, then the byte behind each block
      const uint32_t length = reader.u32();
      if (length < 4 || !reader.skip(length - 4)) return kYgpMalformed;
    }
    if (!reader.ok()) return kYgpMalformed;
    header.extra = data.subspan(start, reader.position() - start - 1);
  }
  if (header.depth != 8 && header.depth != 24 && header.depth != 32) return kYgpInvalid;
  if (!reader.ok() || header.width == 0 || header.height == 0) return kYgpMalformed;
  header.streams = data.subspan(reader.position());
  return kYgpDone;
}

namespace {

// The packed bytes. Behind their end it reads zeros and remembers that.
struct Codes {
  const uint8_t *at, *end;
  bool cut = false;

  explicit Codes(ByteView data) : at(data.data()), end(data.data() + data.size()) {}
  uint32_t next() {
    if (at != end) return *at++;
    cut = true;
    return 0;
  }
  // `count` literal bytes; null when there are fewer.
  const uint8_t* literals(size_t count) {
    if (static_cast<size_t>(end - at) < count) {
      cut = true;
      return nullptr;
    }
    return std::exchange(at, at + count);
  }
};

// Where units go, one behind the other. Nothing is written beyond the end or copied from before the beginning. A copy
// whose distance is shorter than its length repeats what it has itself just written.
template <class Unit>
class Units {
 public:
  static constexpr size_t kBytes = std::is_same_v<Unit, uint8_t> ? 1 : 3;  // of a literal

  Units(Unit* begin, size_t count) : begin_(begin), at_(begin), end_(begin + count) {}
  bool full() const { return at_ == end_; }

  bool store(const uint8_t* literals, size_t count) {
    if (!literals || count > room()) return false;
    if constexpr (sizeof(Unit) == kBytes) {
      std::memcpy(at_, literals, count * kBytes);
    } else {
      for (size_t i = 0; i < count; ++i) at_[i] = unit(literals + i * kBytes);
    }
    at_ += count;
    return true;
  }
  bool repeat(const uint8_t* literal, size_t count) {
    if (!literal || count > room()) return false;
    std::fill_n(at_, count, unit(literal));
    at_ += count;
    return true;
  }
  bool copy(size_t distance, size_t count) {
    if (distance - 1 >= static_cast<size_t>(at_ - begin_) || count > room()) return false;
    const Unit* from = at_ - distance;
    if (distance >= count) {
      std::memcpy(at_, from, count * sizeof(Unit));
    } else {
      for (size_t i = 0; i < count; ++i) at_[i] = from[i];
    }
    at_ += count;
    return true;
  }
  bool copyOne(size_t distance) {
    if (distance - 1 >= static_cast<size_t>(at_ - begin_) || at_ == end_) return false;
    *at_ = at_[-static_cast<ptrdiff_t>(distance)];
    ++at_;
    return true;
  }

 private:
  size_t room() const { return end_ - at_; }
  static Unit unit(const uint8_t* literal) {
    if constexpr (std::is_same_v<Unit, uint32_t>) {
      return literal[0] | literal[1] << 8 | literal[2] << 16;
    } else if constexpr (std::is_same_v<Unit, uint8_t>) {
      return *literal;
    } else {
      return {literal[0], literal[1], literal[2]};
    }
  }

  Unit *begin_, *at_, *end_;
};

// Bytes (palettes, indices, alpha). n and h are the code's low bits, d, l, m, v the bytes behind it:
//   000nnnnn          n + 1 literals               1001hhhh d n  n + 4 from distance hd + 3
//   001hhhhh l        hl + 33 literals             1010hhhh d    3 from distance hd + 3
//   010nnnnn v        v n + 3 times                1011hhhh d    4 from distance hd + 3
//   011hhhhh l v      v hl + 35 times              110ddddd      1 from distance d + 1
//   1000nnnn d        n + 2 from distance d + 2    111ddddd      2 from distance d + 2; 0xFF ends the stream
bool unpackByte(uint32_t code, Codes& codes, Units<uint8_t>& out) {
  const uint32_t low5 = code & 0x1F, low4 = code & 0xF;
  const auto wide = [&](uint32_t high) { return high << 8 | codes.next(); };
  switch (code >> 4) {
    case 0x0:
    case 0x1:
      return out.store(codes.literals(low5 + 1), low5 + 1);
    case 0x2:
    case 0x3: {
      const uint32_t count = wide(low5) + 33;
      return out.store(codes.literals(count), count);
    }
    case 0x4:
    case 0x5:
      return out.repeat(codes.literals(1), low5 + 3);
    case 0x6:
    case 0x7: {
      const uint32_t count = wide(low5) + 35;
      return out.repeat(codes.literals(1), count);
    }
    case 0x8:
      return out.copy(codes.next() + 2, low4 + 2);
    case 0x9: {
      const uint32_t distance = wide(low4) + 3;
      return out.copy(distance, codes.next() + 4);
    }
    case 0xA:
      return out.copy(wide(low4) + 3, 3);
    case 0xB:
      return out.copy(wide(low4) + 3, 4);
    case 0xC:
    case 0xD:
      return out.copyOne(low5 + 1);
    default:
      return out.copy(low5 + 2, 2);
  }
}

// The colour codes that copy a single pixel, 0xB0 to 0xFE: its distance is `base`, plus the byte behind the code times
// `step` where there is one. r is counted in rows:
//   10110ddd        distance d + 2                 11001100-11 d  distance hd + 2058
//   10111hhh d      distance hd + 10               1101rrrr       r + 1 rows above
//   110000hh r      hr + 16 rows above             1110rrrr       r + 1 rows above, one column to the left
//   110001hh r      the same, one column left      1111rrrr       r + 1 rows above, one column to the right
//   110010hh r      the same, one column right     11111111       ends the stream
struct SinglePixel {
  size_t base, step;
};
using SinglePixels = std::array<SinglePixel, 0xFF - 0xB0>;

SinglePixels singlePixels(size_t width) {
  SinglePixels table{};
  for (size_t code = 0xB0; code < 0xFF; ++code) {
    const size_t h = code & 3, rows = (code & 0xF) + 1;
    SinglePixel& entry = table[code - 0xB0];
    if (code < 0xB8)
      entry = {(code & 7) + 2, 0};
    else if (code < 0xC0)
      entry = {(code & 7) * 256 + 10, 1};
    else if (code < 0xC4)
      entry = {(h * 256 + 16) * width, width};
    else if (code < 0xC8)
      entry = {(h * 256 + 16) * width + 1, width};
    else if (code < 0xCC)
      entry = {(h * 256 + 16) * width - 1, width};
    else if (code < 0xD0)
      entry = {h * 256 + 2058, 1};
    else if (code < 0xE0)
      entry = {rows * width, 0};
    else if (code < 0xF0)
      entry = {rows * width + 1, 0};
    else
      entry = {rows * width - 1, 0};
  }
  return table;
}

// The other colour codes; a literal is blue, green, red:
//   000nnnnn      n + 1 literals                  1000nnnn d      n + 1 from distance d + 2
//   001hhhhh l    hl + 33 literals                1001hhhh d n    n + 1 from distance hd + 2
//   010nnnnn v    v n + 2 times                   1010hhhh m d n  n + 1 from distance hmd + 4098
//   011hhhhh l v  v hl + 34 times
template <class Unit>
bool unpackColors(uint32_t code, Codes& codes, Units<Unit>& out) {
  const uint32_t low5 = code & 0x1F, low4 = code & 0xF;
  const auto wide = [&](uint32_t high) { return high << 8 | codes.next(); };
  switch (code >> 4) {
    case 0x0:
    case 0x1:
      return out.store(codes.literals((low5 + 1) * 3), low5 + 1);
    case 0x2:
    case 0x3: {
      const uint32_t count = wide(low5) + 33;
      return out.store(codes.literals(count * 3), count);
    }
    case 0x4:
    case 0x5:
      return out.repeat(codes.literals(3), low5 + 2);
    case 0x6:
    case 0x7: {
      const uint32_t count = wide(low5) + 34;
      return out.repeat(codes.literals(3), count);
    }
    case 0x8:
      return out.copy(codes.next() + 2, low4 + 1);
    case 0x9: {
      const uint32_t distance = wide(low4) + 2;
      return out.copy(distance, codes.next() + 1);
    }
    default: {
      const uint32_t distance = wide(wide(low4)) + 4098;
      return out.copy(distance, codes.next() + 1);
    }
  }
}

// Runs `step` on every code up to the end mark. True when all went well and the output is full.
template <class Unit, class Step>
bool unpack(ByteView& data, Units<Unit> out, Step step) {
  Codes codes(data);
  for (uint32_t code = codes.next(); code != 0xFF; code = codes.next()) {
    if (!step(code, codes, out) || codes.cut) return false;
  }
  data = data.subspan(codes.at - data.data());
  return out.full();
}

template <class Unit>
bool unpackColorStream(ByteView& data, Unit* pixels, size_t count, size_t width) {
  const SinglePixels singles = singlePixels(width);
  return unpack(data, Units<Unit>(pixels, count), [&](uint32_t code, Codes& codes, Units<Unit>& out) {
    if (code < 0xB0) return unpackColors(code, codes, out);
    const SinglePixel& single = singles[code - 0xB0];
    return out.copyOne(single.base + (single.step ? codes.next() * single.step : 0));
  });
}

}  // namespace

bool unpackYmgBytes(ByteView& data, uint8_t* out, size_t count) {
  return unpack(data, Units<uint8_t>(out, count), unpackByte);
}

bool unpackYmgColors(ByteView& data, uint32_t* pixels, size_t count, size_t width) {
  return unpackColorStream(data, pixels, count, width);
}

bool unpackYmgColors(ByteView& data, YmgColor* pixels, size_t count, size_t width) {
  return unpackColorStream(data, pixels, count, width);
}

}  // namespace vn
