// Reads YMG pictures for the image-loader host. The format is in ymg.h.
#pragma once

#include "display/images/image_loader.h"

namespace vn {

class YmgLoaderObject : public ImageLoaderObject {
 public:
  bool IsSupported(ByteView data, std::string_view fileName) const override;
  int DecodeInto(ByteView data, DecodeTarget& target, bool eightBit, PictureNotes& notes,
                 const ImageProgress& progress = {}) const override;
  int Decode(ByteView data, DecodedImage& image, const ImageProgress& progress = {}) const override;
};

}  // namespace vn
