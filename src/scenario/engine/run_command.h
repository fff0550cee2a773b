// Other programs that scripts start.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vn {

struct Game;

enum class ProgramWait : uint8_t { kNotAtAll = 0, kEnd = 1, kReady = 2 };

// "tool -a \"two words\"": spaces separate, double quotes group, and nothing else means anything.
std::vector<std::string> splitCommandLine(std::string_view line);

// Frames pass while it waits for the end. What the program prints goes into the file `output`, when that is given. 0;
// 1: not started; 2: an output file without waiting for the end; 4: the file cannot be written, but the program has
// run.
int RunCommand(Game& game, std::string_view line, ProgramWait wait, std::string_view output);

}  // namespace vn
