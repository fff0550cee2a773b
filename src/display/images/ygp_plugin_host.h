// Turns image files, or image bytes in memory, into pixels: chooses a loader by the file's extension or by its first
// bytes, and holds the cache of decoded pictures. It is the registry of the loaders too, which come from the engine or
// from plug-ins (".YGP"). One for the whole program, owned by the application; game thread only.
#pragma once

#include <list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "display/images/image_cache.h"
#include "display/images/image_loader.h"
#include "platform/threads.h"
#include "resources/file_system.h"

namespace vn {

enum ImageLoaderType : uint32_t { kBitmapLoader = 1, kYmgLoader = 2, kSpiLoader = 5 };

class YgpPluginHost : public DecoderRegistry<ImageLoaderObject> {
 public:
  using Loader = std::shared_ptr<ImageLoaderObject>;

  explicit YgpPluginHost(FileSystem& files);  // without loaders, the cache off
  ~YgpPluginHost() override;
  void RegisterBuiltIns();  // YMG, then bitmaps

  // `data` are the file's first bytes or all of them.
  Loader FindLoaderByContent(ByteView data, std::string_view fileName) const;

  std::optional<std::string> FindPicture(std::string_view name);  // the file's path; nothing, and a log line: not there

  // Decoding. Without a loader, or when it fails, the content decides.
  SharedImage DecodeMemory(ByteView data, std::string_view fileName = {}, const ImageLoaderObject* loader = nullptr);
  SharedImage LoadImage(std::string_view name);  // through the cache
  // 0; 1: no loader, or it failed; 6: the target refused; 9: cannot be converted; for files also -3: not there.
  int DecodeMemoryInto(ByteView data, DecodeTarget& target, bool eightBit, PictureNotes& notes,
                       std::string_view fileName = {});
  int DecodeFileInto(std::string_view name, DecodeTarget& target, bool eightBit, PictureNotes& notes);

  // Saves through the loader of that type (0: by the extension). An older file stays when saving fails.
  // 0; 1: no loader; -3: the file cannot be written; else the loader's code.
  int SaveImage(std::string_view name, int format, const PictureToSave& picture, uint32_t typeId = 0);

  // The cache of decoded pictures, with those that were begun ahead: waits for their end. Its keys are resolved paths;
  // a file that the engine writes is dropped.
  ImageCache& CollectCache();
  bool cacheOn() const { return cache_.on(); }
  void SetImageCacheLimit(int32_t megabytes);  // 0: off; negative: chosen by the machine's memory
  int PreloadImage(std::string_view name);     // 0; 1: the cache is off; 2: cannot be loaded
  // The same on a thread of its own, for a picture that will soon be shown; whoever looks into the cache waits for its
  // end. Leaves alone what is no picture or needs a plug-in, which need not stand other threads.
  void DecodeAhead(std::string_view name);

  FileSystem& files() { return files_; }

 private:
  struct AheadPicture {
    std::string path;
    MemoryBlock file;
    SharedImage image;
    Thread thread;
  };

  bool readFile(std::string_view name, MemoryBlock& file, std::string& path);
  int decodeInto(ByteView data, const ImageLoaderObject& loader, DecodeTarget& target, bool eightBit,
                 PictureNotes& notes, std::string_view fileName);

  FileSystem& files_;
  ImageCache cache_;
  std::list<AheadPicture> ahead_;  // not in the cache yet
};

}  // namespace vn
