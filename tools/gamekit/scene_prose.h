// What the prose of scenes may hold that only looks like something else.
#pragma once

#include <string_view>

namespace vn::gamekit {

inline constexpr std::string_view kWideBlank = "　";
std::string_view withoutBlanks(std::string_view text);  // that it begins with

// Whether "//" stands there behind text and a blank, and is meant to begin a comment. Faces have such signs, too, as
// (//▽//) and ///, and so have addresses and quotes.
bool beginsComment(std::string_view line, size_t at);

}  // namespace vn::gamekit
