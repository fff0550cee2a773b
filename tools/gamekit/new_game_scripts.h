// The scripts of a game that "gamekit new" makes. Authors begin with them and change them.
#pragma once

namespace vn::gamekit {

inline constexpr char kFirstMain[] = R"(
shared answer  // what was chosen last
SetNvsVariableLink(0, &answer)
SetNvsVariableLink(1, &saveScreen)
SetNvsVariableLink(2, &loaded)
SetSoundChannelCount(12)
SetSoundChannelKind(6, 4)  // voices, with a volume of their own
SetAppSetting(8, 1)   // the player may save,
SetAppSetting(9, 1)   // load,
SetAppSetting(10, 1)  // and begin again

// Archives that "gamekit pack" has made of folders, all but SCRIPT.YRC:
//   open("CG.YRC")

SetSystemDataName("SYSTEM.DAT")             // keeps the variables that are declared with "system"
if ScriptBootFlg == 0 { LoadSystemData() }  // else the player has begun again, and they are newer than that file

local again = 1
while again {
  SaveSystemData()
  ResetVariables(2, 0)  // those declared with "save": a new story
  endSounds()
  again = NvsStartFrame(0, 0, 0) == 0 and play("START") == 0 and retNvsExp == 1  // 1: the player begins again
}
SaveSystemData()
if retNvsExp == -4 {  // the log tells what is wrong with the scene
  ShowMessage(0, "エラーのため、物語を続けられません。ゲームを終了します。\nつぎは、セーブしたところから続けられます。", 4)
}
end

// What is still heard of the story that the player has left.
function endSounds() {
  local channel = 8  // the first one of scenes
  SystemService(0, 0, 500, 0)
  while channel < 12 {
    FadeOutSoundChannel(500, channel)
    channel += 1
  }
}

// CG.YRC may hold what lies in the folder CG, or whole folders: it is opened as both. Without an archive, or with half of
// one after a broken download, the window would stay dark.
function open(archive) {
  local words[32]
  if ScriptBootFlg != 0 { return 0 }  // back at the title all are still open
  if MountArchive(archive, 1, 1, 1) != 0 or MountArchive(archive, 1, 0, 1) != 0 {
    FormatText(words, "「%s」を読み込めないため、ゲームを始められません。\nゲームをもう一度入れ直して下さい。", archive)
    ShowMessage(0, words, 4)
    end
  }
}

// Runs a scene to its end, and then what the player has loaded meanwhile. Saves keep the variables that are declared
// with "save".
function play(scene) {
  local failed = NvsRunScript(0, scene)
  while failed == 0 and (retNvsExp == 2 or retNvsExp == 3) {
    local code
    if retNvsExp == 2 { code = LoadSlot(-1, 0) } else { code = RestoreHeldState() }
    if code != 0 {  // the scene has looked before it ended, but a file may go
      ShowMessage(0, "セーブデータを読み込めません。\nはじめに戻ります。", 4)
      retNvsExp = 1
      return 0
    }
    failed = NvsRunScript(-1, 0)
  }
  return failed
}
)";

inline constexpr char kSaveScreen[] = R"(// Where the player saves and loads. The scene's buttons open it.

shared saveScreen[2]  // 1: he saves, 0: he loads
shared loaded         // 2: MAIN goes on with the slot that he has chosen
system savePage = 1   // that he has seen last

const SLOTS = 12      // of each page; their numbers are those of their buttons
const PAGES = 5
const AUTOMATIC = 6   // saved by itself at choices. This page and the next are only to load
const QUICK = 7       // the player's quick saves
const FIRST_PAGE = 100
const BACK = 200
const LOADED = 2
const OWNER = 1       // of whatever goes with this screen

SetObjectOwner(OWNER)
SetControlSetting(OWNER)
local behind = GetScreenImage()
local screen = CreateOverlayCanvas(1280, 720, 32, 2)
local paper = CreateSurface(1280, 720, 32)
local picture = CreateSurface(132, 74, 32)
local large = CreateGlyphFont("ＭＳ ゴシック", 32)
local small = CreateGlyphFont("ＭＳ ゴシック", 17)
local text  // a window that writes the cards, and is not seen itself
local title[11]
local words[36]
local date[8]
local lines[64]
local chosen = -1
local i = 0

