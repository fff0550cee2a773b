// How a scene is read: clicks, keys, wheel, skipping, auto play, voices, choices, and the end in the middle of a wait.
#include <cmath>
#include <numbers>

#include "display/pictures.h"
#include "gamekit/ogg.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/stage_canvas.h"
#include "objects/widgets/cell_animation.h"
#include "objects/windows/choice_menu.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

constexpr int32_t kDown = 208, kInsert = 210, kEscape = 1, kMenuKey = 50;
constexpr const char* kThreePages = "あいうえおかきくけこ\n\nさしすせそ\n\nたちつてと";

TEST(SceneRun, ClicksFirstFinishAPageAndThenTurnIt) {
  SceneReader game;  // 30 ms a character
  game.scene("A", kThreePages);
  game.at(96, [&] { game.click(); });   // in the middle of the text
  game.at(992, [&] { game.click(); });  // when it is there
  game.at(2000, [&] { game.wheel(-1); });
  game.at(3008, [&] { game.tap(SceneReader::kDecideKey); });
  EXPECT_EQ(game.read("A"), 0);
  EXPECT_EQ(game.told(), "あいうえおかきくけこ 16\nさしすせそ 1024\nたちつてと 2032\n");
  EXPECT_LT(game.time(), 3100u);
}

// Also the click that comes together with the last letter.
TEST(SceneRun, NoClickTurnsAPageThatStillComes) {
  for (uint32_t time = 200; time < 500; time += 16) {
    SceneReader game;
    game.scene("A", kThreePages);
    bool comes = false;
    game.at(time, [&] {
      comes = game.game->scene->windows.message().revealing();
      game.click();
    });
    game.at(time + 100, [&] { game.stop.Quit(); });
    game.read("A");
    EXPECT_EQ(std::ranges::count(game.pages(), '\n'), comes ? 1 : 2) << time;
  }
}

TEST(SceneRun, AMarkTellsThatThePageWaits) {
  SceneReader game;
  game.drawWindows();
  game.scene("A", "あいうえおかきくけこ\n? はい\n? いいえ");
  std::string marks;
  const auto look = [&] { marks += game.frameTasks.FindActive(CellAnimation::kTag) ? '+' : '-'; };
  game.at(160, look);  // it is still being written
  game.at(480, look).at(496, [&] { game.click(); });
  game.at(800, look).at(816, [&] { game.framesLeft = 0; });
  game.read("A");
  EXPECT_EQ(marks, "-+-");
}

TEST(SceneRun, TheSkipKeyTurnsAPageAFrame) {
  SceneReader game;
  std::string source;
  for (int i = 0; i < 100; ++i)
    source += "長い長い文章\n\n[SetBgColor 255, 1][Cross 900][WaitTransition 1][WaitBgm 1][Wait 5000]";
  game.scene("A", source);
  game.hold(SceneReader::kControl);
  EXPECT_EQ(game.read("A"), 0);
  EXPECT_LE(game.time(), 102u * 16);
}

// When the player wants that.
TEST(SceneRun, TheSkipKeyStopsAtUnreadText) {
  SceneReader game;
  game.settings.config.skipReadTextOnly = 1;
  game.scene("A", kThreePages);
  game.variables += "NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"A\")\n";
  game.hold(SceneReader::kControl);
  for (int i = 1; i <= 3; ++i) game.at(1008 * i, [&] { game.click(); });
  game.read("A");
  EXPECT_EQ(game.told(),
            "あいうえおかきくけこ 16\nさしすせそ 1040\nたちつてと 2048\n"
            "あいうえおかきくけこ 3056\nさしすせそ 3072\nたちつてと 3088\n");
}

TEST(SceneRun, SkipsToTheNextChoice) {
  SceneReader game;
  game.scene("A", std::string(kThreePages) + "\n\n? はい\n? いいえ\n\nさいご");
  game.at(480, [&] { game.tap(SceneReader::kSkipKey); });
  game.at(1600, [&] { game.tap(kDown); });
  game.at(1632, [&] { game.tap(SceneReader::kDecideKey); });
  game.at(4000, [&] { game.click(); });
  game.read("A");
  EXPECT_EQ(game.told(), "あいうえおかきくけこ 16\nさしすせそ 512\nたちつてと 528\nさいご 2080\n") << game.log;

  // A click stops it.
  game.scene("A", std::string(kThreePages) + "\n\n[Wait 500]\nさいご");
  game.at(480, [&] { game.tap(SceneReader::kSkipKey); }).at(496, [&] { game.click(); });
  game.every([&] {
    if (game.time() > 3000) game.click();
  });
  game.read("A");
  EXPECT_NE(game.pages().find("たちつてと"), std::string::npos);
  EXPECT_GT(game.time(), 3000u);
}

