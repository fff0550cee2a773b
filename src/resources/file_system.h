// Turns a file name into bytes: the base directory on disk, then the search folders on disk, then the mounted archives,
// each of which stands for a folder. A file on disk always wins, and among archives the order of the mount list
// decides. One for the program. Files may be read from any thread, also while the game thread changes the lists: a read
// works on the lists as they were when it began.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "resources/archive_reader.h"
#include "resources/paths.h"
#include "resources/plugin_registry.h"

namespace vn {

enum class SearchPlace { kFront, kBack };
enum class PackedEntries { kRefuse, kIntoMemory };

struct MountOptions {
  bool ownFolder = false;  // C:\GAME\SCRIPT.YRC stands for C:\GAME\SCRIPT\, else for the folder that it lies in
  bool append = false;     // lowest priority, else the highest
};

class FileSystem {
 public:
  FileSystem(Disk& disk, System& system);
  ~FileSystem();
  FileSystem(const FileSystem&) = delete;

  PathMapper& paths() { return paths_; }
  Disk& disk() { return disk_; }
  System& system() { return system_; }

  // Reading. Codes are those of EYadErrorCode; the resolved path is written on success only.
  std::unique_ptr<Stream> OpenStream(std::string_view name, PackedEntries packed, std::string* resolved = nullptr,
                                     int* error = nullptr);
  int LoadFile(std::string_view name, BlockAllocator& memory, MemoryBlock& block, std::string* resolved = nullptr);

  // Search folders, in search order. 0, or 1 for a bad path.
  int AddSearchFolder(std::string_view path, SearchPlace place);
  int RemoveSearchFolder(std::string_view path);                    // -1: not listed
  int RemoveSearchFolder(int32_t index);                            // below 0: the last; -1: no such folder
  std::optional<std::string> GetSearchFolder(int32_t index) const;  // below 0: the last
  uint32_t GetSearchFolderCount() const;
  void ClearSearchFolders();

  // On disk only: files, folders and patterns ("SAVE\*.DAT" finds the first match and leaves the pattern in `out`).
  // 0; 1 bad path; 2 an absolute name that does not exist; 3 not found.
  int FindFile(std::string& out, std::string_view name, FileFacts* facts = nullptr);
  // 0 on disk; -1 in an archive (`out` is then lower case and `facts` stay); 1 bad path; 2 nowhere.
  int FindFileAnywhere(std::string& out, std::string_view name, FileFacts* facts = nullptr);
  // 0; 1 bad path, or an absolute name that cannot be opened; 2 not found.
  int OpenFileHandle(std::unique_ptr<HostFile>& file, std::string_view name, std::string* resolved = nullptr);

  // Archives. An id names an archive; several may share one. 0, or a code.
  int MountArchive(std::string_view path, int32_t archiveId, MountOptions options,
                   std::shared_ptr<ArchiveReader>* reader = nullptr);
  void UnmountArchive(std::string_view folder);  // all that stand for this folder
  // Id -2: by index (below 0: the last), else the first with the id.
  void UnmountArchive(int32_t archiveId, int32_t index);
  void ClearArchives();
  uint32_t GetArchiveCount() const;
  // Id -1: by index (below 0: the last), else the first with the id.
  std::optional<std::string> GetArchivePrefix(int32_t archiveId, int32_t index) const;
  std::shared_ptr<ArchiveReader> GetArchiveReader(int32_t archiveId, int32_t index) const;
  // By name when `index` is -1.
  int ReadArchiveEntry(int32_t archiveId, int32_t index, std::string_view name, BlockAllocator& memory,
                       MemoryBlock& block, std::string* resolved = nullptr);

  // Archive decoders. Type id 1 is the engine's own.
  int RegisterYadDecoder(std::shared_ptr<ArchiveDecoderObject> object, std::vector<std::string> extensions,
                         std::string typeName, uint32_t typeId, AssistFunc assistFunc2 = {}) {
    return decoders_.Register(std::move(object), std::move(extensions), std::move(typeName), typeId,
                              std::move(assistFunc2));
  }
  int LoadYadPlugin(std::string_view path) { return decoders_.LoadPlugin(path); }
  int ScanYadFolder(std::string_view folder) { return decoders_.ScanFolder(folder); }
  void UnloadYadPlugin(uint32_t typeId) { decoders_.UnloadType(typeId); }
  void UnloadYadPlugins() { decoders_.UnloadAll(); }
  std::shared_ptr<ArchiveDecoderObject> FindYadDecoderByExtension(std::string_view fileName) const {
    return decoders_.FindByExtension(fileName);
  }
  AssistFunc GetYadAssistFunc2(uint32_t typeId) const { return decoders_.GetAssistFunc2(typeId); }

 private:
  struct Mount {
    std::shared_ptr<ArchiveReader> reader;
    std::string prefix;  // lower case, ends in '\'
    int32_t id;
  };
  // What a look-up walks through. Never changed once it is shared: a change makes a new one.
  struct Lists {
    std::vector<std::string> folders;  // lower case, end in '\'
    std::vector<Mount> mounts;
  };
  std::shared_ptr<const Lists> lists() const;
  // Shares a changed copy of the lists; answers what `change` does.
  template <class Change>
  auto change(Change change);
  // The full names under which `name` is looked for, in order; none for a bad path.
  std::vector<std::string> candidates(std::string_view name, const Lists& lists) const;
  std::unique_ptr<HostFile> openOnDisk(const std::string& fullPath);
  std::optional<FileFacts> factsOnDisk(const std::string& fullPath);
  std::optional<Mount> findMount(int32_t archiveId, int32_t index) const;

  Disk& disk_;
  System& system_;
  PathMapper paths_;
  DecoderRegistry<ArchiveDecoderObject> decoders_;
  mutable Lock lock_;
  std::shared_ptr<const Lists> lists_;
};

}  // namespace vn
