/*
 * Shows pages in an NvsTextWindow and judges them by the pixels on its canvas. The page text
 * carries commands as binary records; the window hands each to its PageOwner, here the fixture
 * itself, whose RunDeferred calls back into the window or changes the fonts that it writes with.
 * Tests compare boxes around the ink, or whole canvases, with places computed from margins of 20
 * and 17, letters of 26 pixels and ruby of 13. The last tests compose random pages and check that
 * every piece is painted, and feed damaged pages, which must merely be survived.
 */
#include "scenario/nvs/nvs_text_window.h"

#include <map>
#include <random>

#include "display/pictures.h"
#include "objects/compositor/draw_stage.h"
#include "objects/text/text_scan.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

// Commands of these tests: a letter and a text, or numbers in it.
std::string command(char letter, const std::string& text = {}) {
  // A record is a zero, a bracket, a length, the letter and its text. The length counts its own 4
  // bytes and the letter, but not the two bytes before it: command('n') has the length 5 and takes
  // 7 bytes.
  ByteWriter record;
  record.text({"\0[", 2});
  record.u32(static_cast<uint32_t>(5 + text.size()));
  record.u8(static_cast<uint8_t>(letter));
  record.text(text);
  return std::string(asText(record.data()));
}
std::string command(char letter, std::initializer_list<int32_t> numbers) {
  // Numbers follow the letter as 4 bytes each, as RunDeferred reads them back for 's' and 'c'.
  ByteWriter text;
  for (const int32_t number : numbers) text.i32(number);
  return command(letter, std::string(asText(text.data())));
}
// The mark must come before the base text and the ruby after it, since PutRuby sets its letters
// over what was written since the mark.
std::string ruby(const std::string& text, const std::string& above) {
  return command('m') + sjis(text) + command('r', sjis(above));
}

// The window is the last of the larger members because it is built from tasks and game.images and
// points to the fonts and the stage; being destroyed first, it never outlives them.
struct TextWindowTest : testing::Test, PageOwner {
  TextWindowTest() {
    font.SetFont(26, false, false, sjis("ＭＳ ゴシック"));
    small.SetFont(13, false, false, sjis("ＭＳ ゴシック"));
    screen.Create(640, 480, 32, kPlainSurface);
    stage.SetTarget(&screen, true);
    create({400, 140});
  }
  // Tests call this again for a window of another size. A failed assertion leaves only this
  // function, not the test.
  void create(Size size) {
    window.SetWindowColor(1, 0, 0, false);
    ASSERT_EQ(window.Create({&stage.mainList, 10}, size, {20, 20}, &font, &small), 0);
    window.SetMargins({20, 17, 20, 0}, false);
  }

  // Takes back what the commands 's' and 'c' changed, so that one page's size and colour don't
  // reach the next. The small font has no size command and needs only its colour.
  void ResetFonts() override {
    font.SetHeight(26);
    font.textColor = small.textColor = 0xFFFFFF;
  }
  // The text begins at the record's length here, with the zero and the bracket already gone. The
  // record is cut off its front, so the window goes on behind it. An empty record gives -4 and an
  // unknown letter 1.
  int RunDeferred(std::string_view& text) override {
    ByteReader record(asBytes(text));
    const std::string_view rest = asText(record.bytes(record.u32() - 4));
    // A damaged length may reach beyond the text, and removing more than there is would be
    // undefined.
    text.remove_prefix(std::min(text.size(), rest.size() + 4));
    if (rest.empty()) return -4;
    switch (rest[0]) {
      case 'n':
        return window.NewLine();
      case 'm':
        window.MarkRubyBase();
        return 0;
      case 'r':
        // The answer is kept for the test instead of returned, so a refused ruby doesn't stop the
        // page.
        rubyResult = window.PutRuby(rest.substr(1));
        return 0;
      case 's':
        // Letters larger than the window allows are reduced; compose() does the same sum to know
        // the real size.
        font.SetHeight(std::min(ByteReader(asBytes(rest.substr(1))).i32(), window.largestLetters()));
        return 0;
      case 'c':
        font.textColor = small.textColor = ByteReader(asBytes(rest.substr(1))).u32();
        return 0;
      default:
        return 1;
    }
  }

