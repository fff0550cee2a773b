// Steps through the cells of an image strip: in a loop, back and forth or at random, with a pause after each cycle. Its
// task list owns it; it ends by itself when the strip or its target has gone.
#pragma once

#include <memory>

#include "base/random.h"
#include "framework/task_list.h"
#include "objects/widgets/image_strip.h"

namespace vn {

class CellAnimation : public TimedTask {
 public:
  static constexpr int32_t kTag = 13001;

  struct Cycles {
    uint8_t count = 0;  // 0: without end
    uint32_t pause = 0;
    uint32_t randomPause = 0;  // up to so much is added
    bool firstPause = false;   // also before the first cycle
  };
  // Null when it cannot begin: no strip or nothing to draw into. With a destination, cells are drawn into its image
  // and not into the strip's target. Without a generator it has its own.
  static CellAnimation* Begin(TaskList& tasks, ImageStrip* strip, Sprite* destination, const Cycles& cycles,
                              SubtractiveRandom* random = nullptr);

  int32_t GetTag() const override { return kTag; }
  bool Update(uint32_t now) override;
  void Finish() override { DrawEnd(); }
  int32_t Resume(uint32_t now) override;
  bool Uses(const Watched* object) const override { return strip_.get() == object; }

  ImageStrip* strip() const { return strip_.get(); }
  void DrawEnd();  // what stays: takes the strip away while the task is paused

 private:
  CellAnimation(ImageStrip* strip, Sprite* destination, const Cycles& cycles, SubtractiveRandom* random);
  bool canDraw() const;
  uint64_t cycleTime() const;  // 0: at random
  uint32_t pause();
  void show(int32_t cell);
  void showRandom();

  Weak<ImageStrip> strip_;
  Weak<Sprite> destination_;
  Cycles cycles_;
  std::unique_ptr<SubtractiveRandom> ownRandom_;
  SubtractiveRandom* random_;
  bool started_ = false;
  uint32_t start_ = 0;  // of the cycle, or of the pause before it
  uint32_t delay_ = 0;
  int32_t cell_ = -1;
};

}  // namespace vn
