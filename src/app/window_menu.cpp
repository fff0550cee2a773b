// The window's menu: its items, which games allow and forbid, and what they do.
#include "app/config_sheet.h"
#include "app/game_app.h"
#include "app/version_dialog.h"
#include "app/window_shell.h"
#include "platform/encoding.h"
#include "platform/log.h"

namespace vn {

// Builds the whole menu afresh from the present permissions; nothing is changed in place, so each
// change of a permission has to go through updateMenu.
std::vector<MenuItem> WindowShell::menuItems() const {
  const auto item = [](WindowCommand command, const char* title, bool enabled = true) {
    // Handle subtracts kFirstMenuItem again to get the command: a command of value 2 has the id
    // 40003.
    return MenuItem{.id = kFirstMenuItem + static_cast<int32_t>(command), .title = sjis(title), .enabled = enabled};
  };
  const MenuItem line;
  const MenuItem settings = item(WindowCommand::kSettings, "設定(&C)", IsMenuCommandEnabled(MenuCommand::kSettings));
  MenuItem game{.title = sjis("ゲーム(&G)")}, help{.title = sjis("ヘルプ(&H)")};
  game.items = {item(WindowCommand::kSave, "セーブ(&S)", IsMenuCommandEnabled(MenuCommand::kSave)),
                item(WindowCommand::kLoad, "ロード(&L)", IsMenuCommandEnabled(MenuCommand::kLoad)),
                line,
                settings,
                item(WindowCommand::kScreenMode, "画面モード変更(&D)", maximises()),
                line,
                item(WindowCommand::kTitle, "タイトルに戻る(&T)", IsMenuCommandEnabled(MenuCommand::kTitle)),
                item(WindowCommand::kClose, "終了(&Q)")};
  help.items = {item(WindowCommand::kVersion, "バージョン情報(&V)")};
  // The settings stand both in the game menu and on the bar itself. Both carry the same id and so
  // do the same.
  return {game, settings, help};
}

// Needs a game that has both modes, switching that is allowed at the moment, and the menu's own
// permission. Whoever changes one of these must update the menu and the window's button.
bool WindowShell::maximises() const { return canSwitchScreenMode() && IsMenuCommandEnabled(MenuCommand::kScreenMode); }

void WindowShell::updateMenu() {
  if (app_.settings.app.menu != 0) app_.platform.window().setMenu(menuItems());
}

bool WindowShell::IsMenuCommandEnabled(MenuCommand command) const { return menuEnabled_[static_cast<size_t>(command)]; }

// Scripts may repeat a call without cost: an unchanged permission ends here, before the menu is
// rebuilt.
void WindowShell::EnableMenuCommand(MenuCommand command, bool enable) {
  if (std::exchange(menuEnabled_[static_cast<size_t>(command)], enable) == enable) return;
  updateMenu();
  if (command == MenuCommand::kScreenMode) app_.platform.window().allowMaximise(maximises());
}

// True means that the command was accepted, not that it had an effect, since run tests again. With
// wait it is carried out before the return; otherwise it lies in posted_ until the next Update.
bool WindowShell::PostWindowCommand(WindowCommand command, bool wait) {
  const auto allowed = [&] {
    switch (command) {
      case WindowCommand::kSettings:
        return IsMenuCommandEnabled(MenuCommand::kSettings);
      case WindowCommand::kSave:
        return IsMenuCommandEnabled(MenuCommand::kSave);
      case WindowCommand::kLoad:
        return IsMenuCommandEnabled(MenuCommand::kLoad);
      case WindowCommand::kTitle:
        return IsMenuCommandEnabled(MenuCommand::kTitle);
      case WindowCommand::kScreenMode:
        return switchingAllowed_;
      default:
        return true;
    }
  };
  if (!allowed()) {
    logWarning("the game's menu does not offer this now: SetAppSetting");
    return false;
  }
  // LookAround is called only for a caller that waits. If it returns false, the command is
  // dropped.
  if (wait && !app_.frames.LookAround()) return false;
  if (wait) {
    run(command);
  } else {
    posted_.push_back(command);
  }
  return true;
}

// Permissions are tested here even for commands that PostWindowCommand let through: a posted one
// runs later, and the game may have withdrawn the permission meanwhile.
void WindowShell::run(WindowCommand command) {
  switch (command) {
    case WindowCommand::kSettings:
      if (!IsMenuCommandEnabled(MenuCommand::kSettings) || openDialog_ != SystemDialog::kNone) break;
      // Set for as long as the sheet is open. Scripts can ask for it, and ShowMessageDialog sees
      // by it that its box opens above another dialog.
      openDialog_ = SystemDialog::kSettings;
      ConfigSheet(app_).Run();
      openDialog_ = SystemDialog::kNone;
      break;
    // Games answer these as they do the keys for them.
    case WindowCommand::kSave:
      // Only noted here; Update passes it to the keys. A second choice before that replaces the
      // first.
      if (IsMenuCommandEnabled(MenuCommand::kSave)) chosenAction_ = kActionSave;
      break;
    case WindowCommand::kLoad:
      if (IsMenuCommandEnabled(MenuCommand::kLoad)) chosenAction_ = kActionLoad;
      break;
    case WindowCommand::kClose:
      askToClose();
      break;
    case WindowCommand::kScreenMode: {
      constexpr char kComplaint[] = "画面モード変更に失敗";
      if (!maximises()) break;
      const bool full = !app_.platform.window().fullScreen();
      // changeScreenMode has already shown the complaint when it returns 2, so only the refused
      // switch, 3, is told here. 1 cannot come, as maximises() has ruled out its cases.
      if (changeScreenMode(full, kComplaint) == 3) app_.messages.Show(sjis(kComplaint), Icon::kError);
      break;
    }
    case WindowCommand::kVersion:
      openDialog_ = SystemDialog::kVersion;
      VersionDialog(app_).Run();
      openDialog_ = SystemDialog::kNone;
      break;
    case WindowCommand::kTitle:
      // Tests the menu's permission itself.
      askForTitle();
      break;
  }
}

}  // namespace vn
