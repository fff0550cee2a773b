// How a scene plays from the player's side: pages and choices that wait, what cuts waits short, skipping, auto play,
// and the voice of a page. Every wait lets frames pass through Game::frames. NvsScene owns the one.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "base/rect.h"
#include "base/weak.h"
#include "framework/stopwatch.h"

namespace vn {

class NvsScene;
class TimedTask;

// Why the player has left the scene: what the run ends with.
enum class SceneExit : int { kNone = 0, kTitle = 1, kLoaded = 2, kPreviousChoice = 3 };

// What waits answer.
enum WaitResult : int { kWaitOver = 0, kWaitCut = 1, kWaitUnwinds = -1 };

class SceneRun {
 public:
  explicit SceneRun(NvsScene& scene) : scene_(scene) {}

  void Begin(bool resume);  // a resumed run goes on in a page or choice that is already there

  // --- Skipping. To the next choice, as the player asks; or a page that was read before, as the settings do.
  bool skips() const;
  bool skipping() const;  // or no wait is wanted now: effects show their end at once
  enum Cut : int { kByClick = 1, kBySkipKey = 2, kByBoth = 3 };
  bool IsWaitInterrupted(int cuts) const;
  void SetSkip(bool on);  // to the next choice
  bool CancelSkip();      // of both kinds; true when skipping to the next choice was on
  void AllowSkip();       // only what was read, when the player wants that
  void SetAutoPlay(bool on);

  // --- Waits.
  // Frames pass until over() says so; `skippable` ones also end when the player skips or clicks.
  template <class Over>
  int WaitUntil(Over over, bool skippable) {
    while (passFrame()) {
      if (over()) return kWaitOver;
      if (skippable && (skips() || IsWaitInterrupted(kByBoth))) return kWaitCut;
    }
    return kWaitUnwinds;
  }
  // The same for waits that others make. Without `noWaits` the player's wish for none doesn't end them.
  std::function<bool()> cutShort(bool skippable, bool noWaits) const;
  int WaitTask(const Weak<TimedTask>& task, bool skippable);  // one that is cut short is cancelled
  int WaitTime(uint32_t milliseconds, bool skippable);
  int WaitTimeFixed(uint32_t milliseconds);
  int MovePointerTo(Point place);  // smoothly

  // --- Pages and choices, as the operations of the scene ask for them. The waits answer 0 when the player goes on,
  // else what the run ends with.
  enum class PageEnd { kBeforeChoice, kPage };
  bool FlushText();  // shows what was gathered; false when there is nothing
  void LogText();    // only the history learns of it
  int WaitPage(PageEnd end, bool withVoice);
  int WaitChoice();
  void EndPageCount();
  void MarkRead();  // the current message
  bool resuming() const { return resuming_; }
  std::optional<uint32_t> choiceEntry;  // of the history, which gets the answer

  // --- The player's screens. What they do to the run, they say here.
  void BeginMenuPause();
  void EndMenuPause();
  void Leave(SceneExit exit) { exit_ = exit; }  // the run ends with it
  SceneExit exit() const { return exit_; }

  // --- Voice and pointer.
  void StopVoice(bool pageTurned);
  void EndVoiceWait() { voiceWait_ = VoiceWait::kNone; }  // auto play no longer waits for the voice
  void TrackPointer();                                    // once a frame: bar and pointer appear when it moves
  void ResetPointerTracking();
  void EndPointerHide();

 private:
  // What the player did in a frame, after the controls had their turn.
  struct Input {
    int32_t control = 0;  // that was activated; 0 none
    bool click = false;   // beside all controls
    bool next = false;    // a key that turns the page
  };
  enum class PageStep {
    kNothing,
    kActed,  // something, and the page stays
    kNext,   // asks for the next page
    kSkip,   // to the next choice
    kEnd     // the run
  };
  enum class VoiceWait : uint8_t { kNone, kPlays, kOver };

  bool passFrame();
  Input readInput();
  bool skipKeySkips() const;
  bool pageSkips() const;
  uint32_t characterTime();
  PageStep serve(const Input& input, int& result);
  bool autoPlayTurns();
  void showBar();
  void endPage(PageEnd end, bool skipped);
  int fadeOtherChoices(int32_t chosen);
  void beginVoice(const std::string& name);
  int32_t voicePan(const std::string& name) const;
  void addToHistory();
  void recordLayers();

  NvsScene& scene_;
  SceneExit exit_ = SceneExit::kNone;
  bool resuming_ = false;
  std::string pendingVoice_;
  bool voicePlays_ = false;
  VoiceWait voiceWait_ = VoiceWait::kNone;
  Stopwatch pageTime_;
  bool pageComplete_ = false;  // pageTime_ runs since then
  Point pointer_{-1, -1};
  bool pointerHidden_ = false;
};

}  // namespace vn
