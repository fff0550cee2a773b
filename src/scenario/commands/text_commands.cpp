// Texts: copying, comparing, formatting and converting them. A text ends with a zero byte and is code page 932, so
// nothing here stops in the middle of a character, but CmdCopyTextPart: scripts put its pieces together again.
#include <charconv>
#include <cstdlib>

#include "base/text.h"
#include "platform/platform.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "words/format.h"

namespace vn {
namespace {

// Reads texts out of script memory as views, works on them and writes results back through copyTo,
// which also hands back the target argument as a number for commands that answer with it. Lengths,
// offsets and counts are in bytes, so a wide character counts as two. Commands that take a part of
// a text share textFrom, which gives an empty text where the argument holds none. Number parsing
// takes what it can from the front and never reports failure.
int32_t copyTo(const Args& args, int i, std::string_view text) {
  args.putText(i, text);
  return args.number(i);
}

int32_t CmdCopyText(Game&, const Args& args) {
  return args.hasText(0) && args.hasText(1) ? copyTo(args, 0, args.text(1)) : 0;
}

// The text at argument `i`, from an offset on.
std::string_view textFrom(const Args& args, int i, int32_t offset) {
  // A negative offset steps back, since the unsigned sum wraps round: 1000 with an offset of -4
  // gives 996.
  return args.hasText(i) ? args.memory().text(args.word(i) + static_cast<Word>(offset)) : std::string_view();
}

int32_t CmdCopyTextPart(Game&, const Args& args) {
  const int32_t count = args.number(3);
  // A count of 0 or less writes an empty text, and one beyond the end stops at the end.
  copyTo(args, 0, count > 0 ? textFrom(args, 2, args.number(1)).substr(0, static_cast<size_t>(count)) : "");
  return 0;
}

int32_t CmdCopyTextUntil(Game&, const Args& args) {
  const std::string_view text = textFrom(args, 2, args.number(1));
  // The character itself is not copied. A plain byte search could stop inside a wide character, as
  // its second byte can equal a letter or a backslash.
  copyTo(args, 0, text.substr(0, findCharacter(text, static_cast<char>(args.byte(3)))));
  return 0;
}

int32_t CmdAppendText(Game&, const Args& args) {
  if (!args.hasText(0) || !args.hasText(1)) return 0;
  // The copy keeps the source unchanged while the target is written, as when a text is appended to
  // itself.
  args.appendText(0, std::string(args.text(1)));
  return args.number(0);
}

int32_t CmdTextLength(Game&, const Args& args) { return static_cast<int32_t>(args.text(0).size()); }

int32_t signOf(int value) { return value < 0 ? -1 : value > 0; }

// As a reader sorts: letters of both cases stand together, and small ones first where nothing else differs.
int32_t CmdCompareText(Game&, const Args& args) {
  const std::string_view a = args.text(0), b = args.text(1);
  // Case counts only if the texts are otherwise equal; the loop below relies on such texts having
  // the same length. The first differing byte then decides: "apple" against "Apple" gives -1, the
  // reverse 1.
  if (const int order = compareIgnoringCase(a, b)) return signOf(order);
  const std::string small = toLower(a);
  for (size_t i = 0; i < a.size(); ++i)
    if (a[i] != b[i]) return a[i] == small[i] ? -1 : 1;
  return 0;
}

int32_t CmdCompareTextNoCase(Game&, const Args& args) {
  return signOf(compareIgnoringCase(args.text(0), args.text(1)));
}

// The bytes of `count` that did not match.
int32_t CmdMatchTextPart(Game&, const Args& args) {
  const std::string_view a = textFrom(args, 0, args.number(2)), b = textFrom(args, 1, args.number(3));
  const auto count = static_cast<uint32_t>(args.word(4));
  uint32_t same = 0;
  while (same < count && same < a.size() && same < b.size() && a[same] == b[same]) ++same;
  // Counting ends at the first difference, so "abcd" against "abxd" with a count of 4 gives 2, and
  // 0 means a full match. Bytes past the end of a text count as unmatched.
  return static_cast<int32_t>(count - same);
}

int32_t CmdFormatText(Game&, const Args& args) {
  copyTo(args, 0, formatText(args.text(1), args, 2));
  return 0;
}

std::string_view withoutBlanks(std::string_view text) {
  const size_t first = text.find_first_not_of(" \t\n\v\f\r");
  // A text of nothing but blanks needs its own case, because substr throws when it starts at npos.
  return first == std::string_view::npos ? std::string_view() : text.substr(first);
}

int32_t CmdTextToInteger(Game&, const Args& args) {
  std::string_view text = withoutBlanks(args.text(0));
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  // Unsigned, so that too many digits wrap round instead of overflowing: "4294967297" gives 1.
  // Without any digit the answer is 0.
  uint32_t value = 0;
  for (const char c : text) {
    if (c < '0' || c > '9') break;
    value = value * 10 + static_cast<uint32_t>(c - '0');
  }
  return static_cast<int32_t>(negative ? 0 - value : value);
}

int32_t CmdTextToFloat(Game&, const Args& args) {
  std::string_view text = withoutBlanks(args.text(0));
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  double value = 0;
  // from_chars would also accept a second minus, "inf" and "nan"; this test keeps them out, and
  // they give 0.
  if (!text.empty() && (text[0] == '.' || (text[0] >= '0' && text[0] <= '9')))
    std::from_chars(text.data(), text.data() + text.size(), value);
  // The answer carries the bits of the float, not a rounded number: "1.5" gives 0x3FC00000.
  return std::bit_cast<int32_t>(static_cast<float>(negative ? -value : value));
}

int32_t CmdToUpper(Game&, const Args& args) {
  if (args.hasText(0)) copyTo(args, 0, toUpper(args.text(0)));
  return 0;
}
int32_t CmdToLower(Game&, const Args& args) {
  if (args.hasText(0)) copyTo(args, 0, toLower(args.text(0)));
  return 0;
}

int32_t CmdCopyToClipboard(Game& game, const Args& args) {
  if (!args.hasText(0)) return 1;
  std::string_view text = args.text(0);
  // A size of 0 means the whole text.
  if (const auto size = static_cast<uint32_t>(args.word(1))) text = cutToBytes(text, size);
  // The answer is 0 for success, 1 without a text and 2 if the system did not take it.
  return game.platform.system().setClipboardText(std::string(text)) ? 0 : 2;
}

}  // namespace

CommandFamily textCommands() {
  return {
      COMMAND(CmdCopyText),   COMMAND(CmdCopyTextPart),    COMMAND(CmdCopyTextUntil),     COMMAND(CmdAppendText),
      COMMAND(CmdTextLength), COMMAND(CmdCompareText),     COMMAND(CmdCompareTextNoCase), COMMAND(CmdMatchTextPart),
      COMMAND(CmdFormatText), COMMAND(CmdTextToInteger),   COMMAND(CmdTextToFloat),       COMMAND(CmdToUpper),
      COMMAND(CmdToLower),    COMMAND(CmdCopyToClipboard),
  };
}

}  // namespace vn
