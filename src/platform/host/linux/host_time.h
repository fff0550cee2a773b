// Moments as the host's files keep them. Only for the sources of this folder.
#pragma once

#include <ctime>

#include "platform/calendar.h"

namespace vn {

constexpr int64_t kUnixEpoch = 116444736000000000;  // 1970 in 100-nanosecond steps since 1601

inline FileTime fromHostTime(const timespec& time) {
  const int64_t ticks = int64_t{time.tv_sec} * 10'000'000 + time.tv_nsec / 100 + kUnixEpoch;
  return {ticks > 0 ? static_cast<uint64_t>(ticks) : 0};
}

inline timespec toHostTime(FileTime time) {
  const int64_t ticks = static_cast<int64_t>(time.ticks) - kUnixEpoch;
  const int64_t rest = (ticks % 10'000'000 + 10'000'000) % 10'000'000;
  return {(ticks - rest) / 10'000'000, rest * 100};
}

}  // namespace vn
