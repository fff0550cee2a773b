// Transitions that change the colours and move nothing, or blur a little.
#include "base/weak.h"
#include "display/images/library_operations.h"
#include "effects/transitions/built_in_transitions.h"
#include "effects/transitions/timed_transition.h"
#include "effects/transitions/transition_drawing.h"
#include "words/args.h"

namespace vn {

namespace {

constexpr uint32_t kDrawingFailed = 5;

uint32_t crossFade(const TransitionDrawRequest& request, uint8_t opacity) {
  return ImageCrossFade(*request.dest, request.src1, request.src2, opacity, AlphaMode::kColorOnly, request.destAt,
                        request.size, request.src1At, request.src2At)
             ? kDrawingFailed
             : 0;
}

// Words: duration.
class CrossTransition : public TimedTransition {
 public:
  CrossTransition() : TimedTransition("cross", kTransitionInStrips) {}
  int Init(StageCanvas* screen, const Args& args) override { return begin(screen, args.word(0)); }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    return crossFade(request, static_cast<uint8_t>(progress(255)));
  }
};

// Words: duration, an image of 8 bits whose dark parts change first, and the width of the soft edge in its levels.
class RuleTransition : public TimedTransition {
 public:
  RuleTransition() : TimedTransition("rule", kTransitionInStrips) {}
  int Init(StageCanvas* screen, const Args& args) override {
    if (const int code = begin(screen, args.word(0))) return code;
    rule_ = args.object<DibImage>(1);
    vagueness_ = args.number(2);
    return rule_ && rule_->GetBits() == 8 ? 0 : 2;
  }
  uint32_t Update(uint32_t now) override { return rule_ ? TimedTransition::Update(now) : 1; }  // the image may go
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const auto phase = static_cast<uint8_t>(progress(255));
    // What a smaller image does not reach fades over.
    const bool reaches = rule_->GetFullRect().contains(areaAt(request.at, request));
    if (!reaches) crossFade(request, phase);
    const int code = ImageRuleTransition(*request.dest, request.src1, request.src2, rule_.get(), phase, vagueness_,
                                         AlphaMode::kColorOnly, request.destAt, request.size, request.src1At,
                                         request.src2At, request.at);
    return code && reaches ? kDrawingFailed : 0;
  }

 private:
  Weak<DibImage> rule_;
  int32_t vagueness_ = 0;
};

// To a colour, or back from it. Words: duration, colour, whether back.
class ToneTransition : public TimedTransition {
 public:
  ToneTransition() : TimedTransition("tone", kTransitionOnePicture) {}
  int Init(StageCanvas* screen, const Args& args) override {
    color_ = args.word(1);
    back_ = args.flag(2);
    return begin(screen, args.word(0));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const int32_t level = back_ ? 255 - progress(255) : progress(255);
    const Rect area = areaAt(request.destAt, request);
    if (level == 255) return request.dest->FillArgb(color_, &area) ? 0 : kDrawingFailed;
    showOld(request);
    if (level == 0) return 0;
    const auto channel = [&](int shift) { return static_cast<uint8_t>(color_ >> shift); };
    return request.dest->FillColor(channel(16), channel(8), channel(0), static_cast<uint8_t>(level), &area)
               ? kDrawingFailed
               : 0;
  }

 private:
  uint32_t color_ = 0;
  bool back_ = false;
};

// Words: duration and mode: 0 the old picture turns white, 1 the new one comes out of white; 2 and 3 the same with
// black.
class AddsubTransition : public TimedTransition {
 public:
  AddsubTransition() : TimedTransition("addsub", kTransitionInStrips) {}
  int Init(StageCanvas* screen, const Args& args) override {
    mode_ = args.byte(1);
    return begin(screen, args.word(0));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const int32_t level = progress(255);
    const bool ofNew = mode_ & 1;
    if (ofNew || level == 255) showNew(request);
    if (level == 255) return 0;
    if (!ofNew) showOld(request);
    const auto value = static_cast<uint8_t>(ofNew ? 255 - level : level);
    const Rect area = areaAt(request.destAt, request);
    if (mode_ & 2) {
      request.dest->SubColor(value, value, value, &area);
    } else {
      request.dest->AddColor(value, value, value, &area);
    }
    return 0;
  }

 private:
  uint8_t mode_ = 0;
};

// Words: duration, mode, radius. Mode 0: the old picture is blurred and the new one becomes clear; others: a cross-fade
// that is blurred most in the middle.
class HblurTransition : public TimedTransition {
 public:
  HblurTransition() : TimedTransition("hblur", kTransitionWhole) {}
  int Init(StageCanvas* screen, const Args& args) override {
    mode_ = args.byte(1);
    radius_ = std::clamp<int32_t>(args.byte(2), 1, 127);
    return begin(screen, args.word(0));
  }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    if (mode_ == 0) {
      const int32_t end = 2 * radius_ + 1, step = progress(end);
      const bool old = step <= radius_;
      blur(request, old ? request.src1 : request.src2, old ? request.src1At : request.src2At, old ? step : end - step,
           255);
      return 0;
    }
    const int32_t opacity = progress(255);
    const int32_t radius = radius_ * (opacity < 128 ? opacity : 255 - opacity) / 127;
    if (radius == 0) return crossFade(request, static_cast<uint8_t>(opacity));
    showOld(request);
    blur(request, request.src2, request.src2At, radius, static_cast<uint8_t>(opacity));
    return 0;
  }

 private:
  static void blur(const TransitionDrawRequest& request, DibSurface* from, Point at, int32_t radius, uint8_t opacity) {
    const Rect part = areaAt(at, request);
    if (radius == 0) return copyPart(*request.dest, request.destAt, *from, part);
    request.dest->BlurBlt(from, radius, opacity, request.destAt.x, request.destAt.y, &part);
  }

  uint8_t mode_ = 0;
  int32_t radius_ = 1;
};

}  // namespace

void addBlendTransitions(TcpPluginHost& host) {
  addTransition<CrossTransition>(host);
  addTransition<RuleTransition>(host);
  addTransition<ToneTransition>(host);
  addTransition<AddsubTransition>(host);
  addTransition<HblurTransition>(host);
}

}  // namespace vn
