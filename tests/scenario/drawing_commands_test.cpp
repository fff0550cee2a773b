// What scripts draw: surfaces onto each other, texts, sprites on stages.
#include <gtest/gtest.h>

#include "display/images/library_operations.h"
#include "display/pictures.h"
#include "objects/text/glyph_font.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

struct DrawingCommands : testing::Test {
  // Calls a command by its name with values from C++, so that surfaces and numbers can be handed
  // over without writing a script.
  int32_t call(const std::string& name, const std::vector<ArgValue>& words) { return game.call(name, words); }
  GameFixture game;
};

// In the place of a coordinate this number means that none is given. A command then takes its
// usual value and ignores the rest of the group: in CmdBlt, kNone and 4 as the target place become
// 0, 0, and as the first number of a rectangle it stands for the whole picture.
constexpr int32_t kNone = 65535;

// One command with its arguments, and beside it the direct call that must give the same pixels and
// the same code. The function gets a separate surface to draw on, so both results can be compared.
struct DrawingCase {
  const char* command;
  std::vector<ArgValue> words;
  std::function<int(DibSurface& to)> same;
};

// Every command does what its operation does when it gets the arguments in their places.
TEST_F(DrawingCommands, ReachTheirOperations) {
  constexpr int32_t kWidth = 24, kHeight = 20;
  using S = DibSurface;
  const Rect part{2, 3, 12, 11}, second{4, 1, 17, 15};
  const Size size{17, 9};
  const Quad quad{Point{1, 2}, {15, 4}, {3, 16}, {18, 17}};
  // Declared before the table because its rows hold their addresses. They are still empty here;
  // the loop below creates and fills them afresh for each row.
  S t, s, r;  // the target, a source and a rule image
  // The numbers in a row are mostly different from each other, so arguments in the wrong order
  // show up in the pixels. Packed colours have to be read as bytes: in CmdWeightedBlt 200, 180,
  // 160 are 0xC8B4A0 and 10, 20, 30 are 0x0A141E. The last rows draw nothing: a missing target
  // gives -1, and without any arguments the code depends on the command.
  const std::vector<DrawingCase> cases = {
      {"CmdBlt", {&t, &s, kNone, 4, 1, 1, 5, 5}, [&](S& to) { return to.Blt(&s, 0, 0); }},
      {"CmdBlt", {&t, &s, 5, 4, kNone, 1, 5, 5}, [&](S& to) { return to.Blt(&s, 5, 4); }},
      {"CmdBlt", {&t, &s, 5, 4, 2, 3, 12, 11}, [&](S& to) { return to.Blt(&s, 5, 4, &part); }},
      {"CmdBltScaled", {&t, &s, kNone, 9, 1, 1}, [&](S& to) { return to.BltScaled(&s, nullptr, 0, 0); }},
      {"CmdBltScaled", {&t, &s, 17, 9, 1, 2, kNone}, [&](S& to) { return to.BltScaled(&s, &size, 1, 2); }},
      {"CmdBltScaledMirror",
       {&t, &s, 2, 17, 9, 1, 2, 2, 3, 12, 11},
       [&](S& to) { return to.BltScaledMirror(2, &s, &size, 1, 2, &part); }},
      {"CmdAlphaBltMirror", {&t, &s, 1, 6, 4, kNone}, [&](S& to) { return to.AlphaBltMirror(1, &s, 6, 4); }},
      {"CmdBltAlphaChannel", {&t, &r, 3, 3, kNone}, [&](S& to) { return to.BltAlphaChannel(&r, 3, 3); }},
      {"CmdBltFromObject", {&t, &s, 3, 3, kNone}, [&](S& to) { return to.BltFromObject(&s, 3, 3); }},
      {"CmdFillThroughMask",
       {2, &t, &r, 99, 10, 20, 30, 3, 3, kNone},
       [&](S& to) { return to.BlendColorByMask(2, &r, 99, 10, 20, 30, 3, 3); }},
      {"CmdOpacityBlt", {&t, &s, 77, 3, 3, kNone}, [&](S& to) { return to.OpacityBlt(&s, 77, 3, 3); }},
      {"CmdWeightedBlt",  // the source's weights come first
       {&t, &s, 10, 20, 30, 200, 180, 160, 3, 3, kNone},
       [&](S& to) { return to.WeightedBlt(&s, 0xC8B4A0, 0x0A141E, 3, 3); }},
      {"CmdHalfBlendBlt", {1, &t, &s, 2, 3, kNone}, [&](S& to) { return to.HalfBlendBlt(1, &s, 2, 3); }},
      {"CmdSubBlt", {&t, &s, 99, 3, 3, kNone}, [&](S& to) { return to.SubBlt(&s, 99, 3, 3); }},
      {"CmdAlphaBltOpacityScaled",
       {1, &t, &s, 99, 17, 9, 1, 2, kNone},
       [&](S& to) { return to.AlphaBltOpacityScaled(1, &s, 99, &size, 1, 2); }},
      {"CmdRuleBlend",
       {&t, &s, &r, 200, 100, 64, 0, 0, kNone},
       [&](S& to) { return to.RuleBlend(&s, &r, 200, 100, 64, 0, 0); }},
      {"CmdRuleBlend", {&t, &s, 0, 200, 100, 512, 0, 0, kNone}, [](S&) { return 3; }},
      {"CmdCrossFadeBlt", {&t, &s, 0, 99, 2, 3, kNone}, [&](S& to) { return to.BlurBlt(&s, 0, 99, 2, 3); }},
      {"CmdBltToQuad",
       {&t, &s, 1, 2, 15, 4, 3, 16, 18, 17, 2, 3, 12, 11, 4, 1, 17, 15},
       [&](S& to) { return to.BltToQuad(&s, quad, &part, &second); }},
      {"CmdBltFromQuad",
       {&t, &s, 1, 2, 15, 4, 3, 16, 18, 17, kNone, 0, 0, 0, 4, 1, 17, 15},
       [&](S& to) { return to.BltFromQuad(&s, quad); }},
      {"CmdBltRotatedInverse",
       {&t, &s, 4, 5, 6, 70, 80000, 200, 2, 3, 12, 11, kNone},
       [&](S& to) { return to.BltRotatedInverse(&s, 4, 5, 6, 70, 80000, 200, &part); }},
      {"CmdBlendRect",
       {&t, &s, 2, 99, 1, 3, 3, kNone},
       [&](S& to) { return ImageBlendRect(to, &s, BlendMethod::kAlpha, 99, true, 3, 3, nullptr); }},
      {"CmdStretchBlendRect",
       {&t, &s, 2, 1, 200, 0, 17, 9, 1, 2, kNone},
       [&](S& to) { return ImageStretchBlt(to, &s, BlendMethod::kAlpha, 1, 200, false, &size, 1, 2, nullptr); }},
      {"CmdAffineBlt",
       {&t, &s, 1, 2, 15, 4, 3, 16, 0, 0, 255, 0, 1, 0x123456, kNone},
       [&](S& to) {
         // The corners arrive as whole pixels and are moved by half a pixel each way: (1, 2)
         // becomes (0.5, 1.5) and (15, 4) becomes (14.5, 3.5).
         return ImageAffineBlt(to, &s, {{0.5, 1.5}, {14.5, 3.5}, {2.5, 15.5}}, nullptr, BlendMethod::kCopy, 0, 255,
                               false, true, 0x123456, nullptr);
       }},
      {"CmdAffineBlt",  // in its own size, mirrored
       {&t, &s, kWidth, 0, 0, 0, kWidth, kHeight, 0, 1, 255, 0, 0, 0, kNone},
       [&](S& to) { return to.BltMirror(0, &s, 0, 0); }},
      {"CmdAffineBltMatrix",
       {&t, &s, 61440, 8192, -8192, 61440, 3 << 16, 2 << 16, 2, 0, 255, 1, 0, 0, 2, 3, 12, 11, 4, 1, 17, 15},
       [&](S& to) {
         // The matrix arrives in fixed point with 65536 as one: 61440 / 65536 is 0.9375, 8192 /
         // 65536 is 0.125, and 3 << 16 is a shift of 3 pixels.
         return ImageAffineBltMatrix(to, &s, {0.9375, 0.125, -0.125, 0.9375, 3, 2}, &part, BlendMethod::kAlpha, 0, 255,
                                     true, false, 0, &second);
       }},
      {"CmdFillRect", {&t, 2, 3, 12, 11, 7, 8, 9}, [&](S& to) { return to.Fill(7, 8, 9, &part); }},
      {"CmdFillValue", {&t, 0x12345678, kNone}, [](S& to) { return to.FillArgb(0x12345678); }},
      {"CmdFillColor", {&t, 7, 8, 9, 99, 2, 3, 12, 11}, [&](S& to) { return to.FillColor(7, 8, 9, 99, &part); }},
      {"CmdColorBalance",
       {&t, 100, 128, 200, -5, 6, -7, kNone},
       [](S& to) {
         return to.ColorBalance({100, 128, 200, -5, 6, -7});
       }},
      {"CmdTwoColorOp",
       {&t, 1, 1, 2, 3, 200, 100, 50, 2, 3, 12, 11},
       [&](S& to) { return to.FillGradient(1, 0x010203, 0xC86432, &part); }},
      {"CmdBoxBlur", {&t, 2, 1, 1, kNone}, [](S& to) { return ImageBoxBlur(to, 2, 1, nullptr, true); }},
      {"CmdCrossFadeImages",
       {&t, &s, &t, 99, 1, 2, 3, 9, 8, kNone, 5, 5, 5},
       [&](S& to) {
         // The three fives behind kNone in the arguments must have no effect, so both rectangles
         // are empty here.
         return ImageCrossFade(to, &s, &t, 99, AlphaMode::kStraight, {2, 3}, {9, 8}, {}, {});
       }},
      {"CmdRuleTransitionStep",
       {&t, &s, &t, &r, 99, 64, 0, kNone},
       [&](S& to) { return ImageRuleTransition(to, &s, &t, &r, 99, 64, AlphaMode::kColorOnly, {}, {}, {}, {}, {}); }},
      {"CmdScaleAlpha", {&t, 64, 9, kNone}, [](S& to) { return to.AlphaBalance(64, 9); }},
      {"CmdBlt", {0, &s, kNone}, [](S&) { return -1; }},
      {"CmdTwoColorOp", {}, [](S&) { return -2; }},
      {"CmdFillValue", {}, [](S&) { return 0; }},
  };
  Dice dice(19);
  DibSurface expected;
  for (const DrawingCase& c : cases) {
    // Only the target has a context and a region; the region is what the check for marked changes
    // at the end of the loop relies on. The rule image has 8 bits, as it serves as a mask.
    t.Create(kWidth, kHeight, 32, kWithContext | kWithRegion);
    s.Create(kWidth, kHeight, 32, kPlainSurface);
    r.Create(kWidth, kHeight, 8, kPlainSurface);
    for (DibSurface* surface : {&t, &s, &r}) fillRandom(*surface, dice);
    // Made after the random fill, since it has to start with the target's pixels: rows that draw
    // nothing also demand that both surfaces are equal.
    expected.CreateLike(&t, 2);
    const std::vector<uint32_t> before = pixelsOf(t);
    // The direct call has to come before the command. Some rows use the target as a source as
    // well, and after the command its pixels would no longer be those the command started from.
    const int code = c.same(expected);
    EXPECT_EQ(call(c.command, c.words), code) << c.command;
    EXPECT_EQ(pixelsOf(t), pixelsOf(expected)) << c.command;
    // Compares with the pixels from before the call: what a command has changed must also be
    // marked as changed.
    EXPECT_TRUE(changesAreMarked(t, before)) << c.command;
  }
}

