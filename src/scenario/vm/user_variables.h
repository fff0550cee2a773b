// The variables that all scripts of a game share, in three sets: the working set that scripts read and write, the
// values at the start, and a snapshot. They lie in script memory at the same address in every run, because saved values
// may be addresses of variables.
#pragma once

#include <array>
#include <vector>

#include "base/bytes.h"
#include "words/script_memory.h"

namespace vn {

// Which variables an operation takes; scripts pass these numbers. Other numbers select nothing.
struct VariableSelector {
  uint8_t scope = 0;  // 0 all; 1 temporary ones, 2 those kept in save slots, 3 those kept in the system data
  uint8_t type = 0;   // 0 all; 1 plain values, 2 references, 3 values that are never stored
};

// What a stored stream holds.
enum class Persist : uint8_t { kSaveSlots = 0, kSystemData = 1 };

class UserVariables {
 public:
  struct Entry {
    Address pointer;  // what compiled code holds: the value, or for a reference the slot with the value's address
    uint8_t type;     // 0 plain value, 1 reference, 2 never stored
    uint8_t scope;    // 0 temporary, 1 kept in save slots, 2 kept in the system data
    uint32_t offset;  // of the value in the data image
    uint32_t size;
  };

  explicit UserVariables(ScriptMemory& memory) : memory_(memory) {}
  // The variable file without its magic. 0; 4 damaged, and nothing is there then.
  int read(ByteReader& file);

  const std::vector<Entry>& entries() const { return entries_; }
  int FindVariable(Address pointer) const;  // -1 when it is none
  Address valueAddress(int index) const;    // where the working value lies now; 0 when a script has spoilt a reference

  void ClearVariables(VariableSelector selector);
  void ResetVariables(VariableSelector selector);    // from the values at the start
  void StoreVariables(VariableSelector selector);    // into the snapshot
  void RestoreVariables(VariableSelector selector);  // from the snapshot
  int StoreVariable(Address pointer);                // 0; 2 not a variable
  int MarkVariable(Address pointer);                 // 0; 2 not a variable
  const std::vector<int>& marked() const { return marked_; }

  // The stored stream: one byte `persist`, then for each of its variables the type and the value.
  void WriteVariables(ByteWriter& to, Persist persist, bool fromSnapshot = false) const;
  // 0; 1 when the stream does not fit, what was read before is then kept. Loaders ask MatchesVariables first.
  int ReadVariables(ByteReader& from);
  bool MatchesVariables(ByteReader from) const;

 private:
  ScriptMemory& memory_;
  std::vector<Entry> entries_;
  std::vector<int> marked_;
  ScriptBlock data_, slots_;
  Bytes initial_, snapshot_;
};

}  // namespace vn
