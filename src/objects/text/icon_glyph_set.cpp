/*
 * Cuts an 8-bit sheet into cells and hands them out as glyphs, with the pixel values as coverage.
 * Load fills the plain glyphs and makes an empty place for the outline of each; GetGlyph fills
 * such a place on first use. A new direction or new outline parameters empty the places again.
 * Glyphs are replaced and not altered then, so those that callers still hold stay as they were.
 */
#include "objects/text/icon_glyph_set.h"

#include "base/trig.h"
#include "display/images/dib_surface.h"
#include "objects/text/text_font.h"

namespace vn {

int IconGlyphSet::Load(YgpPluginHost& host, std::string_view name, int32_t count, int32_t cellWidth, int32_t cellHeight,
                       uint8_t which) {
  DibSurface sheet;
  if (sheet.LoadImage8(host, name, kPlainSurface) != 0) return 1;
  Clear();
  if (count < 1 || cellWidth < 1 || cellHeight < 1 || cellWidth > sheet.GetWidth()) return 2;
  cellWidth_ = cellWidth;
  cellHeight_ = cellHeight;

  // The cells stay upright, whatever the direction of the text.
  const int32_t angle = static_cast<int32_t>(int64_t{escapement_} * 512 / 3600);
  Glyph cell = cellGlyph();
  // On a slanted line the advance is the cell's width and height weighted by cosine and sine in
  // 16.16 fixed point. An escapement of 900 is an angle of 128, a quarter of 512, and moves the
  // pen up by about a cell's height.
  if (escapement_ != 0 && escapement_ != 2700) {
    cell.advance = {static_cast<int32_t>(int64_t{cosFixed(angle)} * cellWidth >> 16),
                    static_cast<int32_t>(-int64_t{sinFixed(angle)} * cellHeight >> 16)};
  }
  int32_t x = 0, y = 0;
  for (int i = 0; i < 2; ++i) {
    if (!(which >> i & 1)) continue;
    if (i == 1 && (which & 1)) {  // set B begins in a row of its own
      x = 0;
      y += cellHeight;
    }
    for (int32_t n = 0; n < count; ++n) {
      // With a sheet 100 wide and cells of 32, cells begin at 0, 32 and 64; 96 is beyond 100 - 32,
      // so the next one begins a new row.
      if (x > sheet.GetWidth() - cellWidth) {  // what is left of the row is no cell
        x = 0;
        y += cellHeight;
      }
      // A sheet that ends too early leaves no icons, not even those already cut.
      if (y > sheet.GetHeight() - cellHeight) {
        Clear();
        return 2;
      }
      const auto glyph = std::make_shared<Glyph>(cell);
      glyph->coverage.reserve(size_t(cellWidth) * cellHeight);
      for (int32_t row = y; row < y + cellHeight; ++row) {
        const uint8_t* from = sheet.GetRowPointer(row) + x;
        glyph->coverage.insert(glyph->coverage.end(), from, from + cellWidth);
      }
      sets_[i].plain.push_back(glyph);
      x += cellWidth;
      if (x >= sheet.GetWidth()) {
        x = 0;
        y += cellHeight;
      }
    }
    // Must be as long as `plain`, since GetGlyph checks an index against that one and uses it for
    // both.
    sets_[i].outlined.resize(count);
  }
  return 0;
}

void IconGlyphSet::Clear() {
  for (Set& set : sets_) set = {};
}

Glyph IconGlyphSet::cellGlyph() const {
  Glyph glyph;
  glyph.width = cellWidth_;
  glyph.height = cellHeight_;
  if (escapement_ == 0) glyph.advance = {cellWidth_, 0};
  // In a column the pen goes down, and the cell lies to its left.
  if (escapement_ == 2700) {
    glyph.advance = {0, cellHeight_};
    glyph.origin = {-cellWidth_, 0};
  }
  return glyph;
}

void IconGlyphSet::SetEscapement(int32_t tenthsOfDegree) {
  if (tenthsOfDegree == escapement_) return;
  escapement_ = tenthsOfDegree;
  for (Set& set : sets_) {
    for (SharedGlyph& glyph : set.plain) {
      const auto moved = std::make_shared<Glyph>(cellGlyph());
      moved->coverage = glyph->coverage;
      glyph = moved;
    }
    set.outlined.assign(set.plain.size(), nullptr);
  }
}

void IconGlyphSet::SetRasterParams(const OutlineParams& outline) {
  outline_ = outline;
  for (Set& set : sets_) set.outlined.assign(set.plain.size(), nullptr);
}

SharedGlyph IconGlyphSet::GetGlyph(int32_t index, uint8_t glyphFormat, bool outlined) {
  Set& wanted = sets_[glyphFormat == kHardGlyphs ? 1 : 0];
  // If the wanted set was not loaded, the other one serves: with set A alone, hard text gets its
  // icons too.
  Set& set = wanted.plain.empty() ? sets_[glyphFormat == kHardGlyphs ? 0 : 1] : wanted;
  if (index < 0 || static_cast<size_t>(index) >= set.plain.size()) return nullptr;
  if (!outlined) return set.plain[index];
  SharedGlyph& outline = set.outlined[index];
  if (!outline) {
    // Outlines a copy, because the plain glyph is still drawn on top.
    const auto glyph = std::make_shared<Glyph>(*set.plain[index]);
    OutlineGrey(*glyph, outline_);
    outline = glyph;
  }
  return outline;
}

}  // namespace vn
