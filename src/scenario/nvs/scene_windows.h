// The windows of a text scene: message window with name plate, choices, and the panel window that measures pages. Built
// when a run begins, gone when the scene ends. NvsScene owns the one.
//
// Window -1 is the current one; 1 and above do not exist.
#pragma once

#include <memory>
#include <string_view>

#include "scenario/nvs/scene_layers.h"

namespace vn {

class ChoiceMenu;
class NvsScene;
class NvsTextWindow;

class SceneWindows {
 public:
  explicit SceneWindows(NvsScene& scene);
  ~SceneWindows();

  bool Create();  // all of them, in NvsScene::windowList(); false: there is no page
  bool created() const { return message_ != nullptr; }
  void Clear();

  // These exist from Create to Clear.
  NvsTextWindow& message() { return *message_; }
  NvsTextWindow& panel() { return *panel_; }
  ChoiceMenu& choices() { return *choices_; }

  struct Settings {
    bool choices = true, fonts = true, history = true;
  };
  void ApplySettings(const Settings& which);  // the player's

  int SetWindowVisible(bool show, int which);                             // 0; 1: no such window
  void ShowMessageWindow(bool show, bool withBar);                        // and the choices while there are any
  int FadeMessageWindow(bool show, uint32_t milliseconds, bool withBar);  // 0; -1 unwind
  int CloseWindow(int which);                                             // 0; 1: no such window
  void StopWindowEffects(int which);

 private:
  NvsScene& scene_;
  std::unique_ptr<NvsTextWindow> message_, panel_;
  std::unique_ptr<ChoiceMenu> choices_;
};

}  // namespace vn
