// Which texts of which scene files the player has read, kept from game to game: "NVS_INIT.DAT" lists the files and how
// many texts they have. TobFile owns the one table.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "resources/kept_file.h"
#include "scenario/vm/block_flags.h"

namespace vn {

class FileSystem;

class SceneFlags {
 public:
  explicit SceneFlags(FileSystem& files) : files_(files) {}
  ~SceneFlags();  // saves the records when they have a file

  int LoadFlagTable(std::string_view path);  // 0; 1 no such file; 2 it is damaged, and nothing has changed
  bool loaded() const { return sets_.loaded(); }
  int find(std::string_view upperCaseName) const { return sets_.find(upperCaseName); }  // -1: not listed
  std::vector<std::string> names() const;                                               // of the listed files
  void setCurrent(int entry) { sets_.setCurrent(entry); }  // of the scene file that runs, -1 none

  // Of the current scene file.
  bool TestFlag(int32_t flag) const { return sets_.TestBlockFlagA(static_cast<uint32_t>(flag)); }
  int SetFlag(int32_t flag) {  // 0; -1 no current file; 1 it has no flags; 2 beyond its last one
    return sets_.current() < 0 ? -1 : sets_.SetBlockFlagA(static_cast<uint32_t>(flag));
  }
  // Of the file with that name, in any case; without a name of all together. 0 and false when there is none.
  uint32_t GetFlagCount(std::string_view name) const;
  uint32_t CountSetFlags(std::string_view name) const;
  bool FlagsAllSet(std::string_view name) const;

  // The path that an empty one stands for.
  void SetRecordFile(std::string_view path) { recordFile_ = path; }
  // 0; 1 no path, or the file cannot be created; 2 no flag table; -1 it cannot be written, and the old one stays.
  int SaveRecords(std::string_view path = {});
  std::optional<KeptFile> recordFile() const;  // and what belongs into it now
  // Sets whose size has changed since stay clear. 0; 1 no path or no file; 2 it is damaged: nothing has changed, and a
  // copy is kept.
  int LoadRecords(std::string_view path = {});

 private:
  template <class Work>
  bool forNamed(std::string_view name, Work work) const;

  FileSystem& files_;
  BlockFlags sets_{BlockFlags::Owner::kScenes};
  std::string recordFile_;
};

}  // namespace vn
