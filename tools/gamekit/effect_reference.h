// The words that effects and motions take, as "gamekit help effects" prints them.
#pragma once

namespace vn::gamekit {

// Holds the whole effect help as one constant text with no logic, so nothing here ties its words
// and defaults to the code that reads them. In the raw literal, line breaks and indentation count
// as text, backslashes as in "BGM\END.OGG" stay single, and a line starting with two slashes is
// printed too. The delimiter `help` is needed because the text itself has a bracket followed by a
// quote, as in "(x,y,scale)(x,y,scale)", which would end a plain raw string. Text starts right
// behind the opening bracket, so no blank line comes first, and it ends with a line break.
// `inline` lets several sources include it and share one array.
inline constexpr char kEffectReference[] =
    R"help(Motion texts say how people and backgrounds move (SpPanime, SpChange, BgPanime). They are read from left to right:

  500 >2O128 <4 S       half a second to a place two steps to the right, half seen through, then four steps to the left

  500         milliseconds for each of the points that follow; t100,300 at random between two
  < > - +     left, right, up, down by a number of steps (none: 1). M50 makes a step 50 pixels long, else 25
  P10,20      to a place; p10,20 counted from where the picture stands at home
  l c r u d i left, middle, right, top, bottom, middle of the height; !l !r !u !d !c out of the screen
  O128        opacity. Z1.5 zoom. R0.25 turn, in turns. o10,20 moves the point about which it turns, z10,20 sets it;
              else that is the middle of the screen's lower edge
  $ % [ ] ^ _ swings beside the way and back: $ to both sides, [ left, ] right; % ^ _ the same upright. L50: how far
  A2          begins slowly, A-2 ends slowly, A does both
  S N         along a curve, along straight lines
  F B         to the front of the group, to its back

Signs that touch make one point; a blank ends it. Of a background they move what is seen, so that > shows more of its
right; O Z R F B are for people.

Scripts start effects on a canvas with StartLayerEffect(canvas, "effect", ...) and these words: "x" is a text, .x may
have a fraction. The last ones may be left out: each is then what stands behind its "=", or else 0. (When the script
makes the effect's name as it runs, give all of them.) Times are in milliseconds. `idle` lets the game draw as often as
it can; `fill` 1 gives the background's colour to what the picture leaves free; `shown` and `next` are the canvas and
the one that PairCanvas has given it: quake, noise and weather need both. RemoveTask(&effect) ends an effect at once;
ControlLayerEffect(effect, 0) lets one that goes on for ever end its round, all but "bg_anime", "bg_panime" and "noise".
A scene does it so, and goes on when the effect has ended:

  [script
  local roll = StartLayerEffect(GetScreenImage(), "staff", "STAFF.TXT")
  while IsTaskRunning(roll) { yield }
  ]

  bg_zoom(x, y, .zoom=1, .acceleration, time=1000)
  bg_rot(x, y, angle, .scale=1, .acceleration, time=1000): 512 steps make a turn, and x, y shift the picture
  bg_blur(mode, x, y, .scale=1, .angle, .toScale=1, .toAngle, time=1000, opacity=64, .acceleration, "picture", mirrorX,
      mirrorY, direct, smooth, delay, stays): the mode is 0, and the angles are in turns; the less opacity, the longer
      the trail. Or along several
  bg_blur("points", curved, time=1000, opacity=64, .acceleration, "picture", mirrorX, mirrorY, direct, smooth, delay,
      stays): "(x,y,scale)(x,y,scale)"
  bg_rast(pixels=8, rows=180, period=1000, stay, swell, fade, fill, idle)
  bg_haze("waves", rows=180, period=1000, stay, swell, fade, fill, idle): "(frequency,phase,pixels)"
  bg_loop(direction, period=10000, rounds, idle): 0 left, 1 right, 2 up, 3 down
  bg_cross(period=2000, rounds, keep, swap, idle)
  bg_panime("motion", time=1000, fill, composed, overlay, loop, idle): with `composed` 1 all that is seen moves
  bg_anime(animation, "folder", group, frame, loop, play=1): an animation of CreateImageSetData, whose pictures lie in
      "ANIME". Then ControlLayerEffect(effect, 1) plays it, 2 pauses, 3 goes on, 4 stops, 5 leaves the loop
  quake(cycles, x, y, time=1000, .rest, fill, shown=1, next, idle): to and fro in cycles, with 0 at random
  noise(opacity=64, priority, shown=1, next): SYS/NOISE.YMG
  paper(count=100, priority, depth, scatter=1, .speed=1, shown=1, next), light(count=100, priority, depth, scatter=1,
      .speed=1, shown=1, next), snow(count=100, priority, depth, scatter=1, .speed=1, shown=1, next), rain(count=100,
      priority, depth, scatter=1, .speed=1, shown=1, next): at first everywhere, with `scatter` 0 at the edge. Paper
      falls in 24 frames side by side in SYS/PAPER_0.YMG to 7, light rises in 5 in GR_LT0.YMG to 2, and there are flakes
      in SNOW_0.YMG to 4
  staff("layout"); ControlLayerEffect(effect, 0, 3) lets it run three times as fast
  sp_panime(sprite, "motion", time=500, loop, idle). F and B lead to the priorities that
      CallEffectPluginAssist("sp_panime", 0, front, back) has told before
  sp_change(sprite, old, "motion"="+0", mode=2, priority, grow, time=500, idle): it takes the place of the old one, 0 at
      the beginning of the way, 1 at its end, 2 fading; both stand on a canvas
  sp_cfade(sprite, old, priority, time=300, idle): the old one fades out, 0 is none. Whoever comes
      keeps its opacity, but is seen in full where that was 0. Both stand on a canvas, too
  sp_fade(entries, ends, idle); then ControlLayerEffect(effect, 1 in or 2 out, entry, sprite, time, delay, moves, x, y,
      acceleration)
  sp_gfade(sprite, time=1000, edge, border, .acceleration): edge 0 left, 1 right, 2 top, 3 bottom
  sp_loop("picture", x, y, length, opacity=255, priority, direction, period=10000, rounds, idle): as bg_loop, in a
      window of that length, which is at most the picture's
  sp_movie("movie", opaque, x, y, priority, loop, idle)
  sp_parts("parts", x, y, priority, loop, scale=1.0d, idle, painted, both, shown=1, next=1).
      ControlLayerEffect(effect, 1, shown, next) tells where it is seen, and 2, part, on whether a part is

The layout of a staff roll is a text in UTF-8, or as old ones in code page 932. It begins as it stands there, so
that 720 puts the first text below the screen:

  init 60000,"BGM\END.OGG"                milliseconds (0: as long as the music, else 25 a pixel)
  font "ＭＳ ゴシック",24,0xFFFFFF,0,0        face, size, colour, bold, italic
  layout 0,1                              margin; texts begin at margin + x (0), are in the middle (1), end there (2)
  text 0,720,"音楽　山田"                   x, distance from the last line, text
  gtext 0,60,"SYS\LOGO.YMG"               the same with a picture
  laygrp 0,-1,800,800,1000                for the next pictures: how far behind the last line, and how long in pixels of
                                          the roll (-1: until the next one), milliseconds of fade in and out, priority
  grp 100,50,"CG\A.YMG",100,80,255        a picture beside the text: from, name, to, opacity
  egrp 0                                  it ends here
  end 0,2000,1000,1                       more length, pause and fade at the end, whether the roll then goes

So is a picture of parts (SpParts, sp_parts). One at least must move; it goes when it has
arrived, or begins again where the effect has no end. The pictures lie in the folder of the text:

  * FACE.YMG                              a part. Then where it begins, and behind that how it moves:
  10,20,255,1.5,0.25                      a place from where the picture stands at home, opacity, zoom, turn; what is
                                          left out stays
  t 500                                   milliseconds; r 100 300 at random; a 2 easing; s a curve, s 0 lines; f, b
                                          front and back; c 10,20 the point about which it turns; l 30 a swing
  $ CLOUDS.YMG,0,0,400,255,0,6000         one that scrolls: x, y, length (at most the picture's), opacity, direction,
                                          period
  #s #e #n                                between the first two only in a loop; nothing up to the next part

"gamekit anime" makes an animation of a text in UTF-8, one frame a line. The pictures lie beside it:

  size 640 360                            of the animation; without it as large as the largest picture
  WAVE0.PNG 120                           a picture, and for how many milliseconds
  WAVE1.PNG 120 0 4                       x and y where it does not stand in the corner
                                          an empty line begins the next group: scripts play each by itself, BgAnime
                                          goes on with it
  // nobody reads this

As NAME.YNG it holds its pictures: CreateImageSet in scripts. As NAME.YND it only names them, which are pictures of the
engine (gamekit picture) in the game's folder ANIME: BgAnime in scenes, CreateImageSetData in scripts. There the frames
between the lines "mark 1" and "mark 2" are played over and over.

"gamekit layout" makes a screen of pictures and buttons. In scripts LoadResourceSetA shows all of it as pictures, and
LoadResourceSetB makes buttons that work, of a layout without "picture" lines. The pictures are those of the engine and
lie beside the result:

  background TITLE.YMG
  picture LOGO.YMG 100 40                 x and y of the left top corner
  button START.YMG 500 400                3 frames side by side: as it is, pointed at, pressed
  button LOAD.YMG 500 440 disabled        one more, for when it cannot be used
  check VOICES.YMG 500 480                3 frames, and 3 when it is checked; with `disabled` 2 more
  radio SLOW.YMG 500 520                  4: as it is, pointed at, pressed, chosen; with `disabled` 2 more
  radio FAST.YMG 560 520                  of several in succession one is chosen; an empty line begins anew

Behind them may stand: flat, without the pressed frames; hidden, at first; opacity=128
)help";

}  // namespace vn::gamekit
