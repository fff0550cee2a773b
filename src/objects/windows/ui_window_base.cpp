#include "objects/windows/ui_window_base.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "framework/key_bindings.h"
#include "framework/mouse_input.h"
#include "objects/text/text_scan.h"
#include "platform/line_breaking.h"

namespace vn {

namespace {

constexpr int32_t kDownwards = 2700;  // tenths of a degree

// Columns need the forms of the face that stand upright in them. 0; 1: the font could not be changed.
int turnFont(GlyphFont& font, bool columns, int32_t angle) {
  const std::string face = font.faceName();
  if (face.starts_with('@') != columns && font.SetFaceName(columns ? '@' + face : face.substr(1)) != 0) return 1;
  return font.SetEscapement(angle) == 0 ? 0 : 1;
}

}  // namespace

// --- Fonts.

UiWindowBase::Writing::Writing(UiWindowBase& window) : window_(window), inner_(std::exchange(window.writing_, true)) {
  if (inner_) return;
  if (window.font_) window.fontHeight_ = window.font_->height();
  int code = 1;
  for (const Weak<GlyphFont>* font : {&window.font_, &window.rubyFont_}) {
    if (*font) {
      GlyphFont& each = **font;
      before_.push_back({*font, each.height(), each.escapement(), each.faceName().starts_with('@')});
      if (window.turnsFonts_ && turnFont(each, window.vertical_, window.vertical_ ? kDownwards : 0) != 0 && result == 0)
        result = code;
    }
    ++code;
  }
  if (window.font_) window.font_->SetHeight(window.letterHeight());
}

UiWindowBase::Writing::~Writing() {
  if (inner_) return;
  for (auto each = before_.rbegin(); each != before_.rend(); ++each) {
    if (!each->font) continue;
    turnFont(*each->font, each->columns, each->angle);
    each->font->SetHeight(each->height);
  }
  window_.writing_ = false;
}

void UiWindowBase::setLetterHeight(std::optional<int32_t> height) {
  letterHeight_ = height;
  if (font_ && writing_) font_->SetHeight(height.value_or(fontHeight_));
  Refresh();
}

// --- Lines.

int32_t UiWindowBase::UpdateLineHeight() {
  if (!font_) return 0;
  lineHeight_ = letterHeight();
  if (layout.ruby && !vertical_ && rubyFont_) lineHeight_ += layout.rubyGap + rubyFont_->height();
  lineHeight_ = std::max(lineHeight_, layout.minimumLineHeight);
  linePitch_ = lineHeight_ + (vertical_ ? insets_.left + insets_.right : insets_.top + insets_.bottom);
  return linePitch_;
}

bool UiWindowBase::Refresh() {
  for (int32_t* distance : {&layout.lineGap, &layout.characterGap, &layout.rubyGap, &layout.minimumLineHeight}) {
    *distance = sane(*distance);
  }
  return font_.get() != nullptr;
}

int32_t UiWindowBase::wrapLimit() const { return clampTo32(lineEnd() - int64_t{layout.wrapReserve} * letterHeight()); }

bool UiWindowBase::SetRuby(std::string_view text) {
  if (!rubyFont_) return false;
  ruby_ = text;
  return true;
}

bool UiWindowBase::breaksBefore(std::string_view text) const {
  const int32_t lineStart = (vertical_ ? margins_.top : margins_.left) + indent_;
  if (!layout.wrap || !font_ || along(pen_) <= lineStart || isBlank(writtenGlyphAt(text).code)) return false;
  uint16_t before = lastCharacter_;
  int32_t gap = 0;
  return lineEndsBefore(along(pen_), lineStart, wrapLimit(), lineEnd(), [&] {
    const WrittenGlyph glyph = writtenGlyphAt(text);
    text.remove_prefix(glyph.length);
    const bool cell = layout.centreWide && glyph.code > 0xFF;
    const int32_t width = cell ? font_->height() : font_->MeasureString(glyph.text).size.width;
    return NextCharacter{std::exchange(gap, layout.characterGap) + width,
                         tieBetween(std::exchange(before, glyph.code), glyph.code), glyph.length == 0};
  });
}

// --- Items.

int UiWindowBase::BeginItem(WindowItem item) {
  if (!itemsEnabled_ || itemOpen_) return 1;
  items_.push_back(std::move(item));
  itemOpen_ = true;
  rectOpen_ = false;
  return 0;
}

void UiWindowBase::startItemRect() {
  if (!itemOpen_ || rectOpen_) return;
  const int32_t column = vertical_ ? lineHeight_ + 1 : 0;
  const Point corner{pen_.x - insets_.left - column, pen_.y - insets_.top};
  items_.back().rects.push_back({corner.x, corner.y, corner.x, corner.y});
  rectOpen_ = true;
}

void UiWindowBase::endItemRect() {
  if (!rectOpen_) return;
  Rect& rect = items_.back().rects.back();
  const int32_t slant = font_ && font_->italic() ? letterHeight() / 4 : 0;
  const auto length = [&](int32_t from, int32_t inset) {
    const int32_t written = along(pen_) + slant - from;
    return written < 1 ? 0 : written + inset;
  };
  rect = vertical_ ? Rect::at(rect.left, rect.top, linePitch_, length(rect.top, insets_.bottom))
                   : Rect::at(rect.left, rect.top, length(rect.left, insets_.right), linePitch_);
  rectOpen_ = false;
}

void UiWindowBase::EndItem() {
  if (!itemOpen_) return;
  endItemRect();
  itemOpen_ = false;
  items_.back().closed = true;
  newPart();
}

void UiWindowBase::ClearItems() {
  forgetHovered();
  items_.clear();
  itemOpen_ = rectOpen_ = false;
}

int32_t UiWindowBase::partUnder(int32_t x, int32_t y) const {
  const auto found = std::find_if(items_.rbegin(), items_.rend(), [&](const WindowItem& item) {
    return item.closed && std::any_of(item.rects.begin(), item.rects.end(), [&](const Rect& rect) {
             return rect.contains(Point{x, y});
           });
  });
  return static_cast<int32_t>(items_.rend() - found) - 1;
}

Point UiWindowBase::pointerPlace(int32_t index) const {
  const Rect first = items_[index].rects.empty() ? Rect() : items_[index].rects.front();
  return {first.left + static_cast<int32_t>(first.width() / 2), first.top + static_cast<int32_t>(first.height() / 2)};
}

bool UiWindowBase::ActivateItem(int32_t index) {
  if (index < 0 || index >= partCount() || !canChoose(index)) return false;
  SetLocked(true);
  return reportActivation(*this, &items_[index], index);
}

bool UiWindowBase::pressPart(const MouseInput& mouse) {
  return mouse.IsPressed(MouseInput::kLeft) && ActivateItem(hoveredPart());
}

bool UiWindowBase::pressPart(const KeyBindingTable& keys) {
  return keys.IsTriggered(kActionDecide) && ActivateItem(hoveredPart());
}

}  // namespace vn
