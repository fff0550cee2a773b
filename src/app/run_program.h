// The whole program, from its arguments to its exit code, on whichever platform it is given: main() runs it on the real
// one, rehearsals on the offline one.
#pragma once

#include <string>
#include <vector>

namespace vn {

class Platform;

// `arguments` are those behind the program's name, in code page 932, but for the game's folder, which is a host path:
// "/L" and the folder, or "/LFOLDER". Called at most once in a process.
int RunProgram(Platform& platform, const std::vector<std::string>& arguments);

}  // namespace vn
