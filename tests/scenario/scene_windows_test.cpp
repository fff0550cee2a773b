// What stands around a scene's text: windows that come and go, and the bar with its buttons.
#include <cstring>

#include "gamekit/layout.h"
#include "objects/windows/choice_menu.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

constexpr const char* kTwoPages = "あいうえお\n\nかきくけこ";

Point placeOf(BarButton button) { return {120 + 104 * static_cast<int32_t>(button) + 52, 698}; }

struct SceneWindowsTest : testing::Test {
  SceneWindowsTest() {
    game.settings.config.unreadAtOnce = 1;
    for (bool& enabled : game.window.enabled) enabled = true;
    game.drawWindows();
    game.scene("A", kTwoPages);
  }
  void press(uint32_t time, BarButton button) {
    game.at(time, [=, this] { game.move(placeOf(button)); });
    game.at(time + 64, [this] { game.click(); });
    game.at(time + 128, [this] { game.move({640, 300}); });
  }
  NvsScene& scene() { return *game.game->scene; }
  NvsTextWindow& message() { return scene().windows.message(); }

  SceneReader game;
};

TEST_F(SceneWindowsTest, ButtonsWorkAndClicksBesideThemTurnThePage) {
  press(500, BarButton::kAutoPlay);
  game.at(700, [&] {
    EXPECT_TRUE(scene().state.run.autoPlay);
    EXPECT_EQ(scene().bar.state(BarButton::kAutoPlay), ButtonLight::kOn);
  });
  press(800, BarButton::kAutoPlay);
  game.at(1000, [&] { EXPECT_EQ(scene().bar.state(BarButton::kAutoPlay), ButtonLight::kEnabled); });
  press(1100, BarButton::kPreviousChoice);  // disabled
  press(1300, BarButton::kSystemMenu);      // beside the last button: the next page
  game.at(2000, [&] { game.click(); });
  game.read("A");
  EXPECT_EQ(game.told(), "あいうえお 16\nかきくけこ 1408\n") << game.log;
}

TEST_F(SceneWindowsTest, WhatElseTheLayoutHasGoesWithTheScene) {
  std::string layout;
  for (int i = 0; i <= kBarButtons; ++i) layout += "button MS_BTN0.YMG 0 0 disabled\n";
  game.make("SYS/SYS_FRAM.GMP", std::string(asText(gamekit::makeLayout(layout, [](auto&) { return Size{416, 32}; }))));
  game.at(160, [&] { EXPECT_EQ(game.game->widgets.size(), kBarButtons + 1); });
  for (const uint32_t time : {500, 1000}) game.at(time, [&] { game.click(); });
  EXPECT_EQ(game.read("A"), 0);
  EXPECT_EQ(game.game->widgets.size(), 0u);
}

TEST_F(SceneWindowsTest, PicturesBehindTheTenthButtonAreNone) {
  std::string layout;
  for (int i = 0; i < kBarButtons + 2; ++i)
    layout += "button MS_BTN0.YMG 500 " + std::to_string(40 * i) + " disabled\n";
  game.make("SYS/SYS_FRAM.GMP", std::string(asText(gamekit::makeLayout(layout, [](auto&) { return Size{416, 32}; }))));
  for (const int i : {0, 1}) {
    game.at(500 * (i + 1), [=, this] { game.move({510, 40 * (kBarButtons + i) + 10}); });
    game.at(500 * (i + 1) + 64, [this] { game.click(); });
  }
  EXPECT_EQ(game.read("A"), 0);
  EXPECT_EQ(game.told(), "あいうえお 16\nかきくけこ 608\n") << game.log;
  EXPECT_NEAR(game.time(), 1080, 50);
}

TEST_F(SceneWindowsTest, ThePictureCanBeSeenAlone) {
  press(500, BarButton::kHideWindow);
  game.at(800, [&] { EXPECT_FALSE(message().IsVisible() || scene().bar.shown()); });
  game.at(1000, [&] { game.click(); });
  game.at(1100, [&] { EXPECT_TRUE(message().IsVisible() && scene().bar.shown()); });
  game.at(1200, [&] { game.tap(SceneReader::kHideKey); });
  game.at(1300, [&] { EXPECT_FALSE(message().IsVisible()); });
  game.at(1400, [&] { game.tap(SceneReader::kHideKey); });
  game.at(1500, [&] { game.click(); });
  game.at(2000, [&] { game.click(); });
  game.read("A");
  EXPECT_EQ(game.told(), "あいうえお 16\nかきくけこ 1536\n");
}

