/*
 * Makes archives readable through two C functions that a plug-in library exports. Registration
 * looks the functions up and gives them to a decoder, which makes one reader for each archive. A
 * reader asks for the list of files once, when it opens, and answers lookups from its own copy;
 * only the data of an entry take another call, with the position from its record. The decoder and
 * its readers share one plug-in object, so its lock lets one call at a time into the library,
 * whichever archive it is for.
 */
#include "resources/spi_archive.h"

#include <unordered_map>

#include "base/bytes.h"
#include "base/text.h"
#include "platform/threads.h"
#include "resources/spi_plugin.h"

namespace vn {

namespace {

// Both pointers are filled and tested before a decoder gets this, so the calls below do not test
// them again.
struct ArchivePlugin {
  decltype(GetArchiveInfo)* list;
  decltype(GetFile)* read;
  Lock lock;  // such libraries know one thread at a time
};

// `user` is the address of the ReadProgress that read() was given, which lives until the plug-in
// returns. The answer 0 tells the plug-in to go on, so a read is not stopped from here.
int32_t forwardProgress(int32_t done, int32_t total, void* user) {
  const auto& progress = *static_cast<const ReadProgress*>(user);
  if (progress) progress(static_cast<uint32_t>(done), static_cast<uint32_t>(total));
  return 0;
}

class SpiArchive : public ArchiveReader {
 public:
  SpiArchive(std::shared_ptr<ArchivePlugin> plugin, HostPath path)
      : plugin_(std::move(plugin)), path_(std::move(path)) {}

  // Must succeed before the reader is handed out, since the lookups rest on what it fills in.
  int open() {  // 0, or a code; the archive is then of no use
    void* files = nullptr;
    {
      // The lock covers the plug-in's call alone. The block that comes back belongs to this
      // reader, so it is taken apart without holding up other threads.
      ScopedHold hold(plugin_->lock);
      if (plugin_->list(path_.c_str(), 0, 0, &files) != 0 || !files) return kYadBadFormat;
    }
    const ForeignBlock block(files);
    ByteReader records(block.bytes());
    // Ends at a record that begins with 0 or when less than a whole record is left. A record has
    // 428 bytes, so a block of 1000 bytes without an end mark gives two entries and its last 144
    // bytes are ignored.
    while (records.left() >= sizeof(SpiFileInfo) && add(records.bytes(sizeof(SpiFileInfo)))) {
    }
    if (entries_.empty()) return kYadEmpty;
    // The map keeps one key for names that differ only in case: "a.txt" and "A.TXT" make two
    // entries but one key, and the sizes then differ.
    return byName_.size() == entries_.size() ? kYadOk : kYadSameName;
  }

  uint32_t GetEntryCount() const override { return static_cast<uint32_t>(entries_.size()); }
  std::span<const ArchiveEntry> GetEntryList() const override { return entries_; }
  bool HasName(std::string_view name) const override { return FindEntryInfo(name) != nullptr; }
  // The pointer leads into entries_, which does not change after open(), so it holds as long as
  // the reader does.
  const ArchiveEntry* FindEntryInfo(std::string_view name) const override {
    const auto found = byName_.find(toUpper(name));
    return found == byName_.end() ? nullptr : &entries_[found->second];
  }
  const ArchiveEntry* GetEntryInfo(uint32_t index) const override {
    return index < entries_.size() ? &entries_[index] : nullptr;
  }
  int ReadEntryByName(std::string_view name, BlockAllocator& memory, MemoryBlock& block,
                      const ReadProgress& progress) const override {
    return read(FindEntryInfo(name), memory, block, progress);
  }
  int ReadEntryByIndex(uint32_t index, BlockAllocator& memory, MemoryBlock& block,
                       const ReadProgress& progress) const override {
    return read(GetEntryInfo(index), memory, block, progress);
  }
  // A plug-in gives whole files only.
  std::unique_ptr<Stream> OpenEntryStreamByName(std::string_view name, int* error) const override {
    if (error) *error = HasName(name) ? kYadNotStreamable : kYadNotFound;
    return nullptr;
  }
  std::unique_ptr<Stream> OpenEntryStreamByIndex(uint32_t index, int* error) const override {
    if (error) *error = index < entries_.size() ? kYadNotStreamable : kYadNotFound;
    return nullptr;
  }

