// The host's files. Host paths are the system's own (UTF-8, '/'): only the path mapper of the resources folder makes
// them from engine paths, and they never enter script memory or settings. Every operation may be called from any
// thread. Look-up ignores case by code page 932's rules, folder by folder.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/calendar.h"

namespace vn {

using HostPath = std::string;

struct FileFacts {
  std::string name;  // code page 932, without folder
  uint64_t size = 0;
  FileTime written;
  bool folder = false, hidden = false, readOnly = false, link = false;
};

// An open file. Reads and writes name their position, so that threads share one file without a cursor.
class HostFile {
 public:
  virtual ~HostFile() = default;
  virtual uint64_t size() const = 0;
  virtual size_t readAt(uint64_t position,
                        std::span<uint8_t> target) = 0;  // bytes read; fewer only at the end or on an error
  virtual size_t writeAt(uint64_t position, std::span<const uint8_t> source) = 0;  // bytes written
  virtual bool resize(uint64_t size) = 0;
  virtual bool flush() = 0;  // to the medium
};

enum class OpenMode { kRead, kReadWrite, kCreateNew, kCreateAlways };

class Disk {
 public:
  virtual ~Disk() = default;
  // The existing path that equals `path` but for case (an exact match wins, then the first by code), or nothing.
  virtual std::optional<HostPath> find(const HostPath& path) = 0;
  virtual HostPath absolute(const HostPath& path) = 0;  // without "." and ".."; need not exist
  // What the path leads to, all links followed; nothing when its folder is missing.
  virtual std::optional<HostPath> target(const HostPath& path) = 0;
  virtual std::unique_ptr<HostFile> open(const HostPath& path, OpenMode mode) = 0;  // no link, except to read
  virtual std::optional<FileFacts> facts(const HostPath& path) = 0;
  // Entries of a folder in order of their upper-cased names; names without a form in code page 932 are left out.
  virtual std::vector<FileFacts> list(const HostPath& folder) = 0;
  virtual bool makeFolder(const HostPath& path) = 0;  // with its parents; true when it exists already
  virtual bool remove(const HostPath& path) = 0;      // a file or an empty folder
  // Replaces the target in one step; a file may also go to another drive.
  virtual bool rename(const HostPath& from, const HostPath& to) = 0;
  virtual bool setWritten(const HostPath& path, FileTime time) = 0;
  // Whether the player has the right to write there, or to make it; what the disk takes today is another question.
  virtual bool mayWrite(const HostPath& path) = 0;
  virtual bool setReadOnly(const HostPath& path, bool readOnly) = 0;
  // A name beside `path` for a file that will take its place. Nobody finds it until then, and what programs that have
  // died left of such files goes with the first one that is written into the folder.
  virtual HostPath unfinishedFile(const HostPath& path) = 0;
};

// A file that is written beside an old one and takes its place when it is complete: whatever happens, the old or the
// new file is there whole.
enum class Links : uint8_t { kReplace, kFollow };  // what becomes of an old file that is a link: it goes, or it stays

class FileReplacement {
 public:
  // Who follows links may be led anywhere by those that come with a game: only for the player's own files.
  FileReplacement(Disk& disk, const HostPath& path, Links links = Links::kReplace);
  ~FileReplacement();  // without a commit the old file stays
  FileReplacement(const FileReplacement&) = delete;
  HostFile* file() const { return file_.get(); }  // null when nothing can be written here, or the old file is read-only
  bool commit();                                  // false: the old file stays
  static bool underWay() { return open_ > 0; }    // somewhere in the program

 private:
  static std::atomic<int> open_;
  Disk& disk_;
  const HostPath path_;
  HostPath fresh_;
  std::unique_ptr<HostFile> file_;
};

// The same for data that are there already; they are read back and compared.
bool replaceFile(Disk& disk, const HostPath& path, std::span<const uint8_t> data, Links links = Links::kReplace);

// Also beside the old file. The copy is as old as its source, so that a later comparison finds no difference. `goesOn`
// is asked before each piece; once it says no, the old file stays.
bool copyFile(
    Disk& disk, const HostPath& from, const HostPath& to, Links links = Links::kReplace,
    const std::function<bool()>& goesOn = [] { return true; });

}  // namespace vn
