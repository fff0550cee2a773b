// Formats a script's text: the placeholders %d %i %u %x %X %p %c %s %%, with '-', '#', '0', width, precision and the
// size letters l and h. %s takes the address of a text. Never the host's own formatter.
#pragma once

#include <string>

#include "words/args.h"

namespace vn {

// The arguments are read from number `first` on, one word each. The result has at most 1023 bytes.
std::string formatText(std::string_view format, const Args& args, int first);

}  // namespace vn
