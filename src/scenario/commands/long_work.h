// Lets frames pass during a command that may take long, and says when to leave it:
//
//   LongWork work(game);
//   while (more && work.GoesOn()) ...
#pragma once

#include "framework/frame_runner.h"
#include "platform/threads.h"
#include "scenario/engine/game.h"

namespace vn {

class LongWork {
 public:
  explicit LongWork(Game& game) : game_(game) {}

  // False once everything must unwind. Short work gets no frame.
  bool GoesOn() {
    constexpr uint32_t kPatience = 50;  // milliseconds
    if (now() - since_ < kPatience) return true;
    const bool runs = game_.frames.RunFrame() != 0;
    since_ = now();
    return runs;
  }

 private:
  Game& game_;
  uint32_t since_ = now();
};

}  // namespace vn
