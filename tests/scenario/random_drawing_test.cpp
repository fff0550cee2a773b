// Every command for drawing and for controls with arguments that nobody would write: wild numbers, objects that are
// gone or of another kind, damaged pictures; and a player who clicks and types at random. The sanitizers watch. A few
// seconds in the check; for longer:
//
//   DRAWING_SECONDS=600 build/sanitize/bin/test_scenario --gtest_filter=RandomDrawing*
//
// Each round begins with a new game and tells its seed; DRAWING_SEED=n plays that one round again and names every call.
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>

#include "display/pictures.h"
#include "gamekit/picture.h"
#include "scenario/game_fixture.h"
#include "scenario/vm/command_names.h"

namespace vn {
namespace {

class Round {
 public:
  Round(uint32_t seed, bool tells) : dice_(seed), tells_(tells), controls_(seed % 2 == 0) {
    makeFiles();
    game_.display.screenSize = {40, 30};
    ScriptMemory& memory = game_.world->memory;
    for (const char* text : {"A.YMG", "B.BMP", "BAD0.YMG", "BAD1.YMG", "BAD2.BMP", "NONE.BMP", "OUT.BMP", "",
                             "山@1\n%d%s", "ＭＳ ゴシック", "cross", "rule", "1.5", "-1e300", "(1,2,3)(4,5,6)"})
      texts_.push_back(memory.publish(fromUtf8(text)));
    words_ = memory.allocate(kWords * 4);
    scratch_ = memory.allocate(kScratch);
    if (controls_) makeScreen();
  }

  void play(int calls) {
    for (int i = 0; i < calls; ++i) {
      // Rounds with controls need fonts and pictures, too.
      const int kind = controls_ ? dice_.number(0, 9) : 0;
      call(kind == 0   ? dice_.number(166, 465)
           : kind == 1 ? dice_.number(510, 540)
           : kind == 2 ? kProcessInput
                       : dice_.number(685, 790));
      if (dice_.chance(10)) frame();
      if (controls_ && i % 500 == 499) makeScreen();
    }
  }

 private:
  static constexpr int kProcessInput = 706, kWords = 32;
  static constexpr uint32_t kScratch = 4096;

  void makeFiles() {
    gamekit::Picture picture{13, 9, {}};
    for (int i = 0; i < 13 * 9; ++i) picture.pixels.push_back(dice_.word());
    const std::string ymg(asText(packPicture(picture)));
    game_.make("A.YMG", ymg);
    DibSurface surface;
    makeRandom(surface, 11, 7, dice_.chance(50) ? 8 : 32, dice_);
    surface.SaveImage(game_.images, "B.BMP", 0);
    const std::string bmp = game_.textOf("B.BMP");
    for (const auto& [name, whole] : {std::pair("BAD0.YMG", ymg), {"BAD1.YMG", ymg}, {"BAD2.BMP", bmp}}) {
      std::string damaged = whole;
      for (int i = dice_.number(1, 6); i > 0; --i) {
        const auto at = static_cast<size_t>(dice_.number(0, static_cast<int32_t>(damaged.size()) - 1));
        damaged[at] = static_cast<char>(dice_.word());
      }
      game_.make(name, damaged);
    }
  }

  // Controls as an author would make them, since wild numbers rarely do.
  void makeScreen() {
    ScriptMemory& memory = game_.world->memory;
    const auto run = [&](const std::string& name, std::initializer_list<int32_t> values) {
      Address place = words_;
      for (const int32_t value : values) memory.setWord(std::exchange(place, place + 4), static_cast<Word>(value));
      const int32_t result = game_.callAt(name, words_);
      if (HandleTable::isHandle(static_cast<uint32_t>(result))) keep(static_cast<Handle>(result));
      return result;
    };
    const auto picture = static_cast<int32_t>(texts_[0]), text = static_cast<int32_t>(texts_[8]);
    const int32_t canvas = run("CmdCreateOverlayCanvas", {60, 60, 32, 3});
    const int32_t font = run("CmdCreateGlyphFont", {text, 10});
    const int32_t image = run("CmdCreateSurfaceFromImage", {picture, 0});
    run("CmdSetControlCanvas", {canvas});
    run("CmdSetControlFlag", {0});
    const int32_t leader = run("CmdCreateWidgetObject", {0, 10, picture, 2, -1});
    const int32_t controls[] = {
        leader,
        run("CmdCreateWidgetObject", {10, 10, picture, 2, 0, leader, 2, -1, -1, 0}),
        run("CmdCreateTextSprite", {20, 0, 20, 10, 1, text, font, 1}),
        run("CmdCreateImageRefSprite", {0, 20, image, -1}),
        run("CmdCreatePushButton", {20, 20, 20, 20, 0, -1, -1, 0}),
        run("CmdCreateSurfaceImageWidget", {0, 40, 0, -1}),
        run("CmdCreateListContainer", {20, 10, font, -2, 30, picture, 1, 1, 30, 50, 0, 2, picture, 1, 0}),
        run("CmdCreateHotSpot", {40, 40, 20, 20, -2, -2, 1, 1}),
        run("CmdCreateWidgetKind10", {picture, 255, 40, 0, 1}),
        run("CmdCreateTextEntry", {0, 50, font, 40, -1}),
        run("CmdCreateExtendedWindow", {0, 0, 60, 30, font, -1}),
        run("CmdCreateWidgetKind6", {0, 30, 40, 12, 2, font, 0})};
    int32_t id = 0;
    for (const int32_t control : controls) {
      run("CmdSetControlId", {control, id++});
      run("CmdAddControl", {control, -1});
    }
    run("CmdSetImageWidgetContent", {controls[5], 60, 100, 10, 5, 0, 0});
    for (int i = 0; i < 9; ++i) run("CmdSetListEntry", {controls[6], text, 0, 1});
  }

