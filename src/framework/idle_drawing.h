// What moves smoothly (a transition that a scene waits for, a motion, an effect) lets the game draw in its idle time
// too, not only once a frame, by holding one of these.
#pragma once

namespace vn {

class FrameTiming;

class IdleDrawing {
 public:
  explicit IdleDrawing(bool wanted = true);
  ~IdleDrawing();
  IdleDrawing(const IdleDrawing&) = delete;

  // The timing that counts the requests: the application's, which outlives them. Null: they change nothing.
  static void SetTiming(FrameTiming* timing);

 private:
  FrameTiming* timing_;
};

}  // namespace vn
