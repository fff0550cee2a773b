/*
 * Opens YRC archives and reads their entries, whole or as streams. Opening decodes the index,
 * checks its records against the length of the file and keeps views of the trie of names and of
 * the record table; later lookups and reads only consult these. Both ways of reading undo the same
 * layers: the bytes are unscrambled first, then the first words, and the common prefix, which is
 * stored once in the index, goes in front. Packed entries are unpacked before that and can only be
 * read whole.
 */
#include "resources/yrc_archive.h"

#include <algorithm>

#include "base/lzss.h"
#include "base/text.h"
#include "base/trie.h"
#include "resources/file_system.h"
#include "resources/yrc_format.h"

namespace vn {

namespace {

// A plain entry, read straight from the archive. Its first bytes, which are put together, wait in `head`.
class ArchiveEntryStream : public Stream {
 public:
  ArchiveEntryStream(std::shared_ptr<HostFile> file, uint32_t size, Bytes head, uint64_t base, bool scrambled)
      : Stream(size), file_(std::move(file)), head_(std::move(head)), base_(base), scrambled_(scrambled) {}

 private:
  // A read may begin in the head and end in the file. With a head of 266 bytes, 20 bytes from
  // position 260 take 6 from the head and 14 from the archive, starting at base_.
  size_t readAt(uint32_t position, std::span<uint8_t> target) override {
    size_t done = 0;
    if (position < head_.size()) {
      done = std::min(target.size(), head_.size() - position);
      std::copy_n(head_.begin() + position, done, target.begin());
    }
    const std::span<uint8_t> rest = target.subspan(done);
    if (rest.empty()) return done;
    // `done` is added before the head is subtracted: when something is left to read, the sum has
    // reached the end of the head, so the offset does not fall below 0.
    const size_t read = file_->readAt(base_ + (position + done - head_.size()), rest);
    // Works on each byte by itself, so a read may start anywhere. Only the bytes that arrived are
    // changed.
    if (scrambled_) unscrambleBytes(rest.first(read));
    return done + read;
  }

  std::shared_ptr<HostFile> file_;
  Bytes head_;
  uint64_t base_;  // position in the archive of what follows the head
  bool scrambled_;
};

class YrcArchive : public ArchiveReader {
 public:
  // 0, or a code; the archive is then of no use.
  int open(std::string_view path, std::shared_ptr<HostFile> file, bool keepRecords, uint32_t key1, uint32_t key2);

  uint32_t GetEntryCount() const override { return count_; }
  std::span<const ArchiveEntry> GetEntryList() const override { return entries_; }
  std::vector<std::string> GetNames() const override;
  bool HasName(std::string_view name) const override { return find(name) >= 0; }
  // Searches the kept records, so it finds nothing unless the archive was opened with
  // `keepRecords`. HasName asks the trie instead.
  const ArchiveEntry* FindEntryInfo(std::string_view name) const override {
    const auto found = std::find_if(entries_.begin(), entries_.end(), [&](const ArchiveEntry& entry) {
      return compareIgnoringCase(entry.name, name) == 0;
    });
    return found == entries_.end() ? nullptr : &*found;
  }
  const ArchiveEntry* GetEntryInfo(uint32_t index) const override {
    return index < entries_.size() ? &entries_[index] : nullptr;
  }
  int ReadEntryByName(std::string_view name, BlockAllocator& memory, MemoryBlock& block,
                      const ReadProgress& progress) const override {
    const int64_t index = find(name);
    return index < 0 ? kYadNotFound : read(static_cast<uint32_t>(index), memory, block, progress);
  }
  int ReadEntryByIndex(uint32_t index, BlockAllocator& memory, MemoryBlock& block,
                       const ReadProgress& progress) const override {
    return index >= count_ ? kYadNotFound : read(index, memory, block, progress);
  }
  std::unique_ptr<Stream> OpenEntryStreamByName(std::string_view name, int* error) const override {
    const int64_t index = find(name);
    // An unknown name becomes the index count_, which is out of range and so is reported as not
    // found.
    return OpenEntryStreamByIndex(index < 0 ? count_ : static_cast<uint32_t>(index), error);
  }
  std::unique_ptr<Stream> OpenEntryStreamByIndex(uint32_t index, int* error) const override;

