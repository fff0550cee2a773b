#include "gamekit/fractions.h"

#include "gamekit/script_code.h"

namespace vn::gamekit {

void HeldNumbers::add(Numbers numbers, const SourcePlace& place) {
  if (numbers == Numbers::kAny) return;
  SourcePlace& first = numbers == Numbers::kWhole ? whole : fraction;
  if (first.line == 0) first = place;
}

Numbers numbersIn(const Expression& value) {
  if (value.kind == Expression::kUnary && value.text == "-" && value.parts[0].text == "1") return Numbers::kAny;
  if (value.kind == Expression::kCall && findCommand(value.text) >= 0)
    return value.text.ends_with("Float") ? Numbers::kFraction : Numbers::kWhole;
  if (value.kind == Expression::kUnary || value.kind == Expression::kBinary) return Numbers::kWhole;
  if (value.kind != Expression::kNumber || value.number == 0) return Numbers::kAny;
  return hasFraction(value) ? Numbers::kFraction : Numbers::kWhole;
}

Numbers numbersIn(const HeldNumbers& held) {
  if ((held.whole.line == 0) == (held.fraction.line == 0)) return Numbers::kAny;
  return held.whole.line != 0 ? Numbers::kWhole : Numbers::kFraction;
}

}  // namespace vn::gamekit
