// The host's files, for every platform of this system. In virtual time what is written carries the virtual calendar's
// moment. Only for the platforms' own sources.
#pragma once

#include <memory>
#include <span>

#include "platform/disk.h"

namespace vn {

std::unique_ptr<Disk> makeHostDisk();

// A whole file, there until the program ends; empty when it cannot be read.
std::span<const uint8_t> mapFile(const HostPath& path);

}  // namespace vn
