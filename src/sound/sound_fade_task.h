// A fade of the music or of a channel: a step in every tick, and an end that is reached exactly once, however the fade
// ends. The SoundChannelManager makes them and cancels what is left of them when it goes.
#pragma once

#include <functional>
#include <utility>

#include "framework/task_list.h"

namespace vn {

class SoundFadeTask : public TimedTask {
 public:
  enum Tag : int32_t { kBgmFade = 10000, kBgmCrossfade = 10001, kBgmLevelFade = 10003, kChannelFade = 10004 };
  // What scripts see of the music and of a channel while a fade runs.
  enum State : uint8_t { kNone, kVolume, kIn, kOut, kCross };
  using Step = std::function<bool(uint32_t now)>;  // true when the fade is over

  SoundFadeTask(Tag tag, State state, Step step, std::function<void()> end)
      : tag_(tag), state_(state), step_(std::move(step)), end_(std::move(end)) {}

  int32_t GetTag() const override { return tag_; }
  State state() const { return state_; }
  bool running() const { return !over_; }
  bool Update(uint32_t now) override {
    if (!over_ && step_(now)) Finish();
    return over_;
  }
  void Finish() override {
    if (!std::exchange(over_, true)) end_();
  }
  void abandon() { over_ = true; }  // without its end

 private:
  const Tag tag_;
  const State state_;
  const Step step_;
  const std::function<void()> end_;
  bool over_ = false;
};

}  // namespace vn
