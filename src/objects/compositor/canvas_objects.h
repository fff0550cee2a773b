// The canvases that scenes and scripts make.
#pragma once

#include "display/screen/pixel_surface.h"
#include "objects/compositor/stage_canvas.h"

namespace vn {

// The screen: shows transitions and keeps track of what is drawn on it directly.
class SceneOverlayCanvas : public StageCanvas {
 public:
  BitmapKind GetKind() const override { return BitmapKind::kSceneOverlayCanvas; }

 protected:
  uint8_t surfaceFlags() const override { return kWithContext | kWithRegion; }
};

// The page that comes next: never shown by itself, runs no transition and has no overlay. Only its stage changes it.
class ScenePlainCanvas : public StageCanvas {
 public:
  BitmapKind GetKind() const override { return BitmapKind::kScenePlainCanvas; }
  int Create(int32_t width, int32_t height, int bits, uint8_t stageMode) override {
    return StageCanvas::Create(width, height, bits, stageMode ? kWithStage : kWithoutStage);
  }
  int BeginTransition(std::unique_ptr<ScreenTransition>, uint8_t, bool, bool) override { return -1; }

 protected:
  uint8_t surfaceFlags() const override { return kPlainSurface; }
};

// A canvas with a surface of the display, for the primitives that are drawn straight onto the screen.
class CanvasImage : public StageCanvas {
 public:
  BitmapKind GetKind() const override { return BitmapKind::kCanvasImage; }
  int Create(int32_t width, int32_t height, int bits, uint8_t stageMode) override;  // also 2: no display surface
  void Release() override;

  // Copies what has changed, or everything, onto the display's surface. 0; -1: nothing has; 1: there is none.
  int Transfer(bool changedOnly);
  PixelSurface& displaySurface() { return displaySurface_; }

  // Of the display's surface.
  int SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) override;  // 0; 1 no surface
  int SetColorKeyAt(int32_t x, int32_t y) override;
  uint32_t GetColorKey() const override { return colorKey_; }
  int ClearColorKey() override;

 protected:
  uint8_t surfaceFlags() const override { return kWithRegion; }

 private:
  PixelSurface displaySurface_;
  uint32_t colorKey_ = kNoColorKey;
};

}  // namespace vn
