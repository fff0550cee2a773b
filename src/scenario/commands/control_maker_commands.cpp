// Making controls: buttons, scroll bars, lists, hot spots and maps. Every command answers the new control's handle, and
// 0 when it cannot be made. Trailing arguments may be left out from one on that is 65535 or -1.
#include "objects/text/font_system.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/made_control.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

constexpr int32_t kNoPicture = -1;  // in place of a handle
DibSurface* surface(const Args& args) { return ResolveSurface(args.object<EngineBitmap>(2)); }
SurfaceSprite::Frames frames(const Args& args, int i) {
  return {.disabled = args.flag(i), .pressed = args.flag(i + 1)};
}

// x, y, width, height [a frame for the disabled button, text, font, priority]
int32_t CmdCreateTextSprite(Game& game, const Args& args) {
  const Rect bounds = Rect::at(args.number(0), args.number(1), args.number(2), args.number(3));
  if (args.isNone(4)) return handleOfMade(args, game.widgets.CreateTextSprite(bounds, false, {}, nullptr, 0));
  auto* font = args.object<TextFont>(6);
  if (args.hasText(5)) font = game.fonts.orDefault(font);
  return handleOfMade(args, game.widgets.CreateTextSprite(bounds, args.flag(4), args.text(5), font, args.word(7)));
}

// x, y, picture [frames for the disabled and the pressed button, blend method, colour key x and y, priority]
int32_t CmdCreateSurfaceSprite(Game& game, const Args& args) {
  PictureLook look{.x = args.number(0), .y = args.number(1)};
  if (args.isNone(3))
    return handleOfMade(args, game.widgets.CreateSurfaceSprite(args.text(2), {.pressed = true}, look, 0));
  look.blendMethod = args.byte(5);
  look.keyX = args.number(6);
  look.keyY = args.number(7);
  return handleOfMade(args, game.widgets.CreateSurfaceSprite(args.text(2), frames(args, 3), look, args.word(8)));
}

// x, y, surface [frames for the disabled and the pressed button, blend method, priority]
int32_t CmdCreateImageRefSprite(Game& game, const Args& args) {
  DibSurface* image = surface(args);
  if (!image) return kNoPicture;
  PictureLook look{.x = args.number(0), .y = args.number(1)};
  if (args.isNone(3)) return handleOfMade(args, game.widgets.CreateImageRefSprite(image, {.pressed = true}, look, 0));
  look.blendMethod = args.byte(5);
  return handleOfMade(args, game.widgets.CreateImageRefSprite(image, frames(args, 3), look, args.word(6)));
}

// x, y, picture, type [frames for the disabled button, group leader, blend method, colour key x and y, priority]
int32_t CmdCreateWidgetObject(Game& game, const Args& args) {
  PictureLook look{.x = args.number(0), .y = args.number(1)};
  ToggleButton::Kind kind{.type = args.byte(3)};
  if (args.isNone(4)) return handleOfMade(args, game.widgets.CreateWidgetObject(args.text(2), kind, look, 0));
  kind.disabledFrames = args.flag(4);
  kind.leader = args.object<ToggleButton>(5);
  look.blendMethod = args.byte(6);
  look.keyX = args.number(7);
  look.keyY = args.number(8);
  return handleOfMade(args, game.widgets.CreateWidgetObject(args.text(2), kind, look, args.word(9)));
}

// x, y, surface, type [frames for the disabled button, group leader, blend method, priority]
int32_t CmdCreateWidgetFromSurface(Game& game, const Args& args) {
  DibSurface* image = surface(args);
  if (!image) return kNoPicture;
  PictureLook look{.x = args.number(0), .y = args.number(1)};
  ToggleButton::Kind kind{.type = args.byte(3)};
  if (args.isNone(4)) return handleOfMade(args, game.widgets.CreateWidgetObjectFromImage(image, kind, look, 0));
  kind.disabledFrames = args.flag(4);
  kind.leader = args.object<ToggleButton>(5);
  look.blendMethod = args.byte(6);
  return handleOfMade(args, game.widgets.CreateWidgetObjectFromImage(image, kind, look, args.word(7)));
}

