// Writes small movies with the outside encoders, so that no test needs a file.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "base/rect.h"

namespace vn {

struct MovieRecipe {
  std::string container = "mpeg";  // also vcd, mpeg1video (bare), avi, mp4, mov, asf
  Size size{64, 48};               // 0 x 0: no pictures
  int rate = 25;                   // pictures a second
  int pictures = 25;
  int channels = 1;          // of the sound; 0: none
  bool speech = false;       // only the third one, in the middle, is not silent
  double soundSeconds = -1;  // below 0: as long as the pictures
  int bitRate = 1'000'000;
  int wholeEvery = 12;    // so many pictures after each that needs no other one
  bool reordered = true;  // some pictures need a later one, which is stored before them
  bool textured = false;  // something moves over the grey, so that the encoders have work
  // The grey of a picture, 0 to 255, and the height of the sound's wave at a time, -1 to 1.
  std::function<int(int picture)> grey = [](int picture) { return 16 + picture % 8 * 32; };
  std::function<double(double second)> wave = [](double) { return 0.0; };
  // Changes the time stamp of a picture's packet, in units of a picture.
  std::function<int64_t(int64_t)> stamp = [](int64_t time) { return time; };
};

std::string makeMovie(const MovieRecipe& recipe);  // the file's bytes; empty when the encoders refuse
std::string onVideoCd(const std::string& movie);   // as the files of such a disc hold it

}  // namespace vn
