// A display primitive that shows a canvas, with its stage and its transitions.
#pragma once

#include "display/screen/blit_primitive.h"
#include "objects/compositor/canvas_objects.h"

namespace vn {

class CanvasPrimitive : public BlitPrimitive {
 public:
  uint8_t GetKind() const override { return 1; }
  int SetImage(EngineBitmap* canvas) override;                // a CanvasImage
  int Draw(PixelSurface& target, const Rect& area) override;  // 1: the canvas is gone

 protected:
  EngineBitmap* shown() const override { return canvas_.get(); }
  void addNews(uint32_t frame, std::vector<Rect>& places) override;

 private:
  Weak<CanvasImage> canvas_;
};

}  // namespace vn
