#include "platform/encoding.h"

#include <iconv.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "base/text.h"

namespace vn {

namespace {

constexpr char kUtf8[] = "UTF-8";
constexpr char kCodePage[] = "CP932";  // with the old system's forms of the wave dash, the minus and their like

// One direction of the system's converter, for one thread.
class Converter {
 public:
  Converter(const char* to, const char* from) : handle_(iconv_open(to, from)) {
    if (handle_ == reinterpret_cast<iconv_t>(-1)) {
      std::fprintf(stderr, "This system cannot convert text from %s to %s.\n", from, to);
      std::exit(1);
    }
  }
  ~Converter() { iconv_close(handle_); }
  Converter(const Converter&) = delete;

  // Characters without a counterpart become '?'; answers whether there was none.
  bool convert(std::string_view text, std::string& out, size_t (*lengthAt)(std::string_view, size_t)) {
    bool exact = true;
    iconv(handle_, nullptr, nullptr, nullptr, nullptr);
    while (!text.empty()) {
      char buffer[512];
      char *from = const_cast<char*>(text.data()), *to = buffer;
      size_t left = text.size(), room = sizeof buffer;
      const size_t result = iconv(handle_, &from, &left, &to, &room);
      out.append(buffer, to);
      text.remove_prefix(text.size() - left);
      if (result != static_cast<size_t>(-1) || room < 8) continue;  // done, or the buffer was full
      exact = false;
      out += '?';
      text.remove_prefix(std::min(text.size(), lengthAt(text, 0)));
    }
    return exact;
  }

 private:
  iconv_t handle_;
};

size_t utf8Length(std::string_view text, size_t at) {
  size_t length = 1;
  while (at + length < text.size() && (text[at + length] & 0xC0) == 0x80) ++length;
  return length;
}

bool isAscii(std::string_view text) {
  return std::none_of(text.begin(), text.end(), [](char c) { return (c & 0x80) != 0; });
}

bool encode(std::string_view utf8, std::string& out) {
  thread_local Converter converter(kCodePage, kUtf8);
  return converter.convert(utf8, out, utf8Length);
}

size_t countAscii(std::string_view text) {
  size_t count = 0;
  for (size_t at = 0; at < text.size(); at += characterLength(text, at)) count += (text[at] & 0x80) == 0;
  return count;
}

}  // namespace

std::string toUtf8(std::string_view text932) {
  if (isAscii(text932)) return std::string(text932);
  thread_local Converter converter(kUtf8, kCodePage);
  std::string result;
  converter.convert(text932, result, characterLength);
  return result;
}

std::string fromUtf8(std::string_view utf8) {
  if (isAscii(utf8)) return std::string(utf8);
  std::string result;
  encode(utf8, result);
  return result;
}

bool fromUtf8Exactly(std::string_view utf8, std::string& out) {
  std::string result;
  if (isAscii(utf8)) {
    result = utf8;
  } else {
    // The converter makes a backslash of a yen sign; such a name would turn into a path.
    const auto ascii = std::count_if(utf8.begin(), utf8.end(), [](char c) { return (c & 0x80) == 0; });
    if (!encode(utf8, result) || countAscii(result) != static_cast<size_t>(ascii)) return false;
  }
  out = std::move(result);
  return true;
}

}  // namespace vn
