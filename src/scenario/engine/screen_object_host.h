// Everything on the screen that scripts have made: images and canvases, display primitives, fonts, sprites. They live
// until a script destroys them or the game ends; whoever still uses them then finds nothing there. Game owns the one
// host.
#pragma once

#include "display/bitmaps/engine_bitmap.h"
#include "framework/priority_registry.h"
#include "objects/compositor/draw_node.h"
#include "objects/text/text_font.h"
#include "scenario/engine/script_objects.h"

namespace vn {

class DibSurface;
class DrawStage;
class StageCanvas;

constexpr uint32_t kNoOwner = 0xFFFFFFFF;  // of the screen image: no script frees it with its own pictures

class ScreenObjectHost {
 public:
  ScreenObjectHost(HandleTable& handles, PriorityRegistry& registry)
      : images(handles, Family::kImage),
        primitives(handles, Family::kPrimitive),
        fonts(handles, Family::kFont),
        sprites(handles, Family::kNode),
        registry_(registry) {}

  // These take a finished object, mark it with the present owner value, and answer its handle.
  Handle AddImage(std::unique_ptr<EngineBitmap> image);
  Handle AddPrimitive(std::unique_ptr<RegistryMember> primitive);
  Handle AddSprite(std::unique_ptr<DrawNode> sprite);

  // What was made under an owner value, or with `invert` under any other.
  void DestroyByOwner(uint32_t owner, bool invert, bool alsoImages);  // primitives
  void DestroySpritesByOwner(uint32_t owner, bool invert);
  void DestroyAll();  // but the fonts

  uint32_t objectOwner = 0;  // of images and primitives made from now on
  uint32_t spriteOwner = 0;

  ScriptObjects<EngineBitmap> images;
  ScriptObjects<RegistryMember> primitives;
  ScriptObjects<TextFont> fonts;
  ScriptObjects<DrawNode> sprites;

 private:
  PriorityRegistry& registry_;
};

// What a command draws on or works with when it is given an image object; null when the object has no such thing.
DibSurface* ResolveSurface(EngineBitmap* object);  // a surface itself, a canvas's picture
StageCanvas* ResolveCanvas(EngineBitmap* object);
DrawStage* ResolveStage(EngineBitmap* object);

}  // namespace vn
