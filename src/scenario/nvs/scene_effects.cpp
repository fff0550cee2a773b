/*
 * Starts, records, restores and stops the effects that play on a background layer or in one of the
 * numbered screen slots. A typical start finishes the screen transition, finds a place, frees it,
 * creates the effect by name and then records it. Screen effects are recorded in the run state,
 * from which RestoreScreenEffect starts them again; for effects that move a background, the layers
 * record the view they end with. That order matters, because freeing a screen slot also clears its
 * record. When effects are off or the run is hurried, the methods for backgrounds can go straight
 * to the final view.
 */
#include "scenario/nvs/scene_effects.h"

#include <algorithm>
#include <string>

#include "base/number.h"
#include "base/param_reader.h"
#include "framework/settings.h"
#include "objects/compositor/stage_canvas.h"
#include "objects/motion/spline_path.h"
#include "platform/log.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/layer_pictures.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {

namespace {

using enum ScreenEffectRecord::Kind;

// Handed to the effects as plain arguments: noise gets 19900, and the four kinds of weather share
// 19950 and the depth 600.
constexpr int32_t kNoisePriority = 19900, kWeatherPriority = 19950, kWeatherDepth = 600;

}  // namespace

// --- Any effect.

bool SceneEffects::on() const { return scene_.game.settings.config.sceneEffects != 0; }
// Stricter than on(): a hurried run also says no. Effects that end by themselves on a layer ask
// this, while those of a screen slot ask only on(), since they go on after the hurry.
bool SceneEffects::runs() const { return on() && !scene_.run.IsHurried(SceneRun::kAtOnce); }

// Returns 1 for an unknown name and 2 when the effect does not start; in both cases the slot is
// left as it was. An effect already in the slot is not cancelled here, so callers stop it first.
int SceneEffects::StartEffect(EffectSlot& slot, std::string_view name, int page, const std::vector<ArgValue>& words,
                              std::shared_ptr<const void> kept) {
  std::unique_ptr<LayerEffect> effect = scene_.game.effects.CreateObjectByName(name);
  if (!effect) {
    logMissing(std::string(name));
    return 1;
  }
  effect->Keep(std::move(kept));
  // The handle must be taken before the effect is moved into startEffect, and it reaches the slot
  // only after a successful start.
  const EffectSlot started = effect.get();
  const Args args(scene_.game.world, words);
  if (startEffect(std::move(effect), scene_.game.frameTasks, scene_.page(page != 0), args)) return 2;
  slot = started;
  return 0;
}

void SceneEffects::StopEffect(EffectSlot& slot) {
  if (slot) slot->Cancel();
  slot.reset();
}

// Applies the final state of an effect without running it, through the helper function registered
// under its name. Callers read the values behind their pointers only when the code is 0; a name
// without a helper gives -2.
int32_t SceneEffects::showEnd(std::string_view name, const std::vector<ArgValue>& words) {
  if (const AssistFunc assist = scene_.game.effects.GetCallbackAssistFunc(name)) {
    return assist(Args(scene_.game.world, words));
  }
  logMissing(std::string(name));
  return -2;
}

// --- Where effects go.

SceneEffects::Place SceneEffects::screenPlace(int64_t slot) {
  // The slot comes in 64 bits so that a negated int32_t target fits, even the lowest one. A number
  // outside the range gives a place without a slot, which callers have to test.
  if (slot < 0 || slot >= kScreenEffects) {
    logWarning("there is no slot " + std::to_string(slot) + " for an effect");
    return {};
  }
  return {&screen_[slot], static_cast<int>(slot)};
}

// One number carries two meanings. A positive target selects the layer and is later passed on as
// its count or duration; zero or less names a screen slot, so -2 means slot 2 and 0 means slot 0.
SceneEffects::Place SceneEffects::placeByTarget(EffectSlot& ofLayer, int32_t target) {
  return target > 0 ? Place{&ofLayer} : screenPlace(-int64_t{target});
}