// x, y, width, height, idle, hover and pressed colour, priority
int32_t CmdCreatePushButton(Game& game, const Args& args) {
  const Rect bounds = Rect::at(args.number(0), args.number(1), args.number(2), args.number(3));
  return handleOfMade(args,
                      game.widgets.CreatePushButton(bounds, {args.word(4), args.word(5), args.word(6)}, args.word(7)));
}

// x, y, vertical [thickness, colours of thumb, track, hovered and pressed thumb, arrows, priority]
int32_t CmdCreateSurfaceImageWidget(Game& game, const Args& args) {
  constexpr int32_t kThickness = 16;
  const Point at{args.number(0), args.number(1)};
  const bool vertical = args.flag(2);
  if (args.isNone(3)) return handleOfMade(args, game.widgets.CreateScrollBar(at, vertical, kThickness, {}, 0));
  const ScrollBar::Colors colors{args.word(4), args.word(5), args.word(6), args.word(7), args.word(8)};
  return handleOfMade(args, game.widgets.CreateScrollBar(at, vertical, args.number(3), colors, args.word(9)));
}

// x, y, x and y of the thumb's way in it, thumb [two caps, track, two caps, first arrow, second arrow [frames for the
// disabled bar, vertical, blend method, colour key x and y]]
int32_t CmdCreateSurfaceImageWidgetEx(Game& game, const Args& args) {
  PictureLook look{.x = args.number(0), .y = args.number(1)};
  ScrollBar::Pictures pictures{.thumb = {args.text(4)}, .inset = {args.number(2), args.number(3)}};
  bool vertical = true;
  if (!args.isNone(5)) {
    pictures.thumb = {args.text(4), args.number(5), args.number(6)};
    pictures.track = {args.text(7), args.number(8), args.number(9)};
    pictures.firstArrow = args.text(10);
    pictures.secondArrow = args.text(11);
    if (!args.isNone(12)) {
      pictures.disabledFrame = args.flag(12);
      vertical = args.flag(13);
      look.blendMethod = args.byte(14);
      look.keyX = args.number(15);
      look.keyY = args.number(16);
    }
  }
  return handleOfMade(args, game.widgets.CreateScrollBarFromImages(vertical, pictures, look, 0));
}

// x, y, width, height [x and y where keys put the pointer, whether it answers the pointer, and clicks]
int32_t CmdCreateHotSpot(Game& game, const Args& args) {
  const Rect bounds = Rect::at(args.number(0), args.number(1), args.number(2), args.number(3));
  if (args.isNone(4)) return handleOfMade(args, game.widgets.CreateHotSpot(bounds, {-1, -1}, false, false));
  return handleOfMade(args,
                      game.widgets.CreateHotSpot(bounds, {args.number(4), args.number(5)}, args.flag(6), args.flag(7)));
}

// x, y, font, height (below 0: in lines), width, thumb with its two caps, length of the scroll bar, its x and y [its
// blend method, icons, gap between lines, priority]
int32_t CmdCreateListContainer(Game& game, const Args& args) {
  CheckListBox::Setup setup{.font = args.object<GlyphFont>(2),
                            .height = args.number(3),
                            .width = args.number(4),
                            .at = {args.number(0), args.number(1)},
                            .bar = {args.text(5), args.number(6), args.number(7)},
                            .barLength = args.number(8),
                            .barAt = {args.number(9), args.number(10)},
                            .lineGap = 3};
  if (args.isNone(11)) return handleOfMade(args, game.widgets.CreateCheckListBox(setup, 0));
  setup.barBlendMethod = args.byte(11);
  setup.icons = args.text(12);
  setup.lineGap = args.number(13);
  return handleOfMade(args, game.widgets.CreateCheckListBox(setup, args.word(14)));
}

// Picture of the areas, their number, x, y, whether it answers clicks
int32_t CmdCreateWidgetKind10(Game& game, const Args& args) {
  return handleOfMade(
      args, game.widgets.CreateAreaMap(args.text(0), args.byte(1), {args.number(2), args.number(3)}, args.flag(4)));
}