  // The time is in milliseconds for each character; 0 shows the page at once.
  void show(const std::string& text, uint32_t time = 0) {
    window.SetPageText(text, {}, {});
    EXPECT_EQ(window.ShowPage(time), 0);
  }
  // The box around everything written below a row, or in a part of the window.
  Rect ink(const Rect& area) {
    // The box starts inside out, so the first pixel found sets all four sides. Right and bottom
    // lie one behind the last pixel, and an area without ink gives an empty Rect.
    Rect box{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (int32_t y = area.top; y < area.bottom; ++y) {
      for (int32_t x = area.left; x < area.right; ++x) {
        if (window.canvas().GetPixel(x, y) >> 24 == 0) continue;
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + 1), std::max(box.bottom, y + 1)};
      }
    }
    return box.left == INT32_MAX ? Rect() : box;
  }
  Rect ink() { return ink(window.canvas().GetFullRect()); }
  std::vector<uint32_t> pixels() {
    std::vector<uint32_t> all;
    const Rect whole = window.canvas().GetFullRect();
    for (int32_t y = 0; y < whole.bottom; ++y)
      for (int32_t x = 0; x < whole.right; ++x) all.push_back(window.canvas().GetPixel(x, y));
    return all;
  }

  GameFixture game;
  GlyphFont font{game.platform->fonts()}, small{game.platform->fonts()};
  DibSurface screen;
  DrawStage stage;
  TaskList tasks;
  NvsTextWindow window{*this, tasks, game.images};
  int rubyResult = -1;
};

// Lines begin 30 pixels below each other, 17 below the upper border.
Rect lineArea(int32_t line) { return {0, 17 + 30 * line, 400, 17 + 30 * line + 28}; }

// Twenty characters at 50 ms take 1000 ms, counted from the first Tick and not from ShowPage:
// begun at 1000, the page is complete at 2000.
TEST_F(TextWindowTest, RevealsPixelByPixel) {
  const std::string text = sjis("あいうえおかきくけこさしすせそたちつてと");  // 20 characters in two lines
  show(text);
  const std::vector<uint32_t> whole = pixels();
  const Rect first = ink(lineArea(0)), second = ink(lineArea(1));
  EXPECT_GT(second.width(), 100);

  window.softFront = 20;
  show(text, 50);
  // A second page is refused while the first one is still appearing.
  EXPECT_EQ(window.ShowPage(50), 2);  // one after the other
  EXPECT_EQ(window.characterCount(), 20);
  window.Tick(1000);
  EXPECT_TRUE(ink().empty());
  int64_t before = 0;
  for (uint32_t now = 1016; now < 2000; now += 16) {
    window.Tick(now);
    // Both lines together are some 20 * 26 = 520 pixels, about 8 for a tick of 16 ms. The limit of
    // 60 leaves room for the white between letters, which the box crosses in one leap.
    const int64_t length = ink(lineArea(0)).width() + ink(lineArea(1)).width();
    EXPECT_GE(length, before) << now;
    EXPECT_LE(length - before, 60) << now;
    before = length;
    // At 1496 nearly half the time is over, so twice the length must be close to the whole.
    const bool half = now == 1496, inSecond = !ink(lineArea(1)).empty();
    EXPECT_TRUE(!half || std::abs(2 * length - first.width() - second.width()) < 80) << length;
    EXPECT_TRUE(!inSecond || ink(lineArea(0)) == first);
  }
  // The last tick of the loop was at 1992, just before the end.
  EXPECT_TRUE(window.revealing());
  window.Tick(2000);
  EXPECT_FALSE(window.revealing());
  EXPECT_EQ(pixels(), whole);

  show(text, 50);
  // True means that there was something left to finish, so the second call gives false.
  EXPECT_TRUE(window.FinishPage());  // before its first frame
  EXPECT_FALSE(window.FinishPage());
  EXPECT_EQ(pixels(), whole);

  // Also on a coloured window, with soft letters and their edges over each other.
  font.edgeMode = kOutlineEdge;
  window.SetWindowColor(0, 0x106EA8, 140, false);
  show(text);
  const std::vector<uint32_t> colored = pixels();
  EXPECT_NE(colored, whole);
  // Half transparent pixels that were blended twice would differ from the page drawn at once.
  show(text, 50);
  window.FinishPage();
  EXPECT_EQ(pixels(), colored);
}

