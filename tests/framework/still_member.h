// A display member that has a place and shows nothing: tests change what they look at.
#pragma once

#include "framework/priority_registry.h"

namespace vn {

struct StillMember : RegistryMember {
  uint8_t GetKind() const override { return 0; }
  int32_t GetX() const override { return place.x; }
  int32_t GetY() const override { return place.y; }
  bool SetPosition(int32_t x, int32_t y) override {
    place = {x, y};
    return true;
  }
  bool SetSize(int32_t, int32_t) override { return false; }
  bool HitTest(int32_t, int32_t, bool) const override { return false; }
  bool GetBounds(Rect&) const override { return false; }
  int Draw(PixelSurface&, const Rect&) override { return 0; }
  Point place;
};

}  // namespace vn
