// The settings sheet, under the hands of a player who knows its labels.
#include "app/config_sheet.h"

#include "app/program_fixture.h"
#include "platform/encoding.h"

namespace vn {
namespace {

// Touches one thing in each picture of the sheet, or all that have a value.
class Hand : public Sheet {
 public:
  std::string touched;  // a label, or the text before what has none
  // Sets radio groups, sliders and choices to `value` and flips every check box, locked or not;
  // tabs, buttons and fields still go by `touched`.
  bool touchesValues = false;
  int32_t value = 0;  // for sliders, choices and pages
  std::optional<int32_t> key;
  std::map<std::string, std::string> fields;
  std::vector<std::string> locked;
  std::optional<int32_t> result;

  bool tabs(const std::vector<std::string>& names, int32_t& chosen) override {
    // `value` picks the page and `touched` must be its name, so touch() needs both to agree. The
    // remainder keeps a `value` meant for a slider, such as 20, inside the list.
    return touches(names[value % names.size()]) && std::exchange(chosen, value) != value;
  }
  void text(const std::string& text) override { label_ = text; }
  bool button(const std::string& text, bool enabled) override { return touches(text, enabled); }
  bool check(const std::string& text, bool& on, bool enabled) override {
    const bool pressed = touchesValues || touches(text, enabled);
    on = on != pressed;
    return pressed;
  }
  bool radio(const std::string& text, int32_t& chosen, int32_t own, bool enabled) override {
    const bool pressed = touchesValues ? own == value : touches(text, enabled);
    if (pressed) chosen = own;
    return pressed;
  }
  bool slider(const std::string& text, int32_t& number, const Range&, bool enabled) override {
    // The exchange runs only when the slider is touched, and the answer is true only when the
    // number has changed.
    return (touchesValues || touches(text, enabled)) && std::exchange(number, value) != value;
  }
  bool choice(const std::string& text, int32_t& chosen, const std::vector<std::string>&) override {
    return (touchesValues || touches(text)) && std::exchange(chosen, value) != value;
  }
  bool field(const std::string& shown, bool, bool enabled) override {
    // A field brings no label of its own, so it goes by the last text drawn before it.
    fields[toUtf8(label_)] = toUtf8(shown);
    return touches(label_, enabled);
  }
  int32_t buttons(const std::vector<std::string>&, int32_t) override { return -1; }
  void column(int32_t) override {}
  void textArea(const std::string&, int32_t) override {}
  void sameRow() override {}
  void line() override {}
  void beginPage(int32_t, int32_t) override {}
  void endPage() override {}
  // Given once: the first call takes the key, and later ones get nothing.
  std::optional<int32_t> pressedKey() override { return std::exchange(key, std::nullopt); }
  void close(int32_t) override {}

 private:
  bool touches(std::string text, bool enabled = true) {
    if (text.empty()) text = label_;
    if (!enabled) locked.push_back(toUtf8(text));
    return enabled && toUtf8(text) == touched;
  }
  std::string label_;
};

// The members are built in the order in which they stand: the platform needs the folder, the app
// the platform, and the sheet the app. Tests draw the sheet directly; only close() runs it.
struct ConfigSheetTest : testing::Test {
  ConfigSheetTest() {
    app.files.paths().InitBaseDirectory(folder.path());
    app.keys.Allocate(kActionCount);
    app.keys.BindDefaults();
    app.ApplyInputSettings();
  }
  // Draws twice, first with the hand that touches and then with one that only looks, so the result
  // shows the sheet after the touch has taken effect.
  Hand touch(const std::string& label, int32_t value = 0) {
    Hand hand;
    hand.touched = label;
    hand.value = value;
    sheet.Draw(hand);
    return look();
  }
  Hand press(int32_t key) {
    Hand hand;
    hand.key = key;
    sheet.Draw(hand);
    return look();
  }
  Hand look() {
    Hand eyes;
    sheet.Draw(eyes);
    return eyes;
  }
  // The answer has to be waiting before Run asks for it.
  void close(const std::string& answer) {
    platform->answer(answer);
    sheet.Run();
  }
  // Asks the app's real input whether a key triggers an action. Press and release both go in
  // before the one Update, so no key is left down for the next question.
  bool does(int32_t action, int32_t key) {
    platform->put({.kind = WindowEvent::kActivated});
    for (const auto kind : {WindowEvent::kKeyDown, WindowEvent::kKeyUp}) platform->put({.kind = kind, .code = key});
    for (const WindowEvent& event : platform->window().takeEvents()) app.input.Handle(event);
    app.input.Update();
    return app.keys.IsTriggered(action);
  }

