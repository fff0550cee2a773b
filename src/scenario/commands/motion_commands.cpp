// Motions of display primitives and sprites along points, which run by themselves. Every command answers the handle of
// the motion, or 0 when it did not start: also when it had no time and has put its target at the end at once.
#include "base/number.h"
#include "objects/motion/path_motion.h"
#include "objects/motion/path_motion3.h"
#include "objects/motion/path_motion_ex.h"
#include "platform/log.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// The arguments of all motions: the target, the time of a segment, the points, the delay, whether the target is shown
// meanwhile, and a group that may be left out: options of the kind of motion, then easing, loop and drawing while idle.
class MotionArgs {
 public:
  MotionArgs(const Args& args, bool counted, int options) : args_(args), counted_(counted), options_(options) {}

  bool hasOptions() const { return !args_.isNone(group()); }
  uint8_t option(int i) const { return args_.byte(group() + i); }
  bool flag(int i) const { return args_.flag(group() + i); }
  MotionTiming timing() const {
    const int behind = counted_ ? 4 : 3, last = group() + options_;
    MotionTiming timing{
        .segmentTime = args_.word(1), .delay = args_.word(behind), .showMeanwhile = args_.flag(behind + 1)};
    if (hasOptions()) {
      timing.easing = realOr(args_.text(last), 0);
      timing.loop = args_.flag(last + 1);
      timing.drawWhileIdle = args_.flag(last + 2);
    }
    return timing;
  }

  std::string_view pointsText() const { return counted_ ? "an empty array" : args_.text(2); }
  // False when there are none, or they do not lie in the script's memory.
  bool givePoints(MotionAlongPoints& motion) const {
    if (!counted_) return motion.SetPointsFromText(args_.text(2)) == 0;
    constexpr uint32_t kSize = 3 * sizeof(int32_t);
    const Address address = args_.word(2);
    const int32_t count = args_.number(3);
    if (count < 1 || address == 0) return false;
    if (static_cast<uint32_t>(count) > ScriptMemory::kEnd / kSize || !args_.memory().at(address, count * kSize)) {
      return false;
    }
    std::vector<MotionPoint> points(count);
    for (int32_t i = 0; i < count; ++i) {
      const auto number = [&](int n) { return args_.memory().load<int32_t>(address + i * kSize + 4 * n); };
      points[i] = {static_cast<double>(number(0)), static_cast<double>(number(1)), static_cast<uint8_t>(number(2))};
    }
    return motion.SetPoints(points) == 0;
  }

 private:
  int group() const { return counted_ ? 6 : 5; }
  const Args& args_;
  bool counted_;
  int options_;
};

template <class Motion, class Begin>
int32_t start(const Args& args, const MotionArgs& given, const typename Motion::Options& options, Begin begin) {
  auto motion = std::make_unique<Motion>(given.timing(), options);
  if (!given.givePoints(*motion)) {
    logWarning("these are no points, or only one for a curve: " + std::string(given.pointsText()));
    return 0;
  }
  const Weak<TimedTask> task = motion.get();
  if (begin(std::move(motion)) != 0) return 0;
  return static_cast<int32_t>(args.handles().handleOf(task.get(), Family::kTask));
}

PathMotion::Options pathOptions(const MotionArgs& given) {
  return given.hasOptions() ? PathMotion::Options{.move = given.option(0), .curved = given.flag(1)}
                            : PathMotion::Options{};
}

int32_t movePrimitive(Game& game, const Args& args, bool counted) {
  const MotionArgs given(args, counted, 2);
  return start<PathMotion>(args, given, pathOptions(given), [&](auto motion) {
    return PathMotion::StartOnObject(std::move(motion), game.frameTasks, args.object<RegistryMember>(0));
  });
}

template <class Motion>
int32_t moveNode(Game& game, const Args& args, const MotionArgs& given, const typename Motion::Options& options) {
  return start<Motion>(args, given, options, [&](auto motion) {
    return Motion::Start(std::move(motion), game.frameTasks, args.object<DrawNode>(0));
  });
}

int32_t moveSprite(Game& game, const Args& args, bool counted) {
  const MotionArgs given(args, counted, 2);
  return moveNode<PathMotion>(game, args, given, pathOptions(given));
}

int32_t resizeSprite(Game& game, const Args& args, bool counted) {
  const MotionArgs given(args, counted, 4);
  PathMotionEx::Options options;
  if (given.hasOptions()) options = {given.option(0), given.option(1), given.flag(2), given.flag(3)};
  return moveNode<PathMotionEx>(game, args, given, options);
}

int32_t CmdMoveDisplayObjectAlongText(Game& game, const Args& args) { return movePrimitive(game, args, false); }
int32_t CmdMoveDisplayObjectAlongPoints(Game& game, const Args& args) { return movePrimitive(game, args, true); }
int32_t CmdMoveSpriteAlongText(Game& game, const Args& args) { return moveSprite(game, args, false); }
int32_t CmdMoveSpriteAlongPoints(Game& game, const Args& args) { return moveSprite(game, args, true); }
int32_t CmdMoveSpriteAlongTextEx(Game& game, const Args& args) { return resizeSprite(game, args, false); }
int32_t CmdMoveSpriteAlongPointsEx(Game& game, const Args& args) { return resizeSprite(game, args, true); }
int32_t CmdMoveSpriteAlongText3(Game& game, const Args& args) {
  const MotionArgs given(args, false, 2);
  PathMotion3::Options options;
  if (given.hasOptions()) options = {given.flag(0), given.flag(1)};
  return moveNode<PathMotion3>(game, args, given, options);
}

}  // namespace

CommandFamily motionCommands() {
  return {
      COMMAND(CmdMoveDisplayObjectAlongText), COMMAND(CmdMoveDisplayObjectAlongPoints),
      COMMAND(CmdMoveSpriteAlongText),        COMMAND(CmdMoveSpriteAlongPoints),
      COMMAND(CmdMoveSpriteAlongTextEx),      COMMAND(CmdMoveSpriteAlongPointsEx),
      COMMAND(CmdMoveSpriteAlongText3),
  };
}

}  // namespace vn
