// How a scene plays from the player's side: pages and choices that wait, what cuts waits short, skipping, auto play,
// and the voice of a page. Every wait lets frames pass through Game::frames. NvsScene owns the one.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/rect.h"
#include "base/weak.h"
#include "framework/frame_runner.h"
#include "framework/stopwatch.h"
#include "objects/windows/choice_list.h"
#include "objects/windows/screen_input.h"

namespace vn {

class NvsScene;
class TimedTask;

// Why the player has left the scene: what the run ends with.
enum class SceneExit : int { kNone = 0, kTitle = 1, kLoaded = 2, kPreviousChoice = 3 };

// How a run goes on in a scene that comes from a save.
enum class SceneResume : uint8_t {
  kText,   // with the text behind the cursor, like any other
  kWait,   // the command at the cursor waits for the player, whose page or choices are there already
  kReread  // the scene file has changed since: the text of the message is read again up to such a command, but what
           // else stands there was done before
};

class SceneRun {
 public:
  explicit SceneRun(NvsScene& scene) : scene_(scene) {}

  void Begin(SceneResume resume);

  // --- What hurries the scene on. Whoever fades or moves something asks this with the causes that count there.
  enum Hurry : unsigned {
    kSkipMode = 1,  // the player skips to the next choice, or the settings skip a page that was read before
    kSkipKey = 2,   // is held
    kTextKey = 4,   // the same, but it may stop at unread text: for pages
    kNoWaits = 8,   // the settings want none
    kClick = 16,    // or the key that decides, unless the settings want them to end no waits; only for CutsShort
    kAtOnce = kSkipMode | kSkipKey | kNoWaits,  // effects show their end without beginning
    kCutShort = kAtOnce | kClick                // what waits and can be skipped ends now
  };
  bool IsHurried(unsigned causes) const;
  bool CutsShort(unsigned causes);  // a wait, which asks once a frame: the press that ends it has done its work

  // --- Skipping to the next choice, and auto play.
  void SetSkip(bool on);
  bool CancelSkip();  // also of the page; true when skipping to the next choice was on
  void AllowSkip();   // only what was read, when the player wants that
  void SetAutoPlay(bool on);

  // --- Waits, which answer a WaitResult. `skippable` ones also end when the player skips or clicks.
  int WaitUntil(const std::function<bool()>& over, bool skippable);
  int WaitTask(const Weak<TimedTask>& task, bool skippable);  // one that is cut short is cancelled
  int WaitTime(uint32_t milliseconds, bool skippable);
  int WaitTimeFixed(uint32_t milliseconds);
  int MovePointerTo(Point place);  // smoothly, or at once when the player presses a key: kWaitCut

  // --- Pages and choices, as the operations of the scene ask for them. The waits answer 0 when the player goes on,
  // else what the run ends with.
  enum class PageEnd { kBeforeChoice, kPage };
  bool FlushText();  // shows what was gathered; false when there is nothing
  void LogText();    // only the history learns of it
  int WaitPage(PageEnd end, bool withVoice);
  int WaitChoice();
  void EndPageCount();
  void EnterMessage(int32_t number);
  void MarkRead();  // the current message
  // Until the first wait of a scene that comes from a save.
  bool resuming() const { return resume_ != SceneResume::kText; }
  bool rereads() const { return resume_ == SceneResume::kReread; }
  void EndRereading() { resume_ = SceneResume::kText; }                  // what follows is new to the player
  void SetPendingVoice(std::string_view name) { pendingVoice_ = name; }  // that the next page speaks

  // The player gets these choices; below 0 `firstMark` says that nobody remembers which were taken. Choices that come
  // from a save stand in the history already.
  void OfferChoices(std::vector<ChoiceItem> choices, int32_t firstMark);

  // --- The player's screens. What they do to the run, they say here.
  void BeginMenuPause();
  void EndMenuPause();
  void ReadAnew();                              // the player is back: auto play gives him the whole time once more
  void Leave(SceneExit exit) { exit_ = exit; }  // the run ends with it
  SceneExit exit() const { return exit_; }

  // --- Voice and pointer.
  void StopVoice(bool pageTurned);
  void EndVoiceWait() { voiceWait_ = VoiceWait::kNone; }  // auto play no longer waits for the voice
  void TrackPointer();                                    // once a frame: bar and pointer appear when it moves
  void ResetPointerTracking();
  void EndPointerHide();

 private:
  enum class PageStep {
    kNothing,
    kActed,  // something, and the page stays
    kNext,   // asks for the next page
    kSkip,   // to the next choice
    kEnd     // the run
  };
  enum class VoiceWait : uint8_t { kNone, kPlays, kOver };

  bool passFrame();
  uint32_t characterTime() const;
  PageStep serve(const ScreenInput::Deed& deed, int& result);
  PageStep waitForTurn(int& result);
  bool showRest();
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
  SceneResume resume_ = SceneResume::kText;
  std::optional<uint32_t> choiceEntry_;  // of the history, which gets the answer
  std::string pendingVoice_;
  bool voicePlays_ = false;
  VoiceWait voiceWait_ = VoiceWait::kNone;
  Stopwatch pageTime_;
  bool pageComplete_ = false;  // pageTime_ runs since then
  uint32_t absences_ = 0;      // of the player, when auto play has last looked at the page
  Point pointer_{-1, -1};
  bool pointerHidden_ = false;
};

}  // namespace vn
