#include "gamekit/picture_packer.h"

#include <algorithm>
#include <array>
#include <stdexcept>
#include <utility>
#include <vector>

namespace vn::gamekit {

namespace {

// A kind of code: how many units it writes, how far back it reaches (copies), and its bytes without literals.
struct Code {
  uint32_t minLength, maxLength, minDistance, maxDistance, bytes;
};

constexpr Code kLiterals[] = {{1, 32, 0, 0, 1}, {33, 8224, 0, 0, 2}};

struct ByteCodes {
  using Unit = uint8_t;
  static constexpr uint32_t kUnitBytes = 1;
  static constexpr Code kRepeats[] = {{3, 34, 0, 0, 1}, {35, 8226, 0, 0, 2}};
  static constexpr Code kCopies[] = {{1, 1, 1, 32, 1},   {2, 2, 2, 32, 1},   {2, 17, 2, 257, 2},
                                     {3, 3, 3, 4098, 2}, {4, 4, 3, 4098, 2}, {4, 259, 3, 4098, 3}};
  static constexpr bool kFromAbove = false;

  static void writeCopy(ByteWriter& out, size_t code, uint32_t length, uint32_t distance) {
    const uint32_t d = distance - 3;
    switch (code) {
      case 0:
        return out.u8(0xC0 | (distance - 1));
      case 1:
        return out.u8(0xE0 | (distance - 2));
      case 2:
        out.u8(0x80 | (length - 2));
        return out.u8(distance - 2);
      case 3:
        out.u8(0xA0 | d >> 8);
        return out.u8(d);
      case 4:
        out.u8(0xB0 | d >> 8);
        return out.u8(d);
      default:
        out.u8(0x90 | d >> 8);
        out.u8(d);
        return out.u8(length - 4);
    }
  }
};

struct ColorCodes {
  using Unit = uint32_t;
  static constexpr uint32_t kUnitBytes = 3;
  static constexpr Code kRepeats[] = {{2, 33, 0, 0, 1}, {34, 8225, 0, 0, 2}};
  static constexpr Code kCopies[] = {
      {1, 1, 2, 9, 1}, {1, 1, 10, 3081, 2}, {1, 16, 2, 257, 2}, {1, 256, 2, 4097, 3}, {1, 256, 4098, 1052673, 4}};
  static constexpr bool kFromAbove = true;

  static void writeCopy(ByteWriter& out, size_t code, uint32_t length, uint32_t distance) {
    uint32_t d = distance - 2;
    switch (code) {
      case 0:
        return out.u8(0xB0 | d);
      case 1:
        d = distance < 2058 ? distance - 10 : distance - 2058;
        out.u8((distance < 2058 ? 0xB8 : 0xCC) | d >> 8);
        return out.u8(d);
      case 2:
        out.u8(0x80 | (length - 1));
        return out.u8(d);
      case 3:
        out.u8(0x90 | d >> 8);
        out.u8(d);
        return out.u8(length - 1);
      default:
        d = distance - 4098;
        out.u8(0xA0 | d >> 16);
        out.u8(d >> 8);
        out.u8(d);
        return out.u8(length - 1);
    }
  }
};

// How the units from some position on are best written.
struct Choice {
  enum Kind : uint8_t { kLiteral, kRepeat, kCopy, kAbove } kind = kLiteral;
  uint8_t code = 0;                   // which of its kind; of kAbove: 0 the same column, 1 left of it, 2 right of it
  uint32_t length = 0, distance = 0;  // of kAbove: rows
};

// Finds the cheapest way from the end to the beginning: every position knows the cost of all that follow it. Fewer of
// them cost less, so each code writes as many units as it can.
template <class Codes>
class Packer {
 public:
  using Unit = typename Codes::Unit;

  Packer(std::span<const Unit> units, size_t width) : units_(units), width_(width) {}

  Bytes pack() {
    const size_t count = units_.size();
    if (count >= UINT32_MAX / 8) throw std::runtime_error("the picture is too large");
    costs_.resize(count + 1);
    choices_.resize(count);
    copies_.resize(count + 1);
    findCopies();
    if constexpr (Codes::kFromAbove) findAbove();
    uint32_t same = 0;
    for (size_t i = count; i-- > 0;) {
      same = i + 1 < count && units_[i] == units_[i + 1] ? same + 1 : 1;
      costs_[i] = UINT32_MAX;
      tryLiterals(i);
      for (uint8_t c = 0; c < std::size(Codes::kRepeats); ++c)
        tryCode(i, Codes::kRepeats[c], Codes::kUnitBytes, {Choice::kRepeat, c, same});
      tryCopies(i);
      if constexpr (Codes::kFromAbove) tryAbove(i);
    }
    return write();
  }

