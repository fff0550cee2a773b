/*
 * Hands out blocks of one reserved range in which addresses are offsets. Allocation takes a free
 * block if one fits, else it moves the end and commits more memory; a released block passes
 * through the resting queue before it reaches the free maps. One lock guards these lists, while
 * limit() is read without it. Checked access goes through view and at, which record a fault
 * outside the range; at also tells the watcher.
 */
#include "words/script_memory.h"

#include <algorithm>
#include <array>
#include <deque>
#include <set>

#include "base/text.h"
#include "words/array_room.h"

namespace vn {

// Blocks by address. What was released rests in a queue first. Only the oldest of it is free again, and it is used
// before the range grows.
struct ScriptMemory::Blocks {
  static constexpr uint32_t kRest = 64 << 20;  // bytes that rest before they are used again

  mutable Lock lock;
  std::map<Address, uint32_t> used;  // address and size as asked for
  std::map<Address, uint32_t> free;  // address and room, neighbours joined
  // The same blocks as in `free`, ordered by room and then address. The two must change together,
  // so only takeFree and addFree change them.
  std::set<std::pair<uint32_t, Address>> freeByRoom;
  std::deque<std::pair<Address, uint32_t>> resting;
  uint64_t restingBytes = 0;
  Address end = kFirst;  // nothing has been handed out from here on

  static uint32_t room(uint32_t size) { return (size + 15) & ~15u; }

