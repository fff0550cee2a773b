// Looks through a scene's text in the file's order, without running it: which pictures the next page names, and where a
// page has gone in another version of the file. SceneInterpreter follows the story instead.
#pragma once

#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "scenario/nvs/scene_args.h"

namespace vn {

class SceneScan {
 public:
  explicit SceneScan(ByteView text, size_t from = 0) : in_(text) { in_.seek(from); }

  enum class Item { kEnd, kText, kCommand, kCode };
  Item next();  // the end is also where the file is damaged

  size_t position() const { return in_.position(); }  // behind the item
  std::string_view text;                              // of kText
  uint32_t operation = 0;                             // of kCommand, as its arguments
  std::vector<SceneArg> arguments;                    // values that only the running scene knows are 0
  ByteView code;                                      // of kCode

 private:
  void skipLinks(bool expression);
  void skipValue(SceneSource source);
  SceneArg argument();

  ByteReader in_;
};

}  // namespace vn
