// Whatever a scene has done to its picture, a save brings it back, pixel for pixel: also one that was made while
// effects and transitions were still running.
#include "display/pictures.h"
#include "objects/compositor/draw_stage.h"
#include "scenario/scene_pictures.h"
#include "scenario/scene_reader.h"
#include "scenario/screens/history_picture.h"

namespace vn {
namespace {

class SceneRestoreTest : public testing::TestWithParam<const char*> {
 public:
  SceneRestoreTest() {
    for (bool& enabled : game.window.enabled) enabled = true;
    game.settings.config.saveAtChoices = 0;
    game.make("ROOM.YMG", roomFile(pattern(0)));
    game.make("SEA.YMG", roomFile(pattern(90)));
    game.make("ANIME/WAVE1.YMG", roomFile(pattern(20)));
    game.make("ANIME/WAVE2.YMG", roomFile(pattern(200)));
    game.make("HARU.YMG", personFile(60, 150, clothes(40)));
    game.make("NATSU.YMG", personFile(80, 120, clothes(150)));
    game.make("WAVES.YND", waves({{0, 100}, {1, 100}}));
    game.make("LOOP.YND", waves({{0, 100}, {-1, 1}, {1, 100}, {-1, 2}}));
    game.make("SMALL.YND", waves({{0, 100}}, 300));
  }
  // Two pictures, and marks between which they are shown over and over.
  static std::string waves(const std::vector<std::pair<int32_t, int32_t>>& frames, uint16_t width = 1280) {
    ByteWriter file;
    file.text({"YND\0", 4});
    for (const uint16_t value : {width, uint16_t{720}, uint16_t{0}, uint16_t{1}, uint16_t{2}, uint16_t{0}})
      file.u16(value);
    file.u32(0);
    file.u32(static_cast<uint32_t>(frames.size()));
    for (const auto& [image, time] : frames) {
      file.i32(image);
      file.i32(time);
      file.u32(0);
      file.u32(0);
    }
    file.u32(2);
    for (const std::string name : {"WAVE1.YMG", "WAVE2.YMG"}) {
      file.u16(static_cast<uint16_t>(name.size() + 1));
      file.zeroText(name);
      file.u32(0);
    }
    return std::string(asText(file.data()));
  }
  // No two places look alike.
  static Paint pattern(uint32_t shade) {
    return [=](int32_t x, int32_t y) {
      const uint32_t red = (x / 5 + shade) % 256, green = y / 3, blue = (x / 20 + y / 20) % 2 ? 200 : shade;
      return red << 16 | green << 8 | blue;
    };
  }
  static Paint clothes(uint32_t shade) {
    return [=](int32_t x, int32_t y) {
      const uint32_t alpha = x < 10 ? 0x80 : (x + y) % 97 == 0 ? 0 : 0xFF;
      return alpha << 24 | pattern(shade)(x, y);
    };
  }
  // The stage without its windows.
  std::vector<uint32_t> look() {
    DibSurface surface;
    surface.Create(1280, 720, 32, kPlainSurface);
    if (!game.game->scene->page(0)->GetStage()->ComposeInto(&surface, 0, 0, false)) {
      const auto* pixels = reinterpret_cast<const uint32_t*>(surface.GetPixels());
      std::vector<uint32_t> picture(pixels, pixels + 1280 * 720);
      for (uint32_t& pixel : picture) pixel &= 0xFFFFFF;
      return picture;
    }
    return {};
  }

  // The scene is saved on its first page, a quarter of a second later or when it gets there, and seen at rest.
  void check(const std::string& operations) {
    constexpr uint32_t kRest = 5000;
    std::vector<uint32_t> before, after;
    bool saved = false;
    game.framesLeft = 10000;
    game.scene("A", operations + "\nあ");
    game.every([&] {
      if (saved || game.time() < 250 || !game.game->scene || !game.game->scene->state.run.waiting) return;
      saved = true;
      EXPECT_EQ(game.game->saves.SaveSlotFile(0, 1), 0);
    });
    game.at(kRest, [&] { before = look(), game.framesLeft = 0; });
    game.read("A");
    game.every({});

    game.framesLeft = 10000;
    game.add("MAIN", game.variables + "NvsStartFrame(0, 0, 0)\nLoadSlot(0, 1)\nNvsRunScript(-1, 0)");
    game.at(kRest, [&] { after = look(), game.framesLeft = 0; });
    game.play();
    ASSERT_EQ(before.size(), after.size());
    size_t different = 0;
    for (size_t i = 0; i < before.size(); ++i) different += before[i] != after[i];
    EXPECT_EQ(different, 0u) << operations << game.log;
    shown = !before.empty() && before != std::vector<uint32_t>(before.size());
  }

