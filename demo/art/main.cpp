// Makes the sample game's pictures and sounds, and the settings with which its players begin:
//   demo_art FOLDER [--png] [NAME...]
#include <png.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <functional>
#include <stdexcept>
#include <thread>
#include <vector>

#include "compose/effects.h"
#include "compose/music.h"
#include "compose/voices.h"
#include "film.h"
#include "framework/settings_files.h"
#include "gamekit/gamekit.h"
#include "gamekit/ogg.h"
#include "paint/pictures.h"

namespace vn::demo {

namespace {

// People stand in the middle of the bottom edge, and know where that is.
constexpr Point kPerson{(kWidth - kFigureWidth) / 2, kHeight - kFigureHeight};

// The name is both the path below the output folder, without its ending, and the word that picks
// the picture on the command line. The offset is stored only in the .YMG file; a PNG does not
// carry it.
struct PictureItem {
  const char* name;
  Canvas (*paint)();
  Point offset;
};
// Names must be unique, since two entries with one name would write the same file from different
// threads. The part before the slash is the folder it lands in.
constexpr PictureItem kPictures[] = {
    {"CG/TITLE", title},
    {"CG/TITLE_FRONT", titleFront, {0, 104}},
    {"CG/RAIN_FRONT", platformFront, {0, 104}},
    {"CG/LONG_FRONT", longAgoFront, {0, 104}},
    {"CG/RAIN_FAR", farRain},
    {"CG/RAIN_NEAR", nearRain},
    {"CG/TAG_BEGIN", tagBegin},
    {"CG/TAG_GO_ON", tagGoOn},
    {"CG/TAG_PICTURES", tagPictures},
    {"CG/TAG_SETTINGS", tagSettings},
    {"CG/TAG_END", tagEnd},
    {"CG/BACK", tagBack},
    {"CG/WRITE", tagWrite},
    {"CG/TEXTS", tagText},
    {"CG/SOUND", tagSound},
    {"CG/CHECK", checkBox},
    {"CG/RULER", ruler},
    {"CG/KNOB", rulerKnob},
    {"CG/DUSK", dusk},
    {"CG/CARD", card},
    {"CG/CARD_EMPTY", emptyCard},
    {"CG/SHEET", sheet},
    {"CG/LEDGER", ledger},
    {"CG/BG_TRAIN", trainInRain},
    {"CG/COAST_SEA", coastInRain},
    {"CG/COAST_FAR", hillsInRain},
    {"CG/COAST_NEAR", landInRain},
    {"CG/COAST_TRAIN", nearTrainInRain, {0, 260}},
    {"CG/COAST_RAIN", slantingRain},
    {"CG/DAWN_SEA", coastAtDawn},
    {"CG/DAWN_FAR", hillsAtDawn},
    {"CG/DAWN_NEAR", landAtDawn},
    {"CG/DAWN_TRAIN", nearTrainAtDawn, {170, 260}},
    {"CG/SEAT_PANE", carriagePane, {176, 70}},
    {"CG/SEAT_SHORE", carriageShore},
    {"CG/SEAT_POLES", carriagePoles},
    {"CG/SEAT_RAIN", carriageRain},
    {"CG/SEAT_FRONT", carriageFront, {176, 60}},
    {"CG/ROOM_PANE", roomPane, {466, 132}},
    {"CG/ROOM_RAIN", roomRain},
    {"CG/ROOM_FRONT", roomPaneFront, {466, 132}},
    {"CG/ROOM_AIR", roomAir, {318, 96}},
    {"CG/STEAM", steam, {286, 206}},
    {"CG/FIRE", fireLight, {39, 290}},
    {"CG/BG_SEAT", carriage},
    {"CG/BG_BRIDGE", bridge},
    {"CG/FLIGHT", flyingUmbrella, {394, 180}},
    {"CG/WALL", plainWall},
    {"CG/NAILS", umbrellaWall},
    {"CG/LENT_1", lent<1>},
    {"CG/LENT_2", lent<2>},
    {"CG/LENT_3", lent<3>},
    {"CG/LENT_4", lent<4>},
    {"CG/LENT_5", lent<5>},
    {"CG/LENT_6", lent<6>},
    {"CG/LENT_7", lent<7>},
    {"CG/LENT_8", lent<8>},
    {"CG/LENT_9", lent<9>},
    {"CG/LENT_10", lent<10>},
    {"CG/RIBBON", ribbon},
    {"CG/SLIP", slip},
    {"CG/PRINT", photograph},
    {"CG/PRINT_BACK", photographBack},
    {"CG/BG_RAIN", platformInRain},
    {"CG/BG_ROOM", waitingRoom},
    {"CG/BG_LONGAGO", platformLongAgo},
    {"CG/BG_ROOM_ALL", waitingRoomWithAll},
    {"CG/BG_NIGHT", platformAtNight},
    {"CG/BG_SEA", seaFire},
    {"CG/BG_DAWN", platformAtDawn},
    {"CG/BG_RETURN", trainAtDawn},
    {"CG/END_DARK", endReturned},
    {"CG/END_LIT", endLent},
    {"CG/NAGI_SMILE", nagiSmiling, kPerson},
    {"CG/NAGI_LAUGH", nagiLaughing, kPerson},
    {"CG/NAGI_WIDE", nagiSurprised, kPerson},
    {"CG/NAGI_QUIET", nagiQuiet, kPerson},
    {"CG/MASTER_SMILE", masterSmiling, kPerson},
    {"CG/MASTER_CALM", masterCalm, kPerson},
    {"CG/MASTER_QUIET", masterQuiet, kPerson},
    {"CG/MASTER_BARE", masterWithoutGlasses, kPerson},
    {"CG/MASTER_WIDE", masterSurprised, kPerson},
    {"SYS/MS_FRM", messageWindow},
    {"SYS/MS_NAME", namePlate},
    {"SYS/MS_SEL", choices},
    {"SYS/NOISE", grain},
    {"SYS/RULE001", rainRule},
    {"SYS/RULE002", doorRule},
    {"SYS/RULE003", seaRule},
};

// One call of play gives both halves of a piece, which are saved as two files: BGM01 becomes
// BGM/BGM01A.OGG for the lead-in and BGM/BGM01B.OGG for the loop.
struct MusicItem {
  const char* name;
  Piece (*play)();
};
constexpr MusicItem kMusic[] = {{"BGM01", theme}, {"BGM02", waitingTune}, {"BGM03", memory}, {"BGM04", seaTune}};

struct EffectItem {
  const char* name;
  Sound (*make)();
};
// Each entry becomes one file below SE, such as SE/RAIN.OGG.
constexpr EffectItem kEffects[] = {
    {"RAIN", rainOutside},  {"ROOF", rainOnRoof}, {"TRAIN", trainRunning}, {"SURF", surf},
    {"WIND", wind},         {"HORN", trainHorn},  {"BELL", departureBell}, {"DOOR", slidingDoor},
    {"SWITCH", lampSwitch}, {"KETTLE", kettle},   {"KNOCK", knockOnWood},  {"PAPER", paper},
};

// Creates the folder first, since libpng only opens the file. The pixels go out as they lie in
// memory, four bytes each in the order blue, green, red, alpha, and the row stride of 0 says that
// rows follow each other without gaps.
void savePng(const std::string& path, const gamekit::Picture& picture) {
  std::filesystem::create_directories(std::filesystem::path(path).parent_path());
  // The braces clear the struct, which libpng requires before its fields are set.
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.format = PNG_FORMAT_BGRA;
  image.width = static_cast<png_uint_32>(picture.width);
  image.height = static_cast<png_uint_32>(picture.height);
  if (!png_image_write_to_file(&image, path.c_str(), 0, picture.pixels.data(), 0, nullptr))
    throw std::runtime_error("cannot write " + path);
}

// Interleaves the channels, left before right, as 16-bit samples. Values are clamped before
// scaling, so 1.5 becomes 32767 instead of overflowing into a loud click of the opposite sign.
void save(const std::string& path, const Sound& sound) {
  std::vector<int16_t> samples;
  samples.reserve(sound.frames() * 2);
  for (size_t i = 0; i < sound.frames(); ++i)
    for (const float value : {sound.left[i], sound.right[i]})
      samples.push_back(static_cast<int16_t>(std::lround(std::clamp(value, -1.0f, 1.0f) * 32767)));
  gamekit::writeFile(path, gamekit::makeOgg(samples, {.rate = kRate, .channels = 2, .bits = 16}, 0.4f));
}

struct Work {
  std::string name;
  std::function<void()> make;
};

// Only lists the work; nothing is painted or played until run calls make. By then this function
// has returned, so the lambdas capture by value, and `item` is copied although the loop variable
// is a reference. The png switch affects the pictures alone: film, sounds and settings come out
// the same either way.
std::vector<Work> allWork(const std::string& folder, bool png) {
  std::vector<Work> work;
  // Started last, the film would keep one thread busy long after the others had run out of work.
  work.push_back({"CG/SEA", [=] {  // the longest first
                    // Pictures per second; within this lambda it hides the sample rate of the same
                    // name.
                    constexpr int kRate = 12;
                    std::filesystem::create_directories(folder + "/CG");
                    Film film(folder + "/CG/SEA.AVI", kWidth, kHeight - kSeaFilmTop, kRate);
                    filmSea([&](const Canvas& picture) { film.add(picture.picture()); });
                    // Without this the file would lack its trailer and the pictures still held by
                    // the encoder. An exception before it leaves an unfinished file behind.
                    film.close();
                  }});
  for (const MusicItem& item : kMusic) {
    work.push_back({item.name, [=] {
                      // Both halves are taken from a single call, so the piece is composed only
                      // once.
                      const Piece piece = item.play();
                      save(folder + "/BGM/" + item.name + "A.OGG", piece.leadIn);
                      save(folder + "/BGM/" + item.name + "B.OGG", piece.loop);
                    }});
  }
  for (const PictureItem& item : kPictures) {
    work.push_back({item.name, [=] {
                      const gamekit::Picture picture = item.paint().picture();
                      const std::string path = folder + "/" + item.name;
                      // Leaves the lambda here, so a picture is written as PNG or as .YMG, not as
                      // both.
                      if (png) return savePng(path + ".png", picture);
                      gamekit::writeFile(path + ".YMG", gamekit::packPicture(picture, item.offset));
                    }});
  }
  for (const EffectItem& item : kEffects)
    work.push_back({item.name, [=] { save(folder + "/SE/" + item.name + ".OGG", item.make()); }});
  work.push_back({"SETTINGS", [=] {
                    // Pages that were read appear at once, and auto play waits for their length. Saves tell the page on
                    // which they were made.
                    const AppConfig config{.autoPlaySpeed = 70, .textAsSaveComment = 1};
                    gamekit::writeFile(folder + "/SAVEDATA/APP_CFG.DAT", writeConfigFile(config));
                  }});
  for (const VoiceItem& item : voices()) {
    work.push_back(
        {item.name, [=] { save(folder + "/VOICE/" + item.name + ".OGG", speak(*item.speaker, item.sounds)); }});
  }
  return work;
}

// Shares the work among as many threads as the machine runs at once. A failed item is reported and
// the rest go on, so one bad picture does not cost the others. The result is the exit code: 1 if
// anything failed, otherwise 0.
int run(const std::vector<Work>& work) {
  std::atomic<size_t> next = 0;
  std::atomic<bool> failed = false;
  std::vector<std::thread> hands;
  // hardware_concurrency may answer 0 when it does not know, and then one thread still does the
  // work.
  for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) {
    hands.emplace_back([&] {
      // The atomic increment gives each index to exactly one thread. With 3 items and 8 threads,
      // five threads draw 3 or more at once or later and stop.
      for (size_t at; (at = next++) < work.size();) {
        // The catch has to be inside the thread, because an exception that leaves a thread's
        // function ends the whole program.
        try {
          work[at].make();
        } catch (const std::exception& error) {
          std::fprintf(stderr, "demo_art: %s: %s\n", work[at].name.c_str(), error.what());
          failed = true;
        }
      }
    });
  }
  // The threads use this function's variables by reference, so all of them must end before it
  // returns.
  for (std::thread& hand : hands) hand.join();
  return failed;
}

}  // namespace

}  // namespace vn::demo

// Reads the command line, lists the work, drops what was not asked for and runs the rest.
// `demo_art out --png CG/RULER BGM01` makes one PNG and the two files of one piece. Wrong usage
// answers 2, which keeps it apart from the 1 of failed work.
int main(int count, char** words) {
  std::vector<std::string> names(words + 1, words + count);
  // The switch is taken out wherever it stands, so the first word left is the folder and those
  // behind it are names.
  const bool png = std::erase(names, "--png") > 0;
  if (names.empty()) {
    std::fprintf(stderr, "usage: demo_art FOLDER [--png] [NAME...]\n");
    return 2;
  }
  const std::string folder = names.front();
  std::filesystem::create_directories(folder);
  auto work = vn::demo::allWork(folder, png);
  // Without names everything is made. Names must match whole: BGM01 finds the piece, BGM01A finds
  // nothing.
  if (names.size() > 1)
    std::erase_if(
        work, [&](const auto& item) { return std::find(names.begin() + 1, names.end(), item.name) == names.end(); });
  return vn::demo::run(work);
}
