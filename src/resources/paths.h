// Paths as the engine, its settings and its scripts know them: code page 932, drive letters, backslashes, any case, at
// most 259 bytes. PathMapper is the one place that turns them into host paths, and the one that knows where a game may
// write. The FileSystem owns it.
//
//   C:\GAME\  the game's own folder          F:\  application data          T:\  temporary files
//   D:\       documents                      G:\  application data of all   W:\  the system's folder
//   E:\       pictures                       H:\  desktop                   Z:\  the host's root
//
// F: and G: are folders of this program there, which its games share. What games kept beside the files of other
// programs in earlier versions is still found, and comes over when it is written.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/disk.h"
#include "platform/system.h"
#include "platform/threads.h"

namespace vn {

constexpr size_t kMaxPath = 259;            // bytes, without the zero behind them
constexpr char kPluginFolder[] = "plugin";  // in the game's folder

// Texts alone, nothing is looked up. '\' and '/' both separate, never as the second byte of a character.

// 0: no such path (too long, or steps above the base); 1: `path` was absolute (a colon anywhere, or "\\" in front);
// 2: joined to `base`. `out` may be the same text as `path`.
int MakeFullPath(std::string& out, std::string_view path, std::string_view base);

enum class PathCut { kCut, kNothingToCut };
// Drops the file name, or the last folder of a path that ends in a separator; what is left ends in one. Roots stay.
PathCut RemoveLastPathComponent(std::string& path);
// The text behind the last separator. Of a path that ends in one: the last folder's name, or nothing.
std::string GetFileNamePart(std::string_view path, bool lastFolder);
// Both look for the last '.' in the whole path, folders included.
std::string GetFileExtension(std::string_view path);
std::string RemoveFileExtension(std::string& path);  // returns what was cut, without the '.'
// Leaves the folder with its separator and returns the file name; a path without either stays whole and gives "".
std::string SplitFileName(std::string& path);
// Appends '\' when the path does not end in a separator.
void endWithSeparator(std::string& path);

class PathMapper {
 public:
  PathMapper(Disk& disk, System& system);

  // `folder` becomes C:\GAME\, and that the base directory. At first it is the program's folder.
  void InitBaseDirectory(const HostPath& folder);
  int SetBaseDirectory(std::string_view path);  // 1: no such path, nothing changes; else 0
  std::string baseDirectory() const;            // ends in '\'
  // Against the base directory.
  int MakeFullPath(std::string& out, std::string_view path) const;

  // The host's path: an existing file however its name is written, else what a new one would be called. Nothing for a
  // path outside of all drives. Inner ".." steps are resolved as text and never leave the drive.
  std::optional<HostPath> toHost(std::string_view fullPath) const;
  std::optional<HostPath> toExisting(std::string_view fullPath) const;  // nothing when there is no such file or folder
  // Nothing when the path has no form in code page 932 or is too long. Since scripts search whole paths for the dot of
  // an extension, a dot in a folder's name is written "．"; the way back accepts both.
  std::optional<std::string> toEngine(const HostPath& path) const;
  std::string specialFolder(SpecialFolder folder) const;  // ends in '\'
  // A path for any file or folder of the player, also one whose own has no form here. Lent until the program ends.
  std::string lend(const HostPath& path);

  // The rule of where a game may write: below its own folder, the special folders, and what the player chose, but not
  // where code lies that the program loads. What counts is the place that is really meant, with all links followed.
  // Whatever writes, moves, deletes or starts something gets its host path here; nothing, and a line in the log, means
  // no.
  //
  // For a new file, or to move or delete what has this name; a link there is not followed. With Links::kFollow, for the
  // engine's own saves and settings alone, the player's links lead anywhere.
  std::optional<HostPath> forWriting(std::string_view fullPath, Links links = Links::kReplace) const;
  // To change the file itself, also behind a link.
  std::optional<HostPath> forChanging(std::string_view fullPath) const;
  // An existing file or folder that a game may start or show: those below its places, and the places themselves.
  std::optional<HostPath> forStarting(std::string_view fullPath) const;
  // A library that becomes a part of the program: it really lies in the "plugin" of the game's folder, if anywhere.
  std::optional<HostPath> forLoading(std::string_view fullPath) const;
  // The player chose this file, or this folder with everything below it.
  void allowWriting(std::string_view fullPath);
  // A folder of F: or G: in which an earlier version has written `file` stays where it is.
  void keepOldFolder(std::string_view fullPath, std::string_view file);
  bool copyFolder(const HostPath& from, const HostPath& to) const;  // with its files, whole or not at all
  // Told of every path that forWriting hands out: whoever keeps what a file held forgets it.
  std::function<void(std::string_view fullPath)> onWriting;

 private:
  struct Drive {
    char letter;
    bool writable;
    SpecialFolder folder;
    const char* own = "";  // the program's part of it
  };
  static const Drive kDrives[];
  struct Place {  // an engine path seen from the host
    HostPath root;
    std::vector<std::string> steps;  // code page 932
    HostPath oldRoot = {};           // where earlier versions had the same path; empty when it has not changed
  };
  std::optional<Place> place(std::string_view fullPath) const;
  std::optional<HostPath> find(const HostPath& root, const Place& place, size_t steps) const;  // the first of its steps
  HostPath rootOf(const Drive& drive) const;  // empty when the system has no such folder
  HostPath gameFolder() const;

  enum class Seen : uint8_t { kAsNamed, kFollowed };  // roots of places as the player names them, or as they really lie
  HostPath really(const HostPath& path) const;        // all links followed; what is not there stays as it is named
  bool belongs(const HostPath& path, Seen roots) const;
  bool isPlugin(const HostPath& path) const;
  bool isCode(const HostPath& path) const;
  std::optional<HostPath> allowed(std::string_view fullPath, std::optional<HostPath> path, Seen roots) const;
  bool bringOver(std::string_view fullPath) const;
  bool isFolder(const HostPath& path) const;

  Disk& disk_;
  System& system_;
  mutable Lock comingOver_;  // held while old files are copied; taken before the other one
  mutable Lock lock_;
  HostPath game_;
  mutable std::map<char, HostPath> roots_;  // of the drives that were asked for
  std::vector<HostPath> chosen_;            // as named, and as they really lie
  // That stay in use. Two drives may be one folder of the host.
  struct OldFolder {
    HostPath root;
    std::vector<std::string> steps;  // from there, in any case
  };
  std::vector<OldFolder> oldFolders_;
  std::vector<std::pair<std::string, HostPath>> lent_;  // names in drive Y
  std::string base_;
};

// `path` with its "." and ".." steps and doubled separators resolved as text; nothing unless it begins with a drive.
std::optional<std::string> normalisePath(std::string_view path);

}  // namespace vn
