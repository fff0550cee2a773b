// Saves: the files of the slots, with a picture, a title and a message, and one state that is held in memory. A slot
// has a page and a number. On page 10 the slots 0 to 9 form a ring of automatic saves, on page 11 the slots 5 to 9 one
// of quick saves; the function keys save into 0 to 4. Slot -1 is the next one of a ring, or the newest when it is read.
//
// A save is complete before the old file goes, and a load is checked as a whole before the running game changes. So
// that a crash costs little, the files of a ring tell themselves which is the newest (save_rings.cpp), and what the
// player keeps for all games, such as the marks of what he has read, is written with each save. Game owns the one.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "display/images/dib_surface.h"
#include "platform/calendar.h"
#include "platform/disk.h"
#include "platform/threads.h"
#include "scenario/save/save_file.h"
#include "words/handle_table.h"
#include "words/script_memory.h"

namespace vn {

struct Game;
struct SavedScene;

constexpr int32_t kNotInSaves = -1;  // the id of sprites that their pictures leave out

class SaveSlots {
 public:
  static constexpr int32_t kAutomatic = 10, kQuick = 11;  // pages
  static constexpr int32_t kNewest = -1;                  // slot; also the next one

  explicit SaveSlots(Game& game) : game_(game) {}
  ~SaveSlots() { FinishSaving(); }
  SaveSlots(const SaveSlots&) = delete;

  // --- What scripts say for saves without a scene. They may change the texts and the word until a save reads them.
  Address title = 0, pictureName = 0;
  Address messageSwitch = 0;  // a word: the text on the screen becomes the message
  Handle canvas = 0;          // whose picture is kept

  // --- Slots. 0; 1 there is nothing to show; 2 or 3 no memory for the picture; 5 the file cannot be written, and the
  // old one stays; 6 the state cannot be saved.
  int SaveSlotFile(int32_t page, int32_t slot) {
    const int code = BeginSaving(page, slot);
    return code ? code : FinishSaving();
  }
  // The same in two steps: frames may pass while the disk works.
  int BeginSaving(int32_t page, int32_t slot);
  bool isSaving() const { return writing_ && !writing_->done; }
  int FinishSaving();  // waits; 0 also when nothing is being saved
  // Page -1 is the pending file. While a scene runs, the save is only checked and becomes the pending file; the scene's
  // end lets the script load it. 0; 1 no such file; 3 damaged; 4 it doesn't fit the game; 5 of another kind; -1 no such
  // slot. After a failure the game goes on as it was.
  int LoadSlotFile(int32_t page, int32_t slot);
  int CheckSlotFile(const std::string& path);  // as above, and nothing changes in any case
  // The path of an existing file. 0; 1, 2 the ring is empty; 3 no such slot.
  int SlotFilePath(std::string& path, int32_t page, int32_t slot);
  // What the settings say of saves is as old as the last orderly end: brings it up to date when the program begins.
  void ReadRings();

  enum class Separator : uint8_t { kBlank = 0, kLine = 1, kReturnAndLine = 2 };
  // These answer -1 when there is no such slot.
  int GetSlotCaption(std::string& text, int32_t page, int32_t slot, Separator separator);  // also 2, 3
  struct SlotInfo {
    SaveHeader header;
    std::string date;
  };
  int ReadSlotInfo(SlotInfo& info, int32_t page, int32_t slot);             // 2 cannot be read; 3 is no save
  int WriteSlotMessage(int32_t page, int32_t slot, std::string_view text);  // 1 cannot be written; 2 is no save
  int CopySlotFile(int32_t fromPage, int32_t fromSlot, int32_t toPage, int32_t toSlot);  // 0; 1 no such slot; 3 failed
  int DeleteSlotFile(int32_t page, int32_t slot);                                        // 0; 1 no such slot; 2 failed

  // The file that LoadSlotFile reads for page -1; empty: none.
  std::string pendingFile;

  // --- The held state. A choice that the player has made leaves the state before it, so that he can go back, unless a
  // script holds one of its own: then he goes back to that.
  int HoldGameState();         // as SerializeGameState
  int RestoreHeldGameState();  // and holds it no longer; -1 there is none, or a scene runs; else as RestoreGameState
  int CheckHeldGameState() const;  // the same without changing anything, also while a scene runs
  void DropHeldGameState() { held_ = {}; }
  bool holdsState() const { return !held_.state.empty(); }
  Bytes StateOfChoice() const;                        // before the player takes one
  void HoldChoice(Bytes state);                       // he has; empty: what is held stays
  void ForgetChoice();                                // another story begins
  bool leadsBack() const { return held_.leadsBack; }  // the player has chosen since, or right then

  // --- A game state as one block of bytes. 0; 3 the scene cannot be saved.
  int SerializeGameState(Bytes& block, bool full) const;
  // 0; 1 damaged; 2 the variables, 3 the texts or the scene do not fit. Nothing changes then.
  int RestoreGameState(ByteView block);
  int CheckGameState(ByteView block) const;  // the same without changing anything

 private:
  struct Held {
    Bytes state;
    bool byScript = false, leadsBack = false;
  };
  struct Parts;
  int serialize(Bytes& block, bool full, const Held& held) const;
  int readParts(ByteView block, Parts& parts) const;
  int readFile(const std::string& path, Bytes& state);
  std::string pathOf(int32_t page, int32_t slot) const;
  struct Newest {
    int32_t slot = kNewest;  // below 0: the ring is empty
    uint32_t number = 0;
    FileTime written;
    std::string path;
  };
  Newest newestOf(int32_t page) const;
  uint32_t numberOf(const std::string& path) const;
  uint32_t takeSlot(int32_t page, int32_t& slot);
  void noteSave(int32_t page, int32_t slot);
  std::optional<HostPath> fileOf(const std::string& path) const;
  std::string textAt(Address address) const;
  std::string dateOf(const std::string& path) const;
  std::string messageText() const;
  int takePicture(DibSurface& picture) const;

  Game& game_;
  Held held_;
  int32_t failedPage_ = -1;  // whose last save could not be written
  // Another thread makes the picture small, packs and writes; everything that looks for files waits for it.
  struct Writing {
    DibSurface picture, small;
    int32_t page = 0, slot = 0;
    std::atomic<bool> done = false, written = false;
    Thread thread;
  };
  std::unique_ptr<Writing> writing_;
};

}  // namespace vn
