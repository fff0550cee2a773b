// Cells of equal size side by side, one of which at a time is drawn into a surface: the marks that wait for a click,
// mouths that move. The strip says where and how; the tasks that animate it say when. Scripts and text windows own
// strips, and their surfaces and sprites belong to others.
#pragma once

#include <vector>

#include "objects/compositor/sprite.h"

namespace vn {

class ImageStrip : public Watched {
 public:
  enum LoopMode : uint8_t { kLoop = 0, kBackAndForth = 1, kRandom = 2 };  // larger numbers are random, too

  struct Settings {
    int32_t cells = 1;
    uint32_t interval = 0;  // milliseconds for each cell
    uint8_t loopMode = kLoop;
    // Where cells are drawn: into the image of the sprite, which is told about changes, or else into the surface.
    Sprite* sprite = nullptr;
    DibSurface* target = nullptr;
    int32_t x = kPictureOffset, y = 0;
    int32_t endMode = 0;  // 0 or less: at the end cell -endMode stays; 1: the last one; 2: what was there before
    bool blend = false;   // by the alpha of the cells, over what was there before
  };
  static constexpr int32_t kPictureOffset = 0xFFFF;  // x and y that came with the picture

  // 0; 1: no name or image, no target, or no cells or time for them; 2: the file did not load; 3: the sprite has no
  // image; 4: no memory. Nothing has changed when the interval or the count is refused, else the strip is cleared
  // first. The key is a colour (0xRRGGBB), -1 none.
  int LoadFromFile(YgpPluginHost& pictures, std::string_view name, bool eightBit, int32_t colorKey,
                   const Settings& settings);
  int UseSurface(DibSurface* cells, const Settings& settings);
  void Clear();

  // Nodes that show the target, and are told what has changed in it.
  void AddObject(DrawNode* node);
  void RemoveObject(DrawNode* node);

  bool Ready() const { return cellImage() && target_; }
  int32_t cellCount() const { return cells_; }
  uint32_t cellInterval() const { return interval_; }
  uint8_t loopMode() const { return loopMode_; }
  DibSurface* target() const { return target_.get(); }
  DibSurface* cellImage() const;

  // --- Drawing. With a sprite: into its image, and only the sprite is told.
  void SaveBackground(DibSurface* from = nullptr);  // null: from the target
  // With `background`, what was there before comes back, and is remembered of the new place.
  void MoveTo(int32_t x, int32_t y, bool background);
  void DrawCell(int32_t cell, Sprite* destination = nullptr);
  void DrawEnd(Sprite* destination = nullptr);

 private:
  int setUp(const Settings& settings);
  Rect place() const;
  void restoreBackground(DibSurface& surface);
  void tell(Sprite* destination);

  DibSurface loaded_;
  Weak<DibSurface> lent_;  // stands for the loaded image
  bool lends_ = false;
  Weak<DibSurface> target_;
  std::vector<Weak<DrawNode>> objects_;
  std::unique_ptr<DibSurface> background_;
  int32_t cells_ = 1;
  uint32_t interval_ = 1;
  uint8_t loopMode_ = kLoop;
  bool blend_ = false, restores_ = false;  // `restores_`: each cell is drawn over what was there before
  Point at_;
  int32_t endMode_ = 0, cellWidth_ = 0;
};

}  // namespace vn
