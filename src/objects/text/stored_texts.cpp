#include "objects/text/stored_texts.h"

#include "base/text.h"

namespace vn {

namespace {

// The length counts the zero byte, and 0 means that there is no text.
void writeText(ByteWriter& to, std::string_view text) {
  to.u32(static_cast<uint32_t>(text.size()) + 1);
  to.zeroText(text);
}

// Messages may have zero bytes inside.
std::optional<std::string> readText(ByteReader& from) {
  const uint32_t length = from.u32();
  const std::string_view text = asText(from.bytes(length));
  if (text.empty()) return std::nullopt;
  if (text.back() != '\0') from.fail();
  return std::string(text.substr(0, text.size() - 1));
}

// Each with its size and a byte that is 0 here.
constexpr size_t kChoiceFrame = 3;

void writeChoices(ByteWriter& to, const MessageChoices& choices) {
  const size_t lengthAt = to.position();
  to.u32(0);
  for (const std::string& text : choices.texts) {
    to.u8(static_cast<uint8_t>(text.size() + kChoiceFrame));
    to.u8(0);
    to.zeroText(text);
  }
  to.patch(lengthAt, static_cast<uint32_t>(to.position() - lengthAt - 4));
  to.u32(static_cast<uint32_t>(choices.texts.size()));
  to.u8(choices.selected);
  to.u8(choices.firstMark.owner);
  to.u16(choices.firstMark.number);
}

std::optional<MessageChoices> readChoices(ByteReader& from) {
  const uint32_t length = from.u32();
  if (length == 0) return std::nullopt;
  MessageChoices choices;
  ByteReader records(from.bytes(length));
  while (!records.atEnd()) {
    const uint8_t size = records.u8();
    records.u8();
    const std::string_view text = size < kChoiceFrame ? std::string_view() : asText(records.bytes(size - 2u));
    if (text.empty() || text.back() != '\0') records.fail();
    choices.texts.emplace_back(text.substr(0, text.find('\0')));
  }
  if (!records.ok() || from.u32() != choices.texts.size()) from.fail();
  choices.selected = from.u8();
  choices.firstMark.owner = from.u8();
  choices.firstMark.number = from.u16();
  return choices;
}

}  // namespace

void StoredTexts::SetCapacity(int32_t texts) {
  Clear();
  capacity_ = texts;
}

void StoredTexts::Add(const StoredText& text) {
  if (capacity_ < 1) return;
  if (size() >= capacity_) texts_.pop_front();
  texts_.push_back(text);
}

const StoredText* StoredTexts::Get(int32_t index) const {
  return index >= 0 && index < size() ? &texts_[static_cast<size_t>(index)] : nullptr;
}

// How many there are; for each its name, its text, its mark and its choices.
void StoredTexts::Write(ByteWriter& to) const {
  to.u32(static_cast<uint32_t>(texts_.size()));
  for (const StoredText& text : texts_) {
    if (text.name) {
      writeText(to, *text.name);
    } else {
      to.u32(0);
    }
    writeText(to, text.body);
    to.u8(text.mark.owner);
    to.u16(text.mark.number);
    if (text.choices) {
      writeChoices(to, *text.choices);
    } else {
      to.u32(0);
    }
  }
}

bool StoredTexts::Read(ByteReader& from, bool keep) {
  StoredTexts read;
  read.capacity_ = keep ? capacity_ : 0;
  for (uint32_t count = from.u32(); count > 0 && from.ok(); --count) {
    StoredText text{.name = readText(from), .serial = NewSerial()};
    text.body = readText(from).value_or("");
    text.mark.owner = from.u8();
    text.mark.number = from.u16();
    text.choices = readChoices(from);
    read.Add(text);
  }
  if (!from.ok()) return false;
  texts_ = std::move(read.texts_);
  return true;
}

}  // namespace vn
