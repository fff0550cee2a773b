// What the script engine keeps on disk: the system data, the flags of script files, and the variable files that scripts
// write by name.
#include <numeric>

#include "base/lzss.h"
#include "base/text.h"
#include "platform/log.h"
#include "resources/file_object.h"
#include "scenario/engine/game.h"
#include "scenario/engine/script_engine.h"

namespace vn {

// Names come from scripts: below the save folder they may name folders, and never leave it.
std::optional<std::string> ScriptEngine::savePath(std::string_view name) const {
  if (saveFolder.empty()) return std::string(name);
  std::string path;
  const bool below = MakeFullPath(path, name, saveFolder) == 2 && path.starts_with(saveFolder) &&
                     path.find("..\\") == std::string::npos;
  if (below) return path;
  logWarning("Refused to use a file outside of the save folder: " + std::string(name));
  return std::nullopt;
}

// The player may have moved the save folder, or a file in it, and left a link there. A link that stands for a folder
// below it may have come with the game, and would lead what scripts name to files of others.
std::optional<HostPath> ScriptEngine::savePlace(std::string_view name) const {
  PathMapper& paths = game_.files.paths();
  std::string path = savePath(name).value_or("");
  if (!paths.MakeFullPath(path, path)) return std::nullopt;
  std::optional<HostPath> file = paths.forWriting(path, Links::kFollow);
  const std::optional<HostPath> top = paths.toHost(saveFolder);
  if (!file || !top) return file;
  const HostPath folder = file->substr(0, file->rfind('/'));
  const auto really = [&](const HostPath& each) { return game_.files.disk().target(each).value_or(each); };
  if (folder.starts_with(*top) && really(folder) == really(*top) + folder.substr(top->size())) return file;
  logWarning("Refused to write through a link out of the save folder: " + std::string(name));
  return std::nullopt;
}

int ScriptEngine::writeSaveFile(std::string_view name, ByteView data, Links links) {
  const std::optional<HostPath> place = savePlace(name);
  if (!place) return 3;
  FileReplacement file(game_.files.disk(), *place, links);
  if (!file.file()) return 3;
  if (file.file()->writeAt(0, data) == data.size() && file.commit()) return 0;
  logError(std::string(name) + " cannot be written");
  return -1;
}

bool ScriptEngine::readSaveFile(std::string_view name, Bytes& data) const {
  game_.saves.FinishSaving();  // which may be writing it
  const std::optional<std::string> path = savePath(name);
  MemoryBlock file;
  if (!path || game_.files.LoadFile(*path, heapBlocks(), file) != 0) return false;
  data.assign(file.bytes().begin(), file.bytes().end());
  return true;
}

void ScriptEngine::keepDamagedFile(std::string_view name) {
  if (const std::optional<std::string> path = savePath(name)) KeepDamagedFile(game_.files, *path);
}

// Stored size, unpacked size, then the stored data: number of voice groups, for each the volume and two flags, and the
// stream of variables.
Bytes ScriptEngine::systemData() const {
  ByteWriter data;
  data.u32(static_cast<uint32_t>(voices.groups.size()));
  for (const VoiceGroup& group : voices.groups) {
    data.i32(group.volume);
    data.u8(group.enabled);
    data.u8(group.marked);
  }
  variables.WriteVariables(data, Persist::kSystemData);
  const StoredData stored = lzssStore(data.take());
  ByteWriter file;
  file.u32(static_cast<uint32_t>(stored.data.size()));
  file.u32(stored.unpackedSize);
  file.bytes(stored.data);
  return file.take();
}

int ScriptEngine::SaveVariables() {
  return systemDataName.empty() ? 1 : writeSaveFile(systemDataName, systemData(), Links::kFollow);
}

int ScriptEngine::LoadVariables() {
  Bytes file;
  if (systemDataName.empty() || !readSaveFile(systemDataName, file)) return 1;
  ByteReader reader(file);
  const uint32_t storedSize = reader.u32(), unpackedSize = reader.u32();
  const std::optional<Bytes> data = lzssRestore(reader.bytes(storedSize), unpackedSize);
  ByteReader values(data ? ByteView(*data) : ByteView());
  const uint32_t groups = values.u32();
  const ByteView groupValues = values.bytes(size_t{groups} * 6);
  ByteReader kind = values;
  if (!reader.ok() || !reader.atEnd() || kind.u8() != static_cast<uint8_t>(Persist::kSystemData) || !kind.ok()) {
    keepDamagedFile(systemDataName);
    return 2;
  }
  if (groups == voices.groups.size()) {
    ByteReader each(groupValues);
    for (VoiceGroup& group : voices.groups) {
      group.volume = each.i32();
      group.enabled = each.u8();
      group.marked = each.u8();
    }
  }
  variables.ReadVariables(values);  // as far as they are still the same after an update of the game
  return 0;
}

int ScriptEngine::SaveBlockFlags() {
  if (blockFlagFileName.empty()) return 1;
  if (!blocks.loaded()) return 2;
  const int code = writeSaveFile(blockFlagFileName, blocks.write(), Links::kFollow);
  return code == 3 ? 1 : code;
}

int ScriptEngine::LoadBlockFlags() {
  if (!blocks.loaded()) return 0;
  Bytes file;
  if (blockFlagFileName.empty() || !readSaveFile(blockFlagFileName, file)) return 1;
  if (blocks.restore(ByteReader(file))) return 0;
  keepDamagedFile(blockFlagFileName);
  return 2;
}

int ScriptEngine::SaveSystemData() {
  if (!systemDataName.empty())
    if (const int code = SaveVariables()) return code;
  if (!blockFlagFileName.empty()) return SaveBlockFlags();
  return systemDataName.empty() ? 2 : 0;
}

std::vector<KeptFile> ScriptEngine::SystemFiles() const {
  std::vector<KeptFile> files;
  const auto add = [&](const std::string& name, Bytes data) {
    if (savePlace(name)) files.push_back({*savePath(name), std::move(data)});
  };
  if (!systemDataName.empty()) add(systemDataName, systemData());
  if (!blockFlagFileName.empty() && blocks.loaded()) add(blockFlagFileName, blocks.write());
  return files;
}

std::optional<ScriptEngine::HeaderParts> ScriptEngine::CheckHeaderVariables(Address header, Address text) const {
  const auto find = [&](Address pointer, uint8_t type) {
    const std::optional<UserVariables::Entry> entry = variables.FindWhole(pointer, type);
    return entry && entry->size > 0 && variables.valueAddress(*entry) ? entry : std::nullopt;
  };
  HeaderParts parts;
  if (header && !(parts.header = find(header, 0))) return std::nullopt;
  if (text) {
    const std::optional<UserVariables::Entry> entry = find(text, 1);
    if (!entry) return std::nullopt;
    parts.text = variables.valueAddress(*entry);
    parts.textRoom = entry->size;
  }
  return parts;
}

// Stored size, unpacked size, size of the header value, that value, length of the text with its zero byte, the text,
// the kind of variables, the sum of all stored bytes, the stored stream of variables without its first byte.
int ScriptEngine::WriteVariablesFile(std::string_view name, Persist persist, Address header, Address text,
                                     bool fromSnapshot) {
  if (name.empty()) return 1;
  const std::optional<HeaderParts> parts = CheckHeaderVariables(header, text);
  if (!parts) return 4;
  ByteWriter stream;
  variables.WriteVariables(stream, persist, fromSnapshot);
  Bytes values = stream.take();
  values.erase(values.begin());
  if (values.empty()) return 2;
  const StoredData stored = lzssStore(std::move(values));

  ByteWriter file;
  file.u32(static_cast<uint32_t>(stored.data.size()));
  file.u32(stored.unpackedSize);
  file.u32(parts->header ? parts->header->size : 0);
  if (parts->header) file.bytes({memory.at(parts->header->pointer, parts->header->size), parts->header->size});
  const std::string_view words = parts->text ? memory.text(parts->text) : std::string_view();
  file.u32(parts->text ? static_cast<uint32_t>(words.size()) + 1 : 0);
  if (parts->text) file.zeroText(words);
  file.u8(static_cast<uint8_t>(persist));
  file.u8(std::accumulate(stored.data.begin(), stored.data.end(), uint8_t{0}));
  file.bytes(stored.data);
  // Its name and much of what it holds are the script's: nothing for a file that a link leads to.
  const int code = writeSaveFile(name, file.data(), Links::kReplace);
  return code == 3 ? 1 : code;
}

int ScriptEngine::ReadVariablesFileHeader(std::string_view name, Address header, Address text) {
  const std::optional<HeaderParts> parts = CheckHeaderVariables(header, text);
  if (!parts) return 3;
  if (name.empty()) name = systemDataName;
  Bytes file;
  if (name.empty() || !readSaveFile(name, file)) return 1;
  ByteReader reader(file);
  reader.skip(8);
  const ByteView value = reader.bytes(reader.u32());
  const ByteView words = reader.bytes(reader.u32());
  if (!reader.ok() || (header && value.empty()) || (text && words.empty())) return 2;
  if ((header && value.size() > parts->header->size) || (text && words.size() > parts->textRoom)) return 3;
  if (header) std::memcpy(memory.at(parts->header->pointer, value.size()), value.data(), value.size());
  if (text) memory.setText(parts->text, asText(words.first(words.size() - 1)), parts->textRoom);
  return 0;
}

int ScriptEngine::ReadVariablesFile(std::string_view name) {
  if (name.empty()) name = systemDataName;
  Bytes file;
  if (name.empty() || !readSaveFile(name, file)) return 1;
  ByteReader reader(file);
  const uint32_t storedSize = reader.u32(), unpackedSize = reader.u32();
  reader.skip(reader.u32());
  reader.skip(reader.u32());
  const uint8_t persist = reader.u8(), sum = reader.u8();
  const ByteView stored = reader.bytes(storedSize);
  const std::optional<Bytes> values = lzssRestore(stored, unpackedSize);
  if (!reader.ok() || !values || std::accumulate(stored.begin(), stored.end(), uint8_t{0}) != sum) return 2;

  ByteWriter stream;
  stream.u8(persist);
  stream.bytes(*values);
  ByteReader from(stream.data()), rest = from;
  return variables.MatchesVariables(rest) && variables.ReadVariables(from) == 0 ? 0 : 2;
}

}  // namespace vn
