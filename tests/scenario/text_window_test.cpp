#include "scenario/nvs/nvs_text_window.h"

#include <random>

#include "objects/compositor/draw_stage.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

// Commands of these tests: a letter and a text.
std::string command(char letter, const std::string& text = {}) {
  ByteWriter record;
  record.text({"\0[", 2});
  record.u32(static_cast<uint32_t>(5 + text.size()));
  record.u8(static_cast<uint8_t>(letter));
  record.text(text);
  return std::string(asText(record.data()));
}
std::string ruby(const std::string& text, const std::string& above) {
  return command('m') + sjis(text) + command('r', sjis(above));
}

struct TextWindowTest : testing::Test, PageOwner {
  TextWindowTest() {
    font.SetFont(26, false, false, sjis("ＭＳ ゴシック"));
    small.SetFont(13, false, false, sjis("ＭＳ ゴシック"));
    screen.Create(640, 480, 32, kPlainSurface);
    stage.SetTarget(&screen, true);
    create({400, 140});
  }
  void create(Size size) {
    window.SetWindowColor(1, 0, 0, false);
    ASSERT_EQ(window.Create({&stage.mainList, 10}, size, {20, 20}, &font, &small), 0);
    window.SetMargins({20, 17, 20, 0}, false);
  }

  void ResetFonts() override {
    ++passes;
    font.SetHeight(26);
  }
  int RunDeferred(std::string_view& text) override {
    ByteReader record(asBytes(text));
    const std::string_view rest = asText(record.bytes(record.u32() - 4));
    text.remove_prefix(std::min(text.size(), rest.size() + 4));
    if (rest.empty()) return -4;
    switch (rest[0]) {
      case 'n':
        return window.NewLine();
      case 'm':
        window.MarkRubyBase();
        return 0;
      case 'r':
        rubyResult = window.PutRuby(rest.substr(1));
        return 0;
      case 'b':
        font.SetHeight(40);
        return 0;
      default:
        return 1;
    }
  }

