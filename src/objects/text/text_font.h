// A font as scripts, windows and scenes see it: a face, its size, and how text in it looks. GlyphFont draws the game's
// text, GdiTextFont whole strings as a system draws them. Whoever made a font owns it; everybody else refers to it
// weakly, since scripts destroy fonts at any time.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "display/images/dib_image.h"
#include "platform/fonts.h"

namespace vn {

enum EdgeMode : uint8_t { kNoEdge = 0, kShadowEdge = 1, kOutlineEdge = 2 };
enum GlyphFormat : uint8_t { kHardGlyphs = 0, k17Levels = 1, k65Levels = 2 };

// What measuring a text found.
struct TextExtent {
  int32_t lines = 0;  // 0: nothing was measured, since there is no text or no font
  Size size;          // not turned by the escapement
  Point offset;       // from the pen position to the box's left top corner; only edges move it
  int32_t characters = 0;
};

class TextFont : public Watched {
 public:
  // How text looks. Owners write these directly; they count from the next drawing on. Colours are 0x00RRGGBB.
  uint32_t textColor = 0xFFFFFF;
  uint32_t edgeColor = 0;
  static constexpr uint32_t kUnseenColor = 0x00FF00;
  uint32_t backColor = kUnseenColor;
  uint8_t edgeMode = kNoEdge;
  Point shadow;             // from the text to its shadow
  int32_t lineSpacing = 0;  // pixels between lines

  int32_t height() const { return request_.height; }  // of the em square, never negative
  bool bold() const { return bold_; }
  bool italic() const { return request_.italic; }
  int32_t escapement() const { return request_.angle; }          // tenths of a degree, counter-clockwise
  const std::string& faceName() const { return request_.face; }  // at most 31 bytes
  uint8_t glyphFormat() const { return glyphFormat_; }
  bool ready() const { return face_ != nullptr; }  // false before the first SetFont and after a failed change

  // Texts and names without data (a default string_view, what Args gives for 0) are "null". Setters answer 0 when done
  // or nothing has changed; 1 or 2: the font cannot be made, and there is none until a setter succeeds.
  virtual bool RendersGlyphs() const = 0;                                      // GlyphFont
  int SetFont(int32_t height, bool bold, bool italic, std::string_view face);  // null keeps the face
  int SetFaceName(std::string_view name);                                      // null: 3, of a GdiTextFont 2
  int SetHeight(int32_t height);                                               // the sign does not matter
  int SetBoldItalic(bool bold, bool italic);
  int SetEscapement(int32_t tenthsOfDegree);
  // GlyphFormat. A GlyphFont refuses larger values, for the system's fonts all but 0 are smooth.
  virtual void SetGlyphFormat(uint8_t format) { glyphFormat_ = format; }
  int SetUnderlineStrike(bool underline, bool strikeOut);  // shown by a GdiTextFont
  int SetQuality(uint8_t quality);  // of text that the system draws: below 4 hard edges, else smooth ones
  int SetCharSet(uint8_t charSet);  // changes nothing: texts are Japanese, and every face serves them
  virtual int RecreateFont() = 0;   // after any change

  // What controls show, for the operations below: for a GlyphFont "@" is an icon's sign.
  std::string labelText(std::string_view text) const;  // only before a digit, since players' names may stand there
  std::string typedText(std::string_view text) const;  // never: nobody types icons
  // Lines end at 0x0A.
  virtual TextExtent MeasureString(std::string_view text, bool withEdge = false) = 0;
  // The same text with line ends where it needs them to be no longer than `length`.
  std::string SetInLines(std::string_view text, int32_t length);
  // Without the characters at the ends of its lines of which not even half would be seen. The log tells of these.
  std::string CutLines(std::string_view text, int32_t length);
  // Draws with the left top corner of the first line at (x, y); `bounds` gets what was painted, `pen` (from GlyphFont
  // only) the place behind the last character. 0; 1: no font, no image or no pixels in it.
  // The first paints onto 8- and 32-bit images and leaves their alpha alone; the second makes a picture of its own in a
  // 32-bit image: colour, and coverage in the alpha bytes.
  virtual int DrawStringOnImage(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds = nullptr,
                                Point* pen = nullptr) = 0;
  virtual int DrawStringWithAlpha(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds = nullptr,
                                  Point* pen = nullptr) = 0;

  // The box around a rectangle that was turned by the escapement about (0, 0).
  Rect RotateRect(int32_t x, int32_t y, int32_t width, int32_t height) const;
  // The box around a text drawn at (x, y), with its edges.
  Rect boxOf(int32_t x, int32_t y, std::string_view text);

 protected:
  explicit TextFont(Fonts& fonts) : fonts_(fonts) {}

  Point turned(int64_t x, int64_t y) const;  // a vector that turns with the text
  int32_t advanceOf(uint16_t code) const;    // along the line
  // The glyph with its coverage and weight, relative to the line on which it stands. `height` is that of the face.
  bool readGlyph(FontFace& face, uint16_t code, GlyphLevels levels, int32_t height, struct Glyph& out) const;
  void addEdge(TextExtent& extent, int32_t outlineRadius) const;
  // What a text in a picture of its own is drawn onto: see-through, in the colour that its edges fade into.
  void clearFor(DibImage& image, int32_t x, int32_t y, std::string_view text);

  Fonts& fonts_;
  FontRequest request_;
  std::unique_ptr<FontFace> face_;
  bool bold_ = false, underline_ = false, strikeOut_ = false;
  uint8_t glyphFormat_ = k65Levels;
  uint8_t quality_ = 3;
};

}  // namespace vn
