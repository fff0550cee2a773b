// Turns statements and expressions into operations of the script machine. Most operations find their operands in the
// words behind their number; a value that must be computed is stored there by the operations before.
#pragma once

#include <optional>
#include <set>

#include "gamekit/fractions.h"
#include "gamekit/reference.h"
#include "gamekit/script.h"
#include "gamekit/script_syntax.h"
#include "gamekit/text_records.h"

namespace vn::gamekit {

struct LibraryFunction {
  uint32_t offset;
  size_t parameters;
};

// Scripts name a command with or without the "Cmd" of its name in the table. -1: there is none.
int findCommand(const std::string& name);

// What code may name.
struct ScriptNames {
  const SharedNames& shared;
  const std::map<std::string, LibraryFunction>& library;
  std::vector<Mention>& mentions;
  std::map<std::string, HeldNumbers>& held;          // by the variables that all scripts share
  int variableIndex(const std::string& name) const;  // -1 when there is none
  void mention(const std::string& what, const Expression& name, const std::string& scene = {}) const;
  // Tells of a text that a saved word would only name: in the next build it lies elsewhere.
  void noteSavedText(const VariableSource& variable, const Expression& value) const;
  // Tells of a variable that is a fraction here and a whole number there.
  void noteMixed(const std::string& variable, const HeldNumbers& numbers) const;
};

// The bytes of a text in the game.
std::string gameText(const SourcePlace& place, const std::string& utf8);
// What stands behind the name of a constant; else the expression itself.
const Expression& constantValue(const Expression& expression, const SharedNames& names);
// The value of an expression that is a number already in the source.
std::optional<uint32_t> constantNumber(const Expression& expression, const SharedNames& names);

class CodeMaker {
 public:
  // `markOwner`: whose flags remember the messages and choices in this code, as in TextMark.
  CodeMaker(const ScriptNames& names, uint8_t markOwner) : names_(names), markOwner_(markOwner) {}

  void addScript(const ScriptSource& source);
  // Functions alone; where each stands.
  std::map<std::string, LibraryFunction> addLibrary(const ScriptSource& source);
  void addExpression(const Expression& expression);  // its value goes to "retNvsExp"
  ScriptCode finish();
  uint32_t messages() const { return messages_; }  // that have flags
  uint32_t choices() const { return choices_; }

 private:
  // A word of the code: a number, or an address that a link table gives.
  struct Operand {
    enum Link { kVariable, kCommand, kEngineVariable, kLibrary, kLocal, kNumber, kSlot };
    Link link = kNumber;
    uint32_t value = 0;  // of kLocal: a label; of kSlot: the label of this very word, filled by earlier operations
    uint32_t offset = 0;
  };
  struct Local {
    bool onStack = false;
    uint32_t position = 0;  // on the stack: bytes from the first word of the function's frame; else a label
    bool isArray = false;
    uint32_t words = 1;
    NameKind kind = NameKind::kWord;
    HeldNumbers held = {};
  };
  struct Function {
    const FunctionSource* source;
    uint32_t label;
  };
  struct Loop {
    uint32_t next, end;
  };
  struct Record {
    uint32_t label;
    Bytes bytes;
    std::vector<std::pair<uint32_t, Operand>> addresses;  // and where they stand
  };

  static Operand number(uint32_t value) { return {Operand::kNumber, value}; }
  static Operand address(uint32_t label, uint32_t offset = 0) { return {Operand::kLocal, label, offset}; }
  uint32_t newLabel();
  void place(uint32_t label) { labels_[label] = static_cast<uint32_t>(words_.size()) * 4; }
  void emit(uint32_t operation, std::initializer_list<Operand> operands = {});
  void comesFrom(const SourcePlace& place);        // what is emitted next
  uint32_t dataWords(std::vector<Operand> words);  // behind the operations; their label

  const Local* findLocal(const std::string& name) const;
  uint32_t stackSlot(const Local& local) const;  // as a distance from the top of the stack
  std::optional<Operand> constant(const Expression& expression);
  Operand textRecord(const Expression& call);  // of message("...") and choices("...")
  bool callsFunction(const Expression& expression) const;
  Operand operand(const Expression& expression);
  std::pair<Operand, Operand> operands(const Expression& first, const Expression& second);
  HeldNumbers& held(const std::string& variable);
  Numbers numbersOf(const Expression& value);
  void holds(const Expression& variable, Numbers numbers);
  void learnFrom(const Expression& sign);
  void checkIndex(const Expression& element) const;
  void compute(const Expression& expression, Operand target);
  void computeName(const Expression& name, Operand target);
  void computeAddress(const Expression& variable, Operand target);
  std::optional<NameKind> kindOfLocal(const Expression& argument) const;
  void checkFormat(const std::string& signs, const Expression* values) const;
  std::vector<Expression> fitArguments(const Expression& call, const CommandUse& use) const;
  void callCommand(const Expression& call, int number, Operand target);
  bool addConstant(std::vector<Operand>& arguments, const Expression& argument);
  void callFunction(const Expression& call, Operand target);
  [[noreturn]] void failUnknown(const Expression& name, const char* what, const std::string& hint = {}) const;
  void jumpIf(const Expression& condition, uint32_t label, bool when);

  void addFunctions(const std::vector<FunctionSource>& sources);
  void function(const Function& function);
  void leaveFrame();
  void checkGotos();
  void statements(const std::vector<Statement>& list);
  void statement(const Statement& statement);
  void assign(const Expression& target, const Expression& value);
  void declareLocal(const Statement& statement);

  const ScriptNames& names_;
  const uint8_t markOwner_;
  uint32_t messages_ = 0, choices_ = 0;
  std::vector<Record> records_;
  std::map<std::string, uint32_t> recordLabels_;  // by place and text
  std::vector<Operand> words_;
  std::vector<std::pair<uint32_t, SourcePlace>> places_;  // what the operations from an offset on come from
  std::vector<int64_t> labels_;                           // byte offsets; -1 while unknown
  std::vector<std::pair<uint32_t, std::vector<Operand>>> data_;
  std::map<std::string, uint32_t> texts_;
  std::map<std::string, Function> functions_;
  std::map<std::string, Local> locals_, frame_;  // of the file, of the function
  std::map<std::string, uint32_t> gotos_;
  std::vector<std::pair<std::string, SourcePlace>> gotoPlaces_;
  std::vector<Loop> loops_;
  const FunctionSource* inside_ = nullptr;
  uint32_t frameBytes_ = 0, nextLocal_ = 0, pushed_ = 0;
  uint32_t nowhere_ = dataWords({number(0)});  // takes results that nobody wants
};

}  // namespace vn::gamekit