// However long the pages have turned by themselves; and buttons that have come meanwhile answer.
TEST(SceneRun, ClicksCountWhilePagesTurnByThemselves) {
  std::string pages;
  for (int i = 0; i < 300; ++i) pages += std::to_string(i) + "\n\n" + (i ? "" : "[script call \"BUTTON\"]\n");
  for (const bool onButton : {false, true}) {
    SceneReader game;
    game.settings.config.unreadAtOnce = 1;
    game.add("BUTTON", R"(
      SetControlCanvas(GetScreenImage())
      local button = CreatePushButton(0, 0, 90, 40, 0, -1, -1, 0)
      SetControlId(button, 70)
      AddControl(button, 0))");
    game.scene("A", pages);
    game.at(300, [&] { game.click(); });
    game.at(700, [&] { game.tap(SceneReader::kSkipKey); });
    if (onButton) game.at(1500, [&] { game.move({20, 20}); });
    game.at(2000, [&] { game.click(); });
    game.at(2016, [&] {
      const UiObject* button = game.game->controls.findChild([](const UiObject& each) { return each.GetId() == 70; });
      EXPECT_TRUE(game.game->controls.IsMeantFor(*button));
      EXPECT_EQ(game.game->scene->state.run.skipToChoice, onButton);
      game.stop.Quit();
    });
    game.read("A");
  }
}

// It is the second half of the one that has begun the scene.
TEST(SceneRun, ADoubleClickOnTheTitleTurnsNoPage) {
  SceneReader game;
  game.settings.config.unreadAtOnce = 1;
  game.scene("A", kThreePages).add("MAIN", game.variables + R"(
    local screen = CreateOverlayCanvas(1280, 720, 32, 2)
    SetScreenImage(screen)
    SetControlCanvas(screen)
    local begin = CreatePushButton(600, 280, 90, 40, 0, -1, -1, 0)
    SetControlId(begin, 70)
    AddControl(begin, -1)
    while GetControlEvent() != 70 {
      yield
      ProcessControlInput()
    }
    RemoveAllControls()
    NvsStartFrame(0, 0, 0)
    NvsRunScript(0, "A"))");
  for (const uint32_t time : {1000, 1150, 1300}) game.at(time, [&] { game.click(); });
  game.at(1450, [&] { game.stop.Quit(); });
  game.play();
  EXPECT_EQ(game.pages(), "あいうえおかきくけこ\nさしすせそ\n") << "but who clicks on and on turns pages" << game.log;
}

TEST(SceneRun, SkipsWhatWasReadBefore) {
  SceneReader game;
  game.settings.config.skipRead = 1;
  game.scene("A", kThreePages).scene("B", "あたらしい");
  game.variables += "NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"A\")\nNvsRunScript(0, \"A\")\n";
  for (int i = 1; i <= 4; ++i) game.at(1008 * i, [&] { game.click(); });
  game.read("B");
  EXPECT_EQ(game.told(),
            "あいうえおかきくけこ 16\nさしすせそ 1040\nたちつてと 2048\n"
            "あいうえおかきくけこ 3056\nさしすせそ 3072\nたちつてと 3088\nあたらしい 3104\n");
}

// Whoever skips what he knows sees all that is new, however calls and pages meet.
TEST(SceneRun, PagesThatCallHaveTheirOwnMark) {
  for (const bool between : {false, true}) {  // two lines, or within one
    SceneReader game;
    game.settings.config.skipRead = 1;
    game.scene("A", between ? "一\n[Call \"\", \"B\"]\n二\n\n三" : "一[Call \"\", \"B\"]二\n\n三");
    game.scene("B", "甲\n\n[Return]").scene("C", "終");
    game.variables +=
        "NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"B\")\nNvsRunScript(0, \"A\")\nNvsRunScript(0, \"A\")\n";
    for (int i = 1; i <= 5; ++i) game.at(1008 * i, [&] { game.click(); });
    game.read("C");
    EXPECT_EQ(game.told(), "甲 16\n一甲 1040\n二 2048\n三 3056\n一甲 4064\n二 4080\n三 4096\n終 4112\n") << between;
  }
}

// A page that calls and jumps put together is read when all of its parts are.
TEST(SceneRun, PagesOfSeveralMessagesAreAsNewAsTheNewestOne) {
  SceneReader game;
  game.settings.config.skipRead = 1;
  game.scene("A", "一[Call \"\", \"B\"]二[Jump \"\", \"C\"]").scene("B", "甲[Return]").scene("C", "三");
  game.scene("D", "四[Jump \"\", \"C\"]").scene("E", "終");
  game.variables += "NvsStartFrame(0, 0, 0)\n";
  for (const char* name : {"A", "A", "D", "D"}) game.variables += "NvsRunScript(0, \"" + std::string(name) + "\")\n";
  for (int i = 1; i <= 3; ++i) game.at(1008 * i, [&] { game.click(); });
  game.read("E");
  EXPECT_EQ(game.told(), "一甲二三 16\n四三 1056\n終 2064\n");
}

TEST(SceneRun, AutoPlayGivesTimeToRead) {
  SceneReader game;
  game.settings.config.autoPlaySpeed = 50;
  game.settings.config.autoPlayWait = 400;
  game.scene("A", kThreePages);
  game.tap(SceneReader::kAutoPlayKey);
  EXPECT_EQ(game.read("A"), 0);
  // 30 and 50 ms for each of 10 characters, and 400 ms.
  EXPECT_EQ(game.told(), "あいうえおかきくけこ 16\nさしすせそ 1248\nたちつてと 2080\n");
}

