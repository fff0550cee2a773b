// Makes the script files of a game from readable sources. What those can say stands in script_reference.h, which
// "gamekit help script" prints.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "gamekit/mistakes.h"

namespace vn::gamekit {

// Compiled code and what the machine has to fill in: for each of the five link tables, places in the code and values.
struct ScriptCode {
  Bytes code;
  uint32_t operationBytes = 0;
  std::array<std::vector<std::pair<uint32_t, uint32_t>>, 5> links;
  Bytes lines;  // which line of which source each part of the code comes from, as ScriptVm reads it
};

struct Expression;   // script_syntax.h
struct SharedNames;  // script_syntax.h
struct Mention;      // mentions.h

class ScriptProject {
 public:
  // `readInclude` gives the text of an included source.
  explicit ScriptProject(std::function<std::string(const std::string&)> readInclude = {});
  ~ScriptProject();

  // A source of the script NAME ("MAIN" is started first, "FUNC_LIB" is the function library). All sources are added
  // before anything is built.
  void add(const std::string& name, const std::string& fileName, const std::string& text);
  // Before that, as in saved_variables.h: the places of variables in saves.
  std::string orderSavedVariables(const std::string& text, std::vector<std::string>& notes);
  // The files for the game's SCRIPT folder, by name.
  std::map<std::string, Bytes> build();

  // What scenes embed: statements, and an expression whose value goes to the engine variable "retNvsExp".
  ScriptCode compileStatements(const std::string& fileName, int line, const std::string& text);
  ScriptCode compileExpression(const std::string& fileName, int line, const std::string& text);
  ScriptCode compileExpression(const Expression& expression);
  bool hasScript(const std::string& name) const;
  int variableIndex(const std::string& name) const;  // in the table of variables; -1 when there is none
  const SharedNames& names() const;

  // A name that stands in a source, when the expression is one: `what` it means, and of a label the scene.
  void mention(const std::string& what, const Expression& name, const std::string& scene = {});
  std::vector<Mention> takeMentions();  // since the last time

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace vn::gamekit
