// A text scene that somebody reads: scenes from readable sources, clicks and keys given in advance, and what was seen.
//
//   SceneReader game;
//   game.scene("A", "おはよう。\n\nさようなら。");
//   game.at(1000, [&] { game.click(); });
//   game.read("A");
//   EXPECT_EQ(game.told(), "おはよう。 0\nさようなら。 1008\n");
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <sstream>

#include "gamekit/scene.h"
#include "scenario/game_fixture.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"

namespace vn {

class SceneReader : public GameFixture {
 public:
  SceneReader() {
    settings.app.screenWidth = 1280;
    settings.app.screenHeight = 720;
    platform->window().setPictureSize({1280, 720});
    platform->window().open({.client = {1280, 720}});
    keys.Allocate(kActionCount);
    keys.BindDefaults();
    keys.Bind(kActionDecide, 0, kDecideKey);
    keys.Bind(kActionAutoPlay, 0, kAutoPlayKey);
    keys.Bind(kActionNextChoice, 0, kSkipKey);
    keys.Bind(kActionHideWindow, 0, kHideKey);
    keys.Bind(kActionNextPage, 1, MouseInput::kWheelDown);
    move({640, 300});
  }
  // Window and buttons get their pictures.
  void drawWindows() {
    for (const auto& file : std::filesystem::directory_iterator(WINDOW_PICTURES))
      make("SYS/" + file.path().filename().string(), TemporaryFolder::textOf(file.path()));
  }

  SceneReader& scene(const std::string& name, const std::string& source) {
    sources[name] = source;
    return *this;
  }
  void forgetScenes() { sources.clear(); }
  // MAIN starts the scene and hands it the variable `answer`; its result.
  int32_t read(const std::string& name) {
    add("MAIN", variables + "\nNvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"" + name + "\")");
    return play();
  }
  int32_t play() {
    gamekit::ScriptProject project;
    for (const auto& [name, source] : scripts) project.add(name, name, source);
    project.build();
    std::map<std::string, gamekit::SceneFile> made;
    for (const auto& [name, source] : sources) {
      made[name] = gamekit::makeScene(project, name, source);
      make("SCRIPT/" + name + ".TOB", std::string(asText(made[name].data)));
    }
    make("SCRIPT/NVS_INIT.DAT", std::string(asText(gamekit::sceneList(made))));
    EXPECT_EQ(restart(), 0);
    log.clear();
    told_.clear();
    shown_.clear();
    start_ = now();
    GameFixture::play();
    acts_.clear();  // what came too late
    return result();
  }
  std::string variables = "shared answer = -1\nsave gold = 7\nSetNvsVariableLink(0, &answer)\n";

  // --- What the player does, in milliseconds since the game has begun.
  SceneReader& at(uint32_t time, std::function<void()> act) {
    acts_.emplace(time, std::move(act));
    return *this;
  }
  void every(std::function<void()> act) { always_ = std::move(act); }  // in each frame
  void move(Point place) {
    platform->put({.kind = WindowEvent::kPointer, .position = place});
    hand_ = place;
  }
  void click() {
    platform->put({.kind = WindowEvent::kButtonDown, .code = 0, .position = hand_});
    platform->put({.kind = WindowEvent::kButtonUp, .code = 0, .position = hand_});
  }
  void wheel(int32_t steps) { platform->put({.kind = WindowEvent::kWheel, .code = steps}); }
  void hold(int32_t key) { platform->put({.kind = WindowEvent::kKeyDown, .code = key}); }
  void let(int32_t key) { platform->put({.kind = WindowEvent::kKeyUp, .code = key}); }
  void tap(int32_t key) { hold(key), let(key); }
  static constexpr int32_t kDecideKey = 44, kAutoPlayKey = 30, kSkipKey = 31, kHideKey = 57, kControl = 29;

  std::string pages() const {  // without their times
    std::string text;
    std::istringstream lines(told_);
    for (std::string line; std::getline(lines, line);) text += line.substr(0, line.rfind(' ')) + "\n";
    return text;
  }
  // Each page with the time of its beginning, one a line.
  std::string told() const { return told_; }
  uint32_t time() const { return now() - start_; }

  int RunFrame() override {
    game->screenInput.EndStep();
    while (!acts_.empty() && acts_.begin()->first <= time()) {
      const std::function<void()> act = std::move(acts_.begin()->second);
      acts_.erase(acts_.begin());
      act();
    }
    if (always_) always_();
    for (const WindowEvent& event : platform->window().takeEvents()) {
      if (event.kind != WindowEvent::kKeyDown || !typing.Takes(event.code)) input.Handle(event);
      typing.Handle(event);
    }
    pointer.UpdateMousePosition();
    input.Update();
    const int result = GameFixture::RunFrame();
    if (result != 0) look();
    return result;
  }

 private:
  void look() {
    std::string page;
    if (game->scene && game->scene->windows.created())
      for (const std::string_view text : SceneInterpreter::TextsOf(game->scene->windows.message().pageText()))
        page += toUtf8(text);
    if (page == shown_) return;
    shown_ = page;
    if (!page.empty()) told_ += page + " " + std::to_string(time()) + "\n";
  }
  std::map<std::string, std::string> sources;
  std::multimap<uint32_t, std::function<void()>> acts_;
  std::function<void()> always_;
  Point hand_;
  uint32_t start_ = 0;
  std::string told_, shown_;
};

}  // namespace vn