loaded = 0
if saveScreen[0] and savePage > PAGES { savePage = 1 }
if IsCanvasTransitionRunning(behind) {
  SetStageClearFlags(behind, 0, 1)  // one frame without the message window, for draw()
  yield
  SetStageClearFlags(behind, 0, 0)
}
SaveControls()
SetControlCanvas(screen)
SetAppSetting(8, 0)  // only the scene answers the menu
SetAppSetting(9, 0)
text = CreateWindow(0, 0, 234, 116, small)
SetControlVisible(text, 0)
SetWindowTextAppearance(text, 0, 0, 0)
SetWindowMargins(text, 0, 0, 0, 0, 0, 0, 0, 0)
SetWindowTextLayout(text, 0, 2, 0, 1, 0)
while i < SLOTS {
  add(left(i), top(i), 390, 128, i)
  i += 1
}
i = 1
while i <= PAGES {
  add(400 + i * 60, 660, 50, 40, FIRST_PAGE + i)
  i += 1
}
if not saveScreen[0] {
  add(775, 660, 110, 40, FIRST_PAGE + AUTOMATIC)
  add(900, 660, 142, 40, FIRST_PAGE + QUICK)
}
add(1110, 660, 130, 40, BACK)
draw()
SetStageBackgroundImage(screen, paper, 0, 0, 1)
SetScreenImage(screen)

while chosen != BACK and loaded == 0 {
  yield
  ProcessControlInput()
  chosen = GetControlEvent()
  if IsCancelPressed() or IsRightClicked() { chosen = BACK }
  if chosen > FIRST_PAGE and chosen <= FIRST_PAGE + QUICK {
    savePage = chosen - FIRST_PAGE
    draw()
  } else if chosen >= 0 and chosen < SLOTS {
    if saveScreen[0] { write(chosen) } else { read(chosen) }
  }
}
SetScreenImage(behind)
RestoreControls()
SetAppSetting(8, 1)
SetAppSetting(9, 1)
SetControlCanvas(behind)
DeleteGraphicObjectsByOwner(OWNER, 0)
DestroyObjectsByOwner(OWNER, 1)
DestroyFont(&large)
DestroyFont(&small)
SetObjectOwner(0)
SetControlSetting(0)

function add(x, y, width, height, id) {
  local button = CreatePushButton(x, y, width, height, 0x00FFFFFF, 0x30FFFFFF, 0x50FFFFFF, 0)
  SetControlId(button, id)
  AddControl(button, -1)
}
function left(slot) { return 40 + slot mod 3 * 405 }
function top(slot) { return 90 + slot / 3 * 138 }
function page() {
  if savePage > PAGES { return savePage + 4 }  // 10 and 11
  return savePage - 1
}

function write(slot) {
  local free = ReadSlotInfo(page(), slot) == -1
  if free or SystemService(7, 2, "上書きしますか？", -1, -1, 1, screen) == 1 {
    if SaveSlot(page(), slot) == 0 { draw() } else { tell("セーブに失敗しました") }
  }
}
function read(slot) {
  local code = LoadSlot(page(), slot)
  if code == 0 { loaded = LOADED }
  if code > 0 { tell("セーブデータを読み込めません") }
}
function tell(text) { SystemService(7, 0, text, -1, -1, 0, screen) }

function draw() {
  // What the player sees while one picture becomes the next is on neither page.
  if IsCanvasTransitionRunning(behind) {
    Blt(paper, GetCanvasSnapshot(behind))
  } else {
    ComposeStageInto(behind, paper, 0, 0, 0)
  }
  FillColor(paper, 0, 0, 0, 170)
  if saveScreen[0] { DrawText(paper, 40, 30, "セーブ", large) } else { DrawText(paper, 40, 30, "ロード", large) }
  local i = 0
  while i < SLOTS {
    FillColor(paper, 255, 255, 255, 30, left(i), top(i), left(i) + 390, top(i) + 128)
    if ReadSlotInfo(page(), i, picture, title, words, date) == 0 {
      Blt(paper, picture, left(i) + 8, top(i) + 27)
      FormatText(lines, "%s\n%s\n%s", title, date, words)
      ResetWindow(text)
      SetDisplayObjectState(text, lines)
      AlphaBlt(paper, GetDisplayObjectSurface(text, 0), left(i) + 148, top(i) + 8)
    }
    i += 1
  }
  i = 1
  while i <= PAGES {
    FormatText(words, "%d", i)
    label(i, 417 + i * 60, words)
    i += 1
  }
  if not saveScreen[0] {
    label(AUTOMATIC, 782, "オート")
    label(QUICK, 907, "クイック")
  }
  label(0, 1127, "もどる")
  InvalidateStage(screen)
}
function label(number, x, text) {
  if number == savePage { SetTextColor(large, 255, 200, 80) }
  DrawText(paper, x, 664, text, large)
  SetTextColor(large, 255, 255, 255)
}
)";

