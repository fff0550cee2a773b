#include "gamekit/scene.h"

#include <algorithm>

#include "base/text.h"
#include "gamekit/reference.h"
#include "gamekit/script_code.h"
#include "scenario/nvs/scene_operation_names.h"
#include "scenario/nvs/scene_state.h"

namespace vn::gamekit {

namespace {

enum Operation : uint32_t {
  kBranchUnless = sceneOperation("BranchUnless"),
  kBranchIf = sceneOperation("BranchIf"),
  kCall = sceneOperation("Call"),
  kJump = sceneOperation("Jump"),
  kReturn = sceneOperation("Return"),
  kMessageId = sceneOperation("MessageId"),
  kChoice = sceneOperation("Choice"),
  kWindowStep = sceneOperation("WindowStep"),
  kEndPage = sceneOperation("EndPage"),
  kWaitChoice = sceneOperation("WaitChoice"),
  kSetSpeaker = sceneOperation("SetSpeaker"),
  kTextWaitMark = sceneOperation("TextWaitMark"),
  kInsertText = sceneOperation("InsertText")
};

// How values stand in a scene file: the type, then where the value comes from.
enum Type : uint8_t { kOmitted = 0, kNumber = 1, kPlace = 0xFF };
enum Source : uint8_t { kConstant = 0, kText = 1, kVariable = 2, kExpression = 3 };
constexpr uint8_t kAlways = 1;

std::optional<uint32_t> findOperation(const std::string& name) {
  const auto found = std::find(kSceneOperationNames.begin(), kSceneOperationNames.end(), name);
  if (found == kSceneOperationNames.end()) return std::nullopt;
  return static_cast<uint32_t>(found - kSceneOperationNames.begin());
}

class SceneMaker {
 public:
  SceneMaker(ScriptProject& project, const std::string& fileName, const std::string& text)
      : project_(project), place_{fileName, 1}, text_(text) {}

  SceneFile make() {
    while (at_ < text_.size()) {
      line();
      ++place_.line;
    }
    endPage();
    if (!blocks_.empty()) blocks_.back().place.fail("this [if] has no [end]");
    resolve();
    return {.data = file(), .flags = static_cast<uint32_t>(messages_.size()) + choices_};
  }

 private:
  struct Page {
    bool message = false;  // it has begun
    bool text = false;     // it has some
    bool left = false;     // nobody comes here: a jump stands before
  };
  struct Block {
    SourcePlace place;
    uint32_t otherwise;  // where its condition leads when it is false
    uint32_t end;
    Page before;
    Page other;  // at the end of the other branch
  };
  struct Choice {
    SourcePlace place;
    std::string text, label;
  };
  struct Label {
    uint32_t number;
    SourcePlace firstMention;
  };

  // --- The text.
  std::string takeLine() {
    const size_t end = std::min(text_.find('\n', at_), text_.size());
    std::string line = text_.substr(at_, end - at_);
    at_ = end + 1;
    while (!line.empty() && std::string_view(" \t\r").find(line.back()) != std::string_view::npos) line.pop_back();
    return line;
  }

  void line() {
    const std::string line = takeLine();
    if (line.starts_with("//")) return;
    if (line.starts_with("?")) return choice(line);
    endChoices();
    if (line.empty()) return endPage();
    if (line.starts_with("*")) {
      endPage();
      const uint32_t label = labelOf(line.substr(1));
      if (places_[label] != kNowhere) place_.fail("there is a second label of that name");
      page_ = {};
      return place(label);
    }
    size_t at = 0;
    const std::string open = "【", close = "】";
    if (line.starts_with(open)) {
      at = line.find(close);
      if (at == std::string::npos) place_.fail("the name has no end");
      speaker(line.substr(open.size(), at - open.size()));
      at += close.size();
    }
    content(line, at);
  }

  void content(std::string line, size_t at) {
    bool begun = false;  // the line has text
    std::string plain;
    const auto write = [&](bool blanksToo) {
      // Blanks between commands make no line of text.
      if (plain.empty() || (!begun && !blanksToo && plain.find_first_not_of(" \t") == plain.npos)) return;
      if (!std::exchange(begun, true)) beginLine();
      text(plain);
      plain.clear();
    };
    while (at < line.size()) {
      const char c = line[at];
      if (c == '\\' && at + 1 < line.size()) {
        plain += line[at + 1];
        at += 2;
      } else if (c == '{') {
        const size_t bar = line.find('|', at), end = line.find('}', at);
        if (bar > end || end == std::string::npos) place_.fail("ruby looks like {漢字|かんじ}");
        write(true);
        if (!std::exchange(begun, true)) beginLine();
        command(kTextWaitMark, [&] { code_.u8(0); });
        text(line.substr(at + 1, bar - at - 1));
        command(kInsertText, [&] { code_.u8(1), textArgument(line.substr(bar + 1, end - bar - 1)); });
        at = end + 1;
      } else if (c == '[') {
        size_t end;
        int more = 0;  // lines that it goes on in
        while ((end = closingBracket(line, at)) == std::string::npos) {
          if (at_ >= text_.size()) place_.fail("a command has no ]");
          line += "\n" + takeLine();
          ++more;
        }
        const std::string source = line.substr(at + 1, end - at - 1);
        const bool prints = source.starts_with("Print");  // is text, too
        write(prints);
        if (prints && !std::exchange(begun, true)) beginLine();
        bracket(source, begun);
        place_.line += more;
        at = end + 1;
      } else {
        plain += c;
        ++at;
      }
    }
    write(false);
  }

