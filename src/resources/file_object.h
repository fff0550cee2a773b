// One named file, through which nearly every loader and writer works: a whole file in memory, a stream, or a file on
// disk that is written. Reading is the same on all three. Owned by its user; objects that scripts make lie in the table
// of handles. One thread uses it at a time.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "base/weak.h"
#include "resources/file_system.h"
#include "words/args.h"

namespace vn {

// How a written file reaches its place. A save or settings file replaces the old one only when it is complete; a log
// must be readable after a crash. The player's own files may be links, and stay so.
enum class WriteMode { kReplaceWhenClosed, kReplaceLinked, kInPlace };

class FileObject : public Watched {
 public:
  // Loaded bytes and the path lie in `memory`: objects of scripts pass the memory that scripts can see.
  explicit FileObject(FileSystem& files, BlockAllocator& memory = heapBlocks());
  ~FileObject() override;

  // 0, or a code of EYadErrorCode. A failure leaves the object closed.
  int Load(std::string_view name);
  int LoadArchiveEntry(int32_t archiveId, int32_t index, std::string_view name);  // by name when `index` is -1
  int OpenStream(std::string_view name);  // plain files and plain archive entries only
  // 3 cannot create or open, 5 no such path.
  int Create(std::string_view name, bool overwrite, WriteMode mode = WriteMode::kReplaceWhenClosed);
  int OpenReadWrite(std::string_view name);
  // Copies the file into the temporary folder and names the copy, for code that needs a file of its own on disk. Close
  // deletes it.
  int MakeTempCopy(std::string_view name);
  // 0; 7 when something that was written has not arrived: a file being replaced then stays as it was.
  int Close();

  const uint8_t* GetData() const;  // the loaded bytes, null when they are not in memory
  std::string_view data() const;   // the same with their length
  const char* GetPath() const;     // full path, empty when closed; at the same address for the object's whole life
  uint32_t GetSize() const { return size_; }
  MemoryBlock Detach();  // the loaded bytes, now the caller's

  int32_t Tell() const;  // -1 when nothing is open
  bool IsEof() const;
  int SeekSet(uint32_t position);  // 0; 3 not open; 6 no such position
  int SeekCur(int32_t distance);
  int SeekEnd(uint32_t backFromEnd);
  uint32_t Read(void* buffer, uint32_t count);
  uint32_t Write(const void* buffer, uint32_t count);
  uint32_t Write(std::string_view text) { return Write(text.data(), static_cast<uint32_t>(text.size())); }
  uint32_t Printf(std::string_view format, const Args& args, int first);
  bool writeFailed() const { return writeFailed_; }  // some write since opening fell short

  // The next line of a loaded file, up to CR LF, without a final 0x1A; the bytes passed over. 0 at the end, and also,
  // without moving on, when the line does not fit. Without a buffer: the bytes that the line needs.
  uint32_t GetLine(char* buffer, uint32_t size);
  // The same for lines of any length, in texts as authors leave them: also in UTF-8, and where nothing ends with CR LF,
  // LF ends the lines. False at the end.
  bool ReadLine(std::string& line);

 private:
  void setPath(std::string_view path);
  int fail(int code);  // closes
  int hold(MemoryBlock block, std::string_view path);
  int moveTo(int64_t position);

  FileSystem& files_;
  BlockAllocator& memory_;
  MemoryBlock path_;
  uint32_t size_ = 0;
  // How the text is written, as ReadLine has found.
  struct Writing {
    bool utf8;
    std::string_view lineEnd;
  };
  std::optional<Writing> writing_;
  std::unique_ptr<Stream> stream_;
  // A file that is written: a new one beside its target, or one that is changed where it lies.
  std::unique_ptr<FileReplacement> replacement_;
  std::unique_ptr<HostFile> inPlace_;
  HostFile* file_ = nullptr;
  uint64_t position_ = 0;
  bool writeFailed_ = false;
  HostPath temporary_;  // deleted by Close
};

// On disk only, base directory and search folders; archive entries do not count.
int64_t GetFileSizeByName(FileSystem& files, std::string_view name);                 // low 32 bits; -1: not there
int GetFileWriteTime(FileSystem& files, std::string_view name, CalendarTime& time);  // 0, or FindFile's code
bool FileExists(FileSystem& files, std::string_view name);

// One side of a comparison: a path, or a moment.
struct FileSide {
  std::optional<std::string_view> path;
  std::optional<FileTime> time;
};
// 1: A is newer; 0: it is not; -1: there is no A; 1 also when there is no B.
int CompareFileWriteTimes(FileSystem& files, const FileSide& a, const FileSide& b);

struct CopyPaths {
  std::string_view source, destination;
};
enum class CopyMode { kWhenNewer = 0, kAlways = 1, kWhenMissing = 2 };  // other values count as kWhenNewer
// 0 copied; 1 the destination is as new; 2 it exists already, or a bad path; -1 the copy failed.
int CopyFileIfNewer(
    FileSystem& files, const CopyPaths& paths, CopyMode mode, Links links = Links::kReplace,
    const std::function<bool()>& goesOn = [] { return true; });

// The next save would replace what may still be rescued: keeps a copy beside the file, and says so in the log.
void KeepDamagedFile(FileSystem& files, const std::string& path);

}  // namespace vn