// However slow the machine is.
TEST(SceneRun, AutoPlayTurnsPagesOfFewFrames) {
  SceneReader game;
  game.settings.config.autoPlayWait = 400;
  game.scene("A", kThreePages);
  game.tap(SceneReader::kAutoPlayKey);
  game.every([&] {
    sleepFor(300);
    if (game.time() > 20000) game.stop.Quit();
  });
  EXPECT_EQ(game.read("A"), 0) << game.told();
}

// --- Pages with more lines than the window has room for are read in turns, and are one page all the same.

class LongPages : public SceneReader {
 public:
  LongPages() {
    for (bool& enabled : window.enabled) enabled = true;
    settings.config.unreadAtOnce = 1;
    settings.config.historyPages = 9;
    settings.config.autoPlaySpeed = 100;
    settings.config.autoPlayWait = 200;
    scene("A", "一行目\n二行目\n三行目\n四行目\n五行目\n六行目\n七行目\n八行目\n九行目\n\n次のページ");
  }
  // What begins the window's text each time, with the time.
  std::string turns() {
    std::string seen;
    size_t before = 1;
    every([&] {
      if (!game->scene || !game->scene->windows.created()) return;
      const NvsTextWindow& message = game->scene->windows.message();
      const size_t from = message.pageText().size() < 20 ? 99 : message.shownFrom();
      if (message.pageText().empty() || from == std::exchange(before, from)) return;
      seen += std::to_string(from) + " " + std::to_string(time()) + (game->scene->files.flags.TestFlag(0) ? "+ " : " ");
    });
    read("A");
    every({});
    return seen;
  }
};

TEST(SceneRun, LongPagesAreReadInTurns) {
  LongPages game;  // 6 bytes a line, 4 lines a turn
  int32_t entries = 0;
  for (int i = 1; i <= 4; ++i) game.at(496 * i, [&] { game.click(); });
  game.at(1200, [&] { entries = game.game->scene->backlog.size(); });
  game.at(600, [&] {  // the history does not tell what comes
    const std::string seen(game.game->scene->windows.message().textSoFar());
    EXPECT_TRUE(seen.find(sjis("八")) != seen.npos && seen.find(sjis("九")) == seen.npos);
  });
  EXPECT_EQ(game.turns(), "0 0 24 512 48 1008 99 1504+ ");
  EXPECT_EQ(entries, 1);
  EXPECT_EQ(game.pages(), "一行目二行目三行目四行目五行目六行目七行目八行目九行目\n次のページ\n");

  game.hold(SceneReader::kControl);
  EXPECT_EQ(game.turns(), "0 0+ 24 16+ 48 32+ 99 48+ ");
  game.let(SceneReader::kControl);

  game.tap(SceneReader::kAutoPlayKey);  // a tenth of a second a character, and 200 ms
  EXPECT_EQ(game.turns(), "0 0+ 24 1440+ 48 2864+ 99 3392+ ");

  // The player stops skipping in the middle.
  game.at(96, [&] { game.tap(SceneReader::kSkipKey); }).at(112, [&] { game.click(); });
  game.at(496, [&] { game.click(); }).at(1008, [&] { game.click(); });
  game.at(1504, [&] { game.framesLeft = 0; });
  EXPECT_EQ(game.turns(), "0 0+ 24 112+ 48 512+ 99 1024+ ");
}

TEST(SceneRun, LongPagesComeBackWhereTheyWereSaved) {
  LongPages game;
  game.at(496, [&] { game.click(); });
  game.at(800, [&] { EXPECT_EQ(game.game->saves.SaveSlotFile(0, 1), 0), game.framesLeft = 0; });
  game.read("A");
  game.framesLeft = 10000;
  game.settings.config.fontBold = 1;
  game.add("MAIN", game.variables + "NvsStartFrame(0, 0, 0)\nLoadSlot(0, 1)\nNvsRunScript(-1, 0)");
  size_t from = 0, rest = 0;
  game.at(1600, [&] { from = game.game->scene->windows.message().shownFrom(), game.click(); });
  game.at(1800, [&] { rest = game.game->scene->windows.message().shownFrom(), game.click(); });
  game.at(2000, [&] { game.click(); });
  game.play();
  EXPECT_EQ(from, 24u);
  EXPECT_EQ(rest, 48u);
  EXPECT_TRUE(game.pages().ends_with("次のページ\n")) << game.pages();
}

// --- Voices.

class Voices : public SceneReader {
 public:
  Voices() {
    std::vector<int16_t> samples(22050);
    for (size_t i = 0; i < samples.size(); ++i)
      samples[i] = static_cast<int16_t>(8000 * std::sin(static_cast<double>(i) * 440 * 2 * std::numbers::pi / 22050));
    make("VOICE/YMD_1.OGG", std::string(asText(gamekit::makeOgg(samples, {22050, 1, 16}))));  // one second
    scene("A", "【山田|YMD_1】\nはい\n\n。");
    variables += "SetSoundChannelCount(12)\n";
  }
  bool speaks() const { return game->channels.IsChannelPlaying(SceneSounds::kVoiceChannel); }
};

