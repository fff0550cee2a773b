/*
 * Scrolls the lines of a staff layout up the page while pictures beside them fade in, glide and
 * fade out. Start reads the layout, and the first Update starts the music and settles the
 * duration. Each Update then works out all positions from the time passed; after the roll come a
 * pause and a fade, and end() decides whether the effect goes or stays.
 */
#include "effects/layer/staff_roll_effect.h"

#include "base/number.h"
#include "objects/compositor/stage_canvas.h"
#include "sound/sound_channel_manager.h"
#include "words/args.h"

namespace vn {

int StaffRollEffect::Start(StageCanvas* page, const Args& args) {
  if (!page) return 1;
  if (layout_.Read(services_, args.text(0), page->GetStage()) != 0) return 2;
  // Update looks at the first line to see whether the page is still there, so there must be one.
  if (layout_.lines.empty()) return refuse(3, "its text has no line that begins with text or gtext");
  // A course belongs to the picture with the same index.
  courses_.assign(layout_.pictures.size(), {});
  state_ = kRunning;
  drawsWhileIdle_ = true;
  return 0;
}

void StaffRollEffect::begin(uint32_t now) {
  if (!layout_.music.empty()) {
    services_.sounds.PlayBgm({.main = layout_.music, .looped = false});
    // Asked after PlayBgm, when the current music is the one of this roll.
    if (layout_.duration == 0) layout_.duration = services_.sounds.currentBgm().buffer.GetLengthMs();
    playsMusic_ = true;
  }
  // The music may be missing, or the player has switched it off.
  constexpr uint32_t kUsualMsPerPixel = 25;
  // 2400 pixels take 60000 ms, which makes 0.04 pixels per ms below.
  if (layout_.duration == 0) layout_.duration = static_cast<uint32_t>(std::max(layout_.length, 0)) * kUsualMsPerPixel;
  if (layout_.duration != 0) pixelsPerMs_ = static_cast<double>(layout_.length) / layout_.duration;
  start_ = last_ = now;
}

// Tells whether the effect is to go. If it stays, later updates change nothing.
bool StaffRollEffect::end() {
  if (playsMusic_) services_.sounds.StopBgm();
  if (layout_.endsItself) return true;
  state_ = kStays;
  return false;
}

bool StaffRollEffect::Update(uint32_t now) {
  if (state_ == kStays) return false;
  if (!layout_.lines[0]->sprite.list()) {  // the page has gone
    end();
    return true;
  }
  if (!std::exchange(begun_, true)) begin(now);
  const uint32_t elapsed = now - start_, duration = layout_.duration;
  // Speed is gained by moving the start back: at speed 3, 20 ms between updates move it by 40, so
  // 60 ms seem to have passed. The present update has its time already; the next one sees the
  // change.
  start_ -= (now - last_) * (speed_ - 1);
  last_ = now;

  const uint32_t time = std::min(elapsed, duration);
  const int32_t scrolled = duration ? truncated(static_cast<double>(time) / duration * layout_.length) : layout_.length;
  for (const auto& line : layout_.lines) {
    // Reckoned from the first place of the line, so rounding does not add up.
    line->sprite.SetPosition(line->sprite.GetX(), clampTo32(int64_t{line->y} - scrolled));
  }
  const uint32_t over = elapsed - time;
  // The place runs on after the lines have stopped, so that pictures still glide.
  showPictures(int64_t{scrolled} + truncated(over * pixelsPerMs_), elapsed);
  if (elapsed < duration || over < layout_.pause) return false;
  if (layout_.fade == 0) return end();

  // The exchange comes first, so this is tried once, whether or not music plays.
  if (!std::exchange(fades_, true) && playsMusic_ && services_.sounds.IsBgmPlaying() && list()) {
    services_.sounds.FadeOutBgm(*list(), layout_.fade);
  }
  const uint32_t faded = std::min(over - layout_.pause, layout_.fade);
  // After 250 of 1000 ms the opacity is 192.
  const auto opacity = static_cast<uint8_t>(255 - uint64_t{faded} * 255 / layout_.fade);
  for (const auto& line : layout_.lines) line->sprite.SetOpacity(opacity);
  return faded == layout_.fade && end();
}

void StaffRollEffect::showPictures(int64_t place, uint32_t time) {
  for (size_t i = 0; i < courses_.size(); ++i) showPicture(*layout_.pictures[i], courses_[i], place, time);
}

// Takes at most one step per update. Its time is that of the roll, so a higher speed shortens the
// fades too.
void StaffRollEffect::showPicture(StaffPicture& own, Course& course, int64_t place, uint32_t time) {
  const auto next = [&](Course::Step step) { course = {step, time}; };
  const uint32_t passed = time - course.start;
  switch (course.step) {
    case Course::kWaits:
      if (place < own.start) return;
      next(Course::kFadesIn);
      own.sprite.SetVisible(true);
      break;
    case Course::kFadesIn:
      // A fade of 0 ends here at once and is never divided by.
      if (passed >= own.fadeIn) next(Course::kShown);
      own.sprite.SetOpacity(passed >= own.fadeIn
                                ? own.opacity
                                : static_cast<uint8_t>(static_cast<double>(passed) / own.fadeIn * own.opacity));
      break;
    case Course::kShown:
      if (place >= own.end) next(Course::kFadesOut);
      break;
    case Course::kFadesOut:
      if (passed >= own.fadeOut) {
        next(Course::kGone);
        own.sprite.SetVisible(false);
      } else {
        own.sprite.SetOpacity(
            static_cast<uint8_t>(static_cast<double>(own.fadeOut - passed) / own.fadeOut * own.opacity));
      }
      break;
    case Course::kGone:
      return;
  }
  // It still glides while it fades out.
  const double way = static_cast<double>(own.end) - own.start + own.fadeOut * pixelsPerMs_;
  // From 600 to 900 with a fade of 800 ms at 0.04 pixels per ms the way is 332, so place 766 is
  // half of it. Without a way the picture stays at its first point.
  const double part = way > 0 ? static_cast<double>(place - own.start) / way : 0;
  const auto between = [&](double from, double to) { return truncated(from + (to - from) * part); };
  own.sprite.SetPosition(between(own.from.x, own.to.x), between(own.from.y, own.to.y));
}

int32_t StaffRollEffect::Control(const Args& args) {
  if (args.flag(0)) return -1;
  // At least 1, since Update subtracts 1 from this unsigned number.
  speed_ = static_cast<uint32_t>(std::max(args.number(1), 1));
  return 0;
}

}  // namespace vn
