// Packs files into an archive of the engine's own kind, in every variant that the reader knows.
#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace vn::gamekit {

struct PackEntry {
  std::string name;  // code page 932, folders separated by '\'
  Bytes data;
  std::string path = {};  // where the data lies, if it is not here: archives are larger than memories

  Bytes read(size_t most = SIZE_MAX) const;
  uint64_t size() const;
};

struct PackOptions {
  bool names = true;        // else entries are found by number only
  bool units = false;       // positions in units of 2048 bytes; archives above 4 GiB have them always
  bool scramble = false;    // hides the entries' bytes
  bool firstWords = false;  // hides their first 256 bytes
  bool compress = true;     // entries that get clearly smaller
  bool shareStart = false;  // keeps the bytes with which all entries begin only once
  uint32_t key1 = 0, key2 = 0;
};

// The keys come from the archive's name: under another one it cannot be read.
void writeArchive(std::ostream& to, std::string_view archiveName, const std::vector<PackEntry>& entries,
                  PackOptions options);
Bytes packArchive(std::string_view archiveName, const std::vector<PackEntry>& entries, const PackOptions& options);

}  // namespace vn::gamekit
