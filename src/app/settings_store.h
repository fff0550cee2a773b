// The settings, and where the player's files lie: at start the store finds or makes their folders, and asks the player
// where it must. The application owns the one; the records are read and changed in place, and saved at the end or when
// the settings sheet is left.
#pragma once

#include <string>

#include "base/rect.h"
#include "framework/settings_files.h"

namespace vn {

class FileSystem;
class Messages;

class SettingsStore {
 public:
  SettingsStore(FileSystem& files, Messages& messages) : files_(files), messages_(messages) {}

  Settings settings;
  GameTexts texts;
  // Engine paths that end in '\': of "APP_CFG.DAT" and all saves, and of "USER.CFG", empty in modes that have none.
  std::string saveFolder, userFolder;

  // At start-up, in this order. False, and the player has been told, when the program cannot go on.
  bool ReadGameFiles();    // the two of the game's maker
  bool FindPlayerFiles();  // the two of the player

  // Writes the player's two files; each failure is told. With a save mode that keeps none it does nothing.
  bool Save();

  // Client area of the window: the game's screen, or the size that the player prefers, in the game's shape.
  Size windowSize() const;

 private:
  // Where the player's files lie. Modes above these keep the saves in the game's folder, and no settings.
  enum SaveMode : uint8_t { kDocuments, kGameFolder, kChosenFolder, kUserData, kCommonData };

  // False: the program cannot start, and the player knows why.
  bool prepareUserFolder();  // with "USER.CFG" in it
  bool findSaveFolder();
  bool chooseSaveFolder();
  void allowLinkedFolder();
  bool refuseToStart();

  std::string placeOfGame() const;
  bool readUserSettings();
  bool askToUse(const std::string& folder, bool forSettings);
  bool makeFolder(const std::string& folder);  // one that takes files, else the player is told
  bool exists(const std::string& path) const;
  std::string shown(const std::string& folder) const;  // as the player knows it
  void tellMissing(const char* name) const;
  std::string folderName() const;
  bool write(const std::string& path, const Bytes& data, const char* failure);

  FileSystem& files_;
  Messages& messages_;
  std::string gameFolder_;    // as it was at the start
  std::string chosenFolder_;  // for the saves, kept in "USER.CFG"
  bool cannotSave_ = false;   // and the player knows it since the start
};

}  // namespace vn
