// What scripts and screens do to controls of any kind, to sprites and to tasks that they hold by handle.
#include "objects/compositor/canvas_objects.h"
#include "scenario/engine/display_tasks.h"
#include "scenario/engine/place_sprite.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

// Gives the tests a canvas with a stage for the controls, a font 24 pixels high and a strip of 120
// by 10 pixels in one opaque colour. The members are initialised in the order they are declared,
// so game has to stand before widgets and font, which take parts of it.
struct DisplayObjects : testing::Test {
  DisplayObjects() {
    canvas.Create(640, 480, 32, kWithStage);
    widgets.SetStage(canvas.GetStage());
    font.SetFont(24, false, false, sjis("ＭＳ ゴシック"));
    strip.Create(120, 10, 32, kPlainSurface);
    strip.FillArgb(0xFF102030);
  }
  // Wraps one value as the argument list that SetContent reads, the way a script's call would
  // deliver it.
  Args value(ArgValue what) { return {*game.world, {what}}; }

  GameFixture game;
  GraphicObjectFactory& widgets = game.game->widgets;
  SceneOverlayCanvas canvas;
  GlyphFont font{game.platform->fonts()};
  DibSurface strip;
};

TEST_F(DisplayObjects, WindowsWriteTextLineByLine) {
  UiWindow* window = widgets.CreateUiWindow({300, 100}, {0, 0}, &font, nullptr, {}, 5);
  ASSERT_TRUE(window);
  const Point first = window->pen();
  // Starts a new page, writes the text and gives the pen's place in columns and lines. A column is
  // 12 pixels, half the font's 24, so a full-width character counts 2 and a Latin letter 1.
  const auto write = [&](const char* text) {
    window->NewPage(true);
    EXPECT_EQ(window->SetContent(value(sjis(text))), 0);
    return Point{(window->pen().x - first.x) / 12, (window->pen().y - first.y) / window->lineHeight()};
  };
  EXPECT_EQ(write(""), (Point{0, 0}));
  EXPECT_EQ(write("あいう\r\nえお\nか"), (Point{2, 2}));
  EXPECT_EQ(write("あ\n\rかa"), (Point{3, 2}));
  EXPECT_EQ(write("あ\n\n\n\n\nかきく"), (Point{0, 2}));  // only three lines fit
  EXPECT_EQ(window->SetContent(value("\x82")), 0);        // half a character
  EXPECT_EQ(window->SetContent(value(0)), 0);
}

TEST_F(DisplayObjects, EachKindAnswersForItself) {
  SurfaceSprite* picture = widgets.CreateImageRefSprite(&strip, {}, {}, 5);
  ToggleButton* box = widgets.CreateWidgetObjectFromImage(&strip, {}, {}, 5);
  UiWindow* window = widgets.CreateUiWindow({300, 100}, {0, 0}, &font, nullptr, {}, 5);
  HotSpot* spot = widgets.CreateHotSpot({0, 0, 9, 9}, {}, true, true);

  // A picture has a single sprite and gives it for whatever index is asked, here 7.
  EXPECT_EQ(picture->GetSprite(7), &picture->sprite());
  EXPECT_EQ(box->GetPicture(0), &strip);
  EXPECT_EQ(window->GetSprite(0)->image(), window->GetPicture(0));

  EXPECT_EQ(box->GetContent(), 0);
  // The box keeps only on or off: 5 is stored and reported as 1.
  EXPECT_EQ(box->SetContent(value(5)), 1);
  EXPECT_EQ(box->GetContent(), 1);
  // A kind without content answers with kNoSuchThing, which is apart from the 0 and 1 that a box
  // gives.
  EXPECT_EQ(picture->SetContent(value(1)), UiObject::kNoSuchThing);

  EXPECT_TRUE(picture->SetRectHitTest(true));
  EXPECT_TRUE(picture->rectHitTest);
  EXPECT_FALSE(window->SetRectHitTest(true));

  EXPECT_TRUE(window->SetLocked(true));
  EXPECT_TRUE(window->locked());
  EXPECT_TRUE(box->SetLocked(true));
  // A locked box is no longer hit, even at a point inside its picture.
  EXPECT_FALSE(box->HitTest(1, 1));
  EXPECT_FALSE(picture->SetLocked(true));
  EXPECT_EQ(spot->GetSprite(0), nullptr);
}

TEST_F(DisplayObjects, MenusAreReachedByChoice) {
  ChoiceMenu* menu = widgets.CreateChoiceMenu(10, 240, {200, 30}, 4, &font, 5);
  ASSERT_TRUE(menu);
  // Without a header and with a footer of 12 pixels, the special indexes can be told apart: the
  // header's has to give nothing, the footer's a sprite.
  menu->SetItemSize({200, 30}, 0, 12);  // a footer alone
  for (const char* text : {"one", "two"}) {
    ChoiceItem item;
    item.text = text;
    ASSERT_EQ(menu->AddItem(item), 0);
  }
  // Two items take the indexes 0 and 1, so 2, the first behind them, reaches the footer.
  Sprite* const footer = menu->GetSprite(2);
  ASSERT_TRUE(footer);
  struct Case {
    int32_t index;
    Sprite* sprite;
    DibSurface* surface;
  };
  // Index -1 is the absent header and -2 the footer, which has a sprite but gives no picture under
  // that number. Any index behind the items, such as 9, gives the footer with its picture.
  const Case cases[] = {{1, menu->GetSprite(1), menu->GetPicture(1)},
                        {-1, nullptr, nullptr},
                        {-2, footer, nullptr},
                        {-3, nullptr, nullptr},
                        {9, footer, footer->image()}};
  for (const Case& each : cases) {
    EXPECT_EQ(menu->GetSprite(each.index), each.sprite) << each.index;
    EXPECT_EQ(menu->GetPicture(each.index), each.surface) << each.index;
  }

  game.game->controls.AddChild(menu);
  // Nothing is chosen yet, so the content is -1; once a part has the focus its index is the
  // content.
  EXPECT_EQ(menu->GetContent(), -1);
  menu->FocusPart(1);
  EXPECT_EQ(menu->GetContent(), 1);
  EXPECT_TRUE(menu->SetLocked(true));
  EXPECT_TRUE(menu->locked());
}

