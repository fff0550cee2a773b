// What scripts and screens do to a control whatever its kind: reach its picture, read and change its state. Each
// operation means what the kind makes of it; kinds that have nothing of the sort answer null or -1, and so does no
// control at all.
#pragma once

#include <cstdint>

namespace vn {

class Args;
class DibSurface;
class Sprite;
class UiObject;

// A menu has one for each choice: below 0 `index` means its header, from the number of choices on its footer, which is
// also sprite -2. Other controls have a single one, whatever the index.
Sprite* DisplayObjectSprite(UiObject* object, int32_t index);
DibSurface* DisplayObjectSurface(UiObject* object, int32_t index);

// Argument 0 is a number for buttons: checked or not; what ToggleButton::SetChecked answers. Text windows write it as a
// text, up to the end of the page; 0.
int32_t SetObjectState(UiObject* object, const Args& value);
// Whether a button is checked; the hovered or chosen choice of a menu, -1 for none.
int32_t GetObjectState(const UiObject* object);
// The whole rectangle of a picture answers the pointer, not only what can be seen. 0.
int32_t SetObjectFlag(UiObject* object, bool on);
// The control takes no input. 0.
int32_t SetObjectOption(UiObject* object, bool on);

}  // namespace vn
