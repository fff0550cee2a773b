// Somebody plays by chance. Half a second after anything on the screen has changed, each press does what he sees there,
// whatever he has done before. Only choices, buttons and questions wait for whoever presses more than three times a
// second.
#include "app/program_fixture.h"
#include "display/pictures.h"
#include "gamekit/new_game_scripts.h"
#include "gamekit/window_pictures.h"
#include "objects/windows/choice_menu.h"
#include "platform/encoding.h"
#include "platform/threads.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"

namespace vn {
namespace {

// The loop has no exit of its own, so the three scenes repeat until play() quits the program at
// its end time.
constexpr char kMain[] = R"(
shared began
SetNvsVariableLink(1, &saveScreen)
SetNvsVariableLink(2, &loaded)
SetAppSetting(8, 1)
SetAppSetting(9, 1)
SetAppSetting(10, 1)
while 1 {  // one scene after the other begins from here, not by a jump
  NvsStartFrame(0, 0, 0)
  NvsRunScript(0, "STREET")
  NvsRunScript(0, "ROAD")
  NvsRunScript(0, "HOUSE")
}
)";

constexpr char kStreet[] = R"(
雨が降っている。

傘はない。

? 走る
? 歩く
? 待つ

もう暗い。
)";

// As many pages as he turns in six seconds, or as fly by.
constexpr char kRoad[] = R"(
[script began = GetTime()]
*on
一歩すすむ。

もう一歩すすむ。

[if GetTime() - began < 6000]
[Jump "on"]
[end]
)";

constexpr char kHouse[] = R"(
家に着いた。

[script call "ROOM"]

[Wait 300]
だれもいない。

? ねむる
? 本を読む
)";

// Messages, a lamp whose two switches take turns at one place, and a door that asks.
constexpr char kRoom[] = R"(
const LAMP = 300
const DOOR = 400
local behind = GetScreenImage()
local screen = CreateOverlayCanvas(1280, 720, 32, 2)
local font = CreateGlyphFont("ＭＳ ゴシック", 28)
local window
local lamp
local door
local turns = 0
local messages = 0
local event

SaveControls()
SetControlCanvas(screen)
SetScreenImage(screen)
window = CreateExtendedWindow(140, 520, 1000, 160, font)
say(message("暗い。$"))
say(message("明かりはどこだろう。$"))
lamp = button(300, LAMP)
door = button(600, DOOR)
while turns < 6 {
  frame()
  event = GetControlEvent()
  if event >= LAMP and event < DOOR {
    turns += 1
    DeleteGraphicObject(&lamp)
    lamp = button(300, LAMP + turns)
    if turns mod 3 == 0 {
      SetControlVisible(lamp, 0)
      SetControlVisible(door, 0)
      say(message("明るくなった。$"))
      SetControlVisible(lamp, 1)
      SetControlVisible(door, 1)
    }
  }
  if event == DOOR {
    turns += 1
    if SystemService(7, 2, "出ますか？", -1, -1, 1, screen) == 1 { turns = 6 }
  }
}
SetControlVisible(lamp, 0)
SetControlVisible(door, 0)
say(message("外へ出た。$"))
RemoveAllControls()
DeleteGraphicObject(&lamp)
DeleteGraphicObject(&door)
DeleteGraphicObject(&window)
RestoreControls()
SetScreenImage(behind)
SetControlCanvas(behind)
DestroyFont(&font)

function frame() {
  yield
  ProcessControlInput()
}
function say(text) {
  messages += 1
  SetMessageText(text)
  ExtendedWindowOpA(window, 1)
  frame()
  while GetExtendedWindowValueA(window) < 3 {
    retNvsExp = 1000 + 10 * messages + GetExtendedWindowValueA(window)  // so that others know what stands there
    frame()
  }
  retNvsExp = 0
}
function button(x, id) {
  local made = CreatePushButton(x, 300, 200, 60, 0x00FFFFFF, 0x30FFFFFF, 0x50FFFFFF, 0)
  SetControlId(made, id)
  AddControl(made, -1)
  return made
}
)";

// As the scripts number their buttons, and tell of the message that stands there.
constexpr int32_t kBack = 200, kFirstOfRoom = 300;
// say() in the room script publishes 1000 + 10 * message + window state while a message stands,
// and 0 afterwards. The second message in state 1 gives 1021. A room shows at most five messages,
// so the codes stay far below the upper limit of 2000 in isSaid().
constexpr uint32_t kSaid = 1000;

