// Controls and animations as scripts make and use them.
#include "gamekit/anime.h"
#include "gamekit/layout.h"
#include "gamekit/picture.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/widgets/frame_animation.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

// Scripts find pictures of 12 frames: 10 pixels each, or in "tall.bmp" below each other.
struct ControlCommands : testing::Test {
  ControlCommands() {
    game.make("x", "");
    // One surface serves for both pictures; Create gives it the new size before it is filled and
    // saved.
    DibSurface picture;
    for (const auto& [name, size] : {std::pair{"wide.bmp", Size{120, 10}}, {"tall.bmp", Size{10, 120}}}) {
      picture.Create(size.width, size.height, 32, kPlainSurface);
      picture.FillArgb(0xFF102030);
      EXPECT_EQ(picture.SaveImage(game.images, name, 0), 0);
    }
  }
  // What `script` leaves in retNvsExp. It finds a canvas, a font and a surface.
  int32_t run(const std::string& script) {
    // These lines go in front of each test's script. The font's handle arrives in retNvsExp, which
    // is cleared afterwards so that answers can be collected from 0.
    game.add("MAIN", R"(
      local canvas
      local font
      local image
      local made
      font = retNvsExp
      retNvsExp = 0
      canvas = CreateOverlayCanvas(640, 480, 32, 3)
      image = CreateSurfaceFromImage("wide.bmp", 0)
      SetScreenImage(canvas)
      SetControlCanvas(canvas)
    )" + script);
    EXPECT_EQ(game.restart(), 0);
    auto font = std::make_unique<GlyphFont>(game.platform->fonts());
    font->SetFont(16, false, false, sjis("ＭＳ ゴシック"));
    // The script takes the handle with its first statement, so it has to be written between
    // restart and play.
    game.world->memory.setWord(game.game->scripts.engineVariable(EngineVariable::kRetNvsExp),
                               game.game->screen.fonts.Create(std::move(font)));
    // Anything but a regular end, such as an error in the script, fails here before the result is
    // looked at.
    EXPECT_EQ(game.play(), ScriptEngine::kEnded);
    return game.result();
  }
  template <class T>
  T& child(size_t i) {
    // A wrong index or a control of another kind throws, so a mistake ends the test with an
    // exception instead of reading foreign memory.
    return dynamic_cast<T&>(*game.game->controls.children().at(i));
  }
  static Rect placeOf(const UiObject& object) {
    return Rect::at(object.GetX(), object.GetY(), object.GetWidth(), object.GetHeight());
  }
  GameFixture game;
};

TEST_F(ControlCommands, WindowsBorrowPictures) {
  // The call answers 0, so what remains is the width: the window shows the borrowed surface, 60
  // wide, and not one of its own size, 90.
  EXPECT_EQ(run(R"(
    local window = CreateWindow(0, 0, 90, 40, font)
    retNvsExp = PrepareWindowSurface(window, CreateSurface(60, 30, 32), 0, -1, 1) * 1000 +
                GetWidth(GetDisplayObjectSurface(window, 0))
  )"),
            60);
}

