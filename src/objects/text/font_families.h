// The installed font families that a game may choose from, filtered. The application keeps one list.
#pragma once

#include <string>
#include <vector>

#include "platform/fonts.h"

namespace vn {

enum FontFilter : uint8_t {
  kScalableOnly = 1,
  kFixedPitchOnly = 2,
  kNoVerticalForms = 4,  // without the "@" faces
  kCharSetOnly = 8
};
constexpr uint8_t kJapaneseCharSet = 128;

class FontList {
 public:
  struct Entry {
    std::string name;  // at most 31 bytes
    uint8_t charSet = 0;
    bool fixedPitch = false;
  };

  int32_t Enumerate(Fonts& fonts, uint8_t filter, uint8_t charSet = kJapaneseCharSet);  // how many there are
  const std::vector<Entry>& families() const { return families_; }

 private:
  std::vector<Entry> families_;
};

}  // namespace vn