  uint32_t wildNumber() {
    constexpr uint32_t kWild[] = {0, 1, 255, 256, 65535, 65536, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0xFFFF0000};
    return dice_.chance(50) ? dice_.word() : kWild[dice_.number(0, std::size(kWild) - 1)];
  }
  uint32_t word(int place) {
    const int kind = dice_.number(0, 99);
    if (!handles_.empty() && kind < (place < 3 ? 60 : 10))
      return handles_[static_cast<size_t>(dice_.number(0, static_cast<int32_t>(handles_.size()) - 1))];
    if (kind < 75) return static_cast<uint32_t>(dice_.number(-5, 60));
    if (kind < 85) return texts_[static_cast<size_t>(dice_.number(0, static_cast<int32_t>(texts_.size()) - 1))];
    if (kind < 93) return variable();
    return wildNumber();
  }
  // The address of a word that may hold a handle.
  Address variable() {
    const Address address = scratch_ + 4 * static_cast<Address>(dice_.number(0, kScratch / 4 - 33));
    if (!handles_.empty() && dice_.chance(50)) game_.world->memory.setWord(address, word(0));
    return address;
  }

  void call(int number) {
    ScriptMemory& memory = game_.world->memory;
    for (int i = 0; i < kWords; ++i) memory.setWord(words_ + 4 * static_cast<Address>(i), word(i));
    if (tells_) {
      std::string line(kCommandNames[static_cast<size_t>(number)]);
      for (int i = 0; i < 16; ++i)
        line += " " + std::to_string(static_cast<int32_t>(memory.word(words_ + 4 * static_cast<Address>(i))));
      std::fprintf(stderr, "%s\n", line.c_str());
    }
    const int32_t result = game_.game->callCommand(number, Args::at(*game_.world, words_));
    memory.takeFault();
    if (HandleTable::isHandle(static_cast<uint32_t>(result))) keep(static_cast<Handle>(result));
  }
  void keep(Handle handle) {
    constexpr size_t kMost = 40;
    constexpr int64_t kLargest = 1 << 20;
    if (auto* image = game_.world->handles.find<EngineBitmap>(handle)) {  // those cost time, not courage
      if (int64_t{image->GetWidth()} * image->GetHeight() > kLargest && game_.game->screen.images.Remove(image) == 0)
        return;
    }
    if (handles_.size() < kMost)
      handles_.push_back(handle);
    else
      handles_[static_cast<size_t>(dice_.number(0, kMost - 1))] = handle;
  }

  void frame() {
    const auto put = [&](WindowEvent::Kind kind, int32_t code) {
      const Point place{dice_.number(-1, 60), dice_.number(-1, 60)};
      game_.platform->put({.kind = kind, .code = code, .position = place});
    };
    if (controls_) {
      constexpr int32_t kKeys[] = {15, 28, 57, 199, 200, 203, 205, 207, 208};
      put(WindowEvent::kPointer, 0);
      put(dice_.chance(50) ? WindowEvent::kButtonDown : WindowEvent::kButtonUp, 0);
      put(dice_.chance(50) ? WindowEvent::kKeyDown : WindowEvent::kKeyUp, kKeys[dice_.number(0, std::size(kKeys) - 1)]);
      for (const WindowEvent& event : game_.platform->window().takeEvents()) game_.input.Handle(event);
      game_.pointer.UpdateMousePosition();
      game_.input.Update();
    }
    game_.RunFrame();
    PixelSurface* const back = game_.display.GetBackSurface();
    std::vector<Rect> places;
    game_.display.primitives.TakeChanges(++frame_, places);
    for (const Rect& place : places) game_.display.primitives.DrawAll(*back, place.intersected(back->bounds()));
  }

  Dice dice_;
  const bool tells_, controls_;
  GameFixture game_;
  std::vector<Address> texts_;
  std::vector<uint32_t> handles_;
  Address words_ = 0, scratch_ = 0;
  uint32_t frame_ = 0;
};

uint32_t setting(const char* name, uint32_t otherwise) {
  const char* const value = std::getenv(name);
  return value ? static_cast<uint32_t>(std::strtoul(value, nullptr, 10)) : otherwise;
}

TEST(RandomDrawing, SurvivesAnything) {
  constexpr int kCalls = 4000;
  if (const uint32_t seed = setting("DRAWING_SEED", 0)) {
    Round(seed, true).play(kCalls);
    return;
  }
  const uint32_t seconds = setting("DRAWING_SECONDS", 0);
  const auto start = std::chrono::steady_clock::now();
  uint32_t seed = seconds ? static_cast<uint32_t>(start.time_since_epoch().count()) : 1;
  do {
    if (seconds) std::fprintf(stderr, "DRAWING_SEED=%u\n", seed);
    Round(seed++, false).play(kCalls);
  } while (seed <= 2 || std::chrono::steady_clock::now() - start < std::chrono::seconds(seconds));
}

}  // namespace
}  // namespace vn