TEST(SceneRun, AVoiceBelongsToItsPage) {
  Voices game;
  bool before = false, after = true;
  game.at(496, [&] { before = game.speaks(), game.click(); });
  game.at(560, [&] { after = game.speaks(), game.click(); });
  game.read("A");
  EXPECT_TRUE(before);
  EXPECT_FALSE(after);

  game.settings.config.pageEndsVoice = 0;
  game.at(496, [&] { game.click(); }).at(560, [&] { after = game.speaks(), game.click(); });
  game.read("A");
  EXPECT_TRUE(after);
}

TEST(SceneRun, AVoiceGoesOnWithItsPage) {
  Voices game;
  game.settings.config.unreadAtOnce = 1;
  game.scene("A", "【山田|YMD_1】\n一\n二\n三\n四\n五\n\n。");
  bool speaks = false;
  game.at(304, [&] { game.click(); }).at(400, [&] { speaks = game.speaks(); }).at(496, [&] { game.click(); });
  game.at(592, [&] { EXPECT_FALSE(game.speaks()), game.click(); });
  game.read("A");
  EXPECT_TRUE(speaks);
}

TEST(SceneRun, WhoSkipsSeesAndHearsTheSame) {
  const char* const scenes[] = {
      "[PlayBgm 3, 0, 1][WaitBgm]",  // it never ends
      "[PlayBgm 3, 0, 1][WaitBgmAndStop 1]",
      "[PlayBgm 3, 0, 0][WaitBgmAndStop 1]",                     // it ends
      "[FadeThroughColor \"GONE.YMG\", 400, 0x204060]",          // there is none
      "[SetBgColor 0x808080, 0][CrossToImage \"GONE.YMG\", 9]",  // nor here
  };
  for (const char* const scene : scenes) {
    std::string seen[2];
    for (const bool skips : {false, true}) {
      Voices game;
      game.make("BGM/BGM03.OGG", game.textOf("VOICE/YMD_1.OGG"));
      game.scene("A", std::string(scene) + "\nあ");
      if (skips) game.hold(SceneReader::kControl);
      game.every([&] {
        if (!game.game->scene || !game.game->scene->state.run.waiting) return;
        StageCanvas* screen = game.game->scene->page(0);
        screen->GetStage()->Compose();
        seen[skips] = std::to_string(screen->GetSurface()->GetPixel(640, 100) & 0xFFFFFF) +
                      (game.game->channels.IsBgmPlaying() ? " music" : "");
        game.click();
      });
      EXPECT_EQ(game.read("A"), 0) << scene;
    }
    EXPECT_EQ(seen[0], seen[1]) << scene;
    EXPECT_FALSE(seen[0].empty()) << scene;
  }
}

TEST(SceneRun, GamesLearnWhyTheyStaySilent) {
  Voices game;
  game.variables += "SetSoundChannelCount(4)\n";
  game.every([&] { game.click(); });
  game.read("A");
  EXPECT_NE(game.log.find("There is no sound channel 6 for VOICE\\YMD_1.OGG"), std::string::npos) << game.log;
}

TEST(SceneRun, AutoPlayWaitsForTheVoice) {
  Voices game;
  game.settings.config.autoPlayWait = 100;
  game.tap(SceneReader::kAutoPlayKey);
  game.read("A");
  EXPECT_EQ(game.told().substr(0, 9), "はい 16");
  const int turned = std::stoi(game.told().substr(game.told().rfind(' ')));
  EXPECT_NEAR(turned, 1032, 32);

  // Or longer, with the picture alone meanwhile.
  game.settings.config.waitForVoice = 1;
  bool seen = true;
  game.scene("B", "。\n\n【山田|YMD_1】\nはい\n\n。");
  game.at(800, [&] { seen = game.game->scene->windows.message().IsVisible(); });
  game.tap(SceneReader::kAutoPlayKey);
  game.read("B");
  EXPECT_FALSE(seen);
  EXPECT_NEAR(std::stoi(game.told().substr(game.told().rfind(' '))), 160 + 1132, 48);
}

// What he has listened to before a choice says nothing of the page behind it.
TEST(SceneRun, AutoPlayShowsAllOfAPageBehindAChoice) {
  Voices game;
  game.settings.config.autoPlayWait = 100;
  game.settings.config.waitForVoice = 1;
  std::string lines;
  for (int i = 0; i < 40; ++i) lines += "とても長い文章なので、";
  game.scene("A", "。\n\n【山田|YMD_1】\nはい\n? 一 -> one\n? 二 -> one\n\n*one\n" + lines);
  size_t last = 0;
  game.every([&] {
    if (game.game->scene && game.game->scene->windows.created())
      last = std::max(last, game.game->scene->windows.message().shownFrom());
  });
  game.tap(SceneReader::kAutoPlayKey);
  bool asked = false;
  game.at(3000, [&] { asked = game.game->scene->windows.message().IsVisible(), game.tap(SceneReader::kDecideKey); });
  game.read("A");
  EXPECT_GT(last, 0u) << game.told() << game.log;
  EXPECT_TRUE(asked) << "the question is read";
}

