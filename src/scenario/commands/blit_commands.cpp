// Copies and blends from one surface of a script to another. The commands read where to draw and leave the rest to the
// surface. Without a surface on either side they answer -1.
#include "display/images/library_operations.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/drawing_args.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// x, y and the source rectangle, from argument `i` on. Without x the whole source is drawn at the corner.
struct Place {
  // Only x decides whether a place was given; y is not tested on its own. When x is left out the
  // members keep their initial values, which are the corner 0, 0 and no rectangle.
  Place(const Args& args, int i) {
    if (args.leftOut(i)) return;
    x = args.number(i);
    y = args.number(i + 1);
    source = OptionalRect(args, i + 2);
  }
  // The pointer is obtained from the member, so use it only while the Place is alive.
  const Rect* rect() const { return source.get(); }

  int32_t x = 0, y = 0;
  OptionalRect source;
};

// Width, height, x, y and the source rectangle. Without a width the source covers the whole surface.
struct StretchedPlace {
  // The width alone decides. A script that wants a source rectangle or another position must
  // therefore also give a size, since nothing after a missing width is read.
  StretchedPlace(const Args& args, int i) : given(!args.leftOut(i)) {
    if (!given) return;
    wanted = {args.number(i), args.number(i + 1)};
    x = args.number(i + 2);
    y = args.number(i + 3);
    source = OptionalRect(args, i + 4);
  }
  // Null leaves the choice of the size to the surface. Go through this method rather than reading
  // wanted, which is filled only when a width was given.
  const Size* size() const { return given ? &wanted : nullptr; }
  const Rect* rect() const { return source.get(); }

  bool given;
  Size wanted;
  int32_t x = 0, y = 0;
  OptionalRect source;
};

// Two rectangles, of which the second may be left out, or both.
struct TwoRects {
  // The second rectangle is looked for only when the first is there, so it cannot be given alone.
  // Each takes four arguments: with i = 10 the first stands at 10 to 13 and the second at 14 to
  // 17.
  TwoRects(const Args& args, int i) : first(args, i) {
    if (first.get()) second = OptionalRect(args, i + 4);
  }
  OptionalRect first, second;
};

// draw(surface, source, place); the surface is argument `to`, the source follows it, and the place begins at `place`.
template <class PlaceArgs = Place, class Draw>
int32_t draw(const Args& args, int to, int place, Draw draw) {
  // The two handles must be neighbours in the argument list, the target first.
  DibSurface *const surface = surfaceAt(args, to), *const source = surfaceAt(args, to + 1);
  // The place is read only once both surfaces are found. It is a temporary that lives until the
  // callback has returned, which keeps the rectangle pointers valid during the drawing but not
  // after it.
  return surface && source ? draw(*surface, source, PlaceArgs(args, place)) : -1;
}
// Only the kind of place differs from draw; the surface test and the -1 are the same.
template <class Draw>
int32_t drawStretched(const Args& args, int to, int place, Draw work) {
  return draw<StretchedPlace>(args, to, place, work);
}

// Copies

int32_t CmdBlt(Game&, const Args& args) {
  // This is the plain layout that the others vary: target 0, source 1 and the place from 2 on.
  // Each further argument before the place moves its start, and the number given to draw must move
  // with it.
  return draw(args, 0, 2, [](DibSurface& to, auto* from, const Place& p) { return to.Blt(from, p.x, p.y, p.rect()); });
}
int32_t CmdBltScaled(Game&, const Args& args) {
  return drawStretched(args, 0, 2, [](DibSurface& to, auto* from, const StretchedPlace& p) {
    // The size goes over as a pointer, because it may be absent.
    return to.BltScaled(from, p.size(), p.x, p.y, p.rect());
  });
}
int32_t CmdBltScaledBilinear(Game&, const Args& args) {
  return drawStretched(args, 0, 2, [](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.BltScaledSmooth(from, p.size(), p.x, p.y, p.rect());
  });
}
int32_t CmdBltMirror(Game&, const Args& args) {
  // The mirror byte stands at 2, between the surfaces and the place, so the place begins at 3. The
  // lambda captures the arguments by reference, which is fine because draw calls it before
  // returning.
  return draw(args, 0, 3, [&](DibSurface& to, auto* from, const Place& p) {
    return to.BltMirror(args.byte(2), from, p.x, p.y, p.rect());
  });
}
int32_t CmdBltScaledMirror(Game&, const Args& args) {
  // Arguments 3 and 4 hold the size here, so the position moves to 5 and 6 and the source
  // rectangle begins at 7.
  return drawStretched(args, 0, 3, [&](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.BltScaledMirror(args.byte(2), from, p.size(), p.x, p.y, p.rect());
  });
}

