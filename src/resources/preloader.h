// Loads a batch of files into numbered slots on a thread of its own while the game goes on. Scripts have one, and an
// animated background has one. Called from the game thread.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "resources/file_object.h"

namespace vn {

class FilePreloader {
 public:
  explicit FilePreloader(FileSystem& files, BlockAllocator& memory = heapBlocks());
  ~FilePreloader();
  FilePreloader(const FilePreloader&) = delete;

  int Allocate(uint16_t count);             // drops the old slots; 0, or 1 without memory
  void Release();                           // waits for the file being loaded; the rest of the batch is dropped
  void SetFolder(std::string_view folder);  // names are relative to it from now on; empty: used as they are
  // 0; 1 no such range; 2 a batch is still loading; 3 the thread cannot start. The names are copied.
  int Queue(uint16_t start, std::span<const std::string> names);
  // Until the batch is there, or `goesOn` says no; false when none was loading.
  bool Wait(const std::function<bool()>& goesOn = [] { return true; });
  // Null and 0 while the slot is pending, has failed, or does not exist.
  const uint8_t* GetData(uint16_t slot) const;
  uint32_t GetSize(uint16_t slot) const;
  int ReleaseRange(uint16_t start,
                   uint16_t count);  // drops what is loaded; how many are still pending, -1 without slots

 private:
  class Loader;
  struct Slot;
  const Slot* ready(uint16_t slot) const;

  FileSystem& files_;
  BlockAllocator& memory_;
  std::unique_ptr<Slot[]> slots_;
  uint16_t count_ = 0, start_ = 0, queued_ = 0;
  std::string folder_;
  std::unique_ptr<Loader> loader_;
};

}  // namespace vn
