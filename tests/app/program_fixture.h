// The whole program on the offline platform, with a small game that a test changes as it needs:
//
//   program.game.scripts["MAIN"] = "yield";
//   program.endAt(500);
//   EXPECT_EQ(program.play(), 0);
//
// Times are milliseconds after the first frame. The game's folder and the player's stay for the next play().
#pragma once

#include <gtest/gtest.h>

#include <utility>

#include "app/game_app.h"
#include "gamekit/new_game.h"
#include "platform/offline/offline.h"
#include "platform/temporary_folder.h"

namespace vn {

class Program {
 public:
  Program() {
    options.home = folder.path() + "/home";
    std::filesystem::create_directories(options.home);
  }

  void at(uint32_t time, std::function<void()> work) { plans_.emplace_back(time, std::move(work)); }
  void endAt(uint32_t time) {  // the session, which asks no question
    at(time, [this] { platform->put({.kind = WindowEvent::kSessionEnd}); });
  }

  // Answers the program's exit code. The plans and answers are used up.
  int play() {
    gamekit::writeGame(gameFolder, game);
    if (spoil) spoil();
    platform = makeOfflinePlatform(options);
    events.clear();
    platform->onHappening([this](const OfflinePlatform::Happening& what) {
      if (what.kind == OfflinePlatform::Happening::kDialog) {
        events += toUtf8(what.text) + " [" + toUtf8(what.answer) + "]\n";
        if (onDialog) onDialog();
      }
      if (what.kind == OfflinePlatform::Happening::kFrame && onFrame) onFrame();
    });
    constexpr uint32_t kLongest = 60'000;
    at(kLongest, [this] {
      ADD_FAILURE() << "the program does not end";
      app->stop.Quit();
    });
    for (auto& [time, work] : std::exchange(plans_, {})) platform->at(time, std::move(work));
    for (const std::string& answer : std::exchange(answers, {})) platform->answer(fromUtf8(answer));
    int code;
    {
      GameApp running(*platform);
      app = &running;
      code = running.Run({"/L" + gameFolder});
    }
    platform.reset();
    return code;
  }
  uint32_t pixel() const { return platform->window().shownPicture().at(0); }
  bool has(const std::string& name) const { return std::filesystem::exists(folder.path() + "/" + name); }
  std::string textOf(const std::string& name) const { return TemporaryFolder::textOf(folder.path() + "/" + name); }

  TemporaryFolder folder;  // with "game" and "home"
  const std::string gameFolder = folder.path() + "/game";
  gamekit::NewGame game;
  std::function<void()> spoil;  // changes the game's files before it starts
  std::function<void()> onFrame, onDialog;
  std::vector<std::string> answers;
  OfflineOptions options;
  std::unique_ptr<OfflinePlatform> platform;  // during play(), like the next
  GameApp* app = nullptr;
  std::string events;  // every dialog with its answer, in UTF-8

 private:
  std::vector<std::pair<uint32_t, std::function<void()>>> plans_;
};

}  // namespace vn
