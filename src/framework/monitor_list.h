// The desktop's monitors, as the window is placed on them and the report names them.
#pragma once

#include <string>
#include <vector>

#include "platform/window.h"

namespace vn {

class MonitorList {
 public:
  explicit MonitorList(std::vector<Monitor> monitors = {}) { Refresh(std::move(monitors)); }
  // Monitors of one name are numbered: "NAME[1]", "NAME[2]".
  void Refresh(std::vector<Monitor> monitors);

  const std::vector<Monitor>& monitors() const { return monitors_; }
  // Chooses a place for a window: -1 nothing done, 0 the position was kept, 1 a position was chosen.
  int FitRect(int32_t& x, int32_t& y, int32_t width, int32_t height, bool keepWhereItFits, bool centre) const;
  int FindMonitorForSize(int32_t width, int32_t height) const;  // the first that is large enough, -1 for none
  int MonitorAt(const Rect& place) const;  // the one that shows most of it, else the nearest; -1 for none

 private:
  std::vector<Monitor> monitors_;
};

}  // namespace vn
