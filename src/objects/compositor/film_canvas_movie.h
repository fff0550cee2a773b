// A movie among the sprites of a stage. Its first picture lets it appear, whenever it begins to run; so nothing is seen
// of it before. It ends with its last picture, even when its sound would go on.
#pragma once

#include <memory>
#include <vector>

#include "objects/compositor/draw_node.h"
#include "sound/movies/film_movie.h"

namespace vn {

class FilmCanvasMovie : public DrawNode, public FilmMovie {
 public:
  explicit FilmCanvasMovie(FilmLibraries& libraries);
  ~FilmCanvasMovie() override;

  int Open(std::string_view name, int32_t x, int32_t y);  // as FilmLibraries::Open
  void Reset();

  void SetShown(bool shown) override { SetVisible(shown); }
  int SetRect(const Rect& rect) override;
  void Update() override;

  NodeKind GetKind() const override { return NodeKind::kMovie; }
  int32_t Width() const override { return GetVideoSize().width; }
  int32_t Height() const override { return GetVideoSize().height; }
  int SetBlendMethod(uint8_t method) override;
  bool SetZoomSize(int32_t width, int32_t height) override;  // a side of 0 or less: the movie's
  bool HitTest(int32_t x, int32_t y, bool pixelTest) const override;
  int Draw(DibSurface* target, Rect* drawn) override;  // 3: nothing was drawn
  void DrawClipped(DibSurface& target, const Rect& clip) override;

 protected:
  bool HasContent() const override { return control_ != nullptr; }
  Rect ComputeDestRect() const override;

 private:
  EngineBitmap* picture();
  bool stretch(EngineBitmap* picture);
  int draw(DibSurface& target, const Rect& part);

  Size display_;                                    // 0 x 0: the movie's own
  std::vector<std::unique_ptr<DibSurface>> sizes_;  // the picture on its way to that size, which is the last one
  bool isStretched_ = false;                        // the one on show
};

}  // namespace vn
