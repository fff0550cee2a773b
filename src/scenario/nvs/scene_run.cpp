#include "scenario/nvs/scene_run.h"

#include <algorithm>

#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"
#include "objects/widgets/control_layer.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"
#include "scenario/engine/player_input.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"
#include "scenario/nvs/screen_layout.h"

namespace vn {

namespace {
constexpr int kVoice = SceneSounds::kVoiceChannel;
}  // namespace

void SceneRun::Begin(SceneResume resume) {
  scene_.game.screenInput.ChangeScreen();
  exit_ = SceneExit::kNone;
  resume_ = resume;
  pendingVoice_.clear();
  choiceEntry_.reset();
  voicePlays_ = false;
  voiceWait_ = VoiceWait::kNone;
}

// --- What hurries the scene on.

bool SceneRun::IsHurried(unsigned causes) const {
  Game& game = scene_.game;
  const AppConfig& config = game.settings.config;
  const RunRecord& run = scene_.state.run;
  if (causes & kSkipMode && (run.skipToChoice || run.skipPage)) return true;
  if (causes & kNoWaits && config.noWaits) return true;
  const bool keySkipsText = run.read || !config.skipReadTextOnly;
  return (causes & kSkipKey || (causes & kTextKey && keySkipsText)) && IsSkipKeyDown(game);
}

bool SceneRun::CutsShort(unsigned causes) {
  const bool byClick = causes & kClick && scene_.game.settings.config.clickEndsWaits;
  return IsHurried(causes) || (byClick && scene_.game.screenInput.TakeAny());
}

void SceneRun::SetSkip(bool on) {
  scene_.state.run.skipToChoice = on;
  scene_.bar.SetButtonState(BarButton::kSkip, on ? ButtonLight::kOn : ButtonLight::kEnabled);
}

bool SceneRun::CancelSkip() {
  scene_.state.run.skipPage = false;
  if (!scene_.state.run.skipToChoice) return false;
  SetSkip(false);
  return true;
}

void SceneRun::AllowSkip() {
  const bool allowed = scene_.state.run.read || !scene_.game.settings.config.skipButtonReadOnly;
  if (!allowed) CancelSkip();
  if (allowed == (scene_.bar.state(BarButton::kSkip) == ButtonLight::kDisabled))
    scene_.bar.SetButtonState(BarButton::kSkip, allowed ? ButtonLight::kEnabled : ButtonLight::kDisabled);
}

void SceneRun::SetAutoPlay(bool on) {
  scene_.state.run.autoPlay = on;
  scene_.bar.SetButtonState(BarButton::kAutoPlay, on ? ButtonLight::kOn : ButtonLight::kEnabled);
  scene_.windows.message().SelectPageCursor(on);
  pageTime_.Reset();
  if (!on && std::exchange(voiceWait_, VoiceWait::kNone) != VoiceWait::kNone)
    scene_.windows.ShowMessageWindow(true, false);
}

// --- Waits.

bool SceneRun::passFrame() { return scene_.game.frames.RunFrame() != 0; }

int SceneRun::WaitUntil(const std::function<bool()>& over, bool skippable) {
  return scene_.game.frames.WaitUntil(over, [&] { return skippable && CutsShort(kCutShort); });
}

int SceneRun::WaitTask(const Weak<TimedTask>& task, bool skippable) {
  if (!task) return kWaitOver;
  const int result = WaitUntil([&] { return !task || task->finished(); }, skippable);
  if (result == kWaitCut && task) task->Cancel();
  return result;
}

int SceneRun::WaitTime(uint32_t milliseconds, bool skippable) {
  if (IsHurried(kSkipMode)) return kWaitCut;
  Stopwatch watch;
  return scene_.game.frames.WaitUntil([&] { return watch.Elapsed() > milliseconds || IsHurried(kSkipKey); },
                                      [&] { return skippable && CutsShort(kClick); });
}

int SceneRun::WaitTimeFixed(uint32_t milliseconds) {
  Stopwatch watch;
  return WaitUntil([&] { return watch.Elapsed() > milliseconds; }, false);
}

int SceneRun::MovePointerTo(Point place) {
  constexpr uint32_t kTime = 140;
  ResetPointerTracking();
  TimedTask* move = nullptr;
  StartPointerMove(scene_.game, place, kTime, false, CursorMover::kFinishWhileActive, &move);
  const Weak<TimedTask> task = move;
  if (!task) return kWaitOver;
  const int result = scene_.game.frames.WaitUntil([&] { return !task || task->finished(); },
                                                  [&] { return IsAnyKeyPressed(scene_.game); });
  if (result == kWaitCut && task) task->Cancel();
  return result;
}

// --- Input.

// Lets the bar answer; `result` is what the run ends with.
SceneRun::PageStep SceneRun::serve(const ScreenInput::Deed& deed, int& result) {
  const BarResult answer = scene_.bar.BarAction(deed.control - kFirstBarControl);
  switch (answer) {
    case BarResult::kUnwinds:
      result = kSceneUnwinds;
      return PageStep::kEnd;
    case BarResult::kNothing:
      return deed.goesOn() ? PageStep::kNext : PageStep::kNothing;
    case BarResult::kSkipOn:
      return PageStep::kSkip;
    case BarResult::kKeepWaiting:
    case BarResult::kHistoryClosed:
    case BarResult::kSkipOff:
      return PageStep::kActed;
    default:
      result = static_cast<int>(exit_);
      return PageStep::kEnd;
  }
}

// --- Pages.

uint32_t SceneRun::characterTime() const {
  const AppConfig& config = scene_.game.settings.config;
  const RunRecord& run = scene_.state.run;
  if (IsHurried(kSkipMode | kTextKey) || (run.read ? config.readAtOnce : config.unreadAtOnce)) return 0;
  return std::max<uint32_t>(run.read ? config.readSpeed : config.unreadSpeed, 1);
}

bool SceneRun::FlushText() {
  GatheredText& gathered = scene_.interpreter.gathered;
  if (gathered.text.empty()) return false;
  uint16_t& textFrom = scene_.state.window.textFrom;
  if (!resuming()) {
    textFrom = 0;
    if (scene_.state.run.read && scene_.game.settings.config.skipRead) scene_.state.run.skipPage = true;
  }
  NvsTextWindow& window = scene_.windows.message();
  window.SetPageText(gathered.text, gathered.speaker.view(), gathered.voice.view());
  window.ShowPage(resuming() ? 0 : characterTime(), textFrom);
  if (pendingVoice_.empty()) pendingVoice_ = gathered.voice.view();
  if (!resuming()) addToHistory();  // the save's has it
  gathered = {};
  return true;
}

void SceneRun::EndPageCount() {
  RunRecord& run = scene_.state.run;
  if (std::exchange(run.historyPage, false)) run.pageNumber = run.pageNumber == 255 ? 1 : run.pageNumber + 1;
}

void SceneRun::EnterMessage(int32_t number) {
  RunRecord& run = scene_.state.run;
  run.messageId = number;
  bool& isNew = scene_.interpreter.gathered.isNew;
  isNew = !scene_.files.flags.TestFlag(number) || (isNew && !scene_.interpreter.gathered.text.empty());
  run.read = !isNew;
  if (!run.read) run.skipPage = false;
  AllowSkip();
}

void SceneRun::MarkRead() {
  if (scene_.state.run.messageId >= 0) scene_.files.flags.SetFlag(scene_.state.run.messageId);
}

int SceneRun::WaitPage(PageEnd end, bool withVoice) {
  std::string voice;
  if (withVoice) {
    voice = std::exchange(pendingVoice_, {});
    scene_.state.run.waiting = true;
    scene_.windows.SetWindowVisible(true, -1);
  }
  const bool again = std::exchange(resume_, SceneResume::kText) != SceneResume::kText;
  if (!again && !voice.empty()) recordLayers();
  showBar();

  // A page that is longer than the window is read in several turns, and ends with the last of them.
  bool skipped;
  do {
    int result = kSceneOk;
    skipped = IsHurried(kSkipMode | kTextKey);
    if (skipped) {
      scene_.windows.message().FinishPage();
      if (!passFrame()) return kSceneUnwinds;
      const PageStep step = serve(scene_.game.screenInput.Take(true), result);
      if (step == PageStep::kEnd) return result;
      if (step != PageStep::kNext && IsHurried(kSkipMode | kTextKey)) continue;
      CancelSkip();
      skipped = false;
    }
    if (!voice.empty()) beginVoice(std::exchange(voice, {}));
    if (waitForTurn(result) == PageStep::kEnd) return result;
  } while (showRest());
  endPage(end, skipped);
  return kSceneOk;
}

// Until the player, or auto play, has read what is seen.
SceneRun::PageStep SceneRun::waitForTurn(int& result) {
  NvsTextWindow& window = scene_.windows.message();
  pageComplete_ = false;
  for (PageStep step = PageStep::kActed; step != PageStep::kSkip;) {
    const bool comes = window.revealing();  // for the player, who has not seen its end
    window.ShowPageCursor(!comes);          // it waits for him
    if (!passFrame()) {
      result = kSceneUnwinds;
      return PageStep::kEnd;
    }
    TrackPointer();
    step = serve(scene_.game.screenInput.Take(true), result);
    if (step == PageStep::kEnd) return step;
    if (step == PageStep::kNext || (step == PageStep::kNothing && IsHurried(kTextKey))) {
      if (window.FinishPage() || comes) continue;  // he sees all of it first
      break;
    }
    if (!window.revealing() && autoPlayTurns()) break;
  }
  return PageStep::kNext;
}

bool SceneRun::showRest() {
  NvsTextWindow& window = scene_.windows.message();
  if (voiceWait_ != VoiceWait::kNone) return false;  // the player has listened instead
  window.FinishPage();
  if (!window.ShowRest(characterTime())) return false;
  scene_.state.window.textFrom = static_cast<uint16_t>(window.shownFrom());
  return true;
}

// The voice speaks the whole page: what the window has no room for is shown meanwhile.
bool SceneRun::autoPlayTurns() {
  if (!scene_.state.run.autoPlay) return false;
  const uint32_t absences = scene_.game.frames.absences();
  if (std::exchange(absences_, absences) != absences) ReadAnew();
  if (!std::exchange(pageComplete_, true)) pageTime_.Reset();
  const AppConfig& config = scene_.game.settings.config;
  const bool goesOn = scene_.windows.message().goesOn() && voiceWait_ == VoiceWait::kNone;
  const bool speaks = !goesOn && scene_.game.channels.IsChannelHeard(kVoice);
  if (voiceWait_ == VoiceWait::kPlays) {
    if (speaks) return false;
    voiceWait_ = VoiceWait::kOver;
    pageTime_.Reset();
  }
  const uint64_t reading =
      voiceWait_ == VoiceWait::kOver ? 0 : uint64_t{config.autoPlaySpeed} * scene_.windows.message().characterCount();
  return !speaks && pageTime_.Elapsed() > reading + config.autoPlayWait;
}

void SceneRun::endPage(PageEnd end, bool skipped) {
  RunRecord& run = scene_.state.run;
  scene_.game.screenInput.ComeUnasked();  // also when he skips, or auto play goes on
  if (end == PageEnd::kPage) {
    StopVoice(true);
    voiceWait_ = VoiceWait::kNone;
  } else if (std::exchange(voiceWait_, VoiceWait::kNone) != VoiceWait::kNone) {
    while (showRest()) {  // a question is read beside its answers, also by who has listened to it
    }
    scene_.windows.ShowMessageWindow(true, false);
  }
  if (!skipped && run.autoPlay && scene_.game.settings.config.hidePointerInAutoPlay) {
    scene_.game.input.mouse.SetCursorVisible(false);
    pointerHidden_ = true;
  }
  NvsTextWindow& window = scene_.windows.message();
  window.FinishPage();
  window.ShowPageCursor(false);
  scene_.windows.ApplySettings({.fonts = false});
  run.waiting = false;
  MarkRead();
}

void SceneRun::showBar() {
  scene_.bar.AllowSaves();
  scene_.bar.SetButtonState(BarButton::kHistory,
                            scene_.backlog.size() > 1 ? ButtonLight::kEnabled : ButtonLight::kDisabled);
  if (!scene_.game.settings.config.hideFrameAtBottom) scene_.bar.ShowButtonBar(true, false);
}

// --- The voice of a page.

// Between the left and the right border of the screen, as the speaker stands.
int32_t SceneRun::voicePan(const std::string& name) const {
  constexpr int32_t kMiddle = kScreenMiddle.x, kFullPan = 5000;
  if (!scene_.game.settings.config.voiceFromSpeaker) return 0;
  constexpr int32_t kAskForSpeaker = -2;
  const int32_t speaker = LoadVoiceChannel(scene_.game, kAskForSpeaker, name);
  int32_t x = kMiddle;
  forShownSprites(scene_.state, [&](const SpriteRecord& sprite) {
    const bool speaks = speaker >= 0 && scene_.layers.characterOf(sprite.imageName.view()).speaker == speaker;
    if (speaks) x = std::clamp(sprite.x, 0, kScreenSize.width);
  });
  return (x - kMiddle) * kFullPan / kMiddle;
}

void SceneRun::beginVoice(const std::string& name) {
  Game& game = scene_.game;
  const AppConfig& config = game.settings.config;
  if (!config.voicesOn) return;
  game.channels.SetChannelPan(kVoice, voicePan(name));
  if (scene_.sounds.PlayVoice(name, false) != 0) return;
  voicePlays_ = true;
  if (config.lowerMusic && game.channels.IsBgmPlaying()) LowerMusicForChannel(game, game.frameTasks, kVoice);
  if (!config.waitForVoice || !scene_.state.run.autoPlay) return;
  voiceWait_ = VoiceWait::kPlays;
  scene_.windows.ShowMessageWindow(false, false);
  scene_.windows.message().FinishPage();
}

void SceneRun::StopVoice(bool pageTurned) {
  if (!std::exchange(voicePlays_, false)) return;
  if (pageTurned && scene_.game.settings.config.pageEndsVoice) scene_.game.channels.StopChannel(kVoice);
}

// --- The player's screens, and the pointer.

void SceneRun::BeginMenuPause() {
  EndPointerHide();
  scene_.game.screenInput.ChangeScreen();
}

void SceneRun::EndMenuPause() {
  ResetPointerTracking();
  CancelSkip();
  ReadAnew();
}

void SceneRun::ReadAnew() {
  pageComplete_ = false;
  scene_.game.screenInput.ChangeScreen();
}

void SceneRun::TrackPointer() {
  const Point pointer = scene_.game.pointer.position();
  if (pointer != std::exchange(pointer_, pointer)) EndPointerHide();
  if (!scene_.game.settings.config.hideFrameAtBottom)
    scene_.bar.ShowButtonBar(true, false);
  else
    scene_.bar.ShowButtonBar(pointer.y >= kBarTop && !scene_.game.pointer.parked(), true);
}

void SceneRun::ResetPointerTracking() {
  scene_.game.controls.ResetInteraction();
  pointer_ = {-1, -1};
}

void SceneRun::EndPointerHide() {
  if (std::exchange(pointerHidden_, false)) scene_.game.input.mouse.SetCursorVisible(true);
}

}  // namespace vn
