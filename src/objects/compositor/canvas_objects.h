// The canvases that scenes and scripts make.
#pragma once

#include <utility>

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
  // The canvas in that frame of the display: composed once, however many primitives show it.
  const ScreenFrame& FrameOf(uint32_t number) {
    if (!std::exchange(composed_, true) || number != number_) frame_ = PresentChanges(true);
    number_ = number;
    return frame_;
  }
  const ScreenFrame& lastFrame() const { return frame_; }

  BitmapKind GetKind() const override { return BitmapKind::kCanvasImage; }
  // The display leaves the key's colour out. Who draws on the canvas or copies from it sees it like any other.
  int SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) override;
  int SetColorKeyAt(int32_t x, int32_t y) override;  // 0; 1: there is no pixel
  uint32_t GetColorKey() const override { return key_; }
  int ClearColorKey() override;

 protected:
  uint8_t surfaceFlags() const override { return kWithRegion; }

 private:
  ScreenFrame frame_;
  uint32_t key_ = kNoColorKey;
  uint32_t number_ = 0;
  bool composed_ = false;
};

}  // namespace vn
