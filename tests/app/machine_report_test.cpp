// What the program writes about the machine, on one whose facts never change.
#include <gtest/gtest.h>

#include <regex>

#include "app/game_app.h"
#include "app/machine_text.h"
#include "app/start_log.h"
#include "app/system_report.h"
#include "app/version_dialog.h"
#include "platform/encoding.h"
#include "platform/offline/offline.h"
#include "platform/temporary_folder.h"

namespace vn {
namespace {

// Presses one button, or changes one box, and remembers what there is.
class PressingSheet : public Sheet {
 public:
  static constexpr char kReturn[] = "Return";  // the key, which no other control has taken
  explicit PressingSheet(std::string wanted) : wanted_(std::move(wanted)) {}
  bool press(const std::string& text) {
    all += toUtf8(text) + "\n";
    return toUtf8(text) == wanted_;
  }
  bool tabs(const std::vector<std::string>&, int32_t&) override { return false; }
  void text(const std::string& text) override { press(text); }
  bool button(const std::string& text, bool) override { return press(text); }
  bool check(const std::string& text, bool& value, bool) override {
    const bool pressed = press(text);
    value = value != pressed;
    return pressed;
  }
  bool radio(const std::string&, int32_t&, int32_t, bool) override { return false; }
  bool slider(const std::string&, int32_t&, const Range&, bool) override { return false; }
  bool choice(const std::string&, int32_t&, const std::vector<std::string>&) override { return false; }
  bool field(const std::string&, bool, bool) override { return false; }
  int32_t buttons(const std::vector<std::string>&, int32_t standard) override {
    return wanted_ == kReturn ? standard : -1;
  }
  void column(int32_t) override {}
  void textArea(const std::string&, int32_t) override {}
  void sameRow() override {}
  void line() override {}
  void beginPage(int32_t, int32_t) override {}
  void endPage() override {}
  std::optional<int32_t> pressedKey() override { return std::nullopt; }
  void close(int32_t) override { closed = true; }

  std::string all;
  bool closed = false;

 private:
  const std::string wanted_;
};

struct MachineReport : testing::Test {
  MachineReport() {
    app.files.paths().InitBaseDirectory(folder.path());
    app.store.texts = {.major = 1,
                       .minor = 2,
                       .revision = 10,
                       .name = sjis("山の話"),
                       .title = sjis("山の話 完全版"),
                       .copyright = "(c) 2021",
                       .webAddress = "https://example.invalid/",
                       .saveFolderName = {}};
    app.monitors.Refresh(platform->window().monitors());
    IdentifyCpu(platform->system(), app.processor);
    platform->onHappening([this](const OfflinePlatform::Happening& what) {
      if (what.kind == OfflinePlatform::Happening::kDialog) said += toUtf8(what.text) + "\n";
      if (what.kind == OfflinePlatform::Happening::kLog) said += toUtf8(what.text) + "\n";
    });
  }
  std::string press(const std::string& button) {
    said.clear();
    PressingSheet sheet(button);
    VersionDialog(app).Draw(sheet);
    closed = sheet.closed;
    return sheet.all;
  }

