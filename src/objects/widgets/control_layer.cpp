#include "objects/widgets/control_layer.h"

#include <algorithm>
#include <iterator>

#include "framework/game_pointer.h"
#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"
#include "framework/text_input.h"
#include "objects/compositor/stage_canvas.h"
#include "objects/text/surface_text.h"
#include "sound/sound_channel_manager.h"

namespace vn {

void ControlLayer::SetOwner(StageCanvas* canvas) {
  if (help_.list()) help_.list()->Remove(&help_);
  owner_ = canvas;
}

void ControlLayer::ResetInteraction() {
  activatedId_ = -1;
  UiContainer::ResetInteraction();
}

bool ControlLayer::HitTestPlain(int32_t x, int32_t y) const {
  return findChild([&](UiObject& child) {
    return child.GetType() <= UiKind::kToggleButton && child.IsVisible() && child.HitTest(x, y);
  });
}

Point ControlLayer::GetPointerPosition() const { return services_.pointer.position(); }
Point ControlLayer::GetNearestPosition() const { return services_.pointer.nearest(); }
bool ControlLayer::PointerIsParked() const { return services_.pointer.parked(); }
void ControlLayer::MovePointerToCorner() { services_.pointer.Park(); }
void ControlLayer::SetPointerPosition(int32_t x, int32_t y) { services_.pointer.SetMousePosition(x, y); }
const KeyboardDevice* ControlLayer::GetKeyboard() const { return &services_.input.keyboard; }
const MouseInput* ControlLayer::GetMouse() const { return &services_.input.mouse; }
void ControlLayer::ShowCursor(bool visible) { services_.input.mouse.SetCursorVisible(visible); }
int32_t ControlLayer::GetScreenWidth() const { return services_.settings.app.screenWidth; }
int32_t ControlLayer::GetScreenHeight() const { return services_.settings.app.screenHeight; }

bool ControlLayer::SetCursorKind(int32_t kind) {
  struct Shape {
    int32_t shape, number;  // as MouseInput has them
    int32_t below;          // where the help begins
  };
  static constexpr Shape kShapes[] = {{0, 0, 20}, {0, 120, 24}, {0, 0, 20}, {5, 0, 22},
                                      {3, 0, 9},  {0, 121, 4},  {7, 0, 22}};
  if (kind == cursorKind_) return true;
  if (kind < 0 || kind >= static_cast<int32_t>(std::size(kShapes))) return false;
  const Shape& shape = kShapes[kind];
  services_.input.mouse.SetSystemCursor(shape.shape, shape.number);
  services_.input.mouse.SetImageCursor(nullptr, 0, 0, false, 0, 0);
  cursorKind_ = kind;
  helpBelow_ = shape.below;
  return true;
}

int ControlLayer::PlaySound(std::string_view, int32_t number) {
  return number < 0 ? -2 : services_.sounds.PlayChannel(number, false);
}

void ControlLayer::NotifyTextInput(bool on) { services_.typing.ime.SetOpen(on); }
bool ControlLayer::PreKey(UiObject* focused) { return services_.typing.DeliverTypedText(focused); }

bool ControlLayer::FilterPointer(uint32_t now, bool&, int32_t x, int32_t y) {
  // A button that is pressed now may ask for the text. While an input method is busy, only joysticks can decide.
  services_.typing.DeliverTextBeforePress(focusedChild());
  if (services_.keys.IsTriggered(kActionDecide)) services_.typing.EnterComposition(focusedChild());
  if (trackingShown() && owner_) {
    const Point place = placeHelp(x, y);
    help_.SetPosition(place.x, place.y);
  }
  findChild([&](UiObject& child) {
    if (child.IsEnabled() && child.IsVisible()) child.Tick(now);
    return false;
  });
  return true;
}

// What the player sees of the canvas, which may be larger or smaller than the game's screen.
Size ControlLayer::seen() const {
  return {std::min(owner_->GetWidth(), GetScreenWidth()), std::min(owner_->GetHeight(), GetScreenHeight())};
}

// Below the pointer, but inside of that.
Point ControlLayer::placeHelp(int32_t x, int32_t y) const {
  const int32_t width = helpImage_.GetWidth(), height = helpImage_.GetHeight();
  if (x + width > seen().width) x = seen().width - width;
  return {x, y + helpBelow_ + height > seen().height ? y - height : y + helpBelow_};
}

// A pale box with a thin frame and a shadow.
void ControlLayer::ShowTracking(std::string_view help, int32_t x, int32_t y) {
  constexpr int32_t kSpace = 10, kShadow = 4, kText = 3, kTag = 255;
  constexpr uint32_t kPaper = 0xD0FFFFE1, kFrame = 0xFF445F97, kShade = 0x80000000;
  if (!helpFont || !owner_ || !owner_->GetStage()) return;
  const std::string text = helpFont->SetInLines(helpFont->labelText(help), seen().width - kSpace);
  const TextExtent extent = helpFont->MeasureString(text);
  const int32_t width = extent.size.width + kSpace, height = extent.size.height + kSpace;
  if (extent.lines == 0 || helpImage_.Create(width, height, 32, kPlainSurface) != 0) return;
  const int32_t right = width - kShadow, bottom = height - kShadow;  // of the box
  const auto fill = [&](const Rect& rect, uint32_t color) { helpImage_.FillArgb(color, &rect); };
  fill({kShadow, kShadow, width, height}, kShade);
  fill({0, 0, right, bottom}, kFrame);
  fill({1, 1, right - 1, bottom - 1}, kPaper);
  helpImage_.setHasAlpha(true);
  helpFont->DrawStringOnImage(&helpImage_, kText - extent.offset.x, kText - extent.offset.y, text);

  DrawList* list = owner_->GetOverlayList() ? owner_->GetOverlayList() : &owner_->GetStage()->mainList;
  const Point place = placeHelp(x, y);
  help_.SetImage(&helpImage_, nullptr, place.x, place.y);
  if (help_.list() != list) {
    if (help_.list()) help_.list()->Remove(&help_);
    list->Insert(&help_, 0, kTag);
  }
  help_.SetVisible(true);
}

}  // namespace vn
