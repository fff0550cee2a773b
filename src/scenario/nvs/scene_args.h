// The typed arguments of one scene command. What a command does not have reads as omitted.
#pragma once

#include <string_view>
#include <vector>

#include "scenario/nvs/scene_values.h"
#include "words/script_memory.h"

namespace vn {

struct SceneArg {
  using enum SceneValue::Type;
  uint8_t type = kOmitted;  // untyped constants, too, count as omitted and have a value
  Word value = 0;
  std::string_view text;  // of kText

  bool isText() const { return type != kPlace && type & 2; }
};

class SceneArgs {
 public:
  SceneArgs(ScriptMemory& memory, std::vector<SceneArg> values) : memory_(&memory), values_(std::move(values)) {}

  int count() const { return static_cast<int>(values_.size()); }
  SceneArg at(int i) const { return i < count() ? values_[i] : SceneArg(); }
  bool given(int i) const { return at(i).type != SceneArg::kOmitted; }

  int32_t number(int i) const { return static_cast<int32_t>(at(i).value); }
  int32_t numberOr(int i, int32_t otherwise) const { return given(i) ? number(i) : otherwise; }
  uint8_t byte(int i) const { return static_cast<uint8_t>(at(i).value); }
  bool flag(int i) const { return at(i).value != 0; }
  // Numbers that variables or expressions give may be addresses of texts.
  std::string_view text(int i) const {
    const SceneArg arg = at(i);
    return arg.isText() || !arg.value ? arg.text : memory_->text(arg.value);
  }

  // The argument as a text that no variable can change.
  SceneArg asText(int i) const {
    SceneArg arg = at(i);
    arg.text = text(i);
    if (!arg.text.empty()) arg.type = SceneArg::kText;
    return arg;
  }

 private:
  ScriptMemory* memory_;
  std::vector<SceneArg> values_;
};

}  // namespace vn
