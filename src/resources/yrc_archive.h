// The engine's own archives ("YRC"): a scrambled index, with or without a trie of names, and entries that are plain or
// packed. The decoder opens them; register one with the file system as type id 1.
#pragma once

#include "resources/archive_reader.h"

namespace vn {

class YrcDecoderObject : public ArchiveDecoderObject {
 public:
  std::unique_ptr<ArchiveReader> OpenArchive(std::string_view fullPath, std::shared_ptr<HostFile> file,
                                             int& error) override;
  // For archives that are opened later. Kind 0: keep names and records of all entries (flag); kind 1: the two key
  // words.
  int SetArchiveOptionArgs(const Args& args);  // 0; 5 unknown kind

 private:
  bool records_ = false;
  uint32_t key1_ = 0, key2_ = 0;
};

// Registers the decoder with its options.
void registerYrcDecoder(class FileSystem& files);

}  // namespace vn
