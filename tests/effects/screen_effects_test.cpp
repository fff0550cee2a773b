// What lies over both pages: weather, noise, shaking and the staff roll.
#include "effects/effect_page.h"
#include "effects/layer/staff_layout.h"
#include "platform/encoding.h"
#include "platform/log.h"

namespace vn {
namespace {

// The pages are 64 by 32. A reference from nodes is to the live list, so it changes with the
// effects, and after SwapStage the same call reads the other stage.
class ScreenEffects : public EffectPage {
 protected:
  ScreenEffects() : EffectPage({64, 32}) {}
  const std::vector<DrawListEntry>& nodes(StageCanvas& canvas) { return canvas.GetStage()->mainList.entries(); }
  int visible(StageCanvas& canvas) {
    const auto& all = nodes(canvas);
    return static_cast<int>(std::count_if(all.begin(), all.end(), [](auto& entry) { return entry.node->IsVisible(); }));
  }
};

TEST_F(ScreenEffects, WeatherCrossesBothPages) {
  for (int i = 0; i < 8; ++i) store("SYS\\PAPER_" + std::to_string(i) + ".YMG", {48, 3}, 0xFFFFFF);
  for (int i = 0; i < 3; ++i) store("SYS\\GR_LT" + std::to_string(i) + ".YMG", {3, 2}, 0xFFFFFF);  // below its frames
  for (int i = 0; i < 5; ++i) store("SYS\\SNOW_" + std::to_string(i) + ".YMG", {2, 2}, 0xFFFFFF);
  for (const char* name : {"paper", "light", "snow", "rain"}) {
    // The first word is the number of pieces. Each piece has a node on both pages, of which just
    // the one on the shown page is visible.
    LayerEffect* weather = begin(name, {20, 1000, 100, 1, "0.1", 1, 0});
    ASSERT_TRUE(weather) << name;
    ASSERT_EQ(nodes(*page).size(), 20u) << name;
    EXPECT_EQ(nodes(*next).size(), 20u) << name;
    EXPECT_EQ(visible(*page), 20) << name;
    EXPECT_EQ(visible(*next), 0) << name;
    const Rect before = nodes(*page)[0].node->GetDestRect();
    // The weather moves in steps of 80 ms: nothing has moved after 79, and one more brings the
    // step.
    tick(79);
    EXPECT_EQ(nodes(*page)[0].node->GetDestRect(), before) << name;
    tick(1);
    EXPECT_NE(nodes(*page)[0].node->GetDestRect(), before) << name;
    page->SwapStage(next.get());
    control(weather, {1, 1, 0});  // now as ever: the page that is shown
    EXPECT_EQ(visible(*page), 20) << name;
    EXPECT_EQ(visible(*next), 0) << name;
    for (int i = 0; i < 60; ++i) tick(80);  // some wait above the screen to fall once more
    // The stop word lets the pieces on the screen go on, while those outside it may no longer be
    // visible.
    control(weather, {0});
    for (const DrawListEntry& each : nodes(*page)) {
      const Rect& place = each.node->GetDestRect();
      EXPECT_TRUE(!each.node->IsVisible() || (place.bottom > 0 && place.top < 32)) << name;
    }
    // The bound of 1000 steps makes a piece that never leaves fail the test instead of hanging it.
    for (int i = 0; i < 1000 && !tasks.empty(); ++i) tick(80);
    EXPECT_TRUE(tasks.empty()) << name;  // all have left
    EXPECT_TRUE(nodes(*page).empty()) << name;
    page->SwapStage(next.get());
  }
}

TEST_F(ScreenEffects, WeatherBeginsWithOneUnlessItIsScattered) {
  ASSERT_TRUE(begin("rain", {50, 1000, 100, 0, {}, 1, 1}));
  EXPECT_EQ(visible(*page), 1);
  // At one in five hundred a step, about 86 in 100 of the 49 waiting pieces have begun after 1000
  // steps, which makes some 43 with the first, so the bound of 30 leaves room for luck.
  for (int i = 0; i < 1000; ++i) tick(80);
  EXPECT_GT(visible(*page), 30);  // one in five hundred steps begins each
  tasks.Clear();
  EXPECT_EQ(nodes(*page).size(), 0u);
  // Refused in turn: no pieces at all, snow without its pictures, and more pieces than can be
  // made. Rain needs no pictures, as the start above shows.
  const struct {
    const char* name;
    int32_t count;
    int code;
  } refused[] = {{"rain", 0, 1}, {"snow", 5, 3}, {"rain", 0x7FFFFFFF, 4}};
  for (const auto& each : refused) {
    EXPECT_FALSE(begin(each.name, {each.count, 0, 0, 1, {}, 1, 1}));
    EXPECT_EQ(code, each.code) << each.name;
  }
  page->SetNextCanvas(nullptr);
  std::string told;
  // Keeps just the last line told, and listens only while it is in scope.
  const LogListener listener([&](Level, const std::string& line) { told = line; });
  EXPECT_FALSE(begin("rain", {5, 0, 0, 1, {}, 1, 1}));
  EXPECT_NE(told.find("PairCanvas"), told.npos) << told;
  EXPECT_EQ(code, 2);
  EXPECT_TRUE(tasks.empty());
}

TEST_F(ScreenEffects, ThePageMayGo) {
  store("SYS\\NOISE.YMG", {5, 3});
  ASSERT_TRUE(begin("rain", {50, 1000, 100, 1, {}, 1, 1}));
  ASSERT_TRUE(begin("noise", {255, 10, 1, 1}));
  // The effects outlive both canvases here and have to end by themselves at the next tick.
  page.reset();
  next.reset();
  tick(100);
  EXPECT_TRUE(tasks.empty());
}

TEST_F(ScreenEffects, NoiseRunsThroughItsPicture) {
  EXPECT_FALSE(begin("noise", {255, 10, 1, 0}));
  EXPECT_EQ(code, 3);
  store("SYS\\NOISE.YMG", {5, 3});
  LayerEffect* noise = begin("noise", {255, 10, 1, 0});
  // The picture is 5 by 3, so a pixel read as yyxx gives an index from 0 to 14. The noise runs
  // through these in order, row after row of the screen: 3, 2 is place 2 * 64 + 3 = 131, which
  // lies 11 after the first in the round of 15.
  const auto place = [&](int32_t x, int32_t y) {
    const uint32_t at = pixel(x, y);
    return (at >> 8) * 5 + (at & 0xFF);
  };
  const uint32_t first = place(0, 0);
  EXPECT_EQ(place(17, 0), (first + 17) % 15);
  EXPECT_EQ(place(3, 2), (first + 2 * 64 + 3) % 15);
  bool changes = false;
  // A new frame may begin at the same index by chance, so five are tried.
  for (int i = 0; i < 5; ++i) {
    tick(100);
    changes = changes || place(0, 0) != first;
  }
  EXPECT_TRUE(changes);
  control(noise, {0, 1});
  EXPECT_EQ(pixel(0, 0), 0x0000FFu);
  EXPECT_EQ(visible(*next), 1);
}

TEST_F(ScreenEffects, AQuakeMovesWhateverTheBackgroundShows) {
  const auto room = picture({64, 32});
  DrawStage& stage = *page->GetStage();
  stage.SetBackgroundImage(room.get(), 0, 0, true);
  // Four half-turns in a second: a quarter of a turn after an eighth of it.
  const std::vector<ArgValue> once{4, 16, 0, 1000, "1", 1, 1, 0, 0};
  ASSERT_TRUE(begin("quake", once));
  tick(0);
  EXPECT_EQ(pixel(30, 10), 0x000A1Eu);
  tick(125);
  // The picture has gone 16 to the right: column 30 shows what was at 14, and column 15 is bare
  // background. The stage's own offset stays 0 all the while.
  EXPECT_EQ(pixel(30, 10), 0x000A0Eu);
  EXPECT_EQ(pixel(15, 10), 0x0000FFu);
  EXPECT_EQ(stage.backgroundOffset(), Point());
  tick(875);
  EXPECT_EQ(pixel(30, 10), 0x000A1Eu);
  EXPECT_TRUE(tasks.empty());

  const Rect part{0, 0, 32, 16};
  // Now the background is prepared from a part of the picture, and the quake has to move that as
  // well: what was at 30 turns up at 46. Clearing the tasks halfway puts it back.
  stage.PrepareBackground(0, 0, 64, 32, &part);
  const uint32_t still = pixel(30, 10);
  ASSERT_TRUE(begin("quake", once));
  tick(0);
  tick(125);
  EXPECT_EQ(pixel(46, 10), still);
  tasks.Clear();
  EXPECT_EQ(pixel(30, 10), still);

  // With no duration it runs until the stop word and then for 500 ms more: still there after 499,
  // gone one later.
  LayerEffect* endless = begin("quake", {500, 16, 0, 0, {}, 0, 1, 0, 0});
  tick(0);
  tick(700);
  control(endless, {0});
  tick(499);
  EXPECT_FALSE(tasks.empty());
  tick(1);
  EXPECT_TRUE(tasks.empty());
}

// --- The staff roll.

class StaffRoll : public ScreenEffects {
 protected:
  void SetUp() override {
    ScreenEffects::SetUp();
    store("SYS\\LOGO.YMG", {20, 10}, 0xFF0000);
  }
  // Writes the text in the encoding and with the line ends of a game file, then reads it into
  // layout, which puts its sprites on the page's stage. Gives 0 or the number of the error.
  int read(const std::string& text) {
    std::string file;
    for (const char c : sjis(text)) file += c == '\n' ? "\r\n" : std::string(1, c);
    game.make("ROLL.TXT", file);
    return layout.Read(game.services, "ROLL.TXT", page->GetStage());
  }
  StaffLayout layout;
};

TEST_F(StaffRoll, LayoutsFollowTheirRules) {
  ASSERT_EQ(read(R"(
// nobody reads this
/* nor this */ text 0,0,"x"
/* deeper
*/
*/
init 60000,"BGM\END.OGG"
layout 4,0
gtext 1,5,"SYS\LOGO.YMG"
layout 100,2
gtext ,7,"SYS\LOGO.YMG"  and what follows
 ( layout 0 , 1 )
gtext 0,,"SYS\LOGO.YMG"
grp 3,4,"SYS\LOGO.YMG"
laygrp 2,,5,6,7
gtext 0,8,"SYS\LOGO.YMG"
grp 3,,,9,8,100
egrp 1
end 30,2000,1000,0)"),
            0);
  // The logo is 20 by 10. Mode 0 adds the indent, 4 + 1 = 5; mode 2 ends at the given column, 100
  // - 20 = 80; mode 1 centres, (64 - 20) / 2 = 22. Heights add up, 5 + 7 = 12, and an empty field
  // counts as 0.
  const auto place = [&](size_t i) { return Point{layout.lines[i]->sprite.GetX(), layout.lines[i]->y}; };
  ASSERT_EQ(layout.lines.size(), 4u);
  EXPECT_EQ(place(0), (Point{5, 5}));
  EXPECT_EQ(place(1), (Point{80, 12}));
  EXPECT_EQ(place(2), (Point{22, 12}));
  // The place of the last line, the space that end gives, and the height of the logo.
  EXPECT_EQ(layout.length, 20 + 30 + 10);
  EXPECT_EQ(layout.duration, 60000u);
  EXPECT_EQ(layout.music, "BGM\\END.OGG");
  EXPECT_EQ(layout.pause, 2000u);
  EXPECT_FALSE(layout.endsItself);
  ASSERT_EQ(layout.pictures.size(), 2u);
  // The 2 of laygrp shifts what follows it: the second picture begins at 20 + 2 = 22, which ends
  // the first, and egrp closes it at 20 + 1 + 2 = 23.
  const StaffPicture &first = *layout.pictures[0], &second = *layout.pictures[1];
  EXPECT_EQ(first.to, (Point{3, 4}));
  EXPECT_EQ(first.start, 12);
  EXPECT_EQ(first.end, 22);  // where the next one begins
  EXPECT_EQ(second.from, (Point{3, 0}));
  EXPECT_EQ(second.to, (Point{9, 8}));
  EXPECT_EQ(second.opacity, 100);
  EXPECT_EQ(second.end, 20 + 1 + 2);
  EXPECT_EQ(second.fadeIn, 5u);
}

// A colour that stands in the place of the size is no size.
TEST_F(StaffRoll, LettersHaveASensibleSize) {
  ASSERT_EQ(read("text ,\"A\"\nfont ,0xFFFFFF\ntext ,\"A\"\nfont ,-2147483648\ntext ,\"A\"\nfont ,-48\ntext ,\"A\""),
            0);
  const auto height = [&](size_t line) { return layout.lines[line]->picture.GetHeight(); };
  EXPECT_EQ(height(1), height(0));
  EXPECT_EQ(height(2), height(0));
  // -48 is taken as a size, unlike the two before it, which fall back to the first height.
  EXPECT_GT(height(3), height(0) * 3 / 2);
}

// The good first line comes before the bad one, so its sprite has to be off the stage again after
// the failure.
TEST_F(StaffRoll, ABadLayoutLeavesNothing) {
  const struct {
    const char* text;
    int code;
  } cases[] = {
      {"what", 11},      {"font 24", 4},   {"text 1,2", 5},           {"text \"x\"", 5},  // without its commas
      {"text ,\"\"", 6}, {"gtext 1,2", 7}, {"gtext 1,2,\"NONE\"", 8}, {"grp 1,2,x", 9},  {"grp 1,2,\"NONE\"", 10}};
  for (const auto& each : cases) {
    EXPECT_EQ(read(std::string("gtext 0,0,\"SYS\\LOGO.YMG\"\n") + each.text), each.code) << each.text;
    EXPECT_TRUE(nodes(*page).empty()) << each.text;
  }
  EXPECT_EQ(read("grp 1,2,,"), 10);  // there is no last name yet
  EXPECT_EQ(layout.Read(game.services, "NONE.TXT", page->GetStage()), 2);
  // A roll with no line to show is refused when the effect starts.
  read("end 0");
  EXPECT_FALSE(begin("staff", {"ROLL.TXT"}));
  EXPECT_EQ(code, 3);
}

TEST_F(StaffRoll, ScrollsHoldsAndFades) {
  read(
      "init 1000\nlayout 0,0\ngtext 0,0,\"SYS\\LOGO.YMG\"\n"
      "laygrp 0,20,100,100\ngrp 40,0,\"SYS\\LOGO.YMG\",40,10\nend 30,200,100");
  // Drops the sprites of the test's own reading, so that the first node on the page is the
  // effect's.
  layout = {};
  LayerEffect* roll = begin("staff", {"ROLL.TXT"});
  ASSERT_TRUE(roll);
  const auto text = [&] { return nodes(*page)[0].node; };
  tick(0);
  tick(500);  // the roll is 40 high
  // The length is 30 + 10 = 40 and takes 1000 ms, so half the time gives 20.
  EXPECT_EQ(text()->GetY(), -20);
  EXPECT_EQ(pixel(45, 12), 0xFF0000u);  // beside it
  tick(500);
  EXPECT_EQ(text()->GetY(), -40);
  // The roll holds for 200 ms and then fades for 100, so after 250 the fade is half done.
  tick(250);
  EXPECT_EQ(text()->GetOpacity(), 128);
  EXPECT_EQ(pixel(45, 12), 0x0000FFu);
  tick(50);
  EXPECT_TRUE(tasks.empty());
  EXPECT_TRUE(nodes(*page).empty());

  read("init 1000\ngtext 0,0,\"SYS\\LOGO.YMG\"\nend 0,0,0,0");
  layout = {};
  roll = begin("staff", {"ROLL.TXT"});
  tick(0);
  // With this word the roll of 1000 ms is through after 302.
  EXPECT_EQ(control(roll, {0, 4}), 0);
  tick(100);
  tick(100);
  tick(100);
  EXPECT_EQ(roll->Query(Args(world, {})), 1);
  tick(1);
  tick(1);
  EXPECT_EQ(roll->Query(Args(world, {})), 2);  // it stays until it is removed
  EXPECT_EQ(nodes(*page).size(), 1u);
  tasks.Clear();

  read("gtext 0,0,\"SYS\\LOGO.YMG\"\nend 0,50");  // neither time nor music, and no fade
  layout = {};
  ASSERT_TRUE(begin("staff", {"ROLL.TXT"}));
  tick(0);
  tick(200);  // it passes as fast as others do
  // With no duration given the roll moves 40 in a second, so 8 in 200 ms. Its length is 10: it
  // stops at 250, holds for 50 and ends at 300.
  EXPECT_EQ(text()->GetY(), -8);
  tick(50);
  EXPECT_FALSE(tasks.empty());
  tick(50);
  EXPECT_TRUE(tasks.empty());
}

}  // namespace
}  // namespace vn
