#include "platform/typed_text.h"

#include <algorithm>

#include "platform/encoding.h"

namespace vn {

namespace {

size_t characterLength8(std::string_view utf8, size_t at) {
  size_t end = at + 1;
  while (end < utf8.size() && (utf8[end] & 0xC0) == 0x80) ++end;
  return end - at;
}

}  // namespace

bool shownFromUtf8(std::string_view utf8, std::string& out) {
  constexpr std::string_view kYen = "¥";
  std::string text(utf8);
  for (size_t at = 0; (at = text.find(kYen, at)) != std::string::npos; ++at) text.replace(at, kYen.size(), "\\");
  return fromUtf8Exactly(text, out);
}

WindowEvent typedText(std::string_view utf8) {
  WindowEvent event{WindowEvent::kText};
  for (size_t at = 0, length; at < utf8.size(); at += length) {
    length = characterLength8(utf8, at);
    std::string character;
    if (shownFromUtf8(utf8.substr(at, length), character))
      event.text += character;
    else
      ++event.code;
  }
  return event;
}

WindowEvent composedText(std::string_view utf8, int32_t start, int32_t count) {
  WindowEvent event{WindowEvent::kComposition};
  int32_t index = 0;
  for (size_t at = 0, length; at < utf8.size(); at += length, ++index) {
    length = characterLength8(utf8, at);
    if (index == start) event.markStart = static_cast<uint32_t>(event.text.size());
    event.text += fromUtf8(utf8.substr(at, length));
    if (index < start + std::max(1, count) && index >= start) event.markEnd = static_cast<uint32_t>(event.text.size());
  }
  return event;
}

}  // namespace vn