TEST_F(TextWindowTest, LinesBreakAsIfThereWereNoCommands) {
  // 12 characters fit into a line, and a mark.
  show(sjis("あいうえおかきくけこさ") + ruby("酢", "す") + sjis("。"));
  EXPECT_TRUE(ink(lineArea(1)).empty());
  // Eleven characters and 酢 fill the line. A 。 may still hang on to it, while せ goes to the next
  // one, and the records between them take no room.
  show(sjis("あいうえおかきくけこさ") + ruby("酢", "す") + sjis("せ"));
  EXPECT_FALSE(ink(lineArea(1)).empty());
  show(sjis("あ") + command('n') + command('n') + sjis("い"));
  EXPECT_TRUE(ink(lineArea(1)).empty());
  EXPECT_FALSE(ink(lineArea(2)).empty());
}

// Continued lines start one character further in, at 20 + 26 = 46, if the page opens with one of
// indentCharacters. A space that the text already has there must not be added to the indent.
TEST_F(TextWindowTest, IndentsWhatBeginsWithABracket) {
  window.indentCharacters = sjis("（「");
  const std::string opening = sjis("「あいうえおかきくけこさしすせそ」");
  show(opening);
  EXPECT_GE(ink(lineArea(1)).left, 46);
  const std::vector<uint32_t> byItself = pixels();
  show(sjis("「あいうえおかきくけこさ") + command('n') + sjis("　しすせそ」"));  // as writers do it by hand
  EXPECT_EQ(pixels(), byItself);
  show(sjis("あいうえおかきくけこさしすせそ"));
  EXPECT_LT(ink(lineArea(1)).left, 40);
}

// Checks where ruby stands, how far it pushes the line down and what happens when it is wider than
// its base. Each page is laid out anew, so the pages don't influence each other.
TEST_F(TextWindowTest, RubyStandsOverItsTextAndMakesRoom) {
  const std::string before = sjis("ああああ") + command('n');
  show(before + sjis("漢字の上"));
  const Rect plain = ink({0, 45, 400, 140});
  show(before + ruby("漢字", "かんじ") + sjis("の上"));
  EXPECT_EQ(rubyResult, 0);
  const Rect above = ink({0, 44, 400, 58});
  // 漢字 is 52 pixels wide and begins at 20, so its middle is at 46.
  EXPECT_NEAR((above.left + above.right) / 2.0, 20 + 26, 3);
  EXPECT_EQ(ink().bottom, plain.bottom + 11);  // a part of the space was there already
  EXPECT_EQ(ink(lineArea(0)).bottom, (show(before), ink().bottom));

  // Longer than its text: no letter stands on another, and both sides stick out alike.
  show(sjis("ああ") + ruby("志", "こころざし") + sjis("ああ"));
  // Five letters of 13 are 65 pixels over a base of 26. The base is the third character, with its
  // middle at 20 + 2.5 * 26 = 85.
  const Rect wide = ink({0, 0, 400, 17});
  EXPECT_NEAR((wide.left + wide.right) / 2.0, 20 + 2.5 * 26, 3);
  EXPECT_GT(wide.width(), 55);

  // Two of them are read apart: between a bar at the first one's end and another at the next one's begin.
  show(sjis("ああ") + ruby("闇", "ああああ│") + ruby("光", "│ああああ"));
  // Only columns with more than 11 pixels of ink in height are taken, which finds the bars. In
  // neighbouring cells they would be 13 apart, so more than 16 proves a gap.
  std::vector<int32_t> bars;
  for (int32_t x = 0; x < 400; ++x)
    if (ink({x, 0, x + 1, 17}).height() > 11) bars.push_back(x);
  ASSERT_GE(bars.size(), 2u);
  EXPECT_GT(bars.back() - bars.front(), 16);

  // It keeps away from the window's frame: its text moves, or goes on to the next line.
  const std::string spell = ruby("魔法", "アンチ・マジック・ウォール");
  // The ruby has 13 letters, 169 pixels over a base of 52, and sticks out by 58 on either side. At
  // the start of a line it begins 10 pixels from the frame, so the base moves from 20 to 68.
  // Behind ten characters it would end at about 390, too near the frame at 400, and goes to the
  // next line with its base.
  const Rect top{0, 0, 400, 16}, text{0, 17, 400, 45};
  show(spell + sjis("だ"));
  EXPECT_NEAR(ink(top).left, 10, 2);
  EXPECT_NEAR(ink(text).left, 10 + (13 * 13 - 52) / 2, 8);
  show(sjis("ああああああああああ") + spell);
  EXPECT_TRUE(ink(top).empty());
  EXPECT_GT(ink().bottom, 70);
  show(sjis("ああああああああああ「") + spell);
  EXPECT_LT(ink({0, 17, 400, 43}).right, 20 + 10 * 26) << "the bracket goes with it";

  // A base without any text gives 3. Once the page is done there is no mark, so PutRuby gives 1,
  // and a new mark is refused.
  show(command('m') + command('r', "a") + sjis("あ"));
  EXPECT_EQ(rubyResult, 3);
  EXPECT_EQ(window.PutRuby("a"), 1);
  EXPECT_FALSE(window.MarkRubyBase());
}

