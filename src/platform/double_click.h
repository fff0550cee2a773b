// A double click that opens or closes something counts once: nobody has seen yet what stands there now. The window asks
// one for its menu and dialogs, the game's mouse another for the game's own screens.
#pragma once

#include <cstdint>
#include <optional>

namespace vn {

class DoubleClick {
 public:
  void change() { changed_ = true; }     // what can be clicked
  void forget() { clickedAt_.reset(); }  // who turned a page with it does so again and again
  // The same for a question, which may open a while after the click, as behind a menu that fades out.
  void changeLate(uint32_t at) {
    clickedAt_ = at;
    changed_ = true;
  }
  // Of each press; in milliseconds. It may be told of by a time a little before the late change; what seems to be much
  // earlier comes weeks later.
  bool isSecond(uint32_t at) {
    constexpr int32_t kTime = 250, kLongestStep = 60'000;
    const int32_t passed = clickedAt_ ? static_cast<int32_t>(at - *clickedAt_) : kTime;
    if (changed_ && passed < kTime && passed > -kLongestStep) return true;
    changed_ = false;
    clickedAt_ = at;
    return false;
  }

 private:
  std::optional<uint32_t> clickedAt_;
  bool changed_ = false;  // since then
};

}  // namespace vn
