/*
 * Reads PNG files and bitmaps into 32-bit pixels and packs such pixels as YMG pictures.
 * readPicture() picks the reader by the first bytes of the file. packPicture() looks at alpha and
 * colours, packs the forms that come into question and puts a short header before the chosen one.
 * picture() is the command that joins the two and adds an offset.
 */
#include "gamekit/picture.h"

#include <png.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>
#include <stdexcept>

#include "display/images/bmp_loader.h"
#include "gamekit/gamekit.h"
#include "gamekit/picture_packer.h"

namespace vn::gamekit {

namespace {

// The header has 16 bits for each side.
constexpr int32_t kLargestSide = 0xFFFF;

Picture readPng(const Bytes& file) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  Picture picture;
  if (png_image_begin_read_from_memory(&image, file.data(), file.size())) {
    // Set after the first call, which fills in the format of the file itself. These bytes in
    // memory are 0xAARRGGBB as a little-endian number.
    image.format = PNG_FORMAT_BGRA;
    image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // what says nothing else is no linear light
    picture.width = static_cast<int32_t>(image.width);
    picture.height = static_cast<int32_t>(image.height);
    // Tested before memory is taken for the pixels. A picture that fails here has no message from
    // libpng, which is how the error below knows that it is too large.
    if (image.width <= kLargestSide && image.height <= kLargestSide) {
      picture.pixels.resize(size_t{image.width} * image.height);
      if (png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr)) return picture;
    }
  }
  const std::string reason = image.message;
  png_image_free(&image);
  throw std::runtime_error("cannot be read as PNG: " + (reason.empty() ? "it is too large" : reason));
}

// A negative height marks a bitmap with its top row first, hence the absolute value. If the fourth
// byte is 0 in all pixels, the picture is made opaque; a single other value makes all of them
// count as alpha.
Picture readBitmap(const Bytes& file) {
  DecodedImage image;
  if (BmpLoaderObject().Decode(file, image) != 0)
    throw std::runtime_error("neither PNG nor a bitmap that can be read: save it as PNG");
  Picture picture{image.header.width, std::abs(image.header.height), {}};
  picture.pixels.resize(size_t(picture.width) * picture.height);
  ConvertDibRectTo32(
      {reinterpret_cast<uint8_t*>(picture.pixels.data()), picture.width * 4, picture.width, picture.height},
      image.view(), {0, 0});
  // Most programs leave the fourth byte of each pixel empty.
  if (std::all_of(picture.pixels.begin(), picture.pixels.end(), [](uint32_t pixel) { return pixel >> 24 == 0; }))
    for (uint32_t& pixel : picture.pixels) pixel |= 0xFF000000;
  return picture;
}

Bytes packIndexed(const std::vector<uint32_t>& palette, const std::vector<uint8_t>& indices) {
  // The palette must have 256 colours of 4 bytes, used or not. Each of the two streams closes with
  // its own end code, so they can simply follow each other.
  const Bytes colors = packBytes({reinterpret_cast<const uint8_t*>(palette.data()), 1024}), pixels = packBytes(indices);
  Bytes streams = colors;
  streams.insert(streams.end(), pixels.begin(), pixels.end());
  return streams;
}

// The product repeats the lowest byte three times: 0x7F gives 0x7F7F7F. Alpha is ignored.
bool isGray(uint32_t pixel) { return (pixel & 0xFFFFFF) == (pixel & 0xFF) * 0x010101; }