// A screen slot goes through StopScreenEffectSlot because its record has to be cleared along with
// the effect.
void SceneEffects::free(const Place& place) {
  if (place.onLayer()) {
    StopEffect(*place.slot);
  } else {
    StopScreenEffectSlot(place.screen, true);
  }
}

// The limit is the smaller of two record capacities, so an accepted text fits into either of them.
bool SceneEffects::canBeKept(std::string_view text) {
  constexpr size_t kLongest =
      std::min(decltype(ScreenEffectRecord::text)::kLongest, decltype(SpriteRecord::motion)::kLongest);
  if (text.size() <= kLongest) return true;
  logWarning("an effect without end takes at most " + std::to_string(kLongest) + " bytes: " + std::string(text));
  return false;
}

// Also when the player has switched effects off: a saved game begins them when they are on again.
void SceneEffects::record(const Place& place, int32_t kind, int32_t first, std::array<int32_t, 5> parameters,
                          std::string_view text) {
  // Effects on a layer have no record here. For the others, the meaning of first and of the
  // parameters depends on the kind, so the order a start method writes must match the order
  // RestoreScreenEffect reads. Parameters a caller omits are 0.
  if (place.onLayer()) return;
  ScreenEffectRecord& own = scene_.state.run.screenEffects[place.screen];
  own.kind = kind;
  own.first = first;
  std::copy(parameters.begin(), parameters.end(), own.parameters);
  own.text = text;
}

// --- Effects of a background. What they leave is recorded when they begin.

// As effects tell it: a part of the image when there is a height, else the image turned by `width` about (x, y).
void SceneEffects::recordView(int page, const View& view, double scale) {
  // The scale is used only for a turned image; a part of the image is described by its rectangle
  // alone.
  const auto [x, y, width, height] = view;
  if (height != 0) {
    scene_.layers.RecordPart(page, Rect::at(x, y, width, height));
  } else {
    scene_.layers.RecordPlace(page, {x, y}, width, scale);
  }
}

// Every effect that changes the view tells where it ends.
void SceneEffects::recordEndView(int page, LayerEffect& effect, double scale) {
  // The effect writes its end through the four pointers. If it answers with anything but 0, the
  // recorded view stays as it was.
  View view{};
  const Args outs(scene_.game.world, {&view[0], &view[1], &view[2], &view[3]});
  if (effect.Query(outs) == 0) recordView(page, view, scale);
}

// Without a duration, or when effects do not run, the zoom jumps to its end. Otherwise the end is
// recorded right after the start, so a game saved halfway through holds the finished view.
int SceneEffects::StartBgZoom(int page, int32_t x, int32_t y, std::string_view factor, std::string_view acceleration,
                              uint32_t duration) {
  StopLayerEffects(page);
  if (duration == 0 || !runs()) {
    ApplyBgZoomNow(x, y, factor, page);
    return 0;
  }
  EffectSlot& slot = scene_.layers.background(page).effect;
  if (StartEffect(slot, "bg_zoom", page, {x, y, factor, acceleration, static_cast<int32_t>(duration)})) return 1;
  recordEndView(page, *slot, 0);
  return 0;
}

int SceneEffects::ApplyBgZoomNow(int32_t x, int32_t y, std::string_view factor, int page) {
  StopLayerEffects(page);
  View view{};
  const int32_t code = showEnd("bg_zoom", {scene_.page(page), x, y, factor, &view[0], &view[1], &view[2], &view[3]});
  if (code == 0) recordView(page, view, 0);
  return code;
}

