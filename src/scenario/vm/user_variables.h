// The variables that all scripts of a game share, in three sets: the working set that scripts read and write, the
// values at the start, and a snapshot. The working set lies in script memory at the same address in every run, because
// stored values may be addresses of variables.
#pragma once

#include <optional>
#include <vector>

#include "base/bytes.h"
#include "words/script_memory.h"

namespace vn {

// Which variables an operation takes, as scripts say it. Other numbers select nothing.
struct VariableSelector {
  uint8_t scope = 0;  // 0 all; 1 temporary ones, 2 those kept in save slots, 3 those kept in the system data
  uint8_t type = 0;   // 0 all; 1 plain values, 2 references, 3 values that are never stored
};

// Whom a stored stream belongs to.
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
  // The variable file behind its magic. False when it is damaged; there are no variables then.
  bool read(ByteReader file);

  const std::vector<Entry>& entries() const { return entries_; }
  int FindVariable(Address pointer) const;  // -1 when it is none
  // One of that type, with all that belongs to it: a variable that an update of the game has enlarged has an entry for
  // each part that saves keep apart, and one for the whole, which is never stored.
  std::optional<Entry> FindWhole(Address pointer, uint8_t type) const;
  // Where the working value lies; a script may have turned a reference elsewhere. 0 when no memory is there.
  Address valueAddress(const Entry& entry) const;

  void ClearVariables(VariableSelector selector);
  // These answer 1 when there are no variables.
  int ResetVariables(VariableSelector selector);    // to the values at the start
  int StoreVariables(VariableSelector selector);    // into the snapshot
  int RestoreVariables(VariableSelector selector);  // from the snapshot
  int StoreVariable(Address pointer);               // 2 when it is not a variable

  // The stored stream: one byte `persist`, then for each variable of that kind its type and its value.
  void WriteVariables(ByteWriter& to, Persist persist, bool fromSnapshot = false) const;
  // 0; 1 when the stream does not fit the variables: what came before the fault is then kept. Loaders that must not
  // change anything by halves ask MatchesVariables first; it passes over the same bytes. Another version of the game
  // may have written the stream: variables added since keep their values, and values behind the last variable are left.
  int ReadVariables(ByteReader& from);
  bool MatchesVariables(ByteReader& from) const;

 private:
  bool selected(const Entry& entry, VariableSelector selector) const;
  bool stored(const Entry& entry, Persist persist) const {
    return entry.type != 2 && entry.scope == static_cast<int>(persist) + 1;
  }
  Entry wholeOf(Entry entry) const;
  std::vector<ScriptMemory::Room> rooms() const;
  int copyFrom(const Bytes& image, VariableSelector selector);
  void storeValue(const Entry& entry);

  ScriptMemory& memory_;
  std::vector<Entry> entries_;
  ScriptBlock data_, slots_;
  Bytes initial_, snapshot_;  // the whole data image
};

}  // namespace vn
