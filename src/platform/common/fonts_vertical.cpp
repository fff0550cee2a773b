/*
 * Follows a GSUB table from feature tag to lookup indices to substitutions and gathers the glyph
 * pairs in one map. Each step narrows a `Table` to the structure it needs; a read outside its data
 * gives 0, so an offset that points outside leads to counts of 0 and loops that do nothing.
 */
#include "platform/common/fonts_vertical.h"

#include <set>

namespace vn {

namespace {

// The table's offsets count from the beginning of the structure that holds them.
class Table {
 public:
  explicit Table(ByteView data) : data_(data) {}
  uint16_t u16(size_t at) const {
    return at + 2 <= data_.size() ? static_cast<uint16_t>(data_[at] << 8 | data_[at + 1]) : uint16_t{0};
  }
  uint32_t u32(size_t at) const { return uint32_t{u16(at)} << 16 | u16(at + 2); }
  Table at(size_t offset) const { return Table(offset < data_.size() ? data_.subspan(offset) : ByteView()); }

 private:
  ByteView data_;
};

constexpr uint32_t tag(const char (&name)[5]) {
  return uint32_t(uint8_t(name[0])) << 24 | uint8_t(name[1]) << 16 | uint8_t(name[2]) << 8 | uint8_t(name[3]);
}

// The covered glyphs in the order in which substitutions are listed.
std::vector<uint16_t> coveredGlyphs(const Table& coverage) {
  std::vector<uint16_t> glyphs;
  const int count = coverage.u16(2);
  if (coverage.u16(0) == 1) {
    for (int i = 0; i < count; ++i) glyphs.push_back(coverage.u16(4 + 2 * i));
  } else if (coverage.u16(0) == 2) {
    // Ranges in bad data may overlap, so the size is checked between them; at most one range is
    // added past the limit.
    for (int i = 0; i < count && glyphs.size() < 0x10000; ++i) {
      const uint32_t last = coverage.u16(6 + 6 * i);
      // The counter is wider than a glyph, or a range up to 0xFFFF would never end.
      for (uint32_t glyph = coverage.u16(4 + 6 * i); glyph <= last; ++glyph) glyphs.push_back(uint16_t(glyph));
    }
  }
  return glyphs;
}

void readSingleSubstitution(const Table& table, std::unordered_map<uint16_t, uint16_t>& forms) {
  const auto covered = coveredGlyphs(table.at(table.u16(2)));
  const bool byDifference = table.u16(0) == 1;
  for (size_t i = 0; i < covered.size(); ++i) {
    if (!byDifference && i >= table.u16(4)) break;
    // Format 1 adds one difference modulo 65536, so 0xFFFE turns glyph 100 into 98; otherwise each
    // covered glyph has its own entry.
    const uint16_t form = byDifference ? uint16_t(covered[i] + table.u16(4)) : table.u16(6 + 2 * i);
    forms.emplace(covered[i], form);  // the first lookup that knows a glyph wins
  }
}

}  // namespace

std::unordered_map<uint16_t, uint16_t> readVerticalForms(ByteView gsub) {
  std::unordered_map<uint16_t, uint16_t> forms;
  const Table table(gsub);
  const Table features = table.at(table.u16(6)), lookups = table.at(table.u16(8));

  for (const uint32_t wanted : {tag("vert"), tag("vrt2")}) {
    // Several feature records may name the same lookup. The set keeps each once and in ascending
    // order, which decides whose form wins.
    std::set<uint16_t> indices;
    for (int i = 0; i < features.u16(0); ++i) {
      if (features.u32(2 + 6 * i) != wanted) continue;
      const Table feature = features.at(features.u16(6 + 6 * i));
      for (int k = 0; k < feature.u16(2); ++k) indices.insert(feature.u16(4 + 2 * k));
    }
    for (const uint16_t index : indices) {
      const Table lookup = lookups.at(lookups.u16(2 + 2 * size_t{index}));
      for (int i = 0; i < lookup.u16(4); ++i) {
        Table part = lookup.at(lookup.u16(6 + 2 * i));
        int kind = lookup.u16(0);
        if (kind == 7) {  // only says where the real one lies
          kind = part.u16(2);
          // The offset counts from this part, not from the lookup.
          part = part.at(part.u32(4));
        }
        if (kind == 1) readSingleSubstitution(part, forms);
      }
    }
    if (!forms.empty()) break;
  }
  return forms;
}

}  // namespace vn
