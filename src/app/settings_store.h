// The settings records with their four files, and the folders in which the player's files lie. The application owns the
// one store; the records are read and changed in place and saved at the end, or when the settings sheet is left.
#pragma once

#include <string>

#include "framework/settings.h"

namespace vn {

class FileSystem;
class Messages;

// "SCRIPT\YX_APP.INF": what the game says of itself. Code page 932.
struct GameTexts {
  uint8_t major = 1, minor = 0, revision = 0;
  std::string name = "YRV DX Application";  // the window's title, and the caption of boxes
  std::string title = "Yarvelle DX", copyright, webAddress;
  std::string saveFolderName;  // empty: the name and " SaveData"
};

class SettingsStore {
 public:
  SettingsStore(FileSystem& files, Messages& messages) : files_(files), messages_(messages) {}

  Settings settings;
  GameTexts texts;
  std::string saveFolder;    // engine path that ends in '\', of "APP_CFG.DAT" and all saves
  std::string chosenFolder;  // the one that the player chose, in save mode 2

  // At start-up, in this order. False, and the player has been told, when the program cannot go on.
  bool ReadGameFiles();    // the two of the game's maker
  bool FindPlayerFiles();  // finds or makes the folders, asks the player where it must, reads the two of the player

  // Writes the player's two files; each failure is told. With a save mode that keeps none it does nothing.
  bool Save();

 private:
  FileSystem& files_;
  Messages& messages_;
};

}  // namespace vn
