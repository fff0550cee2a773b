/*
 * Yields the rows of a source picture one by one. A plain walk hands out the source rows
 * themselves; a stretched one gathers strips of at most StripWidth columns, each started by
 * beginStrip and read by repeated nextRow calls.
 */
#include "display/kernels/row_loops.h"

namespace vn {

namespace {

// The next pixel or row along one axis, in whole source steps.
int32_t advance(const StretchAxis& axis, int32_t& error) {
  error += axis.remainder;
  if (error < 0) return axis.step;
  error -= axis.divisor;
  return axis.step + 1;
}

}  // namespace

template <class Pixel>
int32_t SourceWalk<Pixel>::beginStrip(int32_t count) {
  row_ = source_.pixels;
  yError_ = steps_.y.error;
  gathered_ = false;
  if (plain()) return count;
  count_ = std::min(count, StripWidth);
  for (int32_t i = 0; i < count_; ++i) {
    columns_[i] = source_.mirrored ? -column_ : column_;
    // Column and error live on between strips, so the next strip starts where this one ends, while
    // the rows start again at the top.
    column_ += advance(steps_.x, steps_.x.error);
  }
  return count_;
}

template <class Pixel>
const Pixel* SourceWalk<Pixel>::nextRow() {
  const Pixel* row = reinterpret_cast<const Pixel*>(row_);
  if (plain()) {
    row_ += source_.pitch;
    return row;
  }
  if (!gathered_) {
    for (int32_t i = 0; i < count_; ++i) pixels_[i] = row[columns_[i]];
  }
  int32_t rows = advance(steps_.y, yError_);
  row_ += rows * source_.pitch;
  // Without a step down the gathered pixels serve for the next row too.
  gathered_ = rows == 0;
  return pixels_;
}

template class SourceWalk<uint8_t>;
template class SourceWalk<uint32_t>;

}  // namespace vn
