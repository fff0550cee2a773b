// Saves: what comes back, where the story goes on, and what damaged, foreign or half written files do.
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "objects/windows/choice_menu.h"
#include "platform/host/disk.h"
#include "scenario/scene_pictures.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

// Reads the scene A, saves at some time, and loads that in a program that has just begun.
class SaveTest : public testing::Test {
 public:
  SaveTest() {
    game.settings.config.noWaits = 1;
    game.settings.config.unreadAtOnce = 1;
    for (bool& enabled : game.window.enabled) enabled = true;
  }
  void saveAt(uint32_t time) {
    game.at(time, [&] { EXPECT_EQ(game.game->saves.SaveSlotFile(0, 1), 0); });
  }
  // What LoadSlot answers; the scene goes on after 0.
  int32_t load() {
    game.add("MAIN", game.variables + kLoad);
    game.play();
    return static_cast<int32_t>(game.world->memory.word(game.game->sceneLinks.saveScreenResult));
  }
  static constexpr const char* kLoad = R"(
shared code = -9
SetNvsVariableLink(2, &code)
NvsStartFrame(0, 0, 0)
code = LoadSlot(0, 1)
if code == 0 { NvsRunScript(-1, 0) }
)";
  std::string history() {
    std::string text;
    const BacklogList& list = game.game->scene->backlog;
    for (int i = 0; i < list.size(); ++i) {
      if (const auto* page = std::get_if<BacklogList::TextBlock>(&list.GetEntry(i)->data))
        text += toUtf8(page->text) + "/";
      if (const auto* choices = std::get_if<BacklogList::ChoiceBlock>(&list.GetEntry(i)->data))
        text += "?" + std::to_string(choices->chosen) + "/";
    }
    return text;
  }

  SceneReader game;
};

TEST_F(SaveTest, APageComesBackAndGoesOn) {
  game.scene("A", "あい\n\n[script gold += 1]\n【山田】うえ[script gold += 10]\nお\n\nか[PrintNumber gold]");
  game.at(160, [&] { game.click(); });
  saveAt(320);
  game.at(400, [&] { game.click(); }).at(480, [&] { game.click(); });
  game.read("A");
  EXPECT_EQ(game.pages(), "あい\nうえお\nか18\n");

  std::string read;
  game.at(320, [&] {
    EXPECT_EQ(toUtf8(game.game->scene->windows.message().speaker()), "山田");
    EXPECT_TRUE(game.game->scene->windows.message().IsVisible());
    read = history();
    game.click();
  });
  game.at(480, [&] { game.click(); });
  EXPECT_EQ(load(), 0) << game.log;
  EXPECT_EQ(game.pages(), "うえお\nか18\n") << game.log;
  EXPECT_EQ(std::ranges::count(read, '/'), 2) << read;
}

// Wherever the player waits, and where the scene itself saves.
TEST_F(SaveTest, GoesOnWhereItWas) {
  constexpr const char* kQuestion = "どれ？\n? 一\n? 二\n\n[PrintNumber answer]";
  struct Case {
    const char* scene;
    uint32_t time;      // clicks come at 500, 1000, 1500 ...
    const char* pages;  // after the load
    const char* history;
  };
  const Case cases[] = {
      {kQuestion, 400, "どれ？\n1\n", "どれ？/?1/1/"},  // the question is read
      {kQuestion, 900, "どれ？\n1\n", "どれ？/?1/1/"},  // and to be answered
      {"? 一\n? 二\n\n[PrintNumber answer]", 400, "1\n", "?1/1/"},
      {"[Choice _, \"\", \"二\"]\n[WaitChoice]\n[PrintNumber answer]", 400, "1\n", "?1/1/"},
      {"あ[script SaveSlot(0, 1)]い\n\nう", 0, "あい\nう\n", "あい/う/"},
      {"あ\n\n[script SaveSlot(0, 1)\ngold += 1]い\n\n[PrintNumber gold]", 0, "い\n7\n", "あ/い/7/"},
      {"あ\n\n[Call \"b\"]い\n\n[Return]\n*b\nう\n\n[Return]", 900, "う\nい\n", "あ/う/い/"},
  };
  for (const Case& each : cases) {
    game.scene("A", each.scene);
    const auto clickOn = [&] {
      for (uint32_t time = 500; time < 4000; time += 500) game.at(time, [&] { game.click(); });
    };
    if (each.time) saveAt(each.time);
    clickOn();
    game.read("A");
    std::string read;
    clickOn();
    game.every([&] { read = game.game->scene && game.game->scene->backlog.size() ? history() : read; });
    EXPECT_EQ(load(), 0) << each.scene << game.log;
    EXPECT_EQ(game.pages(), each.pages) << each.scene << game.log;
    EXPECT_EQ(read, each.history) << each.scene;
    game.every({});
  }
}

// The game has got another version of the scene since: the text is today's, and nothing is done twice.
TEST_F(SaveTest, AnUpdatedSceneGoesOnAtItsMessage) {
  game.scene("A", "あ\n\n[script gold += 1]い\n\n? 一\n? 二\n\n終");
  for (const uint32_t time : {300, 600}) {  // a page; choices
    saveAt(time);
    game.at(200, [&] { game.click(); }).at(400, [&] { game.click(); }).at(1500, [&] { game.click(); });
    game.at(2400, [&] { game.click(); });
    game.read("A");
    const bool page = time == 300;
    game.scene("A", "あ？\n\n[script gold += 1]いい\n\n? 一番\n? 二番\n\n終[PrintNumber gold]");
    std::string read;
    game.every([&] { read = game.game->scene && game.game->scene->backlog.size() ? history() : read; });
    game.at(500, [&] { game.click(); }).at(1500, [&] { game.click(); }).at(2400, [&] { game.click(); });
    EXPECT_EQ(load(), 0) << game.log;
    game.every({});
    EXPECT_EQ(game.pages(), page ? "いい\n終8\n" : "い\n終8\n") << game.log;
    EXPECT_EQ(std::ranges::count(read, '?'), 1) << read;
    game.scene("A", "あ\n\n[script gold += 1]い\n\n? 一\n? 二\n\n終");
  }
}

// --- Updates of the game. Each case is read up to a page, saved there, and loaded in the next build; without a page
// the scene saves by itself.
class UpdateTest : public SaveTest {
 public:
  using Scenes = std::map<std::string, std::string>;

  static std::string pages(const std::string& text, int from, int to) {
    std::string all;
    for (int i = from; i <= to; ++i) all += text + std::to_string(i) + "。\n\n";
    return all;
  }

  std::string pagesAfter(const Scenes& before, const std::string& page, const Scenes& after) {
    bool saved = page.empty();
    play(before, [&] {
      if (saved || !game.pages().ends_with(page + "\n")) return;
      saved = true;
      EXPECT_EQ(game.game->saves.SaveSlotFile(0, 1), 0);
      game.framesLeft = 0;
    });
    EXPECT_TRUE(saved) << game.pages() << game.log;
    for (const auto& [name, source] : before)
      std::filesystem::remove(game.folder.path() + "/game/SCRIPT/" + name + ".TOB");
    game.add("MAIN", game.variables + kLoad);
    play(after, [] {});
    std::string pages = game.pages();
    std::ranges::replace(pages, '\n', ' ');
    return pages;
  }

 private:
  // Reads from the scene A on, or what MAIN says; `look` sees each page before it is turned.
  void play(const Scenes& scenes, std::function<void()> look) {
    game.forgetScenes();
    for (const auto& [name, source] : scenes) game.scene(name, source);
    game.framesLeft = 3000;
    uint32_t next = 50;
    std::string seen;
    game.every([&] {
      NvsScene* scene = game.game->scene.get();
      const bool waits = scene && (scene->state.run.waiting || scene->state.run.choosing);
      if (!waits || std::exchange(seen, game.pages()) != game.pages()) next = game.time() + 50;
      if (game.time() < next) return;
      look();
      Point place;
      if (scene->state.run.choosing && scene->windows.choices().GetItemPointerPos(0, place))
        game.move({place.x - 20, place.y});  // always the first one
      game.click();
      next = game.time() + (scene->state.run.choosing ? 300 : 100);
    });
    if (game.scripts.contains("MAIN"))
      game.play();
    else
      game.read("A");
    game.every({});
    game.scripts.clear();
  }
};

