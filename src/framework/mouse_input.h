// The mouse: its buttons and wheel as an input device, the pointer's place on the game screen, and what the pointer
// looks like. The input manager owns it and feeds it the window's events; the application keeps the place.
#pragma once

#include "base/rect.h"
#include "framework/input_device.h"
#include "framework/priority_registry.h"

namespace vn {

class Window;

// What a display member needs to follow the pointer: a picture, of which it shows one rectangle.
class PointerPicture {
 public:
  virtual ~PointerPicture() = default;
  virtual bool HasPicture() const = 0;
  virtual Rect GetSourceRect() const = 0;                  // its corner as the next one has it
  virtual void SetSourceOffset(int32_t x, int32_t y) = 0;  // moves the rectangle
};

class MouseInput : public InputDevice {
 public:
  enum Code : uint8_t { kLeft, kRight, kMiddle, kWheelUp, kWheelDown };

  explicit MouseInput(Window& window) : window_(window) {}

  // -1, -1 outside the game screen, where no question about buttons finds anything; -2 in one component: in a bar
  // beside the picture.
  void SetPosition(Point position) { position_ = position; }
  Point position() const { return position_; }

  DeviceFacts facts() const override { return {.name = {}, .axes = 3, .buttons = 3}; }
  bool IsDown(int32_t code) const override;
  bool IsPressed(int32_t code) const override;
  int32_t FirstDown() const override;
  int32_t FirstPressed() const override;
  void Clear() override;
  // The pointer has left the game screen: nothing is held any more but what the player pulls along.
  void Leave();
  bool IsPulling(int32_t code) const { return code >= 0 && code <= kMiddle && (held_ | pulled_) >> code & 1; }
  void Update() override;
  void ForgetPresses() override;
  int32_t GetWheel() const;                  // of this frame, 120 a step, up is positive
  uint8_t GetKind() const { return kind_; }  // as the keyboard's
  void SetKind(uint8_t kind) { kind_ = kind; }

  void OnButton(int32_t code, bool down);
  void OnWheel(int32_t steps);

  // --- What the pointer looks like.
  // A standard shape (0 to 12), or with a number one of the program's own (120 a hand, 121 for vertical text, to 123).
  // 0; 1: there is none, and the pointer has no shape.
  int SetSystemCursor(int32_t shape, int32_t number = 0);
  // A display member that is also a PointerPicture takes the place of the system's pointer, with its hot spot at the
  // pointer. Frames stand side by side; 0 is a still picture. Null: none. 0; 1, 2: it has no picture; 3: it cannot.
  int SetImageCursor(RegistryMember* image, uint32_t frames, uint32_t frameTime, bool pingPong, int32_t hotX,
                     int32_t hotY);
  RegistryMember* imageCursor() const { return image_.get(); }
  void SetCursorVisible(bool visible);  // whichever there is
  void SetSystemCursorVisible(bool visible);
  bool systemCursorWanted() const { return systemWanted_; }
  // For a while, whatever is wanted: the pointer is outside the picture, or a dialog is open.
  void ShowSystemCursor(bool visible);
  bool systemCursorShown() const { return systemShown_; }
  void DrawImageCursor();  // once a frame: puts the picture at the pointer

 private:
  bool outside() const;
  void ShowImageCursor(bool visible);
  void dropImageCursor();

  Window& window_;
  Point position_{-2, -2};
  uint8_t kind_ = 2;
  uint8_t held_ = 0, pulled_ = 0, pressed_ = 0, nextPressed_ = 0;  // a bit for each button
  int32_t wheel_ = 0, wheelBefore_ = 0, nextWheel_ = 0;
  int32_t forgottenWheel_ = 0;  // what it was in this frame

  bool systemWanted_ = true, systemShown_ = true, wanted_ = true, imageShown_ = false;
  Weak<RegistryMember> image_;
  PointerPicture* picture_ = nullptr;  // the same object
  uint32_t frames_ = 0, frameTime_ = 1, cycleTime_ = 0, start_ = 0;
  int32_t frame_ = -1, frameWidth_ = 0;
  Point base_, hotSpot_;
};

}  // namespace vn