TEST_F(ControlCommands, MakeEveryKind) {
  // The function gives 1 for each control that could be made, so 11 means that none of the eleven
  // calls returned 0.
  EXPECT_EQ(run(R"(
    function add(control) {
      AddControl(control, -1)
      return control != 0
    }
    retNvsExp = add(CreateTextSprite(1, 2, 0, 0, 1, "abcd", font, 5))
    retNvsExp += add(CreateSurfaceSprite(3, 4, "wide.bmp", 0, 1, 2, -1, -1, 6))
    retNvsExp += add(CreateImageRefSprite(5, 6, image))
    made = CreateWidgetObject(7, 8, "wide.bmp", 2)
    retNvsExp += add(made)
    retNvsExp += add(CreateWidgetFromSurface(9, 10, image, 2, 0, made, 2, 7))
    retNvsExp += add(CreatePushButton(11, 12, 30, 40, 0, -1, -1, 8))
    retNvsExp += add(CreateSurfaceImageWidget(13, 14, 0))
    retNvsExp += add(CreateSurfaceImageWidgetEx(15, 16, 1, 2, "wide.bmp", 2, 3, 0, 0, 0, 0, 0, 0, 0, 2, -1, -1))
    retNvsExp += add(CreateHotSpot(17, 18, 30, 40, -2, -2, 1, 1))
    retNvsExp += add(CreateListContainer(19, 20, font, -3, 100, "tall.bmp", 1, 1, 60, 119, 20, 2, "wide.bmp", 4, 9))
    retNvsExp += add(CreateWidgetKind10("wide.bmp", 255, 21, 22, 1))
  )"),
            11)
      << game.log;
  struct Expected {
    UiKind kind;
    Rect place;
    uint32_t priority;
  };
  // Eleven calls lead to fourteen children: the first scroll bar stands between two arrows, and
  // the list brings a bar of its own. That bar begins at 19 + 100 = 119, and it takes over the
  // list's priority 9. Toggle buttons are a quarter of the 120 pixels wide, as the picture holds
  // their states side by side.
  const Expected expected[] = {
      {UiKind::kSurfaceSprite, Rect::at(1, 2, 40, 24), 5},   {UiKind::kSurfaceSprite, Rect::at(3, 4, 40, 10), 6},
      {UiKind::kSurfaceSprite, Rect::at(5, 6, 40, 10), 0},   {UiKind::kToggleButton, Rect::at(7, 8, 30, 10), 0},
      {UiKind::kToggleButton, Rect::at(9, 10, 30, 10), 7},   {UiKind::kPushButton, Rect::at(11, 12, 30, 40), 8},
      {UiKind::kSurfaceSprite, Rect::at(13, 14, 16, 16), 0},  // an arrow
      {UiKind::kScrollBar, Rect::at(13, 14, 16, 16), 0},     {UiKind::kSurfaceSprite, Rect::at(45, 14, 16, 16), 0},
      {UiKind::kScrollBar, Rect::at(15, 16, 3, 3), 0},       {UiKind::kHotSpot, Rect::at(17, 18, 30, 40), 0},
      {UiKind::kCheckListBox, Rect::at(19, 20, 130, 56), 9}, {UiKind::kScrollBar, Rect::at(119, 20, 2, 60), 9},
      {UiKind::kAreaMap, Rect::at(21, 22, 120, 10), 0}};
  ASSERT_EQ(game.game->controls.children().size(), std::size(expected));
  for (size_t i = 0; i < std::size(expected); ++i) {
    const UiObject& made = *game.game->controls.children()[i];
    EXPECT_EQ(made.GetType(), expected[i].kind) << i;
    EXPECT_EQ(placeOf(made), expected[i].place) << i;
    EXPECT_EQ(made.GetPriority(), expected[i].priority) << i;
  }
  // The middle of the spot: 17 + 30 / 2 and 18 + 40 / 2.
  EXPECT_EQ(child<HotSpot>(10).centre, (Point{32, 38}));
  // The second toggle was made with the first as its partner, so after choosing it the first must
  // not be checked.
  EXPECT_EQ(child<ToggleButton>(4).SelectIndex(1), 0);
  EXPECT_FALSE(child<ToggleButton>(3).IsChecked());
}