 private:
  int64_t find(std::string_view name) const;  // index, or -1
  ArchiveEntryInfo info(uint32_t index) const;
  bool isInFile(const ArchiveEntryInfo& entry) const;
  int read(uint32_t index, BlockAllocator& memory, MemoryBlock& block, const ReadProgress& progress) const;

  std::shared_ptr<HostFile> file_;
  uint64_t fileSize_ = 0;
  uint8_t flags_ = 0;
  uint32_t key_ = 0, count_ = 0;
  Bytes index_;
  // They point into index_, which must not be resized once they are set.
  ByteView prefix_, trie_, table_;  // in the index
  bool wide_ = false;
  std::vector<ArchiveEntry> entries_;
};

int YrcArchive::open(std::string_view path, std::shared_ptr<HostFile> file, bool keepRecords, uint32_t key1,
                     uint32_t key2) {
  file_ = std::move(file);
  fileSize_ = file_->size();
  uint8_t head[8];
  if (file_->readAt(0, head) != sizeof head) return kYadReadFailed;
  ByteReader header(head);
  if (asText(header.bytes(4)) != "YRC1") return kYadBadFormat;
  const YrcKeys keys = yrcKeys(path, key1, key2);
  // The keys depend on the file's name, so an archive that is renamed no longer opens with the
  // same key words.
  key_ = keys.archive;
  const uint32_t word = header.u32() ^ keys.index;
  flags_ = word >> 24;
  uint64_t length = word & 0xFFFFFF;
  // The length counts the header too. 2 units are 4096 bytes, of which 4088 are the index; 0 units
  // give 0, as the maximum keeps the subtraction from wrapping.
  if (flags_ & kYrcUnits) length = std::max<uint64_t>(length * kYrcUnit, sizeof head) - sizeof head;
  // Wrong keys give any length: look at the file before taking memory.
  if (length + sizeof head > fileSize_) return kYadReadFailed;
  index_.resize(length);
  if (file_->readAt(sizeof head, index_) != length) return kYadReadFailed;
  // Must come before the parsing below, and after the whole index is read, since the key changes
  // from word to word.
  scrambleIndex(index_, keys.index);

  ByteReader index(index_);
  count_ = index.u32();
  prefix_ = index.bytes(index.u8());
  if (flags_ & kYrcNames) {
    wide_ = index.u8() != 0;
    trie_ = index.bytes(index.u32());
  }
  const size_t recordSize = flags_ & kYrcSizes ? 13 : 9;
  // Dividing avoids a product that a wrong count could make huge: 100 bytes left hold at most 11
  // records of 9 bytes. Reads past the end are noticed here too, before the table is taken.
  if (!index.ok() || count_ > index.left() / recordSize) return kYadBadFormat;
  table_ = index.bytes(count_ * recordSize);
  // The index stands in front: it is whole even when a download broke off behind it.
  for (uint32_t i = 0; i < count_; ++i)
    if (!isInFile(info(i))) return kYadReadFailed;

  if (keepRecords) {
    // Entries that the trie does not name, or all of them when there is no trie, come back empty
    // and get a name made from their number.
    std::vector<std::string> names = GetNames();
    entries_.reserve(count_);
    for (uint32_t i = 0; i < count_; ++i)
      entries_.push_back({names[i].empty() ? numberedEntryName(i) : std::move(names[i]), info(i)});
  }
  return kYadOk;
}

int64_t YrcArchive::find(std::string_view name) const {
  const int64_t index = trie_.empty() ? -1 : trieLookup(trie_, wide_, name, CaseFold::kLower);
  // A damaged trie can give a value beyond the table, which counts as not found. The comparison is
  // made in 64 bits, so -1 stays -1.
  return index < count_ ? index : -1;
}

// The names by index, depth first through the trie. A sound trie has no more entries than bytes and leads to each node
// once; a damaged one may lead anywhere, and the walk then ends with the names found so far.
std::vector<std::string> YrcArchive::GetNames() const {
  std::vector<std::string> names(count_);
  // One byte for the character and a value of 4 or 2 bytes.
  const size_t entrySize = wide_ ? 5 : 3;
  size_t steps = trie_.size() / entrySize;
  struct Level {
    size_t next;  // the next entry of the node
    int left;
  };
  std::vector<Level> levels;
  std::string name;  // the characters that lead to the last level
  // A node begins with the number of its entries, and they follow at once. An offset outside the
  // trie or too deep a path is refused; for an empty trie that holds even for the root.
  const auto enter = [&](uint64_t node) {
    const bool sound = node < trie_.size() && levels.size() <= kMaxPath;
    if (sound) levels.push_back({node + 1, trie_[node]});
    return sound;
  };
  enter(0);
  while (!levels.empty() && steps > 0) {
    // The reference is good only until enter() adds a level, which may move the vector. So
    // everything is done with it before that call.
    Level& level = levels.back();
    if (level.left == 0) {
      levels.pop_back();
      // The root was reached without a character, so there is none to take away when it ends.
      if (!name.empty()) name.pop_back();
      continue;
    }
    --level.left;
    --steps;
    // A subspan must not begin behind the end, which a damaged node could cause; an empty one
    // makes the reads fail and the walk stop.
    ByteReader entry(trie_.subspan(std::min(level.next, trie_.size())));
    const char character = static_cast<char>(entry.u8());
    const uint32_t value = wide_ ? entry.u32() : entry.u16();
    // The value of a branch counts from behind its entry: for an entry at 1 with values of 16
    // bits, `next` becomes 4, and a value of 10 leads to the node at 14.
    level.next += entrySize;
    if (!entry.ok()) break;
    // The character 0 ends a name, and its value is then the index of the entry.
    if (character == '\0') {
      if (value < count_) names[value] = name;
    } else if (enter(uint64_t{level.next} + value)) {
      // Added only when the level was entered, so that the name stays one character shorter than
      // the number of levels.
      name += character;
    }
  }
  return names;
}

// Decodes a record from the table at each call. The index must be below count_, which callers
// check first.
ArchiveEntryInfo YrcArchive::info(uint32_t index) const {
  const size_t recordSize = flags_ & kYrcSizes ? 13 : 9;
  ByteReader record(table_.subspan(index * recordSize, recordSize));
  ArchiveEntryInfo info;
  info.index = index;
  info.scrambled = record.u8();
  // In 64 bits, since units can reach past 4 GiB: position 3 in units is byte 6144.
  info.position = uint64_t{record.u32()} * (flags_ & kYrcUnits ? kYrcUnit : 1);
  info.storedSize = info.fullSize = record.u32();
  if (flags_ & kYrcSizes)
    if (const uint32_t full = record.u32()) info.fullSize = full;
  info.packed = info.storedSize != info.fullSize;
  return info;
}

// Plain entries lie in the file without the prefix. With a prefix of 16 bytes, one of 100 needs
// 84, so in a file of 1000 bytes it may start at 916 at the latest. An entry without stored data
// passes wherever its position points.
bool YrcArchive::isInFile(const ArchiveEntryInfo& entry) const {
  // An entry shorter than the prefix would otherwise make the subtraction wrap.
  const uint64_t prefix = std::min<uint64_t>(prefix_.size(), entry.fullSize);
  const uint64_t size = entry.packed ? entry.storedSize : entry.fullSize - prefix;
  return entry.storedSize == 0 || (entry.position <= fileSize_ && size <= fileSize_ - entry.position);
}

int YrcArchive::read(uint32_t index, BlockAllocator& memory, MemoryBlock& block, const ReadProgress& progress) const {
  const ArchiveEntryInfo entry = info(index);
  if (entry.storedSize == 0) return kYadEmpty;
  // Must come before the subtraction in the next step, which would wrap.
  if (entry.fullSize < prefix_.size()) return kYadUnpackFailed;
  const uint32_t size = entry.fullSize - static_cast<uint32_t>(prefix_.size());
  // Packed data grow to less than 9 times their size: no memory is taken for what cannot be.
  if (entry.packed && size / 9 > entry.storedSize) return kYadUnpackFailed;

  MemoryBlock loaded(memory, entry.fullSize);
  if (!loaded) return kYadNoMemory;
  if (progress) progress(0, 1);
  // Leaves room for the prefix, so the data are read or unpacked where they will stay.
  const std::span<uint8_t> data(loaded.data() + prefix_.size(), size);
  if (entry.packed) {
    // Needed only during the unpacking, so it comes from the heap and not from the caller's
    // memory.
    MemoryBlock packed(heapBlocks(), entry.storedSize);
    if (!packed) return kYadNoMemory;
    if (file_->readAt(entry.position, {packed.data(), packed.size()}) != packed.size()) return kYadReadFailed;
    if (!lzssUnpack(packed.bytes(), data)) return kYadUnpackFailed;
  } else if (file_->readAt(entry.position, data) != data.size()) {
    return kYadReadFailed;
  }
  // This order matters: swapping the halves of a byte after the key was applied gives something
  // else than before it. Both steps leave out the prefix, so the key begins with the first byte
  // behind it.
  if (entry.scrambled) unscrambleBytes(data);
  if (flags_ & kYrcFirstWords) scrambleFirstWords(data, key_);
  std::copy(prefix_.begin(), prefix_.end(), loaded.data());
  if (progress) progress(1, 1);
  // Only now does the caller's block change; the failures above leave it as it was.
  block = std::move(loaded);
  return kYadOk;
}

std::unique_ptr<Stream> YrcArchive::OpenEntryStreamByIndex(uint32_t index, int* error) const {
  int unused;
  int& code = error ? *error : unused;
  // The code is set ahead of each test, so that a plain return reports the right one.
  code = kYadNotFound;
  if (index >= count_) return nullptr;
  const ArchiveEntryInfo entry = info(index);
  code = kYadNotStreamable;
  if (entry.storedSize == 0 || entry.packed) return nullptr;
  code = kYadReadFailed;
  const uint64_t size = entry.fullSize;
  if (size < prefix_.size()) return nullptr;

  Bytes head(prefix_.begin(), prefix_.end());
  // The key for these words depends on their distance from the start, so they cannot be decoded in
  // the middle of a read. They are decoded here, once, and kept in the head.
  if (flags_ & kYrcFirstWords) {
    head.resize(std::min<uint64_t>(head.size() + kYrcFirstWordsLength, size));
    const std::span<uint8_t> data = std::span(head).subspan(prefix_.size());
    if (file_->readAt(entry.position, data) != data.size()) return nullptr;
    if (entry.scrambled) unscrambleBytes(data);
    scrambleFirstWords(data, key_);
  }
  code = kYadOk;
  // What the head took from the file is skipped. With a prefix of 16 bytes and a long entry, the
  // head has 272 and the rest begins 256 behind the position; without the flag it begins at the
  // position.
  const uint64_t base = entry.position + (head.size() - prefix_.size());
  return std::make_unique<ArchiveEntryStream>(file_, entry.fullSize, std::move(head), base, entry.scrambled != 0);
}

}  // namespace

// Fills up to six digits: 42 gives "000042.DAT", and 1234567 keeps its seven.
std::string numberedEntryName(uint32_t index) {
  const std::string digits = std::to_string(index);
  return std::string(digits.size() < 6 ? 6 - digits.size() : 0, '0') + digits + ".DAT";
}

// Uses the options as they are now; archives that are already open keep theirs.
std::unique_ptr<ArchiveReader> YrcDecoderObject::OpenArchive(std::string_view fullPath, std::shared_ptr<HostFile> file,
                                                             int& error) {
  auto archive = std::make_unique<YrcArchive>();
  error = archive->open(fullPath, std::move(file), records_, key1_, key2_);
  return error ? nullptr : std::move(archive);
}

int YrcDecoderObject::SetArchiveOptionArgs(const Args& args) {
  switch (args.number(0)) {
    case 0:
      records_ = args.byte(1) != 0;
      return 0;
    case 1:
      key1_ = args.word(1);
      key2_ = args.word(2);
      return 0;
  }
  return kYadBadArgument;
}

// The callback shares the decoder with the file system, so the options reach the very object that
// opens the archives.
void registerYrcDecoder(FileSystem& files) {
  auto decoder = std::make_shared<YrcDecoderObject>();
  files.RegisterYadDecoder(decoder, {"YRC"}, "YRC format", 1,
                           [decoder](const Args& args) { return decoder->SetArchiveOptionArgs(args); });
}

}  // namespace vn
