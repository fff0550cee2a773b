// Text in code page 932, the only encoding inside the engine. A character has one or two bytes, and the second may be
// '\', '@' or '[': step by characters, always. Conversion from and to UTF-8 lies in platform/encoding.h.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace vn {

constexpr bool isLeadByte(unsigned char c) { return (c >= 0x81 && c <= 0x9F) || (c >= 0xE0 && c <= 0xFC); }

// Bytes of the character at `at`: 1 or 2, and 0 at the end. A lead byte with nothing behind it counts as 1.
size_t characterLength(std::string_view text, size_t at);
// Code of the character at `at`: one byte, or lead << 8 | trail.
uint16_t characterAt(std::string_view text, size_t at);
// Position of the single-byte character `c`, never found inside a double-byte one; npos when absent.
size_t findCharacter(std::string_view text, char c, size_t from = 0);
size_t findLastCharacter(std::string_view text, char c);
// At most `bytes` bytes, cut between two characters.
std::string_view cutToBytes(std::string_view text, size_t bytes);

// Upper and lower case of single-byte letters and of full-width Latin, Greek and Cyrillic letters.
std::string toUpper(std::string_view text);
std::string toLower(std::string_view text);
// Orders by character codes without regard to case: below, equal or above 0.
int compareIgnoringCase(std::string_view a, std::string_view b);

// The old system's wildcards for file names, ignoring case: '*', '?', and "*.*" for everything.
bool matchesPattern(std::string_view name, std::string_view pattern);

}  // namespace vn
