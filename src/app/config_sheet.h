// The player's settings: four pages that edit a copy of the record. OK takes it over, applies it to the game that waits
// behind the sheet, and saves it; until then nothing is changed but the volume of open movies, which can be heard at
// once.
#pragma once

#include <array>
#include <functional>

#include "framework/joystick_device.h"
#include "framework/settings.h"
#include "platform/dialogs.h"

namespace vn {

class GameApp;

class ConfigSheet {
 public:
  explicit ConfigSheet(GameApp& app);

  void Run();               // comes back when the player has closed it
  void Draw(Sheet& sheet);  // as the platform asks for it

 private:
  // The actions that have a field: from "decide" on, in the order of the record.
  static constexpr int32_t kFields = 14;
  using Assigned = uint8_t (&)[16];

  // --- config_pages.cpp
  void drawKeyboard(Sheet& sheet);
  void drawMouseAndJoystick(Sheet& sheet);
  void drawOther(Sheet& sheet);
  void drawWindow(Sheet& sheet);
  void drawFields(Sheet& sheet, Assigned codes, bool enabled, const std::function<std::string(uint8_t)>& nameOf);
  int32_t keyForField(Sheet& sheet);  // 0: none
  void assign(Assigned codes, uint8_t code);

  void restoreDefaults();  // of the page that shows
  void apply();

  GameApp& app_;
  AppConfig edited_;
  JoystickDevice stick_;
  int32_t waiting_ = -1;  // the field that takes the next key or button
};

// What the sheet calls a key; empty for those that cannot be assigned.
const char* assignableKeyName(int32_t code);

}  // namespace vn
