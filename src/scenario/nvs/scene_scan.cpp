/*
 * Cuts a scene's bytes into text, code and commands, one item for each call of next, which leaves
 * in_ behind what it returned. Values that need the running scene are stepped over by their stored
 * sizes, so each helper must consume exactly what its encoding occupies, or the next item is read
 * from the wrong place.
 */
#include "scenario/nvs/scene_scan.h"

#include "base/text.h"

namespace vn {

// Their length counts from its own place. Expressions have short ones.
void SceneScan::skipLinks(bool expression) {
  // With a 16-bit length of 6 at position 100 the reader goes on at 106, so the position must be
  // taken before the length is read.
  const size_t at = in_.position();
  in_.seek(at + (expression ? in_.u16() : in_.u32()));
}

void SceneScan::skipValue(SceneSource source) {
  if (source != SceneSource::kExpression) {
    in_.skip(source == SceneSource::kVariable ? 8 : 4);
    return;
  }
  in_.skip(in_.u16() + 1u);
  skipLinks(true);
}

SceneArg SceneScan::argument() {
  SceneArg arg;
  const uint8_t type = in_.u8();
  if (type == SceneArg::kOmitted) return arg;
  if (type != SceneArg::kUntyped) arg.type = type;
  const auto source = type == SceneArg::kUntyped ? SceneSource::kConstant : static_cast<SceneSource>(in_.u8());
  if (source == SceneSource::kText) {
    arg.type = SceneArg::kText;
    arg.text = in_.fixedText(in_.u16());
  } else if (source == SceneSource::kConstant) {
    arg.value = in_.u32();
  } else {
    skipValue(source);
  }
  return arg;
}

SceneScan::Item SceneScan::next() {
  ByteReader ahead = in_;
  const std::string_view rest = asText(ahead.bytes(ahead.left()));
  size_t length = 0;
  while (length < rest.size() && rest[length] != '[' && rest[length] != '\0') length += characterLength(rest, length);
  const char kind = length == 0 && rest.size() > 1 ? rest[1] : '\0';
  if (length == 0 && (rest.empty() || rest[0] == '\0')) return Item::kEnd;
  if (length > 0 || (kind != ' ' && kind != 's')) {  // a '[' that begins nothing makes the next character text
    const size_t begin = length == 0 ? 1 : 0;
    // "[[ab" gives "[" here and "ab" on the next call. A '[' with nothing or a NUL behind it gives
    // an empty text, but one byte is still skipped, so a loop over next moves on.
    text = rest.substr(begin, length > 0 ? length : kind ? characterLength(rest, 1) : 0);
    in_.skip(begin + text.size());
    return Item::kText;
  }
  in_.skip(2);
  if (kind == 's') {
    code = in_.bytes(in_.u32());
    in_.skip(1);
    skipLinks(false);
    return in_.ok() ? Item::kCode : Item::kEnd;
  }
  operation = in_.u32();
  if (const uint8_t condition = in_.u8(); condition != kUnconditional) skipValue(static_cast<SceneSource>(condition));
  in_.skip(4);
  arguments.clear();
  for (int count = in_.u8(); count > 0 && in_.ok(); --count) arguments.push_back(argument());
  return in_.ok() ? Item::kCommand : Item::kEnd;
}

}  // namespace vn
