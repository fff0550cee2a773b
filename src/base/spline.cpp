/*
 * Finds the terms once, in the constructor, by eliminating forward and substituting backward; at()
 * then only evaluates one cubic. For the values 0, 1, 0 the middle term is -2 / 4 = -0.5, and
 * at(0, 0.5) gives 0.6875.
 */
#include "base/spline.h"

namespace vn {

// Solves terms[i - 1] + 4 terms[i] + terms[i + 1] = the second difference at i; both ends are 0.
Spline::Spline(std::vector<double> values) : values_(std::move(values)), terms_(values_.size()) {
  // Taken from the member, as the parameter has been moved from.
  const size_t count = values_.size();
  std::vector<double> diagonal(count, 4);
  for (size_t i = 1; i + 1 < count; ++i) {
    terms_[i] = (values_[i + 1] - values_[i]) - (values_[i] - values_[i - 1]);
    if (i == 1) continue;
    const double factor = 1 / diagonal[i - 1];
    terms_[i] -= factor * terms_[i - 1];
    diagonal[i] = 4 - factor;
  }
  for (size_t i = count; i-- > 2;) terms_[i - 1] = (terms_[i - 1] - terms_[i]) / diagonal[i - 1];
}

double Spline::at(size_t segment, double part) const {
  const double from = values_[segment], to = values_[segment + 1];
  const double a = terms_[segment], b = terms_[segment + 1];
  return from + part * ((to - from) - (2 * a + b) + part * (3 * a + part * (b - a)));
}

}  // namespace vn
