// Everything that scenes do with their layers, in any order and with any numbers. Run it under the sanitizers.
#include <gtest/gtest.h>

#include "display/pictures.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/compositor/sprite.h"
#include "scenario/scene_pictures.h"

namespace vn {
namespace {

class RandomScene : public ScenePictures, public testing::Test {
 protected:
  RandomScene() {
    for (const char* name : {"A.YMG", "B.YMG", "C.YMG"}) drawPerson(name, dice.word() & 0xFFFFFF);
    drawRoom("SYS/RULE000.YMG", 0x808080);
    make("DATA/BG.TXT", "[all] 1\n*\n");
    // Small pages, which a script has made and may destroy.
    makePages();
    framesLeft = INT32_MAX;
  }
  void makePages() {
    screen = std::make_unique<SceneOverlayCanvas>();
    next = std::make_unique<ScenePlainCanvas>();
    screen->Create(96, 54, 32, kWithOverlay);
    next->Create(96, 54, 32, kWithStage);
    screen->SetNextCanvas(next.get());
    scene->Open(screen.get());
  }

  int32_t number() { return dice.chance(80) ? dice.number(-3, 30) : static_cast<int32_t>(dice.word()); }
  int page() { return dice.number(0, 1); }
  SpriteId id() { return {dice.number(-1, 5), page(), dice.number(0, 2)}; }
  SpriteDepth depth() { return static_cast<SpriteDepth>(dice.number(0, 2)); }
  std::string_view name() {
    static constexpr std::string_view kNames[] = {"A.YMG", "b.ymg", "C.YMG", "GONE.YMG", "", {}};
    return kNames[dice.number(0, 5)];
  }
  uint32_t time() { return dice.number(0, 200); }

  void act() { actions[dice.number(0, static_cast<int32_t>(actions.size()) - 1)](); }
  // The records and what shows them go together.
  void check() {
    for (const int group : {0, 1, 2}) {
      for (int i = 0; i < 10; ++i) {
        const SceneLayers::SpriteSlot slot = scene->layers.sprite({i % 5, i / 5, group});
        if (!slot) continue;
        ASSERT_EQ(slot.record->characterIndex >= 0, slot.entry->sprite != nullptr);
        ASSERT_EQ(slot.record->characterIndex >= 0, !slot.record->imageName.empty());
        if (!slot.entry->sprite || scene->transitions.running()) continue;
        ASSERT_EQ(slot.entry->sprite->image(), slot.entry->image.get());
        const DrawStage* stage = scene->layers.stage(i / 5);
        ASSERT_EQ(slot.entry->sprite->list(), stage ? &stage->mainList : nullptr);
      }
    }
  }

