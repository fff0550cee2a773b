// A read-only stream of bytes: a file on disk, a whole file in memory, or a plain entry of an archive. Seeks are
// clamped to the data and a read answers how many bytes it delivered. One thread uses a stream at a time; several
// streams may read one file at once.
#pragma once

#include <memory>

#include "platform/disk.h"
#include "resources/memory_block.h"

namespace vn {

class Stream {
 public:
  virtual ~Stream() = default;
  uint32_t GetSize() const { return size_; }
  uint32_t Tell() const { return position_; }
  bool IsEof() const { return position_ == size_; }
  void SeekSet(uint32_t position) { position_ = position < size_ ? position : size_; }
  void SeekCur(int32_t distance);
  void SeekEnd(uint32_t backFromEnd) { position_ = size_ - (backFromEnd < size_ ? backFromEnd : size_); }
  uint32_t Read(void* buffer, uint32_t count);
  // The whole data when they lie in memory, else null. Detaching leaves the stream without data.
  virtual const MemoryBlock* GetBuffer() const { return nullptr; }
  virtual MemoryBlock Detach() { return {}; }

 protected:
  explicit Stream(uint32_t size) : size_(size) {}
  // Fills `target`, which lies inside the data, from `position` on; the bytes delivered.
  virtual size_t readAt(uint32_t position, std::span<uint8_t> target) = 0;

 private:
  uint32_t size_, position_ = 0;
};

class FileStream : public Stream {
 public:
  // The file has less than 4 GiB.
  explicit FileStream(std::shared_ptr<HostFile> file)
      : Stream(static_cast<uint32_t>(file->size())), file_(std::move(file)) {}

 private:
  size_t readAt(uint32_t position, std::span<uint8_t> target) override { return file_->readAt(position, target); }
  std::shared_ptr<HostFile> file_;
};

class MemoryStream : public Stream {
 public:
  explicit MemoryStream(MemoryBlock block) : Stream(block.size()), block_(std::move(block)) {}
  const MemoryBlock* GetBuffer() const override { return &block_; }
  MemoryBlock Detach() override { return std::move(block_); }

 private:
  size_t readAt(uint32_t position, std::span<uint8_t> target) override;
  MemoryBlock block_;
};

}  // namespace vn
