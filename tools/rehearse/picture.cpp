/*
 * Writes pixels to a PNG through libpng, or to a bitmap through BmpLoaderObject, whichever the
 * name's ending asks for.
 */
#include "rehearse/picture.h"

#include <png.h>

#include <algorithm>
#include <fstream>

#include "base/text.h"
#include "display/images/bmp_loader.h"

namespace vn {

namespace {

bool savePng(const std::string& path, Size size, const std::vector<uint32_t>& pixels) {
  Bytes colors;
  colors.reserve(pixels.size() * 3);
  // Takes red, green and blue from the top down and drops the highest byte: 0x00FF8040 becomes FF
  // 80 40.
  for (const uint32_t pixel : pixels)
    for (int shift = 16; shift >= 0; shift -= 8) colors.push_back(static_cast<uint8_t>(pixel >> shift));
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.format = PNG_FORMAT_RGB;
  image.width = static_cast<png_uint_32>(size.width);
  image.height = static_cast<png_uint_32>(size.height);
  return png_image_write_to_file(&image, path.c_str(), 0, colors.data(), 0, nullptr) != 0;
}

bool saveBitmap(const std::string& path, Size size, const std::vector<uint32_t>& pixels) {
  std::ofstream file(path, std::ios::binary);
  const auto write = [&](ByteView data) {
    return static_cast<bool>(file.write(asText(data).data(), static_cast<std::streamsize>(data.size())));
  };
  const PictureToSave picture{.pixels = reinterpret_cast<const uint8_t*>(pixels.data()),
                              .width = size.width,
                              .height = size.height,
                              .pitch = size.width * 4};
  // Flushing shows failures, such as a full disk, that buffered writes have not yet met.
  return BmpLoaderObject().Save(0, picture, write) == 0 && file.flush();
}

}  // namespace

bool savePicture(const std::string& path, Size size, const std::vector<uint32_t>& pixels) {
  // Both writers rely on the size fitting the pixels. The cast widens the product before it can
  // overflow.
  if (size.width < 1 || size.height < 1 || pixels.size() != size_t(size.width) * size.height) return false;
  // Names shorter than four characters are compared whole, and ".BMP" counts too.
  const bool bitmap = toLower(path.substr(path.size() - std::min<size_t>(path.size(), 4))) == ".bmp";
  return (bitmap ? saveBitmap : savePng)(path, size, pixels);
}

}  // namespace vn
