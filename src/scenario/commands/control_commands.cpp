// The screen of controls, which scripts run frame by frame, and what they do to a single control whatever its kind.
// Each command about a control names it first; a handle that names none answers as the command says.
#include "objects/compositor/stage_canvas.h"
#include "platform/log.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/given_args.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

UiObject* control(const Args& args, int i = 0) { return args.object<UiObject>(i); }

int32_t handleOf(const Args& args, const Watched* object, Family family = Family::kControl) {
  return static_cast<int32_t>(args.handles().handleOf(object, family));
}

// What `use` does with the object at argument 0; `none` when it is no T.
template <class T = UiObject, class Use>
int32_t with(const Args& args, int32_t none, Use use) {
  T* object = args.object<T>(0);
  return object ? static_cast<int32_t>(use(*object)) : none;
}
constexpr int32_t kDone = 1;

// --- The screen of controls.

// The canvas on which new controls and the hover help stand.
int32_t CmdSetControlCanvas(Game& game, const Args& args) {
  StageCanvas* canvas = ResolveCanvas(args.object<EngineBitmap>(0));
  if (!canvas) return 1;
  if (!canvas->GetStage()) logWarning("This canvas has no stage on which controls could stand");
  game.controls.SetOwner(canvas);
  game.widgets.SetStage(canvas->GetStage());
  return 0;
}

// The hover help: on, after how long it comes, for how long (0: as long as the pointer rests), its font (0: the
// game's).
int32_t CmdSetControlTracking(Game& game, const Args& args) {
  TextFont* font = args.object<TextFont>(3);
  game.controls.helpFont = font ? font : &game.helpFont;
  game.controls.SetTracking(args.flag(0), args.word(1), args.word(2));
  return 0;
}

int32_t CmdSetCursorKind(Game& game, const Args& args) { return game.controls.SetCursorKind(args.number(0)); }

int32_t CmdResetControlInput(Game& game, const Args&) {
  game.controls.ResetInteraction();
  return 0;
}

int32_t CmdProcessControlInput(Game& game, const Args&) { return game.screenInput.ProcessControls(); }

// Whoever gets one has had the click, too.
int32_t CmdGetControlEvent(Game& game, const Args&) {
  const int32_t id = game.controls.TakeActivatedId();
  game.screenInput.Tell(id >= 0);
  return id;
}

int32_t CmdSetControlFocus(Game& game, const Args& args) { return game.controls.SetFocus(control(args)); }

// The controls that have the focus and the pointer.
int32_t CmdGetControlValueA(Game& game, const Args& args) { return handleOf(args, game.controls.focusedChild()); }
int32_t CmdGetControlValueB(Game& game, const Args& args) { return handleOf(args, game.controls.hoveredChild()); }

// With its place among the others; below 0 it is the last.
int32_t CmdAddControl(Game& game, const Args& args) {
  return with(args, -1, [&](UiObject& object) {
    const bool hasParts = object.GetType() == UiKind::kScrollBar || object.GetType() == UiKind::kCheckListBox;
    return hasParts && object.parent() ? -1 : game.controls.AddChild(&object, args.numberOr(1, -1));
  });
}

int32_t CmdRemoveControl(Game& game, const Args& args) {
  return with(args, 0, [&](UiObject& object) {
    const bool hasParts = object.GetType() == UiKind::kScrollBar || object.GetType() == UiKind::kCheckListBox;
    const bool wasThere = object.parent() != nullptr;
    game.controls.RemoveChild(&object);
    return hasParts && wasThere;
  });
}

int32_t CmdRemoveAllControls(Game& game, const Args&) {
  game.controls.RemoveAllChildren();
  return 0;
}

int32_t CmdSaveControls(Game& game, const Args&) { return game.screenInput.messages.SaveControls(); }
int32_t CmdRestoreControls(Game& game, const Args&) { return game.screenInput.messages.RestoreControls(); }

// --- Any control.

int32_t CmdSetControlId(Game&, const Args& args) {
  return with(args, 0, [&](UiObject& object) { return object.SetId(args.number(1)), kDone; });
}

// Which is the hover help, too.
int32_t CmdSetControlName(Game&, const Args& args) {
  return with(args, 0, [&](UiObject& object) { return object.SetName(args.text(1)), kDone; });
}

// Its neighbours to the left, to the right, above and below, to which the keys go.
int32_t CmdSetControlBounds(Game&, const Args& args) {
  return with(args, 0, [&](UiObject& object) {
    return object.SetNeighbours(control(args, 1), control(args, 2), control(args, 3), control(args, 4)), kDone;
  });
}

