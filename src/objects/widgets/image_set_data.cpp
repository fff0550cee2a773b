#include "objects/widgets/image_set_data.h"

#include <algorithm>

#include "platform/log.h"
#include "resources/file_system.h"

namespace vn {

int ImageSetData::Load(FileSystem& files, std::string_view name) {
  Release();
  MemoryBlock block;
  if (files.LoadFile(name, heapBlocks(), block) != 0) {
    logWarning("there is no such animation: " + std::string(name));
    return 1;
  }
  ByteReader file(asBytes(block.text()));
  const int code = read(file);
  if (code != 0) {
    Release();
    logWarning(std::string(name) + " is no animation: error " + std::to_string(code));
  }
  return code;
}

// "YND\0", the header, extra data with their size in front, the frames with their number, the names with theirs. The
// last group needs no end in the file.
int ImageSetData::read(ByteReader& file) {
  constexpr uint32_t kMagic = 0x00444E59;
  static_assert(sizeof(Header) == 12);
  if (file.u32() != kMagic) return 2;
  header_ = file.read<Header>();
  if (header_.groups == 0) return 3;

  const ByteView extra = file.bytes(file.u32());
  if (!file.ok()) return 4;
  extra_.assign(extra.begin(), extra.end());

  const uint32_t frames = file.u32();
  if (!file.ok() || frames == 0 || frames > file.left() / sizeof(Frame)) return 5;
  frames_.resize(size_t{frames} + 1);
  for (uint32_t i = 0; i < frames; ++i) frames_[i] = file.read<Frame>();

  const uint32_t names = file.u32();
  if (!file.ok()) return 6;
  for (uint32_t i = 0; i < names; ++i) {
    const uint16_t length = file.u16();
    if (!file.ok()) return 6;
    Name name{std::string(file.fixedText(length)), {}};
    if (!file.ok() || length == 0) return 7;
    for (int value = 0; value < 2; ++value) {
      name.values[value] = file.u16();
      if (!file.ok()) return 8 + value;
    }
    names_.push_back(std::move(name));
  }

  starts_ = groupStarts(frames_, header_.groups, &Frame::endsGroup);
  if (starts_.empty()) return 10;
  for (uint32_t group = 0; group < header_.groups; ++group) {
    longestGroup_ = std::max<uint32_t>(longestGroup_, GroupEnd(group) + 1 - GroupStart(group));
  }
  return 0;
}

int32_t ImageSetData::GroupStart(uint32_t group) const {
  return group < starts_.size() ? static_cast<int32_t>(starts_[group]) : -1;
}

int32_t ImageSetData::GroupEnd(uint32_t group) const {
  if (group >= starts_.size()) return -1;
  return static_cast<int32_t>(group + 1 < starts_.size() ? starts_[group + 1] : frames_.size()) - 1;
}

int32_t ImageSetData::FindGroup(uint32_t frame) const {
  if (starts_.empty() || frame >= frames_.size()) return -1;
  return static_cast<int32_t>(std::upper_bound(starts_.begin(), starts_.end(), frame) - starts_.begin()) - 1;
}

}  // namespace vn
