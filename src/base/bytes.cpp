/*
 * Handles the text fields of the byte reader and writer, and the checksum. Texts that are read
 * come back as views into the reader's data, so they hold only as long as that does.
 */
#include "base/bytes.h"

#include <algorithm>

#include "base/text.h"

namespace vn {

std::string_view ByteReader::zeroText() {
  const uint8_t* from = data_.data() + position_;
  const auto* end = failed_ || atEnd() ? nullptr : static_cast<const uint8_t*>(std::memchr(from, 0, left()));
  if (!end) {
    fail();
    return {};
  }
  position_ += end - from + 1;
  return {reinterpret_cast<const char*>(from), static_cast<size_t>(end - from)};
}

std::string_view ByteReader::fixedText(size_t size) {
  const std::string_view field = asText(bytes(size));
  // Without a zero byte find gives npos, and the smaller of the two keeps the whole field.
  return field.substr(0, std::min(field.find('\0'), field.size()));
}

void ByteWriter::bytes(ByteView data) { data_.insert(data_.end(), data.begin(), data.end()); }

void ByteWriter::fixedText(std::string_view text, size_t size) {
  if (size == 0) return;
  const std::string_view part = cutToBytes(text, size - 1);
  bytes(asBytes(part));
  data_.resize(data_.size() + size - part.size());
}

void ByteWriter::shortText(std::string_view text) {
  // The cut comes first: 254 bytes and the zero byte make 255, the most that the length byte
  // holds.
  text = cutToBytes(text, kLongestShortText);
  u8(static_cast<uint8_t>(text.empty() ? 0 : text.size() + 1));
  if (!text.empty()) zeroText(text);
}

uint32_t checksum(ByteView data) {
  constexpr uint32_t kStart = 2166136261, kFactor = 16777619;
  uint32_t sum = kStart;
  for (const uint8_t byte : data) sum = (sum ^ byte) * kFactor;
  return sum;
}

}  // namespace vn
