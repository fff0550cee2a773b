#include "platform/placement.h"

#include <gtest/gtest.h>

namespace vn {
namespace {

TEST(Placement, KeepsTheShapeAndLeavesBars) {
  EXPECT_EQ(placePicture({640, 480}, {640, 480}), (Rect{0, 0, 640, 480}));
  EXPECT_EQ(placePicture({640, 480}, {1920, 1080}), (Rect{240, 0, 1680, 1080}));
  EXPECT_EQ(placePicture({1280, 720}, {1280, 1024}), (Rect{0, 152, 1280, 872}));
  EXPECT_TRUE(placePicture({640, 480}, {0, 10}).empty());
}

TEST(Placement, PointsReturnToTheirPixel) {
  for (Size client : {Size{1920, 1080}, Size{640, 480}, Size{333, 777}, Size{2561, 1441}}) {
    const Size picture{640, 480};
    const Rect place = placePicture(picture, client);
    for (Point p : {Point{0, 0}, Point{639, 479}, Point{320, 240}, Point{17, 401}}) {
      if (place.width() < picture.width) continue;  // several pixels share a point
      EXPECT_EQ(toPicture(toClient(p, picture, place), picture, place), p);
    }
    EXPECT_FALSE(toPicture({place.right, place.top}, picture, place));
    EXPECT_FALSE(toPicture({place.left - 1, place.top}, picture, place));
  }
  EXPECT_FALSE(toPicture({0, 0}, {640, 480}, {}));
}

}  // namespace
}  // namespace vn
