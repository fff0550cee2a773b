#include "words/args.h"

#include <algorithm>
#include <bit>

#include "base/text.h"
#include "platform/log.h"

namespace vn {

void Out::set(int32_t value, bool late) const {
  if (native_) {
    *native_ = value;
  } else if (address_ && (!late || memory_->contains(address_, 4))) {
    memory_->setWord(address_, static_cast<Word>(value));
  }
}

int32_t Out::get() const {
  if (native_) return *native_;
  return address_ ? static_cast<int32_t>(memory_->word(address_)) : 0;
}

Args::Args(ScriptWorld& world, const std::vector<ArgValue>& values) : world_(&world) {
  for (const ArgValue& value : values) {
    values_.push_back(value);
    if (std::holds_alternative<double>(value)) values_.push_back(0);  // its second word
  }
}

Args Args::from(int count) const {
  if (first_) return at(*world_, first_ + 4 * count);
  Args rest(*world_);
  if (static_cast<size_t>(count) < values_.size()) rest.values_.assign(values_.begin() + count, values_.end());
  return rest;
}

const ArgValue* Args::native(int i) const { return static_cast<size_t>(i) < values_.size() ? &values_[i] : nullptr; }

Word Args::nativeWord(int i) const {
  const ArgValue* value = native(i);
  if (!value) return 0;
  if (const auto* number = std::get_if<int32_t>(value)) return static_cast<Word>(*number);
  if (const auto* object = std::get_if<Watched*>(value)) return *object ? (*object)->link()->handle : 0;
  if (const auto* text = std::get_if<std::string_view>(value)) return text->data() != nullptr;
  return 0;
}

float Args::single(int i) const {
  if (const ArgValue* value = native(i))
    if (const auto* number = std::get_if<double>(value)) return static_cast<float>(*number);
  return std::bit_cast<float>(word(i));
}

double Args::real(int i) const {
  if (first_) return world_->memory.load<double>(first_ + 4 * i);
  const ArgValue* value = native(i);
  const auto* number = value ? std::get_if<double>(value) : nullptr;
  return number ? *number : this->number(i);
}

bool Args::hasText(int i) const {
  if (first_) return word(i) != 0 && !isNone(i);
  const ArgValue* value = native(i);
  const auto* text = value ? std::get_if<std::string_view>(value) : nullptr;
  return text && text->data();
}

std::string_view Args::text(int i) const {
  if (!hasText(i)) return {};
  return first_ ? world_->memory.text(word(i)) : std::get<std::string_view>(values_[i]);
}

Out Args::out(int i) const {
  if (first_) return {world_->memory, isNone(i) ? 0 : word(i)};
  const ArgValue* value = native(i);
  const auto* target = value ? std::get_if<int32_t*>(value) : nullptr;
  return Out(target ? *target : nullptr);
}

uint32_t Args::textRoom(int i, uint32_t most) const { return std::min(world_->memory.roomAt(word(i)), most); }

bool Args::putText(int i, std::string_view text, uint32_t most, TooLong tooLong) const {
  if (text.size() >= most) return false;
  const uint32_t room = textRoom(i);
  const std::string_view cut = fitting(text, room);
  const bool fits = cut.size() == text.size();
  if (!fits && tooLong == TooLong::kRefuse) return false;
  return world_->memory.setText(word(i), cut, room) && fits;
}

void Args::appendText(int i, std::string_view text) const {
  const auto length = static_cast<uint32_t>(this->text(i).size());
  const uint32_t room = textRoom(i);
  if (length >= room) return;  // somebody else has written beyond its end
  world_->memory.setText(word(i) + length, fitting(text, room - length), room);
}

std::string_view Args::fitting(std::string_view text, uint32_t room) const {
  if (text.size() < room) [[likely]]
    return text;
  logWarning("a text of " + std::to_string(text.size()) + " bytes is too long for its variable, which has room for " +
             std::to_string(room - 1) + " here: " + std::string(cutToBytes(text, 40)));
  return cutToBytes(text, room - 1);
}

Watched* Args::watched(int i) const {
  if (first_) return world_->handles.object(word(i));
  const ArgValue* value = native(i);
  if (!value) return nullptr;
  const auto* object = std::get_if<Watched*>(value);
  return object ? *object : world_->handles.object(word(i));
}

}  // namespace vn
