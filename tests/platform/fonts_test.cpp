#include "platform/fonts.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/text.h"
#include "platform/encoding.h"

namespace vn {
namespace {

uint16_t code(const char* utf8) { return characterAt(sjis(utf8), 0); }

struct FontsTest : testing::Test {
  static void SetUpTestSuite() { fonts = makeFonts(); }
  static void TearDownTestSuite() { fonts.reset(); }
  static FaceGlyph draw(const FontRequest& request, uint16_t character, GlyphLevels levels = GlyphLevels::k65) {
    FaceGlyph glyph;
    EXPECT_TRUE(fonts->open(request)->glyph(character, levels, glyph));
    return glyph;
  }
  static inline std::unique_ptr<Fonts> fonts;
  const std::string fixed = sjis("ＭＳ ゴシック"), proportional = sjis("ＭＳ Ｐゴシック");
};

TEST_F(FontsTest, ListsTheFacesThatGamesAskFor) {
  const auto families = fonts->families();
  ASSERT_GE(families.size(), 2u);
  EXPECT_EQ(families[0].name, fixed);
  EXPECT_TRUE(families[0].japanese && families[0].fixedPitch);
  EXPECT_EQ(families[1].name, proportional);
  EXPECT_TRUE(families[1].japanese && !families[1].fixedPitch);
  EXPECT_FALSE(fonts->japaneseFonts().proportional.file.empty());
  // Each also by the name that it has in another language, and in any case.
  for (const char* name : {"ＭＳ ゴシック", "MS PGothic", "IPAGothic", "ipagothic", "IPAゴシック"}) {
    const auto family = fonts->family(sjis(name));
    EXPECT_TRUE(family && family->japanese) << name;
  }
  EXPECT_FALSE(fonts->family("no such face"));
}

TEST_F(FontsTest, FixedPitchAdvancesByCells) {
  for (const int height : {1, 12, 13, 26, 40, 1100}) {
    const auto face = fonts->open({fixed, height});
    for (const char* wide : {"あ", "、", "Ａ", "─", "α"}) EXPECT_EQ(face->advance(code(wide)), height) << wide;
    for (const char* narrow : {"i", "W", " ", "ｱ", "\\"}) EXPECT_EQ(face->advance(code(narrow)), height / 2) << narrow;
    EXPECT_EQ(face->advance(0xF040), height);  // nothing there
    EXPECT_EQ(face->metrics().height, height);
    EXPECT_EQ(face->metrics().internalLeading, 0);
  }
  const auto face = fonts->open({proportional, 26});
  EXPECT_LT(face->advance('i'), face->advance('W'));
  EXPECT_EQ(fonts->open({"no such face", 20})->advance('i'), 10);
}

TEST_F(FontsTest, CoverageHasTheAskedLevels) {
  for (const auto& [levels, highest] :
       {std::pair{GlyphLevels::kMono, 1}, {GlyphLevels::k17, 16}, {GlyphLevels::k65, 64}}) {
    const FaceGlyph glyph = draw({fixed, 40}, code("国"), levels);
    ASSERT_EQ(glyph.coverage.size(), size_t(glyph.width) * glyph.height);
    EXPECT_EQ(*std::max_element(glyph.coverage.begin(), glyph.coverage.end()), highest);
    EXPECT_GT(glyph.width, 30);
    EXPECT_LE(glyph.originX + glyph.width, 40);
    EXPECT_LE(glyph.originY, 36);
    EXPECT_GT(glyph.originY, 28);
  }
  const FaceGlyph blank = draw({fixed, 26}, code("　"));
  EXPECT_EQ(blank.width, 0);
  EXPECT_EQ(blank.advanceX, 26);
  FaceGlyph none;
  EXPECT_FALSE(fonts->open({fixed, 26})->glyph(0xF040, GlyphLevels::k65, none));
}

TEST_F(FontsTest, TheSignForSumsIsSeenInEachFont) {
  for (const std::string& face : {fixed, proportional, "@" + fixed}) {
    EXPECT_GT(draw({face, 26}, code("∑")).width, 8) << toUtf8(face);
  }
}

TEST_F(FontsTest, GlyphsTurnWithTheLine) {
  const FaceGlyph upright = draw({fixed, 26}, 'F');
  const FaceGlyph down = draw({fixed, 26, false, 2700}, 'F');
  ASSERT_EQ(down.width, upright.height);
  ASSERT_EQ(down.height, upright.width);
  for (int y = 0; y < upright.height; ++y) {
    for (int x = 0; x < upright.width; ++x) {
      ASSERT_NEAR(down.coverage[x * down.width + down.width - 1 - y], upright.coverage[y * upright.width + x], 1);
    }
  }
  EXPECT_EQ(std::pair(down.advanceX, down.advanceY), std::pair(0, 13));
  EXPECT_EQ(std::pair(down.originX, down.originY), std::pair(upright.originY - upright.height, -upright.originX));

  const FaceGlyph slope = draw({fixed, 40, false, 450}, code("一"));  // a level stroke becomes a diagonal
  EXPECT_NEAR(slope.width, slope.height, 3);
  EXPECT_EQ(std::pair(slope.advanceX, slope.advanceY), std::pair(28, -29));
}

TEST_F(FontsTest, VerticalFacesStandUprightInALineDown) {
  const FaceGlyph upright = draw({fixed, 26}, code("国"));
  const FaceGlyph vertical = draw({"@" + fixed, 26, false, 2700}, code("国"));
  EXPECT_EQ(vertical.coverage, upright.coverage);
  EXPECT_EQ(vertical.advanceY, 26);
  // The cell's top right corner is the pen's line: the same pixels, one ascent to the left and down.
  const int ascent = fonts->open({fixed, 26})->metrics().ascent;
  EXPECT_EQ(vertical.originX, upright.originX - (26 - ascent));
  EXPECT_EQ(vertical.originY, upright.originY - ascent);

  // A comma moves to the upper right, a long vowel mark stands up, half-width letters lie down.
  const FaceGlyph comma = draw({"@" + fixed, 26, false, 2700}, code("、"));
  EXPECT_GT(comma.originX + 26 - ascent, 13);
  EXPECT_GT(comma.originY, -13);
  const FaceGlyph vowel = draw({"@" + fixed, 26, false, 2700}, code("ー"));
  EXPECT_GT(vowel.height, 2 * vowel.width);
  EXPECT_EQ(draw({"@" + fixed, 26, false, 2700}, 'F').coverage, draw({fixed, 26, false, 2700}, 'F').coverage);
}

TEST_F(FontsTest, ItalicLeansToTheRight) {
  const FaceGlyph plain = draw({fixed, 40}, '|'), italic = draw({fixed, 40, true}, '|');
  EXPECT_GT(italic.width, plain.width + 3);
  EXPECT_EQ(italic.advanceX, plain.advanceX);
}

}  // namespace
}  // namespace vn
