#include "gamekit/script_syntax.h"

#include <algorithm>
#include <bit>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <utility>

#include "gamekit/guess.h"
#include "gamekit/script.h"
#include "gamekit/script_code.h"
#include "platform/encoding.h"

namespace vn::gamekit {

std::string SourcePlace::text() const { return file + ":" + std::to_string(line); }
void SourcePlace::fail(const std::string& message) const { throw ScriptSourceError(text(), message); }

namespace {

size_t characterEnd(std::string_view utf8, size_t at) {
  do ++at;
  while (at < utf8.size() && (utf8[at] & 0xC0) == 0x80);
  return at;
}

// Signs that Japanese keyboards write in place of those of the language. Each has three bytes.
constexpr std::string_view kWideSigns = "（）［］｛｝，：＝＋－＊／％＜＞＆｜～＂“”、",
                           kNarrowSigns = "()[]{},:=+-*/%<>&|~\"\"\",";
constexpr std::string_view kWideBlank = "　";

struct Token {
  enum Kind { kEnd, kNewLine, kNumber, kDouble, kText, kName, kSign };
  Kind kind;
  SourcePlace place;
  std::string text;
  uint32_t number = 0;
  double real = 0;
};

// What authors know from elsewhere.
constexpr std::pair<std::string_view, std::string_view> kOtherLanguages[] = {
    {"&&", "write 'and'"},
    {"||", "write 'or'"},
    {"!", "write 'not'"},
    {"++", "write += 1"},
    {"--\n", "write -= 1"},
    {"/=", "write x = x / 2"},
    {"<>", "write !="},
    {".", "a text stands in quotes"},
    {";", "a statement ends with its line"},
    {"'", "texts stand in double quotes"},
    {"#", "a color is 0xFF8080, and // begins a comment"},
    {"/*", "// begins a comment, which ends with its line"}};

constexpr char kOpenText[] = "a text has no end: the \" behind it is missing";

// A line ends a statement, except inside brackets and behind a sign that cannot be the last of a statement.
std::vector<Token> readTokens(SourcePlace place, const std::string& text, Mistakes* odd = nullptr) {
  std::vector<Token> tokens;
  int brackets = 0;
  const auto isWideBlank = [&](size_t i) { return text.compare(i, kWideBlank.size(), kWideBlank) == 0; };
  const auto wideSign = [&](size_t i) {
    const bool begins = (text[i] & 0xC0) == 0xC0;
    return begins ? kWideSigns.find(std::string_view(text).substr(i, 3)) : std::string_view::npos;
  };
  const auto isNameByte = [&](size_t i) {
    const auto c = static_cast<unsigned char>(text[i]);
    return std::isalnum(c) || c == '_' || (c >= 0x80 && !isWideBlank(i) && wideSign(i) == std::string_view::npos);
  };
  for (size_t at = 0; at < text.size();) {
    const char c = text[at];
    if (c == '\n') {
      const bool open = !tokens.empty() && tokens.back().kind == Token::kSign &&
                        std::string_view("{}):]").find(tokens.back().text[0]) == std::string_view::npos;
      if (brackets == 0 && !open) tokens.push_back({Token::kNewLine, place, "end of line"});
      ++place.line;
      ++at;
    } else if (std::isspace(static_cast<unsigned char>(c))) {
      ++at;
    } else if (isWideBlank(at)) {
      at += kWideBlank.size();
    } else if (text.compare(at, 2, "//") == 0) {
      at = std::min(text.find('\n', at), text.size());
    } else if (c == '"') {
      Token token{Token::kText, place};
      const size_t begin = at;
      for (++at; at < text.size() && text[at] != '"'; ++at) {
        if (text[at] == '\n') place.fail(kOpenText);
        if (text[at] != '\\') {
          token.text += text[at];
          continue;
        }
        const size_t escape = std::string_view("nrt\\\"").find(++at < text.size() ? text[at] : 0);
        if (escape == std::string_view::npos)
          place.fail("'\\" + text.substr(at, 1) +
                     "' means nothing in a text; write / or \\\\ between a folder and a file");
        token.text += "\n\r\t\\\""[escape];
      }
      if (at == text.size()) place.fail(kOpenText);
      if (tokens.empty() || tokens.back().text != "include") checkCharacters(place, text, begin, at, odd);
      ++at;
      tokens.push_back(token);
    } else if (std::isdigit(static_cast<unsigned char>(c))) {
      const size_t begin = at;
      while (at < text.size() && (isNameByte(at) || text[at] == '.')) ++at;
      const std::string digits = text.substr(begin, at - begin);
      const bool hex = digits.starts_with("0x");
      char* end = nullptr;
      Token token{Token::kNumber, place, digits};
      if (!hex && digits.find('.') != std::string::npos) {
        token.real = std::strtod(digits.c_str(), &end);
        if (*end == 'd' && !end[1]) {
          token.kind = Token::kDouble;
          ++end;
        }
        token.number = std::bit_cast<uint32_t>(static_cast<float>(token.real));
      } else {
        const uint64_t value = std::strtoull(digits.c_str(), &end, hex ? 16 : 10);
        if (value > 0xFFFFFFFF) place.fail(digits + " is too large: the largest number is 4294967295");
        token.number = static_cast<uint32_t>(value);
      }
      if (*end) place.fail("'" + digits + "' is no number");
      tokens.push_back(token);
    } else if (const size_t wide = wideSign(at); wide != std::string_view::npos) {
      place.fail("'" + text.substr(at, 3) + "' is a wide sign: write '" + kNarrowSigns[wide / 3] + "'");
    } else if (isNameByte(at)) {
      const size_t begin = at;
      while (at < text.size() && isNameByte(at)) ++at;
      tokens.push_back({Token::kName, place, text.substr(begin, at - begin)});
    } else {
      static const char* const kSigns[] = {"<<", ">>", "==", "!=", "<=", ">=", "+=", "-=", "*="};
      std::string sign(1, c);
      for (const char* two : kSigns)
        if (text.compare(at, 2, two) == 0) sign = two;
      for (const auto& [other, own] : kOtherLanguages)
        if (text.compare(at, other.size(), other) == 0 && sign != "!=")
          place.fail("'" + std::string(other) + "' means nothing here: " + std::string(own));
      if (sign.size() == 1 && std::string_view("+-*/%&|^~<>=()[]{},:").find(c) == std::string_view::npos)
        place.fail("'" + sign + "' means nothing here");
      if (sign == "(" || sign == "[") ++brackets;
      if (sign == ")" || sign == "]") --brackets;
      tokens.push_back({Token::kSign, place, sign});
      at += sign.size();
    }
  }
  tokens.push_back({Token::kNewLine, place, "end of line"});
  tokens.push_back({Token::kEnd, place, "end of file"});
  return tokens;
}

class Parser {
 public:
  Parser(std::vector<Token> tokens, SharedNames* names, const IncludeReader* readInclude, Mistakes* odd = nullptr,
         int depth = 0)
      : tokens_(std::move(tokens)), names_(names), readInclude_(readInclude), odd_(odd), depth_(depth) {}

