/*
 * Turns the help texts into tables of commands, scene commands, effects and transitions, and
 * checks or converts the arguments of calls against them. readUses finds each described call,
 * readUse and readWord split it into words with a kind and a usual value, and the lookups at the
 * end keep these tables in static maps that are built on first use. A caller looks up a use, asks
 * takes() about the number of arguments and passes each one through fit(), which returns it,
 * converts it or fails at its place. Since the printed texts are parsed, changing their layout
 * changes what is accepted.
 */
#include "gamekit/reference.h"

#include <algorithm>
#include <bit>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>
#include <sstream>
#include <stdexcept>

#include "gamekit/command_reference.h"
#include "gamekit/effect_reference.h"
#include "gamekit/gamekit.h"
#include "gamekit/guess.h"
#include "gamekit/scene_reference.h"
#include "gamekit/script_code.h"
#include "gamekit/script_reference.h"
#include "words/args.h"

namespace vn::gamekit {

namespace {

using Uses = std::map<std::string, CommandUse, std::less<>>;

// Some words stand for several arguments.
std::string inFull(std::string text) {
  // The order matters: "[place]" brings a "[rect]" into the text, which only a later entry can
  // replace. With "[rect]" first, that one would stay a single word.
  constexpr std::pair<std::string_view, std::string_view> kShort[] = {{"[place]", "[x, y], [rect]"},
                                                                      {"[area]", "[width, height, x=0, y=0], [rect]"},
                                                                      {"[rect]", "[left, top, right, bottom]"}};
  for (const auto& [word, words] : kShort)
    for (size_t at = 0; (at = text.find(word, at)) != text.npos; at += words.size())
      text.replace(at, word.size(), words);
  return text;
}

// "x=5" as the texts have it, without the brackets around it.
CommandWord readWord(std::string_view source) {
  // Cut off first, so that the signs below are looked for in the name alone: ".x=5" becomes a
  // kFraction named "x" with the usual value "5".
  const size_t equals = source.find('=');
  const std::string usual(equals == source.npos ? "" : source.substr(equals + 1));
  source = source.substr(0, equals);
  // Only the usual value marks a double, so a double has to be described with one, as in "x=1.0d".
  if (usual.ends_with('d')) return {CommandWord::kDouble, std::string(source), usual};
  if (source.ends_with('.')) return {CommandWord::kSingle, std::string(source.substr(0, source.size() - 1)), usual};
  if (source.starts_with('"')) return {CommandWord::kText, std::string(source.substr(1, source.size() - 2)), usual};
  constexpr std::pair<char, CommandWord::Kind> kSigns[] = {
      {'.', CommandWord::kFraction}, {'&', CommandWord::kAddress}, {'$', CommandWord::kRoom}, {'*', CommandWord::kAny}};
  for (const auto& [sign, kind] : kSigns)
    if (source.starts_with(sign)) return {kind, std::string(source.substr(1)), usual};
  return {CommandWord::kWhole, std::string(source), usual};
}

// Expects a "(" with a ")" behind it, as readUses cuts it out. "Name(a, [b, c])" gives the words
// a, b, c and the counts 1 and 3, so two arguments are refused; "Name(a, ...)" gives the count 1
// and sets `more`.
CommandUse readUse(std::string_view source, bool ofScene) {
  CommandUse use{.ofScene = ofScene};
  for (const char c : source)  // which may go on in the next line
    if (c != '\n' && !(c == ' ' && use.text.ends_with(' '))) use.text += c;
  const std::string text = use.text = inFull(use.text);
  // Each round reads one argument and leaves `at` on the "," or ")" behind it; the step of 2
  // passes ", ". An argument without the space after its comma would lose its first character.
  for (size_t at = text.find('(') + 1; text[at] != ')'; at += text[at] == ',' ? 2 : 0) {
    use.more = text.substr(at).starts_with("...");
    // A bracket or "..." opens what may be left out, so the words read up to here are a complete
    // call.
    if (text[at] == '[' || use.more) use.counts.push_back(use.words.size());
    const size_t end = text.find_first_of(",)", at);
    // Brackets may enclose several arguments, so either end of one can carry some: "[x" and "y]"
    // both have to become bare names.
    const size_t first = text.find_first_not_of('[', at), last = text.find_last_not_of(']', end - 1);
    if (!use.more) use.words.push_back(readWord(std::string_view(text).substr(first, last + 1 - first)));
    // The second half of the double gets a word of its own, so that the indexes of later words
    // still match the arguments.
    if (!use.more && use.words.back().kind == CommandWord::kDouble) use.words.push_back({CommandWord::kAny, "", ""});
    at = end;
  }
  // With "..." at the end, its own round has added the last count already.
  if (!use.more) use.counts.push_back(use.words.size());
  const auto isEffect = [](const CommandWord& word) { return word.name == "effect" || word.name == "transition"; };
  use.ofEffect = use.more && std::ranges::any_of(use.words, isEffect);
  return use;
}

// Every "Name(...)" in an indented line; the first one counts, and the first one that begins with a text. Commands
// begin with capitals, effects with small letters.
constexpr char kWithText = '"';  // behind a name
enum class First { kCapital, kSmall };
// One text can hold both commands and effects, so `first` picks which of them go into the map.
Uses readUses(std::string_view text, bool ofScene = false, First first = First::kCapital) {
  const auto isLetter = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; };
  Uses uses;
  for (size_t open = 0; (open = text.find('(', open)) != text.npos; ++open) {
    size_t begin = open;
    while (begin > 0 && isLetter(text[begin - 1])) --begin;
    // The use ends at the first ")", so nothing inside the parentheses of a description may
    // contain one. On the first line rfind finds nothing, and npos + 1 gives 0.
    const size_t line = text.rfind('\n', begin) + 1, end = text.find(')', open);
    const bool isName =
        begin < open && (first == First::kCapital ? std::isupper(text[begin]) : std::islower(text[begin]));
    if (!isName || text[line] != ' ' || end == text.npos) continue;
    const std::string name(text.substr(begin, open - begin));
    const CommandUse use = readUse(text.substr(begin, end + 1 - begin), ofScene);
    // try_emplace keeps an earlier entry, so later mentions of a name change nothing. The quote in
    // the key cannot clash with a name, which has only letters, digits and "_".
    if (!use.words.empty() && use.words[0].kind == CommandWord::kText) uses.try_emplace(name + kWithText, use);
    uses.try_emplace(name, use);
  }
  return uses;
}

// The pointer leads into the map and is good for as long as that map lives; the lookups below pass
// static ones.
const CommandUse* find(const Uses& uses, std::string_view name) {
  const auto found = uses.find(name);
  return found == uses.end() ? nullptr : &found->second;
}

// Words for what scripts make first: no number of their own is one.
bool isMade(std::string_view word) {
  constexpr std::string_view kMade[] = {"canvas", "control", "font", "image", "menu", "sprite", "window"};
  return std::ranges::find(kMade, word) != std::end(kMade);
}

// An empty text counts as a number, and so does one that merely begins with one, such as "12px".
bool isNumber(const std::string& text) {
  char* end = nullptr;
  std::strtod(text.c_str(), &end);
  return text.empty() || end != text.c_str();
}

// Why a variable cannot be meant, or its address where `isAddress` is set; nothing when it can.
std::string wrongVariable(CommandWord::Kind word, NameKind kind, bool isAddress, const std::string& name) {
  const bool isText = kind == NameKind::kText, isArray = kind == NameKind::kArray;
  const std::string is = ", and '" + name + "' is " + (isText ? "a text" : isArray ? "an array" : "a number");
  // Names that are not known here pass, since nothing can be said against them.
  if (kind == NameKind::kOther) return {};
  switch (word) {
    case CommandWord::kAddress:
      if (isAddress || isArray) return {};
      return "the address of a variable: &" + name +
             (isText ? "" : ", or &" + name + "[0] when '" + name + "' holds that address");
    case CommandWord::kRoom:
      if (isText) return isAddress ? "a text without &: " + name : "";
      // An array, or a plain variable that begins with 0 or with no known number, may hold the
      // address of a room.
      if (isArray || (!isAddress && kind == NameKind::kWord)) return {};
      if (kind == NameKind::kQuoted)
        return "a variable with room for a text, and '" + name + "' only names one: save " + name +
               " = text[40] \"...\"";
      return "a variable with room for a text" + is + "; 'save NAME = text[40]' has room for 39 bytes";
    case CommandWord::kText:
    case CommandWord::kFraction:
      if (isAddress && !isArray) return std::string(word == CommandWord::kText ? "a text" : "a number") + ", without &";
      // Only a variable that begins with a number other than 0 is refused; a kWord may hold the
      // address of a text by the time of the call.
      return kind == NameKind::kNumber ? "a text" + is + "; FormatText makes a text of it" : "";
    case CommandWord::kWhole:
    case CommandWord::kSingle:
      if (isText || isArray) return "a number" + is;
      return isAddress ? "a number, without &" : "";
    default:
      return {};
  }
}

}  // namespace

