/*
 * Turns text into glyphs and blends them into images. RecreateFont must have opened a face before
 * text can be measured or drawn. Then drawText and InkOf walk the text unit by unit, ask GetGlyph
 * for a glyph and move the pen by its advance. GetGlyph takes icons from their own set and
 * characters from the cache, or has rasterise make them. The glyph format and the outline's
 * parameters are not in the cache's key, so a change of either empties the cache.
 */
#include "objects/text/glyph_font.h"

#include <algorithm>
#include <cstdlib>

#include "objects/text/text_scan.h"

namespace vn {

namespace {

constexpr int32_t kDownwards = 2700;  // the escapement of vertical text

// ― and the lines ─ and ━, which many write as dashes.
constexpr bool isDash(uint16_t code) { return code == 0x815C || code == 0x849F || code == 0x84AA; }

bool verticalForms(const std::string& face) { return face.starts_with('@'); }

}  // namespace

GlyphFont::GlyphFont(Fonts& fonts, uint16_t cacheCapacity) : TextFont(fonts), cache_(cacheCapacity) {}

int GlyphFont::RecreateFont() {
  // The cache knows everything that a glyph depends on: lists change the face from line to line, and text in columns
  // turns the font, and takes the "@" away and back again, for every number that stands upright in it.
  const std::string_view face = std::string_view(faceName()).substr(verticalForms(faceName()) ? 1 : 0);
  const auto known = std::ranges::find(cachedFaces_, face);
  cachedFace_ = static_cast<uint8_t>(known - cachedFaces_.begin());
  if (known == cachedFaces_.end()) {
    // A face's number must fit into a byte. With 256 names known, the next new one starts the list
    // again at 0, and the glyphs must go too, since their keys hold numbers that now belong to
    // other faces.
    if (cachedFaces_.size() > UINT8_MAX) {
      cache_.Clear();
      cachedFaces_.clear();
      cachedFace_ = 0;
    }
    cachedFaces_.emplace_back(face);
  }
  // The table is built for one height of line. If building it anew fails, SetGradient turns the
  // gradient off and the text is drawn in its plain colour.
  if (gradientOn_ && gradient_.size() != height()) SetGradient(true, gradientTop_, gradientBottom_);
  if (icons_) icons_->SetEscapement(escapement());

  face_ = fonts_.open(request_);
  if (!face_) return 2;
  const FontMetrics metrics = face_->metrics();
  // Turned with the line once here, so that rasterise can add it to a glyph's origin in any
  // direction.
  baseline_ = turned(0, metrics.internalLeading > 0 ? metrics.typographicAscent : metrics.ascent);
  return 0;
}

void GlyphFont::SetGlyphFormat(uint8_t format) {
  // rasterise uses the format as an index into its levels, so larger values are ignored.
  if (format > k65Levels || format == glyphFormat_) return;
  glyphFormat_ = format;
  cache_.Clear();
}

void GlyphFont::SetRasterParams(int32_t strength, int32_t radius) {
  // A negative radius counts by its size: -3 is 3. The 64 bits are for INT32_MIN, whose absolute
  // value does not fit into 32.
  const OutlineParams outline{strength,
                              static_cast<int32_t>(std::min<int64_t>(std::abs(int64_t{radius}), kLargestRadius))};
  if (outline == outline_) return;
  outline_ = outline;
  cache_.Clear();
  if (icons_) icons_->SetRasterParams(outline);
}

// Without `rebuild` the colours are noted and the table stays as it is. Switching off keeps both
// colours and table.
int GlyphFont::SetGradient(bool on, uint32_t top, uint32_t bottom, bool rebuild) {
  gradientOn_ = on;
  if (!on) return 0;
  gradientTop_ = top;
  gradientBottom_ = bottom;
  const int result = rebuild ? gradient_.Build(height(), top, bottom, 32) : 0;
  if (result != 0) gradientOn_ = false;
  return result;
}

int GlyphFont::LoadIconSet(YgpPluginHost& host, std::string_view name, int32_t count, int32_t cellWidth,
                           int32_t cellHeight, uint8_t which) {
  // A new set knows nothing of what was set before it existed, so it gets direction and outline
  // here. Later changes reach it from RecreateFont and SetRasterParams.
  if (!icons_) {
    icons_ = std::make_unique<IconGlyphSet>();
    icons_->SetEscapement(escapement());
    icons_->SetRasterParams(outline_);
  }
  return icons_->Load(host, name, count, cellWidth, cellHeight, which);
}

SharedGlyph GlyphFont::GetGlyph(int32_t code, bool icon, bool outlined) {
  // Icons pass by the cache, since their set keeps its own glyphs, and they need no open face.
  if (icon) return icons_ ? icons_->GetGlyph(code, glyphFormat_, outlined) : nullptr;
  if (!face_) return nullptr;
  const uint16_t character = static_cast<uint16_t>(code);
  const GlyphKey key{character, height(),   escapement(), bold_, italic(), verticalForms(faceName()),
                     outlined,  cachedFace_};
  SharedGlyph glyph = cache_.Find(key);
  if (!glyph) {
    glyph = rasterise(character, outlined);
    // A glyph that could not be made is not noted, so the next call tries again. With a capacity
    // of 0 the glyph is still returned, just not kept.
    if (glyph) cache_.Insert(key, glyph);
  }
  return glyph;
}

SharedGlyph GlyphFont::rasterise(uint16_t code, bool outlined) {
  constexpr GlyphLevels levels[] = {GlyphLevels::kMono, GlyphLevels::k17, GlyphLevels::k65};
  const auto glyph = std::make_shared<Glyph>();
  if (!readGlyph(*face_, code, levels[glyphFormat_], height(), *glyph)) return nullptr;
  glyph->origin = moved(glyph->origin, baseline_);
  glyph->advance = turned(advanceOf(code), 0);
  if (outlined && glyphFormat_ == kHardGlyphs) OutlineMono(*glyph, outline_.radius);
  if (outlined && glyphFormat_ != kHardGlyphs) OutlineGrey(*glyph, outline_);
  // Two dashes are one line, so the outline of the second must not lie over the first.
  if (outlined && isDash(code)) {
    // Cuts along the line alone, from the pen to the advance; across the line the outline keeps
    // its full width. A column does the same with x and y exchanged.
    if (escapement() == 0) CropGlyph(*glyph, {0, INT32_MIN, glyph->advance.x, INT32_MAX});
    if (escapement() == kDownwards) CropGlyph(*glyph, {INT32_MIN, 0, INT32_MAX, glyph->advance.y});
  }
  return glyph;
}

// Works from advances and makes no glyphs. Two characters, a line end and one more, with advances
// of 10, a height of 20 and a line spacing of 4, give a width of 20 and a height of (2 - 1) * 24 +
// 20 = 44.
TextExtent GlyphFont::MeasureString(std::string_view text, bool withEdge) {
  TextExtent extent;
  if (!face_ || !text.data()) return extent;
  int64_t width = 0, widest = 0;
  extent.lines = 1;
  for (size_t at = 0;;) {
    const TextUnit unit = textUnitAt(text, at);
    if (unit.length == 0) break;
    at += unit.length;
    if (unit.kind == TextUnit::kLineEnd) {
      width = 0;
      ++extent.lines;
      continue;
    }
    ++extent.characters;
    if (unit.kind == TextUnit::kCharacter) width += advanceOf(static_cast<uint16_t>(unit.code));
    if (unit.kind == TextUnit::kIcon && icons_) width += icons_->cellWidth();
    widest = std::max(widest, width);
  }
  // Slanted glyphs lean out beyond their advance; at a height of 24 this allows 8 pixels for it.
  if (italic()) widest += height() / 3;
  extent.size = {clampTo32(widest), clampTo32((extent.lines - 1) * (int64_t{height()} + lineSpacing) + height())};
  if (withEdge) addEdge(extent, outline_.radius);
  return extent;
}

Rect GlyphFont::InkOf(std::string_view text, Point* pen) {
  Rect ink;
  Point at;
  for (size_t i = 0; const size_t length = textUnitAt(text, i).length; i += length) {
    const TextUnit unit = textUnitAt(text, i);
    const SharedGlyph glyph = GetGlyph(unit.code, unit.kind == TextUnit::kIcon, false);
    // What has no glyph adds no ink and does not move the pen.
    if (!glyph) continue;
    ink = ink.united(Rect::at(at.x + glyph->origin.x, at.y + glyph->origin.y, glyph->width, glyph->height));
    at = moved(at, glyph->advance);
  }
  if (pen) *pen = at;
  return ink;
}

GlyphInk GlyphFont::inkFor(const Glyph& glyph) const {
  const bool columns = escapement() == kDownwards;
  if (!gradientOn_ || (escapement() != 0 && !columns)) return {textColor};
  // The table's first colour belongs to the top of the line: in a column, to its left side.
  const int32_t side = columns ? glyph.width : glyph.height;
  // How far into the line the glyph begins. A column lies to the left of the pen: with a height of
  // 24 and an origin at -20 this is |-24 + 20| = 4.
  const int32_t from = std::abs(columns ? -height() - glyph.origin.x : glyph.origin.y);
  // Leaves enough entries for the whole glyph where the table is long enough: with 24 entries, a
  // side of 22 and a start at 4, it begins at 2. A glyph larger than the table begins at 0.
  const int32_t first = std::max(0, std::min(from, gradient_.size() - side));
  return {textColor, std::span(gradient_.entries()).subspan(first), columns};
}

int GlyphFont::drawText(TextTarget target, DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds,
                        Point* pen) {
  if (!face_ || !image || !image->GetPixels()) return 1;
  if (target == TextTarget::kPicture) {
    if (image->GetBits() != 32) return 1;
    clearFor(*image, x, y, text);
  }

  TextPainter painter{*image, target, glyphFormat_ == kHardGlyphs, edgeMode, edgeColor};
  painter.shadow = escapement() == kDownwards ? shadow : turned(shadow.x, shadow.y);
  // Begins empty at the pen, which is what the caller gets when no glyph is drawn.
  painter.bounds = {x, y, x, y};
  const Point nextLine = turned(0, int64_t{height()} + lineSpacing);
  // `line` stays at the start of the present line while `at` moves on, so a line end can step from
  // it whatever the text's direction.
  Point line{x, y}, at = line;
  for (size_t i = 0;;) {
    const TextUnit unit = textUnitAt(text, i);
    if (unit.length == 0) break;
    i += unit.length;
    if (unit.kind == TextUnit::kLineEnd) {
      at = line = moved(line, nextLine);
      continue;
    }
    const bool icon = unit.kind == TextUnit::kIcon;
    // The outline may be null, and the glyph is then drawn without it. The pen follows the plain
    // glyph's advance, so edges do not change the spacing.
    const SharedGlyph outline = edgeMode == kOutlineEdge ? GetGlyph(unit.code, icon, true) : nullptr;
    const SharedGlyph glyph = GetGlyph(unit.code, icon, false);
    if (!glyph) continue;
    painter.draw(*glyph, outline.get(), at, inkFor(*glyph));
    at = moved(at, glyph->advance);
  }
  if (bounds) *bounds = painter.bounds;
  if (pen) *pen = at;
  return 0;
}

int GlyphFont::DrawString(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds, Point* pen) {
  return drawText(TextTarget::kOver, image, x, y, text, bounds, pen);
}

int GlyphFont::DrawStringOnImage(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds,
                                 Point* pen) {
  return drawText(TextTarget::kImage, image, x, y, text, bounds, pen);
}

// An image that has not 32 bits a pixel gets 1 and is left unchanged, because drawText checks this
// before it clears anything.
int GlyphFont::DrawStringWithAlpha(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds,
                                   Point* pen) {
  return drawText(TextTarget::kPicture, image, x, y, text, bounds, pen);
}

}  // namespace vn
