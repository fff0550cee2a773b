#include "gamekit/scene.h"

#include <algorithm>
#include <cctype>

#include "base/text.h"
#include "gamekit/gamekit.h"
#include "gamekit/guess.h"
#include "gamekit/mentions.h"
#include "gamekit/reference.h"
#include "gamekit/scene_code.h"
#include "gamekit/scene_prose.h"
#include "gamekit/script_code.h"
#include "platform/encoding.h"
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
  kSetSprite = sceneOperation("SetSprite"),
  kSpriteCross = sceneOperation("SpriteCross"),
  kMarkChoice = sceneOperation("MarkChoice"),
  kTextWaitMark = sceneOperation("TextWaitMark"),
  kInsertText = sceneOperation("InsertText"),
  kLogText = sceneOperation("LogText"),
  kNamedTransition = sceneOperation("NamedTransition")
};

constexpr size_t kMostChoices = 8;

// What brackets hold beside operations.
constexpr std::string_view kWords[] = {"if", "else", "end", "script"};

std::optional<uint32_t> findOperation(std::string_view name) {
  const auto found = std::ranges::find(kSceneOperationNames, name);
  if (name.empty() || found == kSceneOperationNames.end()) return std::nullopt;
  return static_cast<uint32_t>(found - kSceneOperationNames.begin());
}

// Where the word ends with which a command begins.
size_t endOfWord(std::string_view text) {
  size_t end = 0;
  while (end < text.size() && (std::isalnum(static_cast<unsigned char>(text[end])) || text[end] == '_')) ++end;
  return end;
}

const ScenePart* find(const SceneParts& parts, const std::string& label) {
  const auto found = parts.find(label);
  return found == parts.end() ? nullptr : &found->second;
}

// From parts that lead to one with a [Return] somebody comes back, too.
void spreadReturns(std::map<std::string, SceneParts>& scenes) {
  std::map<const ScenePart*, std::vector<ScenePart*>> before;
  std::vector<ScenePart*> left;
  for (auto& [name, parts] : scenes)
    for (auto& [label, part] : parts) {
      for (const ScenePlace& place : part.next) {
        const auto scene = scenes.find(place.scene);
        const ScenePart* const next = scene == scenes.end() ? nullptr : find(scene->second, place.label);
        if (next) before[next].push_back(&part);
        part.returns |= !next;  // the game knows it
      }
      if (part.returns) left.push_back(&part);
    }
  while (!left.empty()) {
    const ScenePart* const part = left.back();
    left.pop_back();
    for (ScenePart* const each : before[part])
      if (!std::exchange(each->returns, true)) left.push_back(each);
  }
}

class SceneMaker : SceneCode {
 public:
  SceneMaker(ScriptProject& project, const std::string& fileName, const std::string& text, const SceneParts& own,
             const std::map<std::string, SceneParts>& others, Mistakes& mistakes)
      : SceneCode(project, {fileName, 1}), text_(text), own_(own), others_(others), mistakes_(mistakes) {}

  // With mistakes there are only its parts. `odd`: games cannot show some of its characters.
  SceneFile make(bool& odd) {
    beginPart("");
    while (at_ < text_.size()) {
      lineAt_ = at_;
      const int number = place_.line;
      attempt([&] { line(); });
      const std::string_view read = std::string_view(text_).substr(lineAt_, at_ - lineAt_);
      place_.line = number + static_cast<int>(std::ranges::count(read, '\n'));
    }
    attempt([&] { endPage(); });
    wordless();
    if (!blocks_.empty() && !unread_) attempt([&] { blocks_.back().place.fail("this [if] has no [end]"); });
    resolve();
    odd = odd_;
    if (!mistakes_.none()) return {.parts = std::move(parts_)};
    return {.data = file(), .flags = static_cast<uint32_t>(messages_.size()) + choices_, .parts = std::move(parts_)};
  }

 private:
  // One mistake hides no other: what stands behind is read as well.
  template <class Step>
  void attempt(Step step) {
    const SourcePlace place = place_;
    try {
      step();
    } catch (const CharacterError& error) {
      odd_ = true;
      mistakes_.add(error);
    } catch (const ScriptSourceError& error) {
      mistakes_.add(error);
    }
    place_ = place;
  }

  static constexpr char kNoReturn[] = "the [Call] before it leads to no [Return]";
  static constexpr size_t kLongestPage = 12000, kCommandsOfRuby = 34, kLongestLabel = 250;
  struct Page {
    bool message = false;  // it has begun
    bool text = false;     // it has some
    bool unsure = false;   // unless a part that is not read yet has ended it
    bool left = false;     // nobody comes here: a jump stands before
    bool asked = false;    // a question stands right before
    bool lone = false;     // one with a single choice, and since then only empty lines
    size_t size = 0;       // of its text, about as the game counts it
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
    bool named = false;  // by a command or a choice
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
    // Lines that begin with a sign may stand further to the right, as between [if] and [end].
    const size_t begin = std::min(line.find_first_not_of(" \t"), line.size());
    const std::string_view rest = std::string_view(line).substr(begin);
    const std::string_view open = "【", close = "】";
    if (rest.starts_with("//")) return;
    if (const size_t sign = choiceSign(rest)) return choice(line, begin + sign);
    endChoices();
    if (endsPage(rest, at_)) return endPage();
    if (isLabel(rest)) return label(line, begin);
    if (rest.starts_with(kWideBlank)) checkBehindBlank(withoutBlanks(rest));
    if (!rest.starts_with(open)) return content(line, 0);
    const size_t end = line.find(close);
    if (end == std::string::npos) place_.fail("the name has no end: 】 is missing");
    checkCharacters(place_, line, begin, end);
    attempt([&] { speaker(line.substr(begin + open.size(), end - begin - open.size())); });
    content(line, end + close.size());
  }

