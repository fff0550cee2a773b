#include <gtest/gtest.h>

#include "scenario/scene_pictures.h"

namespace vn {
namespace {

// Notes its words, changes the page from one frame to the next after 100 ms.
class Jump : public ScreenTransition {
 public:
  explicit Jump(std::string& words) : words_(words) {}
  uint8_t GetKind() const override { return kTransitionInStrips; }
  std::string_view GetName() const override { return "jump"; }
  int Init(StageCanvas*, const Args& args) override {
    words_.clear();
    for (int i = 0; i < 7; ++i) {
      words_ += (args.text(i).empty() ? std::to_string(args.number(i)) : std::string(args.text(i))) + " ";
    }
    return 0;
  }
  uint32_t Update(uint32_t now) override {
    if (!start_) start_ = now;
    over_ = now - *start_ >= 100;
    return 0;
  }
  int32_t IsFinished() const override { return over_; }
  uint32_t Draw(const TransitionDrawRequest& request) override {
    const Rect part = Rect::at(request.at.x, request.at.y, request.size.width, request.size.height);
    return request.dest->Blt(request.src1, part.left, part.top, &part);
  }

 private:
  std::string& words_;
  std::optional<uint32_t> start_;
  bool over_ = false;
};

class SceneTransitionsTest : public ScenePictures, public testing::Test {
 protected:
  void SetUp() override {
    drawRoom("OLD.BMP", 0x200000);
    drawRoom("NEW.BMP", 0x002000);
    drawPerson("HANA.YMG", 0xFF0000);
    layers.SetBackgroundImage("OLD.BMP", 0);
    layers.SetSpriteImage({0}, "HANA.YMG", SpriteDepth::kKeep);
    layers.PlaceSpriteAtPreset({0}, 0, false);
    layers.SetBackgroundImage("NEW.BMP", 1);
    RunFrame();
  }
  // What is on the screen, with everything that a transition draws.
  uint32_t shown(int32_t x, int32_t y) {
    const ScreenFrame frame = scene->page(0)->PresentChanges(false);
    return reinterpret_cast<const uint32_t*>(reinterpret_cast<const uint8_t*>(frame.pixels) + y * frame.pitch)[x] &
           0xFFFFFF;
  }
  bool newPage() { return layers.record(0).imageName.view() == "NEW.BMP" && pixel(5, 5) == 0x002000; }
  uint32_t timeOf(const std::function<void()>& work) {
    const uint32_t begin = now();
    work();
    return now() - begin;
  }
  void addJump(const char* name) {  // in place of the engine's own
    game->transitions.UnloadAll();
    game->transitions.Register([this] { return std::make_unique<Jump>(words); }, name, kTransitionInStrips);
  }