  static size_t closingBracket(const std::string& line, size_t at) {
    bool quoted = false;
    int depth = 0;
    for (; at < line.size(); ++at) {
      const char c = line[at];
      if (quoted && c == '\\') ++at;
      if (c == '"') quoted = !quoted;
      if (quoted) continue;
      if (c == '[') ++depth;
      if (c == ']' && --depth == 0) return at;
    }
    return std::string::npos;
  }

  void beginMessage() {
    if (std::exchange(page_.message, true)) return;
    messages_.push_back(static_cast<uint32_t>(code_.position()));
    command(kMessageId, [&] { code_.u8(1), numberArgument(static_cast<uint32_t>(messages_.size()) - 1); });
  }

  void beginLine() {
    beginMessage();
    if (std::exchange(page_.text, true)) command(kWindowStep, [&] { code_.u8(0); });
  }

  void text(const std::string& utf8) {
    const std::string bytes = gameText(place_, utf8);
    for (size_t at = 0; at < bytes.size(); at += characterLength(bytes, at)) {
      const std::string_view character(bytes.data() + at, characterLength(bytes, at));
      if (character == "@" || character == "[") code_.text(character);  // doubled, they are the signs themselves
      code_.text(character);
    }
  }

  void endPage() {
    endChoices();
    if (page_.text) command(kEndPage, [&] { code_.u8(0); });
    page_.message = page_.text = false;
  }

  void speaker(const std::string& name) {
    beginMessage();
    const size_t bar = name.find('|');
    const auto part = [&](const std::string& utf8, size_t longest) {
      if (gameText(place_, utf8).size() > longest)
        place_.fail("'" + utf8 + "' has more than " + std::to_string(longest) + " bytes (kanji and kana count two)");
      textArgument(utf8);
    };
    command(kSetSpeaker, [&] {
      code_.u8(2);
      part(name.substr(0, bar), SpeakerName::kLongest);
      if (bar == std::string::npos)
        code_.u8(kOmitted);
      else
        part(name.substr(bar + 1), VoiceName::kLongest);
    });
  }

  // --- Choices.
  void choice(const std::string& line) {
    const size_t arrow = line.find("->");
    const auto trimmed = [](std::string part) {
      const size_t first = part.find_first_not_of(' '), last = part.find_last_not_of(' ');
      return first == std::string::npos ? std::string() : part.substr(first, last - first + 1);
    };
    const std::string text = trimmed(line.substr(1, arrow == std::string::npos ? arrow : arrow - 1));
    if (text.empty()) place_.fail("a choice has no text");
    pending_.push_back(
        {.place = place_, .text = text, .label = arrow == std::string::npos ? "" : trimmed(line.substr(arrow + 2))});
  }

  void endChoices() {
    constexpr size_t kMost = 8;
    if (pending_.empty()) return;
    if (pending_.size() > kMost) place_.fail("there are at most 8 choices");
    const std::vector<Choice> choices = std::exchange(pending_, {});
    beginMessage();
    command(kChoice, [&] {
      code_.u8(10);
      code_.u8(kOmitted);
      for (const Choice& each : choices) textArgument(each.text);
      for (size_t i = choices.size(); i < kMost; ++i) code_.u8(kOmitted);
      choiceFlags_.push_back(static_cast<uint32_t>(code_.position()) + 2);
      numberArgument(choices_);  // the messages come first, and nobody knows yet how many there are
    });
    choices_ += static_cast<uint32_t>(choices.size());
    command(kWaitChoice, [&] { code_.u8(0); });
    page_.message = page_.text = false;
    const SourcePlace next = place_;
    for (size_t i = 0; i < choices.size(); ++i) {
      place_ = choices[i].place;
      if (!choices[i].label.empty()) branch(kBranchIf, "answer == " + std::to_string(i), labelOf(choices[i].label));
    }
    place_ = next;
  }

