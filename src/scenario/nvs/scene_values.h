// How the values of commands stand in scene files: a type, behind most types a source, and what that needs. Data only:
// the tool that makes scenes reads it as well.
#pragma once

#include <cstdint>

namespace vn {

struct SceneValue {
  enum Type : uint8_t {
    kOmitted = 0,  // no more of it stands there
    kNumber = 1,
    kUntyped = 2,  // a constant follows without a source, and counts as omitted
    kText = 3,     // in pages that wait to be shown; in files a number whose source is a text
    kPlace = 0xFF  // a number: where the scene goes on
  };
};
enum class SceneSource : uint8_t { kConstant = 0, kText = 1, kVariable = 2, kExpression = 3 };
constexpr uint8_t kUnconditional = 1;  // in place of the source of a condition

}  // namespace vn
