// What script sources can say, as "gamekit help script" prints it. Tests compile its examples.
#pragma once

namespace vn::gamekit {

inline constexpr char kScriptReference[] =
    R"help(A script is a text in UTF-8; a statement ends with its line. MAIN.script is started first.

  include "names.txt"               inserts another source
  const TITLE_MUSIC = 3             a number or a text with a name, which all scripts know
  save gold = 100                   variable of all scripts, kept in save slots; `system`: kept for all games;
  save prices[3] = 5, 10, 20        `shared`: forgotten at the end. An array of words
  save hero = text[40] "太郎"        a text of at most 39 bytes
  local i                           a variable of this script alone, and so is
  local line[10]                    an array, which has also room for a text of 39 bytes

  i = 0
  while i < 3 {                     also: if ... { } else if ... { } else { }, break, continue
    gold += prices[i] * 2           + - * / % mod & | ^ ~ << >> == != < <= > >= and or not
    i += 1
  }
  FormatText(hero, "%d yen", gold)  a command: gamekit help commands. Its result is a value
  StoreVariable(&gold)              with & where the help has it: the variable itself, and not its value
  greet(hero, 3)                    a function
  yield                             lets one frame pass: the player sees what has changed
  call "EVENT1"                     runs another script and goes on; `jump` goes there for good; `end` ends the game
  again: goto again                 labels

  function greet(name, times) {     functions of FUNC_LIB are there for all scripts, others for their own
    local left = times
    return left + 1
  }
  flags 200, 10                     sizes of the two flag sets that are kept for this script
  speaker "山田", "？？？", "YMD"     a voice in the player's settings: its name, the one before it is first heard, and
                                    how its files begin. With one such line, only voices of speakers are heard

1.5 is a single-precision number, 1.5d a double that takes two argument words. Only commands take these: + - * / and the
like work on whole numbers. -7 / 3 is -2, -7 % 3 -1 and -7 mod 3 2.

Two variables are always there. retNvsExp tells how the scene of NvsRunScript has ended: 0 at its end, 1 the player
begins again, 2 he has loaded a save and 3 he goes back to the last choice, 4 it has paused, -1 he ends the program,
-4 it could not go on, and the log tells why. ScriptBootFlg is 0 when the program has started, and something else when
MAIN begins anew because the player has gone to the title: the story's controls have gone, all else is as it was.

What an update of the game may change: nearly everything that is said and done. A save goes on at its page, whatever was
written, put in or taken out around it, or with what followed when it is gone; scenes and labels may get other names.
Pictures, sounds and movies keep theirs, or their old files stay in the game: a save names those that were seen and
heard, and shows black in their place until the next change. When pages are put in or taken out, those of that scene
count as not yet read. Variables may be added anywhere and become larger. Saves keep them in the order of
saved_variables.txt, which gamekit writes beside the sources: commit it with them, and build once before the first
change when a released game has none yet. Whoever gives a variable a new name does so there, too. One that was a number
and is a text now begins anew. A text to be saved needs its own room, text[N]: addresses mean nothing in the next build.

Messages and choices. message("...") is what SetMessageText takes, choices("...", "...") what SetChoiceList takes:

  message("【山田|YMD】おはよう、{hero}。$今日は\n<8>晴天<-8>だ。$&つぎのページ$")

  【山田】 or 【山田|YMD】   who speaks; what follows "|" is the script's business, up to 15 bytes
  {hero}                     a text of the game; a number must be made one, as FormatText does. Signs in it act, too:
                             FormatText(typed, "<\"%s\">", hero) makes a {typed} that shows what the player has typed.
                             Between 【 and 】 stands {hero} itself, whose signs are shown there
  $                          waits for the player; as the last sign, too, or the message is complete at once
  &                          begins a new page, without the name
  \n                         ends the line, which it also does where it is full
  <8> <-8> <\"text\">         larger and smaller letters; a text that stays in one piece
  $$ && << {{                the signs themselves
  @0 @1                      icons of LoadGlyphImage; @@ is an "@"

Which messages were read and which choices taken is remembered for each script.

A screen with a message window and a question, all of it. In a script that a scene calls, where the scene's own buttons
would get the clicks, `local behind = GetScreenImage()` and SaveControls() stand before it, and in place of `end`
RemoveAllControls(), RestoreControls(), SetScreenImage(behind) and SetControlCanvas(behind):

  const FIRST_CHOICE = 100
  local screen = CreateOverlayCanvas(1280, 720, 32, 1)
  local font = CreateGlyphFont("ＭＳ ゴシック", 28)
  local name
  local window
  local menu

  function frame() {
    yield
    ProcessControlInput()
  }

  function say(text) {
    SetMessageText(text)
    ExtendedWindowOpA(window, 1)
    frame()                         // who skips messages sees them flying by
    while GetExtendedWindowValueA(window) < 3 { frame() }
  }

  function ask(list) {
    SetChoiceList(list)
    ResetWindow(menu)
    local i = 0
    while i < GetChoiceCount() {
      Kind6Draw(menu, GetChoiceText(i))
      i += 1
    }
    local answer = -1
    while answer < 0 {
      frame()
      answer = GetControlEvent() - FIRST_CHOICE
    }
    SelectChoice(answer)
    ResetWindow(menu)
    return answer
  }

  SetScreenImage(screen)
  SetControlCanvas(screen)
  SetStageBackgroundColor(screen, 0x305070, 1)
  window = CreateExtendedWindow(140, 520, 1000, 160, font)
  name = CreateWindow(140, 470, 300, 46, font)
  AttachWindowToExtendedWindow(window, name, 2)
  menu = CreateWidgetKind6(340, 260, 600, 48, 12, font, 0)
  SetWindowMargins(menu, 8, 2, 8, 2, 10, 8)
  SetCurrentKind6Widget(menu)
  SetControlId(menu, FIRST_CHOICE)
  AddControl(menu, -1)

  say(message("【山田】「どちらへ行く？」$"))
  if ask(choices("右へ", "左へ")) == 0 {
    say(message("右へ行った。$"))
  } else {
    say(message("左へ行った。$"))
  }
  end
)help";

}  // namespace vn::gamekit
