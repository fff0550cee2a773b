#include "scenario/engine/player_input.h"

#include "framework/input_manager.h"
#include "framework/settings.h"
#include "framework/text_input.h"
#include "platform/keys.h"
#include "scenario/engine/game.h"

namespace vn {

namespace {
struct SkipKeys {
  int32_t left, right;
};
SkipKeys skipKeys(const Game& game) {
  return game.settings.config.skipWithControl ? SkipKeys{kKeyLeftControl, kKeyRightControl}
                                              : SkipKeys{kKeyLeftShift, kKeyRightShift};
}
}  // namespace

bool IsSkipKeyDown(const Game& game) {
  const SkipKeys keys = skipKeys(game);
  if (game.typing.ime.IsOpen()) return false;
  return game.input.keyboard.IsDown(keys.left) || game.input.keyboard.IsDown(keys.right);
}

bool IsSkipKeyPressed(const Game& game) {
  const SkipKeys keys = skipKeys(game);
  if (game.typing.ime.IsOpen()) return false;
  return game.input.keyboard.IsPressed(keys.left) || game.input.keyboard.IsPressed(keys.right);
}

bool IsAnyKeyPressed(const Game& game) {
  return game.input.keyboard.FirstPressed() >= 0 || game.input.joystick.FirstPressed() >= 0;
}

int StartPointerMove(Game& game, Point target, uint32_t milliseconds, bool force, CursorMover::Mode mode,
                     TimedTask** started) {
  if (started) *started = nullptr;
  const AppRecord& screen = game.settings.app;
  if (!force && game.pointer.IsMouseAt(screen.screenWidth - 1, screen.screenHeight - 1)) return 0;
  if (!game.settings.screen.autoPointerMove) return 0;
  return CursorMover::Start(game.frameTasks, game.pointer, target, milliseconds, 0, mode, started);
}

}  // namespace vn
