#include "gamekit/fractions.h"

#include <algorithm>

#include "gamekit/script_code.h"

namespace vn::gamekit {

namespace {

bool reckons(const Expression& value) { return value.kind == Expression::kUnary || value.kind == Expression::kBinary; }

bool mentions(const Expression& value, const std::string& variable) {
  return (value.kind == Expression::kName && value.text == variable) ||
         std::ranges::any_of(value.parts, [&](const Expression& part) { return mentions(part, variable); });
}

}  // namespace

// Variables without a value hold -1 or 0, and fractions compare with both as they should.
Numbers numbersIn(const Expression& value) {
  if (value.kind == Expression::kUnary && value.text == "-" && value.parts[0].text == "1") return Numbers::kAny;
  if (value.kind == Expression::kCall && findCommand(value.text) >= 0)
    return value.text.ends_with("Float") ? Numbers::kFraction : Numbers::kWhole;
  if (reckons(value)) return Numbers::kWhole;
  if (value.kind != Expression::kNumber || value.number == 0) return Numbers::kAny;
  return hasFraction(value) ? Numbers::kFraction : Numbers::kWhole;
}

HeldNumbers heldBy(const std::string& variable, const SharedNames& names, const std::string& place) {
  HeldNumbers held;
  const auto all = names.held.find(variable);
  if (all == names.held.end()) return held;
  for (const auto& [where, each] : all->second) {
    if (!where.starts_with(place)) continue;
    held.whole |= each.whole;
    held.fraction |= each.fraction;
    held.unknown |= each.unknown;
  }
  return held;
}

Numbers numbersIn(const HeldNumbers& held) {
  if (held.unknown || held.whole == held.fraction) return Numbers::kAny;
  return held.whole ? Numbers::kWhole : Numbers::kFraction;
}

void hold(HeldNumbers& held, const std::string& variable, const Expression& value) {
  const bool isZero = value.kind == Expression::kNumber && value.number == 0;
  // Whoever reckons with a fraction makes the mistake: it is none that the variable holds whole numbers.
  if (held.fraction ? reckons(value) && mentions(value, variable) : isZero) return;
  const Numbers numbers = numbersIn(value);
  held.whole |= numbers == Numbers::kWhole;
  held.fraction |= numbers == Numbers::kFraction;
  held.unknown |= numbers == Numbers::kAny;
}

}  // namespace vn::gamekit
