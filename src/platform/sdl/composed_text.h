// What an input method is composing in the window, until it is written. When the keyboard goes elsewhere, some methods
// forget it, some write it and some do so a moment later. So it is written here then, as the player sees it, and what a
// method still says of it is dropped. The window owns the one, for the game and all dialogs.
#pragma once

#include <SDL.h>

#include <string>

namespace vn {

class ComposedText {
 public:
  bool passes(const SDL_Event& event);  // every event comes by here; false: to be dropped
  std::string finish();                 // UTF-8, for whoever writes it; the input method is told to forget it

 private:
  std::string text_;
  std::string written_;      // that the input method may still write, however late
  bool keyPressed_ = false;  // just before: what comes then is what the key writes
};

}  // namespace vn