  void script(ScriptSource& source) {
    while (skipLines().kind != Token::kEnd) {
      if (at("}")) now().place.fail("this '}' has no '{'");
      if (accept("function")) {
        source.functions.push_back(function());
      } else if (accept("flags")) {
        source.flagsA = flagCount();
        expect(",");
        source.flagsB = flagCount();
        source.hasFlags = true;
        endLine();
      } else if (accept("include")) {
        const Token name = take(Token::kText, "the name of a source");
        endLine();
        if (!readInclude_ || !*readInclude_) name.place.fail("nothing can be included here");
        if (depth_ == 50) name.place.fail("sources include each other without end");
        std::string text;
        try {
          text = (*readInclude_)(name.text);
        } catch (const std::runtime_error& error) {
          name.place.fail(error.what());
        }
        Parser(readTokens({name.text, 1}, text, odd_), names_, readInclude_, odd_, depth_ + 1).script(source);
      } else if (!sharedDeclaration()) {
        source.body.push_back(statement());
      }
    }
  }

  Expression wholeExpression() {
    Expression result = expression();
    if (at("=")) now().place.fail(kOneEqualsSign);
    if (skipLines().kind != Token::kEnd) now().place.fail("'" + now().text + "' stands behind the expression");
    return result;
  }

 private:
  static constexpr char kOneEqualsSign[] = "'=' gives a variable a value; '==' compares";

