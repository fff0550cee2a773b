// What sources name that must be there when the game comes to it: scripts, scenes, labels, pictures, sounds. A patch
// may hold only a part of them, so what is missing is told and refuses nothing.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "gamekit/scene.h"
#include "gamekit/script_syntax.h"

namespace vn::gamekit {

struct Mention {
  SourcePlace place;
  std::string what;   // as the references call it: "scene", "picture"
  std::string name;   // UTF-8
  std::string scene;  // where a label is; of a label without one any scene may have it
};

inline constexpr char kSearchFolder[] = "searchFolder";  // as the help for AddSearchFolder calls its word
inline constexpr char kOwnFolder[] = "ownFolder";        // and that for MountArchive
inline constexpr char kArchive[] = "archive";
inline constexpr char kPlaced[] = "placed person", kUnheard[] = "unheard voice";  // the names are also told as files
// What sources say beside names: something that is told as it stands; a label that nobody names in its own scene; and
// that some label is calculated, which may be any.
inline constexpr char kNote[] = "note", kIdleLabel[] = "idle label", kAnyLabel[] = "any label";

struct GameParts {
  std::set<std::string> scripts;             // names in capitals
  std::map<std::string, SceneParts> scenes;  // with their labels. None at all: they are made elsewhere
  std::string folder;                        // of the game's files, if there is one
};

// One line for each, with its place.
std::vector<std::string> missing(const std::vector<Mention>& mentions, const GameParts& game);

}  // namespace vn::gamekit
