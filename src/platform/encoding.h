// Code page 932 and UTF-8. UTF-8 lives only on this side of the platform's headers and in source literals.
#pragma once

#include <string>
#include <string_view>

namespace vn {

// What has no counterpart becomes '?'.
std::string toUtf8(std::string_view text932);
std::string fromUtf8(std::string_view utf8);
// False when a character has no form in code page 932; `out` is then unchanged.
bool fromUtf8Exactly(std::string_view utf8, std::string& out);
// The same for texts that are read or typed: a yen sign is the backslash, which games show as one. In the name of a
// file it would begin a folder.
bool shownFromUtf8(std::string_view utf8, std::string& out);

// For literals: sjis("設定") in a source file gives the text as the engine keeps it.
inline std::string sjis(std::string_view utf8) { return fromUtf8(utf8); }

}  // namespace vn
