// Drawing onto a parallelogram: turned, sheared, scaled and mirrored pictures.
#include <array>
#include <cmath>
#include <limits>

#include "pixelops/operations.h"
#include "pixelops/rows.h"
#include "pixelops/sampling.h"

namespace vn {

namespace {

int64_t fixedPoint(double value, double limit) {
  return static_cast<int64_t>(std::nearbyint(std::clamp(value, -limit, limit) * 65536));
}

// Where the picture lies, and the way back from destination pixels to the source.
class Parallelogram {
 public:
  Parallelogram(const Corners& corners, const Rect& source) : source_(source) {
    // In 65536ths of a pixel, right angles come out exact in spite of their sines and cosines.
    const auto snapped = [](PointF p) {
      return PointF{std::nearbyint(p.x * 65536) / 65536, std::nearbyint(p.y * 65536) / 65536};
    };
    origin_ = snapped(corners.topLeft);
    const PointF right = snapped(corners.topRight), down = snapped(corners.bottomLeft);
    right_ = {right.x - origin_.x, right.y - origin_.y};
    down_ = {down.x - origin_.x, down.y - origin_.y};
    size_ = right_.x * down_.y - down_.x * right_.y;
    corners_ = {origin_, right, {right.x + down_.x, right.y + down_.y}, down};
  }

  // False for corners that are no numbers or lie beyond all bitmaps, and for a picture without an area.
  bool usable() const {
    return size_ != 0 && std::all_of(corners_.begin(), corners_.end(),
                                     [](PointF p) { return std::fabs(p.x) < 1 << 30 && std::fabs(p.y) < 1 << 30; });
  }

  double left() const { return std::min({corners_[0].x, corners_[1].x, corners_[2].x, corners_[3].x}); }
  double right() const { return std::max({corners_[0].x, corners_[1].x, corners_[2].x, corners_[3].x}); }
  double top() const { return std::min({corners_[0].y, corners_[1].y, corners_[2].y, corners_[3].y}); }
  double bottom() const { return std::max({corners_[0].y, corners_[1].y, corners_[2].y, corners_[3].y}); }

  // The columns of a row whose pixel centres lie inside `clip` and between the edges.
  Rect span(int32_t y, const Rect& clip) const {
    double first = std::numeric_limits<double>::max(), end = -first;
    for (int i = 0; i < 4; ++i) {
      const PointF a = corners_[i], b = corners_[(i + 1) % 4];
      if (y < std::min(a.y, b.y) || y >= std::max(a.y, b.y)) continue;
      const double x = a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y);
      first = std::min(first, x);
      end = std::max(end, x);
    }
    if (first > end) return {};
    const auto column = [&](double x) {
      return static_cast<int32_t>(std::clamp<double>(std::ceil(x), clip.left, clip.right));
    };
    return {column(first), y, column(end), y + 1};
  }

  // Source positions along a row, counted from the bitmap's top left edge, so that the whole part is the pixel.
  // Steps beyond 131072 pixels leave any source at once; the limits keep sums inside 64 bits.
  Line line(int32_t x, int32_t y) const {
    const double width = static_cast<double>(source_.width()) / size_,
                 height = static_cast<double>(source_.height()) / size_;
    const double dx = x - origin_.x, dy = y - origin_.y;
    constexpr double Far = 1ll << 32, Leap = 1 << 17;
    return {fixedPoint(source_.left + (dx * down_.y - dy * down_.x) * width, Far),
            fixedPoint(source_.top + (dy * right_.x - dx * right_.y) * height, Far), fixedPoint(down_.y * width, Leap),
            fixedPoint(-right_.y * height, Leap)};
  }