TEST_F(DrawingCommands, SurfacesChangeTheirDepth) {
  // Each check adds one digit, so the place of a 0 in the result tells which one failed. Grey 200
  // becomes 200 * 0x10101 with 32 bits, a pixel outside the surface reads as -1, and SetWholeAlpha
  // replaces only the top byte. Pure red turns into 76 with 8 bits, which is 0.299 * 255 rounded
  // down. A depth of 16 is refused with 2; no surface, or a canvas, gives -1.
  EXPECT_EQ(game.run(R"(
    local image
    image = CreateSurface(2, 1, 8, 0)
    SetPixel(image, 0, 0, 200)
    SetPixel(image, 1, 0, 3)
    CopyPalette(image, CreateSurface(2, 1, 8, 0))
    retNvsExp = ConvertSurfaceDepth(image, 32) == 0 and GetPixel(image, 0, 0) == 200 * 0x10101
    SetPixel(image, 1, 0, 0x80FF0000)
    retNvsExp = retNvsExp * 10 + (GetPixel(image, 1, 0) == 0x80FF0000 and GetPixel(image, 2, 0) == -1)
    SetWholeAlpha(image, 7)
    retNvsExp = retNvsExp * 10 + (GetPixel(image, 1, 0) == 0x07FF0000 and IsSurfaceModified(image))
    retNvsExp = retNvsExp * 10 + (ConvertSurfaceDepth(image, 8) == 0 and GetPixel(image, 1, 0) == 76)
    retNvsExp = retNvsExp * 10 + (ConvertSurfaceDepth(image, 16) == 2 and ConvertSurfaceDepth(0, 8) == -1)
    retNvsExp = retNvsExp * 10 + (ConvertSurfaceDepth(CreateCanvas(4, 4, 32, 0), 8) == -1)
  )"),
            111111);
}

