/*
 * Tells monitors of the same name apart and finds a place for a window. FitRect combines the two
 * searches: MonitorAt gives the monitor that the window is on or nearest to, and
 * FindMonitorForSize is asked when the work area there is too small. That search goes by the full
 * bounds, while windows are placed in the work area.
 */
#include "framework/monitor_list.h"

#include <algorithm>

namespace vn {

void MonitorList::Refresh(std::vector<Monitor> monitors) {
  monitors_ = std::move(monitors);
  // Names are compared in an unchanged copy. With two called A, renaming the first to A[1] in the
  // compared list would leave the second as the only A, without a number.
  const std::vector<Monitor> plain = monitors_;
  for (size_t i = 0; i < plain.size(); ++i) {
    const auto same = [&](const Monitor& other) { return other.name == plain[i].name && !other.name.empty(); };
    if (std::count_if(plain.begin(), plain.end(), same) > 1)
      monitors_[i].name += "[" + std::to_string(std::count_if(plain.begin(), plain.begin() + i + 1, same)) + "]";
  }
}

int MonitorList::MonitorAt(const Rect& place) const {
  int best = -1;
  int64_t bestArea = 0, bestDistance = 0;
  for (size_t i = 0; i < monitors_.size(); ++i) {
    const Rect& bounds = monitors_[i].bounds;
    const Rect common = bounds.intersected(place);
    const int64_t area = common.empty() ? 0 : common.width() * common.height();
    const int64_t dx = std::max<int64_t>({0, int64_t{bounds.left} - place.right, int64_t{place.left} - bounds.right}),
                  dy = std::max<int64_t>({0, int64_t{bounds.top} - place.bottom, int64_t{place.top} - bounds.bottom});
    const int64_t distance = dx + dy;
    // Distance decides only between equal areas, such as 0 everywhere for a window that is on no
    // monitor.
    if (best < 0 || area > bestArea || (area == bestArea && distance < bestDistance)) {
      best = static_cast<int>(i);
      bestArea = area;
      bestDistance = distance;
    }
  }
  return best;
}

int MonitorList::FindMonitorForSize(int32_t width, int32_t height) const {
  if (width < 1 || height < 1) return -1;
  for (size_t i = 0; i < monitors_.size(); ++i)
    if (monitors_[i].bounds.width() >= width && monitors_[i].bounds.height() >= height) return static_cast<int>(i);
  return -1;
}

int MonitorList::FitRect(int32_t& x, int32_t& y, int32_t width, int32_t height, bool keepWhereItFits,
                         bool centre) const {
  if (monitors_.empty() || width < 1 || height < 1) return -1;
  const Rect place = Rect::at(x, y, width, height);
  if (keepWhereItFits)
    for (const Monitor& monitor : monitors_)
      if (monitor.workArea.contains(place)) return 0;

  Rect area = monitors_[MonitorAt(place)].workArea;
  if (area.width() < width || area.height() < height) {
    const int larger = FindMonitorForSize(width, height);
    centre = centre && larger >= 0;
    if (larger >= 0) area = monitors_[larger].workArea;
  }
  x = area.left;
  y = area.top;
  // A work area of 1920 by 1040 and a window of 1280 by 720 give 320 and 160. With a negative
  // offset the window is larger than the area, and the area's corner is kept.
  const int64_t left = (area.width() >> 1) - (width >> 1), top = (area.height() >> 1) - (height >> 1);
  if (centre && left >= 0 && top >= 0) {
    x += static_cast<int32_t>(left);
    y += static_cast<int32_t>(top);
  }
  return 1;
}

}  // namespace vn
