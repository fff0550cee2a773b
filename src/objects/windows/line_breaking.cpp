#include "objects/windows/line_breaking.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "platform/encoding.h"

namespace vn {

namespace {

std::vector<uint16_t> codesOf(std::string_view utf8) {
  const std::string text = sjis(utf8);
  std::vector<uint16_t> codes;
  for (size_t at = 0; at < text.size(); at += characterLength(text, at)) codes.push_back(characterAt(text, at));
  std::sort(codes.begin(), codes.end());
  return codes;
}

}  // namespace

bool mayBreakBetween(uint16_t before, uint16_t after) {
  static const std::vector<uint16_t> noEnd = codesOf(
      "‘“（〔［｛〈《「『【￥＄￡"
      "\\$([{｢");
  static const std::vector<uint16_t> noStart = codesOf(
      "。，、．：；゛゜ヽヾゝゞ々’”）〕］｝〉》」』】°′″℃￠％‰"
      "・？！ーぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮヵヶ"
      "%),:;]}｡｣ﾞﾟ"
      "!.?､･ｧｨｩｪｫｬｭｮｯｰ");
  return !std::binary_search(noEnd.begin(), noEnd.end(), before) &&
         !std::binary_search(noStart.begin(), noStart.end(), after);
}

}  // namespace vn
