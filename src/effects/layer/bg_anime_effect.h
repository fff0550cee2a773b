// "bg_anime": plays the pictures of an ImageSetData as the background of a page, group after group, with loops between
// marks. The files of the present and of the next group are read ahead by a thread. The set belongs to whoever began
// the effect.
#pragma once

#include <string>
#include <vector>

#include "effects/effect_services.h"
#include "effects/layer/effect_background.h"
#include "effects/layer/layer_effect.h"
#include "objects/widgets/image_set_data.h"
#include "resources/preloader.h"

namespace vn {

class BgAnimeEffect : public LayerEffect {
 public:
  // While `skipsFrames` is set, frames are left out to keep the time.
  BgAnimeEffect(const EffectServices& services, std::shared_ptr<const bool> skipsFrames);

  int32_t GetTag() const override { return 15000; }
  std::string_view GetName() const override { return "bg_anime"; }
  uint8_t GetKind() const override { return kBackgroundEffect; }
  // The set, the folder of its files, a group to select (negative: none) and the frame where it begins, whether it goes
  // on for ever, whether it plays at once. 0; 1 no page, no set or no folder; 2 no memory; 3 it cannot play.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override { stop(); }
  bool Uses(const Watched* object) const override { return object && source_.get() == object; }

  // kFinish: at once to the end, or into the next loop. Tells the group and frame to select for that.
  enum Operation { kSelect = 0, kPlay = 1, kPause = 2, kResume = 3, kStop = 4, kLeaveLoop = 5, kFinish = 7 };
  // Group and frame follow when one is selected. 0; 2 no such operation; 3 not now; 4 there is nothing to show.
  int32_t Control(const Args& args) override;
  enum Question { kState = 0, kLoops = 1, kGroup = 2, kFrame = 3, kNextMark = 4, kNextGroupWithMark = 5 };
  enum State : uint8_t { kStopped = 0, kPlaying = 1, kPaused = 2, kReady = 255 };
  int32_t Query(const Args& args) override;  // -1: none
  // Shows what that one shows, and goes on from there. 0; 1 another kind of effect, or another set.
  int32_t TakeOver(const LayerEffect& other) override;

 private:
  enum Found { kFrameFound, kAtEnd, kBadSet };
  // The files of one group, in slots of the pre-loader.
  struct Bank {
    int32_t group = -1;
    std::vector<int32_t> slots;  // by the frame's place in the group; below 0: it has no picture
  };
  const std::vector<ImageSetData::Frame>& frames() const { return set_.frames(); }
  int32_t nextGroup(int32_t group) const;
  void load(int32_t group, int bank);
  void use(int32_t group);
  void select(int32_t group, int32_t frame);
  Found findFrame();
  int32_t markIn(int32_t first, int32_t end) const;
  bool isLooping() const { return mark_ >= 0 && !leavesLoop_; }
  int32_t end() const;  // where it comes to by itself
  bool isSeen() const { return background_.image() == &picture_; }
  ByteView fileOf(int32_t frame) const;  // of the present group; empty: none
  bool read(int32_t frame);              // its picture
  bool covers(int32_t frame) const;
  void show();
  int playFrom(int32_t frame);
  int play();
  void stop();

  const EffectServices& services_;
  std::shared_ptr<const bool> skipsFrames_;
  EffectBackground background_;
  DibSurface picture_;
  ImageSetData set_;
  Weak<ImageSetData> source_;
  FilePreloader files_;
  int32_t bankSize_ = 0;
  Bank banks_[2];
  int bank_ = 0;
  int32_t group_ = 0, frame_ = 0;
  int32_t mark_ = -1;  // the last one that was passed: where jumps go
  State state_ = kStopped;
  bool loops_ = false, leavesLoop_ = false, restartsTime_ = false;
  uint32_t start_ = 0;  // of the present frame
  // The one that was taken over from, which has read the same pictures while it lives.
  Weak<const BgAnimeEffect> twin_;
  bool filesPending_ = false;  // nobody has waited yet for those of the present group
};

}  // namespace vn
