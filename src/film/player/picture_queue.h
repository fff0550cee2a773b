// Pictures on their way from the decoder's thread to whoever shows them. Their memory goes round: what has been shown
// or come too late is written anew. The player owns the one.
#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "display/bitmaps/memory_bitmap.h"
#include "film/decoder/movie_decoder.h"

namespace vn {

struct MoviePicture {
  MemoryBitmap pixels;
  MovieSpan when;
};

class PictureQueue {
 public:
  using Entry = std::unique_ptr<MoviePicture>;
  using Entries = std::deque<Entry>;

  // False without memory.
  bool create(Size size);

  // --- The decoder's thread. Null while there is no room; then pictures wait that are not due at `now`.
  Entry room(MovieTime now);
  void push(Entry picture);
  void giveBack(Entry picture);
  void end();  // no more will come

  // --- Whoever shows them. True when the picture on show has changed: to the newest that is due, or to the next one.
  bool advance(MovieTime now);
  bool step();
  bool due(MovieTime now) const;  // advance would change it
  MoviePicture* shown() const { return shown_.get(); }

  // For a movie that plays again: the last ones are seen before its new beginning, which is `end` by their time.
  Entries takeWaiting(MovieTime end);
  void putFirst(Entries pictures);

  // --- Anybody.
  void restart();                     // forgets those that wait
  bool endedAt(MovieTime now) const;  // the last one has been seen

 private:
  void show();

  mutable Lock lock_;
  std::vector<Entry> free_;
  Entries waiting_;
  Entry shown_;
  bool ended_ = false;
  MovieTime end_ = 0;  // of the last one that came
};

}  // namespace vn
