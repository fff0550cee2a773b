// Transitions that shift the pictures: sliding, waves and shaking.
#include "base/easing.h"
#include "base/number.h"
#include "base/trig.h"
#include "display/images/library_operations.h"
#include "display/kernels/pixel_math.h"
#include "effects/shake.h"
#include "effects/transitions/built_in_transitions.h"
#include "effects/transitions/timed_transition.h"
#include "effects/transitions/transition_drawing.h"
#include "objects/compositor/stage_canvas.h"

namespace vn {

namespace {

// Words: duration, direction (0 right, 1 down, 2 left, others up), style, acceleration as a text. Styles: 0 the new
// picture slides over the old one, 1 the old one slides away, 2 both move; 3 and 4: as 0 and 1, with a fade.
class ScrollTransition : public TimedTransition {
 public:
  ScrollTransition() : TimedTransition("scroll", kTransitionInStrips) {}
  int Init(StageCanvas* screen, const Args& args) override {
    direction_ = args.byte(1);
    const uint8_t style = args.byte(2);
    oldMoves_ = style == 1 || style == 2 || style == 4;
    newMoves_ = !oldMoves_ || style == 2;
    fades_ = style > 2;
    acceleration_ = realOr(args.text(3), 0);
    return begin(screen, args.word(0));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const bool sideways = direction_ == 0 || direction_ == 2, forwards = direction_ < 2;
    const int32_t distance = sideways ? request.src1->GetWidth() : request.src1->GetHeight();
    const double part = eased(static_cast<double>(elapsed()) / duration(), acceleration_);
    const int32_t way = truncated(distance * part), opacity = fades_ ? truncated(255 * part) : 255;
    const auto show = [&](DibSurface& picture, Point at, int32_t shift, int32_t opacity) {
      if (!forwards) shift = -shift;
      const Rect from = areaAt(at, request).moved(sideways ? -shift : 0, sideways ? 0 : -shift);
      copyPart(*request.dest, request.destAt, picture, from, static_cast<uint8_t>(opacity));
    };
    const int32_t oldShift = oldMoves_ ? way : 0, newShift = newMoves_ ? way - distance : 0;
    if (newMoves_) {
      show(*request.src1, request.src1At, oldShift, 255);
      show(*request.src2, request.src2At, newShift, opacity);
    } else {
      show(*request.src2, request.src2At, newShift, 255);
      show(*request.src1, request.src1At, oldShift, fades_ ? 255 - opacity : 255);
    }
    return 0;
  }

 private:
  uint8_t direction_ = 0;
  bool oldMoves_ = false, newMoves_ = false, fades_ = false;
  double acceleration_ = 0;
};

// A cross-fade of pictures whose rows waver. Words: duration, mode, amplitude in pixels, density (512 * 512 rows make
// that many waves), the colours at the uncovered edge at the start and at the end. Modes: how the density changes: 0
// with the amplitude, 1 it falls, 2 it rises; others: it stays, and the wave travels.
class WaveTransition : public TimedTransition {
 public:
  WaveTransition() : TimedTransition("wave", kTransitionInStrips) {}
  int Init(StageCanvas* screen, const Args& args) override {
    mode_ = args.number(1);
    amplitude_ = args.number(2);
    density_ = args.number(3);
    startColor_ = args.word(4);
    endColor_ = args.word(5);
    return begin(screen, std::max<uint32_t>(args.word(0), 2));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    DibSurface& to = *request.dest;
    const int32_t opacity = progress(255), width = to.GetWidth();
    const uint32_t edge = lerpColor(endColor_, startColor_, static_cast<uint32_t>(opacity ? opacity + 1 : 0));
    const int64_t swell = sinFixed(progress(256));  // grows and shrinks again
    const int64_t amplitude = amplitude_ * swell >> 16;
    const int64_t density = mode_ == 0   ? density_ * swell >> 16
                            : mode_ == 1 ? density_ - risenDensity()
                            : mode_ == 2 ? risenDensity()
                                         : density_;
    const int64_t phase = mode_ <= 2 ? -(to.GetHeight() / 2) * density : risenDensity() * amplitude_;
    for (int32_t i = 0; i < request.size.height; ++i) {
      const int32_t y = request.at.y + i;
      const auto angle = static_cast<int32_t>((y * density + phase) >> 9 & 511);
      const auto shift = clampTo32(sinFixed(angle) * amplitude >> 16);
      const int32_t from = std::clamp(-shift, 0, width), at = std::clamp(shift, 0, width);
      const int32_t shown = width - std::max(from, at);
      if (shown > 0) {
        ImageCrossFade(to, request.src1, request.src2, static_cast<uint8_t>(opacity), AlphaMode::kColorOnly, {at, y},
                       {shown, 1}, {from, y}, {from, y});
      }
      const Rect uncovered = shift > 0 ? Rect{0, y, at, y + 1} : Rect{width - from, y, width, y + 1};
      if (shift != 0) to.FillArgb(edge, &uncovered);
    }
    return 0;
  }

 private:
  int64_t risenDensity() const { return density_ * elapsed() / duration(); }

  int32_t mode_ = 0;
  int64_t amplitude_ = 0, density_ = 0;
  uint32_t startColor_ = 0, endColor_ = 0;
};

// Shakes the picture that is shown. Words: those of Shake, and whether what the picture uncovers becomes black; else it
// is seen there as at rest.
class QuakeTransition : public ScreenTransition {
 public:
  explicit QuakeTransition(SubtractiveRandom& random) : random_(random) {}
  uint8_t GetKind() const override { return kTransitionOnePicture; }
  std::string_view GetName() const override { return "quake"; }
  int Init(StageCanvas* screen, const Args& args) override {
    if (!screen) return 1;
    shake_ = Shake(args);
    fillsUncovered_ = args.flag(5);
    return screen->GetBits() == 32 ? 0 : 2;
  }
  uint32_t Update(uint32_t now) override {
    over_ = !shake_.update(now, random_);
    return 0;
  }
  int32_t IsFinished() const override { return over_ ? -1 : 0; }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const Rect area = areaAt(request.destAt, request), part = areaAt(request.src1At, request);
    const Rect moved = part.moved(-shake_.offset().x, -shake_.offset().y), whole = request.src1->GetFullRect();
    if (!whole.contains(moved)) {
      if (fillsUncovered_ || !whole.contains(part)) request.dest->FillArgb(0, &area);
      if (!fillsUncovered_) copyPart(*request.dest, request.destAt, *request.src1, part);
    }
    copyPart(*request.dest, request.destAt, *request.src1, moved);
    return 0;
  }

 private:
  SubtractiveRandom& random_;
  Shake shake_;
  bool fillsUncovered_ = false, over_ = false;
};

}  // namespace

void addMovingTransitions(TcpPluginHost& host, const EffectServices& services) {
  addTransition<ScrollTransition>(host);
  addTransition<WaveTransition>(host);
  host.Register([&random = services.random] { return std::make_unique<QuakeTransition>(random); }, "quake",
                kTransitionOnePicture);
}

}  // namespace vn
