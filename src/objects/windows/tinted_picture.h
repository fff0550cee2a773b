// The background of windows and choices: a picture, laid over a shape in the player's colour. The shapes are 8-bit
// pictures whose values are alpha. Loaded pictures belong to this; those of scripts are borrowed and may die, and then
// they are missing from the next composition.
#pragma once

#include <memory>
#include <string_view>

#include "display/images/dib_surface.h"

namespace vn {

// What it is made of, by name or as surfaces; each may be missing.
template <class Picture>
struct TintLayers {
  Picture picture = {};  // 32 bits
  Picture shape = {};    // below the picture
  Picture plain = {};    // the shape without any picture, for players who want a colour only
  bool apart = false;    // without a shape, too, the picture follows the opacity
};

class TintedPicture {
 public:
  // 0; 1: no layer; 2: the shape cannot be loaded; 3: no memory; 4, 5: the same for the plain one; 6: the picture
  // cannot be loaded; 7: no memory; 8: as 6, without shapes. After a failure nothing is left. Compose comes next.
  int Load(YgpPluginHost& host, const TintLayers<std::string_view>& names);
  int Use(const TintLayers<DibSurface*>& surfaces);
  void Release() { *this = {}; }

  // With `tint` 0 the plain shape is shown, else the picture over its shape.
  void Compose(uint8_t tint, uint32_t color, uint8_t alpha);

  DibSurface* get() const { return result_.get(); }  // null: none

  // Lets draw(picture) copy the picture into a surface of 32 bits whose alpha counts. What has no alpha is opaque
  // there.
  template <class Draw>
  void PaintOnto(DibSurface& surface, Draw draw) const {
    // Pixels without alpha have 0 there. So everything is opaque at first, what is copied is not, and that is inverted.
    const bool opaque = result_->LacksAlpha();
    if (opaque) surface.FillArgb(0xFF000000);
    draw(*result_);
    if (opaque) surface.Invert(kAlphaOnly);
  }

 private:
  int take(const TintLayers<DibSurface*>& layers);

  std::unique_ptr<DibSurface> ownPicture_, ownShape_, ownPlain_, ownResult_;
  Weak<DibSurface> picture_, shape_, plain_;  // no picture: it is the result itself
  Weak<DibSurface> result_;
  bool layered_ = false;
};

}  // namespace vn
