/*
 * Wraps a source that begins as RIFF with the form CDXA, so that reads see only the data part of
 * each sector; other sources come back unchanged. The new read turns a position into a sector and
 * an offset, fetches up to 16 sectors at once and copies out their data.
 */
#include "film/decoder/video_cd.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace vn {

namespace {

constexpr size_t kFileHeader = 44, kSector = 2352, kSectorHeader = 24, kData = 2324;
constexpr size_t kSectorsAtOnce = 16;

}  // namespace

MovieSource withoutSectorFrames(const MovieSource& source) {
  uint8_t start[12] = {};
  if (source.size < kFileHeader + kSector || source.read(0, start) != sizeof start) return source;
  if (std::memcmp(start, "RIFF", 4) != 0 || std::memcmp(start + 8, "CDXA", 4) != 0) return source;

  MovieSource inside = source;
  inside.size = (source.size - kFileHeader) / kSector * kData;
  inside.read = [read = source.read, size = inside.size, sectors = std::vector<uint8_t>()](
                    uint64_t position, std::span<uint8_t> target) mutable {
    size_t done = 0;
    while (done < target.size() && position < size) {
      const uint64_t first = position / kData;
      size_t skipped = position % kData;
      // Rounded up to whole sectors: 3000 bytes from position 2000 need (3000 + 2000 + 2323) /
      // 2324 = 3, which give 324, 2324 and 352 bytes.
      sectors.resize(std::min((target.size() - done + skipped + kData - 1) / kData, kSectorsAtOnce) * kSector);
      const size_t whole = read(kFileHeader + first * kSector, sectors) / kSector;
      for (size_t i = 0; i < whole && done < target.size(); ++i, skipped = 0) {
        const size_t part = std::min(kData - skipped, target.size() - done);
        std::memcpy(target.data() + done, sectors.data() + i * kSector + kSectorHeader + skipped, part);
        done += part;
        position += part;
      }
      // Without a whole sector the loop would never get on; done tells how much there was.
      if (whole == 0) break;
    }
    return done;
  };
  return inside;
}

}  // namespace vn
