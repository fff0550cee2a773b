// What an object of the screen tells when the pointer or the keys enter, leave or activate it: variables of the script,
// sounds, and texts for its container. Buttons, hot spots, choices and links in texts own one each.
#pragma once

#include <string>
#include <string_view>

#include "framework/ui_container.h"
#include "words/args.h"

namespace vn {

struct RequestRecord {
  std::string text1, text3;
  int32_t value2 = 0;
  Out activated;            // becomes 1
  Out hovered, notHovered;  // 1 and 0 while hovered, else 0 and 1
  ControlSound activationSound, hoverSound, leaveSound;

  bool SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) {
    activationSound = activation;
    hoverSound = hover;
    leaveSound = leave;
    return true;
  }
};

// The container's own sounds.
constexpr int32_t kActivationSound = -4, kHoverSound = -3, kLeaveSound = -2;
void playControlSound(UiContainer* container, const ControlSound* sound, int32_t otherwise);

// `request` may be null, and then the container's own sounds are heard.
void setHoverFlags(const RequestRecord* request, bool hovered);
void reportHover(UiContainer* container, const RequestRecord* request);
void reportLeave(UiContainer* container, const RequestRecord* request);
// In an object of several parts, `part` is added to its id. False, and nothing happens, when it is in no container.
bool reportActivation(const UiObject& object, const RequestRecord* request, int32_t part = 0);

// What every object does that gets the focus by keys: either the pointer moves to `place` on it, and then finds it; or
// `hover` lets it look as if the pointer were there.
template <class Hover>
void focusByKeys(UiContainer& container, Point place, Hover hover) {
  const FocusMode mode = container.GetLayerKind();
  if (mode == FocusMode::kMovePointer) return container.SetPointerPosition(place.x, place.y);
  hover();
  if (mode == FocusMode::kParkPointer) container.MovePointerToCorner();
}

}  // namespace vn
