// A screen of clickable objects without an application, for tests: input comes from an offline window, and what the
// objects tell is written down.
//
//   TestLayer layer;
//   layer.AddChild(&button);
//   layer.move({30, 20}).press().frame();
#pragma once

#include <string>
#include <vector>

#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/text_input.h"
#include "framework/ui_container.h"
#include "platform/offline/offline.h"

namespace vn {

class TestLayer : public UiContainer {
 public:
  TestLayer() {
    keys.Allocate(kActionCount);
    keys.BindDefaults();
    platform->window().setPictureSize({640, 480});
    platform->window().open({.client = {640, 480}});
  }

  TestLayer& move(Point place) {
    platform->put({.kind = WindowEvent::kPointer, .position = place});
    return *this;
  }
  TestLayer& press() { return button(WindowEvent::kButtonDown); }
  TestLayer& release() { return button(WindowEvent::kButtonUp); }
  TestLayer& wheel(int32_t steps) {
    platform->put({.kind = WindowEvent::kWheel, .code = steps});
    return *this;
  }
  TestLayer& tap(int32_t code) {
    platform->put({.kind = WindowEvent::kKeyDown, .code = code});
    platform->put({.kind = WindowEvent::kKeyUp, .code = code});
    return *this;
  }
  TestLayer& type(const std::string& text) {  // code page 932
    platform->put({.kind = WindowEvent::kText, .text = text});
    return *this;
  }
  // One frame of 10 ms; what ProcessInput answers.
  int32_t frame(uint32_t milliseconds = 10) {
    for (const WindowEvent& event : platform->window().takeEvents()) {
      if (event.kind != WindowEvent::kKeyDown || !typing.Takes(event.code)) input.Handle(event);
      typing.Handle(event);
    }
    input.mouse.SetPosition(GetPointerPosition());
    input.Update();
    const int32_t result = ProcessInput(now());
    sleepFor(milliseconds);
    return result;
  }

  Point GetPointerPosition() const override { return platform->window().pointer().value_or(Point{-1, -1}); }
  void SetPointerPosition(int32_t x, int32_t y) override { platform->window().movePointer({x, y}); }
  const KeyBindingTable* GetKeyBindings() const override { return &keys; }
  const KeyboardDevice* GetKeyboard() const override { return &input.keyboard; }
  const MouseInput* GetMouse() const override { return &input.mouse; }
  FocusMode GetLayerKind() const override { return mode; }
  void MovePointerToCorner() override { SetPointerPosition(639, 479); }
  int PlaySound(std::string_view name, int32_t number) override {
    tell(std::string(name) + "sound " + std::to_string(number));
    return 0;
  }
  void SetActivatedId(int32_t id) override { tell("id " + std::to_string(id)); }
  void Request(std::string_view text3, std::string_view text1, int32_t value2) override {
    tell("request " + std::string(text3) + " " + std::string(text1) + " " + std::to_string(value2));
  }

  void NotifyTextInput(bool on) override { typing.ime.SetOpen(on); }
  bool SetCursorKind(int32_t kind) override {
    cursorKind = kind;
    return true;
  }
  void ShowCursor(bool on) override { cursorShown = on; }

  void tell(const std::string& line) { told += line + "\n"; }
  std::string heard() { return std::exchange(told, {}); }  // one line for each thing, since the last call

  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform();
  InputManager input{platform->window(), platform->joysticks()};
  KeyBindingTable keys{&input};
  TextInput typing{platform->window()};
  int32_t cursorKind = 0;
  bool cursorShown = true;
  FocusMode mode = FocusMode::kLeavePointer;
  std::string told;

 protected:
  void ShowTracking(std::string_view text, int32_t, int32_t) override { tell("help " + std::string(text)); }
  void HideTracking() override { tell("no help"); }
  bool FilterPointer(uint32_t, bool&, int32_t, int32_t) override {
    typing.DeliverTextBeforePress(focusedChild());
    if (keys.IsTriggered(kActionDecide)) typing.EnterComposition(focusedChild());
    return true;
  }
  bool PreKey(UiObject* focused) override { return typing.DeliverTypedText(focused); }

 private:
  TestLayer& button(WindowEvent::Kind kind) {
    platform->put({.kind = kind, .code = 0, .position = GetPointerPosition()});
    return *this;
  }
};

}  // namespace vn
