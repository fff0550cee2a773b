// What the game asks and tells the player in its own picture, and how he answers with mouse and keys.
#include "framework/ui_container.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/stage_canvas.h"
#include "objects/windows/choice_menu.h"
#include "scenario/scene_reader.h"
#include "scenario/screens/message_box.h"

namespace vn {
namespace {

constexpr int32_t kEscape = 1, kF2 = 60, kShift = 42, kMenuKey = 50, kLeft = 203;

struct ScreensTest : testing::Test {
  ScreensTest() {
    game.settings.config.unreadAtOnce = 1;
    for (bool& enabled : game.window.enabled) enabled = true;
    game.drawWindows();
    game.keys.Bind(kActionCancel, 0, kEscape);
    game.keys.Bind(kActionSystemMenu, 0, kMenuKey);
    game.scene("A", "あ\n\nい\n\nう");
  }
  // The control that reports this number.
  Point placeOf(int32_t id) {
    Point place{-1, -1};
    game.game->controls.findChild([&](UiObject& child) {
      if (child.GetId() != id) return false;
      place = {child.GetX() + child.GetWidth() / 2, child.GetY() + child.GetHeight() / 2};
      return true;
    });
    return place;
  }
  void answer(uint32_t time, int32_t id) {
    game.at(time, [=, this] { game.move(placeOf(id)); });
    game.at(time + 64, [this] { game.click(); });
  }
  void readTheRest(uint32_t from) {
    for (int i = 0; i < 3; ++i) game.at(from + 200 * i, [this] { game.click(); });
  }

