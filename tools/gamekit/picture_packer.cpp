#include "gamekit/picture_packer.h"

#include <algorithm>
#include <array>
#include <bit>
#include <stdexcept>
#include <unordered_map>
#include <utility>
#include <vector>

#include "display/kernels/row_loops.h"

namespace vn::gamekit {

namespace {

// A kind of code: how many units it writes, how far back it reaches (copies), and its bytes without literals.
struct Code {
  uint32_t minLength, maxLength, minDistance, maxDistance, bytes;
};

constexpr size_t kWindow = 4098;  // no code but the far copy of colours reaches further

struct ByteCodes {
  using Unit = uint8_t;
  static constexpr uint32_t kUnitBytes = 1;
  static constexpr Code kRepeats[] = {{3, 34, 0, 0, 1}, {35, 8226, 0, 0, 2}};
  static constexpr Code kCopies[] = {{1, 1, 1, 32, 1},   {2, 2, 2, 32, 1},   {2, 17, 2, 257, 2},
                                     {3, 3, 3, 4098, 2}, {4, 4, 3, 4098, 2}, {4, 259, 3, 4098, 3}};
  // Between these distances all codes cost the same, so that only the longest match of each range counts.
  static constexpr uint32_t kRanges[] = {1, 2, 3, 33, 258, 4099};
  static constexpr bool kFar = false;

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
  static constexpr uint32_t kRanges[] = {2, 10, 258, 3082, 4098};
  static constexpr bool kFar = true;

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

// Costs by position, and the position of the least one of a stretch; of equal ones the last.
class Costs {
 public:
  explicit Costs(size_t count) : leaves_(std::bit_ceil(count)), best_(leaves_ * 2, ~uint64_t{0}) {}
  void set(size_t position, uint64_t cost) {
    size_t node = position + leaves_;
    best_[node] = cost << 32 | (UINT32_MAX - position);
    while (node /= 2) best_[node] = std::min(best_[node * 2], best_[node * 2 + 1]);
  }
  std::pair<uint64_t, size_t> least(size_t first, size_t last) const {
    uint64_t best = ~uint64_t{0};
    for (size_t a = first + leaves_, b = last + leaves_ + 1; a < b; a /= 2, b /= 2) {
      if (a & 1) best = std::min(best, best_[a++]);
      if (b & 1) best = std::min(best, best_[--b]);
    }
    return {best >> 32, UINT32_MAX - static_cast<uint32_t>(best)};
  }

 private:
  size_t leaves_;
  std::vector<uint64_t> best_;
};

// The loops below run some thousand times for each pixel. The sanitizers would look at every step, and their builds
// don't optimize: without this, packing a screen takes a minute there. Calls would stay calls, so there are none.
#ifdef __SANITIZE_ADDRESS__
#define INNER_LOOP __attribute__((no_sanitize("address", "undefined"), optimize("O3")))
#else
#define INNER_LOOP KERNEL
#endif

// For every distance in the window, how many units from the current one on equal those that far before.
template <class Unit>
class Window {
 public:
  explicit Window(std::span<const Unit> units) : reversed_(units.size() + kWindow + 1), runs_(kWindow + 1) {
    std::reverse_copy(units.begin(), units.end(), reversed_.begin());
  }
  INNER_LOOP void moveTo(size_t position, size_t count) {
    const Unit* here = reversed_.data() + (count - 1 - position);
    const uint32_t reach = static_cast<uint32_t>(std::min(position, kWindow));
    const Unit unit = *here;
    uint32_t* runs = runs_.data();
    for (uint32_t d = 1; d <= reach; ++d) runs[d] = here[d] == unit ? runs[d] + 1 : 0;
    for (uint32_t d = reach + 1; d <= kWindow; ++d) runs[d] = 0;
  }
  // The longest run between two distances, up to 511 units, and the nearest that is so long.
  INNER_LOOP std::pair<uint32_t, uint32_t> longest(uint32_t from, uint32_t end) const {
    uint32_t best = 0;
    const uint32_t* runs = runs_.data();
    for (uint32_t d = from; d < end; ++d) {
      const uint32_t found = (runs[d] < 511 ? runs[d] : 511) << 13 | (8191 - d);
      best = found > best ? found : best;
    }
    return {best >> 13, 8191 - (best & 8191)};
  }