// The final place, angle and scale are already known from the arguments, so unlike a zoom the
// effect is not asked for its end. A scale that cannot be read counts as 1.
int SceneEffects::StartBgRot(int page, int32_t angle, std::string_view scale, int32_t x, int32_t y,
                             std::string_view acceleration, uint32_t duration) {
  StopLayerEffects(page);
  if (duration == 0 || !runs()) return ApplyBgRotNow(angle, scale, x, y, page);
  if (StartEffect(scene_.layers.background(page).effect, "bg_rot", page,
                  {x, y, angle, scale, acceleration, static_cast<int32_t>(duration)})) {
    return 1;
  }
  scene_.layers.RecordPlace(page, {x, y}, angle, realOr(scale, 1));
  return 0;
}

int SceneEffects::ApplyBgRotNow(int32_t angle, std::string_view scale, int32_t x, int32_t y, int page) {
  StopLayerEffects(page);
  const double factor = realOr(scale, 1);
  DrawStage* stage = scene_.layers.stage(page);
  const bool image = stage && stage->backgroundImage();
  // Recorded even when there is no image to turn; the scale is then noted as 0 and the method
  // returns 1.
  scene_.layers.RecordPlace(page, {x, y}, angle, image ? factor : 0);
  if (!image) return 1;
  stage->setBackgroundOffset({});
  // The condition covers both calls: a true answer from either the zoom or the copy gives 0, and
  // only two false ones give 1.
  return stage->SetBackgroundZoom(x, y, angle, factor) || stage->backgroundCopy() ? 0 : 1;
}

// Moves the background along a path, either on its layer or in a screen slot. Text and place are
// checked before anything is freed, so a refused call leaves the running effect alone. On a layer
// a hurried run jumps to the end; in a screen slot only a duration of 0 or switched-off effects do
// that.
int SceneEffects::StartBgPanime(int page, std::string_view motion, uint32_t duration, bool workCopy, bool composed,
                                bool overlay, int32_t slot) {
  scene_.transitions.FinishScreenTransition();
  const Place place = placeBySlot(scene_.layers.background(page).effect, slot);
  if (motion.empty() || !place.slot) return 1;
  if (!place.onLayer() && !canBeKept(motion)) return 2;
  free(place);
  const bool shown = duration != 0 && (place.onLayer() ? runs() : on());
  if (!shown) {
    // Codes of the instant way are shifted by 4, so the -2 of a missing helper arrives as 2.
    if (const int code = BgPanimeInstant(motion, page)) return code + 4;
  } else {
    const int32_t time = static_cast<int32_t>(duration);
    if (StartEffect(*place.slot, "bg_panime", page,
                    {motion, time, workCopy, composed, overlay, !place.onLayer(), place.onLayer()})) {
      return 3;
    }
    // The current offset stands in as the end, so a query that writes nothing leaves the recorded
    // place where the background is.
    Point end = scene_.layers.stage(page)->backgroundOffset();  // when the text leads nowhere
    (*place.slot)->Query(Args(scene_.game.world, {&end.x, &end.y}));
    scene_.layers.RecordPlace(page, end);
  }
  // This has to come last: both free and the StopLayerEffects inside BgPanimeInstant can clear
  // records of screen slots.
  record(place, kPanime, page != 0, {static_cast<int32_t>(duration), workCopy, composed, overlay}, motion);
  return 0;
}

int SceneEffects::BgPanimeInstant(std::string_view motion, int page) {
  StopLayerEffects(page);
  Point end;
  const int32_t code = showEnd("bg_panime", {scene_.page(page), motion, &end.x, &end.y});
  if (code == 0) scene_.layers.RecordPlace(page, end);
  return code;
}

