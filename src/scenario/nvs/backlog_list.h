// The recent history of a text scene: texts, choices with what was taken, and the pictures behind voiced pages. It
// keeps a number of entries, of which a new one replaces the oldest. NvsScene owns the one; the history screen shows
// it.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/bytes.h"
#include "scenario/nvs/scene_state.h"

namespace vn {

class BacklogList {
 public:
  struct TextBlock {
    std::string speaker, voice, text;
    uint8_t group = 0;  // texts of one number that follow each other form a passage; 0 none
  };
  struct ChoiceItem {
    std::string text;
    bool enabled = true;
  };
  struct ChoiceBlock {
    std::vector<ChoiceItem> items;
    int32_t chosen = -1;
  };
  // What stood behind a page. Saves keep the looks byte by byte.
  struct SpriteLook {
    Point place;  // of the picture's corner
    uint8_t filter = 0;
    uint8_t reserved9[3] = {};
    uint8_t mirroredX = 0, mirroredY = 0;
    uint8_t blurLevel = 0;
    uint8_t apart = 0;  // stands still before a background to which others belong
    int32_t opacity = 255;
    RecordedTurn turn;
  };
  static_assert(sizeof(SpriteLook) == 36);
  struct BackgroundLook {
    uint32_t color = 0;
    uint8_t withSprites = 0;  // they belong to it and move with it
    uint8_t filter = 0;
    uint8_t reserved6[2] = {};
    uint8_t mirroredX = 0, mirroredY = 0;
    uint8_t banded = 0;
    uint8_t blurLevel = 0;
    RecordedView view;
  };
  static_assert(sizeof(BackgroundLook) == 44);
  struct LayerRecord {
    std::string name;
    SpriteLook look;
  };
  struct LayerBlock {
    std::string name;
    BackgroundLook look;
    std::vector<LayerRecord> records;
  };
  using Data = std::variant<TextBlock, ChoiceBlock, LayerBlock>;
  struct Entry {
    Data data;
    uint32_t serial = 0;  // names it as long as it is kept
  };

  void SetCapacity(int32_t entries);  // below 1: none are kept
  int32_t capacity() const { return capacity_; }
  int32_t size() const { return static_cast<int32_t>(entries_.size()); }
  // The serial, or none when no entries are kept. Names and choices of more than 253 bytes are cut.
  std::optional<uint32_t> Add(Data data);
  const Entry* GetEntry(int32_t index) const;       // 0 is the oldest; null: none
  bool SetChosen(uint32_t serial, int32_t chosen);  // false when the list of choices has gone
  void Reset();                                     // without entries
  void Clear();                                     // and without capacity

  // For saves, from the oldest entry on. False when the stream is damaged; nothing has changed then.
  void WriteStream(ByteWriter& to) const;
  bool ReadStream(ByteReader& from, bool keep);

 private:
  std::deque<Entry> entries_;
  int32_t capacity_ = 0;
  uint32_t nextSerial_ = 0;
};

}  // namespace vn