  SceneReader game;
  bool shown = false;  // there was something to see
};

TEST_P(SceneRestoreTest, TheSameLook) {
  check(GetParam());
  EXPECT_TRUE(shown);
}

#define ROOM "[SetBgImage \"ROOM.YMG\", 0]"
#define PEOPLE "[SetSprite 0, \"HARU.YMG\", 0][SetSprite 1, \"NATSU.YMG\", 1]"

constexpr const char* kLooks[] = {
    // Backgrounds.
    "[SetBgColor 0x204060, 0]",
    ROOM,
    ROOM "[BgFilter 1, 0, 0, 0, 0]",
    ROOM "[BgFilter 2, 1, 0, 1, 0]",
    ROOM "[BgFilter 3, 0, 1, 0, 0]",
    ROOM "[BgBlur 6, 0][BgFilter 2, 0, 0, 0, 0]",
    ROOM "[BgFilter 2, 0, 0, 0, 0][BgBlur 6, 0]",
    ROOM "[SetBgPosition 30, -20, 0]",
    ROOM "[SetBgViewRect 200, 100, 640, 360, 0]",
    ROOM "[BgZoomNow \"2.5\", 400, 300, 0]",
    ROOM "[BgRotNow 40, \"1.4\", 640, 360, 0]",
    ROOM "[BgZoom \"2\", 300, 200, 1000, \"\", 0]",
    ROOM "[BgRot 100, \"1.7\", 500, 300, 1000, \"\", 0]",
    ROOM "[BgBlurA 500, 300, \"1\", \"0\", \"2\", \"0.1\", 1000, 0, \"\", 0, 0]",
    ROOM "[BgZoomNow \"2\", 400, 300, 0][BgFilter 4, 0, 0, 0, 0]",
    ROOM "[BgPanimeNow \"300 >40+20\", 0]",
    ROOM "[BgPanime \"300 >40+20\", 500, 0, 1, 0, 0, 0]",
    ROOM "[BgHazeRast 0, 10, 40, 200, 0, 1000, 0, 0, 0]",
    ROOM "[BgLoop 1, 500, 2, 0]",
    ROOM "[SetBgImage \"SEA.YMG\", 1][BgCross 500, 2, 0, 1]",
    ROOM "[BgAnime \"WAVES.YND\", 0, 0][BgAnimeStep 0]",
    ROOM "[BgAnime \"WAVES.YND\", 0, 0][BgAnimeStep 0][SetBgPosition 30, -20, 0]",
    ROOM "[BgAnime \"WAVES.YND\", 0, 0][BgAnimeStep 0][BgAnimeStop 0]" PEOPLE,
    "[BgAnime \"SMALL.YND\", 0, 0][BgAnimeStep 0][BgRotNow 40, \"1.4\", 300, 0, 0]",
    "[BgAnime \"WAVES.YND\", 0, 0][BgAnimeStep 0]" ROOM,
    "[BgAnime \"WAVES.YND\", 0, 0][BgAnimeStep 0][SetBgColor 0x204060, 0]",
    "[SetBgColor 0x508040, 0]" ROOM "[BgRotNow 40, \"1.4\", 640, 360, 0]",
    // People.
    ROOM PEOPLE,
    ROOM PEOPLE "[SpriteFilter 0, 2, 1, 0, 0, 0][SpriteBlur 1, 4, 0, 0]",
    ROOM PEOPLE "[MoveSprite 0, 30, 40, 0, 0][SpriteHighest 0, 0, 0]",
    ROOM PEOPLE "[SetSprite 0, \"NATSU.YMG\", 2, 0, 1, 1][SetSprite 2, \"HARU.YMG\", 2, 0, 0, 2]",
    ROOM PEOPLE "[SpPanimeNow 0, \"300 >4+2O128\", 0, 0]",
    ROOM PEOPLE "[SpPanime 0, \"500 >4 500 +2O90\", 500, 0, 0, 0]",
    ROOM PEOPLE "[SpCfade 0, \"NATSU.YMG\", 2, 1500]",
    ROOM PEOPLE "[SpCfade 1, \"\", 0, 1500]",
    ROOM PEOPLE "[SpChange 0, \"NATSU.YMG\", \"300 >50\", 0, 1500, 0, 0]",
    ROOM PEOPLE "[SpChange 0, \"NATSU.YMG\", \"300 >50\", 1, 1500, 0, 1]",
    ROOM PEOPLE "[BgOverlay 0, 0, 0]",
    "[SetBgColor 0x204060, 0]" PEOPLE "[BgOverlay 0, 0, 0][BgZoomNow \"2\", 500, 300, 0]",
    ROOM PEOPLE "[BgOverlay 0, 0, 0][BgZoomNow \"2\", 500, 300, 0]",
    ROOM "[SetBgPosition 30, -20, 0]" PEOPLE "[BgOverlay 0, 0, 0]",
    ROOM PEOPLE "[BgOverlay 0, 1, 0][BgOverlayOff 0]",
    ROOM PEOPLE "[BgZoomNow 2, 500, 300][BgOverlay][BgRotNow 40, 1.4, 9, 8][BgOverlayOff]",
    // Transitions that are not over.
    ROOM "[SetBgImage \"SEA.YMG\", 1][Cross 2000]",
    ROOM PEOPLE "[CrossToImage \"SEA.YMG\", 2000]",
    ROOM PEOPLE "[SpriteCross 0, \"NATSU.YMG\", 2, 2000]",
    ROOM PEOPLE "[ResetLayers][BgFilter 1, 0, 0, 0, 1][NamedTransition 1, 2000, 0, 0, 0]",
    ROOM PEOPLE "[SetBgImage \"SEA.YMG\", 1][Trans 3, 2000, 0]",
    ROOM PEOPLE "[QuakeTransition 20, 20, 1000, \"\", 0, 1]",
    // What the scene sets for pictures that come.
    "[SpriteValueA 2]" ROOM PEOPLE,
};
INSTANTIATE_TEST_SUITE_P(Looks, SceneRestoreTest, testing::ValuesIn(kLooks));

// An animation ends in the same picture for who waits and who clicks, whatever moves it then, and so a save has it.
TEST_F(SceneRestoreTest, AnAnimationStaysAsItHasEnded) {
  const auto seen = [&](const std::string& then, uint32_t click) {
    std::vector<uint32_t> picture;
    game.scene("A", PEOPLE "[BgAnime \"WAVES.YND\"][BgAnimeStep][Wait 70][WaitBgAnimeSkip 0, 1]" + then + "\nあ");
    game.framesLeft = 10000;
    game.at(click, [&] { game.click(); }).at(1000, [&] { picture = look(), game.framesLeft = 0; });
    game.read("A");
    return picture;
  };
  for (const std::string then : {"", "[BgAnimeStep]", "[BgZoomNow 2, 500, 300]", "[BgZoom 2, 500, 300, 300]",
                                 "[BgOverlay]", "[BgOverlay][BgOverlayOff]"}) {
    constexpr uint32_t kNever = 2000, kOnTheWay = 100, kBeforeTheWait = 40;
    const std::vector<uint32_t> waited = seen(then, kNever);
    EXPECT_NE(waited[0], 0u) << then;
    for (const uint32_t click : {kOnTheWay, kBeforeTheWait}) EXPECT_TRUE(seen(then, click) == waited) << then << click;
    for (const std::string name : {"WAVES", "LOOP"}) {  // which nobody waits for without end
      check(PEOPLE "[BgAnime \"" + name + ".YND\"][BgAnimeStep][WaitBgAnimeSkip]" + then);
      EXPECT_TRUE(shown) << then;
    }
  }
}

TEST_F(SceneRestoreTest, TheHistoryShowsWhatStoodBehindThePage) {
  constexpr const char* kScenes[] = {
      ROOM PEOPLE "[BgFilter 5][SpriteFilter 0, 6]",
      "[SpriteValueA 6]" ROOM PEOPLE,
      ROOM PEOPLE "[BgBlur 6][BgFilter 2][SpriteBlur 0, 6][SpriteFilter 0, 2]",
      ROOM PEOPLE "[BgOverlay][BgRotNow 40, 1.4, 30, 20]",
      ROOM PEOPLE "[SetSprite 0, \"HARU.YMG\", 2, 0, 0, 1][BgOverlay 0, 1][BgZoomNow 2, 500, 300]",
      ROOM PEOPLE "[BgZoomNow 2, 500, 300][BgOverlay]",
  };
  for (const char* operations : kScenes) {
    std::vector<uint32_t> page;
    DibSurface picture;
    picture.Create(1280, 720, 32, kPlainSurface);
    game.scene("A", std::string(operations) + "\n【山田|YMD_1】\nあ\n\nい");
    game.framesLeft = 10000;
    game.at(1000, [&] { page = look(), game.click(); });
    game.at(2000, [&] {
      BacklogList& history = game.game->scene->backlog;
      for (int32_t i = 0; i < history.size(); ++i) {
        const auto* behind = std::get_if<BacklogList::LayerBlock>(&history.GetEntry(i)->data);
        if (behind) DrawHistoryPicture(game.game->images, *behind, picture);
      }
      game.framesLeft = 0;
    });
    game.read("A");
    size_t different = 0;
    for (int32_t i = 0; i < 1280 * 720; ++i)
      different += (picture.GetPixel(i % 1280, i / 1280) & 0xFFFFFF) != page.at(i);
    EXPECT_EQ(different, 0u) << operations;
  }
}

// One after the other, on both pages, in any order.
TEST_F(SceneRestoreTest, WhateverWasDone) {
  constexpr const char* kDeeds[] = {
      "[SetBgImage \"SEA.YMG\", #]",
      "[SetBgColorValue 0x604020, #]",
      "[BgFilter 2, #, 0, 0, #]",
      "[BgBlur 5, #]",
      "[SetBgPosition 30, -20, #]",
      "[BgZoom \"2\", 300, 200, 900, \"\", #]",
      "[BgRotNow 40, \"1.4\", 640, 360, #]",
      "[BgPanime \"300 >40+20\", 500, 0, 1, 0, #, 0]",
      "[BgAnime \"WAVES.YND\", 0, #][BgAnimeStep #]",
      "[SetSprite #, \"HARU.YMG\", 2, 0, #, 0]",
      "[SpriteFilter #, 2, 1, 0, #, 0]",
      "[SpriteBlur #, 4, #, 0]",
      "[MoveSprite #, 30, 40, #, 0]",
      "[SpriteHighest #, #, 0]",
      "[SpPanime #, \"500 >4 500 +2O90\", 500, #, 0, 0]",
      "[SpCfade #, \"NATSU.YMG\", 2, 900, 0, #]",
      "[SpCfade #, \"\", 0, 900, 0, #]",
      "[SpChange #, \"NATSU.YMG\", \"300 >50\", #, 900, 0, #]",
      "[BgOverlayOff #]",
      "[ResetLayers]",
      "[ClearLayerPage #, 0]",
      "[Cross 900]",
      "[Trans 3, 900, 0]",
      "[CrossToImage \"SEA.YMG\", 900]",
      "[SpriteCross #, \"NATSU.YMG\", 2, 900]",
      "[QuakeTransition 20, 20, 900, \"\", 0, 1]",
      "[SpriteValueA 2]",
      "[WaitTransition 0]",
  };
  Dice dice{20};
  for (int scene = 0; scene < 25 && !HasFailure(); ++scene) {
    std::string source = ROOM PEOPLE;
    for (int count = dice.number(2, 8); count > 0; --count) source += kDeeds[dice.number(0, std::size(kDeeds) - 1)];
    for (char& c : source)
      if (c == '#') c = dice.chance(70) ? '0' : '1';
    check(source);
  }
}

// Weather, noise and shaking have no end, and so no picture to compare.
TEST_F(SceneRestoreTest, WhatGoesOnForEverBeginsAnew) {
  const auto state = [&] {
    const NvsScene& scene = *game.game->scene;
    std::string text = std::to_string(scene.state.run.endlessQuake);
    for (const ScreenEffectRecord& effect : scene.state.run.screenEffects) {
      text += " " + std::to_string(effect.kind) + "/" + std::to_string(effect.first);
      for (const int32_t parameter : effect.parameters) text += "," + std::to_string(parameter);
    }
    text += " " + std::to_string(scene.state.sprites0[0].loop) + " " + std::to_string(game.game->musicNumber);
    for (const SceneSounds::Loop& loop : scene.sounds.loops()) text += " " + loop.file;
    return text;
  };
  const std::pair<const char*, int32_t> scenes[] = {
      {ROOM PEOPLE "[Noise 0, 80, 1, 0][Weather 1, 3, 50, 1, \"\", 1, 0][BgHazeRast 1, 10, 40, 1000, 0, -2, 0, 0, 0]"
                   "[SpPanime 0, \"500 >4 500 <4\", 500, 0, 0, 1]",
       4},
      {ROOM "[Quake 10, 10, -1, \"\", 0, 1, 1, 0][FadeInSound \"NONE.OGG\", 100, 2, 1]", 1},
      {ROOM "[QuakeTransition 10, 10, 0, \"\", 0, 1]", 0}};
  for (const auto& [source, running] : scenes) {
    game.settings.config.effectsOn = 0;  // looping sounds are remembered all the same
    std::string before, after;
    int32_t effects = 0;
    game.framesLeft = 10000;
    game.scene("A", std::string(source) + "\nあ");
    game.at(150, [&] { game.game->saves.SaveSlotFile(0, 1), before = state(), game.framesLeft = 0; });
    game.read("A");
    game.framesLeft = 10000;
    game.add("MAIN", game.variables + "NvsStartFrame(0, 0, 0)\nLoadSlot(0, 1)\nNvsRunScript(-1, 0)");
    game.at(150, [&] {
      after = state();
      for (const int32_t tag : {14000, 14001, 14002, 14003}) effects += game.frameTasks.FindActive(tag) != nullptr;
      game.framesLeft = 0;
    });
    game.play();
    EXPECT_EQ(before, after);
    EXPECT_GE(effects, std::min(running, 1)) << source << game.log;
  }
}

// A motion is recorded with its end, from which the next round must not begin.
TEST_F(SceneRestoreTest, WhatMovesForEverStaysWhereItWas) {
  const auto places = [&] {
    int32_t left = INT32_MAX, right = INT32_MIN;
    for (int i = 0; i < 60 && game.RunFrame(); ++i) {
      NvsScene& scene = *game.game->scene;
      const int32_t x = scene.page(0)->GetStage()->backgroundOffset().x;
      const int32_t person = scene.layers.sprite({0}).entry->sprite->GetX();
      left = std::min(left, x * 2000 + person);
      right = std::max(right, x * 2000 + person);
    }
    return std::pair(left, right);
  };
  std::pair<int32_t, int32_t> before, after;
  game.scene("A",
             ROOM PEOPLE "[SpPanime 0, \"100 <8 >2\", 100, 0, 0, 1][BgPanime \"100 >8 <4\", 100, 0, 0, 0, 0, 1]\nあ");
  game.at(800, [&] { before = places(), game.game->saves.SaveSlotFile(0, 1), game.framesLeft = 0; });
  game.read("A");
  game.framesLeft = 10000;
  game.add("MAIN", game.variables + "NvsStartFrame(0, 0, 0)\nLoadSlot(0, 1)\nNvsRunScript(-1, 0)");
  game.at(800, [&] { after = places(), game.framesLeft = 0; });
  game.play();
  EXPECT_EQ(before, after) << game.log;
}

}  // namespace
}  // namespace vn
