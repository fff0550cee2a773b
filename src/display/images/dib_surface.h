// The surface that nearly everything is drawn with: a DibImage that knows what changed on it. Sprites, windows, text,
// effects and scripts own surfaces, load pictures into them and draw from one to another. Every operation that changes
// pixels adds the changed rectangle to the dirty region, if the surface keeps one, and sets the changed flag; on a
// failure, or when nothing is visible, both stay as they were.
//
// Text in surfaces stands with the fonts in objects/text, the operations that only the graphics-operations library
// offers (blend methods, affine drawing, cross-fades) in library_operations.h; both are free functions that end with
// MarkChanged.
#pragma once

#include <memory>
#include <string_view>

#include "base/bytes.h"
#include "display/images/dib_image.h"
#include "display/images/dirty_region.h"
#include "display/images/quad.h"
#include "display/kernels/adjust_rows.h"

namespace vn {

class YgpPluginHost;
struct DecodedImage;
struct PictureNotes;

enum SurfaceFlags : uint8_t {
  kPlainSurface = 0,
  kWithContext = 1,  // system text can be drawn into it
  kWithRegion = 2    // keeps a dirty region
};

// How a mirrored copy turns the picture. Numbers above 2 count as kMirrorAndFlip, in BltMirror onto 8 bits as kMirror.
enum MirrorMode : uint8_t { kMirror = 0, kFlip = 1, kMirrorAndFlip = 2 };

constexpr uint8_t kAlphaOnly = 2;  // of Invert

class DibSurface : public DibImage {
 public:
  // --- Life. Flags are SurfaceFlags.

  // 0; 1: bits other than 8 and 32; 2: bad size or no memory.
  int Create(int32_t width, int32_t height, int bits, uint8_t flags);
  void Release() override;
  int Resize(int32_t width, int32_t height) override;  // the region starts anew
  // Becomes a copy of `source`, with its flags when `flags` is 2, else only with kWithContext as given.
  // 0; 1: no source or no pixels in it; 2: no memory.
  int CreateLike(DibSurface* source, uint8_t flags);
  // Between 8 and 32 bits: through the palette, or to levels of grey. 0; 1: no pixels; 2: another depth; 3: no memory.
  int ConvertDepth(int bits);

  bool hasAlpha() const { return hasAlpha_; }  // the alpha bytes mean something
  void setHasAlpha(bool value) { hasAlpha_ = value; }
  // Pixels of 32 bits without alpha have 0 there, and nothing of them is seen where they are blended by it. True when
  // they are meant to be opaque: the picture came without alpha, or nothing has given it any.
  bool LacksAlpha() const;
  void GiveAlpha();  // makes them opaque, but for those of the colour key
  bool changed() const { return changed_; }
  void clearChanged() { changed_ = false; }                               // for whoever copied the change out
  DirtyRegion* region() { return recording_ ? region_.get() : nullptr; }  // null when the surface keeps none
  // While off, a surface with a region keeps none: somebody else knows what has changed.
  void RecordChanges(bool on) { recording_ = on; }
  const Bytes& extraData() const { return extraData_; }  // that came with the picture
  void MarkChanged(const Rect& rect);
  void MarkAllChanged() { MarkChanged(GetFullRect()); }

  // --- Pictures, by name or from memory. The surface takes the picture's size; a failed load leaves it empty, or as it
  // was when there was nothing to decode.
  // 0; 1, 6, 9, 10: as the host's DecodeMemoryInto; -3: no such file; 4: bad name.
  int LoadImage(YgpPluginHost& host, std::string_view name, uint8_t flags);
  int LoadImage(YgpPluginHost& host, ByteView data, uint8_t flags);
  int LoadImage8(YgpPluginHost& host, std::string_view name, uint8_t flags);
  int LoadImage8(YgpPluginHost& host, ByteView data, uint8_t flags);
  // Draws a picture into the surface, its top-left corner at (x, y); with `setPalette` an 8-bit surface takes the
  // picture's colours. 0; -1: nothing visible; 1: no pixels; 2: no such file; 3: cannot be decoded; 4: cannot be
  // converted.
  int LoadImageFile(YgpPluginHost& host, std::string_view name, int32_t x, int32_t y, bool setPalette);
  int LoadImageFile(YgpPluginHost& host, ByteView data, int32_t x, int32_t y, bool setPalette);
  // The host's result; -4: no pixels. Formats: 0 as it is, without alpha; 1 with alpha; 2 the alpha alone.
  int SaveImage(YgpPluginHost& host, std::string_view name, int format, uint32_t typeId = 0);

