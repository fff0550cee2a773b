// Rectangles, triangles and lines of coloured corners, and blocks of drawing states. Only a 3D device could draw them,
// and the engine makes none: they keep what scripts and motions may ask for, show nothing and hide nothing.
#pragma once

#include <vector>

#include "framework/priority_registry.h"

namespace vn {

class VertexPrimitive : public RegistryMember {
 public:
  enum Kind : uint8_t { kColorQuad = 6, kPolygon = 7, kTriangle = 8, kStateBlock = 9, kBlendStateBlock = 10 };

  VertexPrimitive(Kind kind, size_t corners, uint8_t alpha, int32_t x, int32_t y)
      : kind_(kind), alphas_(corners, alpha), at_{x, y} {}

  size_t corners() const { return alphas_.size(); }
  bool SetAlpha(size_t corner, int32_t alpha);  // false: there is no such corner
  void SetQuadSize(Size size) { size_ = size; }

  uint8_t GetKind() const override { return kind_; }
  int32_t GetX() const override { return at_.x; }
  int32_t GetY() const override { return at_.y; }
  bool SetPosition(int32_t x, int32_t y) override;
  bool SetSize(int32_t width, int32_t height) override;  // of rectangles instead of their own; 0, 0: that again
  bool HitTest(int32_t x, int32_t y, bool pixelTest) const override;
  bool GetBounds(Rect& bounds) const override;  // of rectangles only
  int32_t GetOpacity() const override { return alphas_.empty() ? -1 : alphas_[0]; }
  void SetOpacity(uint8_t opacity) override { alphas_.assign(alphas_.size(), opacity); }
  int Draw(PixelSurface&, const Rect&) override { return 0; }

 protected:
  void addNews(uint32_t, std::vector<Rect>&) override {}

 private:
  const Kind kind_;
  std::vector<uint8_t> alphas_;
  Point at_;
  Size size_, shownSize_;
};

}  // namespace vn
