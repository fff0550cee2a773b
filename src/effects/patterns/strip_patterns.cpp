#include "base/trig.h"
#include "effects/patterns/pattern_families.h"

namespace vn::patterns {

namespace {

// The picture as columns or as rows, so that one routine draws the patterns of both directions. `first` and `last`
// count lines, `from` and `to` run along them.
class Lines {
 public:
  Lines(PatternPieces& pieces, bool rows)
      : count(rows ? pieces.height : pieces.width),
        length(rows ? pieces.width : pieces.height),
        pieces_(pieces),
        rows_(rows) {}

  const int32_t count, length;

  // `at` is the line and the place along it where the part lands.
  void draw(int32_t first, int32_t last, int32_t from, int32_t to, Point at) const {
    rows_ ? pieces_.draw({from, first, to, last}, at.y, at.x) : pieces_.draw({first, from, last, to}, at.x, at.y);
  }
  void drawInPlace(int32_t first, int32_t last, int32_t from, int32_t to) const {
    draw(first, last, from, to, {first, from});
  }
  // One whole line, drawn over several or longer than it is.
  void stretch(int32_t line, Size size, Point at) const {
    rows_ ? pieces_.stretch({0, line, length, line + 1}, {size.height, size.width}, at.y, at.x)
          : pieces_.stretch({line, 0, line + 1, length}, size, at.x, at.y);
  }
  template <class Work>
  void forAll(Work work) const {
    const auto all = [&] {
      for (int32_t i = 0; i < count; ++i) work(i);
    };
    rows_ ? all() : pieces_.inBands(all);
  }

 private:
  PatternPieces& pieces_;
  const bool rows_;
};

bool inRows(int32_t edge) { return edge == kFromTop || edge == kFromBottom; }
bool fromEnd(int32_t edge) { return edge == kFromRight || edge == kFromBottom; }

}  // namespace

void MirrorFlip(PatternPieces& pieces, int32_t, int32_t direction, int32_t) {
  const Lines lines(pieces, direction == kRows);
  lines.forAll([&](int32_t i) { lines.draw(i, i + 1, 0, lines.length, {lines.count - 1 - i, 0}); });
}

// Lines grow up to three times as long, most in the middle, and shrink back.
void CosineBulge(PatternPieces& pieces, int32_t progress, int32_t direction, int32_t) {
  const Lines lines(pieces, direction == kRows);
  lines.forAll([&](int32_t i) {
    const int32_t angle = static_cast<int32_t>(int64_t{i} * 256 / lines.count) - 128;
    const double growth = 2.0 * cosFixed(angle) * ((256 - progress) / 256.0) / 65536;
    lines.stretch(i, {1, static_cast<int32_t>((1 + growth) * lines.length)},
                  {i, -static_cast<int32_t>(growth * (lines.length >> 1))});
  });
}

void RowJitter(PatternPieces& pieces, int32_t progress, int32_t, int32_t) {
  const int32_t range = 256 - progress;
  for (int32_t i = 0; i < pieces.height; ++i) {
    pieces.draw({0, i, pieces.width, i + 1}, static_cast<int32_t>(randomNumber() % range) - (range >> 1), i);
  }
}

// Slow waves of one step a row are twice as wide as quick ones.
void RowWave(PatternPieces& pieces, int32_t progress, int32_t firstAngle, int32_t anglePerRow) {
  const int32_t width = (255 - progress) * (anglePerRow == 1 ? 2 : 1);
  for (int32_t i = 0; i < pieces.height; ++i) {
    pieces.draw({0, i, pieces.width, i + 1}, cosFixed(i * anglePerRow + firstAngle) * width >> 16, i);
  }
}

// Every other line grows from its beginning, the others from their end; in two phases, first half of the lines.
void CombWipe(PatternPieces& pieces, int32_t progress, int32_t direction, int32_t phases) {
  const Lines lines(pieces, direction == kRows);
  const auto comb = [&](int32_t firstLine, int32_t progress) {
    const int32_t reach = std::min(static_cast<int32_t>(int64_t{lines.length} * progress * phases >> 8), lines.length);
    lines.forAll([&](int32_t i) {
      const int32_t place = (i - firstLine) % (2 * phases);
      if (place == 0) lines.drawInPlace(i, i + 1, 0, reach);
      if (place == phases) lines.drawInPlace(i, i + 1, std::max(lines.length - 1 - reach, 0), lines.length);
    });
  };
  comb(0, progress);
  if (phases == 2 && progress > 128) comb(1, progress - 128);
}

void TornEdgeWipe(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t) {
  const int32_t width = pieces.width, height = pieces.height, done = height * progress >> 8;
  const bool up = edge == kFromBottom;
  pieces.drawInPlace(up ? Rect{0, height - done, width, height} : Rect{0, 0, width, done});
  for (int32_t i = 0; i < 6; ++i) {
    const int32_t shift = (i / 2 + 1) * width / 9, row = up ? height - done - 1 - i : done + i;
    pieces.draw({0, row, width, row + 1}, i % 2 ? shift : -shift, row);
  }
}

// The lines of every cell appear one after the other.
void InterleavedLines(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t cell) {
  const Lines lines(pieces, inRows(edge));
  const int32_t shown = (progress * cell >> 8) + 1;
  for (int32_t i = 0; i < lines.count; i += cell) {
    const int32_t first = fromEnd(edge) ? i + cell - shown : i;
    lines.drawInPlace(first, first + shown, 0, lines.length);
  }
}

// Cells begin one pixel further left in every row, until after cell - 1 rows they begin anew.
void SlantedSegments(PatternPieces& pieces, int32_t progress, int32_t cell, int32_t) {
  const int32_t shown = progress * cell >> 8;
  for (int32_t y = 0; y < pieces.height; ++y) {
    for (int32_t x = -(y % (cell - 1)); x < pieces.width; x += cell) pieces.drawInPlace({x, y, x + shown, y + 1});
  }
}

// Strips grow one after the other, each beginning one step later than its neighbour.
void StaggeredStrips(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t strip) {
  const Lines lines(pieces, inRows(edge));
  const int32_t strips = (lines.count + strip + 1) / strip, steps = (strips + strip) * progress / 256;
  for (int32_t i = 0; i < std::min(strips, steps); ++i) {
    const int32_t shown = std::min(steps - i, strip);
    const int32_t first = fromEnd(edge) ? lines.count - i * strip - shown : i * strip;
    lines.drawInPlace(first, first + shown, 0, lines.length);
  }
}

// What is still to come shows the last line that has, as far as the target reaches.
void SmearWipe(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t) {
  const Lines lines(pieces, inRows(edge));
  const Rect target = pieces.target();
  const int32_t begin = inRows(edge) ? target.top : target.left, end = inRows(edge) ? target.bottom : target.right;
  const int32_t done = static_cast<int32_t>(int64_t{lines.count} * progress >> 8), left = lines.count - done;
  if (fromEnd(edge)) {
    lines.drawInPlace(left, lines.count, 0, lines.length);
    lines.stretch(left - 1, {left - begin, lines.length}, {begin, 0});
  } else {
    lines.drawInPlace(0, done, 0, lines.length);
    lines.stretch(done, {end - done, lines.length}, {done, 0});
  }
}

void SlideInHalves(PatternPieces& pieces, int32_t progress, int32_t direction, int32_t) {
  const Lines lines(pieces, direction == kRows);
  const int32_t half = lines.count >> 1, shown = half * progress >> 8;
  lines.draw(half - shown, half, 0, lines.length, {0, 0});
  lines.draw(half, half + shown, 0, lines.length, {lines.count - shown, 0});
}

}  // namespace vn::patterns
