// What scene sources can say, as "gamekit help scene" prints it. reference.h reads from it what commands take:
// the signs at their words are those of command_reference.h, and a line "word  0 to 4" tells which numbers such a word
// may have.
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
  *right                            a label, one word; *sigh*, * * * and ??? are text
  // nobody reads this              in a line of its own, or behind its commands

  [if gold > 100]                   in lines of their own, and so are [else] and [end]
  [script gold -= 100]              statements of a script, also over several lines

"\[", "\{", "\?", "\*" and so on are the signs themselves. The window has room for four lines, of which the first and
another one may have ruby; a longer page goes on in it after a click. In lines of their own, [Jump] and [Return] also
end a page.

Most scenes live on these:

  [CrossToImage "CG/SEA.YMG", 1000]       another background and no people, within a second; also CrossToBlack 1000
  [TransToImage "CG/SEA.YMG", 20, 1000]   the same in one of 87 patterns
  [WaitTransition 1]                      until it is there; 1: a click ends it. Without that line, the next change of
                                          the picture does so at once
  [SpCfade 0, "CG/HARU.YMG", 1]           person 0 comes, to the left; [SpCfade 0, "CG/HARU2.YMG"] then changes
                                          the face, and [SpCfade 0, ""] makes the person leave
  [ClearLayerPage 1, -1]                  another background and a person on the next page, without those who stood
  [SetBgImage "CG/SEA.YMG", 1]            there before,
  [SpCfade 0, "CG/HARU.YMG", 1, _, _, 1]
  [Cross]                                 and both are seen at once
  [PlayBgm 3, 1000, 1]                    BGM/BGM03.OGG, faded in, over and over; 0 ends the music. With a lead-in it is
                                          BGM03A.OGG, and BGM03B.OGG over and over. Saves bring it back, but not music
                                          that a script has begun by its name
  [PlaySound "SE/BELL.OGG"]               on channel 0; [StopSound 0] ends it
  [FadeWindow 0, 250, 1]                  the picture alone; without the 1 the bar of buttons stays. The next page brings
                                          all back at once, [FadeWindow 1, 250, 1] softly and without words before it
  [Wait 500] [WaitFixed 500]              a click ends the first
  [Weather 0, 3, 200]                     rain of 200 drops; [StopEffectSlot 0] lets it pass
  [SpPanime 0, "300 l -2 +2", 300]        person 0 goes to the left and hops: gamekit help effects
  [BgZoom 1.5, 640, 200, 1000]            closer to a point of the background, within a second
  [Quake 20, 20, 800]                     the background shakes
  [SpMovie "OP.MPG", -1, 0, 1]            a movie before all but the window; with 0 instead of -1 over and over,
                                          until [Cross], CrossToImage or the like
  [WaitBgEffect 0, 1]                     until it has ended; 1: a click ends it
  [SetFont 40, 0xFF8080] [SetFont 0, -1]  what follows on this page: size and colour; as usual. The face of all texts is
                                          set in MAIN, before NvsStartFrame: SetAppConfig(2, 0, "ＭＳ Ｐゴシック")
  [MarkChoice 0]                          the first of the next choices cannot be taken
  [Jump "right"] [Jump _, "SEA"]          to a label, to another scene; Call comes back with [Return]

All but SetFont do their work before the page appears in which they stand. Backgrounds are as large as the screen, 1280
by 720 in a new game; what a larger one has to the right and below is not seen. Pictures of people carry the place of
their left top corner when they stand in the middle:

  gamekit picture HARU.PNG CG/HARU.YMG --offset=490,120

The window's own pictures lie in the folder SYS. Draw yours as large as those that are there, since each has its place
on the screen; "gamekit window SYS" makes these again:

  MS_FRM.YMG                              870 x 138 pixels at 205, 547: the window, whose text begins at 40, 17 in it
  MS_NAME.YMG                             264 x 52 at 217, 499: behind the name
  MS_SEL.YMG                              a choice: 3 cells of 788 x 64 side by side, as it is, pointed at, pressed
  MS_BAR.YMG                              1280 x 78 at 0, 642: behind the buttons, which are the layout SYS_FRAM.GMP
  MS_CUR0.YMG, MS_CUR1.YMG                the mark behind a page, and while pages turn by themselves: 6 cells each

