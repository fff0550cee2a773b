// The picture that scripts make clickable: loaded, lent by its owner, or painted as a button with a text on it. Its
// frames are: normal, hovered, pressed (not in all) and disabled (not in all).
#pragma once

#include "objects/text/text_font.h"
#include "objects/widgets/surface_object_base.h"

namespace vn {

class SurfaceSprite : public SurfaceObjectBase {
 public:
  explicit SurfaceSprite(YgpPluginHost& pictures) : SurfaceObjectBase(pictures) {}

  UiKind GetType() const override { return UiKind::kSurfaceSprite; }

  struct Frames {
    bool disabled = false, pressed = false;
  };
  // All set-ups may be repeated. 0; 1: no list, name or image, and nothing has changed; 2: no picture could be made;
  // -1: it cannot be shown. After these the object is empty.
  int LoadImage(const StagePlace& place, std::string_view name, Frames frames, const PictureLook& look);
  int SetImageRef(const StagePlace& place, DibSurface* image, Frames frames, const PictureLook& look);
  // A width or height of 0 goes by the text. Without a font DrawFace paints the face, and 1 is also for a side below 8.
  int CreateTextButton(const StagePlace& place, std::string_view label, TextFont* font, const Rect& bounds,
                       bool disabledFrame);
  // The same with another text or picture. 0; 1 null; 2 failed.
  int SetText(std::string_view label);
  int ReloadImage(std::string_view name);

  // Of text buttons, from the next set-up on: 0xAARRGGBB, where the alpha is an opacity.
  uint32_t faceColor = 0xD4D0C8;
  uint32_t tintColor = 0x400080FF;  // laid over the face while hovered and pressed

 protected:
  int32_t shownFrame() const override;
  bool showsPress() const override { return frames_.pressed; }
  void clear() override;
  virtual void DrawFace(DibSurface&, const Rect&, bool /*disabled*/) {}

 private:
  int32_t frameCount() const { return 2 + frames_.pressed + frames_.disabled; }
  void paintLabel(const Rect& frame, Point at, bool disabled);
  void paintFrame(int32_t frame, Size size, Point label);

  Frames frames_;
  Weak<TextFont> font_;
  std::string labelText_;
};

}  // namespace vn
