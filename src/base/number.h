// Numbers that texts of games and formulas give: whatever comes out, what is made of it is defined.
#pragma once

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>

namespace vn {

// Toward zero; beyond 32 bits the nearest that they hold, and 0 for what is no number.
inline int32_t truncated(double value) {
  if (value >= INT32_MAX) return INT32_MAX;
  if (value <= INT32_MIN) return INT32_MIN;
  return std::isnan(value) ? 0 : static_cast<int32_t>(value);
}

// The decimal number that a text begins with; `otherwise` when there is none.
inline double realOr(std::string_view text, double otherwise) {
  const std::string number(text);
  char* end = nullptr;
  const double value = std::strtod(number.c_str(), &end);
  return end == number.c_str() || !std::isfinite(value) ? otherwise : value;
}

}  // namespace vn
