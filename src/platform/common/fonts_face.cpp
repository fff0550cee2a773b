/*
 * Turns characters into advances and coverage bitmaps through FreeType. The library keeps one
 * FT_Face per path and index, and each Face puts its own FT_Size on it, so faces of several
 * heights share a file. A glyph passes through `find`, which picks font, glyph and advance and
 * remembers them, then `place`, which reshapes the outline, then `draw`, which makes the bitmap.
 * Active size and glyph slot belong to the shared FT_Face, so work on them needs the library's
 * lock and the right size activated first.
 */
#include "platform/common/fonts_face.h"

#include FT_MODULE_H
#include FT_OUTLINE_H
#include FT_SIZES_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/trig.h"
#include "platform/common/fonts_vertical.h"
#include "platform/encoding.h"

namespace vn {

namespace {

constexpr int32_t kLargestHeight = 4096;

// The character as Unicode, or 0 when the code page has none there.
FT_ULong unicodeOf(uint16_t character) {
  // A double-byte character goes in high byte first. UTF-8 bytes E3 81 82, for example, come out
  // as 3 << 12 | 1 << 6 | 2 = 0x3042.
  std::string text;
  if (character > 0xFF) text += static_cast<char>(character >> 8);
  text += static_cast<char>(character);
  const std::string utf8 = toUtf8(text);
  if (utf8.empty() || (utf8 == "?" && character != '?')) return 0;
  const auto byte = [&](size_t i) { return i < utf8.size() ? static_cast<uint8_t>(utf8[i]) & 0x3Fu : 0u; };
  const uint8_t first = static_cast<uint8_t>(utf8[0]);
  if (first < 0x80) return first;
  if (first < 0xE0) return (first & 0x1Fu) << 6 | byte(1);
  if (first < 0xF0) return (first & 0x0Fu) << 12 | byte(1) << 6 | byte(2);
  return (first & 0x07u) << 18 | byte(1) << 12 | byte(2) << 6 | byte(3);
}

// A turn to the left with y upwards, in 16.16 fixed point: 900 maps (x, y) to (-y, x).
FT_Matrix turn(int32_t tenths) {
  switch (tenths) {
    case 0:
      return {0x10000, 0, 0, 0x10000};
    case 900:
      return {0, -0x10000, 0x10000, 0};
    case 1800:
      return {-0x10000, 0, 0, -0x10000};
    case 2700:
      return {0, 0x10000, -0x10000, 0};
    default:
      break;
  }
  const double radians = tenths * 3.14159265358979323846 / 1800;
  const FT_Fixed cosine = std::lround(std::cos(radians) * 65536), sine = std::lround(std::sin(radians) * 65536);
  return {cosine, -sine, sine, cosine};
}

// The shared pointer keeps the library, and with it the files it opened, alive until the
// destructor has freed the sizes. A file that gives no size is left out; with none left, advances
// are still cells and `glyph` returns false.
class Face : public FontFace {
 public:
  Face(std::shared_ptr<FontLibrary> library, std::vector<FontFile*> files, const FaceOptions& options)
      : library_(std::move(library)), options_(options) {
    options_.height = std::clamp(options.height, 1, kLargestHeight);
    // % keeps the sign, hence the second one: -900 becomes 2700 and 3600 becomes 0.
    options_.angle = (options.angle % 3600 + 3600) % 3600;
    const ScopedHold hold(library_->lock);
    for (FontFile* file : files) {
      FT_Size size = nullptr;
      if (FT_New_Size(file->face(), &size)) continue;
      // A new size is not active by itself, and FT_Set_Pixel_Sizes changes the active one.
      FT_Activate_Size(size);
      if (FT_Set_Pixel_Sizes(file->face(), 0, options_.height)) {
        FT_Done_Size(size);
        continue;
      }
      sizes_.push_back({file, size});
    }
    readMetrics();
  }
  ~Face() override {
    const ScopedHold hold(library_->lock);
    for (const Sized& sized : sizes_) FT_Done_Size(sized.size);
  }

  FontMetrics metrics() const override { return metrics_; }

  int32_t advance(uint16_t character) override {
    const ScopedHold hold(library_->lock);
    return find(character).advance;
  }

