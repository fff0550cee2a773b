/*
 * Loads the table of scene files with their read marks, answers questions about one file or all of
 * them together, and moves the marks to and from a record file. The table has to be loaded first:
 * without it SaveRecords refuses and LoadRecords does nothing. The three counting queries go
 * through forNamed, which picks the blocks, and both record calls take the path in recordFile_
 * when they are given an empty one.
 */
#include "scenario/nvs/scene_flags.h"

#include "base/text.h"
#include "platform/log.h"
#include "resources/file_object.h"

namespace vn {

SceneFlags::~SceneFlags() {
  if (!recordFile_.empty()) SaveRecords();
}

int SceneFlags::LoadFlagTable(std::string_view path) {
  MemoryBlock file;
  if (files_.LoadFile(path, heapBlocks(), file) != 0) return 1;
  if (!sets_.read(ByteReader(file.bytes()))) {
    logError(std::string(path) + " is damaged");
    return 2;
  }
  return 0;
}

std::vector<std::string> SceneFlags::names() const {
  std::vector<std::string> names;
  for (const BlockFlags::Block& block : sets_.blocks()) names.push_back(block.name);
  return names;
}

// False when there is nothing of that name.
template <class Work>
bool SceneFlags::forNamed(std::string_view name, Work work) const {
  // An empty name asks for all files together, so a loaded table counts as found even when it
  // lists no file.
  bool found = name.empty() && loaded();
  for (const BlockFlags::Block& block : sets_.blocks()) {
    if (!name.empty() && compareIgnoringCase(block.name, name) != 0) continue;
    work(block.flagsA);
    found = true;
    if (!name.empty()) break;
  }
  return found;
}

uint32_t SceneFlags::GetFlagCount(std::string_view name) const {
  uint32_t count = 0;
  forNamed(name, [&](const BitArray& flags) { count += flags.size(); });
  return count;
}

uint32_t SceneFlags::CountSetFlags(std::string_view name) const {
  uint32_t count = 0;
  forNamed(name, [&](const BitArray& flags) { count += flags.countSetBits(); });
  return count;
}

bool SceneFlags::FlagsAllSet(std::string_view name) const {
  bool all = true;
  // A file without flags counts as fully read, so it cannot hold back the answer for all files
  // together.
  const auto read = [](const BitArray& flags) { return flags.size() == 0 || flags.allBitsSet(); };
  return forNamed(name, [&](const BitArray& flags) { all = all && read(flags); }) && all;
}

int SceneFlags::SaveRecords(std::string_view path) {
  const std::string target(path.empty() ? recordFile_ : path);
  if (target.empty()) return 1;
  if (!loaded()) return 2;
  FileObject file(files_);
  if (file.Create(target, true, WriteMode::kReplaceLinked) != 0) return 1;
  file.Write(asText(sets_.write()));
  if (file.Close() == 0) return 0;
  logError(target + " cannot be written");
  return -1;
}

std::optional<KeptFile> SceneFlags::recordFile() const {
  if (recordFile_.empty() || !loaded()) return std::nullopt;
  return KeptFile{recordFile_, sets_.write()};
}

int SceneFlags::LoadRecords(std::string_view path) {
  if (!loaded()) return 0;
  const std::string source(path.empty() ? recordFile_ : path);
  MemoryBlock file;
  if (source.empty() || files_.LoadFile(source, heapBlocks(), file) != 0) return 1;
  if (sets_.restore(ByteReader(file.bytes()))) return 0;
  // The copy is made now because the next SaveRecords to the same path replaces the file.
  KeepDamagedFile(files_, source);
  return 2;
}

}  // namespace vn
