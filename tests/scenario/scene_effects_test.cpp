/*
 * These tests start scene effects and check three things: the words handed to the effect, the
 * record a saved game would keep, and the pixels on the stage. Most of them first call addPuppets,
 * which replaces the registered effects with puppets that draw nothing and write what they are
 * told into one shared Talk. Talk also decides what the puppets answer, so a test sets its answers
 * before the start and reads the calls with take() afterwards. Tests that look at pixels without
 * puppets draw plain coloured pictures instead. Calls pile up until they are taken, so the order
 * of starts, stops and takes matters throughout.
 */
#include <gtest/gtest.h>

#include <bit>

#include "objects/compositor/sprite.h"
#include "scenario/scene_pictures.h"

namespace vn {
namespace {

// What effects are told, one call a line, and what they answer.
struct Talk {
  // Grows until take() empties it, so a test that cares only for later calls must take the earlier
  // ones first.
  std::string calls;
  int32_t controlled = 7;        // what controls answer
  std::vector<int32_t> answers;  // into the variables that they are given
  // The result of Start: 0 accepts, and with 1 StartSpChange reports 5 although the puppet has
  // already been told its words.
  int refuses = 0;
  // Measured on the clock that Update gets. The large default keeps a puppet running unless a test
  // shortens it.
  uint32_t lasts = 1000000;

  // Numbers as they are, texts in quotes, objects as "@"; zeros at the end are left out.
  int32_t note(const std::string& who, const Args& args) {
    // `line` runs on over all 18 arguments while `all` stops at the last one that is not zero: 9,
    // 0, 5, 0, 0 becomes " 9 0 5", with the zero in the middle kept.
    std::string all, line;
    for (int i = 0; i < 18; ++i) {
      char number[32];
      // %g prints whole numbers without a decimal point but keeps six digits, so a number from
      // 1000000 on would come out in the form 1e+06.
      std::snprintf(number, sizeof(number), "%g", args.real(i));
      line += " " + (args.hasText(i) ? "'" + std::string(args.text(i)) + "'" : args.object<Watched>(i) ? "@" : number);
      // The space belongs to the test: "500" also ends in a zero, but only an argument that is 0
      // as a whole ends in " 0".
      if (!line.ends_with(" 0")) all = line;
    }
    calls += who + all + "\n";
    // Comes after the line is written, so the text shows the arguments as they came in and not
    // what is put into their variables.
    return answer(args);
  }
  // Hands the answers out in order to those arguments that are variables and passes over the
  // others, so answers[1] belongs to the second variable, not to the second argument. Variables
  // beyond the last answer keep their value. Without answers the result is -2, the same code that
  // ApplyBgZoomNow gives below when there is no effect to ask.
  int32_t answer(const Args& args) const {
    size_t answered = 0;
    for (int i = 0; answered < answers.size() && i < 18; ++i) {
      if (args.out(i)) args.out(i).set(answers[answered++]);
    }
    return answers.empty() ? -2 : 0;
  }
  std::string take() { return std::exchange(calls, {}); }
};

// Stands in for a real effect under whatever name it is registered. It holds the Talk by
// reference, so the Talk has to outlive every puppet.
class Puppet : public LayerEffect {
 public:
  Puppet(Talk& talk, std::string name) : talk_(talk), name_(std::move(name)) {}
  std::string_view GetName() const override { return name_; }
  uint8_t GetKind() const override { return kScreenEffect; }
  int Start(StageCanvas*, const Args& args) override {
    talk_.note(name_, args);
    // The result of note is dropped, so answers may fill variables here but do not decide whether
    // the start succeeds.
    return talk_.refuses;
  }
  bool Update(uint32_t now) override {
    // Time counts from the first update and not from Start. The optional keeps a clock that begins
    // at 0 apart from one that has not begun.
    if (!start_) start_ = now;
    // The unsigned difference stays right when the clock wraps: from 0xFFFFFFF0 to 0x54 it is 100.
    // True tells that the effect is over.
    return now - *start_ >= talk_.lasts;
  }
  void Finish() override { talk_.calls += name_ + " stops\n"; }
  int32_t Control(const Args& args) override {
    talk_.note(name_ + " control", args);
    // The starters' callers see this number, while the result of note is ignored. A 7 in an
    // expectation therefore shows that a puppet was asked.
    return talk_.controlled;
  }
  // Leaves no line in the calls, so a test cannot see from the text when it was asked.
  int32_t Query(const Args& args) override { return talk_.answer(args); }
  // Told to the new effect, with the old one still there to give its name; the new name comes
  // first in the line.
  int32_t TakeOver(const LayerEffect& other) override {
    talk_.calls += name_ + " goes on from " + std::string(other.GetName()) + "\n";
    return 0;
  }

