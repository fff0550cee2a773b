/*
 * Turns outlines into soft-edged coverage and lays colour through it onto float pixels. A shape is
 * measured into a mask, which may be blurred, moved or cut by another mask; a fill then asks the
 * paint for a colour at each covered pixel and blends it in. Canvas pixels are kept multiplied by
 * their alpha while the colours from paints are not, so blending multiplies on the way in and the
 * conversion to a picture divides on the way out. Masks and canvases are blurred by the same line
 * filter, along the rows first and then down the columns.
 */
#include "canvas.h"

#include <algorithm>
#include <cmath>

#include "../noise.h"

namespace vn::demo {

namespace {

// Running sums of a line, three times over: close to a bell curve, at the same cost for every radius.
template <class Get, class Set>
void blurLine(int count, double radius, std::vector<float>& from, std::vector<float>& to, Get get, Set set) {
  // For radius 10 the reach is 6: each pass averages 13 values, and the three passes carry a value
  // up to 18 places to either side. The line must hold at least one value, because its ends are
  // repeated outwards.
  const int reach = static_cast<int>(std::lround(radius * 0.58));
  from.resize(size_t(count));
  to.resize(size_t(count));
  // The line is copied out before anything is written back, so `get` and `set` may work on the
  // same pixels.
  for (int i = 0; i < count; ++i) from[size_t(i)] = get(i);
  // Beyond its ends the line goes on as it ends.
  const auto at = [&](int i) { return from[size_t(std::clamp(i, 0, count - 1))]; };
  for (int pass = 0; pass < 3; ++pass) {
    double sum = 0;
    // The window starts centred on place -1, so that the first step below brings it to 0. With
    // reach 2 it sums places -3 to 1, then gains 2 and loses -3.
    for (int i = -reach - 1; i < reach; ++i) sum += at(i);
    for (int i = 0; i < count; ++i) {
      sum += at(i + reach) - at(i - reach - 1);
      to[size_t(i)] = static_cast<float>(sum / (2 * reach + 1));
    }
    // The result of one pass is the source of the next, and after the last swap it lies in `from`.
    std::swap(from, to);
  }
  for (int i = 0; i < count; ++i) set(i, from[size_t(i)]);
}

// `under` is already multiplied by its alpha, `over` is not. Opaque red at cover 0.5 over an empty
// pixel gives r 0.5 and a 0.5, which is again a multiplied colour.
Color combine(Color under, Color over, float cover, Blend blend) {
  const float a = over.a * cover;
  const auto each = [&](auto rule) {
    return Color{rule(under.r, over.r), rule(under.g, over.g), rule(under.b, over.b), under.a};
  };
  const float full = under.a;  // colours under it are multiplied by this
  switch (blend) {
    case Blend::kOver: {
      Color result = each([&](float u, float o) { return u * (1 - a) + o * a; });
      result.a = under.a * (1 - a) + a;
      return result;
    }
    case Blend::kMultiply:
      return each([&](float u, float o) { return u * (1 - a + o * a); });
    case Blend::kScreen:
      // Takes away a share of what is missing up to full light: with full 1, u 0.6 and o * a 0.5
      // the result is 0.8. Measuring against the pixel's alpha keeps the colour from exceeding it.
      return each([&](float u, float o) { return u + (full - u) * o * a; });
    case Blend::kAdd:
      return each([&](float u, float o) { return std::min(full, u + o * a * full); });
  }
  return under;
}

}  // namespace

Color rgb(uint32_t hex, double alpha) {
  const auto part = [&](int shift) { return static_cast<float>(hex >> shift & 255) / 255; };
  return {part(16), part(8), part(0), static_cast<float>(alpha)};
}

Color mix(Color a, Color b, double part) {
  const auto p = static_cast<float>(part);
  return {a.r + (b.r - a.r) * p, a.g + (b.g - a.g) * p, a.b + (b.b - a.b) * p, a.a + (b.a - a.a) * p};
}

// The stops must not be empty and must rise. Two at the same place make a hard step without a
// division by zero, since a place beyond the first of them is beyond the second as well.
Color between(const std::vector<Stop>& stops, double at) {
  if (at <= stops.front().at) return stops.front().color;
  for (size_t i = 1; i < stops.size(); ++i) {
    if (at > stops[i].at) continue;
    const double part = (at - stops[i - 1].at) / (stops[i].at - stops[i - 1].at);
    return mix(stops[i - 1].color, stops[i].color, part);
  }
  return stops.back().color;
}

// Projects the place onto the way from `from` to `to`. From (0, 0) to (0, 100), the place (50, 25)
// gives 2500 / 10000 = 0.25. The two ends must differ; places beyond them get the colour of the
// nearest stop.
Paint across(Vec from, Vec to, std::vector<Stop> stops) {
  const Vec way = to - from;
  const double square = way.x * way.x + way.y * way.y;
  return [=, stops = std::move(stops)](Vec place) {
    const Vec at = place - from;
    return between(stops, (at.x * way.x + at.y * way.y) / square);
  };
}

Paint around(Vec center, double radius, std::vector<Stop> stops) {
  return [=, stops = std::move(stops)](Vec place) { return between(stops, length(place - center) / radius); };
}

// Finds the box around the points, collects where the edges cross eight sample lines per pixel
// row, and adds up the lengths enclosed on each line. Vertical precision is thus an eighth of a
// pixel, while horizontal cover is measured along the line.
Mask::Mask(const Shape& shape, int margin) {
  constexpr int kLines = 8;
  double left = 1e9, top = 1e9, right = -1e9, bottom = -1e9;
  for (const auto& outline : shape.outlines) {
    for (const Vec point : outline) {
      left = std::min(left, point.x), right = std::max(right, point.x);
      top = std::min(top, point.y), bottom = std::max(bottom, point.y);
    }
  }
  // Without a point the box is still inside out, and the mask stays empty.
  if (left > right) return;
  constexpr double kFar = 4000;  // what lies farther out is in no picture
  left = std::max(left, -kFar), top = std::max(top, -kFar);
  right = std::min(right, kFar), bottom = std::min(bottom, kFar);
  *this = Mask(static_cast<int>(std::floor(left)) - margin, static_cast<int>(std::floor(top)) - margin,
               static_cast<int>(std::ceil(right) - std::floor(left)) + 1 + 2 * margin,
               static_cast<int>(std::ceil(bottom) - std::floor(top)) + 1 + 2 * margin);

  // Each row of pixels is crossed by some lines; on them, what the edges enclose is measured exactly.
  struct Crossing {
    float x;
    int turn;  // +1: the edge goes down
  };
  std::vector<std::vector<Crossing>> lines(size_t(height) * kLines);
  // The first sample line whose middle is at or below `py`: half a pixel down gives ceil(3.5) = 4,
  // with its middle at 0.5625. An edge takes the lines from its upper end up to, but without, that
  // of its lower end, so a corner shared by two edges counts once and a level edge takes none.
  const auto lineAt = [&](double py) { return static_cast<int>(std::ceil((py - y) * kLines - 0.5)); };
  for (const auto& outline : shape.outlines) {
    for (size_t i = 0; i < outline.size(); ++i) {
      Vec from = outline[i], to = outline[(i + 1) % outline.size()];
      const int turn = from.y < to.y ? 1 : -1;
      if (turn < 0) std::swap(from, to);
      const double slope = (to.x - from.x) / (to.y - from.y);
      for (int line = std::max(0, lineAt(from.y)); line < std::min(height * kLines, lineAt(to.y)); ++line)
        lines[size_t(line)].push_back(
            {static_cast<float>(from.x + slope * (y + (line + 0.5) / kLines - from.y) - x), turn});
    }
  }
  for (size_t line = 0; line < lines.size(); ++line) {
    std::sort(lines[line].begin(), lines[line].end(), [](Crossing a, Crossing b) { return a.x < b.x; });
    float* row = &cover[line / kLines * size_t(width)];
    int inside = 0;
    float start = 0;
    for (const Crossing crossing : lines[line]) {
      // A span runs from where the sum of turns leaves 0 to where it returns to 0. Overlapping
      // outlines of the same direction therefore merge, and one of the opposite direction cuts a
      // hole.
      if (!inside) start = crossing.x;
      inside += crossing.turn;
      if (inside) continue;
      const float end = std::min(crossing.x, static_cast<float>(width));
      start = std::max(start, 0.0f);
      for (int column = static_cast<int>(start); static_cast<float>(column) < end; ++column) {
        const auto at = static_cast<float>(column);
        // A span from 2.25 to 4.5 gives columns 2, 3 and 4 the parts 0.75, 1 and 0.5, each divided
        // by 8. A pixel inside on all eight lines reaches 1.
        row[column] += (std::min(end, at + 1) - std::max(start, at)) / kLines;
      }
    }
  }
}

Mask Mask::blurred(double radius) const {
  // The blur spreads beyond the old box: radius 10 reaches 18 pixels out and gets 19 of room.
  const int room = static_cast<int>(radius * 1.8) + 1;
  Mask result(x - room, y - room, width + 2 * room, height + 2 * room);
  for (int row = 0; row < height; ++row)
    std::copy_n(&cover[size_t(row) * width], width, &result.cover[size_t(row + room) * result.width + room]);
  std::vector<float> from, to;
  for (int row = 0; row < result.height; ++row) {
    float* line = &result.cover[size_t(row) * result.width];
    blurLine(
        result.width, radius, from, to, [&](int i) { return line[i]; }, [&](int i, float v) { line[i] = v; });
  }
  for (int column = 0; column < result.width; ++column) {
    const auto place = [&](int i) -> float& { return result.cover[size_t(i) * result.width + column]; };
    blurLine(result.height, radius, from, to, place, [&](int i, float v) { place(i) = v; });
  }
  return result;
}

Mask Mask::moved(int dx, int dy) const {
  Mask result = *this;
  result.x += dx;
  result.y += dy;
  return result;
}

// The result keeps the box of `mask`. Outside its own box `other` counts as 0, so there `without`
// changes nothing and `within` leaves nothing.
template <class Rule>
static Mask joined(const Mask& mask, const Mask& other, Rule rule) {
  Mask result = mask;
  for (int row = 0; row < mask.height; ++row) {
    for (int column = 0; column < mask.width; ++column) {
      float& value = result.cover[size_t(row) * mask.width + column];
      value = rule(value, other.at(mask.x + column, mask.y + row));
    }
  }
  return result;
}

Mask Mask::without(const Mask& other) const {
  return joined(*this, other, [](float a, float b) { return a * (1 - b); });
}

Mask Mask::within(const Mask& other) const {
  return joined(*this, other, [](float a, float b) { return a * b; });
}

// The mask may hang over the edges of the canvas; the loops visit just the common part. The paint
// is asked at pixel centres, hence the 0.5.
void Canvas::fill(const Mask& mask, const Paint& paint, double strength, Blend blend) {
  for (int row = std::max(0, mask.y); row < std::min(height, mask.y + mask.height); ++row) {
    for (int column = std::max(0, mask.x); column < std::min(width, mask.x + mask.width); ++column) {
      const float cover = mask.at(column, row) * static_cast<float>(strength);
      if (cover <= 0) continue;
      Color& pixel = pixels[size_t(row) * width + column];
      pixel = combine(pixel, paint({column + 0.5, row + 0.5}), cover, blend);
    }
  }
}

void Canvas::fillAll(const Paint& paint, double strength, Blend blend) {
  for (int row = 0; row < height; ++row) {
    for (int column = 0; column < width; ++column) {
      Color& pixel = pixels[size_t(row) * width + column];
      pixel = combine(pixel, paint({column + 0.5, row + 0.5}), static_cast<float>(strength), blend);
    }
  }
}

void Canvas::draw(const Canvas& other) {
  for (size_t i = 0; i < pixels.size(); ++i) {
    const Color over = other.pixels[i];
    Color& under = pixels[i];
    const float rest = 1 - over.a;
    // Both colours are multiplied by alpha already, so `over` is added as it is.
    under = {under.r * rest + over.r, under.g * rest + over.g, under.b * rest + over.b, under.a * rest + over.a};
  }
}

Canvas Canvas::blurred(double radiusX, double radiusY) const {
  Canvas result = *this;
  std::vector<float> from, to;
  // Because colours are multiplied by alpha, empty pixels add no dark fringe when the four parts
  // are blurred separately. A radius of 0 leaves that direction as it was.
  for (float Color::*part : {&Color::r, &Color::g, &Color::b, &Color::a}) {
    for (int row = 0; radiusX > 0 && row < height; ++row) {
      Color* line = &result.pixels[size_t(row) * width];
      blurLine(
          width, radiusX, from, to, [&](int i) { return line[i].*part; }, [&](int i, float v) { line[i].*part = v; });
    }
    for (int column = 0; radiusY > 0 && column < width; ++column) {
      const auto place = [&](int i) -> float& { return result.pixels[size_t(i) * width + column].*part; };
      blurLine(height, radiusY, from, to, place, [&](int i, float v) { place(i) = v; });
    }
  }
  return result;
}

// The piece must lie wholly inside the canvas, since nothing is clipped here.
Canvas Canvas::cutOut(int x, int y, int pieceWidth, int pieceHeight) const {
  Canvas piece(pieceWidth, pieceHeight);
  for (int row = 0; row < pieceHeight; ++row)
    std::copy_n(&pixels[size_t(y + row) * width + x], pieceWidth, &piece.pixels[size_t(row) * pieceWidth]);
  return piece;
}

Canvas Canvas::within(const Canvas& other) const {
  Canvas rest = *this;
  for (size_t i = 0; i < pixels.size(); ++i) {
    const float cover = other.pixels[i].a;
    rest.pixels[i] = {pixels[i].r * cover, pixels[i].g * cover, pixels[i].b * cover, pixels[i].a * cover};
  }
  return rest;
}

gamekit::Picture Canvas::picture() const {
  gamekit::Picture result{width, height, {}};
  result.pixels.reserve(pixels.size());
  for (size_t i = 0; i < pixels.size(); ++i) {
    const Color pixel = pixels[i];
    // From 0 to just under 1, and the same for a pixel index in every run. Cutting off the
    // fraction after adding it turns a level of 100.25 into 101 for about a quarter of the pixels.
    // All three colours share one grain, so grey stays grey.
    const float grain = static_cast<float>(scatter(static_cast<uint32_t>(i), 1, 7) >> 8) / 16777216.0f;
    const auto level = [&](float value) {
      const float shown = pixel.a > 0 ? value / pixel.a : 0;
      return static_cast<uint32_t>(std::clamp(shown * 255 + grain, 0.0f, 255.0f));
    };
    // Alpha is rounded without grain, so even cover stays even; where it comes to 0, the whole
    // pixel becomes 0.
    const auto alpha = static_cast<uint32_t>(std::clamp(pixel.a * 255 + 0.5f, 0.0f, 255.0f));
    result.pixels.push_back(alpha ? alpha << 24 | level(pixel.r) << 16 | level(pixel.g) << 8 | level(pixel.b) : 0);
  }
  return result;
}

}  // namespace vn::demo
