// A file of nothing but MPEG video has no time stamps and no length. Its pictures are counted once, when it is opened,
// and the places where decoding can begin are remembered.
#pragma once

#include <vector>

#include "sound/movies/movie_control.h"

namespace vn {

class BareVideoIndex {
 public:
  explicit BareVideoIndex(const MovieSource& source);

  struct Place {
    uint64_t offset = 0;
    int64_t picture = 0;  // the number of the first one from there on
  };
  int64_t pictures() const { return pictures_; }
  Place before(int64_t picture) const;

 private:
  std::vector<Place> places_;
  int64_t pictures_ = 0;
};

}  // namespace vn
