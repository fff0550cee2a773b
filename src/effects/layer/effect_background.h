// The background of a page as effects work on it: how its view stands when they begin, showing another view or another
// picture, and drawing into the stage's own copy. It is followed when pages exchange their backgrounds. Every effect
// owns one.
#pragma once

#include "objects/compositor/draw_stage.h"

namespace vn {

class StageCanvas;

class EffectBackground {
 public:
  EffectBackground() = default;
  explicit EffectBackground(StageCanvas* page);

  DrawStage* stage() const { return place_ ? place_->stage : nullptr; }
  DibSurface* image() const;  // null: there is none, or nowhere to show it
  // It still is the one with which the effect began: what others show since then is left alone.
  bool unchanged() const { return image() && image() == first_.get(); }
  Size screen() const { return {stage()->target()->GetWidth(), stage()->target()->GetHeight()}; }

  // --- Views, with an image.
  Rect shownPart() const;                         // that fills the page, of an image that is not turned
  BackgroundView turnOf(const Rect& part) const;  // the same as a place, an angle and a scale
  BackgroundView shownTurn() const;
  void ShowPart(const Rect& part);
  void ShowTurned(const BackgroundView& turn);
  void ShowOnTheWay(const BackgroundView& from, const BackgroundView& to, double part);  // both as turns
  void ShowInstead(DibSurface& image);                                                   // in the same view
  void ShowFirst(Point offset) { stage()->SetBackgroundImage(first_.get(), offset.x, offset.y, true); }
  void RefreshView(std::span<const Rect> parts);  // after those of the image were drawn on

  // The image as the page shows it when nothing zooms or turns it, from the pixel `at` on: itself, or drawn for the
  // page with what lies beside it. Null: there is none, or no memory.
  struct Seen {
    DibSurface* picture = nullptr;
    Point at;
  };
  Seen seen();

  // --- The copy, which the stage shows instead of the image.
  bool TakeCopy();           // false: no memory
  DibSurface* copy() const;  // null: it was not taken, or the stage shows something else by now
  // Draws a picture so that its point `from` lies in the corner. What it leaves uncovered gets the background colour.
  void DrawMoved(DibSurface& picture, Point from);
  void DrawSeen();                                             // the image as it is seen at rest
  void Draw(DibSurface& picture, Point at, const Rect& part);  // as it is
  void ShowCopy() { stage()->InvalidateAll(); }                // after drawing
  void ReturnCopy();                                           // the stage shows what it did before

 private:
  Weak<BackgroundPlace> place_;
  Weak<DibSurface> first_;
  std::unique_ptr<DibSurface> whole_;  // where seen() draws

  BackgroundView before_;  // the copy was taken
  bool taken_ = false;
};

}  // namespace vn
