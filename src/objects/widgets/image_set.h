// An animation with its pictures, from one file. Its frames stand in groups, each of which is played by itself. Scripts
// own them; FrameAnimation plays them.
#pragma once

#include <memory>
#include <string_view>

#include "display/images/dib_surface.h"
#include "objects/widgets/animation_frame.h"

namespace vn {

class FileSystem;

class ImageSet : public Watched {
 public:
  // 0; 1 no such file; 2 no animation, or one without groups; 3 it is cut short; 4, 5 a picture lies outside the file
  // or cannot be read; 6 groups are missing. After a failure the set is empty.
  int Load(FileSystem& files, YgpPluginHost& host, std::string_view name, bool eightBit);
  void Release();

  uint16_t width() const { return width_; }
  uint16_t height() const { return height_; }
  uint32_t groupCount() const { return static_cast<uint32_t>(starts_.size()); }
  int32_t GroupStart(uint32_t group) const;  // -1: there is no such group
  // The last frame, and the one behind each group, have no picture.
  const std::vector<AnimationFrame>& frames() const { return frames_; }
  DibSurface* picture(int32_t number) const;  // null: there is none

 private:
  int read(YgpPluginHost& host, ByteReader file, bool eightBit);

  uint16_t width_ = 0, height_ = 0;
  std::vector<AnimationFrame> frames_;
  std::vector<uint32_t> starts_;
  std::vector<std::unique_ptr<DibSurface>> pictures_;
};

}  // namespace vn