  const Token& now() const { return tokens_[at_]; }
  bool at(std::string_view text) const {
    return (now().kind == Token::kName || now().kind == Token::kSign) && now().text == text;
  }
  bool accept(std::string_view text) {
    if (!at(text)) return false;
    ++at_;
    return true;
  }
  void expect(const std::string& text) {
    if (accept(text)) return;
    const bool areWords = text == "," && now().kind == Token::kName && tokens_[at_ - 1].kind == Token::kName;
    now().place.fail("'" + text + "' is expected before '" + now().text + "'" +
                     (areWords ? "; a text stands in quotes" : ""));
  }
  // What a line does not end with is missing in it, not in the next one.
  void expectBehind(const Token& open, const std::string& sign) {
    if (!at(sign) && now().place.line != tokens_[at_ - 1].place.line)
      open.place.fail("this '" + open.text + "' has no '" + (open.text == "(" ? ")" : "]") + "'");
    expect(sign);
  }
  Token take(Token::Kind kind, const std::string& what) {
    if (now().kind != kind) now().place.fail(what + " is expected before '" + now().text + "'");
    return tokens_[at_++];
  }
  uint32_t number() { return take(Token::kNumber, "a number").number; }
  uint32_t flagCount() {
    const SourcePlace place = now().place;
    const uint32_t count = number();
    if (count > 0xFFFF) place.fail("a script has at most 65535 flags in a set");
    return count;
  }
  const Token& skipLines() {
    while (now().kind == Token::kNewLine) ++at_;
    return now();
  }
  void endLine() {
    if (!at("}")) take(Token::kNewLine, "the end of the line");
  }

  bool sharedDeclaration() {
    const SourcePlace place = now().place;
    if (accept("const")) {
      const std::string name = take(Token::kName, "a name").text;
      expect("=");
      Expression value = expression();
      endLine();
      if (leadsTo(value, name)) place.fail("'" + name + "' would stand for itself");
      const auto [found, isNew] = names_->constants.try_emplace(name, value);
      if (!isNew) checkTwin(name, value.place, found->second.place);
      return true;
    }
    if (accept("speaker")) {
      SpeakerSource speaker{take(Token::kText, "a name").text, {}, {}};
      if (accept(",")) speaker.altName = take(Token::kText, "a name").text;
      while (accept(",")) speaker.prefixes.push_back(take(Token::kText, "the beginning of a file name").text);
      endLine();
      names_->speakers.push_back(std::move(speaker));
      return true;
    }
    static const char* const kScopes[] = {"shared", "save", "system"};
    for (uint8_t scope = 0; scope < 3; ++scope)
      if (accept(kScopes[scope])) {
        variable(place, scope);
        return true;
      }
    return false;
  }

  // Through the constants that are known so far.
  bool leadsTo(const Expression& value, const std::string& name) const {
    const auto leads = [&](const Expression& part) { return leadsTo(part, name); };
    if (value.kind != Expression::kName) return std::ranges::any_of(value.parts, leads);
    const auto found = names_->constants.find(value.text);
    return value.text == name || (found != names_->constants.end() && leads(found->second));
  }

  void variable(const SourcePlace& place, uint8_t scope) {
    VariableSource variable{place, take(Token::kName, "a name").text, scope};
    if (accept("[")) {
      variable.isArray = true;
      variable.words = number();
      expect("]");
    }
    if (accept("=")) {
      if (accept("text")) {
        expect("[");
        variable.textSize = number();
        expect("]");
        if (now().kind == Token::kText) variable.values.push_back(expression());
      } else {
        do variable.values.push_back(expression());
        while (accept(","));
      }
    }
    endLine();
    for (const VariableSource& other : names_->variables)
      if (other.name == variable.name) return checkTwin(variable.name, place, other.place);
    names_->variables.push_back(std::move(variable));
  }

  // All scripts share these names. Sources that include the same file say the same thing twice.
  static void checkTwin(const std::string& name, const SourcePlace& place, const SourcePlace& other) {
    if (other.file != place.file || other.line != place.line)
      place.fail("'" + name + "' is there already: " + other.file + ":" + std::to_string(other.line));
  }