TEST_F(ControlCommands, NewControlsTakeTheDefaults) {
  // Defaults take effect when a control is made, so they have to be set before the Create calls.
  // The two SetControlFlag calls answer 0 and then 1, which makes the 1 expected at the end.
  EXPECT_EQ(run(R"(
    SetControlDefaultsA(0x112233, 0x445566)
    SetControlDefaultsB(20, 0xFF000001, 2)
    SetControlDefaultsC(30, 3, 4)
    SetControlDefaultsD(1, 7)
    SetControlDefaultsE(5, 6, 8, 0)
    SetControlSetting(77)
    retNvsExp = SetControlFlag(1) * 10 + SetControlFlag(0)
    AddControl(CreateTextSprite(0, 0, 20, 20, 0, "x", font, 5), -1)
    AddControl(CreateSurfaceImageWidget(0, 0, 1), -1)
    AddControl(CreateListContainer(0, 0, font, 50, 100, "tall.bmp", 1, 1, 60, 0, 0), -1)
  )"),
            1);
  EXPECT_EQ(child<SurfaceSprite>(0).faceColor, 0x112233u);
  // The number given to SetControlSetting goes to each control made after it.
  EXPECT_EQ(child<SurfaceSprite>(0).GetTag(), 77);
  EXPECT_EQ(game.game->widgets.textEntries.ink, 2u);
  EXPECT_EQ(game.game->widgets.textEntries.compositionColors[1], 4u);
  // The scroll bar went in with its arrows as children 1 to 3, so the bar itself is 2 and the list
  // follows as 4.
  const auto& bar = child<ScrollBar>(2);
  EXPECT_TRUE(bar.clickJumps && bar.lineStep == 7 && bar.pageForwardAction == kActionNextPage);
  auto& list = child<CheckListBox>(4);
  EXPECT_TRUE(list.look.selection == 8 && !list.look.checkNewLines && list.bar().clickJumps);
}

// One digit for each answer.
TEST_F(ControlCommands, ChangeControls) {
  // A note that fails leaves a 0 at its place among the digits, so 110111111 would point to the
  // third. At first gone and other hold the same handle. Deleting through gone clears that
  // variable alone; a second try finds 0 and gives 1, while other still holds the old number and
  // gives 2. A hidden control refuses the focus with 3. The focused one is what GetControlValueA
  // returns, and disabling it takes the focus away, hence the 0 in the last note.
  EXPECT_EQ(run(R"(
    function note(right) { retNvsExp = retNvsExp * 10 + right }
    local gone
    local other
    made = CreatePushButton(10, 20, 30, 40, 0x80000001, -1, -1, 5)
    other = CreateHotSpot(0, 0, 9, 9)
    gone = other
    note(DeleteGraphicObject(&gone) == 0 and gone == 0 and DeleteGraphicObject(&gone) == 1)
    note(DeleteGraphicObject(&other) == 2 and other != 0 and SetControlId(other, 5) == 0 and AddControl(other, 0) == -1)
    note(AddControl(made, -1) == 0 and AddControl(made, -1) == 2 and SetControlId(made, 5) == 1)
    note(IsControlVisible(made) and SetControlVisible(made, 0) == 1 and IsControlVisible(made) == 0)
    note(SetControlFocus(made) == 3 and SetControlVisible(made, 1) and SetControlFocus(made) == 0)
    note(GetControlValueA() == made and GetControlValueB() == 0 and GetControlEvent() == -1)
    note(GetControlValueC(made) == 30 and GetControlValueD(made) == 40 and SetControlPosition(made, 1, 2) == 0)
    note(SetControlEnabled(made, 0) == 1 and SetControlEnabled(made, 0) == 0 and IsControlEnabled(made) == 0)
    note(SetControlNotifyValues(made, 1, 2, 3) == 0 and GetControlValueA() == 0)
  )"),
            111111111);
  // Of 100 units 20 are in view, so the scroll value can reach 80: asking for 200 gives 80.
  // Objects of the wrong kind, such as the image passed here, and the handle 0 are answered with a
  // code and don't stop the script. Adding a control twice and removing it twice must also give a
  // different answer the second time. Of the help entries, 4 is accepted for a picture made with
  // 5, while 5 with 1 gives 2 and a -1 gives 3.
  EXPECT_EQ(run(R"(
    function note(right) { retNvsExp = retNvsExp * 10 + right }
    local value
    local most
    made = CreateSurfaceImageWidget(10, 20, 1)
    note(SetImageWidgetContent(made, 232, 100, 20, 40) == 0 and SetImageWidgetContent(image, 9, 9, 9, 9) == -1)
    note(GetImageWidgetValues(made, &value, &most) == 1 and value == 40 and most == 80)
    note(GetImageWidgetValues(0, &value, 0) == 0 and value == 0 and SetDisplayObjectState(made, 200) == 0)
    note(GetDisplayObjectState(made) == 80 and AddControl(made, -1) == 0 and AddControl(made, -1) == -1)
    note(RemoveControl(made) == 1 and RemoveControl(made) == 0 and GetDisplayObjectSprite(made, 0) == 0)
    made = CreateWidgetFromSurface(0, 0, image, 2)
    note(SetWidgetObjectContent(made, 1) == 2 and GetWidgetObjectValue(made) == 0 and SetWidgetObjectContent(0, 1) == -1)
    note(GetDisplayObjectSurface(made, 0) == image and SetDisplayObjectFlag(made, 1) == 0 and SetDisplayObjectOption(made, 1) == 0)
    made = CreateWidgetKind10("wide.bmp", 5, 0, 0, 1)
    note(SetKind10Entry(made, 4, 0, "help") == 0 and SetKind10Entry(made, 5, 1, 0) == 2 and SetKind10Entry(made, 5, -1, "help") == 3)
    note(SetKind10Entry(image, 4, 0, 0) == 1 and SetDisplayObjectFlag(made, 1) == -1 and SetCursorKind(7) == 0)
  )"),
            111111111);
  // The list has entries 0 and 1, so changing the text of 2 is refused with 2. Nothing is selected
  // at first, which reads as -1. A second SaveControls without a restore between them gives 1, and
  // RestoreControls then gives 0. The handle of the list is used once more after the deletion by
  // owner, where it must count 0 entries rather than fail.
  EXPECT_EQ(run(R"(
    function note(right) { retNvsExp = retNvsExp * 10 + right }
    made = CreateListContainer(0, 0, font, -2, 100, "tall.bmp", 1, 1, 60, 100, 0, 2, "wide.bmp", 4, 5)
    note(SetListEntry(made, "one", 0, 0) == 0 and SetListEntry(made, "two", 0, 1) == 0 and GetListCount(made) == 2)
    note(ListOp(made, 1) == 1 and SetListText(made, 1, 0, 1) == 0 and ListOp(made, 1) == 0 and SetListText(made, 2, 0, 1) == 2)
    note(GetDisplayObjectState(made) == -1 and SetDisplayObjectState(made, 1) == 0 and GetDisplayObjectState(made) == 1)
    note(RedrawList(made, 0) == 1 and RedrawList(made, 1) == 1 and SetListEntry(0, "one", 0, 0) == -1 and GetListCount(image) == 0)
    note(AddControl(made, 0) == 0 and SaveControls() == 0 and SaveControls() == 1 and RestoreControls() == 0)
    RemoveAllControls()
    SetControlSetting(9)
    CreateHotSpot(0, 0, 9, 9)
    DeleteGraphicObjectsByOwner(9, 1)
    note(GetListCount(made) == 0)
  )"),
            111111);
  EXPECT_EQ(game.game->widgets.size(), 1u);
}

