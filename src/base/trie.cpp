/*
 * Finds a name's value by walking the packed trie byte by byte, after folding the whole name as
 * asked. Each node is scanned linearly, and -1 comes back as soon as a node lies outside the data
 * or lacks the byte.
 */
#include "base/trie.h"

#include "base/text.h"

namespace vn {

int64_t trieLookup(ByteView trie, bool wide, std::string_view name, CaseFold fold) {
  std::string folded(name);
  if (fold != CaseFold::kNone) folded = fold == CaseFold::kUpper ? toUpper(name) : toLower(name);

  const size_t entrySize = wide ? 5 : 3;
  size_t node = 0;
  // The terminating zero is searched like a character. Distances only lead forwards, so the walk ends.
  for (size_t i = 0; i <= folded.size(); ++i) {
    const uint8_t character = i < folded.size() ? static_cast<uint8_t>(folded[i]) : 0;
    if (node >= trie.size()) return -1;
    ByteReader reader(trie.subspan(node));
    const ByteView entries = reader.bytes(reader.u8() * entrySize);
    size_t at = 0;
    while (at < entries.size() && entries[at] != character) at += entrySize;
    if (at >= entries.size()) return -1;
    ByteReader entry(entries.subspan(at + 1));
    const uint32_t value = wide ? entry.u32() : entry.u16();
    if (character == 0) return value;
    // Passes the count byte, the entries before this one and the entry itself: with 3-byte
    // entries, at = 3 and value = 4 move node by 11.
    node += 1 + at + entrySize + value;
  }
  return -1;
}

}  // namespace vn
