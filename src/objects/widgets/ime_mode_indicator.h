// Shows beside a text entry what the input method writes: one to four characters such as "全ひ". Text entries show it
// while they have the keyboard. The factory owns the one.
#pragma once

#include "framework/ime_context.h"
#include "objects/compositor/draw_list.h"
#include "objects/compositor/sprite.h"
#include "objects/text/glyph_font.h"

namespace vn {

class ImeModeIndicator : public Watched {
 public:
  // 0; 1: no list or no font; 2: no memory. `tag` is the owner's word.
  int Create(DrawList* list, ImeContext& ime, GlyphFont* font, int32_t tag);
  void SetPosition(int32_t right, int32_t top);  // of its right top corner
  void SetVisible(bool visible) { sprite_.SetVisible(visible); }
  const GlyphFont* font() const { return font_.get(); }
  void Update();  // draws the mode when it has changed

 private:
  ImeContext* ime_ = nullptr;
  Weak<GlyphFont> font_;
  DibSurface surface_;
  Sprite sprite_;
  Point corner_;
  std::optional<uint32_t> shown_;  // the mode
};

}  // namespace vn