// Its second half neither closes what it has opened, nor turns the page that comes back.
TEST_F(SceneWindowsTest, ADoubleClickOpensOrClosesOneThing) {
  game.add("Config1", "while IsLeftClicked() == 0 {\n yield\n}");
  for (const BarButton button : {BarButton::kHideWindow, BarButton::kSettings}) {
    game.at(500, [=, this] { game.move(placeOf(button)); });
    game.at(900, [this] { game.move({640, 300}); });
    for (const uint32_t time : {564, 720, 1100, 1250, 1600, 2100}) game.at(time, [&] { game.click(); });
    std::string seen;
    for (const uint32_t time : {1000, 1400, 1700})
      game.at(time, [&] { seen += message().IsVisible() ? game.pages() : "-\n"; });
    game.read("A");
    EXPECT_EQ(seen, "-\nあいうえお\nあいうえお\nかきくけこ\n") << static_cast<int>(button);
  }
}

TEST_F(SceneWindowsTest, WhatTheSceneHasHiddenStaysHidden) {
  game.scene("A", "あい\n\n[FadeWindow 0, 1]\n? はい\n? いいえ");
  game.add("Config1", "yield");
  game.at(300, [&] { game.click(); });
  press(600, BarButton::kHideWindow);
  game.at(900, [&] { EXPECT_FALSE(scene().windows.choices().IsVisible()); });
  game.at(1000, [&] { game.click(); });
  press(1200, BarButton::kSettings);
  for (const uint32_t time : {1100, 1900}) {
    game.at(time, [&] { EXPECT_TRUE(!message().IsVisible() && scene().windows.choices().IsVisible()); });
  }
  game.at(2000, [&] { game.framesLeft = 0; });
  game.read("A");
}

// When the player wants it so.
TEST_F(SceneWindowsTest, TheBarAppearsUnderThePointer) {
  game.settings.config.hideFrameAtBottom = 1;
  game.at(300, [&] { EXPECT_FALSE(scene().bar.shown()); });
  game.at(400, [&] { game.move({100, 700}); });
  game.at(500, [&] { EXPECT_TRUE(scene().bar.shown()); });
  game.at(800, [&] { game.move({100, 500}); });
  game.at(900, [&] { EXPECT_FALSE(scene().bar.shown()); });
  for (const uint32_t time : {1200, 1300}) game.at(time, [&] { game.click(); });
  game.read("A");
}

// Neither who speaks next, nor choices, nor the history.
TEST_F(SceneWindowsTest, FontsOfATextEndWithIt) {
  game.settings.config.historyPages = 5;
  game.scene("A", "[SetFont 40, 0xFF0000, 0x00FF00]あい\n\n【山田】うえ\n\n? お");
  game.at(200, [&] {
    for (const GlyphFont* font : {&scene().fonts.message.text, &scene().fonts.panel.text}) {
      EXPECT_EQ(font->height(), 26);
      EXPECT_EQ(font->textColor, 0xFFFFFFu);
      EXPECT_EQ(font->edgeColor, 0u);
    }
    game.framesLeft = 0;
  });
  game.read("A");
}

// As writers have broken them, whatever letters the player likes.
TEST_F(SceneWindowsTest, FourLinesStayTogether) {
  std::string line;
  for (int i = 0; i < 28; ++i) line += "あ";
  game.scene("A", line + "い\n" + line + "い\nあ{傘|かさ}y\n" + line + "g");
  for (const char* face : {"ＭＳ ゴシック", "ＭＳ Ｐゴシック"}) {
    for (const int bold : {0, 1}) {
      game.framesLeft = 1000;
      FixedText<sizeof(AppConfig::fontFace)> name;
      name = sjis(face);
      std::memcpy(game.settings.config.fontFace, name.bytes, sizeof(name.bytes));
      game.settings.config.fontBold = static_cast<uint8_t>(bold);
      game.at(200, [&] {
        EXPECT_FALSE(message().goesOn()) << face << bold;
        EXPECT_EQ(message().characterCount(), 2 * 29 + 3 + 29) << face << bold;
        game.framesLeft = 0;
      });
      game.read("A");
    }
  }
}

TEST_F(SceneWindowsTest, PrintedTextsHaveLines) {
  game.scene("A", "[PrintText \"一\\n二\\r\\n\\n三\"]四\n\n一\n二\n[PrintText \"\"]\n三四");
  DibSurface printed;
  game.at(500, [&] {
    DibSurface& page = message().canvas();
    printed.CreateLike(&page, kPlainSurface);
    printed.Blt(&page, 0, 0);
    game.click();
  });
  game.at(1000, [&] {
    DibSurface& page = message().canvas();
    int32_t different = 0;
    for (int32_t y = 0; y < page.GetHeight(); ++y)
      for (int32_t x = 0; x < 300; ++x) different += page.GetPixel(x, y) != printed.GetPixel(x, y);
    EXPECT_EQ(different, 0);
    game.click();
  });
  game.read("A");
}

