#include "objects/widgets/text_entry_base.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "framework/key_bindings.h"
#include "framework/mouse_input.h"
#include "framework/ui_container.h"
#include "platform/keys.h"

namespace vn {

int TextEntryBase::SetText(std::string_view text) {
  if (maxLength_ == 0) return 1;
  text_ = cutToBytes(text, maxLength_);
  // What is typed goes on with it, and Backspace takes it away.
  caret_ = text_.size();
  scroll_ = 0;
  parent() && parent()->IsFocused(this) ? changed(1) : RedrawText();
  return 0;
}

bool TextEntryBase::SetLocked(bool locked) {
  if (locked && !locked_) giveUpInput();
  locked_ = locked;
  return true;
}

// --- Where things are.

int32_t TextEntryBase::lengthOf(std::string_view text) const {
  return font_ && !text.empty() ? font_->MeasureString(font_->typedText(text)).size.width : 0;
}

std::vector<TextEntryBase::Line> TextEntryBase::layOut(std::string_view text) const {
  std::vector<Line> lines{{}};
  for (size_t at = 0; at < text.size();) {
    const size_t length = characterLength(text, at), taken = at - lines.back().begin;
    if (text[at] == '\n') {
      lines.back().end = at;
      lines.push_back({at + 1, at + 1});
    } else if (taken + length > static_cast<size_t>(lineLength_)) {
      lines.back().end = at;
      lines.push_back({at, at + length});
    } else {
      lines.back().end = at + length;
    }
    at += length;
  }
  return lines;
}

size_t TextEntryBase::caretLine() const {
  const std::vector<Line> lines = layOut(text_);
  size_t line = 0;
  while (line + 1 < lines.size() && lines[line + 1].begin <= caret_) ++line;
  return line;
}

Point TextEntryBase::caretPlace() const {
  if (oneLine())
    return {std::min(lengthOf(std::string_view(text_).substr(scroll_, caret_ - scroll_)), visibleLength()), 0};
  const size_t line = caretLine();
  return {static_cast<int32_t>(caret_ - layOut(text_)[line].begin) * em() / 2,
          static_cast<int32_t>(line) * (em() + lineSpacing_)};
}

size_t TextEntryBase::caretAt(int32_t along, int32_t across) const {
  along = std::clamp(along, 0, std::max(0, visibleLength()));
  size_t begin = scroll_, end = text_.size();
  if (!oneLine()) {
    const std::vector<Line> lines = layOut(text_);
    const int32_t line = (across + lineSpacing_) / std::max(1, em() + lineSpacing_);  // the space is the next one's
    const Line& chosen = lines[static_cast<size_t>(std::clamp(line, 0, static_cast<int32_t>(lines.size()) - 1))];
    begin = chosen.begin;
    end = chosen.end;
  }
  // The caret stands before a character that was hit in its first half.
  int32_t before = 0;
  for (size_t at = begin; at < end;) {
    const size_t next = at + characterLength(text_, at);
    const int32_t behind = oneLine() ? lengthOf(std::string_view(text_).substr(begin, next - begin))
                                     : static_cast<int32_t>(next - begin) * em() / 2;
    if (along < (before + behind) / 2) return at;
    before = behind;
    at = next;
  }
  return end;
}

// --- Editing.

size_t TextEntryBase::step(size_t from, int32_t characters) const {
  size_t at = from;
  for (; characters > 0 && at < text_.size(); --characters) at += characterLength(text_, at);
  for (; characters < 0 && at > 0; ++characters) {
    size_t before = 0;
    while (before + characterLength(text_, before) < at) before += characterLength(text_, before);
    at = before;
  }
  return at;
}

void TextEntryBase::moveTo(size_t caret, int32_t scrollStep) {
  caret_ = caret;
  const size_t view = scroll_;
  if (oneLine()) scroll(scrollStep);
  if (scroll_ != view) RedrawText();
  ShowCaret();
}

void TextEntryBase::changed(int32_t scrollStep) {
  if (oneLine()) scroll(scrollStep);
  RedrawText();
  ShowCaret();
}

// Keeps the caret in view, so many characters further at a time. At the end of the text something stays visible before
// it.
void TextEntryBase::scroll(int32_t characters) {
  std::vector<size_t> places;  // of the characters, and the end
  for (size_t at = 0; at < text_.size(); at += characterLength(text_, at)) places.push_back(at);
  places.push_back(text_.size());
  const auto numberOf = [&](size_t place) {
    return std::ranges::lower_bound(places, std::min(place, text_.size())) - places.begin();
  };
  const ptrdiff_t caret = numberOf(caret_), last = caret_ == text_.size() ? caret - 1 : caret;
  ptrdiff_t view = numberOf(scroll_);
  while (view > std::max<ptrdiff_t>(last, 0)) view = std::max<ptrdiff_t>(view - characters, 0);

  // No character is narrower than a pixel, so what lies further back needs no measuring.
  const auto fits = [&](size_t from) {
    return lengthOf(std::string_view(text_).substr(from, caret_ - from)) < visibleLength();
  };
  const ptrdiff_t nearest = std::max<ptrdiff_t>(caret - std::max(visibleLength(), 0), 0);
  const auto first =
      std::partition_point(places.begin() + nearest, places.begin() + caret, [&](size_t from) { return !fits(from); });
  const ptrdiff_t least = first - places.begin();
  if (view < least) view = std::min(view + (least - view + characters - 1) / characters * characters, caret - 1);
  scroll_ = places[static_cast<size_t>(view)];
}

// In the same column, as far as the line has it.
bool TextEntryBase::moveLine(int32_t lines) {
  if (oneLine()) return false;
  const std::vector<Line> all = layOut(text_);
  const size_t now = caretLine();
  const int32_t wanted = std::clamp(static_cast<int32_t>(now) + lines, 0, static_cast<int32_t>(all.size()) - 1);
  const Line& line = all[static_cast<size_t>(wanted)];
  const size_t column = caret_ - all[now].begin;
  moveTo(line.begin + cutToBytes(std::string_view(text_).substr(line.begin, line.end - line.begin), column).size(), 1);
  return true;
}

bool TextEntryBase::insert(std::string_view character) {
  std::string longer = text_;
  longer.insert(caret_, character);
  // What would lie behind the last line could not be seen.
  if (longer.size() > maxLength_ || (!oneLine() && layOut(longer).size() > static_cast<size_t>(maxLines_)))
    return false;
  text_ = std::move(longer);
  caret_ += character.size();
  return true;
}

bool TextEntryBase::OnText(std::string_view typed) {
  if (!locked_ && maxLength_ != 0) write(typed);
  return true;
}

void TextEntryBase::write(std::string_view typed) {
  bool inserted = false, removed = false;
  for (size_t at = 0; at < typed.size();) {
    const std::string_view character = typed.substr(at, characterLength(typed, at));
    at += character.size();
    if (character == "\r") {
      if (inserted || removed) changed(1);
      if (parent() && parent()->FocusNext() != 0) parent()->SetFocus(nullptr);
      return;
    }
    if (character == "\b") {
      const size_t before = step(caret_, -1);
      removed = removed || before < caret_;
      text_.erase(before, caret_ - before);
      caret_ = before;
    } else if (character == "\n" ? !oneLine() : static_cast<uint8_t>(character[0]) >= ' ') {
      if (character.size() == 1 && character != "\n" && doubleByteOnly) continue;
      // Without a line left a line feed is passed over, as it is in a single line.
      if (insert(character)) {
        inserted = true;
      } else if (character != "\n") {
        break;
      }
    }
  }
  constexpr int32_t kBackspaceStep = 5;
  if (inserted || removed) changed(removed ? kBackspaceStep : 1);
  if (inserted) hideCursor();
}

bool TextEntryBase::OnKeyCode(int32_t key) {
  if (locked_ || maxLength_ == 0) return false;
  constexpr int32_t kMoveStep = 3;
  const bool back = key == (vertical_ ? kKeyUp : kKeyLeft), on = key == (vertical_ ? kKeyDown : kKeyRight);
  const bool previousLine = key == (vertical_ ? kKeyRight : kKeyUp),
             nextLine = key == (vertical_ ? kKeyLeft : kKeyDown);
  if (back || on) {
    moveTo(step(caret_, on ? 1 : -1), kMoveStep);
  } else if (previousLine || nextLine) {
    if (!moveLine(nextLine ? 1 : -1)) return false;
  } else if (key == kKeyHome || key == kKeyEnd) {
    moveTo(key == kKeyHome ? 0 : text_.size(), 1);
  } else if (key == kKeyDelete) {
    text_.erase(caret_, step(caret_, 1) - caret_);
    changed(1);
  } else {
    return false;
  }
  hideCursor();
  return true;
}

// The keys that move the caret do not move the focus.
bool TextEntryBase::OnKey(const KeyBindingTable& bindings) {
  if (indicator_) indicator_->Update();
  UpdateComposition();
  const auto triggered = [&](int32_t first, int32_t second) {
    return bindings.IsTriggered(first) || bindings.IsTriggered(second);
  };
  const bool sideways = triggered(kActionLeft, kActionRight), upDown = triggered(kActionUp, kActionDown);
  return oneLine() ? (vertical_ ? upDown : sideways) : sideways || upDown;
}

// --- Pointer and focus.

bool TextEntryBase::HitTest(int32_t x, int32_t y) {
  if (!GetPlace().contains(Point{x, y})) return false;
  constexpr int32_t kTextCursor = 4, kColumnCursor = 5;
  if (!parent()) return true;
  parent()->SetCursorKind(vertical_ ? kColumnCursor : kTextCursor);
  if (focusOnHover && !locked_ && !parent()->IsFocused(this)) {
    focusedByPointer_ = true;
    parent()->SetFocus(this);
  }
  return true;
}

void TextEntryBase::OnPointerMove(int32_t, int32_t) { showCursor(); }

void TextEntryBase::OnPointerLeave() {
  if (focusedByPointer_ || !parent()) return;
  parent()->SetCursorKind(0);
  showCursor();
}

bool TextEntryBase::OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) {
  if (locked_ || !mouse.IsPressed(MouseInput::kLeft)) return false;
  if (!parent()->IsFocused(this)) {
    focusedByPointer_ = true;
    if (parent()->SetFocus(this) != 0) return false;
  }
  const int32_t m = margin();
  caret_ = vertical_ ? caretAt(y - m, size_.width - m - 1 - x) : caretAt(x - m, y - m);
  ShowCaret();
  return true;
}