  SceneLayers& layers = scene->layers;
  SceneTransitions& transitions = scene->transitions;
  RunRecord& run = scene->state.run;
  std::string words;
};

TEST_F(SceneTransitionsTest, TheRecordsAreExchangedAtOnceAndThePictureFollows) {
  EXPECT_EQ(transitions.StartCrossTransition(0), 0);
  EXPECT_EQ(layers.record(0).imageName.view(), "NEW.BMP");
  EXPECT_EQ(layers.sprite({0, 1}).record->imageName.view(), "HANA.YMG");
  for (int i = 0; i < 32; ++i) RunFrame();  // half of a second, which is the usual time
  const uint32_t half = shown(5, 5);
  EXPECT_NEAR(static_cast<int>(half >> 16), 0x10, 1);
  EXPECT_NEAR(static_cast<int>(half >> 8 & 0xFF), 0x10, 1);
  EXPECT_NEAR(static_cast<int>(shown(640, 700) >> 16), 0x80, 3);
  EXPECT_EQ(transitions.WaitScreenTransition(false), 0);
  EXPECT_FALSE(transitions.running());
  EXPECT_TRUE(newPage());
  EXPECT_EQ(pixel(640, 700), 0x002000u);

  // Whatever works on the layers ends a transition first.
  transitions.StartCrossTransition(1000);
  layers.SetBackgroundPosition(0, 0, 0);
  EXPECT_EQ(pixel(640, 700), 0xFF0000u);
}

TEST_F(SceneTransitionsTest, TheNewPageComesWithoutATransitionToo) {
  const struct {
    std::function<int()> start;
    int code;
    bool flips;
  } cases[] = {{[&] { return transitions.StartRuleTransition(77, 500, 8); }, -1, true},
               {[&] { return transitions.StartNamedTransition(-1, 500, {}); }, -1, false},
               {[&] { return transitions.StartNamedTransition(0, 500, {}); }, 2, true},
               {[&] { return transitions.StartTransTransition(0, 500, true); }, 2, true},
               {[&] { return transitions.StartScrollTransition(500, 0, 0, {}); }, 2, true},
               {[&] { return transitions.StartRippleTransition(500, {}, {}, 0, 0, {}); }, 2, true}};
  game->transitions.UnloadAll();
  for (const auto& each : cases) {
    EXPECT_EQ(each.start(), each.code);
    EXPECT_EQ(newPage(), each.flips) << &each - cases;
    if (each.flips) transitions.FlipScenePages();
  }
  run.skipToChoice = 1;
  for (const auto& each : cases) {
    EXPECT_EQ(each.start(), 0);
    EXPECT_TRUE(newPage()) << &each - cases;
    EXPECT_FALSE(transitions.running());
    transitions.FlipScenePages();
  }
}

TEST_F(SceneTransitionsTest, EachTransitionGetsItsWords) {
  addJump("trans");
  transitions.StartTransTransition(4, 0, false);
  EXPECT_EQ(words, "1000 4 0 0 0 0 0 ");
  addJump("scroll");
  transitions.StartScrollTransition(500, 0x101, 2, "2.5");
  EXPECT_EQ(words, "500 1 2 2.5 0 0 0 ");
  addJump("ripple");
  transitions.StartRippleTransition(500, "6.5", {3, 4}, 32, 24, "0.5");
  EXPECT_EQ(words, "500 3 4 32 0.5 6.5 24 ");
  addJump("hblur");
  transitions.StartNamedTransition(6, 500, {1, 2, 3});
  EXPECT_EQ(words, "500 1 2 3 0 0 0 ");
  addJump("quake");
  transitions.StartQuakeTransition(1, 2, 3, 400, {}, true, true, false);
  EXPECT_EQ(words, "1 2 3 400 0 1 0 ");
}

TEST_F(SceneTransitionsTest, EveryTransitionLeadsToTheNewPage) {
  std::vector<std::function<int()>> starts{[&] { return transitions.StartScrollTransition(200, 0, 2, "2"); },
                                           [&] {
                                             return transitions.StartRippleTransition(200, "6", {-1, -1}, 32, 24, "1");
                                           }};
  for (const bool backwards : {false, true}) {
    starts.push_back([=, this] { return transitions.StartTransTransition(55, 200, backwards); });
  }
  for (int32_t i = 0; i < 7; ++i) {
    starts.push_back([=, this] { return transitions.StartNamedTransition(i, 200, {0, 20, 20}); });
  }
  for (const auto& start : starts) {
    SCOPED_TRACE(&start - starts.data());
    EXPECT_EQ(start(), 0);
    EXPECT_TRUE(transitions.running());
    EXPECT_NEAR(timeOf([&] { EXPECT_EQ(transitions.WaitScreenTransition(true), 0); }), 200, 40);
    EXPECT_TRUE(newPage());
    EXPECT_EQ(shown(5, 5), 0x002000u);
    transitions.FlipScenePages();
  }
}

TEST_F(SceneTransitionsTest, SomeDrawTheNewPageOverTheOldPicture) {
  addJump("trans");
  for (const bool keepStage : {true, false}) {
    EXPECT_EQ(transitions.StartTransTransition(0, 500, keepStage), 0);
    RunFrame();
    EXPECT_EQ(scene->page(0)->GetStage()->backgroundImage() == layers.background(0).image.get(), keepStage);
    transitions.FinishScreenTransition();
    EXPECT_TRUE(newPage());
    transitions.FlipScenePages();
  }
}

TEST_F(SceneTransitionsTest, RuleImagesAreKeptAndMirrored) {
  drawRoom("SYS/RULE003.BMP", [](int32_t x, int32_t) { return x < 640 ? 0x000000 : 0xF0F0F0; });
  make("SYS/RULE003.YMG", textOf("SYS/RULE003.BMP"));  // loaders look at the content
  const auto leftChangesFirst = [&] {
    const uint32_t before = shown(5, 5);
    EXPECT_EQ(transitions.StartRuleTransition(3, 1000, 1), 0);
    for (int i = 0; i < 32; ++i) RunFrame();
    const bool left = shown(5, 5) != before;
    EXPECT_EQ(shown(1200, 5) == before, left);
    transitions.FinishScreenTransition();
    return left;
  };
  EXPECT_TRUE(leftChangesFirst());
  run.mirrorRuleX = 1;
  EXPECT_TRUE(leftChangesFirst());
  transitions.ForgetRuleImage();
  EXPECT_FALSE(leftChangesFirst());
}

TEST_F(SceneTransitionsTest, WaitsAreCutShort) {
  transitions.StartCrossTransition(1000);
  settings.config.noWaits = 1;
  EXPECT_LE(timeOf([&] { EXPECT_EQ(transitions.WaitScreenTransition(true), 1); }), 40u);
  EXPECT_TRUE(newPage());
  settings.config.noWaits = 0;
  transitions.StartCrossTransition(1000);
  framesLeft = 3;
  EXPECT_EQ(transitions.WaitScreenTransition(false), -1);
}

TEST_F(SceneTransitionsTest, AQuakeWithoutEndLastsUntilSomethingElseHappens) {
  addJump("quake");
  EXPECT_EQ(transitions.StartQuakeTransition(1, 2, 3, 0, {}, true, false, true), 0);
  EXPECT_EQ(run.endlessQuake, 1);
  EXPECT_EQ(run.quakeParameters[2], 3);
  EXPECT_EQ(run.quakeParameters[4], 0);
  EXPECT_EQ(timeOf([&] { EXPECT_EQ(transitions.WaitScreenTransition(false), 0); }), 0u);
  EXPECT_EQ(run.endlessQuake, 0);
  EXPECT_EQ(layers.record(0).imageName.view(), "OLD.BMP");
  EXPECT_EQ(pixel(5, 5), 0x200000u);
  layers.SetBackgroundColor(0, 0);
  EXPECT_EQ(transitions.StartQuakeTransition(1, 2, 3, 0, {}, true, false, true), 3);  // only backgrounds shake
}

TEST_F(SceneTransitionsTest, FadesGoThroughAColor) {
  EXPECT_NEAR(static_cast<int>(timeOf([&] { EXPECT_EQ(transitions.FlashColor(0, 0xFFFFFF), 0); })), 600, 70);
  EXPECT_EQ(pixel(5, 5), 0x200000u);
  EXPECT_EQ(pixel(640, 700), 0xFF0000u);
  EXPECT_NEAR(static_cast<int>(timeOf([&] { EXPECT_EQ(transitions.FadeThroughColorTo("NEW.BMP", 1600, 0), 0); })), 1600,
              70);
  EXPECT_TRUE(newPage());
  EXPECT_EQ(pixel(640, 700), 0x002000u);
  EXPECT_NEAR(static_cast<int>(timeOf([&] { EXPECT_EQ(transitions.FadeThroughColorTo("GONE.BMP", 0, 0), 2); })), 800,
              70);
  EXPECT_FALSE(newPage());
  run.skipToChoice = 1;
  EXPECT_EQ(timeOf([&] {
              EXPECT_EQ(transitions.FlashColor(0, 0xFFFFFF), 0);
              EXPECT_EQ(transitions.FadeThroughColorTo("NEW.BMP", 1600, 0), 0);
            }),
            0u);
  EXPECT_TRUE(newPage());
  run.skipToChoice = 0;
  framesLeft = 5;
  EXPECT_EQ(transitions.FadeThroughColorTo("OLD.BMP", 1600, 0), -1);
  EXPECT_TRUE(newPage());
}

}  // namespace
}  // namespace vn