 private:
  std::vector<Unit> reversed_;
  std::vector<uint32_t> runs_;
};

// Finds the cheapest way from the end to the beginning: every position knows the cost of all that follow it.
template <class Codes>
class Packer {
 public:
  using Unit = typename Codes::Unit;

  Packer(std::span<const Unit> units, size_t width)
      : units_(units),
        width_(width),
        costs_(units.size() + 1),
        literalCosts_(units.size() + 1),
        choices_(units.size()) {}

  Bytes pack() {
    const size_t count = units_.size();
    if (count >= UINT32_MAX / 8) throw std::runtime_error("the picture is too large");
    setCost(count, 0);
    if constexpr (Codes::kFar) linkEqualPlaces();
    Window<Unit> window(units_);
    size_t same = 0;
    for (size_t i = count; i-- > 0;) {
      same = i + 1 < count && units_[i] == units_[i + 1] ? same + 1 : 1;
      best_ = UINT64_MAX;
      tryLiterals(i);
      for (size_t c = 0; c < std::size(Codes::kRepeats); ++c) {
        tryCode(i, Codes::kRepeats[c], same, Codes::kUnitBytes, {Choice::kRepeat, static_cast<uint8_t>(c)});
      }
      window.moveTo(i, count);
      uint32_t longest = 0;
      for (size_t r = 0; r + 1 < std::size(Codes::kRanges); ++r) {
        const auto [length, distance] = window.longest(Codes::kRanges[r], Codes::kRanges[r + 1]);
        if (length) tryCopies(i, length, distance);
        longest = std::max(longest, length);
      }
      if constexpr (Codes::kFar) {
        tryAbove(i);
        if (longest < 256) tryFarCopies(i, longest);
      }
      setCost(i, best_);
    }
    return write();
  }

 private:
  void setCost(size_t position, uint64_t cost) {
    costs_.set(position, cost);
    literalCosts_.set(position, cost + position * Codes::kUnitBytes);
  }

  void take(size_t i, uint64_t cost, size_t end, Choice choice) {
    if (cost >= best_) return;
    best_ = cost;
    choice.length = static_cast<uint32_t>(end - i);
    choices_[i] = choice;
  }

  void tryLiterals(size_t i) {
    for (const auto& [length, bytes] : {std::pair<size_t, uint64_t>{32, 1}, {8224, 2}}) {
      const auto [cost, end] = literalCosts_.least(i + 1, std::min(i + length, units_.size()));
      take(i, cost - i * Codes::kUnitBytes + bytes, end, {Choice::kLiteral});
    }
  }

  void tryCode(size_t i, const Code& code, size_t length, uint64_t extraBytes, Choice choice) {
    if (length < code.minLength) return;
    const auto [cost, end] = costs_.least(i + code.minLength, i + std::min<size_t>(length, code.maxLength));
    take(i, cost + code.bytes + extraBytes, end, choice);
  }

  void tryCopies(size_t i, uint32_t length, uint32_t distance) {
    for (size_t c = 0; c < std::size(Codes::kCopies); ++c) {
      const Code& code = Codes::kCopies[c];
      if (distance < code.minDistance || distance > code.maxDistance) continue;
      tryCode(i, code, length, 0, {Choice::kCopy, static_cast<uint8_t>(c), 0, distance});
    }
  }

