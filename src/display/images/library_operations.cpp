/*
 * Passes each drawing request to the active graphics library and turns its answer into the
 * engine's small result codes. The public functions wrap one library call in a lambda; most hand
 * it to the `draw` that checks pixels, depth and library, which goes on to the `draw` that runs it
 * and marks the changed rectangle. The flips check for themselves and go straight to the second. A
 * library must be active before that one is reached, as it uses the pointer unchecked.
 */
#include "display/images/library_operations.h"

#include <initializer_list>

#include "display/images/graphics_library.h"

namespace vn {

namespace {

// The two overloads keep the meanings apart: a bool true read as an int would be 1, and so count
// as a failure.
bool done(bool result) { return result; }
bool done(int result) { return result == 0; }

// Runs an operation and marks what it changed; `failed` when it drew nothing.
template <class Operation>
int draw(DibSurface& surface, int failed, Operation operation) {
  // The answer carries its own rectangle, already clipped by the library, so the callers need not
  // work out what was touched.
  const auto drawn = operation(*activeGraphicsLibrary());
  // The library's own codes end here. StretchBltRect, for one, answers 2 for a bad source
  // rectangle, which a caller would otherwise take for a wrong depth.
  if (!done(drawn.result)) return failed;
  if (!drawn.changed.empty()) surface.MarkChanged(drawn.changed);
  return 0;
}

// The checks run in a fixed order: pixels of the surface and of all sources first, then depth and
// library. An 8-bit surface with a null source therefore answers 1, not 2. Once they are passed,
// the operation may dereference its sources.
template <class Operation>
int draw(DibSurface& surface, std::initializer_list<EngineBitmap*> sources, Operation operation) {
  if (!surface.GetPixels()) return 1;
  for (EngineBitmap* source : sources) {
    if (!source || !source->GetPixels()) return 1;
  }
  // Settles the library too, which the other `draw` relies on.
  if (surface.GetBits() != 32 || !activeGraphicsLibrary()) return 2;
  for (EngineBitmap* source : sources) {
    if (source->GetBits() != 32) return 2;
  }
  return draw(surface, 3, operation);
}

}  // namespace

int ImageFillColorOnAlpha(DibSurface& surface, uint32_t color, uint8_t opacity, bool additive, const Rect* rect) {
  // Comes before every check, so even a surface without pixels answers 0.
  if (opacity == 0) return 0;
  // Tested here because the shared check would answer 2 for the depth; after this line, 2 can only
  // mean that no library is active.
  if (surface.GetBits() != 32) return 1;
  // The empty braces choose the overload with a list of sources, here none, and not the one with a
  // failure code.
  return draw(surface, {}, [&](const GraphicsLibrary& library) {
    return library.FillColorOnAlphaRect(surface, color, opacity, rect, additive);
  });
}

int ImageFillMask(DibSurface& surface, uint8_t value, const Rect* rect) {
  if (surface.GetBits() != 32) return 1;
  return draw(surface, {}, [&](const GraphicsLibrary& library) { return library.FillMaskRect(surface, value, rect); });
}

int ImageBlendRect(DibSurface& surface, EngineBitmap* source, BlendMethod method, uint8_t opacity, bool hold, int32_t x,
                   int32_t y, const Rect* rect) {
  // Opacity 0 has no short cut here, unlike in the colour fill: the call still reaches the
  // library.
  return draw(surface, {source}, [&](const GraphicsLibrary& library) {
    return library.BltRect(surface, *source, x, y, rect, method, opacity, hold);
  });
}

int ImageStretchBlt(DibSurface& surface, EngineBitmap* source, BlendMethod method, uint32_t mode, uint8_t opacity,
                    bool hold, const Size* size, int32_t x, int32_t y, const Rect* rect) {
  return draw(surface, {source}, [&](const GraphicsLibrary& library) {
    return library.StretchBltRect(surface, *source, size, x, y, rect, method, mode, opacity, hold);
  });
}

int ImageAffineBlt(DibSurface& surface, EngineBitmap* source, const Corners& corners, const Rect* rect,
                   BlendMethod method, uint32_t mode, uint8_t opacity, bool hold, bool clear, uint32_t clearColor,
                   const Rect* clip) {
  // With `clear` set, the changed rectangle can reach beyond the picture, since the library also
  // colours what the picture leaves uncovered.
  return draw(surface, {source}, [&](const GraphicsLibrary& library) {
    return library.AffineBltRect(surface, *source, corners, rect, method, mode, opacity, hold, clear, clearColor, clip);
  });
}

int ImageAffineBltMatrix(DibSurface& surface, EngineBitmap* source, const AffineMatrix& matrix, const Rect* rect,
                         BlendMethod method, uint32_t mode, uint8_t opacity, bool hold, bool clear, uint32_t clearColor,
                         const Rect* clip) {
  return draw(surface, {source}, [&](const GraphicsLibrary& library) {
    return library.AffineBltMatrixRect(surface, *source, matrix, rect, method, mode, opacity, hold, clear, clearColor,
                                       clip);
  });
}

// Has no depth test of its own, so an 8-bit surface answers 2 here, where the fills answer 1.
int ImageBoxBlur(DibSurface& surface, int32_t xExtent, int32_t yExtent, const Rect* rect, bool alphaWeighted) {
  return draw(surface, {}, [&](const GraphicsLibrary& library) {
    return library.BoxBlurRect(surface, xExtent, yExtent, rect, alphaWeighted);
  });
}

int ImageFlipVertical(DibSurface& surface, const Rect* rect) {
  // The shared checks would refuse 8-bit surfaces, so pixels and library are tested here; a
  // missing library gives 1, not 2.
  if (!surface.GetPixels() || !activeGraphicsLibrary()) return 1;
  return draw(surface, 2, [&](const GraphicsLibrary& library) {
    // Both slots have the same type, so the depth picks the function and one call serves either.
    return (surface.GetBits() == 32 ? library.FlipVertical : library.FlipVertical8)(surface, rect);
  });
}

int ImageFlipHorizontal(DibSurface& surface, const Rect* rect) {
  if (!surface.GetPixels() || !activeGraphicsLibrary()) return 1;
  return draw(surface, 2, [&](const GraphicsLibrary& library) {
    return (surface.GetBits() == 32 ? library.FlipHorizontal : library.FlipHorizontal8)(surface, rect);
  });
}

int ImageCrossFade(DibSurface& surface, EngineBitmap* first, EngineBitmap* second, uint8_t opacity, AlphaMode mode,
                   Point at, Size size, Point firstAt, Point secondAt) {
  return draw(surface, {first, second}, [&](const GraphicsLibrary& library) {
    return library.CrossFadeRect(surface, *first, *second, opacity, mode, at, size, firstAt, secondAt);
  });
}

int ImageRuleTransition(DibSurface& surface, EngineBitmap* first, EngineBitmap* second, EngineBitmap* rule,
                        uint8_t phase, int32_t vagueness, AlphaMode mode, Point at, Size size, Point firstAt,
                        Point secondAt, Point ruleAt) {
  // The rule is kept out of the list of sources, which must have 32 bits, and so needs its own
  // tests.
  if (!rule || !rule->GetPixels()) return 1;
  // Keeps the usual order, in which a surface without pixels counts before a wrong depth.
  if (rule->GetBits() != 8) return surface.GetPixels() ? 2 : 1;
  return draw(surface, {first, second}, [&](const GraphicsLibrary& library) {
    return library.RuleTransitionRect(surface, *first, *second, *rule, phase, vagueness, mode, at, size, firstAt,
                                      secondAt, ruleAt);
  });
}

// The result is turned round: code 0 becomes true, and codes 1, 2 and 3 all become false.
bool ImageConvertAlphaMode(DibSurface& surface, bool toStraight) {
  return draw(surface, {}, [&](const GraphicsLibrary& library) {
           return (toStraight ? library.ConvertAddAlphaToAlpha : library.ConvertAlphaToAddAlpha)(surface);
         }) == 0;
}

bool ImageMatteOverColor(DibSurface& surface, uint32_t color) {
  return draw(surface, {}, [&](const GraphicsLibrary& library) { return library.MatteOverColor(surface, color); }) == 0;
}

bool ImageMakeAlphaFromKey(DibSurface& surface, uint32_t key) {
  return draw(surface, {}, [&](const GraphicsLibrary& library) { return library.MakeAlphaFromKey(surface, key); }) == 0;
}

}  // namespace vn
