// A map that is clicked: an 8-bit picture, as large as the one that the player sees and never shown, whose pixels name
// up to 255 areas. One activation locks it, so that it serves as a choice. The factory owns it.
#pragma once

#include <vector>

#include "display/images/dib_surface.h"
#include "objects/widgets/request.h"
#include "objects/widgets/unseen_control.h"

namespace vn {

class AreaMap : public UnseenControl {
 public:
  // All areas are enabled and tell nothing. 0; 1: no areas; 2: the picture cannot be loaded.
  int Create(YgpPluginHost& pictures, std::string_view name, uint8_t areaCount, Point at, bool isClickable,
             int32_t tag);
  // 0; 1: it has no areas; 2: not that many.
  int SetAreaEnabled(int32_t area, bool enabled);
  // `tip` is the hover help. Its sounds are those of the map.
  int SetAreaRequest(int32_t area, RequestRecord request, std::string_view tip);
  // Gives it the focus, too. 0; 1: it is in no container or locked, or there is no such area; 2: it is disabled.
  int SelectArea(int32_t area);
  int32_t currentArea() const { return current_; }  // -1: none

  UiKind GetType() const override { return UiKind::kAreaMap; }
  DibSurface* GetPicture(int32_t) override { return &index_; }
  int32_t SetContent(const Args& area) override { return SelectArea(area.number(0)); }
  int32_t GetContent() const override { return current_; }
  bool SetLocked(bool locked) override;
  bool SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) override;
  std::string_view GetName() const override;
  int32_t GetWidth() const override { return index_.GetWidth(); }
  int32_t GetHeight() const override { return index_.GetHeight(); }

  bool HitTest(int32_t x, int32_t y) override;
  void OnPointerMove(int32_t x, int32_t y) override;
  void OnPointerLeave() override;
  bool OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) override;
  void OnFocusGained(UiObject* previous, bool forward) override;
  void OnFocusLost(UiObject* next) override;
  bool OnKey(const KeyBindingTable& keys) override;

 private:
  struct Area {
    bool enabled = true;
    RequestRecord request;
    std::string tip;
  };
  int32_t areaCount() const { return static_cast<int32_t>(areas_.size()); }
  int32_t areaAt(int32_t x, int32_t y) const;          // -1: none that is enabled
  int32_t nextArea(int32_t from, bool forward) const;  // -1: there is none behind it
  void enter(int32_t area);                            // -1: none
  void focusArea(int32_t area);
  bool activate();

  DibSurface index_;
  std::vector<Area> areas_;
  ControlSound sounds_[3];  // activation, hover, leave
  int32_t current_ = -1;
  bool clickable_ = false, locked_ = false, pressed_ = false;
};

}  // namespace vn
