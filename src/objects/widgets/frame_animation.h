// Plays a group of an image set on a stage, in a sprite of its own. Its task list owns it; it ends by itself when the
// set or the stage has gone.
#pragma once

#include "framework/task_list.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "objects/widgets/image_set.h"

namespace vn {

class FrameAnimation : public TimedTask {
 public:
  static constexpr int32_t kTag = 13000;

  struct Options {
    int32_t cycles = 0;  // below 0: without end; 0: once, and the last frame stays
    uint32_t priority = 0;
    Point offset;
    bool catchUp = true;       // leaves frames out when it is late, else it shows all
    bool endsWithLast = true;  // a last frame that would stay goes after all
    uint32_t delay = 0;        // milliseconds before it is seen
  };
  // Null when it cannot begin: no set or stage, or there is nothing in the group.
  static FrameAnimation* Begin(TaskList& tasks, DrawStage* stage, ImageSet* set, uint32_t group,
                               const Options& options);
  // After this round the next group follows, for so many cycles; without one the animation ends.
  void GoOnWithNextGroup(int32_t cycles);
  int32_t frame() const { return frame_; }  // among all frames of the set

  int32_t GetTag() const override { return kTag; }
  bool Update(uint32_t now) override;
  void Finish() override;
  int32_t Resume(uint32_t now) override;
  bool Uses(const Watched* object) const override { return set_.get() == object; }

 private:
  FrameAnimation(DrawStage* stage, ImageSet* set, uint32_t group, const Options& options);
  const AnimationFrame& at(int32_t frame) const { return set_->frames()[frame]; }
  bool step();  // false: it is over
  void show();

  Weak<DrawStage> stage_;
  Weak<ImageSet> set_;
  Options options_;
  uint32_t group_;
  int32_t first_, frame_;
  std::optional<int32_t> nextCycles_;  // of the next group
  bool started_ = false, holds_ = false;
  uint32_t reference_ = 0;  // when the frame began
  Sprite sprite_;
};

}  // namespace vn