TEST_F(TextWindowTest, LargerLettersMakeTheirLineHigher) {
  show(sjis("ああ") + command('s', {40}) + sjis("大") + command('n') + sjis("い"));
  // The area ends at 20 + 2 * 26 = 72 and so holds only the two small letters of the first line.
  const Rect first = ink({0, 0, 72, 140});
  EXPECT_GT(first.top, 28);  // small letters stand on the line of the large one
  EXPECT_GT(ink({0, 60, 400, 140}).top, 60);
}

TEST_F(TextWindowTest, TheMarkStandsBehindTheTextUntilThePageGoes) {
  // Three cells of 30 by 20, all red, so it doesn't matter which of them is showing.
  DibSurface cells;
  cells.Create(90, 20, 32, kPlainSurface);
  cells.FillArgb(0xFFFF0000);
  cells.setHasAlpha(true);
  // The first mark has a place of its own for pages that leave no room behind the text; the second
  // has none.
  window.AddPageCursor(&cells, 3, 100, {365, 100});
  window.AddPageCursor(&cells, 3, 100, {0, 0});
  // The mark is painted by a task, so the tasks must run before the canvas is read.
  const auto seen = [&](Point place) {
    tasks.Tick(now());
    return window.canvas().GetPixel(place.x, place.y) == 0xFFFF0000;
  };
  show(sjis("あい"));
  window.ShowPageCursor(true);
  EXPECT_TRUE(seen({20 + 52 + 5, 17 + 20}));
  window.SelectPageCursor(1);
  EXPECT_TRUE(seen({20 + 52 + 5, 17 + 20}));
  window.ShowPageCursor(false);
  EXPECT_FALSE(seen({20 + 52 + 5, 17 + 20}));

  window.SelectPageCursor(0);
  show(sjis("あいうえお") + command('n') + command('s', {12}) + sjis("い"));  // it covers no letter of the line above
  window.ShowPageCursor(true);
  // The second line begins at 47. Standing on the foot of letters of 12 pixels, a mark of 20 would
  // start at about 39 and cover the line above; it is moved down instead.
  EXPECT_TRUE(seen({20 + 12 + 5, 17 + 30 + 2}) && !seen({20 + 12 + 5, 17 + 26}));
  // Thirteen characters end at 20 + 13 * 26 = 358, and a mark of 30 would pass the margin at 380.
  // So it appears at the place given for it, 365, 100.
  show(sjis("あいうえおかきくけこさ酢。"));  // no room
  window.ShowPageCursor(true);
  EXPECT_TRUE(seen({375, 105}));
  // A new page takes the mark away without a call of ShowPageCursor.
  show(sjis("あい"));
  EXPECT_FALSE(seen({375, 105}) || seen({20 + 52 + 5, 17 + 20}));
}

