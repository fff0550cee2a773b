#include "gamekit/reference.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "gamekit/command_reference.h"
#include "gamekit/effect_reference.h"
#include "gamekit/gamekit.h"
#include "gamekit/scene_reference.h"
#include "gamekit/script_reference.h"

namespace vn::gamekit {

namespace {

using Uses = std::map<std::string, CommandUse, std::less<>>;

// Some words stand for several arguments.
std::string inFull(std::string text) {
  constexpr std::pair<std::string_view, std::string_view> kShort[] = {{"[place]", "[x, y], [rect]"},
                                                                      {"[area]", "[width, height, x, y], [rect]"},
                                                                      {"[rect]", "[left, top, right, bottom]"}};
  for (const auto& [word, words] : kShort)
    for (size_t at = 0; (at = text.find(word, at)) != text.npos; at += words.size())
      text.replace(at, word.size(), words);
  return text;
}

CommandUse readUse(std::string_view source) {
  CommandUse use;
  for (const char c : source)  // which may go on in the next line
    if (c != '\n' && !(c == ' ' && use.text.ends_with(' '))) use.text += c;
  const std::string text = inFull(use.text);
  size_t count = 0;
  for (size_t at = text.find('(') + 1; text[at] != ')'; at += text[at] == ',' ? 2 : 0) {
    use.more = text.substr(at).starts_with("...");
    if (text[at] == '[' || use.more) use.counts.push_back(count);
    count += !use.more;
    at = text.find_first_of(",)", at);
  }
  if (!use.more) use.counts.push_back(count);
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

bool CommandUse::takes(size_t count) const {
  return std::ranges::find(counts, count) != counts.end() || (more && count > counts.back());
}

const CommandUse* commandUse(std::string_view name) {
  static const Uses uses = readUses(kCommandReference);
  return find(uses, name);
}

const CommandUse* sceneUse(std::string_view name) {
  static const Uses uses = readUses(kSceneReference);
  return find(uses, name);
}

int help(Arguments arguments) {
  const std::map<std::string, const char*> texts = {{"script", kScriptReference},
                                                    {"scene", kSceneReference},
                                                    {"commands", kCommandReference},
                                                    {"effects", kEffectReference}};
  const auto found = texts.find(arguments.files(1)[0]);
  if (found == texts.end()) throw UsageError("there is no help about " + arguments.files(1)[0]);
  std::fputs(found->second, stdout);
  return 0;
}

}  // namespace vn::gamekit
