// The canvases that scenes and scripts make.
#pragma once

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

// A canvas that display primitives show.
class CanvasImage : public StageCanvas {
 public:
  BitmapKind GetKind() const override { return BitmapKind::kCanvasImage; }

 protected:
  uint8_t surfaceFlags() const override { return kWithRegion; }
};

}  // namespace vn
