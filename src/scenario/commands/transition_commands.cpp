// How one picture becomes the next: transitions of canvases by name, single frames of numbered patterns, and numbered
// wipes.
#include "display/screen/display.h"
#include "display/screen/surface_image.h"
#include "effects/patterns/transition_patterns.h"
#include "effects/transitions/wipe_effect.h"
#include "objects/compositor/stage_canvas.h"
#include "platform/log.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

int32_t CmdStartCanvasTransition(Game& game, const Args& args) {
  auto* shown = args.object<StageCanvas>(0);
  if (!shown) return -1;
  std::unique_ptr<ScreenTransition> transition = game.transitions.CreateObject(shown, args.text(1), args.from(4));
  if (!transition) return -2;
  const int code = shown->BeginTransition(std::move(transition), args.byte(2), args.flag(3), true);
  if (code != 0)
    logWarning(shown->GetNextCanvas() ? "the paired canvas has no such picture, or another size"
                                      : "PairCanvas has not told which canvas comes next");
  return code;
}

int32_t CmdFinishCanvasTransition(Game&, const Args& args) {
  auto* shown = args.object<StageCanvas>(0);
  if (!shown) return 0;
  shown->EndTransition();
  return 1;
}

int32_t CmdIsCanvasTransitionRunning(Game&, const Args& args) {
  const auto* shown = args.object<StageCanvas>(0);
  return shown && shown->IsTransitionRunning();
}

// Pattern, target, source, progress, x, y, how it is drawn. Pictures of the display go straight onto the screen.
int32_t CmdDrawPatternFrame(Game& game, const Args& args) {
  auto* source = args.object<EngineBitmap>(2);
  const int32_t pattern = args.number(0), progress = args.number(3), x = args.number(4), y = args.number(5);
  if (auto* image = dynamic_cast<SurfaceImage*>(source)) {
    PixelSurface* screen = game.display.GetBackSurface();
    return DrawTransitionFrame(pattern, screen, screen ? screen->bounds() : Rect(), image, progress, x, y);
  }
  DibSurface *to = ResolveSurface(args.object<EngineBitmap>(1)), *from = ResolveSurface(source);
  return to && from ? DrawTransitionFrame(pattern, to, from, progress, x, y, args.number(6)) : -1;
}

// Numbered wipes. Handles of those that have ended are none.

WipeEffect* wipe(const Args& args) { return args.object<WipeEffect>(0); }

int32_t CmdStartWipe(Game& game, const Args& args) {
  DibSurface *target = ResolveSurface(args.object<EngineBitmap>(2)),
             *picture = ResolveSurface(args.object<EngineBitmap>(3));
  if (args.word(3) != 0 && !picture) return 0;
  WipeEffect::Words words{kLeftOut, 0, 0, kLeftOut};
  if (!args.leftOut(4)) {
    words = {args.word(4), args.word(5), args.word(6) & 0xFFFF, kLeftOut};
    for (int i = 3; i < 8 && !args.leftOut(7); ++i) words[i] = args.word(i + 4) & 0xFFFF;
  }
  auto started = WipeEffect::CreateByNumber(args.word(0), args.word(1), target, picture, words);
  if (!started) return 0;
  const auto handle = static_cast<int32_t>(args.handles().handleOf(started.get(), Family::kWipe));
  const uint32_t interval = started->interval();
  return game.frameTasks.Add(std::move(started), interval, interval) == 0 ? handle : 0;
}

int32_t CmdFinishWipe(Game&, const Args& args) {
  if (WipeEffect* running = wipe(args)) {
    running->DrawFinalState();
    running->Cancel();
  }
  return 0;
}

int32_t CmdStopWipe(Game&, const Args& args) {
  if (WipeEffect* running = wipe(args)) running->Cancel();
  return 0;
}

int32_t CmdIsWipeRunning(Game&, const Args& args) {
  const WipeEffect* running = wipe(args);
  return running && !running->finished();
}

}  // namespace

CommandFamily transitionCommands() {
  return {
      COMMAND(CmdStartCanvasTransition),
      COMMAND(CmdFinishCanvasTransition),
      COMMAND(CmdIsCanvasTransitionRunning),
      COMMAND(CmdDrawPatternFrame),
      COMMAND(CmdStartWipe),
      COMMAND(CmdFinishWipe),
      COMMAND(CmdStopWipe),
      COMMAND(CmdIsWipeRunning),
  };
}

}  // namespace vn
