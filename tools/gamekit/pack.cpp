#include "gamekit/pack.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include "base/lzss.h"
#include "base/text.h"
#include "gamekit/gamekit.h"
#include "platform/encoding.h"
#include "resources/yrc_format.h"

namespace vn::gamekit {

namespace {

struct Name {
  std::string text;  // lower case, with its final zero
  uint32_t index;
};

// Writes the node for the names [first, last), which agree in their first `depth` characters, and all below it. False
// when a distance does not fit.
bool writeNode(ByteWriter& trie, bool wide, const Name* first, const Name* last, size_t depth) {
  struct Child {
    const Name *first, *last;
    size_t value;  // its position
  };
  std::vector<Child> children;
  const size_t node = trie.position();
  trie.u8(0);
  const auto put = [&](uint32_t value) { wide ? trie.u32(value) : trie.u16(static_cast<uint16_t>(value)); };
  for (const Name* name = first; name != last;) {
    const Name* next = std::find_if(name, last, [&](const Name& n) { return n.text[depth] != name->text[depth]; });
    trie.u8(static_cast<uint8_t>(name->text[depth]));
    children.push_back({name, next, trie.position()});
    put(name->text[depth] == '\0' ? name->index : 0);
    name = next;
  }
  trie.patch(node, static_cast<uint8_t>(children.size()));
  for (const Child& child : children) {
    if (child.first->text[depth] == '\0') continue;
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
  if (twin != names.end())
    throw std::runtime_error("two files differ only in case: " + toUtf8(entries[twin->index].name));

  ByteWriter trie;
  bool wide = names.size() > UINT16_MAX;
  if (wide || !writeNode(trie, false, names.data(), names.data() + names.size(), 0)) {
    wide = true;
    trie = {};
    writeNode(trie, true, names.data(), names.data() + names.size(), 0);
  }
  index.u8(wide);
  index.u32(static_cast<uint32_t>(trie.position()));
  index.bytes(trie.data());
}

size_t sharedStart(const std::vector<PackEntry>& entries) {
  if (entries.empty()) return 0;
  const Bytes& first = entries[0].data;
  size_t length = std::min<size_t>(first.size(), 255);
  for (const PackEntry& entry : entries) {
    length = std::min(length, entry.data.size());
    length = std::mismatch(first.begin(), first.begin() + length, entry.data.begin()).first - first.begin();
  }
  return length;
}

// What the archive holds of an entry.
Bytes storedForm(ByteView data, const PackOptions& options, uint32_t key, bool& packed) {
  Bytes plain(data.begin(), data.end());
  if (options.firstWords) scrambleFirstWords(plain, key);
  if (options.scramble) scrambleBytes(plain);
  std::optional<Bytes> small = options.compress ? lzssPack(plain) : std::nullopt;
  // Movies and music hardly get smaller; as they are, the game reads them piece by piece.
  packed = small && small->size() < plain.size() - plain.size() / 16;
  return packed ? std::move(*small) : plain;
}

}  // namespace

Bytes packArchive(std::string_view archiveName, const std::vector<PackEntry>& entries, const PackOptions& options) {
  const YrcKeys keys = yrcKeys(archiveName, options.key1, options.key2);
  const size_t start = options.shareStart ? sharedStart(entries) : 0;
  const uint32_t flags = (options.units ? kYrcUnits : 0) | (options.names ? kYrcNames : 0) |
                         (options.firstWords ? kYrcFirstWords : 0) | (options.compress ? kYrcSizes : 0);
  const uint32_t unit = options.units ? kYrcUnit : 1;
  const auto padded = [&](uint64_t size) { return (size + unit - 1) / unit * unit; };

  ByteWriter index;
  index.u32(static_cast<uint32_t>(entries.size()));
  index.u8(static_cast<uint8_t>(start));
  if (start > 0) index.bytes(ByteView(entries[0].data).first(start));
  if (options.names) writeNames(index, entries);
  const size_t recordSize = options.compress ? 13 : 9;
  const uint64_t headSize = padded(8 + index.position() + entries.size() * recordSize);
  const uint64_t indexUnits = options.units ? headSize / unit : headSize - 8;

  Bytes data;
  for (const PackEntry& entry : entries) {
    if (entry.data.size() > UINT32_MAX) throw std::runtime_error("a file has more than 4 GiB");
    bool packed = false;
    const Bytes stored = storedForm(ByteView(entry.data).subspan(start), options, keys.archive, packed);
    const uint64_t position = (headSize + data.size()) / unit;
    if (position > UINT32_MAX || indexUnits > 0xFFFFFF)
      throw std::runtime_error("too much for one archive, try --units");
    index.u8(options.scramble);
    index.u32(static_cast<uint32_t>(position));
    index.u32(static_cast<uint32_t>(packed ? stored.size() : entry.data.size()));
    if (options.compress) index.u32(static_cast<uint32_t>(entry.data.size()));
    data.insert(data.end(), stored.begin(), stored.end());
    data.resize(padded(data.size()));
  }

  Bytes scrambled = index.take();
  scrambled.resize(headSize - 8);
  scrambleIndex(scrambled, keys.index);
  ByteWriter archive;
  archive.text("YRC1");
  archive.u32((static_cast<uint32_t>(indexUnits) | flags << 24) ^ keys.index);
  archive.bytes(scrambled);
  archive.bytes(data);
  return archive.take();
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
  if (!keys.empty() && std::sscanf(keys.c_str(), "%i,%i", reinterpret_cast<int*>(&options.key1),
                                   reinterpret_cast<int*>(&options.key2)) != 2)
    throw UsageError("--keys wants two numbers");
  const std::vector<std::string>& files = arguments.files(2);

  std::vector<std::string> paths;
  for (const auto& file : std::filesystem::recursive_directory_iterator(files[0]))
    if (file.is_regular_file()) paths.push_back(std::filesystem::relative(file.path(), files[0]).generic_string());
  std::sort(paths.begin(), paths.end());
  std::vector<PackEntry> entries;
  for (const std::string& path : paths) {
    PackEntry entry;
    if (!fromUtf8Exactly(path, entry.name)) throw std::runtime_error("a game cannot know this name: " + path);
    for (size_t at = 0; (at = findCharacter(entry.name, '/', at)) != std::string::npos;) entry.name[at] = '\\';
    entry.data = readFile(files[0] + '/' + path);
    entries.push_back(std::move(entry));
  }
  writeFile(files[1], packArchive(fromUtf8(std::filesystem::path(files[1]).filename().string()), entries, options));
  return 0;
}

}  // namespace vn::gamekit
