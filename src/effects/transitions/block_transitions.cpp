// Transitions that cut the pictures into blocks: the numbered patterns, and a mosaic.
#include "display/kernels/filter_rows.h"
#include "effects/patterns/transition_patterns.h"
#include "effects/transitions/built_in_transitions.h"
#include "effects/transitions/timed_transition.h"
#include "effects/transitions/transition_drawing.h"
#include "words/args.h"

namespace vn {

namespace {

// The new picture comes over the old one in one of the patterns. Words: duration, pattern, whether backwards: then the
// new picture is whole at first and vanishes, for callers that have exchanged the pictures before.
class TransTransition : public TimedTransition {
 public:
  TransTransition() : TimedTransition("trans", kTransitionWhole) {}
  int Init(StageCanvas* screen, const Args& args) override {
    pattern_ = args.byte(1);
    backwards_ = args.flag(2);
    return begin(screen, args.word(0));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    showOld(request);
    const int32_t step = backwards_ ? 256 - progress(256) : progress(256);
    constexpr uint32_t kDrawingFailed = 5;
    const SteadyBlocks steady(pattern_);
    return DrawTransitionFrame(pattern_, request.dest, request.src2, step, request.at.x, request.at.y, kPatternCopy)
               ? kDrawingFailed
               : 0;
  }

 private:
  uint8_t pattern_ = 0;
  bool backwards_ = false;
};

// The old picture becomes ever coarser, then the new one finer. Words: duration, anchor of the grid (0 the centre, 1
// top left, 2 top right, 3 bottom left, 4 bottom right), the largest blocks in pixels, whether they get the picture's
// shape; else they are square.
class MosaicTransition : public TimedTransition {
 public:
  MosaicTransition() : TimedTransition("mosaic", kTransitionWhole) {}
  int Init(StageCanvas* screen, const Args& args) override {
    anchor_ = args.byte(1) > 4 ? 0 : args.byte(1);
    largest_ = std::clamp(args.number(2), 1, 1 << 20);
    keepsAspect_ = args.flag(3);
    return begin(screen, args.word(0));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const int32_t step = progress(2 * largest_);
    const bool isNew = step >= largest_;
    const int32_t size = isNew ? 2 * largest_ - step : step;
    isNew ? showNew(request) : showOld(request);
    if (size < 2) return 0;
    Size block{size, size};
    const auto [width, height] = request.size;
    if (keepsAspect_ && width >= height) {
      block.height = std::max(2, static_cast<int32_t>(int64_t{height} * size / width));
    } else if (keepsAspect_) {
      block.width = std::max(2, static_cast<int32_t>(int64_t{width} * size / height));
    }
    const Rect area = areaAt(request.destAt, request);
    MosaicRows32(PixelArea::of(request.dest->GetPixels(), request.dest->GetPitch(), 4, area), block, anchor_);
    return 0;
  }

 private:
  uint8_t anchor_ = 0;
  int32_t largest_ = 1;
  bool keepsAspect_ = false;
};

}  // namespace

void addBlockTransitions(TcpPluginHost& host) {
  addTransition<TransTransition>(host);
  addTransition<MosaicTransition>(host);
}

}  // namespace vn