  // --- Filling. Without a rectangle: the clip rectangle. False: nothing was filled.
  bool Fill(uint8_t r, uint8_t g, uint8_t b, const Rect* rect = nullptr);  // alpha 0; 8 bits: the index `r`
  bool FillXYWH(int32_t x, int32_t y, int32_t width, int32_t height, uint8_t r, uint8_t g, uint8_t b);
  bool FillArgb(uint32_t argb, const Rect* rect = nullptr);  // 32 bits
  bool FillArgbXYWH(int32_t x, int32_t y, int32_t width, int32_t height, uint32_t argb);
  bool FillColorKeepAlpha(uint8_t r, uint8_t g, uint8_t b, const Rect* rect = nullptr);  // 32 bits

  bool SetPixel(int32_t x, int32_t y, uint32_t value);  // false outside
  bool SetWholeAlpha(uint8_t alpha);                    // false: not 32 bits

  // --- Palette of 8-bit surfaces. `show` tells that the change is to be seen now.
  int SetPalette(const uint32_t* entries, int32_t count, int32_t first);  // 0; 1: not an 8-bit surface
  bool SetPaletteEntry(uint8_t index, uint32_t color, bool show);
  bool FillPalette(uint32_t color, bool show);
  bool CopyPalette(DibSurface& source);

  // --- Colours of this surface. Without a rectangle: the clip rectangle. Pixels that equal the surface's colour key
  // stay as they are. 8-bit surfaces change through their palette and then only as a whole.
  bool Brightness(uint16_t level, const Rect* rect = nullptr);                   // 0 black, 255 as it is, 510 white
  bool BrightnessValues(uint16_t level, const Rect* rect = nullptr);             // of the alpha bytes; marks nothing
  bool AlphaBalance(uint16_t gain, int16_t offset, const Rect* rect = nullptr);  // marks nothing
  // 0; 1: not 32 bits.
  int FillColor(uint8_t r, uint8_t g, uint8_t b, uint8_t opacity, const Rect* rect = nullptr);
  int AddColor(uint8_t r, uint8_t g, uint8_t b, const Rect* rect = nullptr);
  int SubColor(uint8_t r, uint8_t g, uint8_t b, const Rect* rect = nullptr);
  int Grayscale(const Rect* rect = nullptr);  // 0; 1: no pixels; 3: a rectangle with 8 bits
  // 0; 1: no pixels or no palette; 2: a rectangle with 8 bits; 3: a gain or an offset out of range.
  int ColorBalance(const vn::ColorBalance& balance, const Rect* rect = nullptr);
  // Mode 0 the colours, 1 all four bytes, others (kAlphaOnly) the alpha alone. 0; 1: no pixels or no palette; 2: a
  // rectangle with 8 bits in mode 0.
  int Invert(uint8_t mode, const Rect* rect = nullptr);
  int Smooth(uint8_t mode, const Rect* rect = nullptr);  // 0; 1: no pixels; 2: fewer than 4 pixels in a direction
  // The grid's anchor: 1 top-left, 2 top-right, 3 bottom-left, 4 bottom-right, others the centre. 0; 1: no pixels.
  int Mosaic(int32_t blockSize, uint8_t anchor, const Rect* rect = nullptr);
  // From left to right (0) or top to bottom (1). 0; 1: no pixels; 2: fewer than 2 pixels to go; 3: another direction.
  int FillGradient(uint8_t direction, uint32_t from, uint32_t to, const Rect* rect = nullptr);

