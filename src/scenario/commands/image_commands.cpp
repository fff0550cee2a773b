// The images and surfaces of scripts: making, asking and destroying them, and how the display shows its picture.
// Handles of objects that are gone, or of another kind, count as none. Images of a 3D device are never there.
#include "display/images/dib_surface.h"
#include "display/screen/display.h"
#include "display/screen/surface_image.h"
#include "framework/frame_timing.h"
#include "objects/text/font_system.h"
#include "objects/text/surface_text.h"
#include "objects/text/text_image.h"
#include "platform/platform.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/drawing_args.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// Carries out the script commands for the display and its images. The making commands go through
// create, which builds an empty object, lets a loader or maker fill it, and hands it to
// game.screen only after success; the script then holds a handle. Later commands turn that handle
// back into an object, mostly through withImage, which also fixes the answer when there is none.
// The display commands instead read and set game.timing and game.display directly. imageCommands
// pairs the functions with the names under which they are found.
EngineBitmap* image(const Args& args) { return args.object<EngineBitmap>(0); }

// What `use` does with the image at argument 0; `none` without one.
template <class Use>
int32_t withImage(const Args& args, int32_t none, Use use) {
  // `use` runs only with a live object, so the lambdas below need no null test. The askers pass 0
  // as `none`, so a width of 0 and a missing image look alike to the script; the colour key
  // setters pass -1, to keep it apart from a success of 0.
  EngineBitmap* object = image(args);
  return object ? static_cast<int32_t>(use(*object)) : none;
}

// The display

int32_t CmdSetVsyncMode(Game& game, const Args& args) {
  game.timing.SetBlanksToWait(args.byte(0));
  return 0;
}
int32_t CmdGetVsyncMode(Game& game, const Args&) { return game.timing.blanksToWait(); }

int32_t CmdSetBackgroundColor(Game& game, const Args& args) {
  game.display.backgroundColor = rgb(args.byte(0), args.byte(1), args.byte(2));
  return 0;
}

int32_t CmdSetAutoClear(Game& game, const Args& args) {
  // Only the lowest bit counts: 1 and 3 switch clearing on, 0 and 2 switch it off.
  game.display.clearBeforeDrawing = args.word(0) & 1;
  return 0;
}

// Where the picture lies in the window or on the monitor, when it doesn't simply fill it at its own size.
std::optional<Rect> outputRect(Game& game) {
  // Without a screen image the picture is the display's own area, from 0, 0 to its size.
  const FrameSource* screen = game.display.GetScreenImage();
  const Size size = game.display.screenSize;
  const Rect picture = screen ? screen->GetFullRect() : Rect{0, 0, size.width, size.height};
  const Rect area = game.platform.window().pictureArea();
  // The whole rectangle is compared, not just the size. A 640 by 480 picture shown at 0, 0 in that
  // size gives nothing; the same picture moved down by 60 lines, or stretched to 1280 by 960,
  // gives the area. An empty area counts as nothing to report.
  return !area.empty() && area != picture ? std::optional(area) : std::nullopt;
}
int32_t CmdIsScaledPresentation(Game& game, const Args&) { return outputRect(game).has_value(); }

int32_t CmdGetOutputRect(Game& game, const Args& args) {
  const std::optional<Rect> rect = outputRect(game);
  // The script's four variables keep their old values in this case, so it has to look at the
  // answer before it uses them.
  if (!rect) return 0;
  args.out(0).set(rect->left);
  args.out(1).set(rect->top);
  args.out(2).set(static_cast<int32_t>(rect->width()));
  args.out(3).set(static_cast<int32_t>(rect->height()));
  return 1;
}

int32_t CmdGetScreenImage(Game& game, const Args& args) {
  return static_cast<int32_t>(args.handles().handleOf(game.display.GetScreenImage(), Family::kImage));
}
int32_t CmdSetScreenImage(Game& game, const Args& args) {
  // A handle that belongs to no FrameSource arrives here as null, the same state that outputRect
  // meets when there is no screen image.
  game.display.SetScreenImage(args.object<FrameSource>(0));
  return 0;
}

// Making images. Scripts see the handle, and 0 for any failure.

