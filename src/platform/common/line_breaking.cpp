/*
 * Rates how firmly two neighbouring characters hold together and sets text in lines by that.
 * `setInLines` adds character after character and asks lineEndsBefore whether the line must end
 * first; that one can look ahead through the callback `follow`, whose ties come from `tieBetween`.
 * The sets of characters are converted and sorted at first use and then kept.
 */
#include "platform/line_breaking.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/text.h"
#include "platform/encoding.h"

namespace vn {

namespace {

std::vector<uint16_t> codesOf(std::string_view utf8) {
  const std::string text = sjis(utf8);
  std::vector<uint16_t> codes;
  for (size_t at = 0; at < text.size(); at += characterLength(text, at)) codes.push_back(characterAt(text, at));
  // The binary search in `has` needs them sorted.
  std::sort(codes.begin(), codes.end());
  return codes;
}

bool has(const std::vector<uint16_t>& codes, uint16_t code) {
  return std::binary_search(codes.begin(), codes.end(), code);
}

constexpr bool isBetween(uint16_t code, uint16_t first, uint16_t last) { return code >= first && code <= last; }
constexpr bool isLatin(uint16_t code) { return isBetween(code, '!', '~'); }
// Latin, Greek and Cyrillic ones in cells of full width, and digits.
constexpr bool isWideLetter(uint16_t code) {
  return isBetween(code, 0x824F, 0x829A) || isBetween(code, 0x839F, 0x83D6) || isBetween(code, 0x8440, 0x8491);
}

}  // namespace

// As 1/200, don't, １２：３０ or Ａ4: only blanks end a word, and characters of other scripts.
bool inOneWord(uint16_t before, uint16_t after) {
  static const std::vector<uint16_t> joints = codesOf("／．，：’－");
  const auto belongs = [](uint16_t code) { return isLatin(code) || isWideLetter(code); };
  if (belongs(before) && belongs(after)) return true;
  // A wide joint holds to a wide letter on either side, so １２：３０ is tied pair by pair; two joints
  // in a row are not.
  return (isWideLetter(before) && has(joints, after)) || (has(joints, before) && isWideLetter(after));
}

Tie tieBetween(uint16_t before, uint16_t after) {
  static const std::vector<uint16_t> noEnd = codesOf(
      "‘“〝（〔［｛〈《≪＜「『【￥＄￡＃№"
      "\\$([{｢");
  static const std::vector<uint16_t> noStart = codesOf(
      "。，、．：；゛゜ヽヾゝゞ々’”〟）〕］｝〉》≫＞」』】°′″℃￠％‰"
      "㎜㎝㎞㎎㎏㏄㎡㍉㌔㌢㍍㌘㌧㌃㌶㍑㍗㌍㌦㌣㌫㍊㌻"
      "・？！～♪‐ーぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮヵヶ"
      "%),:;]}｡｣ﾞﾟ"
      "!.?､･ｧｨｩｪｫｬｭｮｯｰ");
  static const std::vector<uint16_t> sounds = codesOf("ー～ぁぃぅぇぉっァィゥェォッ…‥―─━－＝ｰｧｨｩｪｫｯ");
  static const std::vector<uint16_t> cries = codesOf("！？♪!?");
  const auto inRow = [&](uint16_t code) { return has(sounds, code) || has(cries, code); };
  if (isBlank(before)) return Tie::kNone;
  // Asked before the marks, since ー may not start a line either: ーー is a sound, ！？ a word, and 」。
  // are marks.
  if (before == after && has(sounds, before)) return Tie::kSound;
  if (has(noEnd, before) || has(noStart, after)) return inRow(before) && inRow(after) ? Tie::kWord : Tie::kMarks;
  return inOneWord(before, after) ? Tie::kWord : Tie::kNone;
}

TextCharacter plainCharacter(std::string_view left) {
  const size_t length = characterLength(left, 0);
  return {length, characterAt(left, 0), static_cast<int32_t>(length)};
}

// `read` must give a length above 0, or the loop would not move on.
std::string setInLines(std::string_view text, int32_t length,
                       const std::function<TextCharacter(std::string_view)>& read) {
  std::string lines;
  size_t lineBegins = 0, seen = 0;  // in `lines`; seen: behind the last character that is no blank
  int32_t place = 0;
  uint16_t before = 0;
  const auto endLine = [&] {
    // Blanks at the end go: "ab  " becomes "ab". In a line of blanks alone `seen` lies in an
    // earlier line, and lineBegins keeps the cut from reaching it.
    lines.resize(std::max(seen, lineBegins));
    lines += '\n';
    lineBegins = lines.size();
    place = 0;
  };
  while (!text.empty()) {
    if (text[0] == '\n') {
      endLine();
      text.remove_prefix(1);
      continue;
    }
    const TextCharacter character = read(text);
    // Copies, so that looking ahead leaves the loop's own place alone. The first call reads the
    // current character again and ties it to the one before.
    std::string_view next = text;
    uint16_t last = before;
    const auto follow = [&]() -> NextCharacter {
      if (next.empty() || next[0] == '\n') return {.end = true};
      const TextCharacter following = read(next);
      next.remove_prefix(following.length);
      return {following.width, tieBetween(std::exchange(last, following.code), following.code)};
    };
    const bool blank = isBlank(character.code);
    // A blank causes no break, and a line without visible characters is not ended here, so a
    // character wider than the line still gets its place.
    if (seen > lineBegins && !blank && lineEndsBefore(place, 0, length, length, follow)) endLine();
    lines += text.substr(0, character.length);
    text.remove_prefix(character.length);
    place += character.width;
    if (!blank) seen = lines.size();
    before = character.code;
  }
  return lines;
}

}  // namespace vn
