// Sets a page of a scene into lines: which characters stand in which, where the ruby goes, and how many lines a window
// has room for. All of it is numbers along and across the lines, so that columns need no code of their own. The text
// window reads the characters into it as their fonts measure them, and writes them where it says.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "platform/line_breaking.h"

namespace vn {

struct PageGlyph {
  size_t at = 0;  // in the text
  uint16_t code = 0;
  int32_t width = 0, height = 0;
  int32_t above = 0, below = 0;  // how far its picture reaches over that height
  int32_t space = 0;             // before it, unless it begins a line
  // What SetLines finds.
  Tie tie = Tie::kNone;  // to the character before
  int32_t place = 0;     // along the line
};

struct PageRuby {
  size_t from = 0, to = 0;       // over these characters
  std::vector<int32_t> letters;  // their widths
  // What SetLines finds: a part for each line in which those characters stand.
  struct Part {
    size_t line = 0, letters = 0;
    int32_t place = 0, gap = 0, width = 0;  // gap: between the letters
    int32_t around = 0;                     // that it has kept free on both sides
  };
  std::vector<Part> parts;
};

struct PageLine {
  size_t from = 0, to = 0;  // its characters
  int32_t begin = 0, end = 0;
  int32_t height = 0, above = 0, below = 0;  // as those of the characters
  bool ruby = false;
  int32_t place = 0;  // across the lines
};

class PageLayout {
 public:
  std::vector<PageGlyph> glyphs;
  std::vector<PageRuby> rubies;  // as they begin

  // Before the next character. The height is that of the letters which hold there, for a line without any.
  void EndLine(int32_t height) { ends_.push_back({glyphs.size(), height}); }

  struct Along {
    int32_t begin = 0, end = 0;          // of the lines
    int32_t rubyBegin = 0, rubyEnd = 0;  // ruby may stick out of them up to here
    int32_t gap = 0;                     // between characters
    int32_t reserve = 0;                 // letters at the end that must be tied to those before
    bool indented = false;               // by the first character
    bool centred = false;                // small letters stand in the middle of their line, not on its ground
  };
  void SetLines(Along room);
  const std::vector<PageLine>& lines() const { return lines_; }
  int32_t HeightBelow(const PageRuby::Part& ruby) const;  // of the letters over which it reaches

  struct Across {
    int32_t begin = 0, end = 0;  // of the text
    int32_t windowEnd = 0;       // letters may stick out of it up to here
    int32_t edge = 0;            // around letters, which is seen when there is room for it
    int32_t space = 0;           // between lines
    int32_t leastHeight = 0;     // of a line
    int32_t ruby = 0;            // what it needs over a line
  };
  // Gives the lines from `first` on their places, as many as there is room for, which then stand a little closer when
  // that helps: the first one that is left. There is always room for one.
  size_t Place(size_t first, const Across& room);

 private:
  struct LineEnd {
    size_t before = 0;
    int32_t height = 0;
  };
  void tieCharacters(const Along& room);
  int32_t widthOf(const PageRuby& ruby, int32_t gap) const;  // of what it stands over
  int32_t makeRoom(size_t at, int32_t place, const Along& room, int32_t& rubyEnd) const;
  void measureLines(bool centred);
  void placeRuby(const Along& room);

  std::vector<LineEnd> ends_;
  std::vector<PageLine> lines_;
};

}  // namespace vn
