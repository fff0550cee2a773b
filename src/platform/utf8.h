// Tells texts in UTF-8 from those of code page 932, which authors' files may have as well.
#pragma once

#include <cstddef>
#include <string_view>

namespace vn {

inline constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";  // with which some editors begin a file

size_t utf8Length(std::string_view text, size_t at);  // of the character that begins there; 0: it is none
bool isUtf8(std::string_view text);                   // with at least one character that is not ASCII

}  // namespace vn
