/*
 * Turns a page of text into a layout, draws its letters on a surface of their own, and uncovers
 * them on the canvas as time passes. A text is split into characters and commands and then walked
 * twice: read() measures glyphs and collects line ends and ruby, write() draws at the places that
 * the layout found. Commands run in both walks and reach the window through pass_, which tells
 * MarkRubyBase, PutRuby and NewLine which walk is on. ShowPage sets a reveal up, Tick moves its
 * front and FinishPage ends it, over the lines from seenFrom_ to seenTo_.
 */
#include "scenario/nvs/nvs_text_window.h"

#include <algorithm>

#include "base/text.h"
#include "display/kernels/blend_tables.h"
#include "objects/text/text_scan.h"
#include "objects/widgets/cell_animation.h"
#include "scenario/nvs/scene_interpreter.h"

namespace vn {

namespace {
constexpr uint8_t kOpaque = 255, kCentred = 1;
constexpr uint16_t kWideBlank = 0x8140;

// A page that has no end.
PageLayout::Across endless(PageLayout::Across room) {
  // Half of the largest value leaves headroom when line heights and edges are added to it or taken
  // from it.
  room.end = room.windowEnd = INT32_MAX / 2;
  return room;
}

// Where lines are joined that ended between two words.
bool needsBlankBetween(uint16_t before, uint16_t after) { return inOneWord(before, after) && before != '-'; }

}  // namespace

// The text without its commands, so that lines break as if there were none.
struct NvsTextWindow::Text {
  // Both parts point into other data: `at` is an offset in `characters`, and `record` is a view of
  // the page, which must outlive this Text.
  struct Command {
    size_t at;  // of the character before which it runs
    std::string_view record;
  };
  std::string characters;
  std::vector<Command> commands;

