// The bytes of a save file "DATAppss.SAV": a header that the lists of slots show, and the packed game state.
// docs/save_files.md lists them field by field. SaveSlots finds, writes and reads the files.
#pragma once

#include "base/bytes.h"
#include "base/rect.h"
#include "scenario/nvs/scene_state.h"

namespace vn {

// What reading answers.
enum SaveFileCode : int { kSaveGood = 0, kSaveDamaged = 3, kSaveOfOtherKind = 5 };

struct SaveHeader {
  static constexpr Size kPicture{132, 74};
  static constexpr size_t kBytes = 29501;      // before the game state
  static constexpr size_t kMessageAt = 29356;  // the message's place in the file
  using Title = FixedText<41>;
  using Message = FixedText<140>;

  Bytes picture;  // blue, green and red of each pixel, the top row first; empty: black
  Title title;
  Message message;
  std::string MessageInLines() const;  // as lists of slots have room for it

  void write(ByteWriter& file) const;
  int read(ByteReader& file);
};

// The saves of a ring are numbered, so that the newest can be told whatever has become of clocks, settings and the
// times of files. 0: another save, or one from before there were numbers.
constexpr uint32_t kSaveNumberBytes = 8;  // at the file's end
uint32_t readSaveNumber(ByteView fileEnd);

Bytes writeSaveFile(const SaveHeader& header, Bytes state, uint32_t number = 0);
int readGameState(ByteView file, Bytes& state);

}  // namespace vn
