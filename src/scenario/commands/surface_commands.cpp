// Work on one surface of a script: its pixels, palette and depth, fills, filters, and mixtures of others into it.
#include "display/images/library_operations.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/drawing_args.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// Takes three arguments in a row, `i` to `i` + 2, so what follows a colour in the list begins at
// `i` + 3.
uint32_t color(const Args& args, int i) { return rgb(args.byte(i), args.byte(i + 1), args.byte(i + 2)); }

// What `use` does with the surface at argument 0; `none` without one. Operations that answer a code have -1 there, and
// those that tell whether they did something 0.
template <class Use>
int32_t with(const Args& args, int32_t none, Use use) {
  // Null ends the command with `none`, so the lambdas below can rely on a surface. Other images
  // that a command needs are fetched and tested by the command itself.
  DibSurface* const surface = surfaceAt(args, 0);
  return surface ? static_cast<int32_t>(use(*surface)) : none;
}
// The same with the optional rectangle that begins at argument `i`.
template <class Use>
int32_t withRect(const Args& args, int32_t none, int i, Use use) {
  // The rectangle is null when the script leaves it out. It is a temporary that lives until `use`
  // returns, so the pointer is good for the operation but not for keeping.
  return with(args, none, [&](DibSurface& surface) { return use(surface, OptionalRect(args, i).get()); });
}
// Both name the answer for a missing surface, and the choice depends on what the operation
// answers. Where 0 is an ordinary result, kNothingDone would hide the failure.
constexpr int32_t kNoCode = -1, kNothingDone = 0;

// Files and depth

// Canvases keep the depth that they were made with, and know by themselves what has changed.
DibSurface* plainSurface(const Args& args) { return args.object<DibSurface>(0); }
int32_t CmdConvertSurfaceDepth(Game&, const Args& args) {
  // Goes through the narrower lookup above and not through surfaceAt, so what that lookup turns
  // away gets -1, the same as no surface.
  return plainSurface(args) ? plainSurface(args)->ConvertDepth(args.byte(1)) : -1;
}
int32_t CmdIsSurfaceModified(Game&, const Args& args) { return plainSurface(args) && plainSurface(args)->changed(); }

int32_t CmdSaveSurface(Game& game, const Args& args) {
  return with(args, kNoCode, [&](DibSurface& surface) {
    return surface.SaveImage(game.images, args.text(1), args.byte(2), args.word(3));
  });
}
int32_t CmdLoadSurfaceFile(Game& game, const Args& args) {
  // -2 marks the missing surface here and in the command for memory, and not the usual kNoCode.
  return with(args, -2, [&](DibSurface& surface) {
    return surface.LoadImageFile(game.images, args.text(1), args.number(2), args.number(3), args.byte(4) != 0);
  });
}
int32_t CmdLoadSurfaceFileFromMemory(Game& game, const Args& args) {
  return with(args, -2, [&](DibSurface& surface) {
    // The data takes up more of the arguments than a file name does, so the numbers and the flag
    // stand one place later than in CmdLoadSurfaceFile: 3, 4 and 5 in place of 2, 3 and 4.
    return surface.LoadImageFile(game.images, bytesAt(args, 1), args.number(3), args.number(4), args.byte(5) != 0);
  });
}

// Fills and pixels

int32_t CmdFillRect(Game&, const Args& args) {
  // The rectangle is not optional here and comes before the colour, unlike in the other fills. It
  // takes arguments 1 to 4, which leaves 5 to 7 for the colour.
  return with(args, kNothingDone, [&](DibSurface& surface) {
    const Rect rect = rectAt(args, 1);
    return surface.Fill(args.byte(5), args.byte(6), args.byte(7), &rect);
  });
}
int32_t CmdFillValue(Game&, const Args& args) {
  return withRect(args, kNothingDone, 2,
                  [&](DibSurface& surface, const Rect* rect) { return surface.FillArgb(args.word(1), rect); });
}
int32_t CmdFillColorKeepAlpha(Game&, const Args& args) {
  return withRect(args, kNothingDone, 4, [&](DibSurface& surface, const Rect* rect) {
    return surface.FillColorKeepAlpha(args.byte(1), args.byte(2), args.byte(3), rect);
  });
}
int32_t CmdFillAlpha(Game&, const Args& args) {
  return withRect(args, kNoCode, 2,
                  [&](DibSurface& surface, const Rect* rect) { return ImageFillMask(surface, args.byte(1), rect); });
}
int32_t CmdSetWholeAlpha(Game&, const Args& args) {
  // The sense is turned round against the commands nearby: 0 is success, 1 means no surface and 2
  // that SetWholeAlpha refused.
  return with(args, 1, [&](DibSurface& surface) { return surface.SetWholeAlpha(args.byte(1)) ? 0 : 2; });
}
int32_t CmdSetPixel(Game&, const Args& args) {
  return with(args, kNothingDone,
              [&](DibSurface& surface) { return surface.SetPixel(args.number(1), args.number(2), args.word(3)); });
}
int32_t CmdGetPixel(Game&, const Args& args) {
  return with(args, -1, [&](DibSurface& surface) { return surface.GetPixel(args.number(1), args.number(2)); });
}

