// What an input method says, in UTF-8, as the events of the window that games get.
#pragma once

#include <string_view>

#include "platform/window.h"

namespace vn {

WindowEvent typedText(std::string_view utf8);  // without the characters that games cannot write; their number is told
// What is not yet finished. `start` and `count` are characters: the clause, or with a count of 0 the cursor.
WindowEvent composedText(std::string_view utf8, int32_t start, int32_t count);

}  // namespace vn
