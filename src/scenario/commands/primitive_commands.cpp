// The display primitives of scripts: what stands on the display itself while it has no screen image. Textured figures
// would need a 3D device, which the engine never makes: they cannot be created, and the commands that only they serve
// answer as for any other object.
#include "display/screen/display.h"
#include "display/screen/surface_image.h"
#include "display/screen/vertex_primitive.h"
#include "effects/patterns/pattern_transition_object.h"
#include "objects/compositor/canvas_primitive.h"
#include "platform/log.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/drawing_args.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// Scripts make, order, change and ask after display primitives here. New objects are handed to
// game.screen, which gives the handle; the list in game.display.primitives, which the commands for
// attaching and detaching change, holds what is placed on the display and in which order. Most
// later commands take the object from argument 0 through `with` or `change`, where an object of
// the wrong kind leads to a fixed answer instead of a failure. Polygons, quads and triangles keep
// only their kind, number of corners, alphas, position and size, so many of their commands merely
// test the kind.
constexpr uint32_t kMostModes = 6;  // of primitives: lists, strips and fans of triangles, lines, points

// What `use` does with the primitive at argument 0, when it is of that kind; else `none`.
template <class Primitive = RegistryMember, class Use>
int32_t with(const Args& args, int32_t none, Use use) {
  // Gives null for a handle of another kind too, so asking for a narrower Primitive is the check
  // of the kind. `use` may answer a bool, a code or a number.
  auto* const object = args.object<Primitive>(0);
  return object ? static_cast<int32_t>(use(*object)) : none;
}
// For changes that cannot fail: 1; 0 without a primitive of this kind.
template <class Primitive = RegistryMember, class Change>
int32_t change(const Args& args, Change change) {
  // Goes through `with`, so the change is not even tried when the object is missing.
  return with<Primitive>(args, 0, [&](Primitive& object) {
    change(object);
    return 1;
  });
}

// Making and destroying them

int32_t add(Game& game, std::unique_ptr<RegistryMember> made) {
  // Ownership goes to game.screen here; the script keeps only the handle that is answered.
  return static_cast<int32_t>(game.screen.AddPrimitive(std::move(made)));
}

// Image, source rectangle, x and y. Without a rectangle there is no position either.
template <class Primitive>
int32_t createFromImage(Game& game, const Args& args) {
  auto made = std::make_unique<Primitive>();
  const OptionalRect rect(args, 1);
  const int32_t x = rect.get() ? args.number(5) : 0, y = rect.get() ? args.number(6) : 0;
  // If Init fails, the new object is destroyed on return and the script gets 0 for its handle.
  return made->Init(args.object<EngineBitmap>(0), rect.get(), x, y) == 0 ? add(game, std::move(made)) : 0;
}
void tellNo3D() { logWarning("this needs a 3D device, which there is not: nothing will be seen of it"); }
// Stands in the table under several names: each of them logs the warning and answers 0, whatever
// its arguments are.
int32_t needs3D(Game&, const Args&) {
  tellNo3D();
  return 0;
}

