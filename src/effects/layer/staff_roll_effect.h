// "staff": a staff roll scrolls up in the time of its music, with pictures beside it; it stays for a while at its end
// and fades away with the music.
#pragma once

#include "effects/layer/layer_effect.h"
#include "effects/layer/staff_layout.h"

namespace vn {

class StaffRollEffect : public LayerEffect {
 public:
  explicit StaffRollEffect(const EffectServices& services) : services_(services) {}

  std::string_view GetName() const override { return "staff"; }
  uint8_t GetKind() const override { return kStaffEffect; }
  // The name of the layout. 0; 1 no page; 2 it cannot be used; 3 it has no text.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  int32_t Control(const Args& args) override;  // 0 and how many times as fast it runs. 0; others -1
  int32_t Query(const Args&) override { return state_; }

 private:
  enum State : uint8_t { kNotStarted = 0, kRunning = 1, kStays = 2 };
  // How far a picture beside the text is.
  struct Course {
    enum Step : uint8_t { kWaits, kFadesIn, kShown, kFadesOut, kGone } step = kWaits;
    uint32_t start = 0;  // of the step
  };
  void begin(uint32_t now);
  void showPictures(int64_t place, uint32_t time);
  void showPicture(StaffPicture& picture, Course& course, int64_t place, uint32_t time);
  bool end();

  const EffectServices& services_;
  StaffLayout layout_;
  std::vector<Course> courses_;  // of the pictures
  State state_ = kNotStarted;
  bool begun_ = false, playsMusic_ = false, fades_ = false;
  uint32_t start_ = 0, last_ = 0, speed_ = 1;
  double pixelsPerMs_ = 0;
};

}  // namespace vn
