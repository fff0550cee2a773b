#include "objects/widgets/text_entry.h"

#include <algorithm>

#include "base/text.h"
#include "framework/ui_container.h"
#include "objects/compositor/draw_stage.h"
#include "objects/text/surface_text.h"
#include "platform/threads.h"
#include "words/args.h"

namespace vn {

namespace {

constexpr uint32_t kBlink = 500;  // milliseconds that the caret shows, and does not
constexpr int32_t kCaretWidth = 2;

}  // namespace

int TextEntry::Create(const StagePlace& place, const Setup& setup, TextFont* font, const TextEntryDefaults& looks,
                      ImeContext& ime, ScriptMemory& memory) {
  constexpr int32_t kColumns = 2700;
  const int32_t height = font ? font->height() : 0;
  if (!place.list || height < 1 || setup.width < 1 || setup.lines < 0 || setup.lines == 1) return 1;
  font_ = font;
  ime_ = &ime;
  memory_ = &memory;
  looks_ = looks;
  vertical_ = font->escapement() == kColumns;
  padding_ = std::clamp(setup.padding, 0, 1 << 16);
  border_ = setup.border;
  lineSpacing_ = setup.lineSpacing;
  maxLines_ = setup.lines;
  const int32_t m = margin(), more = std::max(0, maxLines_ - 1);
  const int64_t depth = int64_t{height} + lineSpacing_;
  const int64_t across = depth * more + height + 2 * m;
  if (oneLine()) {
    maxLength_ = static_cast<size_t>(std::clamp(looks.maxLength, 1, 1 << 16));
  } else {
    lineLength_ = (setup.width - 2 * m) / height * 2;
    maxLength_ = (static_cast<size_t>(std::max(0, lineLength_)) + 1) * static_cast<size_t>(maxLines_);
    if (lineLength_ < 2) return 1;
  }
  size_ = {setup.width, clampTo32(across)};
  if (vertical_) std::swap(size_.width, size_.height);
  if (surface_.Create(size_.width, size_.height, 32, kPlainSurface) != 0) return 2;
  surface_.setHasAlpha(true);
  shared_ = ScriptBlock(memory, static_cast<uint32_t>(maxLength_) + 1);
  if (!shared_) return 2;

  const int32_t characters = looks.compositionLength > 0 ? looks.compositionLength : 16;
  const int64_t room = int64_t{characters} * height;
  if (composed_.Create(clampTo32(vertical_ ? height : room), clampTo32(vertical_ ? room : height), 32, kPlainSurface) !=
      0)
    return 2;

  setDrawList(place.list);
  sprite_.SetImage(&surface_, nullptr, setup.at.x, setup.at.y);
  caretBar_.Setup(vertical_ ? height : kCaretWidth, vertical_ ? kCaretWidth : height, 0xFF000000 | looks.ink, 0, 0);
  caretBar_.SetVisible(false);
  composition_.SetImage(&composed_, nullptr, 0, 0);
  composition_.SetVisible(false);
  SetPriority(place.priority, place.tag, false);
  RedrawText();
  return 0;
}

TextEntry::~TextEntry() {
  if (parent()) parent()->RemoveChild(this);
}

// --- As an object of the stage.

int TextEntry::SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) {
  if (const int code = DrawnObject::SetPriority(priority, newTag, keepIfSame)) return code;
  enterList(caretBar_, priority, newTag, keepIfSame);
  enterList(composition_, 0, newTag, keepIfSame);
  return 0;
}

int TextEntry::MoveTo(int32_t x, int32_t y) {
  DrawnObject::MoveTo(x, y);
  if (caretSince_) ShowCaret();
  return 0;
}

void TextEntry::Show(bool visible) {
  DrawnObject::Show(visible);  // gives the keyboard up, and with it caret and composition
}

void TextEntry::SetOpacity(uint8_t opacity) {
  DrawnObject::SetOpacity(opacity);
  caretBar_.SetOpacity(opacity);
}

int32_t TextEntry::SetContent(const Args& text) { return SetText(text.text(0)); }

// --- What it looks like.

Rect TextEntry::cellAt(Point place, int32_t length) const {
  const int32_t m = margin();
  if (vertical_) return Rect::at(size_.width - m - place.y - em(), m + place.x, em(), length);
  return Rect::at(m + place.x, m + place.y, length, em());
}

// Sunk into the page: dark above and to the left.
void TextEntry::drawBorder() {
  if (border_ == 0) return;
  constexpr uint32_t kShade = 0x80000000, kLight = 0x80FFFFFF;
  const int32_t width = size_.width, height = size_.height;
  surface_.FillArgbXYWH(0, 0, width - 1, 1, kShade);
  surface_.FillArgbXYWH(0, 1, 1, height - 2, kShade);
  surface_.FillArgbXYWH(0, height - 1, width, 1, kLight);
  surface_.FillArgbXYWH(width - 1, 0, 1, height, kLight);
}

void TextEntry::drawAt(DibSurface& surface, Point place, std::string_view text) {
  const auto draw = font_->RendersGlyphs() ? DrawTextGlyph : DrawText;
  draw(surface, place.x, place.y, font_->typedText(text), font_.get());
}

