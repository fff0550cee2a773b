// An opened archive of any kind, and the decoder that opens archives of one kind. Several threads may read one archive
// at the same time. Names are relative to the folder that the archive stands for; case does not matter.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "resources/memory_block.h"
#include "resources/stream.h"
#include "words/args.h"

namespace vn {

// Result codes of the file system and of archive readers; 0 is success.
enum EYadErrorCode : int32_t {
  kYadNotStreamable = -3,  // the entry is packed or empty: read it whole
  kYadNoOperation = -2,    // the reader does not offer this
  kYadOk = 0,
  kYadBadFormat = 1,    // no decoder accepts the file, or a plug-in failed
  kYadEmpty = 2,        // the entry has no data
  kYadNotFound = 3,     // or it cannot be opened
  kYadBadArgument = 5,  // no such path, unknown option
  kYadSeekFailed = 6,
  kYadReadFailed = 7,
  kYadNoMemory = 8,   // also for an empty file on disk
  kYadNoSize = 10,    // or more than 4 GiB
  kYadSameName = 10,  // two entries of an archive
  kYadUnpackFailed = 12,
  kYadOther = 14,
};

struct ArchiveEntryInfo {
  uint32_t index = 0;
  uint32_t storedSize = 0, fullSize = 0;
  uint32_t time = 0;      // seconds since 1970, 0 when the archive keeps none
  uint32_t checksum = 0;  // 0 when there is none
  uint64_t position = 0;  // of the data in the archive file
  uint8_t kind = 8;
  uint8_t scrambled = 0;
  bool packed = false;
};

struct ArchiveEntry {
  std::string name;
  ArchiveEntryInfo info;
};

// How entries without a name are called: "000007.DAT".
std::string numberedEntryName(uint32_t index);

// (done, total): (0, 1) before the data are read and (1, 1) after. May be empty.
using ReadProgress = std::function<void(uint32_t, uint32_t)>;

class ArchiveReader {
 public:
  virtual ~ArchiveReader() = default;
  virtual uint32_t GetEntryCount() const = 0;
  // Entries in index order; empty when the reader keeps no such list.
  virtual std::span<const ArchiveEntry> GetEntryList() const { return {}; }
  virtual bool HasName(std::string_view name) const = 0;
  // Null when there is no such entry or the reader keeps no records.
  virtual const ArchiveEntry* FindEntryInfo(std::string_view name) const = 0;
  virtual const ArchiveEntry* GetEntryInfo(uint32_t index) const = 0;
  // 0, or a code; the block is then empty.
  virtual int ReadEntryByName(std::string_view name, BlockAllocator& memory, MemoryBlock& block,
                              const ReadProgress& progress = {}) const = 0;
  virtual int ReadEntryByIndex(uint32_t index, BlockAllocator& memory, MemoryBlock& block,
                               const ReadProgress& progress = {}) const = 0;
  // Null with the code in `error` (when given). The stream may outlive the reader.
  virtual std::unique_ptr<Stream> OpenEntryStreamByName(std::string_view name, int* error = nullptr) const = 0;
  virtual std::unique_ptr<Stream> OpenEntryStreamByIndex(uint32_t index, int* error = nullptr) const = 0;
  // The kind of option, then its values. -2: there are none.
  virtual int SetOptionArgs(const Args&) { return kYadNoOperation; }
  // In index order, read anew each time; empty for entries without a name.
  virtual std::vector<std::string> GetNames() const {
    std::vector<std::string> names;
    for (const ArchiveEntry& entry : GetEntryList()) names.push_back(entry.name);
    return names;
  }
};

class ArchiveDecoderObject {
 public:
  virtual ~ArchiveDecoderObject() = default;
  // Null with the code in `error` when the file is not such an archive.
  virtual std::unique_ptr<ArchiveReader> OpenArchive(std::string_view fullPath, std::shared_ptr<HostFile> file,
                                                     int& error) = 0;
};

}  // namespace vn
