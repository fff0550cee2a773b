#include "scenario/engine/resource_set.h"

#include <memory>
#include <string>

#include "base/bytes.h"
#include "framework/ui_container.h"
#include "objects/graphic_object_factory.h"
#include "platform/log.h"
#include "resources/file_system.h"
#include "scenario/engine/screen_object_host.h"

namespace vn {

namespace {

constexpr int kBadArguments = 1, kNoFile = 2, kNoLayout = 3, kNoBackground = 4, kNoImage = 5, kDamaged = -1;

// "YNS\0", the background's name, the number of items, and the items. Names have their length in front and lie in the
// file's own folder.
struct LayoutItem {
  std::string image;
  uint8_t kind = 0;
  int16_t x = 0, y = 0;
  uint8_t opacity = 0, visible = 0;
  ItemSize size;  // not there in short records: those of kind 0, but for controls
};
struct Layout {
  std::string folder, background;
  std::vector<LayoutItem> items;
};

int readLayout(FileSystem& files, std::string_view name, bool shortRecords, Layout& layout) {
  MemoryBlock block;
  const auto refuse = [&](int code, const char* reason) {
    logWarning(std::string(name) + reason);
    return code;
  };
  if (files.LoadFile(name, heapBlocks(), block, &layout.folder) != 0)
    return refuse(kNoFile, ": there is no such layout");
  RemoveLastPathComponent(layout.folder);
  ByteReader file(block.bytes());
  if (asText(file.bytes(4)) != std::string_view("YNS\0", 4)) return refuse(kNoLayout, " is no layout");
  layout.background = file.shortText();
  for (uint16_t count = file.u16(); count > 0 && file.ok(); --count) {
    LayoutItem& item = layout.items.emplace_back();
    item.image = layout.folder + std::string(file.shortText());
    item.kind = file.u8();
    item.x = file.read<int16_t>();
    item.y = file.read<int16_t>();
    item.opacity = file.u8();
    item.visible = file.u8();
    if (shortRecords && item.kind == 0) continue;
    item.size.width = file.read<int16_t>();
    item.size.height = file.read<int16_t>();
    item.size.frames = file.u8();
  }
  if (file.ok()) return 0;
  return refuse(kDamaged,
                shortRecords ? " is damaged" : " is damaged, or has pictures, which only LoadResourceSetA shows");
}

// Null when the picture cannot be loaded.
DibSurface* makeImage(const ResourceSetServices& services, const std::string& name, bool paletted) {
  auto made = std::make_unique<DibSurface>();
  const int code = paletted ? made->LoadImage8(services.pictures, name, kPlainSurface)
                            : made->LoadImage(services.pictures, name, kPlainSurface);
  if (code != 0) return nullptr;
  DibSurface* image = made.get();
  services.screen.AddImage(std::move(made));
  return image;
}

bool showBackground(const ResourceSetServices& services, const Layout& layout, DrawStage* stage, bool paletted,
                    Weak<DibSurface>& background) {
  if (layout.background.empty()) return true;
  background = makeImage(services, layout.folder + layout.background, paletted);
  return background && stage && stage->SetBackgroundImage(background.get(), 0, 0, true);
}

void dropBackground(const ResourceSetServices& services, DrawStage* stage, const Weak<DibSurface>& background) {
  if (!background) return;
  if (stage && stage->backgroundImage() == background.get()) stage->SetBackgroundImage(nullptr, 0, 0, true);
  services.screen.images.Remove(background.get());
}

// --- What the kinds of controls are.

struct ControlKind {
  enum Class : uint8_t { kNone, kSprite, kToggle } type = kNone;
  uint8_t toggle = 0;   // a ToggleButton::Type
  bool pressed = true;  // of sprites: there is a frame for it
  uint8_t frames = 0;   // without those that show it disabled
  int failure = 12;
};
constexpr ControlKind kControls[] = {
    {},
    {ControlKind::kSprite, 0, true, 3, 6},
    {ControlKind::kSprite, 0, true, 3, 6},
    {ControlKind::kSprite, 0, false, 2, 7},
    {ControlKind::kToggle, ToggleButton::kCheckBox6, true, 6, 8},
    {ControlKind::kToggle, ToggleButton::kCheckBox4, true, 4, 9},
    {ControlKind::kToggle, ToggleButton::kRadio4, true, 4, 10},
    {ControlKind::kToggle, ToggleButton::kRadio3, true, 3, 11},
    {ControlKind::kToggle, ToggleButton::kRadio4, true, 4, 10},  // these two begin groups of their own
    {ControlKind::kToggle, ToggleButton::kRadio3, true, 3, 11},
};

}  // namespace

// --- Sprites.

int ResourceSetA::Load(DrawStage* stage, std::string_view fileName, uint32_t priority, bool secondList,
                       bool palettedBackground) {
  if (!stage || fileName.empty()) return kBadArguments;
  Clear();
  Layout layout;
  int code = readLayout(services_.files, fileName, true, layout);
  if (code == 0 && !showBackground(services_, layout, stage, palettedBackground, background_)) code = kNoBackground;
  for (const LayoutItem& from : layout.items) {
    if (code != 0) break;
    DibSurface* image = makeImage(services_, from.image, false);
    if (!image) {
      code = kNoImage;
      break;
    }
    auto sprite = std::make_unique<Sprite>();
    ItemSize size = from.size;
    if (from.kind == 0) size = {static_cast<int16_t>(image->GetWidth()), static_cast<int16_t>(image->GetHeight()), 1};
    items_.push_back({image, sprite.get(), size});
    const Rect shown{0, 0, size.width, size.height};
    if (sprite->SetImage(image, &shown, from.x, from.y) != 0) code = kNoImage;
    sprite->SetOpacity(from.opacity);
    sprite->SetVisible(from.visible);
    DrawList* list = secondList ? stage->secondList() : &stage->mainList;
    if (list) list->InsertAfterEqual(sprite.get(), priority, 0);
    services_.screen.AddSprite(std::move(sprite));
  }
  if (code == 0) return 0;
  for (const Item& item : items_) {
    services_.screen.sprites.Remove(item.sprite.get());
    services_.screen.images.Remove(item.image.get());
  }
  dropBackground(services_, stage, background_);
  Clear();
  return code;
}

void ResourceSetA::Clear() {
  background_.reset();
  items_.clear();
}

// --- Controls.

int ResourceSetB::Load(std::string_view fileName, int32_t firstId, uint32_t priority, bool paletted) {
  constexpr int32_t kGreen = 0x00FF00;
  if (fileName.empty()) return kBadArguments;
  Clear();
  Layout layout;
  int code = readLayout(services_.files, fileName, false, layout);
  if (code == 0 && !showBackground(services_, layout, factory_.stage(), paletted, background_)) code = kNoBackground;
  ToggleButton* leader = nullptr;
  uint8_t lastKind = 0;
  for (const LayoutItem& from : layout.items) {
    if (code != 0) break;
    const ControlKind kind = from.kind < std::size(kControls) ? kControls[from.kind] : ControlKind();
    const PictureLook look{.x = from.x,
                           .y = from.y,
                           .blendMethod = static_cast<uint8_t>(paletted ? 0 : 2),
                           .opacity = from.opacity,
                           .keyX = paletted ? kGreen : -1,
                           .keyY = -1};
    const bool disabled = from.size.frames > kind.frames;
    UiObject* object = nullptr;
    if (kind.type == ControlKind::kSprite) {
      object = factory_.CreateSurfaceSprite(from.image, {disabled, kind.pressed}, look, priority);
    } else if (kind.type == ControlKind::kToggle) {
      if (from.kind != lastKind) leader = nullptr;
      ToggleButton* button =
          factory_.CreateWidgetObject(from.image, {kind.toggle, disabled, leader, {}}, look, priority);
      if (!leader) leader = button;
      object = button;
    }
    lastKind = from.kind;
    if (!object) {
      code = kind.failure;
      break;
    }
    items_.push_back({object, from.size});
    object->Show(from.visible);
    container_.AddChild(object);
    if (firstId >= 0) object->SetId(clampTo32(firstId + static_cast<int64_t>(items_.size()) - 1));
  }
  if (code == 0) return 0;
  for (const Item& item : items_) factory_.DeleteObject(item.object.get());
  dropBackground(services_, factory_.stage(), background_);
  Clear();
  return code;
}

void ResourceSetB::Clear() {
  background_.reset();
  items_.clear();
}

}  // namespace vn