// Plays by dice and judges each press by one string, sight(), that sums up the screen. pass()
// refreshes that string while time goes by, so press() can tell whether anything changed since the
// press began. A press that should have changed it and did not fills failure, which ends the loops
// in act() and play().
class Player {
 public:
  Player(Program& program, uint32_t seed) : program_(program), dice_(seed) {}

  // Until the time has come, or a press has done nothing. Then he ends the program.
  void play(uint32_t end) {
    // Ended is thrown by pass(), however deep inside an action, so any end of the program before
    // the Quit() below is reported as a failure.
    try {
      // look() runs in here too, so seen_ and since_ are filled before the first press is judged.
      pass(300);
      while (time() < end && failure.empty()) act();
      program_.app->stop.Quit();
    } catch (const Ended&) {
      failure = "the program has ended";
    }
  }
  std::string failure;

 private:
  enum Key : int32_t {
    kEscape = 1,
    kTitle = 20,
    kEnter = 28,
    kControl = 29,
    kAuto = 30,
    kSkip = 31,
    kMenu = 50,
    kHide = 57,
    kRight = 205,
    kDown = 208,
    kHistory = 210
  };
  // Also stands in for the pointer as long as the window reports none, so a click has a position
  // from the start.
  static constexpr Point kBeside{640, 60};
  struct Ended {};

  Game& game() { return *program_.app->game; }
  uint32_t time() const { return program_.platform->time(); }
  Point pointer() const { return program_.platform->window().pointer().value_or(kBeside); }

  // --- What he sees.

  const RunRecord* scene() {  // no other screen lies over it
    // The room script calls SaveControls(), so while it runs this is null although the scene still
    // exists. Callers have to check for null, and the messages of the room are found through
    // isSaid() instead.
    const bool shown = game().scene && game().scene->windows.created() && game().controls.savedCount() == 0;
    return shown ? &game().scene->state.run : nullptr;
  }
  bool skips() { return scene() && (scene()->skipToChoice || scene()->skipPage); }
  bool isSaid() { return said() > kSaid && said() < 2 * kSaid; }
  uint32_t said() { return game().world.memory.word(game().scripts.engineVariable(EngineVariable::kRetNvsExp)); }

  // Two equal strings mean that the player saw no change. Text still being revealed grows the
  // string and so counts as a change. The lamp's id is part of it as well: the new lamp lies at
  // the same place as the old one, but 300 becomes 301.
  std::string sight() {
    // Pages change by themselves here, so the string stays the same until the skipping stops. That
    // makes a stop the only change a press can be credited with.
    if (skips()) return "pages that fly by";
    std::string all = "screen " + std::to_string(game().controls.savedCount()) + ", controls";
    for (const UiObject* control : game().controls.children())
      if (control->IsVisible()) all += " " + std::to_string(control->GetId());
    if (isSaid()) all += ", message " + std::to_string(said());
    if (!scene()) return all;
    const NvsTextWindow& window = game().scene->windows.message();
    if (window.IsVisible()) all += ", " + toUtf8(window.textSoFar()) + (window.revealing() ? "..." : "");
    return all + (scene()->waiting ? ", which waits" : scene()->choosing ? ", and choices" : "");
  }
  void look() {
    // since_ moves only when the string differs, so it tells how long the present sight has stood.
    if (std::string now = sight(); now != seen_) seen_ = std::move(now), since_ = time();
  }
  // Looks after each sleep of 4 ms, which is how exactly since_ can date a change. With 0 it
  // neither sleeps nor looks.
  void pass(uint32_t milliseconds) {
    for (const uint32_t end = time() + milliseconds; time() < end; look()) {
      sleepFor(4);
      if (program_.app->stop.ends()) throw Ended();
    }
  }

