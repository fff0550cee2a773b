// The address space of scripts: 32-bit words that are offsets into a reserved range, so that no script can reach the
// engine's own memory. Code, stacks, variables, loaded scenes and every text whose address a command returns live here.
//
//   0x00000000  never mapped: 0 is "none", small numbers and codes are no addresses
//   0x00010000  memory that is handed out, one contiguous range that grows
//   0x40000000  handles (handle_table.h), never mapped
//
// An access to memory that is not there never ends the process: it answers zeros and is remembered, and the script
// machine ends the run with a logged script error once the command has returned.
#pragma once

#include <atomic>
#include <cstring>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/memory.h"
#include "platform/threads.h"

namespace vn {

using Word = uint32_t;
using Address = uint32_t;

// Hears of each change to marked bytes before it is made. Game thread only.
class MemoryWatcher {
 public:
  virtual ~MemoryWatcher() = default;
  virtual void beforeWrite(Address address, uint32_t size) = 0;
};

class ScriptMemory {
 public:
  static constexpr Address kFirst = 0x10000, kEnd = 0x40000000;

  ScriptMemory();
  ~ScriptMemory();
  ScriptMemory(const ScriptMemory&) = delete;

  // Zero-filled memory, aligned to 16 bytes; 0 when there is none left. Released memory is not used again soon, since
  // scripts keep texts of code that was unloaded. Allocation and release may come from any thread.
  Address allocate(uint32_t size);
  void release(Address address);
  uint32_t blockSize(Address address) const;  // of a block's first address, else 0
  // What is allocated first lies at the same address in every run; the game's variables rely on it.

  // The whole range that scripts may touch: [kFirst, limit()).
  Address limit() const { return limit_.load(std::memory_order_relaxed); }
  bool contains(Address address, uint32_t size = 1) const {
    const Address end = limit();
    return address - kFirst < end - kFirst && size <= end - address;
  }

  // `size` bytes at `address`, or null and a fault. What is only read needs no right to be written.
  uint8_t* at(Address address, uint32_t size) {
    if (address < markedEnd_ && address + size > markedFirst_) [[unlikely]]
      tellWatcher(address, size);
    return const_cast<uint8_t*>(view(address, size));
  }
  const uint8_t* view(Address address, uint32_t size) {
    if (contains(address, size)) return base_ + address;
    fault(address);
    return nullptr;
  }
  template <class T>
  T load(Address address) {
    T value{};
    if (const uint8_t* from = view(address, sizeof(T))) std::memcpy(&value, from, sizeof(T));
    return value;
  }
  template <class T>
  bool store(Address address, T value) {
    uint8_t* to = at(address, sizeof(T));
    if (to) std::memcpy(to, &value, sizeof(T));
    return to != nullptr;
  }
  Word word(Address address) { return load<Word>(address); }
  bool setWord(Address address, Word value) { return store(address, value); }
  // The text that begins at `address`, without its zero byte. Without one before the end of memory: empty and a fault.
  std::string_view text(Address address);
  // Stores a text with its zero byte; false and nothing written when it has more than `capacity` - 1 bytes.
  bool setText(Address address, std::string_view text, uint32_t capacity);
  // The game's variables, by address: behind each lie others, so a text that begins there must end there. So it is with
  // arrays of scripts (array_room.h); texts at any other address have no limit that is known.
  struct Room {
    Address begin;
    uint32_t size;
  };
  static constexpr uint32_t kNoLimit = 0xFFFFFFFF;
  void setRooms(std::vector<Room> rooms) { rooms_ = std::move(rooms); }
  uint32_t roomAt(Address address) const;
  // A block that holds the text; the caller releases it.
  Address publish(std::string_view text);

  // The interpreter adds addresses to this after its own check against limit(). Behind the limit follow kTail zero
  // bytes that can be read, so that code which runs off the end needs no check of its own.
  uint8_t* base() const { return base_; }
  static constexpr uint32_t kTail = 4096;

  // Bytes can be marked: the watcher hears of who takes them through at() to write there. One watcher at a time; null
  // ends it. False when there is no memory for the marks.
  bool setWatcher(MemoryWatcher* watcher);
  void mark(Address address, uint32_t size, bool marked);  // memory that is there
  // A mark for each byte, 0 for none. Code that writes without at() compares them itself.
  const uint8_t* marks() const { return base_ + kMarks; }

  // The first access since the last call that went wrong.
  std::optional<Address> takeFault() { return std::exchange(fault_, std::nullopt); }
  void fault(Address address);

 private:
  static constexpr uint32_t kMarks = 0x80000000;  // where they lie in the range that is reserved
  void tellWatcher(Address address, uint32_t size);
  bool commit(Address limit);

  ReservedMemory memory_;
  uint8_t* base_;
  std::atomic<Address> limit_ = kFirst;  // grows while other threads allocate
  std::optional<Address> fault_;
  std::vector<Room> rooms_;
  MemoryWatcher* watcher_ = nullptr;
  Address markedFirst_ = 0, markedEnd_ = 0;  // no marks outside of these
  struct Blocks;
  std::unique_ptr<Blocks> blocks_;
};

// A text or block in script memory for as long as its owner lives.
class ScriptBlock {
 public:
  ScriptBlock() = default;
  ScriptBlock(ScriptMemory& memory, uint32_t size) : memory_(&memory), address_(memory.allocate(size)) {}
  ScriptBlock(ScriptMemory& memory, std::string_view text) : memory_(&memory), address_(memory.publish(text)) {}
  ScriptBlock(ScriptBlock&& other) noexcept { *this = std::move(other); }
  ScriptBlock& operator=(ScriptBlock&& other) noexcept {
    std::swap(memory_, other.memory_);
    std::swap(address_, other.address_);
    return *this;
  }
  ~ScriptBlock() {
    if (address_) memory_->release(address_);
  }
  Address address() const { return address_; }
  explicit operator bool() const { return address_ != 0; }

 private:
  ScriptMemory* memory_ = nullptr;
  Address address_ = 0;
};

}  // namespace vn