TEST_F(DrawingCommands, FontsDrawUntilTheyAreGone) {
  // Two characters of 20 pixels are 40 wide. The decoration's offsets -3 and 4 widen the text by 3
  // and 4 pixels, to 43 by 24, and with the line spacing taken from it two lines are 2 * 24 = 48
  // high. The handle is copied to old before DestroyFont, because that call sets the script's
  // variable to 0. The last drawing names no font and still has to leave a mark although the
  // default font was destroyed.
  EXPECT_EQ(game.run(R"(
    local font
    local old
    local width
    local height
    local page
    local blank
    font = CreateGlyphFont("ＭＳ ゴシック", 20)
    retNvsExp = MeasureText(font, "山山", &width, &height, 0, 0) == 1 and width == 40 and height == 20
    SetTextDecoration(font, 1, -3, 4)
    MeasureText(font, "山山", &width, &height, &old, 0)
    retNvsExp = retNvsExp * 10 + (width == 43 and height == 24 and old == -3)
    SetLineSpacingFromShadow(font, 1)
    MeasureText(font, "山\n山", 0, &height, 0, 0)
    retNvsExp = retNvsExp * 10 + (height == 48)
    retNvsExp = retNvsExp * 10 + (SetUnderlineStrike(font, 1, 0) == -2 and SetFontHeight(0, 5) == -1)
    page = CreateSurface(60, 30, 32, 1)
    blank = GetPixel(page, 9, 9)
    retNvsExp = retNvsExp * 10 + (DrawText(page, 0, 0, "■", font) == 0 and GetPixel(page, 9, 9) != blank)
    retNvsExp = retNvsExp * 10 + (SetDefaultFont(font) and not SetDefaultFont(0))
    old = font
    retNvsExp = retNvsExp * 10 + (DestroyFont(&font) == 0 and font == 0 and SetTextColor(old, 1, 2, 3) == 0)
    FillObject(page, 0, 0, 0)
    retNvsExp = retNvsExp * 10 + (DrawTextFormatted(page, 0, 0, "%s", "■") == 0 and GetPixel(page, 9, 9) != 0)
    retNvsExp = retNvsExp * 10 + (EnumFontFamilies(13, 128) > 0 and GetFontFamilyNamePointer(100000) == 0)
  )"),
            111111111);
}

