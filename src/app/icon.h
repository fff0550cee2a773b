// The program's own icon, for its window.
#pragma once

#include "platform/window.h"

namespace vn {

CursorImage makeIcon();

}  // namespace vn
