#include "framework/ui_object.h"

#include "framework/key_bindings.h"
#include "framework/ui_container.h"

namespace vn {

UiObject::~UiObject() {
  if (parent_) parent_->RemoveChild(this);
}

bool UiObject::SetEnabled(bool enabled) {
  if (enabled == enabled_) return false;
  if (!enabled) giveUpInput();
  enabled_ = enabled;
  return true;
}

void UiObject::SetName(std::string_view name) {
  if (parent_ && parent_->HoldsCapture(this)) parent_->StopTracking();
  name_ = std::string(name);
}

void UiObject::SetNeighbours(UiObject* left, UiObject* right, UiObject* up, UiObject* down) {
  neighbours_[kActionLeft] = left;
  neighbours_[kActionRight] = right;
  neighbours_[kActionUp] = up;
  neighbours_[kActionDown] = down;
}

void UiObject::giveUpInput() {
  if (parent_ && parent_->IsFocused(this)) parent_->SetFocus(nullptr);
  if (parent_ && parent_->HoldsCapture(this)) parent_->ReleaseCapture();
}

}  // namespace vn
