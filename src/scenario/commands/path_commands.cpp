// Where files lie: base directory, search folders, archives and their entries, texts of paths, and the few things that
// scripts do on the disk themselves.
#include <algorithm>

#include "platform/platform.h"
#include "resources/file_object.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/long_work.h"
#include "scenario/commands/time_parts.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// Scripts keep room for the longest path. What is longer is never cut: it would name something else.
bool putPath(const Args& args, int i, std::string_view path) {
  // The one more is for the zero that ends the text. False means that the path was too long and
  // was refused.
  return args.putText(i, path, kMaxPath + 1, Args::TooLong::kRefuse);
}

int32_t CmdSetBaseDirectory(Game& game, const Args& args) {
  game.files.paths().SetBaseDirectory(args.text(0));
  return 0;
}
int32_t CmdGetBaseDirectory(Game& game, const Args&) {
  // The answer is the address of a text kept by game.texts, not a copy into a buffer of the
  // script, so the limit of putPath does not apply.
  return static_cast<int32_t>(game.texts.addressOf(game.files.paths().baseDirectory()));
}

int32_t CmdAddSearchFolder(Game& game, const Args& args) {
  // 0 puts the folder in front, any other byte at the back.
  return game.files.AddSearchFolder(args.text(0), args.byte(1) ? SearchPlace::kBack : SearchPlace::kFront);
}
int32_t CmdRemoveSearchFolder(Game& game, const Args& args) {
  // Argument 0 chooses the form: if it is not 0, it is the text of the folder to remove; if it is
  // 0, argument 1 is the number of the folder.
  return args.word(0) ? game.files.RemoveSearchFolder(args.text(0)) : game.files.RemoveSearchFolder(args.number(1));
}
int32_t CmdGetSearchFolder(Game& game, const Args& args) {
  // Numbers below -1 ask for the count, so -2 answers how many folders there are. -1 itself still
  // goes on to GetSearchFolder.
  if (args.number(0) < -1) return static_cast<int32_t>(game.files.GetSearchFolderCount());
  const std::optional<std::string> folder = game.files.GetSearchFolder(args.number(0));
  return folder ? static_cast<int32_t>(game.texts.addressOf(*folder)) : 0;
}
int32_t CmdClearSearchFolders(Game& game, const Args&) {
  game.files.ClearSearchFolders();
  return 0;
}

// Of a file that is not there, the script gets the path that was tried last.
int32_t CmdFindFile(Game& game, const Args& args) {
  // Without a buffer for the path there is nothing to answer into, so the search is not even
  // begun.
  if (!args.hasText(0)) return 1;
  std::string path;
  const int code = game.files.FindFile(path, args.text(1));
  // Code 1 leaves the buffer alone. With every other code the path is written, and if it is too
  // long the code becomes 1. So 1 always means that the buffer holds no new path.
  return code != 1 && !putPath(args, 0, path) ? 1 : code;
}
int32_t CmdFindFileAnywhere(Game& game, const Args& args) {
  if (!args.hasText(0)) return 1;
  std::string path;
  const int code = game.files.FindFileAnywhere(path, args.text(1));
  // The same rule for the codes as in CmdFindFile; only the search differs.
  return code != 1 && !putPath(args, 0, path) ? 1 : code;
}
int32_t CmdGetFileSize(Game& game, const Args& args) {
  const int64_t size = GetFileSizeByName(game.files, args.text(0));
  // Here 1 is success and 0 failure, and argument 1 is written only on success.
  if (size < 0) return 0;
  args.out(1).set(static_cast<int32_t>(size));
  return 1;
}

int32_t CmdGetFileWriteTime(Game& game, const Args& args) {
  CalendarTime time;
  const int code = GetFileWriteTime(game.files, args.text(0), time);
  // On failure the script's variables from argument 1 on keep what they held.
  if (code == 0) putTime(args, 1, time);
  return code;
}

