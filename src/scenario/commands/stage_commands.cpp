// The stages of scripts' canvases: which sprites stand on them, in which order and over which background.
#include "objects/compositor/stage_canvas.h"
#include "platform/log.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/drawing_args.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// What `use` does with the stage of the canvas at argument 0; `none` without one.
template <class Use>
int32_t withStage(const Args& args, int32_t none, Use use) {
  auto* const canvas = args.object<EngineBitmap>(0);
  // The canvas may be null at this point; the two cases are told apart in the next line.
  DrawStage* stage = ResolveStage(canvas);
  // The log speaks up only for an image that exists but has no stage, which is likely a mistake in
  // the script. An argument that names no canvas gets `none` silently, and so does the image after
  // its warning.
  if (canvas && !stage) logWarning("this image has no stage: CreateOverlayCanvas and CreateCanvas make one");
  return stage ? static_cast<int32_t>(use(*stage)) : none;
}
// Null when argument 1 is no node. The commands below hand it on without a test, so the methods of
// DrawList are the ones to deal with it.
DrawNode* node(const Args& args) { return args.object<DrawNode>(1); }

// The draw lists: the stage's own and the one over it, which not every canvas has.

template <class Work>
int32_t withLists(const Args& args, Work work) {
  return withStage(args, 0, [&](DrawStage& stage) {
    work(stage.mainList);
    // Runs after the main list and is skipped when the canvas has no second one. Whatever `work`
    // did, the answer is 0, the same as without a stage.
    if (DrawList* second = stage.secondList()) work(*second);
    return 0;
  });
}
// The first list in which `work` succeeds.
template <class Work>
int32_t withListOf(const Args& args, Work work) {
  return withStage(args, 0, [&](DrawStage& stage) {
    // The || stops at the first success, so a node handled in the main list is not looked for in
    // the second. `work` must therefore answer something true only when it did its job. The script
    // gets 0 or 1, not the value that `work` answered.
    return work(stage.mainList) || (stage.secondList() && work(*stage.secondList()));
  });
}

using Insert = int (DrawList::*)(DrawNode*, uint32_t priority, int32_t userValue);
// Both insert commands share this and differ only in the method of DrawList that they pass.
// Answers -1 without a stage, 4 without the list that was asked for, and otherwise what the method
// says.
int32_t insert(const Args& args, Insert insert) {
  return withStage(args, -1, [&](DrawStage& stage) {
    // -1 as priority is the short form: the node goes into the main list with priority 0 and user
    // value 0, and arguments 3 and 4 are not read. The word 4294967295 is the same value and so
    // can't be given as a priority.
    if (args.number(2) == -1) return (stage.mainList.*insert)(node(args), 0, 0);
    // A set flag asks for the second list. If the canvas has none, the pointer is null and the
    // node is not put into the main list instead.
    DrawList* const list = args.flag(4) ? stage.secondList() : &stage.mainList;
    return list ? (list->*insert)(node(args), args.word(2), args.numberOr(3, 0)) : 4;
  });
}
int32_t CmdInsertNode(Game&, const Args& args) { return insert(args, &DrawList::Insert); }
int32_t CmdInsertNodeAfterEqual(Game&, const Args& args) { return insert(args, &DrawList::InsertAfterEqual); }