  // An empty line. One with a wide blank stands on the page, but before a name it can only be meant to end it.
  bool endsPage(std::string_view line, size_t next) const {
    return line.empty() ||
           (labelIn(line).empty() && nameFollows(std::string_view(text_).substr(std::min(next, text_.size()))));
  }

  // At once, or behind comments and commands that go on with a page.
  static bool nameFollows(std::string_view text) {
    static constexpr std::string_view kOthers[] = {"Call",        "Choice",    "EndPage", "Jump",      "LogText",
                                                   "PrintNumber", "PrintText", "Return",  "WaitChoice"};
    int conditions = 0;
    for (bool begun = false;;) {  // the line
      text.remove_prefix(std::min(text.find_first_not_of(" \t\r"), text.size()));
      if (begun && text.starts_with('\n')) {
        text.remove_prefix(1);
        begun = false;
      } else if (text.starts_with("//")) {
        text.remove_prefix(std::min(text.find('\n'), text.size()));
        begun = true;
      } else if (text.starts_with('[')) {
        const std::string_view word = text.substr(1, endOfWord(text.substr(1)));
        if (word == "SetSpeaker") return true;
        if (conditions == 0 && (word == "else" || word == "end")) return false;
        conditions += word == "if" ? 1 : word == "end" ? -1 : 0;
        Bracket bracket;
        if (std::ranges::find(kOthers, word) != std::end(kOthers) || !closes(text, bracket)) return false;
        text.remove_prefix(bracket.at + 1);
        begun = true;
      } else {
        return !begun && text.starts_with("【");
      }
    }
  }

  // The length of the sign with which a choice begins, 0 for other lines. A wide one, or one behind a wide blank, may
  // begin a sentence, and people say "???" and "?!".
  size_t choiceSign(std::string_view line) const {
    if (line == "?") return pending_.empty() ? 0 : 1;
    if (line.starts_with('?')) return line.find_first_of("?!.", 1) == 1 || line.substr(1).starts_with("…") ? 0 : 1;
    if (pending_.empty() && line.find("->") == line.npos) return 0;
    for (const std::string_view sign : {"？", "　?"})
      if (line.starts_with(sign)) return sign.size();
    return 0;
  }

  // What a wide blank before it makes text, though few mean that.
  void checkBehindBlank(std::string_view line) const {
    const size_t length = line.starts_with("//")            ? 2
                          : choiceSign(line) > 0            ? choiceSign(line)
                          : isLabel(line) && line[1] != ' ' ? 1
                          : isName(line)                    ? std::string_view("【").size()
                                                            : 0;
    const std::string sign(line.substr(0, length));
    if (length > 0)
      note(place_,
           "the player reads this line: a wide blank stands before its " + sign + "; \\" + sign + " is a " + sign);
  }

  // Prose has 【 and 】, too. A name has a voice, or somebody speaks behind it, or it stands alone, and elsewhere as it
  // should.
  bool isName(std::string_view line) const {
    const size_t end = line.find("】");
    if (!line.starts_with("【") || end == line.npos) return false;
    const auto speaks = [](std::string_view words) { return words.starts_with("「") || words.starts_with("『"); };
    const std::string_view words = withoutBlanks(line.substr(end + std::string_view("】").size()));
    if (line.find('|') < end || speaks(words)) return true;
    return words.empty() && (speaks(withoutBlanks(std::string_view(text_).substr(std::min(at_, text_.size())))) ||
                             ("\n" + text_).find("\n" + std::string(line.substr(0, end))) != text_.npos);
  }

  // Prose has lines such as "* * *" and "*sigh* I know."
  static bool isLabel(std::string_view line) {
    return line.starts_with('*') && !labelIn(line.substr(1)).empty() && line.find('*', 1) == line.npos;
  }

  // Without the blanks around it, of which nobody sees a wide one at the end of a line.
  static std::string labelIn(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    while (text.ends_with(kWideBlank) || text.ends_with(' ') || text.ends_with('\t'))
      text.remove_suffix(text.ends_with(kWideBlank) ? kWideBlank.size() : 1);
    return std::string(text);
  }

  void label(const std::string& line, size_t begin) {
    checkCharacters(place_, line, begin, line.size());
    endPage();
    const std::string name = labelIn(line.substr(begin + 1));
    const uint32_t label = labelOf(name, false);
    if (places_[label] != kNowhere) place_.fail("there is a second label of that name");
    page_ = {};
    unseen_ = nullptr;
    beginPart(name);
    place(label);
    if (name.find_first_of(" \t") != name.npos) place_.fail("a label is one word; \\* is a *");
    if (gameText(place_, name).size() > kLongestLabel)
      place_.fail("a label has at most " + std::to_string(kLongestLabel) + " bytes (kanji and kana count two)");
  }