TEST_F(ControlCommands, LayoutsTellWhatTheyMade) {
  // Tells the layout maker that each picture is 120 by 10, also tall.bmp, which is really 10 by
  // 120. The width of 10 that the script reads back can therefore only come from the picture
  // itself.
  const auto sizeOf = [](const std::string&) { return Size{120, 10}; };
  const auto layout = [&](const char* name, const char* source) {
    game.make(name, std::string(asText(gamekit::makeLayout(source, sizeOf))));
  };
  layout("A.GMP", "picture wide.bmp 1 2\npicture tall.bmp 3 4\npicture wide.bmp 5 6 hidden");
  // The button and the two radios use the same picture of 120 pixels as four frames, which makes
  // each 30 wide.
  layout("B.GMP", "button wide.bmp 1 2 disabled\nradio wide.bmp 3 4\nradio wide.bmp 5 6");
  // Variables whose address is passed get the answers, and a 0 in place of an address skips that
  // one. In set A a start of -5 still fills all three places, while in set B a start of 3, one
  // past the last control, gives 0. The image is not a canvas, so loading a layout onto it gives
  // -2. Set A is cleared and must count 0 before set B is loaded.
  EXPECT_EQ(run(R"(
    function note(right) { retNvsExp = retNvsExp * 10 + right }
    local images[3]
    local widths[3]
    local sprite
    local frames
    note(LoadResourceSetA(canvas, "A.GMP", 5, 0, 0) == 0 and GetResourceSetACount() == 3)
    note(GetResourceSetAEntry(1, 0, &sprite, 0, 0, &frames) == 1 and frames == 1 and GetResourceSetAEntry(3) == 0)
    note(GetResourceSetAEntries(-5, 0, images, 0, widths, 0, 0) == 1 and widths[0] == 120 and widths[1] == 10)
    note(GetWidth(images[2]) == 120 and GetResourceSetAEntries(7, 0, images) == 1)
    ClearResourceSetA()
    note(GetResourceSetACount() == 0 and LoadResourceSetA(image, "A.GMP", 5, 0, 0) == -2)
    note(LoadResourceSetB("B.GMP", 50, 5, 0) == 0 and GetResourceSetBCount() == 3)
    note(GetResourceSetBEntry(0, &sprite, 0, 0, &frames) == 1 and frames == 4 and GetControlValueC(sprite) == 30)
    note(GetResourceSetBEntries(1, 9, images, widths) == 1 and widths[1] == 30 and SetWidgetObjectContent(images[0], 1) == 0)
    note(GetResourceSetBEntries(3, 0, images) == 0)
  )"),
            111111111)
      << game.log;
  // Controls are numbered on from the 50 given to the load, so the third has 52.
  EXPECT_EQ(game.game->controls.children().at(2)->GetId(), 52);
}

