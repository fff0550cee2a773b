// Animations that scripts own: sets of frames with their pictures, frames of pictures in files of their own, and strips
// of cells. What is deleted or loaded anew ends the tasks that show it.
#include "framework/task_list.h"
#include "objects/widgets/cell_animation.h"
#include "objects/widgets/frame_animation.h"
#include "objects/widgets/lip_sync_animation.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/display_tasks.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

constexpr int32_t kNone = -2;  // there is no such object

int32_t handleOf(const Args& args, const Watched* object, Family family) {
  return static_cast<int32_t>(args.handles().handleOf(object, family));
}

// The variable at argument 0 holds the handle, and 0 afterwards. 0; 1: no handle; 2: no such object.
template <class T>
int32_t remove(Game& game, ScriptObjects<T>& objects, const Args& args) {
  const Out variable = args.variable(0);
  if (variable) game.frameTasks.CancelUsing(args.handles().find<T>(static_cast<Handle>(variable.get())));
  return objects.Remove(variable);
}

template <class T>
int32_t clear(Game& game, ScriptObjects<T>& objects) {
  for (const auto& object : objects) game.frameTasks.CancelUsing(object.get());
  objects.Clear();
  return 0;
}

// --- Sets with their pictures.

// File, whether the pictures get 8 bits.
int32_t CmdCreateImageSet(Game& game, const Args& args) {
  auto made = std::make_unique<ImageSet>();
  if (made->Load(game.files, game.images, args.text(0), args.flag(1)) != 0) return 0;
  return static_cast<int32_t>(game.imageSets.Create(std::move(made)));
}
int32_t CmdDeleteImageSet(Game& game, const Args& args) { return remove(game, game.imageSets, args); }
int32_t CmdClearImageSets(Game& game, const Args&) { return clear(game, game.imageSets); }

int32_t CmdReloadImageSet(Game& game, const Args& args) {
  auto* set = args.object<ImageSet>(0);
  if (!set) return kNone;
  game.frameTasks.CancelUsing(set);
  return set->Load(game.files, game.images, args.text(1), args.flag(2));
}

// Canvas, set, group, cycles (below 0: without end, 0: once) [priority, x, y, whether it leaves frames out when it is
// late, whether it goes after its last frame, milliseconds before it is seen]
int32_t CmdStartImageSetAnimation(Game& game, const Args& args) {
  FrameAnimation::Options options{.cycles = args.number(3)};
  if (!args.isNone(4)) {
    options.priority = args.word(4);
    options.offset = {args.number(5), args.number(6)};
    options.catchUp = args.flag(7);
    options.endsWithLast = args.flag(8);
    options.delay = args.word(9);
  }
  return handleOf(args,
                  FrameAnimation::Begin(game.frameTasks, ResolveStage(args.object<EngineBitmap>(0)),
                                        args.object<ImageSet>(1), args.word(2), options),
                  Family::kTask);
}

int32_t CmdGetImageSetAnimationFrame(Game&, const Args& args) {
  const auto* task = args.object<FrameAnimation>(0);
  return task && !task->finished() ? task->frame() : 0;
}

// After the present round the next group follows, and the animation ends when there is none: task, 0, its cycles.
int32_t CmdStopImageSetAnimationAt(Game&, const Args& args) {
  constexpr int32_t kNoTask = -1, kEnded = -2, kAnotherTask = -3, kBadMode = -4;
  if (args.word(0) == 0) return kNoTask;
  const auto* task = args.object<TimedTask>(0);
  if (!task || task->finished()) return kEnded;
  auto* animation = args.object<FrameAnimation>(0);
  if (!animation) return kAnotherTask;
  if (args.word(1) != 0) return kBadMode;
  animation->GoOnWithNextGroup(args.number(2));
  return 0;
}

// --- Sets without pictures, which layer effects play.

int32_t CmdCreateImageSetData(Game& game, const Args& args) {
  auto made = std::make_unique<ImageSetData>();
  if (made->Load(game.files, args.text(0)) != 0) return 0;
  return static_cast<int32_t>(game.imageSetData.Create(std::move(made)));
}
int32_t CmdDeleteImageSetData(Game& game, const Args& args) { return remove(game, game.imageSetData, args); }
int32_t CmdClearImageSetData(Game& game, const Args&) { return clear(game, game.imageSetData); }

int32_t CmdReloadImageSetData(Game& game, const Args& args) {
  auto* set = args.object<ImageSetData>(0);
  if (!set) return kNone;
  game.frameTasks.CancelUsing(set);
  return set->Load(game.files, args.text(1));
}

// 0: width; 1: height; 2: groups; 3: the most pictures in one of them.
int32_t CmdGetImageSetDataInfo(Game&, const Args& args) {
  const auto* set = args.object<ImageSetData>(0);
  if (!set || args.word(1) > 3) return 0;
  const int32_t values[] = {set->width(), set->height(), set->groupCount(), set->picturesInGroup()};
  return values[args.word(1)];
}

// --- Strips of cells.

