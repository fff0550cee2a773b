// What scene sources can say, as "gamekit help scene" prints it. reference.h reads from it what commands take.
#pragma once

namespace vn::gamekit {

inline constexpr char kSceneReference[] = R"help(A scene is a text in UTF-8, and a line of it is a line of it:

  【山田】                          who speaks, and 【山田|YMD_0001】 with the voice VOICE/YMD_0001.OGG
  「おはよう。
  　今日は{晴天|せいてん}だ」          ruby over a part of the text
                                    an empty line ends the page
  所持金は[PrintNumber gold]円だ。     commands stand in brackets, in the text or in lines of their own

  どちらへ行く？
  ? 右 -> right                      choices; the label is where it goes on. The variable `answer` of the scripts
  ? 左                               must be linked to the scene: SetNvsVariableLink(0, &answer)
  *right                            a label
  // nobody reads this

  [if gold > 100]                   in lines of their own, and so are [else] and [end]
  [script gold -= 100]              statements of a script, also over several lines

"\[", "\{", "\?" and so on are the signs themselves. The window has room for four lines, of which the first and another
one may have ruby; a longer page goes on in it after a click. In lines of their own, [Jump] and [Return] end a page, too.

Most scenes live on these:

  [CrossToImage "CG/SEA.YMG", 1000]       another background and no people, within a second; also CrossToBlack 1000
  [TransToImage "CG/SEA.YMG", 20, 1000]   the same in one of 87 patterns, 0 to 86
  [WaitTransition 1]                      until it is there; 1: a click ends it
  [SpCfade 0, "CG/HARU.YMG", 1, 300]      person 0 (to 4) in the middle, 1 to the left, 2 to the right; "" goes
  [PlayBgm 3, 1000, 1]                    BGM/BGM03.OGG, faded in, over and over; 0 ends the music
  [PlaySound "SE/BELL.OGG", 0]            on channel 0 to 3; StopSound 0
  [FadeWindow 0, 250]                     the picture alone; the next page brings the window back at once,
                                          [FadeWindow 1, 250] softly and without words before it
  [Wait 500] [WaitFixed 500]              a click ends the first
  [Weather 0, 3, 200, 1, _, 1, 1]         rain; [StopEffectSlot 0] lets it pass. 0 paper, 1 lights and 2
                                          snow need pictures: gamekit help effects
  [SpPanime 0, "300 l -2 +2", 300]        person 0 goes to the left and hops: gamekit help effects
  [BgZoom 1.5, 640, 200, 1000]            closer to a point of the background, within a second
  [Quake 20, 20, 800, _, 0, 1]            the background shakes
  [SpMovie "OP.MPG", -1, 0, 1]            a movie before all but the window; with 0 instead of -1 it never ends
  [WaitBgEffect 0, 1]                     until it has ended; 1: a click ends it
  [SetFont 40, 0xFF8080] [SetFont 0, -1]  the text that follows: size and colour; as usual
  [MarkChoice 0]                          the first of the next choices cannot be taken
  [Jump "right"] [Jump _, "SEA"]          to a label, to another scene; Call comes back with [Return]

All but SetFont do their work before the page appears in which they stand. Backgrounds are as large as the screen, 1280
by 720 in a new game; what a larger one has to the right and below is not seen. Pictures of people carry the place of
their left top corner when they stand in the middle:

  gamekit picture HARU.PNG CG/HARU.YMG --offset=490,120

Music and sounds are Ogg Vorbis. Movies are files named mpg, mpeg, mpv, dat, avi, mov or mp4; wmv, asf and wma play only
outside of archives.

Commands take words with commas between, in this order. Those in quotes here are texts, and you write them in quotes,
too; .words may have a fraction, as 1.5; all others are whole numbers. Any of them can be what a script calculates. _
leaves one out, and so does the end: it is then what stands behind its "=", or else 0. `page` is 0 for what is seen and
1 for what comes next, `time` is in milliseconds, and a `skip` of 1 lets the player end a wait.

Text
  PrintNumber(number), PrintText("text"), SetSpeaker("name", "voice"), SetSceneTitle("title"), SetFont(size, color,
      edge, "face")
  WindowStep(): a line end. EndPage(), TextWaitMark(), InsertText("ruby"): over what stands since the mark
  ShowWindow(on, 0), CloseWindow(0), ShowMessageWindow(on), FadeWindow(on, time=300, bar), LogText(), MessageId(number)
Where it goes on
  Call("label", "scene"), Jump("label", "scene"), Return("label", "scene"): of this scene when that is left out
  LoadScript("scene"), UnloadScript("scene"): keeps it ready. Nop()
  BranchUnless(place), BranchIf(place): [if] writes them
  Choice(0, "a", "b", "c", "d", "e", "f", "g", "h", flag), WaitChoice(), MarkChoice(index): "?" writes the first two
  Wait(time), WaitFixed(time): the second ends skipping, as after a choice in a screen of your own
Backgrounds
  SetBgImage("picture", page), SetBgColor(color, page), SetBgColorValue(color, page), SetBgPosition(x, y, page)
  BgFilter(mode, mirrorX, mirrorY, band, page): 1 grey, 2 brown, 3 inverted, 4 dark. BgBlur(radius, page)
  SetBgViewRect(x, y, width, height, page), BgOverlay(page, groups, second), BgOverlayOff(page): people become part of
      it, and move with it, until BgOverlayOff; only then let them change or leave
  BgZoom(.zoom=1, x=640, y=360, time=1000, .acceleration, page), BgZoomNow(.zoom=1, x=640, y=360, page): about x, y
  BgRot(angle, .scale=1, x, y, time=1000, .acceleration, page), BgRotNow(angle, .scale=1, x, y, page): 512 steps make a
      turn, and x, y shift the picture
  BgPanime("motion", time=1000, fill, composed, overlay, page, slot): over and over in slot 0 to 2, once with -1
  BgPanimeNow("motion", page): where it ends
  BgBlurA(x=640, y=360, .scale=1, .angle, .toScale=1, .toAngle, time=1000, opacity, .acceleration, smooth, page)
  BgBlurB(x=640, y=360, .scale=1, .angle, .toScale=1, .toAngle, time=1000, opacity, .acceleration, mirrorX, mirrorY,
      smooth, delay, page, wait, skip)
  BgBlurC("picture", x=640, y=360, .scale=1, .angle, .toScale=1, .toAngle, time=1000, opacity, .acceleration, mirrorX,
      mirrorY, smooth, delay, page, wait, skip)
  BgBlurExA("points", spline, time=1000, opacity, .acceleration, smooth, page)
  BgBlurExB("points", spline, time=1000, opacity, .acceleration, mirrorX, mirrorY, smooth, delay, page, wait, skip)
  BgBlurExC("picture", "points", spline, time=1000, opacity, .acceleration, mirrorX, mirrorY, smooth, delay, page,
      wait, skip)
      A ends with another view. B and C draw into the picture, until it is set again: saves and skips leave that out
  BgBlurNow(x=640, y=360, .scale=1, .angle, page), BgHazeRast(variant, pixels, rows, period, page, time, swell, fade,
      fill)
  BgLoop(direction, period, rounds, page), BgCross(period=2000, rounds, keep, swap), WaitBgEffect(page, skip),
      StopBgEffect(page)
  BgAnime("animation", group, page): an animation NAME.YND (gamekit anime), which BgAnimeStep(page) starts.
      BgAnimeHold(page) lets it leave its loop, BgAnimeStop(page) takes it away. WaitBgAnime(page): until it loops,
      WaitBgAnimeSkip(page, skip): until its end. BgMovie("movie", value, page): needs a plug-in
People. `group` 1 stands in front of 0, and 0 in front of 2
  SpCfade(person, "picture", place, time=300, depth, page, group), SetSprite(person, "picture", place, 0, depth, group)
  SpChange(person, "picture", "motion", mode, time=500, depth, grow, page, group), SpriteCross(person, "picture",
      place, time=300, depth, group)
  SpPanime(person, "motion", time=500, page, group, loop), SpPanimeNow(person, "motion", page, group)
  SpPartsFile(person, number, loop, page, group): parts over a person of `speaker`, for 1 those in SYS/CA041.TXT
  MoveSprite(person, x, y, page, group)
  SpriteFilter(person, mode, mirrorX, mirrorY, page, group), SpriteBlur(person, radius, page, group)
  SpritePreset(person, place, outside, page, group), SpriteLowest(person, page, group), SpriteHighest(person, page,
      group)
  WaitSpriteEffect(person, page, group, skip), StopSpriteEffect(person, page, group, atOnce)
  ClearLayerPage(page, group), LayersCross(time=300, rule, width=32, group): the people of the group go, of all groups
      with -1; the rule is SYS/RULEnnn.YMG, and -1 fades them plainly
  ResetLayers(): the next page becomes as the shown one
  SpriteFlag(on): the background tints them. SpriteValueA(mode): filters every new picture. SpriteValueB(behind)
  ReleaseImage("picture")
From page to page
  Cross(time=1000), CrossToBlack(time=1000), CrossToWhite(time=1000), CrossToImage("picture", time=1000, filter,
      mirrorX, mirrorY, band)
  Rule(number, time=1000, width=32), RuleToImage("picture", number, time=1000, width=32, filter, mirrorX, mirrorY,
      band): by SYS/RULEnnn.YMG
  Trans(pattern, time=1000, keep), TransToImage("picture", pattern, time=1000, keep, filter, mirrorX, mirrorY, band)
  NamedTransition(which, time=1000, a, b, c): 0 zoom, 1 wave, 2 mosaic, 3 and 4 turning, 5 light, 6 blur
  Scroll(time=1000, direction, mode, .acceleration), RuleFlipH(on), RuleFlipV(on)
  Ripple(time=1000, .speed=6, x, y, distance, strength, .aspect=1): waves that begin at x, y
  WaitTransition(skip), FinishTransition()
  FadeToColor(time=600, color): a flash. FadeThroughColor("picture", time=800, color)
Shaking, weather and other effects. Three slots hold those without an end: 0 to -2 instead of a time or of rounds
  Quake(x, y, time, .rest, fill, shown, next, page), QuakeAt(x, y, cycles, time, .rest, fill, shown, next, page)
  QuakeTransition(x, y, time, .rest, black, people), QuakeTransitionAt(x, y, cycles, time, .rest, black, people)
  WaitQuake(page, skip), StopQuake(page)
  Weather(slot, which, count, scatter, .speed=1, shown, next), Noise(slot, opacity, shown, next)
  SpMovie("movie", slot, page, front, x, y, priority), SpParts("parts", depth, page, slot, shown, next, painted)
  EffectSlotControl(slot, a, b), StopEffectSlot(slot, atOnce), WaitEffectSlot(slot, skip)
Sound
  PlayBgm(music, time, loop), WaitBgm(skip), WaitBgmAndStop(skip)
  PlaySound("sound", channel, stream, loop), FadeInSound("sound", time=1000, channel, loop), FadeOutSound(time=1000,
      channel)
  StopSound(channel), UnloadSounds(), WaitSoundFade(channel, stop, noWaits, skip), WaitSoundEnd(channel, noWaits,
      skip): with `noWaits` and `skip` the player's setting "no waits" ends them, too
  PlayVoice("voice", loop)
)help";

}  // namespace vn::gamekit