// Whatever has changed around a page, the player finds it again; when it has gone, the one before it.
TEST_F(UpdateTest, GoesOnAtItsPage) {
  constexpr const char* kBefore = "一\n\n二\n\n[script gold += 1]\n三\n\n四\n\n五[PrintNumber gold]";
  const std::pair<const char*, const char*> updates[] = {
      {kBefore, "三 四 五8 "},
      {"ひとつ\n\n二\n\n[script gold += 1]\n三\n\n四\n\n五[PrintNumber gold]", "三 四 五8 "},
      {"一、\n\n二、\n\n[script gold += 1]\n三、\n\n四、\n\n五、[PrintNumber gold]", "三、 四、 五、8 "},
      {"零\n\n半\n\n一\n\n二\n\n[script gold += 1]\n三\n\n四\n\n五[PrintNumber gold]", "三 四 五8 "},
      {"零\n\n一\n\n二\n\n[script gold += 1]\nさん\n\n四\n\n五[PrintNumber gold]", "さん 四 五8 "},
      {"二\n\n[script gold += 1]\n三\n\n四\n\n五[PrintNumber gold]", "三 四 五8 "},
      {"一\n\n二\n\n半\n\n[script gold += 1]\n三\n\n余\n\n四\n\n五[PrintNumber gold]", "三 余 四 五8 "},
      {"一\n\n[script gold += 1]\n三\n\n二\n\n四\n\n五[PrintNumber gold]", "三 二 四 五8 "},
      {"一\n\n二\n\n四\n\n五", "四 五 "},
      {"一\n\n二", ""},
      {"四\n\n五", "四 五 "},
      {"[SetBgColor 0x204060, 0]", ""},
  };
  for (const auto& [after, pages] : updates)
    EXPECT_EQ(pagesAfter({{"A", kBefore}}, "三", {{"A", after}}), pages) << after;
}

// Between two pages nothing that was done is done again, and nothing is left out.
TEST_F(UpdateTest, AScenesOwnSaveGoesOnBehindIt) {
  const auto scene = [](const std::string& first, const std::string& second) {
    return UpdateTest::Scenes{{"A", "[script gold += 10]" + first + "\n\n[script gold += 1][script SaveSlot(0, 1)]\n" +
                                        "[script gold += 100]" + second + "[PrintNumber gold]\n\n三"}};
  };
  EXPECT_EQ(pagesAfter(scene("一", "二"), "", scene("一", "二")), "二118 三 ");
  EXPECT_EQ(pagesAfter(scene("一", "二"), "", scene("ひとつ", "ふたつ")), "ふたつ118 三 ");
  EXPECT_EQ(pagesAfter(scene("一", "二"), "", scene("零\n\n一", "二")), "二118 三 ");
  const Scenes early = {{"A", "[script gold += 1][script SaveSlot(0, 1)]一[PrintNumber gold]"}};
  EXPECT_EQ(pagesAfter(early, "", {{"A", "[script gold += 1][script SaveSlot(0, 1)]いち[PrintNumber gold]"}}),
            "いち8 ");
}

// Sentences find each other again, however pages are cut.
TEST_F(UpdateTest, PagesMayBeSplitAndJoined) {
  const Scenes one = {{"A", "一。\n\n二。三。\n\n[script gold += 1]\n四。[PrintNumber gold]"}};
  const Scenes two = {{"A", "一。\n\n二。\n\n三。\n\n[script gold += 1]\n四。[PrintNumber gold]"}};
  EXPECT_EQ(pagesAfter(one, "二。三。", two), "三。 四。8 ");
  EXPECT_EQ(pagesAfter(two, "二。", one), "二。三。 四。8 ");
  EXPECT_EQ(pagesAfter(two, "三。", one), "二。三。 四。8 ");

  // The sentence lost its bracket with that, and is another one.
  const std::string begin = "零。\n\n【姉】「店は閉まった。船はもう出ていた。", go = "\n\n[Jump _, \"B\"]";
  const Scenes spoken = {{"A", begin + "」\n\n【姉】「傘を忘れた。」" + go}, {"B", "終。"}};
  const Scenes atOnce = {{"A", begin + "傘を忘れた。」" + go}, {"B", "終。"}};
  EXPECT_EQ(pagesAfter(spoken, "「傘を忘れた。」", atOnce), "「店は閉まった。船はもう出ていた。傘を忘れた。」 終。 ");
}

TEST_F(UpdateTest, AScenesSaveWithinAPageKeepsItsBegin) {
  const auto scene = [](const std::string& first, const std::string& last) {
    return Scenes{
        {"A",
         first + "[script gold += 1]前。[script SaveSlot(0, 1)][script gold += 10]後。[PrintNumber gold]\n\n" + last}};
  };
  EXPECT_EQ(pagesAfter(scene("", "終"), "", scene("零。\n\n", "了")), "前。後。18 了 ");
}

// What follows a choice stands behind labels, and may come round again.
TEST_F(UpdateTest, WaysThroughTheStoryMayChange) {
  constexpr const char* kBefore =
      "一\n\n*again\n[script gold += 1]\n問\n? 甲 -> a\n? 乙 -> b\n*a\n甲一\n\n甲二\n\n[Jump "
      "\"end\"]\n*b\n乙一\n\n乙二\n\n*end\n"
      "[if gold < 9]\n[Jump \"again\"]\n[end]\n終[PrintNumber gold]";
  constexpr const char* kAfter =
      "零\n\n一\n\n*once\n[script gold += 1]\n問い\n? 乙 -> second\n? 甲 -> first\n*second\n乙一\n\n乙二\n\n[Jump "
      "\"last\"]\n*first\n"
      "甲一\n\n甲半\n\n甲二\n\n*last\n[if gold < 9]\n[Jump \"once\"]\n[end]\n終[PrintNumber gold]";
  EXPECT_EQ(pagesAfter({{"A", kBefore}}, "甲二", {{"A", kAfter}}), "甲二 問い 乙一 乙二 終9 ");
  EXPECT_EQ(pagesAfter({{"A", kBefore}}, "問", {{"A", kAfter}}), "問い 乙一 乙二 問い 乙一 乙二 終9 ");
}

TEST_F(UpdateTest, ChoicesGoWithTheirPage) {
  constexpr const char* kBefore = "一\n\n二\n? 甲\n? 乙\n\n三";
  EXPECT_EQ(pagesAfter({{"A", kBefore}}, "二", {{"A", "一\n\n二\n\n三"}}), "二 三 ");
  EXPECT_EQ(pagesAfter({{"A", kBefore}}, "二", {{"A", "一\n\n三"}}), "三 ");
}

// Where a called scene returns to.
TEST_F(UpdateTest, CallsReturnBehindTheirCall) {
  constexpr const char* kCalled = "甲\n\n乙\n\n[Return]";
  constexpr const char* kCaller = "一\n\n二\n\n[Call \"\", \"B\"]\n三\n\n[Call \"\", \"B\"]\n四";
  const std::pair<const char*, const char*> callers[] = {
      {kCaller, "甲 乙 三 甲 乙 四 "},
      {"ひとつ目の頁\n\n二\n\n[Call \"\", \"B\"]\n三\n\n[Call \"\", \"B\"]\n四", "甲 乙 三 甲 乙 四 "},
      {"いち\n\nに\n\n[Call \"\", \"B\"]\nさん\n\n[Call \"\", \"B\"]\nよん", "甲 乙 さん 甲 乙 よん "},
      {"一\n\n二\n\n半\n\n[Call \"\", \"B\"]\n三\n\n[Call \"\", \"B\"]\n四", "甲 乙 三 甲 乙 四 "},
      {"一\n\n二\n\n[Call \"\", \"B\"]\n半\n\n三\n\n[Call \"\", \"B\"]\n四", "甲 乙 半 三 甲 乙 四 "},
      {"零\n\n一\n\n[Call \"\", \"B\"]\n三\n\n[Call \"\", \"B\"]\n四", "甲 乙 三 甲 乙 四 "},  // the page before it
      {"一\n\n二\n\n三\n\n[Call \"\", \"B\"]\n四", "甲 乙 三 甲 乙 四 "},                      // the call itself
      {"一\n\n三\n\n[Call \"\", \"B\"]\n四", "甲 乙 三 甲 乙 四 "},                            // both
      {"[Call \"\", \"B\"]", "甲 乙 "},
  };
  for (const auto& [after, pages] : callers)
    EXPECT_EQ(pagesAfter({{"A", kCaller}, {"B", kCalled}}, "甲", {{"A", after}, {"B", kCalled}}), pages) << after;

  // In one file; in one that is kept; in the middle of a page; and through several.
  EXPECT_EQ(pagesAfter({{"A", "一\n\n[Call \"b\"]\n二\n\n[Return]\n*b\n甲\n\n[Return]"}}, "甲",
                       {{"A", "一\n\n半\n\n[Call \"b\"]\n二つ目\n\n[Return]\n*a\n無\n\n*b\n甲\n\n[Return]"}}),
            "甲 二つ目 ");
  EXPECT_EQ(pagesAfter({{"A", "[LoadScript \"B\"]一\n\n[Call \"\", \"B\"]\n二"}, {"B", "甲\n\n[Return]"}}, "甲",
                       {{"A", "[LoadScript \"B\"]零\n\n一\n\n[Call \"\", \"B\"]\n二"}, {"B", "丙\n\n甲\n\n[Return]"}}),
            "甲 二 ");
  EXPECT_EQ(pagesAfter({{"A", "一[Call \"\", \"B\"]二"}, {"B", "甲\n\n[Return]"}}, "一甲",
                       {{"A", "零\n\n一[Call \"\", \"B\"]二"}, {"B", "甲\n\n[Return]"}}),
            "一甲 二 ");
  const Scenes deep = {{"A", "一\n\n[Call \"\", \"B\"]\n二"},
                       {"B", "甲\n\n[Call \"\", \"C\"]\n乙\n\n[Return]"},
                       {"C", "子\n\n[Return]"}};
  Scenes changed = deep;
  for (auto& [name, source] : changed) source = "新\n\n" + source;
  EXPECT_EQ(pagesAfter(deep, "子", changed), "子 乙 二 ");

  // Scenes that are gone are passed over.
  Scenes rest = deep;
  rest.erase("B");
  EXPECT_EQ(pagesAfter(deep, "子", rest), "子 二 ");
  EXPECT_EQ(pagesAfter(deep, "甲", rest), "二 ");
  rest = deep;
  rest.erase("C");
  EXPECT_EQ(pagesAfter(deep, "子", rest), "乙 二 ");
  EXPECT_EQ(pagesAfter(deep, "子", {{"C", "子\n\n[Return]"}}), "子 ");
  EXPECT_EQ(pagesAfter(deep, "子", {{"D", "丑"}}), "");
}

