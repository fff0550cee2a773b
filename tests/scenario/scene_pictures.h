// A text scene on its own two pages, with pictures made here: for tests of what the player sees.
#pragma once

#include <functional>

#include "display/images/bmp_loader.h"
#include "gamekit/picture.h"
#include "objects/compositor/stage_canvas.h"
#include "scenario/game_fixture.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {

using Paint = std::function<uint32_t(int32_t x, int32_t y)>;

inline gamekit::Picture painted(int32_t width, int32_t height, const Paint& paint) {
  gamekit::Picture picture{width, height, {}};
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) picture.pixels.push_back(paint(x, y));
  }
  return picture;
}
// The file of a background, 0xRRGGBB.
inline std::string roomFile(const Paint& paint) {
  const gamekit::Picture picture = painted(1280, 720, paint);
  std::string file;
  const auto write = [&](ByteView data) {
    file += asText(data);
    return true;
  };
  EXPECT_EQ(BmpLoaderObject().Save(0,
                                   {.pixels = reinterpret_cast<const uint8_t*>(picture.pixels.data()),
                                    .width = picture.width,
                                    .height = picture.height,
                                    .pitch = picture.width * 4},
                                   write),
            kYgpDone);
  return file;
}
// The file of a character, 0xAARRGGBB, who stands in the middle of the bottom edge.
inline std::string personFile(int32_t width, int32_t height, const Paint& paint) {
  return std::string(asText(gamekit::packPicture(painted(width, height, paint), {640 - width / 2, 720 - height})));
}

class ScenePictures : public GameFixture {
 public:
  ScenePictures() {
    settings.app.screenWidth = 1280;
    settings.app.screenHeight = 720;
    scene = std::make_unique<NvsScene>(*game);
    EXPECT_EQ(scene->Open(nullptr), 0);
  }

  void drawRoom(const std::string& name, const Paint& paint) { make(name, roomFile(paint)); }
  void drawRoom(const std::string& name, uint32_t color) {
    drawRoom(name, [=](int32_t, int32_t) { return color; });
  }
  void drawPerson(const std::string& name, int32_t width, int32_t height, const Paint& paint) {
    make(name, personFile(width, height, paint));
  }
  void drawPerson(const std::string& name, uint32_t color) {
    drawPerson(name, 40, 80, [=](int32_t x, int32_t) { return (x == 0 ? 0x80000000 : 0xFF000000) | color; });
  }

  // What the player sees now.
  uint32_t pixel(int32_t x, int32_t y) { return pixelOf(0, x, y); }
  // What a page holds.
  uint32_t pixelOf(int page, int32_t x, int32_t y) {
    StageCanvas* canvas = scene->page(page);
    canvas->GetStage()->Compose();
    return canvas->GetSurface()->GetPixel(x, y) & 0xFFFFFF;
  }

  std::unique_ptr<NvsScene> scene;
};

}  // namespace vn
