// Scripts keep fractions as the bits of single-precision numbers, which only commands take: signs would reckon with the
// bits. Tells where that happens, as far as the sources say what their variables hold.
#pragma once

#include <string>

#include "gamekit/script_syntax.h"

namespace vn::gamekit {

enum class Numbers { kAny, kWhole, kFraction };  // 0 and -1 are any

// Of a value without variables, whose constants stand for themselves.
Numbers numbersIn(const Expression& value);
// All that a variable gets. `place`: of a script's own one, as in SharedNames::held.
HeldNumbers heldBy(const std::string& variable, const SharedNames& names, const std::string& place = {});
Numbers numbersIn(const HeldNumbers& held);
// A variable gets this value, or its address becomes known, which is the value then.
void hold(HeldNumbers& held, const std::string& variable, const Expression& value);

}  // namespace vn::gamekit
