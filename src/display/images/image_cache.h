// Decoded pictures by file, so that a picture that is shown again need not be decoded again. Those used longest ago go
// first when the budget is exceeded. Owned by the image-loader host.
#pragma once

#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "display/images/image_loader.h"

namespace vn {

using SharedImage = std::shared_ptr<const DecodedImage>;

// Budget in bytes for a wish in megabytes (negative: chosen by the machine's memory).
uint64_t imageCacheBudget(int32_t megabytes, uint64_t physicalMemory);

class ImageCache {
 public:
  void SetBudget(uint64_t bytes);  // 0: off, and empty
  bool on() const { return budget_ != 0; }

  // Keys are resolved paths, compared without case. A picture larger than the budget is kept alone.
  // 0; 1: no picture or no path; 2: off; -1: there already, and now the most recent.
  int Insert(SharedImage image, std::string_view path);
  SharedImage Find(std::string_view path);  // which makes it the most recent
  void Drop(std::string_view path);         // the file, or what lies in this folder, has changed
  uint64_t byteTotal() const { return total_; }
  size_t count() const { return entries_.size(); }

 private:
  struct Entry {
    std::string key;
    SharedImage image;
  };
  void drop(std::list<Entry>::iterator entry);
  void evictTo(uint64_t limit);

  std::list<Entry> entries_;  // most recent first
  std::unordered_map<std::string_view, std::list<Entry>::iterator> byKey_;
  uint64_t budget_ = 0, total_ = 0;
};

}  // namespace vn