  std::map<Address, uint32_t>::iterator takeFree(std::map<Address, uint32_t>::iterator block) {
    freeByRoom.erase({block->second, block->first});
    return free.erase(block);
  }
  // Joins the block with free neighbours on both sides. With 0x20 bytes free at 0x10000 and 0x10
  // at 0x10040, adding 0x20 at 0x10020 leaves one block of 0x50 bytes at 0x10000.
  void addFree(Address address, uint32_t size) {
    auto next = free.lower_bound(address);
    if (next != free.end() && address + size == next->first) {
      size += next->second;
      next = takeFree(next);
    }
    if (next != free.begin()) {
      const auto before = std::prev(next);
      if (before->first + before->second == address) {
        address = before->first;
        size += before->second;
        takeFree(before);
      }
    }
    free.emplace(address, size);
    freeByRoom.emplace(size, address);
  }
  // The smallest free block with this room, or 0.
  Address reuse(uint32_t room) {
    const auto found = freeByRoom.lower_bound({room, 0});
    if (found == freeByRoom.end()) return 0;
    const auto [size, address] = *found;
    takeFree(free.find(address));
    if (size > room) addFree(address + room, size - room);
    return address;
  }
};

// 4 GB are reserved, so the base plus any 32-bit address stays inside the range. memory_ must be
// declared before base_, which is taken from it.
ScriptMemory::ScriptMemory() : memory_(uint64_t{1} << 32), base_(memory_.base()), blocks_(std::make_unique<Blocks>()) {}
ScriptMemory::~ScriptMemory() = default;

Address ScriptMemory::allocate(uint32_t size) {
  // Checked before rounding, since size + 15 could wrap.
  if (size == 0 || size > kEnd - kFirst) return 0;
  const uint32_t room = Blocks::room(size);
  ScopedHold hold(blocks_->lock);
  Address address = blocks_->reuse(room);
  if (!address) {
    if (room > kEnd - blocks_->end) return 0;
    const Address newEnd = blocks_->end + room;
    if (newEnd > limit()) {
      constexpr uint32_t kStep = 1 << 20;
      // Grows in steps of 1 MB: a first block of 100 bytes takes a room of 112, ends at 0x10070
      // and moves the limit to 0x100000.
      const Address newLimit = std::min<uint64_t>((uint64_t{newEnd} + kStep - 1) / kStep * kStep, kEnd);
      if (!commit(newLimit)) return 0;
    }
    address = blocks_->end;
    blocks_->end = newEnd;
  } else {
    // A reused block still holds its last owner's bytes.
    std::memset(base_ + address, 0, room);
  }
  blocks_->used.emplace(address, size);
  return address;
}

// Commits the tail behind the new limit too; the old tail becomes ordinary memory. limit_ moves
// last, because other threads read it without the lock and may touch whatever lies below it.
bool ScriptMemory::commit(Address newLimit) {
  const uint32_t more = newLimit - limit() + kTail;
  if (!memory_.commit(limit(), more) || (watcher_ && !memory_.commit(kMarks + limit(), more))) return false;
  limit_ = newLimit;
  return true;
}

bool ScriptMemory::setWatcher(MemoryWatcher* watcher) {
  ScopedHold hold(blocks_->lock);
  if (watcher && !memory_.commit(kMarks, limit() + kTail)) return false;
  watcher_ = watcher;
  // With an empty range at() does not call tellWatcher, so a null watcher_ is not used.
  markedFirst_ = markedEnd_ = 0;
  return true;
}

void ScriptMemory::mark(Address address, uint32_t size, bool marked) {
  std::memset(base_ + kMarks + address, marked ? 0xFF : 0, size);
  // The range is not narrowed when marks are taken away. It is a quick filter for at();
  // tellWatcher looks at the marks themselves.
  markedFirst_ = markedEnd_ ? std::min(markedFirst_, address) : address;
  markedEnd_ = std::max(markedEnd_, address + size);
}

void ScriptMemory::tellWatcher(Address address, uint32_t size) {
  if (contains(address, size) && std::memchr(marks() + address, 0xFF, size)) watcher_->beforeWrite(address, size);
}

void ScriptMemory::release(Address address) {
  ScopedHold hold(blocks_->lock);
  const auto it = blocks_->used.find(address);
  // Address 0, a second release and an address inside a block end here.
  if (it == blocks_->used.end()) return;
  blocks_->resting.emplace_back(address, Blocks::room(it->second));
  blocks_->restingBytes += Blocks::room(it->second);
  blocks_->used.erase(it);
  while (blocks_->restingBytes > Blocks::kRest) {
    const auto [oldest, size] = blocks_->resting.front();
    blocks_->resting.pop_front();
    blocks_->restingBytes -= size;
    blocks_->addFree(oldest, size);
  }
}

uint32_t ScriptMemory::blockSize(Address address) const {
  ScopedHold hold(blocks_->lock);
  const auto it = blocks_->used.find(address);
  return it == blocks_->used.end() ? 0 : it->second;
}

std::string_view ScriptMemory::text(Address address) {
  const uint8_t* from = view(address, 1);
  if (!from) return {};
  const void* end = std::memchr(from, 0, limit() - address);
  if (!end) {
    fault(address);
    return {};
  }
  return {reinterpret_cast<const char*>(from), static_cast<size_t>(static_cast<const uint8_t*>(end) - from)};
}

bool ScriptMemory::setText(Address address, std::string_view text, uint32_t capacity) {
  // The zero byte needs room too: 4 bytes of text want a capacity of 5.
  if (text.size() >= capacity) return false;
  uint8_t* to = at(address, static_cast<uint32_t>(text.size()) + 1);
  if (!to) return false;
  // memmove, since the text may itself lie in script memory and overlap its new place.
  if (!text.empty()) std::memmove(to, text.data(), text.size());
  to[text.size()] = 0;
  return true;
}

uint32_t ScriptMemory::roomAt(Address address) const {
  // The search needs rooms_ sorted by begin, and setRooms does not sort.
  const auto room = std::ranges::lower_bound(rooms_, address, {}, &Room::begin);
  if (room != rooms_.end() && room->begin == address) return room->size;
  constexpr uint32_t kBefore = kArrayMarkWords * 4;
  // Asked with contains and not view, so that a look in front of the address records no fault.
  if (address < kBefore || !contains(address - kBefore, kBefore)) return kNoLimit;
  std::array<uint32_t, kArrayMarkWords> before;
  std::memcpy(before.data(), base_ + address - kBefore, kBefore);
  return before[0] == kArrayMark ? before[1] : kNoLimit;
}

Address ScriptMemory::publish(std::string_view text) {
  const Address address = allocate(static_cast<uint32_t>(text.size()) + 1);
  // The zero byte is already there, because allocate gives zero-filled memory.
  if (address) std::memcpy(base_ + address, text.data(), text.size());
  return address;
}

void ScriptMemory::fault(Address address) {
  if (!fault_) fault_ = address;
}

}  // namespace vn
