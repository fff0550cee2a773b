// Which texts of which scene files the player has read: two sets of flags for every file that "NVS_INIT.DAT" lists,
// kept in a record file from game to game. TobFile owns the one table.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/bit_array.h"
#include "base/bytes.h"

namespace vn {

class FileSystem;

class SceneFlags {
 public:
  explicit SceneFlags(FileSystem& files) : files_(files) {}
  ~SceneFlags();  // saves the records when they have a file

  int LoadFlagTable(std::string_view path);  // 0; 1 no such file; 2 it is damaged, and nothing has changed
  bool loaded() const { return loaded_; }
  int find(std::string_view upperCaseName) const;   // -1: not listed
  void setCurrent(int entry) { current_ = entry; }  // of the scene file that runs, -1 none

  // Of the first set of the current scene file.
  bool TestFlag(int32_t flag) const;
  int SetFlag(int32_t flag);  // 0; -1 no current file; 1 it has no flags; 2 beyond its last one
  // Of the file with that name, in any case; without a name of all together. 0 and false when there is none.
  uint32_t GetFlagCount(std::string_view name) const;
  uint32_t CountSetFlags(std::string_view name) const;
  bool FlagsAllSet(std::string_view name) const;

  // The path that an empty name stands for.
  void SetRecordFile(std::string_view path) { recordFile_ = path; }
  // 0; 1 no name, or the file cannot be created; 2 no flag table; -1 it cannot be written, and the old one stays.
  int SaveRecords(std::string_view path = {});
  // Sets whose size has changed since stay clear. 0; 1 no name or no file; 2 it is damaged: nothing has changed, and
  // the file is kept under another name.
  int LoadRecords(std::string_view path = {});

 private:
  struct Entry {
    std::string name;
    BitArray read, other;
  };
  template <class Work>
  void forNamed(std::string_view name, Work work) const;
  bool restore(ByteReader file);

  FileSystem& files_;
  std::vector<Entry> entries_;
  bool loaded_ = false;
  int current_ = -1;
  std::string recordFile_;
};

}  // namespace vn