// What both commands take from `first` on: picture, cells, milliseconds for each, then the sprite or the surface into
// which they are drawn, and x and y there (65535: where the picture says). The mode and what follows depend.
ImageStrip::Settings stripSettings(const Args& args) {
  return {.cells = args.number(1),
          .interval = args.word(2),
          .sprite = args.object<Sprite>(3),
          .target = ResolveSurface(args.object<EngineBitmap>(4)),
          .x = args.number(5),
          .y = args.number(6)};
}

constexpr int32_t kNoTarget = 1;
int32_t load(Game& game, ImageStrip& strip, const Args& args, ImageStrip::Settings& settings) {
  bool eightBit = false;
  int32_t colorKey = -1;
  if (!args.isNone(9)) {
    settings.blend = args.flag(9);
    eightBit = args.flag(10);
    colorKey = args.number(11);
  }
  return strip.LoadFromFile(game.images, args.text(0), eightBit, colorKey, settings);
}

// Mode (0 over and over, 1 back and forth, 2 at random), which cell stays at the end (below 0: that one, 1: the last,
// 2: none) [blended by its alpha, with 8 bits, colour key]
int32_t CmdCreateListedRecord(Game& game, const Args& args) {
  ImageStrip::Settings settings = stripSettings(args);
  if (!settings.target && !settings.sprite) return kNoTarget;
  settings.loopMode = args.byte(7);
  settings.endMode = args.number(8);
  auto made = std::make_unique<ImageStrip>();
  if (load(game, *made, args, settings) != 0) return 0;
  return static_cast<int32_t>(game.imageStrips.Create(std::move(made)));
}

// The strip, then the same, but all from the mode on may be left out.
int32_t CmdResetListedRecord(Game& game, const Args& args) {
  auto* strip = args.object<ImageStrip>(0);
  if (!strip) return kNone;
  const Args rest = args.from(1);
  ImageStrip::Settings settings = stripSettings(rest);
  if (!settings.target && !settings.sprite) return kNoTarget;
  game.frameTasks.CancelUsing(strip);
  if (rest.isNone(7)) return strip->LoadFromFile(game.images, rest.text(0), false, -1, settings);
  settings.loopMode = rest.byte(7);
  settings.endMode = rest.number(8);
  return load(game, *strip, rest, settings);
}

int32_t CmdDeleteListedRecord(Game& game, const Args& args) { return remove(game, game.imageStrips, args); }
int32_t CmdClearListedRecords(Game& game, const Args&) { return clear(game, game.imageStrips); }

// Sprites that show the surface, and must know what changes in it.
int32_t CmdAttachToListedRecord(Game&, const Args& args) {
  if (auto* strip = args.object<ImageStrip>(0)) strip->AddObject(args.object<DrawNode>(1));
  return 0;
}
int32_t CmdDetachFromListedRecord(Game&, const Args& args) {
  if (auto* strip = args.object<ImageStrip>(0)) strip->RemoveObject(args.object<DrawNode>(1));
  return 0;
}

int32_t CmdGetObjectImage(Game&, const Args& args) {
  const auto* strip = args.object<ImageStrip>(0);
  return handleOf(args, strip ? strip->cellImage() : nullptr, Family::kImage);
}

// Strip, cycles (0: without end), pause after each, up to how much is added to it at random, whether one comes first.
int32_t CmdStartTextReveal(Game& game, const Args& args) {
  const CellAnimation::Cycles cycles{
      .count = args.byte(1), .pause = args.word(2), .randomPause = args.word(3), .firstPause = args.flag(4)};
  return handleOf(args,
                  CellAnimation::Begin(game.frameTasks, args.object<ImageStrip>(0), nullptr, cycles, &game.random),
                  Family::kTask);
}

// Strip, sound.
int32_t CmdStartSoundLevelAnimation(Game& game, const Args& args) {
  return handleOf(
      args, LipSyncAnimation::Begin(game.frameTasks, args.object<ImageStrip>(0), args.object<StaticSoundBuffer>(1)),
      Family::kTask);
}

}  // namespace

CommandFamily animationCommands() {
  return {
      COMMAND(CmdCreateImageSet),          COMMAND(CmdDeleteImageSet),           COMMAND(CmdClearImageSets),
      COMMAND(CmdReloadImageSet),          COMMAND(CmdStartImageSetAnimation),   COMMAND(CmdGetImageSetAnimationFrame),
      COMMAND(CmdStopImageSetAnimationAt), COMMAND(CmdCreateImageSetData),       COMMAND(CmdDeleteImageSetData),
      COMMAND(CmdClearImageSetData),       COMMAND(CmdReloadImageSetData),       COMMAND(CmdGetImageSetDataInfo),
      COMMAND(CmdCreateListedRecord),      COMMAND(CmdAttachToListedRecord),     COMMAND(CmdDetachFromListedRecord),
      COMMAND(CmdDeleteListedRecord),      COMMAND(CmdClearListedRecords),       COMMAND(CmdResetListedRecord),
      COMMAND(CmdStartTextReveal),         COMMAND(CmdStartSoundLevelAnimation), COMMAND(CmdGetObjectImage),
  };
}

}  // namespace vn