int32_t CmdRemoveNode(Game&, const Args& args) {
  return withListOf(args, [&](DrawList& list) { return list.Remove(node(args)); });
}
int32_t CmdRemoveNodesByPriority(Game&, const Args& args) {
  // Runs on both lists, unlike CmdRemoveNode, which stops at the first list that succeeds.
  return withLists(args, [&](DrawList& list) { list.RemovePriority(args.word(1), byteIsSet(args, 2)); });
}
int32_t CmdRemoveNodesWhere(Game&, const Args& args) {
  return withLists(args, [&](DrawList& list) { list.RemoveWhere(args.number(1), args.number(2), byteIsSet(args, 3)); });
}
int32_t CmdSetNodePriority(Game&, const Args& args) {
  // The new priority applies within the list where the node already stands; this command doesn't
  // move it from one list to the other.
  return withListOf(args, [&](DrawList& list) { return list.SetPriority(node(args), args.word(2), args.flag(3)); });
}
int32_t CmdSetNodePriorityAfterEqual(Game&, const Args& args) {
  return withListOf(args,
                    [&](DrawList& list) { return list.SetPriorityAfterEqual(node(args), args.word(2), args.flag(3)); });
}
int32_t CmdClearDrawLists(Game&, const Args& args) {
  return withLists(args, [](DrawList& list) { list.Clear(); });
}
int32_t CmdSetNodesVisibleWhere(Game&, const Args& args) {
  // Argument 3 decides for both 3 and 4. When it is left out both count as -1, and argument 4 is
  // not read.
  const bool any = args.leftOut(3);
  return withLists(args, [&](DrawList& list) {
    list.SetVisibleWhere(args.flag(1), args.number(2), any ? -1 : args.number(3), any ? -1 : args.number(4),
                         byteIsSet(args, 5));
  });
}

// The background

int32_t CmdSetStageBackgroundImage(Game&, const Args& args) {
  return withStage(args, 0, [&](DrawStage& stage) {
    DibSurface* const image = surfaceAt(args, 1);
    // A zero argument asks for no image, and null goes on to SetBackgroundImage. A number that
    // isn't zero but leads to no surface is refused with 0, so a wrong handle doesn't change the
    // background.
    if (!image && args.word(1) != 0) return false;
    return stage.SetBackgroundImage(image, args.numberOr(2, 0), args.numberOr(3, 0), args.numberOr(4, 1) != 0);
  });
}
int32_t CmdSetStageBackgroundColor(Game&, const Args& args) {
  return withStage(args, 0, [&](DrawStage& stage) {
    // The mode is 1 when left out. The cast keeps the low 8 bits, so 256 counts as 0, while -1
    // becomes 255 and belongs to the modes above 1.
    const auto mode = static_cast<uint8_t>(args.numberOr(2, 1));
    if (mode > 1)
      stage.setBackgroundColor(args.word(1));  // which shows beside the image that stays
    else
      stage.SetBackgroundColorValue(args.word(1), mode == 1);
    return 1;
  });
}
int32_t CmdSetStageBackgroundOffset(Game&, const Args& args) {
  return withStage(args, -1, [&](DrawStage& stage) {
    const Point offset{args.number(1), args.number(2)};
    // An offset that stays the same answers 0 at once, so a script may set it every frame without
    // having the whole stage invalidated.
    if (offset == stage.backgroundOffset()) return 0;
    // Stored before InvalidateAll, whose answer becomes that of the command.
    stage.setBackgroundOffset(offset);
    return stage.InvalidateAll();
  });
}
int32_t CmdPrepareStageBackground(Game&, const Args& args) {
  return withStage(args, -1, [&](DrawStage& stage) {
    // The optional rectangle is a temporary that lasts for this call, so its pointer must not be
    // kept by the stage.
    return stage.PrepareBackground(args.number(1), args.number(2), args.number(3), args.number(4),
                                   OptionalRect(args, 5).get());
  });
}
int32_t CmdSetStageBackgroundAnchor(Game&, const Args& args) {
  return withStage(args, -1, [&](DrawStage& stage) {
    return stage.SetBackgroundAnchor(args.number(1), args.number(2), args.number(3));
  });
}
int32_t CmdSetStageBackgroundZoom(Game&, const Args& args) {
  return withStage(args, -1, [&](DrawStage& stage) {
    return stage.SetBackgroundZoom(args.number(1), args.number(2), args.number(3), args.single(4));
  });
}
int32_t CmdGetStageBackground(Game&, const Args& args) {
  return withStage(args, 0, [&](DrawStage& stage) {
    // The stage knows the image by pointer, while scripts know it by number, so the handle is
    // looked up again in the image family.
    args.out(1).set(static_cast<int32_t>(args.handles().handleOf(stage.backgroundImage(), Family::kImage)));
    args.out(2).set(stage.backgroundOffset().x);
    args.out(3).set(stage.backgroundOffset().y);
    // Takes the colour apart from the highest of its three bytes to the lowest, into arguments 4,
    // 5 and 6. The shift binds before the &, so 0x102030 gives 16, then 32, then 48. Bits above
    // the 24th are dropped.
    for (int i = 0; i < 3; ++i) args.out(4 + i).set(stage.backgroundColor() >> (16 - 8 * i) & 255);
    return 1;
  });
}

