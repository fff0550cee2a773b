#include "gamekit/guess.h"

#include <algorithm>
#include <cctype>
#include <numeric>
#include <utility>
#include <vector>

namespace vn::gamekit {

void Guess::offer(std::string_view name) {
  const auto lower = [](char c) { return std::tolower(static_cast<unsigned char>(c)); };
  // How many letters are wrong, missing or too many.
  std::vector<size_t> row(name.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (size_t i = 0; i < wrong_.size(); ++i) {
    size_t before = std::exchange(row[0], i + 1);
    for (size_t j = 0; j < name.size(); ++j) {
      const size_t same = before + (lower(wrong_[i]) != lower(name[j]));
      before = row[j + 1];
      row[j + 1] = std::min({same, row[j] + 1, before + 1});
    }
  }
  if (row.back() >= distance_) return;
  distance_ = row.back();
  best_ = name;
}

std::string Guess::text() const { return best_.empty() ? "" : "; is '" + best_ + "' meant?"; }

}  // namespace vn::gamekit
