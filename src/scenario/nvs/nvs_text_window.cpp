#include "scenario/nvs/nvs_text_window.h"

#include <algorithm>

#include "base/text.h"
#include "display/kernels/blend_tables.h"
#include "objects/text/text_scan.h"
#include "objects/widgets/cell_animation.h"
#include "platform/log.h"
#include "scenario/nvs/scene_interpreter.h"

namespace vn {

namespace {
constexpr uint8_t kOpaque = 255, kCentred = 1;
constexpr uint16_t kWideBlank = 0x8140;
}  // namespace

// The text without its commands, so that lines break as if there were none.
struct NvsTextWindow::Text {
  struct Command {
    size_t at;  // of the character before which it runs
    std::string_view record;
  };
  std::string characters;
  std::vector<Command> commands;

  explicit Text(std::string_view page) {
    while (const size_t length = characterLength(page, 0)) {
      if (page[0] != '\0') {
        characters += page.substr(0, length);
        page.remove_prefix(length);
        continue;
      }
      if (!page.substr(1).starts_with('[')) break;
      page.remove_prefix(2);
      commands.push_back({characters.size(), page});
      SceneInterpreter::SkipDeferred(page);
    }
  }
};

// --- The page.

void NvsTextWindow::SetPageText(std::string_view text, std::string_view speaker, std::string_view voice) {
  page_ = text;
  speaker_ = speaker;
  voice_ = voice;
  seenEmpty_ = false;
}

void NvsTextWindow::ClearPageText() {
  reveal_ = Reveal::kIdle;
  ShowPageCursor(false);
  SetPageText({}, {}, {});
  written_ = 0;
  lines_.clear();
  NewPage(true);
  showName();
}

void NvsTextWindow::EmptyPage() {
  ClearPageText();
  seenEmpty_ = true;
}

int NvsTextWindow::ShowPage(uint32_t characterTime, bool newPage) {
  if (revealing()) return 2;
  if (page_.empty() || !ready()) return 0;
  ShowPageCursor(false);
  if (newPage) {
    NewPage(true);
    showName();
  }
  const Text text(page_);
  layOut(text, newPage);
  if (depth() > (vertical_ ? GetWidth() : GetHeight()))
    logWarning("A page has more lines than its window: " + std::string(cutToBytes(text.characters, 60)));
  const int32_t width = GetWidth(), height = GetHeight();
  const bool aside = text_.Create(width, height, 32, kPlainSurface) == 0 &&
                     behind_.CreateLike(&canvas(), kPlainSurface) == 0 &&
                     part_.Create(width, height, 32, kPlainSurface) == 0;
  write(text, aside ? text_ : canvas());
  reveal_ = aside ? Reveal::kWaits : Reveal::kIdle;
  shown_ = 0;
  duration_ = characterTime * static_cast<uint32_t>(written_);
  if (characterTime == 0) FinishPage();  // it looks the same either way
  sprite().SetDirty(true);
  return 0;
}

void NvsTextWindow::showName() {
  if (!namePlate) return;
  namePlate->NewPage(true);
  if (!speaker_.empty()) namePlate->DrawStringAligned(speaker_.view(), kCentred);
  namePlate->Show(IsVisible() && !speaker_.empty());
}

void NvsTextWindow::RedrawPage() {
  FinishPage();
  if (page_.empty()) NewPage(true);
  ShowPage(0, true);
}

// --- Lines. The first pass over a text finds them, the second one writes them where they have room.

void NvsTextWindow::layOut(const Text& text, bool newPage) {
  DibSurface nowhere;  // fonts tell a character's way when they draw it
  nowhere.Create(1, 1, 32, kPlainSurface);
  const Point first = pen_;
  lines_ = {{.start = first, .height = newPage ? 0 : lineHeight_}};
  pass_ = Pass::kLayOut;
  walk(text, nowhere);
  placeLines(first, newPage);
}

void NvsTextWindow::write(const Text& text, DibSurface& target) {
  pass_ = Pass::kWrite;
  walk(text, target);
  owner_.ResetFonts();
}

void NvsTextWindow::walk(const Text& text, DibSurface& target) {
  target_ = &target;
  owner_.ResetFonts();
  const Writing writing(*this);
  Refresh();
  ClearIndent();
  lastCharacter_ = 0;
  written_ = 0;
  joined_ = false;
  rubyMark_.reset();
  beginLine(0);

  std::string_view left = text.characters;
  const bool indented = beginsIndented(left);
  auto command = text.commands.begin();
  for (bool stopped = !font_; !stopped;) {
    const size_t at = text.characters.size() - left.size();
    for (; !stopped && command != text.commands.end() && command->at == at; ++command) {
      std::string_view record = command->record;
      commandRuns_ = true;
      stopped = owner_.RunDeferred(record) > 0;
      commandRuns_ = false;
    }
    if (stopped || left.empty() || !font_) break;
    // Blanks between sentences vanish where a line ends, and those that writers indent lines with are there already.
    const bool atStart = indented && written_ > 0 && along(pen_) == along(lines_[line_].start);
    if (characterAt(left, 0) == kWideBlank && (joined_ || atStart || breaksBefore(left))) {
      left.remove_prefix(2);
      continue;
    }
    joined_ = false;
    stopped = PutCharacter(left, &target) > 0;
    Line& line = lines_[line_];
    line.height = std::max(line.height, font_->height());
    line.end = along(pen_) - layout.characterGap;
    if (++written_ == 1 && indented) SetIndentHere();
  }
  ClearIndent();
  pass_ = Pass::kNone;
  target_ = nullptr;
}

bool NvsTextWindow::beginsIndented(std::string_view text) const {
  const std::string_view first = text.substr(0, characterLength(text, 0));
  for (size_t at = 0; const size_t length = characterLength(indentCharacters, at); at += length)
    if (indentCharacters.compare(at, length, first) == 0) return true;
  return false;
}

int NvsTextWindow::NewLine() {
  if (pass_ == Pass::kNone) return UiWindow::NewLine();
  if (commandRuns_ && joinsLines) {
    joined_ = true;
    return 0;
  }
  if (pass_ == Pass::kLayOut) {
    const int32_t start = (vertical_ ? margins_.top : margins_.left) + indent_;
    lines_.push_back({.start = vertical_ ? Point{0, start} : Point{start, 0}, .end = start});
  }
  if (line_ + 1 >= lines_.size()) return 1;
  beginLine(line_ + 1);
  return 0;
}

void NvsTextWindow::beginLine(size_t index) {
  line_ = index;
  pen_ = lines_[index].start;
  lineHeight_ = lines_[index].height;
  previousPen_ = along(pen_);
  if (rubyMark_) rubyMark_ = along(pen_);
}

// Ruby first takes the space that lies above its line anyway.
void NvsTextWindow::placeLines(Point first, bool newPage) {
  constexpr int32_t kClear = 2;  // between ruby and the line above
  const int32_t direction = vertical_ ? -1 : 1;
  int32_t at = vertical_ ? first.x : first.y, space = vertical_ ? margins_.right : margins_.top;
  for (Line& line : lines_) {
    if (font_) line.height = std::max(line.height, font_->height());
    if (newPage || &line != &lines_.front())
      at += direction *
            std::max({layout.minimumLineHeight - line.height, (line.ruby ? rubyRoom() + kClear : 0) - space, 0});
    (vertical_ ? line.start.x : line.start.y) = at;
    at += direction * (line.height + lineSpace());
    space = lineSpace();
  }
}

// How far the text reaches from the side where it begins.
int32_t NvsTextWindow::depth() const {
  const Line& last = lines_.back();
  return (vertical_ ? GetWidth() - last.start.x : last.start.y) + last.height;
}

Size NvsTextWindow::Measure(std::string_view text) {
  CarriageReturn(false);
  layOut(Text(text), true);
  owner_.ResetFonts();
  if (written_ == 0) return {};
  int32_t length = 0;
  for (const Line& line : lines_) length = std::max(length, line.end);
  length -= vertical_ ? margins_.top : margins_.left;
  const int32_t across = depth() - (vertical_ ? margins_.right : margins_.top);
  return vertical_ ? Size{across, length} : Size{length, across};
}

void NvsTextWindow::DrawPageAt(std::string_view text, Point offset) {
  if (!ready()) return;
  CarriageReturn(false);
  const Text parts(text);
  layOut(parts, true);
  const bool made = vertical_ ? text_.Create(depth(), GetHeight(), 32, kPlainSurface) == 0
                              : text_.Create(GetWidth(), depth(), 32, kPlainSurface) == 0;
  if (!made) return;
  write(parts, text_);
  canvas().BlendBlt3(&text_, kOpaque, offset.x, offset.y);
  sprite().SetDirty(true);
}

// --- Ruby.

bool NvsTextWindow::MarkRubyBase() {
  if (pass_ == Pass::kNone) return false;
  rubyMark_ = along(pen_);
  return true;
}

int NvsTextWindow::PutRuby(std::string_view text) {
  if (pass_ == Pass::kNone) return 1;
  const int32_t from = std::exchange(rubyMark_, {}).value_or(previousPen_);
  if (!rubyFont_ || !font_ || text.empty()) return 2;
  const int32_t span = along(pen_) - layout.characterGap - from;
  if (span <= 0) return 3;
  lines_[line_].ruby = true;
  if (pass_ == Pass::kLayOut) return 0;

  // Spread over the text; what is longer than that sticks out on both sides.
  int32_t count = 0;
  for (size_t at = 0; const size_t length = writtenGlyphAt(text, at).length; at += length) ++count;
  const int32_t free = span - rubyFont_->MeasureString(text).size.width, gap = std::max(free, 0) / (count + 1);
  const int32_t room = lineHeight_ - font_->height();
  Point place = vertical_ ? Point{pen_.x - (room >> 1) + rubyRoom(), 0} : Point{0, pen_.y + room - rubyRoom()};
  (vertical_ ? place.y : place.x) = from + (free - gap * (count - 1)) / 2;
  while (!text.empty()) {
    const WrittenGlyph glyph = writtenGlyphAt(text);
    rubyFont_->DrawString(target_, place.x, place.y, glyph.text, nullptr, &place);
    (vertical_ ? place.y : place.x) += gap;
    text.remove_prefix(glyph.length);
  }
  return 0;
}

// --- How a page appears. The lines count as one long strip, whose front runs along them.

// What belongs to a line: with its ruby, and all that lies beside the text.
Rect NvsTextWindow::bandOf(size_t line) const {
  const auto nearSide = [&](size_t index) {
    const int32_t above = std::max(lines_[index].ruby ? rubyRoom() : 0, lineSpace() / 2);
    return vertical_ ? lines_[index].start.x + above : lines_[index].start.y - above;
  };
  Rect band{0, 0, GetWidth(), GetHeight()};
  if (line > 0) (vertical_ ? band.right : band.top) = nearSide(line);
  if (line + 1 < lines_.size()) (vertical_ ? band.left : band.bottom) = nearSide(line + 1);
  return band;
}

// Everything before the front is there, and the text fades in over the soft part behind it.
void NvsTextWindow::reveal(int32_t front) {
  int32_t before = 0;  // of the lines that were passed
  for (size_t i = 0; i < lines_.size(); ++i) {
    const int32_t start = along(lines_[i].start), length = std::max(lines_[i].end - start, 0);
    const int32_t from = std::max(shown_ - before, 0), to = std::min(front + softFront - before, length);
    const int32_t opaque = front - before;
    before += length;
    if (from >= to) continue;

    Rect area = bandOf(i);
    int32_t& first = vertical_ ? area.top : area.left;
    int32_t& last = vertical_ ? area.bottom : area.right;
    if (from > 0) first = start + from;
    if (to < length) last = start + to;
    area = area.intersected(canvas().GetFullRect());
    if (area.empty()) continue;
    part_.Blt(&text_, area.left, area.top, &area);
    for (int32_t y = area.top; y < area.bottom; ++y) {
      auto* row = reinterpret_cast<uint32_t*>(part_.GetRowPointer(y));
      for (int32_t x = area.left; x < area.right; ++x) {
        const int32_t place = std::clamp((vertical_ ? y : x) - start, 0, length - 1);
        if (place < opaque) continue;
        const int32_t level = (opaque + softFront - place) * kOpaque / (softFront + 1);
        row[x] = (row[x] & 0xFFFFFF) | uint32_t{BlendProduct[row[x] >> 24][ClampByte(level)]} << 24;
      }
    }
    canvas().Blt(&behind_, area.left, area.top, &area);
    canvas().BlendBlt3(&part_, kOpaque, area.left, area.top, &area);
    sprite().InvalidateImageRect(area);
  }
  shown_ = std::max(front, 0);
}

int NvsTextWindow::Tick(uint32_t now) {
  if (reveal_ == Reveal::kWaits) {
    reveal_ = Reveal::kRuns;
    start_ = now;
    return 0;
  }
  if (reveal_ != Reveal::kRuns) return 0;
  const uint32_t elapsed = now - start_;
  if (elapsed >= duration_) {
    FinishPage();
    return 0;
  }
  int64_t length = softFront;
  for (const Line& line : lines_) length += std::max(line.end - along(line.start), 0);
  reveal(static_cast<int32_t>(length * elapsed / duration_) - softFront);
  return 0;
}

bool NvsTextWindow::FinishPage() {
  if (!revealing()) return false;
  int32_t length = 0;
  for (const Line& line : lines_) length += std::max(line.end - along(line.start), 0);
  reveal(length);
  reveal_ = Reveal::kIdle;
  return true;
}

// --- The mark behind it.

void NvsTextWindow::AddPageCursor(DibSurface* picture, int32_t cells, uint32_t cellTime, Point place) {
  auto cursor = std::make_unique<PageCursor>();
  cursor->place = place;
  cursor->strip.UseSurface(picture,
                           {.cells = cells, .interval = cellTime, .sprite = &sprite(), .endMode = 2, .blend = true});
  if (cursor->strip.Ready()) cursor->size = {picture->GetWidth() / cells, picture->GetHeight()};
  cursors_.push_back(std::move(cursor));
}

void NvsTextWindow::SelectPageCursor(size_t index) {
  if (index >= cursors_.size() || index == cursor_) return;
  const bool shown = blinking_.get() != nullptr;
  ShowPageCursor(false);
  cursor_ = index;
  ShowPageCursor(shown);
}

void NvsTextWindow::ShowPageCursor(bool on) {
  if (on == (blinking_.get() != nullptr) || cursor_ >= cursors_.size()) return;
  if (!on) {
    blinking_->Cancel();  // which takes it away
    blinking_.reset();
    return;
  }
  PageCursor& cursor = *cursors_[cursor_];
  Point place = cursor.place;
  if (!lines_.empty()) {
    const Line& line = lines_.back();
    const int32_t room = line.height - (vertical_ ? cursor.size.width : cursor.size.height);
    const Point behind =
        vertical_ ? Point{line.start.x - line.height + room / 2, line.end} : Point{line.end, line.start.y + room};
    if (line.end + (vertical_ ? cursor.size.height : cursor.size.width) <= lineEnd()) place = behind;
  }
  cursor.strip.MoveTo(place.x, place.y, false);
  blinking_ = CellAnimation::Begin(tasks_, &cursor.strip, nullptr, {});
}

// --- As an object of the screen.

// A framed window without text is a hole in the picture, unless a scene wants it so.
void NvsTextWindow::Show(bool visible) {
  if (visible && page_.empty() && !seenEmpty_) return;
  UiWindow::Show(visible);
  if (namePlate) namePlate->Show(visible && !speaker_.empty());
}

void NvsTextWindow::SetOpacity(uint8_t opacity) {
  UiWindow::SetOpacity(opacity);
  if (namePlate) namePlate->SetOpacity(opacity);
}

void NvsTextWindow::ReleaseResources(bool keepPlace) {
  ShowPageCursor(false);
  cursors_.clear();
  reveal_ = Reveal::kIdle;
  lines_.clear();
  SetPageText({}, {}, {});
  UiWindow::ReleaseResources(keepPlace);
}

int NvsTextWindow::SetWindowColor(uint8_t tint, uint32_t color, uint8_t alpha, bool redraw) {
  if (namePlate) namePlate->SetWindowColor(tint, color, alpha, redraw);
  const int result = UiWindow::SetWindowColor(tint, color, alpha, false);
  if (result == 0 && redraw) RedrawPage();
  return result;
}

}  // namespace vn