// Whatever their names are, and wherever they lie: nothing is heard or done twice.
TEST_F(UpdateTest, CalledPartsMayBeRenamedAndMoved) {
  const auto caller = [](const std::string& call) {
    return "第一頁。\n\n" + call + "\n第二頁。[PrintNumber gold]\n\n[Return]\n";
  };
  constexpr const char* kPart = "宿一。\n\n[script gold += 10]\n宿二。\n\n[Return]\n";
  const std::string shop = "*shop\n店。\n\n[Return]\n", inn = std::string("*inn\n") + kPart + shop;
  const Scenes before = {{"A", caller("[Call \"inn\"]") + inn}};
  const Scenes renamed[] = {
      {{"A", caller("[Call \"lodge\"]") + "*lodge\n" + kPart + shop}},
      {{"A", caller("[Call \"lodge\", \"B\"]")}, {"B", shop + "*lodge\n" + kPart}},
      {{"A", caller("[Call \"way\"]") + "*way\n[Jump \"lodge\"]\n*lodge\n" + kPart}},
      {{"Z", caller("[Call \"inn\"]") + inn}},
  };
  for (const Scenes& after : renamed)
    EXPECT_EQ(pagesAfter(before, "宿一。", after), "宿一。 宿二。 第二頁。17 ") << after.begin()->second;

  // Only the call is gone: the one beside it is still to come.
  const Scenes both = {{"A", caller("[Call \"inn\"]\n[Call \"shop\"]") + inn}};
  EXPECT_EQ(pagesAfter(both, "宿一。", {{"A", caller("[Call \"shop\"]") + inn}}), "宿一。 宿二。 店。 第二頁。17 ");
  EXPECT_EQ(pagesAfter(both, "宿一。", {{"A", caller("[Call \"shop\"]") + shop}}), "店。 第二頁。7 ");
}

// The nearest page is one of the same part, never what the player reads only after the return.
TEST_F(UpdateTest, PagesStayInTheirPart) {
  const Scenes before = {{"A", "一\n\n[Call \"b\"]\n二\n\n[Return]\n*b\n甲\n\n乙\n\n丙\n\n[Return]"}};
  const std::pair<const char*, const char*> updates[] = {
      {"一\n\n[Call \"b\"]\n二\n\n[Return]\n*b\n乙\n\n丙\n\n[Return]", "乙 丙 二 "},
      {"一\n\n[Call \"b\"]\n二\n\n[Return]\n*b\n[Return]", "二 "},
      {"一\n\n二", "二 "},
  };
  for (const auto& [after, pages] : updates) EXPECT_EQ(pagesAfter(before, "甲", {{"A", after}}), pages) << after;
  const std::string caller = "一。\n\n[Call \"b\"]\n[SetBgColor 5]\n二。\n\n[Return]\n*b\n";
  EXPECT_EQ(
      pagesAfter({{"A", caller + "「甲。」\n\n[Return]"}}, "「甲。」", {{"A", caller + "「甲。乙。」\n\n[Return]"}}),
      "「甲。乙。」 二。 ");
}

// A passage that stood in several places is written once now, and called there.
TEST_F(UpdateTest, ASharedPassageReturnsToItsOldPlace) {
  const auto scene = [](const std::string& song) {
    return "一\n\n? 甲 -> x\n? 乙 -> y\n*x\n二\n\n" + song + "[Jump \"o\"]\n*y\n三\n\n" + song + "*o\n四\n\n[Return]";
  };
  const std::string song = "ら\n\nり\n\nる\n\n", call = "[Call _, \"B\"]\n";
  EXPECT_EQ(pagesAfter({{"A", scene(song)}}, "り", {{"A", scene(call)}, {"B", song + "[Return]"}}), "り る 四 ");
}

// Who was in a passage that is gone reads on behind it, though some of its words are still there elsewhere.
TEST_F(UpdateTest, PassagesMayBeCut) {
  const std::string passage = "甲。\n\n乙。\n\n丙。「……」\n\n", rest = "丁。\n\n戊。\n\n己。\n\n庚。「……」\n\n[Return]";
  const std::string first = "一。\n\n二。「……」\n\n三。\n\n[Jump _, \"B\"]";
  for (const char* page : {"甲。", "乙。", "丙。「……」"})
    EXPECT_EQ(pagesAfter({{"A", first}, {"B", passage + rest}}, page, {{"A", first}, {"B", rest}}),
              "丁。 戊。 己。 庚。「……」 ")
        << page;
}

// Nor does the part return when jumps lead there now, or to where its call was.
TEST_F(UpdateTest, WhatIsJumpedToReturnsNowhere) {
  const std::string ways = "[Jump \"c\"]\n*b\n二\n\n*c\n三\n\n四\n\n[Return]";
  const Scenes before = {{"A", "一\n\n[Call _, \"B\"]\n" + ways}, {"B", "甲\n\n[Return]"}};
  EXPECT_EQ(pagesAfter(before, "甲", {{"A", "一\n\n" + ways}}), "三 四 ");
  EXPECT_EQ(pagesAfter(before, "甲", {{"A", "一\n\n[Jump _, \"B\"]"}, {"B", "甲\n\n三\n\n四\n\n[Return]"}}),
            "甲 三 四 ");
}

// Of a scene that is gone one picture stands elsewhere, too. That leads nobody there: who was in a call goes on behind
// it, and of others nobody knows where they were.
TEST_F(UpdateTest, OnePictureIsNoPlace) {
  const std::string picture = "[SpCfade 0, \"CG/HARU.YMG\", 1]\n", part = picture + "甲\n\n",
                    end = "二\n\n三\n\n" + picture + "四\n\n五\n\n[Return]";
  EXPECT_EQ(
      pagesAfter({{"A", "一\n\n[Call _, \"B\"]\n" + end}, {"B", part + "[Return]"}}, "甲", {{"A", "一\n\n" + end}}),
      "二 三 四 五 ");
  EXPECT_EQ(pagesAfter({{"A", "一\n\n[Jump _, \"B\"]"}, {"B", part + "[Jump _, \"C\"]"}, {"C", end}}, "甲",
                       {{"A", "一\n\n[Jump _, \"C\"]"}, {"C", end}}),
            "");
  const std::string silence = picture + "「……」\n\n", last = silence + "二\n\n[Return]";
  const Scenes before = {{"A", "[Jump _, \"B\"]"}, {"B", "一\n\n" + silence + "甲\n\n[Jump _, \"C\"]"}, {"C", last}};
  EXPECT_EQ(pagesAfter(before, "甲", {{"A", "[Jump _, \"C\"]"}, {"C", last}}), "");
}

