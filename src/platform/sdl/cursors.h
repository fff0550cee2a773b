// The pointer's shapes: the system's own, and a picture that the game gives. Lives on the window thread.
#pragma once

#include <SDL.h>

#include <array>
#include <memory>

#include "platform/window.h"

namespace vn {

class Cursors {
 public:
  void set(Cursor cursor);
  void set(const CursorImage& image);
  void show(bool on);
  // Above dialogs and menus the pointer always shows, in a shape of theirs.
  void lend(Cursor cursor);
  void takeBack();

 private:
  struct Free {
    void operator()(SDL_Cursor* cursor) const { SDL_FreeCursor(cursor); }
  };
  using Shape = std::unique_ptr<SDL_Cursor, Free>;

  SDL_Cursor* shape(Cursor cursor);
  void apply();

  std::array<Shape, 14> shapes_;
  Shape image_;
  SDL_Cursor* own_ = nullptr;  // the game's choice
  SDL_Cursor* lent_ = nullptr;
  SDL_Cursor* applied_ = nullptr;
  bool shown_ = true;
};

}  // namespace vn
