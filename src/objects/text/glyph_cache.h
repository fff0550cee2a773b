// The glyphs that a font drew last; those drawn longest ago go first. Owned by its GlyphFont.
#pragma once

#include <list>
#include <unordered_map>

#include "objects/text/glyph.h"

namespace vn {

struct GlyphKey {
  uint16_t code = 0;
  int32_t height = 0, angle = 0;
  bool bold = false, italic = false, vertical = false, outlined = false;
  uint8_t face = 0;  // a number that the font gives
  bool operator==(const GlyphKey&) const = default;
};

class GlyphCache {
 public:
  explicit GlyphCache(uint16_t capacity) : capacity_(capacity) {}

  SharedGlyph Find(const GlyphKey& key);
  void Insert(const GlyphKey& key, SharedGlyph glyph);
  void SetCapacity(uint16_t capacity);
  void Clear();
  size_t count() const { return entries_.size(); }

 private:
  struct Hash {
    size_t operator()(const GlyphKey& key) const;
  };
  struct Entry {
    GlyphKey key;
    SharedGlyph glyph;
  };
  void trim();

  std::list<Entry> entries_;  // the last used first
  std::unordered_map<GlyphKey, std::list<Entry>::iterator, Hash> byKey_;
  size_t capacity_;
};

}  // namespace vn
