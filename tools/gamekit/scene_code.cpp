#include "gamekit/scene_code.h"

#include <algorithm>

#include "gamekit/script_code.h"

namespace vn::gamekit {

void SceneCode::begin(uint32_t operation, const std::string& condition) {
  code_.text("[ ");
  code_.u32(operation);
  if (condition.empty()) return code_.u8(kUnconditional);
  code_.write(SceneSource::kExpression);
  expressionBlock(project_.compileExpression(parseExpression(place_, condition)));
}

void SceneCode::branch(uint32_t operation, const std::string& condition, uint32_t label) {
  command(
      operation,
      [&] {
        code_.u8(1);
        beginValue(SceneSource::kConstant);
        reference(label);
      },
      condition);
}

void SceneCode::scriptCode(const std::string& source) {
  code_.text("[s");
  linkedCode<uint32_t, uint32_t>(project_.compileStatements(place_.file, place_.line, source));
}

void SceneCode::beginValue(SceneSource source, SceneValue::Type type) {
  code_.write(type);
  code_.write(source);
}

void SceneCode::numberArgument(uint32_t number) {
  beginValue(SceneSource::kConstant);
  code_.u32(number);
}

void SceneCode::textArgument(const std::string& utf8) {
  const std::string bytes = gameText(place_, utf8);
  beginValue(SceneSource::kText);
  code_.u16(static_cast<uint16_t>(bytes.size() + 1));
  code_.zeroText(bytes);
}

void SceneCode::argument(const Expression& expression) {
  const bool isName = expression.kind == Expression::kName;
  if (isName && expression.text == "_") return code_.u8(SceneValue::kOmitted);
  if (expression.kind == Expression::kText) return textArgument(expression.text);
  if (const std::optional<uint32_t> number = constantNumber(expression, {})) return numberArgument(*number);
  const int variable = isName ? project_.variableIndex(expression.text) : -1;
  if (variable < 0) {
    beginValue(SceneSource::kExpression);
    return expressionBlock(project_.compileExpression(expression));
  }
  beginValue(SceneSource::kVariable);
  code_.i32(variable);
  code_.u32(0);
}

uint32_t SceneCode::newLabel() {
  places_.push_back(kNowhere);
  return static_cast<uint32_t>(places_.size()) - 1;
}
void SceneCode::reference(uint32_t label) {
  references_.emplace_back(static_cast<uint32_t>(code_.position()), label);
  code_.u32(0);
}
void SceneCode::linkPlaces() {
  for (const auto& [at, label] : references_) code_.patch(at, places_[label]);
}

// Expressions have short sizes and tables.
void SceneCode::expressionBlock(const ScriptCode& code) {
  const auto tooLong = [](const auto& table) { return table.size() > 0xFF; };
  if (code.code.size() > 0xFFFF || std::any_of(code.links.begin(), code.links.end(), tooLong))
    place_.fail("the expression is too long");
  linkedCode<uint16_t, uint8_t>(code);
}

// The code with its size, a byte for the game, which marks there that it has linked the code, and the tables of links
// behind their size.
template <class Size, class Count>
void SceneCode::linkedCode(const ScriptCode& code) {
  code_.write(static_cast<Size>(code.code.size()));
  code_.bytes(code.code);
  code_.u8(0);
  const size_t lengthAt = code_.position();
  code_.write(Size{0});
  for (const auto& table : code.links) {
    code_.write(static_cast<Count>(table.size()));
    for (const auto& [at, value] : table) {
      code_.u32(at);
      code_.u32(value);
    }
  }
  code_.patch(lengthAt, static_cast<Size>(code_.position() - lengthAt));
}

}  // namespace vn::gamekit