TEST_F(SceneWindowsTest, FontsHaveNamesInSeveralLanguages) {
  game.at(200, [&] {
    const GlyphFont& font = scene().fonts.message.text;
    for (const char* name : {"IPAGothic", "MS PGothic", "ＭＳ Ｐゴシック"}) {
      scene().fonts.SetFont({.faces = "No Such Face, " + sjis(name)}, false);
      EXPECT_EQ(toUtf8(font.faceName()), name);
    }
    scene().fonts.SetFont({.faces = "DejaVu Sans"}, false);  // has no Japanese
    EXPECT_EQ(toUtf8(font.faceName()), "ＭＳ Ｐゴシック");
    game.framesLeft = 0;
  });
  game.read("A");
}

TEST_F(SceneWindowsTest, ChoicesAreAsOpaqueAsTheirPicture) {
  game.settings.config.windowTint = 0;
  game.scene("A", "? あ\n? い");
  game.at(300, [&] {
    DibSurface* picture = scene().windows.choices().GetPicture(0);
    ASSERT_TRUE(picture);
    EXPECT_GT(picture->GetPixel(700, 32) >> 24, 0xC0u);
    game.framesLeft = 0;
  });
  game.read("A");
}

TEST_F(SceneWindowsTest, ManyChoicesLeaveTheSpeakersNameFree) {
  std::string text = "【山田】「どれにする？」\n";
  for (int i = 0; i < 8; ++i) text += "? あ\n";
  game.scene("A", text);
  game.at(300, [&] { game.click(); });
  game.at(600, [&] {
    ChoiceMenu& menu = scene().windows.choices();
    EXPECT_EQ(menu.items().size(), 8u);
    EXPECT_GE(menu.GetY(), 0);
    EXPECT_LE(menu.GetY() + menu.GetHeight(), message().namePlate->GetY());
    game.framesLeft = 0;
  });
  game.read("A");
}

TEST_F(SceneWindowsTest, WindowsFade) {
  game.scene("A", "あいう\n\n[FadeWindow 0, 320, 1][Wait 500][FadeWindow 1, 0, 1]えお");
  game.at(500, [&] { game.click(); });
  std::vector<int32_t> levels;
  game.every([&] {
    if (game.game->scene && message().IsVisible()) levels.push_back(message().GetOpacity());
  });
  game.at(900, [&] { EXPECT_FALSE(message().IsVisible()); });
  game.at(2000, [&] { game.click(); });
  game.read("A");
  const auto isBetween = [](int32_t level) { return level > 0 && level < 255; };
  EXPECT_NEAR(std::ranges::count_if(levels, isBetween), 19, 1);
  EXPECT_EQ(levels.back(), 255);
}

// Its old page was read. What the player hides and shows again stays as it was, and so does a loaded game.
TEST_F(SceneWindowsTest, AWindowFadesInWithoutWords) {
  game.scene("A", "【山田】あいう\n\n[FadeWindow 0, 160][FadeWindow 1, 320][Wait 800]\n? はい\n? いいえ");
  game.settings.config.saveAtChoices = 0;
  game.at(500, [&] { game.click(); });
  std::string seen;
  const auto look = [&] {
    seen += !message().IsVisible() ? '-' : message().pageText().empty() && message().speaker().empty() ? '+' : '!';
  };
  game.at(400, look).at(800, look).at(1300, look);
  game.at(2500, [&] { game.tap(SceneReader::kHideKey); }).at(2600, look);
  game.at(2700, [&] { game.tap(SceneReader::kHideKey); }).at(2800, look);
  game.at(2900, [&] { EXPECT_EQ(game.game->saves.SaveSlotFile(0, 1), 0), game.framesLeft = 0; });
  game.read("A");
  EXPECT_EQ(seen, "!++-+");

  game.framesLeft = 10000;
  game.add("MAIN", game.variables + "NvsStartFrame(0, 0, 0)\nLoadSlot(0, 1)\nNvsRunScript(-1, 0)");
  game.at(1000, [&] { look(), game.framesLeft = 0; });
  game.play();
  EXPECT_EQ(seen, "!++-++");
}

// What is there already stays as it is meanwhile.
TEST_F(SceneWindowsTest, TheBarFadesAlsoWithoutTheWindow) {
  game.scene("A", "あい\n\n[FadeWindow 0, 160][FadeWindow 0, 320, 1]");
  game.at(300, [&] { game.click(); });
  game.at(640, [&] { EXPECT_TRUE(!message().IsVisible() && scene().bar.shown()); });
  game.read("A");
  EXPECT_GT(game.time(), 780u);
}

