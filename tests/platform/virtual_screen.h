// An X server without a monitor, for tests that need a real window, and a player before it: looks at the screen's
// pixels, moves the mouse and presses keys.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "base/rect.h"

namespace vn {

class VirtualScreen {
 public:
  // Becomes the display of this process. Not running when the machine lacks the server or the player's hands.
  VirtualScreen();
  ~VirtualScreen();
  VirtualScreen(const VirtualScreen&) = delete;
  bool running() const { return pixels_ != nullptr; }

  uint32_t pixel(Point at) const;  // 0xRRGGBB
  // Around all pixels of this colour; empty when there is none.
  Rect find(uint32_t color) const;
  // Both wait a while for it to come.
  bool waitFor(const std::function<bool()>& condition) const;
  Rect waitForColor(uint32_t color) const;
  // The commands of xdotool: "key Return", "mousemove 10 10 click 1".
  void act(const std::string& commands) const;

 private:
  int32_t server_ = 0;
  const uint8_t* file_ = nullptr;
  size_t fileSize_ = 0;
  const uint8_t* pixels_ = nullptr;
  int32_t width_ = 0, height_ = 0, pitch_ = 0;
};

}  // namespace vn
