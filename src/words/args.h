// The typed reader through which a command, an effect or a transition sees its arguments. They are consecutive 32-bit
// words: numbers, addresses of texts and of variables, handles; a double takes two words. The engine starts the same
// effects itself and then gives native values, which stand at the same positions.
//
// No count is passed by scripts: reads are checked by memory. 0 means none; kLeftOut marks what is left out, and
// mostly all behind it.
#pragma once

#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/calendar.h"
#include "words/handle_table.h"
#include "words/script_memory.h"

namespace vn {

inline constexpr Word kLeftOut = 65535;  // a script has not given the argument, nor any behind it

// What both kinds of arguments need; one for the program.
struct ScriptWorld {
  // Where the running command has found an object, and where one of another kind than it wants: an image in place of a
  // sprite. Some commands take several kinds, and ask for one after the other.
  void noteKind(Address argument, bool isWanted) {
    if (isWanted) {
      rightKind = argument;
      if (wrongKind == argument) wrongKind = 0;
    } else if (rightKind != argument) {
      wrongKind = argument;
    }
  }
  Address rightKind = 0, wrongKind = 0;

  ScriptMemory memory;
  HandleTable handles{static_cast<uint32_t>(currentMoment().ticks / 10'000'000)};  // another one every second
};

// A 32-bit variable of a script (or of native code) that a command fills, now or later. Address 0 is skipped.
class Out {
 public:
  Out() = default;
  Out(ScriptMemory& memory, Address address) : memory_(&memory), address_(address) {}
  explicit Out(int32_t* native) : native_(native) {}
  explicit operator bool() const { return native_ || address_; }
  // Writes while the address is still there; a variable that has gone is no fault when `late` is set.
  void set(int32_t value, bool late = false) const;
  int32_t get() const;
  Address address() const { return address_; }

 private:
  ScriptMemory* memory_ = nullptr;
  Address address_ = 0;
  int32_t* native_ = nullptr;
};

// A native argument. Texts and objects must live as long as the call; null objects are written as 0.
using ArgValue = std::variant<int32_t, double, std::string_view, Watched*, int32_t*>;

class Args {
 public:
  // What a script gives: the words from this address on.
  static Args at(ScriptWorld& world, Address first) {
    Args args(world);
    args.first_ = first;
    return args;
  }
  Args(ScriptWorld& world, std::initializer_list<ArgValue> values) : Args(world, std::vector<ArgValue>(values)) {}
  Args(ScriptWorld& world, const std::vector<ArgValue>& values);
  // The arguments from number `count` on, for commands that hand the rest to somebody else.
  Args from(int count) const;

  // Native objects give their handle when they have one.
  Word word(int i) const { return first_ ? world_->memory.word(first_ + 4 * i) : nativeWord(i); }
  int32_t number(int i) const { return static_cast<int32_t>(word(i)); }
  uint8_t byte(int i) const { return static_cast<uint8_t>(word(i)); }
  bool flag(int i) const { return word(i) != 0 && !leftOut(i); }  // one that is left out is not set
  float single(int i) const;                                      // a float's bits in one word
  double real(int i) const;                                       // a double over the words i and i + 1
  bool leftOut(int i) const { return word(i) == kLeftOut; }
  int32_t numberOr(int i, int32_t otherwise) const { return leftOut(i) ? otherwise : number(i); }
  // Where -1 is no number but says the same: of texts, objects, variables, and where a group of words begins.
  bool isNone(int i) const { return leftOut(i) || word(i) == 0xFFFFFFFF; }

  bool hasText(int i) const;           // neither 0 nor absent
  std::string_view text(int i) const;  // empty when there is none
  Out out(int i) const;
  template <class T>
  T* object(int i) const {  // null for 0, a stale handle or another kind
    Watched* const there = watched(i);
    T* const wanted = dynamic_cast<T*>(there);
    if (there && first_) world_->noteKind(address(i), wanted);
    return wanted;
  }
  // For commands that take "the address of the variable that holds the handle": the variable.
  Out variable(int i) const { return out(i); }

  // How commands write texts for scripts. What argument i names has room for textRoom() bytes, with the zero byte, as
  // far as anybody knows; `most` is what the command says. Where a variable is too short, its text ends there, between
  // two characters, and the log tells; a text that is no good when it is cut is not written at all. False: it did not
  // fit.
  enum class TooLong { kCut, kRefuse };
  uint32_t textRoom(int i, uint32_t most = ScriptMemory::kNoLimit) const;
  bool putText(int i, std::string_view text, uint32_t most = ScriptMemory::kNoLimit,
               TooLong tooLong = TooLong::kCut) const;
  void appendText(int i, std::string_view text) const;  // to the one that is there
  ScriptMemory& memory() const { return world_->memory; }
  HandleTable& handles() const { return world_->handles; }
  ScriptWorld& world() const { return *world_; }
  Address address(int i) const { return first_ ? first_ + 4 * i : 0; }  // of the word itself, 0 for native arguments

 private:
  explicit Args(ScriptWorld& world) : world_(&world) {}
  std::string_view fitting(std::string_view text, uint32_t room) const;
  Watched* watched(int i) const;
  const ArgValue* native(int i) const;
  Word nativeWord(int i) const;

  ScriptWorld* world_;
  Address first_ = 0;
  std::vector<ArgValue> values_;  // native ones; a double is followed by a filler
};

}  // namespace vn
