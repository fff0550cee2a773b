// Plays the game's music and sounds into files: compose FOLDER [NAME...]
#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <exception>
#include <string>
#include <thread>
#include <vector>

#include "gamekit/gamekit.h"
#include "gamekit/ogg.h"
#include "music.h"

namespace vn::demo {

void save(const std::string& path, const Sound& sound) {
  std::vector<int16_t> samples;
  samples.reserve(sound.frames() * 2);
  // Left and right alternate, as the two channels of the file need it. The values are clamped
  // before the cast, because 16 bits end at 32767 and a peak of 1.2 would give 39320.
  for (size_t i = 0; i < sound.frames(); ++i)
    for (const float value : {sound.left[i], sound.right[i]})
      samples.push_back(static_cast<int16_t>(std::lround(std::clamp(value, -1.0f, 1.0f) * 32767)));
  gamekit::writeFile(path, gamekit::makeOgg(samples, {.rate = kRate, .channels = 2, .bits = 16}, 0.4f));
}

struct Item {
  const char* name;
  Piece (*music)();
};

constexpr Item kItems[] = {{"BGM01", theme}, {"BGM02", waitingTune}, {"BGM03", memory}, {"BGM04", seaTune}};

int run(const std::string& folder) {
  // The threads share the list through this counter: each takes the next number, so no piece is
  // played twice, and a thread that gets 4 or more ends. At least one thread starts, since the
  // library may report 0 processors.
  std::atomic<size_t> next = 0;
  std::atomic<bool> failed = false;
  std::vector<std::thread> players;
  for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) {
    players.emplace_back([&] {
      for (size_t at; (at = next++) < std::size(kItems);) {
        // An error that left the thread would end the whole program. Caught here, it costs one
        // piece, and the exit code becomes 1.
        try {
          const Piece piece = kItems[at].music();
          save(folder + "/BGM/" + kItems[at].name + "A.OGG", piece.leadIn);
          save(folder + "/BGM/" + kItems[at].name + "B.OGG", piece.loop);
        } catch (const std::exception& error) {
          std::fprintf(stderr, "compose: %s: %s\n", kItems[at].name, error.what());
          failed = true;
        }
      }
    });
  }
  for (std::thread& player : players) player.join();
  return failed;
}

}  // namespace vn::demo

int main(int count, char** words) {
  if (count != 2) {
    std::fprintf(stderr, "usage: compose FOLDER\n");
    return 2;
  }
  return vn::demo::run(words[1]);
}
