// Builds a whole screen from a layout file: a background, and pictures in their places. ResourceSetA makes sprites,
// ResourceSetB makes buttons, check boxes and radio buttons. The objects belong to the game's lists like any others,
// and scripts may destroy them; a set only remembers them. Game has one of each kind.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "base/weak.h"

namespace vn {

class DibSurface;
class DrawStage;
class FileSystem;
class GraphicObjectFactory;
class ScreenObjectHost;
class Sprite;
class UiContainer;
class UiObject;
class YgpPluginHost;

struct ItemSize {
  int16_t width = 0, height = 0;
  uint8_t frames = 0;
};

// What both kinds of sets need.
struct ResourceSetServices {
  FileSystem& files;
  YgpPluginHost& pictures;
  ScreenObjectHost& screen;
};

// After a failure a set is empty, and nothing that its file made is left. Both Loads: 0; 1 nothing to load, or no place
// for it; 2 the file cannot be read; 3 it is no layout file; 4 the background, 5 an image of set A cannot be loaded; -1
// the file is damaged.

class ResourceSetA {
 public:
  struct Item {
    Weak<DibSurface> image;
    Weak<Sprite> sprite;
    ItemSize size;
  };

  explicit ResourceSetA(const ResourceSetServices& services) : services_(services) {}
  // Into the stage's second list when that is wanted; without one the sprites are in none.
  int Load(DrawStage* stage, std::string_view fileName, uint32_t priority, bool secondList, bool palettedBackground);
  void Clear();  // forgets the objects
  DibSurface* background() const { return background_.get(); }
  const std::vector<Item>& items() const { return items_; }

 private:
  ResourceSetServices services_;
  Weak<DibSurface> background_;
  std::vector<Item> items_;
};

class ResourceSetB {
 public:
  struct Item {
    Weak<UiObject> object;
    ItemSize size;
  };

  ResourceSetB(const ResourceSetServices& services, GraphicObjectFactory& factory, UiContainer& container)
      : services_(services), factory_(factory), container_(container) {}
  // The objects get numbers from `firstId` on, unless that is negative. `paletted`: pictures whose green is
  // see-through. Also 6 to 11: an object cannot be made, by its kind; 12: there is no such kind.
  int Load(std::string_view fileName, int32_t firstId, uint32_t priority, bool paletted);
  void Clear();
  DibSurface* background() const { return background_.get(); }
  const std::vector<Item>& items() const { return items_; }

 private:
  ResourceSetServices services_;
  GraphicObjectFactory& factory_;
  UiContainer& container_;
  Weak<DibSurface> background_;
  std::vector<Item> items_;
};

}  // namespace vn
