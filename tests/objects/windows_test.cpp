// Text windows and choice menus: layout, items, backgrounds, input, and users that outlive what they use.
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "display/images/ygp_plugin_host.h"
#include "display/pictures.h"
#include "framework/test_layer.h"
#include "objects/compositor/draw_stage.h"
#include "objects/graphics.h"
#include "objects/windows/choice_menu.h"
#include "objects/windows/ui_window.h"
#include "platform/encoding.h"
#include "platform/line_breaking.h"
#include "platform/log.h"
#include "platform/temporary_folder.h"

namespace vn {
namespace {

// Exercises a text window and a choice menu on a 640 by 480 stage and reads back result codes, pen
// positions and pixels. One fixture builds the fonts, files, stage and window; the fixtures for
// items and for choices derive from it and add parts that answer to input. A test calls create
// before it writes, because the window gets its size and font there. Text goes in through
// PutCharacter, which takes characters off the front of a view: 0 is plain success, -1 a character
// put behind a line break, and more than 0 a full page. Input goes through the layer, a frame
// follows, and heard() tells what came since it was last asked.
constexpr int32_t kUp = 200, kDown = 208, kReturn = 28;
const std::string kGothic = sjis("ＭＳ ゴシック"), kProportional = sjis("ＭＳ Ｐゴシック");

struct WindowTest : testing::Test {
  static Fonts& fonts() {
    // Static, so that the fonts are made once and shared by all the tests of the program instead
    // of being made again for each fixture.
    static const std::unique_ptr<Fonts> all = makeFonts();
    return *all;
  }
  // Members die from the last to the first, so the window goes before the fonts, the stage and the
  // plugin host that it was given.
  ActiveGraphics graphics;
  TestLayer layer;
  TemporaryFolder folder;
  FileSystem files{layer.platform->disk(), layer.platform->system()};
  YgpPluginHost host{files};
  DibSurface screen;
  DrawStage stage;
  GlyphFont font{fonts()}, small{fonts()};
  UiWindow window{host};

