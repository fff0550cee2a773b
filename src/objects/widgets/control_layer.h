// The one screen of clickable objects: it knows where the program's pointer, keys and sounds are, and shows the help
// that appears when the pointer rests on an object. Game owns it; scripts and scenes put their controls here.
#pragma once

#include <functional>

#include "framework/ui_container.h"
#include "objects/compositor/sprite.h"
#include "objects/text/text_font.h"

namespace vn {

class GamePointer;
class InputManager;
class SoundChannelManager;
class StageCanvas;
class TextInput;
struct Settings;

class ControlLayer : public UiContainer {
 public:
  struct Services {
    GamePointer& pointer;
    InputManager& input;
    const KeyBindingTable& keys;
    TextInput& typing;
    const Settings& settings;
    SoundChannelManager& sounds;
  };
  explicit ControlLayer(const Services& services) : services_(services) {}

  Weak<TextFont> helpFont;                          // without one there is no help
  std::function<bool(const UiObject&)> isMeantFor;  // ScreenInput knows it
  void SetOwner(StageCanvas* canvas);               // on which the help is shown

  // Which object the player has activated last, by its id; -1: none. It is told once.
  int32_t TakeActivatedId() { return std::exchange(activatedId_, -1); }
  void SetActivatedId(int32_t id) override { activatedId_ = id; }
  void ResetInteraction() override;
  bool HitTestPlain(int32_t x, int32_t y) const;  // a picture, text button or check box is seen there

  Point GetPointerPosition() const override;
  Point GetNearestPosition() const override;
  bool PointerIsParked() const override;
  void SetPointerPosition(int32_t x, int32_t y) override;
  const KeyBindingTable* GetKeyBindings() const override { return &services_.keys; }
  const KeyboardDevice* GetKeyboard() const override;
  const MouseInput* GetMouse() const override;
  // 0 and 2 an arrow, 1 a hand, 3 moves, 4 text, 5 text in columns, 6 resizes.
  bool SetCursorKind(int32_t kind) override;
  int32_t GetCursorKind() const override { return cursorKind_; }
  void ShowCursor(bool visible) override;
  int32_t GetScreenWidth() const override;
  int32_t GetScreenHeight() const override;
  FocusMode GetLayerKind() const override { return FocusMode::kParkPointer; }
  void MovePointerToCorner() override;
  bool IsMeantFor(const UiObject& control) const override { return !isMeantFor || isMeantFor(control); }
  // The number of a sound channel; the containers' own sounds are silent. What that answers; -2: none.
  int PlaySound(std::string_view name, int32_t number) override;
  void NotifyTextInput(bool on) override;

 protected:
  void ShowTracking(std::string_view text, int32_t x, int32_t y) override;
  void HideTracking() override { help_.SetVisible(false); }
  bool PreKey(UiObject* focused) override;
  bool FilterPointer(uint32_t now, bool& moved, int32_t x, int32_t y) override;

 private:
  Size seen() const;
  Point placeHelp(int32_t x, int32_t y) const;

  const Services services_;
  Weak<StageCanvas> owner_;
  DibSurface helpImage_;
  Sprite help_;
  int32_t cursorKind_ = 0, helpBelow_ = 22, activatedId_ = -1;
};

}  // namespace vn
