/*
 * Keeps glyphs in a list ordered by last use, and a hash map of iterators into it, so that neither
 * a hit nor an insertion searches the list. Whatever adds or removes an entry must do so in both
 * containers.
 */
#include "objects/text/glyph_cache.h"

namespace vn {

SharedGlyph GlyphCache::Find(const GlyphKey& key) {
  const auto found = byKey_.find(key);
  if (found == byKey_.end()) return nullptr;
  // Relinks the node without moving it, so the iterator in the map stays valid.
  entries_.splice(entries_.begin(), entries_, found->second);
  return found->second->glyph;
}

void GlyphCache::Insert(const GlyphKey& key, SharedGlyph glyph) {
  if (capacity_ == 0 || byKey_.count(key)) return;
  entries_.push_front({key, std::move(glyph)});
  byKey_.emplace(key, entries_.begin());
  trim();
}

void GlyphCache::SetCapacity(uint16_t capacity) {
  capacity_ = capacity;
  trim();
}

void GlyphCache::Clear() {
  byKey_.clear();
  entries_.clear();
}

void GlyphCache::trim() {
  while (entries_.size() > capacity_) {
    // The map goes first, because the key is read from the entry that is removed next.
    byKey_.erase(entries_.back().key);
    entries_.pop_back();
  }
}

size_t GlyphCache::Hash::operator()(const GlyphKey& key) const {
  const uint64_t style = uint64_t{key.bold} | uint64_t{key.italic} << 1 | uint64_t{key.outlined} << 2 |
                         uint64_t{key.vertical} << 3 | uint64_t{key.face} << 4 |
                         static_cast<uint64_t>(static_cast<uint32_t>(key.angle)) << 12;
  const uint64_t all = uint64_t{key.code} | static_cast<uint64_t>(static_cast<uint32_t>(key.height)) << 16;
  return (all ^ style << 40) * 0x9E3779B97F4A7C15u >> 16;
}

}  // namespace vn
