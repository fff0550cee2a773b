// Who gets a click, or the key that decides. Screens lie over each other: scripts, questions and menus put the controls
// of the one before aside. What the player does is for the present screen alone, and there goes
//
//   1. to the controls;
//   2. to whoever runs the screen and looks for it: the page of a scene, a question, a menu, or a script that turns its
//      pages by itself;
//   3. to the message window that waits there, of several to the newest.
//
// The key that decides presses the control under the pointer, but not where it turns a page. What a page, a wait or a
// question has had is gone for the script that follows.
//
// Presses that follow each other quickly at one place, or steadily through pages, or come from a held key, are meant
// for what stood there at the first of them: controls that have come since take them, and do nothing. Game owns the
// one.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "base/rect.h"
#include "base/weak.h"
#include "framework/ui_object.h"
#include "objects/windows/message_screens.h"
#include "platform/press_series.h"

namespace vn {

class ControlLayer;
class GamePointer;
class InputDevice;
class InputManager;

class ScreenInput {
 public:
  // `isShown` tells whether a stage is that of the present screen image.
  ScreenInput(ControlLayer& controls, InputManager& input, const GamePointer& pointer,
              std::function<bool(const DrawStage*)> isShown);
  ~ScreenInput();
  ScreenInput(const ScreenInput&) = delete;
  ScreenInput& operator=(const ScreenInput&) = delete;

  MessageScreens messages;

  // --- For scenes, questions and menus, once in each of their frames.
  struct Deed {
    int32_t control = -1;  // the id of the one that was activated; -1: none
    bool click = false;    // beside all controls
    bool key = false;      // that decides or turns pages, and which no control has taken
    bool goesOn() const { return click || key; }
  };
  Deed Take(bool turnsPage = false);
  bool TakeAny();  // a click or the key that decides, wherever it goes: it ends what the player waits for
  void Spend() { spent_ = true; }  // what else was pressed in this frame has done its work
  void ChangeScreen();             // the player sees another one; where controls are put aside nobody need say so
  void ComeUnasked();              // what he will see now: a press may be on its way that is meant for what he sees

  // --- For scripts.
  int32_t ProcessControls();              // once a frame; what the container answers
  void LookForDecision() { looks_ = 2; }  // by itself
  // Pressed in this frame, and nobody has had that yet.
  bool IsPressed(int32_t action);
  bool IsPressed(const InputDevice& device, int32_t code);
  bool Tell(bool pressed, bool repeated = false);  // the same for what else there is to press
  bool HasTold() const { return told_; }           // a script of a press, in this step

  bool HasTurned() const;  // the player has just gone on, or does so now: he wants to read what comes

  // Ends a step of the scripts, or a frame of whoever else runs the screen. Then presses are forgotten.
  void EndStep();

 private:
  // What a control is to the player. It may move or get another number, and scripts may make it anew; but with other
  // choices it is another one.
  struct Control {
    Weak<UiObject> object;
    int32_t id;
    uint32_t choices;
    Rect place;
    bool is(const UiObject& control) const;
  };
  void look();
  void begin();
  bool asksByKey() const;
  bool isKnown(const UiObject& control) const;
  int32_t process(bool turnsPage);
  void goOn();
  Deed left() const;

  ControlLayer& controls_;
  InputManager& input_;
  const GamePointer& pointer_;
  Weak<UiWindowEx> waited_;                     // when the press came: what closes a screen is not for one below it
  bool clickTaken_ = false, keyTaken_ = false;  // in this step
  bool spent_ = false, told_ = false;           // the presses, for scripts, in this step
  uint8_t looks_ = 0;                           // for so many steps the script looks for the key that decides

  PressSeries presses_;
  std::vector<Control> known_;    // what stood there at the first press, and has not gone with a page
  std::optional<size_t> screen_;  // how many were put aside at the last one; none: there is another one now
  uint32_t lookedAt_ = 0;         // at the devices
  bool scrolled_ = false;         // by the last press, unless that has turned a page
};

}  // namespace vn
