// Makes the script files of a game from readable sources. A source is UTF-8; a statement ends with its line.
//
//   include "names.txt"               inserts another source: shared names
//   const TITLE_MUSIC = 3             a number with a name
//   save gold = 100                   variable of all scripts, kept in save slots; `system`: kept for all games;
//   save prices[3] = 5, 10, 20        `shared`: forgotten at the end. An array of words
//   save hero = text[40] "太郎"        a text of at most 39 bytes
//   local i                           a variable of this script alone
//
//   i = 0
//   while i < 3 {                     also: if ... { } else if ... { } else { }, break, continue
//     gold += prices[i] * 2           + - * / % mod & | ^ ~ << >> == != < <= > >= and or not
//     i += 1
//   }
//   FormatText(line, "%d yen", gold)  a command by its name, with or without "Cmd"; its result is a value. Arguments
//                                     that it does not need may be left out at the end
//   StoreVariable(&gold)              the address of a variable. Texts and arrays stand for their address
//   greet(hero, 3)                    a function
//   yield                             lets one frame pass
//   call "EVENT1"                     runs another script and goes on; `jump` goes there for good; `end` ends the game
//   again: goto again                 labels
//
//   function greet(name, times) {     functions of FUNC_LIB are there for all scripts, others for their own
//     local left = times
//     return left + 1
//   }
//   flags 200, 10                     sizes of the two flag sets that are kept for this script
//   speaker "山田", "？？？", "YMD"     a voice group: name, name before the first word, beginnings of its voice files
//
// 1.5 is a single-precision number, 1.5d a double that takes two argument words.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"

namespace vn::gamekit {

// "main.script:12: there is no variable or constant 'gol'"
struct ScriptSourceError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Compiled code and what the machine has to fill in: for each of the five link tables, places in the code and values.
struct ScriptCode {
  Bytes code;
  uint32_t operationBytes = 0;
  std::array<std::vector<std::pair<uint32_t, uint32_t>>, 5> links;
};

struct Expression;  // script_syntax.h

class ScriptProject {
 public:
  // `readInclude` gives the text of an included source.
  explicit ScriptProject(std::function<std::string(const std::string&)> readInclude = {});
  ~ScriptProject();

  // A source of the script NAME ("MAIN" is started first, "FUNC_LIB" is the function library). All sources are added
  // before anything is built.
  void add(const std::string& name, const std::string& fileName, const std::string& text);
  // The files for the game's SCRIPT folder, by name.
  std::map<std::string, Bytes> build();

  // What scenes embed: statements, and an expression whose value goes to the engine variable "retNvsExp".
  ScriptCode compileStatements(const std::string& fileName, int line, const std::string& text);
  ScriptCode compileExpression(const std::string& fileName, int line, const std::string& text);
  ScriptCode compileExpression(const Expression& expression);
  int variableIndex(const std::string& name) const;  // in the table of variables; -1 when there is none

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace vn::gamekit
