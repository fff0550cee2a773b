/*
 * Loads the variable file into script memory and moves values between three images of one layout:
 * the working block, the start values and the snapshot. Once read() has succeeded, the entries
 * steer each operation: `offset` locates a value in the two byte images, valueAddress() its
 * working place. Stored streams carry no names or sizes, so writing and reading rely on the same
 * order of entries.
 */
#include "scenario/vm/user_variables.h"

#include <algorithm>
#include <map>

namespace vn {

// Data size, data, number of variables, for each: type, scope, offset, size; number of addresses in the data, for each:
// where it stands and what it points to; a closing 0.
bool UserVariables::read(ByteReader file) {
  const ByteView data = file.bytes(file.u32());
  // Subtracting instead of adding keeps the sum from wrapping: with 100 bytes of data, offset 98
  // and size 4 fail because only 2 are left.
  const auto inside = [&](uint32_t offset, uint32_t size) {
    return offset <= data.size() && size <= data.size() - offset;
  };

  std::vector<Entry> entries;
  uint32_t references = 0;
  for (uint32_t left = file.u32(); left > 0; --left) {
    Entry entry{};
    entry.type = file.u8();
    entry.scope = file.u8();
    entry.offset = file.u32();
    entry.size = file.u32();
    if (!file.ok() || entry.type > 2 || entry.scope > 2 || !inside(entry.offset, entry.size)) return false;
    references += entry.type == 1;
    entries.push_back(entry);
  }

  // Both blocks stay local until the whole file has proved good, so an early return leaves the
  // members as they were.
  ScriptBlock working(memory_, static_cast<uint32_t>(data.size()));
  ScriptBlock slots(memory_, references * 4);
  if ((!working && !data.empty()) || (!slots && references)) return false;
  Bytes image(data.begin(), data.end());
  for (uint32_t left = file.u32(); left > 0; --left) {
    const uint32_t at = file.u32(), to = file.u32();
    // With 100 bytes of data, `at` may be at most 96, as the address fills 4 bytes, while `to` may
    // be 100, just behind the end.
    if (!file.ok() || !inside(at, 4) || !inside(to, 0)) return false;
    const Address address = working.address() + to;
    std::memcpy(image.data() + at, &address, 4);
  }
  if (file.u32() != 0 || !file.ok()) return false;

  // Each reference gets a 4-byte slot, in the order of entries, and its pointer then names the
  // slot instead of the value.
  Address slot = slots.address();
  for (Entry& entry : entries) {
    entry.pointer = working.address() + entry.offset;
    if (entry.type != 1) continue;
    memory_.setWord(slot, entry.pointer);
    entry.pointer = slot;
    slot += 4;
  }
  if (!image.empty()) std::memcpy(memory_.at(working.address(), image.size()), image.data(), image.size());
  entries_ = std::move(entries);
  data_ = std::move(working);
  slots_ = std::move(slots);
  // Both images already hold the filled-in addresses, so resetting or restoring brings back ones
  // that fit the working block.
  snapshot_ = image;
  initial_ = std::move(image);
  // rooms() reads entries_ and data_, so both must be in place by now.
  memory_.setRooms(rooms());
  return true;
}

// Updates of a game let variables grow, whose later parts have entries of their own. An entry with the same beginning
// tells of the whole; games that were built without one have parts that lie before an earlier entry.
std::vector<ScriptMemory::Room> UserVariables::rooms() const {
  struct Part {
    uint32_t size;
    bool isLater;
  };
  std::map<uint32_t, Part> parts;  // by offset
  uint32_t furthest = 0;
  for (const Entry& entry : entries_) {
    // With entries at 0, 16 and then a reference at 4, each of 4 bytes, the last is later since 4
    // < 16; it joins the room at 0, which grows to 8.
    const bool isLater = entry.type == 1 && entry.offset < furthest;
    furthest = std::max(furthest, entry.offset);
    if (entry.size == 0) continue;
    Part& part = parts.try_emplace(entry.offset, Part{0, isLater}).first->second;
    part.size = std::max(part.size, entry.size);
  }
  std::vector<ScriptMemory::Room> rooms;
  for (const auto& [offset, part] : parts) {
    const Address begin = data_.address() + offset;
    if (part.isLater && !rooms.empty() && rooms.back().begin + rooms.back().size == begin)
      rooms.back().size += part.size;
    else
      rooms.push_back({begin, part.size});
  }
  return rooms;
}

int UserVariables::FindVariable(Address pointer) const {
  const auto it =
      std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) { return entry.pointer == pointer; });
  return it == entries_.end() ? -1 : static_cast<int>(it - entries_.begin());
}