  // False when no font has the character or its outline cannot be loaded or drawn; a blank is true
  // with no coverage. The advance is set before loading, so it also holds when that fails.
  bool glyph(uint16_t character, GlyphLevels levels, FaceGlyph& out) override {
    const ScopedHold hold(library_->lock);
    const Found found = find(character);
    out = FaceGlyph();
    if (!found.sized) return false;

    // The advance knows 512 directions: 450 and 455 both give step 64. The outline itself is
    // turned by the full angle.
    const int32_t step = options_.angle * 512 / 3600;
    out.advanceX = static_cast<int32_t>((int64_t{cosFixed(step)} * found.advance) >> 16);
    out.advanceY = static_cast<int32_t>((-int64_t{sinFixed(step)} * found.advance) >> 16);

    // Hints fit strokes to pixels; they only make sense where strokes stay level. The light ones leave widths alone.
    const bool mono = levels == GlyphLevels::kMono;
    const FT_Int32 hints = options_.angle % 900 ? FT_LOAD_NO_HINTING
                           : mono               ? FT_LOAD_TARGET_MONO
                                                : FT_LOAD_TARGET_LIGHT;
    FT_Face face = found.sized->file->face();
    // `find` may have answered from memory, and another face may have left its own size active.
    FT_Activate_Size(found.sized->size);
    if (FT_Load_Glyph(face, found.glyph, FT_LOAD_NO_BITMAP | hints) || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) {
      return false;
    }
    place(face->glyph->outline, found, character);
    return draw(face->glyph->outline, levels, out);
  }

 private:
  struct Sized {
    FontFile* file;
    FT_Size size;
  };
  // `sized` points into sizes_, so that vector must stay as the constructor left it.
  struct Found {
    const Sized* sized = nullptr;  // null: no font has it
    FT_UInt glyph = 0;
    int32_t advance = 0;
    int32_t natural = 0;  // the font's own advance, in 1/64 pixel
  };

  // The first file alone decides, whichever font a glyph comes from later. With 880 of 1000 units
  // at height 24, `pixels` gives 21.
  void readMetrics() {
    const int32_t height = options_.height;
    metrics_ = {height, height, 0, height};
    if (sizes_.empty()) return;
    FT_Face face = sizes_[0].file->face();
    const auto pixels = [&](int units) {
      return static_cast<int32_t>(std::lround(double(units) * height / face->units_per_EM));
    };
    int ascent = face->ascender, descent = -face->descender, typographic = face->ascender;
    if (const auto* os2 = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2)); os2 && os2->version != 0xFFFF) {
      typographic = os2->sTypoAscender;
      ascent = os2->usWinAscent;
      descent = os2->usWinDescent;
    }
    metrics_.typographicAscent = pixels(typographic);
    if (options_.japanese) {
      metrics_.ascent = std::min(metrics_.typographicAscent, height);
      return;
    }
    metrics_.ascent = pixels(ascent);
    metrics_.height = metrics_.ascent + pixels(descent);
    metrics_.internalLeading = metrics_.height - height;
  }

  // Needs the lock held. The entry is made before the search, so a character that no font has is
  // remembered too.
  Found find(uint16_t character) {
    const auto [place, isNew] = found_.try_emplace(character);
    if (!isNew) return place->second;
    Found& found = place->second;

    const bool wide = character > 0xFF;
    FT_ULong code = unicodeOf(character);
    if (code == '\\' && options_.japanese) code = 0xA5;
    // All files are asked for the character itself before a look-alike is tried. The loop ends
    // when something is found or lookAlike gives 0.
    for (; code && !found.sized; code = lookAlike(code)) {
      for (const Sized& sized : sizes_) {
        found.glyph = FT_Get_Char_Index(sized.file->face(), code);
        if (!found.glyph) continue;
        found.sized = &sized;
        break;
      }
    }
    if (found.sized) {
      FontFile& file = *found.sized->file;
      if (options_.vertical && wide) found.glyph = file.verticalForm(found.glyph);
      FT_Activate_Size(found.sized->size);
      FT_Load_Glyph(file.face(), found.glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP);
      // From 16.16 to 1/64 pixel: 12.5 pixels are 819200 and become 800, which rounds to an
      // advance of 13.
      found.natural = static_cast<int32_t>(file.face()->glyph->linearHoriAdvance >> 10);
    }
    const int32_t cell = wide ? options_.height : options_.height / 2;
    const bool inCells = options_.fixedCells || !found.sized || (options_.vertical && wide);
    found.advance = inCells ? cell : (found.natural + 32) >> 6;
    return found;
  }

