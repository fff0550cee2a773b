/*
 * Keeps pictures in a list ordered by last use, with a map from key to list position. Finding or
 * inserting puts a picture at the front, eviction takes from the back, and total_ follows the sum
 * of the sizes. The map's keys are views of the strings in the list, so both must change together.
 */
#include "display/images/image_cache.h"

#include <algorithm>

#include "base/text.h"
#include "resources/paths.h"

namespace vn {

namespace {

std::string keyOf(std::string_view path) { return toLower(normalisePath(path).value_or(std::string(path))); }

}  // namespace

uint64_t imageCacheBudget(int32_t megabytes, uint64_t physicalMemory) {
  constexpr uint64_t kMegabyte = 1 << 20;
  if (megabytes >= 0) return std::min(megabytes * kMegabyte, physicalMemory / 2);
  struct Step {
    uint64_t memory, budget;
  };
  // The first step that is large enough decides: 200 MB of memory falls under 256 and gives 30 MB.
  for (const Step& step : {Step{96, 0}, {128, 10}, {192, 20}, {256, 30}, {512, 64}}) {
    if (physicalMemory <= step.memory * kMegabyte) return step.budget * kMegabyte;
  }
  return 80 * kMegabyte;
}

void ImageCache::SetBudget(uint64_t bytes) {
  budget_ = bytes;
  evictTo(bytes);
}

int ImageCache::Insert(SharedImage image, std::string_view path) {
  if (!image || path.empty()) return 1;
  if (!on()) return 2;
  if (Find(path)) return -1;
  total_ += image->byteTotal();
  // A picture above the budget raises the limit for this call: 15 MB against a budget of 10 evicts
  // all others and stays.
  const uint64_t limit = std::max<uint64_t>(image->byteTotal(), budget_);
  entries_.push_front({keyOf(path), std::move(image)});
  byKey_.emplace(entries_.front().key, entries_.begin());
  evictTo(limit);
  return 0;
}

SharedImage ImageCache::Find(std::string_view path) {
  const auto found = byKey_.find(keyOf(path));
  if (found == byKey_.end()) return nullptr;
  // Splicing moves the node itself, so the iterator in the map stays valid.
  entries_.splice(entries_.begin(), entries_, found->second);
  return found->second->image;
}

void ImageCache::Drop(std::string_view path) {
  const std::string key = keyOf(path);
  std::string folder = key;
  endWithSeparator(folder);
  for (auto entry = entries_.begin(); entry != entries_.end();) {
    const auto next = std::next(entry);
    if (entry->key == key || entry->key.starts_with(folder)) drop(entry);
    entry = next;
  }
}

void ImageCache::drop(std::list<Entry>::iterator entry) {
  total_ -= entry->image->byteTotal();
  // Goes before the list entry, whose string the map's key points into.
  byKey_.erase(entry->key);
  entries_.erase(entry);
}

void ImageCache::evictTo(uint64_t limit) {
  while (total_ > limit) drop(std::prev(entries_.end()));
}

}  // namespace vn
