// People move, and are zoomed and turned on the way, and so do backgrounds: who reads along, who skips and who loads a
// save from the middle see the same picture afterwards, and nobody leaps when one motion follows another.
#include <gtest/gtest.h>

#include "gamekit/scene_reference.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "scenario/scene_pictures.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

// Plays a short scene until it rests and compares whole pictures. TEST_P runs once for each row of
// the lists below; the TEST_F tests share the setup but have no row, so they must not call
// GetParam.
class SceneMotions : public testing::TestWithParam<const char*> {
 protected:
  // Every motion has to be over by then. The longest rows wait out three of 400 each, about 1200.
  static constexpr uint32_t kRest = 2000;

  SceneMotions() {
    for (bool& enabled : game.window.enabled) enabled = true;
    game.settings.config.saveAtChoices = 0;
    // Squares of 8 points show a shift, a zoom or a turn that a single color would hide.
    const auto clothes = [](uint32_t color) {
      return [=](int32_t x, int32_t y) { return 0xFF000000 | color | static_cast<uint32_t>((x / 8 + y / 8) % 2 * 90); };
    };
    game.make("HARU.YMG", personFile(100, 300, clothes(0xC00000)));
    game.make("AKI.YMG", personFile(120, 290, clothes(0x00C000)));
    game.make("NEAR.YMG", personFile(150, 450, clothes(0xC00000)));
    game.make("SMALL.YMG",
              std::string(asText(gamekit::packPicture(
                  painted(700, 400, [](int32_t x, int32_t y) { return 0xFF004000u | x / 3 << 16 | y / 2; }), {0, 0}))));
  }
  // Composes page 0 into a surface of its own, so that two plays can be compared point by point.
  std::vector<uint32_t> look() {
    DibSurface surface;
    surface.Create(1280, 720, 32, kPlainSurface);
    game.game->scene->page(0)->GetStage()->ComposeInto(&surface, 0, 0, false);
    const auto* pixels = reinterpret_cast<const uint32_t*>(surface.GetPixels());
    return {pixels, pixels + 1280 * 720};
  }
  // The picture at rest. Slot 1 is saved on the way, slot 2 at rest.
  std::vector<uint32_t> play(const std::string& main, bool saves) {
    std::vector<uint32_t> seen;
    // Set anew for each play, because the one before ended itself by putting it to 0.
    game.framesLeft = 10000;
    game.add("MAIN", game.variables + "NvsStartFrame(0, 0, 0)\n" + main);
    // 250 falls within a first motion of 400, so slot 1 holds a person on the way.
    if (saves) game.at(250, [&] { EXPECT_EQ(game.game->saves.SaveSlotFile(0, 1), 0); });
    game.at(kRest, [&] {
      seen = look();
      if (saves) {
        EXPECT_EQ(game.game->saves.SaveSlotFile(0, 2), 0);
      }
      game.framesLeft = 0;
    });
    game.play();
    return seen;
  }
  // Where the first person is seen, also while another picture takes the place of his.
  Rect place() {
    Rect seen;
    NvsScene* scene = game.game->scene.get();
    const DrawStage* stage = scene && scene->page(0) ? scene->page(0)->GetStage() : nullptr;
    if (!stage || !scene->layers.sprite({0}).entry->sprite) return seen;
    const DrawNode* other = scene->layers.sprite({1}).entry->sprite.get();
    // While one picture gives way to another, several nodes may draw the person, so their
    // rectangles are united. The second person is left out, since he has motions of his own.
    for (const DrawListEntry& entry : stage->mainList.entries()) {
      if (entry.node != other && entry.node->IsVisible()) seen = seen.united(entry.node->GetDestRect());
    }
    // Cut to the screen, so that what happens beyond its edge counts as no leap.
    return seen.intersected(Rect{0, 0, 1280, 720});
  }

  SceneReader game;
};

