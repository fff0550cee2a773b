// Machine code does what the interpreter does: the same scripts run both ways, and leave the same memory, answers and
// log. Other processors have no translator.
#if defined(__x86_64__)
#include "scenario/vm/script_native_code.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "platform/log.h"
#include "scenario/vm/command_names.h"
#include "scenario/vm/operations.h"
#include "scenario/vm/script_vm.h"

namespace vn {
namespace {

using namespace code;

// Writes script files word by word, runs them on a small script machine with memory and a few
// commands, and compares what the interpreter and the machine code leave behind. A script goes
// from words and links to bytes, into the host's files by name, and then through loading, a few
// steps and unloading, while one string gathers results, positions, log lines and the script's
// final bytes. Random scripts come from a seeded author, so equal seeds give equal scripts. Both
// machines must live through the same scripts, since what one script leaves in memory can change
// the next.
constexpr uint32_t kStackWords = 24;

// A script file of words. A `Link` is a word that the machine fills in.
struct ScriptFile {
  // The order matters: `bytes` writes one table for each value, in this order and without a name,
  // so a swapped pair would send links to the wrong table.
  enum Table { kVariables, kCommands, kEngineVariables, kLibrary, kLocal, kTables };
  std::vector<Word> words;
  uint32_t operationBytes = 0;
  std::vector<std::pair<uint32_t, uint32_t>> links[kTables];

  // Takes the position in words but stores it in bytes. `value` is kept as it comes, so a local
  // target must already be in bytes: link(2, kLocal, 20) makes word 2, at byte 8, point to byte 20
  // of the file.
  void link(uint32_t word, Table table, uint32_t value) { links[table].emplace_back(word * 4, value); }
  // Sizes go into the header in bytes and tables begin with a count of pairs. An empty table still
  // writes its zero count, since the reader finds the next table only by having passed this one.
  Bytes bytes(const char* magic) const {
    ByteWriter file;
    file.text(magic);
    file.u32(0);
    file.u32(operationBytes);
    file.u32(static_cast<uint32_t>(words.size()) * 4);
    for (const Word word : words) file.u32(word);
    for (const auto& table : links) {
      file.u32(static_cast<uint32_t>(table.size()));
      for (const auto& [at, value] : table) {
        file.u32(at);
        file.u32(value);
      }
    }
    file.u32(0);
    return file.take();
  }
};

// A script machine without a game. Its commands read and write memory, and run other scripts.
struct Machine : ScriptHost {
  // The mode is chosen before the first file is loaded, so the library is loaded under it as well.
  Machine(bool native, const Bytes& library) {
    EXPECT_EQ(vm.SetNativeMode(native), 0);
    files["LIB"] = library;
    EXPECT_EQ(vm.LoadInitFiles("", "", "LIB"), 0);
  }

  // Runs the file "MAIN" for a few steps. All that can be seen of it; empty when it jumps without end, where that is
  // looked for: the machine is then called at each jump.
  std::string play(bool mayBeEndless = false) {
    std::string seen;
    jumpsLeft = 10000;
    const LogListener listener([&](Level, const std::string& line) { seen += line + "\n"; });
    commandsLeft = 100;
    // A script can stop with words still on the stack. Left there, they would shift the stack
    // positions that the next script reports.
    context.emptyStack();
    EXPECT_EQ(vm.LoadScript("MAIN", &context), 0);
    // Taken before the first step, because a command may unload the script or load another one,
    // and then the current code is no longer that of "MAIN".
    const Address code = vm.GetCurrentCode();
    StepResult result = StepResult::kYielded;
    // Four steps are enough to see a script go on after a yield, and they bound one that yields
    // forever.
    for (int step = 0; step < 4 && result == StepResult::kYielded && !stop.insists(); ++step) {
      if (mayBeEndless) stop.Call();
      result = context.Step();
      // Leaves early, with the script still loaded and the stop still insisted on. Such a machine
      // cannot be played again, so the caller must throw it away.
      if (jumpsLeft <= 0) return {};
      const auto [ip, sp] = context.position();
      // The position is told relative to the start of the script, so the text does not depend on
      // where the script was loaded.
      seen += std::to_string(static_cast<int>(result)) + " at " + std::to_string(ip - code) + ", stack " +
              std::to_string(sp) + "\n";
    }
    // Scripts write into their own operands and data, so the bytes of the block are part of the
    // result. They have to be read before the script is unloaded.
    seen += std::string(reinterpret_cast<const char*>(world.memory.view(code, 1)), world.memory.blockSize(code));
    vm.UnloadScript();
    // The loop above takes no step at all while the stop insists, so a stop from this script must
    // not last into the next.
    stop.Restarted();
    return seen;
  }

