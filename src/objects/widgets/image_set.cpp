#include "objects/widgets/image_set.h"

#include "platform/log.h"
#include "resources/file_system.h"

namespace vn {

int ImageSet::Load(FileSystem& files, YgpPluginHost& host, std::string_view name, bool eightBit) {
  Release();
  MemoryBlock block;
  if (files.LoadFile(name, heapBlocks(), block) != 0) {
    logWarning("there is no such animation: " + std::string(name));
    return 1;
  }
  const int code = read(host, ByteReader(block.bytes()), eightBit);
  if (code != 0) {
    Release();
    logWarning(std::string(name) + " is no animation: error " + std::to_string(code));
  }
  return code;
}

void ImageSet::Release() {
  frames_.clear();
  starts_.clear();
  pictures_.clear();
}

// "YNG\0", the header, a gap with its size in front, the frames with their number, and where the pictures are, with
// their number. The last group needs no end in the file.
int ImageSet::read(YgpPluginHost& host, ByteReader file, bool eightBit) {
  constexpr uint32_t kMagic = 0x00474E59;
  struct Header {
    uint16_t width, height, unused4, groups, unused8, unused10;
  };
  struct Entry {
    uint32_t size, offset;
    int16_t keyX, keyY;  // the pixel whose colour is see-through; or -1: it is opaque, -2: it has its own alpha
  };
  constexpr int kOwnAlpha = -2;

  if (file.u32() != kMagic) return 2;
  const auto header = file.read<Header>();
  if (header.groups == 0) return 2;
  width_ = header.width;
  height_ = header.height;
  file.skip(file.u32());

  const uint32_t frames = file.u32();
  if (!file.ok() || frames > file.left() / sizeof(AnimationFrame)) return 3;
  frames_.resize(size_t{frames} + 1);
  for (uint32_t i = 0; i < frames; ++i) frames_[i] = file.read<AnimationFrame>();

  const uint32_t pictures = file.u32();
  if (!file.ok() || pictures > file.left() / sizeof(Entry)) return 3;
  for (uint32_t i = 0; i < pictures; ++i) {
    const auto entry = file.read<Entry>();
    ByteReader data = file;
    if (!data.seek(entry.offset)) return 4;
    const ByteView bytes = data.bytes(entry.size);
    if (!data.ok()) return 3;
    DibSurface& picture = *pictures_.emplace_back(std::make_unique<DibSurface>());
    const int code =
        eightBit ? picture.LoadImage8(host, bytes, kPlainSurface) : picture.LoadImage(host, bytes, kPlainSurface);
    if (code != 0) return 5;
    if (entry.keyX >= 0) {
      picture.SetColorKeyAt(entry.keyX, entry.keyY);
    } else if (entry.keyX == kOwnAlpha) {
      picture.GiveAlpha();
    } else {
      picture.setHasAlpha(false);
    }
  }
  starts_ = groupStarts(frames_, header.groups, [](const AnimationFrame& frame) { return frame.image < 0; });
  return starts_.empty() ? 6 : 0;
}

int32_t ImageSet::GroupStart(uint32_t group) const {
  return group < starts_.size() ? static_cast<int32_t>(starts_[group]) : -1;
}

DibSurface* ImageSet::picture(int32_t number) const {
  return number >= 0 && number < static_cast<int64_t>(pictures_.size()) ? pictures_[number].get() : nullptr;
}

}  // namespace vn
