/*
 * Shows a source picture at one state of a numbered pattern, in one of two ways. With a target
 * picture, SetProgress draws the state into that target and the base class shows the result;
 * without one, Draw renders it afresh from the stored progress. The source has to be set first,
 * since SetTarget and SetProgress return 1 without it.
 */
#include "effects/patterns/pattern_transition_object.h"

#include <cstdlib>

#include "display/screen/surface_image.h"
#include "effects/patterns/transition_patterns.h"

namespace vn {

int PatternTransitionObject::Init(SurfaceImage* target, SurfaceImage* source, int32_t pattern, int32_t x, int32_t y,
                                  int32_t progress) {
  if (SetImage(source)) return 1;
  pattern_ = pattern;
  // The position is set before the target, because SetTarget passes GetX() and GetY() on to
  // showPart.
  SetPosition(x, y);
  if (target && SetTarget(target)) return 2;
  return SetProgress(progress) ? 3 : 0;
}

int PatternTransitionObject::SetImage(EngineBitmap* source) {
  // The cast gives null for a null pointer as well as for another kind of picture; both return 1
  // and keep the old source.
  auto* const image = dynamic_cast<SurfaceImage*>(source);
  if (!image || !image->GetSurface()) return 1;
  source_ = image;
  touch();
  return 0;
}

int PatternTransitionObject::SetTarget(SurfaceImage* target) {
  if (!source_) return 1;
  if (!target) {
    dropImage();
    return 0;
  }
  if (showImage(target)) return 1;
  showPart(*target, nullptr, GetX(), GetY());
  return 0;
}

void PatternTransitionObject::SetPattern(int32_t pattern) {
  pattern_ = pattern;
  touch();
}

void PatternTransitionObject::SetPatternPosition(Point at) { patternAt_ = at; }

int PatternTransitionObject::SetProgress(int32_t progress) {
  if (!source_) return 1;
  if (auto* const target = dynamic_cast<SurfaceImage*>(shown())) {
    const uint32_t key = target->GetColorKey();
    // Filling with the key wipes the blocks of earlier frames, so the dissolves must choose the
    // same ones again. Without a key they stay on the target and new ones join them.
    std::optional<SteadyBlocks> steady;
    if (key != kNoColorKey) {
      target->Fill(static_cast<uint8_t>(key >> 16), static_cast<uint8_t>(key >> 8), static_cast<uint8_t>(key));
      steady.emplace(pattern_);
    }
    const int code = DrawTransitionFrame(pattern_, target->GetSurface(), target->GetFullRect(), source_.get(), progress,
                                         patternAt_.x, patternAt_.y);
    // 1 and -1 both become 2, which keeps 1 for a missing source; progress_ stays as it was.
    if (code) return std::abs(code) + 1;
  }
  progress_ = progress;
  touch();
  return 0;
}

bool PatternTransitionObject::GetBounds(Rect& bounds) const {
  if (shown()) return SurfaceBlitPrimitive::GetBounds(bounds);
  if (!source_) return false;
  bounds = Rect::at(GetX(), GetY(), source_->GetWidth(), source_->GetHeight());
  return true;
}

// The pieces of a pattern may fly anywhere.
Rect PatternTransitionObject::place() const {
  if (shown()) return SurfaceBlitPrimitive::place();
  return source_ ? Rect{0, 0, INT32_MAX, INT32_MAX} : Rect{};
}

// Some patterns throw their pieces anew in every frame.
void PatternTransitionObject::addNews(uint32_t frame, std::vector<Rect>& places) {
  constexpr int32_t kWhole = 256;
  // At 0 nothing is drawn and from 256 on the whole picture is, so only the states between keep
  // asking for new frames.
  const bool moves = progress_ > 0 && progress_ < kWhole;
  if (shown())
    SurfaceBlitPrimitive::addNews(frame, places);
  else if (hasChanged(source_.get()) || moves)
    places.push_back(place());
}

int PatternTransitionObject::Draw(PixelSurface& target, const Rect& area) {
  if (!IsVisible()) return 0;
  if (shown()) return SurfaceBlitPrimitive::Draw(target, area);
  const SteadyBlocks steady(pattern_);
  return DrawTransitionFrame(pattern_, &target, area, source_.get(), progress_, GetX(), GetY());
}

}  // namespace vn
