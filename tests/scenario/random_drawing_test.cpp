// Every drawing command with arguments that nobody would write: wild numbers, objects that are gone or of another kind,
// damaged pictures. The sanitizers watch. A few seconds in the check; for longer:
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
  Round(uint32_t seed, bool tells) : dice_(seed), tells_(tells) {
    makeFiles();
    game_.display.screenSize = {40, 30};
    ScriptMemory& memory = game_.world->memory;
    for (const char* text : {"A.YMG", "B.BMP", "BAD0.YMG", "BAD1.YMG", "BAD2.BMP", "NONE.BMP", "OUT.BMP", "",
                             "山@1\n%d%s", "ＭＳ ゴシック", "cross", "rule", "1.5", "-1e300", "(1,2,3)(4,5,6)"})
      texts_.push_back(memory.publish(fromUtf8(text)));
    words_ = memory.allocate(kWords * 4);
    scratch_ = memory.allocate(kScratch);
  }

  void play(int calls) {
    for (int i = 0; i < calls; ++i) {
      const int number = dice_.number(kFirst, kLast);
      call(number);
      if (dice_.chance(10)) frame();
    }
  }

 private:
  static constexpr int kFirst = 166, kLast = 465, kWords = 32;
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
    const int32_t result = game_.game->callCommand(number, Args(*game_.world, words_));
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
    game_.RunFrame();
    PixelSurface* const back = game_.display.GetBackSurface();
    std::vector<Rect> places;
    game_.display.primitives.TakeChanges(++frame_, places);
    for (const Rect& place : places) game_.display.primitives.DrawAll(*back, place.intersected(back->bounds()));
  }

  Dice dice_;
  const bool tells_;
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
  } while (std::chrono::steady_clock::now() - start < std::chrono::seconds(seconds));
}

}  // namespace
}  // namespace vn
