// Everything that stands on a stage is a node of a draw list. A node belongs to whoever made it (a script, a window, an
// effect) and leaves its list when it dies. What changes the look of a node marks it dirty; the stage then draws its
// old and its new place anew.
#pragma once

#include <cstdint>

#include "base/rect.h"
#include "base/weak.h"

namespace vn {

class DibSurface;
class DrawList;

// The numbers are what scripts see.
enum class NodeKind : uint8_t { kSprite = 0, kColorRect = 1, kMovie = 2 };

// Anchors of what is turned: 0 top-left, 1 top-right, 2 bottom-left, 3 bottom-right, 4 the centre, others `point`.
Point anchorPoint(int32_t mode, Size size, Point point);

class DrawNode : public Watched {
 public:
  DrawNode() = default;
  ~DrawNode() override;
  DrawNode(const DrawNode&) = delete;
  DrawNode& operator=(const DrawNode&) = delete;

  int32_t id = 0;      // the owner's number; lists and snapshots choose by it
  uint32_t owner = 0;  // the value under which scripts destroy several at once

  DrawList* list() const { return list_; }  // null: in none
  bool IsVisible() const { return visible_; }
  void SetVisible(bool visible);
  // A node may also become dirty by itself, when what it shows has gone.
  virtual bool IsDirty() const { return dirty_; }
  virtual void SetDirty(bool dirty) { dirty_ = dirty; }
  int32_t GetX() const { return x_; }
  int32_t GetY() const { return y_; }
  uint8_t GetBlendMethod() const { return blendMethod_; }
  uint8_t GetOpacity() const { return opacity_; }
  const Rect& GetDestRect() const { return destRect_; }  // on the stage

  virtual NodeKind GetKind() const = 0;
  virtual int32_t Width() const = 0;  // of what is shown, before it is zoomed
  virtual int32_t Height() const = 0;
  virtual int SetBlendMethod(uint8_t method) = 0;  // 0; 1: there is no such method
  virtual int SetOpacity(uint8_t opacity);         // 0
  // These are false when nothing has changed.
  virtual bool SetPosition(int32_t x, int32_t y);
  bool MoveBy(int32_t dx, int32_t dy);
  virtual bool SetZoomSize(int32_t width, int32_t height) = 0;  // 0, 0: as it is
  bool SetSizeAndPosition(int32_t width, int32_t height, int32_t x, int32_t y);

  // Lets the place that shows `rect`, a part of the node's picture, be drawn anew. False when none does; `rect` may be
  // rewritten.
  virtual bool InvalidateImageRect(Rect& rect);
  virtual bool HitTest(int32_t x, int32_t y, bool pixelTest) const = 0;
  bool Intersects(const DrawNode* other) const;

  // Draws the node as it stands; `drawn` gets the place, or -1 as its left when that lies outside. 0, also when it is
  // hidden; 1: no target or nothing to show; others: the node's own.
  virtual int Draw(DibSurface* target, Rect* drawn) = 0;
  int DrawKeepDirty(DibSurface* target);
  // For the stage, which has looked whether the node can be seen at all.
  virtual void DrawClipped(DibSurface& target, const Rect& clip) = 0;

 protected:
  virtual bool HasContent() const = 0;  // there is something to hit
  virtual Rect ComputeDestRect() const = 0;
  void UpdateDestRect() {
    destRect_ = ComputeDestRect();
    SetDirty(true);
  }

  void ReportDrawn(const DibSurface& target, Rect* drawn) const;  // what Draw says of the place

  int32_t x_ = 0, y_ = 0;
  Rect destRect_;
  uint8_t blendMethod_ = 0, opacity_ = 255;
  bool visible_ = true;

 private:
  friend class DrawList;
  DrawList* list_ = nullptr;
  bool dirty_ = false;
};

}  // namespace vn
