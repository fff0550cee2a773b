/*
 * Makes repeatable randomness from coordinates and a seed: scatter hashes whole numbers, noise
 * blends the hashes of a cell's four corners, and clouds layers noise at doubling frequencies. No
 * state is kept, so threads may call these in any order and get the same values.
 */
#include "noise.h"

#include <cmath>

namespace vn::demo {

uint32_t scatter(uint32_t x, uint32_t y, uint32_t seed) {
  uint32_t h = x * 0x9E3779B1u ^ (y + seed * 0x632BE5ABu) * 0x85EBCA77u;
  h = (h ^ h >> 15) * 0x2C1B3C6Du;
  h = (h ^ h >> 12) * 0x297A2D39u;
  return h ^ h >> 15;
}

double noise(double x, double y, uint32_t seed) {
  const double fx = std::floor(x), fy = std::floor(y);
  // Going through int32_t lets negative cells wrap, so -1 and its neighbour 0 stay adjacent.
  const auto cx = static_cast<uint32_t>(static_cast<int32_t>(fx)), cy = static_cast<uint32_t>(static_cast<int32_t>(fy));
  double tx = x - fx, ty = y - fy;
  // Flattens the slope at the cell's edges, which hides the grid.
  tx *= tx * (3 - 2 * tx);
  ty *= ty * (3 - 2 * ty);
  const auto corner = [&](uint32_t dx, uint32_t dy) { return scatter(cx + dx, cy + dy, seed) / 4294967296.0; };
  const double top = corner(0, 0) + (corner(1, 0) - corner(0, 0)) * tx;
  const double bottom = corner(0, 1) + (corner(1, 1) - corner(0, 1)) * tx;
  return top + (bottom - top) * ty;
}

double clouds(double x, double y, uint32_t seed, int octaves) {
  double sum = 0, weight = 0.5, all = 0;
  for (int octave = 0; octave < octaves; ++octave) {
    sum += weight * noise(x, y, seed + static_cast<uint32_t>(octave));
    all += weight;
    weight /= 2;
    x = x * 2 + 13.7;
    y = y * 2 + 7.3;
  }
  // Brings the sum back to 0 to 1: two octaves weigh 0.5 + 0.25 = 0.75. At least one octave is
  // needed.
  return sum / all;
}

}  // namespace vn::demo
