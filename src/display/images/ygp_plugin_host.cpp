/*
 * Finds, reads, decodes, caches and saves pictures by way of registered loader objects. When a
 * file is decoded, the loader for the name's extension is tried first, then one that recognises
 * the content. The result is either a shared DecodedImage or goes straight into a caller's
 * DecodeTarget. DecodeAhead() works on threads whose pictures enter the cache only in
 * CollectCache(), which waits for them, so a search that must not miss them has to go through it.
 */
#include "display/images/ygp_plugin_host.h"

#include <algorithm>

#include "base/text.h"
#include "display/images/bmp_loader.h"
#include "display/images/ymg_loader.h"
#include "platform/disk.h"
#include "platform/log.h"

namespace vn {

namespace {

int decode(const ImageLoaderObject& loader, ByteView data, DecodedImage& image) {
  return callPlugin(kYgpFailed, [&] { return loader.Decode(data, image); });
}

void logNoPicture(std::string_view name) { logWarning("there is no such picture: " + std::string(name)); }
void logBadPicture(std::string_view path) { logWarning("cannot be decoded as a picture: " + std::string(path)); }

}  // namespace

YgpPluginHost::YgpPluginHost(FileSystem& files)
    : DecoderRegistry<ImageLoaderObject>(files, {"Ygp", "LoadObject"}), files_(files) {
  // A file about to be written makes its cached picture stale. Collecting first matters: a picture
  // still being decoded would otherwise enter the cache after the drop, with the old content.
  files.paths().onWriting = [this](std::string_view path) { CollectCache().Drop(path); };
}

// The callback holds `this` and must not outlive the host.
YgpPluginHost::~YgpPluginHost() { files_.paths().onWriting = nullptr; }

void YgpPluginHost::RegisterBuiltIns() {
  // DecodeAhead() finds this loader by kYmgLoader, so the two must keep the same id.
  Register(std::make_shared<YmgLoaderObject>(), {"YMG"}, "YMG format", kYmgLoader);
  Register(std::make_shared<BmpLoaderObject>(), {"BMP"}, "Bitmap format", kBitmapLoader);
}

// The answer is turned into a code so that a call ending in kYgpFailed simply counts as not
// recognised.
YgpPluginHost::Loader YgpPluginHost::FindLoaderByContent(ByteView data, std::string_view fileName) const {
  const auto* record = find([&](const auto& r) {
    return callPlugin(kYgpFailed, [&] { return r.object->IsSupported(data, fileName) ? kYgpDone : kYgpOtherFormat; }) ==
           kYgpDone;
  });
  return record ? record->object : nullptr;
}

// `loader` is a first guess and may be null. A file with a misleading extension is still decoded
// by its content, and the guess is not tried twice.
SharedImage YgpPluginHost::DecodeMemory(ByteView data, std::string_view fileName, const ImageLoaderObject* loader) {
  auto image = std::make_shared<DecodedImage>();
  if (loader && decode(*loader, data, *image) == kYgpDone) return image;
  const Loader other = FindLoaderByContent(data, fileName);
  return other && other.get() != loader && decode(*other, data, *image) == kYgpDone ? image : nullptr;
}

// A result above 0 from FindFileAnywhere() means that nothing was found.
std::optional<std::string> YgpPluginHost::FindPicture(std::string_view name) {
  std::string path;
  if (files_.FindFileAnywhere(path, name) <= 0) return path;
  logNoPicture(name);
  return {};
}

bool YgpPluginHost::readFile(std::string_view name, MemoryBlock& file, std::string& path) {
  if (files_.LoadFile(name, heapBlocks(), file, &path) == 0) return true;
  logNoPicture(name);
  return false;
}

SharedImage YgpPluginHost::LoadImage(std::string_view name) {
  std::optional<std::string> found;
  if (cache_.on()) {
    found = FindPicture(name);
    if (!found) return nullptr;
    if (SharedImage cached = CollectCache().Find(*found)) return cached;
  }
  std::string path;
  MemoryBlock file;
  if (!readFile(found ? *found : name, file, path)) return nullptr;
  SharedImage image = DecodeMemory(file.bytes(), path, FindByExtension(name).get());
  if (image)
    cache_.Insert(image, path);
  else
    logBadPicture(path);
  return image;
}

int YgpPluginHost::DecodeMemoryInto(ByteView data, DecodeTarget& target, bool eightBit, PictureNotes& notes,
                                    std::string_view fileName) {
  const Loader loader = FindLoaderByContent(data, fileName);
  return loader ? decodeInto(data, *loader, target, eightBit, notes, fileName) : 1;
}

// A failed first attempt has already released the target in decodeInto(), so the search by content
// starts afresh. Only the failure of both is logged.
int YgpPluginHost::DecodeFileInto(std::string_view name, DecodeTarget& target, bool eightBit, PictureNotes& notes) {
  std::string path;
  MemoryBlock file;
  if (!readFile(name, file, path)) return kYgpNoFile;
  const Loader loader = FindByExtension(name);
  if (loader && decodeInto(file.bytes(), *loader, target, eightBit, notes, path) == 0) return 0;
  const int code = DecodeMemoryInto(file.bytes(), target, eightBit, notes, path);
  if (code != 0) logBadPicture(path);
  return code;
}

// A loader that cannot write into a target answers kYgpNotOffered; then the picture is decoded on
// its own and converted. Other loader errors become 1, while ConvertInto()'s codes are passed on.
int YgpPluginHost::decodeInto(ByteView data, const ImageLoaderObject& loader, DecodeTarget& target, bool eightBit,
                              PictureNotes& notes, std::string_view fileName) {
  int code = callPlugin(kYgpFailed, [&] { return loader.DecodeInto(data, target, eightBit, notes); });
  if (code == kYgpNotOffered) {
    auto image = std::make_shared<DecodedImage>();
    if (decode(loader, data, *image) != kYgpDone) return 1;
    // Only a named picture can be cached, as the path is the key. This happens before the
    // conversion, so a failure there does not lose the decoded picture.
    if (!fileName.empty()) cache_.Insert(image, fileName);
    code = ConvertInto(*image, target, eightBit);
    if (code == kYgpDone) notes = image->notes;
  } else if (code != kYgpDone) {
    code = 1;
  }
  if (code != kYgpDone) target.Release();
  return code;
}

int YgpPluginHost::SaveImage(std::string_view name, int format, const PictureToSave& picture, uint32_t typeId) {
  const Loader loader = typeId
                            ? GetObjectByType(typeId)
                            : FindByExtension(name, [](const ImageLoaderObject& object) { return object.CanSave(); });
  if (!loader) return 1;
  std::string path;
  if (files_.paths().MakeFullPath(path, name) == 0) return kYgpNoFile;
  const std::optional<HostPath> target = files_.paths().forWriting(path);
  if (!target) return kYgpNoFile;
  // The file is gathered in memory and replaced only after Save() has succeeded, so a failed save
  // leaves an existing file as it was.
  Bytes file;
  const int code = callPlugin(kYgpFailed, [&] {
    return loader->Save(format, picture, [&](ByteView part) {
      file.insert(file.end(), part.begin(), part.end());
      return true;
    });
  });
  if (code != kYgpDone) return code;
  return replaceFile(files_.disk(), *target, file) ? 0 : kYgpNoFile;
}

ImageCache& YgpPluginHost::CollectCache() {
  for (AheadPicture& picture : ahead_) {
    // The thread writes picture.image, so it must have ended before the image is moved away.
    picture.thread.join();
    cache_.Insert(std::move(picture.image), picture.path);  // none: whoever shows it will tell why
  }
  ahead_.clear();
  return cache_;
}

void YgpPluginHost::SetImageCacheLimit(int32_t megabytes) {
  cache_.SetBudget(imageCacheBudget(megabytes, files_.system().facts().memoryTotal));
}

// Returns 1 when the cache is off, since a preloaded picture would have nowhere to stay, and 2
// when loading fails.
int YgpPluginHost::PreloadImage(std::string_view name) {
  if (!cache_.on()) return 1;
  return LoadImage(name) ? 0 : 2;
}

void YgpPluginHost::DecodeAhead(std::string_view name) {
  constexpr size_t kMost = 4;
  const Loader loader = FindByExtension(name);
  std::string path;
  // With four pictures waiting, a fifth request is dropped silently until CollectCache() empties
  // the list.
  if (!cache_.on() || ahead_.size() == kMost || !loader || loader != GetObjectByType(kYmgLoader)) return;
  // Searches the cache directly, because CollectCache() would wait for the very threads that are
  // to run alongside.
  if (files_.FindFileAnywhere(path, name) > 0 || cache_.Find(path)) return;
  const auto known = [&](const AheadPicture& picture) { return compareIgnoringCase(picture.path, path) == 0; };
  if (std::any_of(ahead_.begin(), ahead_.end(), known)) return;
  MemoryBlock file;
  if (files_.LoadFile(path, heapBlocks(), file) != 0) return;
  // The thread keeps a reference to this element, so `ahead_` must not move its elements while
  // threads run. The file is read beforehand, which leaves only the decoding to the thread.
  AheadPicture& picture = ahead_.emplace_back(std::move(path), std::move(file));
  picture.thread = Thread("picture", [&picture, loader] {
    auto image = std::make_shared<DecodedImage>();
    // On failure the image stays null, and CollectCache() hands it on like that.
    if (decode(*loader, picture.file.bytes(), *image) == kYgpDone) picture.image = std::move(image);
  });
}

}  // namespace vn
