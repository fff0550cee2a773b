// What the window asks the player, and what scripts ask through it.
#include <utility>

#include "app/game_app.h"
#include "app/window_shell.h"
#include "platform/encoding.h"
#include "scenario/engine/game.h"

namespace vn {

bool WindowShell::ask(SystemDialog dialog, const std::string& question) {
  const SystemDialog before = std::exchange(openDialog_, dialog);
  const bool yes = ShowMessageDialog({.text = question, .buttons = Buttons::kYesNo});
  openDialog_ = before;
  return yes;
}

bool WindowShell::ShowMessageDialog(const MessageDialog& dialog) {
  const SystemDialog before = openDialog_;
  // A script may ask again and again, also when the program is ending.
  if (before == SystemDialog::kNone && !app_.frames.LookAround()) return false;
  if (before == SystemDialog::kNone) openDialog_ = SystemDialog::kMessage;
  BoxRequest box{.title = dialog.caption.empty() ? app_.store.texts.name : dialog.caption,
                 .text = dialog.text,
                 .icon = dialog.icon,
                 .buttons = dialog.buttons,
                 .checkBox = dialog.notice ? sjis("今後、このメッセージを表示しない") : "",
                 .movePointer = app_.settings.screen.autoPointerMove != 0};
  const bool agreed = app_.platform.dialogs().box(box);
  openDialog_ = before;
  if (dialog.notice) *dialog.notice = box.checked && (agreed || dialog.buttons == Buttons::kOk);
  return agreed;
}

// While the question is open, the close button still works: what it was pressed for then has been answered.
void WindowShell::askToClose() {
  if (app_.stop.ends() || openDialog_ == SystemDialog::kClose) return;
  constexpr uint32_t kAnswered = 200;  // milliseconds
  if (closeRefusedAt_ && now() - *closeRefusedAt_ < kAnswered) return;
  closeRefusedAt_.reset();
  if (ask(SystemDialog::kClose, sjis("『") + app_.store.texts.name + sjis("』\nを終了しますか？"))) {
    app_.stop.Quit();
  } else {
    closeRefusedAt_ = now();
  }
}

void WindowShell::askForTitle() {
  if (!IsMenuCommandEnabled(MenuCommand::kTitle)) return;
  if (ask(SystemDialog::kTitle, sjis("タイトルに戻ります。\nよろしいですか？"))) app_.stop.ReturnToTitle();
}

}  // namespace vn
