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
  // `count` bytes, at most 3, as a little-endian number.
  uint32_t next(unsigned count) {
    uint32_t value = 0;
    if (end - at >= 4) {
      std::memcpy(&value, at, 4);
      at += count;
      return value & ((1u << 8 * count) - 1);
    }
    for (unsigned i = 0; i < count; ++i) value |= next() << 8 * i;
    return value;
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
    // Most copies are short and read what has just been written, unit by unit: a wide load would wait for that.
    constexpr size_t kShort = 8;
    if (distance >= count && count > kShort) {
      std::memcpy(at_, from, count * sizeof(Unit));
    } else {
      for (size_t i = 0; i < count; ++i) at_[i] = from[i];
    }
    at_ += count;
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

// Codes below 0x80 hold literals: single bytes (palettes, indices, alpha), or colours as blue, green and red. n and h
// are the code's low bits, l and v the bytes behind it; x is 2 for bytes and 1 for colours:
//   000nnnnn      n + 1 literals                  010nnnnn v      v n + 1 + x times
//   001hhhhh l    hl + 33 literals                011hhhhh l v    v hl + 33 + x times
template <class Unit>
bool unpackLiterals(uint32_t code, Codes& codes, Units<Unit>& out) {
  constexpr size_t kBytes = Units<Unit>::kBytes, kMoreTimes = kBytes == 1 ? 2 : 1;
  const uint32_t low5 = code & 0x1F;
  const size_t count = code & 0x20 ? (low5 << 8 | codes.next()) + 33 : low5 + 1;
  if (code & 0x40) return out.repeat(codes.literals(kBytes), count + kMoreTimes);
  return out.store(codes.literals(count * kBytes), count);
}

// The other codes copy what is there already. They are most of a picture and follow each other without a pattern, so
// they are read without branches: the distance is `base`, plus the first byte behind the code times `first`, plus the
// second times `second`; the count is `least`, plus the bytes from bit `countAt` on.
struct CopyCode {
  uint32_t base, first = 0;
  uint8_t bytes = 0, second = 0, least = 1, countAt = 24;
};
using CopyCodes = std::array<CopyCode, 0xFF - 0x80>;  // from 0x80 on; 0xFF ends the stream

// Of bytes; d and c are the bytes behind the code:
//   1000nnnn d      n + 2 from distance d + 2      1011hhhh d      4 from distance hd + 3
//   1001hhhh d c    c + 4 from distance hd + 3     110nnnnn        1 from distance n + 1
//   1010hhhh d      3 from distance hd + 3         111nnnnn        2 from distance n + 2
CopyCodes copyCodesOfBytes() {
  CopyCodes table{};
  for (uint32_t code = 0x80; code < 0xFF; ++code) {
    const uint32_t low5 = code & 0x1F, low4 = code & 0xF, far = low4 * 256 + 3;
    CopyCode& entry = table[code - 0x80];
    if (code < 0x90)
      entry = {.base = 2, .first = 1, .bytes = 1, .least = static_cast<uint8_t>(low4 + 2)};
    else if (code < 0xA0)
      entry = {.base = far, .first = 1, .bytes = 2, .least = 4, .countAt = 8};
    else if (code < 0xC0)
      entry = {.base = far, .first = 1, .bytes = 1, .least = static_cast<uint8_t>(code < 0xB0 ? 3 : 4)};
    else if (code < 0xE0)
      entry = {.base = low5 + 1};
    else
      entry = {.base = low5 + 2, .least = 2};
  }
  return table;
}

// Of colours; m, d, c and r are the bytes behind the code, and r counts rows of the picture:
//   1000nnnn d      n + 1 from distance d + 2      110001hh r      the same, one column to the left
//   1001hhhh d c    c + 1 from distance hd + 2     110010hh r      the same, one column to the right
//   1010hhhh m d c  c + 1 from distance hmd + 4098 110011hh d      1 from distance hd + 2058
//   10110nnn        1 from distance n + 2          1101nnnn        1 from n + 1 rows above
//   10111hhh d      1 from distance hd + 10        1110nnnn        the same, one column to the left
//   110000hh r      1 from hr + 16 rows above      1111nnnn        the same, one column to the right
CopyCodes copyCodesOfColors(uint32_t width) {
  CopyCodes table{};
  for (uint32_t code = 0x80; code < 0xFF; ++code) {
    const uint32_t low4 = code & 0xF, low3 = code & 7, high2 = (code & 3) * 256;
    const uint32_t near = (low4 + 1) * width, far = (high2 + 16) * width;
    CopyCode& entry = table[code - 0x80];
    if (code < 0x90)
      entry = {.base = 2, .first = 1, .bytes = 1, .least = static_cast<uint8_t>(low4 + 1)};
    else if (code < 0xA0)
      entry = {.base = low4 * 256 + 2, .first = 1, .bytes = 2, .countAt = 8};
    else if (code < 0xB0)
      entry = {.base = low4 * 65536 + 4098, .first = 256, .bytes = 3, .second = 1, .countAt = 16};
    else if (code < 0xB8)
      entry = {.base = low3 + 2};
    else if (code < 0xC0)
      entry = {.base = low3 * 256 + 10, .first = 1, .bytes = 1};
    else if (code < 0xC4)
      entry = {.base = far, .first = width, .bytes = 1};
    else if (code < 0xC8)
      entry = {.base = far + 1, .first = width, .bytes = 1};
    else if (code < 0xCC)
      entry = {.base = far - 1, .first = width, .bytes = 1};
    else if (code < 0xD0)
      entry = {.base = high2 + 2058, .first = 1, .bytes = 1};
    else if (code < 0xE0)
      entry = {.base = near};
    else if (code < 0xF0)
      entry = {.base = near + 1};
    else
      entry = {.base = near - 1};
  }
  return table;
}

// Moves `data` behind the end mark. True when all went well and the output is full.
template <class Unit>
bool unpack(ByteView& data, Units<Unit> out, const CopyCodes& copies) {
  Codes codes(data);
  for (uint32_t code = codes.next(); code != 0xFF; code = codes.next()) {
    if (code < 0x80) {
      if (!unpackLiterals(code, codes, out)) return false;
    } else {
      const CopyCode& copy = copies[code - 0x80];
      const uint32_t more = codes.next(copy.bytes);
      const size_t distance = copy.base + (more & 0xFF) * copy.first + (more >> 8 & 0xFF) * copy.second;
      if (!out.copy(distance, copy.least + (more >> copy.countAt))) return false;
    }
    if (codes.cut) return false;
  }
  data = data.subspan(codes.at - data.data());
  return out.full();
}

}  // namespace

bool unpackYmgBytes(ByteView& data, uint8_t* out, size_t count) {
  static const CopyCodes copies = copyCodesOfBytes();
  return unpack(data, Units<uint8_t>(out, count), copies);
}

bool unpackYmgColors(ByteView& data, uint32_t* pixels, size_t count, size_t width) {
  return unpack(data, Units<uint32_t>(pixels, count), copyCodesOfColors(static_cast<uint32_t>(width)));
}

bool unpackYmgColors(ByteView& data, YmgColor* pixels, size_t count, size_t width) {
  return unpack(data, Units<YmgColor>(pixels, count), copyCodesOfColors(static_cast<uint32_t>(width)));
}

}  // namespace vn