// --- What new controls get.

// Whether they enter the second list of the stage; before.
int32_t CmdSetControlFlag(Game& game, const Args& args) {
  return std::exchange(game.widgets.useSecondList, args.flag(0));
}

// The word under which several are deleted.
int32_t CmdSetControlSetting(Game& game, const Args& args) {
  game.widgets.tag = args.number(0);
  return 0;
}

// Text buttons: face, and what is laid over it while they are hovered or pressed.
int32_t CmdSetControlDefaultsA(Game& game, const Args& args) {
  game.widgets.faceColor = args.word(0);
  game.widgets.tintColor = args.word(1);
  return 0;
}

// Text entries: bytes that they take, paper, ink.
int32_t CmdSetControlDefaultsB(Game& game, const Args& args) {
  TextEntryDefaults& defaults = game.widgets.textEntries;
  defaults.maxLength = args.number(0);
  defaults.paper = args.word(1);
  defaults.ink = args.word(2);
  return 0;
}

// The text that is being composed in them: its most bytes, two colours.
int32_t CmdSetControlDefaultsC(Game& game, const Args& args) {
  TextEntryDefaults& defaults = game.widgets.textEntries;
  defaults.compositionLength = args.number(0);
  defaults.compositionColors[0] = args.word(1);
  defaults.compositionColors[1] = args.word(2);
  return 0;
}

// Scroll bars: whether a click brings the thumb there, and the step of wheel, arrows and keys.
int32_t CmdSetControlDefaultsD(Game& game, const Args& args) {
  game.widgets.scrollClickJumps = args.byte(0) != 0;
  game.widgets.scrollLineStep = args.number(1);
  return 0;
}

// Lists: paper, frame of the hovered line, selection, whether new lines are checked.
int32_t CmdSetControlDefaultsE(Game& game, const Args& args) {
  game.widgets.listLook = {args.word(0), args.word(1), args.word(2), args.flag(3)};
  return 0;
}

// --- Deleting them.

int32_t CmdDeleteAllGraphicObjects(Game& game, const Args&) {
  game.widgets.DeleteAllObjects();
  return 0;
}

int32_t CmdDeleteGraphicObjectsByOwner(Game& game, const Args& args) {
  game.widgets.DeleteObjectsByTag(args.number(0), args.flag(1));
  return 0;
}

int32_t CmdDeleteGraphicObject(Game& game, const Args& args) {
  constexpr int32_t kNotThere = 2;
  const Out variable = args.variable(0);
  if (!variable || variable.get() == 0) return 1;
  auto* control = args.handles().find<UiObject>(static_cast<Handle>(variable.get()));
  const int32_t code = control ? game.widgets.DeleteObject(control) : kNotThere;
  if (code == 0) variable.set(0);
  return code;
}

}  // namespace

CommandFamily controlMakerCommands() {
  return {
      COMMAND(CmdCreateTextSprite),         COMMAND(CmdCreateSurfaceSprite),         COMMAND(CmdCreateImageRefSprite),
      COMMAND(CmdCreateWidgetObject),       COMMAND(CmdCreateWidgetFromSurface),     COMMAND(CmdCreatePushButton),
      COMMAND(CmdCreateSurfaceImageWidget), COMMAND(CmdCreateSurfaceImageWidgetEx),  COMMAND(CmdCreateHotSpot),
      COMMAND(CmdCreateListContainer),      COMMAND(CmdCreateWidgetKind10),          COMMAND(CmdSetControlFlag),
      COMMAND(CmdSetControlSetting),        COMMAND(CmdSetControlDefaultsA),         COMMAND(CmdSetControlDefaultsB),
      COMMAND(CmdSetControlDefaultsC),      COMMAND(CmdSetControlDefaultsD),         COMMAND(CmdSetControlDefaultsE),
      COMMAND(CmdDeleteAllGraphicObjects),  COMMAND(CmdDeleteGraphicObjectsByOwner), COMMAND(CmdDeleteGraphicObject),
  };
}

}  // namespace vn
