// A clickable picture. Its frames stand side by side in one image, and the one that is shown tells what pointer and
// keys do to it. Picture buttons, check boxes and radio buttons derive from it. The factory owns them.
#pragma once

#include "objects/compositor/sprite.h"
#include "objects/widgets/button_base.h"

namespace vn {

struct PictureLook {
  int32_t x = 0, y = 0;
  uint8_t blendMethod = 2, opacity = 255;
  // The colour key of a loaded picture: the pixel at this point; or, with a negative y, the pixel value x; -1, -1: as
  // it is.
  int32_t keyX = -1, keyY = -1;
};

// Loads a picture with its key; it gets an alpha of its own when it is blended by it. False when it cannot be loaded.
bool loadPicture(DibSurface& surface, YgpPluginHost& host, std::string_view name, const PictureLook& look);

class SurfaceObjectBase : public ButtonBase {
 public:
  int32_t GetWidth() const override { return frame_.width; }
  int32_t GetHeight() const override { return frame_.height; }
  void Release();  // without picture, in no list

  // The whole rectangle answers the pointer, not only what can be seen. Pictures without any transparency begin so.
  bool rectHitTest = false;
  bool HitTest(int32_t x, int32_t y) override;
  bool SetRectHitTest(bool on) override {
    rectHitTest = on;
    return true;
  }

  Sprite& sprite() { return sprite_; }
  DibSurface* picture() const { return sprite_.image(); }  // null: none
  Sprite* GetSprite(int32_t) override { return &sprite_; }
  DibSurface* GetPicture(int32_t) override { return picture(); }

 protected:
  explicit SurfaceObjectBase(YgpPluginHost& pictures) : pictures_(pictures) {}

  DrawNode& node() override { return sprite_; }
  void showState() override { sprite_.SetSourceOffset(shownFrame() * frame_.width, 0); }
  virtual int32_t shownFrame() const = 0;

  // 0; 2: it cannot be loaded; -1: it cannot be shown. After a failure the object is empty.
  int showFile(const StagePlace& place, std::string_view name, int32_t frames, const PictureLook& look);
  int showImage(const StagePlace& place, DibSurface* image, int32_t frames, const PictureLook& look);
  int showFrames(const StagePlace& place, DibSurface* image, int32_t frames, const PictureLook& look);
  // Forgets the old picture and goes to the new list, or keeps its place among the others when that is the same.
  void startAnew(const StagePlace& place);
  virtual void clear();  // forgets everything but the list
  int fail(int code);

  YgpPluginHost& pictures_;
  std::string imageName_;  // of a loaded picture
  PictureLook look_;
  DibSurface surface_;  // loaded or painted pictures
  Sprite sprite_;

 private:
  Size frame_;
};

}  // namespace vn
