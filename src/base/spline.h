// A natural cubic spline through values that are one unit of time apart: the smooth way of everything that moves along
// points. It needs three values or more.
#pragma once

#include <cstddef>
#include <vector>

namespace vn {

class Spline {
 public:
  Spline() = default;
  explicit Spline(std::vector<double> values);
  // Between values `segment` and `segment` + 1, at `part` of the way from 0 to 1.
  double at(size_t segment, double part) const;

 private:
  std::vector<double> values_, terms_;  // a sixth of the second derivative at each value
};

}  // namespace vn
