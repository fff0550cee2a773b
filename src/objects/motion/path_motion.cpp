#include "objects/motion/path_motion.h"

#include "base/easing.h"
#include "base/param_reader.h"
#include "base/text.h"
#include "framework/idle_drawing.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"

namespace vn {

PathMotion::PathMotion(const Options& options) : options_(options) {}
PathMotion::~PathMotion() = default;

int PathMotion::SetPoints(std::span<const MotionPoint> points) {
  if (running_) return -1;
  if (points.size() < (options_.curved ? 2 : 1)) return 1;
  points_.assign(1, {});  // where it begins
  points_.insert(points_.end(), points.begin(), points.end());
  return 0;
}

int PathMotion::SetPointsFromText(std::string_view text) {
  if (running_) return -1;
  if (!text.data()) return 1;
  size_t groups = 0;
  for (size_t at = findCharacter(text, '('); at != text.npos; at = findCharacter(text, '(', at + 1)) ++groups;
  std::vector<MotionPoint> points(groups);
  ParamReader reader(text);
  for (MotionPoint& point : points) {
    int32_t opacity = 0;
    reader.ReadInt(point.x);
    reader.ReadInt(point.y);
    reader.ReadInt(opacity);
    point.opacity = static_cast<uint8_t>(opacity);
  }
  return SetPoints(points) ? 2 : 0;
}

int PathMotion::Start(std::unique_ptr<PathMotion> motion, TaskList& tasks, DrawNode* node) {
  if (!node) return 1;
  MotionPoint from{node->GetX(), node->GetY(), node->GetOpacity()};
  if (motion->options_.move == kScroll) {
    const auto* sprite = dynamic_cast<const Sprite*>(node);
    if (!sprite) return 2;
    from.x = sprite->sourceOffset().x;
    from.y = sprite->sourceOffset().y;
  }
  motion->node_ = node;
  const DrawStage* stage = node->list() ? node->list()->stage() : nullptr;
  motion->inSecondList_ = stage && stage->secondList() == node->list();
  return start(std::move(motion), tasks, from);
}

int PathMotion::StartOnObject(std::unique_ptr<PathMotion> motion, TaskList& tasks, RegistryMember* object) {
  constexpr uint8_t kLastKind = 8;  // others place themselves
  if (!object) return 1;
  if (object->GetKind() > kLastKind) return 2;
  const int32_t opacity = object->GetOpacity();
  motion->object_ = object;
  motion->fades_ = opacity >= 0;
  return start(std::move(motion), tasks, {object->GetX(), object->GetY(), static_cast<uint8_t>(opacity)});
}

int PathMotion::start(std::unique_ptr<PathMotion> motion, TaskList& tasks, const MotionPoint& from) {
  PathMotion& own = *motion;
  if (own.points_.empty()) return 1;
  own.points_[0] = from;
  if (own.options_.curved && own.options_.move != kStay) {
    std::vector<double> x, y;
    for (const MotionPoint& point : own.points_) {
      x.push_back(point.x);
      y.push_back(point.y);
    }
    own.curveX_ = Spline(std::move(x));
    own.curveY_ = Spline(std::move(y));
  }
  own.running_ = true;
  if (own.options_.segmentTime == 0) {
    own.Finish();
    return -2;
  }
  if (own.options_.drawWhileIdle && !own.options_.loop) own.idleDrawing_ = std::make_unique<IdleDrawing>();
  return tasks.Add(std::move(motion));
}

bool PathMotion::Update(uint32_t now) {
  if (lost()) return true;
  if (!std::exchange(started_, true)) start_ = now;
  if (options_.delay != 0) {
    if (now - start_ < options_.delay) return false;
    start_ = now;
    options_.delay = 0;
    if (options_.showMeanwhile) show(true);
  }
  const uint64_t total = totalTime();
  uint32_t elapsed = now - start_;
  if (elapsed >= total) {
    if (!options_.loop) {
      Finish();
      return true;
    }
    start_ = now;
    elapsed = 0;
  }
  uint64_t time = elapsed;
  if (options_.easing != 0) {
    const auto whole = static_cast<double>(total);
    time = static_cast<uint64_t>(whole * eased(elapsed / whole, options_.easing));
  }
  // A strong easing rounds to the end before it has come.
  if (time >= total) {
    place(points_.size() - 2, 1);
  } else {
    place(time / options_.segmentTime, static_cast<double>(time % options_.segmentTime) / options_.segmentTime);
  }
  return false;
}

void PathMotion::place(size_t segment, double part) {
  const MotionPoint &from = points_[segment], &to = points_[segment + 1];
  const auto between = [&](double a, double b) { return a + (b - a) * part; };
  const auto pixel = [](double value) { return clampTo32(static_cast<int64_t>(value)); };
  const bool curved = options_.curved;
  if (options_.move != kStay) {
    const int32_t x = pixel(curved ? curveX_.at(segment, part) : between(from.x, to.x));
    const int32_t y = pixel(curved ? curveY_.at(segment, part) : between(from.y, to.y));
    if (object_) {
      object_->SetPosition(x, y);
    } else if (options_.move == kScroll) {
      static_cast<Sprite&>(*node_).SetSourceOffset(x, y);
    } else {
      node_->SetPosition(x, y);
    }
  }
  if (!fades_) return;
  const auto opacity = static_cast<uint8_t>(from.opacity + static_cast<int32_t>((to.opacity - from.opacity) * part));
  if (object_) {
    object_->SetOpacity(opacity);
  } else {
    node_->SetOpacity(opacity);
  }
}

void PathMotion::show(bool visible) {
  if (object_) object_->SetVisible(visible);
  if (node_) node_->SetVisible(visible);
}

void PathMotion::Finish() {
  if (!std::exchange(running_, false) || lost()) return;
  place(points_.size() - 2, 1);
  if (options_.showMeanwhile) show(false);
}

// The way goes on where it was left.
int32_t PathMotion::Resume(uint32_t now) {
  const bool was = paused();
  const int32_t result = TimedTask::Resume(now);
  if (was && !paused()) start_ += static_cast<uint32_t>(result);
  return result;
}

}  // namespace vn