// The alpha is the top byte of the colour: 0x80FFFFFF gives 128.
uint8_t alphaOf(uint32_t color) { return static_cast<uint8_t>(color >> 24); }
int32_t CmdCreatePolygon(Game& game, const Args& args) {
  constexpr uint32_t kMostCorners = 65535;
  const uint32_t corners = args.word(2);
  // The mode is only checked to be 0 to 5 and is not kept. A call that is turned away here logs no
  // warning, as that comes after the check.
  if (args.byte(0) >= kMostModes || corners == 0 || corners > kMostCorners) return 0;
  tellNo3D();
  return add(game, std::make_unique<VertexPrimitive>(VertexPrimitive::kPolygon, corners, alphaOf(args.word(1)), 0, 0));
}
int32_t CmdCreateColorQuad(Game& game, const Args& args) {
  tellNo3D();
  // A quad always has four corners, all starting with the alpha of the colour in argument 2.
  // Arguments 3 and 4 are its position, and the size follows separately from arguments 0 and 1.
  auto made = std::make_unique<VertexPrimitive>(VertexPrimitive::kColorQuad, 4, alphaOf(args.word(2)), args.number(3),
                                                args.number(4));
  made->SetQuadSize({args.number(0), args.number(1)});
  return add(game, std::move(made));
}
int32_t CmdCreateTriangle(Game& game, const Args& args) {
  tellNo3D();
  // Only the colour and the position are taken; arguments 0 to 5 are not read.
  return add(game, std::make_unique<VertexPrimitive>(VertexPrimitive::kTriangle, 3, alphaOf(args.word(6)),
                                                     args.number(7), args.number(8)));
}
int32_t CmdCreateStateBlock(Game& game, const Args&) {
  // State blocks are made with 0 corners. This is what makes isFigure false for them, so that
  // commands about colours and alphas answer 0.
  return add(game, std::make_unique<VertexPrimitive>(VertexPrimitive::kStateBlock, 0, 0, 0, 0));
}
int32_t CmdCreateBlendStateBlock(Game& game, const Args&) {
  return add(game, std::make_unique<VertexPrimitive>(VertexPrimitive::kBlendStateBlock, 0, 0, 0, 0));
}
int32_t CmdCreatePatternObject(Game& game, const Args& args) {
  auto* const target = args.object<SurfaceImage>(0);
  // 0 is allowed and means no target yet. Any other value that is not a surface image is refused,
  // so that a wrong handle does not pass for no target.
  if (!target && args.word(0) != 0) return 0;
  auto made = std::make_unique<PatternTransitionObject>();
  // Argument 3 decides for 3, 4 and 5 together: if it is left out, all three count as 0.
  const bool placed = !args.leftOut(3);
  const auto number = [&](int i) { return placed ? args.number(i) : 0; };
  const int code = made->Init(target, args.object<SurfaceImage>(1), args.number(2), number(3), number(4), number(5));
  return code == 0 ? add(game, std::move(made)) : 0;
}
int32_t CmdDestroyDisplayObject(Game& game, const Args& args) {
  // Takes the script's variable that holds the handle, not just its value. It works on the list of
  // game.screen, unlike CmdDetach.
  return game.screen.primitives.Remove(args.variable(0));
}

// Their order on the display

using Attach = int (PriorityRegistry::*)(RegistryMember*, uint32_t priority, uint8_t tag);
// The member function passed in decides whether the object goes before or after others of equal
// priority; the arguments are read the same way for both.
int32_t attach(Game& game, const Args& args, Attach attach) {
  // With -1 the object gets priority 0 and tag 0, and a tag in argument 2 is ignored. Otherwise
  // the tag is cut to a byte: 300 becomes 44.
  const bool last = args.number(1) == -1;
  return (game.display.primitives.*attach)(args.object<RegistryMember>(0), last ? 0 : args.word(1),
                                           last ? uint8_t{0} : static_cast<uint8_t>(args.numberOr(2, 0)));
}
int32_t CmdAttachAfterEqual(Game& game, const Args& args) {
  return attach(game, args, &PriorityRegistry::AddAfterEqual);
}
int32_t CmdAttachBeforeEqual(Game& game, const Args& args) {
  return attach(game, args, &PriorityRegistry::AddBeforeEqual);
}
int32_t CmdDetach(Game& game, const Args& args) {
  // Takes the object off the display's list only. It stays in that of game.screen, so its handle
  // can be attached again.
  game.display.primitives.Remove(args.object<RegistryMember>(0));
  return 0;
}
int32_t CmdDetachPriority(Game& game, const Args& args) {
  game.display.primitives.RemovePriority(args.word(0));
  return 0;
}
int32_t CmdDetachTag(Game& game, const Args& args) {
  game.display.primitives.RemoveTag(args.byte(0));
  return 0;
}
int32_t CmdSetDisplayVisible(Game&, const Args& args) {
  // Only the lowest bit counts: 1 and 3 show the object, 0 and 2 hide it.
  return change(args, [&](RegistryMember& object) { object.SetVisible(args.word(1) & 1); });
}
int32_t CmdIsDisplayVisible(Game&, const Args& args) {
  return with(args, 0, [](RegistryMember& object) { return object.IsVisible(); });
}
int32_t CmdSetVisibleWhere(Game& game, const Args& args) {
  // Without a priority the tag is ignored as well, even if argument 2 is given, and the call goes
  // to all. With a priority and no tag it goes to every tag of that priority.
  const bool any = args.leftOut(1);
  game.display.primitives.CallAll(args.word(0) & 1, any ? PriorityRegistry::kAnyPriority : args.word(1),
                                  any || args.leftOut(2) ? PriorityRegistry::kAnyTag : args.byte(2));
  return 0;
}
int32_t CmdSetPriorityAfterEqual(Game& game, const Args& args) {
  return game.display.primitives.SetPriorityAfterEqual(args.object<RegistryMember>(0), args.word(1),
                                                       args.numberOr(2, 0) & 1);
}
int32_t CmdSetPriorityBeforeEqual(Game& game, const Args& args) {
  return game.display.primitives.SetPriorityBeforeEqual(args.object<RegistryMember>(0), args.word(1),
                                                        args.numberOr(2, 0) & 1);
}

