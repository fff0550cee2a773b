#include "objects/widgets/cell_animation.h"

#include "platform/threads.h"

namespace vn {

CellAnimation* CellAnimation::Begin(TaskList& tasks, ImageStrip* strip, Sprite* destination, const Cycles& cycles,
                                    SubtractiveRandom* random) {
  if (!strip || !strip->Ready() || (destination && !destination->image())) return nullptr;
  std::unique_ptr<CellAnimation> task(new CellAnimation(strip, destination, cycles, random));
  CellAnimation* added = task.get();
  strip->SaveBackground(destination ? destination->image() : nullptr);
  return tasks.Add(std::move(task)) == 0 ? added : nullptr;
}

CellAnimation::CellAnimation(ImageStrip* strip, Sprite* destination, const Cycles& cycles, SubtractiveRandom* random)
    : strip_(strip), destination_(destination), cycles_(cycles), random_(random) {
  if (!random_) {
    ownRandom_ = std::make_unique<SubtractiveRandom>(now());
    random_ = ownRandom_.get();
  }
  if (cycles.firstPause) delay_ = pause();
}

bool CellAnimation::canDraw() const { return strip_ && strip_->Ready() && !destination_.lost(); }

uint64_t CellAnimation::cycleTime() const {
  const uint64_t cells = strip_->cellCount();
  if (strip_->loopMode() == ImageStrip::kLoop) return cells * strip_->cellInterval();
  return strip_->loopMode() == ImageStrip::kBackAndForth ? (2 * cells - 1) * strip_->cellInterval() : 0;
}

uint32_t CellAnimation::pause() {
  return cycles_.pause + (cycles_.randomPause ? random_->next() % cycles_.randomPause : 0);
}

bool CellAnimation::Update(uint32_t now) {
  if (!canDraw()) return true;
  if (!started_) {
    started_ = true;
    start_ = now;
  }
  if (delay_) {
    if (now - start_ < delay_) return false;
    start_ = now;
    delay_ = 0;
  }
  const uint32_t interval = strip_->cellInterval(), elapsed = now - start_;
  const uint64_t cycle = cycleTime();
  if (cycle == 0) {
    if (elapsed < interval) return false;
    showRandom();
    start_ = now;
    return false;
  }
  uint64_t at = elapsed;
  if (elapsed >= cycle) {
    if (cycles_.count && --cycles_.count == 0) {
      DrawEnd();
      return true;
    }
    delay_ = pause();
    start_ = now;
    at = cycle - 1;
  }
  const int64_t count = strip_->cellCount(), step = at / interval;
  show(static_cast<int32_t>(step < count ? step : 2 * count - step - 2));
  return false;
}

void CellAnimation::show(int32_t cell) {
  if (cell == cell_) return;
  cell_ = cell;
  strip_->DrawCell(cell, destination_.get());
}

void CellAnimation::showRandom() {
  const int32_t cell = random_->next() % strip_->cellCount();
  show(cell == cell_ ? (cell + 1) % strip_->cellCount() : cell);
}

void CellAnimation::DrawEnd() {
  if (canDraw()) strip_->DrawEnd(destination_.get());
}

int32_t CellAnimation::Resume(uint32_t now) {
  cell_ = -1;  // somebody may have drawn over it
  return TimedTask::Resume(now);
}

}  // namespace vn
