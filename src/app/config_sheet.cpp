/*
 * Runs the settings dialog from opening to saving. Run hands Draw to the platform and waits; each
 * call of Draw shows the tabs, lets one page write into edited_, and turns the buttons below into
 * the result, 1 for OK and 0 for cancel, with which Run goes on. The pages share waiting_, the
 * field that listens for a key or button, so whatever changes the page or its contents as a whole
 * resets it. The number of the open page goes into the record directly, past the copy.
 */
#include "app/config_sheet.h"

#include "app/game_app.h"
#include "platform/encoding.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {

namespace {
// The order is that of the tabs and of kPages in Draw, and the numbers are stored in the settings,
// so the three must change together.
enum Page : uint8_t { kKeyboard, kMouseAndJoystick, kOther, kWindow, kPageCount };
}  // namespace

// The copy is taken here and not in Run: what changes in the record between the two is overwritten
// by OK.
ConfigSheet::ConfigSheet(GameApp& app) : app_(app), edited_(app.settings.config), stick_(app.platform.joysticks()) {}

void ConfigSheet::Run() {
  const PointerGoes pointer = app_.settings.screen.autoPointerMove ? PointerGoes::kToMiddle : PointerGoes::kNowhere;
  const int32_t result = app_.platform.dialogs().sheet(sjis("入力・その他設定"), "settings", pointer,
                                                       [this](Sheet& sheet) { Draw(sheet); });
  // Anything but 1 counts as cancelled. The volume may have been tried out on the open movies, so
  // they get the recorded one back.
  result == 1 ? apply() : app_.movies.SetVolume(static_cast<int32_t>(app_.settings.config.movieVolume));
}

void ConfigSheet::Draw(Sheet& sheet) {
  // Which page was open last is remembered whatever becomes of the rest.
  uint8_t& shown = app_.settings.config.settingsPage;
  // A stored number beyond the last page, say 7, opens the first.
  int32_t page = shown < kPageCount ? shown : 0;
  // Keys and buttons count their fields alike, so field 3 of one page would otherwise go on
  // waiting as field 3 of the other.
  if (sheet.tabs({sjis("キーボード"), sjis("マウス・ジョイスティック"), sjis("その他"), sjis("ウィンドウ")}, page))
    waiting_ = -1;
  // The copy needs the page as well: OK would else put the old one back, and restoreDefaults goes
  // by it.
  shown = edited_.settingsPage = static_cast<uint8_t>(page);
  constexpr void (ConfigSheet::*kPages[])(Sheet&) = {&ConfigSheet::drawKeyboard, &ConfigSheet::drawMouseAndJoystick,
                                                     &ConfigSheet::drawOther, &ConfigSheet::drawWindow};
  constexpr int32_t kWidth = 40, kRows = 13;
  sheet.beginPage(kWidth, kRows);
  (this->*kPages[page])(sheet);
  sheet.endPage();
  sheet.line();
  if (sheet.button(sjis("デフォルト設定に戻す"))) restoreDefaults();
  sheet.sameRow();
  const int32_t pressed = sheet.buttons({"OK", sjis("キャンセル")}, 0);
  // A negative number means that neither button was pressed.
  if (pressed >= 0) sheet.close(pressed == 0 ? 1 : 0);
}

void ConfigSheet::restoreDefaults() {
  static constexpr AppConfig kDefaults;
  waiting_ = -1;
  // Copies the named members one after another. The arrays are copied apart from this, since
  // arrays cannot be assigned, and only their first kFields codes are touched.
  const auto restore = [&](auto... members) { ((edited_.*members = kDefaults.*members), ...); };
  switch (edited_.settingsPage) {
    case kKeyboard:
      std::copy_n(kDefaults.keys, kFields, edited_.keys);
      restore(&AppConfig::skipWithControl, &AppConfig::skipReadTextOnly);
      break;
    case kMouseAndJoystick:
      std::copy_n(kDefaults.joystickButtons, kFields, edited_.joystickButtons);
      restore(&AppConfig::joystickOn, &AppConfig::rightButton, &AppConfig::wheelButton,
              &AppConfig::rightClickEndsAutoPlay, &AppConfig::wheelUp, &AppConfig::wheelDownTurnsPage);
      break;
    case kOther:
      restore(&AppConfig::textAsSaveComment, &AppConfig::hideFrameAtBottom, &AppConfig::confirmWebPages,
              &AppConfig::playMovies, &AppConfig::popUpHints, &AppConfig::historyPages, &AppConfig::saveHistory);
      edited_.movieVolume = kDefaults.movieVolume;
      edited_.popUpHintDelay = kDefaults.popUpHintDelay;
      // The movies must follow the copy here too, as they do when the slider moves.
      app_.movies.SetVolume(static_cast<int32_t>(edited_.movieVolume));
      break;
    default:
      restore(&AppConfig::topMostInFullScreen, &AppConfig::targetMonitor, &AppConfig::bilinearFilter,
              &AppConfig::startInWindow, &AppConfig::saveWindowPosition);
      break;
  }
}

void ConfigSheet::apply() {
  // The record is replaced before anything is applied, so that what reads it from here on finds
  // the new values. The old ones are kept to see whether the hints have changed.
  const AppConfig before = std::exchange(app_.settings.config, edited_);
  app_.ApplyInputSettings();
  app_.window.ApplySettings();
  if (Game* game = app_.game.get()) {
    // A game may have a mind of its own about the hints, until the player wants them otherwise.
    if (edited_.popUpHints != before.popUpHints || edited_.popUpHintDelay != before.popUpHintDelay)
      game->controls.SetTracking(edited_.popUpHints != 0, edited_.popUpHintDelay, 0);
    if (game->scene) game->scene->SetHistoryLength();
    game->settingsChanged = true;  // for scripts that follow them on their own
  }
  app_.store.Save();
}

}  // namespace vn