TEST_F(ControlCommands, AnyControlMayBeAMessageWindow) {
  EXPECT_EQ(run("made = CreatePushButton(0, 0, 20, 20)\nretNvsExp = IsNotExtendedWindow(made)"), 1);
  // Asking this of a push button is no mistake of the script, so the log may not mention the call.
  EXPECT_EQ(game.log.find("IsNotExtendedWindow"), game.log.npos) << game.log;
}

TEST_F(ControlCommands, LayoutsNeedACanvas) {
  game.make("B.GMP", std::string(asText(gamekit::makeLayout("button wide.bmp 1 2", [](auto&) {
              return Size{120, 10};
            }))));
  // The canvas was set for the controls and then destroyed, so the layout has nowhere to go and
  // loading must give something other than 0.
  EXPECT_NE(run("DestroyObject(&canvas)\nretNvsExp = LoadResourceSetB(\"B.GMP\", 50)"), 0);
  // The message has to name the command that the script must call first.
  EXPECT_NE(game.log.find("SetControlCanvas"), game.log.npos);
}

TEST_F(ControlCommands, AnimationsPlayAndEndWithTheirData) {
  // The lowest byte of each pixel is the first letter of the name, so pictures of different names
  // differ in colour. A picture of 4 by 4 needs the 16 pixels.
  const auto pictureOf = [](const std::string& name) {
    return gamekit::packPicture({4, 4, std::vector<uint32_t>(16, 0xFF000000u | name[0])});
  };
  const auto make = [&](const char* name, const Bytes& data) { game.make(name, std::string(asText(data))); };
  // The empty line parts the frames into two sequences, 0 and 1, so a script that asks for
  // sequence 2 gets no task.
  make("A.YNG", gamekit::makeAnimation("1 32\n2 32 1 2\n\n3 32", pictureOf));
  make("A.YND", gamekit::makeNamedAnimation("1 32\nmark 1\n2 32\n\n3 32\n1 32", pictureOf));
  // Each yield is one turn of the game, so pass lets an animation go on for a number of turns.
  // Stopping gives -2 once a task is over and -1 for no task. Reloading or deleting a set must end
  // the animations that play from it, or they would go on with pictures that are gone; both times
  // a task started just before therefore answers -2. The two file kinds can't stand in for each
  // other: CreateImageSet gives 0 for A.YND, and ReloadImageSetData gives 2 for A.YNG.
  EXPECT_EQ(run(R"(
    function note(right) { retNvsExp = retNvsExp * 10 + right }
    function pass(frames) {
      while frames > 0 {
        frames -= 1
        yield
      }
    }
    local set
    local task
    set = CreateImageSet("A.YNG", 0)
    task = StartImageSetAnimation(canvas, set, 0, -1, 5, 100, 50, 1, 1, 0)
    note(set != 0 and CreateImageSet("A.YND", 0) == 0 and IsTaskRunning(task) and GetImageSetAnimationFrame(task) == 0)
    pass(3)
    note(GetImageSetAnimationFrame(task) == 1 and StartImageSetAnimation(canvas, set, 2, 0) == 0)
    note(StopImageSetAnimationAt(task, 1, 0) == -4 and StopImageSetAnimationAt(task, 0, 0) == 0)
    pass(3)
    note(GetImageSetAnimationFrame(task) == 3)
    pass(9)
    note(StopImageSetAnimationAt(task, 0, 0) == -2 and StopImageSetAnimationAt(0, 0, 0) == -1)
    task = StartImageSetAnimation(canvas, set, 0, -1)
    note(ReloadImageSet(set, "A.YNG", 1) == 0 and ReloadImageSet(0, "A.YNG", 1) == -2 and StopImageSetAnimationAt(task, 0, 0) == -2)
    task = StartImageSetAnimation(canvas, set, 0, -1)
    note(DeleteImageSet(&set) == 0 and set == 0 and DeleteImageSet(&set) == 1 and StopImageSetAnimationAt(task, 0, 0) == -2)
    set = CreateImageSetData("A.YND")
    note(GetImageSetDataInfo(set, 0) == 4 and GetImageSetDataInfo(set, 2) == 2 and GetImageSetDataInfo(set, 3) == 2)
    note(GetImageSetDataInfo(set, 4) == 0 and ReloadImageSetData(set, "A.YNG") == 2 and DeleteImageSetData(&set) == 0)
  )"),
            111111111)
      << game.log;
}