  Dice dice{4711};
  SceneLayers& layers = scene->layers;
  SceneEffects& effects = scene->effects;
  SceneTransitions& transitions = scene->transitions;
  const std::vector<std::function<void()>> actions{
      [this] { layers.SetBackgroundImage(name(), page()); },
      [this] { layers.SetBackgroundColor(dice.word(), page()); },
      [this] { layers.SetBackgroundColorValue(dice.word(), page()); },
      [this] {
        layers.ApplyBackgroundFilter(dice.number(0, 7), dice.chance(50), dice.chance(50), dice.chance(50), page());
      },
      [this] { layers.BlurBackground(dice.number(0, 20), page()); },
      [this] { layers.SetBackgroundPosition(number(), number(), page()); },
      [this] { layers.SetBackgroundOverlay(dice.chance(50), page(), number(), dice.chance(50)); },
      [this] { layers.SetBackgroundViewRect(number(), number(), number(), number(), page()); },
      [this] { layers.StartBgAnime(name(), number(), number(), page()); },
      [this] { layers.BgAnimeControl(page(), dice.number(-1, 7), number(), number()); },
      [this] { layers.SetSpriteImage(id(), name(), depth()); },
      [this] { layers.SetSpriteImage(id(), name(), depth()); },
      [this] { layers.SetSpriteImage(id(), name(), depth()); },
      [this] { layers.ApplySpriteFilter(id(), dice.number(0, 7), dice.chance(50), dice.chance(50)); },
      [this] { layers.BlurSprite(id(), dice.number(0, 20)); },
      [this] { layers.PlaceSpriteAtPreset(id(), dice.number(-1, 3), dice.chance(50)); },
      [this] { layers.MoveSprite(id(), number(), number()); },
      [this] { layers.SpriteToLowestDepth(id(), dice.chance(50)); },
      [this] { layers.SpriteToHighestDepth(id(), dice.chance(50)); },
      [this] { layers.ClearLayerPage(page(), dice.number(-1, 2)); },
      [this] { layers.ResetSceneLayers(); },
      [this] { layers.ResetSceneLayers(); },
      [this] { layers.ResetSceneLayers(); },
      [this] { layers.LoadBgTable("DATA\\BG.TXT"); },
      [this] { effects.ApplyBgRotNow(number(), dice.chance(50) ? "1.5" : "-0.01", number(), number(), page()); },
      [this] { effects.StartBgZoom(page(), number(), number(), "2", {}, time()); },
      [this] { effects.StartBgHazeOrRast(page(), dice.number(0, 4), 1, 2, 3, number(), 5, 6, false); },
      [this] { effects.StartWeather(dice.number(-1, 3), dice.number(-1, 4), number(), true, {}, true, false); },
      [this] { effects.ControlScreenEffectSlot(dice.number(-1, 3), 1, 0); },
      [this] { effects.StopScreenEffectSlot(dice.number(-1, 3), dice.chance(50)); },
      [this] { effects.StartSpCfade(id(), name(), dice.number(-1, 3), time(), depth()); },
      [this] { effects.StartSpCfade(id(), name(), dice.number(-1, 3), time(), depth()); },
      [this] { effects.StartSpCfade(id(), name(), dice.number(-1, 3), time(), depth()); },
      [this] { effects.StartSpCfade(id(), name(), dice.number(-1, 3), time(), depth()); },
      [this] { effects.StartSpChange(id(), name(), "(1,2)", dice.number(0, 3), time(), depth(), dice.number(0, 2)); },
      [this] { effects.StartSpPanime(id(), "(1,2)", time(), dice.chance(50)); },
      [this] { effects.StartSpPartsFromFile(id(), number(), dice.chance(50)); },
      [this] { effects.StopSpriteEffect(id(), dice.chance(50)); },
      [this] { effects.WaitSpriteEffect(id(), dice.chance(50)); },
      [this] { transitions.StartCrossTransition(time()); },
      [this] { transitions.StartRuleTransition(dice.number(0, 1), time(), number()); },
      [this] { transitions.StartTransTransition(number(), time(), dice.chance(50)); },
      [this] { transitions.WaitScreenTransition(dice.chance(50)); },
      [this] { transitions.FlashColor(time(), dice.word()); },
      [this] { transitions.FadeThroughColorTo(name(), time(), dice.word()); },
      [this] { scene->state.run.skipToChoice = dice.chance(20); },
      [this] { settings.config.sceneEffects = dice.chance(80); },
  };
  std::unique_ptr<SceneOverlayCanvas> screen;
  std::unique_ptr<ScenePlainCanvas> next;
};

TEST_F(RandomScene, SurvivesEverything) {
  for (int step = 0; step < 4000; ++step) {
    act();
    if (dice.chance(30)) RunFrame();
    check();
    if (HasFatalFailure()) FAIL() << "step " << step;
    if (dice.chance(1)) scene->EndScene();
    if (step % 1000 == 999) {
      if (dice.chance(50)) next.reset();  // the scene goes on without a page
      if (dice.chance(50)) screen.reset();
      for (int i = 0; i < 50; ++i) act();
      scene->EndScene();
      makePages();
    }
  }
}

}  // namespace
}  // namespace vn