  void content(std::string line, size_t at) {
    bool begun = false;   // the line has text
    size_t checked = at;  // up to here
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
      if (c == '\\' && meansSign(std::string_view(line).substr(at + 1))) {
        plain += line[at + 1];
        at += 2;
      } else if (c == '{') {
        const size_t bar = findSign(line, '|', at), end = findSign(line, '}', at);
        if (bar > end || bar == at + 1 || end == std::string::npos) {
          checkVariable(line.substr(at + 1, end - at - 1));
          place_.fail("ruby looks like {漢字|かんじ}; \\{ is a {");
        }
        const std::string why =
            "ruby and what is below it are plain text: a command needs [TextWaitMark] before it and "
            "[InsertText \"かんじ\"] behind it";
        const std::string below = plainText(line.substr(at + 1, bar - at - 1), why);
        const std::string ruby = plainText(line.substr(bar + 1, end - bar - 1), why);
        write(true);
        if (!std::exchange(begun, true)) beginLine();
        command(kTextWaitMark, [&] { code_.u8(0); });
        text(below);
        page_.size += kCommandsOfRuby + ruby.size();
        command(kInsertText, [&] { code_.u8(1), textArgument(shown(ruby)); });
        at = end + 1;
      } else if (c == '[') {
        checkCharacters(place_, line, checked, at);
        int more = 0;  // lines that it goes on in
        const size_t end = endOfBracket(line, at, more);
        const size_t first = std::min(line.find_first_not_of(" \t", at + 1), end);
        const std::string source = line.substr(first, end - first);
        const bool prints = source.starts_with("Print");  // is text, too
        write(prints);
        if (prints && !std::exchange(begun, true)) beginLine();
        column_ = charactersBefore(line, first);
        attempt([&] { bracket(source, begun); });
        page_.lone = false;
        begun = begun && page_.text;  // else it has ended the page
        place_.line += more;
        at = checked = end + 1;
      } else {
        const bool isFirst = !begun && plain.find_first_not_of(" \t") == plain.npos;
        if (isFirst && line.compare(at, 2, "//") == 0) {  // behind commands
          line.resize(at);
          break;
        }
        if (isFirst && line.compare(at, 6, "／／") == 0)
          note(place_, "the player reads this: // begins a comment, and \\／ is a ／");
        checkWideSigns(std::string_view(line).substr(at));
        checkOpened(line, at);
        if (beginsComment(line, at)) noteComment();
        plain += c == '\t' ? ' ' : c;
        ++at;
      }
    }
    checkCharacters(place_, line, checked, line.size());
    write(false);
  }

  // What may be meant by {gold}, [gold] and [gold = 5].
  void checkVariable(std::string_view source) const {
    source.remove_prefix(std::min(source.find_first_not_of(" \t"), source.size()));
    const std::string name(source.substr(0, endOfWord(source)));
    if (!name.empty() && project_.variableIndex(name) >= 0)
      place_.fail("'" + name + "' is a variable: [PrintNumber " + name + "] or [PrintText " + name +
                  "] shows it, and [script " + name + " = 1] changes it");
  }

  // Whether a backslash before this text only makes a letter of its first sign. Faces as \(^o^)/ have one, too.
  bool meansSign(std::string_view text) const {
    static constexpr std::string_view kSigns[] = {"[", "]",  "{",  "}",  "|",  "?",  "*",  "/",  "\\",
                                                  "'", "\"", "【", "】", "［", "｛", "｜", "？", "／"};
    if (!text.empty() && std::isalnum(static_cast<unsigned char>(text[0])))
      place_.fail(std::string("'\\") + text[0] +
                  "' means nothing in a scene, where a line of the text is one on the screen; \\\\ is a \\");
    return std::ranges::any_of(kSigns, [&](std::string_view sign) { return text.starts_with(sign); });
  }

  // Where a sign stands that no backslash makes a letter; npos: nowhere.
  static size_t findSign(std::string_view text, char sign, size_t at) {
    while (at < text.size() && text[at] != sign) at += text[at] == '\\' ? 2 : 1;
    return at < text.size() ? at : text.npos;
  }

  // Of what has no room for commands and ruby; `why` tells what the author can do.
  std::string plainText(std::string_view source, const std::string& why) const {
    std::string text;
    for (size_t i = 0; i < source.size(); ++i) {
      if (source[i] == '[' || source[i] == '{') place_.fail(why + "; \\" + source[i] + " is a " + source[i]);
      checkWideSigns(source.substr(i));
      if (beginsComment(source, i)) noteComment();
      if (source[i] == '\\' && meansSign(source.substr(i + 1))) ++i;
      text += source[i];
    }
    return text;
  }

  static size_t charactersBefore(std::string_view line, size_t end) {
    line = line.substr(0, end);
    line.remove_prefix(line.rfind('\n') + 1);
    return static_cast<size_t>(std::ranges::count_if(line, [](char c) { return (c & 0xC0) != 0x80; }));
  }

  // [ and { as Japanese keyboards write them are text; a command or ruby between them is meant as one, and so is ruby
  // as in texts for the web.
  void checkWideSigns(std::string_view text) const {
    const std::string_view bracket = "［", brace = "｛", bar = "｜";
    if (text.starts_with(bracket)) {
      text.remove_prefix(bracket.size());
      const std::string name(text.substr(0, endOfWord(text)));
      if (findOperation(name) || std::ranges::find(kWords, name) != std::end(kWords))
        place_.fail("commands stand in narrow brackets: [" + name + "], not ［" + name + "］");
    }
    const auto holds = [&](std::string_view middle, std::string_view close) {
      const size_t end = text.find(close);
      return end != text.npos && text.substr(0, end).find(middle) != text.npos;
    };
    if ((text.starts_with(brace) && (holds(bar, "｝") || holds("|", "｝"))) ||
        (text.starts_with(bar) && holds("《", "》")))
      place_.fail("ruby looks like {漢字|かんじ}, in narrow signs; with a \\ before them these are text");
  }

  void noteComment() const {
    note(place_, "the player reads this: a comment stands in a line of its own; \\// is a //");
  }

  // Half of a command, of ruby or of a name is text. So are faces as :-] and words that go on over several lines.
  void checkOpened(std::string_view line, size_t at) {
    static constexpr std::pair<std::string_view, std::string_view> kPairs[] = {{"[", "]"}, {"{", "}"}, {"【", "】"}};
    const std::string_view above = std::string_view(text_).substr(0, lineAt_), before = line.substr(0, at);
    for (const auto& [open, close] : kPairs) {
      if (!line.substr(at).starts_with(close) || before.find(open) != before.npos) continue;
      if (open == "[" ? !beginsCommand(before) : open == "{" && before.find('|') == before.npos) continue;
      const size_t last = above.rfind(open);
      if (last != above.npos && above.find(close, last) == above.npos) continue;
      note(place_, "no " + std::string(open) + " stands before this " + std::string(close) + "; \\" +
                       std::string(close) + " is a " + std::string(close));
    }
  }
  static bool beginsCommand(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    text = text.substr(0, endOfWord(text));
    const std::string word = inCapitals(std::string(text));
    if (word.empty()) return false;  // unused operations have no name
    return std::ranges::find(kWords, text) != std::end(kWords) ||
           std::ranges::any_of(kSceneOperationNames, [&](auto name) { return inCapitals(std::string(name)) == word; });
  }

  // Takes the lines that it goes on in behind the first. Without an end only that one is skipped, or the code of a
  // script up to a line that closes it.
  size_t endOfBracket(std::string& line, size_t begin, int& more) {
    const bool isScript = line.compare(begin, 7, "[script") == 0;
    const size_t next = at_;
    try {
      Bracket bracket{.at = begin};
      while (!closes(line, bracket)) {
        // Only script code goes on in lines that may hold anything.
        if (bracket.quoted && (more == 0 || isScript))
          SourcePlace{place_.file, place_.line + more}.fail("a text has no end: the \" behind it is missing");
        if (bracket.quoted || at_ >= text_.size()) place_.fail("this [ has no ]");
        line += "\n" + takeLine();
        ++more;
      }
      return bracket.at;
    } catch (const ScriptSourceError&) {
      at_ = next;
      unread_ |= isScript || line.compare(begin, 3, "[if") == 0;
      while (isScript && at_ < text_.size()) {
        const std::string code = takeLine();
        if (code.ends_with(']') && code.find_first_not_of(" \t") == code.size() - 1) break;
      }
      throw;
    }
  }

  // How far a bracket was read.
  struct Bracket {
    size_t at = 0;
    int depth = 0;
    bool quoted = false;
  };
  static bool closes(std::string_view line, Bracket& bracket) {
    bool comment = false;
    for (; bracket.at < line.size(); ++bracket.at) {
      const char c = line[bracket.at];
      if (bracket.quoted && c == '\\') {
        ++bracket.at;
        continue;
      }
      if (c == '"' && !comment) bracket.quoted = !bracket.quoted;
      if (bracket.quoted) continue;
      comment = comment || line.substr(bracket.at, 2) == "//";
      if (c == '[') ++bracket.depth;
      if (c == ']' && --bracket.depth == 0) return true;
    }
    return false;
  }

  void tellUnseen() {
    if (unseen_) note(place_, std::string("nobody comes to this line: ") + std::exchange(unseen_, nullptr));
  }

  void beginMessage() {
    tellUnseen();
    if (std::exchange(page_.message, true)) return;
    messages_.push_back(static_cast<uint32_t>(code_.position()));
    command(kMessageId, [&] { code_.u8(1), numberArgument(static_cast<uint32_t>(messages_.size()) - 1); });
  }

  void beginLine() {
    beginMessage();
    if (std::exchange(page_.text, true)) command(kWindowStep, [&] { code_.u8(0); });
    speaker_.reset();
    page_.asked = page_.lone = page_.unsure = false;
    reach(ScenePart::kText);
  }

  // The game stops at a page that never ends.
  void text(const std::string& utf8) {
    const std::string bytes = gameText(place_, utf8);
    page_.size += bytes.size();
    if (page_.size > kLongestPage) {
      page_.size = 0;
      place_.fail("this page is too long: an empty line ends a page");
    }
    for (size_t at = 0; at < bytes.size(); at += characterLength(bytes, at)) {
      const std::string_view character(bytes.data() + at, characterLength(bytes, at));
      if (character == "@" || character == "[") code_.text(character);  // doubled, they are the signs themselves
      code_.text(character);
    }
  }

  void endPage() {
    endChoices();
    if (page_.text) command(kEndPage, [&] { code_.u8(0); });
    newPage();
  }
  void newPage() { page_ = {.left = page_.left, .lone = page_.lone}; }

  // What the reader sees as text: an @ alone would begin an icon.
  static std::string shown(const std::string& utf8) {
    std::string text;
    for (const char c : utf8) text.append(c == '@' ? 2 : 1, c);
    return text;
  }

  void speaker(const std::string& name) {
    beginMessage();
    const size_t bar = findSign(name, '|', 0), wide = name.find("｜");
    if (bar == name.npos && wide != name.npos && (wide == 0 || name[wide - 1] != '\\'))
      place_.fail("a voice stands behind a narrow |: 【山田|YMD_0001】");
    const std::string text = plainText(name.substr(0, bar),
                                       "a name is plain text: ruby stands in the words behind it, and "
                                       "[SetSpeaker heroName] shows a variable");
    const bool speaks = bar != std::string::npos;
    const std::vector<Expression> words = {
        {Expression::kText, place_, shown(text)},
        {speaks ? Expression::kText : Expression::kName, place_, speaks ? name.substr(bar + 1) : "_"}};
    mention(kSetSpeaker, *sceneUse("SetSpeaker"), words);
    run(kSetSpeaker, words, false);
  }

  // Names wait for the next text, also over an empty line.
  void wordless() {
    if (speaker_) note(speaker_->place, "no words follow the name '" + speaker_->text + "'");
    speaker_.reset();
  }

  void note(const SourcePlace& place, const std::string& text) const {
    project_.mention(kNote, {Expression::kText, place, text});
  }

  // --- Choices.
  void choice(const std::string& line, size_t at) {
    if (page_.asked)
      place_.fail(
          "the choices of a question stand together, without [if]; [MarkChoice 1] before them locks the second, and "
          "behind an empty line another question begins");
    if (std::exchange(page_.lone, false) && !unseen_)
      note(place_, "the empty line before this choice makes it another question");
    checkCharacters(place_, line, at, line.size());
    const size_t arrow = std::min(line.find("->", at), line.size());
    const auto trimmed = [](const std::string& part) {
      const size_t first = part.find_first_not_of(" \t"), last = part.find_last_not_of(" \t");
      return first == std::string::npos ? std::string() : part.substr(first, last - first + 1);
    };
    const std::string text =
        plainText(trimmed(line.substr(at, arrow - at)), "a choice is plain text, without commands and ruby");
    if (text.empty()) place_.fail("a choice has no text");
    if (arrow == line.size()) checkArrow(text);
    if (pending_.size() == kMostChoices) place_.fail("there are at most 8 choices");
    pending_.push_back(
        {.place = place_, .text = text, .label = arrow == line.size() ? "" : labelIn(line.substr(arrow + 2))});
  }

  // Other arrows are text, but before a label they are meant as one.
  void checkArrow(std::string_view choice) const {
    for (const std::string_view arrow : {"→", "⇒", "＞", ">"}) {
      const size_t at = choice.rfind(arrow);
      if (at == choice.npos) continue;
      const std::string_view behind = choice.substr(at + arrow.size());
      const std::string label(behind.substr(std::min(behind.find_first_not_of(" \t"), behind.size())));
      if (!label.empty() && own_.contains(label)) note(place_, "the label stands behind ->, as in ? 右 -> " + label);
    }
  }

  void endChoices() {
    if (pending_.empty()) return;
    const std::vector<Choice> choices = std::exchange(pending_, {});
    const SourcePlace next = std::exchange(place_, choices[0].place);
    wordless();
    beginMessage();
    command(kChoice, [&] {
      code_.u8(10);
      code_.u8(SceneValue::kOmitted);
      for (const Choice& each : choices) textArgument(shown(each.text));
      for (size_t i = choices.size(); i < kMostChoices; ++i) code_.u8(SceneValue::kOmitted);
      choiceFlags_.push_back(static_cast<uint32_t>(code_.position()) + 2);
      numberArgument(choices_);  // the messages come first, and nobody knows yet how many there are
    });
    choices_ += static_cast<uint32_t>(choices.size());
    command(kWaitChoice, [&] { code_.u8(0); });
    newPage();
    page_.asked = true;
    page_.lone = choices.size() == 1;
    reach(ScenePart::kPage);
    bool allLead = true;
    for (size_t i = 0; i < choices.size(); ++i) {
      if (choices[i].label.empty()) {
        allLead = false;
        continue;
      }
      place_ = choices[i].place;
      const uint32_t label = labelOf(choices[i].label);
      leadTo(ScenePlace{choices[i].label, ""});
      attempt([&] {
        if (project_.variableIndex("answer") < 0)
          place_.fail("choices with labels need a variable 'answer' in the scripts: see \"gamekit help scene\"");
        branch(kBranchIf, "answer == " + std::to_string(i), label);
      });
    }
    place_ = next;
    if (allLead) unseen_ = "each of the choices before it leads elsewhere";
  }

  // --- Commands.
  void bracket(const std::string& source, bool inText) {
    const size_t end = endOfWord(source);
    const std::string name = source.substr(0, end);
    // Code keeps its place in the line, so that messages can name its columns.
    const std::string rest = std::string(column_ + end, ' ') + source.substr(end);
    if (unseen_ == kNoReturn && name != "else" && name != "end") tellUnseen();
    if (name == "if" || name == "else" || name == "end") {
      if (inText) place_.fail("[" + name + "] stands in a line of its own");
      return condition(name, rest);
    }
    if (name == "elseif" || name == "elif") return condition("else", rest);
    const bool asked = std::exchange(page_.asked, false);
    if (name == "script") return scriptCode(rest);
    const std::optional<uint32_t> operation = findOperation(name);
    if (!operation) checkVariable(source);
    if (!operation && findCommand(name) >= 0 && name != "End")  // [end] is meant
      place_.fail("'" + name + "' is a command of scripts: [script " + name + "(...)]");
    if (name == "call" || name == "jump")
      place_.fail("[" + inCapitals(source.substr(0, 1)) + source.substr(1) + "] leads to a label, and [script " +
                  source + "] to a script");
    if (!operation) {
      Guess guess(name);
      for (const std::string_view each : kSceneOperationNames) guess.offer(each);
      for (const std::string_view each : kWords) guess.offer(each);
      const std::string meant = guess.text();
      place_.fail("there is no command '" + (name.empty() ? source : name) + "'" + (meant.empty() ? ";" : meant) +
                  " \\[ is a [");
    }
    if (asked && operation == kMarkChoice) place_.fail("[MarkChoice] stands before the first choice of a question");
    const CommandUse& use = *sceneUse(name);
    std::string call = rest + "\n)";  // f(...), where the words stand
    if (source.size() > end && !std::isspace(static_cast<unsigned char>(source[end])) &&
        !source.substr(end).starts_with(kWideBlank))
      place_.fail("a blank is missing behind '" + name + "': the command is " + use.text);
    call[column_ + end - 2] = 'f';
    call[column_ + end - 1] = '(';
    std::vector<Expression> words = parseExpression(place_, call).parts;
    if (words.size() > use.words.size()) place_.fail("the command is " + use.text);
    for (size_t i = 0; i < words.size(); ++i) {
      words[i] = use.fit(i, words[i], project_.names());
      const Expression& value = constantValue(words[i], project_.names());
      if (value.kind == Expression::kText) checkMarks(use.words[i].name, value.text);
    }
    addUsual(*operation, use, words);
    mention(*operation, use, words);
    run(*operation, words, inText);
  }

  static bool isLeftOut(const Expression& word) { return word.kind == Expression::kName && word.text == "_"; }

  // What the help tells about words that are left out is written into the scene: the game takes most of them for 0, and
  // older scenes rely on that.
  void addUsual(uint32_t operation, const CommandUse& use, std::vector<Expression>& words) const {
    const CommandUse* const named = operation == kNamedTransition ? namedTransition(words) : nullptr;
    for (size_t i = 0; i < use.words.size(); ++i) {
      if (i < words.size() && !isLeftOut(words[i])) continue;
      const bool ofTransition = named && i > 0 && i <= named->words.size();  // behind its number
      const CommandUse& teller = ofTransition ? *named : use;
      const size_t word = ofTransition ? i - 1 : i;
      if (teller.words[word].usual.empty()) continue;
      if (i >= words.size()) words.resize(i + 1, {Expression::kName, place_, "_"});
      words[i] = teller.usual(word, place_);
    }
  }
  static const CommandUse* namedTransition(const std::vector<Expression>& words) {
    const uint32_t number = words.empty() ? 0 : constantNumber(words[0], {}).value_or(0);
    return number < std::size(kNamedTransitions) ? effectUse("transition", kNamedTransitions[number]) : nullptr;
  }

  // What must be there when the scene comes to it.
  void mention(uint32_t operation, const CommandUse& use, const std::vector<Expression>& words) {
    for (size_t i = 0; i < words.size(); ++i) {
      const std::string& what = use.words[i].name;
      const Expression& value = constantValue(words[i], project_.names());
      if (what == "label" && !isLeftOut(words[i]) && value.kind != Expression::kText)
        project_.mention(kAnyLabel, {Expression::kText, place_, "?"});
      const bool isHere = what == "label" && words.size() == 1 && operation != kReturn;  // resolve() knows
      if (isHere || isLeftOut(words[i])) continue;
      // Without another scene a label is one of this one; who returns may come from any.
      const std::string scene = what != "label"                                    ? ""
                                : i + 1 < words.size() && words[i + 1].text != "_" ? words[i + 1].text
                                : operation == kReturn                             ? ""
                                                                                   : ownName();
      project_.mention(what, words[i], scene);
      if (what == "picture" && isPlaced(operation, use, words)) project_.mention(kPlaced, words[i]);
      if (what == "voice" && value.kind == Expression::kText) checkVoice(value.text);
      const size_t longest = longestText(operation, what);
      if (value.kind == Expression::kText && gameText(place_, value.text).size() > longest)
        place_.fail("'" + value.text + "' has more than " + std::to_string(longest) +
                    " bytes (kanji and kana count two)");
    }
  }

  // To the left or to the right, unless a command behind it may give this person a place.
  bool isPlaced(uint32_t operation, const CommandUse& use, const std::vector<Expression>& words) const {
    const auto number = [&](std::string_view name) {
      const auto word = static_cast<size_t>(std::ranges::find(use.words, name, &CommandWord::name) - use.words.begin());
      if (word >= words.size() || isLeftOut(words[word])) return 0;
      return static_cast<int32_t>(constantNumber(words[word], project_.names()).value_or(0));
    };
    const auto follows = [&](std::string_view command) {
      for (size_t at = lineAt_; (at = text_.find(command, at)) != text_.npos;) {
        at = text_.find_first_not_of(' ', at + command.size());
        if (at == text_.npos || text_[at] < '0' || text_[at] > '9' || text_[at] - '0' == number("person")) return true;
      }
      return false;
    };
    const int32_t place = number("place");
    const bool byPerson = place < 0 && (operation == kSetSprite || operation == kSpriteCross);
    return (byPerson ? number("person") : place) > 0 && !follows("[MoveSprite") && !follows("[SpPanimeNow");
  }

  void checkVoice(const std::string& name) const {
    const std::string capitals = inCapitals(name);
    const size_t begin = capitals.starts_with("VOICE/") ? 6 : 0, end = capitals.ends_with(".OGG") ? 4 : 0;
    if (begin + end > 0)
      place_.fail("'" + name + "' is a file: its voice is called " + name.substr(begin, name.size() - begin - end));
  }

  void checkMarks(const std::string& word, const std::string& text) const {
    const size_t open = std::min(text.find('{'), text.size()), bar = std::min(text.find('|', open), text.size());
    if (text.find('}', bar) != text.npos)
      place_.fail("'" + text + "' would be shown as it is: ruby stands only in the text itself");
    if ((word == "name" || word == "ruby") && text.find('\n') != text.npos)
      place_.fail("'" + word + "' is one line, without \\n");
  }

  // What the game keeps of a text; it would cut a longer one, or do nothing.
  static size_t longestText(uint32_t operation, std::string_view word) {
    if (operation == kSetSpeaker) return word == "name" ? SpeakerName::kLongest : VoiceName::kLongest;
    if (word == "picture" || word == "animation" || word == "movie")
      return decltype(BackgroundRecord::imageName)::kLongest;
    if (word == "parts") return decltype(ScreenEffectRecord::text)::kLongest;
    return word == "title" ? decltype(SceneState::title)::kLongest : std::string::npos;
  }

  std::string ownName() const { return place_.file.substr(0, place_.file.rfind('.')); }

  void run(uint32_t operation, const std::vector<Expression>& words, bool inText) {
    const bool leaves = operation == kJump || operation == kReturn, goes = operation == kCall || operation == kJump;
    if (leaves && !inText) endPage();
    if (leaves) unseen_ = "a [Jump] or [Return] stands before it";
    if (leaves || goes) speaker_.reset();  // somebody else may go on
    if (operation == kSetSpeaker) {
      if (page_.text && !page_.unsure)
        place_.fail("a page has one speaker: put an empty line before this name; \\【 is a 【");
      wordless();
      if (!words.empty() && words[0].kind == Expression::kText && !words[0].text.empty()) speaker_ = words[0];
    }
    if (operation == kWaitChoice && page_.text) place_.fail("no text may stand between [Choice] and [WaitChoice]");
    // Called between two lines of text, text stands in lines of its own, too.
    const std::optional<ScenePlace> target = goes ? placeIn(words) : std::nullopt;
    const ScenePart* const part = operation == kCall && target ? partAt(*target) : nullptr;
    const ScenePart called = part && page_.text && !inText ? *part : ScenePart();
    if (called.first == ScenePart::kText) command(kWindowStep, [&] { code_.u8(0); });
    command(operation, [&] {
      code_.u8(static_cast<uint8_t>(words.size()));
      if (goes && words.size() == 1 && words[0].kind == Expression::kText) {
        beginValue(SceneSource::kConstant, SceneValue::kPlace);
        return reference(labelOf(words[0].text));
      }
      for (const Expression& each : words) argument(each);
    });
    if (operation == kReturn)
      for (const std::string& each : open_) parts_[each].open = page_.text;
    if (leaves) leadTo(target);
    if (operation == kCall && target && !comesBack(*target)) unseen_ = kNoReturn;
    page_.unsure |= operation == kCall && !part && (own_.empty() || others_.empty());
    if (called.first != ScenePart::kNothing) {
      newPage();
      page_.text = called.open;
    }
    if (operation == kEndPage || operation == kChoice || operation == kWaitChoice || operation == kLogText) {
      newPage();
      reach(ScenePart::kPage);
    }
    page_.left |= leaves;
    if (leaves && blocks_.empty()) open_.clear();
  }

  void condition(const std::string& name, const std::string& expression) {
    const bool hasWords = expression.find_first_not_of(" \t\n") != std::string::npos;
    speaker_.reset();
    unseen_ = nullptr;
    if (name == "if") {
      blocks_.push_back({place_, newLabel(), newLabel(), page_, page_});
      if (!hasWords) place_.fail("[if] needs a condition, as in [if gold > 100]");
      return branch(kBranchUnless, expression, blocks_.back().otherwise);
    }
    if (blocks_.empty() && unread_) return;
    if (blocks_.empty()) place_.fail("[" + name + "] belongs to an [if]");
    const bool isElse = name == "else";
    Block block = blocks_.back();
    if (isElse && !hasWords) {
      if (places_[block.otherwise] != kNowhere) place_.fail("this [if] has an [else] already");
      blocks_.back().other = std::exchange(page_, block.before);
      branch(kBranchIf, "", block.end);
      return place(block.otherwise);
    }
    if (!isElse) {
      blocks_.pop_back();
      endCondition(block);
    }
    if (hasWords)
      place_.fail("[" + name + "] stands alone" +
                  (isElse ? ": for a second condition, put an [if] with its own [end] inside it" : ""));
  }

  // --- What calls find here.
  void beginPart(const std::string& label) {
    parts_[label] = {};
    open_.push_back(label);
  }
  void reach(ScenePart::First first) {
    for (const std::string& each : open_)
      if (parts_[each].first == ScenePart::kNothing) parts_[each].first = first;
  }
  // Without a place it may be any, from which a [Return] comes.
  void leadTo(const std::optional<ScenePlace>& place) {
    for (const std::string& each : open_) {
      parts_[each].returns |= !place;
      if (place)
        parts_[each].next.push_back({place->label, inCapitals(place->scene.empty() ? ownName() : place->scene)});
    }
  }
  static std::optional<ScenePlace> placeIn(const std::vector<Expression>& words) {
    std::string names[2];
    for (size_t i = 0; i < std::min(words.size(), std::size(names)); ++i) {
      if (isLeftOut(words[i])) continue;
      if (words[i].kind != Expression::kText) return std::nullopt;  // the game knows it
      names[i] = words[i].text;
    }
    return ScenePlace{names[0], names[1]};
  }
  // Null: it is not among the sources, or not read yet.
  const ScenePart* partAt(const ScenePlace& place) const {
    const auto other = others_.find(inCapitals(place.scene));
    if (!place.scene.empty() && other == others_.end()) return nullptr;
    return find(place.scene.empty() ? own_ : other->second, place.label);
  }
  bool comesBack(const ScenePlace& place) const {
    const auto scene = others_.find(inCapitals(place.scene.empty() ? ownName() : place.scene));
    const ScenePart* const part = scene == others_.end() ? nullptr : find(scene->second, place.label);
    return !part || part->returns;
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
        page_ = other;
        endBranch();
        place(next);
        return;
      }
    }
    page_.message &= other.message;
    page_.asked |= other.asked;
    if (!hasElse) place(block.otherwise);
    place(block.end);
  }

  // Only this branch has text.
  void endBranch() {
    const size_t next = std::min(text_.find_first_not_of(" \t", at_), text_.size());
    const std::string_view line = std::string_view(text_).substr(next, text_.find_first_of("\r\n", next) - next);
    const bool isOther = endsPage(line, text_.find('\n', next) + 1) || line[0] == '[' || line[0] == '/' ||
                         line.starts_with("【") || isLabel(line) || choiceSign(line) > 0;
    if (isOther) return endPage();
    command(kWindowStep, [&] { code_.u8(0); });
    page_.message = page_.text = false;
  }

  // --- Places.
  uint32_t labelOf(const std::string& name, bool leadsThere = true) {
    const auto [found, isNew] = labels_.try_emplace(name, Label{0, place_});
    if (isNew) found->second.number = newLabel();
    found->second.named |= leadsThere;
    return found->second.number;
  }

  void resolve() {
    for (const auto& [name, label] : labels_) {
      const bool isThere = places_[label.number] != kNowhere;
      if (isThere && !label.named)
        project_.mention(kIdleLabel, {Expression::kText, label.firstMention, name}, ownName());
      if (isThere || unread_) continue;
      Guess guess(name);
      for (const auto& [part, facts] : parts_) guess.offer(part);
      const std::string meant = text_.find("　*" + name) != text_.npos ? "; a wide blank stands before its *"
                                : project_.hasScript(name) ? "; [script call \"" + name + "\"] runs the script"
                                                           : guess.text();
      attempt([&] { label.firstMention.fail("there is no label '" + name + "' in this scene" + meant); });
    }
    if (!mistakes_.none()) return;
    linkPlaces();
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

  const std::string& text_;
  const SceneParts& own_;  // as an earlier reading has found them
  const std::map<std::string, SceneParts>& others_;
  size_t at_ = 0, lineAt_ = 0, column_ = 0;  // of the text; of the line there; of a command in its line
  Mistakes& mistakes_;
  bool odd_ = false;     // there are characters that games cannot show
  bool unread_ = false;  // a bracket without end may have begun a condition, or hidden one with its labels

  Page page_;
  std::optional<Expression> speaker_;  // whose words have not come yet
  const char* unseen_ = nullptr;       // why nobody comes to what follows
  std::vector<uint32_t> messages_;     // where each begins
  std::vector<Choice> pending_;
  uint32_t choices_ = 0;
  std::vector<uint32_t> choiceFlags_;

  SceneParts parts_;
  std::vector<std::string> open_;  // parts that have come no further than here
  std::vector<Block> blocks_;
  std::map<std::string, Label> labels_;
};

}  // namespace

