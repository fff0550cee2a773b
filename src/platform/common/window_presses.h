// Whether a press is meant for what has the window's input now: the game, the menu, or a dialog. One of a series that
// began before that came is not.
#pragma once

#include <cstdint>
#include <optional>
#include <utility>

#include "base/rect.h"
#include "platform/press_series.h"

namespace vn {

class WindowPresses {
 public:
  void change();  // the menu has come or gone, or a dialog has gone: the player knows what is there now
  void showDialog(uint32_t at, Point pointer, bool led);  // `led`: there by the dialog, and not by the player

  // To be asked of each click, and of each key that presses buttons.
  enum Press : uint8_t { kClick, kKey, kHeldKey };
  bool isMeant(Press press, uint32_t at, Point pointer);
  void pressOtherKey(uint32_t at);

 private:
  PressSeries presses_, otherKeys_;
  bool changed_ = false;                           // since the first of these presses
  std::optional<uint32_t> newDialog_;              // since when he sees it
  std::optional<std::pair<uint32_t, Point>> led_;  // when the pointer was led, and where
};

}  // namespace vn