TEST_P(SceneMotions, EndAtOnePlaceForEverybody) {
  game.scene("A", std::string("[SetBgColor 0x204060, 0][SetSprite 0, \"HARU.YMG\", 0][SetSprite 1, \"AKI.YMG\", 0]"
                              "[MoveSprite 1, 600, 440, 0, 0]") +
                      GetParam() + "\nあ");
  int32_t leap = 0;
  Rect last;
  game.every([&] {
    const Rect now = place();
    // An empty rectangle means that nobody is seen, for instance before the first picture. Coming
    // and going is no leap.
    if (!last.empty() && !now.empty()) {
      for (const auto side : {&Rect::left, &Rect::top, &Rect::right, &Rect::bottom})
        leap = std::max(leap, std::abs(now.*side - last.*side));
    }
    last = now;
  });
  // This play has to come first: it writes the two slots that later ones load, and gives the
  // picture that all are measured against.
  const std::vector<uint32_t> read = play("NvsRunScript(0, \"A\")", true);
  EXPECT_LE(leap, 40);
  // The watcher goes before the other plays, which may begin in the middle or jump to the end.
  game.every({});
  EXPECT_EQ(game.log.find("cannot"), std::string::npos) << game.log;
  const auto expectSame = [&](const std::vector<uint32_t>& picture, const char* how) {
    size_t different = 0;
    for (size_t i = 0; i < picture.size(); ++i) different += picture[i] != read[i];
    EXPECT_EQ(different, 0u) << how;
  };
  // With -1 the scene goes on from what the slot gave back instead of starting A anew.
  expectSame(play("LoadSlot(0, 1)\nNvsRunScript(-1, 0)", false), "loaded from the middle");
  expectSame(play("LoadSlot(0, 2)\nNvsRunScript(-1, 0)", false), "loaded from the end");
  game.settings.config.sceneEffects = 0;
  expectSame(play("NvsRunScript(0, \"A\")", false), "skipped");
}

// As if the new picture had been there from the beginning.
TEST_F(SceneMotions, AFaceChangesAsItsPersonStands) {
  // Gives the picture at rest after an optional change. The expected one has AKI from the start,
  // the others begin with HARU. Their sizes differ, 120 by 290 against 100 by 300, so a zoom or
  // turn still reckoned from the old picture would show.
  const auto shown = [&](const std::string& picture, const std::string& look, const std::string& change) {
    game.scene("A", "[SetBgColor 0x204060, 0][SetSprite 0, \"" + picture + "\", 0][SpPanimeNow 0, \"" + look +
                        "\", 0, 0]" + change + "\nあ");
    return play("NvsRunScript(0, \"A\")", false);
  };
  for (const char* look : {"Z1.3", "o30,-200 R0.07O100 >2"}) {
    const std::vector<uint32_t> expected = shown("AKI.YMG", look, "");
    for (const char* change : {"[SpCfade 0, \"AKI.YMG\"]", "[SpChange 0, \"AKI.YMG\", \"400 +0\", 0, 400]",
                               "[SpChange 0, \"AKI.YMG\", \"400 +0\", 2, 400]"}) {
      for (const uint8_t hurried : {0, 1}) {
        game.settings.config.noWaits = hurried;
        // The braces make an int of the byte, which would otherwise be printed as a character.
        EXPECT_TRUE(shown("HARU.YMG", look, change) == expected) << look << change << int{hurried};
      }
    }
  }
}

// Nobody asks for an unseen person, or means one who was blurred before.
TEST_F(SceneMotions, TheSamePictureBringsItsPersonBack) {
  const auto shown = [&](const std::string& changes) {
    game.scene("A", "[SetBgColor 0x204060, 0][SetSprite 0, \"HARU.YMG\", 0]" + changes + "\nあ");
    return play("NvsRunScript(0, \"A\")", false);
  };
  const std::vector<uint32_t> plain = shown("");
  for (const std::string gone :
       {"[SpPanime 0, \"200 O0\", 200]", "[SpPanime 0, \"200 Z0R0.1\", 200]", "[SpriteBlur 0, 6]"}) {
    // Makes sure that the person really was altered; otherwise the comparisons below would hold
    // without any work.
    EXPECT_FALSE(shown(gone) == plain) << gone;
    // Naming the picture that is already there must not be taken for nothing to do.
    for (const char* again : {"[SetSprite 0, \"HARU.YMG\", 0]", "[SpCfade 0, \"HARU.YMG\"]",
                              "[SpriteCross 0, \"HARU.YMG\"]", "[SpChange 0, \"HARU.YMG\", \"+0\", 0]",
                              "[SpChange 0, \"HARU.YMG\", \"+0\", 1]", "[SpChange 0, \"HARU.YMG\"]"}) {
      for (const uint8_t hurried : {0, 1}) {
        game.settings.config.noWaits = hurried;
        EXPECT_TRUE(shown(gone + again) == plain) << gone << again << int{hurried};
      }
    }
  }
}

