#include "scenario/vm/script_native_code.h"

#include "scenario/vm/operations.h"

namespace vn {

namespace {

constexpr int kMostTranslations = 10;  // a file that changes more often is interpreted

// Behind these, code is entered: they go elsewhere, come back from there, or wait.
bool endsStraightCode(Word operation) { return operation <= code::kJumpTable && operation != code::kGetResult; }

CodeWords readWords(ScriptMemory& memory, Address first, uint32_t operationBytes, uint32_t size) {
  CodeWords words{first, size, std::vector<uint8_t>(operationBytes / 4)};
  const auto count = static_cast<uint32_t>(words.flags.size());
  const auto word = [&](uint32_t i) { return memory.word(first + 4 * i); };
  bool entry = true;
  for (uint32_t i = 0, next; i < count; i = next) {
    const Word operation = word(i);
    words.flags[i] |= CodeWords::kOperation | (entry ? CodeWords::kEntry : 0);
    next = i + 1;
    if (operation < code::kOperationCount) next += code::kShapes[operation].operands;
    if (operation == code::kJumpTable) {
      while (next < count && word(next) != code::kListEnd) ++next;
      ++next;
    }
    entry = endsStraightCode(operation);
    if (operation >= code::kOperationCount || next > count) {
      words.flags[i] |= CodeWords::kUnknown;
      next = i + 1;
    } else if (code::kShapes[operation].stores) {
      words.forEachWord(word(next - 1), 4, [](uint8_t& flags) { flags |= CodeWords::kWritten; });
    }
  }
  // The file can jump to what it names by its address, and write there.
  for (uint32_t i = 0; i < size / 4; ++i) {
    const uint32_t at = word(i) - first;
    if (at % 4 != 0 || at / 4 >= count) continue;
    uint8_t& flags = words.flags[at / 4];
    flags |= flags & CodeWords::kOperation ? CodeWords::kEntry : CodeWords::kWritten;
  }
  return words;
}

}  // namespace

ScriptNativeCode::ScriptNativeCode(ScriptMemory& memory, NativeCommand command, const std::atomic<bool>& called)
    : memory_(memory), entries_(uint64_t{ScriptMemory::kEnd} / 4 * sizeof(void*)) {
  tables_ = {reinterpret_cast<const void**>(entries_.base()), 0, command, &called};
  CodeWords nothing;
  if (tables_.entries && memory_.setWatcher(this)) wayIn_ = translate(memory_, nothing, tables_);
}

ScriptNativeCode::~ScriptNativeCode() {
  while (!files_.empty()) Release(files_.back().words.first);
  memory_.setWatcher(nullptr);
}

void ScriptNativeCode::Compile(Address code, uint32_t operationBytes, uint32_t size) {
  const uint32_t end = (code + size) / 4 + 1;
  if (end > tables_.count) {
    if (!entries_.commit(0, end * sizeof(void*))) return;
    tables_.count = end;
  }
  files_.push_back({readWords(memory_, code, operationBytes, size)});
  translateFile(files_.back());
}

void ScriptNativeCode::Release(Address code) {
  const auto file = std::find_if(files_.begin(), files_.end(), [&](const File& f) { return f.words.first == code; });
  if (file == files_.end()) return;
  drop(*file);
  memory_.mark(code, file->words.operationBytes(), false);
  files_.erase(file);
}

void ScriptNativeCode::translateFile(File& file) {
  ++file.translations;
  std::optional<Translation> made = translate(memory_, file.words, tables_);
  if (!made) return;
  const std::vector<uint32_t> entries = std::exchange(made->entries, {});
  file.made = std::move(*made);
  const std::vector<uint8_t>& flags = file.words.flags;
  for (uint32_t i = 0; i < flags.size(); ++i) {
    const Address address = file.words.first + 4 * i;
    memory_.mark(address, 4, (flags[i] & CodeWords::kFixed) != 0);
    if (entries[i]) *entry(address) = file.made.code.data() + entries[i];
  }
}

// The marks stay: until the file is translated again, changes are heard of.
void ScriptNativeCode::drop(File& file) {
  ++changes_;
  if (!file.made.code.data()) return;
  Translation old = std::exchange(file.made, {});
  if (isRunning(old)) dropped_.push_back(std::move(old));
  std::fill_n(entry(file.words.first), file.words.flags.size(), nullptr);
}

// Whenever something is dropped, each run is inside of a command, which returns to the code that has called it.
bool ScriptNativeCode::isRunning(const Translation& made) const {
  for (const Run* run = run_; run; run = run->outer) {
    const uint8_t* const returnsTo = run->stack[-1];
    if (returnsTo >= made.code.data() && returnsTo < made.code.data() + made.size) return true;
  }
  return false;
}

void ScriptNativeCode::beforeWrite(Address address, uint32_t size) {
  for (File& file : files_) {
    bool changes = false;
    file.words.forEachWord(address, size, [&](uint8_t& flags) {
      changes |= (flags & CodeWords::kFixed) != 0;
      flags |= CodeWords::kWritten;
    });
    if (!changes) continue;
    drop(file);
    outdated_ = true;
  }
}

const void* ScriptNativeCode::find(Address address) {
  if (std::exchange(outdated_, false)) {
    for (File& file : files_) {
      if (file.made.code.data() || file.translations == kMostTranslations) continue;
      for (uint8_t& flags : file.words.flags) flags &= ~CodeWords::kFixed;
      translateFile(file);
    }
  }
  return address % 4 == 0 && address / 4 < tables_.count ? *entry(address) : nullptr;
}

NativeExit ScriptNativeCode::run(ScriptState& state, const void* code) {
  refresh(state);
  Run run{.outer = run_};
  run_ = &run;
  const NativeExit exit = wayIn_->enter(state, code, run.stack);
  run_ = run.outer;
  std::erase_if(dropped_, [&](const Translation& made) { return !isRunning(made); });
  return exit;
}

}  // namespace vn
