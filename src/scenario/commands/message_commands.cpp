// The messages of scripts and the choices behind them: the one text drawer of the game, without any window.
#include "objects/text/text_drawer.h"

#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "scenario/engine/message_choices.h"

namespace vn {
namespace {

// Writes a text to the script's buffer, if it has given one; its length with the zero byte.
int32_t put(const Args& args, int buffer, std::string_view text) {
  // The length is given even without a buffer, so a script can ask for the size first, make room
  // and ask again: "abc" needs 4 bytes. An empty text gives 1, which leaves 0 free for the callers
  // to say that there is no text at all.
  if (args.word(buffer) != 0) args.putText(buffer, text);
  return static_cast<int32_t>(text.size()) + 1;
}

// --- The message.

int32_t CmdSetMessageText(Game& game, const Args& args) { return game.textDrawer.SetText(args.word(0)); }
// Sets a flag of the drawer only; the message itself is not replaced or cleared here.
int32_t CmdEnableMessageText(Game& game, const Args& args) {
  game.textDrawer.textEnabled = args.byte(0) != 0;
  return 0;
}
int32_t CmdClearMessageText(Game& game, const Args&) {
  ClearMessages(game);
  return 0;
}
// Argument 0 is the buffer and argument 1 names the field. An answer of 0 means that the field
// doesn't exist, and 1 that it exists but is empty.
int32_t CmdGetMessageField(Game& game, const Args& args) {
  const std::optional<std::string> field = game.textDrawer.GetNameField(args.word(1));
  return field ? put(args, 0, *field) : 0;
}
int32_t CmdGetPlainMessageText(Game& game, const Args& args) {
  return game.textDrawer.hasText() ? put(args, 0, game.textDrawer.GetPlainText(true)) : 0;
}
// Answers 1 or 0 and not a length, unlike the two commands above. With no tag text the script's
// buffer is left as it was.
int32_t CmdGetMessageTagText(Game& game, const Args& args) {
  const std::string& text = game.textDrawer.tagText();
  if (text.empty()) return 0;
  put(args, 0, text);
  return 1;
}
int32_t CmdGetMessageTagValue(Game& game, const Args&) { return game.textDrawer.tagNumber(); }

// --- Drawing it.

// Target, what shows it, where the text begins, the font; whether the target's own alpha counts, whether wide
// characters are centred in their cells, and the space between characters.
int32_t CmdSetupTextDrawer(Game& game, const Args& args) {
  DibSurface* target = ResolveSurface(args.object<EngineBitmap>(0));
  auto* font = args.object<GlyphFont>(4);
  // The target is tested first, so 1 is the answer when both are missing. Both tests come before
  // Setup, so a refused call leaves the drawer's binding alone.
  if (!target) return 1;
  if (!font) return 2;
  auto* shownBy = args.object<DrawNode>(1);
  // A control can't be given to the drawer itself; its sprite 0 takes its place and overrides what
  // the lookup as a DrawNode gave. Neither is required: shownBy may stay null.
  if (auto* control = args.object<UiObject>(1)) shownBy = control->GetSprite(0);
  return game.textDrawer.Setup({.target = target,
                                .shownBy = shownBy,
                                .font = font,
                                .start = {args.number(2), args.number(3)},
                                .withAlpha = args.byte(5) != 0,
                                .centreWide = args.byte(6) != 0,
                                .characterGap = args.number(7)});
}

// Target, drawing mode and font from argument `first` on, each of which may be left to the binding.
template <class Draw>
int32_t drawElsewhere(const Args& args, int first, Draw draw) {
  constexpr uint8_t kAsBound = 255;
  TextDrawer::Elsewhere elsewhere;
  // Must come before the other arguments are read: once the first is left out, those behind it
  // hold nothing meant for this command. The untouched `elsewhere` then means that everything is
  // as bound.
  if (args.leftOut(first)) return draw(elsewhere);
  // Zero or none keeps the bound target. Anything else has to lead to a surface, and a handle that
  // doesn't is refused with -1 instead of drawing quietly on the bound one.
  if (args.word(first) != 0 && !args.isNone(first)) {
    elsewhere.target = ResolveSurface(args.object<EngineBitmap>(first));
    if (!elsewhere.target) return -1;
  }
  // 255 leaves both the mode and the font to the binding, and the font argument isn't looked at.
  // With any other value 0 means without alpha and the rest with it.
  if (args.byte(first + 1) != kAsBound) {
    elsewhere.withAlpha = args.byte(first + 1) != 0;
    elsewhere.font = args.object<GlyphFont>(first + 2);
    // No font was found, but the script did name one: that is an error of its own, -2. A font of 0
    // or none passes with a null font.
    if (!elsewhere.font && args.word(first + 2) != 0 && !args.isNone(first + 2)) return -2;
  }
  return draw(elsewhere);
}
// Position at 0 and 1, the field at 2, and the optional arguments from 3 on. CmdDrawChoiceText has
// the number of the choice first and the position behind it, so the two can't share their reading.
int32_t CmdDrawMessageText(Game& game, const Args& args) {
  return drawElsewhere(args, 3, [&](const TextDrawer::Elsewhere& elsewhere) {
    return game.textDrawer.DrawName(args.word(2), {args.number(0), args.number(1)}, elsewhere);
  });
}
int32_t CmdDrawChoiceText(Game& game, const Args& args) {
  return drawElsewhere(args, 3, [&](const TextDrawer::Elsewhere& elsewhere) {
    return game.textDrawer.DrawTableString(args.number(0), {args.number(1), args.number(2)}, elsewhere);
  });
}

int32_t CmdDrawNextMessageToken(Game& game, const Args& args) { return game.textDrawer.DrawNext(args.byte(0) != 0); }
// Turns the result into yes or no: a negative result of SkipAhead gives 0, and zero or more gives
// 1. CmdSkipMessageText passes the same method's number on as it is.
int32_t CmdDrawMessageToPageEnd(Game& game, const Args&) { return game.textDrawer.SkipAhead(-1, true) >= 0; }
int32_t CmdSkipMessageText(Game& game, const Args& args) {
  return game.textDrawer.SkipAhead(args.number(0), args.byte(1) != 0);
}
int32_t CmdRedrawMessageText(Game& game, const Args&) { return game.textDrawer.Redraw(); }
int32_t CmdGetTextPen(Game& game, const Args& args) {
  args.out(0).set(game.textDrawer.pen().x);
  args.out(1).set(game.textDrawer.pen().y);
  return 0;
}
int32_t CmdSaveTextPosition(Game& game, const Args&) { return game.textDrawer.SavePosition(); }
int32_t CmdRestoreTextPosition(Game& game, const Args&) { return game.textDrawer.RestorePosition(); }

// --- What was read.

int32_t CmdIsMessageRead(Game& game, const Args&) { return game.textDrawer.messageRead(); }
int32_t CmdSetReadFlagFile(Game& game, const Args& args) {
  // Only keeps the name; reading is left to CmdLoadReadFlags, which a script calls on its own.
  game.scripts.blockFlagFileName = args.text(0);
  return 0;
}
int32_t CmdLoadReadFlags(Game& game, const Args&) { return game.scripts.LoadBlockFlags(); }

// --- The last messages.

int32_t CmdSetStoredTextCount(Game& game, const Args& args) {
  game.textDrawer.SetStoredTextCapacity(args.byte(0));
  return 0;
}
int32_t CmdSetStoreTexts(Game& game, const Args& args) {
  game.textDrawer.storesTexts = args.flag(0);
  return 0;
}
int32_t CmdGetStoredTextCount(Game& game, const Args&) { return game.textDrawer.storedTextCount(); }
int32_t CmdGetStoredTextIndex(Game& game, const Args&) { return game.textDrawer.storedTextIndex(); }
int32_t CmdHasPreviousStoredText(Game& game, const Args&) { return game.textDrawer.storedTextIndex() > 0; }
int32_t CmdHasNextStoredText(Game& game, const Args&) {
  // Positions count from 0, so with three stored texts the one at 2 has no next: 2 + 1 is not
  // below 3.
  return game.textDrawer.storedTextIndex() + 1 < game.textDrawer.storedTextCount();
}

// The common end of all commands that bring back a stored text. Only after a 0 are the marks of
// the choices bound anew; with any other code they stay as they are, and the script gets the code
// unchanged.
int32_t shown(Game& game, int code) {
  if (code == 0) BindChoiceMarks(game);
  return code;
}
// The method is fixed at compile time, so each of the four steps through the stored texts becomes
// a function that fits the command table.
template <int (MessageTextParser::*kShow)()>
int32_t show(Game& game, const Args&) {
  return shown(game, (game.textDrawer.*kShow)());
}
int32_t CmdShowStoredText(Game& game, const Args& args) {
  return shown(game, game.textDrawer.ShowStoredTextClamped(args.number(0)));
}
int32_t CmdMoveInStoredTexts(Game& game, const Args& args) {
  return shown(game, game.textDrawer.MoveInStoredTexts(args.number(0)));
}

// --- Choices.

int32_t CmdSetChoiceList(Game& game, const Args& args) {
  const int code = game.textDrawer.LoadStringTable(args.word(0));
  // Here 0 and negative codes alike bind the marks, while `shown` does so for 0 only. It must
  // follow the loading, as the marks are to fit the list just set.
  if (code < 1) BindChoiceMarks(game);
  return code;
}
int32_t CmdEnableChoices(Game& game, const Args& args) {
  game.textDrawer.stringsEnabled = args.byte(0) != 0;
  return 0;
}
int32_t CmdSetChoiceCapacity(Game& game, const Args& args) {
  // The marks go before the list changes, here as in CmdAddChoice and CmdClearChoices; these
  // commands don't bind new ones afterwards.
  ClearChoiceMarks(game);
  game.textDrawer.SetStringCapacity(args.number(0));
  return 1;
}
int32_t CmdResetChoiceMarks(Game& game, const Args&) {
  // Two steps with similar names: the first works on the game, the second on the text drawer. The
  // choices and their capacity are not set here.
  ClearChoiceMarks(game);
  game.textDrawer.ResetChoiceMarks();
  return 0;
}
int32_t CmdAddChoice(Game& game, const Args& args) {
  ClearChoiceMarks(game);
  return game.textDrawer.AddString(args.text(0));
}
int32_t CmdClearChoices(Game& game, const Args&) {
  ClearChoiceMarks(game);
  game.textDrawer.ClearStrings();
  return 0;
}
int32_t CmdGetChoiceCount(Game& game, const Args&) { return game.textDrawer.stringCount(); }
int32_t CmdCopyChoiceText(Game& game, const Args& args) {
  const std::string* text = game.textDrawer.GetString(args.number(0));
  if (!text) return 1;
  // Strictly less, because the zero byte needs room too: a text of 5 bytes wants a size of at
  // least 6 at argument 2. A text that doesn't fit is not cut but answered with 3, the same as a
  // failed write; 1 means that there is no such choice.
  return text->size() < args.word(2) && args.putText(1, *text, args.word(2)) ? 0 : 3;
}
int32_t CmdGetChoiceText(Game& game, const Args& args) {
  const std::string* text = game.textDrawer.GetString(args.number(0));
  // Gives an address instead of copying into a buffer of the script, and 0 when there is no such
  // choice.
  return text ? static_cast<int32_t>(game.texts.addressOf(*text)) : 0;
}
// The answer is 1 whatever number was given, so it doesn't tell whether such a choice exists.
int32_t CmdSelectChoice(Game& game, const Args& args) {
  game.textDrawer.SelectChoice(args.byte(0));
  return 1;
}
int32_t CmdGetSelectedChoice(Game& game, const Args&) { return game.textDrawer.GetSelectedChoice(); }
int32_t CmdWasChoiceTaken(Game& game, const Args& args) { return game.textDrawer.IsChoiceMarked(args.byte(0)); }

}  // namespace

// The four commands that step through the stored texts are made from `show`, one for each method,
// and carry their names as text. A new command needs a line here, since its function can't be seen
// from other files.
CommandFamily messageCommands() {
  return {
      COMMAND(CmdSetStoredTextCount),
      COMMAND(CmdSetStoreTexts),
      COMMAND(CmdSetMessageText),
      COMMAND(CmdEnableMessageText),
      COMMAND(CmdSetupTextDrawer),
      COMMAND(CmdGetMessageField),
      COMMAND(CmdDrawMessageText),
      COMMAND(CmdDrawNextMessageToken),
      COMMAND(CmdDrawMessageToPageEnd),
      COMMAND(CmdSkipMessageText),
      COMMAND(CmdRedrawMessageText),
      COMMAND(CmdGetTextPen),
      COMMAND(CmdGetMessageTagText),
      COMMAND(CmdGetMessageTagValue),
      COMMAND(CmdHasPreviousStoredText),
      COMMAND(CmdHasNextStoredText),
      COMMAND(CmdGetPlainMessageText),
      COMMAND(CmdGetStoredTextCount),
      COMMAND(CmdGetStoredTextIndex),
      {"CmdShowPreviousStoredText", show<&MessageTextParser::ShowPreviousStoredText>},
      {"CmdShowNextStoredText", show<&MessageTextParser::ShowNextStoredText>},
      {"CmdShowOldestStoredText", show<&MessageTextParser::ShowOldestStoredText>},
      {"CmdShowNewestStoredText", show<&MessageTextParser::ShowNewestStoredText>},
      COMMAND(CmdShowStoredText),
      COMMAND(CmdMoveInStoredTexts),
      COMMAND(CmdSaveTextPosition),
      COMMAND(CmdRestoreTextPosition),
      COMMAND(CmdClearMessageText),
      COMMAND(CmdIsMessageRead),
      COMMAND(CmdSetReadFlagFile),
      COMMAND(CmdLoadReadFlags),
      COMMAND(CmdSetChoiceList),
      COMMAND(CmdEnableChoices),
      COMMAND(CmdSetChoiceCapacity),
      COMMAND(CmdResetChoiceMarks),
      COMMAND(CmdAddChoice),
      COMMAND(CmdClearChoices),
      COMMAND(CmdGetChoiceCount),
      COMMAND(CmdDrawChoiceText),
      COMMAND(CmdCopyChoiceText),
      COMMAND(CmdGetChoiceText),
      COMMAND(CmdSelectChoice),
      COMMAND(CmdGetSelectedChoice),
      COMMAND(CmdWasChoiceTaken),
  };
}

}  // namespace vn
