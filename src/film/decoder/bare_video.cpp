#include "film/decoder/bare_video.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace vn {

namespace {

constexpr size_t kPiece = 1 << 20;
constexpr uint8_t kPicture = 0x00, kSequence = 0xB3, kExtension = 0xB5;
constexpr size_t kCode = 4, kLongest = kCode + 3;  // a start code, with what is read behind it

// A picture may come as two fields, each with a start code of its own.
bool isField(const uint8_t* extension) {
  constexpr int kPictureCoding = 8, kWholeFrame = 3;
  return extension[0] >> 4 == kPictureCoding && (extension[2] & 3) != kWholeFrame;
}

}  // namespace

BareVideoIndex::BareVideoIndex(const MovieSource& source) {
  std::vector<uint8_t> data(kPiece + kLongest);
  int64_t halves = 0;
  bool begins = false;  // the next picture is the first at its place
  for (uint64_t start = 0; start < source.size; start += kPiece) {
    const size_t size = source.read(start, data);
    if (size < kCode) break;
    // A code begins with two zeros and a one.
    const uint8_t* const end = data.data() + std::min(size - 1, kPiece + 2);
    for (const uint8_t* one = data.data() + 2;
         one < end && (one = static_cast<const uint8_t*>(std::memchr(one, 1, static_cast<size_t>(end - one)))); ++one) {
      if (one[-1] != 0 || one[-2] != 0) continue;
      if (one[1] == kPicture) {
        // It may be shown after some that follow it and need others from before the place, which decoding leaves out.
        if (std::exchange(begins, false) && one + 3 < data.data() + size)
          places_.back().picture += one[2] << 2 | one[3] >> 6;
        halves += 2;
      } else if (one[1] == kExtension && one + kLongest - 3 < data.data() + size && isField(one + 2)) {
        --halves;
      } else if (one[1] == kSequence) {
        places_.push_back({start + static_cast<uint64_t>(one - 2 - data.data()), halves / 2});
        begins = true;
      }
    }
  }
  pictures_ = halves / 2;
}

BareVideoIndex::Place BareVideoIndex::before(int64_t picture) const {
  const auto next = std::upper_bound(places_.begin(), places_.end(), picture,
                                     [](int64_t wanted, const Place& place) { return wanted < place.picture; });
  return next == places_.begin() ? Place{} : *(next - 1);
}

}  // namespace vn