  std::string_view memory() const {
    return {reinterpret_cast<const char*>(world.memory.base() + ScriptMemory::kFirst),
            world.memory.limit() - ScriptMemory::kFirst};
  }

  bool loadFile(std::string_view name, MemoryBlock& file) override {
    const auto found = files.find(std::string(name));
    if (found == files.end()) return false;
    file = MemoryBlock(heapBlocks(), static_cast<uint32_t>(found->second.size()));
    std::copy(found->second.begin(), found->second.end(), file.data());
    return true;
  }

  void lookAround() override {
    if (--jumpsLeft <= 0) stop.Insist();
  }
  // Ninety-nine calls in one play do their work and the hundredth insists on a stop. Nested
  // scripts draw on the same count, so scripts that call each other through commands come to an
  // end too. Only the remainder by 8 chooses the behaviour, so any command number that a random
  // script holds does something.
  int32_t callCommand(int number, const Args& args) override {
    if (--commandsLeft <= 0) {
      stop.Insist();
      return 0;
    }
    switch (number % 8) {
      case 0:
        world.memory.setWord(args.word(0), args.word(1));
        return 1;
      case 1:
        // The address may be any word at all, so memory is asked for all 20 bytes first, and
        // nothing is written when it has no such range.
        if (uint8_t* to = world.memory.at(args.word(0), 20)) std::memset(to, args.byte(1), 20);
        return 2;
      case 2: {  // as scenes do it
        ScriptContext inner(vm, kStackWords);
        return static_cast<int32_t>(inner.CallFunction(args.word(0)));
      }
      case 3: {
        ScriptContext inner(vm, kStackWords);
        if (vm.LoadScript("CHILD", &inner) != 0) return -1;
        const StepResult result = inner.Step();
        vm.UnloadScript();
        return static_cast<int32_t>(result);
      }
      case 4:
        if (throws) throw std::runtime_error("of a command");
        return static_cast<int32_t>(args.word(0));
      case 5:  // also what runs now, and its caller
        if (args.word(0) % 4 == 0) vm.UnloadScript();
        return 5;
      default:
        return static_cast<int32_t>(args.word(0) + static_cast<Word>(number));
    }
  }

  std::map<std::string, Bytes> files;
  // The order of these members matters: the machine is built with the world and the stop, and the
  // context with the machine, so each must be there before the next and outlive it.
  ScriptWorld world;
  StopState stop;
  ScriptVm vm{world, *this, stop};
  ScriptContext context{vm, kStackWords};
  int commandsLeft = 0, jumpsLeft = 0;
  bool throws = false;
};

// Writes scripts that nobody would write. Results go to data, to operands of other operations, and now and then to any
// word at all. Most jumps lead to a command, of which there are only so many.
class RandomAuthor {
 public:
  RandomAuthor(uint32_t seed, Address stack) : random_(seed), stack_(stack) {}

  ScriptFile write(uint32_t operations, uint32_t librarySize) {
    file_ = {};
    labels_.clear(), starts_.clear(), operands_.clear();
    librarySize_ = librarySize;
    // The first and then every seventh operation is a command, and the second is a kSet. `oneOf`
    // divides by the size of its list, so jumps need at least one label and writes at least one
    // value operand to choose from. Of 8 operations, numbers 0 and 7 are commands.
    std::vector<Word> plan;
    for (uint32_t i = 0; i < operations; ++i)
      plan.push_back(i % 7 == 0 ? Word{kCommand} : i == 1 ? Word{kSet} : operation());
    plan.push_back(kReturn);
    // All words get their places before any gets its contents, since a jump or a write may aim at
    // an operation further on, whose position is known only when the whole plan is laid out.
    for (const Word each : plan) place(each);
    file_.operationBytes = static_cast<uint32_t>(file_.words.size()) * 4;
    firstData_ = static_cast<uint32_t>(file_.words.size());
    file_.words.resize(firstData_ + kData);

    for (size_t i = 0; i < starts_.size(); ++i) fill(starts_[i], plan[i]);
    for (uint32_t i = 0; i < kData; ++i) value(firstData_ + i, 2);
    return file_;
  }