Music and sounds are Ogg Vorbis. Movies are files named mpg, mpeg, mpv, dat, avi, mov or mp4; wmv, asf and wma play only
outside of archives.

Commands take words with commas between, in this order. Those in quotes here are texts, and you write them in quotes,
too; .words may have a fraction, as 1.5; all others are whole numbers. Any of them can be what a script calculates. _
leaves one out, and so does the end: it is then what stands behind its "=", or else 0. What many commands take:

  page       0 what is seen, 1 what comes next: [ResetLayers] makes it like the other, change it, and [Cross] shows it
  time       in milliseconds
  skip       1: the player may end the wait
  person     0 to 4, in the groups 1 and 2 only 0 to 2
  group      -1 to 2: 1 stands in front of 0, and 0 in front of 2
  place      -1 to 2: 0 middle, 1 left, 2 right, -1 as the person stands, also zoomed, turned or half seen through
  depth      in the group: 0 as before, 1 in front, 2 behind
  pattern    0 to 86
  transition 0 to 6: zoomflip, wave, mosaic, rotaxis, rotcenter, addsub, hblur; their words: gamekit help commands
  weather    0 to 3: paper, lights, snow, rain. The first three need pictures: gamekit help effects
  filter     0 to 6: none, grey, brown, inverted, dark, and of people alone evening, night. It stays until the picture
             is set anew: neither 0 nor another one takes it away. With 1 mirrorX shows left for right, mirrorY upside
             down, and band has black bars
  color      0xRRGGBB; `fill` 1 gives it to what the picture leaves free while it moves
  angle      in turns, as 0.25; in BgRot 512 make one. opacity: 0 to 255. acceleration: 2 begins slowly, -2 ends slowly
  slot       -1 to 2: from 0 on without end, until StopEffectSlot, also in saves; -1: once. Where there is no such word,
             0, -1 and -2 as `rounds` or `time` mean these slots. `shown` and `next`: on which page it is seen

Text
  PrintNumber(number), PrintText("text"), SetSpeaker("name", "voice"), SetSceneTitle("title"), SetFont(size, color,
      edge, "face")
  WindowStep(): a line end. EndPage(), TextWaitMark(), InsertText("ruby"): over what stands since the mark
  ShowWindow(on, 0), CloseWindow(0), ShowMessageWindow(on), FadeWindow(on, time=300, bar), MessageId(number)
  LogText(): what stands on the page so far is only in the history
Where it goes on
  Call("label", "scene"), Jump("label", "scene"), Return("label", "scene"): of this scene when that is left out
  LoadScript("scene"), UnloadScript("scene"): keeps it ready. Nop()
  BranchUnless(where), BranchIf(where): [if] writes them
  Choice(0, "a", "b", "c", "d", "e", "f", "g", "h", flag), WaitChoice(): "?" writes them. MarkChoice(index): 0 to 4
  Wait(time), WaitFixed(time): the second ends skipping, as after a choice in a screen of your own
