// Writes the code of a scene: commands with their words, code of scripts, and places to which they lead.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "gamekit/script.h"
#include "gamekit/script_syntax.h"
#include "scenario/nvs/scene_values.h"

namespace vn::gamekit {

class SceneCode {
 protected:
  SceneCode(ScriptProject& project, SourcePlace place) : project_(project), place_(std::move(place)) {}

  template <class Arguments>
  void command(uint32_t operation, Arguments arguments, const std::string& condition = {}) {
    begin(operation, condition);
    const size_t lengthAt = code_.position();
    code_.u32(0);
    arguments();
    code_.patch(lengthAt, static_cast<uint32_t>(code_.position() - lengthAt));
  }
  void branch(uint32_t operation, const std::string& condition, uint32_t label);  // without a condition always
  void scriptCode(const std::string& source);

  // --- Words of commands.
  void beginValue(SceneSource source, SceneValue::Type type = SceneValue::kNumber);
  void numberArgument(uint32_t number);
  void textArgument(const std::string& utf8);
  void argument(const Expression& expression);

  // --- Places have numbers, which others may name before they are there.
  static constexpr uint32_t kNowhere = 0xFFFFFFFF;
  uint32_t newLabel();
  void place(uint32_t label) { places_[label] = static_cast<uint32_t>(code_.position()); }
  void reference(uint32_t label);
  void linkPlaces();

  ScriptProject& project_;
  SourcePlace place_;  // of the source
  ByteWriter code_;
  std::vector<uint32_t> places_;  // by label

 private:
  void begin(uint32_t operation, const std::string& condition);
  void expressionBlock(const ScriptCode& code);
  template <class Size, class Count>
  void linkedCode(const ScriptCode& code);

  std::vector<std::pair<uint32_t, uint32_t>> references_;  // a place in the code, the label whose place it gets
};

}  // namespace vn::gamekit