  // Slants, fits and turns a glyph that stands at the origin.
  void place(FT_Outline& outline, const Found& found, uint16_t character) const {
    constexpr uint16_t kDash = 0x815C;
    const bool wide = character > 0xFF;
    if (options_.slanted) {
      const FT_Matrix slant{0x10000, 0x0366A, 0, 0x10000};  // 12 degrees
      FT_Outline_Transform(&outline, &slant);
    }
    // A font without half-width letters stands in for one with them: narrow what is too wide, centre what is too
    // narrow.
    const int32_t cell = found.advance * 64;
    // Half a pixel of difference is only rounding and stays. A letter 1000 wide in a cell of 768
    // is narrowed by 0.768; one 640 wide moves right by 64.
    if (options_.fixedCells && std::abs(found.natural - cell) > 32) {
      if (found.natural > cell) {
        const FT_Matrix narrow{FT_DivFix(cell, found.natural), 0, 0, 0x10000};
        FT_Outline_Transform(&outline, &narrow);
      } else {
        FT_Outline_Translate(&outline, (cell - found.natural) / 2, 0);
      }
    }
    // Upright in a line that runs down: the glyph's cell, turned a quarter to the left, fills the same place of the
    // line as the unturned one. Narrow glyphs stand in its middle.
    if (options_.vertical && wide) {
      const int32_t ascent = metrics_.typographicAscent, height = options_.height;
      // With fixed cells the step above has centred it already.
      if (!options_.fixedCells) FT_Outline_Translate(&outline, (height * 64 - found.natural) / 2, 0);
      const FT_Matrix left = turn(900);
      FT_Outline_Transform(&outline, &left);
      // With height 16 and ascent 14 the cell's top left corner (0, 14) is turned to (-14, 0) and
      // moved to (0, -2), the bottom left, so the cell covers the same square again.
      FT_Outline_Translate(&outline, ascent * 64, (ascent - height) * 64);
    }
    // After the quarter turn and before the angle, while the line still runs along x, the one
    // direction that `fill` stretches.
    if (character == kDash) fill(outline, cell);
    if (options_.angle) {
      const FT_Matrix matrix = turn(options_.angle);
      FT_Outline_Transform(&outline, &matrix);
    }
  }

  // Dashes of which two follow each other are one long line.
  static void fill(FT_Outline& outline, FT_Pos length) {
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    if (box.xMax <= box.xMin) return;
    const FT_Matrix stretch{FT_DivFix(length, box.xMax - box.xMin), 0, 0, 0x10000};
    // Scaling keeps x = 0 in place, so the left edge goes there first: 100 to 900 with length 1024
    // becomes 0 to 800, then 0 to 1024.
    FT_Outline_Translate(&outline, -box.xMin, 0);
    FT_Outline_Transform(&outline, &stretch);
  }

