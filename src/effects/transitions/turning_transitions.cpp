// Transitions that squeeze, zoom and turn the pictures.
#include <cmath>

#include "base/trig.h"
#include "display/images/library_operations.h"
#include "effects/transitions/built_in_transitions.h"
#include "effects/transitions/timed_transition.h"
#include "effects/transitions/transition_drawing.h"
#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

namespace {

// Pictures laid over each other, each faintly, so that what moves leaves a trail. They are kept here, since sprites are
// drawn over what the screen gets.
class Trail {
 public:
  explicit Trail(int32_t opacity) : opacity_(opacity) {}  // for one step

  // `draw` gets the picture so far and the opacity: all at the first frame and at `end`, and the same for as many steps
  // as have passed since the last frame, however many frames there are.
  template <class Work>
  void show(const TransitionDrawRequest& request, int32_t step, int32_t end, Work draw) {
    const bool first = last_ < 0;
    if (first && picture_.Create(request.size.width, request.size.height, 32, kPlainSurface)) return;
    const double hidden = std::pow(1 - opacity_ / 255.0, step - last_);
    if (first || step == end) {
      draw(picture_, uint8_t{255});
    } else if (step != last_) {
      draw(picture_, static_cast<uint8_t>(std::lround(255 * (1 - hidden))));
    }
    last_ = step;
    copyPart(*request.dest, request.destAt, picture_, picture_.GetFullRect());
  }

 private:
  const int32_t opacity_;
  DibSurface picture_;
  int32_t last_ = -1;
};

// Words: duration, mode, blend method. Modes: 0 the new picture pushes the old one together from the left, 1 from the
// top, 2 from the right, 3 from the bottom; 4 into the centre of the old picture and out of that of the new one; 5 the
// same with a trail; 6 out of the centre of the new one, which fades in.
class ZoomflipTransition : public TimedTransition {
 public:
  ZoomflipTransition() : TimedTransition("zoomflip", kTransitionWhole) {}
  int Init(StageCanvas* screen, const Args& args) override {
    mode_ = args.byte(1);
    blend_ = static_cast<BlendMethod>(args.byte(2));
    return begin(screen, args.word(0));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    if (mode_ < 4) {
      squeeze(request);
    } else if (mode_ == 6) {
      const int32_t step = progress(256);
      showOld(request);
      zoom(*request.dest, request, true, step, static_cast<uint8_t>(std::min(step, 255)));
    } else {
      const int32_t step = progress(512);
      const bool isNew = step > 256;
      const int32_t size = isNew ? step - 256 : std::max(256 - step, 1);
      if (mode_ == 5) {
        trail_.show(request, step, 512,
                    [&](DibSurface& to, uint8_t opacity) { zoom(to, request, isNew, size, opacity); });
      } else {
        zoom(*request.dest, request, isNew, size, 255);
      }
    }
    return 0;
  }

 private:
  void stretch(DibSurface& to, DibSurface* from, const Rect& part, const Rect& onto, uint8_t opacity) const {
    const Size size{static_cast<int32_t>(onto.width()), static_cast<int32_t>(onto.height())};
    if (part.empty() || onto.empty()) return;
    ImageStretchBlt(to, from, blend_, kSampleBilinear, opacity, false, &size, onto.left, onto.top, &part);
  }
  void squeeze(const TransitionDrawRequest& request) const {
    const Rect whole = request.src1->GetFullRect();
    const bool sideways = mode_ % 2 == 0, newFirst = mode_ < 2;
    const int32_t extent = sideways ? whole.right : whole.bottom, way = progress(extent);
    const int32_t border = newFirst ? way : extent - way;
    Rect first = whole, second = whole;
    (sideways ? first.right : first.bottom) = border;
    (sideways ? second.left : second.top) = border;
    stretch(*request.dest, newFirst ? request.src2 : request.src1, whole, first, 255);
    stretch(*request.dest, newFirst ? request.src1 : request.src2, whole, second, 255);
  }
  // The middle of a picture, `size` 256ths of it, over the whole area.
  void zoom(DibSurface& to, const TransitionDrawRequest& request, bool isNew, int32_t size, uint8_t opacity) const {
    const Rect whole = request.src1->GetFullRect();
    const int32_t width = static_cast<int32_t>(int64_t{size} * whole.right >> 8);
    const int32_t height = static_cast<int32_t>(int64_t{size} * whole.bottom >> 8);
    stretch(to, isNew ? request.src2 : request.src1,
            Rect::at((whole.right - width) / 2, (whole.bottom - height) / 2, width, height), whole, opacity);
  }