// Any primitive

int32_t CmdSetDisplayImage(Game&, const Args& args) {
  // -1 tells that argument 0 is not a primitive that shows an image; other answers are the codes
  // of SetImage.
  return with<BlitPrimitive>(args, -1,
                             [&](BlitPrimitive& object) { return object.SetImage(args.object<EngineBitmap>(1)); });
}
int32_t CmdSetDisplaySourceRect(Game&, const Args& args) {
  return with<BlitPrimitive>(args, 0, [&](BlitPrimitive& object) {
    // The position comes first, in arguments 1 and 2, and the rectangle after it may be left out.
    return object.SetSourceRect(args.number(1), args.number(2), OptionalRect(args, 3).get());
  });
}
int32_t CmdSetDisplayPosition(Game&, const Args& args) {
  return change(args, [&](RegistryMember& object) { object.SetPosition(args.number(1), args.number(2)); });
}
int32_t CmdSetDisplaySize(Game&, const Args& args) {
  return change(args, [&](RegistryMember& object) { object.SetSize(args.number(1), args.number(2)); });
}
int32_t CmdSetDisplaySizeAndPosition(Game&, const Args& args) {
  return change(args, [&](RegistryMember& object) {
    // Size first, then position: arguments 1 and 2 are the size, 3 and 4 the place.
    object.SetSizeAndPosition(args.number(1), args.number(2), args.number(3), args.number(4));
  });
}
int32_t CmdMoveDisplayObject(Game&, const Args& args) {
  return change(args, [&](RegistryMember& object) { object.MoveBy(args.number(1), args.number(2)); });
}
int32_t CmdHitTestDisplayObject(Game&, const Args& args) {
  return with(args, 0, [&](RegistryMember& object) {
    return object.HitTest(args.number(1), args.number(2), args.byte(3) != 0);
  });
}
int32_t CmdDisplayObjectsIntersect(Game&, const Args& args) {
  return with(args, 0, [&](RegistryMember& object) {
    const auto* const other = args.object<RegistryMember>(1);
    // A second object that is missing answers 0, the same as two that do not touch.
    return other && object.Intersects(*other);
  });
}
int32_t CmdGetDisplayRect(Game&, const Args& args) {
  return with(args, 0, [&](RegistryMember& object) {
    Rect rect;
    // An object without bounds leaves the script's rectangle as it was.
    if (!object.GetBounds(rect)) return false;
    putRect(args, 1, rect);
    return true;
  });
}

// Corners, which show nothing: what can be asked for later is kept, and whether there is such a corner is answered.

bool isFigure(const VertexPrimitive& object) { return object.corners() > 0; }
bool isOf(const VertexPrimitive& object, VertexPrimitive::Kind kind) { return object.GetKind() == kind; }
// This command and the next three change nothing. They answer 1 for an object with corners and 0
// for all else, so a script goes on as if it had been done.
int32_t CmdRotateDisplayObject(Game&, const Args& args) { return with<VertexPrimitive>(args, 0, isFigure); }
int32_t CmdSetBlendStates(Game&, const Args& args) { return with<VertexPrimitive>(args, 0, isFigure); }
int32_t CmdSetDisplayColor(Game&, const Args& args) { return with<VertexPrimitive>(args, 0, isFigure); }
int32_t CmdSetVertexColor(Game&, const Args& args) { return with<VertexPrimitive>(args, 0, isFigure); }
// Has the parameters of a command because it also stands in the table itself, as
// CmdSetVertexColors. isTriangle does so too, while isPolygon only helps other commands.
int32_t isColorQuad(Game&, const Args& args) {
  return with<VertexPrimitive>(args, 0, [](auto& object) { return isOf(object, VertexPrimitive::kColorQuad); });
}
int32_t isPolygon(const Args& args) {
  return with<VertexPrimitive>(args, 0, [](auto& object) { return isOf(object, VertexPrimitive::kPolygon); });
}
int32_t isTriangle(Game&, const Args& args) {
  return with<VertexPrimitive>(args, 0, [](auto& object) { return isOf(object, VertexPrimitive::kTriangle); });
}

