/*
 * Draws a string by stamping its glyphs into one mask and painting that mask in one go, so that
 * ink and edge treat the whole text as a single glyph. Smooth text is stamped hard at four times
 * the size and then averaged down. drawMask works from MeasureString's size, so a change to how
 * lines are laid out must be made in both. RecreateFont has to open a face first; until then
 * drawing answers 1 and measuring an empty extent.
 */
#include "objects/text/gdi_text_font.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "base/trig.h"
#include "display/kernels/pixel_format.h"

namespace vn {

namespace {

constexpr int64_t kLargestMask = int64_t{1} << 25;  // pixels; smooth text as large as a screen has about as many
constexpr int kSmoothScale = 4;
constexpr uint8_t kSmoothValue = 15;  // 4 * 4 of them make a full pixel

// Calls visit(line) for the parts between the line ends, also for the last one.
template <class Visit>
void forLines(std::string_view text, Visit visit) {
  // After the last line end is npos, end + 1 wraps to 0 and nothing is removed before the loop
  // stops. "a\n" gives "a" and an empty line, and an empty text still gives one empty line.
  for (size_t end = 0; end != text.npos; text.remove_prefix(std::min(text.size(), end + 1))) {
    end = text.find('\n');
    visit(text.substr(0, end));
  }
}

template <class Visit>
void forCharacters(std::string_view line, Visit visit) {
  for (size_t at = 0, length; (length = characterLength(line, at)) != 0; at += length) visit(characterAt(line, at));
}

// The colour of an 8-bit image's palette that is nearest, as its index in the red byte.
uint32_t nearestIn(DibImage& image, uint32_t color) {
  if (image.GetBits() != 8) return color;
  const Palette& palette = image.paletteForReading();
  const auto difference = [color](uint32_t entry) {
    int sum = 0;
    for (int shift = 0; shift < 24; shift += 8) {
      const int channel = static_cast<int>(entry >> shift & 0xFF) - static_cast<int>(color >> shift & 0xFF);
      sum += channel * channel;
    }
    return sum;
  };
  const auto nearest = std::min_element(palette.begin(), palette.end(),
                                        [&](uint32_t a, uint32_t b) { return difference(a) < difference(b); });
  // Index 5 becomes 0x050000; the 8-bit blits shift it back to 5.
  return static_cast<uint32_t>(nearest - palette.begin()) << 16;
}

void lay(const Glyph& glyph, Point place, uint8_t value, Glyph& mask) {
  const Rect part = Rect::at(place.x, place.y, glyph.width, glyph.height).intersected({0, 0, mask.width, mask.height});
  for (int32_t y = part.top; y < part.bottom; ++y) {
    const uint8_t* from = &glyph.coverage[size_t(y - place.y) * glyph.width];
    uint8_t* to = &mask.coverage[size_t(y) * mask.width];
    for (int32_t x = part.left; x < part.right; ++x) {
      if (from[x - place.x]) to[x] = value;
    }
  }
}

// The averaged rows still lie a full large row apart, but a glyph's rows must follow each other
// without gaps, so they are copied into a tight buffer.
void reduce(Glyph& mask) {
  const int32_t width = mask.width / kSmoothScale, height = mask.height / kSmoothScale;
  DownsampleCoverage4x4({mask.coverage.data(), mask.width, width, height});
  std::vector<uint8_t> small;
  small.reserve(size_t(width) * height);
  for (int32_t y = 0; y < height; ++y) {
    const auto row = mask.coverage.begin() + ptrdiff_t{y} * mask.width;
    small.insert(small.end(), row, row + width);
  }
  mask.coverage = std::move(small);
  mask.width = width;
  mask.height = height;
}

}  // namespace

int GdiTextFont::RecreateFont() {
  // The large face was opened from the old request; the next smooth text opens it again from the
  // new one.
  large_.reset();
  face_ = fonts_.open(request_);
  return face_ ? 0 : 1;
}

void GdiTextFont::SetBackground(bool transparent, uint32_t color) {
  transparent_ = transparent;
  backColor = color;
}

int32_t GdiTextFont::lineWidth(std::string_view line) const {
  int64_t width = 0;
  forCharacters(line, [&](uint16_t code) { width += advanceOf(code); });
  return clampTo32(width);
}

TextExtent GdiTextFont::MeasureString(std::string_view text, bool withEdge) {
  TextExtent extent;
  if (!face_ || !text.data()) return extent;
  forLines(text, [&](std::string_view line) {
    ++extent.lines;
    extent.size.width = std::max(extent.size.width, lineWidth(line));
    forCharacters(line, [&](uint16_t) { ++extent.characters; });
  });
  extent.size.height =
      clampTo32(int64_t{extent.lines} * face_->metrics().height + (extent.lines - int64_t{1}) * lineSpacing);
  if (italic()) extent.size.width += height() / 3;
  if (withEdge) addEdge(extent, 1);
  return extent;
}

void GdiTextFont::addBar(Glyph& mask, Point pen, const Rect& bar, uint8_t value) const {
  // 3600 units of escapement become 512 of the angle with the sign turned round: 900 gives -128.
  const int32_t angle = -static_cast<int32_t>(int64_t{escapement()} * 512 / 3600);
  const double cosine = cosDouble(angle), sine = sinDouble(angle);
  const Rect around = RotateRect(bar.left, bar.top, clampTo32(bar.width()), clampTo32(bar.height()));
  const Rect part = around.moved(pen.x, pen.y).intersected({0, 0, mask.width, mask.height});
  for (int32_t y = part.top; y < part.bottom; ++y) {
    for (int32_t x = part.left; x < part.right; ++x) {
      // Each pixel's centre is turned back and tested against the unturned bar, which leaves no
      // holes in a slanted one. At angle 0 a bar from 0 to 3 takes the centres 0.5, 1.5 and 2.5.
      const double dx = x + 0.5 - pen.x, dy = y + 0.5 - pen.y;
      const double along = dx * cosine + dy * sine, down = dy * cosine - dx * sine;
      if (along >= bar.left && along < bar.right && down >= bar.top && down < bar.bottom) {
        mask.coverage[size_t(y) * mask.width + x] = value;
      }
    }
  }
}

bool GdiTextFont::drawMask(std::string_view text, bool smooth, Glyph& mask) {
  const int scale = smooth ? kSmoothScale : 1;
  const uint8_t value = smooth ? kSmoothValue : 255;
  if (smooth && !large_) {
    FontRequest request = request_;
    request.height *= kSmoothScale;
    large_ = fonts_.open(request);
    if (!large_) return false;
  }
  FontFace& face = smooth ? *large_ : *face_;

  const TextExtent extent = MeasureString(text);
  const Rect box = RotateRect(0, 0, extent.size.width, extent.size.height);
  mask.origin = {box.left, box.top};
  if (box.empty()) return true;
  // Dividing instead of multiplying keeps the test from overflowing. The limit is for the enlarged
  // mask: at scale 4 a box 1000 wide may be 2097 high, and one that is too wide by itself leaves 0
  // for the height.
  if (box.width() > kLargestMask || box.height() > kLargestMask / (box.width() * scale * scale)) return false;
  mask.width = static_cast<int32_t>(box.width()) * scale;
  mask.height = static_cast<int32_t>(box.height()) * scale;
  mask.coverage.assign(size_t(mask.width) * mask.height, 0);

  const int32_t ascent = face.metrics().ascent, cell = height() * scale;
  // The turned box may begin left of or above the pen, so first shifts it to the mask's corner: a
  // left side of -30 puts the pen at 120 when smooth. mask.origin stays in image pixels.
  const Point baseline = turned(0, ascent), first{-box.left * scale, -box.top * scale};
  int64_t down = 0;
  forLines(text, [&](std::string_view line) {
    const Point pen = moved(first, turned(0, down));
    int64_t along = 0;
    Glyph glyph;
    forCharacters(line, [&](uint16_t code) {
      if (readGlyph(face, code, GlyphLevels::kMono, cell, glyph)) {
        lay(glyph, moved(moved(pen, turned(along, 0)), moved(baseline, glyph.origin)), value, mask);
      }
      // The advance that lineWidth adds up, only scaled, so that smooth text fills the measured
      // width whatever the large face's own advances are.
      along += int64_t{advanceOf(code)} * scale;
    });
    // At least one pixel of the finished image, else reduce would leave a faint bar: a smooth
    // height of 10 gives cell 40 and 2, raised to 4.
    const int32_t thickness = std::max(cell / 16, scale);
    if (underline_) addBar(mask, pen, Rect::at(0, ascent + cell / 16, along, thickness), value);
    if (strikeOut_) addBar(mask, pen, Rect::at(0, ascent - cell * 3 / 8, along, thickness), value);
    down += (int64_t{height()} + lineSpacing) * scale;
  });
  if (smooth) reduce(mask);
  return true;
}

void GdiTextFont::drawBackground(DibImage& image, int32_t x, int32_t y, std::string_view text, uint32_t color) const {
  Rect wider;  // than the line itself
  if (edgeMode == kShadowEdge) {
    // A box grows only to the side where the shadow falls: a shadow of (2, -1) gives left 0, top
    // -1, right 2, bottom 0.
    wider = {std::min(shadow.x, 0), std::min(shadow.y, 0), std::max(shadow.x, 0), std::max(shadow.y, 0)};
  } else if (edgeMode == kOutlineEdge) {
    wider = {-1, -1, 1, 1};
  }
  if (edgeMode != kNoEdge && italic()) wider.right = clampTo32(int64_t{wider.right} + height() / 3);
  int64_t down = 0;
  forLines(text, [&](std::string_view line) {
    const Rect bar{wider.left, wider.top, clampTo32(int64_t{lineWidth(line)} + wider.right),
                   clampTo32(int64_t{face_->metrics().height} + wider.bottom)};
    const Rect box = RotateRect(bar.left, bar.top, clampTo32(bar.width()), clampTo32(bar.height()));
    const Point pen = moved({x, y}, turned(0, down));
    // Only what lies in the image.
    const Rect seen = box.moved(pen.x, pen.y).intersected(image.GetFullRect());
    // Before the return, so that a line outside the image still moves the next ones down.
    down += int64_t{height()} + lineSpacing;
    if (seen.empty()) return;
    Glyph mask;
    mask.width = static_cast<int32_t>(seen.width());
    mask.height = static_cast<int32_t>(seen.height());
    mask.coverage.resize(size_t(mask.width) * mask.height);
    addBar(mask, {pen.x - seen.left, pen.y - seen.top}, bar, 255);
    BlitGlyphMask(image, mask, {seen.left, seen.top}, {color});
  });
}

void GdiTextFont::paint(TextTarget target, DibImage& image, Point place, const Glyph& mask, bool smooth, uint32_t ink,
                        uint32_t edge) const {
  Glyph outline;
  if (edgeMode == kOutlineEdge) {
    // A copy, because the outline functions replace what they are given and the painter needs the
    // plain mask too.
    outline = mask;
    if (smooth) {
      OutlineGrey(outline, {512, 1});
    } else {
      OutlineMono(outline, 1);
    }
  }
  TextPainter painter{image, target, !smooth, edgeMode, edge, turned(shadow.x, shadow.y), {}};
  painter.draw(mask, edgeMode == kOutlineEdge ? &outline : nullptr, place, {ink});
}

int GdiTextFont::DrawString(DibImage& image, int32_t x, int32_t y, std::string_view text) {
  if (!face_ || !text.data() || !image.GetPixels()) return 1;
  const bool smooth = quality_ > 3;
  Glyph mask;
  // Made before anything is drawn, so that a failure leaves the image as it was.
  if (!drawMask(text, smooth, mask)) return 1;
  if (!transparent_ && (edgeMode == kNoEdge || escapement() == 0)) {
    drawBackground(image, x, y, text, nearestIn(image, backColor));
  }
  paint(TextTarget::kImage, image, {x, y}, mask, smooth, nearestIn(image, textColor), nearestIn(image, edgeColor));
  return 0;
}

int GdiTextFont::drawOn(TextTarget target, DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds) {
  if (!face_ || !image || !image->GetPixels()) return 1;
  if (target == TextTarget::kPicture && image->GetBits() != 32) return 1;
  const bool smooth = glyphFormat_ != kHardGlyphs;
  Glyph mask;
  // 2 tells a mask that could not be made from the missing font or image of 1; bounds and image
  // are untouched then.
  if (!drawMask(text, smooth, mask)) return 2;

  const Rect box = boxOf(x, y, text);
  if (bounds) *bounds = box;
  if (target == TextTarget::kPicture) {
    clearFor(*image, x, y, text);
  } else if (!transparent_) {
    // One box behind the whole text, unlike DrawString, which backs each line by itself.
    image->Fill(static_cast<uint8_t>(backColor >> 16), static_cast<uint8_t>(backColor >> 8),
                static_cast<uint8_t>(backColor), &box);
  }
  // The colours go in as they are; only DrawString searches an 8-bit image's palette for them.
  paint(target, *image, {x, y}, mask, smooth, textColor, edgeColor);
  return 0;
}

int GdiTextFont::DrawStringOnImage(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds, Point*) {
  return drawOn(TextTarget::kImage, image, x, y, text, bounds);
}

int GdiTextFont::DrawStringWithAlpha(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds,
                                     Point*) {
  return drawOn(TextTarget::kPicture, image, x, y, text, bounds);
}

}  // namespace vn
