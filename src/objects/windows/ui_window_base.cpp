#include "objects/windows/ui_window_base.h"

#include <algorithm>
#include <cstdlib>

#include "framework/key_bindings.h"
#include "framework/mouse_input.h"
#include "objects/text/text_scan.h"
#include "objects/windows/line_breaking.h"

namespace vn {

namespace {

// More characters than these do not move to the next line together: a scream in long vowels may break anywhere.
constexpr int32_t kLongestRun = 8;

}  // namespace

// --- Lines.

int32_t UiWindowBase::UpdateLineHeight() {
  if (!font_) return 0;
  lineHeight_ = font_->height();
  if (layout.ruby && !vertical_ && rubyFont_) lineHeight_ += layout.rubyGap + rubyFont_->height();
  lineHeight_ = std::max(lineHeight_, layout.minimumLineHeight);
  linePitch_ = lineHeight_ + (vertical_ ? insets_.left + insets_.right : insets_.top + insets_.bottom);
  return linePitch_;
}

bool UiWindowBase::Refresh() {
  for (int32_t* distance : {&layout.lineGap, &layout.characterGap, &layout.rubyGap, &layout.minimumLineHeight}) {
    *distance = sane(*distance);
  }
  if (!font_) return false;
  wrapLimit_ = clampTo32(lineEnd() - int64_t{layout.wrapReserve} * font_->height());
  return true;
}

bool UiWindowBase::SetRuby(std::string_view text) {
  if (!rubyFont_) return false;
  ruby_ = text;
  return true;
}

bool UiWindowBase::breaksBefore(std::string_view text) const {
  if (!layout.wrap || !font_) return false;
  const int32_t place = along(pen_), end = lineEnd(), cell = font_->height();
  const int32_t lineStart = (vertical_ ? margins_.top : margins_.left) + indent_;
  if (place <= lineStart) return false;
  const auto widthOf = [&](const WrittenGlyph& glyph) {
    return layout.centreWide && glyph.code > 0xFF ? cell : font_->MeasureString(glyph.text).size.width;
  };

  WrittenGlyph glyph = writtenGlyphAt(text);
  const bool tied = !mayBreakBetween(lastCharacter_, glyph.code);
  if (place > wrapLimit_) return !tied || place + widthOf(glyph) > end;
  if (tied || place + kLongestRun * (2 * cell + layout.characterGap) < end) return false;

  int64_t width = widthOf(glyph);
  for (int32_t count = 1; count < kLongestRun; ++count) {
    text.remove_prefix(glyph.length);
    const WrittenGlyph next = writtenGlyphAt(text);
    if (next.length == 0 || mayBreakBetween(glyph.code, next.code)) break;
    glyph = next;
    width += layout.characterGap + widthOf(glyph);
  }
  return place + width > end && width <= end - lineStart;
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
  const int32_t slant = font_ && font_->italic() ? font_->height() / 4 : 0;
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
