// Reads and writes Windows bitmaps with a 40-byte header: 1 to 32 bits, run-length packed indices, bit fields. The only
// built-in loader that can save; screenshots and thumbnails go through it.
#pragma once

#include "display/images/image_loader.h"

namespace vn {

class BmpLoaderObject : public ImageLoaderObject {
 public:
  bool IsSupported(ByteView data, std::string_view fileName) const override;
  int DecodeInto(ByteView data, DecodeTarget& target, bool eightBit, PictureNotes& notes,
                 const ImageProgress& progress = {}) const override;
  int Decode(ByteView data, DecodedImage& image, const ImageProgress& progress = {}) const override;
  bool CanSave() const override { return true; }
  // Formats: 0 the picture without alpha (8 or 24 bits), 1 all four bytes, 2 the alpha as an 8-bit picture.
  int Save(int format, const PictureToSave& picture, const ImageWriter& write,
           const ImageProgress& progress = {}) const override;
};

// A bitmap as it lies in memory: its header with the colours behind it, and its rows.
int DecodeDib(ByteView info, ByteView pixels, DecodedImage& image);

}  // namespace vn
