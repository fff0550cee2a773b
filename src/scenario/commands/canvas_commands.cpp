// The canvases of scripts and their pairs. Canvases are images too, and share the commands of image_commands.cpp.
#include "objects/compositor/canvas_objects.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/drawing_args.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// Null when argument i names no StageCanvas, so callers test it before use.
StageCanvas* canvas(const Args& args, int i = 0) { return args.object<StageCanvas>(i); }

// Width, height, bits and stage mode; the handle, or 0.
template <class Canvas>
int32_t createCanvas(Game& game, const Args& args) {
  // The unique_ptr owns the canvas until AddImage takes it over; if Create answers anything but 0,
  // it is destroyed on return and the script gets refuseImage's answer.
  auto made = std::make_unique<Canvas>();
  const bool isMade = made->Create(args.number(0), args.number(1), args.byte(2), args.byte(3)) == 0;
  return isMade ? static_cast<int32_t>(game.screen.AddImage(std::move(made))) : refuseImage();
}

int32_t handleOf(const Args& args, const EngineBitmap* object) {
  return static_cast<int32_t>(args.handles().handleOf(object, Family::kImage));
}

int32_t CmdPairCanvas(Game&, const Args& args) {
  StageCanvas *first = canvas(args), *second = canvas(args, 1);
  return first && second ? first->SetNextCanvas(second) : -1;
}

int32_t CmdGetPairedCanvasObject(Game&, const Args& args) {
  const StageCanvas* shown = canvas(args);
  // A partner that is no ScenePlainCanvas becomes null in the cast, just like a missing one.
  return shown ? handleOf(args, dynamic_cast<ScenePlainCanvas*>(shown->GetNextCanvas())) : 0;
}

int32_t CmdSwapPairedPages(Game&, const Args& args) {
  StageCanvas* shown = canvas(args);
  if (!shown) return 0;
  constexpr uint32_t kBackgrounds = 1, kSprites = 2;  // others: whole stages
  const uint32_t mode = args.word(1);
  // Mode 1 skips this swap and mode 0 or 3 does only this one. Mode 2 does both: the stages change
  // sides with their backgrounds, then the backgrounds go back, which leaves only the sprites
  // exchanged.
  if (mode != kBackgrounds) shown->SwapStage(shown->GetNextCanvas());
  if (mode == kBackgrounds || mode == kSprites) shown->SwapBackground(shown->GetNextCanvas());
  return 1;
}

int32_t CmdGetCanvasSnapshot(Game&, const Args& args) {
  const StageCanvas* shown = canvas(args);
  return shown ? handleOf(args, shown->GetWorkSurface()) : 0;
}

}  // namespace

CommandFamily canvasCommands() {
  // The first three names are written out because COMMAND would turn the template expression
  // itself into the name.
  return {
      {"CmdCreateCanvasImage", createCanvas<CanvasImage>},
      {"CmdCreateOverlayCanvas", createCanvas<SceneOverlayCanvas>},
      {"CmdCreateCanvas", createCanvas<ScenePlainCanvas>},
      COMMAND(CmdPairCanvas),
      COMMAND(CmdGetPairedCanvasObject),
      COMMAND(CmdSwapPairedPages),
      COMMAND(CmdGetCanvasSnapshot),
  };
}

}  // namespace vn