// Common part of both blurs. The caller's words describe the movement and come first; the trail's
// settings follow in the fixed order in which the effect takes its arguments. Returns 1 if the
// start fails and -1 if a wait was broken off.
int SceneEffects::blur(int page, std::vector<ArgValue> words, const BlurTrail& trail, double scale) {
  const ArgValue rest[] = {static_cast<int32_t>(trail.duration),
                           trail.opacity,
                           trail.acceleration,
                           trail.image,
                           trail.mirrorX,
                           trail.mirrorY,
                           trail.direct,
                           trail.smooth,
                           static_cast<int32_t>(trail.delay),
                           trail.handOver};
  words.insert(words.end(), std::begin(rest), std::end(rest));
  // What is drawn on must not be seen on the other page.
  BackgroundLayer& layer = scene_.layers.background(page);
  // A use count above 1 means the image has another holder. After it is made the layer's own, the
  // view is shown again so that the stage works with the new image.
  if (trail.direct && layer.image && layer.image.use_count() > 1) {
    makeOwn(layer.image);
    scene_.layers.ShowView(page);
  }
  EffectSlot& slot = layer.effect;
  if (StartEffect(slot, "bg_blur", page, words)) return 1;
  // Once drawn on, the layer keeps this mark; a later blur that does not draw directly does not
  // remove it.
  layer.drawnOn = layer.drawnOn || trail.direct;
  // Only a trail that hands over changes the view for good, so only then is the end recorded.
  if (trail.handOver) recordEndView(page, *slot, scale);
  return trail.wait && WaitBgEffect(page, trail.skippable) < 0 ? -1 : 0;
}

int SceneEffects::StartBgBlur(int page, const BlurZoom& zoom, const BlurTrail& trail) {
  StopLayerEffects(page);
  if (runs()) {
    return blur(page, {0, zoom.x, zoom.y, zoom.fromScale, zoom.fromAngle, zoom.toScale, zoom.toAngle}, trail,
                realOr(zoom.toScale, 1));
  }
  // When effects do not run, a blur without hand-over would leave no trace, so nothing is done
  // beyond stopping the old effects.
  if (trail.handOver) ApplyBgBlurNow(page, zoom.x, zoom.y, zoom.toScale, zoom.toAngle);
  return 0;
}

// Reads through the list only to learn its last point, which is needed for the final view. Returns
// 2 if not even one x could be read, but the page's earlier effects have been stopped by then.
int SceneEffects::StartBgBlurEx(int page, std::string_view points, bool spline, const BlurTrail& trail) {
  struct {
    int32_t x = 0, y = 0;
    double scale = 1;
  } last;
  bool any = false;
  for (ParamReader reader(points); reader.ReadInt(last.x) == 0; any = true) {
    // Reset for each point so that a scale does not carry over: after 10, 20, 2 a last point of
    // 30, 40 ends with scale 1, not 2.
    last.scale = 1;
    reader.ReadInt(last.y);
    reader.ReadDouble(last.scale);
  }
  StopLayerEffects(page);
  if (!any) return 2;
  if (runs()) return blur(page, {points, spline}, trail, last.scale);
  if (trail.handOver) blurNow(page, last.x, last.y, last.scale, 0);
  return 0;
}

int SceneEffects::ApplyBgBlurNow(int page, int32_t x, int32_t y, std::string_view scale, std::string_view angle) {
  return blurNow(page, x, y, realOr(scale, 1), realOr(angle, 0));
}

// Jumps to the end of a blur, and records the view only if the helper reports 0.
int SceneEffects::blurNow(int page, int32_t x, int32_t y, double scale, double angle) {
  StopLayerEffects(page);
  View view{};
  const int32_t code =
      showEnd("bg_blur", {scene_.page(page), x, y, scale, angle, &view[0], &view[1], &view[2], &view[3]});
  if (code == 0) recordView(page, view, scale);
  return code;
}

