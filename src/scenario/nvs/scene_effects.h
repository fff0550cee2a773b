// Starts, controls, waits for and stops the timed effects of a text scene. Each background, each sprite and three slots
// of the screen hold one. Every starter also knows the effect's end, which it shows at once when the player skips or
// has switched effects off. Effects are made by name (Game::effects); one that nobody knows leaves the picture as it
// is, with a line in the log. NvsScene owns the one.
//
// A slot that runs on its own is given as `target` 0 or below (slot -target) in place of a duration; where the argument
// is called `slot`, below 0 means the layer itself.
#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <vector>

#include "scenario/nvs/scene_layers.h"
#include "scenario/nvs/screen_layout.h"
#include "words/args.h"

namespace vn {

class NvsScene;

// What both forms of "bg_blur" share.
struct BlurTrail {
  uint32_t duration = 1000;
  uint8_t opacity = 0;
  std::string_view acceleration, image;
  bool mirrorX = false, mirrorY = false, direct = false;
  uint8_t smooth = 0;
  uint32_t delay = 0;
  bool handOver = false, wait = false, skippable = false;
};
struct BlurZoom {
  int32_t x = kScreenMiddle.x, y = kScreenMiddle.y;
  std::string_view fromScale, fromAngle, toScale, toAngle;
};

class SceneEffects {
 public:
  explicit SceneEffects(NvsScene& scene) : scene_(scene) {}

  // --- Of a background. 0; others failed.
  int StartBgZoom(int page, int32_t x, int32_t y, std::string_view factor, std::string_view acceleration,
                  uint32_t duration);
  int ApplyBgZoomNow(int32_t x, int32_t y, std::string_view factor, int page);
  int StartBgRot(int page, int32_t angle, std::string_view scale, int32_t x, int32_t y, std::string_view acceleration,
                 uint32_t duration);
  int ApplyBgRotNow(int32_t angle, std::string_view scale, int32_t x, int32_t y, int page);
  int StartBgPanime(int page, std::string_view motion, uint32_t duration, bool workCopy, bool composed, bool overlay,
                    int32_t slot);
  int BgPanimeInstant(std::string_view motion, int page);
  int StartBgBlur(int page, const BlurZoom& zoom, const BlurTrail& trail);
  int StartBgBlurEx(int page, std::string_view points, bool spline, const BlurTrail& trail);
  int ApplyBgBlurNow(int page, int32_t x, int32_t y, std::string_view scale, std::string_view angle);
  int StartBgHazeOrRast(int page, int variant, int32_t amplitude, int32_t length, int32_t period, int32_t target,
                        int32_t fadeIn, int32_t fadeOut, bool fill);
  int StartBgLoop(int page, int direction, int32_t period, int32_t target);
  int StartBgCross(int32_t period, int32_t target, int copyMode, int swap);
  int StartQuake(int32_t cycles, int32_t amplitudeX, int32_t amplitudeY, int32_t duration, std::string_view decay,
                 bool copyMode, bool shakeShown, bool shakePrepared, int page, bool activate);

  // --- Of the screen.
  int StartNoise(int slot, int opacity, bool showShown, bool showPrepared);
  int StartSpMovie(std::string_view name, int32_t slot, int page, bool front, int32_t x, int32_t y, int32_t priority);
  int StartSpParts(std::string_view name, int32_t depth, int page, int32_t slot, bool showShown, bool showPrepared,
                   bool ownStages);
  int StartWeather(int slot, int weather, int32_t count, bool scatter, std::string_view speed, bool showShown,
                   bool showPrepared);
  int ControlScreenEffectSlot(int slot, int32_t a, int32_t b);
  bool RestoreScreenEffect(int slot, const ScreenEffectRecord& effect);  // of a save. False: there is none
  int StopScreenEffectSlot(int slot, bool immediate);
  // The films and parts that stand on a page alone: they leave their slots, and end when the result dies.
  std::shared_ptr<const void> TakeFilms(int page);

  // --- Of a sprite.
  int StartSpCfade(SpriteId id, std::string_view name, int32_t place, uint32_t duration, SpriteDepth depth);
  int StartSpChange(SpriteId id, std::string_view name, std::string_view motion, int mode, uint32_t duration,
                    SpriteDepth depth, int sizeCheck);
  int StartSpPanime(SpriteId id, std::string_view motion, uint32_t duration, bool loop);
  int ApplySpPanimeNow(SpriteId id, std::string_view motion);
  int StartSpPartsFromFile(SpriteId id, int32_t number, bool loop);
  int StopSpriteEffect(SpriteId id, bool immediate);

  // --- Waiting and stopping. Waits answer 0 at the end, 1 cut short, -1 unwind.
  void StopLayerEffects(int page);
  void StopBgEffect(int page);  // the one of the background
  int WaitBgEffect(int page, bool skippable);
  void StopLayerEffect(int page);  // its quake
  int WaitLayerEffect(int page, bool skippable);
  int WaitScreenEffectSlot(int slot, bool skippable);  // one that has no end is stopped
  int WaitSpriteEffect(SpriteId id, bool skippable);   // also 2 a looping one was stopped; 3 no such sprite

  void Clear();  // stops those of the screen

  // --- Any effect, on a page. `kept` is what dies with it. 0; 1 nobody knows the name; 2 it has refused.
  int StartEffect(EffectSlot& slot, std::string_view name, int page, const std::vector<ArgValue>& words,
                  std::shared_ptr<const void> kept = {});
  static void StopEffect(EffectSlot& slot);

 private:
  bool on() const;    // as the player has it
  bool runs() const;  // on, and nothing is skipped
  // Lets an effect show its end without running. -2: it cannot.
  int32_t showEnd(std::string_view name, const std::vector<ArgValue>& words);

  // Where an effect goes: to a background, where it comes to its end, or to a slot of the screen.
  struct Place {
    EffectSlot* slot = nullptr;  // null: there is no such slot
    int screen = -1;             // the slot's number, -1 for a background's
    bool onLayer() const { return screen < 0; }
  };
  Place screenPlace(int64_t slot);
  Place placeByTarget(EffectSlot& ofLayer, int32_t target);
  Place placeBySlot(EffectSlot& ofLayer, int32_t slot) { return slot < 0 ? Place{&ofLayer} : screenPlace(slot); }
  void free(const Place& place);
  static bool canBeKept(std::string_view text);  // of an effect without end, in saves
  void record(const Place& place, int32_t kind, int32_t first, std::array<int32_t, 5> parameters,
              std::string_view text = {});

  using View = std::array<int32_t, 4>;
  void recordView(int page, const View& view, double scale);
  void recordEndView(int page, LayerEffect& effect, double scale);
  int blurNow(int page, int32_t x, int32_t y, double scale, double angle);
  int blur(int page, std::vector<ArgValue> words, const BlurTrail& trail, double scale);

  struct SpriteEnd;
  void shareDepths(int group);
  void recordEnd(SpriteId id, const SpriteEnd& end, bool immediate);
  static void recordLook(SceneLayers::SpriteSlot slot);
  void recordEndOf(SpriteId id);  // of the effect that has begun
  std::shared_ptr<SpriteEntry> takeOut(SceneLayers::SpriteSlot slot);
  int wait(EffectSlot& slot, bool skippable);

  NvsScene& scene_;
  std::array<EffectSlot, kScreenEffects> screen_;
};

}  // namespace vn
