// What scripts, scenes and the game's own screens ask of the window around the game: its menu commands, its screen mode
// and its system keys. The application implements it. Every call does its work before it returns.
#pragma once

#include <cstdint>
#include <string>

#include "platform/dialogs.h"

namespace vn {

// Menu commands that a game allows and forbids.
enum class MenuCommand : uint8_t { kSettings, kSave, kLoad, kTitle, kScreenMode };
constexpr int32_t kMenuCommandCount = 5;

// What PostWindowCommand asks for.
enum class WindowCommand : uint8_t { kSettings, kSave, kLoad, kClose, kScreenMode, kVersion, kTitle };

// The dialog of the program that is open.
enum class SystemDialog : uint8_t { kNone = 0, kSettings = 1, kClose = 4, kVersion = 6, kTitle = 7, kMessage = 8 };

struct MessageDialog {
  std::string text;
  Buttons buttons = Buttons::kOk;
  uint8_t* notice = nullptr;  // with a box to tick: 1 afterwards when the player wants to see this no more
  std::string caption;        // empty: the game's name
  Icon icon = Icon::kNone;    // the program's own dialogs have none
};

class WindowCommands {
 public:
  virtual ~WindowCommands() = default;

  virtual void EnableMenuCommand(MenuCommand command, bool enable) = 0;  // also enables or greys the menu's items
  virtual bool IsMenuCommandEnabled(MenuCommand command) const = 0;
  // As if the player had chosen it. Without `wait` it happens with the next frame. False: refused.
  virtual bool PostWindowCommand(WindowCommand command, bool wait) = 0;
  virtual SystemDialog openDialog() const = 0;
  virtual bool ShowMessageDialog(const MessageDialog& dialog) = 0;  // true for "OK" and "はい"

  // How the screen mode can be changed: 0 not at all, 1 yes, 2 also by the window's maximise button.
  virtual uint8_t fullScreenAvailability() const = 0;
  virtual bool screenModeSwitchingAllowed() const = 0;
  virtual void AllowScreenModeSwitching(bool allow) = 0;
  // 0; 1 refused; 2 there is no display for it, which the player has been told; 3 failed, and all is as before.
  virtual int ChangeScreenMode(bool fullScreen) = 0;
  virtual bool TakeScreenModeSwitched() = 0;  // true once after every switch
  // 0 the game's own size, 1 1024 x 576, 2 800 x 450. 0; 3: the window refused.
  virtual int SetWindowSize(int32_t preset) = 0;
  // The keys of the desktop (Alt, Alt+Tab and the like) over the full screen: 0 and 1 they do their work, but at 0 Alt
  // does not open the menu; 2 and 3 they do nothing, unless the menu bar has a caption.
  virtual void SetSystemKeyMode(uint8_t mode) = 0;
};

}  // namespace vn
