// Which message window waits on the present screen. Screens lie over each other: scripts put the controls of the one
// before aside, if it has any, and may leave their own without a word. ScreenInput owns the one.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "base/weak.h"
#include "framework/ui_object.h"

namespace vn {

class ControlLayer;
class DrawStage;
class UiWindowEx;

class MessageScreens {
 public:
  // `isShown` tells whether a stage is that of the present screen image.
  MessageScreens(ControlLayer& controls, std::function<bool(const DrawStage*)> isShown)
      : controls_(controls), isShown_(std::move(isShown)) {}

  void Begin(UiWindowEx& message);                  // on the present screen
  bool IsPresent(const UiWindowEx& message) const;  // no other screen lies over its own
  UiWindowEx* waiting() const;                      // for the player; of several the newest
  void Forget() { messages_.clear(); }              // the scripts that showed them have gone
  void EndStep();                                   // of the scripts: looks what has changed

  // The container's codes.
  int SaveControls();
  int RestoreControls();

 private:
  struct Message {
    Weak<UiWindowEx> window;
    size_t screens;     // that were put aside when it began
    bool seen = false;  // its page was on the screen since
    // The controls of a screen that lies over it, and for which there were none to put aside. Empty: it makes them now.
    std::optional<std::vector<Weak<UiObject>>> cover;
  };
  bool isPresent(const Message& message) const;
  void noteCover(Message& message) const;
  bool isCovered(const Message& message) const;
  bool canBeClicked(UiObject& control) const;

  ControlLayer& controls_;
  const std::function<bool(const DrawStage*)> isShown_;
  std::vector<Message> messages_;  // the newest last
};

}  // namespace vn
