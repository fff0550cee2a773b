#include "objects/widgets/check_list_box.h"

#include <algorithm>
#include <cstdlib>

#include "framework/key_bindings.h"
#include "framework/keyboard_device.h"
#include "framework/mouse_input.h"
#include "platform/keys.h"

namespace vn {

void SurfacePanel::OnFocusGained(UiObject*, bool) {
  focusByKeys(*parent(), moved({GetX(), GetY()}, {GetWidth() / 2, GetHeight() / 2}), [] {});
}

// --- Life.

int CheckListBox::Init(const StagePlace& place, const Setup& setup) {
  constexpr int32_t kIconCells = 4;
  const ScrollBar::Picture& thumb = setup.bar;
  if (!place.list || !setup.font || setup.width < 1 || thumb.name.empty()) return 1;
  if (int64_t{thumb.firstCap} + 1 + thumb.lastCap > setup.barLength) return 1;
  const int64_t pitch = int64_t{setup.font->height()} + setup.lineGap;
  const int64_t height = setup.height < 0 ? -int64_t{setup.height} * pitch - setup.lineGap : setup.height;
  if (pitch < 1 || height < 1) return 1;

  Release();
  const auto fail = [this](int code) {
    Release();
    return code;
  };
  if (!setup.icons.empty()) {
    if (icons_.LoadImage(pictures_, setup.icons, kPlainSurface) != 0) return fail(2);
    icons_.GiveAlpha();
    iconWidth_ = icons_.GetWidth() / kIconCells;
  }
  if (picture_.Create(clampTo32(int64_t{setup.width} + iconWidth_), clampTo32(height), 32, kPlainSurface) != 0)
    return fail(3);
  picture_.setHasAlpha(true);
  sprite_.SetImage(&picture_, nullptr, setup.at.x, setup.at.y);

  const PictureLook barLook{.x = setup.barAt.x, .y = setup.barAt.y, .blendMethod = setup.barBlendMethod};
  if (bar_.SetupFromImages(place, true, {.thumb = thumb, .disabledFrame = true}, barLook) != 0) return fail(4);
  bar_.onScroll = [this] { Redraw(); };
  bar_.lineStep = clampTo32(pitch);
  bar_.pageStep = clampTo32(std::max<int64_t>((picture_.GetHeight() + int64_t{setup.lineGap}) / pitch, 1) * pitch);

  setDrawList(place.list);
  font_ = setup.font;
  lineHeight_ = setup.font->height();
  lineGap_ = setup.lineGap;
  barLength_ = setup.barLength;
  measure(0);
  Redraw();
  return SetPriority(place.priority, place.tag, true);
}

void CheckListBox::Release() {
  bar_.Release();
  setDrawList(nullptr);
  sprite_.Reset();
  picture_.Release();
  icons_.Release();
  iconWidth_ = 0;
  font_.reset();
  lines_.clear();
  selected_ = -1;
  hovered_ = remembered_ = {};
}

// --- Lines.

int CheckListBox::AddLine(std::string_view text, std::string_view face, bool scrollToEnd) {
  if (!ready()) return 1;
  lines_.push_back({std::string(text), std::string(face), look.checkNewLines});
  if (scrollToEnd) ScrollToEnd();
  return 0;
}

int CheckListBox::Select(int32_t line) {
  if (!ready()) return 1;
  selected_ = line >= 0 && line < lineCount() ? line : -1;
  selected_ >= 0 ? scrollIntoView(selected_) : Redraw();
  return 0;
}

int CheckListBox::SetCheck(int32_t line, bool checked, bool redraw) {
  if (!ready() || iconWidth_ == 0) return 1;
  if (line < 0 || line >= lineCount()) return 2;
  lines_[line].checked = checked;
  if (redraw) Redraw();
  return 0;
}

bool CheckListBox::GetCheck(int32_t line) const {
  return iconWidth_ > 0 && line >= 0 && line < lineCount() && lines_[line].checked;
}

// Lines may have come since the bar was told last. The last page ends below them, so that it begins with a whole one.
void CheckListBox::measure(int32_t value) {
  const int64_t seen = picture_.GetHeight(), lines = int64_t{lineCount()} * pitch() - lineGap_;
  const int64_t height = lines > seen ? seen + wholeLines(lines - seen) : lines;
  bar_.SetRange({.length = barLength_,
                 .total = clampTo32(std::max<int64_t>(height, 1)),
                 .visible = picture_.GetHeight(),
                 .value = value});
  measured_ = lines_.size();
}

void CheckListBox::ScrollToEnd() {
  if (!ready()) return;
  measure(INT32_MAX);
  hovered_ = remembered_ = {};
  Redraw();
}

void CheckListBox::scrollIntoView(int32_t line) {
  if (measured_ != lines_.size()) measure(scrolled());
  const int64_t top = int64_t{line} * pitch(), bottom = top + lineHeight_;
  int64_t value = scrolled();
  if (bottom > value + picture_.GetHeight()) value = wholeLines(bottom - picture_.GetHeight());
  if (top < value) value = top;
  if (bar_.SetValue(clampTo32(value)) != 0) Redraw();  // else the bar has asked for it
}

// --- Drawing.

void CheckListBox::Redraw() {
  if (!ready()) return;
  if (measured_ != lines_.size()) measure(scrolled());
  picture_.FillArgb(look.paper);
  const std::string face = font_->faceName();
  const int32_t from = scrolled();
  for (int32_t line = from / pitch(); line < lineCount(); line++) {
    const int64_t y = int64_t{line} * pitch() - from;
    if (y >= picture_.GetHeight()) break;
    const std::string& own = lines_[line].face;
    font_->SetFaceName(own.empty() ? face : own);
    drawLine(line, static_cast<int32_t>(y));
  }
  font_->SetFaceName(face);
  sprite_.SetDirty(true);
}

void CheckListBox::drawLine(int32_t line, int32_t y) {
  constexpr int32_t kTextIndent = 2;
  const Rect text{iconWidth_, y, picture_.GetWidth(), y + lineHeight_};
  const auto fill = [this](Rect rect, uint32_t color) {
    rect = rect.intersected(picture_.GetFullRect());
    if (!rect.empty()) picture_.FillArgb(color, &rect);
  };
  if (line == selected_) fill(text, look.selection);
  if (iconWidth_ > 0) {
    const int32_t cell = (lines_[line].checked ? 2 : 0) + (hovered_ == Spot{line, true});
    const Rect icon{cell * iconWidth_, 0, (cell + 1) * iconWidth_, icons_.GetHeight()};
    picture_.BlendBlt3(&icons_, 255, 0, y + (lineHeight_ - icons_.GetHeight()) / 2, &icon);
  }
  if (hovered_ == Spot{line, false}) {
    fill({text.left, text.top, text.right, text.top + 1}, look.hoverFrame);
    fill({text.left, text.bottom - 1, text.right, text.bottom}, look.hoverFrame);
    fill({text.left, text.top, text.left + 1, text.bottom}, look.hoverFrame);
    fill({text.right - 1, text.top, text.right, text.bottom}, look.hoverFrame);
  }
  const int32_t x = text.left + kTextIndent;
  const std::string label = font_->labelText(lines_[line].text);
  font_->DrawString(&picture_, x, y, font_->CutLines(label, picture_.GetWidth() - x));
}

// --- As an object of the screen.

int CheckListBox::MoveTo(int32_t x, int32_t y) {
  const int64_t dx = int64_t{x} - GetX(), dy = int64_t{y} - GetY();
  bar_.MoveTo(clampTo32(bar_.GetX() + dx), clampTo32(bar_.GetY() + dy));
  return SurfacePanel::MoveTo(x, y);
}

void CheckListBox::Show(bool visible) {
  bar_.Show(visible);
  SurfacePanel::Show(visible);
}

int CheckListBox::SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) {
  const int code = SurfacePanel::SetPriority(priority, newTag, keepIfSame);
  if (code == 0) bar_.SetPriority(priority, newTag, keepIfSame);  // it may stand on the list
  return code;
}