 private:
  static constexpr uint32_t kData = 16;
  // What the operands of an operation are: a value, an address to read from or to write to, the address of a pointer, a
  // jump's target, a slot, bytes of the stack, an index, a command and its arguments.
  static constexpr const char* kRoles[] = {
      "",    "",    "v",   "w",   "t",   "caw", "t",  "i",  "v",   "r",   "w",   "b",   "b",   "vvw", "vvw", "vvw",
      "vvw", "vvw", "vvw", "vvw", "vvw", "vvw", "vw", "vw", "vvw", "vvw", "w",   "w",   "s",   "s",   "vt",  "vw",
      "rw",  "vp",  "vs",  "sw",  "rs",  "ss",  "sw", "pw", "sw",  "vvw", "vvw", "vvw", "vvw", "vvw", "vvw"};

  // The plain remainder is slightly uneven, which does no harm here, and unlike the standard
  // distributions it gives the same numbers with each standard library.
  uint32_t below(uint32_t bound) { return random_() % bound; }
  template <class T>
  T oneOf(const std::vector<T>& from) {
    return from[below(static_cast<uint32_t>(from.size()))];
  }

  Word operation() {
    switch (below(8)) {
      case 0:
        // Once in 200 draws the word is no operation at all, so both ways must also agree on how
        // they refuse one.
        return below(200) ? below(kOperationCount) : kOperationCount + below(9);
      case 1:
        return below(3) ? kJumpIfZero : kPush + below(5);
      case 2:
        return kLess + below(6);
      case 3:
      case 4:
        return kCopy;
      case 5:
        return kSet + below(10);
      default:
        return kAdd + below(15);
    }
  }

  void place(Word operation) {
    const auto at = static_cast<uint32_t>(file_.words.size());
    starts_.push_back(at);
    if (operation == kCommand) labels_.push_back(at);
    file_.words.push_back(operation);
    if (operation >= kOperationCount) return;
    for (const char* role = kRoles[operation]; *role; ++role) {
      // These operands are later offered as places to write to. A script then changes a value that
      // one of its operations is still to read, and machine code with the old value built in would
      // answer differently.
      if (*role == 'v') operands_.push_back(static_cast<uint32_t>(file_.words.size()));
      file_.words.push_back(0);
    }
    if (operation != kJumpTable) return;
    // The index already has its word from the role. Three targets and the end mark follow, six
    // words in all with the operation.
    file_.words.resize(file_.words.size() + 3);
    file_.words.push_back(kListEnd);
  }

  void fill(uint32_t at, Word operation) {
    if (operation >= kOperationCount) return;
    // Holds the roles above against the machine's own table of shapes. If an operation gained an
    // operand, the words here would slip out of step with it.
    ASSERT_EQ(std::strlen(kRoles[operation]), kShapes[operation].operands);
    for (const char* role = kRoles[operation]; *role; ++role) operand(++at, *role);
    if (operation == kJumpTable)
      for (int i = 0; i < 3; ++i) operand(++at, 't');
  }

  void operand(uint32_t at, char role) {
    const uint32_t kind = below(100);
    switch (role) {
      case 'v':
        return value(at, 10);
      case 'r':
      case 'p':
      case 'a':
        return kind < 90 ? local(at, dataWord()) : anywhere(at);
      case 'w':
        // Of 100 writes about 45 go to data, 49 into operands of other operations and 6 to
        // anywhere, which may overwrite operations themselves.
        return kind < 45 ? local(at, dataWord()) : kind < 94 ? local(at, oneOf(operands_) * 4) : anywhere(at);
      case 't':
        return kind < 94 ? local(at, oneOf(labels_) * 4) : kind < 98 ? local(at, oneOf(starts_) * 4) : anywhere(at);
      case 'c':
        return file_.link(at, ScriptFile::kCommands, below(kCommandCount));
      case 's':  // the last ones lead to the end of all addresses, and around it
        file_.words[at] = kind < 90 ? 4 + 4 * below(4) : kind < 95 ? below(200) : stack_ + below(16);
        return;
      case 'b':
        file_.words[at] = kind < 97 ? 4 * below(4) : random_();
        return;
      default:
        // The table has three targets, for 0 to 2, so an index of 3 asks for one that is not
        // there.
        file_.words[at] = below(4);
    }
  }