  // --- Commands.
  void bracket(const std::string& source, bool inText) {
    const size_t end = std::min(source.find_first_of(" \n"), source.size());
    const std::string name = source.substr(0, end), rest = source.substr(end);
    if (name == "script") return scriptCode(rest);
    if (name == "if" || name == "else" || name == "end") {
      if (inText) place_.fail("[" + name + "] stands in a line of its own");
      return condition(name, rest);
    }
    const std::optional<uint32_t> operation = findOperation(name);
    if (!operation || name.empty()) place_.fail("there is no command '" + name + "'");
    const Expression call = parseExpression(place_, name + "(" + rest + ")");
    if (const CommandUse* use = sceneUse(name); use && !use->more && call.parts.size() > use->counts.back())
      place_.fail("the command is " + use->text);
    const bool leaves = *operation == kJump || *operation == kReturn;
    if (leaves && !inText) endPage();
    if (*operation == kEndPage) page_.message = page_.text = false;
    command(*operation, [&] {
      code_.u8(static_cast<uint8_t>(call.parts.size()));
      for (size_t i = 0; i < call.parts.size(); ++i) {
        const bool isPlace = i == 0 && call.parts.size() == 1 && *operation >= kCall && *operation <= kReturn;
        if (isPlace && call.parts[0].kind == Expression::kText) {
          code_.u8(kPlace);
          code_.u8(kConstant);
          reference(labelOf(call.parts[0].text));
        } else {
          argument(call.parts[i]);
        }
      }
    });
    page_.left |= leaves;
  }

  void condition(const std::string& name, const std::string& expression) {
    if (name == "if") {
      blocks_.push_back({place_, newLabel(), newLabel(), page_, page_});
      return branch(kBranchUnless, expression, blocks_.back().otherwise);
    }
    if (blocks_.empty()) place_.fail("[" + name + "] belongs to an [if]");
    Block& block = blocks_.back();
    if (name == "else") {
      block.other = std::exchange(page_, block.before);
      branch(kBranchIf, "", block.end);
      place(block.otherwise);
      return;
    }
    endCondition(block);
    blocks_.pop_back();
  }

  // Whichever branch was read, what follows begins in a line of its own, and on an empty page in the first one.
  void endCondition(const Block& block) {
    const bool hasElse = places_[block.otherwise] != kNowhere;
    const Page other = block.other;
    if (page_.left || other.left) {
      if (page_.left) page_ = other;
    } else if (page_.text != other.text) {
      if (block.before.text)
        block.place.fail("the page before this [if] ends in one of its cases only: put an empty line before it");
      if (page_.text) {
        endBranch();
      } else {
        const uint32_t next = newLabel();
        branch(kBranchIf, "", next);
        place(block.end);
        page_.text = true;
        endBranch();
        place(next);
        return;
      }
    }
    page_.message &= other.message;
    if (!hasElse) place(block.otherwise);
    place(block.end);
  }

  // Only this branch has text.
  void endBranch() {
    const bool textFollows = at_ < text_.size() && std::string_view("\r\n*?[/").find(text_[at_]) == std::string::npos;
    if (!textFollows) return endPage();
    command(kWindowStep, [&] { code_.u8(0); });
    page_.message = page_.text = false;
  }

  // Without a condition always.
  void branch(uint32_t operation, const std::string& condition, uint32_t label) {
    command(
        operation,
        [&] {
          code_.u8(1);
          code_.u8(kNumber);
          code_.u8(kConstant);
          reference(label);
        },
        condition);
  }

  template <class Arguments>
  void command(uint32_t operation, Arguments arguments, const std::string& condition = {}) {
    code_.text("[ ");
    code_.u32(operation);
    if (condition.empty()) {
      code_.u8(kAlways);
    } else {
      code_.u8(kExpression);
      expressionBlock(condition);
    }
    const size_t lengthAt = code_.position();
    code_.u32(0);
    arguments();
    code_.patch(lengthAt, static_cast<uint32_t>(code_.position() - lengthAt));
  }

  void numberArgument(uint32_t number) {
    code_.u8(kNumber);
    code_.u8(kConstant);
    code_.u32(number);
  }

  void textArgument(const std::string& utf8) {
    const std::string bytes = gameText(place_, utf8);
    code_.u8(kNumber);
    code_.u8(kText);
    code_.u16(static_cast<uint16_t>(bytes.size() + 1));
    code_.zeroText(bytes);
  }

  void argument(const Expression& expression) {
    const bool isName = expression.kind == Expression::kName;
    if (isName && expression.text == "_") return code_.u8(kOmitted);
    if (expression.kind == Expression::kText) return textArgument(expression.text);
    if (const std::optional<uint32_t> number = constantNumber(expression, {})) return numberArgument(*number);
    code_.u8(kNumber);
    const int variable = isName ? project_.variableIndex(expression.text) : -1;
    if (variable < 0) {
      code_.u8(kExpression);
      return expressionBlock(project_.compileExpression(expression));
    }
    code_.u8(kVariable);
    code_.i32(variable);
    code_.u32(0);
  }