inline constexpr char kSettingsScreen[] =
    R"(// The player's settings. The scene's button opens them; the window's menu has more.

const ROWS = 5
const CLOSE = 200
const SETTINGS = 2  // owner of whatever goes with this screen

SetObjectOwner(SETTINGS)
SetControlSetting(SETTINGS)
local behind = GetScreenImage()
local screen = CreateOverlayCanvas(1280, 720, 32, 2)
local paper = CreateSurface(1280, 720, 32)
local large = CreateGlyphFont("ＭＳ ゴシック", 32)
local font = CreateGlyphFont("ＭＳ ゴシック", 24)
local bars[5]
local chosen = -1
local i = 0

SaveControls()
SetControlCanvas(screen)
SetAppSetting(8, 0)  // only the scene answers the menu
SetAppSetting(9, 0)
// What the player sees while one picture becomes the next is on neither page.
if IsCanvasTransitionRunning(behind) {
  Blt(paper, GetCanvasSnapshot(behind))
} else {
  ComposeStageInto(behind, paper, 0, 0, 0)
}
FillColor(paper, 0, 0, 0, 170)
DrawText(paper, 40, 30, "設定", large)
DrawText(paper, 1127, 664, "もどる", large)
row(0, "文字の速さ", 100, 100 - GetAppConfig(1, 1))
row(1, "自動でめくるまで", 100, GetAppConfig(1, 7) / 50)
row(2, "音楽", 256, GetAppConfig(3, 5))
row(3, "効果音", 256, GetAppConfig(3, 6))
row(4, "声", 256, GetAppConfig(3, 8))
add(CreatePushButton(1110, 660, 130, 40, 0x00FFFFFF, 0x30FFFFFF, 0x50FFFFFF, 0), CLOSE)
SetStageBackgroundImage(screen, paper, 0, 0, 1)
SetScreenImage(screen)

while chosen != CLOSE {
  yield
  ProcessControlInput()
  chosen = GetControlEvent()
  if IsCancelPressed() or IsRightClicked() { chosen = CLOSE }
  if chosen >= 0 and chosen < ROWS { set(chosen, GetDisplayObjectState(bars[chosen])) }
}
SetScreenImage(behind)
RestoreControls()
SetAppSetting(8, 1)
SetAppSetting(9, 1)
SetControlCanvas(behind)
DeleteGraphicObjectsByOwner(SETTINGS, 0)
DestroyObjectsByOwner(SETTINGS, 1)
DestroyFont(&large)
DestroyFont(&font)
SetObjectOwner(0)
SetControlSetting(0)

function add(control, id) {
  SetControlId(control, id)
  AddControl(control, -1)
}
function row(i, name, most, value) {
  DrawText(paper, 240, 150 + i * 90, name, font)
  bars[i] = CreateSurfaceImageWidget(540, 152 + i * 90, 0)
  SetImageWidgetContent(bars[i], 460, most + 1, 1, value, 0, 30)
  add(bars[i], i)
}
function set(i, value) {
  if i == 0 { SetAppConfig(1, 1, 100 - value) }  // milliseconds a character
  if i == 1 { SetAppConfig(1, 7, value * 50) }
  if i == 2 {
    SetAppConfig(3, 5, value)
    SetBgmVolume(-1, value)
  }
  if i == 3 {
    SetAppConfig(3, 6, value)
    SetSoundSetting(3, 0, value)
    SetSoundKindLevel(value, 0, 1)
  }
  if i == 4 {
    SetAppConfig(3, 8, value)
    SetSoundSetting(4, 2, value)
  }
}
)";

inline constexpr char kFirstScene[] =
    R"(// A line of text is a line of text; an empty line ends the page. "gamekit help scene" tells the rest.

[SetSceneTitle "はじまり"]
*again
【だれか】「はじめまして。
　ここから、あなたの物語がはじまります」

? もう一度 -> again
? おわり
)";

}  // namespace vn::gamekit
