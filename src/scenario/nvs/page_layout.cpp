/*
 * Breaks measured glyphs into lines, spreads ruby over its text, and finds where each line stands.
 * Glyphs, rubies and line ends have to be complete before SetLines, which sets places along the
 * lines; Place then sets those across them, for as many lines as one window holds, and can be
 * called again for the rest. Breaking a line uses an estimate of the room that ruby needs, and
 * placeRuby fixes the ruby once the lines are known.
 */
#include "scenario/nvs/page_layout.h"

#include <algorithm>
#include <numeric>
#include <span>

namespace vn {

namespace {

// What ruby that is longer than its text keeps free on both sides, so that it is read apart from the next.
int32_t roomAround(std::span<const int32_t> letters) { return letters.front() / 4; }

// Letters of ruby over a part of the text: spread over it, or sticking out on both sides.
PageRuby::Part spread(std::span<const int32_t> letters, int32_t begin, int32_t span) {
  // Three letters of 10 over 60 pixels leave 30 free: gaps of 30 / 4 = 7, and the first letter 8
  // behind the beginning. Over 20 pixels they stick out by 5 on each side and keep 2 more free, so
  // the part begins at -7 and is 34 wide.
  const int32_t width = std::accumulate(letters.begin(), letters.end(), 0), free = span - width;
  const auto count = static_cast<int32_t>(letters.size());
  const int32_t gap = std::max(free, 0) / (count + 1), gaps = gap * (count - 1);
  const int32_t around = free < 0 ? roomAround(letters) : 0;
  return {.letters = letters.size(),
          .place = begin + (free - gaps) / 2 - around,
          .gap = gap,
          .width = width + gaps + 2 * around,
          .around = around};
}

// Moves the ruby of a line apart where it would stand on its neighbours, each as little as possible.
void moveApart(std::span<PageRuby::Part* const> parts, int32_t begin, int32_t end) {
  // Parts that touch, with the sum of the places each would like for the group's beginning; their
  // mean moves them least.
  struct Group {  // side by side
    int64_t places = 0;
    int32_t count = 1;
    int32_t place() const { return static_cast<int32_t>(places / count); }
  };
  std::vector<Group> groups;
  int32_t width = 0;  // of those before
  for (const PageRuby::Part* part : parts) {
    // Without the widths before it, each part has the place at which the whole row would begin, so
    // parts overlap exactly when these places fall. Two parts 20 wide at 0 and 10 give 0 and -10,
    // are joined at -5, and end up at -5 and 15.
    groups.push_back({part->place - width});
    width += part->width;
    for (size_t last; (last = groups.size() - 1) > 0 && groups[last - 1].place() > groups[last].place();) {
      groups[last - 1].places += groups[last].places;
      groups[last - 1].count += groups[last].count;
      groups.pop_back();
    }
  }
  // A row wider than its room begins at `begin` and runs over the end.
  const int32_t latest = std::max(begin, end - width);
  width = 0;
  for (const Group& group : groups) {
    for (int32_t i = 0; i < group.count; ++i, parts = parts.subspan(1)) {
      parts[0]->place = std::clamp(group.place(), begin, latest) + width;
      width += parts[0]->width;
    }
  }
}

}  // namespace

int32_t PageLayout::widthOf(const PageRuby& ruby, int32_t gap) const {
  // Begins one gap short, as there are gaps only between glyphs.
  int64_t width = -gap;
  for (size_t i = ruby.from; i < ruby.to; ++i)
    width += int64_t{gap} + glyphs[i].width + (i == ruby.from ? 0 : glyphs[i].space);
  return static_cast<int32_t>(std::clamp<int64_t>(width, 0, INT32_MAX));
}

// What has ruby stays in one line when that has room for it.
void PageLayout::tieCharacters(const Along& room) {
  // A blank left for a joined line end is a place to break, whatever the characters beside it.
  for (size_t i = 1; i < glyphs.size(); ++i)
    glyphs[i].tie = glyphs[i].space > 0 ? Tie::kNone : tieBetween(glyphs[i - 1].code, glyphs[i].code);
  for (const PageRuby& ruby : rubies) {
    if (widthOf(ruby, room.gap) > room.end - room.begin) continue;
    for (size_t i = ruby.from + 1; i < ruby.to; ++i) glyphs[i].tie = Tie::kWord;
  }
}

// Where the character would stand: ruby that begins over it may stray from its text by half a letter, and else the text
// moves with it.
int32_t PageLayout::makeRoom(size_t at, int32_t place, const Along& room, int32_t& rubyEnd) const {
  // The search needs rubies in the order of their text, which is how they are read.
  const auto first = std::ranges::lower_bound(rubies, at, {}, &PageRuby::from);
  for (auto ruby = first; ruby != rubies.end() && ruby->from == at; ++ruby) {
    const int32_t width = widthOf(*ruby, room.gap);
    if (width > room.end - room.begin) continue;
    const PageRuby::Part part = spread(ruby->letters, place, width);
    // With the last ruby ending at 100, a new one at 90 and letters of 10, the text moves by 100 -
    // 90 - 5 = 5; moveApart settles the other 5 later.
    const int32_t moved = std::max(rubyEnd - part.place - (ruby->letters.front() + 1) / 2, 0);
    place += moved;
    rubyEnd = std::max(part.place + moved, rubyEnd) + part.width;
  }
  return place;
}

void PageLayout::SetLines(Along room) {
  if (!rubies.empty()) {  // at the ends nothing stands beside it
    // spread() adds free room around long ruby, which would otherwise keep it from reaching the
    // very ends.
    room.rubyBegin -= roomAround(rubies.front().letters);
    room.rubyEnd += roomAround(rubies.front().letters);
  }
  tieCharacters(room);
  lines_ = {PageLine{.begin = room.begin}};
  int32_t begin = room.begin, place = begin, rubyEnd = room.rubyBegin;
  const auto endLine = [&](size_t at) {
    lines_.back().to = at;
    lines_.push_back({.from = at, .begin = begin});
    place = begin;
    rubyEnd = room.rubyBegin;
  };
  auto end = ends_.begin();
  for (size_t i = 0; i < glyphs.size(); ++i) {
    // Several ends before one glyph make empty lines, which take the height given with the end.
    // Ends behind the last glyph make none.
    for (; end != ends_.end() && end->before == i; ++end) {
      if (lines_.back().from == i) lines_.back().height = end->height;
      endLine(i);
    }
    const size_t stop = end == ends_.end() ? glyphs.size() : end->before;
    size_t next = i;
    // Gives the line breaker this glyph and those behind it, one with each call, up to the next
    // fixed line end.
    const auto follow = [&]() -> NextCharacter {
      if (next == stop) return {.end = true};
      const PageGlyph& glyph = glyphs[next];
      return {.width = glyph.width + (next++ == i ? 0 : room.gap + glyph.space), .tie = glyph.tie};
    };

    PageGlyph& glyph = glyphs[i];
    const bool first = lines_.back().from == i;
    // A copy, so that the old value stands if the glyph goes to the next line and is set there
    // again.
    int32_t ownEnd = rubyEnd;
    glyph.place = makeRoom(i, place + (first ? 0 : glyph.space), room, ownEnd);
    const bool rubyBegins = ownEnd != rubyEnd;
    if (!first && !isBlank(glyph.code) &&
        ((rubyBegins && ownEnd > room.rubyEnd) ||
         lineEndsBefore(glyph.place, begin, room.end - room.reserve * glyph.height, room.end, follow))) {
      // Only here is it known how much room ruby needs: what its text is tied to goes with it to the next line.
      size_t from = i;
      while (rubyBegins && from > lines_.back().from && glyphs[from].tie != Tie::kNone) --from;
      // If all of the line is tied together, it breaks right before this glyph.
      if (from == lines_.back().from) from = i;
      endLine(from);
      // Goes back to the first glyph of the new line. That one is never broken off again, so the
      // loop gets on.
      i = from - 1;
      continue;
    }
    rubyEnd = ownEnd;
    place = glyph.place + glyph.width + room.gap;
    // Later lines begin behind the first character: one of 24 at 40 with a gap of 2 indents them
    // to 66.
    if (i == 0 && room.indented) begin = place;
  }
  lines_.back().to = glyphs.size();
  measureLines(room.centred);
  placeRuby(room);
}

void PageLayout::measureLines(bool centred) {
  for (PageLine& line : lines_) {
    const std::span characters = std::span(glyphs).subspan(line.from, line.to - line.from);
    line.end = line.begin;
    for (const PageGlyph& glyph : characters) {
      line.height = std::max(line.height, glyph.height);
      // Blanks at the end of a line do not count as text.
      if (!isBlank(glyph.code)) line.end = glyph.place + glyph.width;
    }
    // A second round, since the height of the line must be final. Smaller letters stand on its
    // ground, or in its middle when centred, so a glyph of 24 in a line of 32 may rise 8 before it
    // passes the top.
    for (const PageGlyph& glyph : characters) {
      const int32_t room = line.height - glyph.height, under = centred ? room / 2 : 0;
      line.above = std::max(line.above, glyph.above - (room - under));
      line.below = std::max(line.below, glyph.below - under);
    }
  }
}

void PageLayout::placeRuby(const Along& room) {
  std::vector<std::vector<PageRuby::Part*>> inLine(lines_.size());
  for (PageRuby& ruby : rubies) {
    // Where empty lines begin at the same glyph, this finds the last of them, which holds it.
    const auto lineOf = [&](size_t glyph) {
      return static_cast<size_t>(std::ranges::upper_bound(lines_, glyph, {}, &PageLine::from) - lines_.begin() - 1);
    };
    // Each line gets as much of it as of the text below.
    std::span<const int32_t> left = ruby.letters;
    size_t characters = ruby.to - ruby.from;
    for (size_t from = ruby.from; from < ruby.to && !left.empty();) {
      const size_t line = lineOf(from), to = std::min(ruby.to, lines_[line].to);
      // Rounded up: 5 letters over 1 + 3 glyphs are split into 2 and 3, and the last line gets
      // whatever is left.
      const size_t letters = (left.size() * (to - from) + characters - 1) / characters;
      const int32_t begin = glyphs[from].place, span = glyphs[to - 1].place + glyphs[to - 1].width - begin;
      PageRuby::Part part = spread(left.first(letters), begin, span);
      part.line = line;
      const int32_t most = room.rubyEnd - room.rubyBegin, tooMuch = part.width - most;
      if (tooMuch > 0 && letters > 1) {
        // Pushes the letters together, if need be over each other: 7 pixels too many among 4
        // letters take 3 from each gap.
        part.gap -= (tooMuch + static_cast<int32_t>(letters) - 2) / static_cast<int32_t>(letters - 1);
        part.width = most;
      }
      ruby.parts.push_back(part);
      lines_[line].ruby = true;
      left = left.subspan(letters);
      characters -= to - from;
      from = to;
    }
  }
  // Pointers are taken only now, since adding parts may move those that are there already.
  for (PageRuby& ruby : rubies)
    for (PageRuby::Part& part : ruby.parts) inLine[part.line].push_back(&part);
  for (const auto& parts : inLine) {
    moveApart(parts, room.rubyBegin, room.rubyEnd);
    for (PageRuby::Part* part : parts) {
      // The free room has done its work in moveApart; place and width are now those of the letters
      // alone.
      part->place += part->around;
      part->width -= 2 * part->around;
    }
  }
}

// The tallest glyph that the ruby overlaps, or 0 if there is none; PutRuby lowers the ruby by what
// is missing to the line's height.
int32_t PageLayout::HeightBelow(const PageRuby::Part& ruby) const {
  int32_t height = 0;
  for (size_t i = lines_[ruby.line].from; i < lines_[ruby.line].to; ++i) {
    const PageGlyph& glyph = glyphs[i];
    const bool below = glyph.place < ruby.place + ruby.width && glyph.place + glyph.width > ruby.place;
    if (below) height = std::max(height, glyph.height);
  }
  return height;
}

size_t PageLayout::Place(size_t first, const Across& room) {
  constexpr int32_t kClear = 2;  // between ruby and the line above
  // By how many pixels a line would pass the end; zero or less when it fits.
  const auto missingFor = [&](const PageLine& line, int32_t place, int32_t edge) {
    return place + line.height - std::min(room.end, room.windowEnd - line.below - edge);
  };
  // As there is room for them usually, and as close as they can stand.
  std::vector<int32_t> closest;
  int32_t usual = 0, close = 0;
  size_t last = first;
  for (; last < lines_.size(); ++last) {
    PageLine& line = lines_[last];
    const bool opens = last == first;
    const int32_t space = opens ? room.begin : room.space;
    const int32_t needed =
        std::max(line.ruby ? room.ruby : 0, line.above) + (opens ? 0 : std::max(lines_[last - 1].below, 0));
    // The usual gap: wide enough for the spacing, the least line height, ruby and what reaches
    // over, whichever asks for most.
    const int32_t gap =
        std::max({space, space + room.leastHeight - line.height, line.ruby ? room.ruby + kClear : 0, needed});
    // Lines may move together down to 1 pixel if nothing lies between them, and the first one up
    // by a quarter of the margin.
    const int32_t least = std::max(needed, opens ? gap - room.begin / 4 : 1);
    close += std::min(gap, least);
    // A line is left for the next window only if it does not fit even at its closest. The first is
    // always taken.
    if (!opens && missingFor(line, close, 0) > 0) break;
    line.place = usual + gap;
    closest.push_back(close);
    usual = line.place + line.height;
    close += line.height;
  }
  const int32_t slack = lines_[last - 1].place - closest.back();
  // If usual gaps are too wide, all lines give way in proportion: with a slack of 20 and 10
  // missing, a line with 8 to spare moves by 4. Something is missing only where there is slack, so
  // the division never meets 0.
  const int32_t missing = std::min(missingFor(lines_[last - 1], lines_[last - 1].place, room.edge), slack);
  for (size_t i = first; i < last && missing > 0; ++i)
    lines_[i].place -= (lines_[i].place - closest[i - first]) * missing / slack;
  return last;
}

}  // namespace vn
