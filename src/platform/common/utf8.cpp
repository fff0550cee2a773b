#include "platform/utf8.h"

namespace vn {

size_t utf8Length(std::string_view text, size_t at) {
  const auto first = static_cast<unsigned char>(text[at]);
  const size_t length = first < 0x80   ? 1
                        : first < 0xC2 ? 0
                        : first < 0xE0 ? 2
                        : first < 0xF0 ? 3
                        : first < 0xF5 ? 4
                                       : 0;
  for (size_t i = 1; i < length; ++i)
    if (at + i >= text.size() || (text[at + i] & 0xC0) != 0x80) return 0;
  return length;
}

bool isUtf8(std::string_view text) {
  bool more = false;
  for (size_t at = 0, length; at < text.size(); at += length) {
    length = utf8Length(text, at);
    if (length == 0) return false;
    more |= length > 1;
  }
  return more;
}

}  // namespace vn
