// File objects by handle, the background pre-loader, and the list of a folder's files. Whatever address a script gets
// here lies in its own memory.
#include "resources/file_object.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/long_work.h"
#include "scenario/commands/time_parts.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// The list takes over the new object and answers with its handle. Nothing is opened yet; that
// takes one of the commands below.
int32_t CmdCreateFileObject(Game& game, const Args&) {
  return static_cast<int32_t>(game.fileObjects.Create(std::make_unique<FileObject>(game.files, game.blocks)));
}
int32_t CmdDeleteFileObject(Game& game, const Args& args) { return game.fileObjects.Remove(args.variable(0)); }
int32_t CmdDeleteAllFileObjects(Game& game, const Args&) {
  game.fileObjects.Clear();
  return 0;
}

// A command on the file object whose handle stands first; without one it answers `otherwise`.
template <int32_t (*work)(Game&, const Args&, FileObject&), int32_t otherwise>
int32_t onFile(Game& game, const Args& args) {
  // The table at the end sets `otherwise` for each command: 5 for loading, creating, opening and
  // seeking, -1 for the position, where 0 would be a valid answer, and 0 for the rest.
  FileObject* file = args.object<FileObject>(0);
  return file ? work(game, args, *file) : otherwise;
}

int32_t load(Game&, const Args& args, FileObject& file) { return file.Load(args.text(1)); }
int32_t loadArchiveEntry(Game&, const Args& args, FileObject& file) {
  return file.LoadArchiveEntry(args.number(1), args.number(2), args.text(3));
}
int32_t openStream(Game&, const Args& args, FileObject& file) { return file.OpenStream(args.text(1)); }
int32_t create(Game&, const Args& args, FileObject& file) { return file.Create(args.text(1), args.flag(2)); }
int32_t openReadWrite(Game&, const Args& args, FileObject& file) { return file.OpenReadWrite(args.text(1)); }
int32_t close(Game&, const Args&, FileObject& file) { return file.Close(); }
// Scripts cannot use a host pointer, so the block list turns it into an address of theirs. The
// same list was given to the file object when it was made.
int32_t getData(Game& game, const Args&, FileObject& file) {
  return static_cast<int32_t>(game.blocks.addressOf(file.GetData()));
}
int32_t getSize(Game&, const Args&, FileObject& file) { return static_cast<int32_t>(file.GetSize()); }
int32_t getPath(Game& game, const Args&, FileObject& file) {
  return static_cast<int32_t>(game.blocks.addressOf(file.GetPath()));
}
int32_t tell(Game&, const Args&, FileObject& file) { return file.Tell(); }
// An absolute position is read without a sign, while the relative one below is signed so that it
// can go backwards.
int32_t seek(Game&, const Args& args, FileObject& file) { return file.SeekSet(args.word(1)); }
int32_t seekRelative(Game&, const Args& args, FileObject& file) { return file.SeekCur(args.number(1)); }

// `size` bytes that the script offers at argument 1; null when there are none.
uint8_t* buffer(const Args& args, uint32_t size) {
  // Address 0 and size 0 both give null, which read() and write() answer with 0 bytes.
  return args.word(1) && size ? args.memory().at(args.word(1), size) : nullptr;
}
int32_t read(Game&, const Args& args, FileObject& file) {
  // Scripts ask for more than the file has, and have room for what it has.
  const uint32_t count = std::min(args.word(2), args.memory().limit() - args.word(1));
  // The count is already cut to the end of the memory: with a limit of 1000 and address 900, a
  // request for 500 bytes has become 100.
  uint8_t* to = buffer(args, count);
  return to ? static_cast<int32_t>(file.Read(to, count)) : 0;
}
int32_t readLine(Game&, const Args& args, FileObject& file) {
  // With address 0 the script only asks how much room the next line needs.
  if (!args.word(1)) return static_cast<int32_t>(file.GetLine(nullptr, 0));
  // A room of 0 means 256 bytes.
  const uint32_t room = args.word(2) ? args.word(2) : 256;
  // Asks for the size first, so that a line too long for the buffer is refused before anything is
  // read into it. This relies on the measuring call leaving the file's position alone.
  const uint32_t needed = file.GetLine(nullptr, 0);
  if (needed > room || needed == 0) return 0;
  std::string line(needed, 0);
  const uint32_t taken = file.GetLine(line.data(), needed);
  // `needed` includes a closing byte, which is left off because putText gets the bare text: for a
  // need of 6, 5 bytes are passed on.
  args.putText(1, std::string_view(line).substr(0, needed - 1));
  return static_cast<int32_t>(taken);
}
int32_t write(Game&, const Args& args, FileObject& file) {
  // Unlike in read(), the size is not cut to the memory's end; the full amount has to be
  // available.
  const uint8_t* from = buffer(args, args.word(2));
  return from ? static_cast<int32_t>(file.Write(from, args.word(2))) : 0;
}
int32_t writeFormatted(Game&, const Args& args, FileObject& file) {
  // The format stands at argument 1 and its values follow from argument 2 on.
  return static_cast<int32_t>(file.Printf(args.text(1), args, 2));
}

// Keeps the lower 16 bits only, so 65537 becomes 1. The pre-loader commands read their numbers
// through this.
uint16_t half(const Args& args, int i) { return static_cast<uint16_t>(args.word(i)); }