// Judges by the declaration and the first value alone. A text with room wins over an array, and
// that over the value.
NameKind kindOf(const std::string& name, const SharedNames& names) {
  const auto variable = std::ranges::find(names.variables, name, &VariableSource::name);
  if (variable == names.variables.end()) return NameKind::kOther;
  if (variable->textSize > 0) return NameKind::kText;
  if (variable->isArray) return NameKind::kArray;
  const auto& values = variable->values;
  if (!values.empty() && constantValue(values[0], names).kind == Expression::kText) return NameKind::kQuoted;
  // A first value of 0, or one that is no constant, says nothing about later use, so it gives
  // kWord and the milder checks of wrongVariable.
  return !values.empty() && constantNumber(values[0], names).value_or(0) ? NameKind::kNumber : NameKind::kWord;
}

// back() is the highest count, as readUse adds them in rising order; `more` opens everything above
// it.
bool CommandUse::takes(size_t count) const {
  return std::ranges::find(counts, count) != counts.end() || (more && count > counts.back());
}

// Goes from what is surely wrong to what can be converted: texts first, then names and addresses,
// then constant numbers. Whatever has no constant value passes unchanged, except where a double is
// wanted.
Expression CommandUse::fit(size_t index, const Expression& argument, const SharedNames& names,
                           std::optional<NameKind> local) const {
  if (index >= words.size() || words[index].kind == CommandWord::kAny) return argument;
  const CommandWord& word = words[index];
  const auto fail = [&](const std::string& takes) {
    argument.place.fail("'" + word.name + "' takes " + takes + ": the command is " + text);
  };
  // Looks through named constants, so that they are checked like the value they stand for.
  // Failures still point to the place of `argument`.
  const Expression* const value = &constantValue(argument, names);
  if (value->kind == Expression::kDouble && word.kind != CommandWord::kDouble) fail("one word, and a double has two");

  if (value->kind == Expression::kText) {
    constexpr std::string_view kSignsOfMotions = "0123456789., <>-+$%[]^_pPZROAMLSNFBtozlrcudi!";
    const size_t odd = word.name == "motion" ? value->text.find_first_not_of(kSignsOfMotions) : std::string::npos;
    if (odd != std::string::npos)
      argument.place.fail("a motion cannot be read from '" + value->text.substr(odd) + "' on: gamekit help effects");
    if (word.kind == CommandWord::kText || (word.kind == CommandWord::kFraction && isNumber(value->text)))
      return argument;
    if (word.kind == CommandWord::kAddress) fail("the address of a variable, &name");
    if (word.kind == CommandWord::kRoom) fail("the name of a variable that gets a text, without quotes");
    if (word.kind == CommandWord::kFraction || word.kind == CommandWord::kSingle) fail("a number");
    if (word.name == "message" || word.name == "choices") fail("what " + word.name + "(\"...\") makes");
    fail(ofScene ? "a whole number, without quotes" : "no text in quotes");
  }
  // Only the address of a plain name is judged by its variable; other addresses go on to the
  // checks of numbers.
  const bool isAddress = value->kind == Expression::kAddress && value->parts[0].kind == Expression::kName;
  if (isAddress || value->kind == Expression::kName) {
    const std::string& name = isAddress ? value->parts[0].text : value->text;
    // The kind of a script's own variable comes from the caller and goes before a shared one of
    // the same name.
    const std::string takes = wrongVariable(word.kind, local ? *local : kindOf(name, names), isAddress, name);
    if (!takes.empty()) fail(takes);
    return argument;
  }
  const std::optional<uint32_t> number = constantNumber(*value, names);
  const bool fraction = hasFraction(*value);
  if (word.kind == CommandWord::kDouble) {
    if (value->kind == Expression::kDouble) return *value;
    // A double fills two words, so its value has to be known here; a variable cannot be converted
    // later.
    if (!number) fail("a number that stands here, as 1.5");
    const double real = fraction ? value->real : static_cast<int32_t>(*number);
    return {Expression::kDouble, argument.place, {}, 0, real, {}};
  }
  if (!number) return argument;
  if (word.kind == CommandWord::kSingle) {
    if (fraction) return argument;
    // The engine gets the bits of the float, not the whole number: 3 is passed as 0x40400000. The
    // way over int32_t keeps negative numbers negative.
    const auto single = static_cast<float>(static_cast<int32_t>(*number));
    return {Expression::kNumber, argument.place, {}, std::bit_cast<uint32_t>(single), single, {}};
  }
  if (word.kind == CommandWord::kWhole || word.kind == CommandWord::kAddress || word.kind == CommandWord::kRoom) {
    if (fraction) fail("a whole number");
    const auto plain = static_cast<int32_t>(*number);
    // Only words of scenes get a range, from readRanges.
    if (word.range && (plain < word.range->first || plain > word.range->second))
      fail(std::to_string(word.range->first) + " to " + std::to_string(word.range->second));
    // 0, -1 and a left-out argument stay allowed, but a literal 3 for "image" fails, as such a
    // number has to come from a variable or a command.
    if (!ofScene && plain != 0 && plain != -1 && *number != kLeftOut && isMade(word.name))
      fail("what a command has made, and no " + std::to_string(plain));
    return argument;
  }
  // What stands for "none" everywhere.
  if (*number == 0 || (!ofScene && (*number == kLeftOut || *number == 0xFFFFFFFF))) return argument;
  if (word.kind == CommandWord::kText) fail("a text in quotes");
  // Only a kFraction is left here. A fraction keeps the digits of the source, so 0.1 does not
  // change by being printed again; 5 becomes the text "5".
  const std::string digits =
      fraction ? (value->real < 0 ? "-" : "") + value->text : std::to_string(static_cast<int32_t>(*number));
  return {Expression::kText, argument.place, digits};
}

