// What scripts borrow of the program's own screens: questions, notices, the pointer that moves by itself, fonts, and
// how much was read.
#include <cstdlib>
#include <string>

#include "objects/motion/path_motion_ex.h"
#include "objects/widgets/drawn_object.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"
#include "scenario/engine/player_input.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {
namespace {

// Turns the arguments of a script into calls on the game's own services and answers with one
// 32-bit number. Zooming and fonts have commands of their own, while the other services share
// CmdSystemService, which reads its first argument as a place in a table and hands on the rest.
// Tasks and fonts go out to scripts as handles, and removeTask looks such a handle up again to
// cancel its task. What an answer of 0 means differs from service to service.
int32_t taskHandle(const Args& args, const TimedTask* task) {
  return static_cast<int32_t>(args.handles().handleOf(task, Family::kTask));
}

// Object, mode, duration, scale and easing as texts: to another size and back.
int32_t CmdStartObjectZoom(Game& game, const Args& args) {
  DrawNode* node = args.object<DrawNode>(0);
  // For a control it is the first sprite that gets zoomed, so this lookup comes second and
  // replaces whatever the first one found.
  if (UiObject* control = args.object<UiObject>(0)) node = control->GetSprite(0);
  const uint8_t mode = args.byte(1);
  if (!node || mode > 1) return 0;
  // The copy into a string gives strtod the closing zero byte that a view does not promise. A text
  // that is no number reads as 0.
  const auto number = [&](int i) { return std::strtod(std::string(args.text(i)).c_str(), nullptr); };
  const double scale = number(3);
  PathMotionEx::Options options;
  if (mode == 0 && scale < 1) options.vertical = PathMotionEx::kLastEdge;
  options.fades = false;
  // The duration covers the way there and back, so each half gets half of it, rounded down: 501
  // becomes 250.
  auto motion =
      std::make_unique<PathMotionEx>(MotionTiming{.segmentTime = args.word(2) / 2, .easing = number(4)}, options);
  // Sizes are cut to whole numbers before they become doubles again: 75 at a scale of 0.5 gives
  // 37.
  const auto scaled = [&](int32_t size) { return static_cast<double>(static_cast<int32_t>(size * scale)); };
  motion->SetPoints(std::array{MotionPoint{scaled(node->Width()), scaled(node->Height()), 255}});
  // Start takes the motion over, so a weak reference is kept beforehand to name the task
  // afterwards.
  const Weak<TimedTask> task = motion.get();
  return MotionAlongPoints::Start(std::move(motion), game.frameTasks, node) == 0 ? taskHandle(args, task.get()) : 0;
}

// The first argument must be 0 and the second 0 or 1, or the answer is 0. The handle names the
// message box's own font, not a copy.
int32_t CmdGetSystemFont(Game& game, const Args& args) {
  if (args.word(0) != 0 || args.word(1) > 1) return 0;
  const TextFont& font = args.word(1) == 0 ? game.messageBox.systemFont : game.messageBox.boxFont;
  return static_cast<int32_t>(args.handles().handleOf(&font, Family::kFont));
}

// --- The services, each with its own arguments.

int32_t playMusic(Game& game, const Args& args) {
  PlayBgmByNumber(game, args.number(0), args.word(1), args.flag(2));
  return 0;
}
int32_t musicNumber(Game& game, const Args&) { return game.musicNumber; }
int32_t isTaskListed(Game& game, const Args& args) { return game.frameTasks.Contains(args.object<TimedTask>(0)); }

// Takes the variable that holds the handle, not the handle itself. The variable is set to 0 before
// the cancelling, and also when its value named no task.
int32_t removeTask(Game&, const Args& args) {
  const Out variable = args.variable(0);
  if (!variable) return 0;
  auto* task = dynamic_cast<TimedTask*>(args.handles().object(static_cast<Handle>(variable.get())));
  variable.set(0);
  return task && task->Cancel();
}

// Place, duration, whether it moves a parked pointer too, mode.
int32_t movePointer(Game& game, const Args& args) {
  TimedTask* task = nullptr;
  StartPointerMove(game, {args.number(0), args.number(1)}, args.word(2), args.flag(3),
                   static_cast<CursorMover::Mode>(args.byte(4)), &task);
  return taskHandle(args, task);
}
// The answer is the message box's code, unlike that of movePointer, so the task's handle goes to a
// variable if the script gave one.
int32_t movePointerTo(Game& game, const Args& args) {
  Weak<TimedTask> task;
  const int code = game.messageBox.MovePointerTo(args.object<UiObject>(0), args.flag(1), &task);
  if (const Out out = args.out(2)) out.set(taskHandle(args, task.get()));
  return code;
}

int32_t showNotice(Game& game, const Args& args) { return game.messageBox.ShowNotice(args.text(0), args.word(1)); }

// Flags (2 bits for the kind, 64 without a sound, 128 with a zoom), text [place, default button, canvas].
int32_t showQuestion(Game& game, const Args& args) {
  constexpr uint8_t kKinds = 3, kSilent = 64, kZooms = 128;
  constexpr int32_t kCentred = -1, kUnderPointer = -2;
  const uint8_t flags = args.byte(0);
  const auto place = [&](int i) {
    // A coordinate that is left out counts as -1, and both give an empty place.
    const int32_t at = args.numberOr(i, kCentred);
    return at == kCentred ? std::optional<int32_t>() : std::optional<int32_t>(at);
  };
  // Flags of 195 are 128 + 64 + 3: with a zoom, without a sound, and of kind 2, since a kind of 3
  // is lowered to 2.
  MessageBoxWindow::Question question{.kind = static_cast<MessageBoxWindow::Kind>(std::min(flags & kKinds, 2)),
                                      .text = args.text(1),
                                      .silent = (flags & kSilent) != 0,
                                      .zooms = (flags & kZooms) != 0,
                                      .underPointer = args.number(2) == kUnderPointer};
  // A -2 in the place of x settles both coordinates, so y is not read then.
  if (!question.underPointer) {
    question.x = place(2);
    question.y = place(3);
  }
  // A negative or missing button keeps the default that the question already has.
  if (const int32_t button = args.numberOr(4, -1); button >= 0) question.defaultButton = button;
  question.stage = ResolveStage(args.object<EngineBitmap>(5));
  return game.messageBox.ShowModal(question);
}

int32_t showPointer(Game& game, const Args&) {
  if (game.scene) game.scene->run.EndPointerHide();
  return 0;
}

// Questions 0 to 2 look up the flags of the scene named by the text; question 3 ignores the text
// and asks the running scene. Without a running scene the answer is 0.
int32_t readStatistics(Game& game, const Args& args) {
  if (!game.scene) return 0;
  const SceneFlags& flags = game.scene->files.flags;
  const std::string_view scene = args.text(1);
  switch (args.word(0)) {
    case 0:
      return static_cast<int32_t>(flags.GetFlagCount(scene));
    case 1:
      return static_cast<int32_t>(flags.CountSetFlags(scene));
    case 2:
      return flags.FlagsAllSet(scene);
    case 3:
      return game.scene->run.IsHurried(SceneRun::kSkipMode);
    default:
      return 0;
  }
}

int32_t variableIndex(Game& game, const Args& args) { return game.scripts.variables.FindVariable(args.word(0)); }

int32_t CmdSystemService(Game& game, const Args& args) {
  // Scripts choose a service by its place here, so moving an entry changes what their numbers
  // call; a new one belongs at the end.
  static constexpr int32_t (*kServices[])(Game&, const Args&) = {
      playMusic,     musicNumber,  isTaskListed, removeTask,     movePointer,  showNotice,
      movePointerTo, showQuestion, showPointer,  readStatistics, variableIndex};
  const Word service = args.word(0);
  // Dropping the service number lets each service count its arguments from 0: the text of
  // showNotice is argument 1 of the command. Numbers from 11 on answer 1.
  return service < std::size(kServices) ? kServices[service](game, args.from(1)) : 1;
}

}  // namespace

CommandFamily systemServiceCommands() {
  return {COMMAND(CmdStartObjectZoom), COMMAND(CmdGetSystemFont), COMMAND(CmdSystemService)};
}

}  // namespace vn