  bool draw(FT_Outline& outline, GlyphLevels levels, FaceGlyph& out) const {
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    // Outwards to whole pixels: -70 goes to -2 and 130 to 3.
    const FT_Pos left = box.xMin >> 6, bottom = box.yMin >> 6;
    const FT_Pos right = (box.xMax + 63) >> 6, top = (box.yMax + 63) >> 6;
    if (outline.n_points == 0 || right <= left || top <= bottom) return true;  // a blank
    if (right - left > 4 * kLargestHeight || top - bottom > 4 * kLargestHeight) return false;
    FT_Outline_Translate(&outline, -left * 64, -bottom * 64);

    const bool mono = levels == GlyphLevels::kMono;
    const int32_t width = right - left, height = top - bottom;
    FT_Bitmap bitmap{};
    bitmap.width = width;
    bitmap.rows = height;
    // A positive pitch puts the top row first, on which originY relies. Ten mono pixels take two
    // bytes.
    bitmap.pitch = mono ? (width + 7) / 8 : width;
    bitmap.num_grays = 256;
    bitmap.pixel_mode = mono ? FT_PIXEL_MODE_MONO : FT_PIXEL_MODE_GRAY;
    std::vector<uint8_t> pixels(size_t(bitmap.pitch) * height);
    bitmap.buffer = pixels.data();
    if (FT_Outline_Get_Bitmap(library_->library(), &outline, &bitmap)) return false;

    const int highest = mono ? 1 : levels == GlyphLevels::k17 ? 16 : 64;
    const auto level = [&](int32_t x, int32_t y) -> uint8_t {
      const uint8_t* row = &pixels[size_t(bitmap.pitch) * y];
      // Grey 255 gives `highest`; with 16 as the highest, grey 7 gives 0 and grey 8 gives 1.
      return mono ? row[x / 8] >> (7 - x % 8) & 1 : (row[x] * highest + 127) / 255;
    };
    // The outline's control points may lie outside: cut the box to what is there.
    int32_t x0 = width, y0 = height, x1 = 0, y1 = 0;
    for (int32_t y = 0; y < height; ++y) {
      for (int32_t x = 0; x < width; ++x) {
        // Judged by level, not by grey, so edges that round to 0 are cut away as well.
        if (!level(x, y)) continue;
        x0 = std::min(x0, x), x1 = std::max(x1, x + 1);
        y0 = std::min(y0, y), y1 = y + 1;
      }
    }
    if (x0 >= x1) return true;
    out.width = x1 - x0;
    out.height = y1 - y0;
    out.originX = static_cast<int32_t>(left) + x0;
    out.originY = static_cast<int32_t>(top) - y0;
    out.coverage.reserve(size_t(out.width) * out.height);
    for (int32_t y = y0; y < y1; ++y) {
      for (int32_t x = x0; x < x1; ++x) out.coverage.push_back(level(x, y));
    }
    return true;
  }

  const std::shared_ptr<FontLibrary> library_;
  FaceOptions options_;
  std::vector<Sized> sizes_;
  FontMetrics metrics_;
  std::unordered_map<uint16_t, Found> found_;
};

}  // namespace

FontFile::FontFile(FontLibrary& library, const std::string& path, int index) {
  if (FT_New_Face(library.library(), path.c_str(), index, &face_)) face_ = nullptr;
}

FontFile::~FontFile() {
  if (face_) FT_Done_Face(face_);
}

FT_UInt FontFile::verticalForm(FT_UInt glyph) {
  // Marked before the table is read, so a font without one is asked only once.
  if (!verticalRead_) {
    verticalRead_ = true;
    constexpr FT_ULong kGsub = FT_MAKE_TAG('G', 'S', 'U', 'B');
    FT_ULong size = 0;
    if (!FT_Load_Sfnt_Table(face_, kGsub, 0, nullptr, &size)) {
      Bytes table(size);
      if (!FT_Load_Sfnt_Table(face_, kGsub, 0, table.data(), &size)) vertical_ = readVerticalForms(table);
    }
  }
  const auto form = vertical_.find(static_cast<uint16_t>(glyph));
  return form == vertical_.end() ? glyph : form->second;
}

// Made without FT_Init_FreeType, which would let the environment change how glyphs look.
FontLibrary::FontLibrary()
    : memory_{nullptr, [](FT_Memory, long size) { return std::malloc(size); },
              [](FT_Memory, void* block) { std::free(block); },
              [](FT_Memory, long, long size, void* block) { return std::realloc(block, size); }} {
  // A library made this way has no font drivers until the modules are added. It keeps the address
  // of memory_, so this object must stay where it is.
  if (!FT_New_Library(&memory_, &library_)) FT_Add_Default_Modules(library_);
}

FontLibrary::~FontLibrary() {
  // FT_Done_Library closes faces that are still open; the files must close theirs first, or it
  // would happen twice.
  files_.clear();
  if (library_) FT_Done_Library(library_);
}

FontFile* FontLibrary::open(const std::string& path, int index) {
  auto& file = files_[{path, index}];
  // A file that cannot be read stays in the map too, so it is tried once.
  if (!file) file = std::make_unique<FontFile>(*this, path, index);
  return file->face() ? file.get() : nullptr;
}

std::unique_ptr<FontFace> makeFontFace(std::shared_ptr<FontLibrary> library, std::vector<FontFile*> files,
                                       const FaceOptions& options) {
  return std::make_unique<Face>(std::move(library), std::move(files), options);
}

}  // namespace vn