  // What can be pressed, and where. Not the scene's bar, the history and the slots: he cannot always see that they have
  // done something. The last item of the menu ends the program.
  struct Answer {
    const UiObject* control;
    Rect place;
  };
  std::vector<Answer> answers() {
    constexpr size_t kItemsOfMenu = 12, kMostOfQuestion = 2;
    std::vector<Answer> all;
    const std::vector<UiObject*> controls = game().controls.children();
    const bool above = game().controls.savedCount() > 0;
    // The menu and the question are told apart only by how many controls lie above the scene:
    // exactly twelve, or at most two. Adding an item to the menu means changing kItemsOfMenu. The
    // room's lamp and door also pass as a question, which does no harm because their ids are
    // accepted anyway.
    const bool isMenu = above && controls.size() == kItemsOfMenu, asks = above && controls.size() <= kMostOfQuestion;
    for (UiObject* control : controls) {
      if (!control->IsVisible() || !control->IsEnabled()) continue;
      const int32_t id = control->GetId();
      if (control->GetType() == UiKind::kChoiceMenu) {
        const auto& choices = static_cast<ChoiceMenu&>(*control);
        Point end;
        // Each item gives one point, and the place is the 200 by 18 area that ends there. An end
        // of (500, 300) gives 300 to 500 across and 291 to 309 down, and point() then aims at
        // (400, 300).
        for (int32_t i = 0; choices.GetItemPointerPos(i, end); ++i)
          all.push_back({control, {end.x - 200, end.y - 9, end.x, end.y + 9}});
      } else if (id >= kFirstOfRoom || id == kBack || asks || (isMenu && control != controls.back())) {
        all.push_back({control, control->GetPlace()});
      }
    }
    return all;
  }

  // --- What he does.