  uint32_t dataWord() { return (firstData_ + below(kData)) * 4; }
  void local(uint32_t at, uint32_t value) { file_.link(at, ScriptFile::kLocal, value); }
  void anywhere(uint32_t at) {
    const auto size = static_cast<uint32_t>(file_.words.size()) * 4;
    switch (below(8)) {
      case 0:
        file_.words[at] = random_();
        return;
      case 1:
        // Any byte, so the address need not be a multiple of 4.
        return local(at, below(size));
      case 2:
        if (librarySize_) return file_.link(at, ScriptFile::kLibrary, below(librarySize_ / 4) * 4);
        [[fallthrough]];
      default:
        return local(at, below(size / 4) * 4);
    }
  }
  // One of `addresses` is an address.
  void value(uint32_t at, uint32_t addresses) {
    // One address in four is a place to write to and one in four a jump's target, so a calculated
    // value can later serve as either.
    if (below(addresses) == 0) return below(2) ? local(at, dataWord()) : operand(at, below(2) ? 'w' : 't');
    // Values at the edges of signed arithmetic, division and shifts, where machine instructions
    // and C++ rules are most likely to part. They fill three plain values of four, and the last is
    // any word.
    constexpr Word kValues[] = {0, 1, 2, 3, 4, 8, 31, 33, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0xFFFFFFFE};
    file_.words[at] = below(4) ? kValues[below(std::size(kValues))] : random_();
  }