int32_t CmdAlphaBlt(Game&, const Args& args) {
  return draw(args, 0, 2,
              [](DibSurface& to, auto* from, const Place& p) { return to.AlphaBlt(from, p.x, p.y, p.rect()); });
}
int32_t CmdAlphaBltScaled(Game&, const Args& args) {
  return drawStretched(args, 0, 2, [](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.AlphaBltScaled(from, p.size(), p.x, p.y, p.rect());
  });
}
int32_t CmdAlphaBltMirror(Game&, const Args& args) {
  return draw(args, 0, 3, [&](DibSurface& to, auto* from, const Place& p) {
    return to.AlphaBltMirror(args.byte(2), from, p.x, p.y, p.rect());
  });
}
int32_t CmdAlphaBltScaledMirror(Game&, const Args& args) {
  // As in the other mirrored commands, the byte goes to the surface ahead of the source, although
  // in the script it follows both handles.
  return drawStretched(args, 0, 3, [&](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.AlphaBltScaledMirror(args.byte(2), from, p.size(), p.x, p.y, p.rect());
  });
}

int32_t CmdBltAlphaChannel(Game&, const Args& args) {
  return draw(args, 0, 2,
              [](DibSurface& to, auto* from, const Place& p) { return to.BltAlphaChannel(from, p.x, p.y, p.rect()); });
}
int32_t CmdBltAlphaChannelScaled(Game&, const Args& args) {
  return drawStretched(args, 0, 2, [](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.BltAlphaChannelScaled(from, p.size(), p.x, p.y, p.rect());
  });
}
int32_t CmdBltAlphaChannelMirror(Game&, const Args& args) {
  return draw(args, 0, 3, [&](DibSurface& to, auto* from, const Place& p) {
    return to.BltAlphaChannelMirror(args.byte(2), from, p.x, p.y, p.rect());
  });
}
int32_t CmdBltAlphaChannelScaledMirror(Game&, const Args& args) {
  return drawStretched(args, 0, 3, [&](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.BltAlphaChannelScaledMirror(args.byte(2), from, p.size(), p.x, p.y, p.rect());
  });
}

int32_t CmdBltColorOnly(Game&, const Args& args) {
  return draw(args, 0, 2,
              [](DibSurface& to, auto* from, const Place& p) { return to.BltColorOnly(from, p.x, p.y, p.rect()); });
}
int32_t CmdBltColorOnlyScaled(Game&, const Args& args) {
  return drawStretched(args, 0, 2, [](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.BltColorOnlyScaled(from, p.size(), p.x, p.y, p.rect());
  });
}
int32_t CmdBltAlphaOnly(Game&, const Args& args) {
  return draw(args, 0, 2,
              [](DibSurface& to, auto* from, const Place& p) { return to.BltAlphaOnly(from, p.x, p.y, p.rect()); });
}
int32_t CmdBltAlphaOnlyScaled(Game&, const Args& args) {
  return drawStretched(args, 0, 2, [](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.BltAlphaOnlyScaled(from, p.size(), p.x, p.y, p.rect());
  });
}

// From images of any kind.
int32_t CmdBltFromObject(Game&, const Args& args) {
  // The source here is an EngineBitmap and not a surface, so draw, which looks up two surfaces,
  // cannot be used. Only the target is tested in this command, and without it the answer is -1.
  DibSurface* const to = surfaceAt(args, 0);
  const Place p(args, 2);
  return to ? to->BltFromObject(args.object<EngineBitmap>(1), p.x, p.y, p.rect()) : -1;
}
int32_t CmdBltFromObjectScaled(Game&, const Args& args) {
  DibSurface* const to = surfaceAt(args, 0);
  // The place is read before the target is tested, which is harmless because reading it draws
  // nothing.
  const StretchedPlace p(args, 2);
  return to ? to->StretchBltFromObject(args.object<EngineBitmap>(1), p.size(), p.x, p.y, p.rect()) : -1;
}

// Blends

