// Saves of the sample game, made all over its story, lead back to the same pictures, sounds and next pages.
#include <gtest/gtest.h>

#include <filesystem>

#include "app/game_app.h"
#include "objects/windows/choice_menu.h"
#include "platform/encoding.h"
#include "platform/offline/offline.h"
#include "platform/temporary_folder.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {
namespace {

using Picture = std::vector<uint32_t>;

// What the player has before him once everything has come to rest.
struct Moment {
  std::string text;  // or the choices
  Picture picture;
  int32_t music = 0;
  std::string loops;
};

// The marks behind pages go on for ever: a small place may differ.
int differences(const Picture& a, const Picture& b) {
  constexpr int32_t kWidth = 1280, kMark = 32;
  if (a.size() != b.size()) return -1;
  int count = 0;
  int32_t left = kWidth, right = 0;
  size_t top = a.size(), bottom = 0;
  for (size_t i = 0; i < a.size(); ++i) {
    if (((a[i] ^ b[i]) & 0xFFFFFF) == 0) continue;
    ++count;
    left = std::min(left, static_cast<int32_t>(i % kWidth));
    right = std::max(right, static_cast<int32_t>(i % kWidth));
    top = std::min(top, i / kWidth);
    bottom = std::max(bottom, i / kWidth);
  }
  return count > 0 && right - left < kMark && bottom - top < kMark ? 0 : count;
}

class Player {
 public:
  explicit Player(const std::string& theFolder) : folder_(theFolder) {
    platform = makeOfflinePlatform({.home = folder_ + "/home"});
  }
  // `act` is called four times a second until it answers false.
  void play(std::function<bool()> act) {
    GameApp running(*platform);
    app = &running;
    bool goesOn = true;
    constexpr uint32_t kLongest = 1'200'000;
    platform->at(kLongest, [&] { goesOn = false, app->stop.Quit(); });
    for (uint32_t time = 250; time < kLongest; time += 250)
      platform->at(time, [&] {
        if (goesOn && app->game) goesOn = act();
        if (!goesOn) app->stop.Quit();
      });
    running.Run({"/L" + folder_ + "/game"});
    app = nullptr;
  }

  NvsScene* scene() {
    return app->game->scene && app->game->scene->windows.created() ? app->game->scene.get() : nullptr;
  }
  void click() {
    for (const auto kind : {WindowEvent::kButtonDown, WindowEvent::kButtonUp})
      platform->put({.kind = kind, .code = 0, .position = hand});
  }
  void move(Point place) { platform->put({.kind = WindowEvent::kPointer, .position = hand = place}); }
  void pointAtChoice() {  // the first
    Point place;
    scene()->windows.choices().GetItemPointerPos(0, place);
    move({place.x - 20, place.y});
  }
  void tap(int32_t key) {
    for (const auto kind : {WindowEvent::kKeyDown, WindowEvent::kKeyUp}) platform->put({.kind = kind, .code = key});
  }

  std::string text() {
    NvsScene* shown = scene();
    if (!shown) return {};
    if (shown->windows.choices().IsVisible()) return "?" + shown->windows.choices().items()[0].text;
    const NvsTextWindow& message = shown->windows.message();
    return message.IsVisible() ? message.pageText() : std::string();
  }
  Moment moment() {
    Moment now{.text = text(), .picture = platform->window().shownPicture(), .music = app->game->musicNumber};
    for (const SceneSounds::Loop& loop : scene()->sounds.loops()) now.loops += loop.file + "/";
    return now;
  }

  std::unique_ptr<OfflinePlatform> platform;
  GameApp* app = nullptr;
  Point hand{640, 420};

 private:
  const std::string folder_;
};

constexpr int kEach = 3;  // pages between two saves; one is that of the question

TEST(DemoSaves, LeadBackToWhatWasSeenAndHeard) {
  const TemporaryFolder folder;
  std::filesystem::copy(DEMO_GAME, folder.path() + "/game");

  // The story once, with a save on some pages as soon as they appear: while they are written, and people still come.
  std::vector<Moment> story;
  {
    Player reader(folder.path());
    std::string last;
    int calm = 0;
    reader.play([&] {
      const std::string text = reader.text();
      if (text.empty()) return true;
      if (text != std::exchange(last, text)) {
        calm = 0;
        const auto number = static_cast<int32_t>(story.size());
        if (number % kEach == 1) {
          EXPECT_EQ(reader.app->game->saves.SaveSlotFile(0, number / kEach), 0);
        }
        return true;
      }
      if (reader.scene()->windows.message().revealing()) return true;
      ++calm;
      if (calm == 7 && text[0] == '?') {  // the title, the question, and the title again
        if (story.size() > 1 && text == story[0].text) return false;
        reader.pointAtChoice();
      }
      if (calm < 8) return true;
      story.push_back(reader.moment());
      reader.click();
      last.clear();
      return true;
    });
  }
  ASSERT_GT(story.size(), 60u);

  // Then every save, from the title, and the page behind it.
  Player reader(folder.path());
  const std::string saves = folder.path() + "/game/SAVEDATA/";
  size_t slot = 0, questions = 0;
  int steps = 0, wrong = 0;
  const auto compare = [&](size_t number) {
    const Moment now = reader.moment();
    const Moment& before = story[number];
    EXPECT_EQ(toUtf8(now.text), toUtf8(before.text)) << number;
    EXPECT_EQ(now.music, before.music) << number << toUtf8(now.text);
    EXPECT_EQ(now.loops, before.loops) << number << toUtf8(now.text);
    const int different = differences(now.picture, before.picture);
    EXPECT_EQ(different, 0) << number << toUtf8(now.text);
    wrong += different != 0;
  };
  reader.play([&] {
    constexpr int32_t kF1 = 59;
    if (!reader.scene()) return true;
    reader.app->settings.config.confirmLoading = 0;
    if (++steps == 12) {
      if (slot * kEach + 2 >= story.size() || wrong > 3) return false;
      std::filesystem::copy_file(saves + "DATA00" + (slot < 10 ? "0" : "") + std::to_string(slot) + ".SAV",
                                 saves + "DATA1100.SAV", std::filesystem::copy_options::overwrite_existing);
      reader.move({640, 420});
      reader.tap(kF1);
    }
    if (steps == 28 && reader.text()[0] == '?') reader.pointAtChoice();
    if (steps == 30) {
      compare(slot * kEach + 1);
      questions += reader.text()[0] == '?';
      reader.click();
    }
    if (steps == 60) {
      compare(slot++ * kEach + 2);
      steps = 0;
    }
    return true;
  });
  EXPECT_GE(slot, 20u);
  EXPECT_EQ(questions, 1u);
}

}  // namespace
}  // namespace vn
