// The whole program, from its arguments to its exit code, on whichever platform it is given: main() runs it on the real
// one, rehearsals on the offline one.
#pragma once

#include <string>
#include <vector>

namespace vn {

class Platform;

// `arguments` are those behind the program's name, as the host gives them: "/L" and the game's folder, or "/LFOLDER".
// Without one the game lies beside the program. Called at most once in a process.
int RunProgram(Platform& platform, const std::vector<std::string>& arguments);

}  // namespace vn
