#include "gamekit/script.h"

#include <algorithm>

#include "base/text.h"
#include "gamekit/gamekit.h"
#include "gamekit/mentions.h"
#include "gamekit/saved_variables.h"
#include "gamekit/script_code.h"
#include "platform/encoding.h"

namespace vn::gamekit {

struct ScriptProject::Parts {
  IncludeReader readInclude;
  SharedNames shared;
  Mistakes odd;  // characters that games cannot show, in all sources
  std::vector<std::pair<std::string, ScriptSource>> sources;
  std::map<std::string, LibraryFunction> library;
  std::vector<Mention> mentions;
  std::map<std::string, HeldNumbers> held;
  ScriptNames names{shared, library, mentions, held};
};

namespace {

constexpr const char* kLibraryName = "FUNC_LIB";

void writeFlags(ByteWriter& to, const std::string& name, const ScriptSource& source, const CodeMaker& code) {
  writeName(to, fromUtf8(name));
  to.u16(static_cast<uint16_t>(std::max(source.flagsA, code.messages())));
  to.u16(static_cast<uint16_t>(std::max(source.flagsB, code.choices())));
}

void writeLinks(ByteWriter& to, const std::vector<std::pair<uint32_t, uint32_t>>& links) {
  to.u32(static_cast<uint32_t>(links.size()));
  for (const auto& [at, value] : links) {
    to.u32(at);
    to.u32(value);
  }
}

Bytes scriptFile(std::string_view magic, const std::string& name, const ScriptCode& code) {
  ByteWriter file;
  file.text(magic);
  file.u32(static_cast<uint32_t>(name.size()));
  file.text(name);
  file.u32(code.operationBytes);
  file.u32(static_cast<uint32_t>(code.code.size()));
  file.bytes(code.code);
  for (const auto& table : code.links) writeLinks(file, table);
  file.u32(0);
  file.bytes(code.lines);
  return file.take();
}

// Every variable has its place in one image of data; a text is a reference to its room, and words may hold the
// addresses of texts behind all variables.
Bytes variableFile(const SharedNames& shared) {
  ByteWriter data, entries;
  std::vector<std::pair<uint32_t, uint32_t>> addresses;
  std::vector<std::pair<uint32_t, std::string>> texts;
  std::map<std::string, uint32_t> offsets;
  for (const VariableSource& variable : shared.variables) {
    const uint32_t unit = variable.textSize ? 1 : 4;
    const uint32_t size = std::max(variable.textSize ? variable.textSize : variable.words, variable.room) * unit;
    const bool isPart = !variable.partOf.empty();
    const uint32_t offset =
        isPart ? offsets[variable.partOf] + variable.from * unit : static_cast<uint32_t>(data.position());
    constexpr uint8_t kNumbers = 0, kText = 1, kNeverSaved = 2;
    entries.u8(variable.textSize ? kText : variable.firstPart ? kNeverSaved : kNumbers);  // but its parts are
    entries.u8(variable.scope);
    entries.u32(offset);
    entries.u32(variable.textSize && variable.firstPart ? variable.firstPart : size);
    if (isPart) continue;
    offsets[variable.name] = offset;
    if (size == 0 || size > 0x1000000) variable.place.fail("'" + variable.name + "' has no sensible size");
    Bytes value(size);
    if (variable.textSize) {
      const std::string text = variable.values.empty() ? "" : gameText(variable.place, variable.values[0].text);
      if (text.size() >= size) variable.place.fail("the text has more than " + std::to_string(size - 1) + " bytes");
      std::copy(text.begin(), text.end(), value.begin());
    } else if (variable.values.size() > variable.words) {
      variable.place.fail("there are more values than words");
    }
    data.bytes(value);
    while (data.position() % 4) data.u8(0);
    for (uint32_t i = 0; !variable.textSize && i < variable.values.size(); ++i) {
      const Expression& first = variable.values[i];
      if (first.kind == Expression::kText)
        texts.emplace_back(offset + i * 4, gameText(variable.place, first.text));
      else if (const std::optional<uint32_t> number = constantNumber(first, shared))
        data.patch(offset + i * 4, *number);
      else
        variable.place.fail("a first value is a number or a text");
    }
  }
  for (const auto& [at, text] : texts) {
    addresses.emplace_back(at, static_cast<uint32_t>(data.position()));
    data.zeroText(text);
  }
  ByteWriter file;
  file.text("SOB1");
  file.u32(static_cast<uint32_t>(data.position()));
  file.bytes(data.data());
  file.u32(static_cast<uint32_t>(shared.variables.size()));
  file.bytes(entries.data());
  writeLinks(file, addresses);
  file.u32(0);
  return file.take();
}

Bytes voiceFile(const std::vector<SpeakerSource>& speakers) {
  const auto text = [](const std::string& utf8) { return gameText({"speaker", 0}, utf8); };
  ByteWriter groups;
  uint32_t prefixes = 0;
  for (const SpeakerSource& speaker : speakers) {
    writeName(groups, text(speaker.name));
    writeName(groups, text(speaker.altName));
    groups.u32(static_cast<uint32_t>(speaker.prefixes.size()));
    for (const std::string& prefix : speaker.prefixes) writeName(groups, text(prefix));
    prefixes += static_cast<uint32_t>(speaker.prefixes.size());
  }
  ByteWriter file;
  writeName(file, "OGG");
  file.u32(prefixes);
  file.u32(static_cast<uint32_t>(speakers.size()));
  file.bytes(groups.data());
  return file.take();
}

}  // namespace

ScriptProject::ScriptProject(std::function<std::string(const std::string&)> readInclude)
    : parts_(std::make_unique<Parts>()) {
  parts_->readInclude = std::move(readInclude);
}
ScriptProject::~ScriptProject() = default;

void ScriptProject::add(const std::string& name, const std::string& fileName, const std::string& text) {
  parts_->sources.emplace_back(inCapitals(name),
                               parseScript({fileName, 1}, text, parts_->shared, parts_->readInclude, &parts_->odd));
}

std::string ScriptProject::orderSavedVariables(const std::string& text, std::vector<std::string>& notes) {
  return gamekit::orderSavedVariables(parts_->shared, text, notes);
}

std::map<std::string, Bytes> ScriptProject::build() {
  parts_->odd.tell();
  std::map<std::string, Bytes> files;
  const SharedNames& shared = parts_->shared;
  for (const VariableSource& each : shared.variables) {
    if (each.values.empty() || each.textSize) continue;
    parts_->names.noteSavedText(each, each.values[0]);
    if (!each.isArray) parts_->held[each.name].add(numbersIn(constantValue(each.values[0], shared)), each.place);
  }
  if (!shared.variables.empty()) files["USER_VAR.SOB"] = variableFile(shared);
  if (!shared.speakers.empty()) files["VOICEINF.DAT"] = voiceFile(shared.speakers);

  // The library first: all others call it by the places of its functions. Its flags come last, where the messages of
  // all scripts have theirs.
  ByteWriter blocks, libraryBlock;
  uint16_t count = 0;
  bool anyFlags = false;
  for (const auto& [name, source] : parts_->sources)
    if (name == kLibraryName) {
      CodeMaker code(parts_->names, kEverybody);
      const std::map<std::string, LibraryFunction> functions = code.addLibrary(source);
      files[name + ".SOB"] = scriptFile("SOB2", fromUtf8(name), code.finish());
      parts_->library = functions;
      if (code.messages() + code.choices() == 0) continue;
      writeFlags(libraryBlock, name, source, code);
      anyFlags = true;
    }
  for (const auto& [name, source] : parts_->sources) {
    anyFlags |= source.hasFlags;
    if (name == kLibraryName) continue;
    CodeMaker code(parts_->names, kItself);
    code.addScript(source);
    files[name + ".SOB"] = scriptFile("SOB0", fromUtf8(name), code.finish());
    writeFlags(blocks, name, source, code);
    anyFlags |= code.messages() + code.choices() > 0;
    ++count;
  }
  if (anyFlags) {
    ByteWriter list;
    list.u16(static_cast<uint16_t>(count + (libraryBlock.position() > 0)));
    list.bytes(blocks.data());
    list.bytes(libraryBlock.data());
    files["SOB_INIT.DAT"] = list.take();
  }
  return files;
}

ScriptCode ScriptProject::compileStatements(const std::string& fileName, int line, const std::string& text) {
  CodeMaker code(parts_->names, kNobody);
  std::vector<VariableSource>& variables = parts_->shared.variables;
  const size_t known = variables.size();
  const ScriptSource source = parseScript({fileName, line}, text, parts_->shared, parts_->readInclude);
  if (variables.size() > known) {  // the game's table of them is made from the scripts
    const VariableSource first = variables[known];
    variables.resize(known);
    first.place.fail("'" + first.name + "' is declared in a script: put this into MAIN.script");
  }
  code.addScript(source);
  return code.finish();
}

ScriptCode ScriptProject::compileExpression(const std::string& fileName, int line, const std::string& text) {
  return compileExpression(parseExpression({fileName, line}, text));
}

ScriptCode ScriptProject::compileExpression(const Expression& expression) {
  CodeMaker code(parts_->names, kNobody);
  code.addExpression(expression);
  return code.finish();
}

bool ScriptProject::hasScript(const std::string& name) const {
  return std::ranges::any_of(parts_->sources, [&](const auto& each) { return each.first == inCapitals(name); });
}
int ScriptProject::variableIndex(const std::string& name) const { return parts_->names.variableIndex(name); }
const SharedNames& ScriptProject::names() const { return parts_->shared; }

void ScriptProject::mention(const std::string& what, const Expression& name, const std::string& scene) {
  parts_->names.mention(what, name, scene);
}
std::vector<Mention> ScriptProject::takeMentions() {
  for (const auto& [name, numbers] : std::exchange(parts_->held, {})) parts_->names.noteMixed(name, numbers);
  return std::exchange(parts_->mentions, {});
}

}  // namespace vn::gamekit
