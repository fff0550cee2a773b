/*
 * Turns the text of a staff roll into sprites on a stage and the times and places by which they
 * move. StaffLayout::Read opens the file and hands it to a LayoutReader, which goes through it
 * line by line and gives the rest of each line to the method for its first word. Font, margin and
 * picture settings stay in the reader and hold for the lines that follow. A cursor runs down the
 * roll with the text, and pictures beside it take their start and end from there. A line that
 * fails empties the whole layout.
 */
#include "effects/layer/staff_layout.h"

#include <cstdlib>

#include "base/param_reader.h"
#include "objects/text/font_system.h"
#include "objects/text/glyph_font.h"
#include "objects/text/surface_text.h"
#include "platform/encoding.h"
#include "platform/log.h"
#include "resources/file_object.h"

namespace vn {

namespace {

constexpr size_t kLongestText = 512, kLongestFace = 32;  // with the zero byte
constexpr int32_t kLargestSize = 500;                    // a colour in its place is far beyond

// The fields of a line. A field whose comma comes at once keeps its value. Behind most fields one character is passed
// over, whatever it is; the field behind any other is found by its own beginning.
class Fields {
 public:
  enum Behind { kPass, kStay };
  explicit Fields(const ParamReader& reader) : reader_(reader) {}

  bool empty() { return reader_.SkipBlanks() == ','; }
  // Tells whether a number was read; otherwise the caller's value stands as the default. In "font
  // ,30" the face is empty, its comma is passed over, and 30 is the size.
  bool number(int32_t& value, Behind behind = kPass) {
    const bool given = !empty() && reader_.ReadInt(value) == 0;
    if (behind == kPass) pass();
    return given;
  }
  bool next(int32_t& value) { return reader_.ReadInt(value) == 0; }
  bool text(std::string& value, size_t size = kLongestText) { return reader_.ReadQuoted(value, size) == 0; }
  void pass() {
    reader_.SkipBlanks();
    reader_.SkipByte();
  }

 private:
  ParamReader reader_;
};

class LayoutReader {
 public:
  LayoutReader(StaffLayout& layout, const EffectServices& services, DrawStage& stage)
      : layout_(layout), services_(services), stage_(stage), font_(services.fonts.platform) {
    // So that a text can be drawn before any line sets a font.
    setFont();
  }

  int Read(FileObject& file);
  // Of the line read last, counted from 1, for the message about a failure.
  int line = 0;

 private:
  int readLine(std::string_view text);
  void setFont() { font_.SetFont(size_, bold_ != 0, italic_ != 0, face_); }
  int readInit(Fields fields);
  int readFont(Fields fields);
  int readLayout(Fields fields);
  int readText(Fields fields, bool picture);
  int readGroup(Fields fields);
  int readPicture(Fields fields);
  int readGroupEnd(Fields fields);
  int readEnd(Fields fields);

