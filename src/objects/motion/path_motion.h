// Moves a sprite or a display primitive along points and fades it on the way: messages that slide in, choices that
// disappear. The first point is where the target stands when the motion begins. A task list owns it; it ends when its
// target dies.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "base/spline.h"
#include "framework/priority_registry.h"
#include "framework/task_list.h"
#include "objects/compositor/draw_node.h"

namespace vn {

class IdleDrawing;

struct MotionPoint {
  int32_t x = 0, y = 0;
  uint8_t opacity = 0;
};

class PathMotion : public TimedTask {
 public:
  enum Move : uint8_t {
    kStay = 0,  // the points only fade the target
    kMove = 1,
    kScroll = 2  // they move the part of its image that a sprite shows
  };
  struct Options {
    uint32_t segmentTime = 0;    // milliseconds from one point to the next
    uint32_t delay = 0;          // before it begins
    bool showMeanwhile = false;  // shown after the delay, hidden at the end
    double easing = 0;           // of the whole way, as eased() has it
    uint8_t move = kMove;
    bool curved = false;  // a spline through the points, at least two
    bool loop = false;
    bool drawWhileIdle = false;  // not in a loop
  };

  explicit PathMotion(const Options& options);
  ~PathMotion() override;

  // 0; -1 it runs already; 1 no points, or too few for a curve.
  int SetPoints(std::span<const MotionPoint> points);
  // Groups of x, y and opacity in parentheses; a missing number is 0. 0; -1 it runs already; 1 no text; 2 too few
  // groups.
  int SetPointsFromText(std::string_view text);

  // The list takes the motion. 0; -2 without time it has come to its end at once; 1 no target or no points; 2 the
  // target cannot take it. It lives on only after 0.
  static int Start(std::unique_ptr<PathMotion> motion, TaskList& tasks, DrawNode* node);
  static int StartOnObject(std::unique_ptr<PathMotion> motion, TaskList& tasks, RegistryMember* object);

  int32_t GetTag() const override { return !node_ ? 12000 : inSecondList_ ? 12004 : 12003; }
  bool Update(uint32_t now) override;
  void Finish() override;
  int32_t Resume(uint32_t now) override;

 private:
  static int start(std::unique_ptr<PathMotion> motion, TaskList& tasks, const MotionPoint& from);
  void place(size_t segment, double part);
  void show(bool visible);
  bool lost() const { return node_.lost() || object_.lost(); }
  uint64_t totalTime() const { return uint64_t{points_.size() - 1} * options_.segmentTime; }

  Options options_;
  Weak<DrawNode> node_;  // one of the two
  Weak<RegistryMember> object_;
  bool inSecondList_ = false, fades_ = true;
  std::vector<MotionPoint> points_;
  Spline curveX_, curveY_;
  std::unique_ptr<IdleDrawing> idleDrawing_;
  bool started_ = false, running_ = false;
  uint32_t start_ = 0;
};

}  // namespace vn
