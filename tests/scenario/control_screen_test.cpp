// A settings screen as scripts build it, used by mouse, wheel and keys.
#include "gamekit/picture.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

constexpr int32_t kTab = 15, kRight = 205, kEnd = 207, kDown = 208;

struct ControlScreen : testing::Test {
  ControlScreen() {
    const auto picture = [&](const char* name, int32_t width, int32_t height, auto colorAt) {
      gamekit::Picture made{width, height, {}};
      for (int32_t i = 0; i < width * height; ++i) made.pixels.push_back(0xFF000000 | colorAt(i % width));
      game.make(name, std::string(asText(gamekit::packPicture(made))));
    };
    picture("CHECK.YMG", 180, 30, [](int32_t x) { return 0x300000 + 0x200000 * (x / 30); });
    picture("RADIO.YMG", 120, 30, [](int32_t x) { return 0x3000 + 0x2000 * (x / 30); });
    picture("THUMB.YMG", 64, 10, [](int32_t x) { return 0x30 + 0x20 * (x / 16); });
    picture("PLACES.YMG", 200, 100, [](int32_t x) { return 0x010101 * (x / 50); });
    game.add("MAIN", R"(
      shared told = text[200] ""
      local canvas
      local radio
      local bar
      local list
      local id = 0
      local word[20]
      function add(control, id) {
        SetControlId(control, id)
        AddControl(control, -1)
        return control
      }
      canvas = CreateOverlayCanvas(1280, 720, 32, 3)
      SetScreenImage(canvas)
      SetControlCanvas(canvas)
      add(CreateWidgetObject(100, 100, "CHECK.YMG", 0), 10)
      radio = add(CreateWidgetObject(100, 150, "RADIO.YMG", 2), 20)
      add(CreateWidgetObject(140, 150, "RADIO.YMG", 2, 0, radio, 0, -1, -1, 0), 21)
      bar = add(CreateSurfaceImageWidget(100, 200, 0), 30)
      SetImageWidgetContent(bar, 232, 101, 1, 50, 0, 20)
      list = CreateListContainer(100, 300, GetSystemFont(0, 1), 100, 300, "THUMB.YMG", 2, 2, 100, 400, 300)
      while id < 50 {
        SetListEntry(list, "行", 0, 0)
        id += 1
      }
      add(list, 1000)
      add(CreateWidgetKind10("PLACES.YMG", 4, 800, 100, 1), 200)
      add(CreatePushButton(800, 400, 100, 50, 0, -1, -1, 0), 999)
      while id != 999 {
        yield
        ProcessControlInput()
        id = GetControlEvent()
        if id >= 0 {
          FormatText(word, "%d ", id)
          AppendText(told, word)
        }
      }
      FormatText(word, "= %d %d %d", GetWidgetObjectValue(radio), GetDisplayObjectState(bar), GetDisplayObjectState(list))
      AppendText(told, word)
      retNvsExp = told
    )");
  }
  // The player does something every 200 ms.
  ControlScreen& then(std::function<void()> act) {
    game.at(time_ += 208, std::move(act));
    return *this;
  }
  ControlScreen& click(Point place) {
    then([=, this] { game.move(place); });
    return then([this] { game.click(); });
  }
  ControlScreen& tap(std::initializer_list<int32_t> keys) {
    for (const int32_t key : keys) then([=, this] { game.tap(key); });
    return *this;
  }
  std::string play() {
    game.play();
    return game.text();
  }
  SceneReader game;

 private:
  uint32_t time_ = 0;
};

TEST_F(ControlScreen, WorksByMouse) {
  click({115, 115}).click({155, 165});
  then([this] { game.move({200, 208}); }).then([this] { game.wheel(-2); });
  click({115, 208});  // the arrow
  click({150, 330}).then([this] { game.wheel(-5); }).then([this] { game.click(); });
  click({870, 150}).click({820, 150});  // a place, and then it is chosen
  click({850, 420});
  EXPECT_EQ(play(), "10 21 30 30 1 6 201 999 = 1 51 6") << game.log;
}

TEST_F(ControlScreen, WorksByKeys) {
  tap({kDown, SceneReader::kDecideKey});  // the check box
  tap({kDown, SceneReader::kDecideKey});  // the second radio button: the first one is chosen
  tap({kDown, kDown, kRight, kEnd});      // an arrow, the slider
  tap({kTab, kDown, SceneReader::kDecideKey, kEnd, SceneReader::kDecideKey});  // the list: the last arrow is disabled
  tap({kTab, kRight, SceneReader::kDecideKey});                                // a place on the map
  tap({kTab, SceneReader::kDecideKey});
  EXPECT_EQ(play(), "10 21 30 30 1 49 201 999 = 1 100 49") << game.log;
}

}  // namespace
}  // namespace vn
