// The way in which commands hand out a moment.
#pragma once

#include "platform/calendar.h"
#include "words/args.h"

namespace vn {

// Year, month, day, hour, minute, second and weekday (0 Sunday) go to the variables from argument `first` on; scripts
// pass 0 for what they do not want.
inline void putTime(const Args& args, int first, const CalendarTime& time) {
  const int32_t parts[] = {time.year, time.month, time.day, time.hour, time.minute, time.second, time.weekday};
  for (int i = 0; i < 7; ++i) args.out(first + i).set(parts[i]);
}

}  // namespace vn
