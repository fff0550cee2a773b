// Fonts, glyphs and texts in surfaces. Text itself is drawn with the installed Japanese font.
#include <gtest/gtest.h>

#include <set>

#include "display/images/ygp_plugin_host.h"
#include "display/pictures.h"
#include "objects/text/font_system.h"
#include "objects/text/gdi_text_font.h"
#include "objects/text/glyph_font.h"
#include "objects/text/surface_text.h"
#include "objects/text/text_image.h"
#include "objects/text/text_scan.h"
#include "platform/encoding.h"
#include "platform/log.h"
#include "resources/game_folder.h"

namespace vn {
namespace {

const std::string kGothic = sjis("ＭＳ ゴシック");

struct TextTest : testing::Test {
  static Fonts& fonts() {
    static const std::unique_ptr<Fonts> all = makeFonts();
    return *all;
  }
  GlyphFont font{fonts()};
  DibSurface surface;

  TextTest() {
    font.SetFont(16, false, false, kGothic);
    surface.Create(200, 100, 32, kWithRegion);
  }
  // The box around all pixels that are not `back`.
  static Rect painted(const DibImage& image, uint32_t back = 0) {
    Rect box;
    for (int32_t y = 0; y < image.GetHeight(); ++y) {
      for (int32_t x = 0; x < image.GetWidth(); ++x) {
        if (image.GetPixel(x, y) != back) box = box.united({x, y, x + 1, y + 1});
      }
    }
    return box;
  }
};

Glyph glyphOf(int32_t width, int32_t height, std::vector<uint8_t> coverage) {
  Glyph glyph;
  glyph.width = width;
  glyph.height = height;
  glyph.coverage = std::move(coverage);
  return glyph;
}

TEST(TextScanTest, CountsCharactersIconsAndLineEnds) {
  const std::pair<const char*, int> cases[] = {{"", 0},   {"a\n@12@@あ", 5}, {"@x", 2},  {"@12345678", 2},
                                               {"a@", 1}, {"表示", 2},       {"@@@@", 2}};
  for (const auto& [text, count] : cases) EXPECT_EQ(CountTextChars(sjis(text)), count) << text;
  EXPECT_EQ(CountTextChars("a\x82"), 1);  // half a character ends the text
  const TextUnit icon = textUnitAt("@1234567890", 0);
  EXPECT_EQ(icon.kind, TextUnit::kIcon);
  EXPECT_EQ(icon.code, 1234567);
}

TEST(GlyphTest, OutlinesSpreadAndSaturate) {
  Glyph point = glyphOf(1, 1, {255});
  OutlineGrey(point, {});
  ASSERT_EQ(point.width, 5);
  EXPECT_EQ(point.origin, (Point{-2, -2}));
  EXPECT_EQ(point.coverage[12], 87);
  EXPECT_EQ(point.coverage[6], 58);
  EXPECT_EQ(point.coverage[0], 29);

  // Values that a script may give: neither an overflow nor a wrong sign.
  Glyph strong = glyphOf(1, 1, {1}), weak = glyphOf(1, 1, {255});
  OutlineGrey(strong, {INT32_MAX, 2});
  EXPECT_EQ(strong.coverage[0], 255);
  OutlineGrey(weak, {INT32_MIN, 2});
  EXPECT_EQ(weak.coverage[12], 0);

  const std::pair<int32_t, uint8_t> levels[] = {{255, 200}, {128, 100}, {-5, 0}, {1024, 200}};
  for (const auto& [strength, expected] : levels) {
    Glyph glyph = glyphOf(1, 1, {200});
    OutlineGrey(glyph, {strength, 0});
    EXPECT_EQ(glyph.coverage[0], expected) << strength;
  }
  const int32_t normalisers[] = {65536, 6553, 1872, 819, 439, 262};
  for (int32_t radius = 0; radius < 6; ++radius) EXPECT_EQ(EdgeNormaliser(radius), normalisers[radius]);
}

TEST(GlyphTest, BoldStrokesHaveNoHoles) {
  for (const auto& [height, wider] : {std::pair{16, 1}, {100, 3}, {350, 8}, {4000, 8}}) {
    Glyph line = glyphOf(1, 2, {255, 0});
    Embolden(line, height);
    ASSERT_EQ(line.width, 1 + wider);
    EXPECT_EQ(line.origin.x, -(wider / 2));
    for (int32_t x = 0; x < line.width; ++x) EXPECT_EQ(line.coverage[x], 255);
    EXPECT_EQ(line.coverage[line.width], 0);
  }
}

TEST(GlyphTest, DrawingIsClippedWithItsColours) {
  DibImage image;
  image.Create(8, 4, 32);
  std::vector<uint8_t> full(10 * 2, 255);
  const uint32_t colors[] = {1, 2, 3, 4, 5, 6, 7, 8, 9};
  const Rect drawn = BlendGlyphCoverage(image, glyphOf(10, 2, full), {-3, 1}, {0, colors, true});
  EXPECT_EQ(drawn, (Rect{0, 1, 6, 3}));  // nine colours, nine columns
  EXPECT_EQ(image.GetPixel(0, 1), 4u);
  EXPECT_EQ(image.GetPixel(5, 2), 9u);
  EXPECT_EQ(image.GetPixel(6, 2), 0u);
  EXPECT_TRUE(BlitGlyphMask(image, glyphOf(10, 2, full), {INT32_MAX, 0}, {7}).empty());

  DibImage grey;
  grey.Create(2, 1, 8);
  BlendGlyphCoverage(grey, glyphOf(2, 1, {255, 51}), {0, 0}, {0x640000});
  EXPECT_EQ(grey.GetPixel(0, 0), 100u);
  EXPECT_EQ(grey.GetPixel(1, 0), 20u);
  EXPECT_TRUE(BlendGlyphOver(grey, glyphOf(2, 1, {255, 51}), {0, 0}, {}).empty());
}

TEST_F(TextTest, MeasuresLinesEdgesAndWeights) {
  const std::string text = sjis("あいう\nabc@@");
  EXPECT_EQ(font.MeasureString({}).lines, 0);
  EXPECT_EQ(GlyphFont(fonts()).MeasureString("a").lines, 0);
  EXPECT_EQ(font.MeasureString("").size, (Size{0, 16}));

  font.lineSpacing = 4;
  TextExtent extent = font.MeasureString(text);
  EXPECT_EQ(extent.lines, 2);
  EXPECT_EQ(extent.characters, 7);
  EXPECT_EQ(extent.size, (Size{48, 36}));
  font.edgeMode = kOutlineEdge;
  extent = font.MeasureString(text, true);
  EXPECT_EQ(extent.size, (Size{52, 40}));
  EXPECT_EQ(extent.offset, (Point{-2, -2}));
  font.edgeMode = kShadowEdge;
  font.shadow = {-3, 2};
  extent = font.MeasureString(text, true);
  EXPECT_EQ(extent.size, (Size{51, 38}));
  EXPECT_EQ(extent.offset, (Point{-3, 0}));

  for (int32_t height : {13, 26, 40, 60}) {
    font.SetFont(height, false, false, {});
    EXPECT_EQ(font.MeasureString(sjis("国")).size.width, height);
    EXPECT_EQ(font.MeasureString("a").size.width, height / 2);
    font.SetBoldItalic(true, false);
    EXPECT_EQ(font.MeasureString(sjis("国")).size.width, height + height / 50 + 1);
  }
}

TEST_F(TextTest, LinesRunInEveryDirection) {
  struct Case {
    int32_t angle;
    const char* text;
    Point pen;
  };
  for (const Case& c : {Case{0, "あa", {124, 50}},
                        {2700, "あa", {100, 74}},
                        {900, "あa", {100, 26}},
                        {0, "あ\nあ\n", {100, 90}},
                        {2700, "あ\nあ", {80, 66}},
                        {0, "", {100, 50}}}) {
    font.lineSpacing = 4;
    font.SetEscapement(c.angle);
    Point pen;
    EXPECT_EQ(font.DrawString(&surface, 100, 50, sjis(c.text), nullptr, &pen), 0);
    EXPECT_EQ(pen, c.pen) << c.angle << c.text;
  }
  font.SetEscapement(2700);
  EXPECT_EQ(font.RotateRect(0, 0, 30, 10), (Rect{-10, 0, 0, 30}));
}

TEST_F(TextTest, DrawsOntoSeeThroughWindowsAndPictures) {
  font.textColor = 0x102030;
  font.edgeColor = 0x405060;
  Rect bounds;
  for (const uint8_t edge : {kNoEdge, kShadowEdge, kOutlineEdge}) {
    font.edgeMode = edge;
    font.shadow = {3, 3};
    DibSurface picture;
    picture.Create(200, 100, 32, kPlainSurface);
    surface.FillArgb(0);
    ASSERT_EQ(font.DrawString(&surface, 20, 20, sjis("国"), &bounds), 0);
    ASSERT_EQ(font.DrawStringWithAlpha(&picture, 20, 20, sjis("国")), 0);
    EXPECT_TRUE(bounds.contains(painted(surface)));
    // Both ways give the same text, but for the rounding of faint pixels.
    for (int32_t y = 0; y < 100; ++y) {
      for (int32_t x = 0; x < 200; ++x) {
        const uint32_t a = surface.GetPixel(x, y), b = picture.GetPixel(x, y);
        ASSERT_NEAR(double(a >> 24), double(b >> 24), 20) << x << ' ' << y << ' ' << int(edge);
        if (a >> 24 <= 250) continue;
        ASSERT_NEAR(double(a & 0xFF), double(b & 0xFF), 3) << x << ' ' << y << ' ' << int(edge);
      }
    }
  }
  DibImage grey;
  grey.Create(20, 20, 8);
  EXPECT_EQ(font.DrawStringWithAlpha(&grey, 0, 0, "a"), 1);
  EXPECT_EQ(font.DrawStringOnImage(&grey, 0, 0, "a"), 0);
  EXPECT_FALSE(painted(grey).empty());
  EXPECT_EQ(font.DrawString(nullptr, 0, 0, "a"), 1);
  EXPECT_EQ(GlyphFont(fonts()).DrawString(&surface, 0, 0, "a"), 1);
}

TEST_F(TextTest, CacheOfAnySizeGivesTheSameText) {
  font.edgeMode = kOutlineEdge;
  const std::string text = sjis("縁取りの字、縁取りの字。");
  font.DrawString(&surface, 0, 0, text);
  const auto expected = pixelsOf(surface);
  for (const uint16_t capacity : {0, 1, 2}) {
    GlyphFont other(fonts(), capacity);
    other.SetFont(16, false, false, kGothic);
    other.edgeMode = kOutlineEdge;
    for (int i = 0; i < 2; ++i) {
      surface.FillArgb(0);
      other.DrawString(&surface, 0, 0, text);
      EXPECT_EQ(pixelsOf(surface), expected) << capacity;
    }
  }
  // Whatever the font looked like in between.
  font.SetFaceName("@" + kGothic);
  font.SetEscapement(2700);
  font.SetHeight(16 + 1024);
  font.GetGlyph(0x82A0, false, false);
  font.SetRasterParams(300, -1000);
  font.SetCacheCapacity(3);
  font.SetRasterParams(1024, 2);
  font.SetFont(-16, false, false, kGothic);
  font.SetEscapement(0);
  surface.FillArgb(0);
  font.DrawString(&surface, 0, 0, text);
  EXPECT_EQ(pixelsOf(surface), expected);
}

TEST_F(TextTest, GradientFollowsTheLine) {
  ASSERT_EQ(font.SetGradient(true, 0xFF0000, 0x0000FF), 0);
  font.DrawStringOnImage(&surface, 0, 0, sjis("国"));
  EXPECT_GT(surface.GetPixel(8, 2) >> 16 & 0xFF, surface.GetPixel(8, 2) & 0xFF);
  const Rect box = painted(surface);
  EXPECT_LT(surface.GetPixel(8, box.bottom - 1) >> 16 & 0xFF, surface.GetPixel(8, box.bottom - 1) & 0xFF);
  font.SetHeight(1);
  EXPECT_FALSE(font.gradientOn());  // there is nothing between one row and itself
}

TEST_F(TextTest, LongFaceNamesAreCutBetweenCharacters) {
  std::string name = "a";
  for (int i = 0; i < 30; ++i) name += sjis("字");
  font.SetFaceName(name);
  EXPECT_EQ(font.faceName(), name.substr(0, 31));
  font.SetFaceName("aa" + name);
  EXPECT_EQ(font.faceName().size(), 31u);
  font.SetFaceName("b" + name);
  EXPECT_EQ(font.faceName().size(), 30u);
  EXPECT_EQ(font.SetFaceName({}), 3);
  EXPECT_EQ(GdiTextFont(fonts()).SetFaceName({}), 2);
}

TEST_F(TextTest, TextsThatAreTooLongEndBehindWholeCharacters) {
  const struct {
    const char *text, *inLines, *cut;  // of ten cells
  } cases[] = {
      {"あいうえお。か", "あいうえ\nお。か", "あいうえお"},
      {"a@@b\nあいうえおか", "a@@b\nあいうえお\nか", "a@@b\nあいうえお"},
      {"あいうえa@@b", "あいうえ\na@@b", "あいうえa@@"},
      {"あいうえおa", "あいうえお\na", "あいうえお"},
      {"@12あ@", "@12あ@", "@12あ@"},
      {"", "", ""},
  };
  for (const bool italic : {false, true}) {
    font.SetBoldItalic(false, italic);
    const int32_t length = font.MeasureString("0123456789").size.width;
    for (const auto& each : cases) {
      EXPECT_EQ(toUtf8(font.SetInLines(sjis(each.text), length)), each.inLines);
      EXPECT_EQ(toUtf8(font.CutLines(sjis(each.text), 80)), each.cut);
    }
  }
}

// 表 and 能 end with bytes that look like other signs.
TEST_F(TextTest, AnAtSignInControlsIsMostlyALetter) {
  const struct {
    const char *text, *label, *typed;
  } cases[] = {
      {"taro@example.jp", "taro@@example.jp", "taro@@example.jp"},
      {"表@能", "表@@能", "表@@能"},
      {"@12a@", "@12a@@", "@@12a@@"},
      {"@@", "@@", "@@@@"},
      {"", "", ""},
  };
  GdiTextFont plain(fonts());
  for (const auto& each : cases) {
    EXPECT_EQ(toUtf8(font.labelText(sjis(each.text))), each.label);
    EXPECT_EQ(toUtf8(font.typedText(sjis(each.text))), each.typed);
    EXPECT_EQ(toUtf8(plain.labelText(sjis(each.text))), each.text);
    EXPECT_EQ(toUtf8(plain.typedText(sjis(each.text))), each.text);
  }
}

TEST_F(TextTest, TheLastCharacterStaysWhileHalfOfItIsSeen) {
  static int run = 0;  // the log tells each text once
  const std::string text = sjis("国国国"), other = text + "@a" + std::to_string(++run);
  int told = 0;
  const LogListener listener([&](Level, const std::string& line) { told += line.ends_with(other); });
  for (const int32_t height : {8, 13, 24, 60}) {
    for (const bool bold : {false, true}) {
      for (const bool italic : {false, true}) {
        font.SetFont(height, bold, italic, kGothic);
        const int32_t length = (height + (bold ? height / 50 + 1 : 0)) * 5 / 2;
        EXPECT_EQ(font.CutLines(text, length), text) << height;
        EXPECT_EQ(font.CutLines(text, length - 1), sjis("国国")) << height;
        font.CutLines(font.labelText(other), length);
      }
    }
  }
  EXPECT_EQ(told, 1);
}

struct IconTest : TextTest {
  GameFolder game;
  YgpPluginHost host{game.files};