TEST_F(SceneWindowsTest, GamesWithoutPicturesCanBeRead) {
  SceneReader plain;
  plain.scene("A", "あいう\n\nえお\n? はい\n? いいえ");
  for (const uint32_t time : {500, 600, 1000}) plain.at(time, [&] { plain.click(); });
  plain.at(1100, [&] { plain.move({300, 240}); });
  plain.at(1200, [&] { plain.click(); });
  plain.at(400, [&] {
    const NvsTextWindow& window = plain.game->scene->windows.message();
    EXPECT_TRUE(window.IsVisible());
    EXPECT_EQ(window.GetWidth(), 870);
  });
  EXPECT_EQ(plain.read("A"), 0);
  EXPECT_EQ(plain.pages(), "あいう\nえお\n");
  EXPECT_NE(plain.log.find("The bar has only 0 buttons"), std::string::npos);
}

// --- The game's own screens.

constexpr const char* kLinks =
    "shared mode[2] = 5, 5\nshared loaded = 0\nshared page = 0\nshared changed = 0\n"
    "SetNvsVariableLink(1, mode)\nSetNvsVariableLink(2, &loaded)\n"
    "SetNvsVariableLink(3, &page)\nSetNvsVariableLink(4, &changed)\n";

TEST_F(SceneWindowsTest, SettingsChangeThePageThatIsShown) {
  game.variables += kLinks;
  game.add("Config1",
           "SetAppConfig(2, 7, 100)\nchanged = mode[1]\nlocal i = 0\n"
           "while i < 30 {\n yield\n i += 1\n}");
  int32_t before = 0;
  const auto alpha = [&] { return static_cast<int32_t>(message().canvas().GetPixel(400, 100) >> 24); };
  game.at(400, [&] { before = alpha(); });
  press(500, BarButton::kSettings);
  game.at(900, [&] { EXPECT_FALSE(message().IsVisible()); });
  game.at(1500, [&] {
    EXPECT_TRUE(message().IsVisible());
    EXPECT_NEAR(alpha(), before * 100 / 255, 2);
    EXPECT_EQ(message().characterCount(), 5);
    game.click();
  });
  game.at(2000, [&] { game.click(); });
  game.read("A");
  EXPECT_EQ(game.pages(), "あいうえお\nかきくけこ\n");
}

TEST_F(SceneWindowsTest, SettingsReachTheScene) {
  game.add("Config1",
           "SetAppConfig(0, 12, 1)\nSetAppConfig(1, 5, 3)\nSetAppConfig(2, 4, 1)\n"
           "ApplyTextSettings(1, 0, -1, 0, 0, 1, 1)\nApplyTextSettings(0, 0, -1, 0, 0, 1, 1)");
  press(500, BarButton::kSettings);
  game.at(1000, [&] {
    EXPECT_EQ(scene().backlog.capacity(), 4);
    EXPECT_TRUE(scene().fonts.message.text.bold());
    EXPECT_EQ(scene().bar.state(BarButton::kSkip), ButtonLight::kDisabled);  // nothing here was read before
  });
  for (const uint32_t time : {1500, 2000}) game.at(time, [&] { game.click(); });
  EXPECT_EQ(game.read("A"), 0);
}

TEST_F(SceneWindowsTest, ALoadedGameEndsTheScene) {
  game.variables += kLinks;
  game.add("SaveLoad", "if mode[0] == 0 {\n loaded = 2\n}");
  press(400, BarButton::kSave);
  game.at(800, [&] { game.click(); });
  press(900, BarButton::kLoad);
  EXPECT_EQ(game.read("A"), 2);
  EXPECT_EQ(game.pages(), "あいうえお\nかきくけこ\n");
}

// Closing the program ends the scene wherever it waits: in a fade, in a script, while the window is hidden.
TEST_F(SceneWindowsTest, EverythingUnwinds) {
  game.add("Config1", "while 1 {\n yield\n}");
  for (const BarButton button : {BarButton::kSettings, BarButton::kHideWindow}) {
    for (const uint32_t time : {624, 900}) {
      game.framesLeft = 10000;
      press(500, button);
      game.at(time, [&] { game.framesLeft = 1; });
      EXPECT_EQ(game.read("A"), -1);
      EXPECT_LT(game.time(), time + 64);
    }
  }
}

TEST_F(SceneWindowsTest, MissingScreensChangeNothing) {
  press(500, BarButton::kLoad);
  press(700, BarButton::kSettings);
  for (const uint32_t time : {1500, 2000}) game.at(time, [&] { game.click(); });
  EXPECT_EQ(game.read("A"), 0);
  EXPECT_EQ(game.told(), "あいうえお 16\nかきくけこ 1536\n");
  EXPECT_NE(game.log.find("SaveLoad"), std::string::npos);
}

}  // namespace
}  // namespace vn
