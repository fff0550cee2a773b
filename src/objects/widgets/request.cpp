/*
 * Turns the hover, leave and activation of a screen object into script variables, sounds and a
 * request to its container. Hover and leave set their flags before the sound is played; activation
 * goes through id, sound, variable and request in that order.
 */
#include "objects/widgets/request.h"

namespace vn {

void playControlSound(UiContainer* container, const ControlSound* sound, int32_t otherwise) {
  if (!container) return;
  // A sound with a negative number counts as not set, just like a null one.
  if (sound && sound->number >= 0) {
    container->PlaySound(sound->name, sound->number);
  } else {
    container->PlaySound({}, otherwise);
  }
}

void setHoverFlags(const RequestRecord* request, bool hovered) {
  if (!request) return;
  request->hovered.set(hovered, true);
  request->notHovered.set(!hovered, true);
}

void reportHover(UiContainer* container, const RequestRecord* request) {
  setHoverFlags(request, true);
  playControlSound(container, request ? &request->hoverSound : nullptr, kHoverSound);
}

void reportLeave(UiContainer* container, const RequestRecord* request) {
  setHoverFlags(request, false);
  playControlSound(container, request ? &request->leaveSound : nullptr, kLeaveSound);
}

bool reportActivation(const UiObject& object, const RequestRecord* request, int32_t part) {
  UiContainer* container = object.parent();
  if (!container) return false;
  // An object with id 5 reports part 2 as 7. With a negative id no id is reported, but sound and
  // request still follow.
  if (object.GetId() >= 0) container->SetActivatedId(object.GetId() + part);
  playControlSound(container, request ? &request->activationSound : nullptr, kActivationSound);
  if (!request) return true;
  request->activated.set(1, true);
  if (!request->text1.empty() || request->value2 || !request->text3.empty()) {
    container->Request(request->text3, request->text1, request->value2);
  }
  return true;
}

}  // namespace vn
