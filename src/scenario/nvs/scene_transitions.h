// Turns the prepared page of a text scene into the shown one, by a transition made by name (Game::transitions). The
// scene's records are exchanged at once, the picture follows while frames pass. When the player skips, or the
// transition cannot begin, the new page is shown at once. NvsScene owns the one.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "display/images/dib_surface.h"
#include "words/args.h"

namespace vn {

class NvsScene;

class SceneTransitions {
 public:
  explicit SceneTransitions(NvsScene& scene) : scene_(scene) {}

  // A duration of 0 is a second. 0; others: the page was shown without a transition.
  int StartCrossTransition(uint32_t duration);
  int StartRuleTransition(int32_t number, uint32_t duration, int32_t width);
  int StartTransTransition(int32_t pattern, uint32_t duration, bool keepStage);
  // By its place in kNamedTransitions. -1: none of them.
  int StartNamedTransition(int32_t index, uint32_t duration, const std::array<int32_t, 3>& parameters);
  int StartScrollTransition(uint32_t duration, int direction, int style, std::string_view acceleration);
  // The words of "ripple", of which scenes give the speed first.
  int StartRippleTransition(uint32_t duration, std::string_view speed, Point centre, int32_t rings, int32_t strength,
                            std::string_view aspect);
  // Shakes the shown page, without another one. Without a duration it does so until something ends it.
  int StartQuakeTransition(int32_t cycles, int32_t amplitudeX, int32_t amplitudeY, uint32_t duration,
                           std::string_view decay, bool copyMode, bool wholeStage, bool activate);
  bool running() const { return pending_; }
  void FinishScreenTransition();
  int WaitScreenTransition(bool skippable);  // 0; 1 cut short; -1 unwind
  void FlipScenePages();
  void ForgetRuleImage() { ruleNumber_.reset(); }  // the next one is loaded anew

  // --- Fades that wait for their end. 0; 1 cut short; -1 unwind.
  int CrossFadeToPage(uint32_t duration, int pageMode, unsigned cutShortBy);  // a SceneRun::Hurry
  int FadeScreen(bool in, uint32_t duration);  // all that is seen, from black or to it; 1: there is no screen
  int FlashColor(uint32_t duration, uint32_t color);
  int FadeThroughColorTo(std::string_view image, uint32_t duration, uint32_t color);  // 2 no such image
  int RedrawScreen();                                                                 // 0; 1 there is none

 private:
  // One that leads to the prepared page, which is shown at once when the player skips or it cannot begin. Without
  // `applyAtEnd` it draws the new page over the old picture.
  int start(std::string_view name, const std::vector<ArgValue>& words, bool applyAtEnd = true);
  int begin(std::string_view name, const std::vector<ArgValue>& words, uint8_t mode, bool applyAtEnd,
            bool drawWhileIdle);
  bool loadRuleImage(int32_t number);
  bool drawing() const;
  void swapRecords();
  int fade(uint32_t duration);
  void prepareColor(uint32_t color, int page);

  NvsScene& scene_;
  bool pending_ = false;  // begun, and the scene has not seen its end
  std::unique_ptr<DibSurface> ruleImage_;
  std::optional<int32_t> ruleNumber_;
};

}  // namespace vn