  // --- Drawing from another surface. (x, y) is where the source rectangle's corner lands; without a rectangle it is
  // the source's clip rectangle, without a size this surface's. All answer 0, also when nothing is visible; 1: no
  // pixels here or in the source; 2: a pair of depths that the operation does not know, or a failure of the library.
  //
  // Copies honour the source's colour key: 8 <- 8, 32 <- 8 and 32 <- 32 bits.
  int Blt(DibImage* source, int32_t x, int32_t y, const Rect* rect = nullptr, bool flip = false);
  int BltScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect = nullptr,
                bool flip = false);
  int BltMirror(uint8_t mode, DibImage* source, int32_t x, int32_t y, const Rect* rect = nullptr);
  int BltScaledMirror(uint8_t mode, DibImage* source, const Size* size, int32_t x, int32_t y,
                      const Rect* rect = nullptr);
  // Bilinear, without the key; targets of half the size and less take the nearest pixel.
  int BltScaledSmooth(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect = nullptr);

  // Blends by the source's alpha: 32 <- 32 bits, and so are all that follow but the alpha channel's.
  int AlphaBlt(DibImage* source, int32_t x, int32_t y, const Rect* rect = nullptr, bool flip = false);
  int AlphaBltScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect = nullptr,
                     bool flip = false);
  int AlphaBltMirror(uint8_t mode, DibImage* source, int32_t x, int32_t y, const Rect* rect = nullptr);
  int AlphaBltScaledMirror(uint8_t mode, DibImage* source, const Size* size, int32_t x, int32_t y,
                           const Rect* rect = nullptr);

  // 8-bit values into the alpha bytes, or the alpha bytes into 8-bit values.
  int BltAlphaChannel(DibImage* source, int32_t x, int32_t y, const Rect* rect = nullptr, bool flip = false);
  int BltAlphaChannelScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect = nullptr,
                            bool flip = false);
  int BltAlphaChannelMirror(uint8_t mode, DibImage* source, int32_t x, int32_t y, const Rect* rect = nullptr);
  int BltAlphaChannelScaledMirror(uint8_t mode, DibImage* source, const Size* size, int32_t x, int32_t y,
                                  const Rect* rect = nullptr);

  int BltColorOnly(DibImage* source, int32_t x, int32_t y, const Rect* rect = nullptr);
  int BltColorOnlyScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect = nullptr);
  int BltAlphaOnly(DibImage* source, int32_t x, int32_t y, const Rect* rect = nullptr);
  int BltAlphaOnlyScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect = nullptr);

  // One opacity for all pixels; these honour the key.
  int OpacityBlt(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect = nullptr);
  int OpacityBltScaled(DibImage* source, uint8_t opacity, const Size* size, int32_t x, int32_t y,
                       const Rect* rect = nullptr);
  // A weight for each channel, packed like a pixel: target * weight + source * weight.
  int WeightedBlt(DibImage* source, uint32_t targetWeights, uint32_t sourceWeights, int32_t x, int32_t y,
                  const Rect* rect = nullptr);
  int WeightedBltScaled(DibImage* source, uint32_t targetWeights, uint32_t sourceWeights, const Size* size, int32_t x,
                        int32_t y, const Rect* rect = nullptr);
  // Mode 0 the mean of both, 1 the sum, 2 the difference; others draw nothing and still mark.
  int HalfBlendBlt(uint8_t mode, DibImage* source, int32_t x, int32_t y, const Rect* rect = nullptr);
  int HalfBlendBltScaled(uint8_t mode, DibImage* source, const Size* size, int32_t x, int32_t y,
                         const Rect* rect = nullptr);
  // Cross-fades colours and alpha of two pictures that both carry alpha.
  int FadeBlt(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect = nullptr);

  // Adds or subtracts the source times the opacity, without its alpha.
  int AddBlt(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect = nullptr);
  int SubBlt(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect = nullptr);
  // By the source's alpha times the opacity: mode 0 blends, 1 adds, 2 subtracts; others draw nothing and still mark.
  int AlphaBltOpacity(uint8_t mode, DibImage* source, uint8_t opacity, int32_t x, int32_t y,
                      const Rect* rect = nullptr);
  int AlphaBltOpacityScaled(uint8_t mode, DibImage* source, uint8_t opacity, const Size* size, int32_t x, int32_t y,
                            const Rect* rect = nullptr);
  // The same onto a surface whose own alpha counts.
  int BlendBlt3(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect = nullptr);
  int BlendBlt3Scaled(DibImage* source, uint8_t opacity, const Size* size, int32_t x, int32_t y,
                      const Rect* rect = nullptr);
  // A colour through an 8-bit mask; modes as above.
  int BlendColorByMask(uint8_t mode, DibImage* mask, uint8_t opacity, uint8_t r, uint8_t g, uint8_t b, int32_t x,
                       int32_t y, const Rect* rect = nullptr);

  // One step of a transition by a rule image, an 8-bit picture (null: the source's alpha) whose dark parts change
  // first. Phase 0 is before the change, 256 the plain cross-fade, 512 after it; vagueness is the width of the soft
  // edge. Also 3: phase above 512, or vagueness 0 or above 511; 4: the rule image is smaller than the drawn part, or
  // not 8-bit.
  int RuleBlend(DibImage* source, DibImage* rule, uint8_t opacity, int32_t phase, int32_t vagueness, int32_t x,
                int32_t y, const Rect* rect = nullptr);
  // With the source's alpha besides; needs the rule image (else 2).
  int RuleBlendAlpha(DibImage* source, DibImage* rule, uint8_t opacity, int32_t phase, int32_t vagueness, int32_t x,
                     int32_t y, const Rect* rect = nullptr);

  // Blurred from left to right while it is drawn; the second by the source's alpha.
  int BlurBlt(DibImage* source, int32_t radius, uint8_t opacity, int32_t x, int32_t y, const Rect* rect = nullptr);
  int BlurAlphaBlt(DibImage* source, int32_t radius, uint8_t opacity, int32_t x, int32_t y, const Rect* rect = nullptr);

  // From whatever a script calls a picture: images, canvases, and display surfaces, whose key is not honoured. This
  // surface needs its context (else 1).
  int BltFromObject(EngineBitmap* object, int32_t x, int32_t y, const Rect* rect = nullptr);
  int StretchBltFromObject(EngineBitmap* object, const Size* size, int32_t x, int32_t y, const Rect* rect = nullptr);

  // --- Quadrilaterals. Without a clip rectangle: this surface's; a given one only narrows it. Results as above.
  int BltToQuad(DibImage* source, const Quad& to, const Rect* rect = nullptr, const Rect* clip = nullptr);
  int BltFromQuad(DibImage* source, const Quad& from, const Rect* rect = nullptr, const Rect* clip = nullptr);
  // `perPixel` as in QuadMapping.
  int BltQuad(DibImage* source, const Quad& to, const Quad& from, const Rect* clip, bool perPixel);
  int AlphaBltQuad(DibImage* source, const Quad& to, const Quad& from, uint8_t opacity, const Rect* clip,
                   bool perPixel);
  // Turned by 512ths of a circle, counter-clockwise, and scaled (65536 keeps the size) about the anchor: 0 top-left, 1
  // top-right, 2 bottom-left, 3 bottom-right, 4 the centre. (x, y) is the unturned picture's corner.
  int BltRotated(DibImage* source, uint8_t anchor, int32_t x, int32_t y, int32_t angle, int32_t scale,
                 const Rect* rect = nullptr, const Rect* clip = nullptr);
  // The same, blended by the source's alpha times the opacity.
  int BltRotatedInverse(DibImage* source, uint8_t anchor, int32_t x, int32_t y, int32_t angle, int32_t scale,
                        uint8_t opacity, const Rect* rect = nullptr, const Rect* clip = nullptr);

 private:
  class PictureTarget;
  int loadFile(YgpPluginHost& host, std::string_view name, uint8_t flags, bool eightBit);
  int loadMemory(YgpPluginHost& host, ByteView data, uint8_t flags, bool eightBit);
  void paletteChanged();
  bool mapValues(const uint8_t* map, const Rect* rect);
  int takePicture(int result, PictureNotes& notes);
  int drawPicture(const DecodedImage* image, int32_t x, int32_t y, bool setPalette);

  std::unique_ptr<DirtyRegion> region_;
  std::unique_ptr<Palette> savedPalette_;  // what the palette was before the first change of brightness
  Bytes extraData_;
  bool hasAlpha_ = false, loadedOpaque_ = false, changed_ = false, recording_ = true;
};

// A picture (EngineBitmap) that shows a surface of its own, as canvases do, implements this too.
class DibSurfaceHolder {
 public:
  virtual ~DibSurfaceHolder() = default;
  virtual DibSurface* GetSurface() = 0;  // null: none yet
};

}  // namespace vn