 private:
  Talk& talk_;
  std::string name_;
  std::optional<uint32_t> start_;
};

// ScenePictures comes first among the bases, since the references at the end are bound to parts of
// `scene` and need it to exist by then.
class SceneEffectsTest : public ScenePictures, public testing::Test {
 protected:
  void addPuppets() {
    // Clears the names first, so that what is found under them afterwards is a puppet.
    game->effects.UnloadAll();
    for (const char* name : {"bg_zoom",  "bg_rot", "bg_panime", "bg_blur",   "bg_rast",  "bg_haze", "bg_loop",
                             "bg_cross", "quake",  "noise",     "sp_movie",  "sp_parts", "paper",   "light",
                             "snow",     "rain",   "sp_change", "sp_panime", "bg_anime", "bg_movie"}) {
      // The name is captured as a pointer, which holds because it points to a literal and not to
      // something that ends with the loop. The assist works out an ending without any puppet being
      // made; its lines carry " now" to tell them from a start.
      game->effects.Register(
          [this, name] { return std::make_unique<Puppet>(talk, name); }, name, kScreenEffect,
          {.assist = [this, name](const Args& args) { return talk.note(std::string(name) + " now", args); }});
    }
  }
  // `talk` is a member of this class and is destroyed before the base classes. Tasks that lived on
  // until then would write into a Talk that is gone.
  void TearDown() override {
    frameTasks.Clear();  // while the effects can still talk
  }
  // Gives the pictures different colours, so that one pixel tells which of them is shown: red and
  // green for the two of Hana, blue for Taro. Sprite 0 then covers the pixel at 640, 700. An
  // ASSERT that fails here ends this helper but not the test that called it.
  void standHana() {
    drawPerson("HANA.YMG", 0xFF0000);
    drawPerson("HANA2.YMG", 0x00FF00);
    drawPerson("TARO_S.YMG", 0x0000FF);
    drawPerson("TARO_X.YMG", 0x0000FF);
    ASSERT_EQ(scene->layers.SetSpriteImage({0}, "HANA.YMG", SpriteDepth::kKeep), 0);
    ASSERT_EQ(scene->layers.PlaceSpriteAtPreset({0}, 0, false), 0);
  }

