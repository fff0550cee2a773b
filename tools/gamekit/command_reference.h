// The commands of scripts, as "gamekit help commands" prints them. reference.h reads from it what they take: the text
// is also the tool's table. Every "Name(...)" in an indented line tells the words of a command, and the first one
// counts. The sign at a word decides what an author may write there and how the game gets it:
//
//   x     a whole number, or what a command has answered: an image, a font, a task. No text, no &name
//   .x    a number that may have a fraction; the game gets it as a text ("1.5")
//   x.    the same, but the game gets single precision: for handlers with Args::single
//   "x"   a text. Names such as "picture", "music" or "script" mean files, which the tool looks for (mentions.cpp)
//   &x    the address of a variable that the command fills or keeps: &name
//   $x    room for a text that the command writes: a text variable or an array, without &
//   *x    anything: numbers of several kinds, or data in memory
//   x=5   what the command, effect or transition gets when it is left out; 1.0d is a double, which has two words
//
// A word without the right sign is refused where authors use it rightly, so try each line that you change.
#pragma once

namespace vn::gamekit {

inline constexpr char kCommandReference[] =
    R"help(Commands of scripts, with what they take, in this order: "x" is a text, .x or x. a number that may have a
fraction, &x the address of a variable that gets a number, $x a variable that gets a text, *x whatever fits, and any
other x a whole number. At the end x=5 may be left out, and is then 5, and so may [x], and [x, y] only together. ... are
as many more as there are.

Whatever a command makes is a number, too. Keep it in a variable and give it to the commands that name a canvas, an
image, a font, a sprite, a control or the like. 0 is none: it could not be made, and the log tells why. Whether
something is so is 1 or 0. What else a command answers counts only where it is told here.

A variable for a text stands without "&", and needs room: `shared path = text[260]`, or `local path[65]`, since each
word has 4 bytes, and then FindFile(path, "A.TXT"). A longer text ends where the variable does, and the log tells.

These mean the same everywhere:

