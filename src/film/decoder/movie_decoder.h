// Turns the bytes of a movie into pictures and sound: all that the player wants from the outside decoders. They lie in
// a library of their own, "filmdecoder", which takes longer to load than a frame of the game: where there are movies, a
// thread does that beside the title.
// The player owns the decoder.
#pragma once

#include <memory>
#include <vector>

#include "sound/movies/movie_control.h"

namespace vn {

struct MovieFacts {
  Size picture;           // 0 x 0: there are none
  uint16_t channels = 0;  // of the sound; 0: there is none
  MovieTime length = 0;   // 0: unknown
};

// Sound comes out at the mixer's own rate, so that the movie's clock counts what is heard.
constexpr uint32_t kMovieSampleRate = 44100;

struct MovieSpan {
  MovieTime from = 0, to = 0;  // since the movie's beginning
};

enum class Decoded : uint8_t {
  kOne,
  kLater,  // nothing near: the other one's data lie in between and wait to be taken
  kEnd     // also when the rest is damaged, and after interrupt()
};

class MovieDecoder {
 public:
  virtual ~MovieDecoder() = default;
  virtual const MovieFacts& facts() const = 0;

  // One thread takes the pictures, another the sound. Neither goes back in time, whatever the movie says.
  // `picture` has the movie's size and 32 bits. `hurried` leaves out pictures that no other one needs.
  virtual Decoded readPicture(EngineBitmap& picture, MovieSpan& when, bool hurried) = 0;
  virtual Decoded readSound(std::vector<int16_t>& samples, MovieTime& from) = 0;

  // Lets both return soon; from any thread.
  virtual void interrupt() = 0;
  // Both go on from there. Only while neither is called.
  virtual void seek(MovieTime position) = 0;
};

// The library's one export. Null: nothing that it can play.
using OpenMovieDecoder = MovieDecoder*(const MovieSource& source);

}  // namespace vn
