// The files that the player has dropped onto the window. They wait until a script has read and cleared them; what is
// dropped meanwhile is refused. Game owns the one.
#pragma once

#include <string>
#include <vector>

#include "resources/paths.h"
#include "words/script_memory.h"

namespace vn {

class DroppedFiles {
 public:
  DroppedFiles(ScriptMemory& memory, PathMapper& paths) : memory_(memory), paths_(paths) {}

  void Enable(bool accept) { accepts_ = accept; }
  int TakeDrop(const std::vector<HostPath>& files);  // 0; -1: not now
  uint32_t count() const { return static_cast<uint32_t>(names_.size()); }
  Address At(uint32_t index) const;  // an engine path, there until Clear; 0: not that many
  void Clear() { names_.clear(); }

 private:
  ScriptMemory& memory_;
  PathMapper& paths_;
  std::vector<ScriptBlock> names_;
  bool accepts_ = false;
};

}  // namespace vn