// The picture with 8 bits; nothing when it has too many colours.
std::optional<Bytes> packWithPalette(const Picture& picture, bool gray) {
  std::vector<uint32_t> palette(256);
  std::vector<uint8_t> indices(picture.pixels.size());
  if (gray) {
    for (uint32_t i = 0; i < 256; ++i) palette[i] = i * 0x010101;
    // Storing in 8 bits keeps the lowest byte, which is the grey level: 0xFF808080 becomes 0x80.
    // This holds only if all pixels are grey.
    std::copy(picture.pixels.begin(), picture.pixels.end(), indices.begin());
    return packIndexed(palette, indices);
  }
  std::map<uint32_t, uint8_t> known;
  for (size_t i = 0; i < indices.size(); ++i) {
    const uint32_t color = picture.pixels[i] & 0xFFFFFF;
    // The size is taken before the insertion, so a new colour gets the next free index.
    const auto [entry, fresh] = known.try_emplace(color, static_cast<uint8_t>(known.size()));
    // The 257th colour would have got index 0 again, but it ends the attempt before that is used.
    if (known.size() > 256) return {};
    if (fresh) palette[entry->second] = color;
    indices[i] = entry->second;
  }
  return packIndexed(palette, indices);
}

}  // namespace

Picture readPicture(const std::string& path) {
  const Bytes file = readFile(path);
  try {
    // The check on the size keeps empty and one-byte files from being read past their end; they go
    // to the bitmap reader.
    return file.size() > 1 && file[0] == 0x89 && file[1] == 'P' ? readPng(file) : readBitmap(file);
  } catch (const std::runtime_error& error) {
    throw std::runtime_error(path + ": " + error.what());
  }
}

// Expects width times height pixels and an offset that fits 16 bits with sign; picture() checks
// the latter for its own input.
Bytes packPicture(const Picture& picture, Point offset) {
  if (picture.width < 1 || picture.height < 1 || picture.width > kLargestSide || picture.height > kLargestSide) {
    throw std::runtime_error("a picture has 1 to 65535 pixels to a side");
  }
  const std::vector<uint32_t>& pixels = picture.pixels;
  const bool opaque = std::all_of(pixels.begin(), pixels.end(), [](uint32_t pixel) { return pixel >> 24 == 255; });
  const bool gray = opaque && std::all_of(pixels.begin(), pixels.end(), isGray);

  int depth = opaque ? 24 : 32;
  Bytes streams;
  // Grey pictures take the palette form in any case, so packing their colours would be wasted.
  if (!gray) {
    streams = packColors(pixels, picture.width);
    // Packing the colours drops the alpha, so it follows as a stream of its own.
    if (!opaque) {
      std::vector<uint8_t> alpha(pixels.size());
      std::transform(pixels.begin(), pixels.end(), alpha.begin(), [](uint32_t pixel) { return pixel >> 24; });
      const Bytes packed = packBytes(alpha);
      streams.insert(streams.end(), packed.begin(), packed.end());
    }
  }
  if (opaque) {
    const std::optional<Bytes> indexed = packWithPalette(picture, gray);
    // When both are equally long, 24 bits stay.
    if (indexed && (gray || indexed->size() < streams.size())) {
      depth = 8;
      streams = *indexed;
    }
  }

  ByteWriter file;
  file.text("YMG");
  // The depth is 8, 24 or 32, so a 1 in its place can announce the offset. A picture with offset
  // 0,0 has neither the mark nor the two numbers.
  if (offset != Point{}) file.u8(1);
  file.u8(static_cast<uint8_t>(depth));
  if (offset != Point{}) {
    file.write(static_cast<int16_t>(offset.x));
    file.write(static_cast<int16_t>(offset.y));
  }
  file.u16(static_cast<uint16_t>(picture.width));
  file.u16(static_cast<uint16_t>(picture.height));
  file.bytes(streams);
  return file.take();
}

int picture(Arguments arguments) {
  Point offset;
  const std::string text = arguments.value("--offset");
  // Without the option the offset stays 0,0. Larger numbers would be cut to 16 bits in the header.
  if (!text.empty() && (std::sscanf(text.c_str(), "%d,%d", &offset.x, &offset.y) != 2 ||
                        std::abs(offset.x) > INT16_MAX || std::abs(offset.y) > INT16_MAX)) {
    throw UsageError("--offset wants two numbers of up to 32767");
  }
  const std::vector<std::string>& files = arguments.files(2);
  checkResult(files[1], {".YMG"});
  writeFile(files[1], packPicture(readPicture(files[0]), offset));
  return 0;
}

}  // namespace vn::gamekit
