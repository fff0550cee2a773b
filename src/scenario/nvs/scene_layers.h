// The picture of a text scene: two pages, each with a background and three groups of sprites. Page 0 is shown while the
// scene prepares page 1; a transition exchanges them. What the layers look like stands in SceneState; the pictures and
// sprites that show it are here. Almost every operation first ends a running transition. NvsScene owns the one.
//
// Anything but 0 as a page means page 1, anything but 1 and 2 as a group means group 0. Group 1 stands in front, then
// 0, then 2; in a group the lowest depth is the frontmost.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "display/images/dib_surface.h"
#include "effects/layer/layer_effect.h"
#include "scenario/nvs/scene_state.h"

namespace vn {

class DrawStage;
class NvsScene;
class Sprite;

struct SpriteId {
  int32_t index = 0, page = 0, group = 0;
};
enum class SpriteDepth : uint8_t { kKeep = 0, kLowest = 1, kHighest = 2 };

// Where an effect is kept while it runs: null once it has ended.
using EffectSlot = Weak<LayerEffect>;

// What shows a BackgroundRecord. Both pages may share a picture; whoever changes it takes a copy first.
struct BackgroundLayer {
  std::shared_ptr<DibSurface> image;  // null: a plain colour
  bool drawnOn = false;               // by an effect: it no longer looks like its file
  std::unique_ptr<DibSurface> baked;  // the image with the sprites of the record's overlayMask
  RecordedView viewBefore{};          // what was seen of the image then,
  Weak<DibSurface> imageBefore;       // which an animation may have shown
  EffectSlot effect, quake, animation;
};

// What shows a SpriteRecord, with pictures shared as above.
struct SpriteEntry {
  std::shared_ptr<DibSurface> image;
  std::unique_ptr<Sprite> sprite;  // null: nothing stands there
  EffectSlot effect;

  SpriteEntry();
  ~SpriteEntry();
  SpriteEntry(SpriteEntry&&) noexcept;
  SpriteEntry& operator=(SpriteEntry&&) noexcept;
};

class SceneLayers : public Watched {
 public:
  explicit SceneLayers(NvsScene& scene) : scene_(scene) {}

  // "DATA/BG.TXT": which backgrounds tint the sprites. 0; 1 no such file; 2 to 5 it is malformed; there is no table
  // then.
  int LoadBgTable(std::string_view name);

  // --- Backgrounds.
  int SetBackgroundImage(std::string_view name, int page);  // 0; 1 it cannot be loaded
  void SetBackgroundColor(uint32_t color, int page);
  void SetBackgroundColorValue(uint32_t color, int page);
  // 1 and 2 without colours, 2 in brown, 3 inverted, 4 dark. Only 3 can be taken back, by another 3. 0; 1 no image; 2
  // refused.
  int ApplyBackgroundFilter(int mode, bool mirrorX, bool mirrorY, bool band, int page);
  int BlurBackground(int radius, int page);  // the same
  void SetBackgroundPosition(int32_t x, int32_t y, int page);
  int SetBackgroundOverlay(bool on, int page, int groupMask, bool withSecond);               // 0; 1 it is so already
  int SetBackgroundViewRect(int32_t x, int32_t y, int32_t width, int32_t height, int page);  // 0; 1 failed
  // Without a name the animation goes. 0; 1 no such data; 2 it could not start.
  int StartBgAnime(std::string_view name, int32_t group, int32_t frame, int page);
  int StartBgMovie(std::string_view name, int parameter, int page);
  // A BgAnimeEffect::Operation, and what to select. 0; 1 no such operation; 2 none runs.
  int BgAnimeControl(int page, int operation, int32_t group = 0, int32_t frame = 0);
  int WaitBgAnime(int page);                        // 0; -1 unwind
  int WaitBgAnimeOrSkip(int page, bool skippable);  // 0; 1 cut short; -1 unwind
  void FinishBgAnime(int page);                     // what who waits sees, at once