// The palette. Surfaces of 8 bits that have none show levels of grey, and scripts change those.

template <class Use>
int32_t withPalette(const Args& args, int32_t none, Use use) {
  return with(args, none, [&](DibSurface& surface) {
    // Called for its effect, and the result is dropped: it sees to it that a surface of 8 bits has
    // a palette before `use` looks at it or changes it. Other depths skip this step, and `use`
    // runs all the same.
    if (surface.GetBits() == 8) surface.paletteForReading();
    return use(surface);
  });
}
int32_t CmdFindPaletteIndex(Game&, const Args& args) {
  return withPalette(args, -1, [&](DibSurface& surface) {
    return surface.FindPaletteIndex(args.byte(1), args.byte(2), args.byte(3));
  });
}
int32_t CmdCopyPalette(Game&, const Args& args) {
  return withPalette(args, kNothingDone, [&](DibSurface& surface) {
    DibSurface* const source = surfaceAt(args, 1);
    // The source needs the same step, because `withPalette` has only seen to the surface at
    // argument 0. Without it a grey source might have no palette to copy from.
    if (source && source->GetBits() == 8) source->paletteForReading();
    // The && keeps CopyPalette from being called with a missing source, and the script then gets
    // 0.
    return source && surface.CopyPalette(*source);
  });
}
int32_t CmdSetPaletteEntry(Game&, const Args& args) {
  return withPalette(args, kNothingDone, [&](DibSurface& surface) {
    // The index is argument 1 and the colour fills 2 to 4, which is why the flag is at 5.
    return surface.SetPaletteEntry(args.byte(1), color(args, 2), args.byte(5) != 0);
  });
}
int32_t CmdFillPalette(Game&, const Args& args) {
  return withPalette(args, kNothingDone,
                     [&](DibSurface& surface) { return surface.FillPalette(color(args, 1), args.byte(4) != 0); });
}

// Colours

