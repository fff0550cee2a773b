#include "scenario/engine/screen_object_host.h"

#include "objects/compositor/stage_canvas.h"

namespace vn {

Handle ScreenObjectHost::AddImage(std::unique_ptr<EngineBitmap> image) {
  image->SetUserWord(objectOwner);
  return images.Create(std::move(image));
}

Handle ScreenObjectHost::AddPrimitive(std::unique_ptr<RegistryMember> primitive) {
  primitive->owner = objectOwner;
  return primitives.Create(std::move(primitive));
}

Handle ScreenObjectHost::AddSprite(std::unique_ptr<DrawNode> sprite) {
  sprite->owner = spriteOwner;
  return sprites.Create(std::move(sprite));
}

void ScreenObjectHost::DestroyByOwner(uint32_t owner, bool invert, bool alsoImages) {
  primitives.RemoveIf([&](const RegistryMember& primitive) { return (primitive.owner == owner) != invert; });
  if (alsoImages) {
    images.RemoveIf([&](const EngineBitmap& image) { return (image.GetUserWord() == owner) != invert; });
  }
}

void ScreenObjectHost::DestroySpritesByOwner(uint32_t owner, bool invert) {
  sprites.RemoveIf([&](const DrawNode& sprite) { return (sprite.owner == owner) != invert; });
}

void ScreenObjectHost::DestroyAll() {
  primitives.Clear();
  sprites.Clear();
  images.Clear();
  registry_.Clear();
}

StageCanvas* ResolveCanvas(EngineBitmap* object) { return dynamic_cast<StageCanvas*>(object); }

DibSurface* ResolveSurface(EngineBitmap* object) {
  if (StageCanvas* canvas = ResolveCanvas(object)) return canvas->GetSurface();
  return dynamic_cast<DibSurface*>(object);
}

DrawStage* ResolveStage(EngineBitmap* object) {
  StageCanvas* canvas = ResolveCanvas(object);
  return canvas ? canvas->GetStage() : nullptr;
}

}  // namespace vn
