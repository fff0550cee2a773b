// Saves hold the values of variables by their order alone. So that an update of a game can add a script or a variable
// anywhere, the order is kept in a text beside the sources: one variable a line, new ones at the end.
#pragma once

#include <string>
#include <vector>

#include "gamekit/script_syntax.h"

namespace vn::gamekit {

inline constexpr char kSavedVariablesFile[] = "saved_variables.txt";

// Puts the variables into the order that `text` tells; without one they stay as they are declared. What is gone, or is
// of another kind now, keeps its place. Answers the text brought up to date; `notes` tell the author what older saves
// no longer mean.
std::string orderSavedVariables(SharedNames& names, const std::string& text, std::vector<std::string>& notes);

}  // namespace vn::gamekit