// The sound channels that are heard when it is activated, entered and left; -1: none.
int32_t CmdSetControlNotifyValues(Game&, const Args& args) {
  const auto sound = [&](int i) { return ControlSound({}, args.number(i)); };
  return with(args, -1, [&](UiObject& object) { return object.SetSounds(sound(1), sound(2), sound(3)) ? 0 : 1; });
}

int32_t CmdSetControlEnabled(Game&, const Args& args) {
  return with(args, 0, [&](UiObject& object) { return object.SetEnabled(args.flag(1)); });
}
int32_t CmdIsControlEnabled(Game&, const Args& args) {
  return with(args, 0, [](UiObject& object) { return object.IsEnabled(); });
}
int32_t CmdSetControlVisible(Game&, const Args& args) {
  return with(args, 0, [&](UiObject& object) { return object.Show(args.flag(1)), kDone; });
}
int32_t CmdIsControlVisible(Game&, const Args& args) {
  return with(args, 0, [](UiObject& object) { return object.IsVisible(); });
}
int32_t CmdSetControlPosition(Game&, const Args& args) {
  return with(args, 0, [&](UiObject& object) { return object.MoveTo(args.number(1), args.number(2)); });
}
int32_t CmdSetControlPriority(Game&, const Args& args) {
  return with(args, 0, [&](UiObject& object) { return object.SetPriority(args.word(1), object.GetTag(), true); });
}

// Its opacity.
int32_t CmdSetControlStyle(Game&, const Args& args) {
  return with(args, 0, [&](UiObject& object) { return object.SetOpacity(args.byte(1)), 0; });
}

// Its width and its height.
int32_t CmdGetControlValueC(Game&, const Args& args) {
  return with(args, 0, [](UiObject& object) { return object.GetWidth(); });
}
int32_t CmdGetControlValueD(Game&, const Args& args) {
  return with(args, 0, [](UiObject& object) { return object.GetHeight(); });
}

// What the next six mean for each kind stands in ui_object.h.
int32_t CmdGetDisplayObjectSprite(Game&, const Args& args) {
  return with(args, 0,
              [&](UiObject& object) { return handleOf(args, object.GetSprite(args.number(1)), Family::kNode); });
}
int32_t CmdGetDisplayObjectSurface(Game&, const Args& args) {
  return with(args, 0,
              [&](UiObject& object) { return handleOf(args, object.GetPicture(args.number(1)), Family::kImage); });
}
int32_t CmdSetDisplayObjectState(Game&, const Args& args) {
  return with(args, UiObject::kNoSuchThing, [&](UiObject& object) { return object.SetContent(args.from(1)); });
}
int32_t CmdGetDisplayObjectState(Game&, const Args& args) {
  return with(args, UiObject::kNoSuchThing, [](UiObject& object) { return object.GetContent(); });
}
int32_t CmdSetDisplayObjectFlag(Game&, const Args& args) {
  return with(args, -1, [&](UiObject& object) { return object.SetRectHitTest(args.flag(1)) ? 0 : -1; });
}
int32_t CmdSetDisplayObjectOption(Game&, const Args& args) {
  return with(args, -1, [&](UiObject& object) { return object.SetLocked(args.flag(1)) ? 0 : -1; });
}

// --- Controls of one kind.

// Which button of a group is selected.
int32_t CmdSetWidgetObjectContent(Game&, const Args& args) {
  return with<ToggleButton>(args, -1, [&](ToggleButton& button) { return button.SelectIndex(args.number(1)); });
}
int32_t CmdGetWidgetObjectValue(Game&, const Args& args) {
  return with<ToggleButton>(args, -1, [](ToggleButton& button) { return button.GetSelectedIndex(); });
}

// Length of the scroll bar, what it scrolls, how much of that is seen, value [margin at the end, shortest thumb]
int32_t CmdSetImageWidgetContent(Game&, const Args& args) {
  const GivenArgs given(args, 5, 2);
  return with<ScrollBar>(args, -1, [&](ScrollBar& bar) {
    return bar.SetRange({.length = args.number(1),
                         .total = args.number(2),
                         .visible = args.number(3),
                         .value = args.number(4),
                         .endMargin = given.number(5, 0),
                         .thumbMinimum = given.number(6, 0)});
  });
}

