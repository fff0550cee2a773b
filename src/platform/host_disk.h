// The host's files, for every platform of this system. In virtual time what is written carries the virtual calendar's
// moment. Only for the platforms' own sources.
#pragma once

#include <memory>

#include "platform/disk.h"

namespace vn {

// Without a folder of its own for temporary files it uses the system's.
std::unique_ptr<Disk> makeHostDisk(const HostPath& temporaryFolder = {});

}  // namespace vn
