/*
 * Builds an archive from a list of entries or from the files of a folder. pack() turns its
 * arguments into options and the files into entries that hold just a path; writeArchive() then
 * reads, transforms and writes one entry after the other, so the files need not fit into memory
 * together. The head goes out as zeros first and is filled in last, once the places and packed
 * sizes are known, so the stream must start at 0 and be seekable. Entries keep the order of the
 * list, and the trie of names leads to their numbers in it.
 */
#include "gamekit/pack.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "base/lzss.h"
#include "base/text.h"
#include "gamekit/folder_update.h"
#include "gamekit/gamekit.h"
#include "platform/encoding.h"
#include "resources/yrc_format.h"

namespace vn::gamekit {

namespace {

// Thanks to the final zero no name is the beginning of another, so reading text[depth] stays
// inside the string and every name ends in a leaf of its own.
struct Name {
  std::string text;  // lower case, with its final zero
  // The place in the list before sorting; the records of the index stand in that order.
  uint32_t index;
};

// Writes the node for the names [first, last), which agree in their first `depth` characters, and all below it. False
// when a distance does not fit.
bool writeNode(ByteWriter& trie, bool wide, const Name* first, const Name* last, size_t depth) {
  // The names that go on with the same character. They are neighbours because the names come
  // sorted.
  struct Child {
    const Name *first, *last;
    size_t value;  // its position
  };
  std::vector<Child> children;
  // A node is a count byte, then a character and a value for each child. The count is patched in
  // when the children are known.
  const size_t node = trie.position();
  trie.u8(0);
  const auto put = [&](uint32_t value) { wide ? trie.u32(value) : trie.u16(static_cast<uint16_t>(value)); };
  for (const Name* name = first; name != last;) {
    const Name* next = std::find_if(name, last, [&](const Name& n) { return n.text[depth] != name->text[depth]; });
    trie.u8(static_cast<uint8_t>(name->text[depth]));
    children.push_back({name, next, trie.position()});
    // Under the final zero the value is the entry's number and stays. Elsewhere 0 holds the place
    // for the distance.
    put(name->text[depth] == '\0' ? name->index : 0);
    name = next;
  }
  trie.patch(node, static_cast<uint8_t>(children.size()));
  for (const Child& child : children) {
    if (child.first->text[depth] == '\0') continue;
    // Counted from the end of the value to the child's node. For "a" and "b" in the narrow form,
    // the root takes bytes 0 to 6 and the value of 'a' stands at 2, so its node at 7 gets 7 - (2 +
    // 2) = 3.
    const size_t distance = trie.position() - (child.value + (wide ? 4 : 2));
    if (!wide && distance > UINT16_MAX) return false;
    if (wide)
      trie.patch(child.value, static_cast<uint32_t>(distance));
    else
      trie.patch(child.value, static_cast<uint16_t>(distance));
    if (!writeNode(trie, wide, child.first, child.last, depth + 1)) return false;
  }
  return true;
}

void writeNames(ByteWriter& index, const std::vector<PackEntry>& entries) {
  std::vector<Name> names;
  for (const PackEntry& entry : entries)
    names.push_back({toLower(entry.name) + '\0', static_cast<uint32_t>(names.size())});
  std::sort(names.begin(), names.end(), [](const Name& a, const Name& b) { return a.text < b.text; });
  const auto twin =
      std::adjacent_find(names.begin(), names.end(), [](const Name& a, const Name& b) { return a.text == b.text; });
  // Names are looked up in lower case, so twins would end in the same leaf. The sort has made them
  // neighbours.
  if (twin != names.end())
    throw std::runtime_error("two files differ only in case: " + toUtf8(entries[twin->index].name));

  ByteWriter trie;
  // The narrow form holds entry numbers in 16 bits, too, so the count alone can rule it out.
  bool wide = names.size() > UINT16_MAX;
  if (wide || !writeNode(trie, false, names.data(), names.data() + names.size(), 0)) {
    wide = true;
    // Drops what the narrow attempt wrote before a distance grew too large. The wide form has no
    // such failure, so its result needs no test.
    trie = {};
    writeNode(trie, true, names.data(), names.data() + names.size(), 0);
  }
  index.u8(wide);
  index.u32(static_cast<uint32_t>(trie.position()));
  index.bytes(trie.data());
}

// What all entries begin with.
Bytes sharedStart(const std::vector<PackEntry>& entries) {
  // The length of the shared start is stored in one byte.
  constexpr size_t kMost = 255;
  if (entries.empty()) return {};
  Bytes start = entries[0].read(kMost);
  for (const PackEntry& entry : entries) {
    // The start can only shrink, so no more than its present length is read of an entry. "abcd",
    // "abxy" and "abc" leave "ab".
    const Bytes other = entry.read(start.size());
    const size_t length = std::min(start.size(), other.size());
    start.resize(std::mismatch(start.begin(), start.begin() + length, other.begin()).first - start.begin());
  }
  return start;
}

// What the archive holds of an entry.
Bytes storedForm(ByteView data, const PackOptions& options, uint32_t key, bool& packed) {
  Bytes plain(data.begin(), data.end());
  // Scrambling comes before packing, so a reader has to unpack first and then undo the two steps
  // in reverse order.
  if (options.firstWords) scrambleFirstWords(plain, key);
  if (options.scramble) scrambleBytes(plain);
  std::optional<Bytes> small = options.compress ? lzssPack(plain) : std::nullopt;
  // Movies and music hardly get smaller; as they are, the game reads them piece by piece.
  packed = small && small->size() < plain.size() - plain.size() / 16;
  return packed ? std::move(*small) : plain;
}

}  // namespace

// An empty path means that the bytes are in `data`. A `most` beyond the end gives all there is.
Bytes PackEntry::read(size_t most) const {
  if (path.empty()) return {data.begin(), data.begin() + std::min(most, data.size())};
  return readFile(path, most);
}
uint64_t PackEntry::size() const { return path.empty() ? data.size() : std::filesystem::file_size(path); }

// The index stands in front and has its size before anything is packed, so the entries go to the file one by one.
void writeArchive(std::ostream& to, std::string_view archiveName, const std::vector<PackEntry>& entries,
                  PackOptions options) {
  const YrcKeys keys = yrcKeys(archiveName, options.key1, options.key2);
  const Bytes start = options.shareStart ? sharedStart(entries) : Bytes();
  ByteWriter index;
  index.u32(static_cast<uint32_t>(entries.size()));
  index.u8(static_cast<uint8_t>(start.size()));
  index.bytes(start);
  if (options.names) writeNames(index, entries);
  // 8 bytes for the signature and the word behind it, then per entry 1 for scrambling, 4 for the
  // place, 4 for the stored size and, with compression, 4 for the full size. The records written
  // below must keep to this sum.
  const uint64_t indexSize = 8 + index.position() + entries.size() * (options.compress ? 13 : 9);

  // An upper bound: packed data is kept only when smaller, so no entry takes more than its full
  // size, padding aside.
  uint64_t total = indexSize;
  for (const PackEntry& entry : entries) {
    if (entry.size() > UINT32_MAX) throw std::runtime_error(toUtf8(entry.name) + " has more than 4 GiB");
    total += entry.size();
  }
  constexpr uint32_t kLargestIndex = 0xFFFFFF;
  options.units |= total > UINT32_MAX || indexSize > kLargestIndex;  // places in bytes would not do
  const uint32_t unit = options.units ? kYrcUnit : 1;
  // Rounds up to whole units: with units of 2048, 5000 bytes become 6144. With a unit of 1 nothing
  // changes.
  const auto padded = [&](uint64_t size) { return (size + unit - 1) / unit * unit; };
  const uint64_t headSize = padded(indexSize), indexUnits = options.units ? headSize / unit : headSize - 8;
  // Padding costs less than one unit per entry, which the number of entries covers. Places must
  // fit 32 bits and the index size 24.
  if (padded(total) / unit + entries.size() > UINT32_MAX || indexUnits > kLargestIndex)
    throw std::runtime_error("this is too much for one archive");

  const auto write = [&](ByteView bytes) {
    to.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  };
  write(Bytes(headSize));
  uint64_t position = headSize;
  for (const PackEntry& entry : entries) {
    bool packed = false;
    const Bytes data = entry.read();
    // Every entry begins with `start`, so cutting it off stays in range.
    const Bytes stored = storedForm(ByteView(data).subspan(start.size()), options, keys.archive, packed);
    index.u8(options.scramble);
    index.u32(static_cast<uint32_t>(position / unit));
    // Unpacked entries give their full size here, the shared start included, though that is not
    // stored again. With compression on, the two sizes therefore differ exactly when the entry is
    // packed.
    index.u32(static_cast<uint32_t>(packed ? stored.size() : data.size()));
    if (options.compress) index.u32(static_cast<uint32_t>(data.size()));
    write(stored);
    write(Bytes(padded(stored.size()) - stored.size()));
    position += padded(stored.size());
  }

  const uint32_t flags = (options.units ? kYrcUnits : 0) | (options.names ? kYrcNames : 0) |
                         (options.firstWords ? kYrcFirstWords : 0) | (options.compress ? kYrcSizes : 0);
  Bytes scrambled = index.take();
  // Zeros fill the index up to the first entry, and they are scrambled with it.
  scrambled.resize(headSize - 8);
  scrambleIndex(scrambled, keys.index);
  ByteWriter head;
  head.text("YRC1");
  // The flags take the top byte above the 24 bits of the index size. The signature in front stays
  // readable.
  head.u32((static_cast<uint32_t>(indexUnits) | flags << 24) ^ keys.index);
  head.bytes(scrambled);
  to.seekp(0);
  write(head.data());
}

// For archives that fit into memory. The string stream can be rewound, as writeArchive() needs.
Bytes packArchive(std::string_view archiveName, const std::vector<PackEntry>& entries, const PackOptions& options) {
  std::ostringstream archive(std::ios::binary);
  writeArchive(archive, archiveName, entries, options);
  const std::string bytes = archive.str();
  return {bytes.begin(), bytes.end()};
}

int pack(Arguments arguments) {
  PackOptions options;
  options.names = !arguments.flag("--numbers");
  options.units = arguments.flag("--units");
  options.scramble = arguments.flag("--scramble");
  options.firstWords = arguments.flag("--first-words");
  options.compress = !arguments.flag("--plain");
  options.shareStart = arguments.flag("--share-start");
  const std::string keys = arguments.value("--keys");
  // %i takes decimal, hexadecimal and octal numbers: "0x10,010" gives 16 and 8.
  if (!keys.empty() && std::sscanf(keys.c_str(), "%i,%i", reinterpret_cast<int*>(&options.key1),
                                   reinterpret_cast<int*>(&options.key2)) != 2)
    throw UsageError("--keys wants two numbers");
  const std::vector<std::string>& files = arguments.files(2);

  // An older archive in the same folder is no part of the new one.
  const std::filesystem::path archive = files[1], half = files[1] + ".new";
  std::vector<std::string> paths;
  // On a first run there is no archive to compare with. With an error code the comparison then
  // gives false instead of throwing, and the file is taken.
  std::error_code isNew;
  for (const auto& file : std::filesystem::recursive_directory_iterator(files[0]))
    if (file.is_regular_file() && file.path().filename() != kBuiltFiles &&
        !std::filesystem::equivalent(file, archive, isNew))
      paths.push_back(std::filesystem::relative(file.path(), files[0]).generic_string());
  // Directories are listed in no certain order, and the order decides the entries' numbers.
  std::sort(paths.begin(), paths.end());
  std::vector<PackEntry> entries;
  for (const std::string& path : paths) {
    PackEntry entry;
    if (!fromUtf8Exactly(path, entry.name)) throw std::runtime_error("a game cannot know this name: " + path);
    for (size_t at = 0; (at = findCharacter(entry.name, '/', at)) != std::string::npos;) entry.name[at] = '\\';
    entry.path = files[0] + '/' + path;
    entries.push_back(std::move(entry));
  }
  // The game keeps the archive that it has until the new one is whole.
  if (!archive.parent_path().empty()) std::filesystem::create_directories(archive.parent_path());
  std::ofstream file(half, std::ios::binary);
  try {
    // The keys must come from the final name, not from that of the half-written file.
    writeArchive(file, fromUtf8(archive.filename().string()), entries, options);
    // Closing writes out what is still buffered, so a full disk may show only here. It has to be
    // known before the rename replaces the old archive.
    file.close();
    check(!file.fail(), "cannot write " + files[1]);
  } catch (...) {
    std::filesystem::remove(half);
    throw;
  }
  std::filesystem::rename(half, archive);
  return 0;
}

}  // namespace vn::gamekit
