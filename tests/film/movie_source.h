// A file's bytes as a source for decoder and player. The text must outlive them.
#pragma once

#include <algorithm>
#include <string>

#include "sound/movies/movie_control.h"

namespace vn {

inline MovieSource sourceOf(const std::string& data) {
  return {.name = "movie", .size = data.size(), .read = [&data](uint64_t position, std::span<uint8_t> target) {
            const size_t start = std::min<size_t>(position, data.size());
            const size_t count = std::min(target.size(), data.size() - start);
            std::copy_n(data.data() + start, count, target.data());
            return count;
          }};
}

}  // namespace vn