int32_t CmdLoadArchivePlugin(Game& game, const Args& args) { return game.files.LoadYadPlugin(args.text(0)); }
int32_t CmdScanArchivePlugins(Game& game, const Args& args) { return game.files.ScanYadFolder(args.text(0)); }
int32_t CmdUnloadArchivePlugins(Game& game, const Args& args) {
  // -1 unloads all plugins; any other value names a single one.
  if (args.number(0) == -1)
    game.files.UnloadYadPlugins();
  else
    game.files.UnloadYadPlugin(args.word(0));
  return 0;
}
int32_t CmdCallArchivePluginAssist(Game& game, const Args& args) {
  const AssistFunc assist = game.files.GetYadAssistFunc2(args.word(0));
  // The plugin gets the arguments from 1 on, as argument 0 only chose the plugin. -2 tells that it
  // has no such function.
  return assist ? assist(args.from(1)) : -2;
}

int32_t CmdMountArchive(Game& game, const Args& args) {
  return game.files.MountArchive(args.text(0), args.number(1), {.ownFolder = args.flag(2), .append = args.flag(3)});
}
int32_t CmdUnmountArchive(Game& game, const Args& args) {
  game.files.UnmountArchive(args.number(0), args.number(1));
  return 0;
}
int32_t CmdGetArchiveCount(Game& game, const Args&) { return static_cast<int32_t>(game.files.GetArchiveCount()); }
int32_t CmdClearArchives(Game& game, const Args&) {
  game.files.ClearArchives();
  return 0;
}

// The shared pointer keeps the reader alive until the command is done with it. It is null when
// there is no such archive, which every caller checks first.
std::shared_ptr<ArchiveReader> archive(Game& game, const Args& args) {
  return game.files.GetArchiveReader(args.number(0), -1);
}
int32_t CmdGetArchiveEntryCount(Game& game, const Args& args) {
  const auto reader = archive(game, args);
  return reader ? static_cast<int32_t>(reader->GetEntryCount()) : 0;
}
int32_t CmdGetArchiveEntryName(Game& game, const Args& args) {
  const auto reader = archive(game, args);
  // Without a reader the entry is not looked up. An entry that has no name answers 0, just like
  // one that does not exist.
  const ArchiveEntry* entry = reader ? reader->GetEntryInfo(args.word(1)) : nullptr;
  return entry && !entry->name.empty() ? static_cast<int32_t>(game.texts.addressOf(entry->name)) : 0;
}

// The date and time of the old disk format: 7 bits years since 1980, 4 month, 5 day, 5 hour, 6 minute, 5 half seconds.
int32_t packedTime(uint32_t secondsSince1970) {
  // 0 stands for no time and stays 0, instead of becoming a date in 1970.
  if (!secondsSince1970) return 0;
  // File times count steps of 100 nanoseconds from 1601: 11644473600 seconds lie between that and
  // 1970, and a second has 10000000 steps. The sum needs 64 bits, so the value is widened before
  // adding. The result is in local time.
  const CalendarTime time = localTime(FileTime{(uint64_t{secondsSince1970} + 11644473600) * 10000000});
  // Seven bits hold 0 to 127, thus 1980 to 2107. Without the clamp a year before 1980 would become
  // a huge number and spoil the field. 2024 gives 44, and 1975 gives 0 while its month and day
  // stay.
  const auto year = static_cast<uint32_t>(std::clamp<int>(time.year, 1980, 2107) - 1980);
  // 2024-03-15 10:30:20 becomes 44, 3, 15, 10, 30 and 10 in their fields, together 0x586F53CA. An
  // odd second is rounded down. From 2044 on the year reaches the top bit, and the script sees a
  // negative number.
  return static_cast<int32_t>(year << 25 | uint32_t{time.month} << 21 | uint32_t{time.day} << 16 |
                              uint32_t{time.hour} << 11 | uint32_t{time.minute} << 5 | time.second / 2);
}
int32_t CmdGetArchiveEntryInfo(Game& game, const Args& args) {
  const auto reader = archive(game, args);
  // 1 tells of a missing archive, 2 of a missing entry. In both cases none of the five output
  // arguments is written.
  if (!reader) return 1;
  const ArchiveEntry* entry = reader->GetEntryInfo(args.word(1));
  if (!entry) return 2;
  args.out(2).set(static_cast<int32_t>(entry->info.storedSize));
  args.out(3).set(static_cast<int32_t>(entry->info.fullSize));
  args.out(4).set(packedTime(entry->info.time));
  args.out(5).set(entry->info.kind);
  args.out(6).set(entry->info.scrambled);
  return 0;
}
int32_t CmdCallArchiveReaderOption(Game& game, const Args& args) {
  const auto reader = archive(game, args);
  // -3 tells that there is no such archive; other answers come from the reader. As with plugins,
  // it gets the arguments from 1 on.
  return reader ? reader->SetOptionArgs(args.from(1)) : -3;
}