static SceneFile readScene(ScriptProject& project, const std::string& fileName, const std::string& text,
                           const std::map<std::string, SceneParts>& others, Mistakes& mistakes) {
  bool odd = false;
  Mistakes own;
  SceneFile made = SceneMaker(project, fileName, text, {}, others, own).make(odd);
  if (odd) {  // all of them are told, and what else is wrong
    own = {};
    std::string readable = text;
    replaceUnknownCharacters(fileName, readable, own);
    SceneMaker(project, fileName, readable, {}, others, own).make(odd);
  }
  if (own.none()) made = SceneMaker(project, fileName, text, made.parts, others, own).make(odd);
  mistakes.add(own);
  return made;
}

SceneFile makeScene(ScriptProject& project, const std::string& fileName, const std::string& text) {
  Mistakes mistakes;
  SceneFile made = readScene(project, fileName, text, {}, mistakes);
  mistakes.tell();
  return made;
}

std::map<std::string, SceneFile> makeScenes(ScriptProject& project, const std::map<std::string, std::string>& sources) {
  std::map<std::string, SceneFile> scenes;
  std::map<std::string, SceneParts> parts;
  Mistakes mistakes;
  for (const auto& [name, text] : sources)
    parts[inCapitals(name)] = readScene(project, name + ".scene", text, {}, mistakes).parts;
  mistakes.tell();
  spreadReturns(parts);
  for (const auto& [name, text] : sources) scenes[name] = readScene(project, name + ".scene", text, parts, mistakes);
  mistakes.tell();
  return scenes;
}

Bytes sceneList(const std::map<std::string, SceneFile>& scenes) {
  ByteWriter list;
  list.u32(static_cast<uint32_t>(scenes.size()));
  for (const auto& [name, scene] : scenes) {
    writeName(list, toUpper(fromUtf8(name)));
    list.u32(scene.flags);
    list.u32(0);
  }
  return list.take();
}

}  // namespace vn::gamekit
