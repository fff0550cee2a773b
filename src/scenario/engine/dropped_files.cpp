#include "scenario/engine/dropped_files.h"

namespace vn {

int DroppedFiles::TakeDrop(const std::vector<HostPath>& files) {
  if (!accepts_ || !names_.empty()) return -1;
  for (const HostPath& file : files) names_.emplace_back(memory_, paths_.lend(file));
  return 0;
}

Address DroppedFiles::At(uint32_t index) const { return index < names_.size() ? names_[index].address() : 0; }

}  // namespace vn