// Runs a usual value through fit as if it had been written at `place`, so "5" for a kFraction
// comes out as a text. A word without one, or an index behind the last word, gives a plain 0.
Expression CommandUse::usual(size_t index, const SourcePlace& place) const {
  const bool isKnown = index < words.size() && !words[index].usual.empty();
  const Expression value = parseExpression(place, isKnown ? words[index].usual : "0");
  return isKnown ? fit(index, value, {}) : value;
}

const CommandUse* commandUse(std::string_view name) {
  static const Uses uses = readUses(kCommandReference);
  return find(uses, name);
}

// Transitions are read from the same text as the commands and told apart by their small first
// letter. Other kinds have no table and give null.
const Uses* effectUses(std::string_view kind) {
  static const Uses effects = readUses(kEffectReference, false, First::kSmall);
  static const Uses transitions = readUses(kCommandReference, false, First::kSmall);
  return kind == "effect" ? &effects : kind == "transition" ? &transitions : nullptr;
}

// One name may be described twice, with and without a text in front. A quoted first argument
// prefers the use with the text and falls back to the plain one.
const CommandUse* effectUse(std::string_view kind, std::string_view name, const Expression* first) {
  const Uses* const uses = effectUses(kind);
  if (!uses) return nullptr;
  const CommandUse* const withText =
      first && first->kind == Expression::kText ? find(*uses, std::string(name) + kWithText) : nullptr;
  return withText ? withText : find(*uses, name);
}

