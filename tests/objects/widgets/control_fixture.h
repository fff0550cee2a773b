// Clickable objects on a stage of their own, moved by a test's pointer and keys.
#pragma once

#include "display/images/ygp_plugin_host.h"
#include "framework/test_layer.h"
#include "objects/graphic_object_factory.h"
#include "objects/graphics.h"
#include "resources/game_folder.h"

namespace vn {

struct ControlFixture : testing::Test {
  ControlFixture() {
    game.make("x");  // so that there is a folder to write into
    host.RegisterBuiltIns();
    target.Create(640, 480, 32, kPlainSurface);
    stage.SetTarget(&target, true);
    factory.SetStage(&stage);
  }

  // A picture of opaque frames, each in a colour of its own: 1, 2, 3 ...
  static std::unique_ptr<DibSurface> strip(int32_t frames, Size frame = {20, 10}) {
    auto image = std::make_unique<DibSurface>();
    image->Create(frames * frame.width, frame.height, 32, kPlainSurface);
    for (int32_t i = 0; i < frames; i++) {
      const Rect place = Rect::at(i * frame.width, 0, frame.width, frame.height);
      image->FillArgb(0xFF000001 + i, &place);
    }
    return image;
  }
  // The colour that the player sees at a point.
  uint32_t seen(int32_t x, int32_t y) {
    stage.Compose();
    return target.GetPixel(x, y) & 0xFFFFFF;
  }

  ActiveGraphics graphics;
  TestLayer layer;
  GameFolder game;
  YgpPluginHost host{game.files};
  DibSurface target;
  DrawStage stage;
  GraphicObjectFactory factory{host};
};

}  // namespace vn