// Its value, and the largest one.
int32_t CmdGetImageWidgetValues(Game&, const Args& args) {
  const auto* bar = args.object<ScrollBar>(0);
  args.out(1).set(bar ? bar->value() : 0);
  args.out(2).set(bar ? bar->maximum() : 0);
  return bar != nullptr;
}

int32_t CmdSetHotSpotCentre(Game&, const Args& args) {
  return with<HotSpot>(args, 0, [&](HotSpot& spot) { return spot.centre = {args.number(1), args.number(2)}, kDone; });
}

// Adds a line: its text, its face (0: the list's), whether the list scrolls to its end.
int32_t CmdSetListEntry(Game&, const Args& args) {
  return with<CheckListBox>(args, -1,
                            [&](CheckListBox& list) { return list.AddLine(args.text(1), args.text(2), args.flag(3)); });
}

// As it stands, or scrolled to its end.
int32_t CmdRedrawList(Game&, const Args& args) {
  return with<CheckListBox>(
      args, 0, [&](CheckListBox& list) { return args.flag(1) ? list.ScrollToEnd() : list.Redraw(), kDone; });
}

// Line, whether it is checked, whether that is to be seen now.
int32_t CmdSetListText(Game&, const Args& args) {
  return with<CheckListBox>(
      args, -1, [&](CheckListBox& list) { return list.SetCheck(args.number(1), args.flag(2), args.flag(3)); });
}
int32_t CmdListOp(Game&, const Args& args) {
  return with<CheckListBox>(args, 0, [&](CheckListBox& list) { return list.GetCheck(args.number(1)); });
}
int32_t CmdGetListCount(Game&, const Args& args) {
  return with<CheckListBox>(args, 0, [](CheckListBox& list) { return list.lineCount(); });
}

// An area of a map: enabled (below 0: as it is), hover help (0: as it is).
int32_t CmdSetKind10Entry(Game&, const Args& args) {
  constexpr int32_t kNoMap = 1, kNotEnabled = 2, kNoText = 3;
  return with<AreaMap>(args, kNoMap, [&](AreaMap& map) {
    const uint8_t area = args.byte(1);
    if (args.number(2) >= 0 && map.SetAreaEnabled(area, args.flag(2)) != 0) return kNotEnabled;
    return args.hasText(3) && map.SetAreaRequest(area, {}, args.text(3)) != 0 ? kNoText : 0;
  });
}

}  // namespace

CommandFamily controlCommands() {
  return {
      COMMAND(CmdSetControlCanvas),
      COMMAND(CmdSetControlTracking),
      COMMAND(CmdSetCursorKind),
      COMMAND(CmdResetControlInput),
      COMMAND(CmdProcessControlInput),
      COMMAND(CmdGetControlEvent),
      COMMAND(CmdSetControlFocus),
      COMMAND(CmdGetControlValueA),
      COMMAND(CmdGetControlValueB),
      COMMAND(CmdAddControl),
      COMMAND(CmdRemoveControl),
      COMMAND(CmdRemoveAllControls),
      COMMAND(CmdSaveControls),
      COMMAND(CmdRestoreControls),
      COMMAND(CmdSetControlId),
      COMMAND(CmdSetControlName),
      COMMAND(CmdSetControlBounds),
      COMMAND(CmdSetControlNotifyValues),
      COMMAND(CmdSetControlEnabled),
      COMMAND(CmdIsControlEnabled),
      COMMAND(CmdSetControlVisible),
      COMMAND(CmdIsControlVisible),
      COMMAND(CmdSetControlPosition),
      COMMAND(CmdSetControlPriority),
      COMMAND(CmdSetControlStyle),
      COMMAND(CmdGetControlValueC),
      COMMAND(CmdGetControlValueD),
      COMMAND(CmdGetDisplayObjectSprite),
      COMMAND(CmdGetDisplayObjectSurface),
      COMMAND(CmdSetDisplayObjectState),
      COMMAND(CmdGetDisplayObjectState),
      COMMAND(CmdSetDisplayObjectFlag),
      COMMAND(CmdSetDisplayObjectOption),
      COMMAND(CmdSetWidgetObjectContent),
      COMMAND(CmdGetWidgetObjectValue),
      COMMAND(CmdSetImageWidgetContent),
      COMMAND(CmdGetImageWidgetValues),
      COMMAND(CmdSetHotSpotCentre),
      COMMAND(CmdSetListEntry),
      COMMAND(CmdRedrawList),
      COMMAND(CmdSetListText),
      COMMAND(CmdListOp),
      COMMAND(CmdGetListCount),
      COMMAND(CmdSetKind10Entry),
  };
}

}  // namespace vn
