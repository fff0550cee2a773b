// A text in a surface of the display, just large enough for it. The font's background colour is the colour key, so that
// only the text shows: with hard edges, or with smooth ones where a script has chosen that colour.
#pragma once

#include "display/images/dib_surface.h"
#include "display/screen/surface_image.h"
#include "objects/text/text_font.h"

namespace vn {

class TextImage : public SurfaceImage {
 public:
  // 0; 1: no text; 4: no surface; 5: no font; 6: drawing failed. After a failure the image is empty.
  int SetText(std::string_view text, TextFont* font);
  BitmapKind GetKind() const override { return BitmapKind::kTextImage; }
};

}  // namespace vn
