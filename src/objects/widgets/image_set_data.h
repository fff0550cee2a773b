// The frames of an animation whose pictures are files of their own: which picture, for how long, where. They stand in
// groups that are played one after the other. Scripts and scenes own them; the "bg_anime" effect plays them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "base/weak.h"
#include "objects/widgets/animation_frame.h"

namespace vn {

class FileSystem;

class ImageSetData : public Watched {
 public:
  // `image` is a place in names(). Without one, a `time` above 0 is the number of a mark in the group.
  struct Frame : AnimationFrame {
    bool endsGroup() const { return image < 0 && time <= 0; }
  };
  struct Name {
    std::string file;
    uint16_t values[2];
  };

  // 0; 1 no such file; 2 no animation; 3 it has no groups; 4 to 9 it is cut short; 10 groups are missing. After a
  // failure the set is empty.
  int Load(FileSystem& files, std::string_view name);
  void Release() { *this = ImageSetData(); }

  uint16_t width() const { return header_.width; }
  uint16_t height() const { return header_.height; }
  uint16_t groupCount() const { return header_.groups; }
  uint16_t picturesInGroup() const { return header_.pictures; }  // at most
  uint32_t longestGroup() const { return longestGroup_; }        // in frames, with its end

  const std::vector<Frame>& frames() const { return frames_; }
  const std::vector<Name>& names() const { return names_; }
  const Bytes& extra() const { return extra_; }

  // -1: there is no such group or frame.
  int32_t GroupStart(uint32_t group) const;
  int32_t GroupEnd(uint32_t group) const;  // the frame that ends it
  int32_t FindGroup(uint32_t frame) const;

 private:
  int read(ByteReader& file);

  struct Header {
    uint16_t width = 0, height = 0, unused4 = 0, groups = 0, pictures = 0, unused10 = 0;
  } header_;
  Bytes extra_;
  std::vector<Frame> frames_;
  std::vector<Name> names_;
  std::vector<uint32_t> starts_;
  uint32_t longestGroup_ = 0;
};

}  // namespace vn
