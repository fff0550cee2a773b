#include "objects/text/message_token.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/param_reader.h"
#include "base/text.h"
#include "objects/text/text_scan.h"

namespace vn {

namespace {

constexpr size_t kRecordHead = 8;  // "[\0", 4 bytes, the length of the rest

// What follows a "[" and is then shown as it is.
std::string_view characterFor(std::string_view message, size_t at) {
  const std::string_view character = message.substr(at, characterLength(message, at));
  return character == "@" ? std::string_view("@@") : character;
}

MessageToken readTag(std::string_view message, size_t at, int32_t number) {
  constexpr char kQuoteMark = '"';
  const MessageToken malformed{MessageToken::kMalformed};
  message = message.substr(0, message.find('\0', at));
  if (message.substr(at + 1).starts_with(kQuoteMark)) {
    const size_t begin = at + 2, end = findCharacter(message, kQuoteMark, begin);
    if (end == std::string_view::npos || end == begin || !message.substr(end + 1).starts_with('>')) return malformed;
    return {MessageToken::kQuote, end + 2 - at, message.substr(begin, end - begin)};
  }
  ParamReader reader(message.substr(at + 1));
  reader.ReadInt(number);
  if (reader.SkipSeparators() != '>') return malformed;
  return {MessageToken::kNumber, message.size() - at - reader.rest().size() + 1, {}, number};
}

MessageToken readRecord(std::string_view message, size_t at) {
  ByteReader reader(asBytes(message.substr(at)));
  reader.skip(kRecordHead - 2);
  const size_t length = reader.u16();
  return reader.skip(length) && reader.ok() ? MessageToken{MessageToken::kRecord, kRecordHead + length}
                                            : MessageToken{MessageToken::kMalformed};
}

}  // namespace

MessageToken messageTokenAt(std::string_view message, size_t at, int32_t number) {
  if (at >= message.size()) return {};
  const auto follows = [&](char c) { return message.substr(at + 1).starts_with(c); };
  MessageToken token{MessageToken::kText, 1};
  switch (message[at]) {
    case '$':
      token.kind = at + 1 == message.size() ? MessageToken::kWaitEnd
                   : follows('&')           ? MessageToken::kWaitPage
                                            : MessageToken::kWait;
      return token;
    case '&':
      token.kind = MessageToken::kPage;
      return token;
    case '\\':
      token.text = "\n";
      return token;
    case '<':
      if (follows('<')) return {MessageToken::kText, 2, "<"};
      token = readTag(message, at, number);
      break;
    case '[':
      if (at + 1 == message.size()) return {MessageToken::kText, 1, "["};
      if (!follows('\0'))
        return {MessageToken::kText, 1 + characterLength(message, at + 1), characterFor(message, at + 1)};
      token = readRecord(message, at);
      break;
    default: {
      const WrittenGlyph glyph = writtenGlyphAt(message, at);
      return {MessageToken::kText, glyph.length, glyph.text};
    }
  }
  if (token.kind != MessageToken::kMalformed && message.substr(at + token.length).starts_with('\\')) ++token.length;
  return token;
}

std::string messageLineFrom(std::string_view message, size_t at) {
  constexpr size_t kEnough = 80;  // a word may be as long as a line
  std::string line;
  for (size_t count = 0; count < kEnough;) {
    const MessageToken token = messageTokenAt(message, at);
    at += token.length;
    if (token.kind == MessageToken::kText) {
      if (token.endsLine()) break;
      line += token.text;
      if (token.isIcon()) break;  // digits behind it would count as its own
      ++count;
    } else if (count == 0 || (token.kind != MessageToken::kWait && token.kind != MessageToken::kNumber &&
                              token.kind != MessageToken::kRecord)) {
      break;
    }
  }
  return line;
}

std::string forMessage(std::string_view text) {
  constexpr std::string_view kSigns = "[<$&%@\\";
  std::string shown;
  for (size_t at = 0; at < text.size();) {
    MessageToken token = messageTokenAt(text, at);
    const bool plain = token.kind == MessageToken::kMalformed ||
                       (text[at] == '[' && (at + 1 == text.size() || kSigns.find(text[at + 1]) == kSigns.npos));
    if (plain) {
      shown += '[';
      token.length = 1;
    }
    shown += text.substr(at, token.length);
    at += token.length;
  }
  return shown;
}

}  // namespace vn
