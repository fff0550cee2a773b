// Lets a mouth follow a voice: the louder the sound is where it plays, the later the cell of an image strip. Its task
// list owns it; it ends with the sound.
#pragma once

#include "framework/task_list.h"
#include "objects/widgets/image_strip.h"
#include "sound/static_sound_buffer.h"

namespace vn {

class LipSyncAnimation : public TimedTask {
 public:
  static constexpr int32_t kTag = 13002;

  // Null when it cannot begin: the strip has nothing to draw, or the sound does not play or was loaded without levels.
  static LipSyncAnimation* Begin(TaskList& tasks, ImageStrip* strip, StaticSoundBuffer* sound);

  int32_t GetTag() const override { return kTag; }
  bool Update(uint32_t now) override;
  void Finish() override;
  bool Uses(const Watched* object) const override { return strip_.get() == object; }

 private:
  LipSyncAnimation(ImageStrip* strip, StaticSoundBuffer* sound) : strip_(strip), sound_(sound) {}

  Weak<ImageStrip> strip_;
  Weak<StaticSoundBuffer> sound_;
  int32_t cell_ = -1;
};

}  // namespace vn
