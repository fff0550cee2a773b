// Makes, owns and deletes the clickable objects that scripts and scenes put on the screen. There is one for the
// program. New objects enter the draw lists of its stage, which belongs to a canvas and may die, and carry its tag, by
// which whoever made them deletes them again.
#pragma once

#include <memory>
#include <vector>

#include "framework/key_bindings.h"
#include "objects/compositor/draw_stage.h"
#include "objects/widgets/area_map.h"
#include "objects/widgets/check_list_box.h"
#include "objects/widgets/hot_spot.h"
#include "objects/widgets/push_button.h"
#include "objects/widgets/scroll_bar.h"
#include "objects/widgets/surface_sprite.h"
#include "objects/widgets/text_entry.h"
#include "objects/widgets/toggle_button.h"
#include "objects/windows/choice_menu.h"
#include "objects/windows/ui_window_ex.h"

namespace vn {

class GraphicObjectFactory {
 public:
  explicit GraphicObjectFactory(YgpPluginHost& pictures) : pictures_(pictures) {}
  GraphicObjectFactory(const GraphicObjectFactory&) = delete;
  ~GraphicObjectFactory() { DeleteAllObjects(); }

  // What new objects get.
  void SetStage(DrawStage* stage);
  DrawStage* stage() const { return stage_.get(); }  // null: none
  bool useSecondList = false;                        // of the stage, instead of the main list
  int32_t tag = 0;
  uint32_t faceColor = 0xD4D0C8, tintColor = 0x400080FF;  // of text buttons, as SurfaceSprite has them
  TextEntryDefaults textEntries;
  ImeContext* ime = nullptr;                                                      // without these two there are none
  ScriptMemory* scriptMemory = nullptr;                                           // where scripts read what was entered
  int32_t pageBackAction = kActionTextBack, pageForwardAction = kActionNextPage;  // of scroll bars and lists
  bool scrollClickJumps = false;  // as the next one, as ScrollBar has it
  int32_t scrollLineStep = 0;
  CheckListBox::Look listLook;

  // Null when the object cannot be made.
  SurfaceSprite* CreateTextSprite(const Rect& bounds, bool disabledFrame, std::string_view label, TextFont* font,
                                  uint32_t priority);
  SurfaceSprite* CreateSurfaceSprite(std::string_view name, SurfaceSprite::Frames frames, const PictureLook& look,
                                     uint32_t priority);
  SurfaceSprite* CreateImageRefSprite(DibSurface* image, SurfaceSprite::Frames frames, const PictureLook& look,
                                      uint32_t priority);
  ToggleButton* CreateWidgetObject(std::string_view name, const ToggleButton::Kind& kind, const PictureLook& look,
                                   uint32_t priority);
  ToggleButton* CreateWidgetObjectFromImage(DibSurface* image, const ToggleButton::Kind& kind, const PictureLook& look,
                                            uint32_t priority);
  // Pictures for the background are optional, but one that is named must be there. Without a frame the window then
  // takes their size.
  UiWindow* CreateUiWindow(Size size, Point at, GlyphFont* font, GlyphFont* rubyFont,
                           const TintLayers<std::string_view>& pictures, uint32_t priority);
  UiWindowEx* CreateUiWindowEx(const MessageServices& services, Size size, Point at, GlyphFont* font,
                               GlyphFont* rubyFont, const TintLayers<std::string_view>& pictures, uint32_t priority);
  ChoiceMenu* CreateChoiceMenu(int32_t left, int32_t centreY, Size choice, int32_t lineGap, GlyphFont* font,
                               uint32_t priority);
  TextEntry* CreateTextEntry(const TextEntry::Setup& setup, TextFont* font, uint32_t priority);
  HotSpot* CreateHotSpot(const Rect& bounds, Point centre, bool active, bool clickable);
  AreaMap* CreateAreaMap(std::string_view name, uint8_t areas, Point at, bool clickable);
  PushButton* CreatePushButton(const Rect& bounds, const PushButton::Colors& colors, uint32_t priority);
  ScrollBar* CreateScrollBar(Point at, bool vertical, int32_t thickness, const ScrollBar::Colors& colors,
                             uint32_t priority);
  ScrollBar* CreateScrollBarFromImages(bool vertical, const ScrollBar::Pictures& pictures, const PictureLook& look,
                                       uint32_t priority);
  CheckListBox* CreateCheckListBox(const CheckListBox::Setup& setup, uint32_t priority);

  // Keeps an object that was set up with place(); `code` is what that answered. Null, and the object is gone, unless it
  // is 0.
  template <class T>
  T* keep(std::unique_ptr<T> object, int code) {
    if (code != 0) return nullptr;
    T* kept = object.get();
    objects_.push_back(std::move(object));
    return kept;
  }
  StagePlace place(uint32_t priority) const;

  // What the input method writes, shown beside the text entry that has the keyboard, with its right top corner at (x,
  // y). The same font only moves it. 0; 1: no list, no font or no input method; 2: no memory.
  int SetImeIndicator(GlyphFont* font, int32_t x, int32_t y);
  void DestroyImeIndicator() { indicator_.reset(); }

  int DeleteObject(UiObject* object);                   // 0; 1 null; 2 it has no such object
  void DeleteObjectsByTag(int32_t which, bool invert);  // inverted: those with another tag
  void DeleteAllObjects();
  size_t size() const { return objects_.size(); }

 private:
  void applySettings(ScrollBar& bar) const;
  template <class Window>
  Window* keepWindow(std::unique_ptr<Window> window, Size size, Point at, GlyphFont* font, GlyphFont* rubyFont,
                     const TintLayers<std::string_view>& pictures, uint32_t priority);

  YgpPluginHost& pictures_;
  Weak<DrawStage> stage_;
  Weak<DrawList> secondList_;  // as it was when the stage was set
  std::vector<std::unique_ptr<UiObject>> objects_;
  std::unique_ptr<ImeModeIndicator> indicator_;
};

}  // namespace vn
