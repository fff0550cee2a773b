// Scripts keep fractions as the bits of single-precision numbers, which only commands take: signs would reckon with the
// bits. Tells where that happens, as far as the sources say what their variables hold.
#pragma once

#include <string>

#include "gamekit/script_syntax.h"

namespace vn::gamekit {

// Of a value without variables, whose constants stand for themselves.
Numbers numbersIn(const Expression& value);
// All that a variable gets.
Numbers numbersIn(const HeldNumbers& held);
bool holdsWhole(const HeldNumbers& held);  // at some time
// A variable gets this value, or its address becomes known, which is the value then.
void hold(HeldNumbers& held, const std::string& variable, const Expression& value);
// A variable that a function has not declared is that of its script, or else everybody's.
void passOn(const HeldByName& from, HeldByName& to);

}  // namespace vn::gamekit