Backgrounds
  SetBgImage("picture", page), SetBgColor(color, page), SetBgColorValue(color, page): beside a turned picture
  SetBgPosition(x, y, page): which point of the picture stands in the left top corner
  SetBgViewRect(x, y, width=1280, height=720, page): which part of it fills the screen
  BgFilter(filter, mirrorX, mirrorY, band, page), BgBlur(radius=4, page): once, until SetBgImage
  BgOverlay(page, groups, second), BgOverlayOff(page): people become part of it, and move with it, until BgOverlayOff;
      only then let them come, change or leave. Groups are 0 all, 1 all but the front one, 2 only the back one. With
      `second` 1 the message window goes along, and nothing can be read meanwhile
  BgZoom(.zoom=1, x=640, y=360, time=1000, .acceleration, page), BgZoomNow(.zoom=1, x=640, y=360, page): about x, y;
      below 1 only where the picture is larger than the screen, in the same proportions
  BgRot(angle, .scale=1, x, y, time=1000, .acceleration, page), BgRotNow(angle, .scale=1, x, y, page): x, y shift it
  BgPanime("motion", time=1000, fill, composed, overlay, page, slot), BgPanimeNow("motion", page): what is seen moves
      over the picture (gamekit help effects), without end but in slot -1; with `composed` 1 the people, too, as they
      are when it begins, and with `overlay` 1 the message window, which then shows no new text
  BgBlurA(x=640, y=360, .scale=1, .angle, .toScale=1, .toAngle, time=1000, opacity=64, .acceleration, smooth, page)
  BgBlurB(x=640, y=360, .scale=1, .angle, .toScale=1, .toAngle, time=1000, opacity=64, .acceleration, mirrorX, mirrorY,
      smooth, delay, page, wait, skip)
  BgBlurC("picture", x=640, y=360, .scale=1, .angle, .toScale=1, .toAngle, time=1000, opacity=64, .acceleration,
      mirrorX, mirrorY, smooth, delay, page, wait, skip)
  BgBlurExA("points", spline, time=1000, opacity=64, .acceleration, smooth, page)
  BgBlurExB("points", spline, time=1000, opacity=64, .acceleration, mirrorX, mirrorY, smooth, delay, page, wait, skip)
  BgBlurExC("picture", "points", spline, time=1000, opacity=64, .acceleration, mirrorX, mirrorY, smooth, delay, page,
      wait, skip)
      A leaves a trail and ends with another view. B and C draw into the picture, until it is set again: saves and
      skips leave that out. Points are x, y and scale: "(640,360,1)(300,300,2)"
  BgBlurNow(x=640, y=360, .scale=1, .angle, page)
  BgHazeRast(variant, pixels=8, rows=180, period=2000, page, time, swell, fade, fill): 0 waves, 1 and 2 hot air, 3
      copies it to the other page
  BgLoop(direction, period=10000, rounds, page): 0 left, 1 right, 2 up, 3 down
  BgCross(period=2000, rounds, keep, swap): to the next page's picture, which is as large, and back; it stays so with
      `keep` 1 when that page changes
  WaitBgEffect(page, skip), StopBgEffect(page): of what has an end; StopEffectSlot ends the others
  BgAnime("animation", group, page): in place of the picture, as "ANIME/SEA.YND" (gamekit help effects), which
      BgAnimeStep(page) starts; to play again it needs another BgAnime. BgAnimeHold(page) lets it leave its loop,
      BgAnimeStop(page) or a new picture takes it away. WaitBgAnime(page): until it loops, WaitBgAnimeSkip(page, skip):
      until its end, or without `skip` until it loops. BgMovie("movie", value, page): needs a plug-in
People
  SpCfade(person, "picture", place=-1, time=300, depth, page, group): fades in, out with "", or into the new picture
  SetSprite(person, "picture", place=-1, 0, depth, group): at once. SpriteCross(person, "picture", place=-1, time=300,
      depth, group): by way of the next page, so that films and parts end. In both -1 puts person 1 to the left, 2 to
      the right, others in the middle. Who has that picture already stays zoomed or turned; only who is tinted, blurred
      or unseen gets it anew
  SpChange(person, "picture", "motion"="+0", mode=2, time=500, depth, grow, page, group): another picture on the way, 0
      at its beginning, 1 at its end, 2 fading
  SpPanime(person, "motion", time=500, page, group, loop), SpPanimeNow(person, "motion", page, group)
  SpPartsFile(person, number, loop, page, group): parts over a person of `speaker`, whose picture begins with the
      same three letters as the voices, CG/YMD_1.YMG; for 1 those in SYS/CA041.TXT, or with CG/YMD_1X.YMG in CA081.TXT
  MoveSprite(person, x, y, page, group): the picture's left top corner
  SpriteFilter(person, filter, mirrorX, mirrorY, page, group), SpriteBlur(person, radius=4, page, group)
  SpritePreset(person, place, outside, page, group), SpriteLowest(person, page, group): to the front of the group,
      SpriteHighest(person, page, group): to its back
  WaitSpriteEffect(person, page, group, skip), StopSpriteEffect(person, page, group, atOnce)
  ClearLayerPage(page, group), LayersCross(time=300, rule=-1, width=32, group=-1): the people of the group go, of all
      groups with -1, and films and parts end; the rule is SYS/RULEnnn.YMG, and -1 fades them plainly
  ResetLayers(): the next page becomes as the shown one. Motions of people come to their end, also those without one
  SpriteFlag(on): backgrounds tint people of `speaker`, as DATA/BG.TXT tells: below a line "[A] 1" the numbers of those
      with an evening, BG012A.YMG as 12; below "[B] 2" those of nights, BG012B.YMG
  SpriteValueA(filter): of every new picture. SpriteValueB(depth): of every new person
  ReleaseImage("picture")
