// Gives scripts the addresses of the engine's own texts (a speaker's name, a folder). A text keeps its address until
// the program ends, since nobody knows how long a script keeps it.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "words/script_memory.h"

namespace vn {

class TextPool {
 public:
  explicit TextPool(ScriptMemory& memory) : memory_(memory) {}
  // 0 only when script memory is full.
  Address addressOf(std::string_view text) {
    auto found = texts_.find(text);
    if (found == texts_.end()) found = texts_.emplace(text, ScriptBlock(memory_, text)).first;
    const Address address = found->second.address();
    if (address)
      memory_.setText(address, text, static_cast<uint32_t>(text.size()) + 1);  // scripts may have written there
    return address;
  }

 private:
  ScriptMemory& memory_;
  std::map<std::string, ScriptBlock, std::less<>> texts_;
};

}  // namespace vn