  void show(const std::string& text, uint32_t time = 0) {
    window.SetPageText(text, {}, {});
    EXPECT_EQ(window.ShowPage(time, true), 0);
  }
  // The box around everything written below a row, or in a part of the window.
  Rect ink(const Rect& area) {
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
  int passes = 0, rubyResult = -1;
};

// Lines begin 30 pixels below each other, 17 below the upper border.
Rect lineArea(int32_t line) { return {0, 17 + 30 * line, 400, 17 + 30 * line + 28}; }

TEST_F(TextWindowTest, RevealsPixelByPixel) {
  const std::string text = sjis("あいうえおかきくけこさしすせそたちつてと");  // 20 characters in two lines
  show(text);
  const std::vector<uint32_t> whole = pixels();
  const Rect first = ink(lineArea(0)), second = ink(lineArea(1));
  EXPECT_GT(second.width(), 100);

  window.softFront = 20;
  show(text, 50);
  EXPECT_EQ(window.ShowPage(50, true), 2);  // one after the other
  EXPECT_EQ(window.characterCount(), 20);
  window.Tick(1000);
  EXPECT_TRUE(ink().empty());
  int64_t before = 0;
  for (uint32_t now = 1016; now < 2000; now += 16) {
    window.Tick(now);
    const int64_t length = ink(lineArea(0)).width() + ink(lineArea(1)).width();
    EXPECT_GE(length, before) << now;
    EXPECT_LE(length - before, 60) << now;
    before = length;
    const bool half = now == 1496, inSecond = !ink(lineArea(1)).empty();
    EXPECT_TRUE(!half || std::abs(2 * length - first.width() - second.width()) < 80) << length;
    EXPECT_TRUE(!inSecond || ink(lineArea(0)) == first);
  }
  EXPECT_TRUE(window.revealing());
  window.Tick(2000);
  EXPECT_FALSE(window.revealing());
  EXPECT_EQ(pixels(), whole);

  show(text, 50);
  EXPECT_TRUE(window.FinishPage());  // before its first frame
  EXPECT_FALSE(window.FinishPage());
  EXPECT_EQ(pixels(), whole);
}

TEST_F(TextWindowTest, LinesBreakAsIfThereWereNoCommands) {
  // 12 characters fit into a line, and a mark.
  show(sjis("あいうえおかきくけこさ") + ruby("酢", "す") + sjis("。"));
  EXPECT_TRUE(ink(lineArea(1)).empty());
  show(sjis("あいうえおかきくけこさ") + ruby("酢", "す") + sjis("せ"));
  EXPECT_FALSE(ink(lineArea(1)).empty());
  show(sjis("あ") + command('n') + command('n') + sjis("い"));
  EXPECT_TRUE(ink(lineArea(1)).empty());
  EXPECT_FALSE(ink(lineArea(2)).empty());
  EXPECT_EQ(passes, 9);
}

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

TEST_F(TextWindowTest, RubyStandsOverItsTextAndMakesRoom) {
  const std::string before = sjis("ああああ") + command('n');
  show(before + sjis("漢字の上"));
  const Rect plain = ink({0, 45, 400, 140});
  show(before + ruby("漢字", "かんじ") + sjis("の上"));
  EXPECT_EQ(rubyResult, 0);
  const Rect above = ink({0, 44, 400, 58});
  EXPECT_NEAR((above.left + above.right) / 2.0, 20 + 26, 3);
  EXPECT_EQ(ink().bottom, plain.bottom + 11);  // a part of the space was there already
  EXPECT_EQ(ink(lineArea(0)).bottom, (show(before), ink().bottom));

  // Longer than its text: no letter stands on another, and both sides stick out alike.
  show(sjis("ああ") + ruby("志", "こころざし") + sjis("ああ"));
  const Rect wide = ink({0, 0, 400, 17});
  EXPECT_NEAR((wide.left + wide.right) / 2.0, 20 + 2.5 * 26, 3);
  EXPECT_GT(wide.width(), 55);

  show(command('m') + command('r', "a") + sjis("あ"));
  EXPECT_EQ(rubyResult, 3);
  EXPECT_EQ(window.PutRuby("a"), 1);
  EXPECT_FALSE(window.MarkRubyBase());
}

TEST_F(TextWindowTest, LargerLettersMakeTheirLineHigher) {
  show(sjis("ああ") + command('b') + sjis("大") + command('n') + sjis("い"));
  const Rect first = ink({0, 0, 72, 140});
  EXPECT_GT(first.top, 28);  // small letters stand on the line of the large one
  EXPECT_GT(ink({0, 60, 400, 140}).top, 60);
}

TEST_F(TextWindowTest, TheMarkStandsBehindTheTextUntilThePageGoes) {
  DibSurface cells;
  cells.Create(90, 20, 32, kPlainSurface);
  cells.FillArgb(0xFFFF0000);
  cells.setHasAlpha(true);
  window.AddPageCursor(&cells, 3, 100, {365, 100});
  window.AddPageCursor(&cells, 3, 100, {0, 0});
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
  show(sjis("あいうえおかきくけこさ酢。"));  // no room
  window.ShowPageCursor(true);
  EXPECT_TRUE(seen({375, 105}));
  show(sjis("あい"));
  EXPECT_FALSE(seen({375, 105}) || seen({20 + 52 + 5, 17 + 20}));
}

TEST_F(TextWindowTest, ColumnsRunFromRightToLeft) {
  window.SetVertical(true, true);
  window.SetMargins({20, 10, 20, 10}, true);
  show(sjis("あいうえおかき"), 40);  // 3 to a column
  window.Tick(0);
  window.Tick(100);
  const Rect beginning = ink();
  EXPECT_GT(beginning.left, 350);
  window.FinishPage();
  EXPECT_LT(ink().left, 350);
  EXPECT_GT(ink().height(), 70);
  show(ruby("漢字", "かんじ"));
  EXPECT_GT(ink().right, 381);
}

TEST_F(TextWindowTest, MeasuresAndDrawsTextsBesideThePage) {
  const std::string text = sjis("あいう") + command('n') + sjis("えお");
  EXPECT_EQ(window.Measure(text), (Size{78, 56}));
  EXPECT_EQ(window.Measure(command('n')), Size());
  window.joinsLines = true;
  EXPECT_EQ(window.Measure(sjis("あいう") + command('n') + sjis("　えお")), (Size{130, 26}));
  window.joinsLines = false;
  window.DrawPageAt(text, {30, 40});
  const Rect drawn = ink();
  EXPECT_NEAR(drawn.left, 52, 3);
  EXPECT_NEAR(drawn.top, 59, 3);
}

TEST_F(TextWindowTest, DamagedPagesDoNoHarm) {
  const std::string good = sjis("「あい@1う@@") + ruby("漢字", "かんじ") + command('n') + command('b') +
                           sjis("　えおあいうえおかきくけこ。」");
  window.indentCharacters = sjis("「");
  std::mt19937 dice(7);
  for (int round = 0; round < 1500; ++round) {
    std::string text = good.substr(0, 1 + dice() % good.size());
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
