// The fields in which the player types, and the input method that writes into them.
#include "framework/text_input.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/given_args.h"
#include "scenario/commands/made_control.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

int32_t createTextEntry(Game& game, const Args& args, const TextEntry::Setup& setup, uint32_t priority) {
  const TextEntry* entry = game.widgets.CreateTextEntry(setup, args.object<TextFont>(2), priority);
  return handleOfMade(args, entry);
}

// x, y, font, width [padding, border, priority]
int32_t CmdCreateTextEntry(Game& game, const Args& args) {
  TextEntry::Setup setup{.at = {args.number(0), args.number(1)}, .width = args.number(3)};
  if (args.isNone(4)) return createTextEntry(game, args, setup, 0);
  const GivenArgs given(args, 4, 3);
  setup.padding = args.number(4);
  setup.border = given.flag(5, setup.border);
  return createTextEntry(game, args, setup, static_cast<uint32_t>(given.number(6, 0)));
}

// x, y, font, lines, width [padding, space between lines, border, priority]
int32_t CmdCreateTextEntryEx(Game& game, const Args& args) {
  TextEntry::Setup setup{.at = {args.number(0), args.number(1)},
                         .width = args.number(4),
                         .lines = std::max(1, args.number(3)),
                         .lineSpacing = 2};
  if (args.isNone(5)) return createTextEntry(game, args, setup, 0);
  const GivenArgs given(args, 5, 4);
  setup.padding = args.number(5);
  setup.lineSpacing = given.number(6, setup.lineSpacing);
  setup.border = given.flag(7, setup.border);
  return createTextEntry(game, args, setup, static_cast<uint32_t>(given.number(8, 0)));
}

// Without it nothing that the player types reaches the fields.
int32_t CmdAttachTextInput(Game& game, const Args& args) {
  game.typing.AttachTextInputWindow(args.flag(0), game.controls.focusedChild());
  return 0;
}

// Where the mode of the input method is shown: font, right end, top. Without a font it is shown no more.
int32_t CmdSetTextInputTarget(Game& game, const Args& args) {
  if (args.word(0) != 0) return game.widgets.SetImeIndicator(args.object<GlyphFont>(0), args.number(1), args.number(2));
  game.widgets.DestroyImeIndicator();
  return 0;
}

}  // namespace

CommandFamily textEntryCommands() {
  return {
      COMMAND(CmdCreateTextEntry),
      COMMAND(CmdCreateTextEntryEx),
      COMMAND(CmdAttachTextInput),
      COMMAND(CmdSetTextInputTarget),
  };
}

}  // namespace vn
