// An invisible rectangle that can be clicked: it turns a part of a picture into a choice. The factory owns it.
#pragma once

#include <optional>

#include "objects/widgets/request.h"
#include "objects/widgets/unseen_control.h"

namespace vn {

class HotSpot : public UnseenControl {
 public:
  // Where the pointer is put when the hot spot gets the focus; a negative coordinate: in the middle.
  Point centre;
  bool active = false;     // answers the pointer
  bool clickable = false;  // can be activated

  // 0; 1: a side of 0 or less, and nothing has changed.
  int Setup(const Rect& bounds, Point newCentre, bool isActive, bool isClickable, int32_t tag);
  void SetRequest(RequestRecord request) { request_ = std::move(request); }
  void FreeRequest() { request_.reset(); }
  bool SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) override {
    if (!request_) request_.emplace();
    return request_->SetSounds(activation, hover, leave);
  }
  bool Activate();  // false: it is in no container, or not clickable

  UiKind GetType() const override { return UiKind::kHotSpot; }
  int32_t GetWidth() const override { return size_.width; }
  int32_t GetHeight() const override { return size_.height; }
  bool HitTest(int32_t x, int32_t y) override;
  void OnPointerMove(int32_t x, int32_t y) override;
  void OnPointerLeave() override;
  bool CanBePressed() const override { return clickable; }
  bool OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) override;
  void OnFocusGained(UiObject* previous, bool forward) override;
  void OnFocusLost(UiObject* next) override;
  bool OnKey(const KeyBindingTable& keys) override;

 private:
  void hover();
  const RequestRecord* request() const { return request_ ? &*request_ : nullptr; }

  Size size_;
  bool hovered_ = false;
  std::optional<RequestRecord> request_;
};

}  // namespace vn