TEST_F(DisplayObjects, SpritesGetTheirPlace) {
  Sprite sprite;
  // Stands for the script's current owner number, which PlaceSprite has to carry into the draw
  // list; it is looked up there further down.
  game.game->screen.spriteOwner = 77;
  EXPECT_EQ(PlaceSprite(*game.game, nullptr, &strip, {}), 1);
  EXPECT_EQ(PlaceSprite(*game.game, &sprite, nullptr, {}), 1);
  // The strip is 120 pixels wide, so a part that starts at 500 lies wholly outside and is refused
  // with 3.
  EXPECT_EQ(PlaceSprite(*game.game, &sprite, &strip, {.part = Rect{500, 0, 600, 9}}), 3);

  // The part from 20 to 50 gives a sprite 30 wide at (3, 4). No priority is named, so the sprite
  // is prepared without entering a list.
  EXPECT_EQ(PlaceSprite(*game.game, &sprite, &strip, {.at = {3, 4}, .part = Rect{20, 0, 50, 10}, .visible = false}), 0);
  EXPECT_EQ(sprite.GetDestRect(), Rect::at(3, 4, 30, 10));
  EXPECT_FALSE(sprite.IsVisible());
  EXPECT_EQ(sprite.list(), nullptr);

  // The 4 is about the missing list alone: the picture has been set by then, and the caller is
  // left with a sprite that is half placed.
  EXPECT_EQ(PlaceSprite(*game.game, &sprite, &strip, {.priority = 9}), 4);  // there is no screen yet
  EXPECT_EQ(sprite.image(), &strip);
  game.display.SetScreenImage(&canvas);
  EXPECT_EQ(PlaceSprite(*game.game, &sprite, &strip, {.blendMethod = 2, .opacity = 40, .priority = 9}), 0);
  EXPECT_EQ(sprite.GetOpacity(), 40);
  const DrawListEntry* entry = canvas.GetStage()->mainList.find(&sprite);
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->priority, 9u);
  EXPECT_EQ(entry->userValue, 77);

  DrawStage other;
  DrawList over;
  Sprite second;
  // The given stage is used instead of the screen's, but it has no second list until
  // SetSecondList, so the same call fails first and succeeds afterwards.
  EXPECT_EQ(PlaceSprite(*game.game, &second, &strip, {.priority = 0, .secondList = true, .stage = &other}), 4);
  other.SetSecondList(&over);
  EXPECT_EQ(PlaceSprite(*game.game, &second, &strip, {.priority = 0, .secondList = true, .stage = &other}), 0);
  EXPECT_EQ(second.list(), &over);
}

TEST_F(DisplayObjects, SpritesShowFiles) {
  game.make("x", "");
  ASSERT_EQ(strip.SaveImage(game.images, "strip.bmp", 0), 0);
  Sprite sprite;
  DibSurface surface;
  // The optional point names the pixel whose colour becomes the key; without it the surface stays
  // without one.
  const auto place = [&](const char* name, std::optional<Point> key) {
    return PlaceSpriteFromFile(*game.game, &sprite, &surface, name, key, {});
  };
  EXPECT_EQ(place("missing.bmp", {}), 2);
  EXPECT_EQ(place("strip.bmp", {}), 0);
  EXPECT_EQ(sprite.Width(), 120);
  EXPECT_EQ(surface.GetColorKey(), kNoColorKey);
  EXPECT_EQ(place("strip.bmp", Point{0, 0}), 0);
  // The strip has a single colour, so its corner gives 0x102030; the mask leaves out the topmost
  // byte.
  EXPECT_EQ(surface.GetColorKey() & 0xFFFFFF, 0x102030u);
}

TEST_F(DisplayObjects, TasksEndByTheirHandle) {
  struct Task : TimedTask {
    explicit Task(int& count) : ends(count) {}
    bool Update(uint32_t) override { return false; }
    void Finish() override { ++ends; }
    // A reference to the test's counter, since the task itself may be gone when the count is read.
    int& ends;
  };
  int ends = 0;
  auto made = std::make_unique<Task>(ends);
  ScriptMemory& memory = game.world->memory;
  // The handle has to be taken while the test still holds the task, because the pointer is moved
  // into the task list below.
  const Handle handle = game.world->handles.handleOf(made.get(), Family::kTask);
  const Out variable(memory, memory.allocate(4));
  game.frameTasks.Add(std::move(made));
  EXPECT_TRUE(IsDisplayTaskListed(*game.game, handle));

  // The first round ends the task at once, before the next frame. The second repeats the call with
  // the stale handle: it reports false, sets the variable to 0 all the same, and Finish is not
  // called again.
  for (const bool removed : {true, false}) {
    variable.set(static_cast<int32_t>(handle));
    EXPECT_EQ(RemoveDisplayTask(*game.game, variable), removed);
    EXPECT_EQ(variable.get(), 0);
    EXPECT_EQ(ends, 1);
    game.RunFrame();
    EXPECT_FALSE(IsDisplayTaskListed(*game.game, handle));
  }
  // An Out without a variable behind it is no task either.
  EXPECT_FALSE(RemoveDisplayTask(*game.game, Out()));
}

}  // namespace
}  // namespace vn
