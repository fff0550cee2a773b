/*
 * Asks the target for room of the picture's size, then converts the stored rows into it, as 8 or
 * 32 bits.
 */
#include "display/images/image_loader.h"

#include <algorithm>
#include <cstdlib>

namespace vn {

int ConvertInto(const DecodedImage& image, DecodeTarget& target, bool eightBit) {
  // The sign of the height is not part of the size, so the room gets the absolute value.
  const int32_t width = image.header.width, height = std::abs(image.header.height);
  const bool hasAlpha = image.header.bitCount == 32;
  const DecodeTarget::Room room =
      target.Allocate(width, height, eightBit ? 8 : 32, hasAlpha, eightBit && !image.palette.empty());
  if (!room.pixels) return kYgpNoMemory;
  if (room.palette) std::copy_n(image.palette.begin(), std::min<size_t>(image.palette.size(), 256), room.palette);
  // The 8-bit wish is tested first, so a picture with alpha also goes to ConvertDibTo8 then.
  const auto convert = eightBit ? ConvertDibTo8 : hasAlpha ? ConvertDibRectTo32 : ConvertDibTo32;
  return convert({room.pixels, room.pitch, width, height}, image.view(), {0, 0}) ? kYgpDone : kYgpNotConverted;
}

}  // namespace vn
