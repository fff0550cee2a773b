#include "base/lzss.h"

#include <algorithm>
#include <array>

namespace vn {

// The ring starts filled with zeros and the first byte is written at 4078. Seen from the writing position, a reference
// is therefore a distance back into what came before, with zeros in front of the first byte.
constexpr size_t kRing = 4096, kLongest = 18, kShortest = 3, kStart = kRing - kLongest;

std::optional<Bytes> lzssPack(ByteView source) {
  if (source.size() < 9) return std::nullopt;
  const size_t limit = source.size() - 8;

  Bytes data(kStart, 0);  // the zeros, then the source
  data.insert(data.end(), source.begin(), source.end());

  // Chains of positions with the same first three bytes, newest first.
  constexpr size_t kSearchSteps = 256;
  std::array<int32_t, 1 << 14> newest;
  newest.fill(-1);
  std::array<int32_t, kRing> older;
  const auto hash = [&](size_t at) {
    return ((data[at] << 16 | data[at + 1] << 8 | data[at + 2]) * 2654435761u) >> 18;
  };
  const auto insert = [&](size_t at) {
    if (at + kShortest > data.size()) return;
    int32_t& head = newest[hash(at)];
    older[at % kRing] = head;
    head = static_cast<int32_t>(at);
  };
  for (size_t at = 0; at < kStart; ++at) insert(at);

  Bytes packed;
  packed.reserve(limit);
  std::array<uint8_t, 17> group{};
  size_t groupSize = 1;
  int items = 0;
  const auto endGroup = [&] {
    if (packed.size() + groupSize >= limit) return false;
    packed.insert(packed.end(), group.begin(), group.begin() + groupSize);
    group[0] = 0;
    groupSize = 1;
    items = 0;
    return true;
  };

  for (size_t at = kStart; at < data.size();) {
    const size_t most = std::min(kLongest, data.size() - at);
    size_t length = 0, from = 0;
    if (most >= kShortest) {
      int32_t candidate = newest[hash(at)];
      for (size_t step = 0; step < kSearchSteps && candidate >= 0 && at - candidate <= kStart; ++step) {
        const size_t other = candidate;
        if (data[other + length] == data[at + length]) {
          size_t same = 0;
          while (same < most && data[other + same] == data[at + same]) ++same;
          if (same > length) {
            length = same;
            from = other;
            if (length == most) break;
          }
        }
        candidate = older[other % kRing];
      }
    }
    if (length < kShortest) {
      length = 1;
      group[0] |= 1 << items;
      group[groupSize++] = data[at];
    } else {
      const size_t position = from % kRing;
      group[groupSize++] = static_cast<uint8_t>(position);
      group[groupSize++] = static_cast<uint8_t>((position >> 4 & 0xF0) | (length - kShortest));
    }
    if (++items == 8 && !endGroup()) return std::nullopt;
    for (; length > 0; --length) insert(at++);
  }
  if (items > 0 && !endGroup()) return std::nullopt;
  return packed;
}

bool lzssUnpack(ByteView packed, std::span<uint8_t> target, size_t* used) {
  const uint8_t *in = packed.data(), *const inEnd = in + packed.size();
  uint8_t* const begin = target.data();
  const size_t size = target.size();
  size_t out = 0;
  unsigned flags = 0;  // the bits that are left, below a marking bit
  while (out < size) {
    if (flags <= 1) {
      if (in == inEnd) return false;
      flags = *in++ | 0x100;
    }
    const bool literal = flags & 1;
    flags >>= 1;
    if (literal) {
      if (in == inEnd) return false;
      begin[out++] = *in++;
      continue;
    }
    if (inEnd - in < 2) return false;
    const size_t position = in[0] | (in[1] & 0xF0) << 4;
    size_t length = (in[1] & 0x0F) + kShortest;
    in += 2;
    const size_t distance = ((kStart + out - position - 1) & (kRing - 1)) + 1;
    if (distance >= 8 && distance <= out && size - out >= 24) {
      // Whole words, possibly more than asked for; what comes next writes over the rest.
      for (size_t i = 0; i < length; i += 8) std::memcpy(begin + out + i, begin + out + i - distance, 8);
      out += length;
      continue;
    }
    for (length = std::min(length, size - out); length > 0; --length, ++out)
      begin[out] = distance > out ? 0 : begin[out - distance];
  }
  if (used) *used = in - packed.data();
  return true;
}

StoredData lzssStore(Bytes source) {
  const auto size = static_cast<uint32_t>(source.size());
  if (std::optional<Bytes> packed = lzssPack(source)) return {std::move(*packed), size};
  return {std::move(source), 0};
}

std::optional<Bytes> lzssRestore(ByteView stored, uint32_t unpackedSize) {
  if (unpackedSize == 0) return Bytes(stored.begin(), stored.end());
  // A flag byte and eight references of two bytes give 144 bytes at most.
  if (unpackedSize > (stored.size() / 17 + 1) * 8 * kLongest) return std::nullopt;
  Bytes data(unpackedSize);
  size_t used = 0;
  if (!lzssUnpack(stored, data, &used) || used != stored.size()) return std::nullopt;
  return data;
}

}  // namespace vn
