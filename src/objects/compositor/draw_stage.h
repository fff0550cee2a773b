// Composes a background and two lists of nodes into a surface, and only where something has changed. Canvases own
// stages; so do effects that paint parts of a page by themselves. The surface, the images and the second list belong to
// others and may die.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "display/images/dib_surface.h"
#include "objects/compositor/draw_list.h"

namespace vn {

// How the background image is seen: as it is, with a part of it stretched, or turned and scaled as a whole.
struct BackgroundView {
  Point at;     // where the part, or the turned image, was placed on the stage
  Size size;    // of the stretched part
  Rect source;  // that part of the image
  int32_t angle = 0;
  double scale = 0;
  bool operator==(const BackgroundView&) const = default;

  bool stretched() const { return size != Size{}; }
  bool turned() const { return scale != 0; }
};

class DrawStage;

// Where a background is now: whoever changes it for a time follows it to another stage. It dies with its stage.
struct BackgroundPlace : Watched {
  DrawStage* stage = nullptr;
};

class DrawStage : public Watched {
 public:
  DrawStage();
  ~DrawStage() override;
  DrawStage(const DrawStage&) = delete;
  DrawStage& operator=(const DrawStage&) = delete;

  // Draw in bands that fit into the processor's cache: a setting of the whole program.
  static bool banding;
  // Rows of a band of that width.
  static int32_t bandHeight(int32_t width);

  DrawList mainList;
  DrawList* secondList() const { return secondList_.get(); }  // drawn over the main list
  void SetSecondList(DrawList* list);

  // What is left out. Changing one of these draws nothing anew.
  bool suspended = false;  // Compose does nothing
  bool noBackground = false, hideMain = false, hideSecond = false;

  DibSurface* target() const { return target_.get(); }
  int SetTarget(DibSurface* target, bool invalidate);  // 0; 1: null or no pixels

  // --- Background: an image, or else a colour (0xAARRGGBB; on surfaces of 8 bits the index is the red value).
  // Pixel (x, y) of the image is seen at the stage's corner. Beside an image that is smaller than the target lies the
  // colour; the edges of others go on, so that a shaking picture shows none. Where its colour key is, the target keeps
  // what it shows. Null: no image, but the colour. False: no pixels in it.
  bool SetBackgroundImage(DibSurface* image, int32_t x, int32_t y, bool invalidate);
  void SetBackgroundColor(uint8_t red, uint8_t green, uint8_t blue, bool invalidate);
  void SetBackgroundColorValue(uint32_t color, bool invalidate);
  DibSurface* backgroundImage() const { return background_.image.get(); }
  Point backgroundOffset() const { return background_.offset; }
  bool BackgroundCovers() const;  // the image is seen as it is, and reaches everywhere
  uint32_t backgroundColor() const { return background_.color; }
  // Effects that move the view begin here. Neither stretched nor turned: the image stands at its offset, or an effect
  // draws the copy by itself.
  const BackgroundView& backgroundView() const { return background_.view; }
  Point backgroundAnchor() const { return background_.anchor; }
  // Changes nothing else; the caller invalidates.
  void setBackgroundOffset(Point offset) { background_.offset = offset; }
  void setBackgroundColor(uint32_t color);  // the image stays; what is seen of the colour is drawn anew

  // --- Transformed backgrounds are drawn once, into a copy of the target's size, which then stands for the image.
  // These are false when nothing has changed or it cannot be done.
  // The whole image, or `source`, stretched to the size at (x, y). 0, 0: the image as it is.
  bool PrepareBackground(int32_t x, int32_t y, int32_t width, int32_t height, const Rect* source);
  // Turned (512 steps a turn) and scaled about the anchor, which lands at (x, y) from where it was. Images of 32 bits.
  bool SetBackgroundZoom(int32_t x, int32_t y, int32_t angle, double scale);
  bool SetBackgroundAnchor(int32_t mode, int32_t x, int32_t y);  // as a sprite's; false without an image
  bool SetBackgroundAnchor(Point at) { return SetBackgroundAnchor(-1, at.x, at.y); }
  // An empty copy that the caller draws into. 0; 1 no target; 2 no memory.
  int CreateBackgroundCopy(bool recreate);
  void ReleaseBackgroundCopy();
  DibSurface* backgroundCopy() const { return background_.copy.get(); }
  void ShowBackgroundView(const BackgroundView& view);  // drawn anew, also when it is the present one

  // Draws a picture into a part of a surface of the target's size as the stage shows its background: the pixel `from`
  // of it lies in the surface's corner. With `fill` no edge goes on.
  void PaintPicture(DibSurface& to, const Rect& part, DibSurface& picture, Point from, bool fill) const;
  // The background at rest, as large as the target: the copy or the image where it is that, else drawn into `room`.
  // Null: no image, or no memory.
  DibSurface* WholeBackground(std::unique_ptr<DibSurface>& room) const;

  int SwapBackground(DrawStage* other, bool invalidate);  // 0; 1 null
  BackgroundPlace& backgroundPlace() const { return *background_.place; }
  // Looks at the background, whatever it shows, from so much further right and down for now: what is seen moves the
  // other way. With `fill` its edges don't go on, but the background colour lies there.
  void ShakeBackground(Point by, bool fill);

  // --- What must be drawn anew. False: no target, or nothing of the rectangle lies inside.
  bool Invalidate(const Rect* rect);            // null: everything
  bool AddDirtyRect(Rect& rect);                // gets clipped; false only without a target
  void InvalidateBackground(const Rect& part);  // of the image, which was drawn on
  int InvalidateAll();                          // 0; 1: no target
  void ClearDirty();                            // forgets changes without drawing them

  // --- Composing.
  // 0; 1: no target; -1: nothing has changed. `out` gets the places, moved by (dx, dy) and inside `clip` (null: the
  // target's size).
  int Compose(DirtyRegion* out = nullptr, const Rect* clip = nullptr, int32_t dx = 0, int32_t dy = 0);
  // The same, also while suspended: how canvases show themselves.
  int ComposeForScreen(DirtyRegion& out);
  // A snapshot of everything into a surface of the target's size, which changes nothing here. Filter 0: all nodes; 1:
  // only those with the id; 2: all others; 3: none. 0; 1: no surface; 2: no target, or another size.
  int ComposeInto(DibSurface* surface, uint8_t filter, int32_t nodeId, bool withSecond);

 private:
  struct Background {
    Weak<DibSurface> image;
    Point offset, anchor;
    uint32_t color = 0;
    std::unique_ptr<DibSurface> copy;
    BackgroundView view;  // of the copy
    Point shake;
    bool fillsBeside = false;
    std::unique_ptr<BackgroundPlace> place = std::make_unique<BackgroundPlace>();
  };
  void backgroundChanged(bool invalidate);
  bool makeCopy(int bits);
  void CollectDirty();
  void paintBackground(DibSurface& surface, const Rect& band) const;
  void paintColor(DibSurface& to, const Rect& part) const;
  void paint(DibSurface& surface, const Rect& rect, std::span<DrawNode* const> nodes) const;
  template <class Test>
  void chooseNodes(const DrawList* list, const Rect& rect, Test test);
  int compose(DirtyRegion* out, const Rect* clip, int32_t dx, int32_t dy);

  Weak<DibSurface> target_;
  Weak<DrawList> secondList_;
  DirtyRegion dirty_;
  Background background_;
  std::vector<DrawNode*> chosen_;  // only while composing; the last to the first
};

}  // namespace vn
