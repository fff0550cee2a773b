// The two transitions that blend pictures without moving them. Both ask for a canvas of 32 bits.
#pragma once

#include "base/weak.h"
#include "effects/transitions/timed_transition.h"

namespace vn {

class DibImage;

// "cross": duration in milliseconds.
class CrossTransition : public TimedTransition {
 public:
  uint8_t GetKind() const override { return kTransitionInStrips; }
  std::string_view GetName() const override { return "cross"; }
  int Init(StageCanvas* screen, const Args& args) override;
  uint32_t Draw(const TransitionDrawRequest& request) override;
};

// "rule": duration, an image of 8 bits whose dark parts change first, and the width of the soft edge in its levels.
class RuleTransition : public TimedTransition {
 public:
  uint8_t GetKind() const override { return kTransitionInStrips; }
  std::string_view GetName() const override { return "rule"; }
  int Init(StageCanvas* screen, const Args& args) override;
  uint32_t Update(uint32_t now) override;  // ends when the image has gone
  uint32_t Draw(const TransitionDrawRequest& request) override;

 private:
  Weak<DibImage> rule_;
  int32_t vagueness_ = 0;
};

}  // namespace vn