int32_t CmdFillThroughMask(Game&, const Args& args) {
  // One byte precedes the surfaces, so the target is argument 1 and the mask, in the role of the
  // source, argument 2. Four more bytes at 3 to 6 push the place to 7.
  return draw(args, 1, 7, [&](DibSurface& to, auto* mask, const Place& p) {
    return to.BlendColorByMask(args.byte(0), mask, args.byte(3), args.byte(4), args.byte(5), args.byte(6), p.x, p.y,
                               p.rect());
  });
}
int32_t CmdOpacityBlt(Game&, const Args& args) {
  return draw(args, 0, 3, [&](DibSurface& to, auto* from, const Place& p) {
    // The byte at 2 is passed after the source, unlike the mirror byte of the copies, which is
    // passed before it.
    return to.OpacityBlt(from, args.byte(2), p.x, p.y, p.rect());
  });
}
int32_t CmdOpacityBltScaled(Game&, const Args& args) {
  return drawStretched(args, 0, 3, [&](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.OpacityBltScaled(from, args.byte(2), p.size(), p.x, p.y, p.rect());
  });
}

// Packs three neighbouring bytes into one colour value, a weight for each channel. With i = 5 they
// are arguments 5, 6 and 7.
uint32_t weights(const Args& args, int i) { return rgb(args.byte(i), args.byte(i + 1), args.byte(i + 2)); }
int32_t CmdWeightedBlt(Game&, const Args& args) {
  return draw(args, 0, 8, [&](DibSurface& to, auto* from, const Place& p) {
    // The order is turned round: the surface takes the second triple of the script, at 5 to 7,
    // first and the one at 2 to 4 after it. Swapping them would exchange the two sets of weights
    // without any error from the compiler, as both are plain numbers.
    return to.WeightedBlt(from, weights(args, 5), weights(args, 2), p.x, p.y, p.rect());
  });
}
int32_t CmdWeightedBltScaled(Game&, const Args& args) {
  return drawStretched(args, 0, 8, [&](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.WeightedBltScaled(from, weights(args, 5), weights(args, 2), p.size(), p.x, p.y, p.rect());
  });
}

int32_t CmdHalfBlendBlt(Game&, const Args& args) {
  // The leading byte moves every handle up by one: target 1, source 2, place from 3.
  return draw(args, 1, 3, [&](DibSurface& to, auto* from, const Place& p) {
    return to.HalfBlendBlt(args.byte(0), from, p.x, p.y, p.rect());
  });
}
int32_t CmdHalfBlendBltScaled(Game&, const Args& args) {
  return drawStretched(args, 1, 3, [&](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.HalfBlendBltScaled(args.byte(0), from, p.size(), p.x, p.y, p.rect());
  });
}
int32_t CmdAddBlt(Game&, const Args& args) {
  return draw(args, 0, 3, [&](DibSurface& to, auto* from, const Place& p) {
    return to.AddBlt(from, args.byte(2), p.x, p.y, p.rect());
  });
}
int32_t CmdSubBlt(Game&, const Args& args) {
  return draw(args, 0, 3, [&](DibSurface& to, auto* from, const Place& p) {
    return to.SubBlt(from, args.byte(2), p.x, p.y, p.rect());
  });
}
int32_t CmdAlphaBltOpacity(Game&, const Args& args) {
  // Bytes stand on both sides of the surfaces here, at 0 and at 3, with the target at 1 and the
  // source at 2; so the place begins at 4.
  return draw(args, 1, 4, [&](DibSurface& to, auto* from, const Place& p) {
    return to.AlphaBltOpacity(args.byte(0), from, args.byte(3), p.x, p.y, p.rect());
  });
}
int32_t CmdAlphaBltOpacityScaled(Game&, const Args& args) {
  return drawStretched(args, 1, 4, [&](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.AlphaBltOpacityScaled(args.byte(0), from, args.byte(3), p.size(), p.x, p.y, p.rect());
  });
}
int32_t CmdBlendBlt3(Game&, const Args& args) {
  return draw(args, 0, 3, [&](DibSurface& to, auto* from, const Place& p) {
    return to.BlendBlt3(from, args.byte(2), p.x, p.y, p.rect());
  });
}
int32_t CmdBlendBlt3Scaled(Game&, const Args& args) {
  return drawStretched(args, 0, 3, [&](DibSurface& to, auto* from, const StretchedPlace& p) {
    return to.BlendBlt3Scaled(from, args.byte(2), p.size(), p.x, p.y, p.rect());
  });
}

// One step of a change by a rule image: its handle, the opacity, the phase and the vagueness stand before the place.
using RuleOperation = int (DibSurface::*)(DibImage*, DibImage* rule, uint8_t opacity, int32_t phase, int32_t vagueness,
                                          int32_t x, int32_t y, const Rect* rect);
