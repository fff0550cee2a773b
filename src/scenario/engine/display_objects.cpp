#include "scenario/engine/display_objects.h"

#include "objects/widgets/toggle_button.h"
#include "objects/windows/choice_menu.h"
#include "objects/windows/ui_window.h"
#include "words/args.h"

namespace vn {

namespace {

constexpr int32_t kNoSuchThing = -1;  // at this kind of control

void write(UiWindow& window, std::string_view text) {
  while (!text.empty()) {
    if (text[0] == '\r' || text[0] == '\n') {
      text.remove_prefix(text.starts_with("\r\n") ? 2 : 1);
      if (window.NewLine() != 0) return;
    } else if (window.PutCharacter(text) > 0) {
      return;
    }
  }
}

}  // namespace

Sprite* DisplayObjectSprite(UiObject* object, int32_t index) {
  constexpr int32_t kFooter = -2;
  if (auto* picture = dynamic_cast<SurfaceObjectBase*>(object)) return &picture->sprite();
  if (auto* window = dynamic_cast<UiWindow*>(object)) return &window->sprite();
  if (auto* menu = dynamic_cast<ChoiceMenu*>(object))
    return menu->ItemSprite(index == kFooter ? static_cast<int32_t>(menu->items().size()) : index);
  return nullptr;
}

DibSurface* DisplayObjectSurface(UiObject* object, int32_t index) {
  if (auto* picture = dynamic_cast<SurfaceObjectBase*>(object)) return picture->picture();
  if (auto* window = dynamic_cast<UiWindow*>(object)) return &window->canvas();
  if (auto* menu = dynamic_cast<ChoiceMenu*>(object)) return menu->ItemImage(index);
  return nullptr;
}

int32_t SetObjectState(UiObject* object, const Args& value) {
  if (auto* button = dynamic_cast<ToggleButton*>(object)) return button->SetChecked(value.flag(0));
  if (auto* window = dynamic_cast<UiWindow*>(object); window && window->GetType() == UiKind::kWindow) {
    write(*window, value.text(0));
    return 0;
  }
  return kNoSuchThing;
}

int32_t GetObjectState(const UiObject* object) {
  if (const auto* button = dynamic_cast<const ToggleButton*>(object)) return button->IsChecked();
  if (const auto* menu = dynamic_cast<const ChoiceMenu*>(object)) return menu->hoveredPart();
  return kNoSuchThing;
}

int32_t SetObjectFlag(UiObject* object, bool on) {
  auto* picture = dynamic_cast<SurfaceObjectBase*>(object);
  if (!picture) return kNoSuchThing;
  picture->rectHitTest = on;
  return 0;
}

int32_t SetObjectOption(UiObject* object, bool on) {
  if (auto* button = dynamic_cast<ToggleButton*>(object)) {
    button->SetLocked(on);
  } else if (auto* window = dynamic_cast<UiWindow*>(object)) {
    window->SetLocked(on);
  } else if (auto* menu = dynamic_cast<ChoiceMenu*>(object)) {
    menu->SetLocked(on);
  } else {
    return kNoSuchThing;
  }
  return 0;
}

}  // namespace vn
