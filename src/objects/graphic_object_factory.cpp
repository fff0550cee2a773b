/*
 * Builds widgets in one pattern: make the object, copy in settings, run its set-up call with a
 * place or a tag, then pass it with the answer to keep, which stores or destroys it. Stage, tag,
 * colours and scroll settings are read at that moment, so they must be set before a Create call.
 * The pointers handed out own nothing and go stale when the object is deleted. The input-method
 * indicator is held apart from the objects and shared by the text entries.
 */
#include "objects/graphic_object_factory.h"

#include <algorithm>

namespace vn {

void GraphicObjectFactory::SetStage(DrawStage* stage) {
  stage_ = stage;
  // Read once and not followed. After StageCanvas::SwapStage the same stage has the other canvas's
  // overlay as its second list, while new objects still go to the one remembered here, until
  // SetStage is called again.
  secondList_ = stage ? stage->secondList() : nullptr;
}

StagePlace GraphicObjectFactory::place(uint32_t priority) const {
  DrawList* mainList = stage_ ? &stage_->mainList : nullptr;
  // There is no falling back: with useSecondList set and that list missing or dead, the place has
  // a null list even if the stage has its main one.
  return {useSecondList ? secondList_.get() : mainList, priority, tag};
}

SurfaceSprite* GraphicObjectFactory::CreateTextSprite(const Rect& bounds, bool disabledFrame, std::string_view label,
                                                      TextFont* font, uint32_t priority) {
  auto object = std::make_unique<SurfaceSprite>(pictures_);
  // The colours go in before the set-up call, so that it can already use them.
  object->faceColor = faceColor;
  object->tintColor = tintColor;
  const int code = object->CreateTextButton(place(priority), label, font, bounds, disabledFrame);
  return keep(std::move(object), code);
}

SurfaceSprite* GraphicObjectFactory::CreateSurfaceSprite(std::string_view name, SurfaceSprite::Frames frames,
                                                         const PictureLook& look, uint32_t priority) {
  auto object = std::make_unique<SurfaceSprite>(pictures_);
  // The answer needs a statement of its own. Written as an argument of keep beside
  // std::move(object), the call might run after the pointer had been moved from, since the order
  // of arguments is not fixed. The same holds for the other Create methods.
  const int code = object->LoadImage(place(priority), name, frames, look);
  return keep(std::move(object), code);
}

SurfaceSprite* GraphicObjectFactory::CreateImageRefSprite(DibSurface* image, SurfaceSprite::Frames frames,
                                                          const PictureLook& look, uint32_t priority) {
  auto object = std::make_unique<SurfaceSprite>(pictures_);
  const int code = object->SetImageRef(place(priority), image, frames, look);
  return keep(std::move(object), code);
}

ToggleButton* GraphicObjectFactory::CreateWidgetObject(std::string_view name, const ToggleButton::Kind& kind,
                                                       const PictureLook& look, uint32_t priority) {
  auto object = std::make_unique<ToggleButton>(pictures_);
  const int code = object->CreateFromFile(place(priority), name, kind, look);
  return keep(std::move(object), code);
}

ToggleButton* GraphicObjectFactory::CreateWidgetObjectFromImage(DibSurface* image, const ToggleButton::Kind& kind,
                                                                const PictureLook& look, uint32_t priority) {
  auto object = std::make_unique<ToggleButton>(pictures_);
  const int code = object->CreateFromImage(place(priority), image, kind, look);
  return keep(std::move(object), code);
}

// Defined here and not in the header, which is enough as long as its callers are in this file.
template <class Window>
Window* GraphicObjectFactory::keepWindow(std::unique_ptr<Window> window, Size size, Point at, GlyphFont* font,
                                         GlyphFont* rubyFont, const TintLayers<std::string_view>& pictures,
                                         uint32_t priority) {
  constexpr int kNoPictures = 1;
  int code = window->LoadWindowPictures(pictures, true);
  // The answer of Create replaces the one for missing pictures; otherwise keep would see 1 and
  // destroy a window that merely has no background. Any other failure skips Create and reaches
  // keep as it is.
  if (code == 0 || code == kNoPictures) code = window->Create(place(priority), size, at, font, rubyFont);
  return keep(std::move(window), code);
}

UiWindow* GraphicObjectFactory::CreateUiWindow(Size size, Point at, GlyphFont* font, GlyphFont* rubyFont,
                                               const TintLayers<std::string_view>& pictures, uint32_t priority) {
  return keepWindow(std::make_unique<UiWindow>(pictures_), size, at, font, rubyFont, pictures, priority);
}

UiWindowEx* GraphicObjectFactory::CreateUiWindowEx(const MessageServices& services, Size size, Point at,
                                                   GlyphFont* font, GlyphFont* rubyFont,
                                                   const TintLayers<std::string_view>& pictures, uint32_t priority) {
  return keepWindow(std::make_unique<UiWindowEx>(pictures_, services), size, at, font, rubyFont, pictures, priority);
}

ChoiceMenu* GraphicObjectFactory::CreateChoiceMenu(int32_t left, int32_t centreY, Size choice, int32_t lineGap,
                                                   GlyphFont* font, uint32_t priority) {
  auto object = std::make_unique<ChoiceMenu>(pictures_);
  const int code = object->Init(place(priority), left, centreY, choice, lineGap, font);
  return keep(std::move(object), code);
}

TextEntry* GraphicObjectFactory::CreateTextEntry(const TextEntry::Setup& setup, TextFont* font, uint32_t priority) {
  if (!ime || !scriptMemory) return nullptr;
  auto object = std::make_unique<TextEntry>();
  const int code = object->Create(place(priority), setup, font, textEntries, *ime, *scriptMemory);
  // Null while there is no indicator; SetImeIndicator gives one to existing entries later.
  object->SetIndicator(indicator_.get());
  return keep(std::move(object), code);
}

int GraphicObjectFactory::SetImeIndicator(GlyphFont* font, int32_t x, int32_t y) {
  if (!ime) return 1;
  // With the same font the indicator also stays in the list where it was created, even if the
  // stage or useSecondList has changed since.
  if (!indicator_ || indicator_->font() != font) {
    auto indicator = std::make_unique<ImeModeIndicator>();
    // The old indicator goes before the new one is set up, so after a failure there is none.
    indicator_.reset();
    if (const int code = indicator->Create(place(0).list, *ime, font, tag)) return code;
    indicator_ = std::move(indicator);
    // Entries made before this indicator have to be told of it; later ones get it in
    // CreateTextEntry. The cast picks them out, because the vector holds widgets of every kind.
    for (const auto& object : objects_)
      if (auto* entry = dynamic_cast<TextEntry*>(object.get())) entry->SetIndicator(indicator_.get());
  }
  indicator_->SetPosition(x, y);
  return 0;
}

// Gets only the tag and no place, so the stage, useSecondList and a priority have no part in it.
HotSpot* GraphicObjectFactory::CreateHotSpot(const Rect& bounds, Point centre, bool active, bool clickable) {
  auto object = std::make_unique<HotSpot>();
  const int code = object->Setup(bounds, centre, active, clickable, tag);
  return keep(std::move(object), code);
}

AreaMap* GraphicObjectFactory::CreateAreaMap(std::string_view name, uint8_t areas, Point at, bool clickable) {
  auto object = std::make_unique<AreaMap>();
  const int code = object->Create(pictures_, name, areas, at, clickable, tag);
  return keep(std::move(object), code);
}

PushButton* GraphicObjectFactory::CreatePushButton(const Rect& bounds, const PushButton::Colors& colors,
                                                   uint32_t priority) {
  auto object = std::make_unique<PushButton>();
  const int code = object->Setup(place(priority), bounds, colors);
  return keep(std::move(object), code);
}

// Copies the values, so a later change in the factory leaves existing bars as they are.
void GraphicObjectFactory::applySettings(ScrollBar& bar) const {
  bar.pageBackAction = pageBackAction;
  bar.pageForwardAction = pageForwardAction;
  bar.clickJumps = scrollClickJumps;
  bar.lineStep = scrollLineStep;
}

ScrollBar* GraphicObjectFactory::CreateScrollBar(Point at, bool vertical, int32_t thickness,
                                                 const ScrollBar::Colors& colors, uint32_t priority) {
  auto object = std::make_unique<ScrollBar>(pictures_);
  applySettings(*object);
  const int code = object->SetupPlain(place(priority), vertical, at, thickness, colors);
  return keep(std::move(object), code);
}

ScrollBar* GraphicObjectFactory::CreateScrollBarFromImages(bool vertical, const ScrollBar::Pictures& pictures,
                                                           const PictureLook& look, uint32_t priority) {
  auto object = std::make_unique<ScrollBar>(pictures_);
  applySettings(*object);
  const int code = object->SetupFromImages(place(priority), vertical, pictures, look);
  return keep(std::move(object), code);
}

CheckListBox* GraphicObjectFactory::CreateCheckListBox(const CheckListBox::Setup& setup, uint32_t priority) {
  auto object = std::make_unique<CheckListBox>(pictures_);
  object->look = listLook;
  object->pageUpAction = pageBackAction;
  object->pageDownAction = pageForwardAction;
  // The list has a scroll bar of its own, which doesn't go through applySettings; only this
  // setting is passed on to it.
  object->bar().clickJumps = scrollClickJumps;
  const int code = object->Init(place(priority), setup);
  return keep(std::move(object), code);
}

int GraphicObjectFactory::DeleteObject(UiObject* object) {
  if (!object) return 1;
  // Compares addresses without looking into the object, so an unknown pointer just gives 2.
  const auto found = std::ranges::find(objects_, object, &std::unique_ptr<UiObject>::get);
  if (found == objects_.end()) return 2;
  // Held until the function returns, so the destructor runs when the list no longer has the object
  // or an empty slot for it, and may call the factory.
  const std::unique_ptr<UiObject> doomed = std::move(*found);
  objects_.erase(found);
  return 0;
}

void GraphicObjectFactory::DeleteObjectsByTag(int32_t which, bool invert) {
  // True means keep. With which = 1 and invert false, tag 1 gives true == false and goes, while
  // tag 2 gives false == false and stays; invert turns this round. The partition is stable, so the
  // survivors keep their order.
  const auto kept = std::stable_partition(objects_.begin(), objects_.end(),
                                          [&](const auto& each) { return (each->GetTag() == which) == invert; });
  // Takes ownership out first, so that erase removes only empty pointers and the destructors run
  // at the end, with objects_ already in its final state.
  const std::vector<std::unique_ptr<UiObject>> doomed(std::make_move_iterator(kept),
                                                      std::make_move_iterator(objects_.end()));
  objects_.erase(kept, objects_.end());
}

void GraphicObjectFactory::DeleteAllObjects() {
  // The list is empty before the first destructor runs. The indicator is not among these objects
  // and stays.
  const std::vector<std::unique_ptr<UiObject>> doomed = std::exchange(objects_, {});
}

}  // namespace vn
