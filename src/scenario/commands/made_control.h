// What the commands that make controls answer: the new one's handle, or 0, and then the log tells.
#pragma once

#include "framework/ui_object.h"
#include "platform/log.h"
#include "words/args.h"

namespace vn {

inline int32_t handleOfMade(const Args& args, const UiObject* control) {
  if (!control)
    logWarning("no control was made: SetControlCanvas comes first, and it needs a size, and its font or pictures");
  return static_cast<int32_t>(args.handles().handleOf(control, Family::kControl));
}

}  // namespace vn