int CheckListBox::MoveToList(DrawList* list) {
  const int code = SurfacePanel::MoveToList(list);
  if (code == 0) bar_.MoveToList(list);
  return code;
}

void CheckListBox::SetOpacity(uint8_t opacity) {
  bar_.SetOpacity(opacity);
  SurfacePanel::SetOpacity(opacity);
}

bool CheckListBox::SetEnabled(bool enabled) {
  bar_.SetEnabled(enabled && bar_.value() >= 0);
  return SurfacePanel::SetEnabled(enabled);
}

// --- Input.

void CheckListBox::hover(Spot spot) {
  if (spot == hovered_) return;
  hovered_ = spot;
  Redraw();
}

void CheckListBox::OnPointerEnter() { parent()->FocusUnderPointer(this); }

void CheckListBox::OnPointerMove(int32_t x, int32_t y) {
  const int64_t line = (int64_t{scrolled()} + y) / std::max(pitch(), 1);
  hover(line < lineCount() ? Spot{static_cast<int32_t>(line), x < iconWidth_} : Spot());
}

void CheckListBox::OnFocusGained(UiObject*, bool) {
  if (remembered_.line >= lineCount()) remembered_ = {};
  if (remembered_.line >= 0 || lines_.empty()) return hover(remembered_);
  hoverLine(std::max(selected_, 0));  // so that the player sees where the keys go
}