  // For single pixels the last equal one in the column, in that to the left and in that to the right; for far copies
  // the last place where the same three pixels begin.
  void linkEqualPlaces() {
    std::unordered_map<uint64_t, uint32_t> inColumn, triples;
    const size_t count = units_.size();
    above_.resize(count);
    previous_.resize(count, UINT32_MAX);
    inColumn.reserve(count);
    triples.reserve(count);
    const auto key = [&](size_t unit, size_t column) { return uint64_t{units_[unit]} << 32 | column; };
    for (size_t i = 0; i < count; ++i) {
      for (size_t side = 0; side < 3; ++side) {  // positions are linear: columns run on over the picture's edges
        constexpr int kShift[] = {0, -1, 1};
        const auto found = inColumn.find(key(i, (i + width_ + kShift[side]) % width_));
        const size_t rows = found == inColumn.end() ? 0 : (i + kShift[side] - found->second) / width_;
        above_[i][side] = static_cast<uint16_t>(rows <= 1039 ? rows : 0);
      }
      inColumn[key(i, i % width_)] = static_cast<uint32_t>(i);
      if (i + 2 < count) {
        const uint64_t triple =
            uint64_t{units_[i]} * 0x9E3779B97F4A7C15 ^ uint64_t { units_[i + 1] } << 32 ^ units_[i + 2];
        const auto [place, fresh] = triples.try_emplace(triple, static_cast<uint32_t>(i));
        if (!fresh) previous_[i] = std::exchange(place->second, static_cast<uint32_t>(i));
      }
    }
  }

  void tryAbove(size_t i) {
    const uint64_t rest = costs_.least(i + 1, i + 1).first;
    for (uint8_t side = 0; side < 3; ++side) {
      const uint32_t rows = above_[i][side];
      if (rows == 0) continue;
      const bool near = rows <= (side == 2 ? 15 : 16);
      take(i, rest + (near ? 1 : 2), i + 1, {Choice::kAbove, side, 0, rows});
    }
  }

  void tryFarCopies(size_t i, uint32_t longest) {
    constexpr int kMostPlaces = 400;
    uint32_t place = previous_[i];
    for (int tries = 0; place != UINT32_MAX && tries < kMostPlaces; ++tries, place = previous_[place]) {
      const size_t distance = i - place;
      if (distance > ColorCodes::kCopies[4].maxDistance) return;
      if (distance < ColorCodes::kCopies[4].minDistance) continue;
      uint32_t length = 0;
      while (length < 256 && i + length < units_.size() && units_[i + length] == units_[place + length]) ++length;
      if (length <= longest) continue;
      longest = length;
      tryCopies(i, length, static_cast<uint32_t>(distance));
    }
  }

  void writeUnit(ByteWriter& out, Unit unit) {
    for (uint32_t byte = 0; byte < Codes::kUnitBytes; ++byte) out.u8(static_cast<uint8_t>(uint32_t{unit} >> 8 * byte));
  }

  Bytes write() {
    ByteWriter out;
    for (size_t i = 0; i < units_.size(); i += choices_[i].length) {
      const Choice& choice = choices_[i];
      const bool copies = choice.kind == Choice::kCopy;
      if (copies) {
        Codes::writeCopy(out, choice.code, choice.length, choice.distance);
      } else if (choice.kind == Choice::kAbove) {
        const uint32_t rows = choice.distance;
        if (rows <= (choice.code == 2 ? 15u : 16u)) {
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
  Costs costs_, literalCosts_;
  std::vector<Choice> choices_;
  std::vector<std::array<uint16_t, 3>> above_;
  std::vector<uint32_t> previous_;
  uint64_t best_ = 0;
};

}  // namespace

Bytes packBytes(std::span<const uint8_t> bytes) { return Packer<ByteCodes>(bytes, 1).pack(); }

Bytes packColors(std::span<const uint32_t> pixels, size_t width) {
  std::vector<uint32_t> colors(pixels.begin(), pixels.end());
  for (uint32_t& color : colors) color &= 0xFFFFFF;
  return Packer<ColorCodes>(colors, width).pack();
}

}  // namespace vn::gamekit
