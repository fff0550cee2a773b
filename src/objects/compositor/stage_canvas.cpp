/*
 * Keeps a picture and hands it to the screen frame by frame, together with the places that
 * changed. These come from the stage while it exists and is enabled, otherwise from what the
 * picture records about drawing on it. While a transition runs, PresentChanges shows the work
 * surface instead, into which drawTransitionFrame draws the transition and the sprites that belong
 * on top. A deferred frame is only a flag until catchUp composes it, which GetSurface does before
 * it gives the picture out.
 */
#include "objects/compositor/stage_canvas.h"

#include <algorithm>
#include <utility>

#include "platform/threads.h"

namespace vn {

StageCanvas::~StageCanvas() { Release(); }

int StageCanvas::Create(int32_t width, int32_t height, int bits, uint8_t stageMode) {
  Release();
  if (picture_.Create(width, height, bits, surfaceFlags())) return 1;
  if (stageMode != kWithoutStage) {
    stage_ = std::make_unique<DrawStage>();
    stage_->SetTarget(&picture_, true);
    if (stageMode == kWithOverlay) {
      overlayList_ = std::make_unique<DrawList>();
      stage_->SetSecondList(overlayList_.get());
    }
  }
  stageEnabled_ = stage_ != nullptr;
  picture_.RecordChanges(!stageEnabled_);
  return 0;
}

void StageCanvas::Release() {
  EndTransition(false);
  stage_.reset();
  overlayList_.reset();
  DeleteWorkSurface();
  nextCanvas_.reset();
  stageEnabled_ = false;
}

int StageCanvas::RecreatePicture(int bits) {
  if (!picture_.GetPixels()) return 1;
  if (picture_.Create(GetWidth(), GetHeight(), bits, surfaceFlags())) {
    Release();
    return 2;
  }
  picture_.RecordChanges(!stageEnabled_);
  Invalidate(nullptr);
  return 0;
}

// --- What counts as changed.

bool StageCanvas::SetStageEnabled(bool enabled) {
  // Composes a deferred frame while the old setting still holds; with recording already on, the
  // stage's own output could count as drawing on the picture.
  catchUp();
  picture_.RecordChanges(!enabled);
  return std::exchange(stageEnabled_, enabled);
}

void StageCanvas::Invalidate(const Rect* rect) {
  if (stageEnabled_ && stage_) {
    stage_->Invalidate(rect);
  } else {
    picture_.MarkChanged(rect ? rect->intersected(GetFullRect()) : GetFullRect());
  }
}

// --- Pairs of canvases.

bool StageCanvas::matches(const DibSurface& other) const {
  return other.pixels() && other.GetFullRect() == GetFullRect() && other.GetBits() == GetBits();
}

int StageCanvas::SetNextCanvas(StageCanvas* canvas) {
  if (canvas && !matches(canvas->picture_)) return 1;
  nextCanvas_ = canvas;
  return 0;
}

// Each overlay stays with its canvas, so it has to change stages before the stages change
// canvases. With stage S and overlay A here, and stage T and overlay B there, T gets A and S gets
// B; after the swap this canvas has T with A. Emptying S first keeps a list from standing in two
// stages at once.
void StageCanvas::SwapStage(StageCanvas* other) {
  if (!stage_ || !other || other == this || !other->stage_) return;
  DrawList* otherSecond = other->stage_->secondList();
  stage_->SetSecondList(nullptr);
  other->stage_->SetSecondList(overlayList_.get());
  stage_->SetSecondList(otherSecond);
  std::swap(stage_, other->stage_);
  stage_->SetTarget(&picture_, true);
  other->stage_->SetTarget(&other->picture_, true);
}

void StageCanvas::SwapBackground(StageCanvas* other) {
  if (stage_ && other && other->stage_) stage_->SwapBackground(other->stage_.get(), true);
}

// --- Transitions.

int StageCanvas::BeginTransition(std::unique_ptr<ScreenTransition> transition, uint8_t mode, bool applyAtEnd,
                                 bool drawWhileIdle) {
  if (!stage_) return 1;
  // Ends the old transition as it was begun, so its exchange is made before the new one is
  // checked. Passing null therefore just stops the current one.
  EndTransition();
  if (!transition) return 0;
  StageCanvas* next = nextCanvas_.get();
  // Required even by a transition that shows only one picture. SetNextCanvas has compared the two,
  // but either may have been recreated since.
  if (!next || !matches(next->picture_)) return 2;
  for (StageCanvas* canvas : {this, next}) canvas->catchUp();
  if (mode != 0 && needsNextPicture(*transition) && !next->stage_) return 3;
  if (mode == 2 &&
      (!stage_->backgroundImage() || (needsNextPicture(*transition) && !next->stage_->backgroundImage()))) {
    return 4;
  }
  // The sprites over the transition must not be in the picture under it.
  if (mode == 1 && overlayList_ && !overlayList_->entries().empty()) stage_->InvalidateAll();
  if (!workSurface_ || !matches(*workSurface_)) {
    workSurface_ = std::make_unique<DibSurface>();
    if (workSurface_->Create(GetWidth(), GetHeight(), GetBits(), kWithContext)) {
      workSurface_.reset();
      return 3;
    }
  }
  if (drawWhileIdle) idleDrawing_ = std::make_unique<IdleDrawing>();
  transition_ = std::move(transition);
  transitionMode_ = mode;
  applyAtEnd_ = applyAtEnd;
  return 0;
}

void StageCanvas::EndTransition(bool apply) {
  if (!transition_) return;
  transition_.reset();
  idleDrawing_.reset();
  for (auto& background : backgrounds_) background.reset();
  // The mode outlives the transition object, which is already gone here. If the next canvas has
  // died, the exchange gets null and does nothing.
  if (apply && transitionMode_ == 1) SwapStage(nextCanvas_.get());
  if (apply && transitionMode_ == 2) SwapBackground(nextCanvas_.get());
  if (transitionMode_ == 0) return;
  // The last frame shown came from the work surface, so the whole picture must be handed out
  // again, through whichever source PresentChanges will read.
  if (stage_) stage_->Invalidate(nullptr);
  if (!stage_ || !stageEnabled_) picture_.MarkAllChanged();
}

// Takes the second list out for one composing. drawTransitionFrame draws its nodes over the
// transition, and they would otherwise be in the picture below as well.
void StageCanvas::composeWithoutOverlay() {
  if (!stage_) return;
  DrawList* overlay = stage_->secondList();
  stage_->SetSecondList(nullptr);
  stage_->Compose();
  stage_->SetSecondList(overlay);
}

// The two pictures that the transition leads between; false when one of them has gone since it began.
bool StageCanvas::findSources(TransitionDrawRequest& request) {
  const bool needsNext = needsNextPicture(*transition_);
  StageCanvas* next = nextCanvas_.get();
  if (!matches(*workSurface_) || !stage_ || (needsNext && (!next || !matches(next->picture_)))) return false;
  if (transitionMode_ == 2) {
    if (needsNext) {
      request.src1 = stage_->WholeBackground(backgrounds_[0]);
      request.src2 = next->stage_ ? next->stage_->WholeBackground(backgrounds_[1]) : nullptr;
      return request.src1 && request.src2;
    }
    // What lies beyond the edges of the screen comes into view when the picture is moved.
    if (stage_->BackgroundCovers()) {
      request.src1 = stage_->backgroundImage();
      request.src1At = stage_->backgroundOffset();
    } else {
      request.src1 = stage_->WholeBackground(backgrounds_[0]);
    }
    return request.src1 != nullptr;
  }
  request.src1 = &picture_;
  if (needsNext) request.src2 = &next->picture_;
  return true;
}

// Draws the next picture of the transition into the work surface. False when there is none, because it has ended.
bool StageCanvas::drawTransitionFrame() {
  TransitionDrawRequest request{.dest = workSurface_.get()};
  // Update comes first, so an ended transition looks up no sources. After the false answer
  // PresentChanges goes on to the normal picture in the same call.
  if (transition_->Update(now()) || !findSources(request)) {
    EndTransition();
    return false;
  }
  if (transitionMode_ == 1 && stageEnabled_) {
    if (request.src2) nextCanvas_->composeWithoutOverlay();
    composeWithoutOverlay();
  }
  std::vector<DrawNode*> over;
  const auto choose = [&](const DrawList* list, bool hidden) {
    if (!list || hidden || !stageEnabled_) return;
    // Walked backwards: the last entry is drawn first, and the first one ends up on top.
    for (auto entry = list->entries().rbegin(); entry != list->entries().rend(); ++entry) {
      if (entry->node->IsVisible() && entry->node->GetOpacity() != 0) over.push_back(entry->node);
    }
  };
  // Only mode 2 needs the main list here, as its sources are bare backgrounds; in mode 1 those
  // sprites are already composed into the pictures. The second list follows, to lie over them.
  if (transitionMode_ == 2) choose(&stage_->mainList, stage_->hideMain);
  choose(stage_->secondList(), stage_->hideSecond);

  const Rect whole = GetFullRect();
  // Kept aside because src1At is overwritten for each band, while the background's offset must go
  // into every one.
  const Point view = request.src1At;
  const bool inStrips = DrawStage::banding && (transition_->GetKind() & kTransitionWhole) == 0;
  const int32_t rows = inStrips ? DrawStage::bandHeight(whole.right) : whole.bottom;
  // With 600 rows and bands of 64, the tenth band starts at 576 and is cut to 24 rows. Without
  // strips, one pass covers the whole height.
  for (int32_t y = 0; y < whole.bottom; y += rows) {
    const Rect band{0, y, whole.right, std::min(y + rows, whole.bottom)};
    request.at = request.destAt = request.src2At = {0, y};
    request.src1At = {view.x, view.y + y};
    request.size = {band.right, band.bottom - y};
    transition_->Draw(request);
    for (DrawNode* node : over) node->DrawClipped(*workSurface_, band);
  }
  // The work surface survives EndTransition, so this last frame is still shown; the picture itself
  // follows with the next call.
  if (transition_->IsFinished()) EndTransition();
  return true;
}

// --- The screen.

ScreenFrame StageCanvas::PresentChanges(bool changedOnly) {
  handedOut_.Clear();
  if (!picture_.GetPixels()) return {};
  if (transition_ && drawTransitionFrame()) {
    handedOut_.AddRect(GetFullRect());
    return screenFrame(*workSurface_);
  }
  if (stageEnabled_ && stage_) {
    // The composing below takes in what was deferred, so catchUp has nothing left to do.
    deferred_ = false;
    if (!changedOnly) stage_->InvalidateAll();
    stage_->ComposeForScreen(handedOut_);
  } else {
    DirtyRegion* region = picture_.region();
    if (!changedOnly) {
      handedOut_.AddRect(GetFullRect());
    } else if (region) {
      std::swap(handedOut_, *region);
      handedOut_.Coalesce();
    }
    if (region) region->Clear();
    picture_.clearChanged();
  }
  return screenFrame(picture_);
}

bool StageCanvas::Defer() {
  if (!stageEnabled_ || !stage_ || transition_) return false;
  return deferred_ = true;
}

void StageCanvas::catchUp() {
  // The flag is cleared before composing, so a nested call through GetSurface returns at once.
  if (!std::exchange(deferred_, false) || !stage_) return;
  DirtyRegion places;
  stage_->ComposeForScreen(places);
}

ScreenFrame StageCanvas::screenFrame(DibSurface& surface) {
  DibSurface* shown = &surface;
  if (surface.GetBits() != 32) {
    if (!asColors_) asColors_ = std::make_unique<DibSurface>();
    shown = asColors_.get();
    if (shown->GetFullRect() != surface.GetFullRect() &&
        shown->Create(surface.GetWidth(), surface.GetHeight(), 32, kPlainSurface)) {
      return {};
    }
    // Converts only the places handed out. The rest keeps the colours of earlier frames, which is
    // why this surface has to live on between calls.
    for (const Rect& rect : handedOut_) shown->Blt(&surface, rect.left, rect.top, &rect);
  }
  return {reinterpret_cast<const uint32_t*>(shown->pixels()), shown->GetPitch(), handedOut_.rects()};
}

}  // namespace vn