void TextEntry::RedrawText() {
  memory_->setText(shared_.address(), text_, static_cast<uint32_t>(maxLength_) + 1);
  const Rect inside{border_, border_, size_.width - border_, size_.height - border_};
  drawBorder();  // letters reach into it
  surface_.FillArgb(looks_.paper, &inside);
  if (!font_) return;
  const uint32_t before = std::exchange(font_->textColor, looks_.ink);
  const auto draw = [&](Point place, std::string_view text) {
    const Rect cell = cellAt(place, 0);
    drawAt(surface_, {vertical_ ? cell.right : cell.left, cell.top}, text);
  };
  const std::string_view all = text_;
  if (oneLine()) {
    int32_t along = 0;
    for (size_t at = scroll_; at < all.size() && along < visibleLength(); at += characterLength(all, at)) {
      const std::string_view character = all.substr(at, characterLength(all, at));
      draw({along, 0}, character);
      along += lengthOf(character);
    }
  } else {
    const std::vector<Line> lines = layOut(all);
    for (size_t i = 0; i < lines.size() && i < static_cast<size_t>(maxLines_); ++i) {
      const int32_t across = static_cast<int32_t>(i) * (em() + lineSpacing_);
      for (size_t at = lines[i].begin; at < lines[i].end; at += characterLength(all, at))
        draw({static_cast<int32_t>(at - lines[i].begin) * em() / 2, across}, all.substr(at, characterLength(all, at)));
    }
  }
  font_->textColor = before;
  sprite_.SetDirty(true);
}

void TextEntry::ShowCaret() {
  const Rect bar = cellAt(caretPlace(), kCaretWidth);
  const Point at = moved({GetX(), GetY()}, {bar.left, bar.top});
  caretBar_.SetPosition(at.x, at.y);
  caretBar_.SetVisible(true);
  caretSince_ = now();
}

void TextEntry::HideCaret() {
  caretBar_.SetVisible(false);
  caretSince_.reset();
}

int TextEntry::Tick(uint32_t now) {
  if (caretSince_) caretBar_.SetVisible((now - *caretSince_) / kBlink % 2 == 0);
  return 0;
}

// Where the picture ends in the direction of the text.
int32_t TextEntry::endOfPicture() const {
  const DrawStage* stage = sprite_.list() ? sprite_.list()->stage() : nullptr;
  if (!stage || !stage->target()) return INT32_MAX;
  return vertical_ ? stage->target()->GetHeight() : stage->target()->GetWidth();
}

void TextEntry::UpdateComposition() {
  if (!ime_ || !font_) return;
  Rect cell = cellAt(caretPlace(), 0).moved(GetX(), GetY());
  const Composition& composing = ime_->composition();
  if (composing != shownComposition_) {
    shownComposition_ = composing;
    drawComposition();
  }
  // Near the picture's edge it begins before the caret.
  int32_t& along = vertical_ ? cell.top : cell.left;
  const bool any = !composing.text.empty();
  const int32_t length = vertical_ ? composition_.Height() : composition_.Width();
  if (any) along = std::max(0, std::min(along, endOfPicture() - length));
  composition_.SetPosition(cell.left, cell.top);
  composition_.SetVisible(any);
  ime_->SetCandidatePos(
      Rect::at(cell.left, cell.top, any ? composition_.Width() : em(), any ? composition_.Height() : em()));
}

// Where to begin, so that the clause that is being converted fits in, or else the end of the text.
size_t TextEntry::firstComposed(int32_t room) const {
  const std::string_view text = shownComposition_.text;
  const bool marked = shownComposition_.markStart < shownComposition_.markEnd;
  const size_t latest = marked ? shownComposition_.markStart : text.size();
  int32_t length = lengthOf(text.substr(0, marked ? shownComposition_.markEnd : text.size()));
  size_t first = 0;
  while (length > room && first < latest) {
    const std::string_view character = text.substr(first, characterLength(text, first));
    length -= lengthOf(character);
    first += character.size();
  }
  return first;
}

// Each character on a cell of its own; the clause that is being converted in exchanged colours.
void TextEntry::drawComposition() {
  uint32_t colors[] = {0x0000FF, 0xFFFFFF};
  for (int i = 0; i < 2; ++i)
    if (looks_.compositionColors[i] != 0xFFFFFFFF) colors[i] = looks_.compositionColors[i];
  TextFont& font = *font_;
  const auto before = std::tuple(font.textColor, font.edgeMode);
  font.edgeMode = kNoEdge;
  const std::string_view text = shownComposition_.text;
  const int32_t room = std::min(vertical_ ? composed_.GetHeight() : composed_.GetWidth(), endOfPicture());
  int32_t along = 0;
  for (size_t at = firstComposed(room); at < text.size();) {
    const std::string_view character = text.substr(at, characterLength(text, at));
    const int32_t length = lengthOf(character);
    if (along + length > room) break;
    const bool marked = at >= shownComposition_.markStart && at < shownComposition_.markEnd;
    const Rect cell = vertical_ ? Rect::at(0, along, em(), length) : Rect::at(along, 0, length, em());
    composed_.FillArgb(0xFF000000 | colors[marked ? 0 : 1], &cell);
    font.textColor = colors[marked ? 1 : 0];
    drawAt(composed_, {vertical_ ? cell.right : cell.left, cell.top}, character);
    along += length;
    at += character.size();
  }
  std::tie(font.textColor, font.edgeMode) = before;
  Rect source = vertical_ ? Rect{0, 0, em(), std::max(1, along)} : Rect{0, 0, std::max(1, along), em()};
  composition_.SetSourceRect(&source);
  composition_.InvalidateImageRect(source);
}

}  // namespace vn
