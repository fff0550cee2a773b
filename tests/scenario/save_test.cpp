// Saves: what comes back, where the story goes on, and what damaged, foreign or half written files do.
#include "objects/windows/choice_menu.h"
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

}  // namespace
}  // namespace vn
