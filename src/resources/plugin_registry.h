// Loaders, decoders and makers of objects, built in or from plug-in libraries, in the order in which they were
// registered: the first that fits wins. A registry belongs to the host of its kind (images, sounds, archives, effects,
// transitions) and is used from the game thread.
//
// A plug-in is a shared library for this system with the extension and the exported names of its kind. It stays loaded
// as long as its registry: what its objects made may be in use long after they were removed.
#pragma once

#include <algorithm>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "platform/log.h"
#include "platform/system.h"
#include "resources/paths.h"
#include "words/args.h"

namespace vn {

class FileSystem;

// Finds and opens the libraries of one extension. Scripts may name them too, so only those in the plug-in folder of the
// game count, whatever the base directory is.
class PluginLibraries {
 public:
  virtual ~PluginLibraries() = default;
  // 0; 1 no such path, or outside; 2 the library cannot be loaded; 3 an export is missing; others: the binding's own.
  int LoadPlugin(std::string_view path);
  int ScanFolder(std::string_view folder);  // the number of files that failed; -1: no such path

 protected:
  PluginLibraries(FileSystem& files, std::string extension) : files_(files), extension_(std::move(extension)) {}
  // Takes what the library offers into the registry: all of it and 0, or nothing and a code.
  virtual int bind(Library& library) = 0;

 private:
  FileSystem& files_;
  std::string extension_;
  std::vector<std::unique_ptr<Library>> libraries_;
};

// Record has a `typeId`. What must happen when a record goes (a transition's finish function) is its destructor's job.
template <class Record>
class PluginRegistry : public PluginLibraries {
 public:
  using PluginLibraries::PluginLibraries;
  void UnloadType(uint32_t typeId) {
    std::erase_if(records_, [&](const auto& record) { return record->typeId == typeId; });
  }
  void UnloadAll() { records_.clear(); }
  const std::vector<std::unique_ptr<Record>>& records() const { return records_; }
  // The first that fits, or null.
  template <class Test>
  Record* find(Test fits) const {
    auto found = std::find_if(records_.begin(), records_.end(), [&](const auto& record) { return fits(*record); });
    return found == records_.end() ? nullptr : found->get();
  }

 protected:
  std::vector<std::unique_ptr<Record>> records_;
};

// Runs what plug-ins and decoders do with data from outside. Whatever they throw is a failure like others.
template <class Work>
int callPlugin(int failure, Work work) {
  try {
    return work();
  } catch (const std::exception& error) {
    logWarning(std::string("a plug-in or decoder failed: ") + error.what());
  } catch (...) {
    logWarning("a plug-in or decoder failed");
  }
  return failure;
}

// Private options of a loader or decoder: the kind of option, then its values.
using AssistFunc = std::function<int32_t(const Args&)>;
// The exported function of a plug-in as one: it sees the first 32 words. Null gives an empty one.
AssistFunc assistFuncOf(int32_t (*exported)(const uint32_t* words));

// What a library of one kind exports. "Ygp" and "LoadObject" stand for these functions, in C's form:
//   uint32_t GetYgpType()                             its type id
//   const char* GetYgpTypeString()                    its name
//   const char* GetYgpSupportExt()                    "BMP\0DIB\0": upper case, an empty text ends the list
//   int32_t YgpAssistFunc(const uint32_t* words)      private options: their kind, then values. The engine calls
//   int32_t YgpAssistFunc2(const uint32_t* words)     the second; up to 32 words of a script lie there
//   void* GetYgpLoadObject()                          a new object, cast to its interface
struct DecoderExports {
  std::string kind, object;
};

struct DecoderBinding {
  uint32_t typeId = 0;
  std::string typeName;
  std::vector<std::string> extensions;
  AssistFunc assistFunc2;
  void* object = nullptr;  // now the caller's
};
// 0; 3 an export is missing; 4 the library gave no object.
int bindDecoder(Library& library, const DecoderExports& exports, DecoderBinding& out);

template <class Object>
struct DecoderRecord {
  uint32_t typeId;
  std::string typeName;                 // "Bitmap format"
  std::vector<std::string> extensions;  // upper case, without dot
  std::shared_ptr<Object> object;
  AssistFunc assistFunc2;
};

// Registry of objects that read files of some kind: image loaders, sound decoders, archive decoders.
template <class Object>
class DecoderRegistry : public PluginRegistry<DecoderRecord<Object>> {
 public:
  // DecoderRegistry<ImageLoaderObject> loaders(files, {"Ygp", "LoadObject"});
  DecoderRegistry(FileSystem& files, DecoderExports exports)
      : PluginRegistry<DecoderRecord<Object>>(files, toUpper(exports.kind)), exports_(std::move(exports)) {}

  int Register(std::shared_ptr<Object> object, std::vector<std::string> extensions, std::string typeName,
               uint32_t typeId, AssistFunc assistFunc2 = {}) {  // 1 for null, else 0
    if (!object) return 1;
    this->records_.push_back(std::make_unique<DecoderRecord<Object>>(DecoderRecord<Object>{
        typeId, std::move(typeName), std::move(extensions), std::move(object), std::move(assistFunc2)}));
    return 0;
  }
  // By the file name's extension in any case; `fits` may refuse an object, then the search goes on.
  template <class Test>
  std::shared_ptr<Object> FindByExtension(std::string_view fileName, Test fits) const {
    const std::string extension = toUpper(GetFileExtension(fileName));
    auto* record = this->find([&](const auto& r) {
      return std::find(r.extensions.begin(), r.extensions.end(), extension) != r.extensions.end() && fits(*r.object);
    });
    return record ? record->object : nullptr;
  }
  std::shared_ptr<Object> FindByExtension(std::string_view fileName) const {
    return FindByExtension(fileName, [](const Object&) { return true; });
  }
  std::shared_ptr<Object> GetObjectByType(uint32_t typeId) const {
    auto* record = this->find([&](const auto& r) { return r.typeId == typeId; });
    return record ? record->object : nullptr;
  }
  // Empty when no record has this type or its plug-in has no options.
  AssistFunc GetAssistFunc2(uint32_t typeId) const {
    auto* record = this->find([&](const auto& r) { return r.typeId == typeId; });
    return record ? record->assistFunc2 : AssistFunc();
  }

 private:
  int bind(Library& library) override {
    DecoderBinding found;
    if (int code = bindDecoder(library, exports_, found)) return code;
    return Register(std::shared_ptr<Object>(static_cast<Object*>(found.object)), std::move(found.extensions),
                    std::move(found.typeName), found.typeId, std::move(found.assistFunc2));
  }
  DecoderExports exports_;
};

}  // namespace vn
