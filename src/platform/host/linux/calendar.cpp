#include "platform/calendar.h"

#include "platform/common/scheduler.h"
#include "platform/host/linux/host_time.h"

namespace vn {

CalendarTime localTime(FileTime moment) {
  const timespec time = toHostTime(moment);
  tm parts{};
  // A rehearsal must not depend on where it runs.
  if (Scheduler::active() ? !gmtime_r(&time.tv_sec, &parts) : !localtime_r(&time.tv_sec, &parts)) return {};
  const auto byte = [](int value) { return static_cast<uint8_t>(value); };
  return {.year = static_cast<uint16_t>(parts.tm_year + 1900),
          .month = byte(parts.tm_mon + 1),
          .day = byte(parts.tm_mday),
          .hour = byte(parts.tm_hour),
          .minute = byte(parts.tm_min),
          .second = byte(parts.tm_sec),
          .weekday = byte(parts.tm_wday),
          .millisecond = static_cast<uint16_t>(time.tv_nsec / 1'000'000)};
}

FileTime currentMoment() {
  if (Scheduler* scheduler = Scheduler::active()) {
    scheduler->countReading();
    return scheduler->moment();
  }
  timespec time{};
  clock_gettime(CLOCK_REALTIME, &time);
  return fromHostTime(time);
}

}  // namespace vn
