// What the player types, on its way from the window to the text entry that has the keyboard. The application owns the
// one and hands it the window's events; once a frame the control layer takes out what has come.
#pragma once

#include <deque>
#include <set>
#include <string>

#include "framework/ime_context.h"

namespace vn {

class UiObject;
struct WindowEvent;

class TextInput {
 public:
  explicit TextInput(Window& window) : ime(window) {}

  ImeContext ime;

  // Scripts attach the window before the player may type, and detach it afterwards: then the entry that has the
  // keyboard gets what is still on its way. Either way nothing typed is left.
  void AttachTextInputWindow(bool on, UiObject* focused);
  void Handle(const WindowEvent& event);
  // Whether a key writes into the entry that has the keyboard, or leads to the next one; then it means no action of the
  // game.
  bool Takes(int32_t key) const;
  // Keys and whole characters in the order in which they came, at most 32 bytes of text at a time, so that an entry
  // keeps up with a pasted page. Backspace, Return and Control with Return come as the characters 8, 13 and 10. True
  // when the object took any of it; null drops it.
  bool DeliverTypedText(UiObject* focused);
  // All that came before the last press of a mouse button, which may be on one that asks for the text.
  void DeliverTextBeforePress(UiObject* focused);
  // What an input method is composing counts as typed, and the entry keeps the keyboard.
  void EnterComposition(UiObject* focused);
  // True once after characters have come that no text of the game can hold. They are left out.
  bool TakeRefused();

 private:
  struct Typed {
    int32_t key = 0;       // or
    std::string text;      // code page 932
    bool shifted = false;  // with the Shift key
  };
  void noteModifier(const WindowEvent& event);
  bool holds(int32_t key, int32_t other) const { return held_.contains(key) || held_.contains(other); }
  bool deliver(UiObject* focused, size_t room, size_t rest);

  std::deque<Typed> typed_;
  size_t beforePress_ = 0;  // of them
  std::set<int32_t> held_;  // Control, Alt and Shift, as they were when the other keys came
  bool refused_ = false;
};

}  // namespace vn
