// Puts the files of a build into a folder, all of them or none: half of them would be another game than the author's.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace vn::gamekit {

// Lies beside the files and tells the next build from the same sources which are its own: those of sources that are
// gone must go, too, and nobody else's.
inline constexpr char kBuiltFiles[] = ".built";

// `note` is for the next build. `keepMore` runs when all is in its place; when it throws, too, the folder becomes as it
// was. Answers the names of the others there, which the game would find as well.
std::vector<std::string> updateFolder(const std::string& folder, const std::string& sources,
                                      std::map<std::string, Bytes> files, const std::string& note,
                                      const std::function<void()>& keepMore);
std::string lastNote(const std::string& folder);  // nothing when there is none

}  // namespace vn::gamekit