TEST_F(DrawingCommands, SpritesStandOnStages) {
  // The sprite back covers x 2 to 5 and y 3 to 6, front x 4 to 7 and y 4 to 6, so (5, 4) lies in
  // both and shows which is on top. The lower priority number wins: front with 10 covers back with
  // 20 until it is given 30. Composing again without a change gives -1. Moved by 10, back starts
  // at x 12, and so (13, 4) shows its colour. Once the image is destroyed the sprite shows
  // nothing, and the background comes through, but its node can still be removed.
  EXPECT_EQ(game.run(R"(
    local screen = CreateOverlayCanvas(20, 10, 32, 2)
    local plain = CreateCanvas(20, 10, 32, 0)
    local image = CreateSurface(4, 4, 32, 0)
    local front
    local back
    FillObject(image, 0, 0, 200)
    SetStageBackgroundColor(screen, 0x00AA00, 1)
    back = CreateSprite(image, 65535, 0, 0, 0, 2, 3)
    front = CreateColorRect(4, 3, 0xFF0000C8 + 0x640000, 4, 4)
    retNvsExp = InsertNode(screen, back, 20, 0, 0) == 0 and InsertNode(screen, front, 10, 0, 0) == 0
    retNvsExp = retNvsExp * 10 + (InsertNode(screen, back, 20, 0, 1) == 2 and InsertNode(plain, back, -1, 0, 0) == -1)
    retNvsExp = retNvsExp * 10 + (ComposeStage(screen) == 0 and ComposeStage(screen) == -1)
    retNvsExp = retNvsExp * 10 + (GetPixel(screen, 3, 4) == 200 and GetPixel(screen, 1, 4) == 0xAA00)
    retNvsExp = retNvsExp * 10 + ((GetPixel(screen, 5, 4) & 0xFFFFFF) == 0x6400C8)
    SetNodePriority(screen, front, 30, 0)
    ComposeStage(screen)
    retNvsExp = retNvsExp * 10 + (GetPixel(screen, 5, 4) == 200 and GetNodeState(front) == 2)
    retNvsExp = retNvsExp * 10 + (MoveNode(back, 10, 0) == 1 and SetNodePosition(back, 12, 3) == 0)
    DestroySprite(&front)
    ComposeStage(screen)
    retNvsExp = retNvsExp * 10 + (GetPixel(screen, 5, 4) == 0xAA00 and GetPixel(screen, 13, 4) == 200)
    DestroyObject(&image)
    ComposeStage(screen)
    retNvsExp = retNvsExp * 10 + (GetPixel(screen, 13, 4) == 0xAA00 and RemoveNode(screen, back) == 1)
  )"),
            111111111);
}

