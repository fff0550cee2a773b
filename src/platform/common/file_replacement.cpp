/*
 * Replaces files so that the old content stays until the new is complete. A FileReplacement writes
 * to a fresh file, commit() renames that over the target, and the destructor removes it if no
 * commit succeeded. replaceFile also reads its data back before committing; copyFile works in
 * pieces and can be stopped.
 */
#include <algorithm>

#include "platform/disk.h"

namespace vn {

namespace {

bool writeAndCheck(HostFile& file, std::span<const uint8_t> data) {
  if (file.writeAt(0, data) != data.size() || file.size() != data.size()) return false;
  std::vector<uint8_t> stored(std::min<size_t>(data.size(), 1 << 18));
  for (size_t at = 0; at < data.size(); at += stored.size()) {
    const size_t size = std::min(stored.size(), data.size() - at);
    if (file.readAt(at, {stored.data(), size}) != size || !std::equal(stored.begin(), stored.begin() + size, &data[at]))
      return false;
  }
  return true;
}

}  // namespace

std::atomic<int> FileReplacement::open_ = 0;

FileReplacement::FileReplacement(Disk& disk, const HostPath& path, Links links)
    : disk_(disk), path_(links == Links::kFollow ? disk.target(path).value_or(path) : path) {
  // Counted before any early return, because the destructor always counts down.
  ++open_;
  const auto old = disk.facts(path_);
  // Folders and write-protected files are left alone: file_ stays empty, which callers must test.
  if (old && (old->folder || (old->readOnly && !old->link))) return;
  fresh_ = disk.unfinishedFile(path_);
  file_ = disk.open(fresh_, OpenMode::kCreateAlways);
}

FileReplacement::~FileReplacement() {
  if (file_) {
    file_.reset();
    disk_.remove(fresh_);
  }
  --open_;
}

bool FileReplacement::commit() {
  // Flushed first, so the final name doesn't go to unwritten data.
  if (!file_ || !file_->flush() || !disk_.rename(fresh_, path_)) return false;
  // An empty file_ tells the destructor that nothing is left to remove.
  file_.reset();
  return true;
}

bool replaceFile(Disk& disk, const HostPath& path, std::span<const uint8_t> data, Links links) {
  FileReplacement replacement(disk, path, links);
  return replacement.file() && writeAndCheck(*replacement.file(), data) && replacement.commit();
}

bool copyFile(Disk& disk, const HostPath& from, const HostPath& to, Links links, const std::function<bool()>& goesOn) {
  const auto facts = disk.facts(from);
  const auto source = disk.open(from, OpenMode::kRead);
  FileReplacement target(disk, to, links);
  if (!facts || !source || !target.file()) return false;
  std::vector<uint8_t> piece(1 << 20);
  for (uint64_t at = 0; at < facts->size; at += piece.size()) {
    // The last piece shrinks to what remains, so a full read is expected each time.
    piece.resize(std::min<uint64_t>(piece.size(), facts->size - at));
    if (!goesOn() || source->readAt(at, piece) != piece.size() || target.file()->writeAt(at, piece) != piece.size())
      return false;
  }
  return target.commit() && disk.setWritten(to, facts->written);
}

}  // namespace vn