  SceneReader game;
};

TEST_F(ScreensTest, QuestionsAreAnsweredByMouseAndKeys) {
  using Box = MessageBoxWindow;
  struct Case {
    Box::Question question;
    std::function<void()> act;
    int answer;
  };
  const Case cases[] = {
      {{.kind = Box::Kind::kYesNo, .text = "?"}, [&] { answer(game.time() + 300, 1); }, 1},
      {{.kind = Box::Kind::kYesNo, .text = "?"}, [&] { answer(game.time() + 300, 0); }, 0},
      {{.kind = Box::Kind::kOkCancel, .text = "?"}, [&] { game.at(game.time() + 300, [&] { game.tap(kEscape); }); }, 0},
      {{.text = "!", .defaultButton = 0},
       [&] { game.at(game.time() + 700, [&] { game.tap(SceneReader::kDecideKey); }); },
       1},
      {{.kind = Box::Kind::kYesNo, .text = "?", .underPointer = true},
       [&] { game.at(game.time() + 300, [&] { game.click(); }); },
       0},  // the second button came to the pointer
      {{.kind = Box::Kind::kYesNo, .text = "?", .underPointer = true},
       [&] {
         game.at(game.time() + 220, [&] { game.click(); });  // nobody can have read it
         answer(game.time() + 500, 1);
       },
       1},
      {{.kind = Box::Kind::kYesNo, .text = "?"},
       [&] {
         game.game->pointer.Park();  // he uses the keys, and finds it lit
         game.at(game.time() + 300, [&] { game.tap(SceneReader::kDecideKey); });
       },
       0},
      {{.kind = Box::Kind::kYesNo, .text = "?"},
       [&] {
         game.move({600, 100});  // the mouse rests there, but a key has asked
         game.tap(kF2);
         game.RunFrame();
         game.at(game.time() + 300, [&] { game.tap(SceneReader::kDecideKey); });
       },
       0},
      {{.kind = Box::Kind::kYesNo, .text = "?", .underPointer = true},
       [&] {
         game.tap(kF2);  // as if nothing were lit yet
         game.RunFrame();
         game.at(game.time() + 300, [&] { game.tap(kLeft); });
         game.at(game.time() + 400, [&] { game.tap(SceneReader::kDecideKey); });
       },
       1},
      {{.kind = Box::Kind::kYesNo, .text = "?", .defaultButton = 0},
       [&] {
         game.tap(kF2);
         game.RunFrame();
         game.at(game.time() + 60, [&] { game.tap(SceneReader::kDecideKey); });  // while the box opens
       },
       1},
      {{.text = "!"}, [&] { game.framesLeft = 5; }, Box::kUnwinds},
  };
  for (const Case& each : cases) {
    game.framesLeft = 10000;
    int answer = -9;
    size_t before = 0, after = 1;
    game.at(200, [&] {
      before = game.game->controls.children().size();
      each.act();
      answer = game.game->messageBox.ShowModal(each.question);
      after = game.game->controls.children().size();
    });
    readTheRest(2000);
    game.read("A");
    EXPECT_EQ(answer, each.answer) << &each - cases;
    EXPECT_EQ(before, after);
  }
}

TEST_F(ScreensTest, BoxesStayOnTheScreen) {
  for (const Point pointer : {Point{2, 2}, Point{1270, 10}, Point{5, 715}, Point{1270, 710}}) {
    game.move(pointer);
    Point buttons[2];
    game.at(200, [&] {
      game.at(500, [&] {
        for (const int32_t id : {0, 1}) buttons[id] = placeOf(id);
        game.tap(kEscape);
      });
      game.game->messageBox.ShowModal({.kind = MessageBoxWindow::Kind::kYesNo, .text = "?", .underPointer = true});
      game.framesLeft = 0;
    });
    game.read("A");
    game.framesLeft = 10000;
    for (const Point& button : buttons) EXPECT_TRUE((Rect{50, 12, 1230, 708}.contains(button))) << button.x;
  }
}

TEST_F(ScreensTest, ANoticeComesAndGoes) {
  game.at(200, [&] {
    MessageBoxWindow& box = game.game->messageBox;
    EXPECT_EQ(box.ShowNotice("one", 0), 0);
    const TimedTask* first = box.RunningNotice();
    EXPECT_TRUE(first);
    EXPECT_EQ(box.ShowNotice("two", 0), 0);
    EXPECT_NE(box.RunningNotice(), first);
  });
  uint32_t seen = 0;
  game.every([&] {
    for (const DrawListEntry& entry :
         game.game->scene ? game.game->scene->windowList()->entries() : std::vector<DrawListEntry>()) {
      if (entry.node->id != kNotInSaves || !entry.node->IsVisible() || entry.node->GetOpacity() != 255) continue;
      ++seen;
      EXPECT_EQ(dynamic_cast<Sprite*>(entry.node)->image()->GetPixel(0, 0) >> 24, 255u);  // it stands over buttons
    }
  });
  game.at(3000, [&] { EXPECT_FALSE(game.game->messageBox.RunningNotice()); });
  readTheRest(3100);
  game.read("A");
  EXPECT_NEAR(seen * 16, 1200, 40);  // milliseconds at its place
}

TEST_F(ScreensTest, ANoticeDoesNotFollowThePlayerToTheTitle) {
  game.at(200, [&] { EXPECT_EQ(game.game->messageBox.ShowNotice("saved", 0), 0); });
  game.at(400, [&] { game.stop.ReturnToTitle(); });
  game.read("A");
  EXPECT_FALSE(game.game->messageBox.RunningNotice());
}

// Its buttons may stand, be hidden, or be put aside meanwhile; nothing of the screens over the story is left to click.
TEST(TitleTest, KeepsItsButtonsWhenThePlayerComesBack) {
  const std::string add = R"(
    local button
    SetControlCanvas(GetScreenImage())
    button = CreatePushButton(0, 0, 90, 40, 0, -1, -1, 0)
    AddControl(button, -1)
    SetControlId(button, )";
  for (const char* before : {"", "SetControlVisible(button, 0)", "SaveControls()"}) {
    for (const char* screen : {"", "SaveControls()", "RestoreControls()"}) {
      SceneReader game;
      game.add("MAP", screen + add + "8)\nwhile 1 { yield }");
      game.scene("A", "[script call \"MAP\"]");
      game.add("MAIN", "SetScreenImage(CreateOverlayCanvas(1280, 720, 32, 1))" + add + "7)\n" + before +
                           "\nNvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"A\")\nEndNvsFrame()\nRestoreControls()\nyield");
      game.at(400, [&] { game.stop.ReturnToTitle(); });
      game.play();
      const std::vector<UiObject*>& left = game.game->controls.children();
      ASSERT_EQ(left.size(), 1u) << before << screen << game.log;
      EXPECT_EQ(left[0]->GetId(), 7) << before << screen;
    }
  }
}

// --- Quick saves and loads.

constexpr const char* kMain = R"(
NvsStartFrame(0, 0, 0)
NvsRunScript(0, "A")
while retNvsExp == 2 {
  LoadSlot(-1, 0)
  NvsRunScript(-1, 0)
}
)";

TEST_F(ScreensTest, FunctionKeysSaveAndLoadTheirSlots) {
  game.settings.config.noWaits = 1;
  game.add("MAIN", game.variables + kMain);
  game.at(200, [&] { game.hold(kShift), game.tap(kF2); }).at(232, [&] { game.let(kShift); });
  game.at(400, [&] { game.click(); });
  game.at(600, [&] { game.tap(kF2); });  // asks
  answer(1000, 1);
  game.at(1800, [&] { game.tap(kF2); });
  answer(2200, 0);  // no: the page stays
  readTheRest(3000);
  game.play();
  EXPECT_EQ(game.pages(), "あ\nい\nあ\nい\nう\n") << game.log;
  EXPECT_FALSE(game.textOf("DATA1101.SAV").empty());
}

TEST_F(ScreensTest, WhatCannotBeLoadedLeavesTheScene) {
  game.make("DATA1105.SAV", "KSV0");
  game.add("MAIN", game.variables + kMain);
  game.at(200, [&] { game.tap(kF2); });  // there is none
  game.at(300, [&] {
    EXPECT_TRUE(game.game->messageBox.RunningNotice());
    EXPECT_EQ(game.game->scene->bar.BarAction(static_cast<int32_t>(BarButton::kQuickLoad)), BarResult::kKeepWaiting);
  });
  readTheRest(500);
  game.play();
  EXPECT_EQ(game.pages(), "あ\nい\nう\n");
}

// From the page on that follows.
TEST_F(ScreensTest, AScriptForbidsSavesInTheMiddleOfAScene) {
  game.scene("A", "あ\n\n[script SetAppSetting(8, 0)]\nい\n\n[script SetAppSetting(8, 1)]\nう");
  bool saved[2] = {};
  for (const uint32_t page : {0, 1}) {
    game.at(200 + 1000 * page, [&] { game.click(); });
    game.at(400 + 1000 * page, [&] { game.hold(kShift), game.tap(kF2); });
    game.at(700 + 1000 * page, [&, page] { game.let(kShift), saved[page] = !game.textOf("DATA1101.SAV").empty(); });
  }
  game.at(3000, [&] { game.click(); });
  game.read("A");
  EXPECT_FALSE(saved[0]);
  EXPECT_TRUE(saved[1]);
}

// --- The system menu.

TEST_F(ScreensTest, AutoPlayWaitsAnewBehindTheMenu) {
  game.settings.config.autoPlayWait = 1000;
  game.tap(SceneReader::kAutoPlayKey);
  game.at(800, [&] { game.tap(kMenuKey); });
  game.at(1200, [&] { game.tap(kEscape); });
  game.read("A");
  int32_t second = 0;
  EXPECT_EQ(std::sscanf(game.told().c_str() + game.told().find('\n') + 1, "い %d", &second), 1) << game.told();
  EXPECT_NEAR(second, 1200 + 1000 + 150, 100);
}

TEST_F(ScreensTest, TheMenuDoesWhatTheBarDoes) {
  constexpr int32_t kAutoPlay = 0, kQuickSave = 7, kTitle = 10, kQuit = 11;
  game.at(200, [&] { game.tap(kMenuKey); });
  answer(500, kAutoPlay);
  game.at(900, [&] {
    EXPECT_TRUE(game.game->scene->state.run.autoPlay);
    game.game->scene->run.SetAutoPlay(false);
    game.tap(kMenuKey);
  });
  answer(1200, kQuickSave);
  game.at(1700, [&] {
    EXPECT_FALSE(game.textOf("DATA1105.SAV").empty());
    game.tap(kMenuKey);
  });
  game.at(2000, [&] { game.move({10, 10}); });
  game.at(2100, [&] { game.click(); });  // beside it: it goes, and the page stays
  game.at(2500, [&] { game.tap(kMenuKey); });
  answer(2800, kTitle);
  answer(3400, 1);
  EXPECT_EQ(game.read("A"), 1) << game.log;
  EXPECT_EQ(game.pages(), "あ\n");
  EXPECT_EQ(game.game->widgets.size(), 0u);

  game.at(200, [&] { game.tap(kMenuKey); });
  answer(500, kQuit);
  answer(1100, 1);
  game.read("A");
  EXPECT_TRUE(game.stop.ends());
}

// --- The text history.

class HistoryTest : public ScreensTest {
 public:
  HistoryTest() {
    for (int i = 0; i < 30; ++i) story += "【山田】\nページ" + std::to_string(i) + "\n\n";
    game.scene("A", story + "? 一\n? 二");
    game.hold(SceneReader::kControl);
    game.at(600, [&] { game.let(SceneReader::kControl); });
    game.keys.Bind(kActionTextHistory, 0, kHistoryKey);
    game.at(1000, [&] { game.tap(kHistoryKey); });
  }
  // The text layer of the history, as far as it is written: equal texts look equal.
  uint32_t look() {
    DibSurface& canvas = game.game->scene->windows.panel().canvas();
    return checksum({canvas.GetPixels(), static_cast<size_t>(canvas.GetPitch()) * canvas.GetHeight()});
  }
  bool open() { return game.game->scene->windows.panel().sprite().list() != nullptr; }

