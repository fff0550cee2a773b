// What a script source says, before any code is made of it.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vn::gamekit {

class Mistakes;

struct SourcePlace {
  std::string file;
  int line = 0;
  std::string text() const;                                  // "main.script:12"
  [[noreturn]] void fail(const std::string& message) const;  // throws ScriptSourceError
};

struct Expression {
  enum Kind { kNumber, kDouble, kText, kName, kIndex, kCall, kAddress, kUnary, kBinary };
  Kind kind = kNumber;
  SourcePlace place;
  std::string text;  // a name, a text (UTF-8), or an operator
  uint32_t number = 0;
  double real = 0;
  std::vector<Expression> parts;  // operands, arguments, or an address and an index
};

bool hasFraction(const Expression& value);  // a plain number, whose bits are those of a single-precision one

struct Statement {
  enum Kind {
    kAssign,
    kEvaluate,
    kIf,
    kWhile,
    kBreak,
    kContinue,
    kReturn,
    kLabel,
    kGoto,
    kLocal,
    kYield,
    kCall,
    kJump,
    kEnd
  };
  Kind kind;
  SourcePlace place;
  std::string name;                        // of a label or local variable
  bool isArray = false;                    // that variable
  std::vector<Expression> expressions;     // a condition; or target and value; or size and first values
  std::vector<Statement> body, otherwise;  // of kIf and kWhile
};

struct FunctionSource {
  SourcePlace place;
  std::string name;
  std::vector<std::string> parameters;
  std::vector<Statement> body;
};

struct VariableSource {
  SourcePlace place;
  std::string name;
  uint8_t scope = 0;
  uint32_t textSize = 0;  // of a text's room, 0 for words
  uint32_t words = 1;
  bool isArray = false;
  std::vector<Expression> values;
  // What saved_variables.cpp says of its place in saves.
  uint32_t room = 0;       // words or bytes that it has at least
  uint32_t firstPart = 0;  // that are saved in its own place; 0: all. Others are parts of it,
  std::string partOf;      // such as this one,
  uint32_t from = 0;       // which lies there from a word or byte on
};

struct SpeakerSource {
  std::string name, altName;
  std::vector<std::string> prefixes;
};

// What all sources of a project share.
struct SharedNames {
  std::map<std::string, Expression> constants;
  std::vector<VariableSource> variables;  // in the order of the game's table
  std::vector<SpeakerSource> speakers;
};

struct ScriptSource {
  std::vector<Statement> body;
  std::vector<FunctionSource> functions;
  uint32_t flagsA = 0, flagsB = 0;
  bool hasFlags = false;
};

// Fails where a part of a source has a character that games cannot show, and names it with its column; or gives `all`
// of them.
void checkCharacters(const SourcePlace& place, std::string_view source, size_t begin, size_t end,
                     Mistakes* all = nullptr);
// All of them in a text whose lines may begin with "//", and a sign that games know in their place.
void replaceUnknownCharacters(const std::string& file, std::string& text, Mistakes& mistakes);
std::string unknownCharacter(std::string_view utf8);  // the first one, as "'♥' (U+2665)"; nothing when there is none
std::string unknownInName(std::string_view utf8);     // the same for files and titles, which the system shows

using IncludeReader = std::function<std::string(const std::string&)>;

ScriptSource parseScript(const SourcePlace& begin, const std::string& text, SharedNames& names,
                         const IncludeReader& readInclude, Mistakes* odd = nullptr);  // as `all` above
Expression parseExpression(const SourcePlace& begin, const std::string& text);

}  // namespace vn::gamekit
