/*
 * Keeps a bounded queue of history entries and turns it into the bytes of a save and back. New
 * entries are cut to what the stream's length bytes can hold, push out the oldest once the queue
 * is full, and get a serial by which a choice is completed later. Each kind of entry has a write
 * and a read that must mirror each other field by field. Reading fills a separate list first, so
 * that a damaged stream leaves the present one alone.
 */
#include "scenario/nvs/backlog_list.h"

#include <algorithm>

#include "base/text.h"

namespace vn {

namespace {

constexpr size_t kLongestText = 253;  // with its zero byte and a choice's flag it has one byte for its length
constexpr size_t kMostRecords = 255;
constexpr uint32_t kMostChoices = 255;

template <class... Handlers>
struct Choose : Handlers... {
  using Handlers::operator()...;
};
template <class... Handlers>
Choose(Handlers...) -> Choose<Handlers...>;

void cut(std::string& text) { text.resize(cutToBytes(text, kLongestText).size()); }

// --- One entry behind its kind.

void write(ByteWriter& to, const BacklogList::TextBlock& block) {
  to.shortText(block.speaker);
  to.shortText(block.voice);
  to.u32(static_cast<uint32_t>(block.text.size()));
  to.text(block.text);
  to.i32(0);  // once the page's height, which the history measures itself, since fonts change
  to.u8(block.group);
}
void read(ByteReader& from, BacklogList::TextBlock& block) {
  block.speaker = from.shortText();
  block.voice = from.shortText();
  block.text = asText(from.bytes(from.u32()));
  from.skip(4);
  block.group = from.u8();
}

void write(ByteWriter& to, const BacklogList::ChoiceBlock& block) {
  to.u32(static_cast<uint32_t>(block.items.size()));
  to.i32(block.chosen);
  for (const BacklogList::ChoiceItem& item : block.items) {
    // Counts the flag and the zero byte too: a text of 2 bytes gives 4, and the longest, 253,
    // gives 255, the most that a byte holds.
    to.u8(static_cast<uint8_t>(item.text.size() + 2));
    to.u8(item.enabled);
    to.zeroText(item.text);
  }
}
void read(ByteReader& from, BacklogList::ChoiceBlock& block) {
  uint32_t count = from.u32();
  block.chosen = from.i32();
  if (count > kMostChoices) from.fail();
  for (; count > 0 && from.ok(); --count) {
    const uint8_t length = from.u8();
    // Below 2 there is no room for the flag and the zero byte, and at 0 the length - 1u below
    // would wrap round to a huge number.
    if (length < 2) from.fail();
    const bool enabled = from.u8() != 0;
    block.items.push_back({std::string(from.fixedText(length - 1u)), enabled});
  }
}

void write(ByteWriter& to, const BacklogList::LayerBlock& block) {
  to.shortText(block.name);
  // The bytes of the look are the format itself: moving a field would spoil existing saves even
  // while the asserted size stays the same.
  to.write(block.look);
  to.u8(static_cast<uint8_t>(block.records.size()));
  for (const BacklogList::LayerRecord& record : block.records) {
    to.shortText(record.name);
    to.write(record.look);
  }
}
void read(ByteReader& from, BacklogList::LayerBlock& block) {
  block.name = from.shortText();
  block.look = from.read<BacklogList::BackgroundLook>();
  block.records.resize(from.u8());
  for (BacklogList::LayerRecord& record : block.records) {
    record.name = from.shortText();
    record.look = from.read<BacklogList::SpriteLook>();
  }
}

}  // namespace

void BacklogList::SetCapacity(int32_t entries) {
  if (entries < 1) return Clear();
  capacity_ = entries;
  while (size() > capacity_) entries_.pop_front();
}

std::optional<uint32_t> BacklogList::Add(Data data) {
  if (capacity_ < 1) return {};
  std::visit(Choose{[](TextBlock& block) {
                      cut(block.speaker);
                      cut(block.voice);
                    },
                    [](ChoiceBlock& block) {
                      for (ChoiceItem& item : block.items) cut(item.text);
                    },
                    [](LayerBlock& block) {
                      cut(block.name);
                      block.records.resize(std::min(block.records.size(), kMostRecords));
                      for (LayerRecord& record : block.records) cut(record.name);
                    }},
             data);
  // Equality is enough, since SetCapacity trims the list and each call adds a single entry.
  if (size() == capacity_) entries_.pop_front();
  entries_.push_back({std::move(data), nextSerial_});
  return nextSerial_++;
}

const BacklogList::Entry* BacklogList::GetEntry(int32_t index) const {
  return index >= 0 && index < size() ? &entries_[index] : nullptr;
}

// Goes by serial because indices shift whenever the oldest entry drops out.
bool BacklogList::SetChosen(uint32_t serial, int32_t chosen) {
  const auto found = std::ranges::find(entries_, serial, &Entry::serial);
  ChoiceBlock* block = found == entries_.end() ? nullptr : std::get_if<ChoiceBlock>(&found->data);
  if (block) block->chosen = chosen;
  return block != nullptr;
}

void BacklogList::Reset() {
  entries_.clear();
  nextSerial_ = 0;
}

// Numbering goes on, unlike in Reset, so a serial from before doesn't name an entry added later.
void BacklogList::Clear() {
  entries_.clear();
  capacity_ = 0;
}

// How many entries there are, and each behind its kind: 0 a text, 1 choices, 2 layers.
void BacklogList::WriteStream(ByteWriter& to) const {
  to.u32(static_cast<uint32_t>(entries_.size()));
  for (const Entry& entry : entries_) {
    to.u8(static_cast<uint8_t>(entry.data.index()));
    std::visit([&](const auto& block) { write(to, block); }, entry.data);
  }
}

// Entries pass through Add, so they are cut, limited and numbered from 0 again: with room for 30,
// a stream of 50 keeps the serials 20 to 49. Without `keep` the temporary capacity is 0, so the
// entries are read past and the list ends up empty.
bool BacklogList::ReadStream(ByteReader& from, bool keep) {
  BacklogList read;
  read.capacity_ = keep ? capacity_ : 0;
  for (uint32_t count = from.u32(); count > 0 && from.ok(); --count) {
    const uint8_t kind = from.u8();
    if (kind > 2) from.fail();
    Data data = TextBlock();
    if (kind == 1) data = ChoiceBlock();
    if (kind == 2) data = LayerBlock();
    // Qualified, since the local `read` hides the functions.
    std::visit([&](auto& block) { vn::read(from, block); }, data);
    read.Add(std::move(data));
  }
  if (!from.ok()) return false;
  entries_ = std::move(read.entries_);
  nextSerial_ = read.nextSerial_;
  return true;
}

}  // namespace vn
