// How everything that moves speeds up and slows down.
#pragma once

#include <cmath>

namespace vn {

// `part` runs evenly from 0 to 1. Above 0 the movement begins slowly, below 0 it ends so, with that power.
inline double eased(double part, double exponent) {
  if (exponent > 0) return std::pow(part, exponent);
  return exponent < 0 ? 1 - std::pow(1 - part, -exponent) : part;
}

}  // namespace vn
