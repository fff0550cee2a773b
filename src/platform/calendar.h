// Local calendar time, as files, logs and saves show it.
#pragma once

#include <compare>
#include <cstdint>

namespace vn {

struct CalendarTime {
  uint16_t year = 0;
  uint8_t month = 0, day = 0, hour = 0, minute = 0, second = 0;
  uint8_t weekday = 0;  // 0 Sunday
  uint16_t millisecond = 0;
};

// A moment: 100-nanosecond steps since 1601 in universal time, the form that files keep.
struct FileTime {
  uint64_t ticks = 0;
  auto operator<=>(const FileTime&) const = default;
};

CalendarTime localTime(FileTime moment);
FileTime currentMoment();  // of the virtual calendar when time is virtual
inline CalendarTime localTime() { return localTime(currentMoment()); }

}  // namespace vn
