// Drawing into a surface that only the graphics-operations library can do; what the arguments mean stands in
// pixelops.h. Every operation marks what it changed. Unless a line says otherwise: 0; 1: no pixels here or in a source;
// 2: a depth that does not fit, or no library; 3: the library drew nothing. After a failure nothing is marked.
#pragma once

#include "display/images/dib_surface.h"
#include "display/images/pixelops.h"

namespace vn {

// Opacity 0 answers 0 at once. An 8-bit surface gives 1.
int ImageFillColorOnAlpha(DibSurface& surface, uint32_t color, uint8_t opacity, bool additive, const Rect* rect);
int ImageFillMask(DibSurface& surface, uint8_t value, const Rect* rect);

int ImageBlendRect(DibSurface& surface, EngineBitmap* source, BlendMethod method, uint8_t opacity, bool hold, int32_t x,
                   int32_t y, const Rect* rect);
int ImageStretchBlt(DibSurface& surface, EngineBitmap* source, BlendMethod method, uint32_t mode, uint8_t opacity,
                    bool hold, const Size* size, int32_t x, int32_t y, const Rect* rect);
int ImageAffineBlt(DibSurface& surface, EngineBitmap* source, const Corners& corners, const Rect* rect,
                   BlendMethod method, uint32_t mode, uint8_t opacity, bool hold, bool clear, uint32_t clearColor,
                   const Rect* clip);
int ImageAffineBltMatrix(DibSurface& surface, EngineBitmap* source, const AffineMatrix& matrix, const Rect* rect,
                         BlendMethod method, uint32_t mode, uint8_t opacity, bool hold, bool clear, uint32_t clearColor,
                         const Rect* clip);

int ImageBoxBlur(DibSurface& surface, int32_t xExtent, int32_t yExtent, const Rect* rect, bool alphaWeighted);

// Any depth. 0; 1: no pixels or no library; 2: the rectangle leaves the surface.
int ImageFlipVertical(DibSurface& surface, const Rect* rect);
int ImageFlipHorizontal(DibSurface& surface, const Rect* rect);

int ImageCrossFade(DibSurface& surface, EngineBitmap* first, EngineBitmap* second, uint8_t opacity, AlphaMode mode,
                   Point at, Size size, Point firstAt, Point secondAt);
// The rule is an 8-bit picture.
int ImageRuleTransition(DibSurface& surface, EngineBitmap* first, EngineBitmap* second, EngineBitmap* rule,
                        uint8_t phase, int32_t vagueness, AlphaMode mode, Point at, Size size, Point firstAt,
                        Point secondAt, Point ruleAt);

// The whole surface; false when nothing was done.
bool ImageConvertAlphaMode(DibSurface& surface, bool toStraight);  // else to colour multiplied by alpha
bool ImageMatteOverColor(DibSurface& surface, uint32_t color);
bool ImageMakeAlphaFromKey(DibSurface& surface, uint32_t key);

}  // namespace vn
