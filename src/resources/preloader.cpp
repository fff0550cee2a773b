/*
 * Loads queued files on a worker thread and hands their bytes to the game's side slot by slot.
 * Allocate makes the slots, Queue fills in the names behind the folder's prefix and starts the
 * thread, and GetData and GetSize answer once a slot's `pending` flag is cleared. Whatever
 * replaces the slots joins the thread first, because it works on them directly.
 */
#include "resources/preloader.h"

#include <atomic>
#include <new>

#include "framework/worker_thread.h"

namespace vn {

// The thread touches a slot only while it is pending, the game's side only while it is not.
struct FilePreloader::Slot {
  std::unique_ptr<FileObject> file;
  std::string name;
  std::atomic<bool> pending = false;
};

class FilePreloader::Loader : public WorkerThread {
 public:
  explicit Loader(FilePreloader& owner) : WorkerThread("preloader"), owner_(owner) {}
  ~Loader() override { Join(); }

 private:
  void Run() override {
    // A stop request takes effect between two files; slots not reached stay pending.
    for (uint32_t i = owner_.start_, end = i + owner_.queued_; i < end && ShouldContinue(); ++i) {
      Slot& slot = owner_.slots_[i];
      slot.file->Load(slot.name);
      // Cleared whether or not Load succeeded. The release pairs with the acquire in ready(), so
      // whoever sees false also sees what Load left in the file object.
      slot.pending.store(false, std::memory_order_release);
    }
  }
  FilePreloader& owner_;
};

FilePreloader::FilePreloader(FileSystem& files, BlockAllocator& memory)
    : files_(files), memory_(memory), loader_(std::make_unique<Loader>(*this)) {}

FilePreloader::~FilePreloader() { Release(); }

int FilePreloader::Allocate(uint16_t count) {
  Release();
  if (count == 0) return 0;
  try {
    slots_ = std::make_unique<Slot[]>(count);
    for (uint32_t i = 0; i < count; ++i) slots_[i].file = std::make_unique<FileObject>(files_, memory_);
  } catch (const std::bad_alloc&) {
    // Release has already set the count to 0, so after dropping a partly built array no slot
    // number is valid.
    slots_.reset();
    return 1;
  }
  count_ = count;
  return 0;
}

void FilePreloader::Release() {
  if (loader_->IsRunning()) loader_->Join();
  slots_.reset();
  count_ = 0;
}

void FilePreloader::SetFolder(std::string_view folder) {
  if (loader_->IsRunning()) loader_->Join();
  folder_ = folder;
  if (folder_.empty()) return;
  endWithSeparator(folder_);
  // Turns a final slash into a backslash too: "bg/" becomes "bg\".
  folder_.back() = '\\';
}

int FilePreloader::Queue(uint16_t start, std::span<const std::string> names) {
  // With 8 slots, start 6 and 3 names reach 9 and are refused.
  if (names.empty() || start + names.size() > count_) return 1;
  if (loader_->IsRunning()) return 2;
  start_ = start;
  queued_ = static_cast<uint16_t>(names.size());
  for (size_t i = 0; i < names.size(); ++i) {
    slots_[start + i].name = folder_ + names[i];
    slots_[start + i].pending.store(true, std::memory_order_relaxed);
  }
  return loader_->Start() == 0 ? 0 : 3;
}

bool FilePreloader::Wait(const std::function<bool()>& goesOn) {
  if (!loader_->IsRunning()) return false;
  while (loader_->IsRunning() && goesOn()) loader_->WaitForStopRequest(50);
  return true;
}

const FilePreloader::Slot* FilePreloader::ready(uint16_t slot) const {
  return slot < count_ && !slots_[slot].pending.load(std::memory_order_acquire) ? &slots_[slot] : nullptr;
}

const uint8_t* FilePreloader::GetData(uint16_t slot) const {
  const Slot* loaded = ready(slot);
  return loaded ? loaded->file->GetData() : nullptr;
}

uint32_t FilePreloader::GetSize(uint16_t slot) const {
  const Slot* loaded = ready(slot);
  return loaded ? loaded->file->GetSize() : 0;
}

int FilePreloader::ReleaseRange(uint16_t start, uint16_t count) {
  if (count_ == 0) return -1;
  int pending = 0;
  // Counting in 32 bits keeps the end from wrapping. With 8 slots, start 6 and count 5 visit only
  // slots 6 and 7.
  for (uint32_t i = start; i < uint32_t{start} + count && i < count_; ++i) {
    if (ready(static_cast<uint16_t>(i)))
      slots_[i].file->Close();
    else
      ++pending;
  }
  return pending;
}

}  // namespace vn