int32_t CmdBrightness(Game&, const Args& args) {
  return withRect(args, kNothingDone, 2, [&](DibSurface& surface, const Rect* rect) {
    // Only the low 16 bits count, so 65536 acts as 0 and 65537 as 1.
    return surface.Brightness(static_cast<uint16_t>(args.word(1)), rect);
  });
}
// These leave it to the caller to mark what has changed.
bool marked(bool done, DibSurface& surface, const Rect* rect) {
  // Marks no more than the operation may have touched: the rectangle cut to the clip, or the whole
  // clip when there is no rectangle. With a clip from 0 to 100 across, a rectangle from 80 to 120
  // marks 80 to 100. If the operation did nothing, nothing is marked.
  if (done) surface.MarkChanged(rect ? rect->intersected(surface.GetClipRect()) : surface.GetClipRect());
  return done;
}
int32_t CmdBrightnessValues(Game&, const Args& args) {
  return withRect(args, kNothingDone, 2, [&](DibSurface& surface, const Rect* rect) {
    // The operation is an argument of `marked`, so it has finished with the pixels before the
    // change is noted. The surface and rectangle are passed again because its answer tells
    // neither.
    return marked(surface.BrightnessValues(static_cast<uint16_t>(args.word(1)), rect), surface, rect);
  });
}
int32_t CmdScaleAlpha(Game&, const Args& args) {
  return withRect(args, kNothingDone, 3, [&](DibSurface& surface, const Rect* rect) {
    const auto gain = static_cast<uint16_t>(args.word(1));
    // The two words are read differently: the gain is unsigned and the second value signed. 65535
    // is thus 65535 as a gain but -1 in the other place.
    return marked(surface.AlphaBalance(gain, static_cast<int16_t>(args.word(2)), rect), surface, rect);
  });
}
int32_t CmdFillColor(Game&, const Args& args) {
  return withRect(args, kNoCode, 5, [&](DibSurface& surface, const Rect* rect) {
    return surface.FillColor(args.byte(1), args.byte(2), args.byte(3), args.byte(4), rect);
  });
}
int32_t CmdAddColor(Game&, const Args& args) {
  return withRect(args, kNoCode, 4, [&](DibSurface& surface, const Rect* rect) {
    return surface.AddColor(args.byte(1), args.byte(2), args.byte(3), rect);
  });
}
int32_t CmdSubColor(Game&, const Args& args) {
  return withRect(args, kNoCode, 4, [&](DibSurface& surface, const Rect* rect) {
    return surface.SubColor(args.byte(1), args.byte(2), args.byte(3), rect);
  });
}
int32_t CmdFillColorOnAlpha(Game&, const Args& args) {
  // The colour is one packed word here and not three bytes, so the optional rectangle begins at 4
  // after just three values.
  return withRect(args, kNoCode, 4, [&](DibSurface& surface, const Rect* rect) {
    return ImageFillColorOnAlpha(surface, args.word(1), args.byte(2), args.flag(3), rect);
  });
}
int32_t CmdGrayscale(Game&, const Args& args) {
  return withRect(args, kNoCode, 1, [](DibSurface& surface, const Rect* rect) { return surface.Grayscale(rect); });
}
int32_t CmdColorBalance(Game&, const Args& args) {
  return withRect(args, kNoCode, 7, [&](DibSurface& surface, const Rect* rect) {
    // Keeps the low 16 bits as a signed number, so a script may write -1 or 65535 and means the
    // same. The six values fill arguments 1 to 6, and the rectangle follows at 7.
    const auto half = [&](int i) { return static_cast<int16_t>(args.word(i)); };
    return surface.ColorBalance({half(1), half(2), half(3), half(4), half(5), half(6)}, rect);
  });
}
int32_t CmdInvert(Game&, const Args& args) {
  return withRect(args, kNoCode, 2,
                  [&](DibSurface& surface, const Rect* rect) { return surface.Invert(args.byte(1), rect); });
}
int32_t CmdTwoColorOp(Game&, const Args& args) {
  return withRect(args, -2, 8, [&](DibSurface& surface, const Rect* rect) {
    // The first colour takes arguments 2 to 4 and the second 5 to 7, hence the rectangle at 8. A
    // missing surface answers -2 here.
    return surface.FillGradient(args.byte(1), color(args, 2), color(args, 5), rect);
  });
}

// Filters

int32_t CmdSmooth(Game&, const Args& args) {
  return withRect(args, kNoCode, 2,
                  [&](DibSurface& surface, const Rect* rect) { return surface.Smooth(args.byte(1), rect); });
}
int32_t CmdMosaic(Game&, const Args& args) {
  return withRect(args, kNoCode, 3, [&](DibSurface& surface, const Rect* rect) {
    return surface.Mosaic(args.number(1), args.byte(2), rect);
  });
}
int32_t CmdBoxBlur(Game&, const Args& args) {
  return withRect(args, kNoCode, 4, [&](DibSurface& surface, const Rect* rect) {
    // The script gives the flag before the rectangle, but ImageBoxBlur takes it after.
    return ImageBoxBlur(surface, args.number(1), args.number(2), rect, args.flag(3));
  });
}
// The library function serves as `use` itself, since it takes just the surface and the optional
// rectangle. One that needs further values has to be wrapped in a lambda, as above.
int32_t CmdFlipVertical(Game&, const Args& args) { return withRect(args, kNoCode, 1, ImageFlipVertical); }
int32_t CmdFlipHorizontal(Game&, const Args& args) { return withRect(args, kNoCode, 1, ImageFlipHorizontal); }

// Kinds of alpha

int32_t CmdConvertAlphaMode(Game&, const Args& args) {
  return with(args, kNothingDone, [&](DibSurface& surface) { return ImageConvertAlphaMode(surface, args.flag(1)); });
}
int32_t CmdMatteOverColor(Game&, const Args& args) {
  return with(args, kNothingDone, [&](DibSurface& surface) { return ImageMatteOverColor(surface, args.word(1)); });
}
int32_t CmdMakeAlphaFromKey(Game&, const Args& args) {
  return with(args, kNothingDone, [&](DibSurface& surface) { return ImageMakeAlphaFromKey(surface, args.word(1)); });
}

// Two others mixed into this one. Places follow as pairs of words; with the first that is left out all that follow are
// too, and count as 0.

