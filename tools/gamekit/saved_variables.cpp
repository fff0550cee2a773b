#include "gamekit/saved_variables.h"

#include <algorithm>
#include <iterator>
#include <sstream>

#include "gamekit/script.h"

namespace vn::gamekit {

namespace {

constexpr const char* kScopes[] = {"shared", "save", "system"};
constexpr char kGone[] = "gone ";
constexpr char kHead[] =
    "// Saves hold the values of these variables in this order. \"gamekit build\" adds new ones at the end: commit\n"
    "// the file with the sources, and after a merge keep the lines of both sides. A variable with a new name keeps\n"
    "// its value when its line gets the name, too.\n";

// A place in the saves, as a line tells it: "save gold", "save prices[3]", "system hero = text[40]".
struct Line {
  std::string name;
  uint8_t scope = 0;
  bool isText = false, isArray = false;
  uint32_t size = 1;  // words, or the bytes of a text's room
  uint32_t from = 0;  // what lies before has an earlier line: the variable has grown
  bool gone = false;
  bool spare = false;  // an earlier line holds all of it, but older saves have this place, too

  bool isOfSame(const Line& other) const {
    return name == other.name && scope == other.scope && isText == other.isText;
  }
};

uint32_t sizeOf(const VariableSource& variable) { return variable.textSize ? variable.textSize : variable.words; }

Line lineOf(const VariableSource& variable) {
  return {.name = variable.name,
          .scope = variable.scope,
          .isText = variable.textSize != 0,
          .isArray = variable.isArray,
          .size = sizeOf(variable)};
}

std::string written(const Line& line) {
  const std::string size = "[" + std::to_string(line.size) + "]";
  return (line.gone ? kGone : "") + std::string(kScopes[line.scope]) + " " + line.name +
         (line.isText    ? " = text" + size
          : line.isArray ? size
                         : "");
}

// Read by the parser of the sources, whose declarations the lines are.
std::vector<Line> readLines(const std::string& text) {
  std::vector<Line> lines;
  std::istringstream from(text);
  SourcePlace place{kSavedVariablesFile, 0};
  for (std::string line; std::getline(from, line);) {
    ++place.line;
    const bool gone = line.starts_with(kGone);
    SharedNames declared;
    ScriptSource source;
    try {
      source = parseScript(place, gone ? line.substr(sizeof(kGone) - 1) : line, declared, {});
    } catch (const ScriptSourceError&) {
      declared = {}, source.body.emplace_back();
    }
    if (!source.body.empty() || declared.variables.size() > 1 ||
        (!declared.variables.empty() && (declared.variables[0].scope == 0 || !declared.constants.empty())))
      place.fail("this is no saved variable. After a merge the lines of both sides stay, and only these");
    if (declared.variables.empty()) continue;
    lines.push_back(lineOf(declared.variables[0]));
    lines.back().gone = gone;
  }
  return lines;
}

// A place that scripts have no name for.
VariableSource unnamed(const Line& line) {
  VariableSource variable{{kSavedVariablesFile, 0}, "", line.scope};
  (line.isText ? variable.textSize : variable.words) = line.size - line.from;
  return variable;
}

// A text with several places, as a whole, for whoever finds its first one. These are words, which are never stored.
VariableSource wholeText(const Line& text, uint32_t bytes) {
  VariableSource variable{{kSavedVariablesFile, 0}, "", text.scope};
  variable.words = variable.firstPart = (bytes + 3) / 4;
  variable.partOf = text.name;
  return variable;
}

}  // namespace

std::string orderSavedVariables(SharedNames& names, const std::string& text, std::vector<std::string>& notes) {
  std::vector<Line> lines;
  const auto add = [&](Line line) {
    for (const Line& other : lines)
      if (other.isOfSame(line)) line.from = std::max(line.from, other.size);
    line.spare = line.from >= line.size;
    if (line.spare) line.from = 0;
    lines.push_back(std::move(line));
    return lines.back().spare;
  };
  const auto declared = [&](const std::string& name) {
    return std::ranges::find(names.variables, name, &VariableSource::name);
  };
  for (Line& line : readLines(text)) {
    const auto variable = declared(line.name);
    const bool missing = variable == names.variables.end(), gone = missing || !line.isOfSame(lineOf(*variable));
    if (gone && !line.gone)
      notes.push_back(missing
                          ? "'" + line.name + "' is gone, and older saves keep its value for nobody. If it has a new " +
                                "name, write that into its line of " + kSavedVariablesFile
                          : "'" + line.name + "' was \"" + written(line) + "\" and is \"" + written(lineOf(*variable)) +
                                "\" now: older saves have no value for it");
    line.gone = gone;
    add(std::move(line));
  }
  for (const VariableSource& variable : names.variables)
    if (variable.scope != 0 && add(lineOf(variable))) lines.pop_back();  // it has its place already

  // First the variables that have several places, for whoever asks for one as a whole; a text is found by its first
  // place. Then all places; then what no save has.
  std::vector<VariableSource> table, places;
  for (const Line& line : lines) {
    uint32_t room = 0;
    for (const Line& other : lines)
      if (!line.gone && other.isOfSame(line)) room = std::max(room, other.size);
    const bool whole = line.from == 0 && room == line.size;
    const bool nameless = line.gone || line.spare;
    if (nameless || line.from != 0 || (!whole && !line.isText)) {
      places.push_back(unnamed(line));
      if (!nameless) places.back().partOf = line.name, places.back().from = line.from;
    }
    if (nameless || line.from != 0) continue;
    std::vector<VariableSource>& to = whole || line.isText ? places : table;
    to.push_back(*declared(line.name));
    to.back().room = room;  // which may be more than it has now
    if (whole) continue;
    to.back().firstPart = line.size;
    if (line.isText) to.push_back(wholeText(line, room));
  }
  std::ranges::move(places, std::back_inserter(table));
  std::ranges::copy_if(names.variables, std::back_inserter(table),
                       [](const VariableSource& each) { return !each.scope; });
  names.variables = std::move(table);

  std::string result = lines.empty() ? "" : kHead;
  for (const Line& line : lines) result += written(line) + "\n";
  return result;
}

}  // namespace vn::gamekit
