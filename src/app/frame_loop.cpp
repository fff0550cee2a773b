#include "app/frame_loop.h"

#include "app/game_app.h"
#include "platform/encoding.h"
#include "platform/threads.h"
#include "scenario/engine/game.h"

namespace vn {

namespace {

constexpr uint32_t kSilence = 5000;  // milliseconds without a frame, of which the log tells

}  // namespace

int FrameLoop::RunFrame() {
  constexpr uint32_t kMenuPause = 20;
  Window& window = app_.platform.window();
  FramePacer& pacer = app_.timing.pacer;
  if (app_.stop.unwinds()) return refuse();
  forgetPresses();
  app_.screen.ShowDrawn();
  // Games may switch pacing off; that is no reason to keep the processor busy.
  if (const uint64_t soonest = drawnAt_ + kTicksPerMillisecond; counter() < soonest) sleepUntil(soonest);
  told_ = false;
  for (;;) {
    passedAt_ = now();
    handleEvents();
    if (app_.stop.unwinds()) return refuse();
    app_.passTasks.Tick(now());
    if (paused()) {
      ++absences_;
      window.waitForEvent(kForever);
    } else if (window.menuChooses()) {
      ++absences_;
      window.waitForEvent(kMenuPause);  // which ends without an event
    } else if (pacer.Tick()) {
      break;
    } else {
      waitForFrame();
    }
  }
  // Without a screen image the last frame has just been shown, and the display is busy with it.
  constexpr uint32_t kVblankPause = 3;
  if (!app_.display.GetScreenImage() && app_.timing.blanksToWait() > 0 && !app_.timing.vblankPauseSuspended)
    sleepFor(kVblankPause);
  const uint32_t before = now();
  app_.window.Update();
  noteDialog(before);
  app_.input.Update();
  drawFrame();
  const uint32_t late = pacer.lateFrames();
  return late >= 1 && late <= 4 ? static_cast<int>(late) : -1;
}

// Scripts may tidy up behind a wait that was given up. Those that go on from wait to wait as if nothing had happened
// load pictures and begin scenes meanwhile, before a window that stands still: they are left in the middle.
int FrameLoop::refuse() {
  constexpr int kPatience = 10;
  if (++refusals_ >= kPatience) app_.stop.Insist();
  return 0;
}

bool FrameLoop::LookAround() {
  const uint32_t passed = passedAt_;  // read first: it must not be later than now
  if (now() - passed >= kSilence && !std::exchange(told_, true))
    logWarning("the scripts let no frame pass: has a loop no yield?");
  if (!app_.stop.unwinds()) handleEvents();
  if (!app_.stop.unwinds()) return true;
  refuse();
  return false;
}

// What the window does takes no time, unless a dialog has opened.
void FrameLoop::noteDialog(uint32_t before) {
  constexpr uint32_t kMoment = 200;  // milliseconds
  if (now() - before > kMoment) ++absences_;
}

void FrameLoop::handleEvents() {
  const uint32_t before = seenAt_ = now();
  for (const WindowEvent& event : app_.platform.window().takeEvents()) {
    if (event.kind == WindowEvent::kActivated || event.kind == WindowEvent::kDeactivated)
      app_.platform.mixer().setActive(event.kind == WindowEvent::kActivated);
    if (event.kind != WindowEvent::kKeyDown || !app_.typing.Takes(event.code)) app_.input.Handle(event);
    app_.typing.Handle(event);
    app_.window.Handle(event);
    if (event.kind == WindowEvent::kDrop && app_.game && app_.game->droppedFiles.TakeDrop(event.files) == 0)
      app_.platform.window().raise();
  }
  if (app_.typing.TakeRefused())
    app_.messages.Show(sjis("このゲームで使えない文字は、入力されませんでした。"), Icon::kInformation);
  noteDialog(before);
}

bool FrameLoop::paused() const {
  const Window& window = app_.platform.window();
  return !window.active() && (app_.settings.screen.pauseWhenInactive || (window.fullScreen() && window.minimised()));
}

// Whoever wants to know what was pressed in the last frame does.
void FrameLoop::forgetPresses() {
  if (app_.game) app_.game->screenInput.EndStep();
  app_.input.ForgetPresses();
  app_.keys.chosen = -1;
}

// Sleeps until the next frame is due. While something moves smoothly, each refresh of the display in between gets a
// picture of its own.
void FrameLoop::waitForFrame() {
  const uint64_t due = app_.timing.pacer.DueTick();
  if (app_.timing.drawsWhileIdle()) {
    const uint64_t refresh = kTicksPerSecond / static_cast<uint64_t>(std::max(1, app_.platform.window().refreshRate()));
    if (drawnAt_ + refresh + refresh / 2 < due) {
      sleepUntil(drawnAt_ + refresh);
      drawFrame();
      app_.screen.ShowDrawn();
      return;
    }
  }
  sleepUntil(due);
}

void FrameLoop::drawFrame() {
  drawnAt_ = counter();
  app_.movies.Update();
  app_.frameTasks.Tick(now());
  app_.screen.ComposeFrame();
}

// Calls scripts that let no frame pass for long, so that the player can end the program all the same. In virtual time
// nobody waits for him, and no time would go by.
void FrameLoop::watch(Event& over) {
  constexpr uint32_t kPatience = 500;  // milliseconds
  while (!over.wait(kPatience)) {
    if (app_.platform.dialogs().open()) seenAt_ = passedAt_ = now();
    const uint32_t seen = seenAt_;  // first, too
    if (now() - seen >= kPatience) app_.stop.Call();
  }
}

void FrameLoop::RunGame() {
  Event over;
  Thread watcher;
  if (timeIsVirtual())
    app_.platform.onGivenUp = [this] {
      passedAt_ -= kSilence;
      app_.stop.Call();
    };
  else
    watcher = Thread("watch", [&] { watch(over); });
  play();
  app_.platform.onGivenUp = {};
  over.set();
}

void FrameLoop::play() {
  for (;;) {
    int steps = RunFrame();
    if (steps == 0 && !returnToTitle()) return;
    if (steps > 0 && app_.settings.user.gameThread) ++steps;
    for (;;) {
      if (!runScripts()) return;
      if (--steps <= 0) break;
      forgetPresses();  // as the next frame does
    }
  }
}

// One step; false when the game is over.
bool FrameLoop::runScripts() {
  const ScriptEngine::RunResult result = app_.game->scripts.Run();
  refusals_ = 0;
  // However the scripts end what they were about to do: they may have been stopped in the middle of it.
  // The main script goes on from the last picture: a frame would show that nothing stands there any more.
  if (app_.stop.unwinds()) return returnToTitle() && runScripts();
  switch (result) {
    case ScriptEngine::kYielded:
      return true;
    case ScriptEngine::kEnded:
      return false;
    case ScriptEngine::kBadScript:
      return fail("不正なスクリプトを実行しました");
    case ScriptEngine::kJumpFailed:
      return fail("Jump命令でスクリプトのロードに失敗");
    case ScriptEngine::kCallFailed:
      return fail("Call命令でスクリプトのロードに失敗");
  }
  return false;
}

// Begins the main script anew when that was asked for; false when the program ends instead.
bool FrameLoop::returnToTitle() {
  if (app_.stop.ends()) return false;
  if (app_.game->RestartMain(false) != 0) return fail("スクリプト割り込みに失敗しました");
  app_.stop.Restarted();
  return true;
}

bool FrameLoop::fail(const char* message) {
  app_.messages.Show(sjis(message), Icon::kError);
  app_.stop.Fail();
  return false;
}

}  // namespace vn
