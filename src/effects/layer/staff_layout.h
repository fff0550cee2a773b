// The text that describes a staff roll: its lines and pictures from top to bottom, the font, the music with which it
// runs, and pictures that fade in and out beside it. "staff" owns one and moves what it holds.
//
//   init 60000,"BGM\END.OGG"        milliseconds (0: as long as the music)
//   font "ＭＳ ゴシック",24,0xFFFFFF,0,0    face, size, colour, bold, italic
//   layout 0,1                      margin; at x (0), in the middle (1), to the right (2)
//   text 0,40,"Music"               x, distance from the last line, text
//   gtext 0,60,"SYS\LOGO.YMG"       the same with a picture
//   laygrp 0,-1,800,800,1000        for the next pictures: start, length, fade in and out, priority
//   grp 100,50,"A.YMG",100,80,255   a picture beside the text: from, name, to, opacity
//   egrp 0                          the last one ends here
//   end 0,2000,1000,1               extra length, pause and fade at the end, whether the roll then goes
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "effects/effect_services.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"

namespace vn {

// A line of text or a picture that scrolls.
struct StaffLine {
  DibSurface picture;
  Sprite sprite;
  int32_t y = 0;  // before the roll has moved
};

// A picture beside the text. Start and end are places of the roll.
struct StaffPicture {
  DibSurface picture;
  Sprite sprite;
  Point from, to;
  uint8_t opacity = 255;
  int32_t start = 0, end = -1;
  uint32_t fadeIn = 0, fadeOut = 0;
};

struct StaffLayout {
  std::vector<std::unique_ptr<StaffLine>> lines;
  std::vector<std::unique_ptr<StaffPicture>> pictures;
  int32_t length = 0;
  std::string music;
  uint32_t duration = 0, pause = 0, fade = 0;
  bool endsItself = true;

  // Puts everything on the stage. 0; 1 no stage; 2 no such file; 4 a bad face; 5, 7, 9 a text or name is missing; 6 a
  // text that cannot be drawn; 8, 10 no such picture; 11 an unknown word. After a failure nothing is left.
  int Read(const EffectServices& services, std::string_view name, DrawStage* stage);
};

}  // namespace vn
