// Columns of a picture that is stretched without smoothing, found once for all its rows.
#pragma once

#include <array>
#include <cstdint>

namespace vn {

class NearestColumns {
 public:
  static constexpr int32_t kMost = 1024;

  // `x` and `step` are 16.16, and rows of the source have `width` pixels.
  NearestColumns(int32_t width, int64_t x, int64_t step, int32_t count);

  void row(uint32_t* out, const uint32_t* from) const;

  // Eight neighbours of an enlarged row come from at most eight neighbours of the source.
  static constexpr int32_t kGroup = 8;
  struct Places {
    std::array<int32_t, kMost> columns;
    std::array<int32_t, kMost / kGroup> groups;  // the first source column that a whole group reads
    std::array<uint32_t, kMost> inGroup;         // counted from there
    bool grouped;
  };

 private:
  int32_t count_;
  Places places_;
};

}  // namespace vn
