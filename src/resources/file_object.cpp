/*
 * Puts one open thing at a time behind the same read, seek and tell calls: either a stream, which
 * also carries loaded bytes, or a disk file with its own position. Each opening method ends by way
 * of Close before it takes the new source, so stream_ and file_ are not set together, and the
 * calls ask stream_ first and then file_. Path and size are filled in once opening has worked.
 * Writing goes to file_ alone, and Close decides whether a replacement takes its target's place.
 * The functions at the end need no object and work on files by name.
 */
#include "resources/file_object.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "platform/encoding.h"
#include "platform/log.h"
#include "platform/utf8.h"
#include "words/format.h"

namespace vn {

FileObject::FileObject(FileSystem& files, BlockAllocator& memory)
    : files_(files), memory_(memory), path_(memory, kMaxPath + 1) {
  // Zeroes the fresh block, so that GetPath gives an empty string before anything is opened.
  setPath({});
}

// The code from Close is lost here and a failed write shows up only in the log. Whoever must know
// calls Close first.
FileObject::~FileObject() { Close(); }

void FileObject::setPath(std::string_view path) {
  if (!path_) return;
  // Clearing the whole block and copying at most kMaxPath of its kMaxPath + 1 bytes leaves a final
  // zero; a longer path is cut. The argument must not point into path_, since it would be wiped
  // before the copy.
  std::memset(path_.data(), 0, path_.size());
  std::copy_n(path.begin(), std::min(path.size(), kMaxPath), path_.data());
}

int FileObject::fail(int code) {
  Close();
  return code;
}

int FileObject::hold(MemoryBlock block, std::string_view path) {
  // The size is taken before the block is moved into the stream.
  size_ = block.size();
  writing_.reset();
  stream_ = std::make_unique<MemoryStream>(std::move(block));
  setPath(path);
  return kYadOk;
}

// Opening

int FileObject::Load(std::string_view name) {
  const std::string wanted(name);  // may be this object's own path
  // Zeroes path_, which is why the name was copied first; the other opening methods copy or
  // resolve theirs before Close for the same reason.
  Close();
  MemoryBlock block;
  std::string path;
  const int code = files_.LoadFile(wanted, memory_, block, &path);
  return code ? code : hold(std::move(block), path);
}

int FileObject::LoadArchiveEntry(int32_t archiveId, int32_t index, std::string_view name) {
  const std::string wanted(name);
  Close();
  MemoryBlock block;
  std::string path;
  const int code = files_.ReadArchiveEntry(archiveId, index, wanted, memory_, block, &path);
  return code ? code : hold(std::move(block), path);
}

int FileObject::OpenStream(std::string_view name) {
  const std::string wanted(name);
  Close();
  int code;
  std::string path;
  stream_ = files_.OpenStream(wanted, PackedEntries::kRefuse, &path, &code);
  if (!stream_) return code;
  size_ = stream_->GetSize();
  setPath(path);
  return kYadOk;
}

int FileObject::Create(std::string_view name, bool overwrite, WriteMode mode) {
  std::string full;
  const bool found = files_.paths().MakeFullPath(full, name) != 0;
  Close();
  if (!found) return kYadBadArgument;
  // Following the link makes the replacement land on the file it leads to, so the player's link
  // stays.
  const Links links = mode == WriteMode::kReplaceLinked ? Links::kFollow : Links::kReplace;
  const std::optional<HostPath> path =
      mode == WriteMode::kInPlace ? files_.paths().forChanging(full) : files_.paths().forWriting(full, links);
  if (!path) return kYadNotFound;
  if (mode == WriteMode::kInPlace) {
    inPlace_ = files_.disk().open(*path, overwrite ? OpenMode::kCreateAlways : OpenMode::kCreateNew);
    file_ = inPlace_.get();
  } else if (overwrite || !files_.disk().facts(*path)) {
    // The new content goes to a separate file until Close commits it. Without `overwrite` an
    // existing target leaves file_ null, which gives kYadNotFound below.
    replacement_ = std::make_unique<FileReplacement>(files_.disk(), *path, links);
    file_ = replacement_->file();
    // A replacement without a file must go, or the next Close would try to commit it.
    if (!file_) replacement_.reset();
  }
  if (!file_) return kYadNotFound;
  setPath(full);
  return kYadOk;
}

int FileObject::OpenReadWrite(std::string_view name) {
  std::string full;
  const bool found = files_.paths().MakeFullPath(full, name) != 0;
  Close();
  if (!found) return kYadBadArgument;
  const std::optional<HostPath> path = files_.paths().forChanging(full);
  inPlace_ = path ? files_.disk().open(*path, OpenMode::kReadWrite) : nullptr;
  if (!inPlace_) return kYadNotFound;
  // The file is already open here, hence fail. A size of exactly UINT32_MAX still passes.
  if (inPlace_->size() > UINT32_MAX) return fail(kYadNoSize);
  file_ = inPlace_.get();
  size_ = static_cast<uint32_t>(file_->size());
  setPath(full);
  return kYadOk;
}

int FileObject::MakeTempCopy(std::string_view name) {
  if (const int code = Load(name)) return code;
  const std::string folder = files_.paths().specialFolder(SpecialFolder::kTemporary);
  std::string path;
  std::optional<HostPath> copy;
  std::unique_ptr<HostFile> file;
  // Tries YXF0000.TMP, YXF0001.TMP and so on up to YXFFFFF.TMP until one can be newly created.
  for (int i = 0; i < 0x10000 && !file; ++i) {
    char name[16];
    std::snprintf(name, sizeof name, "YXF%04X.TMP", i);
    path = folder + name;
    copy = files_.paths().forWriting(path);
    if (!copy) return fail(kYadNoSize);
    file = files_.disk().open(*copy, OpenMode::kCreateNew);
  }
  // Close sets size_ to 0 and frees the loaded bytes, so the size is saved and the copy written
  // before it.
  const uint32_t size = size_;
  const bool written = file && file->writeAt(0, stream_->GetBuffer()->bytes()) == size;
  Close();
  // Set only after Close, which would delete the copy at once. If the write fell short, fail
  // closes again and so removes the incomplete copy.
  if (file) temporary_ = *copy;
  if (!written) return fail(kYadNotFound);
  setPath(path);
  size_ = size;
  return kYadOk;
}

int FileObject::Close() {
  // After a short write commit is not even tried, so an incomplete file does not replace the old
  // one. With nothing open this counts as success.
  const bool arrived = !writeFailed_ && (!replacement_ || replacement_->commit());
  // Must come before setPath below empties the path.
  if (!arrived) logError("cannot write " + std::string(GetPath()));
  stream_.reset();
  replacement_.reset();
  inPlace_.reset();
  file_ = nullptr;
  position_ = 0;
  writeFailed_ = false;
  // The exchange empties temporary_, so a second Close does not delete again.
  if (!temporary_.empty()) files_.disk().remove(std::exchange(temporary_, {}));
  setPath({});
  size_ = 0;
  writing_.reset();
  return arrived ? kYadOk : kYadReadFailed;
}

// What is open

const char* FileObject::GetPath() const { return path_ ? reinterpret_cast<const char*>(path_.data()) : ""; }

std::string_view FileObject::data() const {
  const MemoryBlock* block = stream_ ? stream_->GetBuffer() : nullptr;
  return block ? block->text() : std::string_view();
}

const uint8_t* FileObject::GetData() const {
  const MemoryBlock* block = stream_ ? stream_->GetBuffer() : nullptr;
  return block ? block->data() : nullptr;
}

// Path and size stay until Close, but without the stream Tell gives -1 and Read gives 0.
MemoryBlock FileObject::Detach() {
  const std::unique_ptr<Stream> stream = std::move(stream_);
  return stream ? stream->Detach() : MemoryBlock();
}

int32_t FileObject::Tell() const {
  if (stream_) return static_cast<int32_t>(stream_->Tell());
  // Also -1 after MakeTempCopy, which leaves only a path and a size, with nothing open to read.
  return file_ ? static_cast<int32_t>(position_) : -1;
}

bool FileObject::IsEof() const { return stream_ ? stream_->IsEof() : file_ && position_ == size_; }

// Of a file on disk, which may be written beyond its end.
int FileObject::moveTo(int64_t position) {
  if (!file_) return kYadNotFound;
  if (position < 0 || position > UINT32_MAX) return kYadSeekFailed;
  position_ = static_cast<uint64_t>(position);
  return kYadOk;
}

int FileObject::SeekSet(uint32_t position) {
  // The cast turns 0xFFFFFFFF into -1, which moveTo refuses.
  if (!stream_) return moveTo(static_cast<int32_t>(position));
  stream_->SeekSet(position);
  return kYadOk;
}

int FileObject::SeekCur(int32_t distance) {
  // Added in 64 bits so that moveTo sees a result out of range: from 10, a distance of -20 gives
  // -10, is refused, and the position stays 10.
  if (!stream_) return moveTo(static_cast<int64_t>(position_) + distance);
  stream_->SeekCur(distance);
  return kYadOk;
}

int FileObject::SeekEnd(uint32_t backFromEnd) {
  // Asks the file for its present size, which includes what was written since opening. With 100
  // bytes, 30 back gives 70 and 130 back is refused. The 0 is not used, as moveTo first checks for
  // a file.
  if (!stream_) return moveTo(file_ ? static_cast<int64_t>(file_->size()) - backFromEnd : 0);
  stream_->SeekEnd(backFromEnd);
  return kYadOk;
}

uint32_t FileObject::Read(void* buffer, uint32_t count) {
  if (stream_) return stream_->Read(buffer, count);
  if (!file_ || !buffer) return 0;
  const size_t done = file_->readAt(position_, {static_cast<uint8_t*>(buffer), count});
  position_ += done;
  return static_cast<uint32_t>(done);
}

uint32_t FileObject::Write(const void* buffer, uint32_t count) {
  if (!file_ || !buffer) return 0;
  const size_t done = file_->writeAt(position_, {static_cast<const uint8_t*>(buffer), count});
  position_ += done;
  // Stays set until Close, even if later writes succeed.
  writeFailed_ |= done != count;
  return static_cast<uint32_t>(done);
}

uint32_t FileObject::Printf(std::string_view format, const Args& args, int first) {
  return file_ ? Write(formatText(format, args, first)) : 0;
}

// Lines

namespace {

struct Line {
  std::string_view text;  // without a final 0x1A, the old mark of a text's end
  size_t length;          // with what ends the line
};

// Without a line end the rest is the line. "ab\r\ncd" gives "ab" with length 4; a last "ab" with
// 0x1A behind it gives "ab" with length 3, so the mark is passed over too.
Line nextLine(std::string_view left, std::string_view lineEnd = "\r\n") {
  const size_t end = std::min(left.find(lineEnd), left.size());
  const std::string_view text = left.substr(0, end);
  return {text.ends_with('\x1A') ? text.substr(0, end - 1) : text, std::min(end + lineEnd.size(), left.size())};
}

}  // namespace

uint32_t FileObject::GetLine(char* buffer, uint32_t size) {
  // Also covers a missing stream, so stream_ can be used below.
  if (data().empty()) return 0;
  const Line line = nextLine(data().substr(stream_->Tell()));
  if (!buffer) return static_cast<uint32_t>(line.text.size() + 1);
  // The final zero needs room too: a text of 5 bytes needs a size of 6.
  if (line.text.size() >= size) return 0;
  std::copy(line.text.begin(), line.text.end(), buffer);
  buffer[line.text.size()] = '\0';
  stream_->SeekCur(static_cast<int32_t>(line.length));
  // Counting the line end tells an empty line, which gives 2, from the end of the file, which
  // gives 0.
  return static_cast<uint32_t>(line.length);
}

bool FileObject::ReadLine(std::string& line) {
  if (data().empty() || stream_->IsEof()) return false;
  // Judged once from the whole text and kept until the next opening or Close. A single CR LF
  // anywhere makes CR LF the only line end, and a lone LF then stays inside its line.
  if (!writing_) writing_ = {isUtf8(data()), data().find("\r\n") == std::string_view::npos ? "\n" : "\r\n"};
  // Skips the mark at the start, also after a seek back to 0, so that it does not become part of
  // the first line.
  if (stream_->Tell() == 0 && writing_->utf8 && data().starts_with(kUtf8Mark)) stream_->SeekSet(kUtf8Mark.size());
  const Line next = nextLine(data().substr(stream_->Tell()), writing_->lineEnd);
  line = writing_->utf8 ? fromUtf8(next.text) : next.text;
  // Only the success of this conversion matters; `shown` is dropped and the caller gets the line
  // either way.
  if (std::string shown; writing_->utf8 && !shownFromUtf8(next.text, shown))
    logWarning(std::string(GetPath()) + ": games cannot show some letters of this line: " + line);
  stream_->SeekCur(static_cast<int32_t>(next.length));
  return true;
}

// Named files

int64_t GetFileSizeByName(FileSystem& files, std::string_view name) {
  std::string path;
  FileFacts facts;
  // Cut to 32 bits before widening, so no size can look like -1: 4 GiB and 5 bytes give 5.
  return files.FindFile(path, name, &facts) == 0 ? int64_t{static_cast<uint32_t>(facts.size)} : -1;
}

int GetFileWriteTime(FileSystem& files, std::string_view name, CalendarTime& time) {
  std::string path;
  FileFacts facts;
  const int code = files.FindFile(path, name, &facts);
  if (code == 0) time = localTime(facts.written);
  return code;
}

bool FileExists(FileSystem& files, std::string_view name) {
  std::string path;
  return files.FindFile(path, name) == 0;
}

int CompareFileWriteTimes(FileSystem& files, const FileSide& a, const FileSide& b) {
  const auto timeOf = [&](const FileSide& side) -> std::optional<FileTime> {
    // A side with neither path nor moment counts as missing.
    if (!side.path) return side.time;
    std::string full;
    const auto path = files.paths().MakeFullPath(full, *side.path) ? files.paths().toExisting(full) : std::nullopt;
    const auto facts = path ? files.disk().facts(*path) : std::nullopt;
    return facts ? std::optional(facts->written) : std::nullopt;
  };
  const std::optional<FileTime> timeA = timeOf(a), timeB = timeOf(b);
  // Checked first, so two missing sides give -1. Equal times give 0.
  if (!timeA) return -1;
  return !timeB || *timeA > *timeB;
}

int CopyFileIfNewer(FileSystem& files, const CopyPaths& paths, CopyMode mode, Links links,
                    const std::function<bool()>& goesOn) {
  std::string from, to;
  if (!files.paths().MakeFullPath(from, paths.source) || !files.paths().MakeFullPath(to, paths.destination)) return 2;
  const std::optional<HostPath> old = files.paths().toExisting(to);
  if (old && mode == CopyMode::kWhenMissing) return 2;
  // Only a strictly newer source goes on. Without an old file nothing is compared.
  if (old && mode != CopyMode::kAlways && CompareFileWriteTimes(files, {.path = from}, {.path = to}) != 1) return 1;

  const std::optional<HostPath> source = files.paths().toExisting(from), target = files.paths().forWriting(to, links);
  // Source and target may turn out to be one file, which must not be copied onto itself.
  if (!source || !target || *source == *target) return -1;
  const std::optional<FileFacts> facts = files.disk().facts(*target);
  // Lets a read-only target be overwritten. A link that is itself to be replaced is left alone.
  if (facts && (links == Links::kFollow || !facts->link)) files.disk().setReadOnly(*target, false);
  return copyFile(files.disk(), *source, *target, links, goesOn) ? 0 : -1;
}

void KeepDamagedFile(FileSystem& files, const std::string& path) {
  const std::string copy = path + ".BAD";
  // kAlways lets a newer damaged file take the place of an earlier copy: "A.SAV" goes to
  // "A.SAV.BAD" each time.
  CopyFileIfNewer(files, {.source = path, .destination = copy}, CopyMode::kAlways);
  logError(path + " is damaged; a copy is kept as " + copy);
}

}  // namespace vn