TEST_F(TextWindowTest, TheMarkGoesBackAndForth) {
  DibSurface cells;
  cells.Create(40, 10, 32, kPlainSurface);
  for (int32_t cell = 0; cell < 4; ++cell) {
    const Rect area = Rect::at(cell * 10, 0, 10, 10);
    // Each cell carries its number plus one in the lowest byte, from which the loop below reads it
    // back.
    cells.FillArgb(0xFF000000 | static_cast<uint32_t>(cell + 1), &area);
  }
  cells.setHasAlpha(true);
  window.AddPageCursor(&cells, 4, 100, {0, 0});
  // A wide space leaves no ink, so the box found afterwards is that of the mark alone.
  show(sjis("　"));
  window.ShowPageCursor(true);
  tasks.Tick(now());
  const Rect mark = ink();
  std::string seen;
  for (int i = 0; i < 9; ++i) {
    tasks.Tick(now());
    seen += std::to_string((window.canvas().GetPixel(mark.left, mark.top) & 0xFF) - 1);
    sleepFor(100);
  }
  // A round has seven steps, 0 1 2 3 2 1 0, so the first cell stands for two steps where the
  // rounds meet.
  EXPECT_EQ(seen, "012321001");
}

// Tails reach into the next line, also when that has no text.
TEST_F(TextWindowTest, NothingIsCutFromLetters) {
  const std::string large = command('s', {40}) + "gjpqy" + command('s', {26});
  for (const bool vertical : {false, true}) {
    create(vertical ? Size{140, 400} : Size{400, 140});
    window.SetVertical(vertical, true);
    const std::string face = sjis(vertical ? "@ＭＳ Ｐゴシック" : "ＭＳ Ｐゴシック");
    font.SetFaceName(face);
    const auto across = [&] {
      // The first 60 pixels along the line are left out: the characters of the other lines end at
      // 46, so only the large letters are measured.
      const Rect letters = ink(vertical ? Rect{0, 60, 140, 400} : Rect{60, 0, 400, 140});
      return vertical ? letters.width() : letters.height();
    };
    show(large);
    const int64_t whole = across();
    EXPECT_GT(whole, 20);
    for (const char* next : {"　", "あ", ""}) {
      show(large + command('n') + sjis(next) + command('n') + sjis("い"));
      EXPECT_EQ(across(), whole) << next;
    }
  }
}

TEST_F(TextWindowTest, ColumnsRunFromRightToLeft) {
  window.SetVertical(true, true);
  window.SetMargins({20, 10, 20, 10}, true);
  // After 100 ms at 40 ms each, two and a half characters are out, all in the first column, whose
  // left side is at 400 - 20 - 26 = 354.
  show(sjis("あいうえおかき"), 40);  // 3 to a column
  window.Tick(0);
  window.Tick(100);
  const Rect beginning = ink();
  EXPECT_GT(beginning.left, 350);
  window.FinishPage();
  EXPECT_LT(ink().left, 350);
  EXPECT_GT(ink().height(), 70);
  show(ruby("漢字", "かんじ"));
  // Ruby stands to the right of its column and so reaches into the margin, which begins at 380.
  EXPECT_GT(ink().right, 381);
}