 private:
  // The longest copy that a code can make for some position, and the nearest that is so long.
  struct Copy {
    uint32_t length : 9 = 0, distance : 23 = 0;
  };
  static constexpr size_t kCopyCodes = std::size(Codes::kCopies);
  static constexpr uint32_t kLongest = Codes::kCopies[kCopyCodes - 1].maxLength;
  static constexpr uint32_t kFarthest = Codes::kCopies[kCopyCodes - 1].maxDistance;

  static uint32_t hash(Unit unit, int bits) { return uint32_t{unit} * 0x9E3779B1 >> (32 - bits); }

  // For each kind of first unit a tree holds the places where it stands: sorted by the units from there on, and later
  // ones above earlier ones. Each place is put on top, and on the way down, which divides the others into those before
  // and behind it, it meets the nearest of those that go on like it for longest.
  void findCopies() {
    constexpr uint32_t kNone = UINT32_MAX;
    constexpr int kBits = 17, kMostSteps = 100;
    constexpr size_t kRunEnd = 48;
    const size_t count = units_.size();
    std::vector<uint32_t> roots(1 << kBits, kNone);
    std::vector<std::array<uint32_t, 2>> sides(count);  // the next place below, of those before and those behind it
    size_t runBegin = 0, runEnd = 0;
    for (size_t i = 0; i < count; ++i) {
      if (i == runEnd) {
        runBegin = i;
        while (runEnd < count && units_[runEnd] == units_[i]) ++runEnd;
      }
      // The places in a long run would all stand below each other. tryCopies() has theirs from the run's end.
      if (i > runBegin && i + kRunEnd < runEnd) continue;

      const Unit* const here = &units_[i];
      const uint32_t most = static_cast<uint32_t>(std::min<size_t>(kLongest, count - i));
      uint32_t place = std::exchange(roots[hash(*here, kBits)], static_cast<uint32_t>(i));
      std::array<uint32_t*, 2> open{&sides[i][0], &sides[i][1]};
      std::array<uint32_t, 2> same{};  // units that the last place on either side shares with this one
      std::array<uint32_t, 2> rest{kNone, kNone};
      const auto compare = [&](uint32_t with, uint32_t length) {
        while (length < most && units_[with + length] == here[length]) ++length;
        noteCopy(i, length, static_cast<uint32_t>(i - with));
        return length;
      };
      for (int steps = 0; steps < kMostSteps && place != kNone && i - place <= kFarthest; ++steps) {
        const uint32_t length = compare(place, std::min(same[0], same[1]));
        if (length == most) {  // the later place does for both
          rest = sides[place];
          break;
        }
        const bool behind = units_[place + length] > here[length];
        // Hardly a code can copy the last unit: the way it has cut off may hold the nearest place that they can.
        if (place + 1 == i && sides[place][behind] != kNone) compare(sides[place][behind], 0);
        same[behind] = length;
        *open[behind] = place;
        open[behind] = &sides[place][!behind];
        place = *open[behind];
      }
      *open[0] = rest[0];
      *open[1] = rest[1];
    }
  }

  void noteCopy(size_t i, uint32_t length, uint32_t distance) {
    for (size_t c = 0; c < kCopyCodes; ++c) {
      const Code& code = Codes::kCopies[c];
      if (length > copies_[i][c].length && distance >= code.minDistance && distance <= code.maxDistance)
        copies_[i][c] = {length, distance};
    }
  }

  // For single pixels: how many rows above there is an equal one in the same column, in that to the left and in that to
  // the right. Positions are linear: columns run on over the picture's edges.
  void findAbove() {
    constexpr int kBits = 12, kShift[] = {0, -1, 1};
    constexpr uint32_t kMostRows = 1039;
    struct Last {
      Unit unit = UINT32_MAX;
      uint32_t row = 0;
    };
    const size_t count = units_.size();
    above_.resize(count);
    if (width_ == 1) return;  // the next column's row above is the pixel itself
    for (size_t column = 0; column < width_; ++column) {
      std::vector<Last> lastOfUnit(1 << kBits);
      uint32_t row = 0;
      for (size_t i = column; i < count; i += width_, ++row) {
        for (size_t side = 0; side < 3; ++side) {
          const size_t below = i - kShift[side];
          if (below >= count) continue;
          const Last& last = lastOfUnit[hash(units_[below], kBits)];
          if (last.unit == units_[below] && row - last.row <= kMostRows)
            above_[below][side] = static_cast<uint16_t>(row - last.row);
        }
        lastOfUnit[hash(units_[i], kBits)] = {units_[i], row};
      }
    }
  }

