// Packs files into an archive of the engine's own kind, in every variant that the reader knows.
#pragma once

#include <string>
#include <vector>

#include "base/bytes.h"

namespace vn::gamekit {

struct PackEntry {
  std::string name;  // code page 932, folders separated by '\'
  Bytes data;
};

struct PackOptions {
  bool names = true;        // else entries are found by number only
  bool units = false;       // positions in units of 2048 bytes, for archives above 4 GiB
  bool scramble = false;    // hides the entries' bytes
  bool firstWords = false;  // hides their first 256 bytes
  bool compress = true;     // entries that get clearly smaller
  bool shareStart = false;  // keeps the bytes with which all entries begin only once
  uint32_t key1 = 0, key2 = 0;
};

// The keys come from the archive's name: under another one it cannot be read.
Bytes packArchive(std::string_view archiveName, const std::vector<PackEntry>& entries, const PackOptions& options);

}  // namespace vn::gamekit
