// Turns image files, or image bytes in memory, into pixels: keeps the loaders, chooses one by the file's extension or
// by its first bytes, and holds the cache of decoded pictures. One for the whole program, owned by the application;
// game thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "display/images/image_cache.h"
#include "display/images/image_loader.h"

namespace vn {

class FileSystem;

enum ImageLoaderType : uint32_t { kBitmapLoader = 1, kYmgLoader = 2, kSusieLoader = 5 };

class YgpPluginHost {
 public:
  explicit YgpPluginHost(FileSystem& files);
  ~YgpPluginHost();

  // Loaders. The first registered wins. `extensions` are in upper case, without dots.
  void RegisterBuiltIns();  // YMG, then bitmaps
  int RegisterLoader(std::unique_ptr<ImageLoaderObject> loader, std::vector<std::string> extensions,
                     std::string typeName, uint32_t typeId);
  // 0; 1: bad path; 2: not a library; 3: an export is missing; 4: no loader; 5: any other failure.
  int LoadPlugin(std::string_view path);
  int ScanFolder(std::string_view folder);  // number of files that failed; -1: bad folder
  void UnloadPlugin(uint32_t typeId);       // all loaders of that type
  void UnloadAll();
  const ImageLoaderObject* FindLoaderByContent(ByteView data, std::string_view fileName) const;
  const ImageLoaderObject* FindLoaderByExtension(std::string_view fileName, bool needSave) const;
  const ImageLoaderObject* GetObjectByType(uint32_t typeId) const;

  // Decoding. Without a loader the content decides.
  SharedImage DecodeMemory(ByteView data, const ImageLoaderObject* loader, std::string_view fileName);
  SharedImage LoadImage(std::string_view name);  // through the cache
  // 0; 1: no loader, or it failed; 6: the target refused; 9: cannot be converted; 10: any other failure.
  int DecodeMemoryInto(ByteView data, DecodeTarget& target, bool eightBit, std::string_view fileName,
                       PictureNotes& notes);
  int DecodeFileInto(std::string_view name, DecodeTarget& target, bool eightBit,
                     PictureNotes& notes);  // also -3: no file

  // Saves through the loader of that type (0: by the extension), beside the old file, which stays when saving fails.
  // 0; 1: no loader; -3: the file cannot be made or is not whole; else the loader's code.
  int SaveImage(std::string_view name, int format, const PictureToSave& picture, uint32_t typeId = 0);

  // Cache.
  void SetImageCacheLimit(int32_t megabytes);  // 0: off; negative: by the machine's memory
  int CacheImage(SharedImage image, std::string_view path);
  SharedImage FindCachedImage(std::string_view path);
  int PreloadImage(std::string_view name);  // 0; 1: the cache is off; 2: cannot be loaded
  ImageCache& cache() { return cache_; }

  FileSystem& files() { return files_; }

 private:
  struct Record;
  int convertInto(ByteView data, const ImageLoaderObject& loader, DecodeTarget& target, bool eightBit,
                  std::string_view fileName, PictureNotes& notes);

  FileSystem& files_;
  std::vector<std::unique_ptr<Record>> records_;
  ImageCache cache_;
};

}  // namespace vn
