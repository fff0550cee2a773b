// An archive decoder in a library of its own: an archive is a text of 32 bytes at most, and its one entry "text" holds
// it.
#include <algorithm>
#include <cstring>

#include "resources/archive_reader.h"

namespace {

using namespace vn;

class TextArchive : public ArchiveReader {
 public:
  explicit TextArchive(std::shared_ptr<HostFile> file) : file_(std::move(file)) {}
  uint32_t GetEntryCount() const override { return 1; }
  bool HasName(std::string_view name) const override { return name == "text"; }
  const ArchiveEntry* FindEntryInfo(std::string_view) const override { return nullptr; }
  const ArchiveEntry* GetEntryInfo(uint32_t) const override { return nullptr; }
  int ReadEntryByName(std::string_view name, BlockAllocator& memory, MemoryBlock& block,
                      const ReadProgress& progress) const override {
    return HasName(name) ? ReadEntryByIndex(0, memory, block, progress) : kYadNotFound;
  }
  int ReadEntryByIndex(uint32_t, BlockAllocator& memory, MemoryBlock& block, const ReadProgress&) const override {
    MemoryBlock loaded(memory, static_cast<uint32_t>(std::min<uint64_t>(file_->size(), 32)));
    if (!loaded) return kYadNoMemory;
    file_->readAt(0, {loaded.data(), loaded.size()});
    block = std::move(loaded);
    return kYadOk;
  }
  std::unique_ptr<Stream> OpenEntryStreamByName(std::string_view name, int* error) const override {
    if (error) *error = HasName(name) ? kYadNotStreamable : kYadNotFound;
    return nullptr;
  }
  std::unique_ptr<Stream> OpenEntryStreamByIndex(uint32_t, int* error) const override {
    return OpenEntryStreamByName("text", error);
  }

 private:
  std::shared_ptr<HostFile> file_;
};

class TextDecoder : public ArchiveDecoderObject {
  std::unique_ptr<ArchiveReader> OpenArchive(std::string_view, std::shared_ptr<HostFile> file, int& error) override {
    error = kYadOk;
    return std::make_unique<TextArchive>(std::move(file));
  }
};

}  // namespace

extern "C" {
uint32_t GetYadType() { return 77; }
const char* GetYadTypeString() { return "Text"; }
const char* GetYadSupportExt() { return "TXT\0LST\0"; }
int32_t YadAssistFunc(const uint32_t*) { return 0; }
int32_t YadAssistFunc2(const uint32_t* words) { return static_cast<int32_t>(words[0] + words[1]); }
void* GetYadDecodeObject() { return static_cast<ArchiveDecoderObject*>(new TextDecoder); }
}