// After an update of the game a picture may have another size around the same person.
TEST_F(SceneMotions, ACloseUpIsLoadedWithALargerPicture) {
  // The figure stays 100 by 300 and its squares count from its own corner; only the empty margin
  // around it grows.
  const auto person = [&](int32_t margin) {
    game.make("HARU.YMG", personFile(100 + 2 * margin, 300 + margin, [=](int32_t x, int32_t y) {
                const bool beside = x < margin || x >= margin + 100 || y < margin;
                return beside ? 0 : 0xFFC00000u | static_cast<uint32_t>((x - margin) / 8 + (y - margin) / 8) % 2 * 90;
              }));
  };
  person(4);
  // The zoom is centered on (54, 84), which with a margin of 4 is (50, 80) on the figure. With a
  // margin of 40 the same spot lies at (90, 120), so the saved numbers cannot be used as they are.
  game.scene("A", "[SetBgColor 0x204060, 0][SetSprite 0, \"HARU.YMG\", 0][SpPanimeNow 0, \"z54,84Z2\", 0, 0]\nあ");
  const std::vector<uint32_t> before = play("NvsRunScript(0, \"A\")", true);
  // Replaced between saving and loading, so the slot still speaks of the smaller picture.
  person(40);
  EXPECT_TRUE(play("LoadSlot(0, 2)\nNvsRunScript(-1, 0)", false) == before);
}

// As "gamekit help scene" tells it, again and again.
TEST_F(SceneMotions, WhoHasLeftStaysAwayWhenTheSceneChanges) {
  const std::string_view help = gamekit::kSceneReference;
  std::string change;
  const size_t end = help.find("[PlayBgm");
  // Collects each bracketed command of the help text between the two phrases searched for, so the
  // advice is tested as it is printed. Both phrases must stay in the text, in this order.
  for (size_t at = help.find('[', help.find("makes the person leave")); at < end; at = help.find('[', at + 1))
    change += help.substr(at, help.find(']', at) + 1 - at);
  game.make("CG/HARU.YMG", game.textOf("HARU.YMG"));
  game.make("CG/SEA.YMG", game.textOf("SMALL.YMG"));
  const auto shown = [&](const std::string& scene) {
    game.scene("A", scene + "\nあ");
    return play("NvsRunScript(0, \"A\")", false);
  };
  const std::vector<uint32_t> once = shown(change);
  // Here somebody else stands there at first and the change runs twice, and still the picture
  // equals that of a single change on an empty stage.
  EXPECT_TRUE(shown("[SetSprite 1, \"AKI.YMG\", 2]" + change + change) == once) << change;
}

// Macros and not constants, because the compiler joins only neighboring literals. This pose and
// the next two are taken at once, for the following command to start from.
#define ZOOMED "[SpPanimeNow 0, \"z Z1.3\", 0, 0]"
#define TURNED "[SpPanimeNow 0, \"o30,-200 R0.07\", 0, 0]"
#define GHOST "[SpPanimeNow 0, \">2O100\", 0, 0]"
// Waits for the motion to end; in rows without it the next command meets a person still on the
// way.
#define THEN "[WaitSpriteEffect 0, 0, 0, 0]"