UserVariables::Entry UserVariables::wholeOf(Entry entry) const {
  for (const Entry& each : entries_)
    if (each.offset == entry.offset) entry.size = std::max(entry.size, each.size);
  return entry;
}

std::optional<UserVariables::Entry> UserVariables::FindWhole(Address pointer, uint8_t type) const {
  for (const Entry& entry : entries_)
    if (entry.pointer == pointer && entry.type == type) return wholeOf(entry);
  return std::nullopt;
}

// A reference is followed through its slot at each call, so the answer holds only until a script
// turns it.
Address UserVariables::valueAddress(const Entry& entry) const {
  const Address address = entry.type == 1 ? memory_.word(entry.pointer) : entry.pointer;
  return memory_.contains(address, entry.size) ? address : 0;
}

// Selector numbers are one above the entry's, since 0 means all: scope 2 takes entries whose scope
// is 1.
bool UserVariables::selected(const Entry& entry, VariableSelector selector) const {
  return (selector.scope == 0 || selector.scope == entry.scope + 1) &&
         (selector.type == 0 || selector.type == entry.type + 1);
}

// Zeroes what a reference points to, not its slot, so the reference still leads to the same place.
void UserVariables::ClearVariables(VariableSelector selector) {
  for (const Entry& entry : entries_)
    if (const Address value = selected(entry, selector) ? valueAddress(entry) : 0)
      std::memset(memory_.at(value, entry.size), 0, entry.size);
}

// The source is found by offset, but the target is where a reference points now. The image is as
// long as the data read() checked the entries against.
int UserVariables::copyFrom(const Bytes& image, VariableSelector selector) {
  if (entries_.empty()) return 1;
  for (const Entry& entry : entries_)
    if (const Address value = selected(entry, selector) ? valueAddress(entry) : 0)
      std::memcpy(memory_.at(value, entry.size), image.data() + entry.offset, entry.size);
  return 0;
}

int UserVariables::ResetVariables(VariableSelector selector) { return copyFrom(initial_, selector); }
int UserVariables::RestoreVariables(VariableSelector selector) { return copyFrom(snapshot_, selector); }

void UserVariables::storeValue(const Entry& entry) {
  if (const Address value = valueAddress(entry))
    std::memcpy(snapshot_.data() + entry.offset, memory_.at(value, entry.size), entry.size);
}

int UserVariables::StoreVariables(VariableSelector selector) {
  if (entries_.empty()) return 1;
  for (const Entry& entry : entries_)
    if (selected(entry, selector)) storeValue(entry);
  return 0;
}

int UserVariables::StoreVariable(Address pointer) {
  if (entries_.empty()) return 1;
  const int index = FindVariable(pointer);
  if (index < 0) return 2;
  // Entries can share a pointer, and the first found may be only a part; widening it stores
  // everything that begins there.
  storeValue(wholeOf(entries_[index]));
  return 0;
}

void UserVariables::WriteVariables(ByteWriter& to, Persist persist, bool fromSnapshot) const {
  to.u8(static_cast<uint8_t>(persist));
  for (const Entry& entry : entries_) {
    if (!stored(entry, persist)) continue;
    to.u8(entry.type);
    const Address value = fromSnapshot ? 0 : valueAddress(entry);  // a spoilt reference gives the snapshot's
    to.bytes({value ? memory_.base() + value : snapshot_.data() + entry.offset, entry.size});
  }
}

int UserVariables::ReadVariables(ByteReader& from) {
  const auto persist = static_cast<Persist>(from.u8());
  if (persist > Persist::kSystemData) return 1;
  for (const Entry& entry : entries_) {
    if (!stored(entry, persist)) continue;
    // An end between two variables counts as success, an end within one does not. ok() is asked
    // first so that a failed read of the first byte is not taken for such an end.
    if (from.ok() && from.atEnd()) return 0;
    if (from.u8() != entry.type) return 1;
    const ByteView value = from.bytes(entry.size);
    if (!from.ok()) return 1;
    // The bytes are consumed even if the reference leads nowhere, which keeps the next variable in
    // step.
    if (const Address to = valueAddress(entry)) std::memcpy(memory_.at(to, entry.size), value.data(), entry.size);
  }
  return from.ok() ? 0 : 1;
}

bool UserVariables::MatchesVariables(ByteReader& from) const {
  const auto persist = static_cast<Persist>(from.u8());
  if (persist > Persist::kSystemData) return false;
  for (const Entry& entry : entries_) {
    if (!stored(entry, persist)) continue;
    if (from.atEnd()) break;
    if (from.u8() != entry.type || !from.skip(entry.size)) return false;
  }
  return from.ok();
}

}  // namespace vn
