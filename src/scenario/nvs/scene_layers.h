// The picture of a text scene: two pages, each with a background and three groups of sprites. Page 0 is shown while the
// scene prepares page 1; a transition exchanges them. What the layers look like stands in SceneState; the pictures and
// sprites that show it are here. Almost every operation first ends a running transition. NvsScene owns the one.
//
// Anything but 0 as a page means page 1, anything but 1 and 2 as a group means group 0.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "effects/layer/layer_effect.h"
#include "scenario/nvs/scene_state.h"

namespace vn {

class DibSurface;
class NvsScene;
class Sprite;

struct SpriteId {
  int32_t index = 0, page = 0, group = 0;
};
enum class SpriteDepth : uint8_t { kKeep = 0, kLowest = 1, kHighest = 2 };

class SceneLayers {
 public:
  explicit SceneLayers(NvsScene& scene) : scene_(scene) {}

  // "DATA/BG.TXT": which backgrounds tint the sprites. 0; 1 no such file; 2 to 5 it is malformed; there is no table
  // then.
  int LoadBgTable(std::string_view name);

  // --- Backgrounds.
  int SetBackgroundImage(std::string_view name, int page);  // 0; 1 it cannot be loaded
  void SetBackgroundColor(uint32_t color, int page);
  void SetBackgroundColorValue(uint32_t color, int page);
  int ApplyBackgroundFilter(int mode, bool mirrorX, bool mirrorY, bool band, int page);  // 0; 1 no image; 2 refused
  int BlurBackground(int radius, int page);                                              // the same
  void SetBackgroundPosition(int32_t x, int32_t y, int page);
  int SetBackgroundOverlay(bool on, int page, int groupMask, bool withSecond);               // 0; 1 it is so already
  int SetBackgroundViewRect(int32_t x, int32_t y, int32_t width, int32_t height, int page);  // 0; 1 failed
  // Without a name the animation goes. 0; 1 no such data; 2 it could not start; 4 another failure.
  int StartBgAnime(std::string_view name, int32_t frame, int32_t parameter, int page);
  int StartBgMovie(std::string_view name, int parameter, int page);
  int BgAnimeControl(int page, int operation, int32_t frame, int32_t parameter);  // 0; 1 no such operation; 2 none runs
  int WaitBgAnime(int page);                                                      // 0; -1 unwind
  int WaitBgAnimeOrSkip(int page, bool skippable);                                // 0; 1 cut short; -1 unwind

  // --- Sprites. 1: there is no such place.
  int SetSpriteImage(SpriteId id, std::string_view name, SpriteDepth depth);  // -1 cleared a free one; 2 not loaded
  int ApplySpriteFilter(SpriteId id, int mode, bool mirrorX, bool mirrorY);   // 2 no image, or refused
  int BlurSprite(SpriteId id, int radius);
  int PlaceSpriteAtPreset(SpriteId id, int place, bool outside);  // 0 middle, 1 left, 2 right. 2: no image
  int MoveSprite(SpriteId id, int32_t dx, int32_t dy);
  int SpriteToLowestDepth(SpriteId id, bool immediate);
  int SpriteToHighestDepth(SpriteId id, bool immediate);
  void ClearLayerPage(int page, int group);  // group -1: all

  // --- Pages.
  void ResetSceneLayers();  // the prepared page becomes a copy of the shown one
  void SwapBackgroundPages();
  void SwapLayerGroupPages();

  // Ends everything that the scene shows.
  void Clear();

 private:
  NvsScene& scene_;
};

}  // namespace vn
