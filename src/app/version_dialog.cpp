/*
 * Shows the version sheet and carries out its buttons. The report is made in the constructor and
 * kept in report_, so that the text area, the clipboard and the file all get the same text; only
 * the check box for details makes it anew. Run hands Draw to the sheet, and Draw both lays out the
 * sheet and acts on what was pressed.
 */
#include "app/version_dialog.h"

#include <algorithm>

#include "app/game_app.h"
#include "app/machine_text.h"
#include "app/system_report.h"
#include "platform/encoding.h"

namespace vn {

VersionDialog::VersionDialog(GameApp& app)
    : app_(app), report_(SystemReport(app, app.settings.config.versionDetails != 0)) {}

// The sheet's callback holds this, so the dialog has to live until the sheet is done.
void VersionDialog::Run() {
  const PointerGoes pointer =
      app_.settings.screen.autoPointerMove ? PointerGoes::kToFirstButton : PointerGoes::kNowhere;
  app_.platform.dialogs().sheet(sjis("バージョン情報"), "version", pointer, [this](Sheet& sheet) { Draw(sheet); });
}

void VersionDialog::Draw(Sheet& sheet) {
  constexpr int32_t kRows = 16;
  const GameTexts& texts = app_.store.texts;
  sheet.text(texts.name);
  sheet.sameRow();
  sheet.text("Version " + versionText(texts));
  if (!texts.webAddress.empty() && sheet.button(texts.webAddress)) visitWebPage(sheet);
  sheet.line();
  sheet.text(sjis("システム情報"));
  sheet.textArea(report_, kRows);
  // The setting is a number and the check box works on a bool, hence the copy that is written back
  // on a change.
  bool details = app_.settings.config.versionDetails != 0;
  if (sheet.check(sjis("詳細な情報を取得する"), details)) {
    app_.settings.config.versionDetails = details;
    // Made at once, so that copying or saving in the same pass already uses the new form.
    report_ = SystemReport(app_, details);
  }
  sheet.line();
  if (sheet.button(sjis("クリップボードにコピー"))) copyReport();
  sheet.sameRow();
  if (sheet.button(sjis("ファイルに保存"))) saveReport();
  sheet.sameRow();
  if (sheet.buttons({"OK"}, 0) == 0) sheet.close(0);
}

// Asks first unless the player has switched the question off. confirm refers to the setting
// itself, so the assignment below is what remembers his choice.
void VersionDialog::visitWebPage(Sheet& sheet) {
  uint8_t& confirm = app_.settings.config.confirmWebPages;
  if (confirm) {
    uint8_t notice = 0;
    const bool yes =
        app_.window.ShowMessageDialog({.text = sjis("「CORVELLO」のWebページを表示します。\nよろしいですか？"),
                                       .buttons = Buttons::kYesNo,
                                       .notice = &notice});
    // ShowMessageDialog reports the tick of a yes/no question only with a yes. Ticking the box and
    // answering no gives notice 0, so the question comes again next time.
    confirm = !notice;
    if (!yes) return;
  }
  app_.platform.system().openAddress(app_.store.texts.webAddress);
  if (app_.platform.window().fullScreen()) sheet.close(0);  // it would hide the page
}

void VersionDialog::copyReport() {
  tell(app_.platform.system().setClipboardText(report_) ? "クリップボードにシステム情報をコピーしました。"
                                                        : "メモリの確保に失敗しました。");
}

void VersionDialog::saveReport() {
  // The parts are joined in code page 932 and converted together. In UTF-8 the byte of '/' is
  // never part of another character, so the replacement below is exact: a game called "A/B" gives
  // 「A_B」システム情報.txt.
  std::string name = toUtf8(sjis("「") + app_.store.texts.name + sjis("」システム情報.txt"));
  std::replace(name.begin(), name.end(), '/', '_');  // no folder
  const std::optional<std::string> path =
      app_.platform.dialogs().saveFile({.title = sjis("ログを保存"),
                                        .folder = app_.platform.system().specialFolder(SpecialFolder::kDocuments),
                                        .name = name,
                                        .filters = {{sjis("システム情報ファイル(*.TXT)"), "*.txt"}},
                                        .extension = "txt"});
  // The player has cancelled, which needs no message.
  if (!path) return;
  tell(replaceFile(app_.files.disk(), *path, asBytes(report_)) ? "システム情報をファイルに保存しました。"
                                                               : "システム情報ファイルの作成に失敗しました。");
}

void VersionDialog::tell(const char* text) { app_.window.ShowMessageDialog({.text = sjis(text)}); }

}  // namespace vn
