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

Numbers numbersIn(const Expression& value) {
  if (value.kind == Expression::kUnary && value.text == "-" && value.parts[0].text == "1") return Numbers::kNone;
  if (value.kind == Expression::kCall && findCommand(value.text) >= 0)
    return value.text.ends_with("Float") ? Numbers::kFraction : Numbers::kWhole;
  if (reckons(value)) return Numbers::kWhole;
  if (value.kind != Expression::kNumber) return Numbers::kAny;
  return value.number == 0 ? Numbers::kNone : hasFraction(value) ? Numbers::kFraction : Numbers::kWhole;
}

Numbers numbersIn(const HeldNumbers& held) {
  const bool fraction = held.gets.contains(Numbers::kFraction), whole = holdsWhole(held);
  if (held.gets.contains(Numbers::kAny) || (fraction && whole)) return Numbers::kAny;
  return fraction ? Numbers::kFraction : whole ? Numbers::kWhole : Numbers::kNone;
}

// Whoever reckons with a fraction makes the mistake, unless he has begun again at 0.
bool holdsWhole(const HeldNumbers& held) {
  const bool counts = held.gets.contains(Numbers::kNone) || !held.gets.contains(Numbers::kFraction);
  return held.gets.contains(Numbers::kWhole) || (held.gets.contains(Numbers::kReckoned) && counts);
}

void hold(HeldNumbers& held, const std::string& variable, const Expression& value) {
  held.gets.insert(reckons(value) && mentions(value, variable) ? Numbers::kReckoned : numbersIn(value));
}

void passOn(const HeldByName& from, HeldByName& to) {
  for (const auto& [name, held] : from)
    if (!held.isDeclared) to[name].gets.insert(held.gets.begin(), held.gets.end());
}

}  // namespace vn::gamekit
