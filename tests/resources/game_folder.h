// A game folder with its file system, for as long as a test lasts. The special folders lie in it too, below "home".
#pragma once

#include <string>

#include "platform/offline/offline.h"
#include "platform/temporary_folder.h"
#include "resources/file_system.h"
#include "resources/yrc_archive.h"

namespace vn {

struct GameFolder {
  explicit GameFolder(bool virtualTime = false)
      : platform(makeOfflinePlatform({.home = folder.path() + "/home", .virtualTime = virtualTime})) {
    files.paths().InitBaseDirectory(folder.path() + "/game");
    registerYrcDecoder(files);
  }
  // Writes a file of the game; `name` is UTF-8 with '/'.
  std::string make(const std::string& name, const std::string& text = "x") { return folder.make("game/" + name, text); }
  std::string textOf(const std::string& name) { return TemporaryFolder::textOf(folder.path() + "/game/" + name); }
  // What the engine reads under this name, or "error N".
  std::string load(std::string_view name) {
    MemoryBlock block;
    const int code = files.LoadFile(name, heapBlocks(), block);
    return code ? "error " + std::to_string(code) : std::string(block.text());
  }

  TemporaryFolder folder;
  std::unique_ptr<OfflinePlatform> platform;
  FileSystem files{platform->disk(), platform->system()};
};

}  // namespace vn