void TextEntryBase::OnFocusGained(UiObject*, bool forward) {
  if (locked_) return parent()->PassFocus(forward);
  parent()->NotifyTextInput(true);
  if (indicator_) indicator_->SetVisible(true);
  if (!std::exchange(focusedByPointer_, false)) {
    const Point at =
        moved({GetX(), GetY()}, vertical_ ? Point{GetWidth() / 2, border_} : Point{border_, GetHeight() / 2});
    if (parent()->GetLayerKind() == FocusMode::kMovePointer) parent()->SetPointerPosition(at.x, at.y);
    if (parent()->GetLayerKind() == FocusMode::kParkPointer) parent()->MovePointerToCorner();
    changed(1);  // under the pointer the text stays, so that a click finds what was seen
  }
  ShowCaret();
}

// What an input method is composing is there for the player, who sees it in the entry.
void TextEntryBase::OnFocusLost(UiObject* next) {
  if (ime_) write(ime_->FinishComposition());
  if (indicator_) indicator_->SetVisible(false);
  HideComposition();
  HideCaret();
  if (!parent()) return;
  // For the next entry it stays open: what is typed meanwhile would be lost.
  if (!next || next->GetType() != UiKind::kTextEntry) parent()->NotifyTextInput(false);
  showCursor();
}

void TextEntryBase::hideCursor() {
  if (cursorHidden_ || !parent() || !parent()->HoldsCapture(this)) return;
  cursorHidden_ = true;
  parent()->ShowCursor(false);
  parent()->StopTracking();
}

void TextEntryBase::showCursor() {
  if (std::exchange(cursorHidden_, false) && parent()) parent()->ShowCursor(true);
}

}  // namespace vn
