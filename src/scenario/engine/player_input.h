// What scripts, scenes and the player's screens share of the input: the key that skips, and the pointer that moves by
// itself.
#pragma once

#include <cstdint>

#include "base/rect.h"
#include "framework/cursor_mover.h"

namespace vn {

struct Game;

// Control or Shift, as the player wishes. While he types they belong to the text.
bool IsSkipKeyDown(const Game& game);
bool IsSkipKeyPressed(const Game& game);

// Of the keyboard or the joystick: the player need not wait for what moves.
bool IsAnyKeyPressed(const Game& game);

// Moves the pointer smoothly on the list that is ticked once a frame. Unless `force` is set it stays where it is when
// the player has parked it in the corner at the right bottom, or doesn't want it moved. 0, or the move's failure.
int StartPointerMove(Game& game, Point target, uint32_t milliseconds, bool force, CursorMover::Mode mode,
                     TimedTask** started = nullptr);

}  // namespace vn