  void put(const WindowEvent& event) { program_.platform->put(event); }
  void tap(int32_t key) {
    put({.kind = WindowEvent::kKeyDown, .code = key});
    pass(dice_.number(20, 90));
    put({.kind = WindowEvent::kKeyUp, .code = key});
  }
  void click(int32_t button) {
    put({.kind = WindowEvent::kButtonDown, .code = button, .position = pointer()});
    pass(dice_.number(20, 90));
    put({.kind = WindowEvent::kButtonUp, .code = button, .position = pointer()});
  }
  // Half a second down, then up to 30 repeats 33 ms apart, like a keyboard's own repetition. The
  // effect of the key is not judged.
  void hold(int32_t key) {
    put({.kind = WindowEvent::kKeyDown, .code = key});
    pass(500);
    for (int32_t left = dice_.number(0, 30); left > 0; --left) {
      put({.kind = WindowEvent::kKeyDown, .code = key, .repeated = true});
      pass(33);
    }
    put({.kind = WindowEvent::kKeyUp, .code = key});
    // The next pause is measured from the release, so an answer given right after a long hold does
    // not count as a slow one.
    pressedAt_ = time();
  }
  // In 15 of 100 cases, or when nothing can be pressed, he points beside the controls, where a
  // click turns the page.
  void point() {
    const std::vector<Answer> all = answers();
    Point to = kBeside;
    if (!all.empty() && dice_.chance(85)) {
      const Rect& place = all[dice_.word() % all.size()].place;
      to = {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    }
    put({.kind = WindowEvent::kPointer, .position = to});
    pass(20);
  }

  void act() {
    constexpr int32_t kKeys[] = {kEscape, kAuto, kHide, kMenu, kHistory, kRight, kDown, kTitle};
    const int32_t what = dice_.number(1, 100);
    // Rolls up to 20 that find no waiting scene fall through to the next branch. A random key
    // therefore has a chance of 5 in 100 while a page waits, and 25 in 100 otherwise.
    if (what <= 20 && scene() && scene()->waiting) {
      tap(kSkip);
      // The wait may end before, during or after the flight of pages. press() judges by what is
      // there at that moment.
      pass(dice_.number(0, 1500));
      press(false);
    } else if (what <= 25) {
      tap(kKeys[dice_.word() % std::size(kKeys)]);
    } else if (what <= 28) {
      click(1);
    } else if (what <= 30) {
      put({.kind = WindowEvent::kWheel, .code = dice_.chance(50) ? 1 : -1});
    } else if (what <= 32) {
      hold(dice_.chance(50) ? kEnter : kControl);
    } else {
      if (dice_.chance(50)) point();
      const bool byKey = dice_.chance(25);
      // One rhythm for the whole series, varied by a tenth: a pause of 60 gives 54 to 66 ms, one
      // of 700 gives 630 to 770.
      const int32_t pause = dice_.number(60, 700);
      // Checking failure here keeps a later press of the series from overwriting the first report.
      for (int32_t left = dice_.number(1, 12); left > 0 && failure.empty(); --left) {
        press(byKey);
        pass(pause * dice_.number(90, 110) / 100);
      }
    }
    pass(dice_.number(0, 700));
  }

  enum class Does { kNothing, kGoesOn, kAnswers };
  // Predicts from the state before the press what it should do. The order of the tests differs for
  // keys and clicks: Return with nothing focused turns a waiting page even if a control is lit
  // under the pointer, while a click first goes to the answer it hits.
  Does whatDoes(bool byKey) {
    const UiContainer& controls = game().controls;
    const UiObject* const focused = controls.focusedChild();
    // Return acts on the focused control once the pointer is parked, and on the hovered one
    // otherwise.
    const UiObject* const lit = game().pointer.parked() ? focused : controls.hoveredChild();
    const bool waits = scene() ? scene()->waiting || skips() : isSaid();
    const bool beside = byKey ? !focused || focused->GetType() == UiKind::kHotSpot
                              : !game().controls.HitTestPlain(pointer().x, pointer().y);
    if (byKey && waits && beside) return Does::kGoesOn;
    for (const auto& [control, place] : answers())
      if (byKey ? control == lit : place.contains(pointer())) return Does::kAnswers;
    // Reached with a key, this can only be kNothing, since the case of going on has returned
    // above.
    return waits && beside ? Does::kGoesOn : Does::kNothing;
  }

  void press(bool byKey) {
    constexpr uint32_t kToSee = 500, kSlowly = 350, kTurns = 80, kActs = 900;  // milliseconds
    look();
    const Does does = whatDoes(byKey);
    // Each press moves pressedAt_, even one that is not judged. Presses at 1000 and 1300 ms give a
    // pause of 300, below kSlowly, so the second is not held to account as an answer.
    const uint32_t at = time(), pause = at - std::exchange(pressedAt_, at);
    const bool counts = does == Does::kGoesOn || (does == Does::kAnswers && pause >= kSlowly);
    // The sight has to have stood for kToSee, or the player would be pressing at something he has
    // not taken in yet.
    const bool must = counts && at - since_ >= kToSee;
    // A copy, because the tap or click below already calls look() while the key or button is down.
    const std::string before = seen_;
    byKey ? tap(kEnter) : click(0);
    // Starts the half second anew, so the following press is not judged by a sight this one may
    // have disturbed.
    if (does == Does::kNothing) since_ = time();  // or something that he cannot see
    if (!must) return;
    // Counted from the start of the press, not its release. After a press held for 90 ms the 80 ms
    // for a page are over and the loop does not run, but a change seen during the hold still
    // counts.
    const uint32_t end = at + (does == Does::kAnswers ? kActs : kTurns);
    while (seen_ == before && time() < end) pass(4);
    if (seen_ == before)
      failure = "at " + std::to_string(at) + " ms " + (byKey ? "Return" : "a click") + " did nothing: " + before;
  }

  Program& program_;
  Dice dice_;
  std::string seen_;
  // since_ is when the sight last changed or a press did nothing. pressedAt_ is the start of the
  // last press, or the release of the last held key.
  uint32_t since_ = 0, pressedAt_ = 0;
};

TEST(RandomPresses, DoWhatThePlayerSees) {
  constexpr uint32_t kSeeds = 10, kEnd = 50'000;
  // Drawn once and written into the folder of each of the ten programs.
  const std::map<std::string, Bytes> pictures = gamekit::drawWindowPictures();
  for (uint32_t seed = 0; seed < kSeeds; ++seed) {
    Program program;
    program.game.scripts = {
        {"MAIN", kMain}, {"ROOM", kRoom}, {"SAVELOAD", gamekit::kSaveScreen}, {"CONFIG1", gamekit::kSettingsScreen}};
    program.game.scenes = {{"STREET", kStreet}, {"ROAD", kRoad}, {"HOUSE", kHouse}};
    // True for seeds 3 and 7.
    program.game.settings.config.skipRead = seed % 4 == 3;
    program.spoil = [&] {
      for (const auto& [name, data] : pictures) program.folder.make("game/SYS/" + name, std::string(asText(data)));
    };
    // Declared after the program it refers to, and alive until program.play() has returned. The
    // seed fixes the order of the dice, so the number printed on failure tells which run to
    // repeat.
    Player player(program, seed);
    program.at(100, [&] { player.play(kEnd); });
    EXPECT_EQ(program.play(), 0);
    EXPECT_EQ(player.failure, "") << seed;
  }
}

}  // namespace
}  // namespace vn