  static constexpr int32_t kEscape = 1, kZ = 44, kV = 47, kF1 = 59, kF9 = 67;
  TemporaryFolder folder;
  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform({.home = folder.path() + "/home"});
  GameApp app{*platform};
  ConfigSheet sheet{app};
};

// Bindings change inside the sheet first, and OK carries them to the live input. A key belongs to
// one action at a time: Z moves to セーブ and leaves 決定 empty.
TEST_F(ConfigSheetTest, AKeyGoesToTheFieldThatWaitsAndLeavesTheOther) {
  platform->window().open({.title = "", .client = {640, 480}, .position = {}});
  EXPECT_EQ(look().fields["決定"], "Z");
  press(kV);
  EXPECT_EQ(look().fields["決定"], "Z") << "no field waits";
  touch("セーブ");
  EXPECT_EQ(press(kF1).fields["セーブ"], "F7") << "it has no name";
  // The refused F1 has not ended the waiting, so Z still goes to セーブ.
  Hand seen = press(kZ);
  EXPECT_EQ(seen.fields["セーブ"], "Z");
  EXPECT_EQ(seen.fields["決定"], "");
  EXPECT_EQ(press(kV).fields["ロード"], "V") << "the next field waits";
  EXPECT_EQ(app.settings.config.keys[0], kZ) << "not before OK";

  EXPECT_TRUE(does(kActionDecide, kZ));
  close("ok");
  EXPECT_FALSE(does(kActionDecide, kZ));
  EXPECT_TRUE(does(kActionSave, kZ));
  EXPECT_TRUE(does(kActionLoad, kV));
}

// The touches turn the hints from 1 to 0 and set the history to 20 in the sheet only; after cancel
// the settings still hold 1 and 150. The chosen page is kept even so.
TEST_F(ConfigSheetTest, CancelKeepsEverythingButThePage) {
  touch("その他", 2);
  touch("ポップアップヒントを表示する");
  touch("テキスト履歴 保存ページ数", 20);
  EXPECT_EQ(look().locked, (std::vector<std::string>{"ムービーを再生する", "音量", "表示までの時間"}));
  close("cancel");
  EXPECT_EQ(app.settings.config.popUpHints, 1);
  EXPECT_EQ(app.settings.config.historyPages, 150);
  EXPECT_EQ(app.settings.config.settingsPage, 2);
}

// Restoring the second page puts rightButton and wheelUp back, but leaves the Shift choice of the
// first page at 0. The wheel button is set after that and keeps its 5.
TEST_F(ConfigSheetTest, DefaultsAreThoseOfThePage) {
  AppConfig& config = app.settings.config;
  touch("Shift");
  touch("マウス・ジョイスティック", 1);
  touch("＜右ボタン＞", 3);
  touch("テキスト巻き戻し");
  EXPECT_EQ(look().locked.front(), "ジョイスティックを使用する") << "there is none";
  touch("デフォルト設定に戻す");
  touch("＜ホイールボタン＞", 5);
  close("ok");
  EXPECT_EQ(config.skipWithControl, 0);
  EXPECT_EQ(config.rightButton, 1);
  EXPECT_EQ(config.wheelUp, 0);
  EXPECT_EQ(config.wheelButton, 5);
}

// Changes all values of a page and restores them, once with 0 and once with 1, since a slider or
// choice whose default is 0 is not changed by 0. The whole AppConfig is compared as bytes, so a
// setting added later is covered too.
TEST_F(ConfigSheetTest, DefaultsReachEverythingOnThePage) {
  constexpr const char* kPages[] = {"キーボード", "マウス・ジョイスティック", "その他", "ウィンドウ"};
  // More than a question: it presses OK, which moves the sheet's values into the settings. The
  // page stays chosen, so the defaults to compare with are given the same page.
  const auto isDefault = [&](uint8_t page) {
    close("ok");
    const AppConfig defaults{.settingsPage = page};
    return std::memcmp(&app.settings.config, &defaults, sizeof defaults) == 0;
  };
  for (uint8_t page = 0; page < std::size(kPages); ++page) {
    touch(kPages[page], page);
    for (const int32_t value : {0, 1}) {
      Hand hand;
      hand.touchesValues = true;
      hand.value = value;
      sheet.Draw(hand);
      EXPECT_FALSE(isDefault(page));
      touch("デフォルト設定に戻す");
      EXPECT_TRUE(isDefault(page)) << kPages[page] << ": ConfigSheet::restoreDefaults leaves something as it was";
    }
  }
}

// The sheet is opened twice and the answers are used up in order: cancel after 100 leaves no file,
// OK after 300 writes it. The script only yields, to keep the game running until 600.
TEST(ConfigSheetInTheGame, IsOpenedByTheMenuAndSavedByOk) {
  Program program;
  program.game.scripts["MAIN"] = "while 1 { yield }";
  const char* const kSaved = "game/SAVEDATA/APP_CFG.DAT";
  program.at(100, [&] { program.app->window.PostWindowCommand(WindowCommand::kSettings, false); });
  program.at(200, [&] { EXPECT_FALSE(program.has(kSaved)); });
  program.at(300, [&] { program.app->window.PostWindowCommand(WindowCommand::kSettings, false); });
  program.at(500, [&] { EXPECT_TRUE(program.has(kSaved)); });
  program.endAt(600);
  program.answers = {"cancel", "ok"};
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(program.events, "settings [cancel]\nsettings [ok]\n");
}

// A player who sets something else leaves alone what the game has done to the hints at the pointer.
TEST(ConfigSheetInTheGame, LeavesTheHintsAsTheGameWantsThem) {
  // The script switches the hints on in one round and off in the other. The pointer moves only
  // after the sheet is answered, to (100, 100) on a button that covers 0 to 400 both ways. By 2000
  // the picture must differ from the first one only when hints are on.
  for (const bool on : {true, false}) {
    Program program;
    program.game.scripts["MAIN"] = R"(
      local screen = CreateOverlayCanvas(1280, 720, 32, 1)
      SetControlCanvas(screen)
      SetScreenImage(screen)
      SetStageBackgroundColor(screen, 0x305070, 1)
      local button = CreatePushButton(0, 0, 400, 400, 0x00FFFFFF, 0x00FFFFFF, 0x00FFFFFF, 0)
      SetControlName(button, "Help")
      AddControl(button, -1)
      SetControlTracking()" + std::to_string(on) +
                                   R"(, 100, 0)
      while 1 {
        yield
        ProcessControlInput()
      }
    )";
    std::vector<uint32_t> picture;
    const auto look = [&] { picture = program.platform->window().shownPicture(); };
    program.at(100, look);
    program.at(200, [&] { program.app->window.PostWindowCommand(WindowCommand::kSettings, false); });
    program.at(400, [&] { program.platform->put({.kind = WindowEvent::kPointer, .position = {100, 100}}); });
    program.at(2000, [&] { EXPECT_EQ(picture != program.platform->window().shownPicture(), on); });
    program.endAt(2100);
    program.answers = {"ok"};
    EXPECT_EQ(program.play(), 0);
  }
}

}  // namespace
}  // namespace vn
