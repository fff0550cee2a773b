/*
 * Converts decoded frames with swscale into the bitmap that the caller provides, scaling those of
 * another size to fit. The scaler is kept from frame to frame and built anew only when a frame's
 * size, format, colour matrix or range changes.
 */
#include "film/decoder/picture_writer.h"

#include "display/bitmaps/engine_bitmap.h"

namespace vn {

namespace {

// Sets the alpha byte of every pixel to 255 and leaves the colours alone.
void makeOpaque(EngineBitmap& picture) {
  for (int32_t y = 0; y < picture.GetHeight(); ++y) {
    auto* row = reinterpret_cast<uint32_t*>(picture.GetRowPointer(y));
    for (int32_t x = 0; x < picture.GetWidth(); ++x) row[x] |= 0xFF000000;
  }
}

}  // namespace

bool PictureWriter::prepare(const Form& form, int width, int height) {
  // Only the frame's form is compared, not the bitmap's size: one writer needs bitmaps of the same
  // size throughout.
  if (scaler_ && form == form_) return true;
  const auto format = static_cast<AVPixelFormat>(form.format);
  const AVPixFmtDescriptor* facts = av_pix_fmt_desc_get(format);
  if (!facts) return false;
  // Palettes count too, since their entries carry an alpha.
  hasAlpha_ = (facts->flags & (AV_PIX_FMT_FLAG_ALPHA | AV_PIX_FMT_FLAG_PAL)) != 0;
  // The quick conversions work in blocks of 16 pixels, also beyond the picture's end.
  const bool quick = form.width == width && form.height == height && width % 16 == 0;
  scaler_.reset(sws_getContext(form.width, form.height, format, width, height, AV_PIX_FMT_BGRA,
                               quick ? SWS_BILINEAR : SWS_BILINEAR | SWS_ACCURATE_RND | SWS_BITEXACT, nullptr, nullptr,
                               nullptr));
  if (!scaler_) return false;
  constexpr int kOne = 1 << 16;
  // Matrices that the file does not name are those of standard definition.
  sws_setColorspaceDetails(scaler_.get(), sws_getCoefficients(form.matrix), form.fullRange,
                           sws_getCoefficients(SWS_CS_DEFAULT), 1, 0, kOne, kOne);
  // Noted only after success. After a failure there is no scaler, so the next frame tries again.
  form_ = form;
  return true;
}

bool PictureWriter::write(const AVFrame& frame, EngineBitmap& picture) {
  const Form form{frame.width, frame.height, frame.format, frame.colorspace, frame.color_range == AVCOL_RANGE_JPEG};
  if (!prepare(form, picture.GetWidth(), picture.GetHeight())) return false;
  uint8_t* const target[4] = {picture.GetPixels()};
  const int pitch[4] = {picture.GetPitch()};
  if (sws_scale(scaler_.get(), frame.data, frame.linesize, 0, frame.height, target, pitch) <= 0) return false;
  if (hasAlpha_) makeOpaque(picture);
  return true;
}

}  // namespace vn
