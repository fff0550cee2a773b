#include "objects/widgets/frame_animation.h"

namespace vn {

FrameAnimation* FrameAnimation::Begin(TaskList& tasks, DrawStage* stage, ImageSet* set, uint32_t group,
                                      const Options& options) {
  if (!stage || !set) return nullptr;
  const int32_t start = set->GroupStart(group);
  if (start < 0 || set->frames()[start].image < 0) return nullptr;
  std::unique_ptr<FrameAnimation> task(new FrameAnimation(stage, set, group, options));
  FrameAnimation* added = task.get();
  return tasks.Add(std::move(task)) == 0 ? added : nullptr;
}

FrameAnimation::FrameAnimation(DrawStage* stage, ImageSet* set, uint32_t group, const Options& options)
    : stage_(stage), set_(set), options_(options), group_(group), first_(set->GroupStart(group)), frame_(first_) {
  show();
  sprite_.SetVisible(options.delay == 0);
  stage->mainList.Insert(&sprite_, options.priority, 0);
}

void FrameAnimation::GoOnWithNextGroup(int32_t cycles) {
  nextCycles_ = cycles;
  holds_ = false;
}

void FrameAnimation::Finish() {
  if (sprite_.list()) sprite_.list()->Remove(&sprite_);
}

int32_t FrameAnimation::Resume(uint32_t now) {
  const int32_t result = TimedTask::Resume(now);
  if (!paused()) reference_ += result;
  return result;
}

void FrameAnimation::show() {
  const AnimationFrame& frame = at(frame_);
  const int32_t x = clampTo32(int64_t{options_.offset.x} + frame.x),
                y = clampTo32(int64_t{options_.offset.y} + frame.y);
  DibSurface* picture = set_->picture(frame.image);
  const bool visible = sprite_.IsVisible();
  sprite_.Reset();
  if (picture) sprite_.SetImage(picture, nullptr, x, y);
  sprite_.SetVisible(visible);
}

bool FrameAnimation::step() {
  if (at(++frame_).image >= 0) return true;
  if (nextCycles_) {
    const int32_t next = set_->GroupStart(++group_);
    if (next < 0 || at(next).image < 0) return false;
    first_ = frame_ = next;
    options_.cycles = *std::exchange(nextCycles_, {});
  } else if (options_.cycles == 0) {
    frame_--;
    holds_ = true;
  } else {
    if (options_.cycles > 0 && --options_.cycles == 0) return false;
    frame_ = first_;
  }
  return true;
}

bool FrameAnimation::Update(uint32_t now) {
  if (!set_ || !stage_) return true;
  if (!std::exchange(started_, true)) {
    reference_ = now;
    return false;
  }
  if (holds_) return options_.endsWithLast;
  if (options_.delay != 0) {
    if (now - reference_ < options_.delay) return false;
    reference_ = now;
    options_.delay = 0;
    sprite_.SetVisible(true);
  }
  const int32_t before = frame_;
  size_t steps = 0;  // since time has gone on: frames without any must not go round for ever
  while (!holds_ && steps <= set_->frames().size()) {
    const uint32_t time = at(frame_).time;
    if (now - reference_ < time) break;
    reference_ = options_.catchUp ? reference_ + time : now;
    if (!step()) return true;
    if (!options_.catchUp) break;
    steps = time ? 0 : steps + 1;
  }
  if (frame_ != before) show();
  return false;
}

}  // namespace vn