  std::mt19937 random_;
  const Address stack_;
  ScriptFile file_;
  std::vector<uint32_t> labels_, starts_, operands_;  // words
  uint32_t firstData_ = 0, librarySize_ = 0;
};

// What random scripts cannot tell.
TEST(ScriptNativeCode, StandsBesideTheScript) {
  ScriptFile script;
  script.words = {kCommand, 0, 0, 0, kReturn, 0};
  script.operationBytes = 20;
  script.link(1, ScriptFile::kCommands, 4);
  for (const uint32_t word : {2, 3}) script.link(word, ScriptFile::kLocal, 20);
  Machine machine(true, script.bytes("SOB2"));
  machine.files["MAIN"] = script.bytes("SOB0");
  machine.throws = true;
  // The exception starts in a command and has to pass through the translated code to get here. It
  // also skips the unloading in `play`, so the script is still loaded for the checks below.
  EXPECT_THROW(machine.play(), std::runtime_error);
  const Address code = machine.vm.GetCurrentCode();
  EXPECT_NE(machine.vm.native()->find(code), nullptr);
  // Byte 4 is an operand of the command and not the start of an operation, so there is no entry
  // for it.
  EXPECT_EQ(machine.vm.native()->find(code + 4), nullptr);
  EXPECT_EQ(machine.world.memory.word(code), kCommand);
  machine.vm.UnloadScript();
  EXPECT_EQ(machine.vm.native()->find(code), nullptr);
}

// Without a frame, a command or an end: the player wants to close the window all the same.
TEST(ScriptNativeCode, LoopsOfEveryKindCanBeLeft) {
  // In the second loop, kSet writes the address of word 0 into word 4, the operand of the jump,
  // which until then leads to the kReturn at word 5. In the fourth, kDrop takes the return address
  // of the last call off again, so the stack does not grow; the first kPush gives the first kDrop
  // something to take.
  const struct {
    const char* way;
    std::vector<Word> words;
    std::vector<std::pair<uint32_t, uint32_t>> addresses;  // of which word of the file, in which word
  } loops[] = {
      {"a jump", {kJump, 0, kReturn}, {{0, 1}}},
      {"a jump to a calculated place", {kSet, 0, 0, kJump, 0, kReturn}, {{0, 1}, {4, 2}, {5, 4}}},
      {"a jump through a table", {kJumpTable, 0, 0, kListEnd, kReturn}, {{0, 2}}},
      {"a call that never returns", {kPush, 0, kDrop, 4, kCallCode, 0, kReturn}, {{2, 5}}},
      {"a return to a pushed address", {kPush, 0, kReturn}, {{0, 1}}},
      {"a return with a value", {kPush, 0, kReturnValue, 7}, {{0, 1}}},
  };
  for (const auto& [way, words, addresses] : loops) {
    for (const bool native : {false, true}) {
      SCOPED_TRACE(std::string(way) + (native ? " as machine code" : ""));
      ScriptFile script;
      script.words = words;
      script.operationBytes = static_cast<uint32_t>(words.size()) * 4;
      for (const auto& [target, word] : addresses) script.link(word, ScriptFile::kLocal, target * 4);
      Machine machine(native, script.bytes("SOB2"));
      machine.files["MAIN"] = script.bytes("SOB0");
      ASSERT_EQ(machine.vm.LoadScript("MAIN", &machine.context), 0);
      // The stop is there before the first step. Code that did not look for it in its loop would
      // hang the test rather than fail it.
      machine.stop.Insist();
      EXPECT_EQ(machine.context.Step(), StepResult::kYielded);
    }
  }
}

// Adds up the executable mappings that belong to no file. Code from the program and its libraries
// has an inode, and the system's own mappings have a name in brackets, so neither counts.
size_t executableBytes() {
  size_t sum = 0;
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) {
    // The inode starts as 1, so a line that cannot be read in full is not counted.
    size_t first = 0, last = 0, inode = 1;
    char rights[5] = {};
    std::sscanf(line.c_str(), "%zx-%zx %4s %*s %*s %zu", &first, &last, rights, &inode);
    if (rights[2] == 'x' && inode == 0 && line.find('[') == std::string::npos) sum += last - first;
  }
  return sum;
}

// A game's main script waits for hours in the command that reads a scene, which calls others.
TEST(ScriptNativeCode, KeepsNothingOfUnloadedScripts) {
  struct Observed : Machine {
    using Machine::Machine;
    // All twenty children run inside one command of the main script, whose own code is in use the
    // whole time. Memory that is given back only when no script runs would pile up here.
    int32_t callCommand(int, const Args& args) override {
      for (int i = 0; i < 20; ++i) {
        constexpr int kRunChild = 3;
        EXPECT_EQ(Machine::callCommand(kRunChild, args), 0);
        held.push_back(executableBytes());
      }
      return 0;
    }
    std::vector<size_t> held;
  };
  ScriptFile main, child;
  main.words = {kCommand, 0, 0, 0, kReturn, 0};
  main.operationBytes = 20;
  main.link(1, ScriptFile::kCommands, 0);
  for (const uint32_t word : {2, 3}) main.link(word, ScriptFile::kLocal, 20);
  // Each kSet takes three words, so 5000 of them and the kReturn make 60004 bytes. The data word
  // that they all write to comes right after.
  for (uint32_t i = 0; i < 5000; ++i) {
    child.link(i * 3 + 2, ScriptFile::kLocal, 60004);
    child.words.insert(child.words.end(), {kSet, i, 0});
  }
  child.words.insert(child.words.end(), {kReturn, 0});
  child.operationBytes = 60004;
  Observed machine(true, main.bytes("SOB2"));
  machine.files["MAIN"] = main.bytes("SOB0");
  machine.files["CHILD"] = child.bytes("SOB0");
  machine.play();
  ASSERT_EQ(machine.held.size(), 20u);
  // Compares with the first run and not with zero, as the main script and the library may hold
  // code of their own.
  EXPECT_LE(machine.held.back(), machine.held.front());
}

// A command unloads its own caller, and then another script stands where that one was.
TEST(ScriptNativeCode, ReturnsToWhereAnotherScriptStands) {
  struct Replacing : Machine {
    using Machine::Machine;
    int32_t callCommand(int, const Args&) override {
      const Address place = vm.GetCurrentCode();
      ScriptContext inner(vm, kStackWords);
      // The caller is unloaded in the first round in any case. After that, loading is repeated
      // until "OTHER" stands exactly where the caller stood, for without that the test would show
      // nothing.
      for (int i = 0; i < 100 && (i == 0 || vm.GetCurrentCode() != place); ++i) {
        vm.UnloadScript();
        EXPECT_EQ(vm.LoadScript("OTHER", &inner), 0);
      }
      EXPECT_EQ(vm.GetCurrentCode(), place);
      return 7;
    }
  };
  constexpr uint32_t kSize = 4 << 20;
  const auto script = [](Word value) {
    ScriptFile file;
    // The nine words of operations take 36 bytes. After the command, the run goes on at the kSet
    // of the script that now stands there: word 15 gets the 3 of "OTHER", while leftover code of
    // "MAIN" would write its 2.
    file.words = {kCommand, 0, 0, 0, kSet, value, 0, kYield, kReturn};
    file.operationBytes = 36;
    file.words.resize(kSize / 4);
    file.link(1, ScriptFile::kCommands, 0);
    for (const uint32_t word : {2, 3, 6}) file.link(word, ScriptFile::kLocal, 36 + word * 4);
    return file;
  };
  const auto play = [&](bool native) {
    Replacing machine(native, script(1).bytes("SOB2"));
    machine.files["MAIN"] = script(2).bytes("SOB0");
    machine.files["OTHER"] = script(3).bytes("SOB0");
    return machine.play();
  };
  // Each string holds a script of 4 MiB, which EXPECT_EQ would print in full on a failure.
  EXPECT_TRUE(play(true) == play(false));
}

// More of it: --gtest_filter=*RandomScripts* --gtest_shuffle --gtest_repeat=1000
TEST(ScriptNativeCode, RunsRandomScriptsAsTheInterpreterDoes) {
  constexpr uint32_t kScripts = 10000;
  std::setvbuf(stderr, nullptr, _IOFBF, BUFSIZ);  // they log so much that a busy machine would take minutes for it
  // Without shuffling the scripts are the same ones in each run. With it, each repetition has
  // another seed and so another range of 10000 numbers.
  const int seed = GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 0;
  // The author aims some slots by the address of the stack, so a machine made only for this tells
  // where it is.
  const Address stack = Machine(false, RandomAuthor(0, 0).write(30, 0).bytes("SOB2")).context.position().sp;
  std::unique_ptr<Machine> interpreted, native;
  uint32_t librarySize = 0, endless = 0;
  for (uint32_t number = seed * kScripts, last = number + kScripts; number != last; ++number) {
    RandomAuthor author(number, stack);
    if (number % 1000 == 0 || !native) {
      const ScriptFile library = author.write(30, 0);
      // Counts the operations only, so links into the library lead to its code and not to the data
      // behind it.
      librarySize = library.operationBytes;
      interpreted = std::make_unique<Machine>(false, library.bytes("SOB2"));
      native = std::make_unique<Machine>(true, library.bytes("SOB2"));
    }
    interpreted->files["MAIN"] = native->files["MAIN"] = author.write(8 + number % 40, librarySize).bytes("SOB0");
    interpreted->files["CHILD"] = native->files["CHILD"] = author.write(10, librarySize).bytes("SOB0");
    // The interpreter goes first and finds out whether the script ends. The machine code then runs
    // without being called at each jump.
    const std::string expected = interpreted->play(true);
    if (expected.empty()) {
      ++endless;
      // Both go, though only one has played: the native machine has missed this script, and from
      // here on their memories would differ. The next round makes a new pair.
      interpreted.reset(), native.reset();
      continue;
    }
    ASSERT_EQ(native->play(), expected) << "script " << number;
    if (number % 1000 == 999) {
      // `play` shows only the block of "MAIN". This also finds stray writes to the library, the
      // stack or memory that is no longer in use.
      ASSERT_TRUE(interpreted->memory() == native->memory()) << "up to script " << number;
    }
  }
  std::setvbuf(stderr, nullptr, _IONBF, 0);
  // Endless scripts are skipped, so a hundred or more of them would mean that too little was
  // compared.
  EXPECT_LT(endless, kScripts / 100);
}

}  // namespace
}  // namespace vn
#endif