// Each row is played by EndAtOnePlaceForEverybody, after HARU and AKI have been set. Where two
// motions follow each other without a wait, the second must start where the first has brought the
// person, or where it would have ended, without a leap of more than 40 points.
constexpr const char* kMotions[] = {
    "[SpPanime 0, \"z 400 Z1.3\"]" THEN "[SpPanime 0, \"400 >2\"]",
    ZOOMED "[SpPanime 0, \"400 Z1\"]",
    ZOOMED "[SpPanime 0, \"400 Z1.4R0.02\"]",
    ZOOMED "[SpPanimeNow 0, \">2\", 0, 0]",
    ZOOMED "[SpPanime 0, \"400 l\"]",
    ZOOMED "[SpPanime 0, \"z0,0 400 >2\"]",
    ZOOMED "[SpPanime 0, \"F\"]",
    "[SpPanime 0, \"z100,150 400 Z0\"]",
    "[SpPanimeNow 0, \"Z0\", 0, 0][SpPanime 0, \"400 Z1\"]",
    "[SpPanime 0, \"300 >2 <1\", 300, 0, 0, 1][ResetLayers]",
    ZOOMED "[SpPanime 0, \"B\"]",
    TURNED "[SpPanime 0, \"400 >4 F\"]",
    TURNED "[SpPanime 0, \"400 >4 B\"]",
    TURNED "[SpPanime 0, \"400 R0\"]",
    TURNED "[SpPanime 0, \"400 Z1.1 z 400 <2\"]",
    TURNED "[SpPanime 0, \"400 >4 B\"][SpPanime 1, \"200 <2 B\"]",
    "[SpPanime 0, \"400 >4 B\"][SpPanime 1, \"200 <2 B\"]",
    "[SpPanime 0, \"400 >4 F\"][SpPanime 1, \"200 <2 F\"]",
    "[SpPanime 0, \"400 >2O90\"]" THEN "[SpPanime 0, \"400 Z1.2\"]" THEN "[SpPanime 0, \"400 <4\"]",
};
INSTANTIATE_TEST_SUITE_P(Motions, SceneMotions, testing::ValuesIn(kMotions));

// The changes are repeated with 0, 1 and 2 as their fourth value, since each has to reach the same
// end when read, loaded or skipped. NEAR is 150 by 450, half as large again as HARU, so sizes
// mixed up on the way would be seen.
constexpr const char* kChanges[] = {
    "[SpChange 0, \"AKI.YMG\", \"400 >2\", 0, 400]",
    "[SpChange 0, \"AKI.YMG\", \"400 >2\", 1, 400]",
    "[SpChange 0, \"AKI.YMG\", \"400 >2\", 2, 400]",
    ZOOMED "[SpChange 0, \"AKI.YMG\", \"400 >2\", 0, 400]",
    ZOOMED "[SpChange 0, \"AKI.YMG\", \"400 >2\", 1, 400]",
    ZOOMED "[SpChange 0, \"AKI.YMG\", \"400 >2\", 2, 400]",
    TURNED "[SpChange 0, \"AKI.YMG\", \"400 >2\", 0, 400]",
    TURNED "[SpChange 0, \"AKI.YMG\", \"400 >2\", 1, 400]",
    TURNED "[SpChange 0, \"AKI.YMG\", \"400 >2\", 2, 400]",
    TURNED "[SpChange 0, \"AKI.YMG\", \"400 R0.02\", 2, 400]",
    TURNED "[SpChange 0, \"NEAR.YMG\", \"400 >2\", 0, 400, 0, 1]",
    TURNED "[SpChange 0, \"NEAR.YMG\", \"400 >2\", 1, 400, 0, 1]",
    TURNED "[SpChange 0, \"NEAR.YMG\", \"400 >2\", 2, 400, 0, 1]",
    // Words that speak of the picture's own size.
    "[SpChange 0, \"AKI.YMG\", \"z 400 Z1.3\", 0, 400]",
    "[SpChange 0, \"AKI.YMG\", \"z 400 Z1.3\", 1, 400]",
    "[SpChange 0, \"AKI.YMG\", \"z 400 Z1.3\", 2, 400]",
    "[SpChange 0, \"NEAR.YMG\", \"z 400 Z1.3\", 0, 400, 0, 1]",
    "[SpChange 0, \"NEAR.YMG\", \"z 400 Z1.3\", 1, 400, 0, 1]",
    "[SpChange 0, \"NEAR.YMG\", \"z 400 Z1.3\", 2, 400, 0, 1]",
    "[SpChange 0, \"AKI.YMG\", \"400 i\", 1, 400]",
    "[SpChange 0, \"AKI.YMG\", \"400 i\", 2, 400]",
    TURNED "[SpChange 0, \"AKI.YMG\", \"F\", 1, 400]",
    TURNED "[SpChange 0, \"AKI.YMG\", \"F\", 2, 400]",
};
INSTANTIATE_TEST_SUITE_P(Changes, SceneMotions, testing::ValuesIn(kChanges));

