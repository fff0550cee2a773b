// Reads the parameter texts of the engine from left to right: lines of layout files, lists that effects and motions
// take. Every read begins at the position and leaves it behind what it has read. Numbers and tokens are separated by
// blanks, commas and parentheses. Whoever reads makes one; it owns nothing.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vn {

class ParamReader {
 public:
  // A text without data is "no text", which no read takes anything from.
  explicit ParamReader(std::string_view text = {}) : text_(text) {}

  std::string_view rest() const { return text_; }  // from the position on
  bool atEnd() const { return text_.empty() || text_[0] == '\0'; }
  bool startsWith(char c) const { return !atEnd() && text_[0] == c; }

  // These pass over what they name; the character that follows, 0 at the end.
  char SkipSeparators() { return skip(" \t,()"); }
  char SkipBlanksAndCommas() { return skip(" \t,"); }
  char SkipBlanks() { return skip(" \t"); }
  char SkipToken();
  void SkipByte() { text_.remove_prefix(text_.empty() ? 0 : 1); }  // whatever it is

  // `size` limits the token as a buffer of that size does, which it leaves two bytes free in. 0; 1 there is nothing; 3
  // it does not fit.
  int ReadToken(std::string& token, size_t size = SIZE_MAX);
  bool Match(std::string_view keyword);  // passes over the keyword, also when more letters follow it
  // Decimal, "0x" or "0b"; larger numbers keep their low 32 bits. 0; 1 no text; 2 no number: `value` stays.
  int ReadInt(int32_t& value);
  int ReadDouble(double& value);  // without an exponent. As above
  // Between double quotes, which `keep` leaves around it. 0; 1 no text; 2 no quote; 3 it does not fit; 4 no end.
  int ReadQuoted(std::string& text, size_t size = SIZE_MAX, bool keep = false);

 private:
  char skip(std::string_view which);

  std::string_view text_;
};

}  // namespace vn