  // --- Sprites. 1: there is no such place.
  int SetSpriteImage(SpriteId id, std::string_view name, SpriteDepth depth);  // -1 cleared a free one; 2 not loaded
  int ApplySpriteFilter(SpriteId id, int mode, bool mirrorX, bool mirrorY);   // 2 no image, or refused
  int BlurSprite(SpriteId id, int radius);
  int PlaceSpriteAtPreset(SpriteId id, int place, bool outside);  // 0 middle, 1 left, 2 right. 2: no image
  int MoveSprite(SpriteId id, int32_t dx, int32_t dy);
  int SpriteToLowestDepth(SpriteId id, bool immediate) { return toEnd(id, SpriteDepth::kLowest, immediate); }
  int SpriteToHighestDepth(SpriteId id, bool immediate) { return toEnd(id, SpriteDepth::kHighest, immediate); }
  void ShowDepth(const Sprite& sprite);      // by its record
  void ClearLayerPage(int page, int group);  // group -1: all

  // --- Pages.
  void ResetSceneLayers();  // the prepared page becomes a copy of the shown one
  void SwapBackgroundPages();
  void SwapLayerGroupPages();

  // Ends everything that the scene shows.
  void Clear();

  // --- For effects, transitions and saved games.
  // Record and picture of one sprite; null when there is no such place.
  struct SpriteSlot {
    SpriteRecord* record = nullptr;
    SpriteEntry* entry = nullptr;
    explicit operator bool() const { return record != nullptr; }
  };
  SpriteSlot sprite(SpriteId id);
  // Whether it has that picture already, and is seen as the picture is: setting it again changes nothing.
  static bool Shows(const SpriteSlot& slot, std::string_view name);
  struct Character {
    int32_t index;         // as records keep it
    int32_t speaker = -1;  // of the game's speakers; -1: nobody who speaks
  };
  Character characterOf(std::string_view imageName) const;
  BackgroundRecord& record(int page);
  BackgroundLayer& background(int page) { return backgrounds_[page != 0]; }
  DrawStage* stage(int page) const;  // null when there is no page
  struct DepthRange {
    int32_t lowest, highest;
  };
  DepthRange depths(int group);
  int LoadBackgroundImage(int page);                    // by the record. 0; 1 it cannot be loaded
  int LoadSpriteImage(SpriteId id, SpriteDepth depth);  // by the record. 0; 1 no such place; 2 it cannot be loaded
  // What is seen of a background, as effects leave it: a part of the image, stretched over the page, or the image
  // moved, turned and scaled (0: only moved).
  void RecordPart(int page, const Rect& part);
  void RecordPlace(int page, Point at, int32_t angle = 0, double scale = 0);
  void ShowView(int page);  // by the record

 private:
  // The places of one group, page 0 first.
  struct Group {
    std::span<SpriteRecord> records;
    std::span<SpriteEntry> entries;
    int32_t depth;  // the lowest
    int32_t count() const { return static_cast<int32_t>(records.size() / kPages); }
  };
  Group group(int number);
  std::vector<SpriteSlot> spritesOf(int page, int groupMask);
  void setVisible(int page, int groupMask, bool visible);
  void copySprite(int number, int index);

  int classOf(std::string_view imageName) const;
  void clearLook(int page);
  void bakeInto(DibSurface& picture, int page, int groupMask, bool withSecond);
  void endOverlay(int page);
  void stopAnimation(std::string_view nextName, int page);
  void copyAnimation();  // of the shown page to the prepared one, where it goes on

  static void clearRecord(SpriteRecord& record);
  void release(SpriteEntry& entry);
  void clear(SpriteSlot slot);
  SpriteSlot still(SpriteId id);
  static void stand(SpriteSlot slot, int32_t x, int32_t y);
  void moveInGroup(SpriteId id, SpriteDepth depth);
  int toEnd(SpriteId id, SpriteDepth depth, bool immediate);

  NvsScene& scene_;
  std::vector<int32_t> classTable_;  // -k begins the backgrounds of letter k, whose numbers follow
  std::array<BackgroundLayer, kPages> backgrounds_;
  std::array<SpriteEntry, kPages * 3> entries1_;
  std::array<SpriteEntry, kPages * 5> entries0_;
  std::array<SpriteEntry, kPages * 3> entries2_;
};

}  // namespace vn
