// The choice menus of scripts. What they share with text windows stands in text_window_commands.cpp.
#include "objects/windows/choice_menu.h"

#include "scenario/commands/command_table.h"
#include "scenario/commands/given_args.h"
#include "scenario/commands/made_control.h"
#include "scenario/engine/game.h"
#include "scenario/engine/message_choices.h"

namespace vn {
namespace {

template <class Use>
int32_t withMenu(const Args& args, int32_t none, Use use) {
  auto* menu = args.object<ChoiceMenu>(0);
  return menu ? static_cast<int32_t>(use(*menu)) : none;
}

// The menu's left side and its middle; width, height and distance of the choices; font and priority.
int32_t CmdCreateWidgetKind6(Game& game, const Args& args) {
  const ChoiceMenu* menu =
      game.widgets.CreateChoiceMenu(args.number(0), args.number(1), {args.number(2), args.number(3)}, args.number(4),
                                    args.object<GlyphFont>(5), args.isNone(6) ? 0 : args.word(6));
  return handleOfMade(args, menu);
}

// Choices without pictures: width and height, and the heights of header and footer.
int32_t CmdKind6SetArea(Game&, const Args& args) {
  return withMenu(args, 4, [&](ChoiceMenu& menu) {
    const GivenArgs given(args, 3, 2);
    const int32_t header = given.number(3, 0);
    return menu.SetItemSize({args.number(1), args.number(2)}, header, given.number(4, header));
  });
}

// Cells of all pictures, and whether there are pressed and disabled ones; then the pictures of the choices, and when
// there are any those of header and footer.
int32_t CmdKind6SetContent(Game&, const Args& args) {
  constexpr Word kApart = 0xFFFFFFFF;
  return withMenu(args, 4, [&](ChoiceMenu& menu) {
    const GivenArgs given(args, 4, 9);
    const auto layers = [&](int first) {
      return TintLayers<std::string_view>{given.text(first), given.text(first + 1), given.text(first + 2),
                                          given.has(first + 1) && args.word(first + 1) == kApart};
    };
    ChoicePictures<std::string_view> names{.choice = layers(4)};
    if (given.has(7) && !args.isNone(7)) {
      names.header = layers(7);
      names.footer = layers(10);
    }
    return menu.LoadImages({.count = args.number(1), .pressed = args.flag(2), .disabled = args.flag(3)}, names);
  });
}

// How the text of the choice is marked that the pointer is on: ChoiceMenu::highlightMode, and the colour.
int32_t CmdKind6SetOption(Game&, const Args& args) {
  return withMenu(args, 0, [&](ChoiceMenu& menu) {
    menu.highlightMode = args.byte(1);
    menu.highlightColor = args.word(2);
    return 1;
  });
}

constexpr ChoiceLook kLooks[] = {ChoiceLook::kNormal, ChoiceLook::kChosenBefore, ChoiceLook::kHovered};

// Only the last one may be left out: in the others that sign is cyan. -1 leaves a colour as it is.
void setColor(uint32_t& color, const Args& args, int i, int last) {
  if (args.word(i) != 0xFFFFFFFF && !(i == last && args.leftOut(i))) color = args.word(i);
}

// Of texts: usual, taken before, under the pointer.
int32_t CmdKind6SetColours(Game&, const Args& args) {
  return withMenu(args, 0, [&](ChoiceMenu& menu) {
    for (int i = 0; i < 3; ++i) setColor(menu.inks[static_cast<int>(kLooks[i])].color, args, i + 1, 3);
    menu.inks[static_cast<int>(ChoiceLook::kDisabled)].color = 0x909090;
    return 1;
  });
}

// The same for fonts with a gradient: from top to bottom.
int32_t CmdKind6SetFrame(Game&, const Args& args) {
  return withMenu(args, 0, [&](ChoiceMenu& menu) {
    for (int i = 0; i < 3; ++i) {
      ChoiceInk& ink = menu.inks[static_cast<int>(kLooks[i])];
      setColor(ink.top, args, 2 * i + 1, 6);
      setColor(ink.bottom, args, 2 * i + 2, 6);
    }
    ChoiceInk& disabled = menu.inks[static_cast<int>(ChoiceLook::kDisabled)];
    disabled.top = 0xB0B0B0;
    disabled.bottom = 0x595959;
    return 1;
  });
}

// How far texts move when their choice is pressed.
int32_t CmdKind6SetSize(Game&, const Args& args) {
  return withMenu(args, 0, [&](ChoiceMenu& menu) {
    menu.SetPressedOffset({args.number(1), args.number(2)});
    return 1;
  });
}

// The text and its hover help; then whether it cannot be chosen, its value, what it asks of the control layer, and the
// variables that become 1 when it is chosen, while it is hovered, and while it is not.
int32_t CmdKind6Draw(Game&, const Args& args) {
  return withMenu(args, 4, [&](ChoiceMenu& menu) {
    if (!args.hasText(1)) return 1;
    ChoiceItem item;
    const GivenArgs given(args, 2, 9);
    item.text = args.text(1);
    item.tip = given.text(2);
    if (given.has(3) && !args.isNone(3)) {
      item.disabled = args.flag(3);
      item.value = given.number(4, -1);
      item.text1 = given.text(5);
      item.value2 = std::max(given.number(6, 0), 0);  // -1: none
      item.text3 = given.text(7);
      item.activated = given.out(8);
      item.hovered = given.out(9);
      item.notHovered = given.out(10);
    }
    return menu.AddItem(std::move(item));
  });
}

int32_t CmdKind6SetState(Game&, const Args& args) {
  return withMenu(args, -1, [&](ChoiceMenu& menu) { return menu.SetItemState(args.number(1), args.byte(2)); });
}

// The menu that marks which choices of the message were taken before.
int32_t CmdSetCurrentKind6Widget(Game& game, const Args& args) {
  auto* menu = args.object<ChoiceMenu>(0);
  if (!menu && args.word(0) != 0) return 1;
  SetChoiceMenu(game, menu);
  BindChoiceMarks(game);
  return menu ? 0 : 1;
}

// Marks what that menu does.
int32_t CmdKind6Compare(Game& game, const Args& args) {
  return withMenu(args, -1, [&](ChoiceMenu& menu) { return menu.CopyTargets(game.choiceMenu.get()); });
}

}  // namespace

CommandFamily choiceMenuCommands() {
  return {
      COMMAND(CmdCreateWidgetKind6),     COMMAND(CmdKind6SetArea),    COMMAND(CmdKind6SetContent),
      COMMAND(CmdKind6SetOption),        COMMAND(CmdKind6SetColours), COMMAND(CmdKind6SetFrame),
      COMMAND(CmdKind6SetSize),          COMMAND(CmdKind6Draw),       COMMAND(CmdKind6SetState),
      COMMAND(CmdSetCurrentKind6Widget), COMMAND(CmdKind6Compare),
  };
}

}  // namespace vn