  // The base directory has to be set before a test saves or loads a picture by its bare name, as
  // P.BMP is below.
  WindowTest() {
    folder.make("game/game.txt");
    files.paths().InitBaseDirectory(folder.path() + "/game");
    host.RegisterBuiltIns();
    screen.Create(640, 480, 32, kPlainSurface);
    stage.SetTarget(&screen, true);
    font.SetFont(24, false, false, kGothic);
    small.SetFont(10, false, false, kGothic);
    layer.AddChild(&window);
  }
  StagePlace place() { return {&stage.mainList, 100, 0}; }
  void create(Size size, GlyphFont* rubyFont = nullptr) {
    // ASSERT leaves only this helper when it fails; the test that called it goes on with a window
    // that was not created.
    ASSERT_EQ(window.Create(place(), size, {0, 0}, &font, rubyFont), 0);
  }
  // Writes until the text ends or the page is full; what is left.
  std::string_view write(std::string_view text) {
    while (!text.empty() && window.PutCharacter(text) <= 0) continue;
    return text;
  }
  // The box around all pixels that differ from the one in the upper left corner. It works while
  // the background has one colour and nothing is painted on that corner; with nothing painted the
  // box stays empty.
  Rect painted() {
    Rect box;
    const DibSurface& canvas = window.canvas();
    for (int32_t y = 0; y < canvas.GetHeight(); ++y) {
      for (int32_t x = 0; x < canvas.GetWidth(); ++x) {
        if (canvas.GetPixel(x, y) != canvas.GetPixel(0, 0)) box = box.united({x, y, x + 1, y + 1});
      }
    }
    return box;
  }
};

TEST_F(WindowTest, LinesEndAtTheWrapLimit) {
  create({640, 200});
  const std::string text(2 * 30, '\x82'), rest = sjis("あ");
  std::string page;
  for (int i = 0; i < 30; ++i) page += rest;
  std::string_view left = page;
  int32_t first = 0;
  while (window.PutCharacter(left) == 0) ++first;
  // Between the margins of 8 there are 624 pixels, or 26 cells of 24. The last cell is kept free
  // for a closing mark, so 25 letters fit, and the last of them begins at 8 + 24 * 24 = 584.
  EXPECT_EQ(first, 25);  // the last one begins at 584
  // The character that ended the loop was written too, as the first one of the second line. So the
  // pen is one cell to the right of the margin and one line down, 28 being the 24 of the font and
  // 4 more.
  EXPECT_EQ(window.pen(), (Point{8 + 24, 8 + 28}));
}

TEST_F(WindowTest, NoLineBeginsWithAClosingMark) {
  const std::string letters = sjis("あ漢字ナカアンabc　12ｱｲ"), marks = sjis("。、」）』！？ーっゃ・｡｣,.)"),
                    openers = sjis("「（『｢(");
  // A fixed seed, so that a failing round comes again with the same text and the same font.
  std::mt19937 dice(7);
  // Cuts the string into whole characters first, because letters of one and of two bytes are mixed
  // in it and a random byte offset could hit the middle of one.
  const auto pick = [&](const std::string& from) {
    std::vector<std::string> all;
    for (size_t at = 0; at < from.size(); at += characterLength(from, at)) {
      all.push_back(from.substr(at, characterLength(from, at)));
    }
    return all[dice() % all.size()];
  };
  for (int round = 0; round < 400; ++round) {
    font.SetEscapement(0);
    // Heights run from 13 to 40. With the changing window length, gap and direction this makes the
    // lines end at many different places of a cell.
    font.SetFont(13 + static_cast<int32_t>(dice() % 28), round % 3 == 0, false, round % 2 ? kGothic : kProportional);
    const int32_t length = 300 + static_cast<int32_t>(dice() % 200);
    create({length, length});
    window.layout.characterGap = static_cast<int32_t>(dice() % 3);
    window.layout.centreWide = dice() % 2;
    window.SetVertical(round % 5 == 0, true);
    std::string text;
    for (int i = 0; i < 120; ++i) {
      // One letter per turn, so marks from two turns never touch. The draw from 0 to 7 adds marks
      // only while it is above 4: 5, 6 and 7 give one, two and three.
      text += pick(letters);
      // No more marks in a row than books have.
      for (uint32_t more = dice() % 8; more > 4; --more) text += pick(marks);
      if (dice() % 6 == 0) text += pick(openers);
    }
    std::string_view left = text;
    uint16_t before = 0;
    size_t at = 0;
    // The step expression also runs after a continue, so before is the character just written even
    // when that was a blank.
    for (; !left.empty(); before = characterAt(text, at)) {
      // The byte offset of the character that is about to be written; it has to be taken before
      // PutCharacter shortens the view.
      at = text.size() - left.size();
      const int result = window.PutCharacter(left);
      if (result > 0) break;
      // The line was broken in front of this character, so nothing may tie it to the one before
      // it.
      if (result == -1) {
        ASSERT_EQ(tieBetween(before, characterAt(text, at)), Tie::kNone)
            << round << ' ' << toUtf8(text.substr(0, at + 8));
      }
      if (isBlank(characterAt(text, at))) continue;  // nobody sees it there
      const Point pen = window.pen();
      // What may not begin a line can stand beyond the margin, but by no more than half a letter
      // and 2 pixels. With a length of 300 and a height of 24 the pen may reach 300 - 8 + 12 + 2 =
      // 306.
      ASSERT_LE(window.vertical() ? pen.y : pen.x, length - 8 + font.height() / 2 + 2) << round;
    }
  }
}

TEST_F(WindowTest, LinesEndBetweenWords) {
  create({8 + 10 * 24 + 8, 400});  // 9 characters and a mark
  struct Case {
    // A bar in lines stands where the window is expected to break; it is not a part of the text.
    const char *text, *lines;
  };
  // A line has 240 pixels. 約 ends at 192 and the seven narrow characters of 1/20000 need 84 more,
  // so the number moves down whole. What is tied together moves only if it fits into a line of its
  // own: あ with nine bars fills exactly ten cells and goes down, but with twelve bars it needs
  // thirteen, so the line is filled up to ten and cut there.
  constexpr Case kCases[] = {
      {"あいうえおかきくけこ", "あいうえおかきくけ|こ"},
      {"値段は、およそ約1/20000円だ", "値段は、およそ約|1/20000円だ"},
      {"それで「そうか……」", "それで「そうか……」"},
      {"あいうえおかき「……」", "あいうえおかき|「……」"},
      {"あいうえおかきく――あ", "あいうえおかきく――|あ"},
      {"あいうえおかきくけ──あ", "あいうえおかきくけ|──あ"},
      {"あいうえおかきくけ～～あ", "あいうえおかきく|け～～あ"},
      {"あいうえおかきくけ≪こ≫", "あいうえおかきくけ|≪こ≫"},
      {"あいうえおかきく５㎞だよ♪", "あいうえおかきく５㎞|だよ♪"},
      {"あいうえおかきく１２：３０", "あいうえおかきく|１２：３０"},
      {"We don't ever break words, do we", "We don't ever break |words, do we"},
      {"あいうえおかきく。　けこさし", "あいうえおかきく。　|けこさし"},
      {"ある日abcdefghijklmnopqrstuvwxyz", "ある日abcdefghijklmn|opqrstuvwxyz"},  // no line has room for it
      {"うわあーーーーーーーーーーーー", "うわあーーーーーーー|ーーーーー"},
      {"うわあーーーーーーーーー", "うわ|あーーーーーーーーー"},
      {"「うわあああーーーーーーーーーーっ！！！」", "「うわあああーーーー|ーーーーー|ーっ！！！」"},
      {"ああーー！！！！！！！！！！」", "ああーー！！！！！！|！！！！」"},
      {"「うわぁぁぁぁぁぁぁぁぁぁ！」", "「うわぁぁぁぁぁぁぁ|ぁぁぁ！」"},
  };
  for (const Case& each : kCases) {
    // Each case has to begin at the start of a line, or the breaks would depend on the case before
    // it.
    window.NewPage(true);
    const std::string text = sjis(each.text);
    std::string lines;
    // There is no way out for a full page here. That is fine as long as a case needs few lines:
    // the longest has three, and at 28 pixels each a height of 400 holds many more.
    for (std::string_view left = text; !left.empty();) {
      const std::string_view before = left;
      const int result = window.PutCharacter(left);
      // The bar is added before the character, since -1 means that the break came first and the
      // character already stands in the new line.
      if (result == -1) lines += '|';
      lines += toUtf8(before.substr(0, before.size() - left.size()));
    }
    EXPECT_EQ(lines, each.lines);
  }
}

TEST_F(WindowTest, PagesFillUp) {
  // Room for exactly three lines of 28 between the margins; the vertical round swaps the two
  // sides.
  create({400, 8 + 3 * 28 + 8});
  for (const bool vertical : {false, true}) {
    ASSERT_EQ(window.SetSize(vertical ? Size{8 + 3 * 28 + 8, 400} : Size{400, 8 + 3 * 28 + 8}), 0);
    window.SetVertical(vertical, true);
    const Point first = window.pen();
    EXPECT_EQ(window.NewLine(), 0);
    EXPECT_FALSE(window.pageFull());
    EXPECT_EQ(window.NewLine(), 0);
    // The page counts as full as soon as the pen is in its last line, although that line is still
    // empty and can be written.
    EXPECT_TRUE(window.pageFull());
    const Point last = window.pen();
    EXPECT_EQ(window.NewLine(), 1);
    // A refused line break leaves the pen where it was, so the caller can still go on in the last
    // line.
    EXPECT_EQ(window.pen(), last);
    // Two lines of 28 make 56. Vertical lines follow each other from right to left, so x gets
    // smaller there while y stays.
    EXPECT_EQ(last, (vertical ? Point{first.x - 56, first.y} : Point{first.x, first.y + 56}));
    std::string_view text = "a";
    while (window.PutCharacter(text) <= 0) text = "a";
    // A character that finds no room is not taken from the view, so nothing of the text is lost.
    EXPECT_EQ(text, "a");  // kept for the next page
  }
}

TEST_F(WindowTest, IndentHoldsUntilThePageEnds) {
  create({400, 200});
  write(sjis("「"));
  window.SetIndentHere();
  window.NewLine();
  // The bracket is 24 wide, so the indent is taken at 8 + 24 = 32 and the next line begins below
  // the letter behind it.
  EXPECT_EQ(window.pen().x, 32);
  window.CarriageReturn(false);
  // Back in the top line the indent is still in force; it is the new page that sets the pen to the
  // margin again.
  EXPECT_EQ(window.pen(), (Point{32, 8}));
  window.NewPage(true);
  EXPECT_EQ(window.pen(), (Point{8, 8}));
}

TEST_F(WindowTest, RubyStandsOverItsCharacter) {
  window.layout.rubyGap = 1;
  create({200, 100}, &small);
  window.SetWindowColor(1, 0, 0, true);
  ASSERT_TRUE(window.SetRuby(sjis("かんじ")));
  write(sjis("一一"));  // a level stroke in the middle of its cell
  const Rect all = painted();
  // The line is made higher for the ruby: 24 for the letter, 1 for the gap and 10 for the small
  // font.
  EXPECT_EQ(window.lineHeight(), 24 + 1 + 10);
  EXPECT_GE(all.top, 8);
  EXPECT_LT(all.top, 8 + 4);
  // Three small letters take 30 pixels over a cell of 24, so about 3 stand out on each side, and
  // on the left they reach into the margin.
  EXPECT_LT(all.left, 8);  // wider than what it stands over
  window.NewPage(true);
  write(sjis("一"));
  // The ruby was used up by one character. Its room of 10 + 1 stays above the line all the same,
  // so the lone stroke lies below 8 + 11.
  EXPECT_GT(painted().top, 8 + 11);
  window.SetFonts(&font, nullptr, true);
  // Without a ruby font there is nothing to write it with, and the call says so.
  EXPECT_FALSE(window.SetRuby("x"));
}

TEST_F(WindowTest, PicturesStandInTheLine) {
  DibSurface picture;
  picture.Create(20, 10, 32, kPlainSurface);
  picture.Fill(10, 20, 30);
  // The upper left pixel gets the colour that counts as transparent once the picture is loaded
  // from its file.
  reinterpret_cast<uint32_t*>(picture.GetRowPointer(0))[0] = 0xFF00FF;
  ASSERT_EQ(picture.SaveImage(host, "P.BMP", 0), 0);
  create({200, 100});
  window.SetWindowColor(1, 0x203040, 128, true);
  EXPECT_EQ(window.PutPicture("P.BMP", 0, 0), 0);
  // The picture stands on the bottom of the line: the line runs from 8 to 32, and a height of 10
  // puts the top at 22.
  EXPECT_EQ(painted(), (Rect{8, 22, 28, 32}));
  EXPECT_EQ(window.canvas().GetPixel(9, 22), 0xFF0A141Eu);  // opaque, as the text beside it
  EXPECT_EQ(window.canvas().GetPixel(8, 22), 0x80203040u);  // the key
  // The pen moves on by the width of the picture, 20, and stays at the top of the line.
  EXPECT_EQ(window.pen(), (Point{28, 8}));
  EXPECT_EQ(window.PutPicture("NONE.BMP", -1, -1), 2);
}

TEST_F(WindowTest, TextGoesToTheStage) {
  create({200, 100});
  stage.Compose();
  const auto before = pixelsOf(screen);
  std::string_view text = "a";
  window.PutCharacter(text);
  stage.Compose();
  const auto after = pixelsOf(screen);
  EXPECT_NE(after, before);
  DibSurface other;
  other.Create(200, 100, 32, kPlainSurface);
  text = "b";
  window.PutCharacter(text, &other);
  stage.Compose();
  // Text that is written to another surface leaves the window's own canvas alone, so the stage
  // shows the same as before.
  EXPECT_EQ(pixelsOf(screen), after);
  // The pen moves all the same: two narrow letters of 12 bring it to 8 + 24 = 32.
  EXPECT_GT(window.pen().x, 30);
}

// --- Backgrounds.

TEST_F(WindowTest, BackgroundIsAColourAPictureOrAFrame) {
  create({60, 50});
  EXPECT_EQ(window.canvas().GetPixel(3, 3), 0x80000000u);
  EXPECT_EQ(window.SetWindowColor(1, 0xFF102030, 0, true), 0);
  EXPECT_EQ(window.canvas().GetPixel(3, 3), 0u);
  // The same colour and opacity again, so there is nothing to do, which -1 tells. The upper byte
  // of the colour does not count in the comparison.
  EXPECT_EQ(window.SetWindowColor(1, 0x102030, 0, true), -1);

  DibSurface picture;  // without alpha: what it covers is opaque
  picture.Create(30, 20, 32, kPlainSurface);
  picture.Fill(1, 2, 3);
  // One pixel of another colour at 10, 10. With corners of 10 by 10 and a middle of 1 by 1 it
  // becomes the whole inner area of the frame.
  reinterpret_cast<uint32_t*>(picture.GetRowPointer(10))[10] = 0x0A0B0C;
  TintLayers<DibSurface*> layers{&picture};
  EXPECT_EQ(window.UseWindowPictures({}, true), 1);
  EXPECT_EQ(window.UseWindowPictures(layers, true), 0);
  EXPECT_EQ(window.GetWidth(), 30);
  EXPECT_EQ(window.canvas().GetPixel(3, 3), 0xFF010203u);
  EXPECT_FALSE(window.SetFrameInsets(10, 10, 1, 1));  // too late

  window.ReleaseWindowPictures(false);
  EXPECT_FALSE(window.SetFrameInsets(10, 10, 0, 5));
  // The numbers are accepted here because no picture is there yet to measure them against. 25 + 6
  // is 31 and the picture is 30 wide, so it fails when the picture comes.
  ASSERT_TRUE(window.SetFrameInsets(25, 10, 6, 6));
  EXPECT_EQ(window.UseWindowPictures(layers, false), -1);  // the corners do not fit into the picture
  ASSERT_TRUE(window.SetFrameInsets(10, 10, 1, 1));
  ASSERT_EQ(window.UseWindowPictures(layers, false), 0);
  ASSERT_EQ(window.Resize({100, 80}), 0);
  EXPECT_EQ(window.canvas().GetPixel(3, 3), 0xFF010203u);
  EXPECT_EQ(window.canvas().GetPixel(50, 40), 0xFF0A0B0Cu);
  // The last pixel comes from the lower right corner of the picture, which keeps its size however
  // large the window gets.
  EXPECT_EQ(window.canvas().GetPixel(99, 79), 0xFF010203u);
  window.ReleaseWindowPictures(false);
  ASSERT_TRUE(window.SetFrameInsets(10, 5, 8, 8));
  ASSERT_EQ(window.UseWindowPictures(layers, false), 0);
  ASSERT_EQ(window.Resize({71, 20}), 0);
  // The middle is repeated in whole steps of 8, so the width is rounded up. The left edge has 10
  // and the right one 30 - 10 - 8 = 12; of 71 this leaves 49, which takes 7 steps, and the window
  // becomes 78 wide.
  EXPECT_EQ(window.GetWidth(), 10 + 7 * 8 + 12);
}

TEST_F(WindowTest, ShapesTakeThePlayersColour) {
  DibSurface picture, shape, plain;
  picture.Create(10, 10, 32, kPlainSurface);
  picture.setHasAlpha(true);
  reinterpret_cast<uint32_t*>(picture.GetRowPointer(0))[0] = 0xFF0000FF;
  for (DibSurface* each : {&shape, &plain}) each->Create(10, 10, 8, kPlainSurface);
  // The shape is full everywhere and the plain one is 100 everywhere, so the alpha of a result
  // shows which of the two was used.
  shape.Fill(255, 0, 0);
  plain.Fill(100, 0, 0);
  TintedPicture tinted;
  ASSERT_EQ(tinted.Use({&picture, &shape, &plain}), 0);
  tinted.Compose(1, 0x102030, 255);
  EXPECT_EQ(tinted.get()->GetPixel(0, 0), 0xFF0000FFu);
  EXPECT_EQ(tinted.get()->GetPixel(5, 5), 0xFF102030u);
  // Each call starts from the sources and not from its last result. If it did not, the opacity
  // would shrink with every repetition, and 0x80 would not come out after three.
  for (int i = 0; i < 3; ++i) tinted.Compose(1, 0x405060, 128);  // as often as the player moves the slider
  EXPECT_EQ(tinted.get()->GetPixel(5, 5), 0x80405060u);
  tinted.Compose(0, 0x405060, 255);
  // Mode 0 takes the plain layer, whose 100 is 0x64, and the opaque blue pixel of the picture is
  // not seen.
  EXPECT_EQ(tinted.get()->GetPixel(0, 0), 0x64405060u);
  ASSERT_EQ(tinted.Use({&picture, nullptr, nullptr, true}), 0);
  tinted.Compose(1, 0, 128);
  // There is no shape here, so the picture's own pixel takes the opacity of 128 and keeps its
  // colour.
  EXPECT_EQ(tinted.get()->GetPixel(0, 0), 0x800000FFu);

  // What was painted without alpha is opaque, whatever lies below it.
  picture.Create(10, 10, 32, kPlainSurface);
  picture.Fill(1, 2, 3);
  // The cast is needed because a braced list must have one type, and a bare nullptr has another
  // than &shape.
  for (DibSurface* below : {&shape, static_cast<DibSurface*>(nullptr)}) {
    ASSERT_EQ(tinted.Use({&picture, below, nullptr, true}), 0);
    tinted.Compose(1, 0x405060, 255);
    EXPECT_EQ(tinted.get()->GetPixel(5, 5), 0xFF010203u);
  }

  // The code tells which of the layers could not be loaded, and for the first one also whether the
  // fourth field was set.
  EXPECT_EQ(tinted.Load(host, {"NONE.BMP"}), 8);
  EXPECT_EQ(tinted.Load(host, {"NONE.BMP", {}, {}, true}), 6);
  EXPECT_EQ(tinted.Load(host, {{}, "NONE.BMP"}), 2);
  EXPECT_EQ(tinted.Load(host, {{}, {}, "NONE.BMP"}), 4);
  // A failed load does not leave the caller without a picture.
  EXPECT_NE(tinted.get(), nullptr);
}

// --- Items.

struct ItemTest : WindowTest {
  // The window writes to these through Out while the test runs, so they have to live as long as
  // the items do.
  int32_t activated[3] = {}, hovered[3] = {}, notHovered[3] = {};
  ItemTest() {
    create({400, 200});
    window.SetItemsEnabled(true, true);
    window.SetId(100);
    layer.frame();
    for (int i = 0; i < 3; ++i) {
      WindowItem item;
      item.text1 = "t" + std::to_string(i);
      item.tip = "tip" + std::to_string(i);
      item.highlight = 0x80FF0000;
      item.activated = Out(&activated[i]);
      item.hovered = Out(&hovered[i]);
      item.notHovered = Out(&notHovered[i]);
      EXPECT_EQ(window.BeginItem(item), 0);
      // Items do not nest: a second begin is refused while one is open.
      EXPECT_EQ(window.BeginItem(item), 1);
      write(sjis("選ぶ"));
      // The second item goes on in another line, so it has two rectangles. The items begin at 8,
      // 36 and 92, and the second line of the middle one at 64.
      if (i == 1) {
        window.NewLine();
        write(sjis("続き"));
      }
      window.EndItem();
      window.NewLine();
    }
    // Throws away what was heard while the items were made, so that each test starts with silence.
    layer.heard();
  }
};

TEST_F(ItemTest, PointerEntersAndActivates) {
  EXPECT_EQ(window.items()[1].rects.size(), 2u);
  // Two letters of 24 reach from 8 to 56 and the line from 8 to 32; the area that answers is 2
  // wider on every side.
  EXPECT_EQ(window.items()[0].rects[0], (Rect{6, 6, 58, 34}));
  layer.move({20, 20}).frame();
  EXPECT_EQ(layer.heard(), "sound -3\n");
  EXPECT_EQ(hovered[0], 1);
  EXPECT_EQ(window.GetName(), "tip0");
  // One entry is the window, the other the highlight. The second item has a highlight for each of
  // its two lines, so there are three entries then.
  EXPECT_EQ(stage.mainList.entries().size(), 2u);  // with the highlight
  layer.move({20, 80}).frame();                    // the second line of the second item
  EXPECT_EQ(layer.heard(), "sound -2\nsound -3\n");
  EXPECT_EQ(hovered[0], 0);
  EXPECT_EQ(notHovered[0], 1);
  EXPECT_EQ(stage.mainList.entries().size(), 3u);
  layer.press().release().frame();
  // The number is the window's id and the index of the item, 100 + 1.
  EXPECT_EQ(layer.heard(), "id 101\nsound -4\nrequest  t1 0\n");
  EXPECT_EQ(activated[1], 1);
  layer.move({20, 20}).frame();  // what was chosen stays marked
  EXPECT_EQ(layer.heard(), "");
  // After a choice the window takes no more input until it is unlocked; the highlight then goes
  // once the pointer is elsewhere.
  window.SetLocked(false);
  layer.move({300, 20}).frame();
  EXPECT_EQ(stage.mainList.entries().size(), 1u);
}

TEST_F(ItemTest, ARestingPointerChoosesNothingForAMoment) {
  // The pointer rests where the first item of the next page will appear.
  layer.move({20, 20}).frame();
  for (const bool moves : {true, false}) {
    window.NewPage(true);
    window.BeginItem({});
    write(sjis("選ぶ"));
    window.EndItem();
    layer.heard();
    // 3 pixels off in each direction still counts as resting, so even a click chooses nothing. In
    // the first round a step to 4 pixels ends this, in the second one time alone does.
    layer.move({23, 17}).press().release().frame();
    EXPECT_EQ(layer.heard(), "");
    if (moves)
      layer.move({24, 20}).frame();
    else
      layer.frame(500);
    layer.frame();
    EXPECT_EQ(layer.heard(), "sound -3\n");
    // Back to the starting point, because the next round measures its small movement from there.
    layer.move({20, 20}).frame();
  }
}

TEST_F(ItemTest, KeysGoRound) {
  layer.SetFocus(&window);
  // The focus starts at the first item, so the first step down gives 1. The steps go round at both
  // ends: 2 is followed by 0, and up from 0 leads to 2.
  const std::pair<int32_t, int32_t> steps[] = {{kDown, 1}, {kDown, 2}, {kDown, 0}, {kUp, 2}, {kUp, 1}};
  for (const auto& [key, item] : steps) {
    layer.tap(key).frame();
    EXPECT_EQ(window.hoveredPart(), item);
  }
  layer.heard();
  layer.tap(kReturn).frame();
  EXPECT_EQ(layer.heard(), "id 101\nsound -4\nrequest  t1 0\n");

  // With the pointer on the item it finds it there.
  window.SetLocked(false);
  layer.mode = FocusMode::kMovePointer;
  layer.tap(kDown).frame();
  // A second frame, because the key moves the pointer and the item is found under it afterwards.
  layer.frame();
  EXPECT_EQ(window.hoveredPart(), 2);
}

TEST_F(ItemTest, FrameDragsTheWindow) {
  DibSurface picture;
  picture.Create(200, 100, 32, kPlainSurface);
  ASSERT_EQ(window.UseWindowPictures({&picture}, true), 0);
  window.dragAlpha = 1;
  layer.move({3, 3}).press().frame();
  layer.move({103, 53}).frame();
  // The window follows the pointer by the distance since the press: from 3, 3 to 103, 53 is 100
  // and 50.
  EXPECT_EQ(window.GetX(), 100);
  EXPECT_EQ(window.GetY(), 50);
  layer.release().frame();
  layer.move({0, 0}).frame();
  EXPECT_EQ(window.GetX(), 100);
  // With the window at 100, 50 this is the point 50, 30 inside of it, well behind the margin of 8,
  // so the press does not take hold of the frame.
  layer.move({150, 80}).press().frame();  // in the text
  layer.move({10, 10}).frame();
  EXPECT_EQ(window.GetX(), 100);
}

// --- Choices.

struct Marks : ChosenMarks {
  bool isSet(uint32_t number) const override { return numbers.count(number) != 0; }
  void set(uint32_t number) override { numbers.insert(number); }
  // Kept in memory so that a test can read which numbers were marked; a number that is set twice
  // is there once.
  std::set<uint32_t> numbers;
};

struct ChoiceTest : WindowTest {
  ChoiceMenu menu{host};
  int32_t answer = -1;
  std::shared_ptr<Marks> marks = std::make_shared<Marks>();