// A called part may jump back to the story's begin, as a "game over" does: what it leads to returns nowhere.
TEST_F(UpdateTest, TheStoryEndsWhereItDid) {
  const std::string dies = "\n? 甲 -> a\n? 乙 -> b\n*b\n[Call _, \"OVER\"]\n*a\n", over = "[Jump _, \"A\"]",
                    begin = "朝。" + dies, bridge = "橋。\n\n", home = "家。" + dies + "夜。\n\n[Return]";
  const auto go = [](const std::string& name) { return "[Jump _, \"" + name + "\"]\n"; };
  const Scenes before = {{"A", begin + go("B")}, {"B", bridge + go("C")}, {"C", home}, {"OVER", over}};
  const Scenes updates[] = {
      {{"A", begin + go("D")}, {"D", bridge + go("E")}, {"E", home}, {"OVER", over}},
      {{"A", begin + go("B")}, {"B", bridge + home}, {"OVER", over}},
      {{"A", "序。\n\n" + go("B")}, {"B", begin + go("C")}, {"C", bridge + go("D")}, {"D", home}, {"OVER", over}},
  };
  for (const Scenes& after : updates) {
    EXPECT_EQ(pagesAfter(before, "橋。", after), "橋。 家。 夜。 ") << after.size();
    EXPECT_EQ(pagesAfter(before, "家。", after), "家。 夜。 ") << after.size();
  }
}

// A page that was already built around a call is built again without its pages.
TEST_F(UpdateTest, APageBehindACallIsReadAgain) {
  const Scenes before = {{"A", "一[Call \"\", \"B\"]二\n\n三"}, {"B", "甲\n\n[Return]"}};
  EXPECT_EQ(pagesAfter(before, "二", {{"A", "一[Call \"\", \"B\"]二つ\n\n三"}, {"B", "甲\n\n[Return]"}}), "二つ 三 ");
}

// Scenes may get other names, even those of others that are like them, or be cut in two: the player stays on his way,
// and nothing is done twice. The log has no errors.
TEST_F(UpdateTest, AScenesNameMayChange) {
  const std::string shared = pages("共", 1, 10), toEnd = "[Jump _, \"END\"]\n";
  const auto route = [&](const std::string& name, int worth) {
    return pages(name, 1, 3) + shared + "[script gold += " + std::to_string(worth) + "]\n" + name + "終。\n\n" + toEnd;
  };
  std::string mended = route("太", 10);
  mended.replace(mended.find("共5"), 4, "五つ目");
  const auto begin = [](const std::string& name) { return "[Jump _, \"" + name + "\"]"; };
  const std::string end = "[PrintNumber gold]";
  const auto day = [&](int number, int worth) {
    return "朝、目がさめた。\n\n" + pages("日" + std::to_string(number) + "の", 1, 3) +
           "[script gold += " + std::to_string(worth) + "]\nおやすみ。[PrintNumber gold]\n\n" +
           (number < 4 ? "" : toEnd);
  };
  const std::string first = pages("始", 1, 5) + "[SetBgColor 0, 0]\n",
                    second = "[script gold += 10]\n[Call \"shop\"]\n[SetBgColor 255, 0]\n[Call \"inn\"]\n最後。" + end +
                             "\n\n[Return]\n*shop\n店一。\n\n店二。\n\n[Return]\n*inn\n宿一。\n\n宿二。\n\n[Return]\n";
  const std::string morning = "朝、目がさめた。\n\n顔をあらった。\n\n", night = "夜になった。\n\nおやすみ。";
  struct Case {
    Scenes before;
    const char* page;
    Scenes after;
    const char* pages;
  };
  const Case cases[] = {
      {{{"A", begin("TARO")}, {"HANAKO", route("花", 100)}, {"TARO", route("太", 10)}, {"END", end}},
       "共5。",
       {{"A", begin("JIRO")}, {"HANAKO", route("花", 100)}, {"JIRO", route("太", 10)}, {"END", end}},
       "共5。 共6。 共7。 共8。 共9。 共10。 太終。 17 "},
      {{{"A", begin("DAY3")}, {"DAY1", day(1, 1)}, {"DAY2", day(2, 10)}, {"DAY3", day(3, 100)}, {"DAY4", day(4, 1000)}},
       "朝、目がさめた。",
       {{"A", begin("DAY4")},
        {"DAY1", day(0, 5)},
        {"DAY2", day(1, 1)},
        {"DAY3", day(2, 10)},
        {"DAY4", day(3, 100)},
        {"DAY5", day(4, 1000)}},
       "朝、目がさめた。 日3の1。 日3の2。 日3の3。 おやすみ。107 "},
      {{{"A", first + second}}, "宿一。", {{"A", first + begin("REST")}, {"REST", second}}, "宿一。 宿二。 最後。17 "},
      {{{"A", pages("頁", 1, 5)}},
       "頁2。",
       {{"A", pages("頁", 1, 2) + begin("B")}, {"B", pages("頁", 3, 5)}},
       "頁2。 頁3。 頁4。 頁5。 "},
      {{{"A", pages("頁", 1, 5)}},
       "頁3。",
       {{"A", pages("頁", 1, 2) + begin("B")}, {"B", pages("頁", 3, 5)}},
       "頁3。 頁4。 頁5。 "},
      // Cut within the passage that both routes have.
      {{{"A", begin("TARO")}, {"HANAKO", route("花", 100)}, {"TARO", route("太", 10)}, {"END", end}},
       "共5。",
       {{"A", begin("TARO")},
        {"HANAKO", route("花", 100)},
        {"TARO", pages("太", 1, 3) + pages("共", 1, 6) + begin("REST")},
        {"REST", pages("共", 7, 10) + "[script gold += 10]\n太終。\n\n" + toEnd},
        {"END", end}},
       "共5。 共6。 共7。 共8。 共9。 共10。 太終。 17 "},
      // Little is left around the last page, and what was done for it is not done again.
      {{{"A", "一。\n\n[script gold += 1]\n二。\n\n三。\n\n[script gold += 10]\n四。\n\n" + end}},
       "四。",
       {{"A", "一。\n\n[script gold += 1]\n二。\n\n" + begin("B")},
        {"B", "三。\n\n[script gold += 10]\n四。\n\n" + end}},
       "四。 18 "},
      {{{"A", "一。\n\n[script gold += 1]\n二。\n\n三。\n\n[script gold += 10]\n四。" + end + "\n\n" + toEnd},
        {"END", "終。"}},
       "四。18",
       {{"A", "一。\n\n[script gold += 1]\n二。\n\n三。\n\n" + begin("B")},
        {"B", "[script gold += 10]\n四。" + end + "\n\n" + toEnd},
        {"END", "終。"}},
       "四。18 終。 "},
      // The first page of a called scene gets other words, and the scene another name.
      {{{"A", "一。\n\n[Call _, \"INN\"]\n二。" + end},
        {"INN", "いらっしゃい。\n\n[script gold += 10]\n宿一。\n\n宿二。\n\n[Return]"}},
       "いらっしゃい。",
       {{"A", "一。\n\n[Call _, \"LODGE\"]\n二。" + end},
        {"LODGE", "ようこそ。\n\n[script gold += 10]\n宿一。\n\n宿二。\n\n[Return]"}},
       "ようこそ。 宿一。 宿二。 二。17 "},
      // One of two days ends with other words.
      {{{"A", begin("DAY2")},
        {"DAY1", morning + pages("一", 1, 3) + night},
        {"DAY2", morning + pages("二", 1, 3) + night}},
       "夜になった。",
       {{"A", begin("DAY2")},
        {"DAY1", morning + pages("一", 1, 3) + night},
        {"DAY2", morning + pages("二", 1, 3) + "日がくれた。\n\nまたあした。"}},
       "日がくれた。 またあした。 "},
      // A word is mended on one of the two routes.
      {{{"A", begin("TARO")}, {"HANAKO", route("花", 100)}, {"TARO", route("太", 10)}, {"END", end}},
       "共5。",
       {{"A", begin("TARO")}, {"HANAKO", route("花", 100)}, {"TARO", mended}, {"END", end}},
       "五つ目。 共6。 共7。 共8。 共9。 共10。 太終。 17 "},
      {{{"A", pages("頁", 1, 5)}}, "頁3。", {{"B", pages("項", 1, 5)}}, ""},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(pagesAfter(each.before, each.page, each.after), each.pages) << each.page << game.log;
    EXPECT_EQ(game.log.find("cannot be read"), std::string::npos) << game.log;
  }
}

