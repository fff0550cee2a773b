// The scene files that are loaded, and where the scene stands in them: a stack of files that were gone to, a list of
// those that are kept, and the places to return to. It finds files, labels and places; SceneInterpreter runs the text.
// NvsScene owns the one.
//
// A scene file holds its labels, a table with the place of every message, and then its text with embedded commands,
// from whose begin all offsets count. It lies in script memory as a whole, because its code and its texts have
// addresses.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "resources/memory_block.h"
#include "scenario/nvs/scene_flags.h"
#include "scenario/nvs/scene_map.h"
#include "scenario/nvs/story.h"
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
  static constexpr size_t kDeepestCall = 128;

  explicit TobFile(Game& game);

  SceneFlags flags;
  void SetFolder(std::string_view path);  // of scene files, with or without its final '\'

  // --- Files. Names are without folder and extension, in any case.
  int Start(std::string_view name);    // 0; 1 one is running; 2 cannot be read; 3 damaged; 4 not in the flag table
  int Preload(std::string_view name);  // and keeps it. 0; 1, 2, 3 as 2, 3, 4 above
  // Of the kept ones; without a name the last. 0; 1 there are none; 2 not that one; 3 it is in use.
  int Unload(std::string_view name);
  void ClearBlocks();

  // --- Ways through them: the place to go on from, or 0 when there is none, which the log tells. Files that were gone
  // to are unloaded when the scene leaves them for good.
  Address Call(const SceneTarget& target, int32_t message = -1);  // the running message, which the return gives back
  Address Jump(const SceneTarget& target);
  // To another place than the call's when the target has one: offset 0 is none, -1 the text's begin. Without a call
  // there is no place, and that is no fault.
  Address Return(const SceneTarget& target, int32_t* message = nullptr);
  size_t openCalls() const { return returns_.size(); }
  int32_t callingMessage() const {  // -1: none of this file
    return returns_.empty() || returns_.back().block != kSameBlock ? -1 : returns_.back().message;
  }

  // --- The current file.
  bool running() const { return current_ != nullptr; }
  Address cursor = 0;     // what comes next; the interpreter moves it
  Address begin() const;  // of the text
  Address end() const;    // behind its last byte
  std::string_view name() const { return current_ ? std::string_view(current_->name) : std::string_view(); }
  std::optional<uint32_t> GetTableEntry(uint32_t index) const;

  uint32_t sum() const { return current_ ? current_->sum : 0; }  // of its bytes: another one after a change

  // --- What saves keep: the files' names, the ways back, and the place where the text goes on; and elsewhere what
  // finds the places again in changed files.
  int SaveState(ByteWriter& to, Address place) const;  // 0; 1 nothing runs
  void SaveTraces(ByteWriter& to, Address place) const;
  // The files of a save, which count once they are taken over. Null, and 1: it is damaged.
  class Saved;
  std::unique_ptr<Saved> ReadState(ByteReader& from, int& code) const;
  void Take(std::unique_ptr<Saved> saved);

 private:
  struct TobBlock {
    std::string name;
    MemoryBlock image;
    uint32_t sum = 0;
    int flagEntry = -1;
    uint32_t table = 0, tableCount = 0, code = 0;               // where they begin
    std::vector<std::pair<std::string_view, uint32_t>> labels;  // sorted by name

    uint32_t codeSize() const { return image.size() - code; }
    std::optional<uint32_t> FindLabel(std::string_view label) const;
    std::optional<uint32_t> GetTableEntry(uint32_t index) const;
    std::optional<SceneMap> map;
    bool read();
  };
  using Block = std::shared_ptr<TobBlock>;  // a file that calls itself stands on the stack more than once
  using Blocks = std::vector<Block>;

  // Which file is meant: its place among the kept ones, or one of these.
  static constexpr int32_t kStackTop = -1, kSameBlock = -2;
  struct ReturnEntry {
    int32_t block;
    uint32_t offset;
    int32_t message = -1;  // that goes on there
  };
  using Returns = std::vector<ReturnEntry>;

  Block load(std::string_view name, int& code) const;
  Block read(std::string_view name, BlockAllocator& memory, int& code) const;  // without its sum
  int32_t findKept(std::string_view name) const;                               // kStackTop: it is none of them
  // The files that the calls return to, in the order of `returns`, and last the current one. Null, or no name: there is
  // none.
  template <class File>
  static std::vector<File> filesOf(const std::vector<File>& stack, const std::vector<File>& kept,
                                   const Returns& returns, int32_t position);
  bool makeCurrent(int32_t position);
  bool leaveFor(std::string_view name, bool forGood);
  Address placeOf(const SceneTarget& target) const;

  Game& game_;
  std::string folder_;
  Blocks stack_, kept_;
  Returns returns_;
  TobBlock* current_ = nullptr;
  int32_t position_ = kStackTop;        // of the current file
  mutable std::optional<Story> story_;  // until a save is taken over: who is asked whether to load it waits only once
};

// The files of a save as they are today, and in them the places to which its calls return and where it goes on
// (saved_places.cpp).
class TobFile::Saved {
 public:
  void ReadTraces(ByteReader& from);  // saves of the first versions have none

  // Finds all places. `sum`: of the current file, as it was, 0 unknown; `onPage`: the player has one before him;
  // `read`: what he has read, that page last; `message`: the one that ran, which becomes the one that runs now.
  enum class Place {
    kSame,      // nothing has changed there
    kMessage,   // the page is another one, and begins again
    kQuestion,  // the same, and it still has choices
    kText,      // the text goes on in the middle of a page, or between two
    kNext,      // the page, or the command, has gone: the text goes on with what followed
    kNowhere    // none of the files is there any more, and their pages are in no other
  };
  Place GoOn(uint32_t sum, bool onPage, const Surroundings& read, int32_t& message);

 private:
  friend class TobFile;
  explicit Saved(const TobFile& scenes) : scenes_(scenes) {}
  // Where a call returns to, or the story stands.
  struct Frame {
    Block file;  // null: the game has it no longer
    std::string name;
    uint32_t offset = 0;
    int32_t message = -1;  // that goes on there
    uint32_t sum = 0;      // of the file as it was, 0 unknown
    Surroundings steps;    // saves of the first versions have none
  };
  static_assert(sizeof(PlaceTrace) == 388);
  const Block& file(std::string_view name);
  static bool isSame(const Frame& frame) {  // its file
    return frame.file && frame.sum != 0 && frame.sum == frame.file->sum && frame.offset <= frame.file->codeSize();
  }
  Story& story();
  struct Stop {
    Story::Place place;
    std::optional<size_t> frame;  // none: a call that the save does not know
  };
  size_t oldPlace(size_t i);
  bool isInOldPart(const Frame& frame, size_t place);
  Surroundings stepsAround(size_t i);
  std::optional<Story::Place> find(size_t i, size_t called);
  std::optional<Story::Place> findInRead(Surroundings read, size_t near, size_t called);
  void addNewCall(std::vector<Stop>& stops);
  std::vector<Stop> findStops();
  Place goTo(Frame& frame, const Story::Place& place, bool isPage);

  const TobFile& scenes_;
  Blocks kept_;
  std::vector<Frame> frames_;           // the oldest call first; the last one is where the story stands
  std::map<std::string, Block> files_;  // by their names in capitals
};

}  // namespace vn
