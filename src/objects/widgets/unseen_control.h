// A control that only answers the player and has no picture: it is always there, and has a place, but no look.
#pragma once

#include "framework/ui_object.h"

namespace vn {

class UnseenControl : public UiObject {
 public:
  int32_t GetX() const override { return place_.x; }
  int32_t GetY() const override { return place_.y; }
  int MoveTo(int32_t x, int32_t y) override {
    place_ = {x, y};
    return 0;
  }
  void Show(bool) override {}
  bool IsVisible() const override { return true; }
  int SetPriority(uint32_t, int32_t, bool) override { return 1; }
  uint32_t GetPriority() const override { return 0; }
  void SetOpacity(uint8_t) override {}
  uint8_t GetOpacity() const override { return 0; }

 protected:
  Point place_;
};

}  // namespace vn
