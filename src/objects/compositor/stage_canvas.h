// A picture that games draw on: by themselves, or through a stage that composes sprites into it. Two canvases of one
// size make a pair: a transition leads from the shown one to the next one, after which they exchange their stages or
// backgrounds. The scene's screen is a canvas, and scripts make others; canvas_objects.h has their kinds.
#pragma once

#include <memory>

#include "display/images/dib_surface.h"
#include "display/screen/frame_source.h"
#include "framework/idle_drawing.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/screen_transition.h"

namespace vn {

enum StageMode : uint8_t {
  kWithoutStage = 0,  // drawn on directly
  kWithStage = 1,
  kWithOverlay = 2  // and with a second list of its own over the stage
};

class StageCanvas : public FrameSource, public DibSurfaceHolder {
 public:
  StageCanvas() = default;
  ~StageCanvas() override;
  StageCanvas(const StageCanvas&) = delete;
  StageCanvas& operator=(const StageCanvas&) = delete;

  // Bits are 8 or 32; the picture is black. 0; 1: the picture, 3: the stage could not be made, and nothing is left.
  virtual int Create(int32_t width, int32_t height, int bits, uint8_t stageMode);
  void Release();  // all but the picture
  // The same size with another depth. 0; 1: there is no picture; 2: no memory, and everything is released.
  int RecreatePicture(int bits);

  DibSurface* GetSurface() override {
    catchUp();
    return &picture_;
  }
  DrawStage* GetStage() const { return stage_.get(); }               // null: none
  DrawList* GetOverlayList() const { return overlayList_.get(); }    // null: none
  DibSurface* GetWorkSurface() const { return workSurface_.get(); }  // of transitions; null before the first
  void DeleteWorkSurface() { workSurface_.reset(); }

  // While on, the stage alone decides what has changed; else whatever is drawn on the picture counts. The old value.
  bool IsStageEnabled() const { return stageEnabled_; }
  bool SetStageEnabled(bool enabled);
  void Invalidate(const Rect* rect) override;

  // Exchanges the stages, with their backgrounds and sprites, but not the overlays; or only the backgrounds. Nothing
  // when one of the two has no stage.
  void SwapStage(StageCanvas* other);
  void SwapBackground(StageCanvas* other);

  StageCanvas* GetNextCanvas() const { return nextCanvas_.get(); }
  int SetNextCanvas(StageCanvas* canvas);  // 0; 1: another size or depth. Null: none

  // Modes of a transition: 0 the picture as it is; 1 both stages keep composing, and are exchanged at the end; 2 only
  // the backgrounds change, with the sprites over them, and are exchanged at the end. Without `applyAtEnd` nothing is
  // exchanged. One that still runs is ended first. With `drawWhileIdle` more frames are drawn than the game's own.
  // 0; -1: this canvas runs none; 1: no stage; 2: no next canvas; 3: that has no stage, or no memory; 4: a background
  // image is missing. After a failure the transition is gone.
  virtual int BeginTransition(std::unique_ptr<ScreenTransition> transition, uint8_t mode, bool applyAtEnd,
                              bool drawWhileIdle);
  void EndTransition(bool apply);
  void EndTransition() { EndTransition(applyAtEnd_); }  // as it was begun
  bool IsTransitionRunning() const { return transition_ != nullptr; }
  ScreenTransition* GetTransition() const { return transition_.get(); }
  bool GetApplyAtEnd() const { return applyAtEnd_; }

  ScreenFrame PresentChanges(bool changedOnly) override;
  bool Defer() override;

  // --- As a picture, a canvas is what it shows.
  int32_t GetWidth() const override { return picture_.GetWidth(); }
  int32_t GetHeight() const override { return picture_.GetHeight(); }
  int32_t GetPitch() const override { return picture_.GetPitch(); }
  int32_t GetBits() const override { return picture_.GetBits(); }
  Rect GetFullRect() const override { return picture_.GetFullRect(); }
  uint8_t* GetPixels() override { return GetSurface()->GetPixels(); }
  uint8_t* GetRowPointer(int32_t y) override { return GetSurface()->GetRowPointer(y); }
  int SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) override { return picture_.SetColorKeyRGB(r, g, b); }
  int SetColorKeyAt(int32_t x, int32_t y) override { return picture_.SetColorKeyAt(x, y); }
  uint32_t GetColorKey() const override { return picture_.GetColorKey(); }
  int ClearColorKey() override { return picture_.ClearColorKey(); }
  bool SetClipRect(const Rect* rect) override { return picture_.SetClipRect(rect); }
  Rect GetClipRect() const override { return picture_.GetClipRect(); }
  bool ClipToClip(Rect& rect) const override { return picture_.ClipToClip(rect); }
  int32_t GetOffsetX() const override { return picture_.GetOffsetX(); }
  int32_t GetOffsetY() const override { return picture_.GetOffsetY(); }
  void SetOffsetX(int32_t x) override { picture_.SetOffsetX(x); }
  void SetOffsetY(int32_t y) override { picture_.SetOffsetY(y); }
  void SetUserWord(uint32_t value) override { picture_.SetUserWord(value); }
  uint32_t GetUserWord() const override { return picture_.GetUserWord(); }

 protected:
  virtual uint8_t surfaceFlags() const = 0;  // of the picture

 private:
  static bool needsNextPicture(const ScreenTransition& transition) { return transition.GetKind() <= kTransitionWhole; }
  bool matches(const DibSurface& other) const;  // in size and depth
  void catchUp();                               // with the frames that were deferred
  void composeWithoutOverlay();
  bool findSources(TransitionDrawRequest& request);
  bool drawTransitionFrame();
  ScreenFrame screenFrame(DibSurface& surface);

  DibSurface picture_;
  std::unique_ptr<DrawStage> stage_;
  std::unique_ptr<DrawList> overlayList_;
  bool stageEnabled_ = false, deferred_ = false;
  Weak<StageCanvas> nextCanvas_;
  std::unique_ptr<DibSurface> workSurface_;

  std::unique_ptr<ScreenTransition> transition_;
  std::unique_ptr<IdleDrawing> idleDrawing_;
  std::unique_ptr<DibSurface> backgrounds_[2];  // where they are drawn for it
  uint8_t transitionMode_ = 0;
  bool applyAtEnd_ = false;

  DirtyRegion handedOut_;                 // the places of the last frame
  std::unique_ptr<DibSurface> asColors_;  // a picture of 8 bits as the screen wants it
};

}  // namespace vn