TEST_F(TextWindowTest, MeasuresAndDrawsTextsBesideThePage) {
  const std::string text = sjis("あいう") + command('n') + sjis("えお");
  // Three characters are 78 wide. Two lines are 30 + 26 = 56 high, since the last has no gap below
  // it.
  EXPECT_EQ(window.Measure(text), (Size{78, 56}));
  EXPECT_EQ(window.Measure(command('n')), Size());
  window.joinsLines = true;
  // Joining drops the line break and the wide space that indents the next line, which leaves 5 *
  // 26 = 130.
  EXPECT_EQ(window.Measure(sjis("あいう") + command('n') + sjis("　えお")), (Size{130, 26}));
  // Between Latin words the break becomes a space, before あ it becomes nothing: 5 + 1 + 2 halves
  // of 13 and one whole character.
  EXPECT_EQ(window.Measure("Don't" + command('n') + "go" + command('n') + sjis("あ")), (Size{8 * 13 + 26, 26}));
  window.joinsLines = false;
  // The margins are added to the place, so the text begins at 50, 57 and its ink a little further
  // in.
  window.DrawPageAt(text, {30, 40});
  const Rect drawn = ink();
  EXPECT_NEAR(drawn.left, 52, 3);
  EXPECT_NEAR(drawn.top, 59, 3);
}

// --- Whatever meets on a page, all of it is seen.

struct EveryWord : TextWindowTest {
  // A character or a word, whose letters have a colour of their own.
  struct Piece {
    uint32_t color;
    std::string letters;
    int32_t size;  // 0: ruby
  };
  std::vector<Piece> pieces;
  std::string text;
  Dice dice{20};

  std::string pick(std::initializer_list<const char*> from) {
    return sjis(from.begin()[dice.number(0, static_cast<int32_t>(from.size()) - 1)]);
  }
  void write(const std::string& letters, int32_t size) {
    // The added index keeps colours apart that would repeat after a hundred pieces, so a pixel's
    // colour names its piece.
    const auto color = static_cast<uint32_t>(0x010101 * (pieces.size() % 100 + 100) + pieces.size());
    pieces.push_back({color, letters, size});
    // Ruby is only noted here; compose() writes its command behind the base.
    if (size) text += command('c', {static_cast<int32_t>(color)}) + letters;
  }
  // Needs the window in its final size and direction, because largestLetters() decides how large
  // the letters will really be.
  void compose() {
    pieces.clear();
    text.clear();
    int32_t size = 26;
    if (dice.chance(30)) write(sjis("「"), size);
    for (int i = dice.number(1, 60); i > 0; --i) {
      if (dice.chance(5)) {
        size = dice.chance(30) ? 26 : dice.number(8, 130);
        text += command('s', {size});
        size = std::min(size, window.largestLetters());
      }
      if (dice.chance(8)) text += command('n');
      if (dice.chance(8)) text += sjis("　");
      const std::string word = pick({"私", "達", "は",   "心", "細",    "い",   "鬱",    "、",
                                     "。", "」", "……",   "――", "1/200", "Ａ４", "don't", "supercalifragilistic",
                                     "g",  "ょ", "！？", "@1", "（",    "憂鬱"});
      const bool hasRuby = dice.chance(25);
      if (hasRuby) text += command('m');
      write(word, size);
      if (!hasRuby) continue;
      write(pick({"わたし", "たち", "こころ", "ぼそ", "・", "ゆううつ", "こころざしをもつ", "yj,"}), 0);
      // The colour is set just before the ruby, which is painted with the colour that holds when
      // its record is reached.
      text += command('c', {static_cast<int32_t>(pieces.back().color)}) + command('r', pieces.back().letters);
    }
  }
  // The pixels that letters paint by themselves.
  int64_t pixelsOf(const Piece& piece) {
    // Changes the fixture's own fonts, so it may be used only when the page has been painted and
    // counted.
    GlyphFont& its = piece.size ? font : small;
    const std::string face = its.faceName().substr(its.faceName().starts_with('@'));
    its.SetFont(piece.size ? piece.size : 13, its.bold(), false, window.vertical() ? "@" + face : face);
    its.SetEscapement(window.vertical() ? 2700 : 0);
    int64_t count = 0;
    for (size_t at = 0; const size_t length = writtenGlyphAt(piece.letters, at).length; at += length) {
      const TextUnit unit = textUnitAt(writtenGlyphAt(piece.letters, at).text, 0);
      const SharedGlyph glyph = its.GetGlyph(unit.code, unit.kind == TextUnit::kIcon, false);
      if (glyph) count += std::ranges::count(glyph->coverage, 255);
    }
    return count;
  }
};

