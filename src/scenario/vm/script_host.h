// What the script machine needs of the game around it. Game is the real one; tests make small ones.
#pragma once

#include <string_view>

#include "resources/memory_block.h"
#include "words/args.h"

namespace vn {

class ScriptHost {
 public:
  virtual ~ScriptHost() = default;
  virtual bool loadFile(std::string_view name, MemoryBlock& file) = 0;  // false when there is none
  // `number` is below kCommandCount. The answer is 0 or a small code, a handle, or a value.
  virtual int32_t callCommand(int number, const Args& args) = 0;
  // The scripts run without a frame for long: lets in what the player wants meanwhile.
  virtual void lookAround() = 0;
};

}  // namespace vn