 private:
  // The fields are taken one after another, so these steps must keep the order of SpiFileInfo.
  bool add(ByteView record) {  // false: it ends the list
    if (record[0] == 0) return false;
    ByteReader reader(record);
    reader.skip(sizeof SpiFileInfo::method);
    ArchiveEntry entry;
    // Taken before the entry is appended, so the index equals its place in entries_.
    entry.info.index = GetEntryCount();
    entry.info.position = reader.u32();
    entry.info.storedSize = reader.u32();
    entry.info.fullSize = reader.u32();
    entry.info.packed = entry.info.storedSize != entry.info.fullSize;
    entry.info.time = reader.u32();
    entry.name = reader.fixedText(sizeof SpiFileInfo::path);
    // Done before the file name is added, so only the folder changes: "bg/" and "sky.png" become
    // "bg\sky.png".
    for (size_t at = 0; (at = findCharacter(entry.name, '/', at)) != std::string::npos;) entry.name[at] = '\\';
    entry.name += reader.fixedText(sizeof SpiFileInfo::name);
    entry.info.checksum = reader.u32();
    // Must come before the push, which moves the name out of `entry`.
    byName_.emplace(toUpper(entry.name), entry.info.index);
    entries_.push_back(std::move(entry));
    return true;
  }

  // Takes the null of a failed lookup as "not found". `block` is replaced only on success; after a
  // failure the caller still has what was in it.
  int read(const ArchiveEntry* entry, BlockAllocator& memory, MemoryBlock& block, const ReadProgress& progress) const {
    if (!entry) return kYadNotFound;
    const uint32_t size = entry->info.fullSize;
    if (size == 0) return kYadEmpty;
    void* data = nullptr;
    {
      constexpr uint32_t kIntoMemory = 0x100;
      ScopedHold hold(plugin_->lock);
      const int failed = callPlugin(1, [&] {
        // The position came from a 32-bit field, so the cast loses nothing. The const_cast only
        // fits the C signature: forwardProgress turns the pointer back into a const one.
        return plugin_->read(path_.c_str(), static_cast<uint32_t>(entry->info.position), &data, kIntoMemory,
                             forwardProgress, const_cast<ReadProgress*>(&progress));
      });
      if (failed || !data) return kYadBadFormat;
    }
    const ForeignBlock file(data);
    // The list promised `size` bytes. For 100 promised, a block of 90 fails, and of one of 120 the
    // first 100 are used.
    if (file.bytes().size() < size) return kYadReadFailed;
    // The caller chooses where the data lie, so they are copied out of the plug-in's block.
    MemoryBlock loaded(memory, size);
    if (!loaded) return kYadNoMemory;
    std::copy_n(file.bytes().begin(), size, loaded.data());
    block = std::move(loaded);
    return kYadOk;
  }

  // Shared, because a reader may outlive the decoder and still needs the functions and their lock.
  std::shared_ptr<ArchivePlugin> plugin_;
  HostPath path_;
  std::vector<ArchiveEntry> entries_;
  std::unordered_map<std::string, uint32_t> byName_;  // upper case
};

class SpiArchiveDecoder : public ArchiveDecoderObject {
 public:
  SpiArchiveDecoder(FileSystem& files, std::shared_ptr<ArchivePlugin> plugin)
      : files_(files), plugin_(std::move(plugin)) {}
  // The plug-in gets a path and opens the archive by itself, so the host file passed in is not
  // used.
  std::unique_ptr<ArchiveReader> OpenArchive(std::string_view fullPath, std::shared_ptr<HostFile>,
                                             int& error) override {
    auto archive = std::make_unique<SpiArchive>(plugin_, files_.paths().toExisting(fullPath).value_or(""));
    error = callPlugin(kYadOther, [&] { return archive->open(); });
    return error ? nullptr : std::move(archive);
  }

 private:
  FileSystem& files_;
  std::shared_ptr<ArchivePlugin> plugin_;
};

// Kind 0 asks for a list of the entries by their numbers, which these archives always have.
int32_t setArchiveOption(const Args& args) { return args.number(0) == 0 ? 0 : kYadBadArgument; }

}  // namespace

int registerSpiArchives(FileSystem& files, Library& library, std::vector<std::string> extensions,
                        std::string typeName) {
  auto plugin = std::make_shared<ArchivePlugin>();
  plugin->list = library.function<decltype(GetArchiveInfo)>("GetArchiveInfo");
  plugin->read = library.function<decltype(GetFile)>("GetFile");
  // Without both functions nothing is registered.
  if (!plugin->list || !plugin->read) return 5;
  return files.RegisterYadDecoder(std::make_shared<SpiArchiveDecoder>(files, std::move(plugin)), std::move(extensions),
                                  std::move(typeName), kSpiArchiveType, setArchiveOption);
}

}  // namespace vn
