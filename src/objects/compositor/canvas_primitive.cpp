#include "objects/compositor/canvas_primitive.h"

namespace vn {

int CanvasPrimitive::SetImage(EngineBitmap* canvas) {
  auto* const image = dynamic_cast<CanvasImage*>(canvas);
  if (!image || !image->GetPixels()) return 1;
  canvas_ = image;
  touch();
  return 0;
}

void CanvasPrimitive::addNews(uint32_t frame, std::vector<Rect>& places) {
  BlitPrimitive::addNews(frame, places);
  for (const Rect& rect : canvas_->FrameOf(frame).changed) places.push_back(placeOf(rect));
}

int CanvasPrimitive::Draw(PixelSurface& target, const Rect& area) {
  if (!IsVisible()) return 0;
  const ScreenFrame* const frame = canvas_ ? &canvas_->lastFrame() : nullptr;
  if (!frame || !frame->pixels) return 1;
  blit(target, area, reinterpret_cast<const uint8_t*>(frame->pixels), frame->pitch);
  return 0;
}

}  // namespace vn
