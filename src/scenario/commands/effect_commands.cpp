// The tasks that run once a frame, which scripts pause, resume and end by handle or by kind, and effects by name on the
// canvases of scripts. The arguments behind an effect's name are its own.
#include "objects/compositor/stage_canvas.h"
#include "platform/log.h"
#include "platform/threads.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/display_tasks.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// Tasks

int32_t CmdIsTaskRunning(Game& game, const Args& args) { return IsDisplayTaskListed(game, args.word(0)); }
// Hands over the script's variable itself, where CmdIsTaskRunning passes just the value.
int32_t CmdRemoveTask(Game& game, const Args& args) { return RemoveDisplayTask(game, args.variable(0)); }
// The commands by tag answer 0 whether or not a task carried the tag, unlike those for a single
// task, which pass on a result.
int32_t CmdRemoveTasksByTag(Game& game, const Args& args) {
  game.frameTasks.CancelTag(args.number(0));
  return 0;
}
int32_t CmdPauseTask(Game& game, const Args& args) { return game.frameTasks.Pause(args.object<TimedTask>(0)); }
int32_t CmdPauseTasks(Game& game, const Args& args) {
  game.frameTasks.PauseTag(args.number(0));
  return 0;
}
int32_t CmdResumeTask(Game& game, const Args& args) { return game.frameTasks.Resume(args.object<TimedTask>(0)); }
int32_t CmdResumeTasks(Game& game, const Args& args) {
  game.frameTasks.ResumeTag(args.number(0));
  return 0;
}

// Effects

int32_t CmdStartLayerEffect(Game& game, const Args& args) {
  auto* canvas = args.object<StageCanvas>(0);
  // Without a canvas the name is not even looked up.
  std::unique_ptr<LayerEffect> effect = canvas ? game.effects.CreateObjectByName(args.text(1)) : nullptr;
  if (!effect) {
    // Logged only when there is a canvas, so the message points to the effect's name and not to a
    // bad handle.
    if (canvas) logMissing("effect " + std::string(args.text(1)));
    return 0;
  }
  // Has to be taken before the move, which leaves `effect` empty. It is weak because the effect's
  // lifetime is out of this function's hands once startEffect has it.
  const Weak<LayerEffect> started = effect.get();
  // The effect sees its own arguments counted from 0, as from(2) skips the canvas and the name. A
  // code other than 0 means that it did not start, and the script gets no handle.
  if (startEffect(std::move(effect), game.frameTasks, canvas, args.from(2)) != 0) return 0;
  return static_cast<int32_t>(args.handles().handleOf(started.get(), Family::kTask));
}

int32_t CmdControlLayerEffect(Game&, const Args& args) {
  auto* effect = args.object<LayerEffect>(0);
  // Here -1 stands for a handle that leads to no effect; otherwise the answer is whatever the
  // effect returns.
  return effect ? effect->Control(args.from(1)) : -1;
}
int32_t CmdQueryLayerEffect(Game&, const Args& args) {
  auto* effect = args.object<LayerEffect>(0);
  return effect ? effect->Query(args.from(1)) : -1;
}
// Goes by the effect's name alone, so no effect has to be running.
int32_t CmdCallEffectPluginAssist(Game& game, const Args& args) {
  const AssistFunc assist = game.effects.GetCallbackAssistFunc(args.text(0));
  return assist ? assist(args.from(1)) : -1;
}

}  // namespace

// The functions above have internal linkage, so this list is the only way to reach them from
// outside.
CommandFamily effectCommands() {
  return {
      COMMAND(CmdIsTaskRunning),
      COMMAND(CmdRemoveTask),
      COMMAND(CmdRemoveTasksByTag),
      COMMAND(CmdPauseTask),
      COMMAND(CmdPauseTasks),
      COMMAND(CmdResumeTask),
      COMMAND(CmdResumeTasks),
      COMMAND(CmdStartLayerEffect),
      COMMAND(CmdControlLayerEffect),
      COMMAND(CmdQueryLayerEffect),
      COMMAND(CmdCallEffectPluginAssist),
  };
}

}  // namespace vn
