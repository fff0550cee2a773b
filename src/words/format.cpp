/*
 * Walks the format once from left to right. Plain characters are copied, and a placeholder is read
 * in the order flags, width, precision, size letters, kind. A kind that takes an argument uses up
 * one word of args and leaves a sign and a body, which the end of the loop pads to the width. The
 * digits helper sees only unsigned values, so minus signs and prefixes are kept apart until then.
 */
#include "words/format.h"

#include <algorithm>

#include "base/text.h"

namespace vn {

constexpr size_t kLongest = 1023;

// Digits of a number with at least `precision` of them.
static std::string digits(uint32_t value, uint32_t radix, bool capitals, size_t precision) {
  const std::string_view signs = capitals ? "0123456789ABCDEF" : "0123456789abcdef";
  std::string result;
  // Digits come out lowest first, so zeros are appended and the reversal brings them to the front:
  // 42 with precision 5 goes from "24" to "24000" to "00042". A value of 0 makes no digit here.
  for (; value; value /= radix) result += signs[value % radix];
  if (result.size() < precision) result.append(precision - result.size(), '0');
  std::reverse(result.begin(), result.end());
  return result;
}

std::string formatText(std::string_view format, const Args& args, int first) {
  std::string result;
  int next = first;
  size_t at = 0;
  const auto peek = [&] { return at < format.size() ? format[at] : '\0'; };
  const auto readNumber = [&] {
    // Held at 1023 after each digit, so a long row of digits neither overflows nor asks for a huge
    // fill.
    size_t value = 0;
    while (peek() >= '0' && peek() <= '9') value = std::min<size_t>(value * 10 + (format[at++] - '0'), kLongest);
    return value;
  };

  while (at < format.size() && result.size() < kLongest) {
    if (format[at] != '%') {
      const size_t length = characterLength(format, at);
      result += format.substr(at, length);
      at += length;
      continue;
    }
    ++at;
    bool left = false, prefix = false, zeros = false;
    for (;; ++at) {
      if (peek() == '-')
        left = true;
      else if (peek() == '#')
        prefix = true;
      else if (peek() == '0')
        zeros = true;
      else
        break;
    }
    const size_t width = readNumber();
    size_t precision = std::string_view::npos;
    if (peek() == '.') {
      ++at;
      precision = readNumber();
    }
    bool half = false;
    while (peek() == 'l' || peek() == 'h') half = format[at++] == 'h';

    const char kind = peek();
    if (kind) ++at;
    std::string sign, body;
    // Without a precision, 0 is still written as "0"; "%.0d" writes it as nothing.
    const size_t least = precision == std::string_view::npos ? 1 : precision;
    switch (kind) {
      case 'd':
      case 'i': {
        const int32_t value = half ? static_cast<int16_t>(args.word(next)) : args.number(next);
        ++next;
        if (value < 0) sign = "-";
        // Negated as unsigned, since -2147483648 has no positive int32_t.
        body = digits(value < 0 ? 0u - static_cast<uint32_t>(value) : value, 10, false, least);
        break;
      }
      case 'u':
      case 'x':
      case 'X': {
        const uint32_t value = half ? args.word(next) & 0xFFFF : args.word(next);
        ++next;
        if (prefix && kind != 'u') sign = kind == 'x' ? "0x" : "0X";
        body = digits(value, kind == 'u' ? 10 : 16, kind == 'X', least);
        break;
      }
      case 'p':
        body = digits(args.word(next++), 16, true, 8);
        break;
      case 'c':
      case 'C':
        if (const char c = static_cast<char>(args.word(next++))) body = c;
        break;
      case 's':
      case 'S':
        body = cutToBytes(args.text(next++), precision);
        break;
      default:  // "%%", or a letter that means nothing and stands for itself
        if (kind) result += kind;
        // No argument is used up, and the width is dropped.
        continue;
    }
    // The prefix stands apart from the digits so that zeros go between them: "%#06x" of 255 has
    // length 4 and fill 2, and gives "0x00ff".
    const size_t length = sign.size() + body.size(), fill = width > length ? width - length : 0;
    const bool text = kind == 'c' || kind == 'C' || kind == 's' || kind == 'S';
    if (left)
      result += sign + body + std::string(fill, ' ');
    else if (zeros && !text)
      result += sign + std::string(fill, '0') + body;
    else
      result += std::string(fill, ' ') + sign + body;
  }
  // The loop checks the length only before each step, so the last step can go beyond the limit.
  return std::string(cutToBytes(result, kLongest));
}

}  // namespace vn
