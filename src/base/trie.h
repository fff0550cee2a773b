// Look-up in the packed name trie of an archive's index. A node is a count and that many entries; an entry is one
// character and a value: the distance from the entry's end to the child node, or the result behind a final zero.
#pragma once

#include "base/bytes.h"

namespace vn {

enum class CaseFold { kNone, kUpper, kLower };

// The value of `name`, or -1. The trie comes from a file: every step stays inside it.
int64_t trieLookup(ByteView trie, bool wide, std::string_view name, CaseFold fold = CaseFold::kNone);

}  // namespace vn
