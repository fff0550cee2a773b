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
//   x=5   of effects and transitions: what they get when it is left out; 1.0d is a double, which has two words
//
// A word without the right sign is refused where authors use it rightly, so try each line that you change.
#pragma once

namespace vn::gamekit {

inline constexpr char kCommandReference[] =
    R"help(Commands of scripts, with what they take: "x" is a text, .x or x. a number that may have a fraction, &x
the address of a variable that gets a value, $x a variable that gets a text: its name without &, and *x whatever fits.
[x] may be left out at the end, [x, y] only together, ... are as many more as there are. Whether something is so is 1 or
0. A canvas, font, sprite, control or the like is what the command has answered that makes one; 0 is none. Most other
commands answer 0 when they have done their work.

The program and its settings
  SetWindowOption(option, value): 0: whether the screen mode may change; 1: what the desktop's keys do in full screen
  SetAppSetting(index, value), GetAppSetting(index): the program's own settings
  GetSystemValue(index): a fact about the program
  GetAppText(index, $to, bytes): 2 the folder of saves
  SetAppConfig(group, index, *value), GetAppConfig(group, index): what the player chooses in the settings
  SetVoiceGroupField(speaker, field, value): of a `speaker`; 0 volume, 1 whether it is heard, 2 a mark
  GetVoiceGroupField(speaker, field): also 3 name, 4 name before the first word, 5 and 6 its voice files
  ApplyTextSettings(onlyChanged, clear, window, menu, font, fonts, history): texts follow the player's settings
  ChangeScreenMode(mode): 0, 1 and 2 the full screen, 3 the window; the answer is 0 when done
  TakeScreenModeSwitched(): 1 once after each switch
  SuspendVblankWait(on): no waiting for the display
  BeginTimingOverride(), EndTimingOverride(), BeginCoarseTiming(), EndCoarseTiming(): frames as fast as they come
  LowerGameThreadPriority(), RestoreGameThreadPriority()
  SetFrameRate(framesPerSecond), GetMeasuredFrameRate()
  SetHoldFlag(on): the game stands still
  InvokeMenuCommand(command, wait): 0 settings, 1 save, 2 load, 3 close, 4 screen mode, 5 version, 6 title
  GetSystemDialogState(): which dialog of the program is open; 0 none
  GetSystemFont(0, which): a font of the message box: 0 for the program's texts, 1 for the game's
  SystemService(number, ...): 0 music, fade, on: begins music; 1 its number; 4 x, y, time, force, mode: moves the
      pointer; 5 text, delay: a notice; 7 flags, text, x, y, button, canvas: the message box; 9 what, script: how much
      was read

Variables and saves
  ResetVariables(scope, type), ClearVariables(scope, type): to their first values, to 0. Scopes: 0 all, 1 `shared`, 2
      `save`, 3 `system`; types: 0 all, 1 numbers, 2 texts
  StoreVariables(scope, type), RestoreVariables(scope, type), StoreVariable(&variable): to a second copy, and back
  WriteVariablesFile("file", &number, &text, fromCopy): all `save` variables; number and text can be read alone
  ReadVariablesFileHeader("file", &number, &text), ReadVariablesFile("file")
  SetSystemDataName("file"), SaveSystemData(), LoadSystemData(): `system` variables and what was read
  SetSaveInfo(entry, "title", &messages): what the slots of a game without scenes say: the title, and also the message
      where that variable is not 0. ScriptBootFlg is -entry when MAIN begins anew
  MarkSaveVariable(&variable)
  SetSaveCapture(canvas, "name"): what the slot shows; a game without scenes needs it to be saved
  SetLoadSlot(page, slot): for LoadSlot(-1, 0)
  SaveSlot(page, slot), LoadSlot(page, slot): 0 when done. Slot -1 of pages 10 and 11: the next, the newest
  GetSlotCaption($text, page, slot, lines): title and date of a slot
  ReadSlotInfo(page, slot, [image, $title, $message, $date, wrap]): each 0 or a place for it; -1 when the slot is
      empty
  WriteSlotMessage(page, slot, "text"), CopySlot(page, slot, toPage, toSlot), DeleteSlot(page, slot)
  HoldState(), RestoreHeldState(), HasHeldState(), DropHeldState(): a save in memory

Texts. Places for texts are variables: CopyText(line, "...")
  CopyText($to, "text"), AppendText($to, "text"), TextLength("text"): lengths are bytes; kanji and kana have two
  CopyTextPart($to, from, "text", bytes), CopyTextUntil($to, from, "text", byte)
  CompareText("a", "b"), CompareTextNoCase("a", "b"): below 0, 0 or above 0
  MatchTextPart("a", "b", fromA, fromB, bytes): 0 when they are the same
  FormatText($to, "format", ...): %d a number, %s a text, %05d with zeros, %x
  TextToInteger("text"), TextToFloat("text"), ToUpper($text), ToLower($text)
  CopyToClipboard("text", [bytes])
  RunInputDialog($to): asks the player for a text; 0 when there is one
  SetInputDialog("caption", "text", wideOnly, bytes, 0, width, x, y): how it looks next time

Memory and numbers
  AllocateMemory(bytes), AllocateZeroedMemory(bytes), FreeMemory(address)
  FillWords(*to, *word, count), FillBytes(*to, byte, count), CopyBytes(*to, *from, count)
  Sine(angle), Cosine(angle): 512 steps make a turn, 65536 is 1
  PolarToPoint(angle, radius, x, y, &x, &y)
  Random(n), SeedRandom(seed), TwisterRandom(n), SeedTwister(seed): 0 to n - 1
  AddFloat(a., b.), SubtractFloat(a., b.), MultiplyFloat(a., b.), DivideFloat(a., b.)
  IndexOfMaximum(count, ...), IndexOfMinimum(count, ...)

Folders and files. Paths are C:\FOLDER\NAME; names are found in the game's folders and archives
  SetBaseDirectory("path"), GetBaseDirectory(), SetCurrentDirectory("path")
  AddSearchFolder("path", atFront), RemoveSearchFolder("path", index), GetSearchFolder(index), ClearSearchFolders()
  FindFile($path, "name"), FindFileAnywhere($path, "name"), GetFileSize("name", [&size]): the first two answer 0 when
      found
  MountArchive("path", id, ownFolder, last), UnmountArchive(id, index), GetArchiveCount(), ClearArchives()
  GetArchiveEntryCount(id), GetArchiveEntryName(id, entry), CallArchiveReaderOption(id, ...)
  GetArchiveEntryInfo(id, entry, [&stored], [&size], [&time], [&kind], [&attribute])
  LoadArchivePlugin("path"), ScanArchivePlugins("folder"), UnloadArchivePlugins(type), CallArchivePluginAssist(type,
      ...)
  LoadSpiPlugin("path"), ScanSpiPlugins("folder"): for archives or pictures, by another interface
  RemoveLastPathComponent($path), SplitFileName($path, $name), GetFileNamePart("path", $name)
  GetFileExtension("path", $extension), RemoveFileExtension($path, $extension)
  CreateFileObject(), DeleteFileObject(&file), DeleteAllFileObjects(): what the next ones take as `file`
  LoadFile(file, "name"), LoadArchiveEntry(file, id, entry, "name"), OpenFileStream(file, "name"): 0 when done
  CreateFile(file, "path", overwrite), OpenFileReadWrite(file, "path"), CloseFile(file)
  GetFileData(file), GetFileObjectSize(file), GetFileObjectPath(file), TellFile(file)
  SeekFile(file, position), SeekFileRelative(file, distance), ReadFile(file, *to, bytes), ReadFileLine(file, $to, bytes)
  WriteFile(file, *from, bytes), WriteFileFormatted(file, "format", ...)
  AllocatePreloader(slots), QueuePreload(first, count, ...), WaitPreload(), ReleasePreload(first, count)
  GetPreloadData(slot), GetPreloadSize(slot): files that are read while the game goes on
  ScanFiles("folder", "pattern", folders, subfolders): how many there are; the next ones tell about each. `folders`: 0
      files alone, 1 both, 2 folders alone; `subfolders` 1: also what lies in these
  GetFileListName(index), GetFileListSize(index), GetFileListAttributes(index), ClearFileList()
  GetFileListTime(index, [&year], [&month], [&day], [&hour], [&minute], [&second], [&weekday])
  GetFileWriteTime("name", [&year], [&month], [&day], [&hour], [&minute], [&second], [&weekday])
  AcceptDroppedFiles(on), GetDroppedFile(index), ClearDroppedFiles(): index -1: how many there are
  OpenFileDialog("title", $path, $name, "folder", "filter"), SaveFileDialog("title", $path, $name, "folder", "filter",
      "extension"): the filter is "Texts\t*.txt;*.log\tAll\t*"
  FolderDialog("title", "folder", $path)
  RunProgram("command", wait, "output"), CreateDirectory("path"), MoveFile("from", "to"), CopyFileIfNewer("from", "to",
      mode)

Fonts and the texts they draw. Colours are 0xRRGGBB, or red, green, blue
  CreateGlyphFont("face", height): for windows, menus and messages; "ＭＳ ゴシック" and "ＭＳ Ｐゴシック" are always there
  CreateGdiFont("face", height): smooth text as the system writes it
  DestroyFont(&font), DestroyAllFonts(), SetDefaultFont(font)
  SetFontFace(font, "face"), SetFontHeight(font, height), SetFontStyle(font, bold, italic)
  SetFontEscapement(font, angle): tenths of a degree; SetFontDrawMode(font, mode): 0 hard edges, 1 and 2 smooth ones
  SetTextColor(font, red, green, blue), SetDecorationColor(font, red, green, blue)
  SetTextDecoration(font, mode, x, y): 0 nothing, 1 a shadow at x, y, 2 an outline
  SetTextBackground(font, on, red, green, blue), SetLineSpacing(font, pixels), SetLineSpacingFromShadow(font, on)
  SetUnderlineStrike(font, underline, strike), SetCharSet(font, number): of a font from CreateGdiFont
  SetGlyphCacheSize(font, glyphs), SetGlyphRaster(font, strength, radius): how outlines look
  SetGlyphEdge(font, on, top, bottom): text from one colour to another
  LoadGlyphImage(font, "picture", count, width, height, which): icons, written @1 in texts
  MeasureText(font, "text", &width, &height, [&left], [&top]), MeasureRotatedText(font, "text", &width, &height,
      [&left], [&top])
  DrawText(image, x, y, "text", [font]); only with fonts from CreateGdiFont: DrawTextGdi(image, x, y, "text", [font]),
      DrawTextFormatted(image, x, y, "format", ...)
  DrawTextGlyph(image, x, y, "text", [font]): with a glyph font onto a picture that is partly see-through
  EnumFontFamilies(filter, characterSet): how many there are; the filter is a sum: 1 without fonts made of dots, 2 only
      those whose letters are all as wide, 4 without the "@" names, 8 only those of the character set: 128 is Japanese.
      GetFontFamilyName(index, $to), GetFontFamilyNamePointer(index)

The display, and tasks that move by themselves
  SetVsyncMode(blanks), GetVsyncMode(), SetBackgroundColor(red, green, blue), SetAutoClear(on)
  IsScaledPresentation(), GetOutputRect([&left], [&top], [&width], [&height])
  IsTaskRunning(task), RemoveTask(&task), PauseTask(task), ResumeTask(task)
  RemoveTasksByTag(tag), PauseTasks(tag), ResumeTasks(tag): -1 all
  StartLayerEffect(canvas, "effect", ...), ControlLayerEffect(effect, ...), QueryLayerEffect(effect, ...)
  CallEffectPluginAssist("name", ...). What effects take: gamekit help effects

Images: surfaces, which are pictures, and canvases, which have a stage for sprites
  CreateSurface(width, height, bits, [flags]), CreateSurfaceLike(image, [flags]): bits are 32 or 8. With flags 0,
      here and below, it takes neither DrawTextGdi nor BltFromObject
  CreateSurfaceFromImage("picture", [flags]), CreatePalettedSurfaceFromImage("picture", [flags])
  CreateSurfaceFromMemory(*data, size, [flags]), CreatePalettedSurfaceFromMemory(*data, size, [flags])
  CreateSurfaceFromText("text", [font], [flags])
  CreateOverlayCanvas(width, height, 32, stage): the whole screen of a script; stage 1, or 2 with a second list of
      sprites
  CreateCanvas(width, height, 32, stage): its next page
  CreateCanvasImage(width, height, bits, stage)
  GetScreenImage(), SetScreenImage(image): what the player sees
  DestroyObject(&image), DestroyAllObjects(), SetObjectOwner(number): of all that is made from now on
  DestroyObjectsByOwner(number, flags): display objects; with flag 1 images, too; with flag 2 those of all others
  GetWidth(image), GetHeight(image), GetImageUserX(image), GetImageUserY(image)
  SetColorKeyAt(image, x, y), SetColorKeyRGB(image, red, green, blue), ClearColorKey(image): what is see-through
  FillObject(image, red, green, blue)
  SetImageCacheLimit(megabytes), ReleaseCachedImage("picture")
  LoadImagePlugin("path"), ScanImagePlugins("folder"), UnloadImagePlugin(type), CallImagePluginAssist(type, ...)
  PairCanvas(canvas, other), GetPairedCanvasObject(canvas), SwapPairedPages(canvas, what): 1 backgrounds, 2 both, else
      sprites
  StartCanvasTransition(canvas, "transition", pages, exchange, ...): to the paired canvas. Pages are 1 with their
      sprites, 2 backgrounds alone. With `exchange` 1 they change places at the end, with 0 the canvas shows its own
      again. Pages are 0 for what was drawn on the canvases: nothing changes places, and the new picture is seen until
      SetScreenImage. Then what the transition takes; words left out at the end are as with effects: cross(time=1000),
      rule(time=1000, image, softness=32), trans(time=1000, pattern, backwards), tone(time=1000, color, back),
      scroll(time=1000, direction, style, .acceleration), wave(time=1000, mode, amplitude=40, density=2000, color,
      color), mosaic(time=1000, anchor, block=64, shape), rotaxis(time=1000, axis), zoomflip(time=1000, mode, method),
      rotcenter(time=1000, mode, method), addsub(time=1000, mode), hblur(time=1000, mode, radius=32),
      ripple(time=1000, x=-1, y=-1, distance, .aspect=1, .speed=6, strength=24), quake(turns, x, y, time=1000, .rest,
      black)
  FinishCanvasTransition(canvas), IsCanvasTransitionRunning(canvas), GetCanvasSnapshot(canvas)
  DrawPatternFrame(pattern, to, from, progress, x, y, how): one of 87 patterns; progress 0 to 256; how 0 as it is, 1
      by its alpha
  CreateSurfaceImage(width, height), LoadSurfaceImage("picture"), LoadSurfaceImageFromMemory(*data, size)
  CreateTextImage("text", [font]), CreateTextObject(memory, "text", [font])
  LoadYmgImage(flags, "picture"), LoadYmgImageFromMemory(flags, *data, size)
  CreateCanvasObject(texture, width, height, bits, stage)

Display objects: what is seen while there is no screen image. Those of images, canvases and patterns show something;
quads, polygons and triangles would need a 3D device, which there is not
  CreateImageRect(image, [left, top, right, bottom, x, y]), CreateQuad(image, [left, top, right, bottom, x, y])
  CreateCanvasRect(image, [left, top, right, bottom, x, y]), CreateCanvasQuad(image, [left, top, right, bottom, x, y])
  CreatePolygon(type, color, count, ...), CreateColorQuad(width, height, color, x, y): colours are 0xAARRGGBB
  CreateTriangle(x0, y0, x1, y1, x2, y2, color, x, y), CreateStateBlock(), CreateBlendStateBlock()
  CreatePatternObject(target, image, pattern, [x, y, progress])
  DestroyDisplayObject(&object), AttachAfterEqual(object, priority, tag), AttachBeforeEqual(object, priority, tag)
  Detach(object), DetachPriority(priority), DetachTag(tag)
  SetDisplayVisible(object, on), IsDisplayVisible(object), SetVisibleWhere(on, priority, [tag])
  SetPriorityAfterEqual(object, priority, onlyIfChanged), SetPriorityBeforeEqual(object, priority, onlyIfChanged)
  SetDisplayImage(object, image), SetDisplaySourceRect(object, x, y, [left, top, right, bottom])
  SetDisplayPosition(object, x, y), SetDisplaySize(object, width, height), MoveDisplayObject(object, x, y)
  SetDisplaySizeAndPosition(object, width, height, x, y), GetDisplayRect(object, [&left], [&top], [&right], [&bottom])
  HitTestDisplayObject(object, x, y, exact), DisplayObjectsIntersect(object, other)
  RotateDisplayObject(object, angle, pivot): pivot 0 to 3 the corners, 4 the middle
  SetBlendStates(object, on, source, destination), SetBlendMode(object, add, alpha, [brightness])
  SetDisplayColor(object, color), SetVertexColor(object, index, color), SetVertexColors(object, a, b, c, d)
  SetTriangleColors(object, a, b, c), SetDisplayAlpha(object, alpha), SetVertexAlpha(object, index, alpha)
  SetVertexAlphas(object, a, b, c, d), SetTriangleAlphas(object, a, b, c)
  SetColorStage(object, operation, first, second), SetAlphaStage(object, operation, first, second)
  SetQuadCorners(object, x0, y0, x1, y1, x2, y2, x3, y3), SetColorQuadSize(object, width, height)
  SetColorQuadSizeAndPosition(object, width, height, x, y), SetPrimitiveType(object, type)
  SetVertexPosition(object, index, x, y), SetPolygonLine(object, x0, y0, x1, y1), SetTriangle(object, x0, y0, x1, y1,
      x2, y2)
  SetPatternProgress(object, progress), SetPatternNumber(object, pattern), SetPatternTarget(object, image)
  SetPatternPosition(object, x, y), MovePattern(object, x, y)

Motions: "(x, y, opacity) (x, y, opacity)", each point in `time` milliseconds; the answer is a task
  MoveDisplayObjectAlongText(object, time, "points", delay, onlyMeanwhile, [mode, spline, .easing, loop, priority])
  MoveDisplayObjectAlongPoints(object, time, *points, count, delay, onlyMeanwhile, [mode, spline, .easing, loop,
      priority])
  MoveSpriteAlongText(sprite, time, "points", delay, onlyMeanwhile, [mode, spline, .easing, loop, priority])
  MoveSpriteAlongPoints(sprite, time, *points, count, delay, onlyMeanwhile, [mode, spline, .easing, loop, priority])
  MoveSpriteAlongTextEx(sprite, time, "sizes", delay, onlyMeanwhile, [x, y, fixed, alpha, .easing, loop, priority])
  MoveSpriteAlongPointsEx(sprite, time, *sizes, count, delay, onlyMeanwhile, [x, y, fixed, alpha, .easing, loop,
      priority])
  MoveSpriteAlongText3(sprite, time, "turns", delay, onlyMeanwhile, [zoom, alpha, .easing, loop, priority]): (angle,
      zoom, opacity)
  StartObjectZoom(object, mode, time, .scale, [.easing])

Drawing on images. [rect] is left, top, right, bottom, and without it the whole image
  ConvertSurfaceDepth(image, bits), IsSurfaceModified(image), SaveSurface(image, "file", format, plugin): format 0
      without alpha, 1 with it, 2 the alpha alone
  LoadSurfaceFile(image, "picture", x, y, palette), LoadSurfaceFileFromMemory(image, *data, size, x, y, palette)
  FillRect(image, left, top, right, bottom, red, green, blue), FillValue(image, color, [rect])
  FillColorKeepAlpha(image, red, green, blue, [rect]), FillAlpha(image, alpha, [rect]), SetWholeAlpha(image, alpha)
  SetPixel(image, x, y, color), GetPixel(image, x, y), FindPaletteIndex(image, red, green, blue), CopyPalette(image,
      from)
  SetPaletteEntry(image, index, red, green, blue, apply), FillPalette(image, red, green, blue, apply)
  Brightness(image, level, [rect]), FillColor(image, red, green, blue, opacity, [rect])
  AddColor(image, red, green, blue, [rect]), SubColor(image, red, green, blue, [rect])
  FillColorOnAlpha(image, color, opacity, add, [rect]), Grayscale(image, [rect]), Invert(image, mode, [rect])
  ColorBalance(image, red, green, blue, addRed, addGreen, addBlue, [rect]), Smooth(image, mode, [rect])
  Mosaic(image, size, anchor, [rect]), TwoColorOp(image, mode, red, green, blue, red2, green2, blue2, [rect])
  BrightnessValues(image, level, [rect]), ScaleAlpha(image, gain, offset, [rect]), BoxBlur(image, x, y, flag, [rect])
  FlipVertical(image, [rect]), FlipHorizontal(image, [rect]), ConvertAlphaMode(image, straight)
  MatteOverColor(image, color), MakeAlphaFromKey(image, color)

Copying images. [place] is x, y and then the part of the source: left, top, right, bottom
  Blt(to, from, [place]), BltMirror(to, from, mode, [place]): mode 0 turns left and right, 1 top and bottom, 2 both.
      AlphaBlt(to, from, [place]), AlphaBltMirror(to, from, mode, [place])
  BltAlphaChannel(to, from, [place]), BltAlphaChannelMirror(to, from, mode, [place]), BltColorOnly(to, from, [place])
  BltAlphaOnly(to, from, [place]), BltFromObject(to, from, [place]), FillThroughMask(mode, to, mask, opacity, red,
      green, blue, [place])
  OpacityBlt(to, from, opacity, [place]), WeightedBlt(to, from, red, green, blue, toRed, toGreen, toBlue, [place])
  HalfBlendBlt(mode, to, from, [place]), AddBlt(to, from, opacity, [place]), SubBlt(to, from, opacity, [place])
  AlphaBltOpacity(flag, to, from, opacity, [place]), BlendBlt3(to, from, opacity, [place])
  RuleBlend(to, from, rule, opacity, progress, softness, [place]), RuleAlphaBlend(to, from, rule, opacity, progress,
      softness, [place]): progress 0 nothing, 1 to 255 first where the rule is dark, 256 everywhere, then it goes
      again up to 512
  CrossFadeBlt(to, from, radius, opacity, [place]), CrossFadeAlphaBlt(to, from, radius, opacity, [place]): blurred
  BlendRect(to, from, method, opacity, keepAlpha, [place])

Stretching images. [area] is width, height, x, y and then the part of the source
  BltScaled(to, from, [area]), BltScaledMirror(to, from, mode, [area]), BltScaledBilinear(to, from, [area])
  AlphaBltScaled(to, from, [area]), AlphaBltScaledMirror(to, from, mode, [area]), BltAlphaChannelScaled(to, from,
      [area])
  BltAlphaChannelScaledMirror(to, from, mode, [area]), BltColorOnlyScaled(to, from, [area]), BltAlphaOnlyScaled(to,
      from, [area])
  BltFromObjectScaled(to, from, [area]), OpacityBltScaled(to, from, opacity, [area])
  WeightedBltScaled(to, from, red, green, blue, toRed, toGreen, toBlue, [area]), HalfBlendBltScaled(mode, to, from,
      [area])
  AlphaBltOpacityScaled(flag, to, from, opacity, [area]), BlendBlt3Scaled(to, from, opacity, [area])
  StretchBlendRect(to, from, method, quality, opacity, keepAlpha, [area])
  BltToQuad(to, from, x0, y0, x1, y1, x2, y2, x3, y3, [rect], [rect]): onto four corners
  BltFromQuad(to, from, x0, y0, x1, y1, x2, y2, x3, y3, [rect], [rect]): from four corners
  BltRotated(to, from, pivot, x, y, angle, scale, [rect], [rect]): 512 steps make a turn, 65536 is the usual size;
      pivot 0 to 3 the corners, 4 the middle
  BltRotatedInverse(to, from, pivot, x, y, angle, scale, opacity, [rect], [rect]): the same by the alpha of `from`
  AffineBlt(to, from, x0, y0, x1, y1, x2, y2, method, quality, opacity, keepAlpha, clear, color, [rect], [rect])
  AffineBltMatrix(to, from, a, b, c, d, e, f, method, quality, opacity, keepAlpha, clear, color, [rect], [rect])
  CrossFadeImages(to, first, second, opacity, alpha, ...), RuleTransitionStep(to, first, second, rule, progress,
      softness, alpha, ...)
  StartWipe(kind, time, to, picture, ...): 0 to black, 1 to white, 2 to 7 and 14 to 21 a picture in strips: x, y,
      by its alpha, left, top, width, height; 8 to 13 a color: left, top, width, height, how, red, green, blue
  FinishWipe(wipe), StopWipe(wipe), IsWipeRunning(wipe)

Sprites: pictures on the stage of a canvas. Higher priorities lie behind
  CreateSprite(image, left, top, right, bottom, x, y): 65535 as left: the whole image
  CreateSpriteCopy(sprite), CreateColorRect(x, y, color, width, height)
  DestroySprite(&sprite), DestroyAllSprites(), SetSpriteOwner(number), DestroySpritesByOwner(number, invert)
  InsertNode(canvas, sprite, priority, tag, list), InsertNodeAfterEqual(canvas, sprite, priority, tag, list): list 0,
      or 1 for the second one, which transitions leave alone
  RemoveNode(canvas, sprite), RemoveNodesByPriority(canvas, priority, invert), RemoveNodesWhere(canvas, tag, id,
      invert)
  SetNodePriority(canvas, sprite, priority, onlyIfChanged), ClearDrawLists(canvas)
  SetNodePriorityAfterEqual(canvas, sprite, priority, onlyIfChanged), SetNodesVisibleWhere(canvas, on, priority, tag,
      id, invert)
  SetNodeVisible(sprite, on), GetNodeState(sprite), SetNodeDirty(sprite), InvalidateNodeRect(sprite, left, top, right,
      bottom)
  SetNodeLevel(sprite, method): how it is drawn; 2 by its alpha. SetNodeOpacity(sprite, opacity): 0 to 255
  SetNodePosition(sprite, x, y), MoveNode(sprite, x, y), SetNodeId(sprite, id), HitTestNode(sprite, x, y, exact)
  NodesIntersect(sprite, other), GetNodeRect(sprite, [&left], [&top], [&right], [&bottom]), DrawNodeInto(image,
      sprite)
  SetNodeSize(sprite, width, height), SetNodeSizeAndPosition(sprite, width, height, x, y)
  SetSpriteImage(sprite, image, left, [top, right, bottom, x, y]), SyncSpriteImage(sprite, clear)
  SetSpriteSourceRect(sprite, left, top, right, bottom), SetSpriteSourceOffset(sprite, x, y),
      SetSpriteDrawMode(sprite, mode)
  SetSpriteAnchor(sprite, mode, [x, y]), RotateSprite(sprite, angle, .zoom), ResetSpriteTransform(sprite, .zoom): "1.5"
  CreateSpriteWorkSurface(sprite, width, height), ReleaseSpriteWorkSurface(sprite)
  SetColorRectColor(sprite, color), SetColorRectSize(sprite, width, height), SetColorRectSizeAndPosition(sprite,
      width, height, x, y)

The stage of a canvas
  SetStageBackgroundImage(canvas, image, x, y, redraw), SetStageBackgroundColor(canvas, color, mode)
  SetStageBackgroundOffset(canvas, x, y), SetStageBackgroundAnchor(canvas, mode, [x, y])
  PrepareStageBackground(canvas, x, y, width, height, [rect]), SetStageBackgroundZoom(canvas, x, y, angle, scale.):
      turned about its anchor, and moved by x, y
  GetStageBackground(canvas, [&image], [&x], [&y], [&red], [&green], [&blue])
  InvalidateStage(canvas), AddStageDirtyRect(canvas, left, top, right, bottom), SetCanvasStageMode(canvas, on)
  ComposeStage(canvas), ComposeStageInto(canvas, image, mode, id, second): its picture as it would be now, with all
      sprites in mode 0, those of the id (SetNodeId) in 1, all others in 2, none in 3; `second` 1: also the second list
  SetStageClearFlags(canvas, hideFirst, hideSecond): the lists of sprites
  SetStageNoBackground(canvas, on), SetComposeFlag(on)

Messages. `message("...")` makes one, `choices("...")` a list of choices: see gamekit help script
  SetMessageText(message): the message that windows show, and the next commands draw. EnableMessageText(on)
  SetupTextDrawer(image, shownBy, x, y, font, alpha, centred, space): where and how it is drawn
  DrawNextMessageToken(run): 0 a character was drawn, with `run` all up to the next sign; 1 to 3 a wait, 4 a page, 5
      the end, 6 a "text", 7 a number, 8 a record
  DrawMessageToPageEnd(), SkipMessageText(tags, draw), RedrawMessageText(), GetTextPen(&x, &y)
  DrawMessageText(x, y, field, [image], [mode], [font]): the name; mode 255 as set up
  GetMessageField($to, field): 1 who speaks, 2 what follows "|". GetPlainMessageText($to)
  GetMessageTagText($to), GetMessageTagValue(), SaveTextPosition(), RestoreTextPosition(), ClearMessageText()
  IsMessageRead(), SetReadFlagFile("file"), LoadReadFlags(): what was read is kept in that file
  SetStoredTextCount(count), SetStoreTexts(on): the last messages are kept, up to 255
  GetStoredTextCount(), GetStoredTextIndex(), HasPreviousStoredText(), HasNextStoredText()
  ShowPreviousStoredText(), ShowNextStoredText(), ShowOldestStoredText(), ShowNewestStoredText()
  ShowStoredText(index), MoveInStoredTexts(count): makes it the present message; 0 when done

Choices of the message
  SetChoiceList(choices), AddChoice("text"), ClearChoices(), EnableChoices(on), ResetChoiceMarks(),
      SetChoiceCapacity(count): without that, there is room for 8
  GetChoiceCount(), GetChoiceText(index), CopyChoiceText(index, $to, bytes)
  DrawChoiceText(index, x, y, [image], [mode], [font])
  SelectChoice(index): remembers it. GetSelectedChoice(), WasChoiceTaken(index): in this or an earlier game

Moving pictures
  CreateImageSet("animation", [paletted]), DeleteImageSet(&set), ClearImageSets(), ReloadImageSet(set, "animation",
      [paletted]): from "gamekit anime"
  StartImageSetAnimation(canvas, set, group, cycles, [priority, x, y, catchUp, ends, delay]): a task. Cycles
      -1: without end; 0: once, and the last picture goes with `ends`
  GetImageSetAnimationFrame(task), StopImageSetAnimationAt(task, 0, cycles): after this round the next group follows,
      and the end when there is none
  CreateImageSetData("animation"), DeleteImageSetData(&data), ClearImageSetData(), ReloadImageSetData(data, "animation")
  GetImageSetDataInfo(data, index): 0 width, 1 height, 2 groups, 3 the most pictures of one
  CreateListedRecord("picture", cells, time, sprite, image, x, y, loop, end, [blend, paletted, key]): cells side by
      side, of which one at a time is drawn into the sprite's picture, or without one into the image: the mark where a
      message waits. loop 0 around, 1 back and forth; end 2: nothing stays; blend 1: by its alpha
  ResetListedRecord(strip, "picture", cells, time, sprite, image, x, y, [loop, end], [blend, paletted, key])
  AttachToListedRecord(strip, sprite), DetachFromListedRecord(strip, sprite), DeleteListedRecord(&strip),
      ClearListedRecords()
  StartTextReveal(strip, cycles, pause, random, randomFirst): shows its cells. StartSoundLevelAnimation(strip, sound):
      a mouth
  GetObjectImage(object)
  LoadResourceSetA(canvas, "layout", priority, second, paletted), ClearResourceSetA(), GetResourceSetACount(): a layout
      of sprites
  GetResourceSetAEntry(index, [&image], [&sprite], [&width], [&height], [&frames])
  GetResourceSetAEntries(first, count, [&images], [&sprites], [&widths], [&heights], [&frames])
  LoadResourceSetB("layout", firstId, priority, green), ClearResourceSetB(), GetResourceSetBCount(): a layout of buttons
  GetResourceSetBEntry(index, [&control], [&width], [&height], [&frames])
  GetResourceSetBEntries(first, count, [&controls], [&widths], [&heights], [&frames])

Time
  GetTime(): milliseconds. GetLocalTime(&year, &month, &day, &hour, &minute)
  CreateStopwatches(count), ResetStopwatch(index), GetStopwatch(index), SetStopwatch(index, time)
  PauseStopwatch(index), ResumeStopwatch(index), PauseAllStopwatches(), ResumeAllStopwatches()

Keys, mouse and joystick. Pressed: in this frame; down: still
  IsDecidePressed(), IsCancelPressed(), IsUpPressed(), IsDownPressed(), IsLeftPressed(), IsRightPressed()
  IsDecideDown(), IsCancelDown(), IsUpDown(), IsDownDown(), IsLeftDown(), IsRightDown()
  IsSkipKeyPressed(), IsSkipKeyDown(), IsActionPressed(action), IsActionDown(action)
  FirstActionPressed(first, count), FirstActionDown(first, count)
  BindAction(action, device, code), UnbindAction(action, device, code), RebindAction(action, device, code, oldCode)
  IsKeyPressed(code), IsKeyDown(code), GetScrollLock(), GetCapsLock(), GetNumLock(), EnableKeyboard(on),
      QueryKeyboardReserved(code)
  IsLeftClicked(), IsRightClicked(), IsMiddleClicked(), IsLeftButtonDown(), IsRightButtonDown(), IsMiddleButtonDown()
  IsWheelUp([&steps]), IsWheelDown([&steps]), GetPointerPosition(&x, &y), SetPointerPosition(x, y), GetPointerEdge()
  SetSystemCursor(shape), SetImageCursor(image, x, y, cells, loop, time), ShowCursor(on)
  GetJoystickButtonCount(), IsJoystickButtonPressed(button), IsJoystickButtonDown(button)

Sounds that a script holds itself
  CreateSoundBuffer("sound", flags), CreateStreamSoundBuffer("sound"), CreateStreamSoundBufferEx("file", "next")
  DuplicateSoundBuffer(sound), DestroySoundBuffer(&sound), DestroyAllSoundBuffers()
  PlaySoundBuffer(sound), PlaySoundBufferLooped(sound), PauseSoundBuffer(sound), ResumeSoundBuffer(sound),
      StopSoundBuffer(sound)
  FadeInSoundBuffer(sound, time, loop), FadeOutSoundBuffer(sound, time)
  PauseAllSoundBuffers(), ResumeAllSoundBuffers(), StopAllSoundBuffers()
  SetSoundBufferPosition(sound, time), GetSoundBufferPosition(sound), GetSoundBufferLength(sound): milliseconds
  SetSoundBufferVolume(sound, volume), SetSoundBufferPan(sound, pan), SetSoundBufferFrequency(sound, hertz)
  AdjustSoundBuffer(sound, volume, pan, hertz), GetSoundBufferSettings(sound, [&volume], [&pan], [&hertz])
  GetSoundBufferFormat(sound, [&channels], [&hertz], [&bits]), GetSoundBufferDataSize(sound)
  GetSoundBufferSample(sound, offset), GetSoundBufferLevel(sound, offset, steps), WriteWaveFile("from", "to")
  SetPrimarySoundFormat(channels, [hertz], [bits]), SetSoundFileReading(whole)
  LoadSoundPlugin("path"), LoadSoundPluginFolder("folder"), UnloadSoundPlugin(type), CallSoundPluginAssist(type, ...)

Music, and sounds on channels. Volumes are 0 to 100, levels 0 to 256, times milliseconds
  PlayBgm("music", [loop], ["leadIn"]), StopBgm(), PauseBgm(), ResumeBgm(), IsBgmPlaying(), GetBgmFadeState(),
      GetBgmBuffer()
  FadeInBgm(time, "music", [loop], ["leadIn"]), FadeOutBgm(time), FadeBgmVolume(volume, time)
  CrossFadeBgm(time, "music", [loop], ["leadIn"], [overlap], [volume]), SetBgmVolume(volume, level), SetBgmPan(pan)
  SetSoundChannelCount(count), LoadSoundChannel(channel, "sound"), LoadSoundChannelStream(channel, "sound"),
      UnloadSoundChannel(channel)
  PlaySoundChannel(channel, loop), StopSoundChannel(channel), IsSoundChannelPlaying(channel)
  FadeInSoundChannel(time, "sound", channel, loop, stream), FadeOutSoundChannel(time, channel)
  FadeSoundChannelVolume(channel, volume, time), SetSoundChannelVolume(channel, volume, level),
      SetSoundChannelPan(channel, pan)
  SetSoundChannelKind(channel, kinds): 1 effects, 2 the program's sounds, 4 voices
  GetSoundChannelFadeState(channel), GetSoundChannelBuffer(channel)
  LoadVoiceChannel(channel, "voice", count, ...), LowerBgmForChannel(channel, .factor)
  SetSoundSetting(group, item, [value], [level], [mask]), GetSoundSetting(group, item), SetSoundKindLevel(level,
      loopedOnly, kinds)

Movies
  OpenMovie("movie", windowed, priority), CloseMovie(), PlayMovie(), StopMovie(), PauseMovie(), ResumeMovie(),
      SetMovieLoop(on)
  SetMovieRect(left, top, right, bottom), GetMovieLength(), GetMovieWidth(), GetMovieHeight()
  GetMovieState(): 0 it stands, 1 it plays, 2 a pause, 3 it could not be opened. GetMovieNode(): as a sprite
  SeekMovie(time), GetMoviePosition(), SetMovieVolume(volume), StepMovieFrame(), StepMovieFrames(count)
  AddMovieRate(change), SetMovieRate(rate): 65536 is the usual one

Controls. SetControlCanvas says on which canvas they stand, which needs a stage: one from CreateOverlayCanvas. In each
frame ProcessControlInput lets them work, and GetControlEvent tells the id of the one that was chosen or moved. A list
tells the line, an icon in it the line + the number of lines, and a map its id + the area
  SetControlCanvas(canvas), AddControl(control, position), RemoveControl(control), RemoveAllControls(): position -1:
      the last one
  ProcessControlInput(), GetControlEvent(): -1 when there was none. ResetControlInput(), SetControlFocus(control)
  SaveControls(), RestoreControls(): puts them aside for another screen; a message that waits behind it rests
  SetControlTracking(on, delay, duration, [font]): the help at the pointer. SetCursorKind(kind)
  GetControlValueA(), GetControlValueB(): the controls with the keys and under the pointer
  DeleteGraphicObject(&control), DeleteAllGraphicObjects(), DeleteGraphicObjectsByOwner(tag, invert)
  SetControlSetting(tag), SetControlFlag(second): of the next ones: their tag; whether they stand in the second list
  SetControlId(control, id), SetControlName(control, "help"), SetControlBounds(control, left, right, up, down):
      neighbours
  SetControlNotifyValues(control, chosen, entered, left): sounds. SetControlEnabled(control, on),
      IsControlEnabled(control)
  SetControlVisible(control, on), IsControlVisible(control), SetControlPosition(control, x, y)
  SetControlPriority(control, priority), SetControlStyle(control, opacity), GetControlValueC(control),
      GetControlValueD(control): its width and height
  GetDisplayObjectSprite(control, index), GetDisplayObjectSurface(control, index)
  SetDisplayObjectState(control, *value), GetDisplayObjectState(control): whether it is checked, the chosen line, how
      far it is scrolled; in a window: writes a text
  SetDisplayObjectFlag(control, on): all of its rectangle answers. SetDisplayObjectOption(control, on): it takes no
      input

Buttons, lists and entries
  CreateTextSprite(x, y, width, height, [disabled, "text", font, priority]): a button with a text
  CreateSurfaceSprite(x, y, "picture", [disabled, pressed, method, keyX, keyY, priority]): cells side by side, as it
      is, pointed at, pressed and disabled; the last two when it has them
  CreateImageRefSprite(x, y, image, [disabled, pressed, method, priority])
  CreateWidgetObject(x, y, "picture", type, [disabled, leader, method, keyX, keyY, priority]): type 0, 1 a check box
      of 6 or 4 cells, 2, 3 a radio button of 4 or 3 behind its leader; with `disabled` 2 more
  CreateWidgetFromSurface(x, y, image, type, [disabled, leader, method, priority])
  SetWidgetObjectContent(button, index), GetWidgetObjectValue(button): which one of a group is chosen
  CreatePushButton(x, y, width, height, color, hovered, pressed, priority): colours are 0xAARRGGBB, -1 as usual
  CreateHotSpot(x, y, width, height, [centreX, centreY, active, clickable]): answers the pointer and clicks when told
      so. The centre is where keys put the pointer, -2 the middle. SetHotSpotCentre(spot, x, y)
  CreateSurfaceImageWidget(x, y, upright, [thickness, thumb, track, hovered, pressed, arrows, priority]): a scroll bar
  CreateSurfaceImageWidgetEx(x, y, thumbX, thumbY, "thumb", [firstCap, lastCap, "track", firstCap, lastCap,
      "firstArrow", "lastArrow"], [disabled, upright, method, keyX, keyY]): one of pictures,
      each of 3 frames: as it is, pointed at, pressed, and with `disabled` one more. They stand side by side in upright
      bars, else one below the other
  SetImageWidgetContent(bar, length, total, visible, value, [margin], [shortestThumb]): a thumb of pictures ends the
      margin earlier: with arrows of 16 pixels thumbY is 16, and the margin -16
  GetImageWidgetValues(bar, [&value], [&largest]), SetControlDefaultsD(jumps, step): of the next scroll bars
  CreateListContainer(x, y, font, height, width, "thumb", firstCap, lastCap, barLength, barX, barY, [method, "icons",
      gap, priority]): lines to choose from, each with a check mark; the thumb has 4 frames side by side
  SetListEntry(list, "text", ["face"], [scroll]): adds a line. RedrawList(list, scroll), GetListCount(list)
  SetListText(list, line, checked, redraw), ListOp(list, line): whether a line is checked
  SetControlDefaultsE(paper, hovered, selected, checked): of the next lists
  CreateWidgetKind10("map", count, x, y, clickable): areas of a picture whose values are their numbers
  SetKind10Entry(areas, index, on, ["help"]): on -1: as it is
  CreateTextEntry(x, y, font, width, [padding], [border], [priority])
  CreateTextEntryEx(x, y, font, lines, width, [padding], [spacing], [border], [priority])
  SetControlDefaultsB(length, paper, ink), SetControlDefaultsC(capacity, first, second): of the next entries
  AttachTextInput(on), SetTextInputTarget(font, x, y), SetControlDefaultsA(face, hovered): colours of the next buttons

Text windows and message windows. A message window shows the message of SetMessageText as fast as the player reads
  CreateWindow(x, y, width, height, font, [rubyFont], ["picture"], ["shape"], ["plain"], [priority])
  CreateExtendedWindow(x, y, width, height, font, [rubyFont], ["picture"], ["shape"], ["plain"], [priority]): a message
      window
  ExtendedWindowOpA(window, skip): begins the message; with `skip`, text that was read may be passed over
  GetExtendedWindowValueA(window): 1 it is being written, 2 it waits for the player, 3 it is complete, 4 it was
      skipped
  GetExtendedWindowValueB(window): where it has stopped: 0 behind a character, 1 to 3 at a wait, 5 at the end
  ExtendedWindowOpB(window): the whole page at once. ExtendedWindowOpC(window, what): 0 and 1 go on to the next wait
      or page, 2 to the end, 3 as a click does
  ExtendedWindowOpD(window, strip): the mark where it waits, from CreateListedRecord with
      GetDisplayObjectSprite(window, 0) as its sprite
  AttachWindowToExtendedWindow(window, nameWindow, alignment): 0, 1 in the middle, 2 left, 3 right, 4 spread
  AttachWidgetToExtendedWindow(window, checkBox): skips while it is checked
  SetExtendedWindowFlag(window, on): whether a click completes the page. GetExtendedWindowText(window, $to): what
      follows "|"
  IsNotExtendedWindow(control)
  ResetWindow(window): a new page; a menu without choices. SetWindowSource(window, font, [rubyFont])
  SetWindowMargins(window, left, top, right, bottom, [lineLeft, lineTop], [lineRight, lineBottom])
  SetWindowTextAppearance(window, tint, color, opacity): the background; tint 0 a colour, 1 the picture over it
  SetWindowFlag(window, opacity): the frame drags it where it is at least so opaque. SetWindowTextColour(window,
      color)
  SetWindowTextLayout(window, centred, lineGap, characterGap, wrap, [reserve], [rubyGap])
  MeasureWindowText(window, *text, edge, &width, &height)
  WindowOpA(window, width, height): its size. WindowOpC(window, on): upright writing, in columns from right to left,
      for which its fonts are turned. WindowOpB(window, on): readies it for parts of its text that can be chosen, which
      no command makes
  SetWindowImage(window, "picture", "shape", "plain", resize), PrepareWindowSurface(window, image, shape, plain, resize)

Choice menus. They answer with GetControlEvent: their id, and added to it the number of the choice
  CreateWidgetKind6(left, middle, width, height, gap, font, priority)
  Kind6Draw(menu, "text", ["help"], [disabled], [value], ["request"], [number], ["target"], [&chosen], [&hovered],
      [&left]): adds a choice
  Kind6SetContent(menu, cells, pressed, disabled, "picture", "shape", "plain", ["header"], ["headerShape"],
      ["headerPlain"], ["footer"], ["footerShape"], ["footerPlain"]): pictures of a choice, side by side: usual,
      hovered, pressed, disabled
  Kind6SetArea(menu, width, height, header, [footer]): without pictures
  Kind6SetColours(menu, usual, taken, [hovered]), Kind6SetFrame(menu, top, bottom, takenTop, takenBottom, hoveredTop,
      [hoveredBottom])
  Kind6SetOption(menu, mode, color): behind the hovered text: 0 nothing, 1 the colour, 2 as opaque as it says, 3
      inverted
  Kind6SetSize(menu, x, y): how far a pressed text moves. Kind6SetState(menu, choice, look)
  SetCurrentKind6Widget(menu): marks the choices of the message that were taken before. Kind6Compare(menu): another
      one, too

Text scenes: see gamekit help scene
  NvsStartFrame(0, 0, [canvas]), EndNvsFrame(), NvsRunScript(mode, "scene"): mode 0 begins it, -1 goes on where it has
      paused
  SetNvsVariableLink(index, &variable): 0 what was chosen

Dialogs, and the system around the game
  ShowMessage("caption", "text", icon), AskYesNo("caption", "text", icon), AskOkCancel("caption", "text", icon): 1 for
      yes and OK
  ShowNotice(question, "caption", "text"), OpenDocument("address"), OpenFolderWindow("folder")
  GetSpecialFolder($to, which), CopyFileOut("name", "to"), SetWallpaper("picture", style), SetScreenSaver("file"),
      StartScreenSaver()
  NoOperation(...), Reserved(...)

A script of its own
  Call("script"), Jump("script"), End(): what `call`, `jump` and `end` do
)help";

}  // namespace vn::gamekit