  Talk talk;
  SceneEffects& effects = scene->effects;
  SceneLayers& layers = scene->layers;
  RunRecord& run = scene->state.run;
};

// Runs one starter a row and compares the whole text, so an additional call fails a row as much as
// a wrong word does.
TEST_F(SceneEffectsTest, StartersGiveEffectsTheirWords) {
  addPuppets();
  const BlurZoom zoom{.x = 1, .y = 2, .fromScale = "1.5", .toAngle = "0.25"};
  const BlurTrail trail{.duration = 9, .opacity = 200, .mirrorY = true, .direct = true, .smooth = 2, .delay = 5};
  // Zeros at the end are missing from the words, which makes rows of one effect differ in length.
  // With -1 as its last argument bg_panime ends in 0 1; with 2 it ends in 1 0, of which only the 1
  // is written.
  const struct {
    std::function<int()> start;
    const char* words;
  } cases[] = {
      {[&] { return effects.StartBgZoom(1, 640, 360, "2", "-2", 500); }, "bg_zoom 640 360 '2' '-2' 500"},
      {[&] { return effects.StartBgRot(0, 64, {}, 3, 4, "1", 500); }, "bg_rot 3 4 64 0 '1' 500"},
      {[&] { return effects.StartBgPanime(0, "(1,2)", 300, true, false, true, -1); },
       "bg_panime '(1,2)' 300 1 0 1 0 1"},
      {[&] { return effects.StartBgPanime(0, "(1,2)", 300, true, false, true, 2); }, "bg_panime '(1,2)' 300 1 0 1 1"},
      {[&] { return effects.StartBgBlur(0, zoom, trail); }, "bg_blur 0 1 2 '1.5' 0 0 '0.25' 9 200 0 0 0 1 1 2 5"},
      {[&] { return effects.StartBgBlurEx(0, "(1,2,1.5)", true, trail); }, "bg_blur '(1,2,1.5)' 1 9 200 0 0 0 1 1 2 5"},
      {[&] { return effects.StartBgHazeOrRast(0, 0, 8, 90, 700, 2000, 10, 20, true); },
       "bg_rast 8 90 700 2000 10 20 1 1"},
      {[&] { return effects.StartBgHazeOrRast(0, 2, 8, 90, 700, -1, 10, 20, true); },
       "bg_haze '(1,0,20)' 90 700 0 10 20 1"},
      {[&] { return effects.StartBgLoop(1, 3, 700, 2); }, "bg_loop 3 700 2 1"},
      {[&] { return effects.StartBgCross(700, 0, 1, 1); }, "bg_cross 700 0 1 1"},
      {[&] { return effects.StartQuake(5, 6, 7, 800, "0.5", true, true, false, 0, true); },
       "quake 5 6 7 800 '0.5' 1 1 0 1"},
      {[&] { return effects.StartQuake(5, 6, 7, -2, {}, true, true, false, 0, true); }, "quake 5 6 7 0 0 1 1"},
      {[&] { return effects.StartNoise(1, 99, true, false); }, "noise 99 19900 1"},
      {[&] { return effects.StartSpMovie("a.mpg", 2, 1, true, 5, 6, 7); }, "sp_movie 'a.mpg' 1 5 6 7 1"},
      {[&] { return effects.StartSpParts("p.txt", 150, 2, 0, true, true, false); },
       "sp_parts 'p.txt' 0 0 150 1 1 0 0 0 1 1 1"},
      {[&] { return effects.StartWeather(0, 3, 50, true, "1.5", true, true); }, "rain 50 19950 600 1 '1.5' 1 1"},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(each.start(), 0) << each.words;
    EXPECT_EQ(talk.take(), each.words + std::string("\n")) << each.words;
    // Everything is stopped on both pages before the next row, or its starter could meet an effect
    // that still runs and add lines about it.
    effects.Clear();
    for (const int page : {0, 1}) {
      effects.StopBgEffect(page);
      effects.StopLayerEffect(page);
    }
    // Throws away the lines that the stopping has just written.
    talk.take();
  }
}

TEST_F(SceneEffectsTest, StartersRefuseWhatDoesNotExist) {
  addPuppets();
  // Too long to be taken as a motion or a movie name, which gives 2; an empty motion gives 1
  // instead.
  const std::string longName(48, 'x');
  const struct {
    std::function<int()> start;
    int code;
  } cases[] = {{[&] { return effects.StartNoise(3, 9, true, true); }, 1},
               {[&] { return effects.StartBgPanime(0, "", 9, false, false, false, 0); }, 1},
               {[&] { return effects.StartBgPanime(0, longName, 9, false, false, false, 0); }, 2},
               {[&] { return effects.StartBgBlurEx(0, {}, false, {}); }, 2},
               {[&] { return effects.StartBgHazeOrRast(0, 4, 0, 0, 0, 0, 0, 0, false); }, 1},
               {[&] { return effects.StartBgHazeOrRast(0, 3, 0, 0, 0, 0, 0, 0, false); }, 4},
               {[&] { return effects.StartBgLoop(0, 0, 0, -3); }, 1},
               {[&] { return effects.StartQuake(0, 0, 0, INT32_MIN, {}, false, false, false, 0, false); }, 1},
               {[&] { return effects.StartSpMovie(longName, 0, 0, false, 0, 0, 0); }, 2},
               {[&] { return effects.StartSpParts("p", 0, 0, -1, false, true, false); }, 2},
               {[&] { return effects.StartWeather(0, 4, 0, false, {}, true, true); }, 1},
               {[&] { return effects.StartSpPanime({0}, "(1,2)", 9, false); }, 2},
               {[&] { return effects.StartSpPanime({9}, "(1,2)", 9, false); }, 1}};
  // The difference of the pointers is the number of the row, which is all that tells the rows
  // apart in a failure.
  for (const auto& each : cases) EXPECT_EQ(each.start(), each.code) << &each - cases;
  // Refusals come before any puppet is reached: neither a start nor a question about the ending
  // has been written.
  EXPECT_EQ(talk.take(), "");
}

TEST_F(SceneEffectsTest, AMissingEffectLeavesThePictureWithOneLineInTheLog) {
  game->effects.UnloadAll();
  drawRoom("ROOM.BMP", 0x204060);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  // Lines from drawing and showing the room must not be counted below.
  log.clear();
  EXPECT_EQ(effects.StartBgZoom(0, 640, 360, "2", {}, 500), 1);
  EXPECT_EQ(effects.StartBgZoom(0, 640, 360, "2", {}, 500), 1);
  EXPECT_EQ(effects.StartWeather(0, 2, 50, false, {}, true, true), 2);
  // Three starts fail but they concern two effects, so two lines are the most. There may be fewer
  // when an earlier test in the same run has already caused one.
  EXPECT_LE(std::count(log.begin(), log.end(), '\n'), 2);  // once in the program's life
  EXPECT_EQ(pixel(5, 5), 0x204060u);
  // From here on starters go straight to the ending. A zoom has to ask its effect for that and
  // gets -2, while the turn below is given its scale directly.
  settings.config.sceneEffects = 0;
  EXPECT_EQ(effects.ApplyBgZoomNow(640, 360, "2", 0), -2);
  EXPECT_EQ(effects.StartBgRot(0, 256, "0.5", 0, 0, {}, 500), 0);  // which needs no effect for its end
  // At half size the room no longer reaches the corner, which shows 0, but it still covers the
  // middle.
  EXPECT_EQ(pixel(5, 5), 0u);
  EXPECT_EQ(pixel(640, 360), 0x204060u);
}

TEST_F(SceneEffectsTest, ABackgroundRecordsWhereItsEffectEnds) {
  addPuppets();
  drawRoom("ROOM.BMP", 0x204060);
  const BackgroundRecord& own = layers.record(0);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  // Read by the zoom as left, top, width and height: 10 + 320 and 20 + 180 make the part {10, 20,
  // 330, 200}. The motion further down uses just the first two, as its place.
  talk.answers = {10, 20, 320, 180};
  // The record has to come out the same whether the effect runs or is replaced by its ending, or a
  // saved game would depend on the setting.
  for (const bool on : {true, false}) {
    settings.config.sceneEffects = on;
    // Moves the background away, so that the 0 found after the zoom has to come from the zoom.
    layers.SetBackgroundPosition(7, 7, 0);
    EXPECT_EQ(effects.StartBgZoom(0, 640, 360, "4", {}, 500), 0);
    EXPECT_EQ(own.view.place.x, 0);
    EXPECT_EQ(own.view.part, (Rect{10, 20, 330, 200}));
    EXPECT_EQ(effects.StartBgPanime(0, "(1,2)", 500, false, false, false, -1), 0);
    EXPECT_EQ(own.view.place, (Point{10, 20}));
    EXPECT_EQ(effects.StartBgRot(0, 64, "1.5", 3, 4, {}, 500), 0);
    // A left edge of -1 means that no part is chosen; the zoom's part must not stay behind in a
    // turn.
    EXPECT_EQ(own.view.part.left, -1);
    EXPECT_EQ(own.view.scale, 1.5f);
    EXPECT_EQ(own.view.angle, 64);
    EXPECT_EQ(effects.StartBgRot(0, 64, "", 3, 4, "", 500), 0);
    EXPECT_EQ(own.view.scale, 1.f);
  }
  talk.answers = {3, 4, -128, 0};  // turned
  // The negative third answer is taken as the angle here, while the scale comes from the text "2".
  EXPECT_EQ(effects.ApplyBgBlurNow(0, 640, 360, "2", "0.25"), 0);
  EXPECT_EQ(own.view.angle, -128);
  EXPECT_EQ(own.view.scale, 2.f);
  EXPECT_EQ(own.view.place.y, 4);
}

TEST_F(SceneEffectsTest, SlotsRememberWhatTheyRun) {
  addPuppets();
  settings.config.sceneEffects = 0;  // nothing begins, but saved games know it
  EXPECT_EQ(effects.StartNoise(0, 99, true, false), 0);
  EXPECT_EQ(effects.StartBgHazeOrRast(1, 1, 8, 90, 700, -1, 10, 20, true), 0);
  EXPECT_EQ(effects.StartWeather(2, 2, 50, false, "1.5", false, true), 0);
  // Nothing was said to a puppet, so the slots checked below were filled by the starters
  // themselves.
  EXPECT_EQ(talk.take(), "");
  EXPECT_EQ(run.screenEffects[0].kind, 1);
  EXPECT_EQ(run.screenEffects[1].kind, 5);
  EXPECT_EQ(run.screenEffects[1].first, 1);
  EXPECT_EQ(run.screenEffects[1].parameters[3], 20);
  EXPECT_EQ(run.screenEffects[2].kind, 13);
  EXPECT_EQ(run.screenEffects[2].text.view(), "1.5");

  settings.config.sceneEffects = 1;
  effects.StartBgHazeOrRast(1, 1, 8, 90, 700, -1, 10, 20, true);
  effects.StartWeather(2, 2, 50, false, {}, false, true);
  talk.take();
  EXPECT_EQ(effects.StartBgHazeOrRast(0, 3, 0, 0, 0, -1, 0, 0, false), 5);
  // Type 3 goes on from the haze that runs on the other page. The 0s keep its values, 90, 700 and
  // 20, and the 1 replaces its 10.
  EXPECT_EQ(effects.StartBgHazeOrRast(0, 3, 0, 0, 0, 0, 1, 0, false), 0);
  EXPECT_EQ(talk.take(), "bg_haze '(1,0,10)' 90 700 0 1 20\nbg_haze goes on from bg_haze\n");
  EXPECT_EQ(run.screenEffects[0].first, 0);  // on the other page

  // A background that gets another effect ends those that move it, and only them.
  effects.StopLayerEffects(1);
  EXPECT_EQ(run.screenEffects[0].kind, 5);
  EXPECT_EQ(run.screenEffects[1].kind, 0);
  EXPECT_EQ(talk.take(), "bg_haze stops\n");
  EXPECT_EQ(effects.ControlScreenEffectSlot(0, 1, 1), 2);
  EXPECT_EQ(effects.ControlScreenEffectSlot(1, 1, 1), 1);
  EXPECT_EQ(effects.ControlScreenEffectSlot(2, 1, 0), 0);
  EXPECT_EQ(run.screenEffects[2].parameters[0], 1);
  // Without force a stop is a control call whose words are all 0, and the puppet's 7 is passed on.
  EXPECT_EQ(effects.StopScreenEffectSlot(2, false), 7);  // it ends by itself
  EXPECT_EQ(talk.take(), "snow control 1 1\nsnow control\n");
  // Empties slot 0 by force, so that the quake that follows is what the next stop finds there.
  EXPECT_EQ(effects.StopScreenEffectSlot(0, true), 0);
  effects.StartQuake(0, 6, 7, 0, {}, true, true, false, 0, false);
  talk.take();
  EXPECT_EQ(effects.StopScreenEffectSlot(0, false), 0);  // a quake without cycles has no end of its own
  EXPECT_EQ(talk.take(), "quake stops\n");
}

TEST_F(SceneEffectsTest, WaitsEndWithTheEffectTheSkipOrTheProgram) {
  addPuppets();
  // Short enough for a wait to run frames until the puppet says that it is over.
  talk.lasts = 100;
  effects.StartQuake(5, 6, 7, 100, {}, false, true, true, 0, false);
  EXPECT_EQ(effects.WaitLayerEffect(0, true), 0);
  // Nothing is left to wait for, which counts as a normal end.
  EXPECT_EQ(effects.WaitLayerEffect(0, true), 0);
  effects.StartQuake(5, 6, 7, 100, {}, false, true, true, 0, false);
  settings.config.noWaits = 1;
  talk.take();
  // A skipped wait finishes the effect at once and tells this with 1 instead of 0.
  EXPECT_EQ(effects.WaitLayerEffect(0, true), 1);
  EXPECT_EQ(talk.take(), "quake stops\n");
  settings.config.noWaits = 0;
  effects.StartNoise(0, 9, true, true);
  EXPECT_EQ(effects.WaitScreenEffectSlot(0, true), 0);  // without end: stopped
  EXPECT_EQ(run.screenEffects[0].kind, 0);
  effects.StartQuake(5, 6, 7, 100, {}, false, true, true, 0, false);
  // The frames run out before the quake's 100 have passed, and the wait gives -1.
  framesLeft = 2;
  EXPECT_EQ(effects.WaitLayerEffect(0, false), -1);
}

TEST_F(SceneEffectsTest, ASpriteChangesIntoAnother) {
  standHana();
  EXPECT_EQ(effects.StartSpCfade({1}, "", 0, 300, SpriteDepth::kKeep), 2);
  // The name differs only in case, so this is the picture already shown and no fade is needed.
  EXPECT_EQ(effects.StartSpCfade({0}, "hana.ymg", -1, 300, SpriteDepth::kKeep), 0);
  EXPECT_FALSE(layers.sprite({0}).entry->effect);
  EXPECT_EQ(effects.StartSpCfade({0}, "HANA2.YMG", -1, 300, SpriteDepth::kKeep), 0);
  EXPECT_EQ(pixel(640, 700), 0xFF0000u);
  // Ten frames lie inside the fade of 300, so red and green must both be visible.
  for (int i = 0; i < 10; ++i) RunFrame();
  const uint32_t mixed = pixel(640, 700);
  EXPECT_GT(mixed >> 16, 0x60u);
  EXPECT_GT(mixed >> 8 & 0xFF, 0x60u);
  EXPECT_EQ(effects.WaitSpriteEffect({0}, false), 0);
  EXPECT_EQ(pixel(640, 700), 0x00FF00u);
  EXPECT_EQ(layers.stage(0)->mainList.entries().size(), 1u);  // the old one has gone

  // The third argument is a preset and moves the sprite, from 640 to 320 here; -1 in the other
  // calls leaves it where it is.
  EXPECT_EQ(effects.StartSpCfade({0}, "HANA.YMG", 1, 300, SpriteDepth::kKeep), 0);
  run.skipToChoice = 1;
  EXPECT_EQ(effects.WaitSpriteEffect({0}, true), 1);
  EXPECT_EQ(pixel(320, 700), 0xFF0000u);
  EXPECT_EQ(pixel(640, 700), 0u);
  EXPECT_EQ(effects.StartSpCfade({0}, "", -1, 300, SpriteDepth::kKeep), 0);  // at once while skipping
  EXPECT_EQ(pixel(320, 700), 0u);
  run.skipToChoice = 0;
  standHana();
  EXPECT_EQ(effects.StartSpCfade({0}, "", -1, 300, SpriteDepth::kKeep), 0);  // fades away
  for (int i = 0; i < 10; ++i) RunFrame();
  EXPECT_NE(pixel(640, 700), 0u);
  EXPECT_NE(pixel(640, 700), 0xFF0000u);
  // Makes 22 frames in all, enough for the fade to be over.
  for (int i = 0; i < 12; ++i) RunFrame();
  EXPECT_EQ(pixel(640, 700), 0u);
  standHana();
  // A picture that cannot be found is reported with 4, and the old one does not stay on the stage.
  EXPECT_EQ(effects.StartSpCfade({0}, "GONE.YMG", -1, 300, SpriteDepth::kKeep), 4);
  EXPECT_EQ(pixel(640, 700), 0u);
}

TEST_F(SceneEffectsTest, AMotionRecordsWhereItsSpriteEnds) {
  addPuppets();
  standHana();
  const SpriteRecord& own = *layers.sprite({0}).record;
  // Variables take whole numbers, so fractions such as the scale 1.5 travel as their bits.
  talk.answers = {100, 200, 128, 2, std::bit_cast<int32_t>(1.5f), std::bit_cast<int32_t>(0.25f), 5, 6, 0};
  // Compares the record with the answers, then moves the sprite back and lowers it, so that the
  // next start cannot pass on values left from the one before.
  const auto check = [&](const char* how) {
    EXPECT_EQ(own.x, 100 + own.offsetX) << how;
    EXPECT_EQ(own.opacity, 128) << how;
    EXPECT_EQ(own.turn.angle, 128) << how;
    EXPECT_EQ(own.turn.anchor.y, 6) << how;
    EXPECT_EQ(own.depth, 20400) << how;
    layers.MoveSprite({0}, 0, 0);
    layers.SpriteToLowestDepth({0}, true);
  };
  EXPECT_EQ(effects.StartSpPanime({0}, "(1,2)", 500, false), 0);
  // The ending is asked for first and the motion begins afterwards, which is why the record is
  // right while the motion still runs.
  EXPECT_EQ(talk.take(), "sp_panime now 0 20000 20400\nsp_panime @ '(1,2)' 500 0 1\n");
  check("running");
  settings.config.sceneEffects = 0;
  EXPECT_EQ(effects.StartSpPanime({0}, "(1,2)", 500, true), 0);
  EXPECT_EQ(own.loop, kMotionLoops);
  EXPECT_EQ(own.motion.view(), "(1,2)");
  check("at once");
  settings.config.sceneEffects = 1;
  effects.StartSpPanime({0}, "(1,2)", 500, true);
  talk.take();
  EXPECT_EQ(effects.StopSpriteEffect({0}, false), 7);
  EXPECT_EQ(talk.take(), "sp_panime control\n");
  effects.StartSpPanime({0}, "(1,2)", 500, true);
  // Waiting for a loop would have no end; 2 tells this apart from a motion that ran out.
  EXPECT_EQ(effects.WaitSpriteEffect({0}, false), 2);  // a loop is stopped
  // Scale 1 without a turn is the plain state, which the record keeps as scale 0.
  talk.answers[4] = std::bit_cast<int32_t>(1.f);
  talk.answers[5] = 0;
  effects.StartSpPanime({0}, "(1,2)", 500, false);
  EXPECT_EQ(own.turn.scale, 0);  // plain again
}

TEST_F(SceneEffectsTest, AChangeOfPictureMayChangeTheSize) {
  addPuppets();
  standHana();
  // Joins the code and the sp_change line, such as "5sp_change @ ...", and cuts away other calls
  // such as a question about the ending. A code alone means that no change was started.
  const auto change = [&](const char* name, int sizeCheck) {
    talk.take();
    const int code = effects.StartSpChange({0}, name, "(1,2)", 1, 500, SpriteDepth::kKeep, sizeCheck);
    const size_t at = talk.calls.find("sp_change @");
    return std::to_string(code) +
           (at == std::string::npos ? "" : talk.calls.substr(at, talk.calls.find('\n', at) - at));
  };
  EXPECT_EQ(change("HANA.YMG", 2), "3");
  EXPECT_EQ(change("TARO_S.YMG", 0), "0sp_change @ @ '(1,2)' 1 20000 0 500 1");
  // Both this row and the next ask for the size check, so the word before 500 changes with the
  // pictures and not with the argument.
  EXPECT_EQ(change("TARO_X.YMG", 2), "0sp_change @ @ '(1,2)' 1 20000 1 500 1");
  EXPECT_EQ(change("HANA.YMG", 2), "0sp_change @ @ '(1,2)' 1 20000 0 500 1");
  EXPECT_EQ(effects.StartSpChange({0}, "TARO_S.YMG", "", 2, 500, SpriteDepth::kKeep, 0), 0) << "without a motion";
  talk.refuses = 1;
  EXPECT_EQ(change("HANA2.YMG", 0), "5sp_change @ @ '(1,2)' 1 20000 0 500 1");
  EXPECT_EQ(pixel(640, 700), 0x00FF00u);  // the new picture all the same
}

TEST_F(SceneEffectsTest, PartsLieOnTheirSprite) {
  addPuppets();
  // The one group covers names that begin with TAR. Hana belongs to none, so her parts are refused
  // with 3.
  game->scripts.voices.groups = {{.name = "Taro", .prefixes = {"TAR"}}};
  standHana();
  EXPECT_EQ(effects.StartSpPartsFromFile({0}, 1, true), 3);
  layers.SetSpriteImage({1}, "TARO_X.YMG", SpriteDepth::kKeep);
  layers.PlaceSpriteAtPreset({1}, 1, false);
  talk.take();
  EXPECT_EQ(effects.StartSpPartsFromFile({1}, 3, true), 0);
  EXPECT_EQ(talk.take(), "sp_parts 'SYS/CA083.TXT' 300 640 20099 1 1\n");
  EXPECT_EQ(layers.sprite({1}).record->loop, kPartsLoop);
  EXPECT_EQ(layers.sprite({1}).record->loopValue, 3);
}

TEST_F(SceneEffectsTest, AnimationsTakeTheBackgroundsPlace) {
  addPuppets();
  // The length is given because the data contain zero bytes, at the first of which a plain literal
  // would end.
  std::string set("YND\0\x10\0\x10\0\0\0\x01\0\x01\0\0\0\0\0\0\0\x01\0\0\0", 24);
  set += std::string("\0\0\0\0\x64\0\0\0\0\0\0\0\0\0\0\0", 16) + std::string("\x01\0\0\0\x02\0a\0\0\0\0\0", 12);
  make("ANIME/SEA.YND", set);
  EXPECT_EQ(layers.StartBgAnime("ANIME\\LAND.YND", 0, 0, 0), 1);
  EXPECT_EQ(layers.record(0).animationGroup, 0);  // -1 is a movie
  // The start at -5 is raised to 0, as the words below show, and the folder of the file is passed
  // on as a text of its own.
  EXPECT_EQ(layers.StartBgAnime("ANIME\\SEA.YND", -5, 7, 0), 0);
  EXPECT_EQ(talk.take(), "bg_anime @ 'ANIME' 0 7\n");
  EXPECT_EQ(layers.BgAnimeControl(0, 7), 1);
  EXPECT_EQ(layers.BgAnimeControl(1, 1), 2);
  // Controls must now succeed with 0, as the default 7 would be taken for another result.
  talk.controlled = 0;
  talk.answers = {3, 4};  // where it ends
  EXPECT_EQ(layers.WaitBgAnimeOrSkip(0, true), 0);
  EXPECT_EQ(layers.record(0).animationFrame, 7);  // it has not begun
  EXPECT_EQ(layers.BgAnimeControl(0, 1), 0);
  EXPECT_EQ(layers.record(0).animationPlays, 1);
  EXPECT_EQ(talk.take(), "bg_anime control 1\n");
  EXPECT_EQ(layers.WaitBgAnimeOrSkip(0, true), 0);
  EXPECT_EQ(layers.record(0).animationGroup, 3);
  EXPECT_EQ(layers.record(0).animationFrame, 4);
  talk.answers = {};
  EXPECT_EQ(layers.StartBgMovie("SEA.MPG", 3, 0), 0);
  EXPECT_EQ(layers.record(0).animationGroup, -1);
  EXPECT_EQ(layers.record(0).animationFrame, 3);
  EXPECT_EQ(layers.StartBgAnime({}, 0, 0, 0), 0);
  // Only the end is compared, since the waits may have added lines. The order matters: the
  // animation stops before the movie begins, and the empty name then ends the movie.
  EXPECT_TRUE(talk.take().ends_with("bg_anime stops\nbg_movie 'SEA.MPG' 3\nbg_movie stops\n"));
}

}  // namespace
}  // namespace vn