// Answers nothing for a known name or a kind without a table, so a caller can append the result to
// its message as it is.
std::string effectMeant(std::string_view kind, std::string_view name) {
  const Uses* const uses = effectUses(kind);
  if (!uses || find(*uses, name)) return {};
  Guess guess{std::string(name)};
  for (const auto& [each, use] : *uses) guess.offer(each);
  return guess.text();
}

// "  person     0 to 4": what a word may be in all commands of the text.
void readRanges(const std::string& text, Uses& uses) {
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    char name[16] = {};
    int32_t least = 0, most = 0, length = 0;
    // Three values have to be read, or the line is ordinary help text and is skipped. The width 15
    // leaves room for the closing zero in `name`.
    if (std::sscanf(line.c_str(), "  %15[a-z] %d to %d%n", name, &least, &most, &length) < 3) continue;
    // Ranges go by the name of the word, so one line covers each command that uses it, and a later
    // line for the same name replaces the earlier one.
    for (auto& [command, use] : uses)
      for (CommandWord& word : use.words)
        if (word.name == name) word.range = {least, most};
  }
}

const CommandUse* sceneUse(std::string_view name) {
  // The ranges have to be filled in before the map becomes const; fit finds them through the
  // pointers handed out below.
  static const Uses uses = [] {
    Uses all = readUses(kSceneReference, true);
    readRanges(kSceneReference, all);
    return all;
  }();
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
