// The dialog that chooses a file or folder of the host.
#pragma once

#include <optional>
#include <string>

#include "platform/dialogs.h"
#include "platform/disk.h"
#include "platform/sdl/sdl_window.h"

namespace vn {

enum class Choose { kFileToOpen, kFileToSave, kFolder };

// The chosen host path; nothing when the player gave up.
std::optional<std::string> chooseFile(SdlWindow& window, Dialogs& dialogs, Disk& disk, const FileRequest& request,
                                      Choose what);

}  // namespace vn