  uint8_t mode_ = 0;
  BlendMethod blend_ = BlendMethod::kCopy;
  Trail trail_{8};
};

// The new picture grows out of the centre while it turns once. Words: duration, mode, blend method. Modes: 1 the old
// picture shrinks away instead; 2 with a trail.
class RotcenterTransition : public TimedTransition {
 public:
  RotcenterTransition() : TimedTransition("rotcenter", kTransitionWhole) {}
  int Init(StageCanvas* screen, const Args& args) override {
    mode_ = args.byte(1);
    blend_ = static_cast<BlendMethod>(args.byte(2));
    return begin(screen, args.word(0));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const int32_t step = progress(512);
    if (mode_ == 1) {
      showNew(request);
      turn(*request.dest, request.src1, 512 - step, 255);
    } else if (mode_ == 2) {
      trail_.show(request, step, 512, [&](DibSurface& to, uint8_t opacity) {
        if (opacity == 255) copyPart(to, {}, *request.src1, to.GetFullRect());
        turn(to, request.src2, step, opacity);
      });
    } else {
      showOld(request);
      turn(*request.dest, request.src2, step, 255);
    }
    return 0;
  }

 private:
  void turn(DibSurface& to, DibSurface* picture, int32_t step, uint8_t opacity) const {
    const Rect whole = to.GetFullRect();
    const auto width = static_cast<double>(int64_t{whole.right} * step / 512);
    const auto height = static_cast<double>(int64_t{whole.bottom} * step / 512);
    if (width <= 1 || height <= 1) return;
    const double x = whole.right / 2.0, y = whole.bottom / 2.0, c = cosDouble(step), s = sinDouble(step);
    const auto corner = [&](double dx, double dy) {  // outer corners lie half a pixel before the first pixel's centre
      return PointF{c * dx - s * dy + x - 0.5, s * dx + c * dy + y - 0.5};
    };
    const Corners corners{corner(-width / 2, -height / 2), corner(width / 2, -height / 2),
                          corner(-width / 2, height / 2)};
    ImageAffineBlt(to, picture, corners, &whole, blend_, kSampleBilinear, opacity, false, false, 0, nullptr);
  }

  uint8_t mode_ = 0;
  BlendMethod blend_ = BlendMethod::kCopy;
  Trail trail_{16};
};

// The old picture turns like a card until it stands on edge, and the new one on. Words: duration, axis: 0 and 1
// upright, with one or the other edge coming nearer; 2 and 3 level.
class RotaxisTransition : public TimedTransition {
 public:
  RotaxisTransition() : TimedTransition("rotaxis", kTransitionWhole) {}
  int Init(StageCanvas* screen, const Args& args) override {
    axis_ = args.byte(1);
    return begin(screen, args.word(0));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const int32_t step = progress(256);
    if (step == 0) showOld(request);
    if (step == 256) showNew(request);
    if (step == 0 || step == 256) return 0;
    const int32_t angle = step > 128 ? step + 256 : step;  // the new one shows its front, too
    const Rect area = areaAt(request.destAt, request);
    request.dest->FillArgb(0, &area);
    const Quad corners{corner(request, angle, -1, 1), corner(request, angle, 1, 1), corner(request, angle, -1, -1),
                       corner(request, angle, 1, -1)};
    const Rect part = areaAt(step > 128 ? request.src2At : request.src1At, request);
    return request.dest->BltToQuad(step > 128 ? request.src2 : request.src1, corners, &part) ? 1 : 0;
  }

 private:
  // One of the picture's corners, which lie 1 from its middle, seen from a distance of 2.
  Point corner(const TransitionDrawRequest& request, int32_t angle, double x, double y) const {
    const double c = cosDouble(angle), s = sinDouble(angle);
    const bool upright = axis_ < 2;
    const double z = axis_ == 0 ? -x * s : axis_ == 1 ? x * s : axis_ == 2 ? y * s : -y * s;
    (upright ? x : y) *= c;
    return {static_cast<int32_t>((2 * x / (z + 2) + 1) * (request.size.width / 2)),
            static_cast<int32_t>((1 - 2 * y / (z + 2)) * (request.size.height / 2))};
  }

  uint8_t axis_ = 0;
};

}  // namespace

void addTurningTransitions(TcpPluginHost& host) {
  addTransition<ZoomflipTransition>(host);
  addTransition<RotcenterTransition>(host);
  addTransition<RotaxisTransition>(host);
}

}  // namespace vn