  TemporaryFolder folder;
  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform({.home = folder.path() + "/home"});
  GameApp app{*platform};
  std::string said;  // dialogs and lines of the log
  bool closed = false;
};

TEST_F(MachineReport, TheStartLogSaysWhatIsThere) {
  app.settings.user.measureClock = 1;
  {
    StartLog log(app);
    ASSERT_TRUE(log.Begin());
    logWarning("early");
    platform->window().open({.title = "", .client = {640, 480}, .position = {}});
    log.WriteDevices();
    log.WriteScreen();
    app.window.SwitchScreenMode(true);
    log.WriteScreen();
    log.End();
    logError("late");
  }
  logError("never");
  std::string text = toUtf8(TemporaryFolder::textOf(folder.path() + "/SYS_LOG.TXT"));
  text = std::regex_replace(text, std::regex("\r\n"), "\n");
  text = std::regex_replace(text, std::regex("(Module   : )/.*/"), "$1");
  EXPECT_EQ(text, R"(< Initialize Start...  2021/01/01  00:00:00 >

「山の話 完全版」Version 1.02a
(c) 2021
https://example.invalid/

[ System ]
OS       : Rehearsal (1)
Language : Japanese
Memory   : 8192MB (Avail 4096MB)
Display  : 1920 x 1080  32bit 60Hz
DirectX  : Unknown
PageFile : 0MB (Avail 0MB)
Module   : test_app
Directory: )" + folder.path() +
                      R"(


[ CPU ]
Name    : Unknown
Vender  : 
          Type 0 / Family 0 / Model 0 / Stepping 0
CpuClock: 4.41GHz (1 CPU)
Cache   : 
Support : FPU ○ / TSC ○ / CMOV ○
          MMX ○ / SSE ○ / SSE2 ○ / SSE3 × / MMX+ × / 3DNow! × / 3DNow!+ × / HTT ×


[ Input Window Message ]
JoyStick: None


[ DirectSound ]
<Device 1>
Driver Name: Offline sound
Driver File: offline


[ Window Mode ]
< DirectDraw >
Driver Name   : offline
Driver File   : Unknown
Driver Version: Unknown
DirectDraw    : HAL
HAL StretchBlt: Yes
VideoMemory   : Unknown


[ FullScreen Mode ]
Display : Monitor
          1920 x 1080  32bit
< DirectDraw >
Driver Name   : offline
Driver File   : Unknown
Driver Version: Unknown
DirectDraw    : HAL
HAL StretchBlt: Yes
VideoMemory   : Unknown


[ Drive Info ]
 [/]     102,400 /     512,000 MB ()" +
                      folder.path() + R"(/home/system)


[ Application ]


[ Process ]

< Initialize Done...  2021/01/01  00:00:00 >
warning: early
error: late
)");
}

TEST_F(MachineReport, SizesAndClocksStandInColumns) {
  EXPECT_EQ(clockText(0.4f), "？？MHz");
  EXPECT_EQ(clockText(950.9f), "950MHz");
  EXPECT_EQ(clockText(3405), "3.40GHz");
  ProcessorInfo processor{};
  processor.traceCacheOps = 12;
  processor.level2Kb = 512;
  EXPECT_EQ(cacheText(processor), "L1 T-Cache 12KμOPs / L2 Cache 512KB");
}

TEST_F(MachineReport, TheVersionDialogCopiesAndSavesTheReport) {
  const std::string shown = press("");
  EXPECT_NE(shown.find("山の話\nVersion 1.02a\nhttps://example.invalid/"), std::string::npos);
  press("クリップボードにコピー");
  EXPECT_EQ(said, "クリップボードにシステム情報をコピーしました。\n");
  const std::string report = *platform->system().clipboardText();
  EXPECT_EQ(report, SystemReport(app, false));
  EXPECT_NE(toUtf8(report).find("\r\n------ デバイス ------\r\n"), std::string::npos);

  press("詳細な情報を取得する");
  EXPECT_EQ(app.settings.config.versionDetails, 1);
  platform->answer("ok");
  press("ファイルに保存");
  EXPECT_EQ(said, "ログを保存\nシステム情報をファイルに保存しました。\n");
  const std::string saved = TemporaryFolder::textOf(folder.path() + "/home/documents/「山の話」システム情報.txt");
  EXPECT_EQ(saved, SystemReport(app, true));
  EXPECT_NE(toUtf8(saved).find("\r\n----- ドライブ情報 -----\r\n"), std::string::npos);
  press(PressingSheet::kReturn);
  EXPECT_TRUE(closed);
}

TEST_F(MachineReport, TheWebPageIsShownWhenThePlayerAgrees) {
  const std::string question = "「CORVELLO」のWebページを表示します。\nよろしいですか？\n";
  const std::string page = app.store.texts.webAddress;
  press(page);
  EXPECT_EQ(said, question);
  platform->answer("yes");
  press(page);
  EXPECT_EQ(said, question + "web page: " + page + "\n");
  EXPECT_FALSE(closed);
  app.settings.config.confirmWebPages = 0;
  platform->window().open({.title = "", .client = {640, 480}, .position = {}});
  platform->window().setFullScreen(true, -1);
  press(page);
  EXPECT_EQ(said, "web page: " + page + "\n");
  EXPECT_TRUE(closed);
}

}  // namespace
}  // namespace vn
