// What commands take, read from the texts that "gamekit help" prints: those are the one table of it.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "gamekit/script_syntax.h"

namespace vn::gamekit {

struct CommandWord {
  enum Kind {
    kWhole,     // x: a whole number, or what a command has answered
    kFraction,  // .x: a text with a number in it, for which a plain number may stand
    kSingle,    // x.: a single-precision number, for which a whole one may stand
    kText,      // "x"
    kAddress,   // &x: of a variable that the command fills or keeps
    kRoom,      // $x: room for a text that the command writes
    kDouble,    // x=1.0d: a double, which stands in two words
    kAny        // *x and ...
  };
  Kind kind;
  std::string name;
  std::string usual;                                      // what effects and scenes get when it is left out; nothing: 0
  std::optional<std::pair<int32_t, int32_t>> range = {};  // of its numbers
};

// What a name stands for where a command is called: a variable that begins with a number or with a text in quotes, one
// that may hold the address of anything, or what only the game knows.
enum class NameKind { kText, kArray, kNumber, kQuoted, kWord, kOther };
NameKind kindOf(const std::string& name, const SharedNames& names);  // of the variables that all scripts know

struct CommandUse {
  std::string text;  // "FillObject(image, red, green, blue)"
  std::vector<CommandWord> words;
  std::vector<size_t> counts;  // of arguments: with and without what may be left out
  bool more = false;           // any number above the last one, too
  bool ofEffect = false;       // those are the words of an effect or a transition
  bool ofScene = false;
  bool takes(size_t count) const;

  // An argument as the command takes it: a plain number becomes a text where one is wanted. Fails where something else
  // must be meant; what only the game knows passes. `local`: of an argument that names a variable of the script itself.
  Expression fit(size_t index, const Expression& argument, const SharedNames& names,
                 std::optional<NameKind> local = {}) const;
  Expression usual(size_t index, const SourcePlace& place) const;  // in place of an argument that is left out
};

// Null: nobody has described it. Names as the texts have them, without "Cmd".
const CommandUse* commandUse(std::string_view name);  // of scripts
const CommandUse* sceneUse(std::string_view name);    // of scenes; all arguments may be left out
// What a command takes besides when its word `kind` is this "effect" or "transition", behind which `first` stands.
const CommandUse* effectUse(std::string_view kind, std::string_view name, const Expression* first = nullptr);
// "; is 'cross' meant?" for a name that none of them has. Nothing for one that is like no other: a plug-in may have it.
std::string effectMeant(std::string_view kind, std::string_view name);

}  // namespace vn::gamekit