// What a script leaves out at the end is usual, not the number that marks it.
TEST_F(DrawingCommands, LastWordsMayBeLeftOut) {
  // The sprite stands at (0, 0) with its full 4 by 4 pixels when only the image is named, so (3,
  // 3) is inside and (4, 4) already background. After its removal the same colour at (3, 3) comes
  // from the background image. DestroySpritesByOwner(1) must not reach a sprite created without an
  // owner, which the last InsertNode shows.
  EXPECT_EQ(game.run(R"(
    local screen = CreateOverlayCanvas(20, 10, 32, 2)
    local image = CreateSurface(4, 4, 32)
    FillObject(image, 0, 0, 200)
    local sprite = CreateSprite(image)
    InsertNode(screen, sprite, 5)
    SetStageBackgroundColor(screen, 0x00AA00)
    ComposeStage(screen)
    retNvsExp = GetPixel(screen, 3, 3) == 200 and GetPixel(screen, 4, 4) == 0xAA00
    RemoveNodesWhere(screen, 0, -1)
    SetStageBackgroundImage(screen, image)
    ComposeStage(screen)
    retNvsExp = retNvsExp * 10 + (GetNodeState(sprite) == 0 and GetPixel(screen, 3, 3) == 200)
    DestroySpritesByOwner(1)
    retNvsExp = retNvsExp * 10 + (InsertNode(screen, sprite, 5) == 0)
  )"),
            111);
}

