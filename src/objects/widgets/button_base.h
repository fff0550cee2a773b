// What every button does with pointer and keys, however it is shown: it is hovered, pressed and activated, and tells
// its container and the script's variables. Derived classes own the picture and show the state.
#pragma once

#include <optional>

#include "objects/widgets/button_press.h"
#include "objects/widgets/drawn_object.h"
#include "objects/widgets/request.h"

namespace vn {

enum class ButtonState : uint8_t { kNormal, kHover, kPressed, kDisabled };

class ButtonBase : public DrawnObject {
 public:
  bool SetEnabled(bool enabled) override;
  void OnPointerMove(int32_t x, int32_t y) override;
  void OnPointerLeave() override;
  bool OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) override;
  void OnFocusGained(UiObject* previous, bool forward) override;
  void OnFocusLost(UiObject* next) override;
  bool OnKey(const KeyBindingTable& keys) override;

  void SetRequest(RequestRecord request) { request_ = std::move(request); }
  void FreeRequest() { request_.reset(); }
  bool SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) override;
  virtual bool Activate();  // as if the player had clicked it; false: it is in no container

  ButtonState GetState() const { return state_; }
  virtual void SetState(ButtonState state);

 protected:
  virtual void showState() = 0;
  virtual bool showsPress() const { return true; }  // it looks different while pressed

 private:
  void hover();
  bool take(ButtonPress::Step step);
  ButtonPress::State pressState() const;
  const RequestRecord* request() const { return request_ ? &*request_ : nullptr; }

  ButtonState state_ = ButtonState::kNormal;
  ButtonPress press_;
  std::optional<RequestRecord> request_;
};

}  // namespace vn
