/*
 * Runs the text and commands of the open scene file. Execute reads from the cursor in
 * scene_.files, adds text to gathered, and gives commands to runCommand and code to runCodeBlock;
 * both return nothing to go on, or the result that ends Execute. The built-in operations print,
 * branch and load here, while the others go to handlers. Defer writes commands into the page
 * itself, and RunDeferred runs them from there later. Expressions, code blocks and whole scripts
 * share context_ and end in runToEnd, which lets frames pass while they yield.
 */
#include "scenario/nvs/scene_interpreter.h"

#include <algorithm>
#include <functional>

#include "base/text.h"
#include "display/images/ygp_plugin_host.h"
#include "framework/frame_runner.h"
#include "framework/stop_state.h"
#include "platform/encoding.h"
#include "platform/log.h"
#include "scenario/engine/game.h"
#include "scenario/engine/press_owner.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/scene_operations.h"
#include "scenario/nvs/scene_scan.h"

namespace vn {

namespace {

constexpr uint32_t kStackWords = 8192;
constexpr size_t kLongestPage = 16384;             // with its commands
constexpr uint32_t kCommandsWithoutFrame = 20000;  // a scene that goes in circles must not keep the program from ending

// These have to be the lowest operation numbers, with kUnloadScript the highest among them:
// runCommand tells them from those with a handler by that one comparison.
enum BuiltIn : uint32_t {
  kBranchUnless = sceneOperation("BranchUnless"),
  kNop = sceneOperation("Nop"),
  kPrintNumber = sceneOperation("PrintNumber"),
  kPrintText = sceneOperation("PrintText"),
  kCall = sceneOperation("Call"),
  kJump = sceneOperation("Jump"),
  kReturn = sceneOperation("Return"),
  kLoadScript = sceneOperation("LoadScript"),
  kUnloadScript = sceneOperation("UnloadScript")  // the last one
};

constexpr bool waitsForReader(uint32_t operation) {
  return operation == sceneOperation("EndPage") || operation == sceneOperation("Choice") ||
         operation == sceneOperation("WaitChoice");
}

}  // namespace

SceneInterpreter::SceneInterpreter(NvsScene& scene) : scene_(scene), context_(scene.game.scripts, kStackWords) {}

// Spans the whole file rather than its rest, so positions are offsets in the file, which moveTo
// turns back into addresses. With the file at 1000 and the cursor at 1040 the position is 40.
ByteReader SceneInterpreter::reader() const {
  const TobFile& files = scene_.files;
  const uint32_t size = files.end() - files.begin();
  ByteReader in({scene_.game.world.memory.base() + files.begin(), size});
  in.seek(files.cursor - files.begin());
  return in;
}

void SceneInterpreter::moveTo(const ByteReader& in) {
  scene_.files.cursor = scene_.files.begin() + static_cast<Address>(in.position());
}

std::optional<int> SceneInterpreter::fail(const char* reason) {
  const TobFile& files = scene_.files;
  logError("Scene stopped: " + std::string(files.name()) + ", offset " + std::to_string(files.cursor - files.begin()) +
           ": " + reason);
  return kSceneFailed;
}

bool SceneInterpreter::gather(std::string_view text) {
  gathered.text += text;
  return gathered.text.size() <= kLongestPage;
}

// While a handler runs this is its own command, so going on from here repeats it; while a code
// block runs it is the place behind the block, which is not repeated.
Address SceneInterpreter::place() const { return next_ ? next_ : scene_.files.cursor; }

bool SceneInterpreter::passesWaits() const {
  return chain_ != 0 || scene_.run.IsHurried(SceneRun::kSkipMode | SceneRun::kSkipKey);
}

int SceneInterpreter::Execute() {
  if (!scene_.files.running()) return kSceneNotOpen;
  // Calls above this depth were made during this run. runCommand uses it to pass over their pages
  // while rereading, and a return below it ends the rereading.
  callsAtBegin_ = scene_.files.openCalls();
  StopState& stop = scene_.game.stop;
  for (;;) {
    // Made anew on each turn, since a command may have moved the cursor or changed the file.
    ByteReader in = reader();
    const std::string_view rest = asText(in.bytes(in.left()));
    // Goes by whole characters, because the second byte of a Shift-JIS character can equal '[':
    // the long vowel sign is 0x81 0x5B.
    size_t length = 0;
    while (length < rest.size() && rest[length] != '[' && rest[length] != '\0') length += characterLength(rest, length);
    if (!gather(rest.substr(0, length))) return *fail("a page has too much text");
    scene_.files.cursor += static_cast<Address>(length);
    if (length == rest.size() || rest[length] == '\0') return kSceneOk;

    const char kind = length + 1 < rest.size() ? rest[length + 1] : '\0';
    if (kind != ' ' && kind != 's') {  // a '[' that begins nothing makes the next character text
      // The bracket is dropped and the character behind it taken whole, so "[[" puts one '[' on
      // the page. If nothing follows, only the bracket is passed and the next turn ends the scene.
      const size_t next = kind == '\0' ? 0 : characterLength(rest, length + 1);
      if (!gather(rest.substr(length + 1, next))) return *fail("a page has too much text");
      scene_.files.cursor += static_cast<Address>(1 + next);
      continue;
    }
    if (++commands_ % kCommandsWithoutFrame == 0 && scene_.game.frames.RunFrame() == 0) return kSceneUnwinds;
    if (stop.called()) {  // those that draw take their time
      stop.Answered();
      if (!scene_.game.frames.LookAround()) return kSceneUnwinds;
    }
    in = reader();
    // Behind the '[' and its kind. Both calls get a copy of the reader, so they have to move the
    // cursor themselves when the scene goes on.
    in.skip(2);
    if (const std::optional<int> result = kind == ' ' ? runCommand(in) : runCodeBlock(in)) return *result;
  }
}

// What has been read of the page, or what comes next. The sign that opens a speech leads nobody there when a command
// stands behind it, as a name.
std::string SceneInterpreter::pageBegin() const {
  constexpr size_t kMost = 24;
  std::string_view text = gathered.text;
  // A page may begin with deferred commands. Each is a 0 byte, a '[' and a record that begins with
  // its length, so two bytes go here and SkipDeferred takes the rest.
  while (text.size() > 1 && text[0] == '\0') {
    text.remove_prefix(2);
    SkipDeferred(text);
  }
  text = text.substr(0, text.find('\0'));
  ByteReader all = reader();
  const size_t from = all.position();
  all.seek(0);
  SceneScan scan(all.bytes(all.left()), from);
  const std::string opening = sjis("「");
  const auto leadsThere = [&] { return !text.empty() && text != "\"" && text != opening; };
  for (SceneScan::Item item; !leadsThere() && (item = scan.next()) != SceneScan::Item::kEnd;)
    if (item == SceneScan::Item::kText) text = scan.text;
  // Only whole characters are taken, so the last one may pass the limit: at 23 bytes a character
  // of two still fits and makes 25.
  size_t length = 0;
  while (length < std::min(text.size(), kMost)) length += characterLength(text, length);
  return std::string(text.substr(0, length)) + (length < text.size() ? "..." : "");
}

std::string SceneInterpreter::placeFor(std::string_view command, const std::string& page) const {
  std::string line = "in " + std::string(scene_.files.name());
  if (!command.empty()) line += ", [" + std::string(command) + "]";
  const std::string text = page.empty() ? pageBegin() : page;
  return text.empty() ? line : line + " at \"" + text + "\"";
}

// The operation's number, its condition, the length to what follows the command, and its arguments. The length counts
// from its own place.
std::optional<int> SceneInterpreter::runCommand(ByteReader in) {
  const uint32_t operation = in.u32();
  Word condition = 1;
  const uint8_t kind = in.u8();
  if (kind != kUnconditional && !readValue(in, static_cast<SceneSource>(kind), condition))
    return fail("a condition cannot be evaluated");
  // A branch is taken when its value is 0. With the condition turned round, 0 lets the command run
  // and anything else passes over it like any command whose condition fails.
  if (operation == kBranchUnless) condition = !condition;
  if (!condition) {
    // A length of 40 that stands at 100 leads to 140. The arguments are passed unread, so
    // expressions in them do not run for a command whose condition fails.
    const size_t at = in.position();
    if (!in.seek(at + in.u32())) return fail("a command is damaged");
    moveTo(in);
    return std::nullopt;
  }
  // The page may be gone when one that waits for the reader tells of it.
  const std::string page = waitsForReader(operation) ? pageBegin() : "";
  // A waiting command is told by the words remembered from its page, and others by their name.
  const auto tell = [&] {
    const bool isNamed = page.empty() && operation < kSceneOperationCount;
    return placeFor(isNamed ? kSceneOperationNames[operation] : "", page);
  };
  const LogOrigin origin(std::ref(tell));
  in.skip(4);
  std::vector<SceneArg> values(in.u8());
  for (SceneArg& value : values)
    if (!readArgument(in, value)) return fail("an argument cannot be evaluated");
  const SceneOperationEntry* entry = findSceneOperation(operation);
  if (!in.ok() || !entry) return fail("a command is damaged");
  // While rereading, deeds are not done a second time. The arguments have been read by now, so
  // `in` stands behind the command and the cursor can go there.
  if (operation > kUnloadScript && scene_.run.rereads()) {
    // Pages that the message has called were read before as well.
    const bool page = scene_.files.openCalls() > callsAtBegin_ && waitsForReader(operation);
    // The text of a page that is passed over must not run into the next one.
    if (page) gathered = {};
    if (page || entry->role == SceneRole::kDeed) {
      moveTo(in);
      return std::nullopt;
    }
  }

  const TobFile& files = scene_.files;
  const Address command = files.cursor;
  // Has to come before the command runs: a jump or a handler may set the cursor, and moving it
  // afterwards would undo that.
  moveTo(in);
  ScriptMemory& memory = scene_.game.world.memory;
  const SceneArgs args(memory, std::move(values));
  std::optional<int> result;
  if (operation <= kUnloadScript) {
    result = runBuiltIn(operation, args);
  } else {
    // A handler goes on with a chain by changing chain_. If it was 2 and still is, the chain is
    // over and becomes 0; if it is 3 now, it stays.
    const uint32_t chain = chain_;
    next_ = command;
    waiting_ = true;
    const int code = entry->handler(scene_, args);
    next_ = 0;
    waiting_ = false;
    if (chain_ == chain) chain_ = 0;
    if (code != kSceneOk) result = code < kSceneUnwinds ? kSceneFailed : code;
  }
  // A bad address shows only after the command has run. The cursor goes back to the command so
  // that the log tells its offset, unless the scene was closed meanwhile.
  if (memory.takeFault()) {
    if (files.running()) scene_.files.cursor = command;
    return fail("a command was given a bad address");
  }
  return result;
}

std::optional<int> SceneInterpreter::goTo(Address place) {
  if (!place) return kSceneFailed;  // the log tells what is not there
  scene_.files.cursor = place;
  return std::nullopt;
}

// Of the same message: it is read when that is.
bool SceneInterpreter::textFollows(Address place) const {
  if (!place) return false;
  ByteReader all = reader();
  all.seek(0);
  // Goes straight down the file, without evaluating conditions or following branches.
  SceneScan scan(all.bytes(all.left()), place - scene_.files.begin());
  for (SceneScan::Item item; (item = scan.next()) != SceneScan::Item::kEnd;) {
    if (item == SceneScan::Item::kText) return true;
    if (item != SceneScan::Item::kCommand) continue;
    // Numbers and texts printed by a command stand on the page like written text.
    if (scan.operation == kPrintNumber || scan.operation == kPrintText) return true;
    if (scan.operation == kJump || scan.operation == kReturn || waitsForReader(scan.operation) ||
        scan.operation == sceneOperation("MessageId"))
      return false;
  }
  return false;
}

std::optional<int> SceneInterpreter::runBuiltIn(uint32_t operation, const SceneArgs& args) {
  TobFile& files = scene_.files;
  const auto target = [&] {
    // The first argument is an offset or a label, depending on its type, and the second the file.
    // Naming a file also sets messageId to -1, so whoever needs the old number has to read it
    // before calling this.
    SceneTarget target{.file = std::string(args.text(1)), .label = {}, .offset = 0};
    if (args.at(0).type == SceneArg::kPlace)
      target.offset = args.number(0);
    else
      target.label = args.text(0);
    if (!target.file.empty()) scene_.state.run.messageId = -1;
    return target;
  };
  // Text that ends here stands on a page with another message, at whose end only that one is marked.
  const auto leaveMessage = [&] {
    if (!gathered.text.empty() && scene_.state.run.messageId != files.callingMessage()) scene_.run.MarkRead();
  };
  switch (operation) {
    case kNop:
      return std::nullopt;
    case kPrintNumber:
      return gather(std::to_string(args.number(0))) ? std::nullopt : fail("a page has too much text");
    case kPrintText:
      return gather(args.text(0)) ? std::nullopt : fail("a page has too much text");
    case kCall: {
      // Read before target() can reset it, since kReturn needs the number to take up the calling
      // message again.
      const int32_t message = scene_.state.run.messageId;
      return goTo(files.Call(target(), message));
    }
    case kJump:
      // Before target(), because the comparison in leaveMessage needs the messageId that target()
      // may reset.
      leaveMessage();
      return goTo(files.Jump(target()));
    case kReturn: {
      if (files.openCalls() == 0) return kSceneOk;  // nobody has called: the scene ends
      leaveMessage();
      // The message that has called goes on, as new as it was.
      const SceneTarget back = target();
      int32_t message = -1;
      const Address place = files.Return(back, &message);
      // A return that names a file leads elsewhere, so the calling message is taken up again only
      // without one.
      if (message >= 0 && back.file.empty()) {
        scene_.run.EnterMessage(message);
        // With no text gathered and none to follow, no page will end this message, so it is marked
        // here.
        if (gathered.text.empty() && !textFollows(place)) scene_.run.MarkRead();
      }
      // If Execute began at depth 2, coming back to depth 1 leaves what was to be read again.
      if (files.openCalls() < callsAtBegin_ && scene_.run.rereads()) scene_.run.EndRereading();
      return goTo(place);
    }
    case kLoadScript:
      files.Preload(args.text(0));
      return std::nullopt;
    case kUnloadScript:
      files.Unload(args.text(0));
      return std::nullopt;
    default:
      // This is the branch, whose argument is an offset in the same file. One equal to the size is
      // let through and leads to the end, where Execute finds nothing more to read.
      if (args.at(0).value > files.end() - files.begin()) return fail("a branch leads out of the scene");
      return goTo(files.begin() + args.at(0).value);
  }
}

// A variable is given by its place in the table of all variables, and the element's number.
bool SceneInterpreter::readValue(ByteReader& in, SceneSource source, Word& value) {
  const ScriptEngine& scripts = scene_.game.scripts;
  switch (source) {
    case SceneSource::kConstant:
      value = in.u32();
      return in.ok();
    case SceneSource::kVariable: {
      const auto& variables = scripts.variables.entries();
      const uint32_t index = in.u32(), element = in.u32();
      if (index >= variables.size()) return false;
      const UserVariables::Entry& variable = variables[index];
      const uint64_t words = variable.type == 1 ? 1 : variable.size / 4;  // a reference: the address
      // A variable of 12 bytes has 3 words, so elements 0 to 2 pass. Index and element are tested
      // before memory is read.
      if (element >= words) return false;
      value = scripts.memory.word(variable.pointer + 4 * element);
      return in.ok();
    }
    case SceneSource::kExpression:
      // The code leaves its value in an engine variable that each expression uses, so it is
      // fetched before another one can run. runCode also moves `in` behind the links, where the
      // next argument begins.
      if (runCode(in, in.u16(), true) != kSceneOk) return false;
      value = scripts.memory.word(scripts.engineVariable(EngineVariable::kRetNvsExp));
      return true;
    default:
      return false;
  }
}

bool SceneInterpreter::readArgument(ByteReader& in, SceneArg& arg) {
  const uint8_t type = in.u8();
  // Nothing follows the type of an omitted argument, and an untyped one is a bare constant with no
  // byte for its source.
  if (type == SceneArg::kOmitted) return in.ok();
  if (type == SceneArg::kUntyped) return readValue(in, SceneSource::kConstant, arg.value);
  arg.type = type;
  const auto source = static_cast<SceneSource>(in.u8());
  if (source != SceneSource::kText) return readValue(in, source, arg.value);
  arg.type |= 2;
  const size_t length = in.u16(), at = in.position();
  arg.text = in.fixedText(length);
  // Besides the text itself the argument carries its address in script memory. An empty text gets
  // none.
  if (length > 0) arg.value = scene_.files.begin() + static_cast<Address>(at);
  return in.ok();
}

// Follows the file, not the story: what a branch names may never be shown. At damage it stops; Execute will tell.
void SceneInterpreter::DecodeAhead() const {
  const ByteReader in = reader();
  ByteReader all = in;
  all.seek(0);
  SceneScan scan(all.bytes(all.left()), in.position());
  for (SceneScan::Item item; (item = scan.next()) != SceneScan::Item::kEnd;) {
    if (item != SceneScan::Item::kCommand) continue;
    if (scan.operation == sceneOperation("EndPage")) return;
    // Any text may be the name of an image, so each is offered without asking what its command
    // does.
    for (const SceneArg& arg : scan.arguments)
      if (arg.isText()) scene_.game.images.DecodeAhead(arg.text);
  }
}

// Code is linked where it lies, when it runs for the first time. `in` stands at the code and is moved behind its links.
// Expressions have short tables.
int SceneInterpreter::runCode(ByteReader& in, uint32_t size, bool expression) {
  ScriptEngine& scripts = scene_.game.scripts;
  const Address code = scene_.files.begin() + static_cast<Address>(in.position());
  in.skip(size);
  // Behind the code lie a flag byte, the size of the links, and the links. The size counts from
  // its own place: 30 at offset 200 leads to 230.
  const size_t flagAt = in.position();
  const bool linked = in.u8() != 0;
  const size_t linksAt = in.position();
  const uint32_t linksSize = expression ? in.u16() : in.u32();
  if (!in.ok() || size < 4) return kSceneFailed;
  if (!linked) {
    ByteReader links = in;
    if (!scripts.LinkTables(links, code, size, expression ? ScriptVm::Counts::kBytes : ScriptVm::Counts::kWords))
      return kSceneFailed;
    // The mark is kept in the loaded file, so loops and later calls find the code linked. After a
    // failure it stays 0.
    scripts.memory.store<uint8_t>(scene_.files.begin() + static_cast<Address>(flagAt), 1);
  }
  if (!in.seek(linksAt + linksSize)) return kSceneFailed;
  // Code can start while other code of the same context is under way, as an expression among a
  // command's arguments. Putting the position back lets the outer one go on where it was.
  const ScriptContext::Position position = context_.position();
  const LogOrigin origin([&] { return scripts.runningCommand(context_); });  // of what it calls
  const int result = runToEnd(context_.CallFunction(code), 0);
  context_.setPosition(position);
  return result;
}

std::optional<int> SceneInterpreter::runCodeBlock(ByteReader in) {
  const uint32_t size = in.u32();
  ByteReader behind = in;
  // The additional byte is the flag between the code and the size of its links. The place behind
  // the block has to be known before the code runs, for skipping it and for place().
  behind.skip(size_t{size} + 1);
  const size_t linksAt = behind.position();
  behind.seek(linksAt + behind.u32());
  // Script code is not repeated while rereading. If its lengths are damaged, it goes on to
  // runCode, whose failure is then told.
  if (scene_.run.rereads() && behind.ok()) {
    moveTo(behind);
    return std::nullopt;
  }
  const LogOrigin origin([this] { return placeFor("script", ""); });
  next_ = scene_.files.begin() + static_cast<Address>(behind.position());
  const int result = runCode(in, size, false);
  next_ = 0;
  if (result == kSceneFailed || result > kSceneOk) return fail("its script code is damaged, or failed");
  if (result != kSceneOk) return kSceneUnwinds;
  // The cursor has stood at the block until now, so that a failure tells the block's offset.
  moveTo(in);
  return std::nullopt;
}

int SceneInterpreter::RunSobScript(std::string_view name) {
  const LogOrigin origin([&] { return "in the script " + std::string(name); });
  const ScriptContext::Position position = context_.position();
  if (scene_.game.scripts.LoadScriptFile(name, &context_) != 0) return 2;
  const LogOrigin command([&] { return scene_.game.scripts.runningCommand(context_); });
  // The 1 is the script just loaded; runToEnd unloads it, however it ends.
  const int result = runToEnd(context_.Step(), 1);
  context_.setPosition(position);
  return result;
}

// Lets frames pass while the code yields, and serves its requests. `scripts` are loaded already that belong to the
// code; however it ends, they and those that it calls are unloaded again. Blocks of code have none and may not jump.
int SceneInterpreter::runToEnd(StepResult step, int scripts) {
  ScriptEngine& engine = scene_.game.scripts;
  // The number of scripts at which the code itself is at its end: 0 for blocks and expressions, 1
  // for RunSobScript. Anything above are scripts that it has called.
  const int own = scripts;
  PressOwner presses(scene_.game.screenInput);
  const auto leave = [&](int result) {
    for (; scripts > 0; --scripts) engine.UnloadScript();
    return result;
  };
  const auto refuse = [&](int result, const char* message) {
    ShowSceneError(scene_.game, sjis(message));
    return leave(result);
  };
  for (;; step = context_.Step()) {
    if (step == StepResult::kFailed) return leave(kSceneFailed);
    const ScriptEngine::Request request = engine.request;
    if (request == ScriptEngine::Request::kEnd) return leave(kSceneUnwinds);  // the game loop serves it
    // Taken off before it is served, so that it is not served again after the next step. kEnd has
    // left above with its request still standing.
    engine.request = ScriptEngine::Request::kNone;
    switch (request) {
      case ScriptEngine::Request::kCall:
        // The place to come back to is saved before the load moves the context into the called
        // script; it is taken back when that one ends.
        if (!context_.PushInstructionPointer()) return leave(kSceneFailed);
        if (engine.LoadScriptFile(engine.requestedScript, &context_) != 0)
          return refuse(1, "Call命令でスクリプトのロードに失敗");
        ++scripts;
        presses.BeginNext();
        break;
      case ScriptEngine::Request::kJump:
        if (own == 0) return refuse(3, "システムスクリプト中でJump命令は使用できません");
        presses.End(scripts);
        presses.BeginNext();
        // `scripts` follows each unload and load at once, so that after a failed load leave()
        // unloads just those that are still there.
        engine.UnloadScript();
        --scripts;
        if (engine.LoadScriptFile(engine.requestedScript, &context_) != 0)
          return refuse(2, "Jump命令でスクリプトのロードに失敗");
        ++scripts;
        break;
      default:
        if (step == StepResult::kYielded) {
          if (scene_.game.frames.RunFrame() == 0) return leave(kSceneUnwinds);
          presses.PassFrame(scripts);
          break;
        }
        presses.End(scripts);
        // With one script of its own and one called, the count is 2. The end of the called one
        // brings it to 1 and its caller goes on; the next end finishes the run.
        if (scripts == own) {
          presses.BeginNext();
          return leave(kSceneOk);
        }
        engine.UnloadScript();
        --scripts;
        if (!context_.PopInstructionPointer()) return leave(kSceneFailed);
    }
  }
}

// Its length, itself included, the operation, the number of arguments, and for each its type and its value, or for a
// text its length with the 0 byte, and the text.
int SceneInterpreter::Defer(uint32_t operation, std::initializer_list<SceneArg> arguments) {
  ByteWriter record;
  // The 0 byte parts commands from text, which is how TextsOf and pageBegin find them. The length
  // is given because the literal begins with that 0.
  record.text({"\0[", 2});
  const size_t lengthAt = record.position();
  // Filled in at the end, when the size is known. One number as argument makes 4 + 4 + 4 + 1 + 4 =
  // 17; the two bytes in front do not count.
  record.u32(0);
  record.u32(operation);
  record.u32(static_cast<uint32_t>(arguments.size()));
  for (const SceneArg& arg : arguments) {
    record.u8(arg.type);
    if (!arg.isText()) {
      record.u32(arg.value);
      continue;
    }
    record.u32(static_cast<uint32_t>(arg.text.size() + 1));
    record.zeroText(arg.text);
  }
  record.patch(lengthAt, static_cast<uint32_t>(record.position() - lengthAt));
  gathered.text += asText(record.data());
  return kSceneOk;
}

void SceneInterpreter::SkipDeferred(std::string_view& text) {
  // `text` has to begin at the length, behind the 0 and the '['. A length below 4 could not hold
  // even itself, so the rest of the page is dropped; one that is too large takes what is left.
  const uint32_t length = ByteReader(asBytes(text)).u32();
  text.remove_prefix(length < 4 ? text.size() : std::min<size_t>(length, text.size()));
}

// A page of "ab", a command and "cd" gives "ab" and "cd"; a command at the very beginning leaves
// no empty text. The results point into `page`, which has to outlive them.
std::vector<std::string_view> SceneInterpreter::TextsOf(std::string_view page) {
  std::vector<std::string_view> texts;
  while (!page.empty()) {
    const size_t end = std::min(page.find('\0'), page.size());
    if (end > 0) texts.push_back(page.substr(0, end));
    page.remove_prefix(std::min(end + 2, page.size()));
    if (!page.empty()) SkipDeferred(page);
  }
  return texts;
}

int SceneInterpreter::RunDeferred(std::string_view& text) {
  ByteReader in(asBytes(text));
  // `text` moves on before anything is tested, so the caller stands behind the record even when it
  // is refused.
  SkipDeferred(text);
  in.skip(4);
  const uint32_t operation = in.u32();
  std::vector<SceneArg> values;
  // The first failed read ends the loop, so a damaged count cannot make it run on.
  for (uint32_t count = in.u32(); count > 0 && in.ok(); --count) {
    SceneArg& arg = values.emplace_back();
    arg.type = in.u8();
    if (arg.isText())
      arg.text = in.fixedText(in.u32());
    else
      arg.value = in.u32();
  }
  const SceneOperationEntry* entry = findSceneOperation(operation);
  if (!in.ok() || !entry || entry->role != SceneRole::kInText) return kSceneFailed;  // pages come from saves, too
  ScriptEngine& scripts = scene_.game.scripts;
  // The old value is put back afterwards, so a deferred command inside another does not clear the
  // mark of the outer one.
  const bool outer = std::exchange(runsDeferred_, true);
  const int result = entry->handler(scene_, SceneArgs(scripts.memory, std::move(values)));
  runsDeferred_ = outer;
  // Scripts find the result in the variable that also holds the value of expressions.
  scripts.memory.setWord(scripts.engineVariable(EngineVariable::kRetNvsExp), static_cast<Word>(result));
  return result;
}

}  // namespace vn