// Who has the text back reads it, and all of it.
TEST(SceneRun, AutoPlayShowsAllOfAPageThatComesBackDuringItsVoice) {
  constexpr int32_t kHistoryKey = 35, kEscape = 1;
  for (const bool looks : {false, true}) {
    Voices game;
    game.settings.config.autoPlayWait = 100;
    game.settings.config.waitForVoice = 1;
    game.keys.Bind(kActionTextHistory, 0, kHistoryKey);
    game.keys.Bind(kActionCancel, 0, kEscape);
    game.scene("A", "。\n\n【山田|YMD_1】\n一\n二\n三\n四\n五\n六\n\n。");
    size_t last = 0;
    game.every([&] {
      if (game.game->scene && game.game->scene->windows.created())
        last = std::max(last, game.game->scene->windows.message().shownFrom());
    });
    game.tap(SceneReader::kAutoPlayKey);
    if (looks) game.at(400, [&] { game.tap(kHistoryKey); }).at(700, [&] { game.tap(kEscape); });
    game.read("A");
    EXPECT_EQ(last > 0, looks) << game.told() << game.log;
  }
}

// From where his speaker stands, whose pictures may begin otherwise than his voices.
TEST(SceneRun, VoicesComeFromTheirSpeakers) {
  struct Case {
    const char* picture;
    bool left;
  };
  for (const Case& each : {Case{"YMD01", true}, Case{"YMX01", true}, Case{"CUP01", false}, Case{"AAA01", false}}) {
    SCOPED_TRACE(each.picture);
    Voices game;
    game.settings.config.voiceFromSpeaker = 1;
    std::string speakers;
    for (const char* name : {"AAA", "BBB", "CCC", "DDD", "EEE", "FFF"})
      speakers += "speaker \"" + std::string(name) + "\", \"\", \"" + name + "\"\n";
    game.variables = speakers + "speaker \"山田\", \"\", \"YMD\", \"YMX\"\n" + game.variables;
    DibSurface person;
    person.Create(100, 100, 32, kPlainSurface);
    ASSERT_EQ(person.SaveImage(game.images, std::string(each.picture) + ".BMP", 0), 0);
    game.scene("A", "[SetSprite 0, \"" + std::string(each.picture) + ".BMP\", 1]\n【山田|YMD_1】\nはい");
    int32_t pan = 0;
    game.at(400, [&] { pan = game.game->channels.GetChannel(SceneSounds::kVoiceChannel)->pan, game.framesLeft = 0; });
    game.read("A");
    EXPECT_EQ(pan < 0, each.left) << pan << game.log;
  }
}

// --- Choices.

TEST(SceneRun, TellsScriptsWhatWasChosen) {
  SceneReader game;
  game.scene("A",
             "どれ？\n? 一 -> one\n? 二 -> two\n? 三\n[PrintNumber answer]\n\n[Return]\n*one\n1\n\n[Return]\n*two\n2");
  game.add("FUNC_LIB", "function nothing() { return 0 }");
  for (const int chosen : {0, 1, 2}) {
    game.at(496, [&] { game.click(); });  // the question
    game.at(1008, [&] {
      Point place;
      game.game->scene->windows.choices().GetItemPointerPos(chosen, place);
      game.move(place);
    });
    game.at(1040, [&] { game.click(); });
    game.at(2000, [&] { game.click(); });
    game.read("A");
    EXPECT_EQ(game.pages(), "どれ？\n" + std::to_string(chosen == 2 ? 2 : chosen + 1) + "\n") << game.log;
  }
}

// Whichever way leads there, a page begins with its first line and waits.
TEST(SceneRun, PagesBeginAndEndInEachBranch) {
  struct Case {
    const char *scene, *pages;
  };
  constexpr Case kCases[] = {
      {"[if answer > 3]\n多い\n[else]\n少ない\n[end]\n\n次", "少ない\n次\n"},
      {"[if answer > 3]\n多い\n[end]\n\n次", "次\n"},
      {"[if answer < 3]\n少ない\n[end]\n\n次", "少ない\n次\n"},
      {"[if answer < 3]\n少ない\n[else]\n[script answer = 1]\n[end]\n次", "少ない次\n"},
      {"[if answer > 3]\n多い\n[else]\n[script answer = 1]\n[end]\n[PrintNumber answer]", "1\n"},
      {"始\n[if answer > 3]\n多い\n[else]\n少ない\n[end]\n終", "始少ない終\n"},
      {"始\n[if answer < 3]\n[Jump \"a\"]\n[end]\n終\n\n*a\n次", "始\n次\n"},
      {"始\n[if answer > 3]\n[Jump \"a\"]\n[end]\n終\n\n*a\n次", "始終\n次\n"},
      {"始\n[Return]", "始\n"},
  };
  for (const Case& each : kCases) {
    SceneReader game;
    game.scene("A", each.scene);
    for (int i = 1; i <= 3; ++i) game.at(1008 * i, [&] { game.click(); });
    game.read("A");
    EXPECT_EQ(game.pages(), each.pages) << each.scene;
  }
}

