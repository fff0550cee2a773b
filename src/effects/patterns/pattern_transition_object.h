// A display primitive that shows a picture as far as it has come by one of the numbered patterns: drawn onto a target
// picture, which is then shown like any other, or without one straight onto the display.
#pragma once

#include "display/screen/blit_primitive.h"

namespace vn {

class SurfaceImage;

class PatternTransitionObject : public SurfaceBlitPrimitive {
 public:
  // 0; 1: no source; 2: a target without pixels; 3: the first state of the pattern cannot be drawn.
  int Init(SurfaceImage* target, SurfaceImage* source, int32_t pattern, int32_t x, int32_t y, int32_t progress);
  // Draws that state of the pattern onto the target. 0; 1: no source; others: it cannot be drawn, and the old one
  // stays.
  int SetProgress(int32_t progress);
  void SetPattern(int32_t pattern);
  int SetTarget(SurfaceImage* target);  // null: the display. 0; 1: no source, or a target without pixels
  void SetPatternPosition(Point at);    // of the source on the target
  Point patternPosition() const { return patternAt_; }

  uint8_t GetKind() const override { return 2; }
  int SetImage(EngineBitmap* source) override;  // 0; 1: no picture of the display
  bool GetBounds(Rect& bounds) const override;
  int Draw(PixelSurface& target, const Rect& area) override;

 protected:
  Rect place() const override;
  void addNews(uint32_t frame, std::vector<Rect>& places) override;

 private:
  Weak<SurfaceImage> source_;
  int32_t pattern_ = 0, progress_ = 0;
  Point patternAt_;
};

}  // namespace vn
