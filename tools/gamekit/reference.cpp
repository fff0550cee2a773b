#include "gamekit/reference.h"

#include <cstdint>
#include <map>
#include <stdexcept>

#include "gamekit/command_reference.h"
#include "gamekit/gamekit.h"
#include "gamekit/scene_reference.h"
#include "gamekit/script_reference.h"

namespace vn::gamekit {

namespace {

using Uses = std::map<std::string, CommandUse, std::less<>>;

// Some words stand for several arguments.
size_t countOf(std::string_view argument) {
  if (argument == "[rect]") return 4;
  if (argument == "[place]") return 6;
  if (argument == "[area]") return 8;
  return argument == "..." ? size_t{1} << 16 : 1;
}

CommandUse readUse(std::string_view source) {
  CommandUse use;
  for (const char c : source)  // which may go on in the next line
    if (c != '\n' && !(c == ' ' && use.text.ends_with(' '))) use.text += c;
  std::string_view arguments = use.text;
  arguments.remove_prefix(arguments.find('(') + 1);
  arguments.remove_suffix(1);
  while (!arguments.empty()) {
    const size_t comma = std::min(arguments.find(','), arguments.size());
    const std::string_view argument = arguments.substr(0, comma);
    use.most += countOf(argument);
    use.fewest += argument[0] != '[' && argument != "...";
    arguments.remove_prefix(std::min(comma + 1, arguments.size()));
    if (arguments.starts_with(' ')) arguments.remove_prefix(1);
  }
  return use;
}

// Every "Name(...)" in an indented line; the first one counts.
Uses readUses(std::string_view text) {
  const auto isLetter = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
  };
  Uses uses;
  for (size_t open = 0; (open = text.find('(', open)) != text.npos; ++open) {
    size_t begin = open;
    while (begin > 0 && isLetter(text[begin - 1])) --begin;
    const size_t line = text.rfind('\n', begin) + 1, end = text.find(')', open);
    if (begin == open || text[begin] < 'A' || text[begin] > 'Z' || text[line] != ' ' || end == text.npos) continue;
    uses.try_emplace(std::string(text.substr(begin, open - begin)), readUse(text.substr(begin, end + 1 - begin)));
  }
  return uses;
}

const CommandUse* find(const Uses& uses, std::string_view name) {
  const auto found = uses.find(name);
  return found == uses.end() ? nullptr : &found->second;
}

}  // namespace

const CommandUse* commandUse(std::string_view name) {
  static const Uses uses = readUses(kCommandReference);
  return find(uses, name);
}

const CommandUse* sceneUse(std::string_view name) {
  static const Uses uses = readUses(kSceneReference);
  return find(uses, name);
}

int help(Arguments arguments) {
  const std::map<std::string, const char*> texts = {
      {"script", kScriptReference}, {"scene", kSceneReference}, {"commands", kCommandReference}};
  const auto found = texts.find(arguments.files(1)[0]);
  if (found == texts.end()) throw std::runtime_error("there is help about script, scene and commands");
  std::fputs(found->second, stdout);
  return 0;
}

}  // namespace vn::gamekit