From page to page
  Cross(time=1000), CrossToBlack(time=1000), CrossToWhite(time=1000), CrossToImage("picture", time=1000, filter,
      mirrorX, mirrorY, band)
  Rule(rule, time=1000, width=32), RuleToImage("picture", rule, time=1000, width=32, filter, mirrorX, mirrorY,
      band): by SYS/RULEnnn.YMG, a picture in greys whose dark parts change first
  Trans(pattern, time=1000, backwards), TransToImage("picture", pattern, time=1000, backwards, filter, mirrorX, mirrorY,
      band)
  NamedTransition(transition, time=1000, a, b, c)
  Scroll(time=1000, direction, mode, .acceleration): to 0 right, 1 down, 2 left, 3 up; 0 the new picture moves, 1 the
      old one, 2 both
  RuleFlipH(on), RuleFlipV(on)
  Ripple(time=1000, .speed=6, x=640, y=360, distance=64, strength=24, .aspect=1): waves that begin at x, y
  WaitTransition(skip), FinishTransition()
  FadeToColor(time=600, color): a flash. FadeThroughColor("picture", time=800, color)
Shaking, weather and other effects
  Quake(x, y, time=800, .rest, fill, shown=1, next=1, page), QuakeAt(x, y, cycles=4, time=800, .rest, fill, shown=1,
      next=1, page): the background shakes; to and fro in cycles
  QuakeTransition(x, y, time=800, .rest, black, people=1), QuakeTransitionAt(x, y, cycles=4, time=800, .rest, black,
      people=1): all of the picture
  WaitQuake(page, skip), StopQuake(page)
  Weather(slot, weather, count=100, scatter=1, .speed=1, shown=1, next=1)
  Noise(slot, opacity=64, shown=1, next=1): SYS/NOISE.YMG
  SpMovie("movie", slot, page, opaque, x, y, priority), SpParts("parts", priority=9000, page, slot, shown=1,
      next, painted): priority 9000 is before all people, 40000 behind them. They go with their page; parts on page 2
      stay on both, where `shown` and `next` say so
  EffectSlotControl(slot, shown, next), StopEffectSlot(slot, atOnce), WaitEffectSlot(slot, skip): after StopEffectSlot
Sound
  PlayBgm(music, time, loop), WaitBgm(skip), WaitBgmAndStop(skip): of music that was played once, or fades out
  PlaySound("sound", channel, stream, loop), FadeInSound("sound", time=1000, channel, loop), FadeOutSound(time=1000,
      channel): on channel 0 to 3, or with -1 on the next one
  StopSound(channel), UnloadSounds(), WaitSoundFade(channel, stop, noWaits, skip), WaitSoundEnd(channel, noWaits,
      skip): what never ends is stopped; with `noWaits` and `skip` the player's setting "no waits" ends them, too
  PlayVoice("voice", loop): as "YMD_0001"
)help";

}  // namespace vn::gamekit