  FunctionSource function() {
    FunctionSource function;
    function.place = now().place;
    function.name = take(Token::kName, "a name").text;
    expect("(");
    while (!accept(")")) {
      function.parameters.push_back(take(Token::kName, "a name").text);
      if (!at(")")) expect(",");
    }
    function.body = block();
    endLine();
    return function;
  }

  std::vector<Statement> block() {
    std::vector<Statement> statements;
    const SourcePlace begin = now().place;
    if (at("=")) begin.fail(kOneEqualsSign);
    expect("{");
    while (skipLines().kind != Token::kEnd && !at("}")) {
      if (at("function") && tokens_[at_ + 1].kind == Token::kName)
        begin.fail("this '{' has no '}' before the function in line " + std::to_string(now().place.line) +
                   ": those stand in no block");
      statements.push_back(statement());
    }
    if (!accept("}")) begin.fail("this '{' has no '}'");
    return statements;
  }

  Statement statement() {
    const Token first = now();
    Statement result{Statement::kEvaluate, first.place};
    const auto plain = [&](Statement::Kind kind) {
      if (at("(")) first.place.fail("'" + first.text + "' is no command, and has no brackets");
      result.kind = kind;
      endLine();
      return result;
    };
    if (accept("if")) {
      result.kind = Statement::kIf;
      result.expressions.push_back(expression());
      result.body = block();
      if (accept("else")) {
        if (at("if")) {  // which ends the line itself
          result.otherwise.push_back(statement());
          return result;
        }
        result.otherwise = block();
      } else if (at("elseif") || at("elif")) {
        now().place.fail("'" + now().text + "' means nothing here: write 'else if'");
      }
      endLine();
      return result;
    }
    if (accept("while")) {
      result.expressions.push_back(expression());
      result.body = block();
      return plain(Statement::kWhile);
    }
    if (accept("break")) return plain(Statement::kBreak);
    if (accept("continue")) return plain(Statement::kContinue);
    if (accept("yield")) return plain(Statement::kYield);
    if (accept("end")) return plain(Statement::kEnd);
    if (accept("return")) {
      if (now().kind != Token::kNewLine && !at("}")) result.expressions.push_back(expression());
      return plain(Statement::kReturn);
    }
    if (accept("goto")) {
      result.name = take(Token::kName, "a label").text;
      return plain(Statement::kGoto);
    }
    if (accept("call") || accept("jump")) {
      result.expressions.push_back(expression());
      return plain(first.text == "call" ? Statement::kCall : Statement::kJump);
    }
    if (accept("local")) {
      result.name = take(Token::kName, "a name").text;
      if (accept("[")) {
        result.expressions.push_back(expression());
        expect("]");
        result.isArray = true;
        if (accept("=")) {
          do result.expressions.push_back(expression());
          while (accept(","));
        }
        return plain(Statement::kLocal);
      }
      result.expressions = {Expression{Expression::kNumber, first.place, {}, 1}};
      result.expressions.push_back(accept("=") ? expression() : Expression{Expression::kNumber, first.place});
      if (now().kind == Token::kText)
        now().place.fail("room for a text is an array here: 'local " + result.name +
                         "[10]' takes 39 bytes, and CopyText(" + result.name + ", \"...\") fills it");
      return plain(Statement::kLocal);
    }
    if (first.kind == Token::kName && tokens_[at_ + 1].kind == Token::kSign && tokens_[at_ + 1].text == ":") {
      at_ += 2;
      result.kind = Statement::kLabel;
      result.name = first.text;
      return result;
    }

    for (const char* declaration : {"shared", "save", "system", "const"})
      if (first.text == declaration && tokens_[at_ + 1].kind == Token::kName)
        first.place.fail("'" + first.text + "' stands outside of functions and blocks");
    Expression target = expression();
    if (at("=") || at("+=") || at("-=") || at("*=")) {
      const std::string sign = tokens_[at_++].text;
      if (target.kind != Expression::kName && target.kind != Expression::kIndex)
        first.place.fail("only a variable can take a value");
      Expression value = expression();
      if (sign.size() == 2) {
        if (runsCode(target)) first.place.fail("what stands in these brackets would run twice");
        Expression sum{Expression::kBinary, first.place, sign.substr(0, 1)};
        sum.parts = {target, std::move(value)};
        checkTexts(sum, false);
        value = std::move(sum);
      }
      result.kind = Statement::kAssign;
      result.expressions = {std::move(target), std::move(value)};
    } else {
      if (target.kind == Expression::kName) failWord(target);
      if (target.kind != Expression::kCall) first.place.fail("this does nothing");
      result.expressions.push_back(std::move(target));
    }
    endLine();
    return result;
  }