// With GHOST the person is half transparent, so an old picture left beneath the new one would be
// seen at rest.
constexpr const char* kFaces[] = {
    ZOOMED "[SpCfade 0, \"AKI.YMG\"]",
    TURNED "[SpCfade 0, \"AKI.YMG\"]",
    GHOST "[SpCfade 0, \"AKI.YMG\"]",
    GHOST "[SpChange 0, \"AKI.YMG\", \"400 >2\", 0, 400]",
    GHOST "[SpChange 0, \"AKI.YMG\", \"400 >2\", 1, 400]",
    GHOST "[SpChange 0, \"AKI.YMG\", \"400 >2\", 2, 400]",
    GHOST "[SpChange 0, \"AKI.YMG\", \"400 O200\", 2, 400]",
    "[SpPanimeNow 0, \"O0\", 0, 0][SpCfade 0, \"AKI.YMG\"]",
    "[SpPanime 0, \"400 Z1.3O90\"]" THEN "[SpCfade 0, \"AKI.YMG\"]" THEN "[SpCfade 0, \"HARU.YMG\"]",
    "[SpPanime 0, \"400 Z1.1R0.02O90\"][SpCfade 0, \"AKI.YMG\"][SpCfade 0, \"HARU.YMG\"]",
    TURNED GHOST "[SpCfade 0, \"AKI.YMG\"][SpChange 0, \"NEAR.YMG\", \"400 <2\", 2, 400, 0, 1]",
    ZOOMED GHOST "[SpChange 0, \"AKI.YMG\", \"400 >2\", 2, 400][SpCfade 0, \"HARU.YMG\"]",
    ZOOMED GHOST "[ResetLayers][SpCfade 0, \"AKI.YMG\", _, 300, 0, 1][Cross 300]",
};
INSTANTIATE_TEST_SUITE_P(Faces, SceneMotions, testing::ValuesIn(kFaces));

// Smaller than the page.
#define SMALL "[SetBgImage \"SMALL.YMG\", 0]"
// SMALL is 700 by 400 on a page of 1280 by 720, so what lies beside it is seen too. -290, -160
// puts it in the middle: (1280 - 700) / 2 = 290 and (720 - 400) / 2 = 160, negative because
// positive values move the picture left and up.
constexpr const char* kBackgrounds[] = {
    SMALL "[BgFilter 3, 0, 0, 0, 0]",
    SMALL "[BgFilter 2, 1, 1, 1, 0]",
    SMALL "[BgBlur 6, 0]",
    SMALL "[SetBgPosition -290, -160, 0]",
    SMALL "[SetBgPosition -290, -160, 0][SetBgColorValue 0x804020, 0]",
    SMALL "[BgZoom \"1.5\", 300, 200, 400, \"\", 0]",
    SMALL "[BgZoom \"0.5\", 300, 200, 400, \"\", 0][SetBgColorValue 0x804020, 0]",
    SMALL "[BgRot 40, \"1.3\", 100, 0, 400, \"\", 0]",
    SMALL "[BgBlurA 500, 300, \"1\", \"0\", \"0.7\", \"0.1\", 400, 100, \"\", 0, 0]",
    SMALL "[BgPanime \"400 c\", 400, 0, 0, 0, 0, -1]",
    SMALL "[BgPanime \"400 c\", 400, 1, 1, 0, 0, -1]",
    SMALL "[BgOverlay 0, 0, 0][BgZoom \"1.5\", 300, 200, 400, \"\", 0]",
};
INSTANTIATE_TEST_SUITE_P(SmallBackgrounds, SceneMotions, testing::ValuesIn(kBackgrounds));

}  // namespace
}  // namespace vn
