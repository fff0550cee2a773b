// Shows a scene that comes from a save: pictures, effects, sounds, choices and windows, in this order, as the records
// say. What cannot be loaded stays empty. Unless something comes up by itself, the whole screen fades in.
#include "effects/layer/bg_anime_effect.h"
#include "framework/settings.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "objects/compositor/stage_canvas.h"
#include "objects/motion/spline_path.h"
#include "objects/windows/choice_menu.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"
#include "scenario/nvs/layer_pictures.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"
#include "scenario/nvs/saved_scene.h"

namespace vn {

namespace {

// Whether the scene already draws the player's eye when it comes back.
struct Appearance {
  bool sprites = false;  // there are some on the shown page
  bool byItself = false;
};

// --- Sprites.

// The record is written anew by what brings its look back.
void restoreLook(SceneLayers& layers, SpriteId id, const SpriteRecord& saved) {
  const SceneLayers::SpriteSlot slot = layers.sprite(id);
  slot.record->appliedFilter = slot.record->mirroredX = slot.record->mirroredY = slot.record->blurLevel = 0;
  if (saved.blurLevel && saved.blurredFirst) layers.BlurSprite(id, saved.blurLevel);
  layers.ApplySpriteFilter(id, saved.appliedFilter, saved.mirroredX, saved.mirroredY);
  if (saved.blurLevel && !saved.blurredFirst) layers.BlurSprite(id, saved.blurLevel);

  Sprite& sprite = *slot.entry->sprite;
  if (saved.opacity >= 0) sprite.SetOpacity(static_cast<uint8_t>(saved.opacity));
  const auto& [scale, angle, anchor] = saved.turn;
  if (scale == 0) return;
  // The point of the screen stays, also when the picture has got another size since.
  SpriteRecord& own = *slot.record;
  own.turn.anchor = {clampTo32(int64_t{anchor.x} + own.offsetX - saved.offsetX),
                     clampTo32(int64_t{anchor.y} + own.offsetY - saved.offsetY)};
  sprite.SetAnchor(own.turn.anchor);
  sprite.SetRotation(angle, scaleOf(scale));
}

void restoreSprites(NvsScene& scene, Appearance& appearance) {
  for (const int group : {0, 1, 2}) {
    for (const int page : {0, 1}) {
      for (SpriteId id{0, page, group}; scene.layers.sprite(id); ++id.index) {
        const SpriteRecord saved = *scene.layers.sprite(id).record;
        if (saved.characterIndex < 0 || scene.layers.LoadSpriteImage(id, SpriteDepth::kKeep) != 0) continue;
        restoreLook(scene.layers, id, saved);
        appearance.sprites |= page == 0;
        appearance.byItself |= saved.loop != kNoLoop;
        if (saved.loop == kMotionLoops) {
          // It was recorded with its end.
          const std::string_view motion = saved.motion.view();
          Sprite& sprite = *scene.layers.sprite(id).entry->sprite;
          const Point start = SplinePath::BeginningOf(motion, &sprite, nullptr);
          sprite.SetPosition(start.x, start.y);
          scene.effects.StartSpPanime(id, motion, static_cast<uint32_t>(saved.loopValue), true);
        }
        if (saved.loop == kPartsLoop) scene.effects.StartSpPartsFromFile(id, saved.loopValue, true);
      }
    }
  }
}

// --- Backgrounds.

void restorePicture(SceneLayers& layers, int page, const BackgroundRecord& saved) {
  layers.LoadBackgroundImage(page);
  if (saved.blurLevel && saved.blurredFirst) layers.BlurBackground(saved.blurLevel, page);
  layers.ApplyBackgroundFilter(saved.appliedFilter, saved.mirroredX, saved.mirroredY, saved.banded, page);
  if (saved.blurLevel && !saved.blurredFirst) layers.BlurBackground(saved.blurLevel, page);
}

void startAnimation(SceneLayers& layers, int page, const BackgroundRecord& saved) {
  const std::string_view name = saved.animationName.view();
  if (saved.animationGroup != -1)
    layers.StartBgAnime(name, saved.animationGroup, saved.animationFrame, page);
  else
    layers.StartBgMovie(name, saved.animationFrame, page);
}

// Every step records itself anew, and the view comes last: what is baked into the background had another one.
void restoreBackground(SceneLayers& layers, int page, const RecordedView& viewBefore, Appearance& appearance) {
  const BackgroundRecord saved = layers.record(page);
  if (!saved.animationName.empty()) startAnimation(layers, page, saved);
  BackgroundRecord& own = layers.record(page);
  own = saved;
  own.appliedFilter = own.mirroredX = own.mirroredY = own.banded = own.blurLevel = own.overlayMask = 0;
  if (!saved.imageName.empty()) {
    restorePicture(layers, page, saved);
  } else {
    DrawStage* stage = layers.stage(page);
    if (stage) stage->SetBackgroundColorValue(saved.color, true);
    const bool plain = saved.animationName.empty() && !saved.overlayMask;
    if (page == 0 && plain && saved.color == 0 && !appearance.sprites) appearance.byItself = true;
  }
  if (saved.animationPlays && saved.imageName.empty()) {  // else the picture hides it
    layers.BgAnimeControl(page, BgAnimeEffect::kPlay, saved.animationGroup, saved.animationFrame);
    layers.SetBackgroundColorValue(saved.color, page);
    if (page == 0) appearance.byItself = true;
  }
  if (saved.overlayMask) {
    own.view = viewBefore;
    layers.ShowView(page);
    layers.SetBackgroundOverlay(true, page, saved.overlayMask, saved.overlayMask & BackgroundRecord::kWithSecond);
  }
  own.view = saved.view;
  layers.ShowView(page);
}

// --- Windows.

void restoreWindows(NvsScene& scene, SavedScene& saved) {
  NvsTextWindow& message = scene.windows.message();
  message.SetPageText(saved.page.text, saved.page.speaker.view(), saved.page.voice.view());
  message.ShowPage(0, saved.state.window.textFrom);
  if (saved.state.window.empty && saved.page.text.empty()) message.EmptyPage();
  const bool shown = saved.state.window.shown;
  scene.windows.SetWindowVisible(shown, 0);
  if (!saved.choices.empty()) {
    scene.run.OfferChoices(std::move(saved.choices), saved.firstMark);
    scene.windows.choices().Show(true);
  }
  if (saved.state.run.waiting) scene.run.SetPendingVoice(saved.page.voice.view());
}

}  // namespace

int NvsScene::RestoreAfterLoad(SavedScene& saved) {
  constexpr uint32_t kMusicFade = 1000, kFade = 500;
  const AppConfig& config = game.settings.config;
  Appearance appearance;
  restoreSprites(*this, appearance);
  state.run.screenEffects = {};  // while the backgrounds are built, which end some
  for (const int page : {0, 1}) restoreBackground(layers, page, saved.viewsBefore[page], appearance);
  for (int i = 0; i < kScreenEffects; ++i)
    appearance.byItself |= effects.RestoreScreenEffect(i, saved.state.run.screenEffects[i]);
  sounds.Restore(saved.loops);
  if (saved.state.run.endlessQuake) {
    const auto& p = saved.state.run.quakeParameters;
    transitions.StartQuakeTransition(p[0], p[1], p[2], 0, {}, p[3], p[4], false);
    appearance.byItself = true;
  }
  restoreWindows(*this, saved);
  const bool fades = !appearance.byItself && !config.noWaits;
  PlayBgmByNumber(game, saved.state.run.musicNumber, fades ? kMusicFade : 0, !saved.state.run.musicOnce);
  if (!config.hideBar) bar.ShowButtonBar(!config.hideFrameAtBottom, false);
  if (!fades) return kSceneOk;
  // What the player is told goes on when he can see it.
  TimedTask* notice = game.messageBox.RunningNotice();
  if (notice) notice->Pause(now());
  const int result = transitions.FadeScreen(true, kFade);
  if (game.messageBox.RunningNotice()) game.messageBox.RunningNotice()->Resume(now());
  return unlessUnwinding(result);
}

}  // namespace vn