TEST_F(ControlCommands, StripsAreDrawnIntoSurfaces) {
  // The strip first draws at 20 and is then moved to 40 by the reset. Both the reset and the
  // deletion of a strip must end the reveal that runs on it, which the script sees one yield
  // later. The surface is handed back only when the six notes are 1; otherwise the digits stay in
  // the result.
  run(R"(
    function note(right) { retNvsExp = retNvsExp * 10 + right }
    local strip
    local target
    local task
    target = CreateSurface(50, 50, 32, 0)
    strip = CreateListedRecord("wide.bmp", 12, 32, 0, target, 20, 0, 0, 2, 0, 0, -1)
    note(strip != 0 and CreateListedRecord("wide.bmp", 12, 32, 0, 0, 20, 0, 0, 0) == 1 and GetWidth(GetObjectImage(strip)) == 120)
    task = StartTextReveal(strip, 1, 0, 0, 0)
    yield
    yield
    note(ResetListedRecord(strip, "wide.bmp", 12, 32, 0, target, 40, 0) == 0)
    yield
    note(IsTaskRunning(task) == 0)
    note(StartSoundLevelAnimation(strip, 0) == 0)
    task = StartTextReveal(strip, 0, 0, 0, 0)
    note(DeleteListedRecord(&strip) == 0 and StartTextReveal(strip, 0, 0, 0, 0) == 0)
    yield
    note(IsTaskRunning(task) == 0)
    if retNvsExp == 111111 { retNvsExp = target }
  )");
  // If a note failed, the result is a row of digits and no handle, so nothing is found and the
  // message below shows which one it was.
  const auto* target = game.world->handles.find<DibSurface>(static_cast<Handle>(game.result()));
  ASSERT_TRUE(target) << game.result() << game.log;
  std::string seen;
  // Frames are 10 wide, so 25 lies in the first place, from 20 to 29, and 45 in the second, from
  // 40 to 49. The other two points lie where nothing was drawn.
  for (const int32_t x : {15, 25, 35, 45}) seen += target->GetPixel(x, 5) ? 'x' : '-';
  EXPECT_EQ(seen, "---x");  // at the first place the strip has put back what was there
}

}  // namespace
}  // namespace vn
