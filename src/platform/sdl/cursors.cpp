/*
 * Decides which SDL pointer is on screen and whether it shows. Each request changes only a piece
 * of state (the game's shape, a lent one or the visible flag) and then goes through apply(), which
 * picks the winner and tells SDL. Shapes of the fixed set are made at first use and kept in
 * shapes_, while image_ owns the picture given last; own_, lent_ and applied_ merely point at
 * cursors held by those two.
 */
#include "platform/sdl/cursors.h"

#include <cstring>

namespace vn {
namespace {

// Two shapes that SDL lacks: '#' is black, '.' white.
constexpr const char* kUpArrow[] = {
    "    .    ", "   .#.   ", "  .###.  ", " .#####. ", ".#######.", "....#....", "   .#.   ", "   .#.   ",
    "   .#.   ", "   .#.   ", "   .#.   ", "   .#.   ", "   .#.   ", "   .#.   ", "   .#.   ", "   ...   ",
};
constexpr const char* kHelp[] = {
    "..                  ", ".#.                 ", ".##.       ......   ", ".###.     .######.  ",
    ".####.   .##....##. ", ".#####.  .##.  .##. ", ".######.  ..   .##. ", ".#######.     .##.  ",
    ".########.   .##.   ", ".#####.....  .##.   ", ".##.##.      .##.   ", ".#. .##.      ..    ",
    "..  .##.     .##.   ", "     .##.    .##.   ", "     .##.     ..    ", "      ..            ",
};

// Packs a picture into SDL's two bit planes, with the leftmost of eight pixels in the highest bit.
// Black sets both planes, white the mask alone, a blank neither. SDL wants a width divisible by 8,
// so the 20 columns of kHelp take 3 bytes a row and give 24 pixels, the spare ones transparent. No
// row may be shorter than the first.
template <size_t rows>
SDL_Cursor* draw(const char* const (&picture)[rows], Point hotSpot) {
  const size_t columns = std::strlen(picture[0]);
  CursorImage image;
  uint8_t black[rows * 8] = {}, mask[rows * 8] = {};
  const size_t pitch = (columns + 7) / 8;
  for (size_t y = 0; y < rows; ++y) {
    for (size_t x = 0; x < columns; ++x) {
      const auto bit = static_cast<uint8_t>(0x80 >> (x % 8));
      if (picture[y][x] == '#') black[y * pitch + x / 8] |= bit;
      if (picture[y][x] != ' ') mask[y * pitch + x / 8] |= bit;
    }
  }
  return SDL_CreateCursor(black, mask, static_cast<int>(pitch * 8), rows, hotSpot.x, hotSpot.y);
}

SDL_Cursor* make(Cursor cursor) {
  switch (cursor) {
    case Cursor::kArrow:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_ARROW);
    case Cursor::kHand:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_HAND);
    case Cursor::kMove:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_SIZEALL);
    case Cursor::kText:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_IBEAM);
    case Cursor::kResizeVertical:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_SIZENS);
    case Cursor::kResizeHorizontal:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_SIZEWE);
    case Cursor::kCross:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_CROSSHAIR);
    case Cursor::kHelp:
      return draw(kHelp, {0, 0});
    case Cursor::kNo:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_NO);
    case Cursor::kWait:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_WAIT);
    case Cursor::kBusyArrow:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_WAITARROW);
    case Cursor::kResizeNwse:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_SIZENWSE);
    case Cursor::kResizeNesw:
      return SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_SIZENESW);
    case Cursor::kUpArrow:
      return draw(kUpArrow, {4, 0});
  }
  return nullptr;
}

}  // namespace

// The enum value is the index, so it must stay below the size of shapes_. A shape that could not
// be made stays null and is tried again at the next call.
SDL_Cursor* Cursors::shape(Cursor cursor) {
  Shape& shape = shapes_[static_cast<size_t>(cursor)];
  if (!shape) shape.reset(make(cursor));
  return shape.get();
}

void Cursors::set(Cursor cursor) {
  own_ = shape(cursor);
  apply();
  // Freed only now, since until apply() the old picture may still be the pointer in use.
  image_.reset();
}

void Cursors::set(const CursorImage& image) {
  std::vector<uint32_t> pixels = image.pixels;
  if (image.size.width < 1 || image.size.height < 1 ||
      pixels.size() < static_cast<size_t>(image.size.width) * static_cast<size_t>(image.size.height)) {
    return;
  }
  // The surface borrows the pixels, so the copy must outlive it.
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), image.size.width, image.size.height, 32,
                                                            image.size.width * 4, SDL_PIXELFORMAT_ARGB8888);
  Shape made(SDL_CreateColorCursor(surface, image.hotSpot.x, image.hotSpot.y));
  SDL_FreeSurface(surface);
  if (!made) return;
  own_ = made.get();
  apply();
  // Frees the previous picture, which had to live until apply() had switched to the new one.
  image_ = std::move(made);
}

void Cursors::show(bool on) {
  shown_ = on;
  apply();
}

void Cursors::lend(Cursor cursor) {
  lent_ = shape(cursor);
  apply();
}

void Cursors::takeBack() {
  lent_ = nullptr;
  apply();
}

void Cursors::apply() {
  // A lent shape wins over the game's, and it shows even when the game has hidden the pointer.
  SDL_Cursor* wanted = lent_ ? lent_ : own_ ? own_ : shape(Cursor::kArrow);
  if (wanted && wanted != applied_) SDL_SetCursor(wanted);
  applied_ = wanted;
  SDL_ShowCursor(lent_ || shown_ ? SDL_ENABLE : SDL_DISABLE);
}

}  // namespace vn