  static constexpr int32_t kHistoryKey = 35, kHome = 199, kPageUp = 201, kEnd = 207, kPageDown = 209;
  std::string story;
};

TEST_F(HistoryTest, ScrollsByWheelAndKeys) {
  std::vector<uint32_t> looks;
  uint32_t time = 1500;
  const auto step = [&](std::function<void()> act) {
    game.at(time, [&, act] { looks.push_back(look()), act(); });
    time += 100;
  };
  step([&] { game.wheel(1); });
  step([&] { game.wheel(-1); });
  step([&] { game.tap(kPageUp); });
  step([&] { game.tap(kPageDown); });
  step([&] { game.tap(kHome); });
  step([&] { game.tap(kPageUp); });
  step([&] { game.tap(kEnd); });
  step([&] { game.wheel(-1); });  // at the end this closes it
  game.at(time + 400, [&] {
    EXPECT_FALSE(open());
    EXPECT_TRUE(game.game->scene->windows.choices().IsVisible());
    game.framesLeft = 0;
  });
  game.read("A");
  ASSERT_EQ(looks.size(), 8u);
  EXPECT_NE(looks[1], looks[0]);
  EXPECT_EQ(looks[2], looks[0]);
  EXPECT_NE(looks[3], looks[1]);
  EXPECT_EQ(looks[4], looks[0]);
  EXPECT_NE(looks[5], looks[3]);
  EXPECT_EQ(looks[6], looks[5]);
  EXPECT_EQ(looks[7], looks[0]);
}

TEST_F(HistoryTest, OpensAtOnceAsOftenAsThePlayerWishes) {
  uint8_t opacity[2] = {};
  const auto look = [&](int time) { opacity[time] = game.game->scene->windows.panel().sprite().GetOpacity(); };
  game.at(1500, [&] { look(0), game.tap(kEscape); });
  game.at(2000, [&] { game.settings.config.menusAtOnce = 1, game.tap(kHistoryKey); });
  game.at(2100, [&] { look(1), game.framesLeft = 0; });
  game.read("A");
  EXPECT_EQ(opacity[0], 255);
  EXPECT_EQ(opacity[1], 255);
}

// As the text of a page does.
TEST_F(HistoryTest, ComesBackAfterALookAtTheScene) {
  const std::function<void()> ways[] = {[&] { game.tap(SceneReader::kHideKey); }, [&] { game.click(); },
                                        [&] { game.tap(SceneReader::kDecideKey); }};
  std::string seen;
  const auto look = [&] { seen += open() && game.game->scene->windows.panel().sprite().IsVisible() ? '+' : '-'; };
  uint32_t time = 1500;
  for (const auto& way : ways) {
    game.at(time, [&] { look(), game.tap(SceneReader::kHideKey); });
    game.at(time + 500, [&] { look(), way(); });
    time += 1000;
  }
  game.at(time, [&] { look(), game.framesLeft = 0; });
  game.read("A");
  EXPECT_EQ(seen, "+-+-+-+");
}

// Pictures are kept behind voiced pages. Those before show the next one, too.
TEST_F(ScreensTest, AnyPassageOfTheHistoryShowsItsPicture) {
  constexpr int32_t kHistoryKey = 35, kFirstPassage = 1, kLastPassage = 3;
  game.scene("A", "[SetBgColor 0xFF0000]\n一\n\n【山田|YMD_1】\n二\n\n[SetBgColor 0x00FF00]\n三\n\n四");
  game.keys.Bind(kActionTextHistory, 0, kHistoryKey);
  for (int i = 0; i < 2; ++i) game.at(300 + 200 * i, [&] { game.click(); });
  game.at(1000, [&] { game.tap(kHistoryKey); });
  std::vector<uint32_t> seen;
  const auto look = [&] {
    DibSurface picture;
    picture.Create(1280, 720, 32, kPlainSurface);
    game.game->scene->page(0)->GetStage()->ComposeInto(&picture, 0, 0, true);
    seen.push_back(picture.GetPixel(5, 5) & 0xFFFFFF);
  };
  answer(1500, kLastPassage);
  game.at(1700, look);
  answer(1800, kFirstPassage);
  game.at(2000, [&] { look(), game.framesLeft = 0; });
  game.read("A");
  EXPECT_EQ(seen, (std::vector<uint32_t>{0x00FF00, 0xFF0000}));
}

TEST_F(ScreensTest, LongChoicesTakeSeveralLinesOfTheHistory) {
  constexpr int32_t kHistoryKey = 35, kLine = 41;
  std::string choice;
  for (int i = 0; i < 10; ++i) choice += "ながい選択肢";
  game.scene("A", "? " + choice + "\n? 二\n\nあ");
  game.keys.Bind(kActionTextHistory, 0, kHistoryKey);
  int32_t height = 0;
  game.at(500, [&] { game.tap(SceneReader::kDecideKey); }).at(1500, [&] { game.tap(kHistoryKey); });
  game.at(2000, [&] {
    game.game->controls.findChild([&](UiObject& child) {
      if (child.GetId() == 1) height = child.GetHeight();
      return child.GetId() == 1;
    });
    game.framesLeft = 0;
  });
  game.read("A");
  EXPECT_NEAR(height, 4 * kLine, 4);  // the tails of letters need some more
}

TEST_F(HistoryTest, ClosesInEveryWay) {
  const std::function<void()> ways[] = {[&] { game.tap(kEscape); }, [&] { answer(game.time() + 16, 0); },  // its button
                                        [&] { game.framesLeft = 1; }};
  for (const auto& way : ways) {
    game.framesLeft = 10000;
    bool wasOpen = false, isOpen = true;
    game.hold(SceneReader::kControl);
    game.at(600, [&] { game.let(SceneReader::kControl); }).at(1000, [&] { game.tap(kHistoryKey); });
    game.at(1500, [&] { wasOpen = open(), way(); });
    game.at(2200, [&] { game.framesLeft = 0; });
    game.read("A");
    isOpen = open();
    EXPECT_TRUE(wasOpen);
    EXPECT_FALSE(isOpen);
    EXPECT_TRUE(game.window.enabled[static_cast<int>(MenuCommand::kSave)]);
  }
}

}  // namespace
}  // namespace vn