 private:
  Rect source_;
  PointF origin_, right_, down_;
  std::array<PointF, 4> corners_;  // in the order around it
  double size_ = 0;
};

Drawn<int> AffineBltRect(EngineBitmap& to, EngineBitmap& from, const Corners& corners, const Rect* source,
                         BlendMethod method, uint32_t mode, uint8_t opacity, bool hold, bool clear, uint32_t clearColor,
                         const Rect* clip) {
  const PixelArea target = pixelsOf(to, 32), picture = pixelsOf(from, 32);
  if (!target.pixels || !picture.pixels) return {-1, {}};
  const Rect read = source ? *source : boundsOf(picture);
  if (read.empty() || !boundsOf(picture).contains(read)) return {3, {}};
  const Rect area = clip ? clip->intersected(boundsOf(target)) : boundsOf(target);
  if (area.empty()) return {-1, {}};
  const Parallelogram shape(corners, read);
  if (shape.usable()) {
    if (std::floor(shape.left()) >= area.right || shape.right() < area.left || shape.top() >= area.bottom ||
        shape.bottom() < area.top) {
      return {4, {}};
    }
    if (shape.top() + 0.5 >= area.bottom) return {-1, {}};
  }

  const bool smooth = samplesSmoothly(method, mode, hold), draws = opacity != 0 && stretches(method);
  const Rect limits = mode & kSampleWholeSource ? boundsOf(picture) : read;
  const SteadySource steady(picture, overlap(picture, limits, target, area));
  row::Plain* const rule = draws ? blendOf(method, opacity, hold).rule : nullptr;
  row::Fill* const fill = hold ? fillColorRow : fillRow;
  Rect drawn;
  const Rect bitmap = boundsOf(target);
  for (int32_t y = area.top; y < area.bottom; ++y) {
    // Positions are counted from the row's first pixel in the bitmap, so that parts drawn alone fit together.
    const Rect row = shape.usable() ? shape.span(y, bitmap) : Rect{};
    Rect span = row.intersected(area);
    if (!span.empty()) {
      const auto inside = [&](const Line& at) { return read.contains(Rect::at(at.x >> 16, at.y >> 16, 1, 1)); };
      Line line = shape.line(row.left, y).from(span.left - row.left);
      while (!span.empty() && !inside(line.from(span.width() - 1))) --span.right;
      for (; !span.empty() && !inside(line); line = line.from(1)) ++span.left;
      if (!span.empty() && draws) {
        const int32_t count = static_cast<int32_t>(span.width());
        if (smooth) line = {line.x - 32768, line.y - 32768, line.xStep, line.yStep};
        blendSampled(pixelAt(target, span.left, y), count, rule, opacity, [&](uint32_t* out, int32_t first, int32_t n) {
          if (smooth) {
            sampleInside(out, n, *steady, limits, line.from(first));
          } else {
            sampleLine(out, n, pixelAt(*steady, 0, 0), static_cast<int32_t>(picture.pitch), line.from(first));
          }
        });
      }
      drawn = drawn.united(span);
    }
    if (clear) {
      if (span.empty()) span = {area.left, y, area.left, y + 1};
      fill(pixelAt(target, area.left, y), span.left - area.left, clearColor);
      fill(pixelAt(target, span.right, y), area.right - span.right, clearColor);
    }
  }
  if (clear) return {0, area};
  if (drawn.empty()) return {-2, {}};
  return {0, draws ? drawn : Rect{}};
}

Drawn<int> AffineBltMatrixRect(EngineBitmap& to, EngineBitmap& from, const AffineMatrix& matrix, const Rect* source,
                               BlendMethod method, uint32_t mode, uint8_t opacity, bool hold, bool clear,
                               uint32_t clearColor, const Rect* clip) {
  const double width = source ? static_cast<double>(source->width()) : from.GetWidth();
  const double height = source ? static_cast<double>(source->height()) : from.GetHeight();
  const auto image = [&](double u, double v) {
    return PointF{matrix.a * u + matrix.c * v + matrix.tx, matrix.b * u + matrix.d * v + matrix.ty};
  };
  const Corners corners{image(-0.5, -0.5), image(width - 0.5, -0.5), image(-0.5, height - 0.5)};
  return AffineBltRect(to, from, corners, source, method, mode, opacity, hold, clear, clearColor, clip);
}

}  // namespace

void addAffine(GraphicsLibrary& library) {
  library.AffineBltRect = AffineBltRect;
  library.AffineBltMatrixRect = AffineBltMatrixRect;
}

}  // namespace vn