// These change the path where it stands; it only gets shorter.
int32_t CmdRemoveLastPathComponent(Game&, const Args& args) {
  // A copy, because the shorter path is written back over the same text that argument 0 points to.
  std::string path(args.text(0));
  // When nothing can be cut, the script's text is not written at all and the answer is 0.
  if (RemoveLastPathComponent(path) == PathCut::kNothingToCut) return 0;
  return putPath(args, 0, path);
}
int32_t CmdSplitFileName(Game&, const Args& args) {
  std::string path(args.text(0));
  if (path.empty()) return 0;
  // This shortens `path` itself and answers what was cut off, so both parts are at hand before
  // either is written.
  const std::string name = SplitFileName(path);
  // A 0 in argument 1 means that the script does not want the name. The folder is still written
  // back.
  if (args.word(1)) putPath(args, 1, name);
  putPath(args, 0, path);
  return 0;
}
int32_t CmdRemoveFileExtension(Game&, const Args& args) {
  std::string path(args.text(0));
  // Asks whether there is a text at all, not whether it is empty: an empty one goes on and is
  // written back empty.
  if (!args.hasText(0)) return 0;
  const std::string extension = RemoveFileExtension(path);
  if (args.word(1)) putPath(args, 1, extension);
  putPath(args, 0, path);
  return 0;
}
int32_t CmdGetFileNamePart(Game&, const Args& args) {
  const std::string_view path = args.text(0);
  // An empty path leaves the output as it was, while CmdGetFileExtension writes its answer in
  // every case.
  if (!path.empty()) putPath(args, 1, GetFileNamePart(path, true));
  return 0;
}
int32_t CmdGetFileExtension(Game&, const Args& args) {
  putPath(args, 1, GetFileExtension(args.text(0)));
  return 0;
}

// Every relative path counts from the base directory, so the current one has no use but its answer.
int32_t CmdSetCurrentDirectory(Game& game, const Args& args) {
  std::string path;
  if (!args.hasText(0) || !game.files.paths().MakeFullPath(path, args.text(0))) return 0;
  const std::optional<HostPath> folder = game.files.paths().toExisting(path);
  // A path that does not exist has no facts, which makes the answer 0 below. So does a file that
  // is not a folder.
  const std::optional<FileFacts> facts = folder ? game.files.disk().facts(*folder) : std::nullopt;
  return facts && facts->folder;
}

int32_t CmdCreateDirectory(Game& game, const Args& args) {
  PathMapper& paths = game.files.paths();
  std::string path;
  if (!paths.MakeFullPath(path, args.text(0))) return 1;
  const std::optional<HostPath> folder = paths.forWriting(path);
  // Something of that name must not be there yet: a folder that exists already also answers 2,
  // like one that could not be made.
  return folder && !game.files.disk().facts(*folder) && game.files.disk().makeFolder(*folder) ? 0 : 2;
}