// Both rule commands share one argument layout and differ only in the method of the surface that
// is handed in. The pointer type fixes the signature, so a further operation needs exactly these
// parameters.
int32_t drawByRule(const Args& args, RuleOperation operation) {
  DibSurface* const rule = surfaceAt(args, 2);
  // A handle of 0 is allowed and means that there is no rule image; the operation then receives
  // null. Any other handle that leads to no surface is an error, and nothing is drawn.
  if (!rule && args.word(2) != 0) return -1;
  // Target 0, source 1, rule 2, then three values at 3 to 5, which puts the place at 6.
  return draw(args, 0, 6, [&](DibSurface& to, DibSurface* from, const Place& p) {
    return (to.*operation)(from, rule, args.byte(3), args.number(4), args.number(5), p.x, p.y, p.rect());
  });
}
int32_t CmdRuleBlend(Game&, const Args& args) { return drawByRule(args, &DibSurface::RuleBlend); }
int32_t CmdRuleAlphaBlend(Game&, const Args& args) { return drawByRule(args, &DibSurface::RuleBlendAlpha); }

int32_t CmdCrossFadeBlt(Game&, const Args& args) {
  return draw(args, 0, 4, [&](DibSurface& to, auto* from, const Place& p) {
    // Two separate bytes, at 2 and 3, go to the surface in the order of the script.
    return to.BlurBlt(from, args.byte(2), args.byte(3), p.x, p.y, p.rect());
  });
}
int32_t CmdCrossFadeAlphaBlt(Game&, const Args& args) {
  return draw(args, 0, 4, [&](DibSurface& to, auto* from, const Place& p) {
    return to.BlurAlphaBlt(from, args.byte(2), args.byte(3), p.x, p.y, p.rect());
  });
}

// Turned and sheared pictures

Quad quadAt(const Args& args, int i) {
  // Here k counts corners, not arguments: with i = 2, corner 3 is read from arguments 8 and 9. A
  // quad thus takes eight arguments, 2 to 9, which is why the rectangles of its callers begin at
  // 10.
  const auto corner = [&](int k) { return Point{args.number(i + 2 * k), args.number(i + 2 * k + 1)}; };
  return {corner(0), corner(1), corner(2), corner(3)};
}
int32_t CmdBltToQuad(Game&, const Args& args) {
  // PlaceArgs is the first parameter of the template so that it can be named here while the type
  // of the lambda is still deduced.
  return draw<TwoRects>(args, 0, 10, [&](DibSurface& to, auto* from, const TwoRects& rects) {
    return to.BltToQuad(from, quadAt(args, 2), rects.first.get(), rects.second.get());
  });
}
int32_t CmdBltFromQuad(Game&, const Args& args) {
  return draw<TwoRects>(args, 0, 10, [&](DibSurface& to, auto* from, const TwoRects& rects) {
    return to.BltFromQuad(from, quadAt(args, 2), rects.first.get(), rects.second.get());
  });
}
int32_t CmdBltRotated(Game&, const Args& args) {
  // The byte at 2 and the four numbers at 3 to 6 are handed on untouched, and the rectangles begin
  // at 7.
  return draw<TwoRects>(args, 0, 7, [&](DibSurface& to, auto* from, const TwoRects& rects) {
    return to.BltRotated(from, args.byte(2), args.number(3), args.number(4), args.number(5), args.number(6),
                         rects.first.get(), rects.second.get());
  });
}
int32_t CmdBltRotatedInverse(Game&, const Args& args) {
  // One more byte than CmdBltRotated, at 7, so the rectangles begin at 8 and not at 7.
  return draw<TwoRects>(args, 0, 8, [&](DibSurface& to, auto* from, const TwoRects& rects) {
    return to.BltRotatedInverse(from, args.byte(2), args.number(3), args.number(4), args.number(5), args.number(6),
                                args.byte(7), rects.first.get(), rects.second.get());
  });
}

// By any blend method