  [[noreturn]] static void failWord(const Expression& word) {
    if (word.text == "else") word.place.fail("'else' stands in one line with the '}' before it");
    if (word.text == "for") word.place.fail("there is no 'for'; a loop begins with 'while', as in while i < 3 {");
    Guess guess(word.text);
    for (const char* each : {"if", "while", "break", "continue", "yield", "end", "return", "goto", "call", "jump",
                             "local", "function", "include", "const", "save", "system", "shared", "speaker"})
      guess.offer(each);
    const std::string meant = guess.text();
    word.place.fail("no statement begins with '" + word.text + "'" +
                    (meant.empty()
                         ? "; a command has its words in brackets, as in Random(6), and 'local x = 1' makes a variable"
                         : meant));
  }

  static bool runsCode(const Expression& expression) {
    return expression.kind == Expression::kCall ||
           std::any_of(expression.parts.begin(), expression.parts.end(), runsCode);
  }

  // Signs work on numbers, and that of a text is the place where it lies.
  static void checkTexts(const Expression& both, bool compares) {
    const auto isText = [](const Expression& part) { return part.kind == Expression::kText; };
    if (compares && std::ranges::any_of(both.parts, isText))
      both.place.fail("'" + both.text + "' compares numbers; CompareText(a, b) is 0 when two texts are the same");
    if (both.text == "+" && std::ranges::any_of(both.parts, isText))
      both.place.fail("'+' adds numbers; AppendText and FormatText put texts together");
  }

  // Operators that bind equally stand in one row, the weakest first.
  static constexpr size_t kComparisons = 2;
  Expression expression(size_t row = 0) {
    static const std::vector<std::vector<std::string>> kRows = {
        {"or"},       {"and"},    {"==", "!=", "<", "<=", ">", ">="},
        {"|"},        {"^"},      {"&"},
        {"<<", ">>"}, {"+", "-"}, {"*", "/", "%", "mod"}};
    if (row == kRows.size()) return unary();
    Expression left = expression(row + 1);
    for (;;) {
      const std::string* found = nullptr;
      for (const std::string& sign : kRows[row])
        if (at(sign)) found = &sign;
      if (!found) return left;
      Expression both{Expression::kBinary, now().place, *found};
      ++at_;
      both.parts = {std::move(left), expression(row + 1)};
      checkTexts(both, row == kComparisons);
      left = std::move(both);
    }
  }

  Expression unary() {
    const SourcePlace place = now().place;
    if (at("-") && tokens_[at_ + 1].text.find('.') != std::string::npos && tokens_[at_ + 1].kind != Token::kText) {
      ++at_;
      Expression result = operand();
      result.real = -result.real;
      result.number = std::bit_cast<uint32_t>(static_cast<float>(result.real));
      return result;
    }
    for (const char* sign : {"-", "~", "not", "&"})
      if (accept(sign)) {
        Expression result{*sign == '&' ? Expression::kAddress : Expression::kUnary, place, sign};
        result.parts.push_back(unary());
        return result;
      }
    return indexed(operand());
  }

  // What stands in front is an address, or a variable with one.
  Expression indexed(Expression base) {
    while (at("[")) {
      const Token open = tokens_[at_++];
      Expression result{Expression::kIndex, base.place};
      result.parts = {std::move(base), expression()};
      expectBehind(open, "]");
      base = std::move(result);
    }
    return base;
  }

