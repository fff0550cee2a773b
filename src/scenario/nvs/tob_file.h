// The scene files that are loaded, and where the scene stands in them: a stack of files that were called, a list of
// those that are kept, and the places to return to. It finds files, labels and places; SceneInterpreter runs the text.
// NvsScene owns the one.
//
// A scene file holds its labels, a table of numbers, and then its text with embedded commands, from whose begin all
// offsets count. It lies in script memory as a whole, because its code and its texts have addresses.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "resources/memory_block.h"
#include "scenario/nvs/scene_flags.h"
#include "words/script_memory.h"

namespace vn {

struct Game;

// A place in a scene file. Without a file's name it is in the current one; without a label the offset counts.
struct SceneTarget {
  std::string file, label;
  int32_t offset = 0;
};

class TobFile {
 public:
  static constexpr size_t kReturnEntries = 128;

  explicit TobFile(Game& game);
  ~TobFile();

  SceneFlags flags;
  void SetFolder(std::string_view path);  // of scene files, with or without its final '\'

  // --- Files. Names are without folder and extension, in any case.
  // Begins with this file. 0; 1 one is running; 2 cannot be read; 3 no scene file; 4 not in the flag table.
  int Start(std::string_view name);
  int Preload(std::string_view name);  // and keeps it. 0; 1, 2, 3 as above
  // Of the kept ones; without a name the last. 0; 1 there are none; 2 not that one; 3 it is in use.
  int Unload(std::string_view name);
  void ClearBlocks();

  // --- Ways through them: the place to go on from, or 0 when there is no such file, label or place; nothing has
  // changed then but what files are loaded.
  Address Call(const SceneTarget& target);
  Address Jump(const SceneTarget& target);
  // To a place of its own when the target has one, and offset 0 means none; -1 is the text's begin. Also 0 without a
  // call.
  Address Return(const SceneTarget& target);

  // --- The current file.
  bool running() const { return current_ != nullptr; }
  Address cursor = 0;     // what comes next; the interpreter moves it
  Address begin() const;  // of the text
  Address end() const;    // behind its last byte
  std::string_view name() const;
  std::optional<int32_t> FindLabel(std::string_view label) const;
  std::optional<int32_t> GetTableEntry(uint32_t index) const;

  // --- What saves keep: the files' names, the way back and the place in the text.
  // 0; 1 nothing runs.
  int SaveState(ByteWriter& to) const;
  // 0; 1 damaged; 2 a file cannot be loaded; 3 no such place. After a failure everything is as it was.
  int LoadState(ByteReader& from);

 private:
  struct TobBlock {
    std::string name;
    MemoryBlock image;
    int flagEntry = -1;
    uint32_t code = 0;  // offset of the text
    std::map<std::string, uint32_t, std::less<>> labels;
    std::vector<int32_t> table;
  };
  using Blocks = std::vector<std::unique_ptr<TobBlock>>;
  struct ReturnEntry {
    int32_t block;  // in the list of kept files; kStackTop, kSameBlock
    uint32_t offset;
  };
  struct Position {
    Blocks stack, kept;
    std::vector<ReturnEntry> returns;
  };
  static constexpr int32_t kStackTop = -1, kSameBlock = -2;

  int load(std::string_view name, std::unique_ptr<TobBlock>& block);
  bool select(std::string_view name);
  void makeCurrent(TobBlock* block, int32_t position);
  std::optional<uint32_t> placeOf(const SceneTarget& target) const;

  Game& game_;
  std::string folder_;
  Blocks stack_, kept_;
  std::vector<ReturnEntry> returns_;
  TobBlock* current_ = nullptr;
  int32_t position_ = kStackTop;  // of the current file
};

}  // namespace vn