BlendMethod methodAt(const Args& args, int i) { return static_cast<BlendMethod>(args.byte(i)); }
int32_t CmdBlendRect(Game&, const Args& args) {
  return draw(args, 0, 5, [&](DibSurface& to, auto* from, const Place& p) {
    // From here on the work is done by free functions of the library, which take the target as
    // their first argument, and not by methods of the surface.
    return ImageBlendRect(to, from, methodAt(args, 2), args.byte(3), args.flag(4), p.x, p.y, p.rect());
  });
}
int32_t CmdStretchBlendRect(Game&, const Args& args) {
  // The additional word at 3 moves the byte to 4, the flag to 5 and the place to 6, each one
  // further than in CmdBlendRect.
  return drawStretched(args, 0, 6, [&](DibSurface& to, auto* from, const StretchedPlace& p) {
    return ImageStretchBlt(to, from, methodAt(args, 2), args.word(3), args.byte(4), args.flag(5), p.size(), p.x, p.y,
                           p.rect());
  });
}
// Scripts give the corners of the pixels, and the library counts from their middles.
int32_t CmdAffineBlt(Game&, const Args& args) {
  // Half a pixel is taken off both coordinates, so 100 becomes 99.5. Unlike in quadAt, i is the
  // number of an argument.
  const auto corner = [&](int i) { return PointF{args.number(i) - 0.5, args.number(i + 1) - 0.5}; };
  return draw<TwoRects>(args, 0, 14, [&](DibSurface& to, auto* from, const TwoRects& rects) {
    // Three corners, at 2 to 7, are enough, because an affine map is settled by three points and
    // the fourth corner follows from them. The two rectangles are apart in the call: the first
    // comes before the method, the second at the very end.
    return ImageAffineBlt(to, from, {corner(2), corner(4), corner(6)}, rects.first.get(), methodAt(args, 8),
                          args.word(9), args.byte(10), args.flag(11), args.flag(12), args.word(13), rects.second.get());
  });
}
int32_t CmdAffineBltMatrix(Game&, const Args& args) {
  // Scripts have only whole numbers, so the matrix comes in steps of 1/65536: 65536 is 1.0, 98304
  // is 1.5 and -32768 is -0.5. Dividing by a floating-point number keeps the fraction. All six
  // values are scaled this way, and no half pixel is taken off here.
  const auto value = [&](int i) { return args.number(i) / 65536.0; };
  return draw<TwoRects>(args, 0, 14, [&](DibSurface& to, auto* from, const TwoRects& rects) {
    // From the method at 8 onwards the arguments match those of CmdAffineBlt; only the meaning of
    // 2 to 7 differs.
    return ImageAffineBltMatrix(to, from, {value(2), value(3), value(4), value(5), value(6), value(7)},
                                rects.first.get(), methodAt(args, 8), args.word(9), args.byte(10), args.flag(11),
                                args.flag(12), args.word(13), rects.second.get());
  });
}

}  // namespace

// The commands have no other way out of the unnamed namespace, so one that is missing from this
// list cannot be reached from outside.
CommandFamily blitCommands() {
  return {
      COMMAND(CmdBlt),
      COMMAND(CmdBltScaled),
      COMMAND(CmdBltScaledBilinear),
      COMMAND(CmdBltMirror),
      COMMAND(CmdBltScaledMirror),
      COMMAND(CmdAlphaBlt),
      COMMAND(CmdAlphaBltScaled),
      COMMAND(CmdAlphaBltMirror),
      COMMAND(CmdAlphaBltScaledMirror),
      COMMAND(CmdBltAlphaChannel),
      COMMAND(CmdBltAlphaChannelScaled),
      COMMAND(CmdBltAlphaChannelMirror),
      COMMAND(CmdBltAlphaChannelScaledMirror),
      COMMAND(CmdBltColorOnly),
      COMMAND(CmdBltColorOnlyScaled),
      COMMAND(CmdBltAlphaOnly),
      COMMAND(CmdBltAlphaOnlyScaled),
      COMMAND(CmdBltFromObject),
      COMMAND(CmdBltFromObjectScaled),
      COMMAND(CmdFillThroughMask),
      COMMAND(CmdOpacityBlt),
      COMMAND(CmdOpacityBltScaled),
      COMMAND(CmdWeightedBlt),
      COMMAND(CmdWeightedBltScaled),
      COMMAND(CmdHalfBlendBlt),
      COMMAND(CmdHalfBlendBltScaled),
      COMMAND(CmdAddBlt),
      COMMAND(CmdSubBlt),
      COMMAND(CmdAlphaBltOpacity),
      COMMAND(CmdAlphaBltOpacityScaled),
      COMMAND(CmdBlendBlt3),
      COMMAND(CmdBlendBlt3Scaled),
      COMMAND(CmdRuleBlend),
      COMMAND(CmdRuleAlphaBlend),
      COMMAND(CmdCrossFadeBlt),
      COMMAND(CmdCrossFadeAlphaBlt),
      COMMAND(CmdBltToQuad),
      COMMAND(CmdBltFromQuad),
      COMMAND(CmdBltRotated),
      COMMAND(CmdBltRotatedInverse),
      COMMAND(CmdBlendRect),
      COMMAND(CmdStretchBlendRect),
      COMMAND(CmdAffineBlt),
      COMMAND(CmdAffineBltMatrix),
  };
}

}  // namespace vn
