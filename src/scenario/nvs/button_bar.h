// The bar at the bottom of a text scene: ten buttons, and the keys that do the same. NvsScene owns the one; SceneRun
// lets it answer once a frame while the scene waits.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "display/images/dib_surface.h"
#include "objects/compositor/sprite.h"
#include "objects/widgets/hot_spot.h"

namespace vn {

class NvsScene;
class SpFadeEffect;
class SurfaceObjectBase;
enum class SceneExit : int;

enum class BarButton : int32_t {
  kQuickSave = 0,
  kQuickLoad = 1,
  kPreviousChoice = 2,
  kSave = 3,
  kLoad = 4,
  kSkip = 5,
  kAutoPlay = 6,
  kHistory = 7,
  kSettings = 8,
  kHideWindow = 9,
  // Without a button.
  kSystemMenu = 10,
  kTitle = 11
};
constexpr int kBarButtons = 10;

// The numbers under which the controls of a scene report: the bar's first button, and the first choice.
constexpr int32_t kFirstBarControl = 1, kFirstChoiceControl = 20;

enum class ButtonLight : uint8_t { kDisabled = 0, kEnabled = 1, kOn = 2 };

// What an action did to the run.
enum class BarResult : int32_t {
  kUnwinds = -2,
  kKeepWaiting = -1,
  kNothing = 0,
  kHistoryClosed = 2,
  kSkipOn = 3,
  kSkipOff = 4,
  kLeaves = 5  // and above: SceneRun::exit() says why
};

class ButtonBar {
 public:
  explicit ButtonBar(NvsScene& scene) : scene_(scene) {}
  ~ButtonBar() { Clear(); }

  // Missing pictures and buttons are told in the log. False: there is no page.
  bool Create();
  void Clear();

  void SetButtonState(BarButton button, ButtonLight state);
  void AllowSaves();  // and loads, as far as the scripts do now
  ButtonLight state(BarButton button) const { return states_[static_cast<int>(button)]; }
  static void ShowLight(SurfaceObjectBase& button, ButtonLight state);
  bool shown() const { return shown_; }
  void ShowButtonBar(bool show, bool fade);
  void SetOpacity(uint8_t opacity);
  // What lies beside all controls. It gets the keys there, so that none of them answers.
  HotSpot& screen() { return screen_; }

  // What the player has chosen in this frame: a BarButton, or -1 to look for keys. Whatever leaves the scene tells
  // SceneRun::Leave why.
  BarResult BarAction(int32_t action);

 private:
  // What the keys say. F1 to F5 name a slot of their own.
  struct Choice {
    int32_t action = -1;  // a BarButton; -1: nothing
    int32_t slot = -1;
  };
  Choice keyAction() const;
  bool textStands() const;
  int bringBack(bool text, uint32_t milliseconds);  // what was hidden for a while. 0; -1 unwind
  // The question is asked within the game's picture. Nothing: the player has said yes.
  std::optional<BarResult> ask(const std::string& text, bool underPointer);
  BarResult leave(SceneExit exit);
  BarResult quickSave(int32_t slot);
  BarResult quickLoad(int32_t slot);
  BarResult previousChoice();
  BarResult toTitle();
  BarResult openHistory();
  BarResult openSystemMenu();
  BarResult quit();
  BarResult hideWindow();
  int runScreen(std::string_view script);
  BarResult openSaveScreen(bool save);
  BarResult openSettings();
  template <class Work>
  void forNodes(Work work);

  NvsScene& scene_;
  std::array<ButtonLight, kBarButtons> states_{};
  bool shown_ = false;
  DibSurface picture_;
  Sprite strip_;  // behind the buttons
  std::array<Weak<SurfaceObjectBase>, kBarButtons> buttons_;
  HotSpot screen_;
  Weak<SpFadeEffect> fade_;
};

}  // namespace vn