// The second one, too, which stands where the pointer is already.
TEST(SceneRun, TheFirstChoiceAnswersAtOnce) {
  for (const bool byKey : {true, false}) {
    SceneReader game;
    game.scene("A", "? 一\n? 二 -> out\n\n? 三\n? 四 -> out\n\n終わり\n\n[Return]\n*out\n違う");
    for (const uint32_t time : {512, 2000}) {
      game.at(time, [&] { EXPECT_EQ(game.game->scene->windows.choices().hoveredPart(), 0); });
      game.at(time + 16, [&] {
        game.move(game.pointer.position());
        byKey ? game.tap(SceneReader::kDecideKey) : game.click();
      });
    }
    game.at(3008, [&] { game.click(); });
    game.read("A");
    EXPECT_EQ(game.pages(), "終わり\n") << byKey;
  }
}

// However fast they come, and whatever the pointer lies on meanwhile.
TEST(SceneRun, EachPressTurnsOnePage) {
  Dice dice(5);
  SceneReader game;
  game.drawWindows();
  game.settings.config.unreadAtOnce = 1;
  std::string scene;
  for (int i = 0; i < 70; ++i) scene += std::to_string(i) + "\n\n";
  game.scene("A", scene);
  uint32_t time = 300;
  constexpr int kPresses = 60;
  for (int i = 0; i < kPresses; ++i) {
    const int how = dice.number(0, 2);
    const Point place{dice.number(100, 1100), how == 0 ? dice.number(50, 500) : dice.number(660, 715)};
    game.at(time, [&game, place] { game.move(place); });
    time += static_cast<uint32_t>(dice.number(16, 60));
    game.at(time, [&game, how] { how == 0 ? game.click() : how == 1 ? game.tap(28) : game.wheel(-1); });
    time += static_cast<uint32_t>(dice.number(34, dice.chance(50) ? 60 : 400));
  }
  game.at(time + 100, [&game] { game.stop.Quit(); });
  game.read("A");
  const std::string pages = game.pages();
  EXPECT_EQ(std::ranges::count(pages, '\n'), kPresses + 1) << game.told();
}

// Who has just turned the page has not read them yet, however fast and steadily he goes on. Who moves to one has.
TEST(SceneRun, ChoicesAreNotAnsweredByMistake) {
  const auto answered = [&](auto act) {
    SceneReader game;
    game.scene("A", "どれ？\n? 一 -> one\n? 二 -> two\n\n*one\n1\n\n[Return]\n*two\n2");
    game.at(200, [&] { act(game); });
    game.at(3000, [&] { game.stop.Quit(); });
    game.read("A");
    return game.pages().substr(std::string("どれ？\n").size());
  };
  using Presses = std::vector<std::pair<uint32_t, int32_t>>;  // when, and the key; 0 is a click
  constexpr int32_t kReturn = 28;
  const auto press = [](const Presses& presses) {
    return [=](SceneReader& game) {
      for (const auto& [time, key] : presses) {
        game.at(game.time() + time, [&game, key] {
          game.move(game.pointer.position());
          key ? game.tap(key) : game.click();
        });
      }
    };
  };
  Presses steady;
  for (uint32_t time = 0; time < 2400; time += 120) steady.push_back({time, 0});
  const std::pair<Presses, const char*> cases[] = {
      {{{0, 0}, {200, 0}}, ""},
      {{{0, 0}, {200, 0}, {400, 0}}, ""},
      {{{0, 0}, {600, 0}}, "1\n"},  // to which the pointer was led
      {{{0, 0}, {200, 0}, {600, 0}}, "1\n"},
      {steady, ""},
      {{{0, kReturn}, {200, kReturn}}, ""},
      {{{0, kReturn}, {200, kDown}, {350, kReturn}}, "2\n"},
      {{{0, kReturn}, {60, kDown}, {700, kReturn}}, "2\n"},  // while the pointer still moves to the first one
      {{{0, kReturn}, {60, kReturn}, {100, kDown}, {300, kReturn}}, "2\n"},
      {{{0, 0}, {900, SceneReader::kHideKey}, {1400, 0}, {1600, 0}}, ""},  // a double click brings the window back
  };
  for (const auto& each : cases) EXPECT_EQ(answered(press(each.first)), each.second) << &each - cases;
  const auto hold = [](SceneReader& game) {
    game.hold(kReturn);
    for (uint32_t time = 300; time < 1500; time += 32) {
      game.at(game.time() + time,
              [&] { game.platform->put({.kind = WindowEvent::kKeyDown, .code = kReturn, .repeated = true}); });
    }
  };
  EXPECT_EQ(answered(hold), "");
}