  "picture"         a file of the game's folder that "gamekit picture" has made: "CG/SEA.YMG"
  "sound", "music"  one in Ogg Vorbis: "SE/BELL.OGG"
  time, delay       milliseconds
  x, y              pixels from the left top corner; of left, top, right, bottom the last two lie just outside
  red, green, blue  0 to 255. color: all three as 0xRRGGBB
  argb              0xAARRGGBB begins with how much is seen of it: 0xFF000000 is black, 0x80000000 a shade, 0 nothing
  opacity, alpha    0 nothing is seen, 255 all. A picture that is nowhere see-through has an alpha of 0: draw it as it
                    is, or call SetWholeAlpha(image, 255) first
  angle             512 make a turn, against the clock
  pivot             0 left top, 1 right top, 2 left bottom, 3 right bottom, 4 the middle
  priority          the higher, the farther behind
  method            how a picture is drawn onto another: 0 as it is, 2 by its alpha, 4 adds, 5 subtracts, 6 multiplies,
                    8 takes the darker, 9 the lighter, 10 screen
  tag, owner        a number of yours, under which several are found again; -1 is often any
  keyX, keyY        the pixel of a picture whose colour is see-through; -1, -1: none

The program and its settings
  SetWindowOption(option, value): 0, whether the player may change the screen mode; 1, what Alt, Alt+Tab and the like
      do over the full screen: 1 their work, 2 nothing
  SetAppSetting(index, value), GetAppSetting(index): 0 whether the pointer goes to questions by itself, 1 as
      SetHoldFlag, 2 whether the game pauses while the player is in another program, 7 to 11 whether the menu offers
      settings, saving, loading, the title, the screen mode
  GetSystemValue(index): 2 whether frames wait for the display, 6 whether there is a joystick, 9 full screen 0, window
      1
  GetAppText(index, $to, bytes): 2 the folder of saves
  SetAppConfig(group, index, *value), GetAppConfig(group, index): what the player chooses in the settings:
      0: 0 whether nothing waits. 1: 0 and 2 whether new and read texts appear at once, 1 and 3 their milliseconds a
          character, 7 those that auto play waits. 2: 0 the face of the font, 7 and 8 opacity and colour of windows.
          3: 1 to 4 whether music, effects, system sounds and voices are heard, 5 to 8 how loud, to 256, both from the
          next start on
  SetVoiceGroupField(speaker, field, value): of the `speaker` lines, from 0 on; 0 volume to 256, 1 whether he is
      heard, 2 whether he is still nameless
  GetVoiceGroupField(speaker, field): also 3 his name, 4 the one before it, 5 the one that the player sees now, 6 the
      beginning of his voice files
  ApplyTextSettings(onlyChanged, clear, window, menu, font, fonts, history): the scene, or else this window, menu and
      font (0: none; the default font) follow the player's settings, with 1 also letters and stored texts. The answer
      is whether the program's dialogs have changed any since `clear` was 1; `onlyChanged` 1 asks for that
  ChangeScreenMode(mode): 0 the full screen, 3 the window; 0 when done. TakeScreenModeSwitched(): 1 once after each
      switch
  SuspendVblankWait(on): no rest between the frames of display objects
  BeginTimingOverride(), EndTimingOverride(): frames between them wait for the display
  BeginCoarseTiming(), EndCoarseTiming(): they are timed in whole milliseconds
  LowerGameThreadPriority(), RestoreGameThreadPriority(): the picture is drawn as often as possible
  SetFrameRate(framesPerSecond), GetMeasuredFrameRate(): 60 is usual, 0 as fast as they come
  SetHoldFlag(on): late frames are made up for by more steps of the script
  InvokeMenuCommand(command, atOnce): 0 settings, 1 save, 2 load, 3 close, 4 screen mode, 5 version, 6 title. A scene
      answers 1 and 2. Without one the script does, as when the player chooses them in the menu: in the next frame
      IsActionPressed tells of action 7 or 8
  GetSystemDialogState(): which dialog of the program is open: 1 settings, 4 the end, 6 version, 7 title, 8 a message,
      0 none
  GetSystemFont(0, which): a font of the message box: 0 for the program's texts, 1 for the game's
  SystemService(number, ...): several things that scenes do, too:
      0, music, time, loop: BGM/BGM01.OGG and so on. 1: its number
      4, x, y, time, 1, 0: the pointer moves there. 6, control, 1: onto that
      5, "text", delay: a notice, which like the next one needs a canvas of stage 2
      7, kind, "text", x, y, button, canvas: a question, which answers 1 for OK and yes; kind 0 OK, 1 with cancel, 2
          yes and no; x, y -1: in the middle; the pointer goes to button 0 or 1, with -1 it stays
      9, what, "scene": 0 how many messages a scene has, 1 how many of them were read, 2 whether all

Variables and saves. Scopes: 0 all, 1 `shared`, 2 `save`, 3 `system`; types: 0 all, 1 numbers, 2 texts
  ResetVariables(scope, type), ClearVariables(scope, type): to their first values, to 0
  StoreVariables(scope, type), RestoreVariables(scope, type), StoreVariable(&variable): to a second copy, and back.
      Here and in the next two texts have their "&", too
  WriteVariablesFile("file", &number, &text, fromCopy): all `save` variables; these two, or 0, can be read alone
  ReadVariablesFileHeader("file", &number, &text), ReadVariablesFile("file"): 0 when done
  SetSystemDataName("file"), SaveSystemData(), LoadSystemData(): `system` variables and what was read
  SetSaveInfo(entry, "title", &messages): what the slots of a game without scenes say: the title, and where that
      variable is not 0 also the message, if the player's settings want it. ScriptBootFlg is -entry when MAIN begins
      anew
  MarkSaveVariable(&variable): old games do so, and nothing asks for it
  SetSaveCapture(canvas, "name"): a game without scenes needs it to be saved. The slot shows the picture SYS/_name, or
      the canvas when there is none
  SaveSlot(page, slot), LoadSlot(page, slot): 0 when done. Pages 10 and 11 are the automatic and the quick saves, and
      slot -1 there the next one, or the newest. Without scenes LoadSlot only gives the `save` variables their values
      back, and the script goes on. SetLoadSlot(page, slot): the one that LoadSlot(-1, 0) loads
  GetSlotCaption($text, page, slot, lines): title and date of a slot, in one line or with 1 in two; room for 160 bytes
  ReadSlotInfo(page, slot, [image], [$title], [$message], [$date], [wrap]): not 0 when the slot is empty. Each is 0,
      or a place for it: a surface of 132 x 74 pixels, and room for 44, 144 and 32 bytes; wrap 1: the message in lines
  WriteSlotMessage(page, slot, "text"), CopySlot(page, slot, toPage, toSlot), DeleteSlot(page, slot): 0 when done
  HoldState(), RestoreHeldState(), HasHeldState(), DropHeldState(): a save in memory

Texts. Lengths are bytes: kanji and kana have two. Places in a text count from 0
  CopyText($to, "text"), AppendText($to, "text"), TextLength("text")
  CopyTextPart($to, first, "text", bytes), CopyTextUntil($to, first, "text", byte): from that place on; up to the sign
      with that number, 32 a blank
  CompareText("a", "b"), CompareTextNoCase("a", "b"): below 0, 0 or above 0
  MatchTextPart("a", "b", firstA, firstB, bytes): 0 when they are the same
  FormatText($to, "format", ...): %d a number, %s a text, %05d with zeros, %x
  TextToInteger("text"), TextToFloat("text"). ToUpper($text), ToLower($text): change the text itself
  CopyToClipboard("text", [bytes])
  RunInputDialog($to): shows the text to the player, who may change it; 0 when there is one
  SetInputDialog("caption", "text", wideOnly, bytes, 0, width, x, y): how it looks next time; wideOnly 1: kanji and
      kana alone; 0 bytes and width: as usual; -1, -1: in the middle

Memory and numbers
  AllocateMemory(bytes), AllocateZeroedMemory(bytes): its address. FreeMemory(address)
  FillWords(*to, *word, count), FillBytes(*to, byte, count), CopyBytes(*to, *from, count)
  Sine(angle), Cosine(angle): 65536 is 1. PolarToPoint(angle, radius, x, y, &x, &y): the point so far from x, y
  Random(n), SeedRandom(seed), TwisterRandom(n), SeedTwister(seed): 0 to n - 1
  AddFloat(a., b.), SubtractFloat(a., b.), MultiplyFloat(a., b.), DivideFloat(a., b.): with fractions, as 1.5
  IndexOfMaximum(count, ...), IndexOfMinimum(count, ...): which of these numbers, from 0 on

Folders and files. Paths are C:\FOLDER\NAME; names are found in the game's folders and archives. Variables for a
`path` or a `name` have room for 260 bytes. What opens, writes, moves or copies answers 0 when done
  SetBaseDirectory("path"), GetBaseDirectory(), SetCurrentDirectory("path"): the last only tells whether it is there
  AddSearchFolder("searchFolder", last), ClearSearchFolders(), GetSearchFolder(index): -1 the last; -2 how many there
      are. RemoveSearchFolder("path", index): with 0 as path that one
  FindFile($path, "name"): 0 when it lies on the disk. FindFileAnywhere($path, "name"): -1 in an archive, 2 nowhere
  GetFileSize("name", [&size]): of a file on the disk: 1 when it is there
  MountArchive("path", id, ownFolder=0, last=1): what SCRIPT.YRC holds is found as NAME, with ownFolder 1 as
      SCRIPT\NAME; last 1: after all others. UnmountArchive(id, index): the last word is 0. GetArchiveCount(),
      ClearArchives()
  LoadArchivePlugin("path"), ScanArchivePlugins("folder"), UnloadArchivePlugins(type), CallArchivePluginAssist(type,
      ...): files of one's own in the folder "plugin". Type -1 unloads all, also the program's own; so it is with
      those for pictures and sounds
  GetArchiveEntryCount(id), GetArchiveEntryName(id, entry): names are kept in archives that were mounted after
      CallArchivePluginAssist(1, 0, 1)
  GetArchiveEntryInfo(id, entry, [&stored], [&size], [&time], [&kind], [&attribute]), CallArchiveReaderOption(id, ...)
  LoadSpiPlugin("path"), ScanSpiPlugins("folder"): for archives or pictures, by another interface
  RemoveLastPathComponent($path), SplitFileName($path, $name), RemoveFileExtension($path, $extension): what they cut
      off goes into the second
  GetFileNamePart("path", $name), GetFileExtension("path", $extension)
  CreateFileObject(), DeleteFileObject(&file), DeleteAllFileObjects(): what the next ones take as `file`
  LoadFile(file, "name"), LoadArchiveEntry(file, id, entry, "name"), OpenFileStream(file, "name"): an entry of -1 goes
      by its name
  CreateFile(file, "path", overwrite), OpenFileReadWrite(file, "path"), CloseFile(file): a new file is there once it
      is closed
  GetFileData(file), GetFileObjectSize(file), GetFileObjectPath(file), TellFile(file): GetFileData after LoadFile
  SeekFile(file, position), SeekFileRelative(file, distance), ReadFile(file, *to, bytes): how many were read
  ReadFileLine(file, $to, bytes): after LoadFile. Lines end with \r\n; 0 after the last one
  WriteFile(file, *from, bytes), WriteFileFormatted(file, "format", ...): how many were written
  AllocatePreloader(slots), QueuePreload(first, count, ...), WaitPreload(), ReleasePreload(first, count)
  GetPreloadData(slot), GetPreloadSize(slot): files, by their names, that are read while the game goes on
  ScanFiles("folder", "pattern", folders, subfolders): how many there are; the next ones tell about each. `folders`: 0
      files alone, 1 both, 2 folders alone; `subfolders` 1: also what lies in these
  GetFileListName(index), GetFileListSize(index), GetFileListAttributes(index), ClearFileList()
  GetFileListTime(index, [&year], [&month], [&day], [&hour], [&minute], [&second], [&weekday])
  GetFileWriteTime("name", [&year], [&month], [&day], [&hour], [&minute], [&second], [&weekday])
  AcceptDroppedFiles(on), GetDroppedFile(index), ClearDroppedFiles(): index -1: how many there are
  OpenFileDialog("title", $path, $name, "folder", "filter"), SaveFileDialog("title", $path, $name, "folder", "filter",
      "extension"): 0 when nothing was chosen. The filter is "Texts\t*.txt;*.log\tAll\t*"
  FolderDialog("title", "folder", $path): 0 when nothing was chosen
  RunProgram("command", wait, "output"): one in the game's folder; wait 1: to its end, and what it prints goes into
      `output`, or nowhere with 0
  CreateDirectory("path"), MoveFile("from", "to"), CopyFileIfNewer("from", "to", mode): mode 0 as it says, 1 always, 2
      only when there is none yet

Fonts and the texts they draw. A line ends with \n
  CreateGlyphFont("face", height): for windows, menus and messages; "ＭＳ ゴシック" and "ＭＳ Ｐゴシック" are always there
  CreateGdiFont("face", height): text as the system writes it, which DrawText makes smooth
  DestroyFont(&font), DestroyAllFonts(), SetDefaultFont(font): for texts and buttons without one
  SetFontFace(font, "face"), SetFontHeight(font, height), SetFontStyle(font, bold, italic=0)
  SetFontEscapement(font, tenths): how the line runs, in tenths of a degree. SetFontDrawMode(font, mode): 0 hard
      edges, 1 and 2 smooth ones
  SetTextColor(font, red, green, blue), SetDecorationColor(font, red, green, blue)
  SetTextDecoration(font, mode, x, y): 0 nothing, 1 a shadow at x, y, 2 an outline
  SetLineSpacing(font, pixels), SetLineSpacingFromShadow(font, on)
  SetTextBackground(font, transparent, red, green, blue), SetUnderlineStrike(font, underline, strike),
      SetCharSet(font, number): of a font from CreateGdiFont; transparent 0: on a box of that colour. In
      CreateTextImage it counts for all fonts
  SetGlyphCacheSize(font, glyphs), SetGlyphRaster(font, strength, radius): outlines; 1024 and 2 are usual
  SetGlyphEdge(font, on, top, bottom): text from one color to another
  LoadGlyphImage(font, "picture", count, width, height, which): icons side by side, written @0, @1 and so on in texts,
      in the colour of the letters where they are light; which: 1 those for smooth letters, 2 for hard ones, 3 both,
      one row below the other. A font from CreateGdiFont has none, and shows each @ of a player's name
  MeasureText(font, "text", &width, &height, [&left], [&top]), MeasureRotatedText(font, "text", &width, &height,
      [&left], [&top])
  DrawText(image, x, y, "text", [font]), DrawTextGlyph(image, x, y, "text", [font]): the second with a glyph font onto
      a picture that is partly see-through
  DrawTextGdi(image, x, y, "text", [font]), DrawTextFormatted(image, x, y, "format", ...): only with a font from
      CreateGdiFont, which for the second must be the default one
  EnumFontFamilies(filter, characterSet): how many there are; the filter is a sum: 1 without fonts made of dots, 2
      only those whose letters are all as wide, 4 without the "@" names, 8 only those of the character set: 128 is
      Japanese. GetFontFamilyName(index, $to), GetFontFamilyNamePointer(index): room for 32 bytes

The display, and tasks that move by themselves
  SetVsyncMode(blanks), GetVsyncMode(): for how many refreshes of the display a frame waits
  SetAutoClear(on), SetBackgroundColor(red, green, blue): with 1 that colour is seen where no display object stands,
      else they leave traces
  IsScaledPresentation(), GetOutputRect([&left], [&top], [&width], [&height]): whether the game is seen in another
      size, and where in the window
  IsTaskRunning(task), RemoveTask(&task), PauseTask(task), ResumeTask(task): a removed one jumps to its end
  RemoveTasksByTag(tag), PauseTasks(tag), ResumeTasks(tag): all of a kind: 11000 wipes, 13000 animations, 13001 strips
      of cells, 13002 mouths, 14000 effects of backgrounds, 14001 of sprites; motions of sprites 12003, ...Ex 12005,
      ...3 12007. -1 pauses and resumes all
  StartLayerEffect(canvas, "effect", ...), ControlLayerEffect(effect, ...), QueryLayerEffect(effect, ...),
      CallEffectPluginAssist("name", ...): gamekit help effects

Images: surfaces, which are pictures, and canvases, which have a stage for sprites. Whatever takes an image takes both
  CreateSurface(width, height, bits, [flags]), CreateSurfaceLike(image, [flags]): bits are 32, or 8 for masks and
      rules. With flags 0, here and below, it takes neither DrawTextGdi nor BltFromObject, and SyncSpriteImage does
      nothing with it
  CreateSurfaceFromImage("picture", [flags]), CreatePalettedSurfaceFromImage("picture", [flags]): the second has 8
      bits
  CreateSurfaceFromMemory(*data, size, [flags]), CreatePalettedSurfaceFromMemory(*data, size, [flags]): from
      GetFileData
  CreateSurfaceFromText("text", [font], [flags])
  CreateOverlayCanvas(width, height, 32, stage=1): the whole screen of a script; stage 1, or 2 with a second list of
      sprites; 0: what is drawn on the canvas is seen
  CreateCanvas(width, height, 32, stage=1): its next page. CreateCanvasImage(width, height, bits, stage): for
      CreateCanvasRect
  SetScreenImage(canvas), GetScreenImage(): what the player sees; 0: the display objects
  DestroyObject(&image), DestroyAllObjects(), SetObjectOwner(number): of all that is made from now on
  DestroyObjectsByOwner(number, flags): display objects; with flag 1 images, too; with flag 2 those of all others
  GetWidth(image), GetHeight(image), GetImageUserX(image), GetImageUserY(image): the last two are the picture's
      --offset
  SetColorKeyAt(image, x, y), SetColorKeyRGB(image, red, green, blue), ClearColorKey(image): what is see-through
  FillObject(image, red, green, blue)
  SetImageCacheLimit(megabytes), ReleaseCachedImage("picture"): reads it ahead, for when it is needed
  LoadImagePlugin("path"), ScanImagePlugins("folder"), UnloadImagePlugin(type), CallImagePluginAssist(type, ...)
  PairCanvas(canvas, page), GetPairedCanvasObject(canvas): which one comes next. SwapPairedPages(canvas, what): 1
      backgrounds, 2 sprites, 0 both
  FinishCanvasTransition(canvas), IsCanvasTransitionRunning(canvas), GetCanvasSnapshot(canvas)
  StartCanvasTransition(canvas, "transition", pages, exchange, ...): to the paired canvas. Pages are 1 with their
      sprites, 2 backgrounds alone. With `exchange` 1 they change places at the end, with 0 the canvas shows its own
      again. Pages are 0 for what was drawn on the canvases: nothing changes places, and the new picture is seen until
      SetScreenImage. Then what the transition takes; words left out at the end are as with effects:
      cross(time=1000), rule(time=1000, image, softness=32): where that image of 8 bits is dark, it begins
      trans(time=1000, pattern, backwards): one of 87 patterns, 0 to 86
      tone(time=1000, color, back): to a color, or out of it
      addsub(time=1000, mode): 0 to white, 1 out of white, 2 to black, 3 out of black
      scroll(time=1000, direction, style, .acceleration): 0 right, 1 down, 2 left, 3 up; style 0 the new picture
          moves, 1 the old one, 2 both, 3 and 4 as 0 and 1 with a fade
      wave(time=1000, mode, amplitude=40, density=2000, color, color): in pixels; 0 the waves become as dense as high,
          1 wider, 2 denser, 3 they travel; colors beside the picture at the start and the end
      mosaic(time=1000, anchor, block=64, shape): from 0 the middle, 1 left top, 2 right top, 3 left bottom, 4 right
          bottom
      rotaxis(time=1000, axis): like a card, 0 and 1 upright, 2 and 3 level
      zoomflip(time=1000, mode, method): 0 from the left, 1 top, 2 right, 3 bottom; 4 through the middle, 5 with a
          trail, 6 out of it
      rotcenter(time=1000, mode, method): 0 the new one grows and turns, 1 the old one goes so, 2 with a trail
      hblur(time=1000, mode, radius=32): 0 the old one blurs and the new one clears up, 1 while they fade
      ripple(time=1000, x=-1, y=-1, distance, .aspect=1, .speed=6, strength=24): rings 16, 32, 64 or 128 pixels apart
      quake(turns, x, y, time=1000, .rest, black): what is seen shakes
  DrawPatternFrame(pattern, to, from, progress, x, y, how): one of 87 patterns; progress 0 to 256; how 0 as it is, 1
      by its alpha

Display objects: what is seen after SetScreenImage(0). They show images of the next line, and canvases of
CreateCanvasImage
  CreateSurfaceImage(width, height), LoadSurfaceImage("picture"), LoadSurfaceImageFromMemory(*data, size),
      CreateTextImage("text", [font]): with hard edges, or smooth ones that suit the colour of SetTextBackground
  CreateImageRect(image, [left, top, right, bottom, x=0, y=0]), CreateCanvasRect(canvas, [left, top, right, bottom, x=0,
      y=0])
  CreatePatternObject(target, image, pattern, [x, y, progress]): target 0: the display itself
  DestroyDisplayObject(&object), AttachAfterEqual(object, priority, [tag]), AttachBeforeEqual(object, priority,
      [tag]): lets it be seen, in front of those of the same priority or behind them; the tag is 0 to 254
  Detach(object), DetachPriority(priority), DetachTag(tag)
  SetDisplayVisible(object, on), IsDisplayVisible(object), SetVisibleWhere(on, [priority], [tag]): left out: all
  SetPriorityAfterEqual(object, priority, [onlyIfChanged]), SetPriorityBeforeEqual(object, priority, [onlyIfChanged])
  SetDisplayImage(object, image), SetDisplaySourceRect(object, x, y, [left, top, right, bottom]): moves the part that
      is shown, or chooses another
  SetDisplayPosition(object, x, y), SetDisplaySize(object, width, height), MoveDisplayObject(object, x, y)
  SetDisplaySizeAndPosition(object, width, height, x, y), GetDisplayRect(object, [&left], [&top], [&right], [&bottom])
  HitTestDisplayObject(object, x, y, exact), DisplayObjectsIntersect(object, other)
  SetPatternProgress(object, progress), SetPatternNumber(object, pattern), SetPatternTarget(object, image)
  SetPatternPosition(object, x, y), MovePattern(object, x, y)

Figures for a 3D device, which there is not: nothing of them is seen, and what makes images or textured figures
answers 0. Display objects, CreateSurfaceFromImage, CreateTextImage and CreateCanvasImage do instead
  LoadYmgImage(flags, "picture"), LoadYmgImageFromMemory(flags, *data, size), CreateTextObject(memory, "text",
      [font]), CreateCanvasObject(texture, width, height, bits, stage)
  CreateQuad(image, [left, top, right, bottom, x=0, y=0]), CreateCanvasQuad(image, [left, top, right, bottom, x=0, y=0])
  CreatePolygon(type, argb, count, ...), CreateColorQuad(width, height, argb, x, y), CreateTriangle(x0, y0, x1, y1,
      x2, y2, argb, x, y), CreateStateBlock(), CreateBlendStateBlock()
  RotateDisplayObject(object, angle, pivot), SetBlendStates(object, on, source, destination), SetBlendMode(object,
      add, alpha, [brightness])
  SetDisplayColor(object, argb), SetVertexColor(object, index, argb), SetVertexColors(object, a, b, c, d),
      SetTriangleColors(object, a, b, c)
  SetDisplayAlpha(object, alpha), SetVertexAlpha(object, index, alpha), SetVertexAlphas(object, a, b, c, d),
      SetTriangleAlphas(object, a, b, c)
  SetColorStage(object, operation, first, second), SetAlphaStage(object, operation, first, second)
  SetQuadCorners(object, x0, y0, x1, y1, x2, y2, x3, y3), SetColorQuadSize(object, width, height),
      SetColorQuadSizeAndPosition(object, width, height, x, y), SetPrimitiveType(object, type)
  SetVertexPosition(object, index, x, y), SetPolygonLine(object, x0, y0, x1, y1), SetTriangle(object, x0, y0, x1, y1,
      x2, y2)

Motions: "(x, y, opacity) (x, y, opacity)", each point in `time` milliseconds; the answer is a task. `points` are such
numbers in an array, `onlyMeanwhile` 1 shows the object after the delay and hides it at the end, `idle` draws as often
as possible
  MoveDisplayObjectAlongText(object, time, "points", delay=0, onlyMeanwhile=0, mode=1, spline=0, .easing=0, loop=0,
      idle=0)
  MoveDisplayObjectAlongPoints(object, time, *points, count, delay=0, onlyMeanwhile=0, mode=1, spline=0, .easing=0,
      loop=0, idle=0)
  MoveSpriteAlongText(sprite, time, "points", delay=0, onlyMeanwhile=0, mode=1, spline=0, .easing=0, loop=0, idle=0):
      mode 1 moves, 0 only fades, 2 scrolls the picture of a sprite; spline 1 takes a curve through two points or more
  MoveSpriteAlongPoints(sprite, time, *points, count, delay=0, onlyMeanwhile=0, mode=1, spline=0, .easing=0, loop=0,
      idle=0)
  MoveSpriteAlongTextEx(sprite, time, "sizes", delay=0, onlyMeanwhile=0, x=1, y=1, fixed=1, alpha=1, .easing=0, loop=0,
      idle=0): (width, height, opacity), where 0 at the end is the picture's own size; x and y: 0 the left or top edge
      stays, 1 the middle, 2 the other edge; fixed 1: where it was at first, 0: where another motion brings it
  MoveSpriteAlongPointsEx(sprite, time, *sizes, count, delay=0, onlyMeanwhile=0, x=1, y=1, fixed=1, alpha=1,
      .easing=0, loop=0, idle=0)
  MoveSpriteAlongText3(sprite, time, "turns", delay=0, onlyMeanwhile=0, zoom=1, alpha=1, .easing=0, loop=0, idle=0):
      (angle, zoom, opacity), as in "(0, 1, 255) (256, 1.5, 255)"; `zoom` and `alpha` 0 leave the others out
  StartObjectZoom(object, mode, time, .scale, [.easing]): a sprite or control, to that part of its size in half the
      time; about its middle, with mode 0 a shrinking one onto its bottom

Drawing on images. [rect] is left, top, right, bottom, and without it the whole image
  ConvertSurfaceDepth(image, bits), IsSurfaceModified(image), SaveSurface(image, "file", format, 0): as .BMP; format 0
      without alpha, 1 with it, 2 the alpha alone
  LoadSurfaceFile(image, "picture", x, y, palette), LoadSurfaceFileFromMemory(image, *data, size, x, y, palette):
      draws it there; palette 1: an image of 8 bits takes its colours, too
  FillRect(image, left, top, right, bottom, red, green, blue), FillValue(image, argb, [rect]): the first and
      FillObject leave an alpha of 0
  FillColorKeepAlpha(image, red, green, blue, [rect]), FillAlpha(image, alpha, [rect]), SetWholeAlpha(image, alpha)
  SetPixel(image, x, y, argb), GetPixel(image, x, y)
  FindPaletteIndex(image, red, green, blue), CopyPalette(image, from), SetPaletteEntry(image, index, red, green, blue,
      apply), FillPalette(image, red, green, blue, apply): of images of 8 bits
  Brightness(image, level, [rect]), BrightnessValues(image, level, [rect]): 0 black, 255 as it is, 510 white; the
      second of the alpha
  FillColor(image, red, green, blue, opacity, [rect]), AddColor(image, red, green, blue, [rect]), SubColor(image, red,
      green, blue, [rect])
  FillColorOnAlpha(image, color, opacity, add, [rect]): where the image's own alpha counts; add is 0
  ColorBalance(image, red, green, blue, addRed, addGreen, addBlue, [rect]), ScaleAlpha(image, gain, offset, [rect]):
      times 128ths, 0 to 256, and then -255 to 255 more
  Grayscale(image, [rect]), Invert(image, mode, [rect]): 0 the colours, 1 alpha, too, 2 alone
  TwoColorOp(image, direction, red, green, blue, red2, green2, blue2, [rect]): from one colour to another, 0 to the
      right, 1 down
  Smooth(image, 2, [rect]), BoxBlur(image, x, y, byAlpha, [rect]): the second over so many pixels
  Mosaic(image, size, anchor, [rect]): from 0 the middle, 1 left top, 2 right top, 3 left bottom, 4 right bottom
  FlipVertical(image, [rect]), FlipHorizontal(image, [rect]), ConvertAlphaMode(image, straight): 0 multiplies the
      colours by their alpha, 1 divides them
  MatteOverColor(image, color), MakeAlphaFromKey(image, color): lays it over a colour; makes that one see-through

Copying images. [place] is x, y and then the part of the source: left, top, right, bottom. `mirror` 0 turns left and
right, 1 top and bottom, 2 both; `how` 0 blends, 1 adds, 2 subtracts
  Blt(to, from, [place]), BltMirror(to, from, mirror, [place]): as it is, but for the colour key
  AlphaBlt(to, from, [place]), AlphaBltMirror(to, from, mirror, [place]): by its alpha
  BltAlphaChannel(to, from, [place]), BltAlphaChannelMirror(to, from, mirror, [place]): an image of 8 bits into the
      alpha of one of 32, or back
  BltColorOnly(to, from, [place]), BltAlphaOnly(to, from, [place]), BltFromObject(to, from, [place]): the last takes
      also images of display objects
  OpacityBlt(to, from, opacity, [place]), AddBlt(to, from, opacity, [place]), SubBlt(to, from, opacity, [place]):
      without its alpha
  AlphaBltOpacity(how, to, from, opacity, [place]), BlendBlt3(to, from, opacity, [place]): by its alpha; the second
      where that of `to` counts, too
  HalfBlendBlt(how, to, from, [place]): the mean, the sum or the difference
  WeightedBlt(to, from, red, green, blue, toRed, toGreen, toBlue, [place]): so much of each, 0 to 255
  FillThroughMask(how, to, mask, opacity, red, green, blue, [place]): a colour through an image of 8 bits
  RuleBlend(to, from, rule, opacity, progress, softness, [place]), RuleAlphaBlend(to, from, rule, opacity, progress,
      softness, [place]): the rule is an image of 8 bits; progress 0 nothing, 1 to 255 first where the rule is dark,
      256 everywhere, then it goes again up to 512
  CrossFadeBlt(to, from, radius, opacity, [place]), CrossFadeAlphaBlt(to, from, radius, opacity, [place]): blurred
  BlendRect(to, from, method, opacity, keepAlpha, [place]): keepAlpha 1: that of `to` stays
  CrossFadeImages(to, first, second, opacity, alpha, [x, y], [width, height], [firstX, firstY], [secondX, secondY]):
      mixes two images; alpha 0 their colours, 1 alpha, too
  RuleTransitionStep(to, first, second, rule, progress, softness, alpha, [x, y], [width, height], [firstX, firstY],
      [secondX, secondY], [ruleX, ruleY]): the same by an image of 8 bits; progress 0 to 255

Stretching images. [area] is width, height, x=0, y=0 and then the part of the source. `quality` 0 shows hard pixels, 1
smooth ones, but not with method 2. With methods 4 to 10 nothing is drawn here
  BltScaled(to, from, [area]), BltScaledMirror(to, from, mirror, [area]), BltScaledBilinear(to, from, [area]): the
      last is smooth
  AlphaBltScaled(to, from, [area]), AlphaBltScaledMirror(to, from, mirror, [area]), BltAlphaChannelScaled(to, from,
      [area]), BltAlphaChannelScaledMirror(to, from, mirror, [area])
  BltColorOnlyScaled(to, from, [area]), BltAlphaOnlyScaled(to, from, [area]), BltFromObjectScaled(to, from, [area]),
      OpacityBltScaled(to, from, opacity, [area])
  WeightedBltScaled(to, from, red, green, blue, toRed, toGreen, toBlue, [area]), HalfBlendBltScaled(how, to, from,
      [area])
  AlphaBltOpacityScaled(how, to, from, opacity, [area]), BlendBlt3Scaled(to, from, opacity, [area])
  StretchBlendRect(to, from, method, quality, opacity, keepAlpha, [area])
  BltToQuad(to, from, x0, y0, x1, y1, x2, y2, x3, y3, [rect], [rect]), BltFromQuad(to, from, x0, y0, x1, y1, x2, y2,
      x3, y3, [rect], [rect]): onto four corners, or from them: left top, right top, left bottom, right bottom. Here
      and below the first [rect] is the part of the source, and the second the only part of `to` that changes
  BltRotated(to, from, pivot, x, y, angle, scale, [rect], [rect]), BltRotatedInverse(to, from, pivot, x, y, angle,
      scale, opacity, [rect], [rect]): 65536 is the usual size, x and y tell its left top corner before it turns; the
      second by its alpha
  AffineBlt(to, from, x0, y0, x1, y1, x2, y2, method, quality, opacity, keepAlpha, clear, argb, [rect], [rect]): onto
      the corners left top, right top and left bottom; clear 1: all around gets that colour
  AffineBltMatrix(to, from, a, b, c, d, e, f, method, quality, opacity, keepAlpha, clear, argb, [rect], [rect]): a
      pixel x, y goes to (a x + c y + e, b x + d y + f) / 65536
  StartWipe(kind, time, to, picture, ...): 0 to black, 1 to white: left, top, width, height; 2 to 7 a picture in
      strips out of the middle, 5 to 7 from the edges, 14 to 21 in stripes: x, y, by its alpha, left, top, width,
      height; 8 to 13 a color as 2 to 7: left, top, width, height, how, red, green, blue, where how 1 adds, 2
      subtracts and 4 to 255 is an opacity
  FinishWipe(wipe), StopWipe(wipe), IsWipeRunning(wipe)

Sprites: pictures on the stage of a canvas. `invert` 1 means all others
  CreateSprite(image, [left, top, right, bottom, x=0, y=0]): with 65535 as left the whole image. What a picture has of
      alpha counts; for an image that was drawn, SetNodeLevel says so
  CreateSpriteCopy(sprite), CreateColorRect(x, y, argb, width, height)
  DestroySprite(&sprite), DestroyAllSprites(), SetSpriteOwner(number), DestroySpritesByOwner(number, [invert])
  InsertNode(canvas, sprite, priority, [tag], [list]), InsertNodeAfterEqual(canvas, sprite, priority, [tag], [list]):
      lets it be seen; list 0, or 1 for the second one, which stands in front and which transitions leave alone
  RemoveNode(canvas, sprite), RemoveNodesByPriority(canvas, priority, [invert])
  RemoveNodesWhere(canvas, tag, id, [invert]), SetNodesVisibleWhere(canvas, on, priority, [tag, id], [invert]): -1
      any; the id is that of SetNodeId
  SetNodePriority(canvas, sprite, priority, [onlyIfChanged]), SetNodePriorityAfterEqual(canvas, sprite, priority,
      [onlyIfChanged])
  ClearDrawLists(canvas): takes all from it, which is seen after InvalidateStage
  SetNodeVisible(sprite, on), GetNodeState(sprite): 0 on no canvas, 1 hidden, 2 visible
  SetNodeDirty(sprite), InvalidateNodeRect(sprite, left, top, right, bottom): it is drawn anew, or a part of its image
      is
  SetNodeLevel(sprite, method): of a colour rectangle 0, 2 adds, 3 subtracts. SetNodeOpacity(sprite, opacity)
  SetNodePosition(sprite, x, y), MoveNode(sprite, x, y), SetNodeId(sprite, id)
  HitTestNode(sprite, x, y, exact), NodesIntersect(sprite, other): exact 1: only where its alpha is not 0
  GetNodeRect(sprite, [&left], [&top], [&right], [&bottom]), DrawNodeInto(image, sprite)
  SetNodeSize(sprite, width, height), SetNodeSizeAndPosition(sprite, width, height, x, y): stretches it; 0, 0: as it
      is
  SetSpriteImage(sprite, image, left=-1, [top, right, bottom, x, y]): left alone -1: the same part at the same place,
      65535: all of it, at 0, 0. SyncSpriteImage(sprite, on=1): shows what was drawn on its image
  SetSpriteSourceRect(sprite, left, top, right, bottom), SetSpriteSourceOffset(sprite, x, y): which part of its image
      is seen, and how far that is moved
  RotateSprite(sprite, angle, [.zoom]), SetSpriteAnchor(sprite, pivot, [x, y]): about which point, usually the middle;
      5 and x, y: that one of it
  ResetSpriteTransform(sprite, [.zoom]): neither turned nor zoomed, with room for that. SetSpriteDrawMode(sprite,
      quality): when turned or stretched: 0 hard pixels, 1 to 3 smooth ones
  CreateSpriteWorkSurface(sprite, width, height), ReleaseSpriteWorkSurface(sprite): room beforehand, for one that is
      neither turned nor zoomed
  SetColorRectColor(sprite, color), SetColorRectSize(sprite, width, height), SetColorRectSizeAndPosition(sprite,
      width, height, x, y)

The stage of a canvas
  SetStageBackgroundImage(canvas, image, [x, y], [redraw]), SetStageBackgroundOffset(canvas, x, y): that pixel of the
      image is seen in the corner; redraw 0: not yet
  SetStageBackgroundColor(canvas, color, [mode]): 2 beside the image, else in its place
  PrepareStageBackground(canvas, x, y, width, height, [rect]): stretches the image, or that part of it, to this place
  SetStageBackgroundZoom(canvas, x, y, angle, scale.), SetStageBackgroundAnchor(canvas, pivot, [x, y]): turned about
      this point, usually the middle, with 5 about x, y, and then moved by x, y; scale 1.5
  GetStageBackground(canvas, [&image], [&x], [&y], [&red], [&green], [&blue])
  InvalidateStage(canvas), AddStageDirtyRect(canvas, left, top, right, bottom): everything is drawn anew, or this part
  SetCanvasStageMode(canvas, on): 1 shows its stage, 0 what is drawn on the canvas itself
  ComposeStage(canvas), ComposeStageInto(canvas, image, mode, id, second): its picture as it would be now, into an
      image of its size, with all sprites in mode 0, those of the id (SetNodeId) in 1, all others in 2, none in 3;
      `second` 1: also the second list
  SetStageClearFlags(canvas, hideFirst, hideSecond), SetStageNoBackground(canvas, on): leaves out these lists of
      sprites, or the background, so that they are drawn over what was there; from InvalidateStage on
  SetComposeFlag(on): draws in bands, which is faster

Messages. `message("...")` makes one, `choices("...")` a list of choices: see gamekit help script
  SetMessageText(message): the message that windows show, and the next commands draw. EnableMessageText(on)
  SetupTextDrawer(image, shownBy, x, y, font, alpha, centred, space): where and how it is drawn; shownBy: the sprite
      with that image; alpha 1 where the image's own counts; the last two as in SetWindowTextLayout
  DrawNextMessageToken(run): 0 a character was drawn, with `run` all up to the next sign; 1 to 3 a wait, 4 a page, 5
      the end, 6 a "text", 7 a number, 8 a record
  DrawMessageToPageEnd(), SkipMessageText(tags, draw), RedrawMessageText(), GetTextPen(&x, &y): the first draws
      from the beginning of the page, and the second goes over so many <...>, with -1 all
  DrawMessageText(x, y, field, [image], [mode], [font]): the name; mode 255 as set up, else as `alpha`
  GetMessageField($to, field): 1 who speaks, 2 what follows "|". GetPlainMessageText($to)
  GetMessageTagText($to), GetMessageTagValue(): of the last <"text"> and <5>
  SaveTextPosition(), RestoreTextPosition(), ClearMessageText()
  IsMessageRead(), SetReadFlagFile("file"), LoadReadFlags(): what was read is kept in that file
  SetStoredTextCount(count), SetStoreTexts(on): the last messages are kept, up to 255
  GetStoredTextCount(), GetStoredTextIndex(), HasPreviousStoredText(), HasNextStoredText()
  ShowPreviousStoredText(), ShowNextStoredText(), ShowOldestStoredText(), ShowNewestStoredText()
  ShowStoredText(index), MoveInStoredTexts(count): makes it the present message; 0 when done

Choices of the message
  SetChoiceList(choices), AddChoice("text"), ClearChoices(), EnableChoices(on), ResetChoiceMarks(),
      SetChoiceCapacity(count): without that, there is room for 8
  GetChoiceCount(), GetChoiceText(index), CopyChoiceText(index, $to, bytes)
  DrawChoiceText(index, x, y, [image], [mode], [font]): as DrawMessageText
  SelectChoice(index): remembers it. GetSelectedChoice(), WasChoiceTaken(index): in this or an earlier game; both only
      of SetChoiceList

Moving pictures
  CreateImageSet("animation", [paletted]), DeleteImageSet(&set), ClearImageSets(), ReloadImageSet(set, "animation",
      [paletted]): from "gamekit anime"
  StartImageSetAnimation(canvas, set, group, cycles, priority=0, x=0, y=0, catchUp=1, ends=1, delay=0): a task. Cycles
      -1: without end; 0: once, and the last picture goes with `ends`. catchUp 1 leaves pictures out when they are
      late
  GetImageSetAnimationFrame(task), StopImageSetAnimationAt(task, 0, cycles): after this round the next group follows,
      and the end when there is none
  CreateImageSetData("animation"), DeleteImageSetData(&data), ClearImageSetData(), ReloadImageSetData(data,
      "animation"): for the effect "bg_anime"
  GetImageSetDataInfo(data, index): 0 width, 1 height, 2 groups, 3 the most pictures of one
  CreateListedRecord("picture", cells, time, sprite, image, x, y, order=0, end=0, blend=0, paletted=0, color=-1): a
      strip: cells side by side, of which one at a time is drawn into the sprite's picture, or without one into the
      image. order 0 around, 1 back and forth, 2 at random; end 0 the first cell stays, 1 the last one, 2 nothing;
      blend 1: by its alpha; color: what is see-through, -1 nothing
  ResetListedRecord(strip, "picture", cells, time, sprite, image, x, y, [order, end], [blend, paletted, color])
  AttachToListedRecord(strip, sprite), DetachFromListedRecord(strip, sprite): other sprites with the same image.
      DeleteListedRecord(&strip), ClearListedRecords(), GetObjectImage(strip): its cells
  StartTextReveal(strip, cycles=0, pause=0, random=0, pauseFirst=0): shows its cells so often, 0 without end, and
      rests in between, up to `random` longer
  StartSoundLevelAnimation(strip, sound): a mouth. The sound is made with flags 2, and plays already
  LoadResourceSetA(canvas, "layout", priority, second=0, paletted=0), GetResourceSetACount(): shows a screen of "gamekit
      layout" as sprites. DestroySpritesByOwner removes them, but not the background; ClearResourceSetA() only forgets
      which they are
  GetResourceSetAEntry(index, [&image], [&sprite], [&width], [&height], [&frames])
  GetResourceSetAEntries(first, count, [&images], [&sprites], [&widths], [&heights], [&frames]): into arrays; count 0:
      all
  LoadResourceSetB("layout", firstId, priority=0, green=0), GetResourceSetBCount(): the same as buttons, which
      answer after AddControl. green 1: theirs is see-through, and the background grey.
      DeleteGraphicObjectsByOwner removes them, not ClearResourceSetB()
  GetResourceSetBEntry(index, [&control], [&width], [&height], [&frames])
  GetResourceSetBEntries(first, count, [&controls], [&widths], [&heights], [&frames])

Time
  GetTime(): milliseconds. A script waits with `local until = GetTime() + 500` and, in the next line,
      `while GetTime() < until { yield }`. GetLocalTime(&year, &month, &day, &hour, &minute)
  CreateStopwatches(count), ResetStopwatch(index), GetStopwatch(index), SetStopwatch(index, time): from 0 on
  PauseStopwatch(index), ResumeStopwatch(index), PauseAllStopwatches(), ResumeAllStopwatches()

Keys, mouse and joystick. Pressed: in this frame; down: still. Actions are what the player means: 0 up, 1 down, 2
left, 3 right, 4 decide, 5 cancel. Devices: 0 keyboard, 1 mouse, 2 joystick. Codes of keys are 1 Escape, 2 to 11 the
digits 1 to 0, 28 Return, 57 Space, 59 to 68 F1 to F10, 200 up, 208 down, 203 left, 205 right; of the mouse 0 left, 1
right, 2 middle; of the joystick 0 to 3 its directions, 4 the first button. What has turned a page, ended a wait or
answered a question is not pressed for the script that follows. Presses that follow each other quickly at one place
(within a quarter of a second, or a third behind a page), or come from a held key, are meant for what stood there at the
first of them: controls and questions that have come since do nothing
  IsDecidePressed(), IsCancelPressed(), IsUpPressed(), IsDownPressed(), IsLeftPressed(), IsRightPressed()
  IsDecideDown(), IsCancelDown(), IsUpDown(), IsDownDown(), IsLeftDown(), IsRightDown()
  IsSkipKeyPressed(), IsSkipKeyDown(), IsActionPressed(action), IsActionDown(action)
  FirstActionPressed(first, count), FirstActionDown(first, count): which one, -1 none; count 0: of all from that on
  BindAction(action, device, code), UnbindAction(action, device, code), RebindAction(action, device, code, oldCode)
  IsKeyPressed(code), IsKeyDown(code), GetScrollLock(), GetCapsLock(), GetNumLock(), QueryKeyboardReserved(code)
  EnableKeyboard(repeats): 0: a key that is held is pressed once
  IsLeftClicked(), IsRightClicked(), IsMiddleClicked(), IsLeftButtonDown(), IsRightButtonDown(), IsMiddleButtonDown()
  IsWheelUp([&turn]), IsWheelDown([&turn]): 120 a step
  GetPointerPosition(&x, &y), SetPointerPosition(x, y): -1, -1 outside. GetPointerEdge(): where it touches the edge,
      as the keys of the numeric pad lie; 0 nowhere
  SetSystemCursor(shape), ShowCursor(on), SetImageCursor(object, cells, time, backAndForth, x, y): a display object
      follows the pointer, with its pixel x, y there; cells 0: it stands still. 0 takes it away
  GetJoystickButtonCount(), IsJoystickButtonPressed(button), IsJoystickButtonDown(button): from 0 on

Sounds that a script holds itself. Volumes are 0 to 256, pans -10000, left, to 10000, right
  CreateSoundBuffer("sound", flags=0), CreateStreamSoundBuffer("sound"), CreateStreamSoundBufferEx("file", "next"):
      flags 1 for GetSoundBufferSample, 2 for GetSoundBufferLevel and mouths; a stream is for music and long sounds
  DuplicateSoundBuffer(sound), DestroySoundBuffer(&sound), DestroyAllSoundBuffers()
  PlaySoundBuffer(sound), PlaySoundBufferLooped(sound), PauseSoundBuffer(sound), ResumeSoundBuffer(sound),
      StopSoundBuffer(sound)
  FadeInSoundBuffer(sound, time, [loop]), FadeOutSoundBuffer(sound, time): to a pause
  PauseAllSoundBuffers(), ResumeAllSoundBuffers(), StopAllSoundBuffers()
  SetSoundBufferPosition(sound, time), GetSoundBufferPosition(sound), GetSoundBufferLength(sound): milliseconds
  SetSoundBufferVolume(sound, volume), SetSoundBufferPan(sound, pan), SetSoundBufferFrequency(sound, hertz)
  AdjustSoundBuffer(sound, volume, pan, hertz): by so much. GetSoundBufferSettings(sound, [&volume], [&pan], [&hertz])
  GetSoundBufferFormat(sound, [&channels], [&hertz], [&bits]), GetSoundBufferDataSize(sound)
  GetSoundBufferSample(sound, offset), GetSoundBufferLevel(sound, offset, steps): at that byte; how loud, from 0 to
      steps - 1
  WriteWaveFile("from", "to"), SetSoundFileReading(whole)
  SetPrimarySoundFormat(channels, [hertz], [bits])
  LoadSoundPlugin("path"), LoadSoundPluginFolder("folder"), UnloadSoundPlugin(type), CallSoundPluginAssist(type, ...)

Music, and sounds on channels. Volumes are 0 to 100. Besides there is a level, 0 to 256, as the player has it; -1
leaves either alone. Pans are as above. Music comes back to its begin after its end, behind its lead-in, unless `loop`
is 0
  PlayBgm("music", [loop], ["leadIn"]), StopBgm(), PauseBgm(), ResumeBgm(), IsBgmPlaying(), GetBgmBuffer(): as a sound
  FadeInBgm(time, "music", [loop], ["leadIn"]), FadeOutBgm(time), FadeBgmVolume(volume, time)
  CrossFadeBgm(time, "music", [loop], ["leadIn"], [overlap], [volume]): the new music begins when `overlap`
      milliseconds of the old one are left; without it both at once
  SetBgmVolume(volume, level=-1), SetBgmPan(pan), GetBgmFadeState(): 0 none, 1 to another volume, 2 in, 3 out, 4 across
  SetSoundChannelCount(count), LoadSoundChannel(channel, "sound"), LoadSoundChannelStream(channel, "sound"),
      UnloadSoundChannel(channel): from 0 on
  PlaySoundChannel(channel, [loop]), StopSoundChannel(channel), IsSoundChannelPlaying(channel)
  FadeInSoundChannel(time, "sound", channel, [loop], [stream]), FadeOutSoundChannel(time, channel)
  FadeSoundChannelVolume(channel, volume, time), SetSoundChannelVolume(channel, volume, level=-1),
      SetSoundChannelPan(channel, pan)
  SetSoundChannelKind(channel, kind): 1 effects, 2 the program's sounds, 4 voices; where `kinds` stands, the sum of
      some
  GetSoundChannelFadeState(channel), GetSoundChannelBuffer(channel)
  LoadVoiceChannel(channel, "voice", count=0, ...): "YMD001" is VOICE/YMD001.OGG, unless its `speaker` is switched off
  LowerBgmForChannel(channel, .factor): while it plays, to that part of its level
  SetSoundKindLevel(level, loopedOnly, kinds): for what is heard now, too
  SetSoundSetting(group, item, [value], [keep], [force]), GetSoundSetting(group, item): switches and levels:
      0, on: music. 1, on, kinds: sounds of these kinds
      2, which, on and 3, which, level: those that begin from now on; which: 0 effects, 1 the program's, 2 voices
      4, 0, on: everything. 4, 1, level: all. 4, 2, level: voices besides

Movies
  OpenMovie("movie", windowed=0, priority=0): among the sprites of the screen image, or with windowed 1 over the whole
      picture. CloseMovie(), PlayMovie(), StopMovie(), PauseMovie(), ResumeMovie(), SetMovieLoop(on)
  SetMovieRect(left, top, right, bottom), GetMovieLength(), GetMovieWidth(), GetMovieHeight()
  GetMovieState(): 0 it stands, 1 it plays, 2 a pause, 3 not ready yet, or it cannot be opened. GetMovieNode(): as a
      sprite
  SeekMovie(time), GetMoviePosition(), SetMovieVolume(volume), StepMovieFrame(), StepMovieFrames(count): to 256; steps
      only of windowed ones
  AddMovieRate(change), SetMovieRate(rate): 65536 is the usual one

Controls. SetControlCanvas says on which canvas they stand, which needs a stage: one from CreateOverlayCanvas. They are
seen at once, and answer after AddControl: in each frame ProcessControlInput lets them work, and GetControlEvent tells
the id of the one that was chosen or moved. A list with an id tells the line instead, from 0 on, an icon in it the line
+ the number of lines, and a map its id + the area
  SetControlCanvas(canvas), AddControl(control, [position]), RemoveControl(control), RemoveAllControls(): keys go from
      one position to the next, and where two controls overlap, the first one takes the click
  ProcessControlInput(), GetControlEvent(): -1 when there was none. ResetControlInput(), SetControlFocus(control)
      Return presses the control under the pointer, but not where it turns a page: while a message waits, and in loops
      that look for it with IsDecidePressed
  SaveControls(), RestoreControls(): puts them aside for another screen; a message that waits behind it rests
  SetControlTracking(on, delay, duration, [font]): the help at the pointer, on pale paper: the font needs dark letters;
      duration 0: while it rests there. SetCursorKind(kind): 0 an arrow, 1 a hand, 3 moves, 4 text, 6 resizes
  GetControlValueA(), GetControlValueB(): the controls with the keys and under the pointer
  DeleteGraphicObject(&control), DeleteAllGraphicObjects(), DeleteGraphicObjectsByOwner(tag, [invert])
  SetControlSetting(tag), SetControlFlag(second): of the next ones: their tag; whether they stand in the second list
  SetControlId(control, id), SetControlName(control, "help"), SetControlBounds(control, left, right, up, down):
      neighbours for the keys, 0 the next one
  SetControlNotifyValues(control, chosen, entered, left): sound channels that are heard, -1 none
  SetControlEnabled(control, on), IsControlEnabled(control), SetControlVisible(control, on), IsControlVisible(control)
  SetControlPosition(control, x, y), SetControlPriority(control, priority), SetControlStyle(control, opacity)
  GetControlValueC(control), GetControlValueD(control): its width and height
  GetDisplayObjectSprite(control, index), GetDisplayObjectSurface(control, index): index 0, or the choice of a menu
  SetDisplayObjectState(control, *value), GetDisplayObjectState(control): whether it is checked, the chosen line or
      area, how far it is scrolled; of an entry its text; into a window it writes one
  SetDisplayObjectFlag(control, on): all of its rectangle answers. SetDisplayObjectOption(control, on): it takes no
      input, as menus and maps after an answer; 0 lets them answer again

Buttons, lists and entries. `disabled` and `pressed` 1: there is such a cell
  CreateTextSprite(x, y, width, height, disabled=0, "text"=0, font=0, priority=0): a button with a text,
      in the font's colour: dark letters suit its usual face
  CreateSurfaceSprite(x, y, "picture", disabled=0, pressed=1, method=2, keyX=-1, keyY=-1, priority=0): cells side by
      side, as it is, pointed at, pressed and disabled
  CreateImageRefSprite(x, y, image, disabled=0, pressed=1, method=2, priority=0)
  CreateWidgetObject(x, y, "picture", type, disabled=0, leader=0, method=2, keyX=-1, keyY=-1, priority=0): type 0 is
      a check box of 6 cells: as it is, pointed at, pressed, and these three when it is checked; 1 one of 4, without the
      pressed ones; 2 a radio button of 4: as it is, pointed at, pressed, chosen; 3 one of 3, without the pressed one.
      With `disabled` 1 there are 2 more. The leader is the first button of a group; that one itself has 0 there
  CreateWidgetFromSurface(x, y, image, type, disabled=0, leader=0, method=2, priority=0)
  SetWidgetObjectContent(button, index), GetWidgetObjectValue(button): which one of a group is chosen
  CreatePushButton(x, y, width, height, argb=-1, argb=-1, argb=-1, priority=0): an area in these colours, as it is,
      pointed at and pressed; -1 as usual
  CreateHotSpot(x, y, width, height, centreX=-2, centreY=-2, active=1, clickable=1): an area that nobody sees; whether
      it answers the pointer, and clicks. The centre is where keys put the pointer, -2 the middle.
      SetHotSpotCentre(spot, x, y)
  CreateSurfaceImageWidget(x, y, upright, thickness=16, thumb=0xD4D0C8, track=0xE2DFDA, hovered=0x400080FF,
      pressed=0x4000FF80, arrows=0, priority=0): a scroll bar, in colours; `hovered` and `pressed` lie over the thumb
  CreateSurfaceImageWidgetEx(x, y, thumbX, thumbY, "thumb", firstCap=0, lastCap=0, "track"=0, firstCap=0, lastCap=0,
      "firstArrow"=0, "lastArrow"=0, disabled=0, upright=1, method=2, keyX=-1, keyY=-1): one of pictures, each of 3
      frames: as it is, pointed at, pressed, and with `disabled` one more. They stand side by side in upright bars,
      else one below the other; those of arrows always side by side. Caps are the pixels at both ends that are not
      stretched; thumbX and thumbY count from x, y
  SetImageWidgetContent(bar, length, total, visible, value, margin=0, shortestThumb=16): length in pixels, and what it
      scrolls, how much of that is seen and from where on. A thumb of pictures ends the margin earlier: with arrows of
      16 pixels thumbY is 16, and the margin -16
  GetImageWidgetValues(bar, [&value], [&largest]), SetControlDefaultsD(jumps, step): of the next scroll bars: a click
      brings the thumb there; how far wheel and keys move it
  CreateListContainer(x, y, font, height, width, "thumb", firstCap, lastCap, barLength, barX, barY, method=2,
      "icons"=0, gap=3, priority=0): lines to choose from; the thumb has 4 frames side by side, and its bar stands at
      barX, barY on the screen; a height of -5 is 5 lines. Icons let each line be checked: 4 cells, unchecked, the same
      pointed at, checked, the same pointed at
  SetListEntry(list, "text", ["face"], [scroll]): adds a line, which is seen after RedrawList(list, scroll).
      GetListCount(list)
  SetListText(list, line, checked, redraw), ListOp(list, line): whether a line is checked
  SetControlDefaultsE(argb, argb, argb, checked): of the next lists: the paper, the frame of the line that is pointed
      at, the chosen line, and whether new lines begin checked
  CreateWidgetKind10("map", count, x, y, clickable): areas of a picture that is not seen: its levels of grey, 0, 1, 2
      and so on, are their numbers, and count is one more than the highest
  SetKind10Entry(areas, index, on, ["help"]): on -1: as it is. The grey 0 around the others is an area, too: with index
      and `on` 0 it no longer answers
  CreateTextEntry(x, y, font, width, [padding], [border], [priority]): AttachTextInput lets the player type. Return
      leads to the next control. Entries have no events: the text is done when IsKeyPressed(28) is 1, or with a button
  CreateTextEntryEx(x, y, font, lines, width, [padding], [spacing], [border], [priority]): Ctrl+Return begins a line
  SetControlDefaultsB(length, argb, ink), SetControlDefaultsC(length, first, second): of the next entries: most bytes,
      paper and letters; the same of what an input method composes
  AttachTextInput(on), SetTextInputTarget(font, right, top): the mode of the input method is shown there; font 0:
      nowhere
  SetControlDefaultsA(face, argb): colours of the next buttons with a text, and what lies over them at the pointer

Text windows and message windows. A message window shows the message of SetMessageText as fast as the player reads
  CreateWindow(x, y, width, height, font, [rubyFont], ["picture"], ["shape"], ["plain"], [priority]): as large as its
      picture, if it has one: see SetWindowImage
  CreateExtendedWindow(x, y, width, height, font, [rubyFont], ["picture"], ["shape"], ["plain"], [priority]): a
      message window
  ExtendedWindowOpA(window, [skip]): begins the message; with `skip`, text that was read may be passed over
  GetExtendedWindowValueA(window): 1 it is being written, 2 it waits for the player, 3 it is complete, 4 it was
      skipped
  GetExtendedWindowValueB(window): where it has stopped: 0 behind a character, 1 to 3 at a wait, 5 at the end
  ExtendedWindowOpB(window): the whole page at once. ExtendedWindowOpC(window, what): 0 goes on, 1 to the end of the
      page, 2 over all waits to the next page or the end, 3 as a click does
  ExtendedWindowOpD(window, strip): the mark that is seen while it waits, from CreateListedRecord with
      GetDisplayObjectSprite(window, 0) as its sprite. It stands at the strip's x, y in the window
  AttachWindowToExtendedWindow(window, nameWindow, alignment): 0, 1 in the middle, 2 left, 3 right, 4 spread
  AttachWidgetToExtendedWindow(window, checkBox): skips while it is checked
  SetExtendedWindowFlag(window, on): whether a click completes the page. GetExtendedWindowText(window, $to): what
      follows "|"
  IsNotExtendedWindow(control)
  ResetWindow(window): a new page; a menu without choices. What the next ones change counts from there on
  SetWindowSource(window, font, [rubyFont]), SetWindowTextColour(window, color)
  SetWindowMargins(window, left, top, right, bottom, [lineLeft, lineTop], [lineRight, lineBottom]): around the text,
      and around each line. Of a menu: around what answers in a choice, and where its text begins
  SetWindowTextAppearance(window, tint, color, opacity): the background; tint 0 a colour, 1 the picture over it
  SetWindowTextLayout(window, centred, lineGap, characterGap, wrap, [reserve], [rubyGap]): centred 1: kanji in the
      middle of their cells; wrap 1: lines end by themselves, and so many letters earlier
  SetWindowImage(window, "picture", "shape", "plain", resize), PrepareWindowSurface(window, image, shape, plain,
      resize): the shapes have 8 bits and lie in the player's colour below the picture, or without one
  WindowOpC(window, on): upright writing, in columns from right to left, for which its fonts are turned
  WindowOpA(window, width, height): its size. MeasureWindowText(window, *text, edge, &width, &height)
  SetWindowFlag(window, opacity): the player drags it by its picture, outside the margins, where that is at least so
      opaque; a window without a picture stays
  WindowOpB(window, on): readies it for parts of its text that can be chosen, which no command makes

Choice menus. They answer once with GetControlEvent: their id, and added to it the number of the choice. ResetWindow
and new choices make them ready again. A mouse that rests on a new choice lights it after a quarter of a second
  CreateWidgetKind6(left, middle, width, height, gap, font, priority): its left side and the height of its middle, and
      the size of one choice
  Kind6Draw(menu, "text", ["help"], [disabled], [value], ["request"], [number], ["target"], [&chosen], [&hovered],
      [&left]): adds a choice; disabled 1: it cannot be chosen; `value` is the number under which it is remembered;
      the variables become 1 when it is chosen, pointed at and left
  Kind6SetContent(menu, cells, pressed, disabled, "picture", "shape", "plain", ["header"], ["headerShape"],
      ["headerPlain"], ["footer"], ["footerShape"], ["footerPlain"]): pictures of a choice, and above and below them,
      each with as many cells side by side: usual, hovered, pressed, disabled
  Kind6SetArea(menu, width, height, header, [footer]): without pictures
  Kind6SetColours(menu, usual, taken, [hovered]), Kind6SetFrame(menu, top, bottom, takenTop, takenBottom, hoveredTop,
      [hoveredBottom]): the letters of the next choices; the second with a font of SetGlyphEdge. As the last color cyan
      is 0xFF00FFFF
  Kind6SetOption(menu, mode, argb): behind the hovered text: 0 nothing, 1 the colour, 2 as opaque as it says, 3
      inverted
  Kind6SetSize(menu, x, y): how far a pressed text moves. Kind6SetState(menu, choice, look): 0 usual, 1 hovered, 2
      pressed, 3 disabled
  SetCurrentKind6Widget(menu): marks the choices of the message that were taken before. Kind6Compare(menu): another
      one, too

Text scenes: see gamekit help scene
  SetNvsVariableLink(index, &variable): before the next one; 0 what was chosen
  NvsStartFrame(0, 0, [canvas]), EndNvsFrame(): before a save of a scene is loaded, too
  NvsRunScript(mode, ["scene"]): mode 0 begins it, -1 goes on where it has paused or a save was made. retNvsExp tells
      how it has ended: gamekit help script. The "continue" of a title opens the load screen, and once LoadSlot was 0
      there, NvsRunScript(-1, 0) follows

Dialogs, and the system around the game. Icons are 0 none, 1 a warning, 2 information, 3 a question, 4 an error
  ShowMessage("caption", "text", [icon]), AskYesNo("caption", "text", [icon]), AskOkCancel("caption", "text", [icon]):
      1 for yes and OK
  ShowNotice(question, "caption", "text"): 0 with OK, 1 with yes and no
  OpenDocument("address"), OpenFolderWindow("folder"), CopyFileOut("name", "to"): in the player's browser or file
      manager; a file of the game to a path
  GetSpecialFolder($to, which): 0 system, 1 documents, 2 pictures, 3 user data, 4 desktop; room for 260 bytes
  SetWallpaper("picture", style), SetScreenSaver("file"), StartScreenSaver(): the first two only write to the log
  NoOperation(...), Reserved(...)

A script of its own
  Call("script"), Jump("script"), End(): what `call`, `jump` and `end` do, once the script yields; after Jump it must
      end, as with `return`
)help";

}  // namespace vn::gamekit