template <class Image, class Make>
int32_t create(Game& game, Make make) {
  // The object belongs to this function until it is filled. If `make` fails, it is destroyed on
  // return and never gets a handle, so scripts can't reach a half-made image.
  auto object = std::make_unique<Image>();
  // Makers must answer 0 for success; any other code is lost here, since the script only sees 0.
  // Ownership passes to game.screen with the move, so `object` must not be used after it.
  return make(*object) == 0 ? static_cast<int32_t>(game.screen.AddImage(std::move(object))) : 0;
}

int32_t CmdCreateSurfaceImage(Game& game, const Args& args) {
  return create<SurfaceImage>(game, [&](SurfaceImage& made) { return made.Create(args.number(0), args.number(1)); });
}
int32_t CmdLoadSurfaceImage(Game& game, const Args& args) {
  return create<SurfaceImage>(game, [&](SurfaceImage& made) { return made.Load(game.images, args.text(0)); });
}
int32_t CmdLoadSurfaceImageFromMemory(Game& game, const Args& args) {
  return create<SurfaceImage>(game, [&](SurfaceImage& made) { return made.Load(game.images, bytesAt(args, 0)); });
}
int32_t CmdCreateTextImage(Game& game, const Args& args) {
  return create<TextImage>(game, [&](TextImage& made) {
    // The font is optional: without a valid handle at argument 1, orDefault chooses one, so a
    // missing font alone doesn't stop the making.
    return made.SetText(args.text(0), game.fonts.orDefault(args.object<TextFont>(1)));
  });
}

int32_t CmdCreateSurface(Game& game, const Args& args) {
  const int32_t made = create<DibSurface>(game, [&](DibSurface& surface) {
    return surface.Create(args.number(0), args.number(1), args.byte(2), args.byte(3));
  });
  // Unlike the other making commands, this one doesn't pass a plain 0 on: a failure ends in
  // refuseImage, and its result is the answer.
  return made ? made : refuseImage();
}
int32_t CmdCreateSurfaceFromImage(Game& game, const Args& args) {
  return create<DibSurface>(game,
                            [&](DibSurface& made) { return made.LoadImage(game.images, args.text(0), args.byte(1)); });
}
// Takes the same arguments as CmdCreateSurfaceFromImage, but goes through LoadImage8.
int32_t CmdCreatePalettedSurfaceFromImage(Game& game, const Args& args) {
  return create<DibSurface>(game,
                            [&](DibSurface& made) { return made.LoadImage8(game.images, args.text(0), args.byte(1)); });
}
// The bytes are described from argument 0 on, so the option byte stands at 2 here, while it stands
// at 1 behind a file name.
int32_t CmdCreateSurfaceFromMemory(Game& game, const Args& args) {
  return create<DibSurface>(
      game, [&](DibSurface& made) { return made.LoadImage(game.images, bytesAt(args, 0), args.byte(2)); });
}
int32_t CmdCreatePalettedSurfaceFromMemory(Game& game, const Args& args) {
  return create<DibSurface>(
      game, [&](DibSurface& made) { return made.LoadImage8(game.images, bytesAt(args, 0), args.byte(2)); });
}
int32_t CmdCreateSurfaceFromText(Game& game, const Args& args) {
  return create<DibSurface>(game, [&](DibSurface& made) {
    return CreateFromText(made, args.text(0), game.fonts.orDefault(args.object<TextFont>(1)), args.byte(2));
  });
}
// Argument 0 is the model, not a target: its surface is resolved while the new one is being made,
// and the model stays with its owner.
int32_t CmdCreateSurfaceLike(Game& game, const Args& args) {
  return create<DibSurface>(
      game, [&](DibSurface& made) { return made.CreateLike(ResolveSurface(image(args)), args.byte(1)); });
}

// Destroying them

int32_t CmdDestroyObject(Game& game, const Args& args) { return game.screen.images.Remove(args.variable(0)); }

int32_t CmdDestroyAllObjects(Game& game, const Args&) {
  game.screen.DestroyAll();
  return 0;
}

// The answer is the owner set before, so that a script can put it back: if 3 is set and the script
// sets 7, it gets 3, and a later call with 3 gives 7.
int32_t CmdSetObjectOwner(Game& game, const Args& args) {
  return static_cast<int32_t>(std::exchange(game.screen.objectOwner, args.word(0)));
}

