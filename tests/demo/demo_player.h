// Somebody who plays the sample game on the offline platform: looks up four times a second, and sees what stands there.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/game_app.h"
#include "objects/windows/choice_menu.h"
#include "platform/offline/offline.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"

namespace vn {

class DemoPlayer {
 public:
  // The controls of the game's own screens, by the numbers in their scripts.
  static constexpr int32_t kFirstPicture = 0, kBegin = 101, kGoOn = 102, kPictures = 103, kSettings = 104, kEnd = 105,
                           kUmbrellas = 200, kSeventh = 207, kBack = 400, kSounds = 501, kWrite = 601, kFirstCard = 700;

  // `folder` has the game in "game". From the start of the program until it ends or `act` answers false.
  int play(const std::string& folder, uint32_t longest, std::function<bool()> act) {
    constexpr uint32_t kPace = 250;
    platform = makeOfflinePlatform({.home = folder + "/home"});
    if (onStart) onStart();
    GameApp running(*platform);
    app = &running;
    bool goesOn = true;
    platform->at(longest, [&] { goesOn = false, app->stop.Quit(); });
    for (uint32_t time = kPace; time < longest; time += kPace) {
      platform->at(time, [&] {
        if (goesOn && app->game) goesOn = act();
        if (!goesOn) app->stop.Quit();
      });
    }
    const int code = running.Run({"/L" + folder + "/game"});
    app = nullptr;
    return code;
  }

  // Null while no text is to be seen.
  NvsScene* scene() {
    return app->game->scene && app->game->scene->windows.created() ? app->game->scene.get() : nullptr;
  }
  std::string text() {  // of the page, or of the first choice behind a "?"
    NvsScene* shown = scene();
    if (!shown) return {};
    if (shown->windows.choices().IsVisible()) return "?" + shown->windows.choices().items()[0].text;
    const NvsTextWindow& message = shown->windows.message();
    return message.IsVisible() ? message.pageText() : std::string();
  }
  std::vector<uint32_t> picture() { return platform->window().shownPicture(); }

  void point(Point place) { platform->put({.kind = WindowEvent::kPointer, .position = hand_ = place}); }
  void click(int32_t button = 0) {
    for (const auto kind : {WindowEvent::kButtonDown, WindowEvent::kButtonUp})
      platform->put({.kind = kind, .code = button, .position = hand_});
  }
  void tap(int32_t key) {
    for (const auto kind : {WindowEvent::kKeyDown, WindowEvent::kKeyUp}) platform->put({.kind = kind, .code = key});
  }
  void pointAtChoice(int32_t index) {
    Point place;
    scene()->windows.choices().GetItemPointerPos(index, place);
    point({place.x - 20, place.y});
  }
  // Of the game's own screens.
  UiObject* control(int32_t id) {
    for (UiObject* child : app->game->controls.children())
      if (child->GetId() == id && child->IsVisible()) return child;
    return nullptr;
  }
  void pointAt(const UiObject& control) {
    point({control.GetX() + control.GetWidth() / 2, control.GetY() + control.GetHeight() / 2});
  }
  bool atTitle() { return control(kBegin); }

  std::unique_ptr<OfflinePlatform> platform;
  GameApp* app = nullptr;
  std::function<void()> onStart;

 private:
  Point hand_{640, 420};
};

}  // namespace vn
