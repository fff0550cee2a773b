// Where the pointer is on the game screen, in game pixels, however large the window shows it. Mouse, widgets and
// scripts learn it from here. The application owns the one and calls UpdateMousePosition once a frame, before the input
// devices begin the next one.
#pragma once

#include <cstdint>

#include "base/rect.h"

namespace vn {

class MouseInput;
class Window;
struct Settings;

// Where the pointer left the game screen, or touches its edge, as the keys of the numeric pad lie.
enum class PointerEdge : uint8_t {
  kNone = 0,
  kBottomLeft = 1,
  kBottom = 2,
  kBottomRight = 3,
  kLeft = 4,
  kRight = 6,
  kTopLeft = 7,
  kTop = 8,
  kTopRight = 9
};

class GamePointer {
 public:
  GamePointer(Window& window, MouseInput& mouse, const Settings& settings)
      : window_(window), mouse_(mouse), settings_(settings) {}
  GamePointer(const GamePointer&) = delete;

  // False while the pointer is away from the game screen. There the system's pointer shows, also when the game hides
  // it.
  bool UpdateMousePosition();
  Point position() const;  // -1, -1 outside; -2 in one component in a bar beside the picture of the full screen
  PointerEdge edge() const { return edge_; }

  void SetMousePosition(int32_t x, int32_t y);  // moves the player's pointer, also to a point beside the screen
  // Puts it into the corner at the right bottom, out of the way of the keys. Until the player moves it, it is on
  // nothing there.
  void Park();
  bool parked() const { return parked_; }
  Point nearest() const;                       // its place on the screen, or the nearest one to where it is outside
  bool IsMouseAt(int32_t x, int32_t y) const;  // as closely as the window's size can tell
  Point anywhere() const;                      // in game pixels also outside, where position() does not tell
  bool active() const;                         // the player is in this program
  // Follows the mouse alone, not what the program does with the pointer: for how far the player has moved it.
  Point hand() const { return moved(position(), {-led_.x, -led_.y}); }

  // Who leads it somewhere for a while puts it back where the hand has left it. What the player has moved himself since
  // stays there.
  struct Place {
    Point at, hand, led;
  };
  Place place() const { return {anywhere(), hand(), led_}; }
  void PutBack(const Place& place);

 private:
  bool leave();
  bool isInCorner() const;
  bool updateFullScreen();
  bool updateWindowed();
  Size screen() const;

  Window& window_;
  MouseInput& mouse_;
  const Settings& settings_;
  PointerEdge edge_ = PointerEdge::kNone;
  bool parked_ = false;
  Point led_;  // how far the program has moved it
};

}  // namespace vn
