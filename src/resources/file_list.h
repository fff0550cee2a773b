// What lies in a folder on disk, with or without everything below it. Scripts have one and read its records by index.
#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "resources/file_system.h"

namespace vn {

enum class FolderMode : uint8_t { kFilesOnly = 0, kBoth = 1, kFoldersOnly = 2 };  // other values count as kBoth

struct FileListRecord {
  const char* name;    // relative to the scanned folder; a folder's name ends in '\'
  CalendarTime time;   // last write, local
  uint32_t size;       // low 32 bits, 0 for a folder
  uint8_t attributes;  // 16 folder, 8 archive, 4 system, 2 hidden, 1 read-only
};

class FileList {
 public:
  // Names lie in `memory`: the list of scripts passes the memory that scripts can see.
  explicit FileList(FileSystem& files, BlockAllocator& memory = heapBlocks()) : files_(files), memory_(memory) {}

  // The number of records. Without a folder: the base directory; without a pattern: everything. The pattern chooses
  // files only; one with folders in it ("SAVE\*.SAV") lists the files there, without these folders in their names. Each
  // folder is followed by what lies below it, then come the files. A bad path gives 0 and keeps the
  // old list.
  // `goesOn` is asked before each folder; once it says no, there is nothing in the list.
  uint32_t Scan(
      std::optional<std::string_view> folder, std::optional<std::string_view> pattern, FolderMode mode, bool recursive,
      const std::function<bool()>& goesOn = [] { return true; });
  const FileListRecord* GetEntry(uint32_t index) const { return index < records_.size() ? &records_[index] : nullptr; }
  const char* GetName(uint32_t index) const { return index < records_.size() ? records_[index].name : nullptr; }
  void Clear();

 private:
  struct Scanned;
  FileSystem& files_;
  BlockAllocator& memory_;
  std::vector<FileListRecord> records_;
  MemoryBlock names_;
};

}  // namespace vn