  // --- Script code. Expressions have short sizes and tables.
  void expressionBlock(const std::string& source) {
    expressionBlock(project_.compileExpression(parseExpression(place_, source)));
  }

  void expressionBlock(const ScriptCode& code) {
    const auto tooLong = [](const auto& table) { return table.size() > 0xFF; };
    if (code.code.size() > 0xFFFF || std::any_of(code.links.begin(), code.links.end(), tooLong))
      place_.fail("the expression is too long");
    code_.u16(static_cast<uint16_t>(code.code.size()));
    code_.bytes(code.code);
    code_.u8(0);
    const size_t lengthAt = code_.position();
    code_.u16(0);
    links(code, [&](size_t count) { code_.u8(static_cast<uint8_t>(count)); });
    code_.patch(lengthAt, static_cast<uint16_t>(code_.position() - lengthAt));
  }

  void scriptCode(const std::string& source) {
    const ScriptCode code = project_.compileStatements(place_.file, place_.line, source);
    code_.text("[s");
    code_.u32(static_cast<uint32_t>(code.code.size()));
    code_.bytes(code.code);
    code_.u8(0);
    const size_t lengthAt = code_.position();
    code_.u32(0);
    links(code, [&](size_t count) { code_.u32(static_cast<uint32_t>(count)); });
    code_.patch(lengthAt, static_cast<uint32_t>(code_.position() - lengthAt));
  }

  template <class WriteCount>
  void links(const ScriptCode& code, WriteCount writeCount) {
    for (const auto& table : code.links) {
      writeCount(table.size());
      for (const auto& [at, value] : table) {
        code_.u32(at);
        code_.u32(value);
      }
    }
  }

  // --- Places.
  static constexpr uint32_t kNowhere = 0xFFFFFFFF;
  uint32_t newLabel() {
    places_.push_back(kNowhere);
    return static_cast<uint32_t>(places_.size()) - 1;
  }
  void place(uint32_t label) { places_[label] = static_cast<uint32_t>(code_.position()); }
  void reference(uint32_t label) {
    references_.emplace_back(static_cast<uint32_t>(code_.position()), label);
    code_.u32(0);
  }
  uint32_t labelOf(const std::string& name) {
    const auto [found, isNew] = labels_.try_emplace(name, Label{0, place_});
    if (isNew) found->second.number = newLabel();
    return found->second.number;
  }

  void resolve() {
    for (const auto& [name, label] : labels_)
      if (places_[label.number] == kNowhere) label.firstMention.fail("there is no label '" + name + "'");
    for (const auto& [at, label] : references_) code_.patch(at, places_[label]);
    for (const uint32_t at : choiceFlags_) {
      ByteReader first(code_.data());
      first.seek(at);
      code_.patch(at, first.u32() + static_cast<uint32_t>(messages_.size()));
    }
  }

  Bytes file() const {
    ByteWriter records;
    for (const auto& [name, label] : labels_) {
      const std::string bytes = gameText(place_, name);
      records.u8(static_cast<uint8_t>(bytes.size() + 5));
      records.zeroText(bytes);
      records.u32(places_[label.number]);
    }
    ByteWriter file;
    file.text("TOB1");
    file.u32(static_cast<uint32_t>(records.position()) + 8);
    file.u32(static_cast<uint32_t>(labels_.size()));
    file.bytes(records.data());
    file.u32(static_cast<uint32_t>(messages_.size()) * 4 + 8);
    file.u32(static_cast<uint32_t>(messages_.size()));
    for (const uint32_t message : messages_) file.u32(message);
    file.bytes(code_.data());
    return file.take();
  }

  ScriptProject& project_;
  SourcePlace place_;
  const std::string& text_;
  size_t at_ = 0;

  ByteWriter code_;
  Page page_;
  std::vector<uint32_t> messages_;  // where each begins
  std::vector<Choice> pending_;
  uint32_t choices_ = 0;
  std::vector<uint32_t> choiceFlags_;

  std::vector<Block> blocks_;
  std::vector<uint32_t> places_;  // by label
  std::map<std::string, Label> labels_;
  std::vector<std::pair<uint32_t, uint32_t>> references_;  // a place in the code, the label whose place it gets
};

}  // namespace

SceneFile makeScene(ScriptProject& project, const std::string& fileName, const std::string& text) {
  return SceneMaker(project, fileName, text).make();
}

Bytes sceneList(const std::map<std::string, SceneFile>& scenes) {
  ByteWriter list;
  list.u32(static_cast<uint32_t>(scenes.size()));
  for (const auto& [name, scene] : scenes) {
    list.u8(static_cast<uint8_t>(name.size() + 1));
    list.zeroText(toUpper(name));
    list.u32(scene.flags);
    list.u32(0);
  }
  return list.take();
}

}  // namespace vn::gamekit
