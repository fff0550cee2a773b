// Paths as the engine, its settings and its scripts know them: code page 932, drive letters, backslashes, any case, at
// most 259 bytes. PathMapper is the one place that turns them into host paths, and the one that knows where a game may
// write. The FileSystem owns it.
//
//   C:\GAME\  the game's own folder          F:\  application data          T:\  temporary files
//   D:\       documents                      G:\  application data of all   W:\  the system's folder
//   E:\       pictures                       H:\  desktop                   Z:\  the host's root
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

constexpr size_t kMaxPath = 259;  // bytes, without the zero behind them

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

  // The rule of where a game may write: below its own folder, the special folders, and what the player chose. Whatever
  // writes, moves, deletes or starts something gets its host path here; nothing, and a line in the log, means no.
  std::optional<HostPath> forWriting(std::string_view fullPath) const;
  // An existing file or folder that a game may start or show: those that it may write to, and the places themselves.
  std::optional<HostPath> forStarting(std::string_view fullPath) const;
  // The player chose this file, or this folder with everything below it.
  void allowWriting(std::string_view fullPath);
  // Told of every path that forWriting hands out: whoever keeps what a file held forgets it.
  std::function<void(std::string_view fullPath)> onWriting;

 private:
  struct Drive {
    char letter;
    bool writable;
    SpecialFolder folder;
  };
  static const Drive kDrives[];
  struct Place {  // an engine path seen from the host
    HostPath root;
    std::vector<std::string> steps;  // code page 932
  };
  std::optional<Place> place(std::string_view fullPath) const;
  std::optional<HostPath> find(const Place& place, size_t steps) const;  // what its first steps lead to
  HostPath rootOf(const Drive& drive) const;                             // empty when the system has no such folder
  bool writable(const HostPath& path) const;
  void makeRoot(const HostPath& path) const;

  Disk& disk_;
  System& system_;
  mutable Lock lock_;
  HostPath game_;
  mutable std::map<char, HostPath> roots_;  // of the drives that were asked for
  std::vector<HostPath> chosen_;
  std::vector<std::pair<std::string, HostPath>> lent_;  // names in drive Y
  std::string base_;
};

// `path` with its "." and ".." steps and doubled separators resolved as text; nothing unless it begins with a drive.
std::optional<std::string> normalisePath(std::string_view path);

}  // namespace vn