TEST_F(DrawingCommands, PrimitivesStandOnTheDisplay) {
  // The part from x 2 to 6 is 4 wide, so the rectangle reaches from 30 to 34. A width of 0 in
  // SetDisplaySizeAndPosition keeps those 4 pixels: placed at (5, 6) with a height of 12, the last
  // point hit is (8, 17). With the last argument 1 the hit test looks at the picture too, and a
  // picture filled with its key colour is not hit. Surface and canvas images cannot stand in for
  // each other, neither on creation nor in SetDisplayImage.
  EXPECT_EQ(game.run(R"(
    local image = CreateSurfaceImage(8, 6)
    local canvas = CreateCanvasImage(9, 9, 32, 1)
    local shown = CreateImageRect(image, 2, 1, 6, 4, 30, 20)
    local left
    local right
    retNvsExp = GetDisplayRect(shown, &left, 0, &right, 0) and left == 30 and right == 34
    SetDisplaySizeAndPosition(shown, 0, 12, 5, 6)
    retNvsExp = retNvsExp * 10 + (HitTestDisplayObject(shown, 8, 17, 0) and not HitTestDisplayObject(shown, 9, 17, 0))
    FillObject(image, 255, 0, 255)
    SetColorKeyRGB(image, 255, 0, 255)
    retNvsExp = retNvsExp * 10 + (HitTestDisplayObject(shown, 8, 17, 1) == 0)
    retNvsExp = retNvsExp * 10 + (CreateImageRect(canvas) == 0 and CreateCanvasRect(image) == 0)
    retNvsExp = retNvsExp * 10 + (DisplayObjectsIntersect(shown, CreateCanvasRect(canvas)) == 1)
    retNvsExp = retNvsExp * 10 + (AttachAfterEqual(shown, 5, 1) == 0 and AttachAfterEqual(shown, 5, 1) == 2)
    SetVisibleWhere(0, 65535, 0)
    retNvsExp = retNvsExp * 10 + (IsDisplayVisible(shown) == 0 and SetDisplayImage(shown, canvas) == 1)
    SetVisibleWhere(1, 5)
    retNvsExp = retNvsExp * 10 + IsDisplayVisible(shown)
    DetachTag(1)
    retNvsExp = retNvsExp * 10 + (SetImageCursor(shown, 2, 100, 1, 1, 1) == 0)
    retNvsExp = retNvsExp * 10 + (AttachBeforeEqual(shown, -1, 7) == 0 and DestroyDisplayObject(&shown) == 0)
  )"),
            1111111111);
}

// A pattern without a target, also one whose target has gone, stands where its picture does.
TEST_F(DrawingCommands, PatternsAreFoundWhereTheyAreSeen) {
  // The image is 8 wide and stands at x 2, so without a target only x 2 to 9 is hit: 3 is inside,
  // 1 and 10 are not. With a target of 20 pixels, x 12 is hit as well, though the image does not
  // reach it. Destroying the target brings the pattern back to the place of its image, and without
  // the image nothing is left to hit.
  EXPECT_EQ(game.run(R"(
    local image = CreateSurfaceImage(8, 6)
    local target = CreateSurfaceImage(20, 6)
    local bare = CreatePatternObject(0, image, 12, 2, 1, 64)
    local drawn = CreatePatternObject(target, image, 12, 2, 1, 64)
    retNvsExp = HitTestDisplayObject(bare, 3, 3, 0) and HitTestDisplayObject(bare, 3, 3, 1)
    retNvsExp = retNvsExp * 10 + (HitTestDisplayObject(bare, 1, 3, 0) == 0 and HitTestDisplayObject(bare, 10, 3, 1) == 0)
    retNvsExp = retNvsExp * 10 + (HitTestDisplayObject(drawn, 12, 3, 0) == 1)
    DestroyObject(&target)
    retNvsExp = retNvsExp * 10 + (HitTestDisplayObject(drawn, 3, 3, 0) == 1 and HitTestDisplayObject(drawn, 12, 3, 1) == 0)
    DestroyObject(&image)
    retNvsExp = retNvsExp * 10 + (HitTestDisplayObject(drawn, 3, 3, 0) == 0 and HitTestDisplayObject(bare, 3, 3, 1) == 0)
  )"),
            11111);
}