// Variant 0 starts bg_rast, 1 and 2 start bg_haze, and 3 copies a wavering effect found in a
// screen slot. Codes 4 and 5 belong to the copy: there is nothing to copy, or the first one found
// already sits in the wanted slot.
int SceneEffects::StartBgHazeOrRast(int page, int variant, int32_t amplitude, int32_t length, int32_t period,
                                    int32_t target, int32_t fadeIn, int32_t fadeOut, bool fill) {
  constexpr int kCopy = 3;
  scene_.transitions.FinishScreenTransition();
  if (variant < 0 || variant > kCopy) return 1;
  // A copy goes only to a screen slot, and the sign does not matter: 2 and -2 both mean slot 2.
  const Place place = variant == kCopy ? screenPlace(std::abs(int64_t{target}))
                                       : placeByTarget(scene_.layers.background(page).effect, target);
  if (!place.slot) return 1;
  // A copy makes the other page waver like the one that does.
  EffectSlot* from = nullptr;
  if (variant == kCopy) {
    for (int i = 0; i < kScreenEffects && !from; ++i) {
      const ScreenEffectRecord& other = scene_.state.run.screenEffects[i];
      if (other.kind < kRast || other.kind >= kLoop) continue;
      if (i == place.screen) return 5;
      from = &screen_[i];
      // The copy goes to the opposite page: a record for page 0 gives page 1, and the other way
      // round. The variant becomes the source's own, so what is recorded below is an ordinary
      // effect and not a copy.
      page = other.first == 0;
      variant = other.kind - kRast;
      amplitude = other.parameters[0];
      length = other.parameters[1];
      period = other.parameters[2];
      fadeOut = other.parameters[3];
    }
    if (!from) return 4;
  }
  // Freed only after the search, which has made sure that the source is in a different slot and
  // survives this.
  free(place);
  if (on()) {
    static constexpr std::string_view kHaze[] = {"", "(1,0,10)", "(1,0,20)"};
    std::vector<ArgValue> words{amplitude, length,  period, place.onLayer() ? target : 0,
                                fadeIn,    fadeOut, fill,   place.onLayer()};
    // A haze takes one of the fixed texts in place of the amplitude. The record still keeps the
    // number.
    if (variant != 0) words[0] = kHaze[variant];
    if (StartEffect(*place.slot, variant == 0 ? "bg_rast" : "bg_haze", page, words)) return variant == 0 ? 2 : 3;
    // The source's slot can be empty although its record was found, for instance when it was
    // recorded while effects were off.
    if (from && *from) (*place.slot)->TakeOver(**from);
  }
  record(place, kRast + variant, page != 0, {amplitude, length, period, fadeOut, fill});
  return 0;
}

// A positive target is passed on as the number of times; in a screen slot the effect gets 0
// instead. The effect receives only the low byte of the direction, while the record keeps the
// whole value.
int SceneEffects::StartBgLoop(int page, int direction, int32_t period, int32_t target) {
  scene_.transitions.FinishScreenTransition();
  const Place place = placeByTarget(scene_.layers.background(0).effect, target);
  if (!place.slot) return 1;
  free(place);
  const int32_t times = place.onLayer() ? target : 0;
  if (on() && StartEffect(*place.slot, "bg_loop", page, {direction & 0xFF, period, times, place.onLayer()})) return 2;
  record(place, kLoop, page != 0, {direction, period});
  return 0;
}

int SceneEffects::StartBgCross(int32_t period, int32_t target, int copyMode, int swap) {
  scene_.transitions.FinishScreenTransition();
  const Place place = placeByTarget(scene_.layers.background(0).effect, target);
  if (!place.slot) return 1;
  free(place);
  const int32_t times = place.onLayer() ? target : 0;
  if (on() && StartEffect(*place.slot, "bg_cross", 0, {period, times, copyMode, swap, place.onLayer()})) return 2;
  // For this kind first holds the period and not a page, which StopLayerEffects has to allow for.
  record(place, kCross, period, {copyMode, swap});
  return 0;
}