// Whatever the keys have opened and closed meanwhile.
TEST(SceneRun, KeysFindTheirChoiceAgain) {
  for (const int32_t key : {SceneReader::kHideKey, kInsert, kMenuKey}) {
    SceneReader game;
    game.drawWindows();
    game.keys.Bind(kActionTextHistory, 0, kInsert);
    game.keys.Bind(kActionSystemMenu, 0, kMenuKey);
    game.scene("A", "一\n\n二\n? 三 -> out\n? 四\n\n終わり\n\n[Return]\n*out\n違う");
    game.settings.config.unreadAtOnce = 1;
    game.at(100, [&] { game.pointer.Park(); });
    game.at(200, [&] { game.tap(SceneReader::kDecideKey); });
    game.at(400, [&] { game.tap(SceneReader::kDecideKey); });
    game.at(1200, [&] { game.tap(kDown); });
    game.at(1300, [&] { game.pointer.Park(); });
    game.at(1400, [&] { game.tap(key); });
    game.at(2400, [&] { game.tap(key == SceneReader::kHideKey ? key : kEscape); });
    game.at(3400, [&] { game.tap(SceneReader::kDecideKey); });
    game.at(5000, [&] { game.stop.Quit(); });
    game.read("A");
    EXPECT_EQ(game.pages(), "一\n二\n終わり\n") << key;
  }
}

TEST(SceneRun, ChoicesCanBeClosedAndAreRemembered) {
  SceneReader game;
  game.scene("A", "[MarkChoice 0]\n? 一\n? 二\n\n終わり");
  bool marked = false;
  std::string history;
  game.at(480, [&] {
    Point second;
    game.game->scene->windows.choices().GetItemPointerPos(1, second);
    EXPECT_EQ(game.pointer.position(), second);
  });
  game.at(496, [&] { game.tap(kDown); });  // the first one that can be chosen
  game.at(528, [&] { game.tap(SceneReader::kDecideKey); });
  game.at(2000, [&] {
    const NvsScene& scene = *game.game->scene;
    marked = scene.files.flags.TestFlag(3) && !scene.files.flags.TestFlag(2);
    for (int i = 0; i < scene.backlog.size(); ++i)
      if (const auto* block = std::get_if<BacklogList::ChoiceBlock>(&scene.backlog.GetEntry(i)->data))
        for (const auto& item : block->items) history += toUtf8(item.text) + (item.enabled ? "+" : "-");
    game.click();
  });
  game.read("A");
  EXPECT_EQ(game.pages(), "終わり\n");
  EXPECT_TRUE(marked);
  EXPECT_EQ(history, "一-二+");
}

TEST(SceneRun, AQuestionWithEveryChoiceLockedCanBeAnswered) {
  SceneReader game;
  game.scene("A", "[MarkChoice 0]\n[MarkChoice 1]\n? 一\n? 二\n\n終わり");
  game.at(528, [&] { game.tap(SceneReader::kDecideKey); });
  game.at(2000, [&] { game.click(); });
  game.read("A");
  EXPECT_EQ(game.pages(), "終わり\n");
}

// A page that a called scene interrupts is read when its second half is.
TEST(SceneRun, AnInterruptedPageIsReadAtItsEnd) {
  SceneReader game;
  game.settings.config.unreadAtOnce = 1;
  game.scene("A", "前半。[Call \"b\"]後半。\n\n終わり\n\n[Return]\n*b\n宿。\n\n[Return]");
  std::string marked;
  for (uint32_t time = 400; time < 2000; time += 400) {
    game.at(time, [&] {
      marked += game.game->scene->files.flags.TestFlag(0) ? '+' : '-';
      game.click();
    });
  }
  game.read("A");
  EXPECT_EQ(game.pages(), "前半。宿。\n後半。\n終わり\n");
  EXPECT_EQ(marked, "--+");
}

// --- The end of the program, or the way back to the title, in every kind of wait.

TEST(SceneRun, UnwindsFromEveryWait) {
  const char* const waits[] = {"あいうえお",
                               "? 一\n? 二",
                               "[Wait 9000]",
                               "[WaitFixed 9000]",
                               "[SetBgColor 255, 1][Cross 9000][WaitTransition 1]",
                               "[FadeToColor 9000, 255]",
                               "[FadeThroughColor \"NONE\", 9000, 255]",
                               ".\n\n[FadeWindow 0, 9000]",
                               "[PlaySound \"VOICE\\\\YMD_1.OGG\", 0, 0, 0][WaitSoundEnd 0]",
                               "[FadeInSound \"VOICE\\\\YMD_1.OGG\", 9000, 0, 1][WaitSoundFade 0]",
                               "[script while 1 { yield }]",
                               "*a\n[Jump \"a\"]"};
  for (const char* wait : waits) {
    for (const bool toTitle : {false, true}) {
      Voices game;
      game.scene("A", wait);
      if (wait[0] == '.') game.at(160, [&] { game.click(); });
      game.at(320, [&] {
        if (toTitle) game.stop.ReturnToTitle();
        game.framesLeft = 0;
      });
      EXPECT_EQ(game.read("A"), kSceneUnwinds) << wait << game.log;
      EXPECT_EQ(game.game->scene->files.running(), !toTitle) << wait;
    }
  }
}

// The player closes the window of a scene that never comes to a page.
TEST(SceneRun, LooksAroundWhenItIsCalled) {
  struct Closed : SceneReader {
    bool LookAround() override {
      stop.Quit();
      return false;
    }
  };
  Closed game;
  game.scene("A", "あ\n\n*a\n[SetBgColor 0]\n[Jump \"a\"]");
  int frames = 0;
  game.at(200, [&] { game.click(), game.stop.Call(); });
  game.every([&] { ++frames; });
  EXPECT_EQ(game.read("A"), kSceneUnwinds);
  EXPECT_LT(frames, 16);
}

