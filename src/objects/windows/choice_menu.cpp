#include "objects/windows/choice_menu.h"

#include <algorithm>

#include "objects/text/text_scan.h"
#include "platform/log.h"

namespace vn {

namespace {

void leaveList(Sprite& sprite) {
  if (sprite.list()) sprite.list()->Remove(&sprite);
}

}  // namespace

// --- Life.

int ChoiceMenu::SetDrawList(DrawList* list) {
  Clear();
  for (Cap* cap : {&header_, &footer_}) leaveList(cap->sprite);
  drawList_ = list;
  return 0;
}

int ChoiceMenu::Init(const StagePlace& place, int32_t left, int32_t centreY, Size size, int32_t lineGap,
                     GlyphFont* font) {
  SetDrawList(place.list);
  if (!font) return 1;
  font_ = font;
  priority_ = place.priority;
  SetTag(place.tag);
  left_ = sane(left);
  centreY_ = sane(centreY);
  lineGap_ = sane(lineGap);
  const bool capsFollow = size.width != plainSize_.width && !choice_.get() && hasCaps();
  plainSize_ = size;
  if (capsFollow) SetItemSize(size, header_.height(), footer_.height());
  return 0;
}

void ChoiceMenu::SetTextArea(const Border& area, Point textOffset) {
  textArea_ = sane(area);
  textOffset_ = {sane(textOffset.x), sane(textOffset.y)};
}

void ChoiceMenu::SetPressedOffset(Point offset) { pressedOffset_ = {sane(offset.x), sane(offset.y)}; }

void ChoiceMenu::Clear() {
  clearRecords();
  rows_.clear();
  measure();
  header_.sprite.SetVisible(false);
  footer_.sprite.SetVisible(false);
}

int ChoiceMenu::AddItem(ChoiceItem item) {
  if (!drawList_ || !font_) return 1;
  addRecord(std::move(item));
  rows_.push_back(std::make_unique<Row>());
  if (!drawRow(partCount() - 1)) {
    rows_.pop_back();
    dropLastRecord();
    return 2;
  }
  drawList_->Insert(&rows_.back()->sprite, priority_, GetTag());
  showCaps(true);
  measure();
  layOut({left_, std::min(centreY_ - height_ / 2, lowest - height_)});
  return 0;
}

// --- What choices look like.

// Borrowed pictures may have gone.
ChoiceCells ChoiceMenu::cells() const { return choice_.get() ? cells_ : ChoiceCells(); }

Size ChoiceMenu::cellSize() const {
  const DibSurface* background = choice_.get();
  return background ? Size{background->GetWidth() / cells_.count, background->GetHeight()} : plainSize_;
}

bool ChoiceMenu::drawRow(int32_t index) {
  Row& row = *rows_[index];
  const Size size = cellSize();
  const int32_t count = std::max(cells().count, 2);
  if (row.picture.Create(clampTo32(int64_t{size.width} * count), size.height, 32, kPlainSurface) != 0) return false;
  row.picture.setHasAlpha(true);
  if (choice_.get()) {
    choice_.PaintOnto(row.picture, [&](DibSurface& background) {
      row.picture.Blt(&background, 0, 0);
      if (cells_.count == 1) row.picture.Blt(&background, size.width, 0);
    });
  } else {
    row.picture.FillArgb(backgroundColor());
  }
  drawText(index);

  const Rect first{0, 0, size.width, size.height};
  const uint8_t opacity = row.sprite.GetOpacity();
  row.sprite.SetImage(&row.picture, &first, row.sprite.GetX(), row.sprite.GetY());
  row.sprite.SetOpacity(opacity);
  return true;
}

void ChoiceMenu::drawText(int32_t index) {
  const ChoiceItem& item = items()[index];
  DibSurface& picture = rows_[index]->picture;
  const ChoiceCells shown = cells();
  const Size size = cellSize();
  const int32_t count = std::max(shown.count, 2);

  const int mode = highlightMode.value_or(choice_.get() && shown.count > 1 ? 0 : 1);
  const uint32_t inverted = ~color_ & 0xFFFFFF;
  const uint32_t fill =
      mode == 2 ? highlightColor : uint32_t{alpha_} << 24 | (mode == 3 ? inverted : highlightColor & 0xFFFFFF);
  for (int32_t cell = 1; mode && cell < count - shown.disabled; ++cell) {
    picture.FillArgbXYWH(cell * size.width + textArea_.left, textArea_.top,
                         size.width - textArea_.left - textArea_.right, size.height - textArea_.top - textArea_.bottom,
                         fill);
  }

  const bool before = wasChosen(index);
  if (before && check_.GetPixels()) picture.BlendBlt3(&check_, 255, 0, 0);
  const ChoiceLook look = item.disabled ? ChoiceLook::kDisabled
                          : before      ? ChoiceLook::kChosenBefore
                                        : ChoiceLook::kNormal;
  const int32_t height = font_->height();
  const std::string text = fitText(item.text);
  // Around the middle of the usual line, as far as there is room above it.
  const int32_t lower = std::max((height - font_->MeasureString(text).size.height) / 2, std::min(-textOffset_.y, 0));
  const uint32_t color = font_->textColor, top = font_->gradientTop(), bottom = font_->gradientBottom();
  const bool gradient = font_->gradientOn();
  for (int32_t cell = 0; cell < count; ++cell) {
    const bool resting = cell == 0 || (shown.disabled && cell == count - 1) || item.disabled;
    const ChoiceInk& ink = inks[static_cast<int>(resting ? look : ChoiceLook::kHovered)];
    font_->textColor = ink.color;
    if (gradient) font_->SetGradient(true, ink.top, ink.bottom);
    const Point shift = shown.pressed && cell == 2 ? pressedOffset_ : Point();
    const Point place{textArea_.left + textOffset_.x + shift.x, textArea_.top + textOffset_.y + shift.y + lower};
    font_->DrawString(&picture, cell * size.width + place.x, place.y, text);
  }
  font_->SetHeight(height);
  font_->textColor = color;
  if (gradient) font_->SetGradient(true, top, bottom);
}

// Smaller letters where a text is too long, and more lines before they are much smaller.
std::string ChoiceMenu::fitText(std::string_view source) {
  constexpr int32_t kSmallest = 12;
  const std::string text = writtenText(source);
  const int32_t usual = font_->height(), smallest = std::min(usual, kSmallest);
  const Size cell = cellSize();
  const Size room{cell.width - textArea_.left - textArea_.right - 2 * textOffset_.x,
                  cell.height - textArea_.top - textArea_.bottom};
  if (room.width < 1) return text;
  for (const bool inLines : {false, true}) {
    // What is set into lines here has some air around it.
    const int32_t most = std::max(room.height - (inLines ? usual / 4 : 0), usual);
    for (int32_t height = usual; height > (inLines ? smallest - 1 : usual * 3 / 4); --height) {
      font_->SetHeight(height);
      const std::string lines = inLines ? font_->SetInLines(text, room.width) : text;
      const Size size = font_->MeasureString(lines).size;
      if (size.width <= room.width && size.height <= most) return lines;
    }
  }
  if (font_->MeasureString(text).size.height > std::max(room.height, usual))
    logOnce("a choice has more lines than its cell: " + text);
  return font_->CutLines(text, room.width - smallest / 2);
}

int ChoiceMenu::SetItemState(int32_t index, uint8_t state) {
  if (index < 0 || index >= partCount()) return 1;
  Sprite& sprite = rows_[index]->sprite;
  int32_t cell = state;
  if (!cells().pressed) {
    const Point shift = state == 2 && !hasCaps() ? pressedOffset_ : Point();
    const Point at = moved(moved(place_, shift), {0, rowTop(index)});
    sprite.SetPosition(at.x, at.y);
    cell -= state > 1;
  }
  sprite.SetSourceOffset(cell * sprite.Width(), 0);
  return 0;
}

// --- Background.

void ChoiceMenu::redraw() {
  for (Cap* cap : {&header_, &footer_}) {
    cap->images.Compose(tint_, color_, alpha_);
    if (cap->plain.GetPixels()) cap->plain.FillArgb(backgroundColor());
    cap->sprite.SetDirty(true);
  }
  choice_.Compose(tint_, color_, alpha_);
  // Without a font the texts could not be written again, and borrowed pictures may have left no size.
  if (!font_ || cellSize() == Size()) return;
  for (int32_t i = 0; i < partCount(); ++i) drawRow(i);
  showCaps(IsVisible());
  measure();
  layOut(place_);
  if (hoveredPart() >= 0) SetItemState(hoveredPart(), 1);
}

void ChoiceMenu::setCap(Cap& cap, DibSurface* picture, int32_t count) {
  const Rect first{0, 0, picture->GetWidth() / count, picture->GetHeight()};
  cap.sprite.SetImage(picture, &first, 0, 0);
}

void ChoiceMenu::showCaps(bool visible) {
  if (rows_.empty() || !drawList_) return;
  for (Cap* cap : {&header_, &footer_}) {
    if (!cap->height()) continue;
    if (!cap->sprite.list()) drawList_->Insert(&cap->sprite, priority_, GetTag());
    cap->sprite.SetVisible(visible);
  }
}

bool ChoiceMenu::makePlain(Cap& cap, int32_t height) {
  if (height < 1) return true;
  if (cap.plain.Create(plainSize_.width, height, 32, kPlainSurface) != 0) return false;
  cap.plain.setHasAlpha(true);
  setCap(cap, &cap.plain, 1);
  return true;
}

int ChoiceMenu::SetItemSize(Size size, int32_t headerHeight, int32_t footerHeight) {
  if (size.width < 1 || size.height < 1) return 1;
  ReleaseImages();
  plainSize_ = size;
  if (!makePlain(header_, headerHeight) || !makePlain(footer_, footerHeight)) {
    ReleaseImages();
    return 2;
  }
  redraw();
  return 0;
}

int ChoiceMenu::LoadImages(const ChoiceCells& cells, const ChoicePictures<std::string_view>& names) {
  return takeImages(cells, names);
}

int ChoiceMenu::SetImages(const ChoiceCells& cells, const ChoicePictures<DibSurface*>& surfaces) {
  return takeImages(cells, surfaces);
}

template <class Picture>
int ChoiceMenu::takeImages(const ChoiceCells& cells, const ChoicePictures<Picture>& pictures) {
  constexpr int kNone = 1, kCodesOfOne = 7;
  ReleaseImages();
  if (cells.count < 1 || cells.count > 4 || cells.pressed + cells.disabled > std::max(cells.count - 2, 0)) return 1;
  int code = take(choice_, pictures.choice);
  if (code == 0 && choice_.get()->GetWidth() < cells.count) code = 1;
  if (code == 0) {
    code = take(header_.images, pictures.header);
    code = code == kNone ? 0 : code ? code + kCodesOfOne : 0;
  }
  if (code == 0) {
    code = take(footer_.images, pictures.footer);
    code = code == kNone ? 0 : code ? code + 2 * kCodesOfOne : 0;
  }
  if (code != 0) {
    ReleaseImages();
    return code;
  }
  cells_ = cells;
  for (Cap* cap : {&header_, &footer_}) {
    if (cap->images.get()) setCap(*cap, cap->images.get(), cells.count);
  }
  redraw();
  return 0;
}

void ChoiceMenu::ReleaseImages() {
  choice_.Release();
  for (Cap* cap : {&header_, &footer_}) {
    leaveList(cap->sprite);
    cap->sprite.Reset();
    cap->images.Release();
    cap->plain.Release();
  }
  check_.Release();
  cells_ = {};
}

int ChoiceMenu::LoadCheckImage(std::string_view name) {
  check_.Release();
  if (check_.LoadImage(pictures_, name, kPlainSurface) != 0) {
    check_.Release();
    return 1;
  }
  check_.GiveAlpha();
  return 0;
}

int ChoiceMenu::SetBackground(uint8_t tint, uint32_t color, uint8_t alpha) {
  color &= 0xFFFFFF;
  if (tint == tint_ && color == color_ && alpha == alpha_) return -1;
  tint_ = tint;
  color_ = color;
  alpha_ = alpha;
  redraw();
  return 0;
}

// --- Places.

int32_t ChoiceMenu::step() const {
  const int32_t usual = clampTo32(int64_t{cell_.height} + (hasCaps() ? 0 : lineGap_));
  return std::min(usual, (lowest - cell_.height) / std::max(partCount() - 1, 1));
}
int32_t ChoiceMenu::rowTop(int32_t index) const { return clampTo32(header_.height() + int64_t{index} * step()); }

void ChoiceMenu::measure() {
  cell_ = rows_.empty() ? Size() : cellSize();
  height_ = rows_.empty() ? 0 : clampTo32(int64_t{rowTop(partCount() - 1)} + cell_.height + footer_.height());
}

void ChoiceMenu::layOut(Point corner) {
  place_ = corner;
  const auto place = [&](Sprite& sprite, int32_t top) {
    const Point at = moved(corner, {0, top});
    sprite.SetPosition(at.x, at.y);
  };
  place(header_.sprite, 0);
  for (int32_t i = 0; i < partCount(); ++i) place(rows_[i]->sprite, rowTop(i));
  place(footer_.sprite, rowTop(partCount()));
}

int32_t ChoiceMenu::partUnder(int32_t x, int32_t y) const {
  if (x < textArea_.left || x >= cell_.width - textArea_.right) return -1;
  for (int32_t i = partCount(); i-- > 0;) {  // where many stand close, the lower one lies over the upper one
    const int64_t top = rowTop(i);
    if (y < top + textArea_.top || y >= top + cell_.height - textArea_.bottom) continue;
    const Sprite& sprite = rows_[i]->sprite;
    const bool looksDisabled = cells().disabled && sprite.sourceRect().right == rows_[i]->picture.GetWidth();
    return items()[i].disabled || looksDisabled ? -1 : i;
  }
  return -1;
}

// At the end of the text, or at its begin where no background is seen, and so far inside that a hand which presses may
// move the mouse.
Point ChoiceMenu::pointerPlace(int32_t index) const {
  constexpr int32_t kInside = 20;
  const int32_t right = cell_.width - textArea_.right - 1, inside = std::min(kInside, (right - textArea_.left) / 2);
  const int32_t x = tint_ == 0 && alpha_ == 0 ? textArea_.left + inside : right - inside;
  return moved({x, rowTop(index)}, {0, std::min(cell_.height, step()) / 2});
}

bool ChoiceMenu::GetItemPointerPos(int32_t index, Point& place) const {
  if (index < 0 || index >= partCount()) return false;
  place = moved(place_, pointerPlace(index));
  return true;
}

bool ChoiceMenu::isDragPoint(int32_t x, int32_t y) const {
  if (!choice_.get() || rows_.empty()) return false;
  const Rect choices{textArea_.left, header_.height() + textArea_.top, cell_.width - textArea_.right,
                     height_ - footer_.height() - textArea_.bottom};
  if (choices.contains(Point{x, y})) return false;
  const Point place = moved(place_, {x, y});
  bool found = false;
  forSprites([&](const Sprite& sprite) {
    const DibSurface* picture = sprite.image();
    if (!picture || !sprite.GetDestRect().contains(place)) return;
    const uint32_t pixel = picture->GetPixel(place.x - sprite.GetX(), place.y - sprite.GetY());
    found = found || !picture->hasAlpha() || pixel >> 24 >= dragAlpha;
  });
  return found;
}

// --- As an object of the screen.

template <class Visit>
void ChoiceMenu::forSprites(Visit visit) const {
  if (header_.height()) visit(header_.sprite);
  for (const auto& row : rows_) visit(row->sprite);
  if (footer_.height()) visit(footer_.sprite);
}

template <class Visit>
void ChoiceMenu::forSprites(Visit visit) {
  std::as_const(*this).forSprites([&](const Sprite& sprite) { visit(const_cast<Sprite&>(sprite)); });
}

Sprite* ChoiceMenu::GetSprite(int32_t index) {
  constexpr int32_t kFooter = -2;
  if (index >= 0 && index < partCount()) return &rows_[index]->sprite;
  Cap& cap = index < 0 && index != kFooter ? header_ : footer_;
  return cap.height() ? &cap.sprite : nullptr;
}

DibSurface* ChoiceMenu::GetPicture(int32_t index) {
  const Sprite* sprite = GetSprite(index < 0 ? -1 : index);
  return sprite ? sprite->image() : nullptr;
}

int ChoiceMenu::MoveTo(int32_t x, int32_t y) {
  if (rows_.empty()) return 1;
  layOut({sane(x), sane(y)});
  return 0;
}

void ChoiceMenu::Show(bool visible) {
  if (!visible) giveUpInput();
  forSprites([=](Sprite& sprite) { sprite.SetVisible(visible); });
}

int ChoiceMenu::SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) {
  if (rows_.empty() || !drawList_) return 1;
  forSprites([&](Sprite& sprite) {
    if (sprite.list() == drawList_.get()) {
      drawList_->SetPriority(&sprite, priority, keepIfSame);
    } else {
      drawList_->Insert(&sprite, priority, newTag);
      sprite.id = newTag;
      SetTag(newTag);
    }
  });
  priority_ = priority;
  return 0;
}

void ChoiceMenu::SetOpacity(uint8_t opacity) {
  forSprites([=](Sprite& sprite) { sprite.SetOpacity(opacity); });
}

}  // namespace vn
