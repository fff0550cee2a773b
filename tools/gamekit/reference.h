// How many arguments commands take, read from the texts that "gamekit help" prints.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vn::gamekit {

struct CommandUse {
  std::string text;  // "FillObject(image, red, green, blue)"
  size_t fewest = 0, most = 0;
};

// Null: nobody has described it. Names as the texts have them, without "Cmd".
const CommandUse* commandUse(std::string_view name);  // of scripts
const CommandUse* sceneUse(std::string_view name);    // of scenes; all arguments may be left out

}  // namespace vn::gamekit
