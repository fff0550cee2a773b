// Writes a movie without sound, picture by picture.
#pragma once

#include <memory>
#include <string>

#include "gamekit/picture.h"

namespace vn::demo {

class Film {
 public:
  // The name's ending says which kind of file it becomes. Throws when that cannot be written.
  Film(const std::string& path, int width, int height, int picturesPerSecond);
  ~Film();
  void add(const gamekit::Picture& picture);
  void close();  // after the last picture

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace vn::demo