  // Splits "AB", a command and "C" into the characters "ABC" and a command at 2. A zero byte
  // without "[" behind it ends the text.
  explicit Text(std::string_view page) {
    while (const size_t length = characterLength(page, 0)) {
      if (page[0] != '\0') {
        characters += page.substr(0, length);
        page.remove_prefix(length);
        continue;
      }
      if (!page.substr(1).starts_with('[')) break;
      page.remove_prefix(2);
      // The view is stored before the command is skipped, so it begins with the command itself and
      // runs on to the end of the page.
      commands.push_back({characters.size(), page});
      SceneInterpreter::SkipDeferred(page);
    }
  }
};

// --- The page.

void NvsTextWindow::SetPageText(std::string_view text, std::string_view speaker, std::string_view voice) {
  // Only stores the page. Nothing is laid out or drawn until ShowPage.
  text_ = text;
  speaker_ = speaker;
  voice_ = voice;
  seenEmpty_ = false;
}

void NvsTextWindow::ClearPageText() {
  // The reveal is dropped and not finished, since the canvas is wiped below anyway.
  reveal_ = Reveal::kIdle;
  ShowPageCursor(false);
  SetPageText({}, {}, {});
  written_ = 0;
  page_ = {};
  seenFrom_ = seenTo_ = 0;
  NewPage(true);
  showName();
}

void NvsTextWindow::EmptyPage() {
  ClearPageText();
  // Has to come last, because SetPageText resets it on the way.
  seenEmpty_ = true;
}

// Reads the whole text again on each call, finds the lines that hold `from`, and draws those.
// Without a text, or before the window is ready, it does nothing and still returns 0.
int NvsTextWindow::ShowPage(uint32_t characterTime, size_t from) {
  if (revealing()) return 2;
  if (text_.empty() || !ready()) return 0;
  ShowPageCursor(false);
  // The background is fresh before behind_ is made from the canvas below; otherwise the letters of
  // the last page would come back during the reveal.
  NewPage(true);
  showName();
  const Text text(text_);
  page_ = read(text);
  seenTo_ = 0;
  // Goes through the page one windowful after another, so the same lines stand together however
  // the call got here. When the second windowful begins at character 40, `from` = 39 stays in the
  // first and 40 goes on to the second. The last line has a glyph whenever the page has one, so
  // skipping empty lines comes to an end.
  do {
    // Where a page goes on, it needs no lines without text.
    seenFrom_ = seenTo_;
    while (seenFrom_ > 0 && page_.lines()[seenFrom_].from == page_.lines()[seenFrom_].to) ++seenFrom_;
    // At least one line is taken even when it does not fit, so each round gets further.
    seenTo_ = page_.Place(seenFrom_, acrossLines());
  } while (goesOn() && beginOf(seenTo_) <= from);

  // Written aside in either case, so that a page looks the same whether it has appeared slowly or at once.
  const bool slowly = characterTime > 0;
  const Size size{GetWidth(), GetHeight()};
  // Create returns 0 on success. When a surface can't be had, the text is written straight onto
  // the canvas and stands there at once, without a reveal.
  const bool aside = letters_.Create(size.width, size.height, 32, kPlainSurface) == 0 &&
                     (!slowly || (behind_.CreateLike(&canvas(), kPlainSurface) == 0 &&
                                  part_.Create(size.width, size.height, 32, kPlainSurface) == 0));
  write(text, page_, seenFrom_, seenTo_, aside ? letters_ : canvas());
  if (aside && !slowly) canvas().BlendBlt3(&letters_, kOpaque, 0, 0);
  reveal_ = aside && slowly ? Reveal::kWaits : Reveal::kIdle;
  shown_ = 0;
  // Known only after write() has counted the glyphs of the lines that are seen: 40 glyphs at 30 ms
  // take 1200 ms.
  duration_ = characterTime * static_cast<uint32_t>(written_);
  sprite().SetDirty(true);
  return 0;
}

bool NvsTextWindow::ShowRest(uint32_t characterTime) {
  return !revealing() && goesOn() && ShowPage(characterTime, beginOf(seenTo_)) == 0;
}

// An offset in the text without its commands, the same count that ShowPage takes as `from`. 0 also
// stands for a line behind the last glyph.
size_t NvsTextWindow::beginOf(size_t line) const {
  const size_t glyph = line < page_.lines().size() ? page_.lines()[line].from : page_.glyphs.size();
  return glyph == 0 || glyph == page_.glyphs.size() ? 0 : page_.glyphs[glyph].at;
}

// Walks the original text, commands included, but counts only characters, since beginOf() knows
// nothing of commands. The result is a prefix of text_ that can be read as a page again.
std::string_view NvsTextWindow::textSoFar() const {
  std::string_view left = text_;
  for (size_t characters = goesOn() ? beginOf(seenTo_) : text_.size(); !left.empty();) {
    if (left.starts_with(std::string_view("\0[", 2))) {
      left.remove_prefix(2);
      SceneInterpreter::SkipDeferred(left);
      continue;
    }
    if (characters == 0) break;  // only now: ruby is a command behind its text
    // At least one byte, so that the loop gets on where no character can be read.
    const size_t length = std::max<size_t>(characterLength(left, 0), 1);
    left.remove_prefix(length);
    characters -= std::min(characters, length);
  }
  return std::string_view(text_).substr(0, text_.size() - left.size());
}

void NvsTextWindow::showName() {
  if (!namePlate) return;
  namePlate->NewPage(true);
  if (!speaker_.empty()) namePlate->DrawStringAligned(speaker_.view(), kCentred);
  namePlate->Show(IsVisible() && !speaker_.empty());
}

// ShowPage refuses to work during a reveal, so that is ended first. ShowPage also leaves a window
// without text alone, hence the fresh background here. shownFrom() is taken from the old layout
// before the new one replaces it, so the reader keeps the place even when lines now break
// elsewhere.
void NvsTextWindow::RedrawPage() {
  FinishPage();
  if (text_.empty()) NewPage(true);
  ShowPage(0, shownFrom());
}

// --- A text is read, set into lines, and written. Its commands change the fonts, so they run twice.

template <class Work>
void NvsTextWindow::walk(const Text& text, Pass& pass, Work work) {
  // From here on, ruby marks, ruby and line ends that commands ask for go to this pass.
  pass_ = &pass;
  // Both walks must begin with the same fonts, or the glyphs would be drawn in other sizes than
  // they were measured in. The reset at the end keeps fonts chosen by the page from leaking into
  // what is drawn next.
  owner_.ResetFonts();
  const Writing writing(*this);
  std::string_view left = text.characters;
  auto command = text.commands.begin();
  for (bool stopped = false; font_ && !stopped;) {
    const size_t at = text.characters.size() - left.size();
    // Runs all commands that stand at this offset before its character. It also runs once at the
    // end of the text, where ruby over the last character is found.
    for (; !stopped && command != text.commands.end() && command->at == at; ++command) {
      std::string_view record = command->record;
      // The command gets a copy of the view, so the stored record is unchanged for the second
      // walk. A result above 0 ends the page here.
      stopped = owner_.RunDeferred(record) > 0;
    }
    if (stopped || left.empty() || !font_) break;
    // Digits behind a command do not belong to the icon before it.
    const size_t next = command == text.commands.end() ? left.size() : command->at - at;
    const WrittenGlyph glyph = writtenGlyphAt(left.substr(0, next));
    // Texts of scripts may have line ends.
    if (glyph.code == '\n') NewLine();
    // Line ends get no glyph, so `work` sees only what takes up room.
    if (glyph.code != '\n' && glyph.code != '\r') work(glyph, at);
    left.remove_prefix(glyph.length);
  }
  pass_ = nullptr;
  owner_.ResetFonts();
}

PageLayout NvsTextWindow::read(const Text& text) {
  PageLayout page;
  Pass pass{page};
  const bool indented = beginsIndented(text.characters);
  walk(text, pass, [&](const WrittenGlyph& glyph, size_t at) {
    // Blanks that writers indent lines with are there already.
    const bool joined = std::exchange(pass.joined, false), begins = std::exchange(pass.lineBegins, false);
    // The flags are put back so that a whole row of blanks is dropped and not just the first. Such
    // a blank gets no glyph at all, which write() notices by its offset.
    if (glyph.code == kWideBlank && (joined || (begins && indented))) {
      pass.joined = joined;
      pass.lineBegins = begins;
      return;
    }
    // Joining "one" and "two" leaves room for a blank between them, while "one-" and "two" stay
    // close together.
    const bool apart = joined && !page.glyphs.empty() && needsBlankBetween(page.glyphs.back().code, glyph.code);
    page.glyphs.push_back(measured(glyph.text, glyph.code));
    // The link between the walks: write() finds the glyph of a character by this offset.
    page.glyphs.back().at = at;
    if (apart) page.glyphs.back().space = font_->MeasureString(" ").size.width;
  });
  // Lines can be set only now, since ruby and line ends are known only after the whole text has
  // been walked.
  page.SetLines(alongLines(indented));
  return page;
}

void NvsTextWindow::write(const Text& text, PageLayout& page, size_t firstLine, size_t lastLine, DibSurface& target) {
  Pass pass{page, &target, firstLine, lastLine};
  // The lines are broken already; a second break by the window itself would move the text off its
  // places.
  const bool wraps = std::exchange(layout.wrap, false);
  size_t line = 0;
  written_ = 0;
  walk(text, pass, [&](const WrittenGlyph& glyph, size_t at) {
    if (pass.glyph == page.glyphs.size() || page.glyphs[pass.glyph].at != at) return;  // a blank that is left out
    while (pass.glyph >= page.lines()[line].to) ++line;
    // Counted on before the lines are checked, since PutRuby takes pass.glyph as the end of its
    // text, also in lines that are not drawn.
    const int32_t place = page.glyphs[pass.glyph++].place;
    if (line < firstLine || line >= lastLine) return;
    // The pen is set anew for each glyph, so gaps, room for ruby and joined lines need no drawing
    // of their own.
    pen_ = penAt(page.lines()[line], place);
    lineHeight_ = page.lines()[line].height;
    std::string_view character = std::string_view(text.characters).substr(at, glyph.length);
    PutCharacter(character, &target);
    ++written_;
  });
  layout.wrap = wraps;
}

PageGlyph NvsTextWindow::measured(std::string_view text, uint16_t code) const {
  const int32_t height = font_->height();
  Point pen;
  const Rect ink = font_->InkOf(text, &pen);
  // InkOf leaves the pen where the next character would begin, which gives the width in the
  // direction of reading.
  PageGlyph glyph{.code = code, .width = along(pen), .height = height};
  // Wide characters get a square cell, whatever the font says about their width.
  if (layout.centreWide && code > 0xFF) glyph.width = height;
  if (ink.empty()) return glyph;
  // How far the ink passes its cell: in a font 24 high, ink from -3 to 26 gives 3 above and 2
  // below. Negative values mean that it stays inside. In vertical text the cell lies left of the
  // pen, from -24 to 0, so ink that begins at -27 gives 3 below.
  glyph.above = vertical_ ? ink.right : -ink.top;
  glyph.below = vertical_ ? -height - ink.left : ink.bottom - height;
  return glyph;
}

bool NvsTextWindow::beginsIndented(std::string_view text) const {
  const std::string_view first = text.substr(0, characterLength(text, 0));
  // Goes on by whole characters, so that the second byte of a wide one is never taken for a
  // character. An empty text matches nothing.
  for (size_t at = 0; const size_t length = characterLength(indentCharacters, at); at += length)
    if (indentCharacters.compare(at, length, first) == 0) return true;
  return false;
}

int NvsTextWindow::NewLine() {
  if (!pass_) return UiWindow::NewLine();
  // Line ends went into the layout while the text was read, so they do nothing when it is written.
  if (pass_->target) return 0;
  if (joinsLines) {
    pass_->joined = true;
  } else {
    // The height counts only if the line stays empty; otherwise its glyphs decide.
    pass_->page.EndLine(font_ ? font_->height() : 0);
    pass_->lineBegins = true;
  }
  return 0;
}

// --- Where the lines stand in the window.

// How far shadows and outlines reach over the letters.
Border NvsTextWindow::edges() const {
  if (!font_) return {};
  // Measures the empty text with and without its edges. With an offset of -1 and 4 more pixels in
  // width, the edges reach 1 to the left and 3 to the right.
  const TextExtent plain = font_->MeasureString(""), edged = font_->MeasureString("", true);
  const Size more{edged.size.width - plain.size.width, edged.size.height - plain.size.height};
  return {-edged.offset.x, -edged.offset.y, more.width + edged.offset.x, more.height + edged.offset.y};
}

// Ruby may use half of the margins: a window's frame lies outside of them.
PageLayout::Along NvsTextWindow::alongLines(bool indented) const {
  // With margins of 40, text begins at 40 and ruby may begin at 20.
  const int32_t before = vertical_ ? margins_.top : margins_.left,
                behind = vertical_ ? margins_.bottom : margins_.right;
  return {.begin = before,
          .end = lineEnd(),
          .rubyBegin = before / 2,
          .rubyEnd = lineEnd() + behind / 2,
          .gap = layout.characterGap,
          .reserve = layout.wrapReserve,
          .indented = indented,
          .centred = vertical_};
}

PageLayout::Across NvsTextWindow::acrossLines() const {
  const Border edge = edges();
  // Vertical text counts its columns from the right side of the window, so the right margin is
  // where they begin. In a window 200 wide with a left margin of 20 they end at 180.
  return {.begin = vertical_ ? margins_.right : margins_.top,
          .end = vertical_ ? GetWidth() - margins_.left : GetHeight() - margins_.bottom,
          .windowEnd = vertical_ ? GetWidth() : GetHeight(),
          .edge = vertical_ ? edge.left : edge.bottom,
          .space = lineSpace(),
          .leastHeight = layout.minimumLineHeight,
          .ruby = rubyRoom()};
}

// Some reach below their line, by less than an eighth of their height.
int32_t NvsTextWindow::largestLetters() const {
  const PageLayout::Across room = acrossLines();
  // Letters of height h need up to h and an eighth of it, so 90 pixels to the window's end allow
  // 80: 80 + 10.
  return std::max(std::min(room.end - room.begin, (room.windowEnd - room.begin) * 8 / 9), 1);
}

// Turns a layout place into pixels. A column at place 20 in a window 200 wide has its pen at x =
// 181, and its letters lie left of that.
Point NvsTextWindow::penAt(const PageLine& line, int32_t along) const {
  return vertical_ ? Point{GetWidth() + 1 - line.place, along} : Point{along, line.place};
}

// --- Texts beside the page.

Size NvsTextWindow::Measure(std::string_view text) {
  PageLayout page = read(Text(text));
  if (page.glyphs.empty()) return {};
  // Without an end Place takes all lines and never moves them closer, so the natural size comes
  // out.
  const PageLayout::Across room = endless(acrossLines());
  page.Place(0, room);
  int32_t length = 0;
  for (const PageLine& line : page.lines()) length = std::max(length, line.end);
  length -= vertical_ ? margins_.top : margins_.left;
  // Counted from where the page begins and not from the first line, so ruby or tall letters above
  // that line are part of the size.
  const int32_t across = page.lines().back().place + page.lines().back().height - room.begin;
  return vertical_ ? Size{across, length} : Size{length, across};
}

// What reaches over the letters is drawn as well.
void NvsTextWindow::DrawPageAt(std::string_view text, Point offset) {
  if (!ready()) return;
  const Text parts(text);
  PageLayout page = read(parts);
  PageLayout::Across room = endless(acrossLines());
  const Border edge = edges();
  // The first line is moved in by what reaches over it, so that nothing is cut off at the edge of
  // the surface. The offset of the blend takes the same amount back.
  const int32_t over = std::max(page.lines().front().above, 0) + (vertical_ ? edge.right : edge.top);
  room.begin += over;
  page.Place(0, room);
  const PageLine& last = page.lines().back();
  const int32_t depth = last.place + last.height + last.below + room.edge;
  const Size size = vertical_ ? Size{depth, GetHeight()} : Size{GetWidth(), depth};
  if (letters_.Create(size.width, size.height, 32, kPlainSurface) != 0) return;
  // penAt() counts columns from GetWidth(), which has to be that of the surface while the text is
  // written.
  const Size own = std::exchange(size_, size);  // columns begin at its right side
  write(parts, page, 0, page.lines().size(), letters_);
  size_ = own;
  // Lines up the right sides of surface and window: with a depth of 300, a window of 200 and 5
  // pixels over, the picture is moved 95 to the left and ends 5 pixels right of the window's
  // width.
  canvas().BlendBlt3(&letters_, kOpaque, offset.x - (vertical_ ? depth - own.width - over : 0),
                     offset.y - (vertical_ ? 0 : over));
  sprite().SetDirty(true);
}

// --- Ruby.

bool NvsTextWindow::MarkRubyBase() {
  if (!pass_) return false;
  // The same number in both walks: glyphs recorded so far while reading, glyphs passed so far
  // while writing.
  pass_->rubyMark = pass_->target ? pass_->glyph : pass_->page.glyphs.size();
  return true;
}

int NvsTextWindow::PutRuby(std::string_view text) {
  if (!pass_) return 1;
  PageLayout& page = pass_->page;
  const size_t to = pass_->target ? pass_->glyph : page.glyphs.size();
  // The mark is used up, also when the ruby is refused below.
  const size_t from = std::exchange(pass_->rubyMark, {}).value_or(to > 0 ? to - 1 : 0);
  if (!rubyFont_ || !font_ || text.empty()) return 2;
  if (from >= to) return 3;
  if (!pass_->target) {
    // Reading records only which glyphs the ruby covers and how wide its letters are. SetLines
    // later splits it into parts, one for each line that it touches.
    PageRuby& ruby = page.rubies.emplace_back(PageRuby{.from = from, .to = to});
    for (WrittenGlyph glyph; (glyph = writtenGlyphAt(text)).length != 0; text.remove_prefix(glyph.length))
      ruby.letters.push_back(rubyFont_->MeasureString(glyph.text).size.width);
    return 0;
  }
  // Rubies are counted in the order in which they were read, so both walks must refuse the same
  // ones before this point, or all that follow would get the places of others.
  for (const PageRuby::Part& part : page.rubies[pass_->ruby++].parts) {
    const PageLine& line = page.lines()[part.line];
    const int32_t room = line.height - page.HeightBelow(part);
    Point place = penAt(line, part.place);
    (vertical_ ? place.x : place.y) += vertical_ ? rubyRoom() - (room >> 1) : room - rubyRoom();
    // The letters are used up even for lines that are not drawn, since the next part goes on in
    // the same text.
    for (size_t i = 0; i < part.letters; ++i) {
      const WrittenGlyph glyph = writtenGlyphAt(text);
      if (part.line >= pass_->firstLine && part.line < pass_->lastLine)
        rubyFont_->DrawString(pass_->target, place.x, place.y, glyph.text, nullptr, &place);
      (vertical_ ? place.y : place.x) += part.gap;
      text.remove_prefix(glyph.length);
    }
  }
  return 0;
}

// --- How a page appears. The lines count as one long strip, whose front runs along them.

// What belongs to a line: with its ruby, and all that lies beside the text. Letters reach over the ground on which they
// stand, also into lines without any.
Rect NvsTextWindow::bandOf(size_t line) const {
  // The border lies halfway between what hangs down from one line and what rises from the next: at
  // 65 for 60 and 70. Both neighbours work it out from the same pair of lines, so their bands meet
  // without a gap.
  const auto borderBetween = [&](size_t before, size_t after) {
    const PageLine &upper = page_.lines()[before], &lower = page_.lines()[after];
    const int32_t upperEnd = upper.place + upper.height + upper.below;
    const int32_t lowerBegin = lower.place - std::max(lower.ruby ? rubyRoom() : 0, lower.above);
    const int32_t border = (upperEnd + lowerBegin) / 2;
    return vertical_ ? GetWidth() + 1 - border : border;
  };
  // Lines without text never get a turn in the reveal, so their ground goes to the neighbours that
  // have some.
  size_t before = line, after = line + 1;
  while (before > seenFrom_ && lengthOf(before - 1) == 0) --before;
  while (after < seenTo_ && lengthOf(after) == 0) ++after;
  Rect band{0, 0, GetWidth(), GetHeight()};
  if (before > seenFrom_) (vertical_ ? band.right : band.top) = borderBetween(before - 1, line);
  if (after < seenTo_) (vertical_ ? band.left : band.bottom) = borderBetween(line, after);
  return band;
}

int32_t NvsTextWindow::length() const {
  int32_t length = 0;
  for (size_t i = seenFrom_; i < seenTo_; ++i) length += lengthOf(i);
  return length;
}

// Everything before the front is there, and the text fades in over the soft part behind it.
void NvsTextWindow::reveal(int32_t front) {
  int32_t before = 0;  // of the lines that were passed
  for (size_t i = seenFrom_; i < seenTo_; ++i) {
    const int32_t start = page_.lines()[i].begin, length = lengthOf(i);
    // Begins at the last front and not behind its soft part, as those pixels were drawn too faint
    // and are due again.
    const int32_t from = std::max(shown_ - before, 0), to = std::min(front + softFront - before, length);
    const int32_t opaque = front - before;
    before += length;
    if (from >= to) continue;

    Rect area = bandOf(i);
    int32_t& first = vertical_ ? area.top : area.left;
    int32_t& last = vertical_ ? area.bottom : area.right;
    // The first piece of a line keeps the band's own beginning and the last piece its end, so ruby
    // or ink beside the text appears with them.
    if (from > 0) first = start + from;
    if (to < length) last = start + to;
    area = area.intersected(canvas().GetFullRect());
    if (area.empty()) continue;
    // The fading changes alpha in this copy, as letters_ is needed unchanged for the next step.
    part_.Blt(&letters_, area.left, area.top, &area);
    for (int32_t y = area.top; y < area.bottom; ++y) {
      auto* row = reinterpret_cast<uint32_t*>(part_.GetRowPointer(y));
      for (int32_t x = area.left; x < area.right; ++x) {
        // Pixels beside the text take the level of its nearest end.
        const int32_t place = std::clamp((vertical_ ? y : x) - start, 0, length - 1);
        if (place < opaque) continue;
        // With a soft part of 9, the first pixel behind the front gets 9 * 255 / 10 = 229 and the
        // last one 25.
        const int32_t level = (opaque + softFront - place) * kOpaque / (softFront + 1);
        row[x] = (row[x] & 0xFFFFFF) | uint32_t{BlendProduct[row[x] >> 24][ClampByte(level)]} << 24;
      }
    }
    // The ground is put back first; blending the soft part twice over the same pixels would make
    // it too dark or too bright.
    canvas().Blt(&behind_, area.left, area.top, &area);
    canvas().BlendBlt3(&part_, kOpaque, area.left, area.top, &area);
    sprite().InvalidateImageRect(area);
  }
  shown_ = std::max(front, 0);
}

int NvsTextWindow::Tick(uint32_t now) {
  // The clock starts with the first tick, so time spent on laying the page out is not taken from
  // the reveal.
  if (reveal_ == Reveal::kWaits) {
    reveal_ = Reveal::kRuns;
    start_ = now;
    return 0;
  }
  if (reveal_ != Reveal::kRuns) return 0;
  // Unsigned, so the difference stays right when the clock wraps around.
  const uint32_t elapsed = now - start_;
  // Also catches a duration of 0, by which the line below would divide.
  if (elapsed >= duration_) {
    FinishPage();
    return 0;
  }
  // At half the time, 300 pixels with a soft part of 20 give 320 / 2 - 20 = 140. The product needs
  // 64 bits.
  reveal(static_cast<int32_t>((int64_t{length()} + softFront) * elapsed / duration_) - softFront);
  return 0;
}

bool NvsTextWindow::FinishPage() {
  if (!revealing()) return false;
  reveal(length());
  reveal_ = Reveal::kIdle;
  return true;
}

// --- The mark behind it.

void NvsTextWindow::AddPageCursor(DibSurface* picture, int32_t cells, uint32_t cellTime, Point place) {
  // Held by pointer, since a running animation keeps the address of the strip while the vector may
  // grow.
  auto cursor = std::make_unique<PageCursor>();
  cursor->place = place;
  cursor->strip.UseSurface(picture, {.cells = cells,
                                     .interval = cellTime,
                                     .loopMode = ImageStrip::kBackAndForth,
                                     .sprite = &sprite(),
                                     .endMode = 2,
                                     .blend = true});
  if (cursor->strip.Ready()) cursor->size = {picture->GetWidth() / cells, picture->GetHeight()};
  cursors_.push_back(std::move(cursor));
}

void NvsTextWindow::SelectPageCursor(size_t index) {
  if (index >= cursors_.size() || index == cursor_) return;
  // The mark is taken away and begun again, because its place depends on the size of the chosen
  // picture.
  const bool shown = blinking_.get() != nullptr;
  ShowPageCursor(false);
  cursor_ = index;
  ShowPageCursor(shown);
}

// Behind the last line, on its ground or, when it is low, from its top on; else where there is room for it in any case.
Point NvsTextWindow::placeOf(const PageCursor& cursor) const {
  // Free means inside the window and off the text of every line that is seen.
  const auto isFree = [&](Point place) {
    const Rect area = Rect::at(place.x, place.y, cursor.size.width, cursor.size.height);
    for (size_t i = seenFrom_; i < seenTo_; ++i) {
      const PageLine& line = page_.lines()[i];
      const Point begin = penAt(line, line.begin);
      const Rect text = vertical_ ? Rect{begin.x - line.height, begin.y, begin.x, line.end}
                                  : Rect{begin.x, begin.y, line.end, begin.y + line.height};
      if (!area.intersected(text).empty()) return false;
    }
    return Rect{0, 0, GetWidth(), GetHeight()}.contains(area);
  };
  if (seenFrom_ == seenTo_) return cursor.place;
  const PageLine& line = page_.lines()[seenTo_ - 1];
  const Point end = penAt(line, line.end);
  // Negative when the mark is larger than the line; `behind` then begins above the line's top.
  const int32_t room = line.height - (vertical_ ? cursor.size.width : cursor.size.height);
  const Point behind = vertical_ ? Point{end.x - line.height + room / 2, end.y} : Point{end.x, end.y + room};
  const bool inLine = line.end + (vertical_ ? cursor.size.height : cursor.size.width) <= lineEnd();
  if (inLine && isFree(behind)) return behind;
  return inLine && isFree(end) ? end : cursor.place;
}

void NvsTextWindow::ShowPageCursor(bool on) {
  // An animation that has ended by itself counts as off, since the weak pointer is empty then.
  if (on == (blinking_.get() != nullptr) || cursor_ >= cursors_.size()) return;
  if (!on) {
    blinking_->Cancel();  // which takes it away
    blinking_.reset();
    return;
  }
  PageCursor& cursor = *cursors_[cursor_];
  const Point place = placeOf(cursor);
  cursor.strip.MoveTo(place.x, place.y, false);
  blinking_ = CellAnimation::Begin(tasks_, &cursor.strip, nullptr, {});
}

// --- As an object of the screen.

// A framed window without text is a hole in the picture, unless a scene wants it so.
void NvsTextWindow::Show(bool visible) {
  if (visible && text_.empty() && !seenEmpty_) return;
  UiWindow::Show(visible);
  if (namePlate) namePlate->Show(visible && !speaker_.empty());
}

void NvsTextWindow::SetOpacity(uint8_t opacity) {
  UiWindow::SetOpacity(opacity);
  if (namePlate) namePlate->SetOpacity(opacity);
}

void NvsTextWindow::ReleaseResources(bool keepPlace) {
  // Comes before the cursors are freed, since the animation works on a strip that belongs to one
  // of them.
  ShowPageCursor(false);
  cursors_.clear();
  reveal_ = Reveal::kIdle;
  page_ = {};
  seenFrom_ = seenTo_ = 0;
  SetPageText({}, {}, {});
  UiWindow::ReleaseResources(keepPlace);
}

int NvsTextWindow::SetWindowColor(uint8_t tint, uint32_t color, uint8_t alpha, bool redraw) {
  if (namePlate) namePlate->SetWindowColor(tint, color, alpha, redraw);
  // The window is told not to redraw, since RedrawPage does it together with the text.
  const int result = UiWindow::SetWindowColor(tint, color, alpha, false);
  if (result == 0 && redraw) RedrawPage();
  return result;
}

}  // namespace vn
