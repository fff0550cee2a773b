/*
 * Builds a list of parts from the text, one line at a time. A line with * or $ opens a part by
 * having its picture made; the lines after it add keys to that last part, while now_ and anchor_
 * carry the values that a later line may leave out. Wrong structure ends the reading at once; a
 * wrong number is only noted, so that the graver mistake is the one reported.
 */
#include "effects/sprite/parts_description.h"

#include "base/number.h"
#include "base/param_reader.h"
#include "resources/file_object.h"

namespace vn {

// Values between commas, any of which may be left out.
class PartsReader::Line {
 public:
  explicit Line(std::string_view text) : reader_(text) {}

  char first() { return reader_.SkipBlanks(); }
  bool startsWith(std::string_view text) const { return reader_.rest().starts_with(text); }
  void skip() { reader_.SkipByte(); }
  std::string token() {
    std::string token;
    reader_.SkipBlanks();
    reader_.ReadToken(token);
    pass();
    return token;
  }
  // False, and the value stays, when there is none.
  bool next(int32_t& value) {
    // ReadInt is asked only when something stands before the next comma. pass then takes one
    // comma, so in "10,,255" the second call gives false and the third one reads 255.
    const bool given = there() && reader_.ReadInt(value) == 0;
    pass();
    return given;
  }
  bool next(double& value) {
    const bool given = there() && reader_.ReadDouble(value) == 0;
    pass();
    return given;
  }

