// Who gets a click, or the key that decides. Screens lie over each other: scripts, questions and menus put the controls
// of the one before aside. What the player does is for the present screen alone, and there goes
//
//   1. to the controls;
//   2. to whoever runs the screen and looks for it: the page of a scene, a question, a menu, or a script that turns its
//      pages by itself;
//   3. to the message window that waits there, of several to the newest.
//
// The key that decides presses the control under the pointer, but not where it turns a page. What a page, a wait or a
// question has had is gone for the script that follows. Game owns the one.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "base/rect.h"
#include "base/weak.h"
#include "framework/ui_object.h"
#include "platform/answer_pause.h"

namespace vn {

class ControlLayer;
class DrawStage;
class InputDevice;
class MouseInput;
class UiWindowEx;

class ScreenInput {
 public:
  // `isShown` tells whether a stage is that of the present screen image.
  ScreenInput(ControlLayer& controls, MouseInput& mouse, std::function<bool(const DrawStage*)> isShown);
  ~ScreenInput();
  ScreenInput(const ScreenInput&) = delete;
  ScreenInput& operator=(const ScreenInput&) = delete;

  // --- For scenes, questions and menus, once in each of their frames.
  struct Deed {
    int32_t control = -1;  // the id of the one that was activated; -1: none
    bool click = false;    // beside all controls
    bool key = false;      // that decides or turns pages, and which no control has taken
    bool goesOn() const { return click || key; }
  };
  Deed Take(bool turnsPage = false);
  bool CutsShort();                // a click or the key that decides, wherever it goes: what the player waits for ends
  void Spend() { spent_ = true; }  // what else was pressed in this frame has done its work
  void ChangeScreen();             // also where no controls are put aside
  void OpenQuestion();

  // --- For choices and questions.
  AnswerPause answers;
  bool ComesTooSoon();  // what is pressed in this frame, to be meant as an answer

  // --- For scripts.
  int32_t ProcessControls();  // once a frame; what the container answers
  int SaveControls();         // the container's codes
  int RestoreControls();
  void LookForDecision() { looks_ = true; }  // by itself
  // Pressed in this frame, and nobody has had that yet.
  bool IsPressed(int32_t action);
  bool IsPressed(const InputDevice& device, int32_t code);
  bool IsSpent() const { return spent_; }
  bool HasTold() const { return told_; }  // them of a press, in this step

  // --- For message windows.
  void Begin(UiWindowEx& message);                  // on the present screen
  bool IsPresent(const UiWindowEx& message) const;  // no other screen lies over its own
  void ForgetMessages() { messages_.clear(); }      // the scripts that showed them have gone
  bool HasTurned() const;  // the player has just gone on, or does so now: he wants to read what comes

  // Ends a step of the scripts, or a frame of whoever else runs the screen. Then presses are forgotten.
  void EndStep();

 private:
  struct Message {
    Weak<UiWindowEx> window;
    size_t screens;     // that were put aside when it began
    bool seen = false;  // its page was on the screen since
    // The controls of a screen that lies over it, and for which there were none to put aside. Empty: it makes them now.
    std::optional<std::vector<Weak<UiObject>>> cover;
  };
  // What a control is to the player.
  struct Control {
    explicit Control(const UiObject& control);
    bool operator==(const Control&) const = default;
    UiKind kind;
    int32_t id;
    Rect place;
  };
  int32_t process(bool turnsPage);
  bool isKnown(const UiObject& control) const;
  bool pointsAtKnown() const;
  bool isUnseen(const UiObject& button);
  void goOn(bool byKey);
  void notePresses();
  bool tell(bool pressed, bool repeated);
  Deed left() const;
  bool hasJustTurned() const;
  UiWindowEx* waiting() const;
  bool isPresent(const Message& message) const;
  void noteCover(Message& message) const;
  bool isCovered(const Message& message) const;
  bool canBeClicked(UiObject& control) const;

  ControlLayer& controls_;
  MouseInput& mouse_;
  const std::function<bool(const DrawStage*)> isShown_;
  std::vector<Message> messages_;               // the newest last
  Weak<UiWindowEx> waitedBefore_;               // this step: what has closed a screen is not for the message below it
  bool clickTaken_ = false, keyTaken_ = false;  // in this step
  bool spent_ = false, told_ = false;           // the presses, for scripts, in this step
  bool heldByPages_ = false;                    // the key that is held has turned one
  bool looks_ = false, looked_ = false;         // the script, for the key that decides: in this step, in the last one
  std::optional<uint32_t> turnedAt_;            // when the player has last gone on
  size_t screens_ = 0;                          // that were put aside, at the end of the last step
  std::vector<Control> known_;                  // what stood there when the player has last pressed something
  bool knowsScreen_ = false;                    // since then only scripts have changed it
  bool ignored_ = false;                        // what is pressed now
};

}  // namespace vn