int32_t CmdAllocatePreloader(Game& game, const Args& args) {
  // Turns the code around for scripts: Allocate reports success with 0, while the script gets the
  // number it asked for, or 0 on failure.
  return game.preloader.Allocate(half(args, 0)) == 0 ? half(args, 0) : 0;
}
int32_t CmdQueuePreload(Game& game, const Args& args) {
  // Argument 1 is the count and the names follow it: a count of 3 reads arguments 2, 3 and 4. They
  // are copied into strings of their own.
  std::vector<std::string> names;
  // No more of each than shows that it is too long for a name.
  for (int i = 0; i < half(args, 1); ++i) names.emplace_back(args.text(2 + i).substr(0, kMaxPath + 1));
  return game.preloader.Queue(half(args, 0), names);
}
int32_t CmdWaitPreload(Game& game, const Args&) {
  // Must outlive the call below, because the callback asks it again and again whether to go on.
  LongWork work(game);
  return game.preloader.Wait([&] { return work.GoesOn(); });
}
int32_t CmdReleasePreload(Game& game, const Args& args) {
  // A count of 0 releases everything, whatever the first number says: (10, 3) releases a range,
  // (10, 0) all of it.
  if (half(args, 1)) return game.preloader.ReleaseRange(half(args, 0), half(args, 1));
  game.preloader.Release();
  return 0;
}
int32_t CmdGetPreloadData(Game& game, const Args& args) {
  return static_cast<int32_t>(game.blocks.addressOf(game.preloader.GetData(half(args, 0))));
}
int32_t CmdGetPreloadSize(Game& game, const Args& args) {
  return static_cast<int32_t>(game.preloader.GetSize(half(args, 0)));
}

int32_t CmdScanFiles(Game& game, const Args& args) {
  // Turns a text that was not given into nullopt, so that Scan can tell it from one that was.
  const auto given = [&](int i) { return args.hasText(i) ? std::optional(args.text(i)) : std::nullopt; };
  LongWork work(game);  // a whole disk takes a minute
  return static_cast<int32_t>(game.fileList.Scan(given(0), given(1), static_cast<FolderMode>(args.byte(2)),
                                                 args.byte(3), [&] { return work.GoesOn(); }));
}
int32_t CmdGetFileListName(Game& game, const Args& args) {
  return static_cast<int32_t>(game.blocks.addressOf(game.fileList.GetName(args.word(0))));
}
int32_t CmdGetFileListSize(Game& game, const Args& args) {
  const FileListRecord* record = game.fileList.GetEntry(args.word(0));
  // An index without a record gives 0, the same answer as for an empty file. CmdGetFileListTime is
  // the one that tells the two apart.
  return record ? static_cast<int32_t>(record->size) : 0;
}
int32_t CmdGetFileListAttributes(Game& game, const Args& args) {
  const FileListRecord* record = game.fileList.GetEntry(args.word(0));
  return record ? record->attributes : 0;
}
int32_t CmdGetFileListTime(Game& game, const Args& args) {
  const FileListRecord* record = game.fileList.GetEntry(args.word(0));
  // The script's variables stay untouched when there is no such record, so it has to look at the
  // result before using them.
  if (!record) return 0;
  putTime(args, 1, record->time);
  return 1;
}
int32_t CmdClearFileList(Game& game, const Args&) {
  game.fileList.Clear();
  return 0;
}

}  // namespace

// The entries built on onFile spell out their names, since an instance of the template has no Cmd
// name of its own. The second template argument is the answer for a missing file object.
CommandFamily fileCommands() {
  return {
      COMMAND(CmdCreateFileObject),
      COMMAND(CmdDeleteFileObject),
      COMMAND(CmdDeleteAllFileObjects),
      {"CmdLoadFile", onFile<load, 5>},
      {"CmdLoadArchiveEntry", onFile<loadArchiveEntry, 5>},
      {"CmdOpenFileStream", onFile<openStream, 5>},
      {"CmdCreateFile", onFile<create, 5>},
      {"CmdOpenFileReadWrite", onFile<openReadWrite, 5>},
      {"CmdCloseFile", onFile<close, 0>},
      {"CmdGetFileData", onFile<getData, 0>},
      {"CmdGetFileObjectSize", onFile<getSize, 0>},
      {"CmdGetFileObjectPath", onFile<getPath, 0>},
      {"CmdTellFile", onFile<tell, -1>},
      {"CmdSeekFile", onFile<seek, 5>},
      {"CmdSeekFileRelative", onFile<seekRelative, 5>},
      {"CmdReadFile", onFile<read, 0>},
      {"CmdReadFileLine", onFile<readLine, 0>},
      {"CmdWriteFile", onFile<write, 0>},
      {"CmdWriteFileFormatted", onFile<writeFormatted, 0>},
      COMMAND(CmdAllocatePreloader),
      COMMAND(CmdQueuePreload),
      COMMAND(CmdWaitPreload),
      COMMAND(CmdReleasePreload),
      COMMAND(CmdGetPreloadData),
      COMMAND(CmdGetPreloadSize),
      COMMAND(CmdScanFiles),
      COMMAND(CmdGetFileListName),
      COMMAND(CmdGetFileListSize),
      COMMAND(CmdGetFileListAttributes),
      COMMAND(CmdGetFileListTime),
      COMMAND(CmdClearFileList),
  };
}

}  // namespace vn
