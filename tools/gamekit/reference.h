// How many arguments commands take, read from the texts that "gamekit help" prints.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace vn::gamekit {

struct CommandUse {
  std::string text;            // "FillObject(image, red, green, blue)"
  std::vector<size_t> counts;  // of arguments: with and without what may be left out
  bool more = false;           // any number above the last one, too
  bool takes(size_t count) const;
};

// Null: nobody has described it. Names as the texts have them, without "Cmd".
const CommandUse* commandUse(std::string_view name);  // of scripts
const CommandUse* sceneUse(std::string_view name);    // of scenes; all arguments may be left out

}  // namespace vn::gamekit