  ChoiceTest() {
    // The plain window leaves the layer, so that the menu alone gets the pointer and the keys.
    layer.RemoveChild(&window);
    layer.AddChild(&menu);
    menu.SetId(20);
    menu.targets = {marks, 1000, Out(&answer)};
    // Items of 200 by 20 with 4 between them, starting at x 30. The 100 is the middle of the whole
    // menu and not its top.
    EXPECT_EQ(menu.Init(place(), 30, 100, {200, 20}, 4, &small), 0);
    layer.frame();
  }
  // With a value of -1 an item answers with its index, so the fourth one gives 3.
  void add(int32_t value = -1, bool disabled = false) {
    ChoiceItem item;
    item.text = sjis("選択肢");
    item.value = value;
    item.disabled = disabled;
    EXPECT_EQ(menu.AddItem(item), 0);
  }
  std::vector<int32_t> tops() {
    std::vector<int32_t> all;
    for (int32_t i = 0; i < static_cast<int32_t>(menu.items().size()); ++i) all.push_back(menu.GetSprite(i)->GetY());
    return all;
  }
};

// In texts that are drawn at once, too: only a number makes it an icon.
TEST_F(ChoiceTest, AnAtSignIsALetter) {
  for (const char* text : {"a@b", "a@@b"}) {
    ChoiceItem item;
    item.text = text;
    ASSERT_EQ(menu.AddItem(item), 0);
  }
  // The doubled sign is written once, so both texts give the same picture.
  EXPECT_EQ(pixelsOf(*menu.GetPicture(0)), pixelsOf(*menu.GetPicture(1)));
  create({640, 200});
  window.DrawString("a@b@", 0, 0);
  // Four narrow letters of 12, the sign at the very end among them.
  EXPECT_EQ(window.pen().x, 8 + 4 * 12);
}

TEST_F(ChoiceTest, StandsAroundItsMiddle) {
  for (int i = 0; i < 3; ++i) add();
  EXPECT_EQ(menu.GetHeight(), 68);
  // Three items and two gaps make 3 * 20 + 2 * 4 = 68, and half of that above 100 gives 66. The
  // next ones follow at steps of 24.
  EXPECT_EQ(tops(), (std::vector{66, 90, 114}));
  EXPECT_EQ(menu.GetSprite(-1), nullptr);

  menu.Clear();
  ASSERT_EQ(menu.SetItemSize({200, 20}, 10, 0), 0);
  for (int i = 0; i < 3; ++i) add();
  // The border of 10 is counted above the first item: 10 + 3 * 20 = 70. The menu then begins at
  // 100 - 35 = 65 and its first item at 75. The sprite with index -1 belongs to the menu itself
  // and exists from here on.
  EXPECT_EQ(menu.GetHeight(), 70);
  EXPECT_EQ(menu.GetSprite(-1)->GetY(), 65);
  EXPECT_EQ(tops(), (std::vector{75, 95, 115}));
  menu.MoveTo(0, 0);
  EXPECT_EQ(tops(), (std::vector{10, 30, 50}));
  menu.Show(false);
  EXPECT_FALSE(menu.GetSprite(-1)->IsVisible());
}

// The lower one covers the upper one then, and answers where it is seen.
TEST_F(ChoiceTest, StandCloserWhereThereIsLittleRoom) {
  menu.lowest = 44;
  for (int i = 0; i < 4; ++i) add();
  // Four items need 92 at their usual distance, but only 44 are there. The last one needs its full
  // 20, so the other three share 24 and are 8 apart.
  EXPECT_EQ(tops(), (std::vector{0, 8, 16, 24}));
  for (int32_t i = 0; i < 4; ++i) {
    layer.move({50, i * 8 + 5}).frame();
    EXPECT_EQ(menu.hoveredPart(), i);
    Point place;
    // The place has to lie in the strip of 8 that is still seen, or the item that covers the rest
    // would answer instead.
    ASSERT_TRUE(menu.GetItemPointerPos(i, place));
    for (const int32_t shaken : {0, -10, 10}) {  // by the hand that presses
      layer.move(moved(place, {shaken, 0})).frame();
      EXPECT_EQ(menu.hoveredPart(), i);
    }
  }
}

TEST_F(ChoiceTest, AnswersAndRemembers) {
  add();
  // Two items share the value 7, and the first of them is disabled, so the answer must come from
  // the one that was really chosen.
  add(7, true);
  add(7);
  layer.move({50, 76}).frame();
  EXPECT_EQ(layer.heard(), "sound -3\n");
  layer.move({50, 100}).frame();
  EXPECT_EQ(layer.heard(), "sound -2\n");  // disabled
  layer.move({50, 124}).press().frame();
  EXPECT_EQ(answer, -1);  // not before the button is released
  layer.release().frame();
  EXPECT_EQ(answer, 7);
  // What is remembered is the base number of the targets and the value, 1000 + 7.
  EXPECT_EQ(marks->numbers, (std::set<uint32_t>{1007}));
  // The id follows the index and not the value: 20 + 2.
  EXPECT_EQ(layer.heard(), "sound -3\nid 22\nsound -4\n");
  layer.move({50, 76}).press().release().frame();
  layer.frame();
  EXPECT_EQ(layer.heard(), "");  // until there is a new choice
  EXPECT_FALSE(menu.Choose(3));

  // A choice that was taken looks different next time.
  const auto pixels = pixelsOf(*menu.GetPicture(0));
  menu.Clear();
  add(7);
  // The text is the same as before, so the difference comes from the mark that was set for 7.
  EXPECT_NE(pixelsOf(*menu.GetPicture(0)), pixels);
  ChoiceMenu other(host);
  EXPECT_EQ(other.CopyTargets(&menu), 0);
  // Both menus hold the same marks, so what is chosen in one is known to the other.
  EXPECT_EQ(other.targets.marks, marks);
}

TEST_F(ChoiceTest, KeysSkipWhatCannotBeChosen) {
  add(-1, true);
  add();
  add(-1, true);
  add();
  layer.SetFocus(&menu);
  // The focus goes to the first item that can be chosen, which is not the first one here.
  EXPECT_EQ(menu.hoveredPart(), 1);
  for (const int32_t item : {3, 1, 3}) {
    layer.tap(kDown).frame();
    EXPECT_EQ(menu.hoveredPart(), item);
  }
  layer.tap(kReturn).frame();
  EXPECT_EQ(answer, 3);  // without a pressed look at once

  layer.mode = FocusMode::kMovePointer;
  menu.SetLocked(false);
  layer.tap(kUp).frame();
  layer.frame();
  EXPECT_EQ(menu.hoveredPart(), 1);
}

TEST_F(ChoiceTest, PicturesHaveCells) {
  DibSurface choice;
  choice.Create(400, 30, 32, kPlainSurface);  // without alpha
  ChoicePictures<DibSurface*> pictures;
  EXPECT_EQ(menu.SetImages({3, true, false}, pictures), 1);
  pictures.choice.picture = &choice;
  // The count must lie between 1 and 4 and leave a cell for each further look that is asked for:
  // two with one more need three, and two with both need four.
  for (const ChoiceCells& bad : {ChoiceCells{0}, {5}, {2, true}, {3, true, true}}) {
    EXPECT_EQ(menu.SetImages(bad, pictures), 1);
  }
  ASSERT_EQ(menu.SetImages({4, true, true}, pictures), 0);
  add();
  EXPECT_EQ(menu.GetWidth(), 100);
  // The picture of an item holds all four cells, 400 wide, and the sprite shows 100 of them at a
  // time. Without alpha in the source it is opaque.
  EXPECT_EQ(menu.GetPicture(0)->GetPixel(399, 29), 0xFF000000u);
  menu.SetItemState(0, 3);
  EXPECT_EQ(menu.GetSprite(0)->sourceRect().left, 300);
  // In this state an item does not answer to the pointer.
  EXPECT_EQ(menu.PartAtPoint(50, 15), -1);
  menu.SetItemState(0, 0);

  // The player sees the key go down.
  layer.SetFocus(&menu);
  layer.tap(kReturn).frame();
  // The pressed look is the third cell, so its part begins at 2 * 100.
  EXPECT_EQ(menu.GetSprite(0)->sourceRect().left, 200);
  layer.frame(80);
  // The answer waits until the pressed look was shown for 100: 80 is too early, and 20 more with
  // another frame bring it.
  EXPECT_EQ(answer, -1);
  layer.frame(20);
  layer.frame();
  EXPECT_EQ(answer, 0);

  ChoicePictures<std::string_view> names;
  names.choice.picture = "NONE.BMP";
  EXPECT_EQ(menu.LoadImages({2}, names), 8);
  EXPECT_EQ(menu.LoadCheckImage("NONE.BMP"), 1);
  EXPECT_EQ(menu.SetBackground(1, 0xFF000001, 200), 0);
  // The item that is already there is drawn again at once. 200 is 0xC8, and the upper byte of the
  // colour is dropped.
  EXPECT_EQ(menu.GetPicture(0)->GetPixel(0, 0), 0xC8000001u);
}

// Scripts destroy what windows and menus use, in any order, and go on.
TEST_F(WindowTest, EverythingMayDieAtAnyTime) {
  // Nothing is compared in this test: it passes when every step comes to its end. The fixed seed
  // makes a failure come again.
  std::mt19937 dice(11);
  const auto chance = [&](uint32_t one) { return dice() % one == 0; };
  const std::string text = sjis("「消える物と、残る物。」");
  const auto any = [&]() -> int32_t {
    // Usual sizes beside the limits of the type, where sums and differences of coordinates
    // overflow most easily; 8 is there twice to be drawn more often.
    const int32_t values[] = {0, 8, 8, 20, 40, -1, -100, 5000, INT32_MAX, INT32_MIN};
    return values[dice() % std::size(values)];
  };
  for (int round = 0; round < 60; ++round) {
    auto list = std::make_unique<DrawStage>();
    list->SetTarget(&screen, true);
    std::unique_ptr<GlyphFont> texts[2];
    std::unique_ptr<DibSurface> pictures[3];
    std::unique_ptr<UiWindow> pane;
    std::unique_ptr<ChoiceMenu> menu;
    for (int step = 0; step < 60; ++step) {
      for (auto& each : texts) {
        // A font may go while the window and the menu still use it, and a new one can come in the
        // same step.
        if (chance(12)) each.reset();
        if (!each && chance(3)) {
          each = std::make_unique<GlyphFont>(fonts());
          each->SetFont(20, false, false, kGothic);
        }
      }
      for (auto& each : pictures) {
        if (chance(12)) each.reset();
        if (!each && chance(3)) {
          each = std::make_unique<DibSurface>();
          // The first surface has colours, the other two have 8 bits, as the shape and the plain
          // layer of a window need them.
          each->Create(60, 40, &each == &pictures[0] ? 32 : 8, kPlainSurface);
        }
      }
      if (chance(30)) pane.reset();
      if (chance(30)) menu.reset();
      if (chance(40)) list.reset();
      if (!list && chance(3)) {
        list = std::make_unique<DrawStage>();
        list->SetTarget(&screen, true);
      }
      if (!pane && list && texts[0]) {
        pane = std::make_unique<UiWindow>(host);
        // Nothing here takes the window out of the layer before it is destroyed, so its end has to
        // see to that.
        layer.AddChild(pane.get(), 0);
        const Point at{chance(9) ? any() : 10, 10};
        pane->Create({&list->mainList, 5, 0}, {300, 200}, at, texts[0].get(), texts[1].get());
        pane->SetItemsEnabled(true, true);
      }
      if (!menu && list && texts[0]) {
        menu = std::make_unique<ChoiceMenu>(host);
        layer.AddChild(menu.get(), 0);
        menu->Init({&list->mainList, 5, 0}, 400, 200, {100, 24}, 4, texts[0].get());
      }
      // Each pointer may be null when its surface is gone just now.
      const TintLayers<DibSurface*> layers{pictures[0].get(), pictures[1].get(), pictures[2].get()};
      if (pane) {
        if (chance(6)) pane->UseWindowPictures(layers, chance(2));
        if (chance(6)) pane->SetWindowColor(dice() % 2, dice(), uint8_t(dice()), chance(2));
        if (chance(9)) pane->SetVertical(chance(2), chance(2));
        if (chance(6)) pane->NewPage(true);
        if (chance(6)) pane->SetFonts(texts[0].get(), texts[1].get(), chance(2));
        if (chance(12)) pane->SetSize({200, 100});
        if (chance(9)) pane->SetMargins({any(), any(), any(), any()}, chance(2));
        if (chance(9)) pane->SetInsets({any(), any(), any(), any()}, chance(2));
        if (chance(9)) {
          pane->layout = {chance(2), chance(2), chance(2), any(), any(), any(), any(), any()};
          pane->Refresh();
        }
        if (chance(9)) pane->SetPen(any(), any());
        if (chance(9)) pane->MoveTo(any(), any());
        if (chance(9)) pane->DrawStringAligned(text, uint8_t(dice() % 5));
        if (chance(9)) pane->DrawStringSpread(text, {0, 0, any(), any()});
        pane->dragAlpha = chance(2);
        pane->SetRuby("ab");
        pane->BeginItem({});
        std::string_view left = text;
        for (int i = 0; i < 9 && pane->PutCharacter(left) <= 0; ++i) continue;
        pane->DrawUprightRun("12");
        // In half of the steps the item stays open, so that the next begin, a new page or the end
        // of the window meets an unfinished one.
        if (chance(2)) pane->EndItem();
      }
      if (menu) {
        if (chance(6)) menu->SetImages({2}, {layers, layers, chance(2) ? layers : TintLayers<DibSurface*>()});
        if (chance(6)) menu->SetBackground(dice() % 2, dice(), uint8_t(dice()));
        if (chance(9)) menu->Clear();
        if (chance(9)) menu->SetItemSize({100, 24}, 10, chance(2) ? 10 : 0);
        if (chance(9)) menu->SetFont(texts[1].get());
        if (chance(9)) menu->SetTextArea({any(), any(), any(), any()}, {any(), any()});
        if (chance(9)) menu->SetPressedOffset({any(), any()});
        menu->dragAlpha = chance(2);
        if (menu->items().size() < 5) {
          ChoiceItem item;
          item.text = text;
          menu->AddItem(item);
        }
        menu->MoveTo(chance(9) ? any() : static_cast<int32_t>(dice() % 500), 10);
      }
      layer.move({static_cast<int32_t>(dice() % 640), static_cast<int32_t>(dice() % 480)});
      if (chance(2)) layer.press().release();
      if (chance(3)) layer.tap(chance(2) ? kDown : kReturn);
      layer.frame();
      // The stage draws after all that, when some of what was shown on it may be gone.
      if (list) list->Compose();
    }
  }
}

// They may use the margins.
TEST_F(WindowTest, LongNamesAreSeenToTheirEnd) {
  std::string name;
  for (int i = 0; i < 10; ++i) name += sjis("国");
  for (const bool vertical : {false, true}) {
    create(vertical ? Size{46, 242} : Size{242, 46});
    window.SetVertical(vertical, true);
    for (const uint8_t alignment : {0, 1, 2, 3}) {
      window.NewPage(true);
      window.DrawStringAligned(name, alignment);
      const Rect box = painted();
      // Ten letters of 24 make 240, while the margins would leave only 226 of the 242. More than
      // 234 painted pixels mean that no letter was cut off at either end.
      EXPECT_GT(vertical ? box.height() : box.width(), 234) << vertical << int{alignment};
    }
  }
}

TEST_F(WindowTest, ChoicesInTwoLinesKeepTheirLetters) {
  ChoiceMenu menu(host);
  menu.Init(place(), 0, 100, {200, 52}, 0, &font);
  // An opaque background of a known colour, so that every other pixel belongs to a letter.
  menu.SetBackground(1, 0x102030, 255);
  ASSERT_EQ(menu.AddItem({.text = sjis("国国国")}), 0);
  ASSERT_EQ(menu.AddItem({.text = sjis("国国国\n国国国")}), 0);
  const auto written = [&](int32_t index) {
    Rect box;
    for (int32_t y = 0; y < 52; ++y)
      for (int32_t x = 0; x < 200; ++x)
        if (menu.GetPicture(index)->GetPixel(x, y) != 0xFF102030u) box = box.united({x, y, x + 1, y + 1});
    return box;
  };
  EXPECT_EQ(written(1).width(), written(0).width());
  // The second line adds exactly one letter height, and equal widths show that the letters were
  // not made smaller: 2 * 24 fits into 52.
  EXPECT_EQ(written(1).height(), written(0).height() + 24);
}

TEST_F(WindowTest, TheLogTellsOfChoicesWithTooManyLines) {
  std::string told;
  // The listener writes to told, which is declared first so that it outlives it.
  const LogListener listener([&](Level, const std::string& line) { told += line; });
  ChoiceMenu menu(host);
  menu.Init(place(), 0, 100, {200, 30}, 0, &font);
  ASSERT_EQ(menu.AddItem({.text = "one"}), 0);
  ASSERT_EQ(menu.AddItem({.text = "a\nb"}), 0);
  // Two lines in a cell of 30 are still accepted without a word; the third one is too much.
  EXPECT_EQ(told, "");
  ASSERT_EQ(menu.AddItem({.text = "a\nb\nlast"}), 0);
  EXPECT_TRUE(told.ends_with("last")) << told;
}

TEST_F(WindowTest, LongChoicesHaveSmallerLettersAndMoreLinesInTheirCells) {
  ChoiceMenu menu(host);
  menu.Init(place(), 0, 100, {100, 60}, 0, &font);
  menu.SetBackground(1, 0x102030, 255);
  menu.highlightMode = 0;
  std::string text;
  int32_t index = 0, height = 0;
  // The text grows from one round to the next. Each letter has two bytes, which is why the size is
  // compared with twice the number.
  for (const int32_t characters : {3, 4, 5, 10, 18, 60}) {
    while (text.size() < size_t(characters) * 2) text += sjis("国");
    ASSERT_EQ(menu.AddItem({.text = text}), 0);
    // The menu may write with smaller letters, but the caller's font must come back as it was.
    EXPECT_EQ(font.height(), 24);
    const DibSurface& picture = *menu.GetPicture(index++);
    Rect written;
    for (int32_t y = 0; y < 60; ++y)
      for (int32_t x = 0; x < 100; ++x)
        if (picture.GetPixel(x, y) != 0xFF102030u) written = written.united({x, y, x + 1, y + 1});
    EXPECT_TRUE((Rect{8, 2, 92, 58}).contains(written)) << characters;
    // Takes over the new height and hands out the one of the round before, for the comparisons
    // below.
    const int32_t before = std::exchange(height, static_cast<int32_t>(written.height()));
    // Three letters take 72 of the 84 pixels between 8 and 92. Four would take 96, so they are
    // made smaller and still stand in one line; the fifth leads to a second line.
    if (characters == 4) {
      EXPECT_LT(height, before);
    }
    if (characters == 5) {
      EXPECT_GT(height, 24);
    }
    if (characters == 60) {
      EXPECT_LT(height, 14);  // it has no room, and ends behind a character
    }
  }
}

}  // namespace
}  // namespace vn