// When all words of a scene are others, its name and the page's number are left.
TEST_F(UpdateTest, PagesInOtherWordsKeepTheirPlace) {
  const auto pages = [](const std::string& text, int count, bool withPictures) {
    std::string all;
    for (int i = 1; i <= count; ++i) {
      if (withPictures) all += "[SetBgColor " + std::to_string(i % 3) + ", 0]\n";
      all += text + std::to_string(i) + "。\n\n";
    }
    return all;
  };
  const auto begin = [](const std::string& next) { return "一。\n\n二。\n\n[" + next + "]\n三。"; };
  const std::string ending = begin("Jump _, \"BAD\""), call = begin("Call _, \"TALK\""),
                    deep = "四。\n\n[Call _, \"TALK\"]\n五。\n\n[Return]";
  const std::string asks = "二。\n? 甲 -> a\n? 乙 -> b\n? 丙 -> c\n*a\n",
                    rest = "\n\n[Return]\n*b\n乙。\n\n[Return]\n*c\n丙。";
  struct Case {
    Scenes before;
    const char* page;
    Scenes after;
    const char* pages;
  };
  const Case cases[] = {
      {{{"A", ending}, {"BAD", "誰もいなくなたった。"}},
       "誰もいなくなたった。",
       {{"A", ending}, {"BAD", "誰もいなくなった。"}},
       "誰もいなくなった。 "},
      {{{"A", asks + "甲だた。" + rest}}, "甲だた。", {{"A", asks + "甲だった。" + rest}}, "甲だった。 "},
      {{{"A", call}, {"TALK", "ひみつた。\n\n[Return]"}},
       "ひみつた。",
       {{"A", call}, {"TALK", "ひみつだ。\n\n[Return]"}},
       "ひみつだ。 三。 "},
      {{{"A", begin("Call _, \"B\"")}, {"B", deep}, {"TALK", "ひみつた。\n\n[Return]"}},
       "ひみつた。",
       {{"A", begin("Call _, \"B\"")}, {"B", deep}, {"TALK", "ひみつだ。\n\n[Return]"}},
       "ひみつだ。 五。 三。 "},
      {{{"A", pages("頁", 12, false)}}, "頁10。", {{"A", pages("page ", 12, false)}}, "page 10。 page 11。 page 12。 "},
      {{{"A", pages("頁", 12, true)}}, "頁12。", {{"A", pages("page ", 12, true)}}, "page 12。 "},
      {{{"A", pages("頁", 12, true)}}, "頁6。", {{"A", pages("page ", 7, true)}}, "page 6。 page 7。 "},
      // Of a shorter scene it is the last page.
      {{{"A", pages("頁", 5, false)}}, "頁5。", {{"A", pages("page ", 3, false)}}, "page 3。 "},
  };
  for (const Case& each : cases)
    EXPECT_EQ(pagesAfter(each.before, each.page, each.after), each.pages) << each.page << game.log;
}

// A new version may join and split scenes, put new ones before them, and call what was a part of them, or the reverse.
TEST_F(UpdateTest, PagesKeepTheirPlaceInTheStory) {
  const auto go = [](const std::string& name) { return "[Jump _, \"" + name + "\"]\n"; };
  const std::string end = "[PrintNumber gold]", shared = pages("共", 1, 10), count = "[script gold += 1]\n",
                    call = "[Call _, \"PART\"]\n", leave = "[Return]\n";
  const std::string station = "駅に着いた。\n\n" + pages("車", 1, 8) + end,
                    mended = "駅についた。\n\n" + pages("車", 1, 8) + end,
                    arrival = "駅についた。 車1。 車2。 車3。 車4。 車5。 車6。 車7。 車8。 8 ";
  const auto route = [&](const std::string& who) { return who + "に会う。\n\n" + shared + who + "と帰る。\n\n"; };
  const auto day = [&](const std::string& weather, const std::string& next) {
    return "朝、目がさめた。\n\n顔をあらった。\n\n" + weather + "。\n\n家に帰った。\n\nおやすみ。\n\n" + go(next);
  };
  struct Case {
    Scenes before;
    const char* page;
    Scenes after;
    std::string pages;
  };
  const Case cases[] = {
      // Two scenes are joined, and a word of the second one's first page is mended.
      {{{"A", "始。\n\n" + count + pages("始", 1, 9) + go("B")}, {"B", station}},
       "駅に着いた。",
       {{"A", "始。\n\n" + count + pages("始", 1, 9) + mended}},
       arrival},
      {{{"A", count + pages("始", 1, 10) + go("B")}, {"B", station}},
       "駅に着いた。",
       {{"A", count + pages("始", 1, 10) + mended}},
       arrival},
      // One of two routes with the same pages gets a new sentence, and is split.
      {{{"A", go("TARO")}, {"HANAKO", route("花子")}, {"TARO", route("太郎")}},
       "共5。",
       {{"A", go("TARO")},
        {"HANAKO", route("花子")},
        {"TARO", "太郎に会う。\n\n" + pages("共", 1, 4) + "風がふく。\n\n共5。\n\n" + go("REST")},
        {"REST", pages("共", 6, 10) + "太郎と帰る。"}},
       "共5。 共6。 共7。 共8。 共9。 共10。 太郎と帰る。 "},
      // A new day before days that begin and end alike.
      {{{"A", go("DAY1")},
        {"DAY1", day("晴れた", "DAY2")},
        {"DAY2", day("雨に降られた", "DAY3")},
        {"DAY3", day("雪だった", "END")},
        {"END", ""}},
       "雨に降られた。",
       {{"A", go("DAY1")},
        {"DAY1", day("くもりだった", "DAY2")},
        {"DAY2", day("晴れた", "DAY3")},
        {"DAY3", day("雨に降られた", "DAY4")},
        {"DAY4", day("雪だった", "END")},
        {"END", ""}},
       "雨に降られた。 家に帰った。 おやすみ。 朝、目がさめた。 顔をあらった。 雪だった。 家に帰った。 おやすみ。 "},
      // Pages are called now, from a scene that is called itself; and the reverse.
      {{{"A", pages("頁", 1, 6) + end}},
       "頁3。",
       {{"A", pages("頁", 1, 2) + call + pages("頁", 5, 6) + end}, {"PART", pages("頁", 3, 4) + leave}},
       "頁3。 頁4。 頁5。 頁6。 7 "},
      {{{"A", "一。\n\n[Call _, \"B\"]\n二。" + end}, {"B", pages("頁", 1, 6) + leave}},
       "頁3。",
       {{"A", "一。\n\n[Call _, \"B\"]\n二。" + end},
        {"B", pages("頁", 1, 2) + call + pages("頁", 5, 6) + leave},
        {"PART", pages("頁", 3, 4) + leave}},
       "頁3。 頁4。 頁5。 頁6。 二。7 "},
      {{{"A", pages("頁", 1, 2) + call + pages("頁", 5, 6) + end}, {"PART", count + pages("頁", 3, 4) + leave}},
       "頁3。",
       {{"A", pages("頁", 1, 2) + count + pages("頁", 3, 6) + end}},
       "頁3。 頁4。 頁5。 頁6。 8 "},
      {{{"A", pages("頁", 1, 2) + call + pages("頁", 5, 6) + end}, {"PART", count + pages("頁", 3, 4) + leave}},
       "頁3。",
       {{"A", pages("頁", 1, 2) + count + pages("頁", 3, 6) + end}, {"PART", count + pages("頁", 3, 4) + leave}},
       "頁3。 頁4。 頁5。 頁6。 8 "},
      // A scene that ends with a return goes on only once.
      {{{"A", count + call + pages("頁", 5, 6) + end + "\n\n" + leave}, {"PART", count + pages("頁", 3, 4) + leave}},
       "頁3。",
       {{"A", count + count + pages("頁", 3, 6) + end + "\n\n" + leave}},
       "頁3。 頁4。 頁5。 頁6。 9 "},
      // The called part is also read without a call, behind it.
      {{{"A", "始。\n\n[Call \"part\"]\n次。\n\n*part\n" + pages("頁", 1, 2) + leave}},
       "頁1。",
       {{"A", "始。\n\n[Call \"part\"]\nつぎ。\n\n*part\n" + pages("頁", 1, 2) + leave}},
       "頁1。 頁2。 つぎ。 頁1。 頁2。 "},
      // A question comes right behind the first page.
      {{{"A", "駅に着いた。\n\n" + pages("車", 1, 3)}},
       "駅に着いた。",
       {{"A",
         "駅に着いた。\n\nどうする？\n? 待つ -> wait\n? 歩く -> walk\n*wait\n待った。\n\n[Jump \"on\"]\n*walk\n"
         "歩いた。\n\n*on\n" +
             pages("車", 1, 3)}},
       "駅に着いた。 どうする？ 待った。 車1。 車2。 車3。 "},
  };
  for (const Case& each : cases)
    EXPECT_EQ(pagesAfter(each.before, each.page, each.after), each.pages) << each.page << game.log;
}

