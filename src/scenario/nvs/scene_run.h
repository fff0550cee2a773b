// How a scene plays from the player's side: pages and choices that wait, what cuts waits short, skipping, auto play,
// and the voice of the page. Every wait lets frames pass through Game::frames. NvsScene owns the one.
#pragma once

#include <cstdint>

#include "base/rect.h"
#include "framework/stopwatch.h"
#include "scenario/nvs/scene_interpreter.h"

namespace vn {

class NvsScene;
class TimedTask;

// Why the player has left the scene. The number is what the run ends with.
enum class SceneExit : int { kNone = 0, kTitle = 1, kLoaded = 2, kPreviousChoice = 3 };

// What waits answer.
enum WaitResult : int { kWaitOver = 0, kWaitCut = 1, kWaitUnwinds = -1 };

class SceneRun {
 public:
  explicit SceneRun(NvsScene& scene) : scene_(scene) {}

  // --- Skipping.
  bool skips() const;     // the player skips to the next choice, or pages that were read
  bool skipping() const;  // or no wait is wanted now: effects show their end at once
  enum Cut : int { kByClick = 1, kBySkipKey = 2, kByBoth = 3 };
  bool IsWaitInterrupted(int cuts) const;
  bool CancelSkip();  // true when skipping to the next choice was on
  void ToggleSkip();  // to the next choice
  void SetAutoPlay(bool on);

  // --- Waits.
  // Frames pass until over() says so; `skippable` ones also end when the player skips or clicks.
  template <class Over>
  int WaitUntil(Over over, bool skippable);
  int WaitTime(uint32_t milliseconds, bool skippable);
  int WaitTimeFixed(uint32_t milliseconds);
  int WaitTask(const Weak<TimedTask>& task, bool skippable);  // one that is cut short is cancelled
  int MovePointerTo(Point place);                             // smoothly

  // --- Pages and choices, as the operations of the scene ask for them. 0, or what ends the run.
  enum class PageEnd { kBeforeChoice = 0, kPage = 2 };
  bool FlushText();  // shows what was gathered; false when there is nothing
  int WaitPage(PageEnd end, bool withVoice);
  int WaitChoice();
  void EndPageCount();

  // --- The player's screens. What they do to the run, they say here.
  void BeginMenuPause();
  void EndMenuPause();
  int Leave(SceneExit exit);  // the run ends with it
  SceneExit exit() const { return exit_; }

  // --- Voice and pointer.
  void StopVoice(bool pageTurned);
  void TrackPointer();  // once a frame: bar and pointer appear when it moves
  void ResetPointerTracking();
  void EndPointerHide();

 private:
  bool passFrame();  // false: unwind

  NvsScene& scene_;
  SceneExit exit_ = SceneExit::kNone;
  Stopwatch waitTime_, pageTime_;
  Point pointer_{-1, -1};
};

}  // namespace vn