TEST(SceneRun, HidesTheWindowUntilTheNextClick) {
  SceneReader game;
  game.scene("A", kThreePages);
  std::string seen;
  const auto look = [&] { seen += game.game->scene->windows.message().IsVisible() ? '+' : '-'; };
  game.at(400, [&] { game.tap(SceneReader::kHideKey); });
  game.at(800, [&] { look(), game.click(); });
  game.at(880, look);
  game.every([&] {
    if (game.time() > 1000) game.click();
  });
  game.read("A");
  EXPECT_EQ(seen, "-+");
  EXPECT_EQ(game.pages(), "あいうえおかきくけこ\nさしすせそ\nたちつてと\n");
}

TEST(SceneRun, ItsButtonsAnswerTheMouse) {
  SceneReader game;
  game.drawWindows();
  game.scene("A", kThreePages);
  const auto place = [&](BarButton button) {
    const Weak<UiObject> object = game.game->controls.findChild(
        [&](UiObject& child) { return child.GetId() == kFirstBarControl + static_cast<int32_t>(button); });
    return Point{object->GetX() + 4, object->GetY() + 4};  // beside the letters
  };
  game.at(160, [&] { game.move(place(BarButton::kAutoPlay)), game.click(); });
  bool autoPlay = false;
  game.at(240, [&] { autoPlay = game.game->scene->state.run.autoPlay; });
  game.at(320, [&] { game.click(); });
  game.at(480, [&] { game.move(place(BarButton::kSave)), game.click(); });  // not allowed yet
  game.at(800, [&] { game.move(place(BarButton::kSkip)), game.click(); });
  game.read("A");
  EXPECT_TRUE(autoPlay);
  EXPECT_EQ(game.told(), "あいうえおかきくけこ 16\nさしすせそ 848\nたちつてと 864\n");
}

// --- The commands of scripts.

TEST(SceneCommands, SystemDataHoldsWhatWasRead) {
  for (const bool possible : {true, false}) {
    SceneReader game;
    if (!possible) game.make("TEXT_LOG.DAT/A", "");
    game.variables += "SetSystemDataName(\"SYS.DAT\")\n";
    game.scene("A", "あ\n\n[script gold = SaveSystemData()][PrintNumber gold]");
    bool saved = !possible;
    game.at(160, [&] { game.click(); }).at(320, [&] {
      if (possible) saved = game.textOf("TEXT_LOG.DAT").starts_with("QTRG");
    });
    game.at(480, [&] { game.click(); });
    game.read("A");
    EXPECT_EQ(game.pages(), possible ? "あ\n0\n" : "あ\n-1\n");
    EXPECT_TRUE(saved);
  }
}

TEST(SceneCommands, MakeRunAndEndTheScene) {
  struct Case {
    const char *source, *answers;
  };
  const Case cases[] = {
      {"say(NvsRunScript(0, \"A\"))", "1"},  // there is none; the player is told
      {"say(NvsStartFrame(0, 0, 0))\nsay(NvsRunScript(0, \"NONE\"))\nsay(NvsRunScript(0, \"A\"))", "020"},
      {"say(NvsStartFrame(0, 0))\nsay(EndNvsFrame())\nsay(EndNvsFrame())\nsay(NvsRunScript(0, \"A\"))", "0001"},
      {"say(NvsStartFrame(0, 0, CreateOverlayCanvas(1280, 720, 32, 2)))\nsay(NvsRunScript(0, \"A\"))", "00"},
      {"say(NvsStartFrame(0, 0, CreateCanvas(1280, 720, 32, 1)))\nsay(NvsRunScript(0, \"A\"))", "11"},
      {"say(NvsStartFrame(0, 0, CreateOverlayCanvas(1280, 720, 32, 0)))", "2"},
      {"say(SetNvsVariableLink(6, 1))\nsay(SetNvsVariableLink(-1, 1))", "00"},
      // A scene can neither replace itself nor run in itself.
      {"NvsStartFrame(0, 0, 0)\nsay(NvsRunScript(0, \"SELF\"))", "-1010"},
      {"NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"FAIL\")\nsay(retNvsExp)", "-4"},
  };
  for (const Case& each : cases) {
    SceneReader game;
    game.scene("A", "はい").scene("FAIL", "[BranchIf 99999]");
    game.scene("SELF", "[script say(NvsStartFrame(0, 0, 0))\nsay(EndNvsFrame())\nsay(NvsRunScript(0, \"A\"))]");
    game.add("FUNC_LIB", "function say(value) { FormatText(said, \"%s%d\", said, value)\n return 0 }");
    game.every([&] { game.click(); });
    game.add("MAIN", "shared said = text[40] \"\"\n" + std::string(each.source) + "\nretNvsExp = said");
    game.play();
    EXPECT_EQ(game.text(), each.answers) << each.source << "\n" << game.log;
  }
}

}  // namespace
}  // namespace vn
