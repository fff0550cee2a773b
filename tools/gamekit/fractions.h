// Scripts keep fractions as the bits of single-precision numbers, which only commands take: signs would reckon with the
// bits. Tells what values are, and where the code treats a variable as either.
#pragma once

#include "gamekit/script_syntax.h"

namespace vn::gamekit {

enum class Numbers { kAny, kWhole, kFraction };  // 0 and -1 are any: fractions compare with both as they should

struct HeldNumbers {
  SourcePlace whole, fraction;  // where the variable is first known to be one; line 0: nowhere
  void add(Numbers numbers, const SourcePlace& place);
};

// Of a value without variables, whose constants stand for themselves.
Numbers numbersIn(const Expression& value);
Numbers numbersIn(const HeldNumbers& held);

}  // namespace vn::gamekit