// The duration also selects the place: 500 shakes from the layer's quake slot, -1 uses screen slot
// 1 and gives the effect a duration of 0. Because quake and effect are separate slots of a layer,
// a quake does not push out a running background effect.
int SceneEffects::StartQuake(int32_t cycles, int32_t amplitudeX, int32_t amplitudeY, int32_t duration,
                             std::string_view decay, bool copyMode, bool shakeShown, bool shakePrepared, int page,
                             bool activate) {
  scene_.transitions.FinishScreenTransition();
  const Place place = placeByTarget(scene_.layers.background(page).quake, duration);
  if (!place.slot) return 1;
  free(place);
  if (on() && StartEffect(*place.slot, "quake", 0,
                          {cycles, amplitudeX, amplitudeY, place.onLayer() ? duration : 0, decay, copyMode, shakeShown,
                           shakePrepared, activate && place.onLayer()})) {
    return 2;
  }
  // The decay is not recorded, and a restored quake starts with an empty one. The cycles go into
  // first, where StopScreenEffectSlot looks at them.
  record(place, kQuake, cycles, {amplitudeX, amplitudeY, copyMode, shakeShown, shakePrepared});
  return 0;
}

// --- Effects of the screen.

int SceneEffects::StartNoise(int slot, int opacity, bool showShown, bool showPrepared) {
  scene_.transitions.FinishScreenTransition();
  const Place place = screenPlace(slot);
  if (!place.slot) return 1;
  free(place);
  // If the start fails, the slot stays free: its old effect and record are already gone, and the
  // new record is not written.
  if (on() && StartEffect(*place.slot, "noise", 0, {opacity, kNoisePriority, showShown, showPrepared})) return 2;
  record(place, kNoise, opacity, {showShown, showPrepared});
  return 0;
}

int SceneEffects::StartSpMovie(std::string_view name, int32_t slot, int page, bool front, int32_t x, int32_t y,
                               int32_t priority) {
  scene_.transitions.FinishScreenTransition();
  const Place place = placeBySlot(scene_.layers.background(page).effect, slot);
  if (name.empty() || !place.slot) return 1;
  if (!place.onLayer() && !canBeKept(name)) return 2;
  free(place);
  // Films start without asking on() or runs(), so they play even when scene effects are switched
  // off.
  if (StartEffect(*place.slot, "sp_movie", page, {name, front, x, y, priority, !place.onLayer(), 0})) return 3;
  record(place, kMovie, page != 0, {front, x, y, priority}, name);
  return 0;
}

// A page of 2 or more stands for both pages; the effect is then started with page 0 and told so by
// a flag. An effect on a layer may not show on the prepared page, which gives 2.
int SceneEffects::StartSpParts(std::string_view name, int32_t depth, int page, int32_t slot, bool showShown,
                               bool showPrepared, bool ownStages) {
  constexpr int kBothPages = 2;
  scene_.transitions.FinishScreenTransition();
  const bool both = page >= kBothPages;
  const int own = both ? 0 : page;
  const Place place = placeBySlot(scene_.layers.background(own).effect, slot);
  if (name.empty() || !place.slot) return 1;
  if (place.onLayer() && showPrepared) return 2;
  if (!place.onLayer() && !canBeKept(name)) return 3;
  free(place);
  if ((place.onLayer() ? runs() : on()) && StartEffect(*place.slot, "sp_parts", own,
                                                       {name, 0, 0, depth, !place.onLayer(), 1.0, place.onLayer(),
                                                        ownStages, both, showShown, showPrepared})) {
    return 4;
  }
  record(place, kParts, depth, {showShown, showPrepared, both ? kBothPages : page, ownStages}, name);
  return 0;
}

int SceneEffects::StartWeather(int slot, int weather, int32_t count, bool scatter, std::string_view speed,
                               bool showShown, bool showPrepared) {
  static constexpr std::string_view kNames[] = {"paper", "light", "snow", "rain"};
  scene_.transitions.FinishScreenTransition();
  const Place place = screenPlace(slot);
  // All conditions are tested before free, so a wrong call does not end the weather already in the
  // slot.
  if (!place.slot || weather < 0 || weather > 3 || !canBeKept(speed)) return 1;
  free(place);
  if (on() && StartEffect(*place.slot, kNames[weather], 0,
                          {count, kWeatherPriority, kWeatherDepth, scatter, speed, showShown, showPrepared})) {
    return 2;
  }
  // The kind carries the weather as an offset: snow, at index 2, is recorded as kWeather + 2, and
  // restoring subtracts it again.
  record(place, kWeather + weather, count, {showShown, showPrepared}, speed);
  return 0;
}

