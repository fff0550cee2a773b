// The text windows of scripts: plain ones, in which a script writes itself, and message windows, which show the
// messages of the game's text drawer. What sets distances, fonts and colours serves choice menus as well.
#include "display/screen/display.h"
#include "objects/text/text_scan.h"
#include "objects/windows/ui_window_ex.h"

#include "scenario/commands/command_table.h"
#include "scenario/commands/given_args.h"
#include "scenario/commands/made_control.h"
#include "scenario/engine/game.h"
#include "scenario/engine/player_input.h"
#include "scenario/engine/window_commands.h"

namespace vn {
namespace {

Border border(const Args& args, int first) {
  return {args.number(first), args.number(first + 1), args.number(first + 2), args.number(first + 3)};
}
uint32_t colorOf(const Args& args, int i) { return args.word(i) & 0xFFFFFF; }

// What the command does with the window at argument 0; `none` for other controls.
template <class Use>
int32_t withWindow(const Args& args, int32_t none, Use use) {
  auto* window = args.object<UiWindow>(0);
  return window ? static_cast<int32_t>(use(*window)) : none;
}
template <class Use>
int32_t withMessageWindow(const Args& args, int32_t none, Use use) {
  auto* window = args.object<UiWindowEx>(0);
  return window ? static_cast<int32_t>(use(*window)) : none;
}
// The same for windows and menus.
template <class UseWindow, class UseMenu>
int32_t withEither(const Args& args, int32_t none, UseWindow useWindow, UseMenu useMenu) {
  if (auto* menu = args.object<ChoiceMenu>(0)) return static_cast<int32_t>(useMenu(*menu));
  return withWindow(args, none, useWindow);
}

// --- Making them.

// The picture, the shape below it and the plain shape. A shape of -1 is none, but then the picture follows the opacity.
bool isApart(const Args& args, int first) { return args.number(first + 1) == -1; }
TintLayers<std::string_view> pictureNames(const Args& args, int first) {
  const GivenArgs given(args, first, 3);
  return {given.text(first), given.text(first + 1), given.text(first + 2),
          given.has(first + 1) && isApart(args, first)};
}

// Place, size and fonts; then names of pictures and the priority, which may be left out together with the ruby font.
struct WindowWords {
  explicit WindowWords(const Args& args)
      : at{args.number(0), args.number(1)}, size{args.number(2), args.number(3)}, font(args.object<GlyphFont>(4)) {
    if (args.isNone(5)) return;
    rubyFont = args.object<GlyphFont>(5);
    pictures = pictureNames(args, 6);
    priority = static_cast<uint32_t>(GivenArgs(args, 5, 5).number(9, 0));
  }
  Point at;
  Size size;
  GlyphFont* font;
  GlyphFont* rubyFont = nullptr;
  TintLayers<std::string_view> pictures;
  uint32_t priority = 0;
};

int32_t CmdCreateWindow(Game& game, const Args& args) {
  const WindowWords words(args);
  const UiWindow* window =
      game.widgets.CreateUiWindow(words.size, words.at, words.font, words.rubyFont, words.pictures, words.priority);
  return handleOfMade(args, window);
}

int32_t CmdCreateExtendedWindow(Game& game, const Args& args) {
  const WindowWords words(args);
  const MessageServices services{.text = game.textDrawer,
                                 .tasks = game.frameTasks,
                                 .settings = game.settings,
                                 .input = game.screenInput,
                                 .skipKeyDown = [&game] { return IsSkipKeyDown(game); },
                                 .dialogOpen = [&game] { return game.window.openDialog() != SystemDialog::kNone; }};
  const UiWindow* window = game.widgets.CreateUiWindowEx(services, words.size, words.at, words.font, words.rubyFont,
                                                         words.pictures, words.priority);
  return handleOfMade(args, window);
}

// --- Windows and menus.

// Around the text, and around each line. Of a menu: what of a choice answers the pointer, and where in it the text
// stands.
int32_t CmdSetWindowMargins(Game&, const Args& args) {
  return withEither(
      args, 0,
      [&](UiWindow& window) {
        window.SetMargins(border(args, 1), true);
        const GivenArgs given(args, 5, 4);
        const Border old = window.insets();
        if (!args.leftOut(5))
          window.SetInsets(
              {args.number(5), given.number(6, old.top), given.number(7, old.right), given.number(8, old.bottom)},
              true);
        return 1;
      },
      [&](ChoiceMenu& menu) {
        constexpr Point kText{2, 2};
        const GivenArgs given(args, 5, 2);
        menu.SetTextArea(border(args, 1), {given.number(5, kText.x), given.number(6, kText.y)});
        return 1;
      });
}

int32_t CmdSetWindowSource(Game&, const Args& args) {
  auto* font = args.object<GlyphFont>(1);
  return withEither(
      args, -1, [&](UiWindow& window) { return window.SetFonts(font, args.object<GlyphFont>(2), false); },
      [&](ChoiceMenu& menu) {
        menu.SetFont(font);
        return 0;
      });
}

int32_t CmdSetWindowTextAppearance(Game&, const Args& args) {
  return withEither(
      args, -1,
      [&](UiWindow& window) { return window.SetWindowColor(args.byte(1), args.word(2), args.byte(3), false); },
      [&](ChoiceMenu& menu) { return menu.SetBackground(args.byte(1), args.word(2), args.byte(3)); });
}

// From which opacity on its frame drags it.
int32_t CmdSetWindowFlag(Game&, const Args& args) {
  const auto set = [&](auto& object) {
    object.dragAlpha = args.byte(1);
    return 1;
  };
  return withEither(args, 0, set, set);
}

int32_t CmdResetWindow(Game&, const Args& args) {
  return withEither(
      args, 0,
      [](UiWindow& window) {
        window.NewPage(true);
        return 1;
      },
      [](ChoiceMenu& menu) {
        menu.Clear();
        return 1;
      });
}

// Of a text: width and height. Of a width and a height: where a thing of that size comes next in the window. Of the
// number of a choice: where the pointer goes when keys choose it.
int32_t CmdMeasureWindowText(Game&, const Args& args) {
  const auto answer = [&](int32_t first, int32_t second) {
    args.out(3).set(first);
    args.out(4).set(second);
    return 1;
  };
  const bool isText = args.memory().contains(args.word(1)), withEdge = !args.isNone(2) && args.flag(2);
  const std::string_view text = isText ? args.memory().text(args.word(1)) : std::string_view();
  return withEither(
      args, 0,
      [&](UiWindow& window) {
        if (isText) {
          const Size size = window.MeasureText(text, withEdge);
          return answer(size.width, size.height);
        }
        const Point place = window.NextCharPosition(args.number(1), args.number(2));
        return answer(place.x, place.y);
      },
      [&](ChoiceMenu& menu) {
        if (isText) {
          GlyphFont* font = menu.font();
          const Size size = font ? font->MeasureString(writtenText(text), withEdge).size : Size();
          return answer(size.width, size.height);
        }
        Point place;
        return menu.GetItemPointerPos(args.number(1), place) ? answer(place.x, place.y) : 0;
      });
}

// --- Windows.

// Whether wide characters are centred in their cells; the space between lines and between characters; whether lines
// break by themselves, how many cells before their end, and the space between a line and its ruby.
int32_t CmdSetWindowTextLayout(Game&, const Args& args) {
  return withWindow(args, 0, [&](UiWindow& window) {
    TextLayout& layout = window.layout;
    layout.centreWide = args.flag(1);
    layout.lineGap = args.number(2);
    layout.characterGap = args.number(3);
    layout.wrap = args.flag(4);
    const GivenArgs given(args, 5, 2);
    layout.wrapReserve = given.number(5, layout.wrapReserve);
    layout.rubyGap = given.number(6, layout.rubyGap);
    window.Refresh();
    return 1;
  });
}

int32_t CmdSetWindowTextColour(Game&, const Args& args) {
  return withWindow(args, 0, [&](UiWindow& window) {
    window.textColor = colorOf(args, 1);
    return 1;
  });
}

int32_t CmdWindowOpA(Game&, const Args& args) {
  return withWindow(args, 4, [&](UiWindow& window) { return window.SetSize({args.number(1), args.number(2)}); });
}

int32_t CmdSetWindowImage(Game&, const Args& args) {
  return withWindow(args, 9,
                    [&](UiWindow& window) { return window.LoadWindowPictures(pictureNames(args, 1), args.flag(4)); });
}

int32_t CmdPrepareWindowSurface(Game&, const Args& args) {
  const auto surface = [&](int i) { return ResolveSurface(args.object<EngineBitmap>(i)); };
  return withWindow(args, 9, [&](UiWindow& window) {
    return window.UseWindowPictures({surface(1), surface(2), surface(3), isApart(args, 1)}, args.flag(4));
  });
}

int32_t CmdWindowOpB(Game&, const Args& args) {
  return withWindow(args, 2, [&](UiWindow& window) { return window.SetItemsEnabled(args.flag(1), false); });
}
int32_t CmdWindowOpC(Game&, const Args& args) {
  return withWindow(args, 5, [&](UiWindow& window) { return window.SetVertical(args.flag(1), false); });
}

// --- Message windows.

int32_t CmdSetExtendedWindowFlag(Game&, const Args& args) {
  return withMessageWindow(args, 0, [&](UiWindowEx& window) {
    window.clickCompletes = args.flag(1);
    return 1;
  });
}
int32_t CmdIsNotExtendedWindow(Game&, const Args& args) {
  return !dynamic_cast<UiWindowEx*>(args.object<UiObject>(0));  // any control may be asked about
}

int32_t CmdExtendedWindowOpA(Game&, const Args& args) {
  return withMessageWindow(args, -1, [&](UiWindowEx& window) { return window.StartText(args.flag(1)); });
}
int32_t CmdExtendedWindowOpB(Game&, const Args& args) {
  return withMessageWindow(args, -1, [](UiWindowEx& window) { return window.ShowWholeText(); });
}
int32_t CmdExtendedWindowOpC(Game&, const Args& args) {
  return withMessageWindow(args, -1, [&](UiWindowEx& window) { return window.ControlText(args.byte(1)); });
}
int32_t CmdExtendedWindowOpD(Game&, const Args& args) {
  return withMessageWindow(args, 0, [&](UiWindowEx& window) {
    window.SetWaitMarkStrip(args.object<ImageStrip>(1));
    return 1;
  });
}

int32_t CmdAttachWindowToExtendedWindow(Game&, const Args& args) {
  return withMessageWindow(args, 1, [&](UiWindowEx& window) {
    auto* name = args.object<UiWindow>(1);
    if (args.word(1) != 0 && (!name || name->GetType() != UiKind::kWindow)) return 2;
    window.SetNameWindow(name, args.byte(2));
    return 0;
  });
}
int32_t CmdAttachWidgetToExtendedWindow(Game&, const Args& args) {
  return withMessageWindow(args, 1, [&](UiWindowEx& window) {
    auto* box = args.object<ToggleButton>(1);
    if (args.word(1) != 0 && !box) return 2;
    window.SetSkipBox(box);
    return 0;
  });
}

int32_t CmdGetExtendedWindowValueA(Game&, const Args& args) {
  return withMessageWindow(args, 0, [](UiWindowEx& window) { return window.state(); });
}
int32_t CmdGetExtendedWindowValueB(Game&, const Args& args) {
  return withMessageWindow(args, 0, [](UiWindowEx& window) { return window.lastStop(); });
}
int32_t CmdGetExtendedWindowText(Game&, const Args& args) {
  constexpr uint32_t kRoom = 16;
  return withMessageWindow(args, 0, [&](UiWindowEx& window) {
    const std::string& text = window.secondNameField();
    if (text.empty()) {
      args.out(1).set(0);
      return false;
    }
    return args.putText(1, text, kRoom);
  });
}

}  // namespace

CommandFamily textWindowCommands() {
  return {
      COMMAND(CmdCreateWindow),
      COMMAND(CmdCreateExtendedWindow),
      COMMAND(CmdSetWindowMargins),
      COMMAND(CmdSetWindowSource),
      COMMAND(CmdSetWindowTextAppearance),
      COMMAND(CmdSetWindowFlag),
      COMMAND(CmdResetWindow),
      COMMAND(CmdMeasureWindowText),
      COMMAND(CmdSetWindowTextLayout),
      COMMAND(CmdSetWindowTextColour),
      COMMAND(CmdWindowOpA),
      COMMAND(CmdSetWindowImage),
      COMMAND(CmdPrepareWindowSurface),
      COMMAND(CmdWindowOpB),
      COMMAND(CmdWindowOpC),
      COMMAND(CmdSetExtendedWindowFlag),
      COMMAND(CmdIsNotExtendedWindow),
      COMMAND(CmdExtendedWindowOpA),
      COMMAND(CmdExtendedWindowOpB),
      COMMAND(CmdExtendedWindowOpC),
      COMMAND(CmdExtendedWindowOpD),
      COMMAND(CmdAttachWindowToExtendedWindow),
      COMMAND(CmdAttachWidgetToExtendedWindow),
      COMMAND(CmdGetExtendedWindowValueA),
      COMMAND(CmdGetExtendedWindowValueB),
      COMMAND(CmdGetExtendedWindowText),
  };
}

}  // namespace vn