TEST_F(DrawingCommands, APictureFollowsThePointer) {
  // A canvas rectangle is refused as a pointer with 3. The image rectangle is taken, with 4 and 2
  // as the point within the picture that marks the pointer's place.
  EXPECT_EQ(game.run(R"(
    local image = CreateSurfaceImage(40, 6)
    local hand = CreateImageRect(image, 10, 0, 20, 6, 0, 0)
    local canvas = CreateCanvasRect(CreateCanvasImage(9, 9, 32, 1))
    AttachAfterEqual(hand, 5, 1)
    retNvsExp = SetImageCursor(canvas, 0, 0, 0, 0, 0) == 3 and SetImageCursor(hand, 3, 100, 0, 4, 2) == 0
  )"),
            1);
  MouseInput& mouse = game.input.mouse;
  // The script holds the picture by a handle, so the test gets the object from the mouse. Without
  // it the checks below would have nothing to look at.
  RegistryMember* const hand = mouse.imageCursor();
  ASSERT_TRUE(hand);
  EXPECT_FALSE(mouse.systemCursorShown());
  game.display.screenSize = {64, 64};
  PixelSurface& back = *game.display.GetBackSurface();
  mouse.SetPosition({24, 12});
  // The picture is moved by the input's update after the mouse has got its new position: (24, 12)
  // less the marked point (4, 2) gives (20, 10).
  game.input.Update();
  EXPECT_EQ((Point{hand->GetX(), hand->GetY()}), (Point{20, 10}));
  // The part is 10 pixels wide and starts at x 20, so 29 is its last column and 30 lies outside.
  EXPECT_TRUE(hand->HitTest(29, 15, true));
  EXPECT_FALSE(hand->HitTest(30, 15, true));
  EXPECT_EQ(game.display.primitives.DrawAll(back, back.bounds()), 0);
  // Taking the picture away has to do both things: bring back the system's pointer and hide the
  // picture, which would otherwise stay where it stood.
  mouse.SetImageCursor(nullptr, 0, 0, false, 0, 0);
  EXPECT_TRUE(mouse.systemCursorShown());  // the player must not be left without a pointer
  EXPECT_FALSE(hand->IsVisible());
}

// The key's colour is see-through on the display, whatever else is drawn on the canvas; for who copies from the canvas
// it is a colour like any other.
TEST_F(DrawingCommands, ACanvasHasItsKeyOnTheDisplayAlone) {
  const struct {
    // The fill covers the canvas with the key's colour, and the spot is drawn over the lower right
    // quarter afterwards. With 8 bits both are palette numbers: 1 is set to green and 2 to red, so
    // the key is still given as a colour.
    const char *bits, *fill, *spot, *key;  // colours of 8 bits are their numbers
    uint32_t color;
    // An operation on the whole canvas that runs after the key is set and may rewrite each pixel,
    // the key's included. Empty means that none is run.
    const char* work = "";
  } cases[] = {{"32", "FillValue(canvas, 0xFF00FF00)", "255, 0, 0", "0, 255, 0", 0x00FF00},
               {"32", "FillValue(canvas, 0xFFFFFFFF)", "255, 0, 0", "255, 255, 255", 0xFFFFFF},
               {"32", "FillValue(canvas, 0x00FF00)", "255, 0, 0", "0, 255, 0", 0x00FF00, "Mosaic(canvas, 2, 0)"},
               {"32", "FillValue(canvas, 0x00FF00)", "255, 0, 0", "0, 255, 0", 0x00FF00, "Smooth(canvas, 2)"},
               {"8", "FillObject(canvas, 1, 0, 0)", "2, 0, 0", "0, 255, 0", 0x00FF00},
               {"8", "FillObject(canvas, 1, 0, 0)", "2, 0, 0", "0, 255, 0", 0x00FF00, "Mosaic(canvas, 2, 0)"}};
  for (const auto& each : cases) {
    // The key is set once by its colour and once by the pixel at (1, 1), which holds that colour
    // because the spot is not drawn yet.
    for (const bool byPlace : {false, true}) {
      const std::string what = std::string(each.bits) + " bits, " + each.key + ", " + each.work;
      // The order in the script matters. The key is set before the spot and the further work are
      // drawn, so both have to leave it in force. The copy is filled with 0x123456 before the last
      // Blt, so the colour read from it can only have come with that copy and not from the first
      // one.
      const int32_t copied = game.run(
          std::string("local canvas = CreateCanvasImage(8, 8, ") + each.bits + ", 0)\n" +
          "local copy = CreateSurface(8, 8, 32, 0)\nlocal shown = CreateCanvasRect(canvas)\n" +
          "Blt(copy, canvas)\nSetPaletteEntry(canvas, 1, 0, 255, 0, 1)\nSetPaletteEntry(canvas, 2, 255, 0, 0, 1)\n" +
          "FillValue(copy, 0x123456)\n" + each.fill + "\n" +
          (byPlace ? "SetColorKeyAt(canvas, 1, 1)" : std::string("SetColorKeyRGB(canvas, ") + each.key + ")") +
          "\nFillRect(canvas, 4, 4, 8, 8, " + each.spot + ")\n" + each.work +
          "\nAttachAfterEqual(shown, 5, 1)\nBlt(copy, canvas)\nretNvsExp = GetPixel(copy, 1, 1) & 0xFFFFFF");
      // For the copy the key is an ordinary colour: the pixel at (1, 1) arrives with it and is not
      // left out.
      EXPECT_EQ(static_cast<uint32_t>(copied), each.color) << what;
      game.display.screenSize = {8, 8};
      PixelSurface& back = *game.display.GetBackSurface();
      // A dark blue that no row uses, so a see-through pixel can be told from a drawn one.
      back.Fill(0, 0, 0x40);
      std::vector<Rect> places;
      game.display.primitives.TakeChanges(1, places);
      EXPECT_EQ(game.display.primitives.DrawAll(back, back.bounds()), 0) << what;
      const auto* pixels = reinterpret_cast<const uint32_t*>(back.pixels());
      // Row 1, column 1 of a surface 8 pixels wide: it lies in the key's area, so the blue behind
      // it has to remain. The next check takes row 6, column 6, in the middle of the spot. Both
      // points lie away from the edge at 4, where smoothing mixes the colours.
      EXPECT_EQ(pixels[8 + 1] & 0xFFFFFF, 0x000040u) << what;
      EXPECT_EQ(pixels[6 * 8 + 6] & 0xFFFFFF, 0xFF0000u) << what;
    }
  }
}