  Expression operand() {
    const Token token = now();
    Expression result{Expression::kNumber, token.place, token.text, token.number, token.real};
    if (accept("(")) {
      result = expression();
      expectBehind(token, ")");
      return result;
    }
    ++at_;
    switch (token.kind) {
      case Token::kNumber:
        return result;
      case Token::kDouble:
        result.kind = Expression::kDouble;
        return result;
      case Token::kText:
        result.kind = Expression::kText;
        // A long text on several lines. In one line, a comma is missing.
        while (now().kind == Token::kText && now().place.line != tokens_[at_ - 1].place.line)
          result.text += tokens_[at_++].text;
        return result;
      case Token::kName:
        break;
      default:
        token.place.fail("a value is expected before '" + token.text + "'");
    }
    result.kind = Expression::kName;
    if (at("(")) {
      const Token open = tokens_[at_++];
      result.kind = Expression::kCall;
      while (!accept(")")) {
        result.parts.push_back(expression());
        if (!at(")")) expectBehind(open, ",");
      }
    }
    return result;
  }

  std::vector<Token> tokens_;
  size_t at_ = 0;
  SharedNames* names_;
  const IncludeReader* readInclude_;
  Mistakes* const odd_;  // gets the characters that games cannot show
  const int depth_;      // of sources that include each other
};

}  // namespace

bool hasFraction(const Expression& value) {
  return value.kind == Expression::kNumber && !value.text.starts_with("0x") && value.text.find('.') != value.text.npos;
}

std::string unknownCharacter(std::string_view utf8) {
  for (size_t at = 0, end; at < utf8.size(); at = end) {
    end = characterEnd(utf8, at);
    const std::string character(utf8.substr(at, end - at));
    std::string bytes;
    if (shownFromUtf8(character, bytes)) continue;
    uint32_t code = static_cast<unsigned char>(character[0]) & (0xFF >> (character.size() + 1));
    for (size_t i = 1; i < character.size(); ++i) code = code << 6 | (character[i] & 0x3F);
    char number[16];
    std::snprintf(number, sizeof(number), "U+%04X", code);
    return "'" + character + "' (" + number + ")";
  }
  return {};
}

std::string unknownInName(std::string_view utf8) {
  std::string bytes;
  const std::string unknown = unknownCharacter(utf8);
  return unknown.empty() && !fromUtf8Exactly(utf8, bytes) ? "'¥' (U+00A5)" : unknown;
}

static std::string cannotShow(const std::string& unknown, size_t column) {
  return "games cannot show the character " + unknown + " in column " + std::to_string(column);
}

void checkCharacters(const SourcePlace& place, std::string_view source, size_t begin, size_t end, Mistakes* all) {
  std::string bytes;
  if (shownFromUtf8(source.substr(begin, end - begin), bytes)) return;
  size_t column = 1;
  for (size_t at = source.substr(0, begin).rfind('\n') + 1, next; at < end; at = next, ++column) {
    next = characterEnd(source, at);
    const std::string unknown = at < begin ? "" : unknownCharacter(source.substr(at, next - at));
    if (unknown.empty()) continue;
    if (!all) throw CharacterError(place.text(), cannotShow(unknown, column));
    all->add(place.text(), cannotShow(unknown, column), unknown);
  }
}

void replaceUnknownCharacters(const std::string& file, std::string& text, Mistakes& mistakes) {
  std::istringstream lines(std::exchange(text, {}));
  SourcePlace place{file, 1};
  for (std::string line; std::getline(lines, line); ++place.line, text += '\n') {
    const bool isComment = line.compare(std::min(line.find_first_not_of(" \t"), line.size()), 2, "//") == 0;
    size_t column = 1;
    for (size_t at = 0, next; at < line.size(); at = next, ++column) {
      next = characterEnd(line, at);
      const std::string character = line.substr(at, next - at), unknown = unknownCharacter(character);
      text += unknown.empty() ? character : "？";
      if (!unknown.empty() && !isComment) mistakes.add(place.text(), cannotShow(unknown, column), unknown);
    }
  }
}

ScriptSource parseScript(const SourcePlace& begin, const std::string& text, SharedNames& names,
                         const IncludeReader& readInclude, Mistakes* odd) {
  ScriptSource source;
  Parser(readTokens(begin, text, odd), &names, &readInclude, odd).script(source);
  return source;
}

Expression parseExpression(const SourcePlace& begin, const std::string& text) {
  return Parser(readTokens(begin, text), nullptr, nullptr).wholeExpression();
}

}  // namespace vn::gamekit
