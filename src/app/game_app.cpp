/*
 * Carries the program from its start to its exit code. Run starts it, plays on the window thread
 * or on a second one, writes what must last, and only then closes the window. How playing ended is
 * told by stop, from which Run picks the code.
 */
#include "app/game_app.h"

#include <atomic>

#include "app/start_up.h"
#include "framework/idle_drawing.h"
#include "platform/encoding.h"
#include "platform/memory.h"
#include "scenario/engine/game.h"

namespace vn {

GameApp::GameApp(Platform& platform) : platform(platform) { messages.caption = store.texts.name; }

GameApp::~GameApp() = default;

// Dereferences world, so the world must exist before this is called.
GameServices GameApp::services() {
  return {.platform = platform,
          .world = *world,
          .files = files,
          .passTasks = passTasks,
          .frameTasks = frameTasks,
          .frames = frames,
          .stop = stop,
          .sound = sound,
          .movies = movies,
          .settings = settings,
          .window = window,
          .display = display,
          .timing = timing,
          .images = images,
          .spiPlugins = spiPlugins,
          .fonts = fonts,
          .input = input,
          .keys = keys,
          .typing = typing,
          .pointer = pointer};
}

void GameApp::ApplyInputSettings() {
  inputSettings.ApplyKeyboardBindings(settings.config, keys);
  inputSettings.ApplyMouseJoystickBindings(settings.config, input, keys);
  // Must come last: the bindings above switch the joysticks by the config, and the player's own
  // refusal overrules that.
  if (!settings.user.useJoystick) input.SetJoysticksOn(false);
}

int GameApp::Run(const std::vector<std::string>& arguments) {
  prepareHeap();
  const StartResult start = StartProgram(*this, arguments);
  if (start == kStarted) settings.user.gameThread ? playOnOwnThread() : play();
  write(start == kStarted);
  // The first case that holds decides, so failed scripts outrank a stopped scene.
  const int code = start == kOtherCopyRuns ? 0
                   : start != kStarted     ? start
                   : stop.failed()         ? kScriptsFailed
                   : stop.sceneFailed()    ? kSceneStopped
                                           : kStarted;
  platform.allIsWritten(code);
  window.Close();
  platform.system().keepAwake(false);
  return code;
}

void GameApp::play() {
  if (StartScripts(*this) == kStarted)
    frames.RunGame();
  else
    stop.Fail();
}

// The game's thread takes the window's events; this one does for it what only the window thread can.
void GameApp::playOnOwnThread() {
  Window& window = platform.window();
  std::atomic<bool> over = false;
  Thread thread("game", [&] {
    play();
    // Set on the window thread, between two of its waits, since the loop below may be waiting
    // without a time limit.
    window.callOnWindowThread([&] { over = true; });
  });
  while (!over) {
    const bool eventsWait = window.waitForEvent(kForever);
    // Events that still wait would end the next wait at once, and the loop would spin.
    if (eventsWait) sleepFor(1);  // until the game has taken them
  }
  thread.join();
}

// The game's own end writes what its scripts keep for good.
void GameApp::write(bool started) {
  passTasks.Clear();
  frameTasks.Clear();
  if (game) game->saves.FinishSaving();  // the settings count the slots
  if (started) {
    window.RememberPlace();
    store.Save();
  }
  game.reset();
  world.reset();
  // Reached without an object, while timing is a member that ends with this one.
  IdleDrawing::SetTiming(nullptr);
  platform.system().releaseSingleCopy();
}

}  // namespace vn