// What only a 3D device could show is there all the same, but for pictures in its memory.
TEST_F(DrawingCommands, FiguresAnswerWithoutADevice) {
  // The quad of 20 by 10 at (5, 6) ends before x 25 and y 16, so (24, 15) is hit and (25, 15) only
  // after it has grown to 30. A line of two points accepts index 1 but not 2. Calls for another
  // kind of figure have to be refused with 0: a line has no quad size, a triangle takes no line, a
  // quad no triangle alphas, and a state block cannot be rotated. The types 1 to 5 are the limit
  // tested here, with 5 taken and 6 refused. The last check covers the pictures that need a
  // device, which give 0.
  EXPECT_EQ(game.run(R"(
    local quad = CreateColorQuad(20, 10, 0x80FF0000, 5, 6)
    local line = CreatePolygon(4, 0xFFFFFFFF, 2, 0, 0, 9, 9)
    local corner = CreateTriangle(0, 0, 5, 0, 0, 5, 0xFFFFFFFF, 1, 1)
    retNvsExp = HitTestDisplayObject(quad, 24, 15, 1) and not HitTestDisplayObject(quad, 25, 15, 1)
    SetColorQuadSize(quad, 30, 10)
    retNvsExp = retNvsExp * 10 + (HitTestDisplayObject(quad, 25, 15, 1) and SetColorQuadSize(line, 3, 3) == 0)
    retNvsExp = retNvsExp * 10 + (SetVertexPosition(line, 1, 4, 4) and not SetVertexPosition(line, 2, 4, 4))
    retNvsExp = retNvsExp * 10 + (SetPolygonLine(line, 1, 2, 3, 4) and not SetPolygonLine(corner, 1, 2, 3, 4))
    retNvsExp = retNvsExp * 10 + (SetPrimitiveType(line, 5) and not SetPrimitiveType(line, 6))
    retNvsExp = retNvsExp * 10 + (SetTriangleAlphas(corner, 1, 2, 3) and not SetTriangleAlphas(quad, 1, 2, 3))
    retNvsExp = retNvsExp * 10 + (CreatePolygon(6, 0, 2) == 0 and CreatePolygon(0, 0, 0) == 0)
    retNvsExp = retNvsExp * 10 + (RotateDisplayObject(quad, 9, 4) and not RotateDisplayObject(CreateStateBlock(), 9, 4))
    retNvsExp = retNvsExp * 10 + (CreateCanvasObject(9, 9, 9, 32, 1) == 0 and LoadYmgImage(0, "a.ymg") == 0)
  )"),
            111111111);
}

}  // namespace
}  // namespace vn