// A player's save from the first release, made on the second page of this scene. When it no longer loads, mend what
// reads it; only a change of the scene itself calls for a new one, from SaveSlotFile(0, 1) at this place.
TEST_F(SaveTest, SavesOfTheFirstReleaseLoad) {
  game.settings.config.effectsOn = 0;  // it is remembered all the same
  game.make("HARU.YMG", personFile(40, 80, [](int32_t, int32_t) { return 0xFF804020; }));
  game.scene(
      "A",
      "[SetSceneTitle \"第一章\"][SetBgColor 0x204060, 0][SetSprite 2, \"HARU.YMG\", 1]"
      "[Weather 1, 3, 50, 1, _, 1, 0][FadeInSound \"RAIN.OGG\", 100, 2, 1]あ\n\n[script gold += 5]\n【山田】い\n\n"
      "? 一\n? 二\n\n[PrintNumber gold]");
  game.make("DATA0001.SAV", TemporaryFolder::textOf(OLD_SAVE));
  std::string seen;
  game.at(300, [&] {
    NvsScene& scene = *game.game->scene;
    const SceneState& state = scene.state;
    seen = history() + toUtf8(state.title.view()) + "/" + toUtf8(scene.windows.message().speaker()) + "/" +
           std::string(state.sprites0[2].imageName.view()) + "/" + std::string(scene.sounds.loops()[2].file) + "/" +
           std::to_string(state.backgrounds[0].color) + "/" + std::to_string(state.run.screenEffects[1].kind);
    game.click();
  });
  game.at(1500, [&] { game.click(); });
  EXPECT_EQ(load(), 0) << game.log;
  EXPECT_EQ(game.pages(), "い\n12\n") << game.log;
  EXPECT_EQ(seen, "あ/い/第一章/山田/HARU.YMG/RAIN.OGG/2113632/14") << game.log;
}

// Another one from then, made on the last page of a called scene, which tells of its caller only the offset to return
// to, and of its page the words. Today both stand elsewhere in their files, or in others, or are gone.
TEST_F(SaveTest, CalledScenesOfTheFirstReleaseReturnBehindTheirCall) {
  const std::string called = "新\n\n甲\n\n乙\n\n[Return]";
  const std::pair<std::map<std::string, std::string>, const char*> updates[] = {
      {{{"A", "零\n\n一、そのまえ\n\n[Call \"\", \"B\"]\n二\n\n三"}, {"B", called}}, "乙\n二\n三\n"},
      {{{"A", "零\n\n一\n\n[Call \"\", \"C\"]\n二\n\n三"}, {"C", called}}, "乙\n二\n三\n"},
      {{{"A", "零\n\n一\n\n[Call \"\", \"C\"]\n二\n\n三"}, {"B", "丙\n\n丁\n\n戊\n\n[Return]"}, {"C", called}},
       "乙\n二\n三\n"},
      {{{"A", "零\n\n一\n\n二\n\n三"}, {"B", called}}, "乙\n二\n三\n"},
  };
  for (const auto& [scenes, pages] : updates) {
    game.forgetScenes();
    for (const char* name : {"A", "B", "C"})
      std::filesystem::remove(game.folder.path() + "/game/SCRIPT/" + name + ".TOB");
    for (const auto& [name, source] : scenes) game.scene(name, source);
    game.make("DATA0001.SAV", TemporaryFolder::textOf(OLD_CALL_SAVE));
    for (const uint32_t time : {300, 1500, 2700}) game.at(time, [&] { game.click(); });
    EXPECT_EQ(load(), 0) << game.log;
    EXPECT_EQ(game.pages(), pages) << scenes.at("A") << game.log;
  }
}

// The next version kept the messages around each place. Made on 宿二 of the first text, which has changed since.
TEST_F(SaveTest, SavesOfTheSecondReleaseFindTheirPlaces) {
  constexpr const char* kBefore =
      "一\n\n二\n\n[Call \"inn\"]\n[Call \"shop\"]\n三[PrintNumber gold]\n\n[Return]\n*inn\n宿一\n\n"
      "[script gold += 10]\n宿二\n\n宿三\n\n[Return]\n*shop\n店\n\n[Return]\n";
  constexpr const char* kAfter =
      "零\n\n一\n\n二つ\n\n[Call \"lodge\"]\n[Call \"shop\"]\n三[PrintNumber gold]\n\n[Return]\n*shop\n店\n\n[Return]\n"
      "*lodge\n新\n\n宿一\n\n[script gold += 10]\n宿二\n\n宿三\n\n[Return]\n";
  for (const char* scene : {kBefore, kAfter}) {
    game.scene("A", scene);
    game.make("DATA0001.SAV", TemporaryFolder::textOf(EARLIER_SAVE));
    for (uint32_t time = 300; time < 6000; time += 1200) game.at(time, [&] { game.click(); });
    EXPECT_EQ(load(), 0) << game.log;
    EXPECT_EQ(game.pages(), "宿二\n宿三\n店\n三17\n") << scene << game.log;
  }
}

// --- What must not happen to a player.

TEST_F(SaveTest, DamagedFilesAreRefusedAndChangeNothing) {
  game.scene("A", "あ\n\nい");
  saveAt(200);
  game.at(300, [&] { game.click(); }).at(500, [&] { game.click(); });
  game.read("A");
  const std::string good = game.textOf("DATA0001.SAV");
  ASSERT_GT(good.size(), SaveHeader::kBytes);

  game.add("MAIN", game.variables + "NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"A\")");
  game.at(200, [&] {
    SaveSlots& saves = game.game->saves;
    const std::string path = "DATA0001.SAV";
    EXPECT_EQ(saves.CheckSlotFile(path), 0);
    const auto refused = [&](const std::string& file) {
      Bytes state;
      return readGameState(asBytes(file), state) != 0 || saves.CheckGameState(state) != 0;
    };
    EXPECT_FALSE(refused(good));
    for (size_t at = 0; at < good.size(); at += at < SaveHeader::kBytes - 1 ? 1000 : 1) {
      EXPECT_TRUE(refused(good.substr(0, at))) << at;
      std::string bad = good;
      bad[at] ^= 0x41;
      // In the picture or a text nobody is harmed.
      const bool matters = at >= SaveHeader::kBytes || at < 8;
      EXPECT_TRUE(refused(bad) || !matters) << at;
    }
    game.make(path, good.substr(0, 100));
    EXPECT_EQ(saves.LoadSlotFile(0, 1), kSaveDamaged);
    EXPECT_EQ(saves.LoadSlotFile(0, 2), -1);
    EXPECT_EQ(saves.pendingFile, "");
    game.click();
  });
  game.at(400, [&] { game.click(); });
  game.play();
  EXPECT_EQ(game.pages(), "あ\nい\n");
}

// A save that somebody made to do harm, or another game's.
TEST_F(SaveTest, OddStatesDoNoHarm) {
  game.scene("A", "あ\n\n? 一\n? 二");
  saveAt(500);
  game.at(200, [&] { game.click(); }).at(900, [&] { game.framesLeft = 0; });
  game.read("A");
  Bytes state;
  ASSERT_EQ(readGameState(asBytes(game.textOf("DATA0001.SAV")), state), 0);
  for (size_t at = 0; at + 12 < state.size(); at += 89) {
    Bytes odd = state;
    odd[at] ^= 0xFF;
    ByteWriter sum;  // which fits
    sum.u32(checksum(ByteView(odd).first(odd.size() - 8)));
    std::copy(sum.data().begin(), sum.data().end(), odd.end() - 8);
    game.make("DATA0001.SAV", std::string(asText(writeSaveFile({}, odd))));
    game.framesLeft = 60;
    load();
  }
}

TEST_F(SaveTest, NewVariablesKeepTheirFirstValue) {
  game.scene("A", "[script gold = 50]あ\n\n");
  saveAt(200);
  game.at(300, [&] { game.click(); });
  game.read("A");
  game.variables += "save more = 3\nmore = 4\n";
  game.add("MAIN", game.variables + kLoad + "retNvsExp = gold * 100 + more");
  game.at(300, [&] { game.click(); });
  game.play();
  EXPECT_EQ(game.result(), 5003) << game.log;
}

