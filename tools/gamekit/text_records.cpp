#include "gamekit/text_records.h"

#include "base/text.h"
#include "gamekit/script_code.h"
#include "objects/text/message_token.h"
#include "objects/text/stored_texts.h"
#include "platform/encoding.h"

namespace vn::gamekit {

namespace {

class RecordMaker {
 public:
  explicit RecordMaker(const SourcePlace& place) : place_(place) {}
  ByteWriter bytes;

  void message(const std::string& utf8) {
    const std::string source = gameText(place_, utf8);
    left_ = source;
    name();
    for (const size_t begin = bytes.position(); !left_.empty();) {
      if (insertion()) continue;
      const char first = left_[0];
      if (first == '\n') {
        bytes.text("\\");
        left_.remove_prefix(1);
      } else if ((first == '$' || first == '&') && left_.substr(1).starts_with(first)) {
        bytes.text("[");
        left_.remove_prefix(1);
        character();
      } else if (first == '<') {
        tag();
      } else {
        // Without a "[" these would say something else to the game.
        if (first == '[' || first == '%' || first == '\\' || (first == '#' && bytes.position() == begin))
          bytes.text("[");
        character();
      }
    }
    bytes.u8(0);
  }

  void choice(const std::string& utf8) {
    constexpr size_t kFrame = 3;  // size, whether there are insertions, and the zero byte
    const std::string source = gameText(place_, utf8);
    left_ = source;
    const size_t begin = bytes.position(), before = insertions_.size();
    bytes.u16(0);
    while (!left_.empty()) {
      if (!insertion()) signOrCharacter();
    }
    bytes.u8(0);
    const size_t size = bytes.position() - begin;
    if (size > StoredTexts::kLongestChoice + kFrame)
      place_.fail("a choice has more than 252 bytes (kanji and kana count two)");
    bytes.patch(begin, static_cast<uint8_t>(size));
    bytes.patch(begin + 1, static_cast<uint8_t>(insertions_.size() > before));
  }

  TextRecord take() { return {bytes.take(), std::move(insertions_)}; }

 private:
  void character() {
    const size_t length = characterLength(left_, 0);
    bytes.text(left_.substr(0, length));
    left_.remove_prefix(length);
  }

  // Where "%" begins an insertion, it is one itself.
  void signOrCharacter() {
    if (left_[0] != '%') return character();
    insert({Expression::kText, place_, "%"});
    left_.remove_prefix(1);
  }

  void insert(Expression text) {
    insertions_.push_back({static_cast<uint32_t>(bytes.position()), std::move(text)});
    bytes.text("%");
    bytes.u8(0);
    bytes.u32(0);
  }

  // {NAME}, or "{{" for the sign. False: there is neither.
  bool insertion() {
    if (left_[0] != '{') return false;
    if (left_.starts_with("{{")) {
      left_.remove_prefix(1);
      character();
      return true;
    }
    const size_t end = findCharacter(left_, '}');
    if (end == std::string_view::npos) place_.fail("a text of the game stands in {}; '{{' is a '{'");
    if (findCharacter(left_.substr(0, end), '|') != std::string_view::npos)
      place_.fail("only scenes have ruby; '{{' is a '{'");
    insert({Expression::kName, place_, toUtf8(left_.substr(1, end - 1))});
    left_.remove_prefix(end + 1);
    return true;
  }

  // 【WHO】 or 【WHO|MORE】 at the begin.
  void name() {
    constexpr size_t kLongestField = 15;
    static const std::string open = sjis("【"), close = sjis("】");
    if (!left_.starts_with(open)) return;
    left_.remove_prefix(open.size());
    bytes.text("#");
    size_t second = 0;
    for (; !left_.starts_with(close);) {
      if (left_.empty()) place_.fail("the name has no end");
      if (left_[0] == '$') place_.fail("a name cannot have a '$'");
      if (insertion()) continue;
      if (left_[0] != '|') {
        signOrCharacter();
        continue;
      }
      bytes.text("\\");
      left_.remove_prefix(1);
      second = bytes.position();
    }
    if (second && bytes.position() - second > kLongestField)
      place_.fail("what follows the name has more than 15 bytes (kanji and kana count two)");
    bytes.text("$");
    left_.remove_prefix(close.size());
  }

  void tag() {
    const MessageToken token = messageTokenAt(left_, 0);
    if (token.kind == MessageToken::kMalformed)
      place_.fail("'" + toUtf8(cutToBytes(left_, 20)) + "' is no tag; '<<' is a '<'");
    const size_t end = left_[token.length - 1] == '\\' ? token.length - 1 : token.length;
    bytes.text(left_.substr(0, end));
    left_.remove_prefix(end);
    if (left_.starts_with('\n')) bytes.text("\\");  // the first one behind a tag does not count
  }

  const SourcePlace& place_;
  std::string_view left_;
  std::vector<TextRecord::Insertion> insertions_;
};

void writeMark(ByteWriter& to, TextMark mark) {
  to.u8(mark.owner);
  to.u16(mark.number);
}

}  // namespace

TextRecord messageRecord(const SourcePlace& place, const std::string& text, TextMark mark) {
  RecordMaker maker(place);
  writeMark(maker.bytes, mark);
  maker.message(text);
  return maker.take();
}

TextRecord choiceRecord(const SourcePlace& place, const std::vector<std::string>& texts, TextMark first) {
  if (texts.empty() || texts.size() > 255) place.fail("there are 1 to 255 choices in a list");
  RecordMaker maker(place);
  writeMark(maker.bytes, first);
  maker.bytes.u8(static_cast<uint8_t>(texts.size()));  // with marks
  maker.bytes.u8(static_cast<uint8_t>(texts.size()));
  maker.bytes.u8(1);  // some may have insertions
  for (const std::string& text : texts) maker.choice(text);
  return maker.take();
}

}  // namespace vn::gamekit
