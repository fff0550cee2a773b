/*
 * Exchanges the two pages of a scene through transitions that the screen's canvas runs, and shakes
 * or fades what is shown. Most starters pack their numbers into a list of words for start(), which
 * ends the previous transition, begins the new one and swaps the records, or flips the pages at
 * once. From then until FinishScreenTransition() pending_ is set, even if the canvas has stopped
 * drawing. A quake uses begin() directly, since no page changes. The fades wait inside the call,
 * leave pending_ alone and swap the records after the wait; when they return kWaitUnwinds, the
 * caller must stop and pass it on.
 */
#include "scenario/nvs/scene_transitions.h"

#include <cstdio>

#include "display/images/library_operations.h"
#include "objects/compositor/stage_canvas.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/scene_operation_names.h"

namespace vn {

namespace {

// What a canvas exchanges at the end of a transition.
enum Mode : uint8_t { kStages = 1, kBackgrounds = 2 };

int32_t timeOr(uint32_t duration) {
  constexpr int32_t kUsual = 1000;
  return duration ? static_cast<int32_t>(duration) : kUsual;
}

}  // namespace

// --- Transitions that lead to the prepared page.

int SceneTransitions::begin(std::string_view name, const std::vector<ArgValue>& words, uint8_t mode, bool applyAtEnd,
                            bool drawWhileIdle) {
  // 1: no screen; 2: no such transition could be made; 3: the canvas did not take it. On success
  // the canvas owns the transition, but marking it as pending is left to the caller.
  StageCanvas* screen = scene_.page(0);
  if (!screen) return 1;
  std::unique_ptr<ScreenTransition> transition =
      scene_.game.transitions.CreateObject(screen, name, Args(scene_.game.world, words));
  if (!transition) return 2;
  return screen->BeginTransition(std::move(transition), mode, applyAtEnd, drawWhileIdle) ? 3 : 0;
}

int SceneTransitions::start(std::string_view name, const std::vector<ArgValue>& words, bool applyAtEnd) {
  FinishScreenTransition();
  // Held here so that the films outlast the start. If no transition takes them over below, this
  // hold on them ends with the call.
  const std::shared_ptr<const void> films = scene_.effects.TakeFilms(0);
  if (scene_.run.IsHurried(SceneRun::kAtOnce)) {
    FlipScenePages();
    return 0;
  }
  StageCanvas* screen = scene_.page(0);
  // One that changes the shown page itself has the new stage from its beginning.
  if (!applyAtEnd && screen) screen->SwapStage(screen->GetNextCanvas());
  if (const int code = begin(name, words, kStages, applyAtEnd, true)) {
    // Takes back the early swap, because FlipScenePages() swaps again; two swaps would leave the
    // old stage on the screen.
    if (!applyAtEnd && screen) screen->SwapStage(screen->GetNextCanvas());
    FlipScenePages();
    return code;
  }
  pending_ = true;
  screen->GetTransition()->Keep(films);  // they are seen until it ends
  swapRecords();                         // they describe the new page, though the canvas still draws the change
  return 0;
}

int SceneTransitions::StartCrossTransition(uint32_t duration) { return start("cross", {timeOr(duration)}); }

int SceneTransitions::StartRuleTransition(int32_t number, uint32_t duration, int32_t width) {
  constexpr int32_t kUsualWidth = 32;
  // The running transition may still use the rule image through a bare pointer, so it must end
  // before loadRuleImage() replaces that image.
  FinishScreenTransition();
  // When hurried, no image is needed: start() flips the pages before it looks at the words.
  if (!scene_.run.IsHurried(SceneRun::kAtOnce) && !loadRuleImage(number)) {
    FlipScenePages();
    return -1;
  }
  return start("rule", {timeOr(duration), ruleImage_.get(), width < 1 ? kUsualWidth : width});
}

int SceneTransitions::StartTransTransition(int32_t pattern, uint32_t duration, bool keepStage) {
  return start("trans", {timeOr(duration), pattern, keepStage}, !keepStage);
}

int SceneTransitions::StartNamedTransition(int32_t index, uint32_t duration, const std::array<int32_t, 3>& parameters) {
  const bool known = index >= 0 && index < static_cast<int32_t>(std::size(kNamedTransitions));
  if (!known && !scene_.run.IsHurried(SceneRun::kAtOnce)) {
    FinishScreenTransition();
    return -1;
  }
  // An index outside the table gets here just when the scene is hurried, and then start() does not
  // use the name.
  return start(known ? kNamedTransitions[index] : "",
               {timeOr(duration), parameters[0], parameters[1], parameters[2], 0, 0});
}

int SceneTransitions::StartScrollTransition(uint32_t duration, int direction, int style,
                                            std::string_view acceleration) {
  // Only the low byte counts: 256 becomes 0 and -1 becomes 255.
  return start("scroll", {timeOr(duration), direction & 0xFF, style & 0xFF, acceleration});
}

int SceneTransitions::StartRippleTransition(uint32_t duration, std::string_view speed, Point centre, int32_t rings,
                                            int32_t strength, std::string_view aspect) {
  return start("ripple", {timeOr(duration), centre.x, centre.y, rings, aspect, speed, strength});
}

// --- Rule images.

bool SceneTransitions::loadRuleImage(int32_t number) {
  // The cache goes by the number alone, while the mirroring is baked in at loading. After a change
  // of the mirror rules, ForgetRuleImage() has to come before they take effect on the same number.
  if (ruleNumber_ == number) return true;
  char name[32];
  // Number 7 gives SYS\RULE007.YMG.
  std::snprintf(name, sizeof(name), "SYS\\RULE%03d.YMG", number);
  auto image = std::make_unique<DibSurface>();
  if (image->LoadImage8(scene_.game.images, name, kPlainSurface) != 0) return false;
  if (scene_.state.run.mirrorRuleX) ImageFlipHorizontal(*image, nullptr);
  if (scene_.state.run.mirrorRuleY) ImageFlipVertical(*image, nullptr);
  // Replaced only after a successful load, so a failure leaves the former image and its number
  // together.
  ruleImage_ = std::move(image);
  ruleNumber_ = number;
  return true;
}

// --- Shaking.

int SceneTransitions::StartQuakeTransition(int32_t cycles, int32_t amplitudeX, int32_t amplitudeY, uint32_t duration,
                                           std::string_view decay, bool copyMode, bool wholeStage, bool activate) {
  scene_.effects.StopLayerEffect(0);
  scene_.effects.StopLayerEffect(1);
  const bool endless = duration == 0;
  // A quake with an end is left out in a hurry, but an endless one still starts, as it is a
  // lasting state of the scene.
  if (!endless && scene_.run.IsHurried(SceneRun::kAtOnce)) return 0;
  FinishScreenTransition();
  if (const int code = begin("quake", {cycles, amplitudeX, amplitudeY, static_cast<int32_t>(duration), decay, copyMode},
                             wholeStage ? kStages : kBackgrounds, false, activate && !endless)) {
    return code;
  }
  pending_ = true;
  if (endless) {
    RunRecord& run = scene_.state.run;
    // Noted for the state that saves keep. The decay is not among the parameters.
    run.endlessQuake = 1;
    const int32_t parameters[] = {cycles, amplitudeX, amplitudeY, copyMode, wholeStage};
    std::copy(std::begin(parameters), std::end(parameters), run.quakeParameters);
  }
  return 0;
}

// --- Their end.

void SceneTransitions::FinishScreenTransition() {
  // Makes repeated calls harmless, so an operation can call this first without asking whether
  // anything runs.
  if (!pending_) return;
  if (StageCanvas* screen = scene_.page(0)) screen->EndTransition();
  pending_ = false;
  scene_.state.run.endlessQuake = 0;
}

int SceneTransitions::WaitScreenTransition(bool skippable) {
  // An endless quake would never let the wait below finish, so waiting for it means ending it.
  if (scene_.state.run.endlessQuake) {
    FinishScreenTransition();
    return kWaitOver;
  }
  const int result = scene_.run.WaitUntil([&] { return !drawing(); }, skippable);
  if (result == kWaitUnwinds) return result;
  // Needed after a normal end too: the canvas has stopped drawing, but pending_ is still set. An
  // unwinding wait returns before this and leaves it so.
  FinishScreenTransition();
  // The player sees the new page before anything else happens.
  return result == kWaitCut && scene_.game.frames.RunFrame() == 0 ? kWaitUnwinds : result;
}

bool SceneTransitions::drawing() const {
  const StageCanvas* screen = scene_.page(0);
  return screen && screen->IsTransitionRunning();
}

void SceneTransitions::swapRecords() {
  scene_.layers.SwapBackgroundPages();
  scene_.layers.SwapLayerGroupPages();
}

void SceneTransitions::FlipScenePages() {
  scene_.effects.TakeFilms(0);  // they end at once
  // Stage and records change together, so that record page 0 goes on describing what the screen
  // shows.
  if (StageCanvas* screen = scene_.page(0)) screen->SwapStage(screen->GetNextCanvas());
  swapRecords();
}

// --- Fades that wait for their end.

int SceneTransitions::CrossFadeToPage(uint32_t duration, int pageMode, unsigned cutShortBy) {
  FinishScreenTransition();
  if (const int code = begin("cross", {timeOr(duration)}, static_cast<uint8_t>(pageMode), true, true)) {
    // Code 1 is raised to 2, since 1 would read as a fade that was cut short.
    return std::max(code, 2);
  }
  const int result =
      scene_.game.frames.WaitUntil([&] { return !drawing(); }, [&] { return scene_.run.CutsShort(cutShortBy); });
  if (StageCanvas* screen = scene_.page(0)) screen->EndTransition(result != kWaitUnwinds);
  if (result == kWaitUnwinds) return result;
  // Mode 1 swaps all records, 2 those of the backgrounds alone, and 0 none, as FadeScreen() needs
  // when it only blends pictures.
  if (pageMode != 0) scene_.layers.SwapBackgroundPages();
  if (pageMode == kStages) scene_.layers.SwapLayerGroupPages();
  return result;
}

int SceneTransitions::FadeScreen(bool in, uint32_t duration) {
  constexpr int kPicturesOnly = 0;
  FinishScreenTransition();
  StageCanvas* screen = scene_.page(0);
  StageCanvas* next = scene_.page(1);
  if (!screen || !next || !screen->GetStage()) return 1;
  // For a fade in, the scene is drawn on the next surface and the screen is blanked; for a fade
  // out it is the other way round. The cross fade then leads from the screen's surface to the next
  // one.
  screen->GetStage()->ComposeInto((in ? next : screen)->GetSurface(), 0, 0, true);
  (in ? screen : next)->GetSurface()->FillArgb(0);
  const bool enabled = screen->SetStageEnabled(false);
  const int result = CrossFadeToPage(duration, kPicturesOnly, in ? unsigned{SceneRun::kAtOnce} : 0);
  if (!in && result != kWaitUnwinds) screen->GetSurface()->FillArgb(0);
  if (!in) return result;
  screen->SetStageEnabled(enabled);
  // The surfaces were filled past the stages, so both have to draw everything anew.
  for (StageCanvas* canvas : {screen, next}) {
    if (canvas->GetStage()) canvas->GetStage()->InvalidateAll();
  }
  return result;
}

void SceneTransitions::prepareColor(uint32_t color, int page) {
  scene_.layers.SetBackgroundColor(color, page);
  scene_.layers.ClearLayerPage(page, -1);
}

// Each fade can be cut short by itself.
int SceneTransitions::fade(uint32_t duration) {
  // A cut or a failure to begin also gives 0, so the caller goes on to its next step; only
  // unwinding stops it.
  return CrossFadeToPage(duration, kStages, SceneRun::kCutShort) == kWaitUnwinds ? kWaitUnwinds : 0;
}

int SceneTransitions::FlashColor(uint32_t duration, uint32_t color) {
  constexpr uint32_t kParts = 6, kUsual = 600;
  // Done even in a hurry, because a full run leaves the colour on page 1 as well: the first fade
  // brings it to page 0, the second brings the old page back.
  prepareColor(color, 1);
  if (scene_.run.IsHurried(SceneRun::kAtOnce)) return 0;
  // 900 gives parts of 150 and fades of 600 and 300. Below 6 a part would be 0, which timeOr()
  // would turn into a whole second, so 600 is used.
  const uint32_t part = (duration < kParts ? kUsual : duration) / kParts;
  return fade(4 * part) || fade(2 * part) ? kWaitUnwinds : 0;
}

int SceneTransitions::FadeThroughColorTo(std::string_view image, uint32_t duration, uint32_t color) {
  constexpr uint32_t kParts = 8, kUsual = 800;
  constexpr int kNoImage = 2;
  if (scene_.run.IsHurried(SceneRun::kAtOnce)) {
    // Colouring both pages and flipping ends as the two fades do: the image on page 0, the plain
    // colour on page 1.
    for (const int page : {0, 1}) prepareColor(color, page);
    const int code = scene_.layers.SetBackgroundImage(image, 1);
    FlipScenePages();
    return code ? kNoImage : 0;
  }
  // 1000 gives parts of 125, so 625 to the colour and 375 to the image.
  const uint32_t part = (duration < kParts ? kUsual : duration) / kParts;
  prepareColor(color, 1);
  if (fade(5 * part)) return kWaitUnwinds;
  scene_.effects.TakeFilms(1);  // of the page that has gone
  prepareColor(color, 1);
  // A failure is kept until the second fade is over, which runs all the same.
  const int code = scene_.layers.SetBackgroundImage(image, 1);
  if (fade(3 * part)) return kWaitUnwinds;
  return code ? kNoImage : 0;
}

int SceneTransitions::RedrawScreen() {
  StageCanvas* screen = scene_.page(0);
  if (!screen || !screen->GetStage()) return 1;
  // Here 1 also tells that the drawing failed.
  return screen->GetStage()->ComposeInto(screen->GetSurface(), 0, 0, true) ? 1 : 0;
}

}  // namespace vn
