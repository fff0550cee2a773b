// Clock, stopwatches, and what the player presses and points at. All states are those of the present frame.
#include "framework/game_pointer.h"
#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"
#include "platform/threads.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "scenario/engine/player_input.h"

namespace vn {
namespace {

// Answers scripts about time, stopwatches, actions, keys, the pointer and the first joystick, and
// changes some of their settings. Most questions come in two kinds: "pressed" and "clicked" mostly
// go through game.screenInput, while "down" asks the key bindings or the device itself. Asking for
// the decide action as pressed also tells screenInput that the script looks for a decision, so
// this question has an effect of its own. The actions, mouse buttons and wheel directions with
// commands of their own share templates, which inputCommands fills in.
int32_t CmdGetTime(Game&, const Args&) { return static_cast<int32_t>(now()); }

int32_t CmdGetLocalTime(Game&, const Args& args) {
  const CalendarTime time = localTime();
  // The order is what the script relies on: argument 0 gets the year and argument 4 the minute.
  // The loop's bound must keep step with this list, and each further part would need one more
  // variable from the script.
  const int32_t parts[] = {time.year, time.month, time.day, time.hour, time.minute};
  for (int i = 0; i < 5; ++i) args.out(i).set(parts[i]);
  return 0;
}

// --- Stopwatches, by a 16-bit index.

uint16_t indexOf(const Args& args) { return static_cast<uint16_t>(args.word(0)); }

// indexOf keeps the low 16 bits only, here and in the other commands that take a number: 65539
// means 3.
int32_t CmdCreateStopwatches(Game& game, const Args& args) { return game.stopwatches.Create(indexOf(args)); }
int32_t CmdResetStopwatch(Game& game, const Args& args) { return game.stopwatches.Reset(indexOf(args)); }
int32_t CmdGetStopwatch(Game& game, const Args& args) {
  return static_cast<int32_t>(game.stopwatches.Elapsed(indexOf(args)));
}
int32_t CmdSetStopwatch(Game& game, const Args& args) {
  game.stopwatches.SetElapsed(indexOf(args), args.word(1));
  return 0;
}
int32_t CmdPauseStopwatch(Game& game, const Args& args) {
  game.stopwatches.Pause(indexOf(args));
  return 0;
}
int32_t CmdResumeStopwatch(Game& game, const Args& args) {
  game.stopwatches.Resume(indexOf(args));
  return 0;
}
int32_t CmdPauseAllStopwatches(Game& game, const Args&) {
  game.stopwatches.PauseAll();
  return 0;
}
int32_t CmdResumeAllStopwatches(Game& game, const Args&) {
  game.stopwatches.ResumeAll();
  return 0;
}

// --- What the player means.

// A script that looks for the key that decides turns its pages by itself.
int32_t isTriggered(Game& game, int32_t action) {
  // This comes before the question and doesn't depend on its answer, since a script that asks and
  // finds nothing pressed is looking for the decision all the same.
  if (action == kActionDecide) game.screenInput.LookForDecision();
  return game.screenInput.IsPressed(action);
}

int32_t CmdIsActionPressed(Game& game, const Args& args) { return isTriggered(game, args.number(0)); }
// Asks the bindings without isTriggered, so a script that only checks whether the decide key is
// held doesn't count as looking for a decision.
int32_t CmdIsActionDown(Game& game, const Args& args) { return game.keys.IsDown(args.number(0)); }
int32_t CmdFirstActionPressed(Game& game, const Args& args) {
  const int32_t first = args.number(0), count = args.number(1);
  // Tells whether the decide action lies among those asked for; a count of 0 is taken as a range
  // without an end. Starting one before kActionDecide, a count of 1 stops short of it and a count
  // of 2 includes it. The sum is made in 64 bits because a large count from a script could
  // overflow 32.
  if (first <= kActionDecide && (count == 0 || int64_t{first} + count > kActionDecide))
    game.screenInput.LookForDecision();
  // The callback asks IsPressed and not isTriggered, so the search itself never reports a look for
  // the decision; the test above has done that for the whole range.
  return game.keys.FirstTriggered(first, count, [&](int32_t action) { return game.screenInput.IsPressed(action); });
}
int32_t CmdFirstActionDown(Game& game, const Args& args) { return game.keys.FirstDown(args.number(0), args.number(1)); }
int32_t CmdBindAction(Game& game, const Args& args) {
  return game.keys.Bind(args.number(0), args.number(1), args.byte(2));
}
int32_t CmdUnbindAction(Game& game, const Args& args) {
  return game.keys.Unbind(args.number(0), args.number(1), args.byte(2));
}
int32_t CmdRebindAction(Game& game, const Args& args) {
  return game.keys.Rebind(args.number(0), args.number(1), args.byte(2), args.number(3));
}

// Commands of their own for the actions that every game has.
template <GameAction action>
int32_t isPressed(Game& game, const Args&) {
  // Goes through isTriggered like CmdIsActionPressed, so CmdIsDecidePressed reports the look for a
  // decision too, and the other actions don't.
  return isTriggered(game, action);
}
template <GameAction action>
int32_t isDown(Game& game, const Args&) {
  return game.keys.IsDown(action);
}

// --- Keyboard.

int32_t CmdIsSkipKeyPressed(Game& game, const Args&) { return IsSkipKeyPressed(game); }
int32_t CmdIsSkipKeyDown(Game& game, const Args&) { return IsSkipKeyDown(game); }
// The keyboard goes along as the device, because screenInput has the last word on what counts as
// pressed; CmdIsKeyDown asks the keyboard alone.
int32_t CmdIsKeyPressed(Game& game, const Args& args) {
  return game.screenInput.IsPressed(game.input.keyboard, args.byte(0));
}
int32_t CmdIsKeyDown(Game& game, const Args& args) { return game.input.keyboard.IsDown(args.byte(0)); }
int32_t CmdGetScrollLock(Game& game, const Args&) { return game.input.keyboard.GetScrollLock(); }
int32_t CmdGetCapsLock(Game& game, const Args&) { return game.input.keyboard.GetCapsLock(); }
int32_t CmdGetNumLock(Game& game, const Args&) { return game.input.keyboard.GetNumLock(); }
int32_t CmdEnableKeyboard(Game& game, const Args& args) {
  // Only the counting of repeats is switched; the keyboard is not turned off, and 0 doesn't keep
  // CmdIsKeyDown from asking it.
  game.input.keyboard.countRepeats = args.byte(0) != 0;
  return 0;
}
int32_t CmdQueryKeyboardReserved(Game&, const Args&) { return 0; }  // no keyboard has ever answered anything else

// --- Pointer and mouse.

int32_t CmdSetSystemCursor(Game& game, const Args& args) {
  // Shapes 0 to 12 are the system's, 13 to 16 go by numbers of their own from 120 on: 13 becomes
  // 120 and 16 becomes 123. A value of 17 or more changes no shape.
  constexpr int32_t kSystemShapes = 13, kShapes = 17, kFirstOwnNumber = 120;
  const int32_t shape = args.byte(0);
  MouseInput& mouse = game.input.mouse;
  if (shape < kSystemShapes) {
    mouse.SetSystemCursor(shape);
  } else if (shape < kShapes) {
    mouse.SetSystemCursor(0, shape - kSystemShapes + kFirstOwnNumber);
  }
  // Runs for every value, also for those without a shape, so this command always takes the image
  // cursor away.
  mouse.SetImageCursor(nullptr, 0, 0, false, 0, 0);
  return 0;
}

int32_t CmdSetImageCursor(Game& game, const Args& args) {
  MouseInput& mouse = game.input.mouse;
  // An argument 0 that is no fitting object passes null, just as CmdSetSystemCursor does to take
  // the image away.
  const int32_t code = mouse.SetImageCursor(args.object<RegistryMember>(0), args.word(1), args.word(2),
                                            args.byte(3) != 0, args.number(4), args.number(5));
  // Asks the mouse what it holds now instead of trusting the code, so the system cursor is hidden
  // only when an image stands in its place. It is done after SetImageCursor, since before it
  // imageCursor() would still tell of the old one.
  if (mouse.imageCursor() && mouse.systemCursorShown()) mouse.SetSystemCursorVisible(false);
  return code;
}

int32_t CmdShowCursor(Game& game, const Args& args) {
  game.input.mouse.SetCursorVisible(args.flag(0));
  return 0;
}

int32_t CmdGetPointerPosition(Game& game, const Args& args) {
  // Read once, so that both coordinates belong to the same position.
  const Point position = game.pointer.position();
  args.out(0).set(position.x);
  args.out(1).set(position.y);
  return 0;
}
int32_t CmdSetPointerPosition(Game& game, const Args& args) {
  game.pointer.SetMousePosition(args.number(0), args.number(1));
  return 0;
}
int32_t CmdGetPointerEdge(Game& game, const Args&) { return static_cast<int32_t>(game.pointer.edge()); }

// Clicks go through screenInput like pressed keys; isHeld asks the mouse itself.
template <MouseInput::Code button>
int32_t isClicked(Game& game, const Args&) {
  return game.screenInput.IsPressed(game.input.mouse, button);
}
template <MouseInput::Code button>
int32_t isHeld(Game& game, const Args&) {
  return game.input.mouse.IsDown(button);
}
template <MouseInput::Code direction>
int32_t isTurned(Game& game, const Args& args) {
  const int32_t turn = game.input.mouse.GetWheel();
  // screenInput hears of the turn and decides whether the script may know of it. Without its
  // consent the wheel counts as still, even if it moved.
  const bool turned = game.screenInput.Tell(turn != 0);
  // The amount is written for a turn in either direction, also when the answer below is 0 because
  // the wheel went the other way. A script that reads the variable must therefore heed its sign or
  // the answer.
  args.out(0).set(turned ? turn : 0);
  return turned && game.input.mouse.IsDown(direction);
}

// --- The first joystick. Its buttons stand behind the four directions.

constexpr int32_t kFirstButton = 4;

int32_t CmdGetJoystickButtonCount(Game& game, const Args&) {
  // The joystick may be absent, so it is looked up anew at each call and a missing one has no
  // buttons.
  const InputDevice* joystick = game.input.DeviceAt(0);
  return joystick ? joystick->facts().buttons : 0;
}
int32_t CmdIsJoystickButtonPressed(Game& game, const Args& args) {
  const InputDevice* joystick = game.input.DeviceAt(0);
  // Scripts count buttons from 0, the device counts the directions first: button 0 is code 4, and
  // button 3 is code 7. Without a joystick the answer is 0.
  return joystick && game.screenInput.IsPressed(*joystick, kFirstButton + args.byte(0));
}
int32_t CmdIsJoystickButtonDown(Game& game, const Args& args) {
  const InputDevice* joystick = game.input.DeviceAt(0);
  return joystick && joystick->IsDown(kFirstButton + args.byte(0));
}

}  // namespace

// Functions made from templates have no plain name of their own, so their entries write the
// command's name out. Exchanging two template arguments here would compile and quietly swap the
// commands.
CommandFamily inputCommands() {
  return {
      COMMAND(CmdGetTime),
      COMMAND(CmdGetLocalTime),
      COMMAND(CmdCreateStopwatches),
      COMMAND(CmdResetStopwatch),
      COMMAND(CmdGetStopwatch),
      COMMAND(CmdSetStopwatch),
      COMMAND(CmdPauseStopwatch),
      COMMAND(CmdResumeStopwatch),
      COMMAND(CmdPauseAllStopwatches),
      COMMAND(CmdResumeAllStopwatches),
      COMMAND(CmdIsActionPressed),
      COMMAND(CmdIsActionDown),
      COMMAND(CmdFirstActionPressed),
      COMMAND(CmdFirstActionDown),
      COMMAND(CmdBindAction),
      COMMAND(CmdUnbindAction),
      COMMAND(CmdRebindAction),
      {"CmdIsDecidePressed", isPressed<kActionDecide>},
      {"CmdIsCancelPressed", isPressed<kActionCancel>},
      {"CmdIsUpPressed", isPressed<kActionUp>},
      {"CmdIsDownPressed", isPressed<kActionDown>},
      {"CmdIsLeftPressed", isPressed<kActionLeft>},
      {"CmdIsRightPressed", isPressed<kActionRight>},
      {"CmdIsDecideDown", isDown<kActionDecide>},
      {"CmdIsCancelDown", isDown<kActionCancel>},
      {"CmdIsUpDown", isDown<kActionUp>},
      {"CmdIsDownDown", isDown<kActionDown>},
      {"CmdIsLeftDown", isDown<kActionLeft>},
      {"CmdIsRightDown", isDown<kActionRight>},
      COMMAND(CmdIsSkipKeyPressed),
      COMMAND(CmdIsSkipKeyDown),
      COMMAND(CmdIsKeyPressed),
      COMMAND(CmdIsKeyDown),
      COMMAND(CmdGetScrollLock),
      COMMAND(CmdGetCapsLock),
      COMMAND(CmdGetNumLock),
      COMMAND(CmdEnableKeyboard),
      COMMAND(CmdQueryKeyboardReserved),
      COMMAND(CmdSetSystemCursor),
      COMMAND(CmdSetImageCursor),
      COMMAND(CmdShowCursor),
      COMMAND(CmdGetPointerPosition),
      COMMAND(CmdSetPointerPosition),
      COMMAND(CmdGetPointerEdge),
      {"CmdIsLeftClicked", isClicked<MouseInput::kLeft>},
      {"CmdIsRightClicked", isClicked<MouseInput::kRight>},
      {"CmdIsMiddleClicked", isClicked<MouseInput::kMiddle>},
      {"CmdIsLeftButtonDown", isHeld<MouseInput::kLeft>},
      {"CmdIsRightButtonDown", isHeld<MouseInput::kRight>},
      {"CmdIsMiddleButtonDown", isHeld<MouseInput::kMiddle>},
      {"CmdIsWheelUp", isTurned<MouseInput::kWheelUp>},
      {"CmdIsWheelDown", isTurned<MouseInput::kWheelDown>},
      COMMAND(CmdGetJoystickButtonCount),
      COMMAND(CmdIsJoystickButtonPressed),
      COMMAND(CmdIsJoystickButtonDown),
  };
}

}  // namespace vn