// Starts a recorded effect again through the same method that first started it, which also writes
// the record anew. False means only that the record was free; a start that fails still gives true.
bool SceneEffects::RestoreScreenEffect(int slot, const ScreenEffectRecord& effect) {
  const auto& p = effect.parameters;
  const std::string_view text = effect.text.view();
  switch (effect.kind) {
    case kFree:
      return false;
    case kNoise:
      StartNoise(slot, effect.first, p[0], p[1]);
      break;
    case kPanime:
      // The background stands at the recorded end, but the motion has to set out from its
      // beginning, so the offset is moved back there first.
      if (DrawStage* stage = scene_.layers.stage(effect.first)) {  // its end was recorded
        stage->setBackgroundOffset(SplinePath::BeginningOf(text, nullptr, stage));
      }
      StartBgPanime(effect.first, text, static_cast<uint32_t>(p[0]), p[1], p[2], p[3], slot);
      break;
    case kQuake:
      // The negated slot passes as a target and is negated again by placeByTarget, so slot 3 goes
      // in as -3 and comes out as 3.
      StartQuake(effect.first, p[0], p[1], -slot, {}, p[2], p[3], p[4], 0, false);
      break;
    case kRast:
    case kRast + 1:
    case kRast + 2:
      // The difference is 0, 1 or 2 here, so restoring does not enter the copying branch. The
      // fade-in is 0: the effect was already under way.
      StartBgHazeOrRast(effect.first, effect.kind - kRast, p[0], p[1], p[2], -slot, 0, p[3], p[4]);
      break;
    case kLoop:
      StartBgLoop(effect.first, p[0], p[1], -slot);
      break;
    case kMovie:
      StartSpMovie(text, slot, effect.first, p[0], p[1], p[2], p[3]);
      break;
    case kParts:
      StartSpParts(text, effect.first, p[2], slot, p[0], p[1], p[3]);
      break;
    case kCross:
      StartBgCross(effect.first, -slot, p[0], p[1]);
      break;
    default:
      // Any kind not named above is taken as weather, and it starts with scatter set.
      StartWeather(slot, effect.kind - kWeather, effect.first, true, text, p[0], p[1]);
  }
  return true;
}

// Changes a running effect without restarting it. Noise takes the two values alone, while parts
// and weather expect a 1 before them; other kinds give 2.
int SceneEffects::ControlScreenEffectSlot(int slot, int32_t a, int32_t b) {
  scene_.transitions.FinishScreenTransition();
  const Place place = screenPlace(slot);
  if (!place.slot || !*place.slot) return 1;
  ScreenEffectRecord& own = scene_.state.run.screenEffects[slot];
  LayerEffect& effect = **place.slot;
  if (own.kind == kNoise) {
    effect.Control(Args(scene_.game.world, {a, b}));
  } else if (own.kind == kParts || own.isWeather()) {
    effect.Control(Args(scene_.game.world, {1, a, b}));
  } else {
    return 2;
  }
  // For the kinds allowed here these two places hold showShown and showPrepared, so a saved game
  // brings back the changed values.
  own.parameters[0] = a;
  own.parameters[1] = b;
  return 0;
}

