/*
 * Reads by shortening one view from the front: text_ is the unread remainder, so a read starts
 * where the one before it stopped. Keywords, numbers and quoted texts first pass over separators.
 * ReadToken does not, so at a separator it gives an empty token and takes nothing; the caller
 * skips separators before it. A read that fails may still have moved the position, past separators
 * or part of a token.
 */
#include "base/param_reader.h"

#include <cstdlib>

#include "base/text.h"

namespace vn {

namespace {
// The explicit length keeps the zero byte in the set; without it the set would end before that
// byte.
constexpr std::string_view kTokenEnds(" \t,()\0", 6);

bool isDigit(char c) { return c >= '0' && c <= '9'; }

// The value of a digit, or something above every base.
uint32_t digitValue(char c) {
  if (isDigit(c)) return static_cast<uint32_t>(c - '0');
  if (c >= 'a' && c <= 'f') return static_cast<uint32_t>(c - 'a' + 10);
  if (c >= 'A' && c <= 'F') return static_cast<uint32_t>(c - 'A' + 10);
  return 99;
}
}  // namespace

char ParamReader::skip(std::string_view which) {
  while (!text_.empty() && which.find(text_[0]) != which.npos) text_.remove_prefix(1);
  return text_.empty() ? '\0' : text_[0];
}

char ParamReader::SkipToken() {
  while (!text_.empty() && kTokenEnds.find(text_[0]) == kTokenEnds.npos) text_.remove_prefix(characterLength(text_, 0));
  return text_.empty() ? '\0' : text_[0];
}

int ParamReader::ReadToken(std::string& token, size_t size) {
  token.clear();
  if (atEnd() || size == 0) return 1;
  while (!text_.empty() && kTokenEnds.find(text_[0]) == kTokenEnds.npos) {
    const size_t length = characterLength(text_, 0);
    if (size <= token.size() + length) return 3;
    token += text_.substr(0, length);
    text_.remove_prefix(length);
  }
  // Two bytes must stay free: with size 4, "ab" fits, while "abc" gives 3 although it has been
  // passed over.
  return size <= token.size() + 1 ? 3 : 0;
}

bool ParamReader::Match(std::string_view keyword) {
  SkipSeparators();
  // Without the check for data, an empty keyword would match a missing text.
  if (text_.data() == nullptr || !text_.starts_with(keyword)) return false;
  text_.remove_prefix(keyword.size());
  return true;
}

int ParamReader::ReadInt(int32_t& value) {
  if (text_.data() == nullptr) return 1;
  const char first = SkipSeparators();
  const bool negative = first == '-';
  if (!negative && !isDigit(first)) return 2;
  if (negative) text_.remove_prefix(1);
  uint32_t base = 10;
  if (text_.starts_with("0x")) base = 16;
  if (text_.starts_with("0b")) base = 2;
  if (base != 10) text_.remove_prefix(2);
  uint32_t number = 0;
  for (; !text_.empty() && digitValue(text_[0]) < base; text_.remove_prefix(1)) {
    number = number * base + digitValue(text_[0]);
  }
  // Negating the unsigned number wraps instead of overflowing, so -2147483648 comes out exactly;
  // 0xFFFFFFFF gives -1.
  value = static_cast<int32_t>(negative ? 0 - number : number);
  return 0;
}

int ParamReader::ReadDouble(double& value) {
  if (text_.data() == nullptr) return 1;
  const char first = SkipSeparators();
  const bool negative = first == '-';
  if (!negative && !isDigit(first)) return 2;
  if (negative) text_.remove_prefix(1);
  size_t length = 0;
  const auto passDigits = [&] {
    while (length < text_.size() && isDigit(text_[length])) ++length;
  };
  passDigits();
  if (length < text_.size() && text_[length] == '.') ++length, passDigits();
  // The copy gives strtod a zero-terminated text and hides what follows: of "1e5" it sees only
  // "1", and "e5" is left to read.
  const double number = std::strtod(std::string(text_.substr(0, length)).c_str(), nullptr);
  text_.remove_prefix(length);
  value = negative ? -number : number;
  return 0;
}

int ParamReader::ReadQuoted(std::string& text, size_t size, bool keep) {
  text.clear();
  if (text_.data() == nullptr || size == 0) return 1;
  if (SkipSeparators() != '"') return 2;
  text_.remove_prefix(1);
  if (keep) text = '"';
  for (;;) {
    if (size <= text.size() + 1) return 3;
    if (atEnd()) return 4;
    const size_t length = characterLength(text_, 0);
    const bool closes = text_[0] == '"';
    if (!closes || keep) {
      // The closing quote asks for one more free byte, so with `keep` the text "ab" and its quotes
      // need size 6.
      if (size <= text.size() + length + closes) return 3;
      text += text_.substr(0, length);
    }
    text_.remove_prefix(length);
    if (closes) return 0;
  }
}

}  // namespace vn
