// The one reader and the one writer for all stored formats: little-endian, bounded, with a sticky failure. Data come
// from outside; a reader that has failed answers zeros and empty texts, so that a loader checks once at the end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace vn {

using Bytes = std::vector<uint8_t>;
using ByteView = std::span<const uint8_t>;

inline ByteView asBytes(std::string_view text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }
uint32_t checksum(ByteView data);  // tells damaged data, and changed files
inline std::string_view asText(ByteView data) { return {reinterpret_cast<const char*>(data.data()), data.size()}; }

class ByteReader {
 public:
  explicit ByteReader(ByteView data) : data_(data) {}

  template <class T>
  T read() {
    static_assert(std::is_trivially_copyable_v<T>);
    T value{};
    if (const uint8_t* from = take(sizeof(T))) std::memcpy(&value, from, sizeof(T));
    return value;
  }
  uint8_t u8() { return read<uint8_t>(); }
  uint16_t u16() { return read<uint16_t>(); }
  uint32_t u32() { return read<uint32_t>(); }
  int32_t i32() { return read<int32_t>(); }

  // `count` bytes, or an empty view and a failure when fewer are left.
  ByteView bytes(size_t count) {
    const uint8_t* from = take(count);
    return from ? ByteView(from, count) : ByteView();
  }
  // A text that ends with a zero byte, which is passed over; without one the reader fails.
  std::string_view zeroText();
  // A text field of fixed size, cut at its first zero byte.
  std::string_view fixedText(size_t size);
  std::string_view shortText() { return fixedText(u8()); }  // as ByteWriter::shortText writes it

  bool skip(size_t count) { return take(count) != nullptr || count == 0; }
  // Moves to a position inside the data or to its end; anything else is a failure.
  bool seek(size_t position) {
    if (position > data_.size()) return fail();
    position_ = position;
    return !failed_;
  }
  size_t position() const { return position_; }
  size_t left() const { return data_.size() - position_; }
  bool atEnd() const { return position_ == data_.size(); }
  bool ok() const { return !failed_; }
  bool fail() {
    failed_ = true;
    position_ = data_.size();
    return false;
  }

 private:
  const uint8_t* take(size_t count) {
    if (failed_ || count > left()) {
      fail();
      return nullptr;
    }
    const uint8_t* from = data_.data() + position_;
    position_ += count;
    return from;
  }

  ByteView data_;
  size_t position_ = 0;
  bool failed_ = false;
};

class ByteWriter {
 public:
  template <class T>
  void write(T value) {
    static_assert(std::is_trivially_copyable_v<T>);
    bytes({reinterpret_cast<const uint8_t*>(&value), sizeof(T)});
  }
  void u8(uint8_t value) { write(value); }
  void u16(uint16_t value) { write(value); }
  void u32(uint32_t value) { write(value); }
  void i32(int32_t value) { write(value); }
  void bytes(ByteView data);  // not inline: there the compiler sees overflows that cannot happen
  void text(std::string_view text) { bytes(asBytes(text)); }
  void zeroText(std::string_view text) {
    bytes(asBytes(text));
    u8(0);
  }
  // A field of fixed size: the text, cut between characters, its end filled with zeros (always at least one).
  void fixedText(std::string_view text, size_t size);
  // A byte with the length, which counts the zero byte behind the text, and both; for an empty text the length 0 alone.
  // A longer one is cut between characters.
  static constexpr size_t kLongestShortText = 254;
  void shortText(std::string_view text);
  // Writes over what stands at `position`, for sizes and offsets that are known later.
  template <class T>
  void patch(size_t position, T value) {
    std::memcpy(data_.data() + position, &value, sizeof(T));
  }
  size_t position() const { return data_.size(); }
  const Bytes& data() const { return data_; }
  Bytes take() { return std::move(data_); }

 private:
  Bytes data_;
};

}  // namespace vn
