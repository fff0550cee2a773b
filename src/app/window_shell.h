// The window around the game: its place and screen mode, its menu with the commands, closing, the end of the session,
// and the pointer. The application owns the one shell. The frame loop hands it all of the window's events and calls
// Update once a frame; so everything here runs on the game's thread, and dialogs stop the game's frames.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/rect.h"
#include "scenario/engine/window_commands.h"

namespace vn {

class GameApp;
struct MenuItem;
struct WindowEvent;

class WindowShell : public WindowCommands {
 public:
  static constexpr int32_t kFirstMenuItem = 40001;  // of the WindowCommands; games number the items of theirs below

  explicit WindowShell(GameApp& app) : app_(app) {}

  // --- Start-up calls these, in this order, when the settings are read (start_up.cpp), which decides the screen mode.
  bool DesktopFits();  // some monitor can hold the window
  bool Open();         // makes the window where the settings want it, with its menu
  // False when it is refused; everything is then as before. The settings hold the mode afterwards.
  bool SwitchScreenMode(bool fullScreen);

  void ApplySettings();  // of the player, also when he has changed them

  // --- The frame loop calls these.
  void Handle(const WindowEvent& event);  // every event; the input devices have seen it before
  void Update();                          // once a frame, before the input devices begin the next one

  // --- The end.
  void RememberPlace();  // in the settings
  void Close();

  void EnableMenuCommand(MenuCommand command, bool enable) override;
  bool IsMenuCommandEnabled(MenuCommand command) const override;
  bool PostWindowCommand(WindowCommand command, bool wait) override;
  SystemDialog openDialog() const override { return openDialog_; }
  bool ShowMessageDialog(const MessageDialog& dialog) override;
  uint8_t fullScreenAvailability() const override;
  bool screenModeSwitchingAllowed() const override { return switchingAllowed_; }
  void AllowScreenModeSwitching(bool allow) override;
  int ChangeScreenMode(bool fullScreen) override;
  bool TakeScreenModeSwitched() override;
  int SetWindowSize(int32_t preset) override;
  void SetSystemKeyMode(uint8_t mode) override;

 private:
  // --- window_menu.cpp
  std::vector<MenuItem> menuItems() const;
  void updateMenu();
  void run(WindowCommand command);

  // --- window_questions.cpp
  void askToClose();
  void askForTitle();
  bool ask(SystemDialog dialog, const std::string& question);

  bool canSwitchScreenMode() const;
  bool maximises() const;  // the window's button for the largest form, which is the full screen
  int changeScreenMode(bool fullScreen, const char* complaint);
  int32_t chosenMonitor() const;
  void followScreenMode();  // in the settings, and wherever else it matters, also when the desktop has changed it
  void applyScreenMode();
  void applyWindowSize();
  void keepPointer(Point before);
  void centreTightWindow();
  void endSession();

  GameApp& app_;
  SystemDialog openDialog_ = SystemDialog::kNone;
  std::array<bool, kMenuCommandCount> menuEnabled_{true, false, false, false, true};
  std::vector<WindowCommand> posted_;       // for the next frame
  int32_t chosenAction_ = -1;               // of the game, chosen in the menu
  std::optional<uint32_t> closeRefusedAt_;  // when the player last chose to stay
  bool switchingAllowed_ = true, switched_ = false, menuTakesPointer_ = false;
  uint8_t systemKeyMode_ = 1;
  Size client_;  // last asked for
};

}  // namespace vn
