// A rectangle of a surface on a stage, as it is, zoomed, or turned and scaled, blended by one of 32 methods. Nearly
// everything that a player sees is one. The surface belongs to somebody else and may die: the sprite then shows
// nothing. A zoomed or turned picture is rendered once into a surface of the sprite's own and drawn from there; of one
// that is many times larger than the screen only the part that is seen.
#pragma once

#include <memory>

#include "display/images/dib_surface.h"
#include "objects/compositor/draw_node.h"

namespace vn {

class Sprite : public DrawNode {
 public:
  // 0; 1: no image, or no pixels in it; 2: the graphics-operations library is missing; 3: the rectangle lies outside.
  // Without a rectangle: the image's clip rectangle. Images with alpha are blended by it (method 2), others copied.
  int SetImage(DibSurface* image, const Rect* source, int32_t x, int32_t y);
  // Another image with everything else as it is. 0; 1: as above, or there was no image yet.
  int ReplaceImage(DibSurface* image);
  // Forgets the image and how it is turned, blended and zoomed, but not where it stands.
  virtual void Reset();
  DibSurface* image() const { return look_.image.get(); }

  // 0, also when nothing has changed; 1: no image, or another sprite's picture; 2: outside; 3: could not be redrawn.
  int SetSourceRect(const Rect* source);
  // Moves the source rectangle within the image: strips of frames. 0; 1: as above.
  int SetSourceOffset(int32_t x, int32_t y);
  const Rect& sourceRect() const { return look_.source; }
  Point sourceOffset() const { return look_.sourceOffset; }

  NodeKind GetKind() const override { return NodeKind::kSprite; }
  int32_t Width() const override { return static_cast<int32_t>(look_.source.width()); }
  int32_t Height() const override { return static_cast<int32_t>(look_.source.height()); }
  int SetBlendMethod(uint8_t method) override;  // a BlendMethod
  bool InvalidateImageRect(Rect& rect) override;
  bool HitTest(int32_t x, int32_t y, bool pixelTest) const override;
  int Draw(DibSurface* target, Rect* drawn) override;  // 2: the method doesn't go with the image; 3: nothing was drawn
  void DrawClipped(DibSurface& target, const Rect& clip) override;
  bool IsDirty() const override { return DrawNode::IsDirty() || look_.image.lost(); }
  void SetDirty(bool dirty) override;

  // How zoomed and turned pictures are read: 0 nearest pixel, 1 bilinear, 2 linear, 3 cubic; 0x10 besides lets the
  // filter see the whole image.
  bool SetDrawMode(uint8_t mode);
  bool SetZoomSize(int32_t width, int32_t height) override;  // one side of 0 or less: the source's
  // 512 steps a turn, counter-clockwise, about the anchor. Images of 32 bits. Beyond the largest scale the picture
  // stays as large as that; of one that is smaller than a pixel nothing is seen.
  bool SetRotation(int32_t angle, double scale);
  static constexpr double kVanished = 1e-6;  // the scale of what has shrunk to nothing, since 0 has no geometry
  double largestScale(int32_t angle) const;
  // Of the source rectangle: 0 top-left, 1 top-right, 2 bottom-left, 3 bottom-right, 4 the centre, others (x, y).
  bool SetAnchor(int32_t mode, int32_t x, int32_t y);
  bool SetAnchor(Point at) { return SetAnchor(-1, at.x, at.y); }
  bool zoomed() const { return !rotated() && look_.zoom.width != 0; }
  bool rotated() const { return (look_.angle & 511) != 0 || look_.scale != 1; }
  int32_t angle() const { return look_.angle; }
  double scale() const { return look_.scale; }
  Point anchor() const { return look_.anchor; }
  uint8_t drawMode() const { return look_.drawMode; }

  // Make room beforehand, and leave the sprite neither zoomed nor turned.
  int CreateWorkSurface(int32_t width, int32_t height);  // 0; 1: as above; 2, 3: no memory
  int ResetTransform(double scale);  // for any turn at that scale. 0; 1: as above; 2: no such scale; 3, 4: no memory
  void ReleaseWorkSurface();
  DibSurface* workSurface() const { return work_ ? &work_->surface : nullptr; }

  // What is drawn at a part of the sprite's place: of the image, or of the surface in which it was zoomed or turned.
  struct Picture {
    DibSurface* surface = nullptr;  // null: there is none
    Rect rect;
  };
  Picture PictureAt(const Rect& part) { return pictureAt(part, part); }

  // Carries what has changed in the image to the stage; `clear` then forgets it there. False: no image that keeps its
  // changes, or no list.
  bool SyncImageChanges(bool clear);

  // Becomes a copy that stands in no list. 0; 1: nothing to copy.
  int CopyFrom(const Sprite* other);
  // Shows the other one's picture; keeps its own id and list. A zoomed or turned picture is not copied: the sprite
  // cannot change it until it gets another image, and must be told when the other one has.
  int CopyShared(const Sprite* other);

 protected:
  bool HasContent() const override { return look_.image.get() != nullptr; }
  Rect ComputeDestRect() const override;

 private:
  // Everything that a copy of the sprite shares.
  struct Look {
    Weak<DibSurface> image;
    Rect source;
    Point sourceOffset, anchor;
    Size zoom;
    int32_t angle = 0;
    double scale = 1;
    Point turnedOffset;  // from the sprite's position to the corner of the turned picture
    Size turned;
    Corners corners;  // of the source rectangle in the work surface
    uint8_t drawMode = 0;
  };
  struct Work {
    DibSurface surface;
    Rect source;  // of the image, that the picture shows; empty: none yet
    Rect part;    // of the picture, that the surface holds; empty: none yet
  };
  Size transformedSize() const { return rotated() ? look_.turned : look_.zoom; }
  // `seen` is what others will want soon, and is rendered at once.
  Picture pictureAt(const Rect& part, const Rect& seen);
  int blend(DibSurface& target, const Picture& from, Point at) const;
  bool frozen() const { return !look_.image || sharedWork_; }
  void takeSource(const Rect& source);
  void straighten();
  void standPlain();
  void restore(Look before);
  bool rotate(int32_t angle, double scale);
  int makeWork(Size size, int bits);
  bool redraw();
  bool render(const Rect& part);
  bool turn(DibSurface& image, const Rect& part);
  void copyLook(const Sprite& other);

  Look look_;
  std::shared_ptr<Work> work_;  // also of those that show the same
  bool sharedWork_ = false;
};

}  // namespace vn