  IconTest() {
    host.RegisterBuiltIns();
    game.make("game.txt");  // which makes the folder
  }
  // Every 32 x 32 cell has its number as its value, counted by rows.
  void makeSheet(int32_t width, int32_t height) {
    DibSurface sheet;
    sheet.Create(width, height, 8, kPlainSurface);
    sheet.SetPalette(nullptr, 256, 0);
    for (int32_t y = 0; y < height; ++y) {
      for (int32_t x = 0; x < width; ++x) sheet.GetRowPointer(y)[x] = uint8_t(1 + x / 32 + y / 32 * (width / 32));
    }
    ASSERT_EQ(sheet.SaveImage(host, "ICONS.BMP", 0), 0);
  }
  int valueOf(int32_t icon) {
    const SharedGlyph glyph = font.GetGlyph(icon, true, false);
    return glyph ? glyph->coverage[0] : -1;
  }
};

TEST_F(IconTest, CellsBecomeIconsOfTwoSets) {
  makeSheet(128, 64);
  ASSERT_EQ(font.LoadIconSet(host, "ICONS.BMP", 8, 32, 32, 1), 0);
  EXPECT_EQ(valueOf(4), 5);
  EXPECT_EQ(valueOf(8), -1);
  EXPECT_EQ(font.MeasureString("@3@99a").size.width, 32 + 32 + 8);

  EXPECT_EQ(font.LoadIconSet(host, "NONE.BMP", 8, 32, 32, 1), 1);
  EXPECT_EQ(valueOf(4), 5);  // those that were there

  ASSERT_EQ(font.LoadIconSet(host, "ICONS.BMP", 3, 32, 32, 3), 0);
  EXPECT_EQ(valueOf(0), 1);
  font.SetGlyphFormat(kHardGlyphs);
  EXPECT_EQ(valueOf(0), 5);

  struct Case {
    int32_t count, width, height;
    uint8_t which;
  };
  for (const Case& c : {Case{4, 32, 32, 3},
                        {9, 32, 32, 1},
                        {0, 32, 32, 1},
                        {1, 0, 32, 1},
                        {1, 32, -1, 1},
                        {1, 256, 32, 1},
                        {INT32_MAX, 32, 32, 1}}) {
    EXPECT_EQ(font.LoadIconSet(host, "ICONS.BMP", c.count, c.width, c.height, c.which), 2);
    EXPECT_EQ(valueOf(0), -1);
  }
  font.SetGlyphFormat(k65Levels);
  ASSERT_EQ(font.LoadIconSet(host, "ICONS.BMP", 3, 48, 32, 1), 0);  // of which two fit into a row
  EXPECT_EQ(valueOf(2), 5);
  font.SetGlyphFormat(kHardGlyphs);
  makeSheet(128, 96);
  ASSERT_EQ(font.LoadIconSet(host, "ICONS.BMP", 4, 32, 32, 3), 0);
  EXPECT_EQ(valueOf(0), 9);  // a full first set leaves a row between them
}

// Upwards they stand on each other, and are not turned.
TEST_F(IconTest, NeedTheirHeightInTurnedText) {
  makeSheet(64, 32);
  font.SetEscapement(900);
  ASSERT_EQ(font.LoadIconSet(host, "ICONS.BMP", 2, 16, 32, 1), 0);
  EXPECT_EQ(font.GetGlyph(1, true, false)->advance, (Point{0, -32}));
}

TEST_F(IconTest, IconsFollowTheFont) {
  makeSheet(64, 32);
  ASSERT_EQ(font.LoadIconSet(host, "ICONS.BMP", 2, 32, 32, 1), 0);
  SharedGlyph outline = font.GetGlyph(1, true, true);
  EXPECT_EQ(outline->width, 36);
  EXPECT_EQ(outline, font.GetGlyph(1, true, true));
  font.SetRasterParams(1024, 3);
  EXPECT_EQ(font.GetGlyph(1, true, true)->width, 38);
  font.SetEscapement(2700);
  EXPECT_EQ(font.GetGlyph(1, true, false)->advance, (Point{0, 32}));
  EXPECT_EQ(font.GetGlyph(1, true, true)->origin, (Point{-35, -3}));
  font.SetEscapement(900);
  EXPECT_EQ(font.GetGlyph(1, true, false)->advance, (Point{0, 0}));
  Point pen;
  font.DrawString(&surface, 5, 6, "@0@77", nullptr, &pen);
  EXPECT_EQ(pen, (Point{5, 6}));
}

struct GdiTextTest : TextTest {
  GdiTextFont gdi{fonts()};
  GdiTextTest() { gdi.SetFont(16, false, false, kGothic); }
};

// The display has no alpha, but a colour that nobody sees.
TEST_F(GdiTextTest, ImagesOfTheDisplayShowNothingOfTheirKey) {
  TextImage image;
  for (TextFont* each : {static_cast<TextFont*>(&font), static_cast<TextFont*>(&gdi)}) {
    const auto colorsOf = [&](uint32_t ink) {
      each->textColor = ink;
      EXPECT_EQ(image.SetText(sjis("春の海"), each), 0);
      std::set<uint32_t> colors;
      for (int32_t y = 0; y < image.GetHeight(); ++y)
        for (int32_t x = 0; x < image.GetWidth(); ++x) colors.insert(image.GetPixel(x, y));
      return colors;
    };
    EXPECT_EQ(colorsOf(0xFFFFFF), (std::set<uint32_t>{0x00FF00, 0xFFFFFF}));
    EXPECT_EQ(colorsOf(0x00FF00), (std::set<uint32_t>{0x00FE00, 0x00FF00}));
    each->backColor = 0x305070;  // of what lies behind
    EXPECT_GT(colorsOf(0xFFFFFF).size(), 10u);
  }
}

TEST_F(GdiTextTest, MeasuresAndDrawsWholeStrings) {
  EXPECT_EQ(gdi.MeasureString("@12").size.width, 24);
  gdi.edgeMode = kOutlineEdge;
  const TextExtent extent = gdi.MeasureString(sjis("国"), true);
  EXPECT_EQ(extent.size, (Size{18, 18}));
  EXPECT_EQ(extent.offset, (Point{-1, -1}));

  gdi.edgeMode = kNoEdge;
  gdi.SetUnderlineStrike(true, false);  // a long level stroke is full somewhere
  gdi.SetHeight(64);
  ASSERT_EQ(gdi.DrawStringOnImage(&surface, 0, 0, sjis("国")), 0);
  uint32_t brightest = 0;
  for (const uint32_t pixel : pixelsOf(surface)) brightest = std::max(brightest, pixel & 0xFF);
  EXPECT_EQ(brightest, 246u);

  gdi.lineSpacing = 1 << 30;
  EXPECT_EQ(gdi.DrawStringOnImage(&surface, 0, 0, "a\na"), 2);  // out of all proportion
  EXPECT_EQ(GdiTextFont(fonts()).DrawStringOnImage(&surface, 0, 0, "a"), 1);
}

TEST_F(GdiTextTest, AnyFormatButTheFirstIsSmooth) {
  const auto levels = [&](TextFont& each, uint8_t format) {
    each.SetGlyphFormat(format);
    surface.FillArgb(0);
    EXPECT_EQ(each.DrawStringOnImage(&surface, 0, 0, sjis("国")), 0);
    const std::vector<uint32_t> pixels = pixelsOf(surface);
    return std::set(pixels.begin(), pixels.end()).size();
  };
  EXPECT_EQ(levels(gdi, 0), 2u);
  EXPECT_GT(levels(gdi, 3), 2u);
  EXPECT_EQ(levels(font, 0), 2u);
  EXPECT_EQ(levels(font, 3), 2u);  // refused
}

TEST_F(GdiTextTest, BackgroundFollowsTheEdge) {
  surface.Create(100, 100, 32, kWithContext);
  gdi.SetBackground(false, 0x123456);
  ASSERT_EQ(gdi.DrawString(surface, 40, 40, "aa"), 0);
  EXPECT_EQ(painted(surface), (Rect{40, 40, 56, 56}));
  surface.FillArgb(0);
  gdi.edgeMode = kShadowEdge;
  gdi.shadow = {-5, 3};
  gdi.DrawString(surface, 40, 40, "aa");
  EXPECT_EQ(painted(surface), (Rect{35, 40, 56, 59}));
  surface.FillArgb(0);
  gdi.SetEscapement(900);
  gdi.DrawString(surface, 40, 40, "aa");
  EXPECT_EQ(std::ranges::count(pixelsOf(surface), 0x123456u), 0);
}

TEST_F(GdiTextTest, PaletteSurfacesTakeTheNearestColour) {
  surface.Create(40, 20, 8, kWithContext);
  surface.FillPalette(0, false);
  surface.SetPalette(nullptr, 256, 0);
  surface.SetPaletteEntry(7, 0xF00010, false);
  gdi.textColor = 0xFF0000;
  ASSERT_EQ(DrawTextGdi(surface, 0, 0, "a", &gdi), 0);
  EXPECT_GT(std::ranges::count(pixelsOf(surface), 7u), 5);
}

TEST_F(GdiTextTest, SurfacesTakeTheSizeOfTheirText) {
  for (TextFont* each : {static_cast<TextFont*>(&font), static_cast<TextFont*>(&gdi)}) {
    for (const uint8_t format : {kHardGlyphs, k65Levels}) {
      for (const int32_t angle : {0, 2700, 450}) {
        each->SetGlyphFormat(format);
        each->SetEscapement(angle);
        each->edgeMode = kOutlineEdge;
        each->edgeColor = 0x808080;
        DibSurface made;
        ASSERT_EQ(CreateFromText(made, sjis("縁国"), each, kWithContext), 0);
        const TextExtent extent = each->MeasureString(sjis("縁国"), true);
        if (angle == 0) {
          EXPECT_EQ(made.GetFullRect(), Rect::at(0, 0, extent.size.width, extent.size.height));
        }
        EXPECT_EQ(made.hasAlpha(), format != kHardGlyphs);
        EXPECT_EQ(made.GetColorKey(), format == kHardGlyphs ? each->backColor : kNoColorKey);
        // Nothing is missing: the text comes near to all four sides.
        const Rect text = painted(made, format == kHardGlyphs ? each->backColor : each->edgeColor);
        EXPECT_GT(text.width(), made.GetWidth() * 3 / 4) << angle;
        EXPECT_GT(text.height(), made.GetHeight() * 3 / 4) << angle;
      }
    }
  }
}

TEST_F(GdiTextTest, SurfacesKnowWhatTextChanged) {
  EXPECT_EQ(CreateFromText(surface, "", &font, 0), 1);
  EXPECT_EQ(surface.GetWidth(), 200);
  EXPECT_EQ(CreateFromText(surface, "a", nullptr, 0), 2);
  EXPECT_EQ(DrawTextGlyph(surface, 0, 0, "a", &gdi), 2);
  EXPECT_EQ(DrawTextGdi(surface, 0, 0, "a", &gdi), 1);  // no context
  GlyphFont unready(fonts());
  EXPECT_EQ(DrawText(surface, 0, 0, "a", &unready), 3);
  EXPECT_FALSE(surface.changed());

  EXPECT_EQ(DrawText(surface, 500, 0, "a", &font), 0);
  EXPECT_FALSE(surface.changed());
  for (TextFont* each : {static_cast<TextFont*>(&font), static_cast<TextFont*>(&gdi)}) {
    surface.Create(200, 100, 32, kWithRegion | kWithContext);
    const auto before = pixelsOf(surface);
    each->SetEscapement(3300);
    EXPECT_EQ(DrawText(surface, 20, 30, sjis("変わった所"), each), 0);
    EXPECT_EQ(each == &gdi ? DrawTextGdi(surface, 60, 10, sjis("変わった所"), each)
                           : DrawTextGlyph(surface, 60, 10, sjis("変わった所"), each),
              0);
    EXPECT_TRUE(changesAreMarked(surface, before));
  }
}

TEST_F(GdiTextTest, AbsurdNumbersOnlyMissTheSurface) {
  Dice dice(5);
  const auto any = [&]() -> int32_t {
    const int32_t values[] = {0, 1, -1, 3, 900, 2700, 450, 5000, -70000, INT32_MAX, INT32_MIN};
    return values[dice.number(0, std::size(values) - 1)];
  };
  surface.Create(200, 100, 32, kWithRegion | kWithContext);
  for (int round = 0; round < 60; ++round) {
    for (TextFont* each : {static_cast<TextFont*>(&font), static_cast<TextFont*>(&gdi)}) {
      each->SetFont(dice.number(-1, 40), dice.chance(50), dice.chance(50), {});
      each->SetEscapement(any());
      each->SetGlyphFormat(static_cast<uint8_t>(dice.number(0, 2)));
      each->edgeMode = static_cast<uint8_t>(dice.number(0, 3));
      each->shadow = {any(), any()};
      each->lineSpacing = any();
      gdi.SetBackground(dice.chance(50), dice.word());
      DrawText(surface, any(), any(), "a\nb", each);
      DrawTextGdi(surface, any(), any(), "a\nb", each);
      DrawTextGlyph(surface, any(), any(), "a\nb", each);
      each->DrawStringWithAlpha(&surface, any(), any(), "a\nb");
    }
  }
  font.SetFont(INT32_MIN, true, true, {});
  EXPECT_EQ(font.height(), 4096);
  EXPECT_EQ(font.DrawString(&surface, 0, 0, "a"), 0);
}

TEST_F(TextTest, FontsMayDieBeforeTheirUsers) {
  FontSystem system{fonts()};
  auto made = std::make_unique<GlyphFont>(system.platform);
  system.defaultFont = made.get();
  EXPECT_EQ(system.orDefault(nullptr), made.get());
  EXPECT_EQ(system.orDefault(&font), &font);
  made.reset();
  ASSERT_NE(system.orDefault(nullptr), nullptr);
  EXPECT_TRUE(system.orDefault(nullptr)->ready());
}

TEST_F(TextTest, ListsFamiliesByFilter) {
  FontList list;
  const auto has = [&](const std::string& name) {
    return std::ranges::any_of(list.families(), [&](const auto& entry) { return entry.name == name; });
  };
  const int32_t all = list.Enumerate(fonts(), 0);
  EXPECT_TRUE(has(kGothic) && has("@" + kGothic));
  EXPECT_LT(list.Enumerate(fonts(), kScalableOnly | kNoVerticalForms | kCharSetOnly), all);
  EXPECT_TRUE(has(kGothic) && !has("@" + kGothic));
  list.Enumerate(fonts(), kFixedPitchOnly);
  EXPECT_FALSE(has(sjis("ＭＳ Ｐゴシック")));
}

}  // namespace
}  // namespace vn
