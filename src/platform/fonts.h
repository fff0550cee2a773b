// Glyphs, one at a time. Text drawing, caches, outlines and line breaking are the engine's own, and so is bold: faces
// come in their plain weight only. Both platforms share one implementation, which asks no setting of the system: the
// same fonts give the same pixels on every machine. Any thread may call; one FontFace serves one thread at a time.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace vn {

struct FontFamily {
  std::string name;       // code page 932, at most 31 bytes
  bool japanese = false;  // has the Japanese character set
  bool fixedPitch = false;
  bool scalable = true;
};

struct FontRequest {
  std::string face;     // code page 932; a leading '@' asks for vertical forms, turned to stand upright at 270 degrees
  int32_t height = 16;  // of the em square in pixels
  bool italic = false;  // slanted here when the family has no italic font
  int32_t angle = 0;    // direction of the line in tenths of a degree, counter-clockwise; glyphs come already turned
};

struct FontMetrics {
  int32_t height = 0;           // of a cell: ascent + descent
  int32_t ascent = 0;           // of a cell
  int32_t internalLeading = 0;  // height - em
  int32_t typographicAscent = 0;
};

enum class GlyphLevels : uint8_t { kMono, k17, k65 };  // highest coverage value 1, 16, 64

struct FaceGlyph {
  int32_t width = 0, height = 0;       // of the box; a blank has none
  int32_t originX = 0, originY = 0;    // from the pen position to the box's left top corner, y upwards
  int32_t advanceX = 0, advanceY = 0;  // whole pixels, along the line's direction, y downwards
  std::vector<uint8_t> coverage;       // width * height values, 0 to the highest level
};

class FontFace {
 public:
  virtual ~FontFace() = default;
  virtual FontMetrics metrics() const = 0;
  virtual int32_t advance(uint16_t character) = 0;  // unturned, whole pixels
  // False when the font has no such glyph and no substitute.
  virtual bool glyph(uint16_t character, GlyphLevels levels, FaceGlyph& out) = 0;
};

// What looks the same as a character that some Japanese fonts lack, in Unicode; 0: nothing does.
constexpr char32_t lookAlike(char32_t character) { return character == U'∑' ? U'Σ' : 0; }

// Where one face lies on the host: a file may hold several.
struct FontPlace {
  std::string file;
  int32_t index = 0;
  auto operator<=>(const FontPlace&) const = default;
};

// What stands in for Japanese faces; without a file when there is none.
struct JapaneseFonts {
  FontPlace proportional, fixed;
};

class Fonts {
 public:
  virtual ~Fonts() = default;
  // "ＭＳ ゴシック" and "ＭＳ Ｐゴシック" are always listed; the fixed-pitch one advances exactly the em height for a
  // double-byte character and half of it for a single-byte one.
  virtual std::vector<FontFamily> families() = 0;
  // The one of that name, also of one that is not listed: families have names in several languages.
  virtual std::optional<FontFamily> family(const std::string& name) = 0;
  // An unknown face gives the substitute for Japanese text; null only when no font at all is installed.
  virtual std::unique_ptr<FontFace> open(const FontRequest& request) = 0;
  virtual JapaneseFonts japaneseFonts() = 0;  // for dialogs
};

std::unique_ptr<Fonts> makeFonts();

}  // namespace vn