// The alphas of the corners from argument `i` on, or that of all.
int32_t setAlpha(const Args& args, int i) {
  return with<VertexPrimitive>(args, 0, [&](VertexPrimitive& object) {
    // Every corner gets the same number, that of argument `i`. A state block has no corners, so
    // the loop does nothing and the answer is 0.
    for (size_t corner = 0; corner < object.corners(); ++corner) object.SetAlpha(corner, args.number(i));
    return isFigure(object);
  });
}
int32_t setAlphas(const Args& args, VertexPrimitive::Kind kind) {
  return with<VertexPrimitive>(args, 0, [&](VertexPrimitive& object) {
    // The kind fixes how many arguments are read: 1 to 4 for a quad, 1 to 3 for a triangle.
    // Another kind must be turned away before the loop, as a polygon could ask for thousands.
    if (!isOf(object, kind)) return false;
    for (size_t corner = 0; corner < object.corners(); ++corner)
      object.SetAlpha(corner, args.number(1 + static_cast<int>(corner)));
    return true;
  });
}
// Of the blend mode only the alpha in argument 2 is kept; argument 1 is not read.
int32_t CmdSetBlendMode(Game&, const Args& args) { return setAlpha(args, 2); }
int32_t CmdSetDisplayAlpha(Game&, const Args& args) { return setAlpha(args, 1); }
int32_t CmdSetVertexAlpha(Game&, const Args& args) {
  return with<VertexPrimitive>(args, 0, [&](VertexPrimitive& object) {
    // The answer tells whether the object has corners, not whether it has the one named in
    // argument 1.
    object.SetAlpha(args.word(1), args.number(2));
    return isFigure(object);
  });
}
int32_t CmdSetVertexAlphas(Game&, const Args& args) { return setAlphas(args, VertexPrimitive::kColorQuad); }
int32_t CmdSetTriangleAlphas(Game&, const Args& args) { return setAlphas(args, VertexPrimitive::kTriangle); }

int32_t CmdSetColorQuadSize(Game& game, const Args& args) {
  // The kind must be tested first: `change` would accept every VertexPrimitive, and a triangle
  // would get the size of a quad.
  if (!isColorQuad(game, args)) return 0;
  return change<VertexPrimitive>(args, [&](VertexPrimitive& object) {
    object.SetQuadSize({args.number(1), args.number(2)});
  });
}
int32_t CmdSetColorQuadSizeAndPosition(Game& game, const Args& args) {
  // If it is no colour quad, the right side is not run and the position stays too.
  return CmdSetColorQuadSize(game, args) &&
         change(args, [&](RegistryMember& object) { object.SetPosition(args.number(3), args.number(4)); });
}
// Nothing is stored: 1 tells that the mode is 0 to 5 and the object a polygon.
int32_t CmdSetPrimitiveType(Game&, const Args& args) { return args.word(1) < kMostModes && isPolygon(args); }
int32_t CmdSetVertexPosition(Game& game, const Args& args) {
  // The test of the kind must stay on the left: it also proves that the object exists, and the
  // right side uses it without asking again. With 3 corners, 0 to 2 are accepted.
  return (isPolygon(args) || isTriangle(game, args)) && args.word(1) < args.object<VertexPrimitive>(0)->corners();
}
int32_t CmdSetPolygonLine(Game&, const Args& args) {
  // A line needs two corners. Here too isPolygon comes first, so the pointer is not null when it
  // is used.
  return isPolygon(args) && args.object<VertexPrimitive>(0)->corners() >= 2;
}

// Patterns

