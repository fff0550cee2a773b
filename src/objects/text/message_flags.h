// Two sets of flags that a game keeps for each of its scripts: which messages were read (A), and which choices were
// taken (B). The script machine has them; messages only test and set.
#pragma once

#include <cstdint>

namespace vn {

class MessageFlags {
 public:
  virtual ~MessageFlags() = default;
  // Of the script that runs, or of the last one in the game's list, where messages of all scripts have theirs.
  virtual bool TestBlockFlagA(uint32_t flag, bool useLastBlock = false) const = 0;
  virtual bool TestBlockFlagB(uint32_t flag, bool useLastBlock = false) const = 0;
  // 0 set, or there is no such script; others: there is no such flag.
  virtual int SetBlockFlagA(uint32_t flag, bool useLastBlock = false) = 0;
  virtual int SetBlockFlagB(uint32_t flag, bool useLastBlock = false) = 0;
};

}  // namespace vn
