// Display primitives that show a part of a picture, at its own size or stretched. Scripts make and own them; the
// display draws them while it has no screen image. What they show may die.
#pragma once

#include "display/bitmaps/engine_bitmap.h"
#include "display/images/blit_clip.h"
#include "display/screen/pixel_surface.h"
#include "framework/mouse_input.h"
#include "framework/priority_registry.h"

namespace vn {

class BlitPrimitive : public RegistryMember {
 public:
  // Without a rectangle all of the picture. 0; 1: no picture that can be shown so, and nothing changes.
  int Init(EngineBitmap* image, const Rect* rect, int32_t x, int32_t y);
  virtual int SetImage(EngineBitmap* image) = 0;  // and nothing else; as Init
  // Moves the part that is shown within the picture, for strips of frames. A rectangle replaces the part. False: no
  // picture.
  bool SetSourceRect(int32_t x, int32_t y, const Rect* rect);

  int32_t GetX() const override { return at_.x; }
  int32_t GetY() const override { return at_.y; }
  bool SetPosition(int32_t x, int32_t y) override;
  bool SetSize(int32_t width, int32_t height) override;  // a side of 0: the picture's own
  bool HitTest(int32_t x, int32_t y, bool pixelTest) const override;
  bool GetBounds(Rect& bounds) const override;

 protected:
  virtual EngineBitmap* shown() const = 0;  // null: nothing
  void showPart(const EngineBitmap& picture, const Rect* rect, int32_t x, int32_t y);
  void addNews(uint32_t frame, std::vector<Rect>& places) override;         // of another colour key
  virtual uint32_t colorAt(int32_t, int32_t) const { return kNoColorKey; }  // of what is shown, for hit tests
  Rect placeOf(const Rect& inPicture) const;  // where it is seen on the display; of stretched pictures everything
  // Copies the part from the pixels of what is shown, but for its colour key. Colours alone count there.
  void blit(PixelSurface& target, const Rect& area, const uint8_t* pixels, int32_t pitch) const;
  // As large as the part that is shown, and with its corner where SetSourceRect has moved that.
  Rect sourceRect() const { return Rect::at(offset_.x, offset_.y, source_.width(), source_.height()); }

 private:
  Rect part() const;  // of the picture; possibly empty
  Size sizeOf(const Rect& part) const;

  Rect source_;
  Point offset_, at_;
  Size size_;
  uint32_t key_ = kNoColorKey;
};

// Shows a picture that lies in a surface of the display. Scripts can let it follow the pointer.
class SurfaceBlitPrimitive : public BlitPrimitive, public PointerPicture {
 public:
  uint8_t GetKind() const override { return 0; }
  int SetImage(EngineBitmap* image) override { return showImage(image); }
  int Draw(PixelSurface& target, const Rect& area) override;  // 1: the picture is gone

  bool HasPicture() const override { return shown() != nullptr; }
  Rect GetSourceRect() const override { return sourceRect(); }
  void SetSourceOffset(int32_t x, int32_t y) override { SetSourceRect(x, y, nullptr); }

 protected:
  EngineBitmap* shown() const override { return image_.get(); }
  uint32_t colorAt(int32_t x, int32_t y) const override;
  void addNews(uint32_t frame, std::vector<Rect>& places) override;
  bool hasChanged(EngineBitmap* image);  // since the last call
  int showImage(EngineBitmap* image);
  void dropImage() {
    image_.reset();
    touch();
  }

 private:
  Weak<EngineBitmap> image_;
  uint32_t edition_ = 0;  // of the surface, when it was last drawn
};

}  // namespace vn