void CheckListBox::OnPointerLeave() {
  if (hovered_.line >= 0) remembered_ = hovered_;
  hover({});
}

void CheckListBox::OnFocusLost(UiObject*) { OnPointerLeave(); }

void CheckListBox::activate(Spot spot) {
  if (spot.line < 0 || spot.line >= lineCount()) return;
  if (spot.icon) {
    lines_[spot.line].checked = !lines_[spot.line].checked;
  } else {
    selected_ = spot.line;
  }
  if (parent() && GetId() >= 0) parent()->SetActivatedId(spot.line + (spot.icon ? lineCount() : 0));
  Redraw();
}

bool CheckListBox::OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) {
  if (mouse.IsPressed(MouseInput::kLeft)) {
    activate(hovered_);
    return true;
  }
  if (!bar_.ScrollByWheel(mouse)) return false;
  OnPointerMove(x, y);  // another line is under the pointer now
  return true;
}

void CheckListBox::hoverLine(int64_t line) {
  hovered_ = {static_cast<int32_t>(std::clamp<int64_t>(line, 0, lineCount() - 1)), false};
  scrollIntoView(hovered_.line);
}

bool CheckListBox::OnKey(const KeyBindingTable& keys) {
  if (!ready() || lines_.empty()) return false;
  const KeyboardDevice* keyboard = parent()->GetKeyboard();
  const auto pressed = [&](int32_t code) { return keyboard && keyboard->IsPressed(code); };
  const auto triggered = [&](int32_t action) { return action != 0 && keys.IsTriggered(action); };
  const int64_t line = hovered_.line >= 0 ? hovered_.line : remembered_.line;
  const int64_t page = std::max((picture_.GetHeight() - lineGap_) / pitch(), 1);
  if (keys.IsTriggered(kActionUp)) {
    hoverLine(line - 1);
  } else if (keys.IsTriggered(kActionDown)) {
    hoverLine(line + 1);
  } else if (hovered_.line >= 0 && keys.IsTriggered(kActionDecide)) {  // else it is for others, such as a message
    activate(hovered_);
  } else if (triggered(pageUpAction)) {
    hoverLine(line - page);
  } else if (triggered(pageDownAction)) {
    hoverLine(line + page);
  } else if (pressed(kKeyHome)) {
    hoverLine(0);
  } else if (pressed(kKeyEnd)) {
    hoverLine(lineCount() - 1);
  } else if (pressed(kKeySpace) && iconWidth_ > 0 && hovered_.line >= 0) {
    activate({hovered_.line, true});
  } else {
    return false;
  }
  return true;
}

}  // namespace vn
