// Finds the name that somebody may have misspelt, for messages about one that is not there.
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace vn::gamekit {

class Guess {
 public:
  explicit Guess(std::string wrong) : wrong_(std::move(wrong)), distance_((wrong_.size() + 1) / 3 + 1) {}
  void offer(std::string_view name);
  std::string text() const;  // "; is 'Jump' meant?", or nothing when no name is like it

 private:
  std::string wrong_, best_;
  size_t distance_;  // of the best one; at first what is no longer like it
};

}  // namespace vn::gamekit