  void take(size_t i, uint32_t bytes, const Choice& choice) {
    const uint32_t cost = costs_[i + choice.length] + bytes;
    if (cost >= costs_[i]) return;
    costs_[i] = cost;
    choices_[i] = choice;
  }

  void tryCode(size_t i, const Code& code, uint32_t literalBytes, Choice choice) {
    if (choice.length < code.minLength) return;
    choice.length = std::min(choice.length, code.maxLength);
    take(i, code.bytes + literalBytes, choice);
  }

  // Literals go on, or end behind this one.
  void tryLiterals(size_t i) {
    for (size_t c = 0; c < std::size(kLiterals); ++c) {
      uint32_t& length = literals_[c];
      if (length == kLiterals[c].maxLength || costs_[i + 1] <= costs_[i + 1 + length] + length * Codes::kUnitBytes)
        length = 0;
      ++length;
      take(i, kLiterals[c].bytes + length * Codes::kUnitBytes, {Choice::kLiteral, 0, length});
    }
  }

  void tryCopies(size_t i) {
    for (uint8_t c = 0; c < kCopyCodes; ++c) {
      // What copies the next unit may copy this one, too.
      Copy& copy = copies_[i][c];
      const Copy next = copies_[i + 1][c];
      if (next.length >= copy.length && next.length > 0 && next.distance <= i && units_[i] == units_[i - next.distance])
        copy = {std::min(next.length + 1u, kLongest), next.distance};
      tryCode(i, Codes::kCopies[c], 0, {Choice::kCopy, c, copy.length, copy.distance});
    }
  }

  void tryAbove(size_t i) {
    for (uint8_t side = 0; side < 3; ++side) {
      const uint32_t rows = above_[i][side];
      if (rows > 0) take(i, isNear(side, rows) ? 1 : 2, {Choice::kAbove, side, 1, rows});
    }
  }
  static bool isNear(uint8_t side, uint32_t rows) { return rows <= (side == 2 ? 15 : 16); }

  void writeUnit(ByteWriter& out, Unit unit) {
    for (uint32_t byte = 0; byte < Codes::kUnitBytes; ++byte) out.u8(static_cast<uint8_t>(uint32_t{unit} >> 8 * byte));
  }

  Bytes write() {
    ByteWriter out;
    for (size_t i = 0; i < units_.size(); i += choices_[i].length) {
      const Choice& choice = choices_[i];
      if (choice.kind == Choice::kCopy) {
        Codes::writeCopy(out, choice.code, choice.length, choice.distance);
      } else if (choice.kind == Choice::kAbove) {
        const uint32_t rows = choice.distance;
        if (isNear(choice.code, rows)) {
          out.u8(static_cast<uint8_t>(0xD0 + choice.code * 16 + rows - 1));
        } else {
          out.u8(static_cast<uint8_t>(0xC0 + choice.code * 4 + ((rows - 16) >> 8)));
          out.u8(static_cast<uint8_t>(rows - 16));
        }
      } else {
        // Short and long runs, counted from the least length of their form.
        const bool repeats = choice.kind == Choice::kRepeat;
        const uint32_t shortest = repeats ? Codes::kRepeats[0].minLength : 1;
        const uint32_t first = (repeats ? 0x40 : 0), length = choice.length;
        if (length < shortest + 32) {
          out.u8(static_cast<uint8_t>(first + length - shortest));
        } else {
          const uint32_t rest = length - shortest - 32;
          out.u8(static_cast<uint8_t>(first + 0x20 + (rest >> 8)));
          out.u8(static_cast<uint8_t>(rest));
        }
        for (uint32_t unit = 0; unit < (repeats ? 1 : length); ++unit) writeUnit(out, units_[i + unit]);
      }
    }
    out.u8(0xFF);
    return out.take();
  }

  std::span<const Unit> units_;
  size_t width_;
  std::vector<std::array<Copy, kCopyCodes>> copies_;  // by position and code
  std::vector<std::array<uint16_t, 3>> above_;        // rows; 0: none
  std::vector<uint32_t> costs_;                       // bytes from each position to the end
  std::vector<Choice> choices_;
  uint32_t literals_[std::size(kLiterals)] = {};  // how many of either form are best from the last position on
};

}  // namespace

Bytes packBytes(std::span<const uint8_t> bytes) { return Packer<ByteCodes>(bytes, 1).pack(); }

Bytes packColors(std::span<const uint32_t> pixels, size_t width) {
  std::vector<uint32_t> colors(pixels.begin(), pixels.end());
  for (uint32_t& color : colors) color &= 0xFFFFFF;
  return Packer<ColorCodes>(colors, width).pack();
}

}  // namespace vn::gamekit
