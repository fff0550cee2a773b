// Somebody who reads the sample game on the offline platform, from the title to an end and back: turns each page once
// it is written, chooses, and looks up at some pages.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "app/game_app.h"
#include "framework/settings_files.h"
#include "objects/windows/choice_menu.h"
#include "platform/encoding.h"
#include "platform/offline/offline.h"
#include "platform/temporary_folder.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {

class DemoReader {
 public:
  int32_t answer = 0;              // to the question in the middle of the story
  std::vector<std::string> looks;  // parts of pages, in UTF-8
  uint32_t longest = 600'000;      // milliseconds; then the program is told to end
  std::function<void()> onFrame;
  bool nativeCode = false;  // scripts run as machine code

  std::map<std::string, std::vector<uint32_t>> seen;  // the screen at `looks`, and at "title"
  std::vector<uint32_t> screen() { return platform_->window().shownPicture(); }

  // From the start of the program to its end, which is chosen in the title's menu. Answers the exit code.
  int read(const std::string& game) {
    const TemporaryFolder folder;
    std::filesystem::copy(game, folder.path() + "/game");
    if (nativeCode) {
      Settings settings;
      std::string saves;
      readUserFile(asBytes(folder.textOf(folder.path() + "/game/USER.CFG")), settings, saves);
      settings.game.nativeCode = 1;
      folder.make("game/USER.CFG", std::string(asText(writeUserFile(settings, saves))));
    }
    platform_ = makeOfflinePlatform({.home = folder.path() + "/home"});
    platform_->onHappening([this](const OfflinePlatform::Happening& what) {
      if (what.kind == OfflinePlatform::Happening::kFrame && onFrame) onFrame();
    });
    GameApp app(*platform_);
    app_ = &app;
    for (uint32_t time = kPace; time < longest; time += kPace) platform_->at(time, [this] { act(); });
    platform_->at(longest, [&] { app.stop.Quit(); });
    const int code = app.Run({"/L" + folder.path() + "/game"});
    app_ = nullptr;
    return code;
  }

 private:
  static constexpr uint32_t kPace = 250;

  void act() {
    if (!app_ || !app_->game || !app_->game->scene || !app_->game->scene->windows.created()) return;
    SceneWindows& windows = app_->game->scene->windows;
    if (windows.choices().IsVisible()) return choose(windows.choices());
    pointed_ = false;
    NvsTextWindow& page = windows.message();
    if (!page.IsVisible() || page.revealing()) return;
    for (const std::string& look : looks)
      if (page.pageText().find(fromUtf8(look)) != std::string::npos)
        seen.try_emplace(look, platform_->window().shownPicture());
    click();
  }

  // The title's menu, the story's question, and the title's again.
  void choose(ChoiceMenu& choices) {
    const int32_t answers[] = {0, answer, 1};
    if (!pointed_) {
      if (menus_ == 0) seen["title"] = platform_->window().shownPicture();
      Point place;
      choices.GetItemPointerPos(answers[std::min(menus_, 2)], place);
      hand_ = {place.x - 20, place.y};
      platform_->put({.kind = WindowEvent::kPointer, .position = hand_});
      menus_++;
      pointed_ = true;
    } else {
      click();
    }
  }

  void click() {
    for (const auto kind : {WindowEvent::kButtonDown, WindowEvent::kButtonUp})
      platform_->put({.kind = kind, .code = 0, .position = hand_});
  }

  std::unique_ptr<OfflinePlatform> platform_;
  GameApp* app_ = nullptr;
  Point hand_{640, 420};
  int menus_ = 0;
  bool pointed_ = false;
};

}  // namespace vn