using Pattern = PatternTransitionObject;
int32_t CmdSetPatternProgress(Game&, const Args& args) {
  // -1 tells that argument 0 is no pattern; otherwise the code of SetProgress is answered.
  return with<Pattern>(args, -1, [&](Pattern& object) { return object.SetProgress(args.number(1)); });
}
int32_t CmdSetPatternNumber(Game&, const Args& args) {
  return change<Pattern>(args, [&](Pattern& object) { object.SetPattern(args.number(1)); });
}
int32_t CmdSetPatternTarget(Game&, const Args& args) {
  return with<Pattern>(args, -1, [&](Pattern& object) {
    auto* const target = args.object<SurfaceImage>(1);
    // The same rule as in CmdCreatePatternObject: 0 passes null as the target, while a value that
    // is not a surface image answers 1 and keeps the old target.
    return target || args.word(1) == 0 ? object.SetTarget(target) : 1;
  });
}
int32_t CmdSetPatternPosition(Game&, const Args& args) {
  return change<Pattern>(args, [&](Pattern& object) { object.SetPatternPosition({args.number(1), args.number(2)}); });
}
int32_t CmdMovePattern(Game&, const Args& args) {
  return change<Pattern>(args, [&](Pattern& object) {
    const auto [x, y] = object.patternPosition();
    // Added in 64 bits and then clamped, because a sum in 32 bits could overflow: 2147483000 +
    // 1000 stays at 2147483647 instead of turning negative.
    object.SetPatternPosition({clampTo32(int64_t{x} + args.number(1)), clampTo32(int64_t{y} + args.number(2))});
  });
}

}  // namespace

// A name paired with a function by hand is one whose function is called otherwise: needs3D serves
// many names, createFromImage is made once for surfaces and once for canvases, and isColorQuad and
// isTriangle answer for commands that only test the kind.
CommandFamily primitiveCommands() {
  return {
      {"CmdLoadYmgImage", needs3D},
      {"CmdLoadYmgImageFromMemory", needs3D},
      {"CmdCreateTextObject", needs3D},
      {"CmdCreateCanvasObject", needs3D},
      {"CmdCreateImageRect", createFromImage<SurfaceBlitPrimitive>},
      {"CmdCreateQuad", needs3D},
      COMMAND(CmdCreatePolygon),
      COMMAND(CmdCreateColorQuad),
      COMMAND(CmdCreateTriangle),
      COMMAND(CmdCreateStateBlock),
      COMMAND(CmdCreateBlendStateBlock),
      {"CmdCreateCanvasRect", createFromImage<CanvasPrimitive>},
      {"CmdCreateCanvasQuad", needs3D},
      COMMAND(CmdCreatePatternObject),
      COMMAND(CmdDestroyDisplayObject),
      COMMAND(CmdAttachAfterEqual),
      COMMAND(CmdAttachBeforeEqual),
      COMMAND(CmdDetach),
      COMMAND(CmdDetachPriority),
      COMMAND(CmdDetachTag),
      COMMAND(CmdSetDisplayVisible),
      COMMAND(CmdIsDisplayVisible),
      COMMAND(CmdSetVisibleWhere),
      COMMAND(CmdSetPriorityAfterEqual),
      COMMAND(CmdSetPriorityBeforeEqual),
      COMMAND(CmdSetDisplayImage),
      COMMAND(CmdSetDisplaySourceRect),
      COMMAND(CmdSetDisplayPosition),
      COMMAND(CmdSetDisplaySize),
      COMMAND(CmdSetDisplaySizeAndPosition),
      COMMAND(CmdMoveDisplayObject),
      COMMAND(CmdHitTestDisplayObject),
      COMMAND(CmdDisplayObjectsIntersect),
      COMMAND(CmdGetDisplayRect),
      COMMAND(CmdRotateDisplayObject),
      COMMAND(CmdSetBlendStates),
      COMMAND(CmdSetBlendMode),
      COMMAND(CmdSetDisplayColor),
      COMMAND(CmdSetVertexColor),
      {"CmdSetVertexColors", isColorQuad},
      {"CmdSetTriangleColors", isTriangle},
      COMMAND(CmdSetDisplayAlpha),
      COMMAND(CmdSetVertexAlpha),
      COMMAND(CmdSetVertexAlphas),
      COMMAND(CmdSetTriangleAlphas),
      {"CmdSetColorStage", needs3D},
      {"CmdSetAlphaStage", needs3D},
      {"CmdSetQuadCorners", needs3D},
      COMMAND(CmdSetColorQuadSize),
      COMMAND(CmdSetColorQuadSizeAndPosition),
      COMMAND(CmdSetPrimitiveType),
      COMMAND(CmdSetVertexPosition),
      COMMAND(CmdSetPolygonLine),
      {"CmdSetTriangle", isTriangle},
      COMMAND(CmdSetPatternProgress),
      COMMAND(CmdSetPatternNumber),
      COMMAND(CmdSetPatternTarget),
      COMMAND(CmdSetPatternPosition),
      COMMAND(CmdMovePattern),
  };
}

}  // namespace vn