// Composing

int32_t CmdInvalidateStage(Game&, const Args& args) {
  return withStage(args, -1, [](DrawStage& stage) { return stage.InvalidateAll(); });
}
int32_t CmdAddStageDirtyRect(Game&, const Args& args) {
  return withStage(args, 0, [&](DrawStage& stage) {
    Rect rect = rectAt(args, 1);
    stage.AddDirtyRect(rect);
    return 1;
  });
}
int32_t CmdSetCanvasStageMode(Game&, const Args& args) {
  StageCanvas* const canvas = ResolveCanvas(args.object<EngineBitmap>(0));
  // Works on the canvas and not through `withStage`, so an image that is no stage canvas gives 0
  // without a warning in the log. The answer is 0 or 1.
  return canvas && canvas->SetStageEnabled(args.flag(1));
}
int32_t CmdComposeStage(Game&, const Args& args) {
  return withStage(args, -1, [](DrawStage& stage) { return stage.Compose(); });
}
int32_t CmdComposeStageInto(Game&, const Args& args) {
  // Here -2 means no stage and -1 that the stage is there but the target is not.
  return withStage(args, -2, [&](DrawStage& stage) {
    DibSurface* const target = surfaceAt(args, 1);
    return target ? stage.ComposeInto(target, args.byte(2), args.number(3), args.flag(4)) : -1;
  });
}
int32_t CmdSetStageClearFlags(Game&, const Args& args) {
  return withStage(args, -1, [&](DrawStage& stage) {
    // These flags are only stored. The command neither invalidates nor composes, so a script that
    // wants to see the effect has to ask for that itself.
    stage.hideMain = args.flag(1);
    stage.hideSecond = args.flag(2);
    return 0;
  });
}
int32_t CmdSetStageNoBackground(Game&, const Args& args) {
  return withStage(args, -1, [&](DrawStage& stage) {
    stage.noBackground = args.flag(1);
    return 0;
  });
}
int32_t CmdSetComposeFlag(Game&, const Args& args) {
  // A static member, so one value holds for all stages. That is why no canvas is given and the
  // flag is argument 0.
  DrawStage::banding = args.flag(0);
  return 0;
}

}  // namespace

// Only commands named here leave the unnamed namespace above, so a new one needs its entry.
CommandFamily stageCommands() {
  return {
      COMMAND(CmdInsertNode),
      COMMAND(CmdInsertNodeAfterEqual),
      COMMAND(CmdRemoveNode),
      COMMAND(CmdRemoveNodesByPriority),
      COMMAND(CmdRemoveNodesWhere),
      COMMAND(CmdSetNodePriority),
      COMMAND(CmdSetNodePriorityAfterEqual),
      COMMAND(CmdClearDrawLists),
      COMMAND(CmdSetNodesVisibleWhere),
      COMMAND(CmdSetStageBackgroundImage),
      COMMAND(CmdSetStageBackgroundColor),
      COMMAND(CmdSetStageBackgroundOffset),
      COMMAND(CmdPrepareStageBackground),
      COMMAND(CmdSetStageBackgroundAnchor),
      COMMAND(CmdSetStageBackgroundZoom),
      COMMAND(CmdGetStageBackground),
      COMMAND(CmdInvalidateStage),
      COMMAND(CmdAddStageDirtyRect),
      COMMAND(CmdSetCanvasStageMode),
      COMMAND(CmdComposeStage),
      COMMAND(CmdComposeStageInto),
      COMMAND(CmdSetStageClearFlags),
      COMMAND(CmdSetStageNoBackground),
      COMMAND(CmdSetComposeFlag),
  };
}

}  // namespace vn