TEST(SaveFile, MessagesHaveFourLinesOfSeventeenCharacters) {
  const std::pair<std::string, std::string> cases[] = {
      {"", ""},
      {"【山田】\r\n「はい」", "【山田】\r\n「はい」"},
      {"吾輩はここで始めて人間というものを。見た", "吾輩はここで始めて人間というものを\n。見た"},
      {"吾輩はここで始めて人間というもの。\r\n見た", "吾輩はここで始めて人間というもの。\r\n見た"},
      {"一\n二\n三\n四\n五", "一\n二\n三\n四"},
  };
  for (const auto& [message, lines] : cases) {
    SaveHeader header;
    header.message = sjis(message);
    EXPECT_EQ(toUtf8(header.MessageInLines()), lines);
  }
}

// The program saves again and again, tells of each save, and is killed at many moments after the first ones.
TEST(SaveFile, AKilledSaveLeavesTheOldFileOrTheNew) {
  const TemporaryFolder folder;
  const std::string path = folder.path() + "/DATA0001.SAV";
  Bytes saves[2];
  for (int i = 0; i < 2; ++i) {
    SaveHeader header;
    header.title = i ? "one" : "another";
    Bytes state(200'000);
    for (size_t at = 0; at < state.size(); ++at) state[at] = static_cast<uint8_t>(at * at >> (i + 5));
    saves[i] = writeSaveFile(header, state);
  }
  ASSERT_TRUE(replaceFile(*makeHostDisk(), path, saves[0]));
  int seen[2] = {};
  for (int moment = 0; moment < 100; ++moment) {
    int done[2];
    ASSERT_EQ(pipe(done), 0);
    const pid_t program = fork();
    if (program == 0) {
      const auto disk = makeHostDisk();
      for (int i = 1; replaceFile(*disk, path, saves[i % 2]); ++i) (void)!write(done[1], "", 1);
      _exit(1);
    }
    close(done[1]);
    char byte;
    for (int count = moment % 2; count >= 0; --count) ASSERT_EQ(read(done[0], &byte, 1), 1);
    usleep(static_cast<useconds_t>(moment * 97));
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
    close(done[0]);
    const std::string left = TemporaryFolder::textOf(path);
    const bool first = left == asText(saves[0]);
    ASSERT_TRUE(first || left == asText(saves[1])) << moment << ": " << left.size() << " bytes";
    ++seen[first];
  }
  EXPECT_GT(std::min(seen[0], seen[1]), 0);
}

// --- The slots.

TEST_F(SaveTest, ADeletedFolderIsMadeAnew) {
  game.scene("A", "あ");
  game.at(200, [&] {
    game.game->scripts.saveFolder = "SAVEDATA\\";
    EXPECT_EQ(game.game->saves.SaveSlotFile(0, 1), 0);
    game.click();
  });
  game.read("A");
  EXPECT_FALSE(game.textOf("SAVEDATA/DATA0001.SAV").empty());
}

TEST_F(SaveTest, TheRingsTurn) {
  game.scene("A", "あ");
  game.at(200, [&] {
    SaveSlots& saves = game.game->saves;
    const AppConfig& config = game.settings.config;
    std::string path;
    EXPECT_EQ(saves.SlotFilePath(path, 10, -1), 1);
    EXPECT_EQ(saves.SlotFilePath(path, 11, -1), 2);
    for (int i = 0; i < 11; ++i) EXPECT_EQ(saves.SaveSlotFile(10, -1), 0);
    EXPECT_EQ(config.lastAutoSave, 0);
    EXPECT_EQ(saves.SlotFilePath(path, 10, -1), 0);
    EXPECT_TRUE(path.ends_with("DATA1000.SAV")) << path;
    EXPECT_EQ(saves.SaveSlotFile(11, 3), 0);
    EXPECT_EQ(saves.SlotFilePath(path, 11, -1), 2);  // the function keys' slots are not in the ring
    for (const int slot : {5, 6, 7, 8, 9, 5}) {
      EXPECT_EQ(saves.SaveSlotFile(11, -1), 0);
      EXPECT_EQ(config.lastQuickSave, slot);
    }
    EXPECT_TRUE(config.hasSaved);
    game.click();
  });
  game.read("A");
}

// The settings count the slots, but are written only at an orderly end. Whatever has become of them and of the clock,
// the newest save is found, and the next one takes the place of the oldest.
TEST_F(SaveTest, TheNewestSaveOutlivesACrash) {
  enum Marks { kNumbers, kTimes, kCopied };  // what tells the newest; old saves have no numbers
  for (const Marks marks : {kNumbers, kTimes, kCopied}) {
    game.scene("A", "あ");
    AppConfig atEnd;
    const auto fileOf = [](int slot) { return "DATA110" + std::to_string(slot) + ".SAV"; };
    game.at(200, [&] {
      SaveSlots& saves = game.game->saves;
      for (int i = 0; i < 7; ++i) {
        EXPECT_EQ(saves.SaveSlotFile(11, -1), 0);
        if (i == 4) atEnd = game.settings.config;
        sleepFor(60'000);
      }
      game.framesLeft = 0;
    });
    game.read("A");
    // The last two went into the slots 5 and 6.
    namespace fs = std::filesystem;
    const fs::path folder = game.folder.path() + "/game";
    for (int slot = 5; slot < 10; ++slot) {
      const fs::path file = folder / fileOf(slot);
      const auto written = fs::last_write_time(file);
      if (marks != kNumbers) fs::resize_file(file, fs::file_size(file) - kSaveNumberBytes);
      if (marks == kNumbers) fs::last_write_time(file, written - std::chrono::hours(slot));
      if (marks == kTimes) fs::last_write_time(file, written);
      if (marks == kCopied) fs::last_write_time(file, fs::file_time_type() + std::chrono::milliseconds(slot));
    }
    if (marks != kCopied) game.settings.config = atEnd;
    game.framesLeft = 1000;
    game.at(200, [&] {
      SaveSlots& saves = game.game->saves;
      saves.ReadRings();
      EXPECT_EQ(game.settings.config.lastQuickSave, 6) << marks;
      std::string path;
      EXPECT_EQ(saves.SlotFilePath(path, 11, -1), 0);
      EXPECT_TRUE(path.ends_with(fileOf(6))) << marks << path;
      EXPECT_EQ(saves.SaveSlotFile(11, -1), 0);
      EXPECT_EQ(saves.SlotFilePath(path, 11, -1), 0);
      EXPECT_TRUE(path.ends_with(fileOf(7))) << marks << path;
      game.framesLeft = 0;
    });
    game.read("A");
    game.framesLeft = 1000;
    for (int slot = 5; slot < 10; ++slot) fs::remove(folder / fileOf(slot));
    game.settings.config.quickSaveNext = 5;
  }
}

// The one that failed still holds an old save, which is not the newest; the next save tries another slot.
TEST_F(SaveTest, AFailedSaveLeavesTheNewest) {
  game.scene("A", "あ");
  game.at(200, [&] {
    SaveSlots& saves = game.game->saves;
    for (int i = 0; i < 6; ++i) EXPECT_EQ(saves.SaveSlotFile(11, -1), 0);
    const std::string next = game.folder.path() + "/game/DATA1106.SAV";
    std::filesystem::permissions(next, std::filesystem::perms::owner_read);
    EXPECT_EQ(saves.SaveSlotFile(11, -1), 5);
    std::string path;
    saves.SlotFilePath(path, 11, -1);
    EXPECT_TRUE(path.ends_with("DATA1105.SAV")) << path;
    EXPECT_EQ(saves.SaveSlotFile(11, -1), 0);
    saves.SlotFilePath(path, 11, -1);
    EXPECT_TRUE(path.ends_with("DATA1107.SAV")) << path;
    game.click();
  });
  game.read("A");
}

// Also what belongs to all games is safe then, wherever the player keeps it.
TEST_F(SaveTest, ASaveWritesWhatWasRead) {
  namespace fs = std::filesystem;
  const fs::path there = game.folder.make("there.dat", ""), marks = game.folder.path() + "/game/TEXT_LOG.DAT";
  fs::create_directories(marks.parent_path());
  fs::create_symlink(there, marks);
  game.variables += "system seen = 0\nSetSystemDataName(\"SYSTEM.DAT\")\n";
  game.scene("A", "あ\n\n[script seen = 1]い\n\nう");
  std::string before, after, kept;
  game.at(200, [&] { before = TemporaryFolder::textOf(there), game.click(); });
  saveAt(400);
  game.at(500, [&] {
    after = TemporaryFolder::textOf(there);
    kept = game.textOf("SYSTEM.DAT");
    game.framesLeft = 0;
  });
  game.read("A");
  game.end();
  EXPECT_TRUE(before.empty());
  EXPECT_TRUE(after.starts_with("QTRG"));
  EXPECT_FALSE(kept.empty());
  EXPECT_EQ(TemporaryFolder::textOf(there), after);  // nothing was read since
  EXPECT_EQ(game.textOf("SYSTEM.DAT"), kept);
  EXPECT_TRUE(fs::is_symlink(marks));
}

// "Saved" has nothing to say about the story that was loaded.
TEST_F(SaveTest, ALoadEndsTheNotice) {
  game.settings.config.confirmLoading = 1;
  game.drawWindows();
  constexpr int32_t kQuickSave = 67, kQuickLoad = 68;
  game.keys.Bind(kActionQuickSave, 0, kQuickSave);
  game.keys.Bind(kActionQuickLoad, 0, kQuickLoad);
  game.scene("A", "あ\n\nい");
  bool saved = false, loaded = false;
  game.at(200, [&] { game.tap(kQuickSave); });
  game.at(500, [&] { saved = game.game->messageBox.RunningNotice(), game.tap(kQuickLoad); });
  game.at(800, [&] { game.move({580, 405}); }).at(850, [&] { game.click(); });
  game.add("MAIN", game.variables + "NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"A\")");
  game.play();
  loaded = game.result() == static_cast<int32_t>(SceneExit::kLoaded);
  EXPECT_TRUE(saved);
  EXPECT_TRUE(loaded) << game.result() << game.log;
  EXPECT_EQ(game.game->messageBox.RunningNotice(), nullptr);
}

// A player who keeps a slot elsewhere finds all that is done to it there.
TEST_F(SaveTest, LinkedSlotsStayLinked) {
  namespace fs = std::filesystem;
  game.scene("A", "あ");
  game.at(200, [&] {
    SaveSlots& saves = game.game->saves;
    const fs::path there = game.folder.path() + "/there.sav", slot = game.folder.path() + "/game/DATA0001.SAV";
    fs::create_symlink(there, slot);
    EXPECT_EQ(saves.SaveSlotFile(0, 1), 0);
    EXPECT_EQ(saves.SaveSlotFile(0, 2), 0);
    EXPECT_EQ(saves.WriteSlotMessage(0, 2, "もうひとつ"), 0);
    EXPECT_EQ(saves.CopySlotFile(0, 2, 0, 1), 0);
    EXPECT_TRUE(fs::is_symlink(slot));
    EXPECT_TRUE(TemporaryFolder::textOf(there) == game.textOf("DATA0002.SAV"));
    EXPECT_EQ(saves.DeleteSlotFile(0, 1), 0);
    EXPECT_TRUE(fs::exists(there));
    game.click();
  });
  game.read("A");
}

TEST_F(SaveTest, SlotsShowTitleMessagePictureAndDate) {
  game.settings.config.textAsSaveComment = 1;
  game.variables += R"(
shared title = text[44] ""
shared message = text[144] ""
shared date = text[32] ""
shared caption = text[160] ""
shared codes = text[40] ""
function say(code) { FormatText(codes, "%s%d ", codes, code)
 return 0 }
)";
  game.scene("A", "[SetSceneTitle \"第一章\"]\n【山田】はい\n\n");
  saveAt(200);
  game.at(300, [&] { game.click(); });
  game.add("MAIN", game.variables + R"(
NvsStartFrame(0, 0, 0)
NvsRunScript(0, "A")
local picture = CreateSurface(132, 74, 32)
say(ReadSlotInfo(0, 1, picture, title, message, date, 1))
say(ReadSlotInfo(0, 1, GetScreenImage(), 0, 0, 0, 0))
say(ReadSlotInfo(0, 2, 0, 0, 0, 0, 0))
say(GetSlotCaption(caption, 0, 1, 0))
say(CopySlot(0, 1, 0, 7))
say(WriteSlotMessage(0, 7, "よかった"))
say(ReadSlotInfo(0, 7, 0, 0, caption, 0, 0))
say(DeleteSlot(0, 7))
say(DeleteSlot(0, 7))
say(SetLoadSlot(0, 7))
say(SetLoadSlot(0, 1))
FormatText(message, "%s/%s/%s/%s/%s", title, message, date, caption, codes)
retNvsExp = message
)");
  game.play();
  EXPECT_EQ(game.text(), "第一章/【山田】\nはい/2021/01/01(金) 00:00/よかった/0 1 -1 0 0 0 0 0 1 1 0 ") << game.log;
}

// A page that is longer than the window is read in turns, and its first words may be gone already.
TEST_F(SaveTest, ASlotTellsWhatWasSeen) {
  game.settings.config.textAsSaveComment = 1;
  game.scene("A", "【山田】一\n　二\n三\n四\n[SetFont 30]五\n　六\n\n七");
  game.at(300, [&] { game.click(); });
  saveAt(600);
  game.at(700, [&] { game.framesLeft = 0; });
  game.read("A");
  SaveSlots::SlotInfo info;
  ASSERT_EQ(game.game->saves.ReadSlotInfo(info, 0, 1), 0);
  EXPECT_EQ(toUtf8(info.header.message.view()), "【山田】\n五六");
}

// --- The way back to the last choice.

TEST_F(SaveTest, APlayerGoesBackToHisLastChoice) {
  game.settings.config.confirmBackToChoice = 0;
  game.scene("A", "? 一\n? 二\n\n[PrintNumber answer]\n\n終");
  game.add("MAIN", game.variables + R"(
NvsStartFrame(0, 0, 0)
NvsRunScript(0, "A")
while retNvsExp == 3 {
  RestoreHeldState()
  NvsRunScript(-1, 0)
}
)");
  const auto choose = [&](int32_t which) {
    Point place;
    game.game->scene->windows.choices().GetItemPointerPos(which, place);
    game.move({place.x - 20, place.y});
  };
  constexpr int32_t kBackspace = 14;
  game.keys.Bind(kActionPreviousChoice, 0, kBackspace);
  for (const uint32_t round : {0, 2000}) {
    game.at(round + 400, [&, round] { choose(round == 0 ? 1 : 0); });
    game.at(round + 500, [&] { game.click(); });
    game.at(round + 1500, [&, round] { round == 0 ? game.tap(kBackspace) : game.click(); });
  }
  game.at(4000, [&] { game.click(); });
  game.play();
  EXPECT_EQ(game.pages(), "1\n0\n終\n") << game.log;
}

// After an update the question may be gone: he hears that and reads on.
TEST_F(SaveTest, TheWayBackMayBeGone) {
  game.settings.config.confirmBackToChoice = 0;
  constexpr int32_t kBackspace = 14;
  game.keys.Bind(kActionPreviousChoice, 0, kBackspace);
  game.scene("A", "? 一\n? 二\n\n[Jump \"\", \"B\"]").scene("B", "甲\n\n乙");
  game.at(400, [&] { game.click(); });
  saveAt(1500);
  game.at(1600, [&] { game.framesLeft = 0; });
  game.read("A");
  std::filesystem::remove(game.folder.path() + "/game/SCRIPT/A.TOB");
  game.forgetScenes();
  game.scene("B", "甲\n\n乙");
  game.framesLeft = 3000;
  bool told = false;
  game.at(500, [&] { game.tap(kBackspace); });
  game.at(700, [&] { told = game.game->messageBox.RunningNotice() != nullptr; });
  game.at(800, [&] { game.click(); }).at(1200, [&] { game.click(); });
  EXPECT_EQ(load(), 0) << game.log;
  EXPECT_TRUE(told);
  EXPECT_EQ(game.pages(), "甲\n乙\n") << game.log;
}

// What a script holds for itself is no way back for the player, before he has chosen: also not in a save.
TEST_F(SaveTest, OnlyAChoiceLightsTheWayBack) {
  game.scene("A", "[script HoldState()]甲\n\n乙\n? 一\n? 二\n\n丙");
  const auto light = [&] { return game.game->scene->bar.state(BarButton::kPreviousChoice); };
  for (const auto& [time, lit] : {std::pair(300u, ButtonLight::kDisabled), std::pair(2600u, ButtonLight::kEnabled)}) {
    for (const uint32_t click : {400, 800, 1600}) game.at(click, [&] { game.click(); });
    saveAt(time);
    game.at(time + 50, [&] {
      EXPECT_EQ(light(), lit);
      game.framesLeft = 0;
    });
    game.read("A");
    game.framesLeft = 100;
    ButtonLight loaded = ButtonLight::kOn;
    game.at(300, [&] { loaded = light(); });
    EXPECT_EQ(load(), 0) << game.log;
    EXPECT_EQ(loaded, lit);
    game.framesLeft = 3000;
  }
}

}  // namespace
}  // namespace vn