int32_t CmdMoveFile(Game& game, const Args& args) {
  PathMapper& paths = game.files.paths();
  std::string from, to;
  if (!paths.MakeFullPath(from, args.text(0))) return 1;
  if (!paths.MakeFullPath(to, args.text(1))) return 2;
  const std::optional<HostPath> source = paths.forWriting(from), target = paths.forWriting(to);
  // A target that exists stops the move, so this has to be asked before the renaming. A rename
  // that fails answers the same 3.
  if (!source || !target || game.files.disk().facts(*target)) return 3;
  return game.files.disk().rename(*source, *target) ? 0 : 3;
}

int32_t CmdCopyFileIfNewer(Game& game, const Args& args) {
  // Must live as long as the copying, which asks it through the lambda whether to go on.
  LongWork work(game);
  return CopyFileIfNewer(game.files, {.source = args.text(0), .destination = args.text(1)},
                         static_cast<CopyMode>(args.number(2)), Links::kReplace, [&] { return work.GoesOn(); });
}

int32_t CmdGetSpecialFolder(Game& game, const Args& args) {
  // The position in this list is the number that scripts pass: 0 system, 1 documents, 2 pictures,
  // 3 user data, 4 desktop. Reordering it would change what they get.
  constexpr SpecialFolder kFolders[] = {SpecialFolder::kSystem, SpecialFolder::kDocuments, SpecialFolder::kPictures,
                                        SpecialFolder::kUserData, SpecialFolder::kDesktop};
  // The argument is read without a sign, so -1 becomes a huge number and is turned away by the
  // same test.
  if (args.word(1) >= std::size(kFolders)) return 0;
  const std::string folder = game.files.paths().specialFolder(kFolders[args.word(1)]);
  // 1 only when the folder is known and its path fits; otherwise 0.
  return !folder.empty() && putPath(args, 0, folder);
}

int32_t CmdCopyFileOut(Game& game, const Args& args) {
  FileObject source(game.files), target(game.files);
  // The source is loaded before the target is created, so one that cannot be read leaves the
  // target untouched.
  if (source.Load(args.text(0)) != 0) return 1;
  if (target.Create(args.text(1), true) != 0) return 2;
  target.Write(source.data());
  // A target that does not close well answers 2, as one that could not be created.
  return target.Close() == 0 ? 0 : 2;
}

}  // namespace

CommandFamily pathCommands() {
  return {
      COMMAND(CmdSetBaseDirectory),
      COMMAND(CmdGetBaseDirectory),
      COMMAND(CmdAddSearchFolder),
      COMMAND(CmdRemoveSearchFolder),
      COMMAND(CmdGetSearchFolder),
      COMMAND(CmdClearSearchFolders),
      COMMAND(CmdFindFile),
      COMMAND(CmdGetFileSize),
      COMMAND(CmdLoadArchivePlugin),
      COMMAND(CmdScanArchivePlugins),
      COMMAND(CmdUnloadArchivePlugins),
      COMMAND(CmdCallArchivePluginAssist),
      COMMAND(CmdMountArchive),
      COMMAND(CmdUnmountArchive),
      COMMAND(CmdGetArchiveCount),
      COMMAND(CmdClearArchives),
      COMMAND(CmdGetArchiveEntryCount),
      COMMAND(CmdGetArchiveEntryName),
      COMMAND(CmdGetArchiveEntryInfo),
      COMMAND(CmdCallArchiveReaderOption),
      COMMAND(CmdFindFileAnywhere),
      COMMAND(CmdRemoveLastPathComponent),
      COMMAND(CmdGetFileNamePart),
      COMMAND(CmdSplitFileName),
      COMMAND(CmdGetFileExtension),
      COMMAND(CmdRemoveFileExtension),
      COMMAND(CmdSetCurrentDirectory),
      COMMAND(CmdCreateDirectory),
      COMMAND(CmdMoveFile),
      COMMAND(CmdCopyFileIfNewer),
      COMMAND(CmdGetFileWriteTime),
      COMMAND(CmdGetSpecialFolder),
      COMMAND(CmdCopyFileOut),
  };
}

}  // namespace vn
