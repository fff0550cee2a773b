#include "gamekit/script_code.h"

#include <algorithm>
#include <bit>
#include <cctype>
#include <cstdio>
#include <span>

#include "gamekit/gamekit.h"
#include "gamekit/guess.h"
#include "gamekit/mentions.h"
#include "platform/encoding.h"
#include "scenario/vm/command_names.h"
#include "scenario/vm/operations.h"
#include "words/args.h"
#include "words/array_room.h"

namespace vn::gamekit {

namespace {

using namespace code;

struct BinaryOperation {
  const char* sign;
  uint32_t operation;
  const char* opposite;  // of comparisons
};
constexpr BinaryOperation kBinaryOperations[] = {
    {"+", kAdd, nullptr},       {"-", kSubtract, nullptr},    {"*", kMultiply, nullptr},   {"/", kDivide, nullptr},
    {"%", kRemainder, nullptr}, {"mod", kModulo, nullptr},    {"&", kBitAnd, nullptr},     {"|", kBitOr, nullptr},
    {"^", kBitXor, nullptr},    {">>", kShiftRight, nullptr}, {"<<", kShiftLeft, nullptr}, {"<", kLess, ">="},
    {"<=", kLessEqual, ">"},    {">", kGreater, "<="},        {">=", kGreaterEqual, "<"},  {"==", kEqual, "!="},
    {"!=", kNotEqual, "=="}};

const BinaryOperation* findBinary(const std::string& sign) {
  for (const BinaryOperation& each : kBinaryOperations)
    if (sign == each.sign) return &each;
  return nullptr;  // "and", "or"
}

uint32_t calculate(const Expression& expression, uint32_t a, uint32_t b) {
  const int64_t left = static_cast<int32_t>(a), right = static_cast<int32_t>(b);
  const uint32_t operation = findBinary(expression.text)->operation;
  if (operation >= kDivide && operation <= kModulo && right == 0) expression.place.fail("this divides by 0");
  switch (operation) {
    case kAdd:
      return a + b;
    case kSubtract:
      return a - b;
    case kMultiply:
      return a * b;
    case kDivide:
      return left / right;
    case kRemainder:
      return left % right;
    case kModulo:
      return left % right + (left % right < 0 ? right : 0);
    case kBitAnd:
      return a & b;
    case kBitOr:
      return a | b;
    case kBitXor:
      return a ^ b;
    case kShiftRight:
      return left >> (b & 31);
    case kShiftLeft:
      return a << (b & 31);
    case kLess:
      return left < right;
    case kLessEqual:
      return left <= right;
    case kGreater:
      return left > right;
    case kGreaterEqual:
      return left >= right;
    case kEqual:
      return a == b;
    default:
      return a != b;
  }
}

// Signs work on whole numbers. Fractions can be compared with each other.
void failForFraction(const Expression& sign, const SharedNames& names) {
  const BinaryOperation* const binary = sign.kind == Expression::kBinary ? findBinary(sign.text) : nullptr;
  if (!binary && sign.text != "-" && sign.text != "~") return;
  const auto numbersOf = [&](const Expression& part) { return numbersIn(constantValue(part, names)); };
  const auto has = [&](Numbers numbers) { return std::ranges::find(sign.parts, numbers, numbersOf); };
  const auto part = has(Numbers::kFraction);
  if (part == sign.parts.end() || (binary && binary->opposite && has(Numbers::kWhole) == sign.parts.end())) return;
  part->place.fail("'" + sign.text + "' works on whole numbers, and " + part->text + " has a fraction");
}

// These stand for the address of a record, and look like functions.
bool isTextRecord(const Expression& expression) {
  return expression.kind == Expression::kCall && (expression.text == "message" || expression.text == "choices");
}

int findEngineVariable(const std::string& name) {
  static const char* const kNames[] = {"retNvsExp", "ScriptBootFlg", "retAppProc"};
  const auto found = std::find(std::begin(kNames), std::end(kNames), name);
  return found == std::end(kNames) ? -1 : static_cast<int>(found - kNames);
}

uint32_t localWords(const std::vector<Statement>& statements, const SharedNames& names) {
  uint32_t words = 0;
  for (const Statement& each : statements) {
    if (each.kind == Statement::kLocal)
      words += constantNumber(each.expressions[0], names).value_or(0) + (each.isArray ? kArrayMarkWords : 0);
    words += localWords(each.body, names) + localWords(each.otherwise, names);
  }
  return words;
}

}  // namespace

int findCommand(const std::string& name) {
  for (int i = 0; i < kCommandCount; ++i)
    if (kCommandNames[i] == name || commandName(i) == name) return i;
  return -1;
}

int ScriptNames::variableIndex(const std::string& name) const {
  for (size_t i = 0; i < shared.variables.size(); ++i)
    if (shared.variables[i].name == name) return static_cast<int>(i);
  return -1;
}

// The file that a number stands for in scenes.
static std::string numberedPicture(std::string_view what, std::optional<uint32_t> number) {
  static constexpr const char* kWeather[] = {"PAPER_0", "GR_LT0", "SNOW_0"};  // rain has none
  char name[24] = {};
  if (what == "rule" && number && *number <= 999) std::snprintf(name, sizeof(name), "SYS/RULE%03u.YMG", *number);
  if (what == "weather" && number && *number < std::size(kWeather))
    std::snprintf(name, sizeof(name), "SYS/%s.YMG", kWeather[*number]);
  return name;
}

static bool isHeard(const std::string& voice, const std::vector<SpeakerSource>& speakers) {
  const auto begins = [&](const std::string& prefix) { return voice.starts_with(prefix); };
  return speakers.empty() ||
         std::ranges::any_of(speakers, [&](const auto& each) { return std::ranges::any_of(each.prefixes, begins); });
}

void ScriptNames::mention(const std::string& what, const Expression& name, const std::string& scene) const {
  const Expression& value = constantValue(name, shared);
  if (what == "voice" && value.kind == Expression::kText && !isHeard(value.text, shared.speakers))
    mentions.push_back({name.place, kUnheard, value.text, scene});
  if (const std::string picture = numberedPicture(what, constantNumber(value, shared)); !picture.empty())
    mentions.push_back({name.place, "picture", picture, scene});
  else if (value.kind == Expression::kText && !value.text.empty())
    mentions.push_back({name.place, what, value.text, scene});
  else if (const uint32_t number = what == "music" ? constantNumber(value, shared).value_or(0) : 0)
    mentions.push_back({name.place, what, std::to_string(number), scene});
  else if (what == "argb" && value.text.starts_with("0x") && value.text.size() <= 8 && value.number != 0)
    mentions.push_back({name.place, what, value.text, scene});
  else if (what == kOwnFolder && constantNumber(value, shared) != 0u)
    mentions.push_back({name.place, what, value.text, scene});
}

void ScriptNames::noteSavedText(const VariableSource& variable, const Expression& value) const {
  constexpr uint8_t kShared = 0;
  if (variable.scope == kShared || constantValue(value, shared).kind != Expression::kText) return;
  mention(kNote,
          {Expression::kText, value.place,
           "saves keep no text without room: declare '" + variable.name + " = text[40]', and fill it with CopyText"});
}

void ScriptNames::noteMixed(const std::string& variable, const HeldNumbers& numbers) const {
  if (numbers.whole.line == 0 || numbers.fraction.line == 0) return;
  mention(kNote, {Expression::kText, numbers.fraction,
                  "'" + variable + "' has a fraction here, and is a whole number in " + numbers.whole.text() +
                      "; + works on whole numbers, AddFloat on fractions, as 1.0"});
}

std::string gameText(const SourcePlace& place, const std::string& utf8) {
  std::string bytes;
  if (!shownFromUtf8(utf8, bytes))
    throw CharacterError(place.text(), "games cannot show the character " + unknownCharacter(utf8));
  return bytes;
}

const Expression& constantValue(const Expression& expression, const SharedNames& names) {
  if (expression.kind != Expression::kName) return expression;
  const auto found = names.constants.find(expression.text);
  return found == names.constants.end() ? expression : constantValue(found->second, names);
}

std::optional<uint32_t> constantNumber(const Expression& expression, const SharedNames& names) {
  failForFraction(expression, names);
  switch (expression.kind) {
    case Expression::kNumber:
      return expression.number;
    case Expression::kName: {
      const auto found = names.constants.find(expression.text);
      return found == names.constants.end() ? std::nullopt : constantNumber(found->second, names);
    }
    case Expression::kUnary: {
      const std::optional<uint32_t> value = constantNumber(expression.parts[0], names);
      if (!value) return std::nullopt;
      return expression.text == "-" ? 0 - *value : expression.text == "~" ? ~*value : *value == 0;
    }
    case Expression::kBinary: {
      const std::optional<uint32_t> a = constantNumber(expression.parts[0], names);
      const std::optional<uint32_t> b = constantNumber(expression.parts[1], names);
      if (!a || !b || !findBinary(expression.text)) return std::nullopt;
      return calculate(expression, *a, *b);
    }
    default:
      return std::nullopt;
  }
}

uint32_t CodeMaker::newLabel() {
  labels_.push_back(-1);
  return static_cast<uint32_t>(labels_.size()) - 1;
}

void CodeMaker::emit(uint32_t operation, std::initializer_list<Operand> operands) {
  words_.push_back(number(operation));
  for (const Operand& each : operands) {
    if (each.link == Operand::kSlot) place(each.value);
    words_.push_back(each.link == Operand::kSlot ? number(0) : each);
  }
}

uint32_t CodeMaker::dataWords(std::vector<Operand> words) {
  const uint32_t label = newLabel();
  data_.emplace_back(label, std::move(words));
  return label;
}

const CodeMaker::Local* CodeMaker::findLocal(const std::string& name) const {
  for (const auto* locals : {&frame_, &locals_})
    if (const auto found = locals->find(name); found != locals->end()) return &found->second;
  return nullptr;
}

uint32_t CodeMaker::stackSlot(const Local& local) const { return frameBytes_ + pushed_ - local.position; }

std::optional<CodeMaker::Operand> CodeMaker::constant(const Expression& expression) {
  if (const std::optional<uint32_t> value = constantNumber(expression, names_.shared)) return number(*value);
  if (expression.kind == Expression::kText) {
    if (inCapitals(expression.text).ends_with(".YRC")) names_.mention(kArchive, expression);
    const auto [found, isNew] = texts_.try_emplace(gameText(expression.place, expression.text), 0);
    if (isNew) found->second = newLabel();
    return address(found->second);
  }
  if (isTextRecord(expression)) return textRecord(expression);
  const bool isAddress = expression.kind == Expression::kAddress;
  const Expression& name = isAddress ? expression.parts[0] : expression;
  if (name.kind != Expression::kName) return std::nullopt;
  if (const auto found = names_.shared.constants.find(name.text); found != names_.shared.constants.end() && !isAddress)
    return constant(found->second);
  if (const Local* local = findLocal(name.text)) {
    if (local->onStack || !(isAddress || local->isArray)) return std::nullopt;
    return address(local->position);
  }
  const int variable = names_.variableIndex(name.text);
  if (variable >= 0 && (isAddress || names_.shared.variables[variable].isArray))
    return Operand{Operand::kVariable, static_cast<uint32_t>(variable)};
  const int engine = findEngineVariable(name.text);
  if (engine >= 0 && isAddress) return Operand{Operand::kEngineVariable, static_cast<uint32_t>(engine)};
  return std::nullopt;
}

CodeMaker::Operand CodeMaker::textRecord(const Expression& call) {
  const SourcePlace& place = call.place;
  std::vector<std::string> texts;
  std::string key = place.file + ":" + std::to_string(place.line) + call.text;
  for (const Expression& each : call.parts) {
    if (each.kind != Expression::kText) place.fail("'" + call.text + "' takes texts; a variable in one is {NAME}");
    texts.push_back(each.text);
    key += '\0' + each.text;
  }
  const auto [known, isNew] = recordLabels_.try_emplace(key, 0);
  if (!isNew) return address(known->second);
  known->second = newLabel();

  const bool isMessage = call.text == "message", marked = markOwner_ != kNobody;
  if (isMessage && texts.size() != 1) place.fail("'message' takes one text");
  uint32_t& count = isMessage ? messages_ : choices_;
  const uint32_t first = count;
  if (marked) count += static_cast<uint32_t>(texts.size());
  if (count > 0xFFFF) place.fail("a script has at most 65535 messages, and as many choices");
  // Nobody remembers a message whose number is beyond all flags.
  const TextMark mark{markOwner_, static_cast<uint16_t>(marked ? first : 0xFFFF)};
  TextRecord made = isMessage ? messageRecord(place, texts[0], mark) : choiceRecord(place, texts, mark);

  Record record{known->second, std::move(made.bytes), {}};
  for (const TextRecord::Insertion& insertion : made.insertions) {
    std::optional<Operand> text = constant(insertion.text);
    const bool variable = !text;
    if (variable) {
      const std::string& name = insertion.text.text;
      const int shared = findLocal(name) ? -1 : names_.variableIndex(name);
      const std::vector<Expression>* values = shared < 0 ? nullptr : &names_.shared.variables[shared].values;
      if (values && !values->empty() && values->front().kind == Expression::kNumber)
        place.fail("'" + name + "' is a number: FormatText makes a text of it");
      Expression pointer{Expression::kAddress, place};
      pointer.parts.push_back(insertion.text);
      text = constant(pointer);
    }
    if (!text || text->link == Operand::kNumber)
      place.fail("there is no text '" + insertion.text.text + "' that is still there when this is shown");
    record.bytes[insertion.at + 1] = variable;
    record.addresses.emplace_back(insertion.at + 2, *text);
  }
  records_.push_back(std::move(record));
  return address(known->second);
}

bool CodeMaker::callsFunction(const Expression& expression) const {
  if (isTextRecord(expression)) return false;
  if (expression.kind == Expression::kCall && findCommand(expression.text) < 0) return true;
  return std::any_of(expression.parts.begin(), expression.parts.end(), [&](const auto& e) { return callsFunction(e); });
}

// For the next operation that is emitted.
CodeMaker::Operand CodeMaker::operand(const Expression& expression) {
  if (const std::optional<Operand> value = constant(expression)) return *value;
  const uint32_t label = newLabel();
  compute(expression, address(label));
  return {Operand::kSlot, label};
}

// The words of an operation are not the function's own when it calls itself: a first operand that would wait there for
// a second one that calls a function waits on the stack.
std::pair<CodeMaker::Operand, CodeMaker::Operand> CodeMaker::operands(const Expression& first,
                                                                      const Expression& second) {
  if (constant(first) || !callsFunction(second)) {
    const Operand a = operand(first);
    return {a, operand(second)};
  }
  emit(kPush, {operand(first)});
  pushed_ += 4;
  const Operand b = operand(second);
  const uint32_t label = newLabel();
  emit(kPop, {address(label)});
  pushed_ -= 4;
  return {{Operand::kSlot, label}, b};
}

HeldNumbers& CodeMaker::held(const std::string& variable) {
  for (auto* locals : {&frame_, &locals_})
    if (const auto found = locals->find(variable); found != locals->end()) return found->second.held;
  return names_.held[variable];
}

Numbers CodeMaker::numbersOf(const Expression& value) {
  const Expression& known = constantValue(value, names_.shared);
  return known.kind == Expression::kName ? numbersIn(held(known.text)) : numbersIn(known);
}

void CodeMaker::holds(const Expression& variable, Numbers numbers) {
  if (constantValue(variable, names_.shared).kind == Expression::kName)
    held(variable.text).add(numbers, variable.place);
}

// Signs reckon with whole numbers, and compare two of a kind.
void CodeMaker::learnFrom(const Expression& sign) {
  const BinaryOperation* const binary = sign.kind == Expression::kBinary ? findBinary(sign.text) : nullptr;
  if (binary && binary->opposite) {
    holds(sign.parts[0], numbersOf(sign.parts[1]));
    holds(sign.parts[1], numbersOf(sign.parts[0]));
  } else if (binary || (sign.kind == Expression::kUnary && sign.text != "not")) {
    for (const Expression& part : sign.parts) holds(part, Numbers::kWhole);
  }
}

// Behind an array lie other variables.
void CodeMaker::checkIndex(const Expression& element) const {
  const Expression& array = element.parts[0];
  const std::optional<uint32_t> index = constantNumber(element.parts[1], names_.shared);
  if (!index || array.kind != Expression::kName) return;
  uint32_t words = 0;
  if (const Local* local = findLocal(array.text)) {
    words = local->isArray ? local->words : 0;
  } else if (const int variable = names_.variableIndex(array.text); variable >= 0) {
    const VariableSource& source = names_.shared.variables[variable];
    words = source.isArray ? source.words : source.textSize / 4;
  }
  if (words > 0 && *index >= words)
    element.place.fail("'" + array.text + "' ends with " + array.text + "[" + std::to_string(words - 1) + "]");
}

// Stores the value at the address `target`.
void CodeMaker::compute(const Expression& expression, Operand target) {
  if (const std::optional<Operand> value = constant(expression)) return emit(kSet, {*value, target});
  learnFrom(expression);
  switch (expression.kind) {
    case Expression::kName:
      return computeName(expression, target);
    case Expression::kAddress:
      return computeAddress(expression.parts[0], target);
    case Expression::kIndex: {
      Expression place{Expression::kAddress, expression.place};
      place.parts.push_back(expression);
      return emit(kCopy, {operand(place), target});
    }
    case Expression::kCall: {
      const int command = findCommand(expression.text);
      return command < 0 ? callFunction(expression, target) : callCommand(expression, command, target);
    }
    case Expression::kUnary: {
      const Operand value = operand(expression.parts[0]);
      if (expression.text == "-") return emit(kSubtract, {number(0), value, target});
      return emit(expression.text == "~" ? kBitNot : kNot, {value, target});
    }
    case Expression::kBinary: {
      if (const BinaryOperation* found = findBinary(expression.text)) {
        const auto [a, b] = operands(expression.parts[0], expression.parts[1]);
        return emit(found->operation, {a, b, target});
      }
      const uint32_t isFalse = newLabel(), end = newLabel();
      jumpIf(expression, isFalse, false);
      emit(kSet, {number(1), target});
      emit(kJump, {address(end)});
      place(isFalse);
      emit(kSet, {number(0), target});
      return place(end);
    }
    default:
      expression.place.fail("a double can only be an argument of a command");
  }
}

void CodeMaker::computeName(const Expression& name, Operand target) {
  if (const Local* local = findLocal(name.text)) {
    if (!local->onStack) return emit(kCopy, {address(local->position), target});
    return emit(local->isArray ? kSlotAddress : kGetSlot, {number(stackSlot(*local)), target});
  }
  if (names_.shared.constants.contains(name.text))
    name.place.fail("'" + name.text + "' is a constant, and its value is only known in the game: make it a variable");
  const int variable = names_.variableIndex(name.text), engine = findEngineVariable(name.text);
  if (variable < 0 && engine < 0) failUnknown(name, "variable or constant", "; a text stands in quotes");
  const Operand from = variable >= 0 ? Operand{Operand::kVariable, static_cast<uint32_t>(variable)}
                                     : Operand{Operand::kEngineVariable, static_cast<uint32_t>(engine)};
  emit(kCopy, {from, target});
}

void CodeMaker::computeAddress(const Expression& variable, Operand target) {
  if (variable.kind == Expression::kName) {
    const Local* local = findLocal(variable.text);
    if (!local) failUnknown(variable, "variable");
    return emit(kSlotAddress, {number(stackSlot(*local)), target});
  }
  if (variable.kind != Expression::kIndex) variable.place.fail("only a variable has an address");
  checkIndex(variable);
  Expression distance{Expression::kBinary, variable.place, "<<"};
  distance.parts = {variable.parts[1], Expression{Expression::kNumber, variable.place, {}, 2}};
  const auto [a, b] = operands(variable.parts[0], distance);
  emit(kAdd, {a, b, target});
}

// False: the script must calculate it, and its word is kept free.
bool CodeMaker::addConstant(std::vector<Operand>& arguments, const Expression& argument) {
  if (argument.kind == Expression::kDouble) {
    const auto bits = std::bit_cast<uint64_t>(argument.real);
    arguments.push_back(number(static_cast<uint32_t>(bits)));
    arguments.push_back(number(static_cast<uint32_t>(bits >> 32)));
    return true;
  }
  const std::optional<Operand> value = constant(argument);
  arguments.push_back(value.value_or(number(0)));
  return value.has_value();
}

// What an argument names, or the address of what, when that is a variable of the script or function itself.
std::optional<NameKind> CodeMaker::kindOfLocal(const Expression& argument) const {
  const Expression& name = argument.kind == Expression::kAddress ? argument.parts[0] : argument;
  const Local* const local = name.kind == Expression::kName ? findLocal(name.text) : nullptr;
  if (!local) return std::nullopt;
  return local->isArray ? NameKind::kArray : local->kind;
}

// The signs of the values that a format takes: "ds" for "%d of %s".
std::string signsIn(std::string_view format) {
  std::string signs;
  for (size_t at = 0; (at = format.find('%', at)) != format.npos; ++at) {
    at = std::min(format.find_first_not_of("-#0123456789.lh", at + 1), format.size() - 1);
    if (std::string_view("diuxXpcCsS").find(format[at]) != std::string_view::npos) signs += format[at];
  }
  return signs;
}

void CodeMaker::checkFormat(const std::string& signs, const Expression* values) const {
  const SharedNames& shared = names_.shared;
  for (size_t i = 0; i < signs.size(); ++i) {
    const Expression& value = constantValue(values[i], shared);
    const bool isName = value.kind == Expression::kName;
    const NameKind kind = isName ? kindOfLocal(value).value_or(kindOf(value.text, shared)) : NameKind::kOther;
    const bool isText = value.kind == Expression::kText || kind == NameKind::kText || kind == NameKind::kQuoted;
    const bool isNumber = kind == NameKind::kNumber || (!isName && constantNumber(value, shared).value_or(0) != 0);
    if (signs[i] == 's' ? !isNumber : !isText) continue;
    const std::string is = "'" + value.text + (isText ? "' is a text" : "' is a number");
    values[i].place.fail(is + ", which " + (isText ? "%s" : "%d") + " shows, and not %" + signs[i]);
  }
}

// "(10, 20, 255) (30, 40, 255)"
bool isPoints(std::string_view text) {
  for (size_t at = 0; (at = text.find('(', at)) != text.npos; ++at) {
    const std::string_view point = text.substr(at, text.find(')', at) - at);
    size_t numbers = 0;
    for (size_t i = 1; i < point.size(); ++i)
      numbers +=
          std::isdigit(static_cast<unsigned char>(point[i])) && !std::isalnum(point[i - 1]) && point[i - 1] != '.';
    if (numbers != 3) return false;
  }
  return text.find('(') != text.npos;
}

// What a script gives, as the command takes it. Behind a command's own words stand those of the effect that it names.
std::vector<Expression> CodeMaker::fitArguments(const Expression& call, const CommandUse& use) const {
  const SharedNames& shared = names_.shared;
  const size_t own = use.words.size();
  const Expression* const first = own < call.parts.size() ? &constantValue(call.parts[own], shared) : nullptr;
  const CommandUse* effect = nullptr;
  std::vector<Expression> arguments;
  size_t words = 0;
  const auto add = [&](const Expression& argument) {
    words += argument.kind == Expression::kDouble ? 2 : 1;
    arguments.push_back(argument);
  };
  for (const Expression& each : call.parts) {
    if (words >= own) {
      if (effect && words - own < effect->words.size()) names_.mention(effect->words[words - own].name, each);
      add(effect ? effect->fit(words - own, each, shared, kindOfLocal(each)) : each);
      continue;
    }
    const std::string& word = use.words[words].name;
    add(use.fit(words, each, shared, kindOfLocal(each)));
    names_.mention(word, arguments.back());
    const Expression& value = constantValue(arguments.back(), shared);
    if (value.kind == Expression::kText && !effect) effect = effectUse(word, value.text, first);
    const bool arePoints = word == "points" || word == "sizes" || word == "turns";
    if (arePoints && value.kind == Expression::kText && !isPoints(value.text))
      each.place.fail("each of the " + word +
                      " has three numbers, as in (10, 20, 255), of which the last is an opacity");
    if (value.kind != Expression::kText || word != "format") continue;
    const std::string signs = signsIn(value.text);
    if (own + signs.size() > call.parts.size())
      each.place.fail("this format takes " + std::to_string(signs.size()) + " values behind it: the command is " +
                      use.text);
    checkFormat(signs, call.parts.data() + own);
  }
  while (!use.takes(words) && words < own && !use.words[words].usual.empty()) add(use.usual(words, call.place));
  if (!use.takes(words)) {
    const bool amongOptional = words > use.counts.front() && words < use.counts.back();
    call.place.fail("the command is " + use.text +
                    (amongOptional ? "; what [ ] holds is given whole or not at all" : ""));
  }
  if (effect && words > own + effect->words.size()) call.place.fail("what it begins is " + effect->text);
  // Effects know nothing absent: they get what is usual.
  constexpr size_t kMostOfEffects = 20;
  while (effect && words < own + effect->words.size()) add(effect->usual(words - own, call.place));
  while (use.ofEffect && words < own + kMostOfEffects) add({Expression::kNumber, call.place});
  return arguments;
}

void CodeMaker::callCommand(const Expression& call, int command, Operand target) {
  const CommandUse& use = *commandUse(commandName(command));
  std::vector<Operand> arguments;
  const uint32_t label = dataWords({});
  const size_t block = data_.size() - 1;
  const bool waits = std::any_of(call.parts.begin(), call.parts.end(), [&](const auto& e) { return callsFunction(e); });
  std::vector<uint32_t> waiting;
  for (const Expression& each : fitArguments(call, use)) {
    const uint32_t at = static_cast<uint32_t>(arguments.size()) * 4;
    if (addConstant(arguments, each)) continue;
    if (waits) {
      emit(kPush, {operand(each)});
      pushed_ += 4;
      waiting.push_back(at);
    } else {
      compute(each, address(label, at));
    }
  }
  for (; !waiting.empty(); waiting.pop_back()) {
    emit(kPop, {address(label, waiting.back())});
    pushed_ -= 4;
  }
  const Operand begin = arguments.empty() ? number(0) : address(label);
  // Commands read on: what the script leaves out at the end is absent, not the words of another command.
  arguments.resize(std::max(arguments.size(), use.counts.back()) + 2, number(kLeftOut));
  data_[block].second = std::move(arguments);
  emit(kCommand, {{Operand::kCommand, static_cast<uint32_t>(command)}, begin, target});
}

void CodeMaker::failUnknown(const Expression& name, const char* what, const std::string& hint) const {
  Guess guess(name.text);
  const auto offer = [&](const auto& names) {
    for (const auto& each : names) guess.offer(each.first);
  };
  if (name.kind == Expression::kCall) {
    for (int i = 0; i < kCommandCount; ++i) guess.offer(commandName(i));
    offer(functions_), offer(names_.library);
  } else {
    for (const VariableSource& each : names_.shared.variables) guess.offer(each.name);
    offer(names_.shared.constants), offer(locals_), offer(frame_);
  }
  const std::string meant = guess.text(), word = inCapitals(name.text);
  if (word == "TRUE" || word == "FALSE" || word == "NULL")
    name.place.fail("there is no '" + name.text + "': write " + (word == "TRUE" ? "1" : "0"));
  if (name.kind == Expression::kCall && sceneUse(name.text))
    name.place.fail("'" + name.text + "' is a command of scenes: scripts have others (gamekit help commands)");
  constexpr std::string_view kWideDigits = "０１２３４５６７８９";
  if (kWideDigits.find(name.text.substr(0, 3)) != kWideDigits.npos)
    name.place.fail("'" + name.text + "' has wide digits: write narrow ones, as in 500");
  if (name.kind == Expression::kName && findCommand(name.text) >= 0)
    name.place.fail("'" + name.text + "' is a command, which has brackets: " + commandUse(name.text)->text);
  name.place.fail(std::string("there is no ") + what + " '" + name.text + "'" + (meant.empty() ? hint : meant));
}

void CodeMaker::callFunction(const Expression& call, Operand target) {
  const auto own = functions_.find(call.text);
  const auto shared = names_.library.find(call.text);
  if (own == functions_.end() && shared == names_.library.end()) {
    if (const std::string name = inCapitals(call.text); name == "WAIT" || name == "SLEEP")
      call.place.fail("scripts wait with 'while GetTime() < until { yield }'");
    failUnknown(call, "command or function");
  }
  const size_t parameters = own != functions_.end() ? own->second.source->parameters.size() : shared->second.parameters;
  if (parameters != call.parts.size())
    call.place.fail("'" + call.text + "' takes " + std::to_string(parameters) + " arguments");
  for (const Expression& each : call.parts) {
    emit(kPush, {operand(each)});
    pushed_ += 4;
  }
  emit(kCallCode,
       {own != functions_.end() ? address(own->second.label) : Operand{Operand::kLibrary, shared->second.offset}});
  const auto bytes = static_cast<uint32_t>(parameters) * 4;
  if (bytes) emit(kDrop, {number(bytes)});
  pushed_ -= bytes;
  emit(kGetResult, {target});
}

// The machine only jumps when a value is 0, so a condition is turned around where that saves an operation.
void CodeMaker::jumpIf(const Expression& condition, uint32_t label, bool when) {
  if (const std::optional<uint32_t> value = constantNumber(condition, names_.shared)) {
    if ((*value != 0) == when) emit(kJump, {address(label)});
    return;
  }
  learnFrom(condition);
  if (condition.kind == Expression::kUnary && condition.text == "not") return jumpIf(condition.parts[0], label, !when);
  const bool isOr = condition.text == "or";
  if (condition.kind == Expression::kBinary && (isOr || condition.text == "and")) {
    if (when == isOr) {
      jumpIf(condition.parts[0], label, when);
      return jumpIf(condition.parts[1], label, when);
    }
    const uint32_t decided = newLabel();
    jumpIf(condition.parts[0], decided, isOr);
    jumpIf(condition.parts[1], label, when);
    return place(decided);
  }
  if (!when) return emit(kJumpIfZero, {operand(condition), address(label)});
  const BinaryOperation* comparison = condition.kind == Expression::kBinary ? findBinary(condition.text) : nullptr;
  Expression opposite = condition;
  if (comparison && comparison->opposite) {
    opposite.text = comparison->opposite;
  } else {
    opposite = Expression{Expression::kUnary, condition.place, "not"};
    opposite.parts.push_back(condition);
  }
  emit(kJumpIfZero, {operand(opposite), address(label)});
}

void CodeMaker::statements(const std::vector<Statement>& list) {
  for (const Statement& each : list) {
    comesFrom(each.place);
    statement(each);
  }
}

void CodeMaker::comesFrom(const SourcePlace& place) {
  if (!places_.empty() && places_.back().second.line == place.line && places_.back().second.file == place.file) return;
  places_.emplace_back(static_cast<uint32_t>(words_.size()) * 4, place);
}

void CodeMaker::statement(const Statement& statement) {
  const auto label = [&](const std::string& name) {
    const auto [found, isNew] = gotos_.try_emplace(name, 0);
    if (isNew) found->second = newLabel();
    return found->second;
  };
  const auto control = [&](int command) {
    Expression call{Expression::kCall, statement.place};
    call.parts = statement.expressions;
    callCommand(call, command, address(nowhere_));
  };
  switch (statement.kind) {
    case Statement::kAssign:
      return assign(statement.expressions[0], statement.expressions[1]);
    case Statement::kEvaluate:
      return compute(statement.expressions[0], address(nowhere_));
    case Statement::kIf: {
      const uint32_t otherwise = newLabel();
      jumpIf(statement.expressions[0], otherwise, false);
      statements(statement.body);
      if (statement.otherwise.empty()) return place(otherwise);
      const uint32_t end = newLabel();
      emit(kJump, {address(end)});
      place(otherwise);
      statements(statement.otherwise);
      return place(end);
    }
    case Statement::kWhile: {
      const uint32_t again = newLabel();
      loops_.push_back({newLabel(), newLabel()});
      const Loop loop = loops_.back();
      emit(kJump, {address(loop.next)});
      place(again);
      statements(statement.body);
      place(loop.next);
      comesFrom(statement.place);
      jumpIf(statement.expressions[0], again, true);
      place(loop.end);
      return loops_.pop_back();
    }
    case Statement::kBreak:
    case Statement::kContinue:
      if (loops_.empty()) statement.place.fail("there is no loop around this");
      return emit(kJump, {address(statement.kind == Statement::kBreak ? loops_.back().end : loops_.back().next)});
    case Statement::kReturn:
      if (!inside_) return emit(kReturn);
      if (statement.expressions.empty()) {
        leaveFrame();
        return emit(kReturn);
      } else {
        const Operand value = operand(statement.expressions[0]);
        leaveFrame();
        return emit(kReturnValue, {value});
      }
    case Statement::kLabel:
      if (labels_[label(statement.name)] >= 0) statement.place.fail("there is a second label '" + statement.name + "'");
      return place(label(statement.name));
    case Statement::kGoto:
      gotoPlaces_.emplace_back(statement.name, statement.place);
      return emit(kJump, {address(label(statement.name))});
    case Statement::kLocal:
      return declareLocal(statement);
    case Statement::kYield:
      return emit(kYield);
    // The machine serves these when the code yields or ends.
    case Statement::kCall:
      control(0);
      return emit(kYield);
    case Statement::kJump:
      if (inside_) statement.place.fail("a function cannot jump to another script");
      control(1);
      return emit(kReturn);
    case Statement::kEnd:
      control(2);
      return emit(kYield);
  }
}

void CodeMaker::assign(const Expression& target, const Expression& value) {
  if (target.kind == Expression::kIndex) {
    Expression place{Expression::kAddress, target.place};
    place.parts.push_back(target);
    const auto [to, what] = operands(place, value);
    return emit(kSet, {what, to});
  }
  holds(target, numbersOf(value));
  // x = x + 1 has an operation of its own.
  const bool steps = value.kind == Expression::kBinary && (value.text == "+" || value.text == "-") &&
                     value.parts[0].kind == Expression::kName && value.parts[0].text == target.text &&
                     constantNumber(value.parts[1], names_.shared) == 1u;
  const bool up = value.text == "+";
  const Local* local = findLocal(target.text);
  if (local && local->isArray) target.place.fail("'" + target.text + "' is an array");
  if (local && local->onStack) {
    if (steps) return emit(up ? kIncrementSlot : kDecrementSlot, {number(stackSlot(*local))});
    return emit(kSetSlot, {operand(value), number(stackSlot(*local))});
  }
  if (const int variable = names_.variableIndex(target.text); !local && variable >= 0) {
    const VariableSource& source = names_.shared.variables[variable];
    if (source.textSize) target.place.fail("copy texts with CopyText(" + target.text + ", ...)");
    if (source.isArray) target.place.fail("'" + target.text + "' is an array");
    names_.noteSavedText(source, value);
  }
  Expression place{Expression::kAddress, target.place};
  place.parts.push_back(target);
  const std::optional<Operand> to = constant(place);
  if (!to && names_.shared.constants.contains(target.text))
    target.place.fail("'" + target.text + "' is a constant, which keeps its value");
  if (!to) failUnknown(target, "variable", "; 'local " + target.text + " = 0' makes one");
  if (steps) return emit(up ? kIncrement : kDecrement, {*to});
  compute(value, *to);
}

// A script keeps its own variables beside its code, a function keeps them on the stack.
void CodeMaker::declareLocal(const Statement& statement) {
  auto& locals = inside_ ? frame_ : locals_;
  const std::string& name = statement.name;
  const bool isArray = statement.isArray;
  const std::span<const Expression> values = std::span(statement.expressions).subspan(1);
  if (!isArray && values[0].kind == Expression::kIndex && values[0].parts[0].text == "text" && !findLocal("text") &&
      names_.variableIndex("text") < 0)
    statement.place.fail("room for a text is an array here: 'local " + name + "[10]' takes 39 bytes");
  const std::optional<uint32_t> words = constantNumber(statement.expressions[0], names_.shared);
  if (!words || *words == 0 || *words > 0x100000) statement.place.fail("the size of an array is a number");
  if (values.size() > *words) statement.place.fail("there are more values than words");
  if (locals.contains(name)) statement.place.fail("'" + name + "' is there already");
  const bool isQuoted = !values.empty() && constantValue(values[0], names_.shared).kind == Expression::kText;
  if (isArray && isQuoted && values.size() == 1 && *words > 1)
    statement.place.fail("a text gets into its room with CopyText(" + name + ", \"...\")");
  const NameKind kind = isQuoted ? NameKind::kQuoted : NameKind::kWord;
  if (inside_) {
    if (isArray) {
      for (const uint32_t word : {kArrayMark, *words * 4}) {
        emit(kSetSlot, {number(word), number(stackSlot({.position = nextLocal_}))});
        nextLocal_ += 4;
      }
    }
    frame_[name] = {true, nextLocal_, isArray, *words, kind};
    nextLocal_ += *words * 4;
  } else {
    if (isArray) dataWords({number(kArrayMark), number(*words * 4)});
    std::vector<Operand> first(*words);
    for (size_t i = 0; i < values.size(); ++i) first[i] = constant(values[i]).value_or(number(0));
    locals_[name] = {false, dataWords(std::move(first)), isArray, *words, kind};
  }
  const SourcePlace& place = statement.place;
  const Expression variable{Expression::kName, place, name};
  if (!isArray) return assign(variable, values[0]);
  const auto number = [&](size_t value) {
    return Expression{Expression::kNumber, place, {}, static_cast<uint32_t>(value)};
  };
  const auto element = [&](size_t i) { return Expression{Expression::kIndex, place, {}, 0, 0, {variable, number(i)}}; };
  for (size_t i = 0; i < values.size(); ++i) assign(element(i), values[i]);
  if (values.empty() || values.size() == *words) return;
  const Expression rest{Expression::kAddress, place, {}, 0, 0, {element(values.size())}};
  const Expression fill{Expression::kCall, place, "FillWords", 0, 0, {rest, number(0), number(*words - values.size())}};
  compute(fill, address(nowhere_));
}

void CodeMaker::leaveFrame() {
  if (frameBytes_) emit(kDrop, {number(frameBytes_)});
}

void CodeMaker::checkGotos() {
  for (const auto& [name, place] : gotoPlaces_)
    if (labels_[gotos_.at(name)] < 0) place.fail("there is no label '" + name + "' here");
  gotoPlaces_.clear();
  gotos_.clear();
}

// Its frame: the arguments, the address to return to, its own variables.
void CodeMaker::function(const Function& function) {
  inside_ = function.source;
  frameBytes_ = localWords(inside_->body, names_.shared) * 4;
  nextLocal_ = 0;
  frame_.clear();
  const auto count = static_cast<uint32_t>(inside_->parameters.size());
  for (uint32_t i = 0; i < count; ++i)
    frame_[inside_->parameters[i]] = {.onStack = true, .position = 0 - 4 * (count - i + 1), .kind = NameKind::kOther};
  place(function.label);
  if (frameBytes_) emit(kReserve, {number(frameBytes_)});
  statements(inside_->body);
  leaveFrame();
  emit(kReturn);
  checkGotos();
  inside_ = nullptr;
  for (const auto& [name, local] : frame_) names_.noteMixed(name, local.held);
  frame_.clear();
}

void CodeMaker::addFunctions(const std::vector<FunctionSource>& sources) {
  for (const FunctionSource& each : sources) {
    const Expression call{Expression::kCall, each.place, each.name};
    if (findCommand(each.name) >= 0 || isTextRecord(call)) each.place.fail("'" + each.name + "' is a command");
    if (!functions_.try_emplace(each.name, Function{&each, newLabel()}).second)
      each.place.fail("there is a second function '" + each.name + "'");
  }
}

void CodeMaker::addScript(const ScriptSource& source) {
  addFunctions(source.functions);
  statements(source.body);
  emit(kReturn);
  checkGotos();
  for (const auto& [name, each] : functions_) function(each);
  for (const auto& [name, local] : locals_) names_.noteMixed(name, local.held);
}

std::map<std::string, LibraryFunction> CodeMaker::addLibrary(const ScriptSource& source) {
  addFunctions(source.functions);
  for (const Statement& each : source.body)
    if (each.kind != Statement::kLocal)
      each.place.fail("the function library holds functions and their variables only");
  statements(source.body);  // gives the variables their first values; nobody runs this
  std::map<std::string, LibraryFunction> offsets;
  for (const auto& [name, each] : functions_) {
    function(each);
    offsets[name] = {static_cast<uint32_t>(labels_[each.label]), each.source->parameters.size()};
  }
  for (const auto& [name, local] : locals_) names_.noteMixed(name, local.held);
  return offsets;
}

void CodeMaker::addExpression(const Expression& expression) {
  compute(expression, {Operand::kEngineVariable, 0});
  emit(kReturn);
}

// The operations, then words of data, then texts, then messages and choices.
ScriptCode CodeMaker::finish() {
  ScriptCode result;
  result.operationBytes = static_cast<uint32_t>(words_.size()) * 4;
  for (auto& [label, words] : data_) {
    place(label);
    words_.insert(words_.end(), words.begin(), words.end());
  }
  ByteWriter texts;
  const auto textsBegin = static_cast<uint32_t>(words_.size()) * 4;
  const auto end = [&] { return textsBegin + static_cast<uint32_t>(texts.position()); };
  for (const auto& [text, label] : texts_) {
    labels_[label] = end();
    texts.zeroText(text);
  }
  const auto link = [&](uint32_t at, const Operand& operand) {
    const uint32_t value = operand.link == Operand::kLocal
                               ? static_cast<uint32_t>(labels_[operand.value]) + operand.offset
                               : operand.value;
    result.links[operand.link].emplace_back(at, value);
  };
  for (const Record& record : records_) {
    labels_[record.label] = end();
    for (const auto& [at, operand] : record.addresses) link(end() + at, operand);
    texts.bytes(record.bytes);
  }
  ByteWriter code;
  for (const Operand& word : words_) {
    if (word.link != Operand::kNumber) link(static_cast<uint32_t>(code.position()), word);
    code.u32(word.link == Operand::kNumber ? word.value : 0);
  }
  code.bytes(texts.data());
  result.code = code.take();
  ByteWriter lines;
  std::string file;
  for (const auto& [offset, place] : places_) {
    lines.u32(offset);
    lines.u32(static_cast<uint32_t>(place.line));
    lines.zeroText(place.file == file ? "" : fromUtf8(place.file));
    file = place.file;
  }
  result.lines = lines.take();
  return result;
}

}  // namespace vn::gamekit
