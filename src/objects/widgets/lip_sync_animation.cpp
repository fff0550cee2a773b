#include "objects/widgets/lip_sync_animation.h"

namespace vn {

LipSyncAnimation* LipSyncAnimation::Begin(TaskList& tasks, ImageStrip* strip, StaticSoundBuffer* sound) {
  if (!strip || !strip->Ready() || !sound || !sound->KeepsLevels() || !sound->IsPlaying()) return nullptr;
  strip->SaveBackground();
  std::unique_ptr<LipSyncAnimation> task(new LipSyncAnimation(strip, sound));
  LipSyncAnimation* added = task.get();
  return tasks.Add(std::move(task), 0, strip->cellInterval()) == 0 ? added : nullptr;
}

bool LipSyncAnimation::Update(uint32_t) {
  uint32_t position = 0;
  if (!strip_ || !strip_->Ready()) return true;
  if (!sound_ || !sound_->IsHeard(&position)) {
    Finish();
    return true;
  }
  const auto cell = static_cast<int32_t>(sound_->GetLevel(position, strip_->cellCount()));
  if (cell != cell_) strip_->DrawCell(cell);
  cell_ = cell;
  return false;
}

void LipSyncAnimation::Finish() {
  if (strip_ && strip_->Ready()) strip_->DrawEnd();
}

}  // namespace vn
