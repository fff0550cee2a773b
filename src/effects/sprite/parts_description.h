// The text of a picture that is put together from parts, line by line. "sp_parts" reads one and shows it:
//
//   * body.ymg            a part that stands or moves: positions and commands follow
//   10,20,255,1.5,0.25    x and y from where the picture stands at home, opacity, zoom, angle in turns; what is left
//                         out stays as it was
//   t 500                 commands: milliseconds from point to point; r 100 300 at random between them; a 2 easing by a
//                         power, without one along a cosine; f, b to the front or the back; s a curve, s 0 straight
//                         lines; c 10,20 the point about which it turns; l the swing of the next position
//   $ clouds.ymg,0,0      a part that scrolls for ever: x, y, length, opacity, direction, milliseconds
//   #s, #e                lines between them count only in a loop; #n: none up to the next part
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "objects/motion/spline_path.h"

namespace vn {

class FileObject;

struct PartDescription {
  bool scrolls = false;
  Point at;  // of a part that scrolls, as the next ones
  int32_t length = 0, opacity = 255, direction = 0, period = 2000;

  std::vector<PathKey> keys;  // of one that moves; a single one is where it stands
  Point anchor;               // at its first position
  bool curved = false, zooms = false, turns = false;
  double largestZoom = 1;
};

struct PartPicture {
  Point home;  // where it stands
  Size size;
};

class PartsReader {
 public:
  // `open` makes a part's picture; nothing when that fails. Distances are multiplied by `scale`, places begin `offset`
  // from the picture's own.
  using Open = std::function<std::optional<PartPicture>(const std::string& name)>;
  PartsReader(Open open, Point offset, double scale, bool looped)
      : open_(std::move(open)), offset_(offset), scale_(scale), looped_(looped) {}

  // 0; 3 a picture that cannot be had; 4, 5 a command or a position before the first part; 6 no parts; 7 a part that
  // stands nowhere; 8 a number is missing, or nothing lies between two; 9 no time; 10 a command before a part's first
  // position.
  int Read(FileObject& file);
  static const char* Explain(int code);  // for the text's author

  std::vector<PartDescription> parts;
  int line = 0;  // where reading stopped

 private:
  class Line;
  int readLine(Line& text);
  int beginPart(Line& text, bool scrolls);
  int readCommand(char letter, Line& text);
  void readPosition(Line& text);
  int32_t scaled(int32_t value) const;
  PathKey& add(PathKey::Kind kind, int32_t x = 0, int32_t y = 0);

  Open open_;
  Point offset_;
  double scale_;
  bool looped_;
  bool skipsSection_ = false, skipsPart_ = false;
  Point base_, anchor_;  // of the present part
  PathKey now_;          // how it is at this line
};

}  // namespace vn