TEST_F(EveryWord, IsSeenOnce) {
  DibSurface icons;
  icons.Create(64, 64, 8, kPlainSurface);
  for (int32_t y = 0; y < 64; ++y) std::fill_n(icons.GetRowPointer(y), 64, uint8_t{255});
  game.make("game.txt", "");
  ASSERT_EQ(icons.SaveImage(game.images, "ICONS.BMP", 0), 0);
  ASSERT_EQ(font.LoadIconSet(game.images, "ICONS.BMP", 2, 24, 24, 3), 0);
  for (int round = 0; round < 200; ++round) {
    const bool vertical = dice.chance(25);
    window.SetVertical(false, false);
    const std::string face = pick({"ＭＳ ゴシック", "ＭＳ Ｐゴシック", "IPAGothic"});
    font.SetFont(26, dice.chance(30), false, face);
    small.SetFont(13, font.bold(), false, face);
    const bool edged = dice.chance(30);
    for (GlyphFont* each : {&font, &small}) {
      // Hard glyphs paint with the pure text colour. Soft ones would blend into colours that
      // belong to no piece.
      each->SetGlyphFormat(kHardGlyphs);
      each->edgeMode = edged ? kOutlineEdge : kNoEdge;
    }
    create(vertical ? Size{300, 400} : Size{870, 138});
    window.SetMargins(vertical ? Border{0, 20, 17, 20} : Border{40, 17, 40, 0}, false);
    window.layout.characterGap = font.bold() ? -1 : 0;
    window.indentCharacters = dice.chance(50) ? sjis("「") : "";
    window.SetVertical(vertical, true);
    compose();

    // Counts the pixels of each colour over all pages of the text, as a piece may stand on any of
    // them.
    std::map<uint32_t, int32_t> painted;
    window.SetPageText(text, {}, {});
    ASSERT_EQ(window.ShowPage(0), 0);
    int32_t pages = 0;
    do {
      // A page that made no progress would otherwise keep the loop running for ever.
      ASSERT_LT(++pages, 70);
      for (const uint32_t pixel : pixels())
        if (pixel >> 24) ++painted[pixel & 0xFFFFFF];
    } while (window.ShowRest(0));
    for (const Piece& piece : pieces) {
      // Letters may touch each other, and more so their outlines.
      const int64_t all = pixelsOf(piece), seen = painted[piece.color];
      EXPECT_TRUE(seen <= all && seen >= all * (edged ? 4 : 9) / 10)
          << round << ": " << toUtf8(piece.letters) << ' ' << piece.size << ": " << seen << " of " << all << ", "
          << toUtf8(face) << (vertical ? " in columns" : "");
    }
  }
}

TEST_F(TextWindowTest, DamagedPagesDoNoHarm) {
  const std::string good = sjis("「あい@1う@@") + ruby("漢字", "かんじ") + command('n') + command('s', {40}) +
                           sjis("　えおあいうえおかきくけこ。」");
  window.indentCharacters = sjis("「");
  std::mt19937 dice(7);
  for (int round = 0; round < 1500; ++round) {
    // At least one byte is kept, since the next line divides by the size.
    std::string text = good.substr(0, 1 + dice() % good.size());
    // One change in four writes a zero, the byte that begins a record, so that lengths and letters
    // are damaged often too.
    for (int i = 0; i < 3; ++i) text[dice() % text.size()] = static_cast<char>(dice() % 4 ? dice() : 0);
    show(text, round % 3 ? 0 : 10);
    window.Tick(static_cast<uint32_t>(round));
    window.Tick(static_cast<uint32_t>(round + 50));
    window.FinishPage();
    window.Measure(text);
  }
}

}  // namespace
}  // namespace vn