int SceneEffects::StopScreenEffectSlot(int slot, bool immediate) {
  const Place place = screenPlace(slot);
  if (!place.slot) return 1;
  ScreenEffectRecord& own = scene_.state.run.screenEffects[slot];
  // The record is freed even if the effect is still fading, so a game saved meanwhile does not
  // start it again.
  const int32_t kind = std::exchange(own.kind, kFree);
  // Kinds from kQuake on can be told to finish and then stay in the slot until they are done,
  // except a quake with 0 cycles. The rest are cancelled even when the caller did not ask for
  // haste.
  const bool endsByItself = kind >= kQuake && !(kind == kQuake && own.first == 0);
  if (!immediate && endsByItself) return *place.slot ? (*place.slot)->Control(Args(scene_.game.world, {0})) : 1;
  StopEffect(*place.slot);
  return 0;
}

// Takes the effects that draw on this page's stage out of their slots without stopping them. They
// live on under the returned pointer and are cancelled when its last holder lets go; stopping the
// slots no longer reaches them.
std::shared_ptr<const void> SceneEffects::TakeFilms(int page) {
  struct Taken {
    std::vector<EffectSlot> effects;
    ~Taken() {
      for (EffectSlot& effect : effects) StopEffect(effect);
    }
  };
  const auto taken = std::make_shared<Taken>();
  const DrawStage* stage = scene_.layers.stage(page);
  const auto take = [&](EffectSlot& slot) {
    if (slot && slot->Uses(stage)) taken->effects.push_back(std::exchange(slot, {}));
  };
  take(scene_.layers.background(page).effect);
  for (int i = 0; i < kScreenEffects; ++i) {
    take(screen_[i]);
    ScreenEffectRecord& own = scene_.state.run.screenEffects[i];
    // A film keeps its page in first, but parts keep theirs in the third parameter because first
    // holds the depth.
    if ((own.kind == kMovie && own.first == page) || (own.kind == kParts && own.parameters[2] == page))
      own.kind = kFree;
  }
  return taken;
}

// --- Waiting and stopping.

void SceneEffects::StopLayerEffects(int page) {
  // Records hold the page as 0 or 1, so any other number has to become 1 before the comparison
  // below.
  page = page != 0;
  scene_.transitions.FinishScreenTransition();
  StopEffect(scene_.layers.background(page).effect);
  for (int i = 0; i < kScreenEffects; ++i) {
    const ScreenEffectRecord& own = scene_.state.run.screenEffects[i];
    // A cross is stopped whichever page is meant, since its first is a period and cannot be
    // compared with a page.
    if ((own.movesBackground() && own.first == page) || own.kind == kCross) StopScreenEffectSlot(i, true);
  }
}

// Touches only the layer's slot. Unlike StopLayerEffects it neither finishes a transition nor
// stops screen effects that move the background.
void SceneEffects::StopBgEffect(int page) { StopEffect(scene_.layers.background(page).effect); }
void SceneEffects::StopLayerEffect(int page) { StopEffect(scene_.layers.background(page).quake); }

int SceneEffects::wait(EffectSlot& slot, bool skippable) {
  const int result = scene_.run.WaitTask(slot.get(), skippable);
  // A negative result means the wait was broken off, and the effect then stays in its slot.
  if (result >= 0) slot.reset();
  return result;
}

int SceneEffects::WaitBgEffect(int page, bool skippable) {
  return wait(scene_.layers.background(page).effect, skippable);
}
int SceneEffects::WaitLayerEffect(int page, bool skippable) {
  return wait(scene_.layers.background(page).quake, skippable);
}

// What was not told to end would never do so.
int SceneEffects::WaitScreenEffectSlot(int slot, bool skippable) {
  const Place place = screenPlace(slot);
  if (!place.slot) return 0;
  // A free record with a filled slot belongs to an effect that was told to end and is still
  // finishing, so waiting for it makes sense.
  if (scene_.state.run.screenEffects[slot].kind == kFree) return wait(*place.slot, skippable);
  StopScreenEffectSlot(slot, true);
  return 0;
}

// Clears the screen slots and their records; effects on the layers are not touched.
void SceneEffects::Clear() {
  for (int i = 0; i < kScreenEffects; ++i) StopScreenEffectSlot(i, true);
}

}  // namespace vn
