// What is heard besides music: the sounds of the place, of the program, and the people's voices.
#pragma once

#include <string_view>

#include "sound.h"

namespace vn::demo {

// These repeat.
Sound rainOutside();
Sound rainOnRoof();
Sound trainRunning();
Sound wind();
Sound surf();

Sound trainHorn();
Sound departureBell();
Sound slidingDoor();
Sound lampSwitch();
Sound kettle();
Sound knockOnWood();  // a choice
Sound paper();        // a page

struct Speaker {
  double hertz, size;  // of the voice, and of the mouth: 1 is a man's
  double secondsPerSound;
  double breath;
};
constexpr Speaker kGirl{318, 1.2, 0.098, 0.07}, kOldMan{112, 0.96, 0.125, 0.16};

// Sounds as in "a n o ne", with "." for a pause, "-" to hold the last one, and "!" or "?" at the end for the tune.
// Nobody speaks words here: it is the melody of a sentence.
Sound speak(const Speaker& speaker, std::string_view sounds);

}  // namespace vn::demo
