// Paints the game's pictures: paint FOLDER [--png] [NAME...]
#include <png.h>

#include <atomic>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <thread>
#include <vector>

#include "gamekit/gamekit.h"
#include "pictures.h"

namespace vn::demo {

// The name serves twice: as the word that picks the picture on the command line, and as the name
// of its file without the ending.
struct Item {
  const char* name;
  Canvas (*paint)();
};

constexpr Item kItems[] = {
    {"bg_rain", platformInRain},
    {"bg_dawn", platformAtDawn},
    {"bg_memory", platformLongAgo},
    {"title", title},
    {"bg_train", trainInRain},
    {"bg_return", trainAtDawn},
    {"bg_sea", seaFire},
    {"bg_carriage", carriage},
    {"bg_room", waitingRoom},
    {"bg_room_all", waitingRoomWithAll},
    {"nagi_smile", nagiSmiling},
    {"nagi_laugh", nagiLaughing},
    {"nagi_wide", nagiSurprised},
    {"nagi_quiet", nagiQuiet},
    {"master_smile", masterSmiling},
    {"master_calm", masterCalm},
    {"master_quiet", masterQuiet},
    {"master_wide", masterSurprised},
};

void savePng(const std::string& path, const gamekit::Picture& picture) {
  png_image image{};
  // The simplified interface of libpng wants its version set and the fields that are not used at
  // zero, hence the braces above. The row stride of 0 in the call means rows without gaps between
  // them.
  image.version = PNG_IMAGE_VERSION;
  image.format = PNG_FORMAT_BGRA;
  image.width = static_cast<png_uint_32>(picture.width);
  image.height = static_cast<png_uint_32>(picture.height);
  if (!png_image_write_to_file(&image, path.c_str(), 0, picture.pixels.data(), 0, nullptr))
    throw std::runtime_error("cannot write " + path);
}

int run(gamekit::Arguments arguments, std::vector<std::string> names) {
  const bool png = arguments.flag("--png");
  const std::string folder = names.front();
  std::filesystem::create_directories(folder);
  std::vector<Item> wanted;
  // The first name is the folder; with nothing behind it, all pictures are painted. Otherwise the
  // order stays that of the table, a name given twice counts once, and one that the table lacks
  // picks nothing.
  for (const Item& item : kItems)
    if (names.size() == 1 || std::find(names.begin() + 1, names.end(), item.name) != names.end())
      wanted.push_back(item);
  // The list of wanted pictures is complete before the first thread starts and is only read from
  // then on, so it needs no lock; what the threads change together is atomic.
  std::atomic<size_t> next = 0;
  std::atomic<bool> failed = false;
  std::vector<std::thread> painters;
  for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) {
    painters.emplace_back([&] {
      for (size_t at; (at = next++) < wanted.size();) {
        try {
          const gamekit::Picture picture = wanted[at].paint().picture();
          const std::string path = folder + "/" + wanted[at].name;
          if (png)
            savePng(path + ".png", picture);
          else
            gamekit::writeFile(path + ".YMG", gamekit::packPicture(picture));
        } catch (const std::exception& error) {
          std::fprintf(stderr, "paint: %s: %s\n", wanted[at].name, error.what());
          failed = true;
        }
      }
    });
  }
  for (std::thread& painter : painters) painter.join();
  return failed;
}

}  // namespace vn::demo

int main(int count, char** words) {
  // Words with two dashes are left out of the names, so a flag may stand anywhere: "--png out
  // title" gives the folder "out" and one picture. The flags are looked up in the full list.
  std::vector<std::string> all(words + 1, words + count), names;
  for (const std::string& word : all)
    if (!word.starts_with("--")) names.push_back(word);
  if (names.empty()) {
    std::fprintf(stderr, "usage: paint FOLDER [--png] [NAME...]\n");
    return 2;
  }
  return vn::demo::run(vn::gamekit::Arguments(all), names);
}