  StaffLayout& layout_;
  const EffectServices& services_;
  DrawStage& stage_;
  GlyphFont font_;
  std::string face_ = sjis("ＭＳ ゴシック"), name_;
  int32_t size_ = 24, color_ = 0xFFFFFF, bold_ = 0, italic_ = 0;
  int32_t margin_ = 0, mode_ = 1;
  int32_t start_ = 0, length_ = -1, fadeIn_ = 800, fadeOut_ = 800, priority_ = 1000;
  // The cursor is the top of the last text or picture line, not its bottom; its height counts only
  // towards the length of the roll.
  int32_t cursor_ = 0, lastHeight_ = 0, extra_ = 0;
  int comment_ = 0;  // depth
};

int LayoutReader::Read(FileObject& file) {
  std::string text;
  while (file.ReadLine(text)) {
    ++line;
    // 511 characters are already too many. This is no failure: what was read before stays and gets
    // its length below.
    if (text.size() + 1 >= kLongestText) {
      logWarning("a line of a staff roll is too long: it ends there");
      break;
    }
    if (const int code = readLine(text)) return code;
  }
  // A last line at 900 that is 40 high, with 100 extra, makes 1040.
  layout_.length = clampTo32(int64_t{cursor_} + extra_ + lastHeight_);
  // An open end of an earlier picture was closed by the one after it, so the last alone is left to
  // run to the end of the roll.
  if (!layout_.pictures.empty() && layout_.pictures.back()->end < 0) layout_.pictures.back()->end = layout_.length;
  return 0;
}

int LayoutReader::readLine(std::string_view text) {
  ParamReader reader(text);
  if (reader.SkipSeparators() == '\0') return 0;
  const std::string_view word = reader.rest();
  // Only the beginning of a line opens or closes a comment. A line that holds both marks opens
  // one, which lasts until a line begins with the closing mark; comments can be nested.
  if (word.starts_with("/*")) ++comment_;
  if (comment_ > 0) {
    if (word.starts_with("*/")) --comment_;
    return 0;
  }
  if (word.starts_with("//")) return 0;
  // The first that matches counts, also when more letters follow.
  if (reader.Match("init")) return readInit(Fields(reader));
  if (reader.Match("font")) return readFont(Fields(reader));
  if (reader.Match("layout")) return readLayout(Fields(reader));
  if (reader.Match("text")) return readText(Fields(reader), false);
  if (reader.Match("gtext")) return readText(Fields(reader), true);
  if (reader.Match("laygrp")) return readGroup(Fields(reader));
  if (reader.Match("grp")) return readPicture(Fields(reader));
  if (reader.Match("egrp")) return readGroupEnd(Fields(reader));
  if (reader.Match("end")) return readEnd(Fields(reader));
  return 11;
}

int LayoutReader::readInit(Fields fields) {
  int32_t duration = 0;
  // Zero, also from a negative number, leaves the duration to the music when the roll begins.
  if (fields.number(duration, Fields::kStay)) layout_.duration = static_cast<uint32_t>(std::max(duration, 0));
  if (fields.text(name_)) layout_.music = name_;
  return 0;
}

int LayoutReader::readFont(Fields fields) {
  bool changed = false;
  if (!fields.empty()) {
    std::string face;
    // A face may be left out, but anything other than a comma must be a text in quotes.
    if (!fields.text(face, kLongestFace)) return 4;
    face_ = face;
    changed = true;
  }
  fields.pass();
  int32_t size = size_;
  // The assignment with |= always evaluates its right side. A short-circuiting || would skip the
  // field once something had changed, and the fields behind it would be read wrongly.
  changed |= fields.number(size);
  // Negative sizes are allowed, so the height is the absolute value, taken in 64 bits because of
  // the smallest number. A size out of range leaves the old one in force, and reading goes on.
  if (const int64_t height = std::abs(int64_t{size}); height < 1 || height > kLargestSize) {
    logWarning("letters of a staff roll cannot be " + std::to_string(size) + " pixels high");
  } else {
    size_ = size;
  }
  fields.number(color_);
  changed |= fields.number(bold_, Fields::kStay);
  changed |= fields.next(italic_);
  if (changed) setFont();
  // The colour is no part of SetFont, so it is set even when the font stays the same. The mask
  // leaves 24 bits.
  font_.textColor = static_cast<uint32_t>(color_) & 0xFFFFFF;
  return 0;
}

int LayoutReader::readLayout(Fields fields) {
  fields.number(margin_, Fields::kStay);
  fields.next(mode_);
  return 0;
}

int LayoutReader::readText(Fields fields, bool picture) {
  enum Mode { kAtX, kInTheMiddle, kToTheRight };
  int32_t x = 0, y = 0;
  fields.number(x);
  fields.number(y, Fields::kStay);
  if (!fields.text(name_)) return picture ? 7 : 5;
  // On the heap, so that the addresses of the picture and sprite given out below stay the same
  // when the item moves into the list of lines.
  auto item = std::make_unique<StaffLine>();
  const int code = picture ? item->picture.LoadImage(services_.images, name_, kPlainSurface)
                           : CreateFromText(item->picture, name_, &font_, kPlainSurface);
  if (code != 0) return picture ? 8 : 6;
  const int64_t screen = stage_.target() ? stage_.target()->GetWidth() : 0, width = item->picture.GetWidth();
  // On a screen 800 wide with margin 100 and x 0, a picture 200 wide stands at 350 in the middle,
  // halfway between margin and right edge. To the right, x and margin give its right edge: x 700
  // without a margin puts it at 500. In any other mode x counts alone.
  int64_t place = x;
  if (mode_ == kAtX) place += margin_;
  if (mode_ == kInTheMiddle) place += margin_ + ((screen - width - margin_) >> 1);
  if (mode_ == kToTheRight) place += margin_ - width;
  // The distance goes from top to top, so a tall line needs a larger one behind it.
  cursor_ = clampTo32(int64_t{cursor_} + y);
  item->y = cursor_;
  item->sprite.SetImage(&item->picture, nullptr, clampTo32(place), cursor_);
  if (!picture) item->sprite.SetBlendMethod(static_cast<uint8_t>(BlendMethod::kAlpha));
  stage_.mainList.Insert(&item->sprite, 0, 0);
  lastHeight_ = item->picture.GetHeight();
  layout_.lines.push_back(std::move(item));
  return 0;
}

int LayoutReader::readGroup(Fields fields) {
  // These hold for every grp until the next laygrp; a field left out there keeps its earlier
  // value.
  fields.number(start_);
  fields.number(length_);
  fields.number(fadeIn_);
  fields.number(fadeOut_, Fields::kStay);
  fields.next(priority_);
  return 0;
}

int LayoutReader::readPicture(Fields fields) {
  auto item = std::make_unique<StaffPicture>();
  fields.number(item->from.x);
  fields.number(item->from.y);
  if (!fields.empty() && !fields.text(name_)) return 9;  // none: the last one again
  fields.pass();
  // Without a target of its own the picture stays where it is.
  item->to = item->from;
  fields.number(item->to.x);
  fields.number(item->to.y, Fields::kStay);
  int32_t opacity = item->opacity;
  fields.next(opacity);
  item->opacity = static_cast<uint8_t>(opacity);
  if (name_.empty() || item->picture.LoadImage(services_.images, name_, kPlainSurface) != 0) return 10;
  item->sprite.SetImage(&item->picture, nullptr, item->from.x, item->from.y);
  // Hidden and transparent until the roll reaches its start; the effect then shows it and fades it
  // in.
  item->sprite.SetVisible(false);
  item->sprite.SetOpacity(0);
  // With the cursor at 500, start 100 and length 300 it runs from 600 to 900. A negative length
  // leaves the end open.
  item->start = clampTo32(int64_t{cursor_} + start_);
  if (length_ >= 0) item->end = clampTo32(int64_t{item->start} + length_);
  item->fadeIn = static_cast<uint32_t>(std::max(fadeIn_, 0));
  item->fadeOut = static_cast<uint32_t>(std::max(fadeOut_, 0));
  // A picture with an open end gives way where this one starts.
  if (!layout_.pictures.empty() && layout_.pictures.back()->end < 0) layout_.pictures.back()->end = item->start;
  stage_.mainList.Insert(&item->sprite, static_cast<uint32_t>(priority_), 0);
  layout_.pictures.push_back(std::move(item));
  return 0;
}

int LayoutReader::readGroupEnd(Fields fields) {
  int32_t space = 0;
  fields.next(space);
  // Replaces the end even if the picture had a length. The start of the group counts here too:
  // cursor 1200, space 30 and start 50 give 1280.
  if (!layout_.pictures.empty()) layout_.pictures.back()->end = clampTo32(int64_t{cursor_} + space + start_);
  return 0;
}

int LayoutReader::readEnd(Fields fields) {
  int32_t pause = 0, fade = 0, ends = 1;
  // Counts when Read works out the length after the last line, because this word does not stop the
  // reading.
  fields.number(extra_);
  fields.number(pause);
  fields.number(fade, Fields::kStay);
  fields.next(ends);
  layout_.pause = static_cast<uint32_t>(std::max(pause, 0));
  layout_.fade = static_cast<uint32_t>(std::max(fade, 0));
  layout_.endsItself = ends != 0;
  return 0;
}

const char* explain(int code) {
  switch (code) {
    case 4:
    case 5:
    case 7:
    case 9:
      return "a name or text in quotes is missing, or the word that begins the line is misspelt";
    case 6:
      return "this text cannot be drawn";
    case 8:
    case 10:
      return "this picture cannot be shown";
    default:
      return "lines begin with init, font, layout, text, gtext, laygrp, grp, egrp or end";
  }
}

}  // namespace

int StaffLayout::Read(const EffectServices& services, std::string_view name, DrawStage* stage) {
  *this = {};
  if (!stage) return 1;
  FileObject file(services.files);
  if (file.Load(name) != 0) {
    logWarning("there is no such staff roll: " + std::string(name));
    return 2;
  }
  LayoutReader reader(*this, services, *stage);
  const int code = reader.Read(file);
  if (code != 0) {
    // Written before the layout is emptied, which destroys the items that earlier lines had made.
    logWarning(std::string(name) + ", line " + std::to_string(reader.line) + ": " + explain(code));
    *this = {};
  }
  return code;
}

}  // namespace vn