int32_t CmdDestroyObjectsByOwner(Game& game, const Args& args) {
  constexpr uint32_t kImagesToo = 1, kAllOthers = 2;
  // Argument 1 is a set of bits: 1 destroys the owner's images, 2 its other objects, 3 both, and 0
  // neither. DestroyByOwner takes the others first and the images second, against the order of the
  // bits.
  game.screen.DestroyByOwner(args.word(0), args.word(1) & kAllOthers, args.word(1) & kImagesToo);
  return 0;
}

// One image

int32_t CmdGetWidth(Game&, const Args& args) {
  return withImage(args, 0, [](EngineBitmap& object) { return object.GetWidth(); });
}
int32_t CmdGetHeight(Game&, const Args& args) {
  return withImage(args, 0, [](EngineBitmap& object) { return object.GetHeight(); });
}
int32_t CmdSetColorKeyAt(Game&, const Args& args) {
  return withImage(args, -1,
                   [&](EngineBitmap& object) { return object.SetColorKeyAt(args.number(1), args.number(2)); });
}
int32_t CmdSetColorKeyRGB(Game&, const Args& args) {
  return withImage(
      args, -1, [&](EngineBitmap& object) { return object.SetColorKeyRGB(args.byte(1), args.byte(2), args.byte(3)); });
}
int32_t CmdClearColorKey(Game&, const Args& args) {
  return withImage(args, -1, [](EngineBitmap& object) { return object.ClearColorKey(); });
}
int32_t CmdGetImageUserX(Game&, const Args& args) {
  return withImage(args, 0, [](EngineBitmap& object) { return object.GetOffsetX(); });
}
int32_t CmdGetImageUserY(Game&, const Args& args) {
  return withImage(args, 0, [](EngineBitmap& object) { return object.GetOffsetY(); });
}

int32_t CmdFillObject(Game&, const Args& args) {
  const uint8_t red = args.byte(1), green = args.byte(2), blue = args.byte(3);
  // Fill of a DibSurface answers true for success, which has to be turned round so that the script
  // gets 0 for it and 1 for a failure.
  if (DibSurface* surface = ResolveSurface(image(args))) return surface->Fill(red, green, blue) ? 0 : 1;
  auto* object = dynamic_cast<SurfaceImage*>(image(args));
  // The cast would also accept classes derived from SurfaceImage; the kind lets only the plain one
  // through. Its Fill already answers with a code, which goes out unchanged, and -1 means that
  // nothing here could be filled.
  return object && object->GetKind() == BitmapKind::kSurfaceImage ? object->Fill(red, green, blue) : -1;
}

}  // namespace

// The functions above are local to this file, so a command can be reached only through its entry
// here.
CommandFamily imageCommands() {
  return {
      COMMAND(CmdSetVsyncMode),
      COMMAND(CmdGetVsyncMode),
      COMMAND(CmdSetBackgroundColor),
      COMMAND(CmdSetAutoClear),
      COMMAND(CmdDestroyAllObjects),
      COMMAND(CmdSetObjectOwner),
      COMMAND(CmdDestroyObjectsByOwner),
      COMMAND(CmdIsScaledPresentation),
      COMMAND(CmdGetOutputRect),
      COMMAND(CmdCreateSurfaceImage),
      COMMAND(CmdLoadSurfaceImage),
      COMMAND(CmdLoadSurfaceImageFromMemory),
      COMMAND(CmdCreateTextImage),
      COMMAND(CmdCreateSurface),
      COMMAND(CmdCreateSurfaceFromImage),
      COMMAND(CmdCreatePalettedSurfaceFromImage),
      COMMAND(CmdCreateSurfaceFromMemory),
      COMMAND(CmdCreatePalettedSurfaceFromMemory),
      COMMAND(CmdCreateSurfaceFromText),
      COMMAND(CmdCreateSurfaceLike),
      COMMAND(CmdGetScreenImage),
      COMMAND(CmdSetScreenImage),
      COMMAND(CmdDestroyObject),
      COMMAND(CmdGetWidth),
      COMMAND(CmdGetHeight),
      COMMAND(CmdSetColorKeyAt),
      COMMAND(CmdSetColorKeyRGB),
      COMMAND(CmdClearColorKey),
      COMMAND(CmdGetImageUserX),
      COMMAND(CmdGetImageUserY),
      COMMAND(CmdFillObject),
  };
}

}  // namespace vn