 private:
  bool there() {
    const char c = reader_.SkipBlanks();
    return c != ',' && c != '\0';
  }
  void pass() {
    if (reader_.SkipBlanks() == ',') reader_.SkipByte();
  }
  ParamReader reader_;
};

int32_t PartsReader::scaled(int32_t value) const { return truncated(value * scale_); }

PathKey& PartsReader::add(PathKey::Kind kind, int32_t x, int32_t y) {
  // The reference points into the vector and holds only until the next key is added.
  PathKey& key = parts.back().keys.emplace_back();
  key.kind = kind;
  key.x = x;
  key.y = y;
  return key;
}

int PartsReader::Read(FileObject& file) {
  int later = 0, laterLine = 0;  // what is wrong with a number counts only when everything else is right
  // True ends the reading. From 8 on, the first code and its line are kept and the rest is still
  // read.
  const auto fail = [&](int code) {
    constexpr int kFirstLater = 8;
    if (code < kFirstLater) return true;
    if (later == 0) {
      later = code;
      laterLine = line;
    }
    return false;
  };
  std::string text;
  while (file.ReadLine(text)) {
    ++line;
    Line own(text);
    if (const int code = readLine(own); code != 0 && fail(code)) return code;
  }
  if (parts.empty()) return 6;
  for (const PartDescription& part : parts) {
    const auto isPoint = [](const PathKey& key) { return key.kind == PathKey::kPoint; };
    // Commands add keys too, so a part with nothing but commands has keys and is still refused
    // here.
    if (!part.scrolls && std::none_of(part.keys.begin(), part.keys.end(), isPoint)) return 7;
  }
  if (later != 0) line = laterLine;
  return later;
}

const char* PartsReader::Explain(int code) {
  switch (code) {
    case 3:
      return "this picture cannot be shown";
    case 4:
    case 5:
      return "a part begins with * or $ and its picture";
    case 6:
      return "there are no parts";
    case 7:
      return "a part has no place: a line like 10,20";
    case 8:
      return "a number is missing, or the second one is smaller";
    case 9:
      return "the time is 0";
    default:
      return "first comes where the part begins: a line like 10,20";
  }
}

int PartsReader::readLine(Line& text) {
  const char first = text.first();
  if (first == '\0' || text.startsWith("//")) return 0;
  // These lines are read even inside a section that is skipped, or #e could not end it.
  if (first == '#') {
    if (text.startsWith("#s")) skipsSection_ = !looped_;
    if (text.startsWith("#e")) skipsSection_ = false;
    if (text.startsWith("#n") && !skipsSection_) skipsPart_ = true;
    return 0;
  }
  if (skipsSection_) return 0;
  if (first == '*' || first == '$') {
    text.skip();
    return beginPart(text, first == '$');
  }
  // No error: a skipped part takes no lines, and one that scrolls has all its values on its first
  // line.
  if (skipsPart_ || (!parts.empty() && parts.back().scrolls)) return 0;
  // What begins with another character is a position, so also "-5" or ",20".
  const bool command = std::string_view("abcfrstl").find(first) != std::string_view::npos;
  if (parts.empty()) return command ? 4 : 5;
  if (!command) {
    readPosition(text);
    return 0;
  }
  text.skip();
  return readCommand(first, text);
}

int PartsReader::beginPart(Line& text, bool scrolls) {
  skipsPart_ = false;
  const std::optional<PartPicture> picture = open_(text.token());
  if (!picture) return 3;
  PartDescription& part = parts.emplace_back();
  part.scrolls = scrolls;
  part.at = picture->home;
  if (scrolls) {
    for (int32_t* value : {&part.at.x, &part.at.y, &part.length, &part.opacity, &part.direction, &part.period}) {
      // A value left out keeps the picture's home or its default. Unlike positions, these are
      // taken without offset_ and scale_.
      text.next(*value);
    }
  }
  base_ = {clampTo32(int64_t{picture->home.x} + offset_.x), clampTo32(int64_t{picture->home.y} + offset_.y)};
  anchor_ = {picture->size.width / 2, picture->size.height / 2};
  now_ = {};
  now_.x = base_.x;
  now_.y = base_.y;
  return 0;
}

int PartsReader::readCommand(char letter, Line& text) {
  PartDescription& part = parts.back();
  // This only changes now_ and adds no key, so it may stand before the first position.
  if (letter == 'l') {
    for (int32_t* value : {&now_.swing.x, &now_.swing.y, &now_.bend.x, &now_.bend.y}) {
      if (text.next(*value)) *value = scaled(*value);
    }
    return 0;
  }
  const int tooEarly = part.keys.empty() ? 10 : 0;
  int32_t first = 0, last = 0;
  double power = 0;
  switch (letter) {
    case 't':
      if (!text.next(first)) return 8;
      if (first == 0) return 9;
      add(PathKey::kDuration, first);
      break;
    case 'r':
      if (!text.next(first) || !text.next(last) || last < first) return 8;
      // The lowest value and how many there are, both ends included: 100 300 gives 100 and 201.
      add(PathKey::kRandomDuration, first, clampTo32(int64_t{last} - first + 1));
      break;
    case 'a': {
      const bool given = text.next(power);
      PathKey& key = add(PathKey::kEasing);
      key.hasPower = given;
      key.zoom = power;
      break;
    }
    case 'f':
      add(PathKey::kToFront);
      break;
    case 'b':
      add(PathKey::kToBack);
      break;
    case 's': {
      // The letter alone means a curve, as does any number but 0; one such line marks the whole
      // part as curved.
      const bool curved = !text.next(first) || first != 0;
      part.curved = part.curved || curved;
      add(curved ? PathKey::kCurved : PathKey::kStraight);
      break;
    }
    default:  // 'c'
      // A point on the picture itself, so without base_; a coordinate left out keeps the earlier
      // one.
      if (text.next(first)) anchor_.x = scaled(first);
      if (text.next(last)) anchor_.y = scaled(last);
      add(PathKey::kAnchor, anchor_.x, anchor_.y);
  }
  return tooEarly;
}

void PartsReader::readPosition(Line& text) {
  PartDescription& part = parts.back();
  int32_t value = 0;
  // Counted from base_, not from the last position: with base_ 100 and a scale of 0.5, 10 gives
  // 105.
  if (text.next(value)) now_.x = clampTo32(int64_t{base_.x} + scaled(value));
  if (text.next(value)) now_.y = clampTo32(int64_t{base_.y} + scaled(value));
  if (text.next(value)) now_.opacity = static_cast<uint8_t>(value);
  if (text.next(now_.zoom)) {
    if (now_.zoom == 0) now_.zoom = 1;
    part.zooms = true;
    part.largestZoom = std::max(part.largestZoom, now_.zoom);
  }
  if (text.next(now_.angle)) part.turns = true;
  if (part.keys.empty()) part.anchor = anchor_;
  part.keys.push_back(now_);
  ++now_.index;
  // Both count for one position only, while the rest of now_ goes on to the next.
  now_.swing = now_.bend = {};
}

}  // namespace vn
