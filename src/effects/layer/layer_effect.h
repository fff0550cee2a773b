// A visual effect that goes on for a time: weather, shaking, a sprite that fades. Effects are made by name; a task list
// owns those that run.
#pragma once

#include <string_view>

#include "framework/task_list.h"

namespace vn {

class Args;

class LayerEffect : public TimedTask {
 public:
  virtual std::string_view GetName() const = 0;  // under which it is registered
  virtual uint8_t GetKind() const = 0;           // 0 background, 1 sprite, 2 staff roll, 3 weather and screen
  virtual int Init(const Args&) { return 0; }    // not 0 refuses
  // What these do, and with which words, is each effect's own; -2: it has no such operation.
  virtual int32_t Control(const Args&) { return -2; }
  virtual int32_t Query(const Args&) { return -2; }
};

}  // namespace vn