class Pairs {
 public:
  // Reads up to `most` pairs from argument `i` on, and `most` must not exceed the 5 that fit in
  // `places_`. Only the first number of a pair is tested. With `i` 5 and `most` 4 the pairs are at
  // 5, 7, 9 and 11; if argument 9 is left out, the loop ends there and 11 is not looked at, even
  // if it was given.
  Pairs(const Args& args, int i, int most) {
    for (int k = 0; k < most && !args.leftOut(i + 2 * k); ++k)
      places_[k] = {args.number(i + 2 * k), args.number(i + 2 * k + 1)};
  }
  Point at(int k) const { return places_[k]; }
  // Reads the same pair as a width and a height. Which pairs are sizes is decided by the caller:
  // in both commands below it is the second one.
  Size sizeAt(int k) const { return {places_[k].x, places_[k].y}; }

 private:
  Point places_[5];
};
int32_t CmdCrossFadeImages(Game&, const Args& args) {
  DibSurface *const first = surfaceAt(args, 1), *const second = surfaceAt(args, 2);
  // Both sources are tested before the surface that is drawn into, and all three share the answer
  // -1, so the script can't tell which was missing.
  if (!first || !second) return -1;
  // Four pairs take arguments 5 to 12: a place, the size, and two more places.
  const Pairs pairs(args, 5, 4);
  return with(args, -1, [&](DibSurface& surface) {
    return ImageCrossFade(surface, first, second, args.byte(3), static_cast<AlphaMode>(args.byte(4)), pairs.at(0),
                          pairs.sizeAt(1), pairs.at(2), pairs.at(3));
  });
}
int32_t CmdRuleTransitionStep(Game&, const Args& args) {
  DibSurface *const first = surfaceAt(args, 1), *const second = surfaceAt(args, 2), *const rule = surfaceAt(args, 3);
  if (!first || !second || !rule) return -1;
  // The rule image moves everything on by one and a further byte by another, so the pairs start at
  // 7. There are five of them, up to argument 16, one place more than in the cross fade. This is
  // also the most that `Pairs` can hold.
  const Pairs pairs(args, 7, 5);
  return with(args, -1, [&](DibSurface& surface) {
    return ImageRuleTransition(surface, first, second, rule, args.byte(4), args.byte(5),
                               static_cast<AlphaMode>(args.byte(6)), pairs.at(0), pairs.sizeAt(1), pairs.at(2),
                               pairs.at(3), pairs.at(4));
  });
}

}  // namespace

// The helpers stay out of this list; it holds just the functions with the signature of a command.
// A command written above but not entered here can't be reached by scripts through this family.
CommandFamily surfaceCommands() {
  return {
      COMMAND(CmdConvertSurfaceDepth),
      COMMAND(CmdSaveSurface),
      COMMAND(CmdIsSurfaceModified),
      COMMAND(CmdLoadSurfaceFile),
      COMMAND(CmdLoadSurfaceFileFromMemory),
      COMMAND(CmdFillRect),
      COMMAND(CmdFillValue),
      COMMAND(CmdFillColorKeepAlpha),
      COMMAND(CmdFillAlpha),
      COMMAND(CmdSetWholeAlpha),
      COMMAND(CmdSetPixel),
      COMMAND(CmdGetPixel),
      COMMAND(CmdFindPaletteIndex),
      COMMAND(CmdCopyPalette),
      COMMAND(CmdSetPaletteEntry),
      COMMAND(CmdFillPalette),
      COMMAND(CmdBrightness),
      COMMAND(CmdBrightnessValues),
      COMMAND(CmdScaleAlpha),
      COMMAND(CmdFillColor),
      COMMAND(CmdAddColor),
      COMMAND(CmdSubColor),
      COMMAND(CmdFillColorOnAlpha),
      COMMAND(CmdGrayscale),
      COMMAND(CmdColorBalance),
      COMMAND(CmdInvert),
      COMMAND(CmdTwoColorOp),
      COMMAND(CmdSmooth),
      COMMAND(CmdMosaic),
      COMMAND(CmdBoxBlur),
      COMMAND(CmdFlipVertical),
      COMMAND(CmdFlipHorizontal),
      COMMAND(CmdConvertAlphaMode),
      COMMAND(CmdMatteOverColor),
      COMMAND(CmdMakeAlphaFromKey),
      COMMAND(CmdCrossFadeImages),
      COMMAND(CmdRuleTransitionStep),
  };
}

}  // namespace vn
