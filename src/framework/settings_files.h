// The bytes of the four settings files. Each record stands behind its length, which may be shorter (the rest keeps its
// defaults) or longer (the rest is skipped) than the record of this version. A file that ends too early gives what
// stands before the damage; the reading function then answers false.
#pragma once

#include <string>

#include "base/bytes.h"
#include "framework/settings.h"

namespace vn {

// "SCRIPT\YX_APP.INF": what the game says of itself. Code page 932.
struct GameTexts {
  uint8_t major = 1, minor = 0, revision = 0;
  std::string name = "YRV DX Application";  // the window's title, and the caption of boxes
  std::string title = "Yarvelle DX", copyright, webAddress;
  std::string saveFolderName;  // empty: the name and " SaveData"
};

// "SCRIPT\YX_APP.SYS": u16 length, record.
bool readAppFile(ByteView file, AppRecord& app);
Bytes writeAppFile(const AppRecord& app);
// The version's three bytes, then the five texts: u8 length with the zero byte, text.
bool readInfoFile(ByteView file, GameTexts& texts);
Bytes writeInfoFile(const GameTexts& texts);
// "USER.CFG": u16 length and record three times, then u16 length and the folder that the player chose for the saves.
bool readUserFile(ByteView file, Settings& settings, std::string& chosenFolder);
Bytes writeUserFile(const Settings& settings, const std::string& chosenFolder);
// "APP_CFG.DAT": u32 length, record.
bool readConfigFile(ByteView file, AppConfig& config);
Bytes writeConfigFile(const AppConfig& config);

}  // namespace vn
