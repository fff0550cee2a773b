#include "scenario/vm/script_vm.h"

#include <optional>

#include "base/text.h"
#include "platform/log.h"
#include "resources/paths.h"
#include "scenario/vm/command_names.h"

namespace vn {

constexpr uint32_t kStackWords = 16384;

ScriptVm::ScriptVm(ScriptWorld& world, ScriptHost& host, const StopState& stop)
    : world(world),
      host(host),
      stop(stop),
      memory(world.memory),
      context(*this, kStackWords),
      variables(memory),
      engineVariables_(memory, 4 * kEngineVariableCount) {}

int ScriptVm::SetNativeMode(bool on) {
  native_.reset();
  if (!on) return 0;
  native_ = std::make_unique<ScriptNativeCode>(memory, ScriptContext::RunNativeCommand, stop.called());
  if (!native_->available()) native_.reset();
  if (!native_) return 2;
  for (const CodeRecord& record : code_) native_->Compile(record.code.address(), record.operationBytes, record.size);
  return 0;
}

int ScriptVm::LoadInitFiles(std::string_view initFile, std::string_view userVarFile, std::string_view libraryFile) {
  if (initDone_) return 1;
  initDone_ = true;
  const auto refuse = [](std::string_view file, int code) {
    logError(std::string(file) + " is damaged");
    return code;
  };

  MemoryBlock file;
  if (host.loadFile(initFile, file) && !blocks.read(ByteReader(file.bytes()))) return refuse(initFile, 2);
  if (host.loadFile(userVarFile, file)) {
    ByteReader reader(file.bytes());
    if (asText(reader.bytes(4)) != "SOB1") return refuse(userVarFile, 3);
    if (!variables.read(reader)) return refuse(userVarFile, 4);
  }
  if (host.loadFile(libraryFile, file)) {
    ByteReader reader(file.bytes());
    if (asText(reader.bytes(4)) != "SOB2") return refuse(libraryFile, 5);
    if (!linkCode(reader, libraryFile, blocks.loaded() ? 0 : -1)) return refuse(libraryFile, 6);
    libraries_ = 1;
  }
  return 0;
}

int ScriptVm::LoadScript(std::string_view fileName, ScriptContext* context) {
  const auto refuse = [&](int code, const char* reason) {
    logError(std::string(fileName) + reason);
    return code;
  };
  MemoryBlock file;
  if (!host.loadFile(fileName, file)) return refuse(1, " cannot be read");
  ByteReader reader(file.bytes());
  if (asText(reader.bytes(4)) != "SOB0") return refuse(2, " is no script");

  int block = -1;
  if (blocks.loaded()) {
    std::string name = GetFileNamePart(fileName, true);
    RemoveFileExtension(name);
    block = blocks.find(toUpper(name));
    if (block < 0) return refuse(2, " is not in the game's list of scripts");
  }
  if (!linkCode(reader, fileName, block)) return refuse(3, " is damaged");
  if (!context) context = &this->context;
  context->SetInstructionPointer(GetCurrentCode());
  if (!context->PushEndMarker()) {
    logScriptError(GetCurrentCode(), "the stack is full");
    UnloadScript();
    return 3;
  }
  return 0;
}

void ScriptVm::UnloadScript() {
  if (onUnload) onUnload();
  if (code_.size() > libraries_) dropLastCode();
  if (!code_.empty()) blocks.setCurrent(code_.back().block);
}

void ScriptVm::unloadAllScripts() {
  while (code_.size() > libraries_) dropLastCode();
}

void ScriptVm::dropLastCode() {
  if (native_) native_->Release(code_.back().code.address());
  code_.pop_back();
}

// Length of a name, the name, bytes of operations, bytes of code, the code (operations, then their data), five link
// tables, and a closing 0. Behind that may stand the lines of the source.
bool ScriptVm::linkCode(ByteReader& file, std::string_view fileName, int block) {
  file.skip(file.u32());
  const uint32_t operationBytes = file.u32();
  const ByteView code = file.bytes(file.u32());
  if (!file.ok() || code.size() < 4 || operationBytes > code.size()) return false;

  const auto size = static_cast<uint32_t>(code.size());
  ScriptBlock linked(memory, size);
  if (!linked) return false;
  std::memcpy(memory.at(linked.address(), size), code.data(), size);
  if (!LinkTables(file, linked.address(), size) || file.u32() != 0 || !file.ok()) return false;
  if (native_) native_->Compile(linked.address(), operationBytes, size);
  code_.push_back({std::string(fileName), std::move(linked), operationBytes, size, block, {}});
  const ByteView lines = file.bytes(file.left());
  code_.back().lines.assign(lines.begin(), lines.end());
  blocks.setCurrent(block);
  return true;
}

bool ScriptVm::LinkTables(ByteReader& links, Address code, uint32_t size, Counts counts) {
  enum Table { kVariables, kCommands, kEngineVariables, kLibrary, kLocal, kTables };
  for (int table = 0; table < kTables; ++table) {
    uint32_t left = counts == Counts::kBytes ? links.u8() : links.u32();
    for (; left > 0; --left) {
      const uint32_t at = links.u32(), value = links.u32();
      if (!links.ok() || size < 4 || at > size - 4) return false;
      const auto known = [&]() -> std::optional<Word> {
        switch (table) {
          case kVariables:
            if (value < variables.entries().size()) return variables.entries()[value].pointer;
            break;
          case kCommands:
            if (value < kCommandCount) return kCommandToken + value;
            break;
          case kEngineVariables:
            if (value < kEngineVariableCount) return engineVariable(static_cast<EngineVariable>(value));
            break;
          case kLibrary:
            if (libraries_ && value < code_.front().size) return code_.front().code.address() + value;
            break;
          case kLocal:
            if (value <= size) return code + value;
            break;
        }
        return std::nullopt;
      }();
      if (!known || !memory.setWord(code + at, *known)) return false;
    }
  }
  return links.ok();
}

const ScriptVm::CodeRecord* ScriptVm::codeAt(Address operation) const {
  for (const CodeRecord& record : code_)
    if (operation - record.code.address() < record.size) return &record;
  return nullptr;
}

// Each line: where its operations begin, its number, and the source, unless that is the one before.
std::string ScriptVm::placeAt(const CodeRecord& code, Address operation) {
  const uint32_t offset = operation - code.code.address();
  uint32_t number = 0;
  std::string_view source;
  for (ByteReader lines(code.lines); lines.ok() && !lines.atEnd();) {
    if (lines.u32() > offset) break;
    number = lines.u32();
    if (const std::string_view name = lines.zeroText(); !name.empty()) source = name;
  }
  if (source.empty()) return code.file + ", offset " + std::to_string(offset);
  return std::string(source) + ":" + std::to_string(number);
}

bool ScriptVm::interrupt(Address operation) {
  std::optional<LogOrigin> origin;  // a scene knows where its code stands
  if (codeAt(operation)) origin.emplace([&] { return "in " + commandAt(operation); });
  host.lookAround();
  return stop.insists();
}

std::string ScriptVm::commandAt(Address operation) const {
  const CodeRecord* const code = codeAt(operation);
  if (!code) return "script code";
  const Word command = memory.contains(operation, 8) ? memory.word(operation + 4) - kCommandToken : kCommandCount;
  return placeAt(*code, operation) + (command < kCommandCount ? ", " + std::string(commandName(command)) : "");
}

std::string ScriptVm::runningCommand(const ScriptContext& context) const {
  constexpr Address kCommandBytes = 12;  // behind which the machine stands
  const Address operation = context.instructionPointer() - kCommandBytes;
  return codeAt(operation) ? "in " + commandAt(operation) : "";
}

void ScriptVm::logWrongKind(Address operation, uint32_t argument, Handle object) {
  if (wrongKinds_.insert(commandAt(operation)).second)
    logWarning("word " + std::to_string(argument + 1) + " is " + HandleTable::kindOf(object) +
               ", and the command takes another kind of object there");
}

void ScriptVm::logScriptError(Address operation, std::string_view reason) const {
  std::string place = "code of a scene";
  std::optional<LogOrigin> itself;  // the line tells already where this is
  if (const CodeRecord* code = codeAt(operation)) {
    place = placeAt(*code, operation);
    itself.emplace(nullptr);
  }
  if (memory.contains(operation, 8)) {
    const Word number = memory.word(operation), command = memory.word(operation + 4) - kCommandToken;
    place += ", operation " + std::to_string(number);
    if (number == 5 && command < kCommandCount) place += " (" + std::string(commandName(command)) + ")";
  }
  logError("Script stopped: " + place + ": " + std::string(reason));
}

}  // namespace vn
