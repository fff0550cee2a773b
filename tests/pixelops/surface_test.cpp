/*
 * Runs the image operations on surfaces and checks two things: the result code and the region
 * marked as changed. A table holds one call for each case with its expected mark and error codes,
 * and a single test drives them all through the same conditions. A second test covers calls that
 * are valid but draw nothing. The operations use the active graphics library, which the fixture
 * sets and which must be put back wherever a test takes it away.
 */
#include "display/images/graphics_library.h"
#include "display/images/library_operations.h"
#include "pixelops/picture.h"

namespace vn {
namespace {

class SurfaceOperations : public testing::Test {
 protected:
  // The active library is global. The destructor clears it, so that later tests do not depend on
  // this fixture having run.
  SurfaceOperations() { SetActiveGraphicsLibrary(&library()); }
  ~SurfaceOperations() override { SetActiveGraphicsLibrary(nullptr); }
};

// Arguments that draw, what they must mark on a surface of 20 x 10, and the results when something is missing.
struct Operation {
  // Shown with each failure, as all cases share the same checks.
  const char* name;
  int (*run)(DibSurface& surface, EngineBitmap* source);
  Rect marked;
  // Results for a surface without pixels, for one of 8 bits and without an active library. An
  // eightBits of 0 means that the operation does work on 8 bits and must mark the same area there.
  int noPixels = 1, eightBits = 2, noLibrary = 2;
  bool readsSource = true;
};
const Rect area{2, 1, 9, 8}, everything{0, 0, 20, 10};
int code(bool done) { return done ? 0 : -1; }  // of the operations that answer true or false

const Operation operations[] = {
    {"blend",
     [](DibSurface& s, EngineBitmap* from) {
       // The area is 7 x 7 pixels, so at 15, 3 it would reach to 22, 10. The surface ends at 20,
       // which leaves a mark of {15, 3, 20, 10}.
       return ImageBlendRect(s, from, BlendMethod::kAdd, 99, false, 15, 3, &area);
     },
     {15, 3, 20, 10}},
    {"stretch",
     [](DibSurface& s, EngineBitmap* from) {
       return ImageStretchBlt(s, from, BlendMethod::kCopy, 1, 255, false, nullptr, 0, 0, &area);
     },
     everything},
    {"corners",
     [](DibSurface& s, EngineBitmap* from) {
       // Three corners are enough for a parallelogram: upper left, upper right and lower left. The
       // mark is the rectangle around them.
       const Corners corners{{3, 3}, {10, 3}, {3, 8}};
       return ImageAffineBlt(s, from, corners, &area, BlendMethod::kCopy, 0, 255, false, false, 0, nullptr);
     },
     {3, 3, 10, 8}},
    {"matrix",
     [](DibSurface& s, EngineBitmap* from) {
       return ImageAffineBltMatrix(s, from, {}, &area, BlendMethod::kCopy, 0, 255, false, true, 0, &area);
     },
     area},
    {"cross-fade",
     [](DibSurface& s, EngineBitmap* from) {
       // Position 5, 5 and size 3 x 2 give the mark {5, 5, 8, 7}.
       return ImageCrossFade(s, from, from, 99, AlphaMode::kAdditive, {5, 5}, {3, 2}, {}, {});
     },
     {5, 5, 8, 7}},
    {"rule transition",
     [](DibSurface& s, EngineBitmap* from) {
       // The rule picture needs 8 bits and lives only for this call.
       Picture rule(20, 10, 8);
       return ImageRuleTransition(s, from, from, &rule, 99, 9, AlphaMode::kStraight, {5, 5}, {3, 2}, {}, {}, {});
     },
     {5, 5, 8, 7}},
    {"colour", [](DibSurface& s, EngineBitmap*) { return ImageFillColorOnAlpha(s, 5, 99, true, &area); }, area, 1, 1, 2,
     false},
    {"mask", [](DibSurface& s, EngineBitmap*) { return ImageFillMask(s, 5, &area); }, area, 1, 1, 2, false},
    {"blur", [](DibSurface& s, EngineBitmap*) { return ImageBoxBlur(s, 1, 1, &area, true); }, area, 1, 2, 2, false},
    {"flip", [](DibSurface& s, EngineBitmap*) { return ImageFlipVertical(s, &area); }, area, 1, 0, 1, false},
    {"mirror", [](DibSurface& s, EngineBitmap*) { return ImageFlipHorizontal(s, &area); }, area, 1, 0, 1, false},
    {"to additive", [](DibSurface& s, EngineBitmap*) { return code(ImageConvertAlphaMode(s, false)); }, everything, -1,
     -1, -1, false},
    {"to straight", [](DibSurface& s, EngineBitmap*) { return code(ImageConvertAlphaMode(s, true)); }, everything, -1,
     -1, -1, false},
    {"matte", [](DibSurface& s, EngineBitmap*) { return code(ImageMatteOverColor(s, 5)); }, everything, -1, -1, -1,
     false},
    {"key", [](DibSurface& s, EngineBitmap*) { return code(ImageMakeAlphaFromKey(s, 5)); }, everything, -1, -1, -1,
     false},
};

TEST_F(SurfaceOperations, MarkWhatTheyChangeAndSayWhatIsMissing) {
  for (const Operation& operation : operations) {
    SCOPED_TRACE(operation.name);
    const auto expect = [&](int result, int bits, EngineBitmap* source, const Rect& marked) {
      // A fresh surface for every run, so that no mark is carried over from the run before. With 0
      // bits it is never created and has neither pixels nor a region to ask.
      DibSurface surface;
      if (bits) surface.Create(20, 10, bits, kWithRegion);
      EXPECT_EQ(operation.run(surface, source), result);
      EXPECT_EQ(surface.changed(), !marked.empty());
      if (bits) {
        EXPECT_EQ(surface.region()->bounds(), marked);
      }
    };
    Picture source(20, 10), gray(20, 10, 8), none(0, 0);
    expect(0, 32, &source, operation.marked);
    expect(operation.noPixels, 0, &source, {});
    // An operation that supports 8 bits is held to its usual mark, the others must leave none.
    expect(operation.eightBits, 8, &source, operation.eightBits ? Rect{} : operation.marked);
    // A source that is null or has no pixels gives 1, one of the wrong depth gives 2.
    if (operation.readsSource) {
      expect(1, 32, nullptr, {});
      expect(1, 32, &none, {});
      expect(2, 32, &gray, {});
    }
    SetActiveGraphicsLibrary(nullptr);
    // A missing library must be reported before anything is marked, even though surface and source
    // are fine.
    expect(operation.noLibrary, 32, &source, {});
    // The next operation in the table needs the library again.
    SetActiveGraphicsLibrary(&library());
  }
}

TEST_F(SurfaceOperations, MarkNothingWhenNothingWasDrawn) {
  // All calls share this surface, so the one check at the end covers each of them.
  DibSurface surface;
  surface.Create(20, 10, 32, kWithRegion);
  Picture source(20, 10);
  // Starts at column 20, the first one beyond the surface.
  const Rect outside{20, 0, 25, 5};
  EXPECT_EQ(ImageFillMask(surface, 5, &outside), 3);
  EXPECT_EQ(ImageBlendRect(surface, &source, BlendMethod::kAlpha, 255, false, 20, 0, nullptr), 3);
  EXPECT_EQ(ImageFlipVertical(surface, &outside), 2);
  // An opacity of 0 is a success, unlike a rectangle that misses the surface, but it must not mark
  // anything either.
  EXPECT_EQ(ImageFillColorOnAlpha(surface, 5, 0, false, nullptr), 0);
  EXPECT_EQ(ImageBlendRect(surface, &source, BlendMethod::kAlpha, 0, false, 0, 0, nullptr), 0);
  EXPECT_FALSE(surface.changed());
}

}  // namespace
}  // namespace vn
