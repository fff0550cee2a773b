#include "objects/text/text_drawer.h"

#include <algorithm>

#include "objects/text/text_scan.h"

namespace vn {

namespace {

int draw(GlyphFont& font, DibSurface& target, bool withAlpha, Point at, std::string_view text, Rect* drawn,
         Point* pen = nullptr) {
  const int code = withAlpha ? font.DrawString(&target, at.x, at.y, text, drawn, pen)
                             : font.DrawStringOnImage(&target, at.x, at.y, text, drawn, pen);
  Rect changed = *drawn;
  if (code == 0 && target.ClipToClip(changed)) target.MarkChanged(changed);
  return code;
}

}  // namespace

int TextDrawer::Setup(const Binding& binding) {
  if (!binding.target || !binding.font) return 1;
  binding_ = binding;
  pen_ = binding.start;
  return 0;
}

void TextDrawer::drawCharacter(std::string_view text) {
  GlyphFont& font = *binding_.font;
  const bool centred = binding_.centreWide && text.size() == 2 && text[0] != '@';
  Point at = pen_, end = pen_;
  if (centred) at.x += (font.height() - font.MeasureString(text).size.width) >> 1;
  Rect drawn;
  if (draw(font, *binding_.target, binding_.withAlpha, at, text, &drawn, &end) != 0) return;
  pen_.x = clampTo32(int64_t{centred ? pen_.x + font.height() : end.x} + binding_.characterGap);
  if (binding_.shownBy) binding_.shownBy->InvalidateImageRect(drawn);
}

void TextDrawer::drawRun(size_t from, size_t to) {
  while (from < to && binding_.target && binding_.font) {
    const MessageToken token = messageTokenAt(body(), from);
    if (token.endsLine()) {
      pen_ = {binding_.start.x, clampTo32(int64_t{pen_.y} + binding_.font->height() + binding_.font->lineSpacing)};
    } else if (token.kind == MessageToken::kText) {
      drawCharacter(token.text);
    }
    if (token.length == 0) break;
    from += token.length;
  }
}

int TextDrawer::DrawNext(bool wholeRun) {
  if (!binding_.target || !hasText()) return 1;
  const size_t from = position();
  if (seenTo_ != 0 && from == seenTo_) pen_ = binding_.start;
  MessageToken token = NextToken();
  if (token.kind == MessageToken::kText) {
    if (wholeRun) token = SkipToControl();
    drawRun(from, position());
  }
  if (token.kind == MessageToken::kPage || token.kind == MessageToken::kEnd) pen_ = binding_.start;
  if (token.kind == MessageToken::kPage) seenTo_ = 0;
  return token.kind;
}

int TextDrawer::SkipAhead(int32_t tags, bool draw) {
  if (!hasText() || (draw && !binding_.target)) return -1;
  Seek(0);
  pen_ = binding_.start;
  const int result = ScanToBreak(tags);
  constexpr int kPage = 1;
  seenTo_ = result == kPage ? position() : 0;
  if (result >= 0 && draw) drawRun(0, position());
  return result;
}

bool TextDrawer::Redraw() {
  size_t begin = 0;  // of the page
  for (size_t at = 0; at < position();) {
    const MessageToken token = messageTokenAt(body(), at);
    at += std::max<size_t>(token.length, 1);
    const bool stillSeen = at == position() && at == seenTo_;
    if (token.kind == MessageToken::kPage && !stillSeen) begin = at;
  }
  if (!binding_.target || begin == position()) return false;
  pen_ = binding_.start;
  drawRun(begin, position());
  return true;
}

int TextDrawer::drawText(std::string_view text, Point at, const Elsewhere& elsewhere) {
  DibSurface* target = elsewhere.target ? elsewhere.target : binding_.target.get();
  GlyphFont* font = elsewhere.font ? elsewhere.font : binding_.font.get();
  if (!target || !font) return 1;
  if (!text.data()) return 2;
  Rect drawn;
  return draw(*font, *target, elsewhere.withAlpha.value_or(binding_.withAlpha), at, writtenText(text), &drawn) ? 3 : 0;
}

int TextDrawer::DrawName(uint32_t field, Point at, const Elsewhere& elsewhere) {
  const std::optional<std::string> name = GetNameField(field);
  return drawText(name ? std::string_view(*name) : std::string_view(), at, elsewhere);
}

int TextDrawer::DrawTableString(int32_t index, Point at, const Elsewhere& elsewhere) {
  const std::string* text = GetString(index);
  return drawText(text ? std::string_view(*text) : std::string_view(), at, elsewhere);
}

bool TextDrawer::SavePosition() {
  if (!hasText()) return false;
  savedText_ = serial();
  savedPosition_ = position();
  return true;
}

bool TextDrawer::RestorePosition() {
  if (!hasText() || savedText_ != serial()) return false;
  Seek(savedPosition_);
  return true;
}

}  // namespace vn
