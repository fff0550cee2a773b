// What changes a sprite or a display primitive step by step along points, from the state in which it finds it: the
// timing, the loop, the points and the fading that all such motions share. A task list owns a motion; it ends when its
// target dies.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "framework/priority_registry.h"
#include "framework/task_list.h"
#include "objects/compositor/draw_node.h"

namespace vn {

class IdleDrawing;
class ParamReader;

// Two numbers, whose meaning is each motion's own, and the opacity.
struct MotionPoint {
  double first = 0, second = 0;
  uint8_t opacity = 0;
};

struct MotionTiming {
  uint32_t segmentTime = 0;    // milliseconds from one point to the next
  uint32_t delay = 0;          // before it begins
  bool showMeanwhile = false;  // shown after the delay, hidden at the end
  double easing = 0;           // of the whole way, as eased() has it
  bool loop = false;
  bool drawWhileIdle = false;  // not in a loop
};

class MotionAlongPoints : public TimedTask {
 public:
  ~MotionAlongPoints() override;

  // 0; -1 it runs already; 1 too few points.
  int SetPoints(std::span<const MotionPoint> points);
  // Groups of the two numbers and the opacity in parentheses; a missing number is 0. 0; -1 it runs already; 1 no text;
  // 2 too few groups.
  int SetPointsFromText(std::string_view text);

  // The list takes the motion. 0; -2 without time it has come to its end at once; 1 no target or no points; 2 the
  // target cannot take it. It lives on only after 0.
  static int Start(std::unique_ptr<MotionAlongPoints> motion, TaskList& tasks, DrawNode* node);

  int32_t GetTag() const override;
  bool Update(uint32_t now) override;
  void Finish() override;
  int32_t Resume(uint32_t now) override;

 protected:
  // `number` is the place of the class among the motions, which their tags show.
  MotionAlongPoints(int number, const MotionTiming& timing, bool fades);

  virtual size_t fewestPoints() const { return 1; }
  virtual double readSecond(ParamReader& reader) const;  // of a point's two numbers
  virtual int takeFrom(MotionPoint& from) = 0;           // where the node stands now. 0; 2: it cannot take the motion
  virtual void prepare() {}                              // once the way is known
  virtual void place(size_t segment, double part) = 0;   // 0 to 1 of the way to the next point

  static int begin(std::unique_ptr<MotionAlongPoints> motion, TaskList& tasks, const MotionPoint& from);
  static double between(double from, double to, double part) { return from + (to - from) * part; }

  std::vector<MotionPoint> points_;  // the first one is where it begins
  Weak<DrawNode> node_;              // one of the two
  Weak<RegistryMember> object_;
  bool fades_;

 private:
  void placeAndFade(size_t segment, double part);
  void show(bool visible);
  bool lost() const { return node_.lost() || object_.lost(); }
  uint64_t totalTime() const { return uint64_t{points_.size() - 1} * timing_.segmentTime; }

  MotionTiming timing_;
  int number_;
  std::unique_ptr<IdleDrawing> idleDrawing_;
  bool inSecondList_ = false, started_ = false, running_ = false;
  uint32_t start_ = 0;
};

}  // namespace vn
