/*
 * Turns compiled messages in script memory into a name and a body, and walks the body token by
 * token. SetText fills in the texts that markers stand for, gives waiting choices to the message
 * before, stores the new text if wanted and makes it current through begin. NextToken,
 * SkipToControl and ScanToBreak then share one position in it. Choices gather in choices_ until a
 * message sets committed_; the next AddString begins a new list. ShowStoredText brings an older
 * message back, with its choices, in the same way.
 */
#include "objects/text/message_text_parser.h"

#include <algorithm>

#include "base/rect.h"
#include "base/text.h"
#include "platform/log.h"

namespace vn {

namespace {

constexpr size_t kMarkerSize = 6;  // of what stands for a text: "%", a byte, an address

// Walks the finished text once when it is set, so that a broken tag is logged even if nobody reads
// that far. Stops at the first one and changes nothing.
void complainOfTags(std::string_view message) {
  MessageToken token;
  for (size_t at = 0; (token = messageTokenAt(message, at)).kind != MessageToken::kEnd; at += token.length) {
    if (token.kind != MessageToken::kMalformed) continue;
    return logError("A message stops at a tag without end: " + std::string(cutToBytes(message.substr(at), 60)));
  }
}

}  // namespace

// --- Compiled messages.

// What scripts may read from there on; they are the ones who say where a text ends.
std::string_view MessageTextParser::memoryFrom(Address address) const {
  // Asks for one byte, and the view then runs to the memory's limit. An address that has no memory
  // gives an empty view, which readers take as an empty text.
  const uint8_t* first = memory_.at(address, 1);
  return first ? std::string_view(reinterpret_cast<const char*>(first), memory_.limit() - address) : std::string_view();
}

std::string MessageTextParser::textAt(std::string_view marker) const {
  ByteReader reader(asBytes(marker));
  reader.skip(1);
  const bool variable = reader.u8() != 0;
  Address text = reader.u32();
  // With a byte of 1 and the address 0x100, the word at 0x100 is read; if it is 0x240, the text is
  // at 0x240. A zero in either place gives an empty text.
  if (variable && text) text = memory_.word(text);
  return text ? std::string(memory_.text(text)) : std::string();
}

// Moves `record` on to where the body begins: "Ann$Hello" gives "Ann" and leaves "Hello". A "$"
// inside a text that a marker brings in does not end the name, since that text is appended without
// being looked at.
std::string MessageTextParser::readName(std::string_view& record) const {
  std::string name;
  while (!record.empty() && record[0] != '$' && record[0] != '\0') {
    const bool marker = record[0] == '%';
    const size_t length = marker ? std::min(kMarkerSize, record.size()) : characterLength(record, 0);
    name += marker ? textAt(record) : record.substr(0, length);
    record.remove_prefix(length);
  }
  while (!record.empty() && (record[0] == '$' || record[0] == '&')) record.remove_prefix(1);
  return name;
}

std::string MessageTextParser::readBody(std::string_view record) const {
  std::string body;
  while (!record.empty() && record[0] != '\0') {
    // Goes by whole characters, since the second byte of a two-byte one may equal "[". It is also
    // the least step below, so a token of length 0 cannot hold the loop up.
    size_t length = characterLength(record, 0);
    if (record[0] == '%') {
      length = std::min(kMarkerSize, record.size());
      body += forMessage(textAt(record));
    } else {
      // Inside these a "%" is nothing else.
      if (record[0] == '[' || record.starts_with("<\"")) length = std::max(messageTokenAt(record, 0).length, length);
      body += record.substr(0, length);
    }
    record.remove_prefix(length);
  }
  return body;
}

int MessageTextParser::SetText(Address record) {
  if (!textEnabled) return -1;
  StoredText text{.mark = {memory_.load<uint8_t>(record), memory_.load<uint16_t>(record + 1)},
                  .serial = stored_.NewSerial()};
  // The mark takes three bytes, one for the owner and two for the number.
  std::string_view source = memoryFrom(record + 3);
  if (source.starts_with('#')) {
    source.remove_prefix(1);
    text.name = readName(source);
  }
  text.body = readBody(source);

  complainOfTags(text.body);

  // Must come before Add: the choices gathered so far follow the message before, which is the
  // newest stored one until then.
  CommitStrings();
  if (storesTexts && stored_.capacity() > 0) {
    stored_.Add(text);
    shown_ = stored_.size() - 1;
  }
  begin(text);
  // The old choices can still be read, but the next AddString drops them.
  committed_ = true;
  OnTextChanged();
  return 0;
}

void MessageTextParser::begin(const StoredText& text) {
  current_ = text;
  position_ = 0;
  // Asked once and kept. markRead sets the flag later but leaves read_ alone, so messageRead goes
  // on telling what held before this showing.
  read_ = flags_.TestBlockFlagA(text.mark.number, text.mark.owner != 0);
}

void MessageTextParser::Clear() {
  current_.reset();
  position_ = 0;
  tagText_.clear();
  stored_.Clear();
  shown_ = 0;
  ClearStrings();
}

std::optional<std::string> MessageTextParser::GetNameField(uint32_t field) const {
  if (!current_ || !current_->name) return std::nullopt;
  std::string_view name = *current_->name;
  if (field == 0) return std::string(name);
  // Each turn drops one field: of "A\B", field 1 is "A", field 2 is "B", and field 3 finds no
  // further backslash. findCharacter is used because the second byte of a two-byte character may
  // be a backslash too.
  for (; field > 1; --field) {
    const size_t end = findCharacter(name, '\\');
    if (end == std::string_view::npos) return std::nullopt;
    name.remove_prefix(end + 1);
  }
  name = name.substr(0, findCharacter(name, '\\'));
  return name.empty() ? std::nullopt : std::optional<std::string>(name);
}

// Has a position of its own, so it neither moves the reader nor marks the message as read.
std::string MessageTextParser::GetPlainText(bool lineBreaks) const {
  std::string plain;
  for (size_t at = 0;;) {
    const MessageToken token = messageTokenAt(body(), at);
    at += token.length;
    switch (token.kind) {
      case MessageToken::kText:
        if (token.endsLine()) {
          plain += lineBreaks ? "\r\n" : "";
        } else if (!token.isIcon()) {
          plain += token.text == "@@" ? std::string_view("@") : token.text;
        }
        break;
      case MessageToken::kQuote:
      case MessageToken::kNumber:
      case MessageToken::kRecord:
        break;
      // Waits, pages, the end and broken tags all finish the text here.
      default:
        return plain;
    }
  }
}

// --- Pieces.

void MessageTextParser::markRead() {
  // Needs a current message; callers check that first. A message that was read before is not set
  // again.
  if (!read_) flags_.SetBlockFlagA(current_->mark.number, current_->mark.owner != 0);
}

// The last tag that scripts were given.
void MessageTextParser::remember(const MessageToken& token) {
  if (token.kind == MessageToken::kQuote) tagText_ = token.text;
  if (token.kind == MessageToken::kNumber) tagNumber_ = token.number;
}

MessageToken MessageTextParser::NextToken() {
  // This kind also ends the loop of SkipToControl when there is no text.
  if (!current_) return {MessageToken::kMalformed};
  const MessageToken token = messageTokenAt(body(), position_, tagNumber_);
  position_ += token.length;
  remember(token);
  // Relies on the order of the kinds: those from kWaitPage to kEnd must stay together in the
  // enumeration.
  if (token.kind >= MessageToken::kWaitPage && token.kind <= MessageToken::kEnd) markRead();
  return token;
}

MessageToken MessageTextParser::SkipToControl() {
  MessageToken token;
  do token = NextToken();
  while (token.kind == MessageToken::kText);
  return token;
}

bool MessageTextParser::SkipSign() {
  if (position_ >= body().size()) return false;
  ++position_;
  return true;
}

int MessageTextParser::ScanToBreak(int32_t tags) {
  constexpr int kPage = 1, kEnd = 2, kQuote = 3, kNumber = 4;
  if (!current_) return -1;
  for (;;) {
    const MessageToken token = messageTokenAt(body(), position_, tagNumber_);
    // Moves on before the kind is looked at, so the next scan goes on behind the tag at which this
    // one stopped.
    position_ += token.length;
    switch (token.kind) {
      case MessageToken::kMalformed:
        return -1;
      case MessageToken::kPage:
        markRead();
        return kPage;
      case MessageToken::kEnd:
        markRead();
        return kEnd;
      case MessageToken::kQuote:
      case MessageToken::kNumber:
      case MessageToken::kRecord:
        // With 2, two tags are passed over and the third stops the scan; a negative number is
        // never counted down and passes over all. Only the tag that stops it is remembered.
        if (tags == 0) {
          remember(token);
          return token.kind == MessageToken::kRecord  ? MessageToken::kRecord
                 : token.kind == MessageToken::kQuote ? kQuote
                                                      : kNumber;
        }
        if (tags > 0) --tags;
        break;
      default:
        break;
    }
  }
}

// --- Choices.

int MessageTextParser::LoadStringTable(Address record) {
  if (!stringsEnabled) return -1;
  if (newestHasChoices()) return -2;
  // Comes after both refusals, so -1 and -2 leave the present choices alone.
  ClearStrings();
  ByteReader reader(asBytes(memoryFrom(record)));
  choices_.firstMark.owner = reader.u8();
  choices_.firstMark.number = reader.u16();
  markedChoices_ = reader.u8();
  const int32_t given = reader.u8(), count = std::min(given, stringCapacity_);
  if (count < given)
    logWarning("A list of " + std::to_string(given) + " choices has room for " + std::to_string(count) +
               ": SetChoiceCapacity gives it more");
  const bool anyMarkers = reader.u8() != 0;
  for (int32_t i = 0; i < count; ++i) {
    const uint8_t size = reader.u8();
    // Where either byte is 0, a "%" is an ordinary character.
    const bool markers = reader.u8() != 0 && anyMarkers;
    // The size counts itself and the byte behind it: 7 leaves five bytes, such as "Stay" and its
    // zero. Below 3 there is no text, and the list counts as damaged.
    std::string_view source = size < 3 ? std::string_view() : asText(reader.bytes(size - 2u));
    if (source.empty()) reader.fail();
    std::string text;
    while (!source.empty() && source[0] != '\0') {
      const bool marker = markers && source[0] == '%';
      const size_t length = marker ? std::min(kMarkerSize, source.size()) : characterLength(source, 0);
      text += marker ? textAt(source) : source.substr(0, length);
      source.remove_prefix(length);
    }
    // Too long a text is cut here, while AddString refuses it: a marker's text can be of any
    // length.
    choices_.texts.emplace_back(cutToBytes(text, StoredTexts::kLongestChoice));
  }
  // Asked once behind the loop; a single bad entry drops the whole list.
  if (!reader.ok()) {
    logError("A list of choices is damaged");
    ClearStrings();
    return 1;
  }
  hasTable_ = true;
  return 0;
}

int MessageTextParser::AddString(std::string_view text) {
  if (!stringsEnabled) return -1;
  if (!text.data()) return 1;
  if (newestHasChoices()) return -2;
  // The first choice after a message begins a new list. The old one is gone even if this text is
  // then refused with 2 or 3.
  if (committed_) ClearStrings();
  if (stringCount() >= stringCapacity_) return 2;
  if (text.size() > StoredTexts::kLongestChoice) return 3;
  choices_.texts.emplace_back(text);
  return 0;
}

void MessageTextParser::ClearStrings() {
  choices_.texts.clear();
  // Without an owner hasMark is false, so no flag is tested or set for choices that scripts add
  // one by one.
  choices_.firstMark.owner = kUnmarked;
  choices_.selected = 0;
  hasTable_ = committed_ = false;
}

void MessageTextParser::SetStringCapacity(int32_t count) {
  ClearStrings();
  stringCapacity_ = std::max(count, 0);
}

const std::string* MessageTextParser::GetString(int32_t index) const {
  // The pointer leads into the list and holds only until the list changes.
  return index >= 0 && index < stringCount() ? &choices_.texts[static_cast<size_t>(index)] : nullptr;
}

void MessageTextParser::ResetChoiceMarks() {
  choices_.firstMark.number = 0;
  markedChoices_ = 0;
}

void MessageTextParser::SelectChoice(uint8_t index) {
  choices_.selected = index;
  // The stored text has its own copy of the choices, made by CommitStrings, so it must be told as
  // well.
  if (newestHasChoices()) stored_.newest()->choices->selected = index;
  if (hasMark(index)) {
    // The flags of a list follow one another: with a first mark of 40, choice 2 has flag 42. The
    // sum has 32 bits, so it does not wrap at 65535.
    flags_.SetBlockFlagB(uint32_t{choices_.firstMark.number} + index, choices_.firstMark.owner != 0);
  }
}

bool MessageTextParser::IsChoiceMarked(uint8_t index) const {
  return hasMark(index) &&
         flags_.TestBlockFlagB(uint32_t{choices_.firstMark.number} + index, choices_.firstMark.owner != 0);
}

// --- The last messages.

void MessageTextParser::SetStoredTextCapacity(int32_t texts) {
  stored_.SetCapacity(texts);
  shown_ = 0;
}

int MessageTextParser::CommitStrings() {
  if (committed_ || choices_.texts.empty()) return 0;
  if (!storesTexts || !stored_.newest()) return -1;
  // Choices that a stored text already has are kept, so calling this again does no harm.
  if (!stored_.newest()->choices) stored_.newest()->choices = choices_;
  return 0;
}

int MessageTextParser::ShowStoredText(int32_t index) {
  // Comes first, because choices_ is overwritten below and choices not yet stored would be lost.
  CommitStrings();
  committed_ = true;
  const StoredText* text = stored_.Get(index);
  if (!text) return 1;
  begin(*text);
  // A text without choices gets an empty list, and with hasTable_ false GetSelectedChoice answers
  // 255.
  choices_ = text->choices.value_or(MessageChoices());
  hasTable_ = text->choices.has_value();
  shown_ = index;
  OnTextChanged();
  return 0;
}

int MessageTextParser::ShowStoredTextClamped(int32_t index) {
  // The empty case is taken out first, since std::clamp needs a lower bound that is not above the
  // upper one.
  return stored_.size() == 0 ? -1 : ShowStoredText(std::clamp(index, 0, stored_.size() - 1));
}

// Adds in 64 bits, so a huge step cannot overflow. From text 3 of five, a step of 10 gives 13 and
// ends at 4, the newest.
int MessageTextParser::MoveInStoredTexts(int32_t by) { return ShowStoredTextClamped(clampTo32(int64_t{shown_} + by)); }

bool MessageTextParser::LoadStoredTexts(ByteReader& from, bool keep) {
  if (!stored_.Read(from, keep)) return false;
  // Points at the newest text without showing it; the current message stays. After a failed read
  // the index is unchanged.
  shown_ = std::max(stored_.size() - 1, 0);
  return true;
}

}  // namespace vn
