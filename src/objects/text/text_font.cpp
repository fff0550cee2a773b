#include "objects/text/text_font.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "base/trig.h"
#include "objects/text/glyph.h"
#include "objects/text/text_painter.h"
#include "objects/text/text_scan.h"
#include "platform/line_breaking.h"
#include "platform/log.h"

namespace vn {

namespace {

constexpr int32_t kLargestHeight = 4096;  // no platform draws larger glyphs
constexpr size_t kLongestFaceName = 31;

}  // namespace

int TextFont::SetFont(int32_t height, bool bold, bool italic, std::string_view face) {
  if (face.data()) request_.face = cutToBytes(face, kLongestFaceName);
  request_.height = height == INT32_MIN ? kLargestHeight : std::min(std::abs(height), kLargestHeight);
  request_.italic = italic;
  bold_ = bold;
  return RecreateFont();
}

int TextFont::SetFaceName(std::string_view name) {
  if (!name.data()) return RendersGlyphs() ? 3 : 2;
  return name == faceName() ? 0 : SetFont(height(), bold(), italic(), name);
}

int TextFont::SetHeight(int32_t height) {
  return std::abs(int64_t{height}) == this->height() ? 0 : SetFont(height, bold(), italic(), {});
}

int TextFont::SetBoldItalic(bool bold, bool italic) {
  return bold == bold_ && italic == this->italic() ? 0 : SetFont(height(), bold, italic, {});
}

int TextFont::SetEscapement(int32_t tenthsOfDegree) {
  if (tenthsOfDegree == escapement()) return 0;
  request_.angle = tenthsOfDegree;
  return RecreateFont();
}

int TextFont::SetUnderlineStrike(bool underline, bool strikeOut) {
  underline_ = underline;
  strikeOut_ = strikeOut;
  return RecreateFont();
}

int TextFont::SetQuality(uint8_t quality) {
  quality_ = quality;
  return RecreateFont();
}

int TextFont::SetCharSet(uint8_t) { return RecreateFont(); }

Point TextFont::turned(int64_t x, int64_t y) const {
  const int32_t angle = -static_cast<int32_t>(int64_t{request_.angle} * 512 / 3600);
  const int64_t cosine = cosFixed(angle), sine = sinFixed(angle);
  return {clampTo32((x * cosine - y * sine) >> 16), clampTo32((y * cosine + x * sine) >> 16)};
}

Rect TextFont::RotateRect(int32_t x, int32_t y, int32_t width, int32_t height) const {
  const Point from = turned(x, y);
  Rect box{from.x, from.y, from.x, from.y};
  for (const Point offset : {turned(width, 0), turned(0, height), turned(width, height)}) {
    const Point corner = moved(from, offset);
    box = {std::min(box.left, corner.x), std::min(box.top, corner.y), std::max(box.right, corner.x),
           std::max(box.bottom, corner.y)};
  }
  return box;
}

std::string TextFont::labelText(std::string_view text) const {
  return RendersGlyphs() ? writtenText(text) : std::string(text);
}

std::string TextFont::typedText(std::string_view text) const {
  std::string letters;
  for (size_t at = 0, length; (length = characterLength(text, at)) != 0; at += length) {
    if (text[at] == '@' && RendersGlyphs()) letters += '@';
    letters += text.substr(at, length);
  }
  return letters;
}

// --- Texts that are longer than their place. Slanting letters lean over the end of their line.

std::string TextFont::SetInLines(std::string_view text, int32_t length) {
  const int32_t slant = MeasureString("").size.width;
  return setInLines(text, length - slant, [&](std::string_view left) {
    const TextUnit unit = textUnitAt(left, 0);
    if (unit.length == 0) return TextCharacter{left.size()};
    return TextCharacter{unit.length, unit.kind == TextUnit::kIcon ? uint16_t{0} : static_cast<uint16_t>(unit.code),
                         MeasureString(left.substr(0, unit.length)).size.width - slant};
  });
}

std::string TextFont::CutLines(std::string_view text, int32_t length) {
  std::string cut, told;
  const int32_t slant = MeasureString("").size.width;
  int64_t place = 0;
  for (size_t at = 0; at < text.size();) {
    const TextUnit unit = textUnitAt(text, at);
    const std::string_view character = text.substr(at, unit.length == 0 ? text.npos : unit.length);
    const int32_t width = MeasureString(character).size.width - slant;
    if (unit.kind == TextUnit::kLineEnd) place = 0;
    if (place + width / 2 <= length) cut += character;
    told += character == "@@" ? "@" : character;
    place += width;
    at += character.size();
  }
  if (cut.size() < text.size()) logOnce("a text is longer than its place: " + told);
  return cut;
}

Rect TextFont::boxOf(int32_t x, int32_t y, std::string_view text) {
  const TextExtent extent = MeasureString(text, true);
  return RotateRect(extent.offset.x, extent.offset.y, extent.size.width, extent.size.height).moved(x, y);
}

int32_t TextFont::advanceOf(uint16_t code) const {
  const int32_t advance = face_->advance(code);
  return bold_ ? advance + advance / 50 + 1 : advance;
}

bool TextFont::readGlyph(FontFace& face, uint16_t code, GlyphLevels levels, int32_t height, Glyph& out) const {
  FaceGlyph raw;
  if (!face.glyph(code, levels, raw)) return false;
  out.width = raw.width;
  out.height = raw.height;
  out.origin = {raw.originX, -raw.originY};
  out.coverage = std::move(raw.coverage);
  const int scale = levels == GlyphLevels::kMono ? 255 : levels == GlyphLevels::k17 ? 16 : 4;
  for (uint8_t& value : out.coverage) value = static_cast<uint8_t>(std::min(value * scale, 255));
  if (bold_) Embolden(out, height);
  return true;
}

void TextFont::addEdge(TextExtent& extent, int32_t outlineRadius) const {
  const auto widen = [&](int64_t x, int64_t y) {
    extent.size = {clampTo32(extent.size.width + x), clampTo32(extent.size.height + y)};
  };
  if (edgeMode == kShadowEdge) {
    widen(std::abs(int64_t{shadow.x}), std::abs(int64_t{shadow.y}));
    extent.offset = {std::min(shadow.x, 0), std::min(shadow.y, 0)};
  } else if (edgeMode == kOutlineEdge) {
    widen(2 * int64_t{outlineRadius}, 2 * int64_t{outlineRadius});
    extent.offset = {-outlineRadius, -outlineRadius};
  }
}

void TextFont::clearFor(DibImage& image, int32_t x, int32_t y, std::string_view text) {
  const Rect box = boxOf(x, y, text);
  image.FillArgb((edgeMode == kOutlineEdge ? edgeColor : textColor) & 0xFFFFFF, &box);
}

}  // namespace vn
