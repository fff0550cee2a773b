// The windows of a text scene: message window with name plate, choices, and the panel window that measures pages for
// the history. Built when a run begins, gone when the scene ends. NvsScene owns the one.
//
// Window -1 is the current one, which is 0; 1 and above do not exist.
#pragma once

#include <memory>
#include <string_view>

#include "display/images/dib_surface.h"
#include "scenario/nvs/page_owner.h"

namespace vn {

class ChoiceMenu;
class DrawList;
class NvsScene;
class NvsTextWindow;
class UiWindow;

class SceneWindows : public PageOwner {
 public:
  explicit SceneWindows(NvsScene& scene);
  ~SceneWindows() override;

  bool Create();  // all of them, in NvsScene::windowList(); false: there is no page
  bool created() const { return message_ != nullptr; }
  void Clear();

  // These exist from Create to Clear.
  NvsTextWindow& message() { return *message_; }
  NvsTextWindow& panel() { return *panel_; }
  NvsTextWindow& current();  // to which texts go now
  ChoiceMenu& choices() { return *choices_; }

  struct Settings {
    bool choices = true, fonts = true, history = true;
  };
  void ApplySettings(const Settings& which);  // the player's
  void Redraw();                              // after the player has changed the look of windows and texts

  int SetWindowVisible(bool show, int which);                             // 0; 1: no such window
  void ShowMessageWindow(bool show, bool withBar);                        // and the choices while there are any
  int FadeMessageWindow(bool show, uint32_t milliseconds, bool withBar);  // 0; -1 unwind
  int CloseWindow(int which);                                             // 0; 1: no such window

 private:
  void createMessageWindow(DrawList& list);
  void createNamePlate(DrawList& list);
  void createPanel(DrawList& list);
  void createChoices(DrawList& list);

  void ResetFonts() override;
  int RunDeferred(std::string_view& text) override;

  NvsScene& scene_;
  DibSurface cursors_[2];  // for reading and for auto play
  std::unique_ptr<UiWindow> namePlate_;
  std::unique_ptr<NvsTextWindow> message_, panel_;
  std::unique_ptr<ChoiceMenu> choices_;
};

}  // namespace vn
