/*
 * Runs a motion from the state its target is in through a list of points, with the same time for
 * each step. The points must be stored before Start, which lets the subclass read the node's
 * state, puts it in front of them as points_[0] and gives the motion to the task list. Update
 * turns the time since start_ into a segment and a part of it; place() of the subclass applies
 * these, and placeAndFade adds the opacity. Finish puts the target on the last point, also when it
 * is called early.
 */
#include "objects/motion/motion_along_points.h"

#include "base/easing.h"
#include "base/number.h"
#include "base/param_reader.h"
#include "base/text.h"
#include "framework/idle_drawing.h"
#include "objects/compositor/draw_stage.h"

namespace vn {

MotionAlongPoints::MotionAlongPoints(int number, const MotionTiming& timing, bool fades)
    : fades_(fades), timing_(timing), number_(number) {}
// Defaulted here because the header only declares IdleDrawing, and deleting it through the
// unique_ptr needs the complete type.
MotionAlongPoints::~MotionAlongPoints() = default;

int MotionAlongPoints::SetPoints(std::span<const MotionPoint> points) {
  if (running_) return -1;
  if (points.size() < fewestPoints()) return 1;
  // Index 0 is a placeholder for the start, which begin() fills in, so a single given point
  // already makes a segment.
  points_.assign(1, {});
  points_.insert(points_.end(), points.begin(), points.end());
  return 0;
}

double MotionAlongPoints::readSecond(ParamReader& reader) const {
  int32_t value = 0;
  reader.ReadInt(value);
  return value;
}

int MotionAlongPoints::SetPointsFromText(std::string_view text) {
  if (running_) return -1;
  if (!text.data()) return 1;
  size_t groups = 0;
  for (size_t at = findCharacter(text, '('); at != text.npos; at = findCharacter(text, '(', at + 1)) ++groups;
  std::vector<MotionPoint> points(groups);
  ParamReader reader(text);
  for (MotionPoint& point : points) {
    int32_t first = 0, opacity = 0;
    reader.ReadInt(first);
    point.first = first;
    point.second = readSecond(reader);
    reader.ReadInt(opacity);
    // Only the low eight bits are kept: 256 becomes 0.
    point.opacity = static_cast<uint8_t>(opacity);
  }
  return SetPoints(points) ? 2 : 0;
}

int MotionAlongPoints::Start(std::unique_ptr<MotionAlongPoints> motion, TaskList& tasks, DrawNode* node) {
  if (!node) return 1;
  MotionPoint from{0, 0, node->GetOpacity()};
  // Must come before takeFrom, which reads node_.
  motion->node_ = node;
  if (const int code = motion->takeFrom(from)) return code;
  const DrawStage* stage = node->list() ? node->list()->stage() : nullptr;
  motion->inSecondList_ = stage && stage->secondList() == node->list();
  return begin(std::move(motion), tasks, from);
}

int MotionAlongPoints::begin(std::unique_ptr<MotionAlongPoints> motion, TaskList& tasks, const MotionPoint& from) {
  MotionAlongPoints& own = *motion;
  if (own.points_.empty()) return 1;
  own.points_[0] = from;
  // Needs the start in points_[0]. running_ in turn must be set before Finish, which does nothing
  // without it.
  own.prepare();
  own.running_ = true;
  if (own.timing_.segmentTime == 0) {
    own.Finish();
    return -2;
  }
  if (own.timing_.drawWhileIdle && !own.timing_.loop) own.idleDrawing_ = std::make_unique<IdleDrawing>();
  return tasks.Add(std::move(motion));
}

// Those of primitives come first, then a pair for each class: in a stage's main list, and in its second one.
int32_t MotionAlongPoints::GetTag() const {
  // Number 2 on a node in the second list gives 12003 + 4 + 1 = 12008.
  constexpr int32_t kPrimitives = 12000, kNodes = 12003;
  return node_ ? kNodes + 2 * number_ + inSecondList_ : kPrimitives + number_;
}

bool MotionAlongPoints::Update(uint32_t now) {
  if (lost()) return true;
  if (!std::exchange(started_, true)) start_ = now;
  if (timing_.delay != 0) {
    if (now - start_ < timing_.delay) return false;
    // The way is counted from this update, and with the delay cleared show(true) runs only once.
    start_ = now;
    timing_.delay = 0;
    if (timing_.showMeanwhile) show(true);
  }
  const uint64_t total = totalTime();
  uint32_t elapsed = now - start_;
  if (elapsed >= total) {
    if (!timing_.loop) {
      Finish();
      return true;
    }
    start_ = now;
    elapsed = 0;
  }
  uint64_t time = elapsed;
  if (timing_.easing != 0) {
    const auto whole = static_cast<double>(total);
    time = static_cast<uint64_t>(whole * eased(elapsed / whole, timing_.easing));
  }
  // A strong easing rounds to the end before it has come.
  if (time >= total) {
    placeAndFade(points_.size() - 2, 1);
  } else {
    // With segments of 100 ms, time 250 is segment 2 and part 0.5.
    placeAndFade(time / timing_.segmentTime, static_cast<double>(time % timing_.segmentTime) / timing_.segmentTime);
  }
  return false;
}

void MotionAlongPoints::placeAndFade(size_t segment, double part) {
  place(segment, part);
  if (!fades_) return;
  const int32_t from = points_[segment].opacity, to = points_[segment + 1].opacity;
  // From 200 to 100 at part 0.25 this is 200 - 25 = 175.
  const auto opacity = static_cast<uint8_t>(from + static_cast<int32_t>((to - from) * part));
  if (object_) object_->SetOpacity(opacity);
  if (node_) node_->SetOpacity(opacity);
}

void MotionAlongPoints::show(bool visible) {
  if (object_) object_->SetVisible(visible);
  if (node_) node_->SetVisible(visible);
}

void MotionAlongPoints::Finish() {
  // Only the first call after begin() acts, and a dead target is not touched.
  if (!std::exchange(running_, false) || lost()) return;
  placeAndFade(points_.size() - 2, 1);
  if (timing_.showMeanwhile) show(false);
}

// The way goes on where it was left.
int32_t MotionAlongPoints::Resume(uint32_t now) {
  const bool was = paused();
  const int32_t result = TimedTask::Resume(now);
  // Only the call that ends the pause shifts start_, so the shift is not applied twice.
  if (was && !paused()) start_ += static_cast<uint32_t>(result);
  return result;
}

}  // namespace vn
