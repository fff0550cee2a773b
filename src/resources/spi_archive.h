// Archives that a plug-in reads (spi_plugin.h). The file system owns their decoder; mounted ones outlive it.
#pragma once

#include <string>
#include <vector>

#include "resources/file_system.h"

namespace vn {

constexpr uint32_t kSpiArchiveType = 3;  // of all such decoders

// 0; 5 when the library does not export what it must. It stays loaded as long as `files`.
int registerSpiArchives(FileSystem& files, Library& library, std::vector<std::string> extensions, std::string typeName);

}  // namespace vn
