// The four pages of the settings sheet.
#include <algorithm>

#include "app/config_sheet.h"
#include "app/game_app.h"
#include "app/machine_text.h"
#include "platform/encoding.h"
#include "platform/keys.h"

namespace vn {

namespace {

// The place in this list is the number of the field and also the index into the codes of the
// record. Moving an entry would put its label beside the key of another action, and there must be
// kFields of them.
constexpr const char* kActions[] = {"決定",
                                    "キャンセル",
                                    "オートプレイ",
                                    "セーブ",
                                    "ロード",
                                    "クイックセーブ",
                                    "クイックロード",
                                    "ウィンドウを消去",
                                    "システムメニュー",
                                    "環境設定",
                                    "テキスト履歴",
                                    "次の選択肢までスキップ",
                                    "前の選択肢に戻る",
                                    "タイトルに戻る"};

// A code that is missing from the table, such as 13 or 15, has no name and can therefore not be
// assigned.
struct KeyName {
  uint8_t code;
  const char* name;
};
constexpr KeyName kKeyNames[] = {
    {1, "Esc"},        {2, "1"},        {3, "2"},          {4, "3"},        {5, "4"},         {6, "5"},
    {7, "6"},          {8, "7"},        {9, "8"},          {10, "9"},       {11, "0"},        {12, "-"},
    {14, "BackSpace"}, {16, "Q"},       {17, "W"},         {18, "E"},       {19, "R"},        {20, "T"},
    {21, "Y"},         {22, "U"},       {23, "I"},         {24, "O"},       {25, "P"},        {26, "["},
    {27, "]"},         {30, "A"},       {31, "S"},         {32, "D"},       {33, "F"},        {34, "G"},
    {35, "H"},         {36, "J"},       {37, "K"},         {38, "L"},       {39, ";"},        {40, ":"},
    {41, "]"},         {43, "\\"},      {44, "Z"},         {45, "X"},       {46, "C"},        {47, "V"},
    {48, "B"},         {49, "N"},       {50, "M"},         {51, ","},       {52, "."},        {53, "/"},
    {55, "ﾃﾝｷｰ[*]"},   {57, "Space"},   {64, "F6"},        {65, "F7"},      {66, "F8"},       {67, "F9"},
    {68, "F10"},       {71, "ﾃﾝｷｰ[7]"}, {72, "ﾃﾝｷｰ[8]"},   {73, "ﾃﾝｷｰ[9]"}, {74, "ﾃﾝｷｰ[-]"},  {75, "ﾃﾝｷｰ[4]"},
    {76, "ﾃﾝｷｰ[5]"},   {77, "ﾃﾝｷｰ[6]"}, {78, "ﾃﾝｷｰ[+]"},   {79, "ﾃﾝｷｰ[1]"}, {80, "ﾃﾝｷｰ[2]"},  {81, "ﾃﾝｷｰ[3]"},
    {82, "ﾃﾝｷｰ[0]"},   {83, "ﾃﾝｷｰ[.]"}, {87, "F11"},       {88, "F12"},     {181, "ﾃﾝｷｰ[/]"}, {199, "Home"},
    {201, "PageUp"},   {207, "End"},    {209, "PageDown"}, {210, "Insert"}, {211, "Delete"},
};

// In characters. A field stands behind its label.
constexpr int32_t kSecondColumn = 20, kField = 11, kValue = 13;

// Bridges the bool of the sheet and the byte of the record. The byte is written only when the
// player changes it, so until then it keeps whatever nonzero value it had.
bool check(Sheet& sheet, const char* text, uint8_t& value, bool enabled = true) {
  bool on = value != 0;
  const bool changed = sheet.check(sjis(text), on, enabled);
  if (changed) value = on;
  return changed;
}

// Buttons of one group share a value, and each brings the number that it stands for.
void radio(Sheet& sheet, const char* text, uint8_t& value, int32_t own) {
  int32_t chosen = value;
  if (sheet.radio(sjis(text), chosen, own)) value = static_cast<uint8_t>(chosen);
}

// A slider from 0 to the highest value, with its label in front. The value is written back whether
// or not it changed, so the highest one must fit into T.
template <class T>
bool number(Sheet& sheet, const char* text, T& value, int32_t highest, int32_t step, const char* unit, bool enabled) {
  int32_t number = static_cast<int32_t>(value);
  sheet.text(sjis(text));
  sheet.column(kValue);
  const bool changed = sheet.slider("", number, {0, highest, step, sjis(unit)}, enabled);
  value = static_cast<T>(number);
  return changed;
}

}  // namespace

// Gives an empty string and not null for an unknown code, so callers may look at the first
// character without a check.
const char* assignableKeyName(int32_t code) {
  const auto found = std::ranges::find(kKeyNames, code, &KeyName::code);
  return found == std::end(kKeyNames) ? "" : found->name;
}

// --- Fields that take a key or button. Pressing one makes it wait, and then the next.

void ConfigSheet::drawFields(Sheet& sheet, Assigned codes, bool enabled,
                             const std::function<std::string(uint8_t)>& nameOf) {
  constexpr int32_t kRows = kFields / 2;
  for (int32_t row = 0; row < kRows; ++row) {
    // Two fields share a row: with 7 rows, field 0 stands beside field 7, and field 6 beside field
    // 13.
    for (const int32_t field : {row, row + kRows}) {
      const int32_t column = field < kRows ? 0 : kSecondColumn;
      sheet.column(column);
      sheet.text(sjis(kActions[field]));
      sheet.column(column + kField);
      // Pressing the field that waits ends the waiting; pressing another one moves it there.
      if (sheet.field(sjis(nameOf(codes[field])), field == waiting_, enabled))
        waiting_ = field == waiting_ ? -1 : field;
    }
  }
  // Fields that are switched off must not go on taking keys or buttons.
  if (!enabled) waiting_ = -1;
}

// Puts the code into the field that waits, so waiting_ must not be -1 here. Code 0 empties the
// field.
void ConfigSheet::assign(Assigned codes, uint8_t code) {
  // The same key again changes nothing, and the field goes on waiting.
  if (code == codes[waiting_] && code != 0) return;
  // This comes before the new code is written, or it would wipe that out too. If field 2 has code
  // 57 and field 5 gets it, field 2 becomes 0, field 5 becomes 57 and field 6 waits next. Zero is
  // exempt, since many fields may be empty.
  if (code != 0) std::replace(codes, codes + kFields, code, uint8_t{0});  // each does one thing
  codes[waiting_] = code;
  waiting_ = waiting_ + 1 < kFields ? waiting_ + 1 : -1;
}

// Keys that go from one control to the next leave the field as it is.
int32_t ConfigSheet::keyForField(Sheet& sheet) {
  constexpr int32_t kLeaving[] = {kKeyTab, kKeyReturn, kKeyPadEnter, kKeyUp, kKeyDown, kKeyLeft, kKeyRight};
  const int32_t key = sheet.pressedKey().value_or(0);
  // Such a key also ends the waiting, so it can never be assigned.
  if (std::ranges::find(kLeaving, key) != std::end(kLeaving)) waiting_ = -1;
  return waiting_ < 0 ? 0 : key;
}

void ConfigSheet::drawKeyboard(Sheet& sheet) {
  // The fields are drawn first, because a press on one of them decides which field the key below
  // belongs to.
  drawFields(sheet, edited_.keys, true, assignableKeyName);
  if (waiting_ >= 0) {
    const int32_t key = keyForField(sheet);
    // No key counts as 0, which has no name either. A key without a name leaves the field waiting.
    if (*assignableKeyName(key)) assign(edited_.keys, static_cast<uint8_t>(key));
  }
  sheet.text(sjis("欄を選択してから、割り当てるキーを押して下さい。"));
  sheet.line();
  sheet.text(sjis("強制早送りキー設定"));
  sheet.column(kField);
  radio(sheet, "Shift", edited_.skipWithControl, 0);
  sheet.sameRow();
  radio(sheet, "Ctrl", edited_.skipWithControl, 1);
  sheet.column(kSecondColumn);
  // Quick saving takes whichever of the two keys does not skip, so one byte decides both.
  sheet.text(sjis("クイックセーブ修飾キー　") + (edited_.skipWithControl ? "Shift" : "Ctrl"));
  check(sheet, "未読テキストは早送りしない", edited_.skipReadTextOnly);
}

void ConfigSheet::drawMouseAndJoystick(Sheet& sheet) {
  const bool present = stick_.connected();
  check(sheet, "ジョイスティックを使用する", edited_.joystickOn, present);
  // The first button is shown as number 1, and codes below it, such as the 0 of an empty field,
  // show nothing. The text is not converted here, since drawFields does that for the names of keys
  // and buttons alike.
  drawFields(sheet, edited_.joystickButtons, present && edited_.joystickOn, [](uint8_t code) {
    return code < JoystickDevice::kFirstButton ? "" : formatted("ボタン%d", code - JoystickDevice::kFirstButton + 1);
  });
  stick_.Update();
  if (waiting_ >= 0) {
    const int32_t code = stick_.FirstPressed(), key = keyForField(sheet);
    if (code >= JoystickDevice::kFirstButton)
      assign(edited_.joystickButtons, static_cast<uint8_t>(code));
    else if (key == kKeyDelete)
      assign(edited_.joystickButtons, 0);
  }
  sheet.line();
  // The place in this list is the number that the record keeps, 0 for none up to 6 for loading.
  // New entries belong at the end, or saved settings would change their meaning.
  const std::vector<std::string> functions = {
      sjis("割り当て無し"), sjis("システムメニュー"),       sjis("ウィンドウを消去"),
      sjis("オートプレイ"), sjis("次の選択肢までスキップ"), sjis("セーブ"),
      sjis("ロード")};
  const auto choice = [&](const char* text, uint8_t& value) {
    int32_t chosen = value;
    sheet.text(sjis(text));
    sheet.column(kField);
    if (sheet.choice("", chosen, functions)) value = static_cast<uint8_t>(chosen);
  };
  choice("＜右ボタン＞", edited_.rightButton);
  choice("＜ホイールボタン＞", edited_.wheelButton);
  check(sheet, "右クリックでオートプレイを解除する", edited_.rightClickEndsAutoPlay);
  sheet.text(sjis("＜ホイール↑＞"));
  sheet.column(kField);
  radio(sheet, "テキスト履歴表示", edited_.wheelUp, 0);
  sheet.sameRow();
  radio(sheet, "テキスト巻き戻し", edited_.wheelUp, 1);
  check(sheet, "ホイール↓で次ページを表示（テキストを読み進める）", edited_.wheelDownTurnsPage);
}

void ConfigSheet::drawOther(Sheet& sheet) {
  // Without an open movie on either way, both the switch and the volume are greyed out.
  const bool movies = app_.movies.IsLoaded(FilmWay::kDeck) || app_.movies.IsLoaded(FilmWay::kCanvas);
  check(sheet, "セーブ時に現在のテキストをコメントとして設定する", edited_.textAsSaveComment);
  check(sheet, "画面下のボタンは、マウスカーソルを近づけた時だけ表示する", edited_.hideFrameAtBottom);
  check(sheet, "Webページ表示時に確認ダイアログを表示する", edited_.confirmWebPages);
  sheet.line();
  check(sheet, "ムービーを再生する", edited_.playMovies, movies);
  const bool plays = movies && edited_.playMovies;
  // Sounds at once, while the record keeps the old volume; Run goes back to that one when the
  // sheet is cancelled.
  if (number(sheet, "音量", edited_.movieVolume, 256, 1, "", plays))
    app_.movies.SetVolume(static_cast<int32_t>(edited_.movieVolume));
  sheet.line();
  check(sheet, "ポップアップヒントを表示する", edited_.popUpHints);
  number(sheet, "表示までの時間", edited_.popUpHintDelay, 3000, 10, "ミリ秒", edited_.popUpHints != 0);
  sheet.line();
  number(sheet, "テキスト履歴 保存ページ数", edited_.historyPages, 255, 1, "ページ", true);
  check(sheet, "テキスト履歴データのセーブ・ロードを行う", edited_.saveHistory);
}

// The record has more fields, for devices that this program does not draw with.
void ConfigSheet::drawWindow(Sheet& sheet) {
  // Entry 0 is the monitor that holds the window, so the real ones count from 1: with two
  // monitors, 2 means the second.
  std::vector<std::string> monitors = {sjis("ウィンドウがあるモニタ")};
  for (const Monitor& monitor : app_.monitors.monitors()) monitors.push_back(monitor.name);
  int32_t target = edited_.targetMonitor;
  sheet.text(sjis("対象モニタ"));
  sheet.column(kField);
  // Written only upon a choice, so a stored number that the list no longer reaches is left alone
  // until then.
  if (sheet.choice("", target, monitors)) edited_.targetMonitor = static_cast<uint8_t>(target);
  check(sheet, "フルスクリーン時に最前面ウィンドウに変更する", edited_.topMostInFullScreen);
  check(sheet, "バイリニアフィルタ補間を行う", edited_.bilinearFilter);
  sheet.line();
  check(sheet, "ウィンドウモードで起動する", edited_.startInWindow);
  check(sheet, "終了時にウィンドウの位置を保存する", edited_.saveWindowPosition);
}

}  // namespace vn
