// Writes decoded pictures as the engine draws them: 32 bits, opaque, top-down, in the size that the movie began with.
#pragma once

#include "film/decoder/ffmpeg.h"

namespace vn {

class EngineBitmap;

class PictureWriter {
 public:
  bool write(const AVFrame& frame, EngineBitmap& picture);

 private:
  struct Form {
    int width = 0, height = 0, format = -1, matrix = 0;
    bool fullRange = false;
    bool operator==(const Form&) const = default;
  };
  bool prepare(const Form& form, int width, int height);

  ScalerPointer scaler_;
  Form form_;
  bool hasAlpha_ = false;
};

}  // namespace vn
